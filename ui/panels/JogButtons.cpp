/*
 * Shows arrow buttons that jog the machine's axes, in one column per axis or in a cross for two
 * neighbouring axes. Build creates the columns from the settings, and resized sets out those that
 * the position display lists, in its order. A press makes an arrow `held`; Tell then sends its
 * directions to the jog device and keeps a timer running until the arrow is released. Every change
 * of `held` has to be followed by Tell, because that is what stops the jog.
 */
#include "ui/panels/JogButtons.h"

#include "app/core/Globals.h"
#include "core/Axis.h"
#include "motion/engine/JogDevice.h"
#include "ui/widgets/Icons.h"

// One arrow of a column. The signs say where it goes on the column's axis and on the one after it.
struct JogArrow
{
    // 1 or -1 for a direction, 0 for an axis that the arrow leaves alone. Two signs other than 0
    // make a diagonal.
    int sign1, sign2;
    bool step;
    int icon;
    float boxWidth, boxHeight, xOffset, yOffset, turn; // turn in eighths, clockwise
    juce::Rectangle<int> bounds;
};

namespace
{
constexpr int side = 33; // of the large buttons
constexpr int columnGap = 9;
// With more rows than this the columns stand side by side without a gap.
constexpr int mostRowsWithGaps = 4;

using Points = std::vector<juce::Point<float>>;

// The values index iconShapes, so both must keep the same order.
enum Icon
{
    ChevronUp,
    ChevronDown,
    ChevronLeft,
    ChevronRight,
    TriangleUp,
    TriangleRight,
    TriangleLeft,
    TriangleDown
};

// Outlines, the triangles with a hole; in a square of 32.
// clang-format off
const std::vector<std::vector<Points>> iconShapes = {
    {{{16, 6.59f}, {15.28f, 7.28f}, {2.78f, 19.78f}, {4.22f, 21.22f}, {16, 9.44f}, {27.78f, 21.22f}, {29.22f, 19.78f}, {16.72f, 7.28f}}},
    {{{4.22f, 10.78f}, {2.78f, 12.22f}, {15.28f, 24.72f}, {16, 25.41f}, {16.72f, 24.72f}, {29.22f, 12.22f}, {27.78f, 10.78f}, {16, 22.56f}}},
    {{{19.03f, 4.28f}, {8.03f, 15.28f}, {7.34f, 16}, {8.03f, 16.72f}, {19.03f, 27.72f}, {20.47f, 26.28f}, {10.19f, 16}, {20.47f, 5.72f}}},
    {{{12.97f, 4.28f}, {11.53f, 5.72f}, {21.81f, 16}, {11.53f, 26.28f}, {12.97f, 27.72f}, {23.97f, 16.72f}, {24.66f, 16}, {23.97f, 15.28f}}},
    {{{16, 8.59f}, {3.59f, 21}, {28.41f, 21}}, {{16, 11.44f}, {23.56f, 19}, {8.44f, 19}}},
    {{{12, 4.59f}, {23.41f, 16}, {12, 27.41f}}, {{14, 9.44f}, {20.56f, 16}, {14, 22.56f}}},
    {{{20, 4.59f}, {8.59f, 16}, {20, 27.41f}}, {{18, 9.44f}, {11.44f, 16}, {18, 22.56f}}},
    {{{3.59f, 12}, {28.41f, 12}, {16, 24.41f}}, {{8.44f, 14}, {23.56f, 14}, {16, 21.56f}}},
};
// clang-format on

const std::vector<JogArrow> columnArrows = {
    {1, 0, false, TriangleUp, 28, 28, 0, -3, 0, {0, 0, side, side}},
    {1, 0, true, ChevronUp, 24, 12, 0, 0, 0, {0, 33, side, 16}},
    {-1, 0, true, ChevronDown, 24, 12, 0, 0, 0, {0, 49, side, 16}},
    {-1, 0, false, TriangleDown, 28, 28, 0, 3, 0, {0, 65, side, side}},
};

// Diagonals reuse the upright triangles: TriangleUp with turn -1 is turned 45 degrees
// anticlockwise and points up and left, matching the signs -1 and 1. The bounds reach from 6 to
// 105, the width that Comp_JogButton gives a cross.
const std::vector<JogArrow> crossArrows = {
    {-1, 0, false, TriangleLeft, 18, 28, -3, 0, 0, {6, 33, 22, side}},
    {-1, 0, true, ChevronLeft, 12, 12, 0, 0, 0, {28, 41, 16, 16}},
    {1, 0, true, ChevronRight, 12, 12, 0, 0, 0, {67, 41, 16, 16}},
    {1, 0, false, TriangleRight, 18, 28, 3, 0, 0, {83, 33, 22, side}},
    {0, 1, false, TriangleUp, 28, 18, 0, -3, 0, {39, 0, side, 22}},
    {0, 1, true, ChevronUp, 12, 12, 0, 0, 0, {47, 22, 16, 16}},
    {0, -1, true, ChevronDown, 12, 12, 0, 0, 0, {47, 61, 16, 16}},
    {0, -1, false, TriangleDown, 28, 18, 0, 3, 0, {39, 77, side, 22}},
    {-1, 1, false, TriangleUp, 28, 28, -1, -1, -1, {6, 0, side, side}},
    {1, 1, false, TriangleUp, 28, 28, 1, -1, 1, {72, 0, side, side}},
    {-1, -1, false, TriangleDown, 28, 28, -1, 1, 1, {6, 66, side, side}},
    {1, -1, false, TriangleDown, 28, 28, 1, 1, -1, {72, 66, side, side}},
};

std::unique_ptr<juce::Drawable> imageOf (const JogArrow& arrow)
{
    juce::Path path;
    // With the even-odd rule the inner outline of a triangle cuts a hole; with non-zero winding it
    // could be filled in.
    path.setUsingNonZeroWinding (false);
    for (const auto& outline : iconShapes[size_t (arrow.icon)])
    {
        path.startNewSubPath (outline.front());
        for (const auto& point : outline)
            path.lineTo (point);
        path.closeSubPath();
    }
    juce::MemoryOutputStream data;
    path.writePathToStream (data);
    return createDrawableFromPathData (data.getData(), data.getDataSize(), juce::Colour (Settings().uiJogColorArrows), 0,
                                       arrow.boxWidth, arrow.boxHeight, arrow.xOffset, arrow.yOffset,
                                       arrow.turn * juce::MathConstants<float>::pi / 4);
}

int directionOf (int axis, int sign)
{
    // For sign 0 no letter is looked up. That matters for a plain column, whose `axis + 1` may be
    // past the last axis.
    return sign == 0 ? 0 : dirBitFromLetter (axisLetterFromIndex (axis), sign > 0);
}

juce::String nameOf (const JogArrow& arrow, int axis)
{
    juce::String name;
    // Gives "X+" or "X+ Step" for a column and "X-Y+" for a diagonal, when the axes have the
    // letters X and Y.
    for (const auto& [index, sign] : {std::pair (axis, arrow.sign1), std::pair (axis + 1, arrow.sign2)})
        if (sign != 0)
            name << axisLetterFromIndex (index) << (sign > 0 ? "+" : "-");
    return arrow.step ? name + " Step" : name;
}
}

// The direction bits of both axes are joined, so a diagonal arrow jogs two axes at once.
Comp_JogDrawableButton::Comp_JogDrawableButton (const JogArrow& arrow, int axis)
    : juce::DrawableButton (nameOf (arrow, axis), ImageFitted),
      dirMask (directionOf (axis, arrow.sign1) | directionOf (axis + 1, arrow.sign2)), isStep (arrow.step)
{
    setWantsKeyboardFocus (false); // a key must not press it
    // The button makes its own copy of the drawable, so the temporary one may go.
    setImages (imageOf (arrow).get());
    setBounds (arrow.bounds);
}

Comp_JogButton::Comp_JogButton (int axis, bool cross, Comp_JogButtons& listener) : width (cross ? 3 * side + 6 : side)
{
    if (cross)
    {
        AddLetter (axis, {-6, 44, 24, 10}, juce::Justification::centredLeft);
        AddLetter (axis + 1, {43, 99, 24, 10}, juce::Justification::centred);
    }
    else
        AddLetter (axis, {0, 98, side, 10}, juce::Justification::centred);

    for (const auto& arrow : cross ? crossArrows : columnArrows)
    {
        auto button = std::make_unique<Comp_JogDrawableButton> (arrow, axis);
        // Both registrations are needed: the button listener reports the release, the mouse
        // listener the press. The listener is called through a plain pointer and must outlive the
        // buttons.
        button->addListener (&listener);
        button->addMouseListener (&listener, false);
        addAndMakeVisible (*button);
        parts.push_back (std::move (button));
    }
}

void Comp_JogButton::AddLetter (int axis, juce::Rectangle<int> bounds, juce::Justification justification)
{
    auto label = std::make_unique<juce::Label> (juce::String(),
                                                juce::String::charToString (juce::juce_wchar (axisLetterFromIndex (axis))));
    label->setJustificationType (justification);
    label->setColour (juce::Label::textColourId, juce::Colour (Settings().uiJogColorArrows));
    label->setBounds (bounds);
    addAndMakeVisible (*label);
    parts.push_back (std::move (label));
}

// A deleted button reports no release.
Comp_JogButtons::~Comp_JogButtons()
{
    held = nullptr;
    Tell();
}

void Comp_JogButtons::Build()
{
    // The columns are about to be deleted, and `held` may point into one of them. Tell with no
    // held arrow sends a jog without direction and stops the timer.
    held = nullptr;
    Tell();
    const auto& s = Settings();
    // A cross covers its axis and the next, so axis 0 takes 1 with it and axis 6 takes 7. The
    // entry of the second axis stays null.
    const auto isCross = [&s] (int axis) { return (axis == 0 && s.uiJogCrossXY != 0) || (axis == 6 && s.uiJogCrossUV != 0); };
    for (int axis = 0; axis < axisCount; ++axis)
    {
        auto& column = columns[size_t (axis)];
        column = nullptr;
        if (axis > 0 && isCross (axis - 1))
            continue; // the cross before it has this axis too
        column = std::make_unique<Comp_JogButton> (axis, isCross (axis), *this);
        // Added invisible; resized shows the columns that have a row.
        addChildComponent (*column);
    }

    // The 10 is the left margin that resized trims. Rows for axes 0, 1 and 2 with a cross for the
    // first two give 10 + (9 + 105) + 9 + (9 + 33) = 175: a null column still counts its gap.
    preferredWidth = 10;
    VisitColumns ([this] (const Comp_JogButton* column, int gap)
                  { preferredWidth += gap + (column != nullptr ? column->GetColumnWidth() : 0); });
}

void Comp_JogButtons::VisitColumns (const std::function<void (Comp_JogButton*, int)>& visit) const
{
    const auto& s = Settings();
    // Rows with an axis number out of range are left out. `visit` gets null for an axis that
    // belongs to a cross, so each caller has to test for it.
    for (int row = 0; row < s.uiPositionNoOfRows; ++row)
        if (const int axis = s.uiPositionAxisOrder[row]; axis >= 0 && axis < axisCount)
            visit (columns[size_t (axis)].get(), s.uiPositionNoOfRows <= mostRowsWithGaps ? columnGap : 0);
}

void Comp_JogButtons::resized()
{
    // All are hidden first, so that a column whose axis has left the position display doesn't stay
    // on screen.
    for (auto& column : columns)
        if (column != nullptr)
            column->setVisible (false);
    auto area = getLocalBounds().withTrimmedTop (5).withTrimmedLeft (10);
    VisitColumns (
        [&area] (Comp_JogButton* column, int gap)
        {
            if (column != nullptr)
            {
                column->setBounds (area.removeFromLeft (column->GetColumnWidth()));
                column->setVisible (true);
            }
            area.removeFromLeft (gap);
        });
}

// A held button goes down again each time the pointer comes back to it: only the press itself jogs.
void Comp_JogButtons::mouseDown (const juce::MouseEvent& event)
{
    // The cast gives null for a press on the panel itself, which leaves `held` as it is. A press
    // with another mouse button than the left is dropped again in Tell.
    const auto* arrow = dynamic_cast<const Comp_JogDrawableButton*> (event.eventComponent);
    if (arrow != nullptr && arrow->isDown())
        held = arrow;
    Tell();
}

void Comp_JogButtons::buttonStateChanged (juce::Button* button)
{
    // Changes of other buttons, such as the pointer passing over them, are ignored. The release of
    // the held one stops the jog at once instead of at the next tick.
    if (button == held && ! button->isDown())
        Tell();
}

// Called again and again while a button is held. Its release may have gone to another window, so the display is asked.
void Comp_JogButtons::Tell()
{
    constexpr int interval = 50; // ms
    // Both must hold: the button is still drawn as down and the left mouse button is really
    // pressed. If either fails, the same call goes on to send the stop.
    if (held != nullptr && ! (held->isDown() && juce::ModifierKeys::getCurrentModifiersRealtime().isLeftButtonDown()))
        held = nullptr;
    // Starts at zero for each axis, so a call without a held arrow asks for no movement.
    std::array<double, axisCount> directions{};
    dirMaskToUnitValues (held != nullptr ? held->dirMask : 0, directions.data());
    Globals().jogDevice->SetJog (directions.data(), held != nullptr && held->isStep, JogDeviceCls::SourceButtons);
    // The timer runs only while an arrow is held, so a release that sent no event is noticed at
    // the next tick, after about 50 ms.
    if (held != nullptr)
        startTimer (interval);
    else
        stopTimer();
}
