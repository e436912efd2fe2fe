/*
 * Builds a dialog out of single items and keeps a value for each. Every Add function settles place
 * and size, makes the widget and hands it to Register, which appends item and value to two lists
 * that share one index. Fields report changes through the listener calls, which write into the
 * value list, so values can be read without asking the widgets. Adding only enlarges the stored
 * content size. ApplySize has to follow the last item, which openScriptDialog sees to before it
 * opens the window.
 */
#include "ui/dialogs/CustomDialog.h"

#include "ui/widgets/Sliders.h"

// Numbers come from lines of programs and from scripts: any of them may be wrong.
namespace
{
// NaN is unequal even to itself, so test for it with std::isnan, not with ==.
constexpr double noValue = std::numeric_limits<double>::quiet_NaN();
constexpr int rowHeight = 22;
constexpr int itemWidth = 150;
constexpr int captionWidth = 80;
constexpr int itemGap = 10;
// Keeps sums such as place + size + gap far below the overflow of int.
constexpr int largest = 20000;

// Sizes of 0 or less give the fallback, which is not limited itself: 30000 becomes 20000, and -1
// becomes otherwise.
int sizeOr (int wanted, int otherwise)
{
    return wanted > 0 ? juce::jmin (wanted, largest) : otherwise;
}
}

// The base class is constructed first, so the button sizes can be used here. A width below 190
// counts as 260, and a height below 132 as 132. Larger buttons add their excess over 70 x 26: a
// width of 300 with buttons 90 wide gives 320.
Comp_DlgCustom::Comp_DlgCustom (const juce::String& dialogTitle, int flags, int width, int height, int buttonWidth,
                                int buttonHeight)
    : Comp_WithButtons (false, false, true, (flags & NoCancel) == 0, buttonWidth, buttonHeight),
      ContentWidth ((width >= 190 ? sizeOr (width, 0) : 260) + GetButtonWidth() - 70),
      ContentHeight (juce::jmax (sizeOr (height, 0), 132) + GetButtonHeight() - 26)
{
    setName (dialogTitle);
    title = dialogTitle;
    ApplySize();
}

Comp_DlgCustom::~Comp_DlgCustom()
{
    // Its window would go on to block the others.
    if (auto* window = GetDocumentWindow())
        window->Close (DialogCancel);
    while (! Items.isEmpty())
        Items.removeLast();
}

void Comp_DlgCustom::ApplySize()
{
    setBounds (0, 0, ContentWidth, ContentHeight);
}

// An index out of range gives NaN, just as an image or a label does.
double Comp_DlgCustom::GetValue (int index) const
{
    return index >= 0 && index < GetItemCount() ? Values[size_t (index)] : noValue;
}

juce::Point<int> Comp_DlgCustom::GetItemsEnd() const
{
    // An empty rectangle doesn't count in a union, so the origin is not drawn in. Without items
    // the result is (0, 0).
    juce::Rectangle<int> all;
    for (const auto* item : Items)
        all = all.getUnion (item->getBounds());
    return all.getBottomRight();
}

// ---- Items ----

Comp_DlgCustom::Place Comp_DlgCustom::ResolvePlace (int x, int y) const
{
    // The two limits differ: an x of -5 is a real position left of the edge, while a y of -5
    // already means the next free row.
    return {x < -32767 ? NextX : juce::jmin (x, largest), y < 0 ? NextY : juce::jmin (y, largest)};
}

void Comp_DlgCustom::SetColour (MyBaseComp& field, uint32_t argb)
{
    // The colour is made opaque, so 0x00ff0000 shows as full red. Black has to come with its
    // alpha, as 0xff000000, because 0 means no colour of its own.
    if (argb != 0)
        field.GetCaptionLabel().setColour (juce::Label::textColourId, juce::Colour (argb | 0xff000000u));
}

int Comp_DlgCustom::SetCaption (MyBaseComp& field, const juce::String& caption)
{
    if (caption.isEmpty())
        return 0;
    field.SetCaption (caption + ":");
    return captionWidth;
}

// Takes ownership of the item. The listener is attached only here, after the Add function has set
// the first value, so that value has to be passed in. Item and value must be appended together, or
// the indices drift apart.
int Comp_DlgCustom::Register (juce::Component* item, MyBaseComp* field, Place place, int w, int h, double value)
{
    Items.add (item);
    Values.push_back (value);
    const int index = GetItemCount() - 1;
    if (field != nullptr)
    {
        field->SetListener (this);
        field->ItemIndex = index;
    }
    addAndMakeVisible (item);
    // The next item starts at the x that was asked for, without the shift for a caption, so
    // captions line up. An item at y 10 with height 22 puts the next one at y 42.
    NextX = place.x;
    NextY = place.y + h + itemGap;
    ContentWidth = juce::jmax (ContentWidth, place.x + w + itemGap);
    ContentHeight = juce::jmax (ContentHeight, place.y + h + GetButtonHeight() + 54);
    return index;
}

int Comp_DlgCustom::AddImage (const juce::Image& image, const juce::String& name, int x, int y, int w, int h)
{
    const auto place = ResolvePlace (x, y);
    // A picture that could not be loaded has size 0. It still takes an index, so the items after
    // it keep theirs.
    w = sizeOr (w, image.getWidth());
    h = sizeOr (h, image.getHeight());
    auto* item = new MyImage();
    item->setName (name);
    item->SetImage (image);
    item->setBounds (place.x, place.y, w, h);
    return Register (item, nullptr, place, w, h, noValue);
}

int Comp_DlgCustom::AddLabel (const juce::String& text, int x, int y, int w, int h, uint32_t argb)
{
    const auto place = ResolvePlace (x, y);
    auto* item = new MyLabel();
    item->setName (text);
    item->SetText (text);
    SetColour (*item, argb);
    // SetColour reaches only the caption label, so the text of the item is coloured separately.
    if (argb != 0)
        item->setColour (juce::Label::textColourId, juce::Colour (argb | 0xff000000u));
    w = sizeOr (w, itemWidth);
    h = juce::jmax (sizeOr (h, rowHeight), item->height);
    item->setBounds (place.x, place.y, w, h);
    return Register (item, item, place, w, h, noValue);
}

int Comp_DlgCustom::AddCheckbox (const juce::String& caption, const juce::StringArray& items, int value, int x, int y, int w, int,
                                 uint32_t argb)
{
    const auto place = ResolvePlace (x, y);
    auto* item = new MyRadioButton();
    const int offset = SetCaption (*item, caption);
    SetColour (*item, argb);
    if (items.isEmpty())
        item->AddItem ({}, value != 0, false, sizeOr (w, itemWidth));
    // A given w is the width of one button, not of the row; 0 gives 60 and a negative one 100.
    // With three choices a value of 2 selects the second.
    for (int i = 0; i < items.size(); ++i)
        item->AddItem (items[i], value == i + 1, true, sizeOr (w, w < 0 ? 100 : 60));
    w = offset + item->width;
    item->setBounds (place.x + offset, place.y, w, item->height);
    return Register (item, item, place, w, item->height, items.isEmpty() ? value != 0 : value);
}

int Comp_DlgCustom::AddInput (const juce::String& caption, int decimals, int x, int y, int w, double value, double min,
                              double max, int h, uint32_t argb, int moreDecimals)
{
    constexpr double limit = 1e6;
    if (! std::isfinite (min))
        min = -limit;
    if (! std::isfinite (max))
        max = limit;
    // Comes after both replacements, because comparisons with NaN are false and would leave a
    // wrong order. Limits of 10 and 5 become 5 to 10.
    if (min > max)
        std::swap (min, max);

    const auto place = ResolvePlace (x, y);
    auto* item = new MySlider();
    const int offset = SetCaption (*item, caption);
    SetColour (*item, argb);
    // Turns a count of decimals into a step: 3 gives 0.001, and counts outside 0 to 7 are limited.
    // With decimals 2 and moreDecimals 2 the two steps are 0.0001 and 0.01.
    const auto unitOf = [] (int places) { return std::pow (10.0, -juce::jlimit (0, 7, places)); };
    item->SetRange (min, max, unitOf (decimals + moreDecimals), unitOf (decimals), juce::jmax (max, 0.0), noValue);
    item->SetValue (std::isfinite (value) ? value : 0.0);
    w = sizeOr (w, itemWidth);
    h = juce::jmax (sizeOr (h, rowHeight), item->height);
    item->setBounds (place.x + offset, place.y, w, h);
    // The value is read back from the field, so that the list starts with what the field holds and
    // not with what was asked for.
    return Register (item, item, place, w, h, item->GetValue());
}

// ---- Changes ----

// Pressed by a pendant it finds what is still being typed.
void Comp_DlgCustom::OnOK()
{
    for (auto* item : Items)
        if (auto* input = dynamic_cast<MySlider*> (item))
            input->HideEditor (false);
    // The owner reads this with GetResult after the window has closed, to tell OK from the other
    // ways out.
    Result = DialogOK;
}

void Comp_DlgCustom::DoubleValueChanged (MyBaseComp* field, double value)
{
    if (field->ItemIndex >= 0 && field->ItemIndex < GetItemCount())
        Values[size_t (field->ItemIndex)] = value;
}

// Of two buttons that change at once either may report first.
void Comp_DlgCustom::MultiValueChanged (MyBaseComp* field, int item, bool state)
{
    if (field->ItemIndex < 0 || field->ItemIndex >= GetItemCount())
        return;
    // From choice 1 to 3: if "on" comes first, the value becomes 3, and the late "off" of choice 1
    // no longer matches and changes nothing. If "off" comes first, the value passes through 0. A
    // single check box is item 0 and so gives 1 or 0.
    auto& value = Values[size_t (field->ItemIndex)];
    if (state)
        value = item + 1;
    else if (value == item + 1)
        value = 0;
}

// ---- Window ----

// Frame, title bar and margins take their part of the window.
static void fitWindow (MyDocumentWindow& window, const Comp_DlgCustom& dialog)
{
    // Only ever enlarges the window. If the items end at x 400 and the dialog is 380 wide, the
    // window grows by 30, the gap included.
    const auto end = dialog.GetItemsEnd();
    const int moreWidth = juce::jmax (0, end.x + itemGap - dialog.getWidth());
    const int moreHeight = juce::jmax (0, end.y + itemGap + dialog.marginBottom - dialog.getHeight());
    window.setBounds (window.getBounds().withSizeKeepingCentre (window.getWidth() + moreWidth, window.getHeight() + moreHeight));
}

// The dialog is held by reference and not owned by the window, so the caller has to keep it alive
// while the window is open.
MyDocumentWindow* openScriptDialog (Comp_DlgCustom& dialog, std::function<void (int result)> closed)
{
    dialog.ApplySize();
    DialogOptions options;
    options.ownsPanel = false;
    options.beforeShown = [&dialog] (MyDocumentWindow& window) { fitWindow (window, dialog); };
    dialog.OpensByItself();
    return openDialog (&dialog, std::move (closed), options);
}
