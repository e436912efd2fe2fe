#include "ui/panels/ValueRows.h"

#include "app/core/Globals.h"
#include "core/NumberText.h"
#include "interpreter/run/Program.h"
#include "interpreter/state/ProgramModes.h"
#include "motion/engine/MachineState.h"
#include "ui/panels/StatePages.h"
#include "ui/widgets/Colours.h"

namespace
{
void colourLabel (juce::Label& label, juce::Colour colour)
{
    label.setColour (juce::Label::textColourId, colour);
    label.repaint();
}

void addLabel (Comp_Base& row, juce::Label& label, const juce::Font& font, int justification)
{
    label.setFont (font);
    label.setJustificationType (justification);
    label.setInterceptsMouseClicks (false, false);
    row.addAndMakeVisible (label);
}
}

// ---- Comp_LabelRow ----

Comp_LabelRow::Comp_LabelRow (float valueHeight, int valuePlace, int captionPlace) : Comp_Base (FrameBottom)
{
    SetValueFontHeight (valueHeight);
    addLabel (*this, valueLabel, GetValueFont(), valuePlace);
    addLabel (*this, captionLabel, GetCaptionFont(), captionPlace);
}

void Comp_LabelRow::SetValueColour (juce::Colour colour)
{
    Comp_Base::SetValueColour (colour);
    colourLabel (valueLabel, colour);
}

void Comp_LabelRow::SetCaptionColour (juce::Colour colour)
{
    Comp_Base::SetCaptionColour (colour);
    colourLabel (captionLabel, colour);
}

// ---- Comp_BaseText ----

Comp_BaseText::Comp_BaseText (const char* caption, Build build)
    : Comp_LabelRow (24, juce::Justification::centredRight, juce::Justification::topLeft), build (build)
{
    valueLabel.setMinimumHorizontalScale (0.88f);
    captionLabel.setText (Translate (caption) + ":", juce::dontSendNotification);
}

void Comp_BaseText::UpdateState()
{
    if (! isShowing())
        return;
    auto& machine = *Globals().machineState;
    ModalValues values = *machine.GetModalValues();
    if (machine.IsInitialized())
        Interpreter::takeSwitches (values, machine);
    SetText (build (values));
}

void Comp_BaseText::SetText (const juce::String& newText)
{
    if (newText == valueLabel.getText())
        return;
    valueLabel.setText (newText, juce::dontSendNotification);
    if (getHeight() != GetPreferredHeight())
        layOutPageOf (*this);
}

int Comp_BaseText::GetPreferredHeight() const
{
    constexpr float margin = 10;
    const auto& font = valueLabel.getFont();
    int lines = 1;
    float x = margin;
    for (const auto& word : juce::StringArray::fromTokens (valueLabel.getText(), " ", {}))
    {
        const float width = font.getStringWidthFloat (word + " ") * valueLabel.getMinimumHorizontalScale();
        x += width;
        if (x > float (getWidth()) && getWidth() > 0)
        {
            ++lines;
            x = margin + width;
        }
    }
    return int ((font.getHeight() + 2) * float (lines + 1)); // and the caption
}

void Comp_BaseText::resized()
{
    captionLabel.setBounds (getLocalBounds().translated (0, 2));
    valueLabel.setBounds (getLocalBounds().withTrimmedTop (int (captionLabel.getFont().getHeight())));
}

// ---- The active codes ----

namespace
{
// The words of the modes 0, 1 and so on; nothing for any other.
juce::String wordOf (int mode, std::initializer_list<const char*> words)
{
    return mode >= 0 && size_t (mode) < words.size() ? juce::String (words.begin()[mode]) + " " : juce::String();
}

juce::String motionWord (int mode)
{
    if (mode < 0)
        return {};
    juce::String word ("G" + juce::String (mode / 10).paddedLeft ('0', 2));
    if (mode % 10 != 0)
        word << "." << mode % 10;
    return word + " ";
}
}

juce::String Comp_ValueGCodes::BuildText (const ModalValues& values)
{
    juce::String text;
    text << motionWord (values.motionMode) << wordOf (values.latheMode, {"G08", "G07"})
         << wordOf (values.polarMode, {"G15", "G16"}) << wordOf (values.plane, {"G17", "G19", "G18"})
         << wordOf (values.units, {"G21", "G20"}) << wordOf (values.toolCompMode, {"G40", "G41", "G42"});
    // What one program leaves of these turns, moves or scales the next one too.
    const std::pair<bool, const char*> changes[] = {
        {values.transformOn && values.transform.IsActive(), "G10 L3 "},
        {! values.scaleXYZ.IsOne() || ! values.scaleUVW.IsOne(), "G51 "},
        {! values.axisOffset.IsZero(), "G52 "},
        {! Interpreter::isNearZero (values.rotationAngleXYZ) || ! Interpreter::isNearZero (values.rotationAngleUVW), "G68 "}};
    for (const auto& [inForce, word] : changes)
        if (inForce)
            text << word;
    if (values.coordSys >= 1 && values.coordSys <= 6)
        text << "G" << 53 + values.coordSys << " ";
    else
        text << "G59 P" << values.coordSys << " ";
    text << wordOf (values.blendMode, {"G64", "G61"}) << wordOf (values.distanceMode, {"G90", "G91"})
         << wordOf (values.arcCentreMode, {"G90.1", "G91.1"}) << wordOf (values.rotaryDistanceMode, {"G90.2", "G91.2"})
         << wordOf (values.feedMode, {"G94", "G93", "G95"}) << wordOf (values.spindleMode, {"G97", "G96"})
         << wordOf (values.cycleReturnMode, {"G99", "G98"});
    return text;
}

juce::String Comp_ValueMCodes::BuildText (const ModalValues& values)
{
    auto text = wordOf (values.spindleState, {"M05", "M03", "M04"});
    const std::pair<bool, const char*> flags[] = {{values.mistOn, "M07 "},
                                                  {values.floodOn, "M08 "},
                                                  {! values.mistOn && ! values.floodOn, "M09 "},
                                                  {values.motorsEnabled, "M10 "},
                                                  {values.hardLimitsEnabled, "M11 "},
                                                  {values.feedOverrideEnabled, "M50 "},
                                                  {values.spindleOverrideEnabled, "M51 "},
                                                  {values.pauseEnabled, "M53 "},
                                                  {values.thcOn, "M54 "},
                                                  {values.transformOn, "M55 "},
                                                  {values.warpOn, "M56 "},
                                                  {values.axisSwapOn, "M57 "},
                                                  {values.metaOn, "M58 "}};
    for (const auto& [set, word] : flags)
        if (set)
            text << word;
    return text;
}

juce::String Comp_ValueOtherCodes::BuildText (const ModalValues& values)
{
    constexpr int inverseTime = 1, perRevolution = 2;
    juce::String text;
    if (values.feedMode == inverseTime)
        text << "Finv ";
    else
        text << "F"
             << formatFixed (Interpreter::mmToUnit (values.units, values.feedMode == perRevolution ? values.feedPerRevolution
                                                                                                   : values.feedPerMinute),
                             1, false);
    text << " S" << formatFixed (values.spindleSpeed, 3, true);
    if (values.currentTool >= 0)
        text << " T" << values.currentTool;
    return text;
}

// ---- Comp_BaseValue ----

juce::String valueToText (double value, int kind)
{
    if (! std::isfinite (value))
        return "---";

    const double limited = juce::jlimit (-9e12, 9e12, value); // fits into integers of milliseconds
    const auto word = uint32_t (std::llround (limited));
    switch (kind)
    {
        case ValueBool: return Translate (value > 0 ? "True" : "False");
        case ValueHex: return "0x" + juce::String::toHexString (int (word)).toUpperCase().paddedLeft ('0', 8);
        case ValueDuration: return formatDuration (juce::RelativeTime (limited));
        case ValueDateTime: return juce::Time (int64_t (limited * 1000)).formatted ("%Y-%m-%d %H:%M:%S");
        case ValueColour: return colourToName (juce::Colour (word));
        default:
            // No "-0" for a small negative number
            return juce::String (formatFixed (kind > 0 ? value : std::nearbyint (value) + 0.0, std::max (0, kind), false));
    }
}

Comp_BaseValue::Comp_BaseValue()
    : Comp_LabelRow (23.8f, juce::Justification::bottomRight, juce::Justification::centredLeft),
      kind (Settings().uiPositionNoOfDecimals)
{
    valueLabel.setText (valueToText (value, kind), juce::dontSendNotification);
}

void Comp_BaseValue::SetType (int newKind)
{
    kind = newKind;
    if (kind == ValueBool)
        valueLabel.setFont (GetValueFont().withHeight (GetValueFont().getHeight() - 6));
    valueLabel.setText (valueToText (value, kind), juce::dontSendNotification);
}

void Comp_BaseValue::SetValue (double newValue)
{
    if (newValue == value || std::abs (newValue - value) < 1e-13 || (std::isnan (newValue) && std::isnan (value)))
        return;
    value = newValue;
    valueLabel.setText (valueToText (value, kind), juce::dontSendNotification);
}

void Comp_BaseValue::SetTextSize (int pixels)
{
    SetValueFontHeight (float (pixels));
    valueLabel.setFont (GetValueFont());
}

// A long value is squeezed, so that the caption can be read.
void Comp_BaseValue::resized()
{
    constexpr int gap = 8;
    const int caption = captionLabel.getFont().getStringWidth (captionLabel.getText());
    valueLabel.setBounds (getLocalBounds().translated (0, 2).withTrimmedLeft (std::min (caption + gap, getWidth() / 2)));
    captionLabel.setBounds (getLocalBounds());
}

// ---- Rows of state page files ----

void Comp_ValueParam::UpdateState()
{
    if (isShowing())
        SetValue (Globals().program->state.namedValues.GetIndexedValue (reference.toStdString(), ! showsInches(), true));
}

void Comp_ValueParam::mouseDown (const juce::MouseEvent& event)
{
    if (! event.mods.isRightButtonDown() || reference.isEmpty())
        return;
    juce::PopupMenu menu;
    const std::pair<const char*, juce::String> items[] = {{"Name: ", reference}, {"Value: ", formatFixed (GetValue(), 6, true)}};
    for (const auto& [title, text] : items)
        menu.addItem (title + text, [copy = text] { juce::SystemClipboard::copyTextToClipboard (copy); });
    const auto place = event.getMouseDownScreenPosition();
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetScreenArea ({place.x, place.y, 0, 0}));
}

Comp_ValueExpr::Comp_ValueExpr (const juce::String& text)
    : expression (std::make_shared<Kestrovan::ExpressionUtils::ParsedText> (text.toStdString()))
{
}

void Comp_ValueExpr::UpdateState()
{
    // An expression that keeps failing would only cost time.
    constexpr int mostFailures = 10;
    if (! isShowing() || failures > mostFailures)
        return;

    Kestrovan::ExpressionUtils::SilentCallback silent;
    const SafePointer<Comp_ValueExpr> alive (this); // while an expression waits, this may be deleted
    const auto text = expression;
    double result = 0;
    const bool done = Globals().evaluator->Evaluate (*text, result, &silent);
    if (alive == nullptr)
        return;
    failures = done ? 0 : failures + 1;
    SetValue (done ? result : std::nan (""));
}

Comp_ValueLabel::Comp_ValueLabel (const juce::String& text)
{
    SetCaption (text);
    valueLabel.setVisible (false);
    captionLabel.setFont (GetCaptionFont().boldened().withHeight (GetCaptionFont().getHeight() + 2));
}

void Comp_ValueLabel::SetTextSize (int pixels)
{
    SetValueFontHeight (float (pixels)); // of the row
    captionLabel.setFont (GetCaptionFont().boldened().withHeight (float (pixels)));
}
