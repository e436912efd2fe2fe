/*
 * Shows a number in a panel row, with a caption button, an optional second number and a small mark
 * for where that second number lies in a range. Setters store the new state and then refresh the
 * labels, the layout or the painted mark, whichever depends on it. To edit, OpenValueEditor hands
 * a Comp_Panel_Editor to a call-out box and listens to it. Return in the editor sends a change
 * message, upon which the panel reads the text, dismisses the box and passes the text to
 * ValueEntered; Escape just dismisses.
 */
#include "ui/panels/BasePanel.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/NumberText.h"
#include "ui/widgets/LookAndFeel.h"
#include "ui/widgets/TypedNumber.h"

namespace
{
constexpr float valueFontScale = 0.85f;

// The editing colours are set along with the normal ones, so a label looks the same in both
// states, and the clear background lets the panel show through.
void colourLabel (juce::Label& label, juce::Colour colour)
{
    for (const int id : {juce::Label::textColourId, juce::Label::textWhenEditingColourId})
        label.setColour (id, colour);
    for (const int id : {juce::Label::backgroundColourId, juce::Label::backgroundWhenEditingColourId,
                         juce::Label::outlineColourId, juce::Label::outlineWhenEditingColourId})
        label.setColour (id, juce::Colours::transparentBlack);
}
}

// Cuts toward zero instead of rounding: 1.23456 becomes 12345.6, then 12345, then 1.2345, and
// -1.23456 gives -1.2345. The tiny correction takes the sign of the value, so it works away from
// zero on both sides.
double cutToFourDecimals (double value)
{
    constexpr double largest = 200000;
    // Written as a negation so that NaN, which fails every comparison, is returned unchanged like
    // infinite and very large values.
    if (! (std::abs (value) < largest))
        return value;
    // 1.13 * 10000 is a little less than 11300
    return std::trunc (value * 10000 + std::copysign (1e-6, value)) / 10000;
}

// ---- Comp_DrawableButton ----

// Return would click the button that was used last.
Comp_DrawableButton::Comp_DrawableButton() : juce::DrawableButton ({}, ImageFitted)
{
    setWantsKeyboardFocus (false);
}

void Comp_DrawableButton::SetImage (std::unique_ptr<juce::Drawable> image)
{
    // The button makes its own copies of the drawable, so this one may be destroyed on return.
    setImages (image.get());
}

void Comp_DrawableButton::mouseDown (const juce::MouseEvent& event)
{
    // A press of another button must not arm a click, so the base class never sees it and the
    // button is not drawn as pressed.
    if (event.mods.isLeftButtonDown())
        juce::DrawableButton::mouseDown (event);
    else
        setState (isMouseOver() ? buttonOver : buttonNormal);
}

void Comp_DrawableButton::mouseDrag (const juce::MouseEvent& event)
{
    if (event.mods.isLeftButtonDown())
        juce::DrawableButton::mouseDrag (event);
}

void Comp_DrawableButton::mouseUp (const juce::MouseEvent& event)
{
    // JUCE still reports the released button in the modifiers of a mouseUp, so a left release gets
    // through and completes the click.
    if (event.mods.isLeftButtonDown())
        juce::DrawableButton::mouseUp (event);
}

// ---- Comp_Panel_Editor ----

Comp_Panel_Editor::Comp_Panel_Editor (int axis, CommandID command, const juce::String& text)
    : juce::Component ("edit"), axis (axis), command (command)
{
    constexpr int border = 3, titleHeight = 22, gap = 8;
    const auto& s = Settings();
    const auto font = makeDisplayFontBold (valueFontScale * float (s.uiPositionSize));
    // The width comes from a number just under 100000 with the configured decimals, not from the
    // text passed in, so there is room to type a longer one.
    const juce::String widest (formatFixed (99999.999999, s.uiPositionNoOfDecimals, false));
    // Two borders of 3, the title of 22 and the gap of 8 take 36 of this height. At a position
    // size of 40 the component is 74 high and the editor gets 38.
    setSize (int (font.getStringWidthFloat (widest)), s.uiPositionSize + 34);

    juce::String name;
    // A negative axis means none; the title is then the command's name alone, without the dash.
    if (axis >= 0)
        name << axisLetterFromIndex (axis);
    if (const auto* item = Globals().commands->GetCommand (command))
        name << (name.isEmpty() ? "" : " - ") << item->displayName;
    auto area = getLocalBounds().reduced (border);
    title.setFont (makeFontBold (18));
    title.SetText (name);
    title.setBounds (area.removeFromTop (titleHeight));
    addAndMakeVisible (title);

    area.removeFromTop (gap);
    editorBounds = area;
    const auto background = juce::Colour (s.uiColorMain).withAlpha (uint8_t (255));
    editor.setFont (font);
    editor.setColour (juce::TextEditor::textColourId, juce::Colour (s.uiColorText));
    editor.setColour (juce::TextEditor::highlightedTextColourId, juce::Colour (s.uiColorText));
    editor.setColour (juce::TextEditor::backgroundColourId, background);
    // Same as the background, so selected text is not marked. OpenValueEditor replaces it with a
    // contrasting shade.
    editor.setColour (juce::TextEditor::highlightColourId, background);
    editor.setColour (juce::TextEditor::outlineColourId, juce::Colours::transparentBlack);
    editor.setColour (juce::TextEditor::focusedOutlineColourId, juce::Colours::transparentBlack);
    editor.setBorder ({});
    editor.setBounds (area);
    editor.addListener (this);
    editor.addKeyListener (this);
    addAndMakeVisible (editor);
    // Comes after addListener because the notification is wanted: textEditorTextChanged selects
    // the number and fits the editor to it.
    editor.setText (text, true);
}

void Comp_Panel_Editor::Dismiss()
{
    if (auto* box = findParentComponentOfClass<juce::CallOutBox>())
        box->dismiss();
}

// Return only broadcasts and leaves the box open, since the listener still has to read the text.
// Other keys return false and go on to the editor.
bool Comp_Panel_Editor::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    if (key == juce::KeyPress::escapeKey)
        Dismiss();
    else if (key == juce::KeyPress::returnKey)
        sendChangeMessage();
    else
        return false;
    return true;
}

void Comp_Panel_Editor::textEditorTextChanged (juce::TextEditor&)
{
    if (std::exchange (firstChange, false))
        editor.selectAll(); // typing replaces the value

    const auto typed = editor.getText();
    const auto text = withDecimalPoint (typed);
    // This notifies again, but the next round finds nothing left to convert and stops there.
    if (text != typed)
        editor.setText (text, true);

    // The number grows from the right edge of the call-out to the left.
    const int width = juce::jmin (editorBounds.getWidth(), editor.getFont().getStringWidth (text) + 11);
    // With 200 pixels available and a text 60 wide, the editor becomes 71 wide and ends at the
    // same right edge. A longer text is held to the 200.
    editor.setBounds (editorBounds.withLeft (editorBounds.getRight() - width));
}

// ---- Comp_BasePanel ----

Comp_BasePanel::Comp_BasePanel (int frameStyle)
    : Comp_Base (frameStyle), decimals (Settings().uiPositionNoOfDecimals), value (std::nan ("")), secondValue (value)
{
    for (auto* label : {&valueLabel, &secondValueLabel})
    {
        label->setFont (GetValueFont());
        label->setJustificationType (juce::Justification::bottomRight);
        label->setMinimumHorizontalScale (0.2f); // narrow digits rather than half a number
        // The labels cover much of the row, so their clicks have to be passed to the panel for the
        // menu and the double click to work there.
        label->addMouseListener (this, false);
        // Adds the label hidden; the second one stays so until ShowSecondValue.
        addChildComponent (label);
    }
    valueLabel.setVisible (true);
    captionButton.addListener (this);
    addAndMakeVisible (captionButton);
    colourLabel (valueLabel, GetValueColour());
    SetSecondValueColour (juce::Colours::yellow);
    ShowValues();
}

Comp_BasePanel::~Comp_BasePanel()
{
    // The call-out box owns the editor and may outlive this panel, so a later message must not
    // find it still registered.
    if (valueEditor != nullptr)
        valueEditor->removeChangeListener (this);
}

// What is rounded to nothing has no sign.
static juce::String shownNumber (double value, int decimals)
{
    const juce::String text (formatFixed (value, decimals, false));
    // With three decimals -0.0004 gives "-0.000", which has no digit from 1 to 9 and loses its
    // minus, while "-0.004" keeps it. Minus infinity keeps its sign too.
    return text.containsAnyOf ("123456789") ? text : text.trimCharactersAtStart (std::isfinite (value) ? "-" : "");
}

void Comp_BasePanel::ShowValues()
{
    valueLabel.setText (shownNumber (value, decimals), juce::dontSendNotification);
    if (secondValueLabel.isVisible())
        secondValueLabel.setText (std::isfinite (secondValue) ? shownNumber (secondValue, decimals) : juce::String(),
                                  juce::dontSendNotification);
}

void Comp_BasePanel::SetValue (double newValue)
{
    if (value == newValue)
        return;
    value = newValue;
    ShowValues();
}

void Comp_BasePanel::SetSecondValue (double newValue)
{
    // NaN differs even from itself, so without the second test an absent value would refresh the
    // row on each call.
    if (secondValue == newValue || (std::isnan (secondValue) && std::isnan (newValue)))
        return;
    secondValue = newValue;
    ShowValues();
    // Only the painted mark needs this; without a range there is none.
    if (rangeMax > rangeMin)
        repaint();
}

void Comp_BasePanel::ShowSecondValue (bool show)
{
    // Visibility comes first because ShowValues skips a hidden second label, which may hold an old
    // text by now.
    secondValueLabel.setVisible (show);
    ShowValues();
    // The size has not changed, so JUCE would not lay out again by itself, yet the main number
    // must give up or regain room.
    resized();
}

void Comp_BasePanel::SetDecimals (int count)
{
    decimals = juce::jmax (0, count);
    ShowValues();
}

void Comp_BasePanel::SetRange (double minimum, double maximum)
{
    if (rangeMin == minimum && rangeMax == maximum)
        return;
    rangeMin = minimum;
    rangeMax = maximum;
    repaint();
}

void Comp_BasePanel::SetValueColour (juce::Colour colour)
{
    Comp_Base::SetValueColour (colour);
    colourLabel (valueLabel, colour);
}

void Comp_BasePanel::SetSecondValueColour (juce::Colour colour)
{
    colourLabel (secondValueLabel, colour);
}

void Comp_BasePanel::SetCaptionColour (juce::Colour colour)
{
    Comp_Base::SetCaptionColour (colour);
    // The colour is drawn into the image, so a new colour needs a new image.
    BuildCaptionImage();
    repaint();
}

void Comp_BasePanel::SetCaptionImage (IconData icon, bool isImage, juce::Colour colour)
{
    // Calls the base version, as the panel's own would first build an image from the old icon. The
    // icon is kept for later colour changes.
    Comp_Base::SetCaptionColour (colour);
    captionIcon = icon;
    captionIsImage = isImage;
    BuildCaptionImage();
}

void Comp_BasePanel::BuildCaptionImage()
{
    const auto colour = GetCaptionColour();
    captionButton.SetImage (
        captionIsImage
            ? createToolbarButtonImage ({}, captionIcon.data, captionIcon.bytes, true, colour, {}, 5, 50, 1.1f, 1, 0, false)
            : createDrawableFromPathDataSimple (captionIcon.data, captionIcon.bytes, colour, 4, 36));
}

void Comp_BasePanel::UpdateValueFont (float pixels)
{
    SetValueFontHeight (valueFontScale * pixels);
    valueLabel.setFont (GetValueFont());
    secondValueLabel.setFont (GetValueFont());
}

void Comp_BasePanel::resized()
{
    LayOutValues (getLocalBounds());
}

void Comp_BasePanel::LayOutValues (juce::Rectangle<int> area)
{
    constexpr int iconSide = 38;
    constexpr int letterEnd = 26; // a number begins after the letter of its axis
    // The qualified call gives the height of the basic row even where a derived panel reports a
    // greater one, so the numbers stay in the top row.
    const int height = Comp_BasePanel::GetPreferredHeight();
    captionButton.setBounds (area.getX() + 3, area.getY() + height / 2 - iconSide / 2, iconSide, iconSide);

    auto numbers = area.withY (area.getY() + 2).withHeight (height);
    // In an area 300 wide the second number gets 300 / 2 - 38 = 112 on the right and the main one
    // keeps 188, less the 26 for the letter. Below a width of 76 the result would be negative,
    // hence the 0.
    if (secondValueLabel.isVisible())
        secondValueLabel.setBounds (numbers.removeFromRight (juce::jmax (0, numbers.getWidth() / 2 - iconSide)));
    valueLabel.setBounds (numbers.withTrimmedLeft (letterEnd));
}

void Comp_BasePanel::paint (juce::Graphics& g)
{
    constexpr int markWidth = 7, markHeight = 3; // on the line below the row: among the digits it reads as a comma
    Comp_Base::paint (g);
    // The negation also turns away NaN limits, and the margin avoids dividing by almost nothing.
    if (! (rangeMax > rangeMin + 0.0001) || ! std::isfinite (secondValue))
        return;
    // The mark's own width is taken off so that it still fits at the maximum. In a range of 0 to
    // 200 and a width of 207, a value of 50 puts it at 0.25 * 200 = 50.
    const float x = float ((secondValue - rangeMin) / (rangeMax - rangeMin)) * float (getWidth() - markWidth);
    if (! std::isfinite (x))
        return;
    g.setColour (GetCaptionColour());
    g.fillRect (x, float (getHeight() - markHeight), float (markWidth), float (markHeight));
}

void Comp_BasePanel::mouseDown (const juce::MouseEvent& event)
{
    // Screen coordinates hold whether the click came from the panel or from one of its labels.
    if (event.mods.isRightButtonDown())
        ShowPopupMenu (event.getMouseDownScreenPosition());
}

void Comp_BasePanel::mouseDoubleClick (const juce::MouseEvent& event)
{
    if (! event.mods.isRightButtonDown())
        DoubleClicked();
}

void Comp_BasePanel::OpenValueEditor (int axis, CommandID command, double current, juce::Colour text, juce::Colour back)
{
    // A value that is not finite opens an empty field rather than a text such as "nan".
    const auto number = std::isfinite (current) ? juce::String (formatFixed (current, decimals, false)) : juce::String();
    auto content = std::make_unique<Comp_Panel_Editor> (axis, command, number);
    const auto background = back.withAlpha (uint8_t (255));
    auto& editor = content->GetEditor();
    // The constructor has already inserted the number, and setColour affects only text inserted
    // later.
    editor.applyColourToAllText (text);
    editor.setColour (juce::TextEditor::textColourId, text);
    editor.setColour (juce::TextEditor::highlightedTextColourId, text);
    editor.setColour (juce::TextEditor::backgroundColourId, background);
    editor.setColour (juce::TextEditor::highlightColourId, background.contrasting (0.15f));
    content->addChangeListener (this);
    // From here on only the newest editor may report back.
    if (valueEditor != nullptr)
        valueEditor->removeChangeListener (this);
    // Taken before the move below, which hands ownership to the box and leaves content empty.
    valueEditor = content.get();
    juce::CallOutBox::launchAsynchronously (std::move (content), getScreenBounds(), nullptr);
}

void Comp_BasePanel::changeListenerCallback (juce::ChangeBroadcaster*)
{
    // Change messages arrive asynchronously, so the editor may have gone in the meantime.
    if (valueEditor == nullptr)
        return;
    const juce::Component::SafePointer<Comp_Panel_Editor> editor (valueEditor);
    // Text and command are copied before Dismiss, after which the editor may be deleted.
    // ValueEntered comes last and needs nothing from it.
    const auto text = editor->GetText();
    const auto command = editor->GetCommand();
    editor->Dismiss();
    ValueEntered (text, command);
}
