#include "view3d/render/DisplayCheck.h"

#include <GL/glx.h> // apart from the toolkit, which has other names for the same things

bool canDisplayDraw()
{
    Display* display = XOpenDisplay (nullptr);
    if (display == nullptr)
        return false;
    constexpr int wanted[] = {GLX_RENDER_TYPE,
                              GLX_RGBA_BIT,
                              GLX_DOUBLEBUFFER,
                              True,
                              GLX_RED_SIZE,
                              8,
                              GLX_GREEN_SIZE,
                              8,
                              GLX_BLUE_SIZE,
                              8,
                              GLX_ALPHA_SIZE,
                              8,
                              GLX_DEPTH_SIZE,
                              16,
                              None};
    int count = 0;
    if (glXQueryExtension (display, nullptr, nullptr))
        if (auto* found = glXChooseFBConfig (display, XDefaultScreen (display), wanted, &count))
            XFree (found);
    XCloseDisplay (display);
    return count > 0;
}

// The toolkit shows a picture by this function. Without the lock, an error that the display reports meanwhile could make this
// thread and the message thread wait for each other for good.
extern "C" void glXSwapBuffersForToolkit (Display* display, GLXDrawable view)
{
    XLockDisplay (display);
    glXSwapBuffers (display, view);
    XUnlockDisplay (display);
}
