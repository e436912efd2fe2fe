#pragma once

#include "app/commands/tests/RunningApplication.h"
#include "view3d/Vertices.h"
#include "view3d/View.h"
#include "view3d/render/Context.h"

// The application with its 3D view in a window of its own.
class ViewWindow : public RunningApplication
{
protected:
    void SetUp() override
    {
        RunningApplication::SetUp();
        panel = std::make_unique<Comp_OpenGComp> (view(), Settings());
        panel->setSize (width, height);
        panel->AttachView();
        panel->addToDesktop (0);
        panel->setVisible (true);
        panel->toFront (true);
        ASSERT_TRUE (Until ([this] { return view().GetContext().HasBindBuffer(); }));
    }

    void TearDown() override
    {
        panel->DetachView();
        panel = nullptr;
        RunningApplication::TearDown();
    }

    static Comp_OpenGL& view() { return *Globals().view3D; }

    // Lets two frames pass: what was asked for before is drawn.
    void Draw()
    {
        for (int i = 0; i < 2; ++i)
        {
            const auto last = view().GetContext().GetFrameCount();
            view().Repaint();
            ASSERT_TRUE (Until ([&] { return view().GetContext().GetFrameCount() != last; }));
        }
    }

    int width = 900, height = 700;
    std::unique_ptr<Comp_OpenGComp> panel;
};
