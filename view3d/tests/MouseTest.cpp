/*
 * Drives the 3D view with made-up mouse events and checks the settings, the camera and the picture
 * that come of them. The fixture's small listing takes the view's selections, so a test can read
 * which row was picked or set one by hand. The view is given a pointer to it, so it is attached
 * once the window is up and taken away before the window goes.
 */
#include "view3d/tests/ViewWindow.h"

namespace
{
class Listing : public ViewListing
{
public:
    juce::ReadWriteLock& GetSelectionLock() override { return lock; }
    int GetSelectedRowCount() const override { return int (rows.size()); }
    int GetSelectedRowAt (int n) const override { return rows[size_t (n)]; }
    void SelectRow (int row) override { rows = {row}; }
    void SetSelectedPosition (const POSITION& p) override { position = p; }

    juce::ReadWriteLock lock;
    std::vector<int> rows;
    POSITION position;
};

class MouseTest : public ViewWindow
{
protected:
    void SetUp() override
    {
        ViewWindow::SetUp();
        view().SetListing (&listing);
    }

    void TearDown() override
    {
        view().SetListing (nullptr);
        ViewWindow::TearDown();
    }

    // The event's position is also given as its mouse-down position, so its offset from the drag
    // start is zero and the view must remember earlier points itself. JUCE's global modifiers are
    // set as well, for code that asks them instead of the event.
    static juce::MouseEvent At (int x, int y, int button)
    {
        const auto now = juce::Time::getCurrentTime();
        const auto p = juce::Point<int> (x, y).toFloat();
        juce::ModifierKeys::currentModifiers = button;
        return {
            juce::Desktop::getInstance().getMainMouseSource(), p, button, 0, 0, 0, 0, 0, &view(), &view(), now, p, now, 1, false};
    }

    static void Drag (int button, int dx, int dy)
    {
        view().mouseDown (At (300, 300, button));
        // The halfway step goes sideways only; the steps must still add up to the whole way.
        view().mouseDrag (At (300 + dx / 2, 300, button));
        view().mouseDrag (At (300 + dx, 300 + dy, button));
    }

    Listing listing;
};
}

TEST_F (MouseTest, TurnsPansAndZooms)
{
    using Keys = juce::ModifierKeys;
    auto& s = Settings();
    const double angleX = s.display3DAngleX, angleY = s.display3DAngleY;
    Drag (Keys::rightButtonModifier, 100, 20);
    // A pixel turns the scene by 0.005: 20 pixels down give 0.1 about X, 100 across give 0.5 about
    // Y.
    EXPECT_NEAR (s.display3DAngleX, angleX + 0.1, 1e-5);
    EXPECT_NEAR (s.display3DAngleY, angleY + 0.5, 1e-5);

    // The point below the mouse goes with it.
    const auto before = PixelOf (10, 20, 5);
    Drag (Keys::leftButtonModifier, 100, -40);
    const auto moved = PixelOf (10, 20, 5) - before;
    EXPECT_EQ (moved.x, 100);
    EXPECT_EQ (moved.y, -40);
    EXPECT_EQ (float (s.display3DPanX), view().GetCameraPan()[0]);

    const double field = s.display3DFieldOfView;
    juce::MouseWheelDetails wheel{};
    wheel.deltaY = 1;
    for (int i = 0; i < 10; ++i)
        view().mouseWheelMove (At (0, 0, 0), wheel);
    // One wheel step divides the field by 1.1, and 1.1 to the tenth is about 2.594. The hundred
    // steps back would go far past the limit, so they end at 3.1.
    EXPECT_NEAR (s.display3DFieldOfView, field / 2.594, 1e-4);
    wheel.deltaY = -1;
    for (int i = 0; i < 100; ++i)
        view().mouseWheelMove (At (0, 0, 0), wheel);
    EXPECT_FLOAT_EQ (float (s.display3DFieldOfView), 3.1f);
}

TEST_F (MouseTest, ADoubleClickSelectsTheLineWhichThenStandsOut)
{
    ASSERT_TRUE (Load ("G21 G90 F6000\nG0 X20 Y20\nG1 X120\nG1 Y120\nM2\n"));
    Run (Command::topView);
    Run (Command::zoomPart);
    Draw();
    const auto at = PixelOf (70, 20, 0);
    view().mouseMove (At (at.x, at.y, 0));
    Draw();
    view().mouseDoubleClick (At (at.x, at.y, juce::ModifierKeys::leftButtonModifier));
    // Rows count from 0, so row 2 is G1 X120, with its middle at (70, 20).
    ASSERT_EQ (listing.rows, std::vector<int> ({2}));

    // A quick one, without a frame between.
    const auto other = PixelOf (120, 70, 0);
    view().mouseDown (At (other.x, other.y, juce::ModifierKeys::leftButtonModifier));
    view().mouseDoubleClick (At (other.x, other.y, juce::ModifierKeys::leftButtonModifier));
    // The mouse leaves before the row is known; the row must still come from where the click was.
    view().mouseMove (At (1, 1, 0));
    view().StartTimer (10);
    EXPECT_TRUE (Until ([this] { return listing.rows == std::vector<int> ({3}); }));
    view().StopTimer();
    listing.rows = {2};

    view().mouseMove (At (1, 1, 0)); // away from it
    Draw();
    // Three pixels away, only the wider line of a selected row can be seen.
    const auto beside = at.translated (0, 3);
    const auto red = juce::Colour (Settings().ui3DColorBack)
                         .interpolatedWith (juce::Colour (Settings().ui3DColorToolpathSelected), 160 / 255.0f);
    EXPECT_TRUE (Shows (red, beside));
    EXPECT_FALSE (Shows (red, PixelOf (120, 70, 0).translated (3, 0)));

    view().mouseDoubleClick (At (1, 1, juce::ModifierKeys::leftButtonModifier | juce::ModifierKeys::ctrlModifier));
    EXPECT_FALSE (listing.position.IsValid());
}
