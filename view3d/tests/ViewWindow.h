/*
 * Opens the real application with its 3D view in a desktop window and lets tests compare what is
 * drawn with where it should be. After every frame the GL thread copies the frame into a shared
 * picture, which the test thread reads under the same lock. A test changes something, calls Draw,
 * finds a point's pixel with PixelOf and looks up the colour there.
 */
#pragma once

#include "app/commands/tests/RunningApplication.h"
#include "ui/panels/ViewFrame.h"
#include "view3d/Vertices.h"
#include "view3d/render/Context.h"
#include "view3d/tests/WatchedGL.h"

// The application with its 3D view in a window of its own.
class ViewWindow : public RunningApplication
{
protected:
    void SetUp() override
    {
        RunningApplication::SetUp();
        juce::Desktop::getInstance().getMainMouseSource().setScreenPosition ({1590, 990}); // only the tests point at the view
        panel = std::make_unique<Comp_OpenGComp> (view(), Settings());
        panel->setSize (900, 700);
        panel->AttachView();
        panel->addToDesktop (0);
        panel->setVisible (true);
        // The picture callback is set only once the GL side is ready.
        ASSERT_TRUE (Until ([] { return context().HasBindBuffer(); }));
        WatchedGL::AtFrameEnd (TakePicture);
    }

    void TearDown() override
    {
        // Taken down in reverse: first no more pictures, then the view leaves the panel, and only
        // then do the panel and the application go.
        WatchedGL::AtFrameEnd ({});
        panel->DetachView();
        panel = nullptr;
        RunningApplication::TearDown();
    }

    static Comp_OpenGL& view() { return *Globals().view3D; }
    static OpenGL_Context& context() { return view().GetContext(); }

    // Frames begin after this call; the last one shows what was asked for before.
    static void Draw (int frames = 2)
    {
        for (int i = 0; i < frames; ++i)
        {
            const auto last = context().GetFrameCount();
            view().Repaint();
            ASSERT_TRUE (Until ([&] { return context().GetFrameCount() != last; }));
        }
    }

    // Where a point of the scene is in the view, from its top left corner.
    static juce::Point<int> PixelOf (float x, float y, float z)
    {
        const auto camera = context().GetCamera();
        const auto view = camera.GetViewMatrix(), projection = camera.GetProjectionMatrix();
        // Uses only the diagonal of the projection, which holds for a centred one without
        // perspective. The result runs from -1 to 1, and Y is turned over because pixels count
        // downwards: 1 is the top row, 0 the middle.
        const auto row = [&] (size_t r)
        { return (view[r] * x + view[4 + r] * y + view[8 + r] * z + view[12 + r]) * projection[5 * r]; };
        return {juce::roundToInt ((row (0) + 1) / 2 * float (camera.viewportWidth)),
                juce::roundToInt ((1 - row (1)) / 2 * float (camera.viewportHeight))};
    }

    // Picture pixels per pixel of the view, more than 1 on a dense display. A picture must have
    // been taken before.
    static int PictureScale()
    {
        const std::lock_guard guard (pictureLock);
        return pictureWidth / context().GetCamera().viewportWidth;
    }

    static juce::Colour PictureAt (juce::Point<int> at)
    {
        // Asked for before locking, because PictureScale takes the same lock and a std::mutex
        // cannot be locked twice by one thread.
        const int scale = PictureScale();
        const std::lock_guard guard (pictureLock);
        // GL stores the bottom row first, so rows are counted from the end, with four bytes to a
        // pixel. The point must lie inside the picture.
        const auto* p = &picture[4 * size_t ((pictureHeight - 1 - at.y * scale) * pictureWidth + at.x * scale)];
        return {p[0], p[1], p[2]};
    }

    // Whether a colour is seen at the point or right beside it.
    static bool Shows (juce::Colour colour, juce::Point<int> at)
    {
        const int scale = PictureScale();
        const std::lock_guard guard (pictureLock);
        // Searches one view pixel to each side, which is 5 by 5 picture pixels at scale 2. The
        // point must therefore keep that distance from the border. The three channel differences
        // together must stay below 12, which allows for rounding in blending.
        for (int y = (at.y - 1) * scale; y <= (at.y + 1) * scale; ++y)
            for (int x = (at.x - 1) * scale; x <= (at.x + 1) * scale; ++x)
            {
                const auto* p = &picture[4 * size_t ((pictureHeight - 1 - y) * pictureWidth + x)];
                if (std::abs (p[0] - colour.getRed()) + std::abs (p[1] - colour.getGreen()) + std::abs (p[2] - colour.getBlue()) <
                    12)
                    return true;
            }
        return false;
    }

    // The end of each frame, on the GL thread
    static void TakePicture()
    {
        GLint port[4];
        juce::gl::glGetIntegerv (juce::gl::GL_VIEWPORT, port);
        const std::lock_guard guard (pictureLock);
        pictureWidth = port[2];
        pictureHeight = port[3];
        // Sized before GL writes into it. Four bytes a pixel also keep the rows free of padding at
        // GL's default alignment.
        picture.resize (4 * size_t (pictureWidth * pictureHeight));
        juce::gl::glReadPixels (0, 0, pictureWidth, pictureHeight, juce::gl::GL_RGBA, juce::gl::GL_UNSIGNED_BYTE, picture.data());
    }

    std::unique_ptr<Comp_OpenGComp> panel;

private:
    // Static because the frame callback has no fixture object to work on.
    static inline std::mutex pictureLock;
    static inline std::vector<uint8_t> picture;
    static inline int pictureWidth = 0, pictureHeight = 0;
};
