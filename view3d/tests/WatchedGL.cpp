/*
 * Counts the draw calls and texture uploads of a frame by defining OpenGL functions under their
 * own names, each of which passes its call on to the next definition. glFinish ends the frame: it
 * moves the running counts into the frame totals, then runs the registered action on the calling
 * thread.
 */
#include "view3d/tests/WatchedGL.h"

#include <dlfcn.h>
#include <juce_opengl/juce_opengl.h>
#include <mutex>

namespace
{
std::mutex actionLock;
std::function<void()> frameEnd;

// The unnamed parameter only lets the compiler deduce the pointer type. RTLD_NEXT skips the object
// holding this code; a plain lookup could return the wrapper itself and recurse without end.
template <typename Function>
Function next (Function, const char* name)
{
    return reinterpret_cast<Function> (dlsym (RTLD_NEXT, name));
}
}

namespace WatchedGL
{
std::atomic<int> draws{0}, uploads{0}, frameDraws{0}, frameUploads{0};

void AtFrameEnd (std::function<void()> action)
{
    const std::lock_guard guard (actionLock);
    frameEnd = std::move (action);
}
}

extern "C"
{
    void glFinish()
    {
        static const auto real = next (&glFinish, "glFinish");
        real();
        // Reading and zeroing in one step loses no count from another thread. The totals are set
        // before the action runs, so it can read them.
        WatchedGL::frameDraws = WatchedGL::draws.exchange (0);
        WatchedGL::frameUploads = WatchedGL::uploads.exchange (0);
        // The action must not call AtFrameEnd, which takes this same non-recursive lock.
        const std::lock_guard guard (actionLock); // whoever takes the action away waits for its end
        if (frameEnd)
            frameEnd();
    }

    void glDrawArrays (GLenum mode, GLint first, GLsizei count)
    {
        static const auto real = next (&glDrawArrays, "glDrawArrays");
        ++WatchedGL::draws;
        real (mode, first, count);
    }

    void glTexImage2D (GLenum target, GLint level, GLint format, GLsizei width, GLsizei height, GLint border, GLenum layout,
                       GLenum type, const void* pixels)
    {
        static const auto real = next (&glTexImage2D, "glTexImage2D");
        // Counts calls, not bytes, so one with null pixels that only allocates storage counts too.
        ++WatchedGL::uploads;
        real (target, level, format, width, height, border, layout, type, pixels);
    }
}
