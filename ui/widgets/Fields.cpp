/*
 * Implements the form fields on top of JUCE controls: texts, choices, buttons, addresses and
 * separators. An input field registers itself, or the controls inside it, with the toolkit and
 * translates each callback into one call on the field's listener, if one is set. Its setters use
 * silent updates, so code can fill a form without triggering these calls. Captions are attached to
 * their control, and the control takes over the name that the first caption gave.
 */
#include "ui/widgets/Fields.h"

#include "settings/Settings.h"
#include "ui/widgets/Drawing.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
constexpr int rowHeight = 22;

// A field is passed twice, once for each of its bases, because the name is read from the caption
// label and stored in the component.
void nameAfterCaption (MyBaseComp& field, juce::Component& control)
{
    control.setName (field.GetCaptionLabel().getName());
}

// Text that is there already keeps the colour it was typed in.
void recolour (juce::TextEditor& editor)
{
    // The last argument keeps the editor's own text colour unchanged. If the dimmed colour were
    // stored there, the next call would start from it and go from half to a quarter of the
    // opacity.
    editor.applyColourToAllText (
        editor.findColour (juce::TextEditor::textColourId).withMultipliedAlpha (editor.isEnabled() ? 1.0f : 0.5f), false);
}

// Space ticks it. Return is the dialog's.
class TickBox : public juce::ToggleButton
{
public:
    using juce::ToggleButton::ToggleButton;

    bool keyPressed (const juce::KeyPress& key) override
    {
        if (! key.isKeyCode (juce::KeyPress::spaceKey))
            return false;
        triggerClick();
        return true;
    }
};
}

// ---- Texts ----

MyLabel::MyLabel()
{
    setFont (makeFontBold (14.0f));
    setJustificationType (juce::Justification::centredLeft);
    setWantsKeyboardFocus (false);
    setMouseClickGrabsKeyboardFocus (false);
    GetCaptionLabel().attachToComponent (this, true);
}

void MyLabel::SetCaption (const juce::String& text)
{
    MyBaseComp::SetCaption (text);
    nameAfterCaption (*this, *this);
}

MyTextBox::MyTextBox()
{
    height = 2 * rowHeight;
    setFont (makeFont (15.0f));
    setMultiLine (true, true);
    setReturnKeyStartsNewLine (true);
    setScrollbarsShown (false);
    setReadOnly (true);
    GetCaptionLabel().attachToComponent (this, true);
}

void MyTextBox::SetCaption (const juce::String& text)
{
    MyBaseComp::SetCaption (text);
    nameAfterCaption (*this, *this);
}

void MyTextBox::lookAndFeelChanged()
{
    juce::TextEditor::lookAndFeelChanged();
    recolour (*this);
}

MyTextEditor::MyTextEditor()
{
    setFont (makeFont (15.0f));
    setIndents (4, 0);
    setJustification (juce::Justification::centredLeft);
    setEscapeAndReturnKeysConsumed (false);
    addListener (this);
    GetCaptionLabel().attachToComponent (this, true);
}

void MyTextEditor::SetCaption (const juce::String& text)
{
    MyBaseComp::SetCaption (text);
    nameAfterCaption (*this, *this);
}

void MyTextEditor::lookAndFeelChanged()
{
    juce::TextEditor::lookAndFeelChanged();
    recolour (*this);
}

void MyTextEditor::enablementChanged()
{
    juce::TextEditor::enablementChanged();
    // Text already in the editor doesn't change with the enabled state by itself, so it is dimmed
    // or restored here.
    recolour (*this);
}

void MyTextEditor::textEditorTextChanged (juce::TextEditor&)
{
    if (listener != nullptr)
        listener->TextValueChanged (this, getText());
}

MyTextMulti::MyTextMulti()
{
    height = 4 * rowHeight;
    setFont (makeFont (15.0f));
    setMultiLine (true, false);
    setReturnKeyStartsNewLine (true);
    setEscapeAndReturnKeysConsumed (false);
    setScrollbarsShown (true);
    addListener (this);
    GetCaptionLabel().attachToComponent (this, true);
}

void MyTextMulti::SetCaption (const juce::String& text)
{
    MyBaseComp::SetCaption (text);
    nameAfterCaption (*this, *this);
}

void MyTextMulti::SetMaxLength (int characters)
{
    maxLength = characters;
    // The limit is kept twice: the editor uses it to stop the input, IsAtLimit to decide on the
    // outline.
    setInputRestrictions (characters, {});
}

void MyTextMulti::setVisible (bool visible)
{
    juce::TextEditor::setVisible (visible);
    // The caption is attached and follows the editor, but the units label isn't and has to be
    // switched here.
    SetLabelsVisible (visible);
}

void MyTextMulti::lookAndFeelChanged()
{
    juce::TextEditor::lookAndFeelChanged();
    recolour (*this);
}

void MyTextMulti::enablementChanged()
{
    juce::TextEditor::enablementChanged();
    recolour (*this);
}

// The total length counts as soon as it is reached, because typing can't get past it; the line
// limits count only when exceeded. With a maximum length of 10, ten characters are enough, but
// with a maximum of 3 lines it takes a fourth.
bool MyTextMulti::IsAtLimit() const
{
    const auto text = getText();
    if (maxLength != 0 && text.length() >= maxLength)
        return true;
    // Spares splitting the text into lines when no line limit is set.
    if (maxLines == 0 && maxLineLength == 0)
        return false;
    const auto lines = juce::StringArray::fromLines (text);
    return (maxLines != 0 && lines.size() > maxLines) ||
           (maxLineLength != 0 && std::any_of (lines.begin(), lines.end(),
                                               [this] (const juce::String& line) { return line.length() > maxLineLength; }));
}

void MyTextMulti::textEditorTextChanged (juce::TextEditor&)
{
    const bool atLimit = IsAtLimit();
    for (const int id : {juce::TextEditor::outlineColourId, juce::TextEditor::focusedOutlineColourId})
    {
        if (atLimit)
            setColour (id, juce::Colours::orange);
        else
            removeColour (id);
    }
    if (listener != nullptr)
        listener->TextValueChanged (this, getText());
    repaint();
}

// ---- Choices ----

MyComboBox::MyComboBox()
{
    setMouseClickGrabsKeyboardFocus (false);
    addListener (this);
    GetCaptionLabel().attachToComponent (this, true);
}

void MyComboBox::SetCaption (const juce::String& text)
{
    MyBaseComp::SetCaption (text);
    nameAfterCaption (*this, *this);
}

void MyComboBox::setVisible (bool visible)
{
    juce::ComboBox::setVisible (visible);
    SetLabelsVisible (visible);
}

void MyComboBox::comboBoxChanged (juce::ComboBox*)
{
    // The listener gets the item's id, not its position in the list.
    if (listener != nullptr)
        listener->IntValueChanged (this, getSelectedId());
}

MyRadioButton::MyRadioButton()
{
    GetCaptionLabel().attachToComponent (this, true);
}

MyRadioButton::~MyRadioButton() = default;

void MyRadioButton::SetCaption (const juce::String& text)
{
    MyBaseComp::SetCaption (text);
    nameAfterCaption (*this, *this);
}

// Places the item and updates the size hints, so the owner must lay out the field after the last
// item. For widths of 60, "A", "B" and "\C" land at (0, 0), (60, 0) and (0, 22), which makes the
// field 120 wide and 44 high. In a vertical group each item goes below the previous one. The
// returned toggle stays owned by the group and is valid until Clear.
juce::ToggleButton* MyRadioButton::AddItem (const juce::String& text, bool state, bool exclusive, int itemWidth)
{
    if (! vertical && text.startsWithChar ('\\'))
    {
        nextX = 0;
        rowY += rowHeight;
    }

    auto* item = items.add (new TickBox (text.trimCharactersAtStart ("\\")));
    item->setBounds (vertical ? 0 : nextX, vertical ? nextRowY : rowY, juce::jmax (itemWidth, 24), rowHeight);
    nextX += vertical ? 0 : itemWidth;
    maxWidth = juce::jmax (maxWidth, vertical ? itemWidth : nextX);
    nextRowY = item->getBottom();
    width = maxWidth;
    height = nextRowY;

    item->setMouseClickGrabsKeyboardFocus (false);
    item->setColour (juce::ToggleButton::textColourId, juce::Colour (Settings().uiColorText));
    // The initial state is set silently and before the listener is added, so adding items reports
    // nothing.
    item->setToggleState (state, juce::dontSendNotification);
    item->addListener (this);
    addAndMakeVisible (item);

    // The group number is renewed for all items with each addition. A lone toggle stays ungrouped,
    // since a grouped one can't be switched off by clicking it. JUCE groups only buttons with the
    // same parent, so the number 1 doesn't clash with other fields.
    for (auto* each : items)
        each->setRadioGroupId (exclusive && items.size() > 1 ? 1 : 0, juce::dontSendNotification);
    return item;
}

void MyRadioButton::lookAndFeelChanged()
{
    // The colour was set on each item and would otherwise outlast a change of the theme.
    for (auto* item : items)
        item->setColour (juce::ToggleButton::textColourId, juce::Colour (Settings().uiColorText));
}

void MyRadioButton::SetState (int index, bool state)
{
    // The array returns null for an index out of range, so such a call has no effect; the getters
    // below rely on the same and return false or an empty text.
    if (auto* item = items[index])
        item->setToggleState (state, juce::dontSendNotification);
}

bool MyRadioButton::GetState (int index) const
{
    const auto* item = items[index];
    return item != nullptr && item->getToggleState();
}

juce::String MyRadioButton::GetItemText (int index) const
{
    const auto* item = items[index];
    return item != nullptr ? item->getButtonText() : juce::String();
}

int MyRadioButton::GetSelectedIndex() const
{
    for (int i = 0; i < items.size(); ++i)
        if (items[i]->getToggleState())
            return i;
    return -1;
}

void MyRadioButton::Clear()
{
    // This deletes the toggles, so pointers from AddItem become invalid. The width and height
    // hints keep their old values until the next item is added.
    items.clear();
    nextX = rowY = maxWidth = nextRowY = 0;
}

void MyRadioButton::setVisible (bool visible)
{
    juce::Component::setVisible (visible);
    SetLabelsVisible (visible);
    for (auto* item : items)
        item->setVisible (visible);
}

void MyRadioButton::buttonClicked (juce::Button* button)
{
    // The index follows the order of adding and runs on across rows.
    if (listener != nullptr)
        listener->MultiValueChanged (this, items.indexOf (dynamic_cast<juce::ToggleButton*> (button)), button->getToggleState());
}

MyButton::MyButton()
{
    setMouseClickGrabsKeyboardFocus (false);
    button.setMouseClickGrabsKeyboardFocus (false);
    button.setBounds (0, 0, 80, 25);
    button.addListener (this);
    addAndMakeVisible (button);
    GetCaptionLabel().attachToComponent (this, true);
}

void MyButton::SetCaption (const juce::String& text)
{
    MyBaseComp::SetCaption (text);
    nameAfterCaption (*this, *this);
}

void MyButton::SetButtonText (const juce::String& text)
{
    button.setButtonText (text);
    // Whichever comes first, caption or button text, names the field. Naming the label as well
    // keeps a later SetCaption from replacing the name.
    if (getName().isEmpty())
    {
        setName (text);
        GetCaptionLabel().setName (text);
    }
}

void MyButton::setVisible (bool visible)
{
    juce::Component::setVisible (visible);
    SetLabelsVisible (visible);
    button.setVisible (visible);
}

void MyButton::buttonClicked (juce::Button* clicked)
{
    if (clicked == &button && listener != nullptr)
        listener->Clicked (this);
}

// ---- Addresses ----

MyAddressComponent::MyAddressComponent (const Format& format) : format (format)
{
    setMouseClickGrabsKeyboardFocus (false);
    for (int i = 0; i < format.fieldCount; ++i)
    {
        auto* field = fields.add (new MyTextEditor());
        field->setBounds (format.fieldStep * i, 0, format.fieldWidth, rowHeight);
        field->setInputRestrictions (format.maxCharacters, format.characters);
        field->setSelectAllWhenFocused (true);
        // The inner editors get no field listener of their own; their changes arrive here, where
        // the whole address is known.
        field->addListener (this);
        addAndMakeVisible (field);
    }
    // Must come after the loop, because it writes a zero into each existing field.
    SetBytes (0);
    GetCaptionLabel().attachToComponent (this, true);
}

void MyAddressComponent::SetCaption (const juce::String& text)
{
    MyBaseComp::SetCaption (text);
    nameAfterCaption (*this, *this);
}

void MyAddressComponent::setVisible (bool visible)
{
    juce::Component::setVisible (visible);
    SetLabelsVisible (visible);
    for (auto* field : fields)
        field->setVisible (visible);
}

// Puts the lowest byte into the first field. 0x0100007F appears as 127, 0, 0, 1. Bytes beyond the
// last field are dropped.
void MyAddressComponent::SetBytes (uint64_t value)
{
    for (auto* field : fields)
    {
        field->SetText (Write (int (value & 255)));
        value >>= 8;
    }
}

uint64_t MyAddressComponent::GetBytes() const
{
    uint64_t value = 0;
    // Goes from the last field to the first, so that the first ends up as the lowest byte, the
    // reverse of SetBytes.
    for (int i = fields.size(); --i >= 0;)
        value = value << 8 | uint64_t (Read (*fields[i]));
    return value;
}

int MyAddressComponent::Read (const juce::TextEditor& editor) const
{
    const auto text = editor.getText();
    // An empty field counts as 0 and a decimal 300 as 255, so a field can't spill into its
    // neighbour's byte.
    return juce::jlimit (0, 255, format.hexadecimal ? text.getHexValue32() : text.getIntValue());
}

juce::String MyAddressComponent::Write (int byte) const
{
    return format.hexadecimal ? juce::String::toHexString (byte).toUpperCase() : juce::String (byte);
}

void MyAddressComponent::textEditorTextChanged (juce::TextEditor& editor)
{
    // Writes the accepted value back at once: "300" turns into "255", "07" into "7" and an emptied
    // field into "0". It has to be silent, or it would call this method again.
    editor.setText (Write (Read (editor)), false);
    if (listener != nullptr)
        Report();
}

MyIPComponent::MyIPComponent() : MyAddressComponent ({4, 50, 45, 3, "0123456789", false}) {}

void MyIPComponent::Report()
{
    listener->IntValueChanged (this, int (GetValue()));
}

MyMACComponent::MyMACComponent() : MyAddressComponent ({6, 40, 35, 2, "0123456789aAbBcCdDeEfF", true}) {}

void MyMACComponent::Report()
{
    // Six bytes take 48 bits, so the signed 64-bit value is never negative.
    listener->Int64ValueChanged (this, int64_t (GetValue()));
}

// ---- Separators and pictures ----

MySeparatorH::MySeparatorH()
{
    height = 6;
    setWantsKeyboardFocus (false);
    GetCaptionLabel().attachToComponent (this, true);
}

void MySeparatorH::paint (juce::Graphics& g)
{
    // The line lies in row 1, so of the 6 rows one stays free above it and four below.
    drawTopLine (g, getLocalBounds(), juce::Colour (Settings().uiColorOutline));
}

MySeparatorV::MySeparatorV()
{
    width = 8;
    setWantsKeyboardFocus (false);
    GetCaptionLabel().attachToComponent (this, true);
}

void MySeparatorV::paint (juce::Graphics& g)
{
    drawLeftLine (g, getLocalBounds(), juce::Colour (Settings().uiColorOutline));
}

void MyImage::paint (juce::Graphics& g)
{
    // The drawable isn't a child component, so it has to be painted by hand, here at full opacity.
    image.draw (g, 1.0f);
}
