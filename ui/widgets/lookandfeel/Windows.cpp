/*
 * Paints the frame around the contents of windows: background, border, resizers, call-out boxes,
 * title bars and their buttons. A title bar takes one of two ways: a window that is also a
 * MenuTitleBar goes through drawMainTitle, which hands out the width from right to left, and
 * another window just shows its name. The buttons are made once, paint themselves from stored
 * shapes and are placed in a separate call. Their size and the room the main title leaves for them
 * both come from uiMenuDlgSize, so these have to stay in step.
 */
#include "settings/Settings.h"
#include "ui/widgets/DialogHost.h"
#include "ui/widgets/Drawing.h"
#include "ui/widgets/LookAndFeel.h"
#include "ui/widgets/lookandfeel/Skin.h"

namespace
{
// Shapes lie in a square of 100.
class MyDocumentWindowButton : public juce::Button
{
public:
    MyDocumentWindowButton (const juce::String& name, juce::Colour colour, juce::Path normal, juce::Path toggled)
        : juce::Button (name), colour (colour), normalShape (std::move (normal)), toggledShape (std::move (toggled))
    {
    }

    // The toggled shape matters for the maximise button, which JUCE toggles while the window is
    // full screen.
    void paintButton (juce::Graphics& g, bool mouseOver, bool down) override
    {
        const int size = getHeight();
        if (mouseOver)
        {
            g.setColour (colour.withAlpha (0.4f));
            g.fillRect (2, 2, juce::jmax (size - 4, 0), juce::jmax (size - 4, 0));
        }
        const auto& shape = getToggleState() ? toggledShape : normalShape;
        // The shape fills the middle half of a centred square: a height of 24 is reduced by 6 on
        // each side and leaves 12.
        const auto place = getLocalBounds().withSizeKeepingCentre (size, size).toFloat().reduced (0.25f * float (size));
        g.setColour (isEnabled() && ! down ? colour : colour.withAlpha (0.6f));
        // Keeping the proportions matters for the minimise line, whose bounds are 100 by 15:
        // stretched to fit, it would become a solid block.
        g.fillPath (shape, shape.getTransformToScaleToFit (place, true));
    }

private:
    const juce::Colour colour;
    const juce::Path normalShape, toggledShape;
};

// Adds the line as a closed outline, so that paintButton can draw a whole shape with one fillPath.
void addLine (juce::Path& path, float x1, float y1, float x2, float y2)
{
    path.addLineSegment ({x1, y1, x2, y2}, 15.0f);
}

// The horizontal lines reach over the corners.
void addSquare (juce::Path& path, float left, float top, float size)
{
    const float right = left + size, bottom = top + size;
    addLine (path, left, top, left, bottom);
    // 7.5 is half the line's thickness, so the ends are flush with the outer edges of the upright
    // lines: a square from 0 to 100 gets lines from -7.5 to 107.5.
    addLine (path, left - 7.5f, bottom, right + 7.5f, bottom);
    addLine (path, right, bottom, right, top);
    addLine (path, right + 7.5f, top, left - 7.5f, top);
}

// Sized by the first title bar they are for.
const juce::Font& mainTitleFont (int barHeight)
{
    // A bar of 28 gives 21; from 32 upwards it stays at 24.
    static const auto font = makeFontBold (0.75f * float (juce::jmin (barHeight, 32)));
    return font;
}

const juce::Font& fileNameFont (int barHeight)
{
    static const auto font = makeFontBold (0.6f * float (juce::jmin (barHeight, 28)));
    return font;
}

const juce::Font& dialogTitleFont()
{
    static const auto font = makeFontBold (17.0f);
    return font;
}

// Dividing by 1.5 instead of 2 sets the text lower than the middle, and the 2 lifts it again: a
// bar of 32 with a font of 24 gives 3.
int titleY (int barHeight, const juce::Font& font)
{
    return int ((float (barHeight) - font.getHeight()) / 1.5f - 2);
}

// The end of a file name tells more than its beginning.
juce::String cutAtLeft (const juce::String& name, const juce::Font& font, int space)
{
    const auto width = float (font.getStringWidth (name));
    if (width <= float (space))
        return name;
    // Below the width of the dots and two letters, nothing is shown rather than a useless stump.
    if (space < font.getStringWidth ("...nc"))
        return {};
    // Estimates the cut from the average width of a character. For 40 characters of 400 pixels and
    // a space of 300, a quarter is 10; 3 more make way for the dots, so 13 go. Letters differ in
    // width, so the result can still be a little too wide, and the caller has to limit it.
    return "..." + name.substring (int (float (name.length()) * (1.0f - float (space) / width) + 3));
}

// From the right: room for the buttons, the title, the file name, the menu bar.
void drawMainTitle (juce::Graphics& g, const juce::DocumentWindow& window, const MenuTitleBar& menuBar, int width, int height,
                    const juce::Image* icon)
{
    const auto& settings = Settings();
    const juce::Colour colour (settings.uiMenuColorTitleText);
    const bool active = window.isActiveWindow();
    const juce::Colour back (settings.uiMenuColorTitleBack);
    if (! back.isTransparent())
        drawRoundedBox (g, {settings.uiGap, 0, juce::jmax (width - settings.uiGap, 0) - settings.uiGap, height - settings.uiGap},
                        juce::Colour (settings.uiColorOutline), back, settings.uiOutlineRadius, settings.uiOutlineThick);

    constexpr int border = 4; // of a window that isn't maximised: menus and buttons stay where they are with it
    if (window.isFullScreen())
        g.setOrigin (0, border);
    // The jmin calls keep widths from going negative in a narrow window. For example, with width
    // 1200, uiMenuDlgSize 24 and a menu that ends at 400, right is 984; a title of 150 then starts
    // at 834.
    int right = width - juce::jmin (width, 9 * settings.uiMenuDlgSize);
    int menuRight = juce::jmin (right, menuBar.GetMenuBarBounds().getRight());

    const auto& titleFont = mainTitleFont (height);
    const auto title = window.getName() + (settings.saveDisabled != 0 ? "(R)" : "");
    const int titleWidth = juce::jmin (titleFont.getStringWidth (title), right - menuRight);
    right -= titleWidth;
    g.setFont (titleFont);
    g.setColour (active ? colour : colour.withAlpha (0.6f));
    g.drawText (title, right, titleY (height, titleFont), titleWidth, height, juce::Justification::topLeft, true);
    // The icon is a condition for the file name too: without one, the drawing ends with the title.
    if (icon == nullptr)
        return;

    if (const auto fileName = menuBar.GetProgramFileName(); fileName.isNotEmpty())
    {
        const auto& font = fileNameFont (height);
        menuRight = juce::jmin (menuRight, right);
        // Keeps one uiMenuDlgSize free before the title, or less if there is less. With 400 and
        // 834 from above, 410 remain; a name 200 wide is then drawn from 610 to 810.
        const int space = right - menuRight - juce::jmin (right - menuRight, settings.uiMenuDlgSize);
        const auto shown = cutAtLeft (fileName, font, space);
        const int shownWidth = juce::jmin (space, font.getStringWidth (shown));
        g.setFont (font);
        g.setColour (colour.withAlpha (active ? 0.85f : 0.6f));
        g.drawText (shown, menuRight + space - shownWidth, titleY (height, font), shownWidth, height,
                    juce::Justification::topRight, true);
    }
    g.setOpacity (active ? 1.0f : 0.6f);
    g.drawImageAt (*icon, height / 2 - icon->getWidth() / 2 + settings.uiGap, height / 2 - icon->getHeight() / 2 - 2);
}
}

void MyLookAndFeel::fillResizableWindowBackground (juce::Graphics& g, int, int, const juce::BorderSize<int>&,
                                                   juce::ResizableWindow&)
{
    // The plain colour goes first, as it shows through wherever the skin image is transparent.
    g.fillAll (juce::Colour (Settings().uiColorBack));
    if (skinImage().isValid())
    {
        g.setTiledImageFill (skinImage(), 0, 0, 1.0f);
        g.fillAll();
    }
}

void MyLookAndFeel::drawResizableWindowBorder (juce::Graphics& g, int width, int height, const juce::BorderSize<int>&,
                                               juce::ResizableWindow&)
{
    g.setColour (juce::Colour (Settings().uiColorOutline));
    // A rectangle of floats selects the drawRect that takes a fractional thickness.
    g.drawRect (juce::Rectangle<int> (width, height).toFloat(), Settings().uiOutlineThick);
}

void MyLookAndFeel::drawCornerResizer (juce::Graphics& g, int width, int height, bool mouseOver, bool dragging)
{
    const juce::Colour outline (Settings().uiColorOutline);
    g.setColour (mouseOver || dragging ? outline : outline.withAlpha (0.5f));
    const auto w = float (width), h = float (height);
    // Draws parallel diagonals that get shorter towards the corner. Their ends lie one pixel
    // outside, so the edge of the component cuts them off cleanly.
    for (const float part : {0.0f, 0.3f, 0.6f, 0.9f})
        g.drawLine (w * part, h + 1, w + 1, h * part, 0.1f * juce::jmin (w, h));
}

void MyLookAndFeel::drawStretchableLayoutResizerBar (juce::Graphics& g, int width, int height, bool vertical, bool mouseOver,
                                                     bool dragging)
{
    if (! mouseOver && ! dragging)
        return;
    const auto w = float (width), h = float (height);
    g.setColour (juce::Colour (Settings().uiColorOutline));
    // A hairline in the middle of the bar that stops 8 short of both ends: a bar of 6 by 200 gets
    // 1 by 184.
    if (vertical)
        g.fillRect (w / 2 - 0.5f, 8.0f, 1.0f, h - 16);
    else
        g.fillRect (8.0f, h / 2 - 0.5f, w - 16, 1.0f);
}

// JUCE passes the box's cached image by reference, so the mask made here is still there at the
// next paint and isn't built again.
void MyLookAndFeel::drawCallOutBoxBackground (juce::CallOutBox& box, juce::Graphics& g, const juce::Path& path, juce::Image& mask)
{
    const juce::PathStrokeType outline (2.5f);
    if (mask.isNull()) // the box has a new outline
    {
        // The mask is made in physical pixels, or it would look coarse on a scaled display: a box
        // of 200 by 100 at scale 1.5 needs 300 by 150. The transform lets the path keep its
        // logical coordinates.
        const float scale = g.getInternalContext().getPhysicalPixelScaleFactor();
        mask = {juce::Image::SingleChannel, juce::roundToInt (float (box.getWidth()) * scale),
                juce::roundToInt (float (box.getHeight()) * scale), true};
        juce::Graphics shape (mask);
        shape.addTransform (juce::AffineTransform::scale (scale));
        shape.fillPath (path);
        shape.strokePath (path, outline);
        cutToOutline (box, mask);
    }
    g.setColour (juce::Colour (Settings().uiColorText));
    g.strokePath (path, outline);
    // The opaque fill covers the inner half of the stroke, which leaves 1.25 of the 2.5 visible.
    // The cast selects the withAlpha that counts to 255 and not to 1.
    g.setColour (juce::Colour (Settings().uiColorBack).withAlpha (uint8_t (255)));
    g.fillPath (path);
}

void MyLookAndFeel::drawDocumentWindowTitleBar (juce::DocumentWindow& window, juce::Graphics& g, int width, int height, int, int,
                                                const juce::Image* icon, bool)
{
    // A cross cast: MenuTitleBar needn't be related to DocumentWindow, as the object's real type
    // decides.
    if (const auto* menuBar = dynamic_cast<MenuTitleBar*> (&window))
    {
        drawMainTitle (g, window, *menuBar, width, height, icon);
        return;
    }
    if (window.getName().isEmpty())
        return;
    const juce::Colour colour (Settings().uiMenuColorTitleText);
    g.setFont (dialogTitleFont());
    g.setColour (window.isActiveWindow() ? colour : colour.withAlpha (0.6f));
    g.drawText (window.getName(), 10, 1, window.getWidth() - 50, height, juce::Justification::centredLeft, true);
}

// The caller takes ownership of the button. An unknown type gives nullptr.
juce::Button* MyLookAndFeel::createDocumentWindowButton (int type)
{
    juce::Path shape;
    switch (type)
    {
        case juce::DocumentWindow::closeButton:
            addLine (shape, 0, 0, 100, 100);
            addLine (shape, 100, 0, 0, 100);
            return new MyDocumentWindowButton ("close", juce::Colour (0xff9a131d), shape, shape);
        case juce::DocumentWindow::minimiseButton:
            addLine (shape, 0, 50, 100, 50);
            return new MyDocumentWindowButton ("minimise", juce::Colour (0xffaa8811), shape, shape);
        case juce::DocumentWindow::maximiseButton:
        {
            addSquare (shape, 0, 0, 100);
            // Two squares of 70, shifted by 30, fill the same 100 as the single one.
            juce::Path restore;
            addSquare (restore, 0, 0, 70);
            addSquare (restore, 30, 30, 70);
            return new MyDocumentWindowButton ("maximise", juce::Colour (0xff0a830a), shape, restore);
        }
        default: return nullptr;
    }
}

void MyLookAndFeel::positionDocumentWindowButtons (juce::DocumentWindow&, int x, int y, int width, int height,
                                                   juce::Button* minimise, juce::Button* maximise, juce::Button* close,
                                                   bool onLeft)
{
    const int size = Settings().uiMenuDlgSize + 4;
    // At least 4 from the top even if y is 0, the same shift that drawMainTitle gives a
    // full-screen title.
    const int top = juce::jmax (y, 4) + (height - size) / 2 - Settings().uiGap / 2;
    int left = onLeft ? x + 4 : x + width - size - size / 4;
    // Buttons that don't exist take no room, so the rest close up. On the right, with x 0, width
    // 400 and size 24, close lies at 370, maximise at 340 and minimise at 316; only close has a
    // gap of size / 4 beside it.
    const auto place = [&] (juce::Button* button, int gap)
    {
        if (button == nullptr)
            return;
        button->setBounds (left, top, size, size);
        left += onLeft ? size : -(size + gap);
    };
    place (close, size / 4);
    // Placing starts at the outer edge, so the order differs by side: close, minimise, maximise
    // from the left edge, but close, maximise, minimise from the right one.
    place (onLeft ? minimise : maximise, 0);
    place (onLeft ? maximise : minimise, 0);
}
