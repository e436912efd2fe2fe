/*
 * Builds and updates the rows of lamps that show the controller's signals. Comp_ValueIO::Create
 * picks a class by its kind, and that class asks the machine for its number of lamps or adds them
 * by name. UpdateState then calls ShowValues, which reads the machine and sets the lamps, or marks
 * them undefined while the machine isn't initialised. Layout runs from resized through Arrange to
 * PlaceLeds, where positions are counted from the right edge. Lamps live in `bits`, where lamp i
 * shows bit i of a word, or in `leds`, whose order ShowValues and PlaceLeds must both follow.
 */
#include "ui/panels/IORows.h"

#include "app/core/Globals.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"
#include "ui/panels/StatePages.h"

namespace
{
// The machine state must exist before a row is built, because several constructors ask it for
// their number of lamps.
MachineStateCls& machine()
{
    return *Globals().machineState;
}

bool hasBit (uint32_t word, int bit)
{
    // `bit` must be 0 to 31; a larger shift of a 32-bit word is undefined.
    return (word >> bit & 1u) != 0;
}

double share (double value, double fullScale)
{
    // 50 of 200 gives 0.25. A full scale of zero or less gives 0 instead of a division.
    return fullScale > 0 ? value / fullScale : 0;
}

struct Lamp
{
    const char* name;
    bool (*isOn)();
};
// Used in two ways: the controller row pairs lamps by index with its table of places, and custom
// rows find them by name. A new entry therefore needs a place in
// Comp_ValueIOController::PlaceLeds. "SL" is lit while the soft limits are not ignored.
constexpr Lamp lamps[] = {{"ER", [] { return machine().IsError(); }},
                          {"AL", [] { return machine().GetAxisLock() != 0; }},
                          {"MT", [] { return machine().IsMotorsEnabled(); }},
                          {"LM", [] { return machine().IsLimitsEnabled(); }},
                          {"SL", [] { return Settings().softLimitsIgnore == 0; }},
                          {"TH", [] { return machine().IsThcEnabled(); }},
                          {"ES", [] { return machine().IsEStop(); }}};
}

// ---- Comp_ValueIO ----

Comp_ValueIO::Comp_ValueIO (int bitCount) : Comp_Base (FrameBottom), rowSize (Settings().uiStateIOLedSize)
{
    bits.SetCount (bitCount);
    bits.SetPerRow (bitCount);
    nameLabel.setFont (GetCaptionFont());
    nameLabel.setJustificationType (juce::Justification::centredLeft);
    for (juce::Component* part : {static_cast<juce::Component*> (&bits), static_cast<juce::Component*> (&nameLabel)})
    {
        // Clicks pass through to the row itself, which is where the subclasses handle a
        // double-click.
        part->setInterceptsMouseClicks (false, false);
        addAndMakeVisible (part);
    }
    SetName ("Name:");
    SetCaptionColour (GetCaptionColour());
}

Comp_LED& Comp_ValueIO::AddLed (const juce::String& text)
{
    // The vector owns the lamps through pointers, so the returned reference stays valid when more
    // lamps are added.
    auto& led = *leds.emplace_back (std::make_unique<Comp_LED>());
    led.colourPartial = led.colourOff;
    led.SetText (text);
    led.SetSize (rowSize);
    led.setInterceptsMouseClicks (false, false);
    addAndMakeVisible (led, 0);
    return led;
}

void Comp_ValueIO::SetRowSize (int pixels)
{
    rowSize = pixels;
    bits.SetLEDSize (pixels);
    for (auto& led : leds)
        if (led != nullptr)
            led->SetSize (pixels);
    // Called directly because a component whose bounds stay the same gets no resized of its own.
    // It comes before the row's layout, since HidesCaption reads where these lamps stand.
    bits.resized();
    resized();
}

void Comp_ValueIO::UpdateState()
{
    // A hidden row isn't read at all and keeps its old lamps until the first update after it
    // shows.
    if (! isShowing())
        return;
    if (machine().IsInitialized())
    {
        ShowValues();
        return;
    }
    // Without a machine the last values would look current, so the lamps go to undefined.
    for (int i = 0; i < bits.GetCount(); ++i)
        bits.GetLED (i)->SetUndefined();
    for (auto& led : leds)
        if (led != nullptr)
            led->SetUndefined();
}

void Comp_ValueIO::ShowBits (uint32_t word)
{
    for (int i = 0; i < bits.GetCount(); ++i)
        bits.GetLED (i)->SetState (hasBit (word, i));
}

int Comp_ValueIO::GetPreferredHeight() const
{
    const int perLine = bits.GetPerRow();
    // Rounds up: 14 lamps at 8 per line give (14 + 7) / 8 = 2 lines. A row without `bits` has
    // perLine 0 and counts as one line.
    const int lines = perLine > 0 ? (bits.GetCount() + perLine - 1) / perLine : 1;
    return top + lines * rowSize + margin;
}

void Comp_ValueIO::SetCaptionColour (juce::Colour colour)
{
    Comp_Base::SetCaptionColour (colour);
    nameLabel.setColour (juce::Label::textColourId, colour);
}

// In a narrow column the caption gets a line of its own.
void Comp_ValueIO::resized()
{
    // The lamps have to be placed once before HidesCaption can tell whether they cover the text,
    // so a narrow row is arranged twice.
    Arrange (false);
    if (HidesCaption())
        Arrange (true);
}

void Comp_ValueIO::Arrange (bool captionAbove)
{
    const int captionHeight = captionAbove ? int (nameLabel.getFont().getHeight()) + 2 : 0;
    // Must be set before PlaceLeds, as Place takes the vertical position from it. With a font
    // height of 14 the caption takes 16 and the lamps start at 21; with the caption beside them
    // they start at 5.
    top = captionHeight + margin;
    auto area = getLocalBounds();
    nameLabel.setBounds (captionAbove ? area.removeFromTop (top) : area);
    bits.setBounds (getLocalBounds().withTrimmedTop (captionHeight));
    PlaceLeds();
}

bool Comp_ValueIO::HidesCaption() const
{
    const auto text = nameLabel.getText();
    if (text.isEmpty())
        return false;
    int left = getWidth();
    // The position inside `bits` serves as a position in the row, because Arrange puts `bits` at
    // the left edge.
    for (int i = 0; i < bits.GetCount(); ++i)
        left = std::min (left, bits.GetLED (i)->getX());
    // Gaps are null, and the lamps of folded lines are invisible; neither can cover the caption.
    for (const auto& led : leds)
        if (led != nullptr && led->isVisible())
            left = std::min (left, led->getX());
    return left < nameLabel.getBorderSize().getLeft() + nameLabel.getFont().getStringWidth (text);
}

// ---- Signals that every controller has ----

namespace
{
class Comp_ValueIOOutput : public Comp_ValueIO
{
public:
    Comp_ValueIOOutput() : Comp_ValueIO (machine().GetOutputCount()) { SetName (Translate ("Wnd/IO/Output") + ":"); }

private:
    void ShowValues() override
    {
        // Sets each lamp on or off first; outputs with a frequency then get their duty as a level
        // instead. The other way round the plain state would overwrite the level.
        ShowBits (machine().GetOutputs());
        for (int i = 0; i < bits.GetCount(); ++i)
            if (machine().GetOutputFreq (i) != 0)
                bits.GetLED (i)->SetLevel (share (machine().GetOutputDuty (i), machine().GetPwmKind()));
    }
};

class Comp_ValueIOInput : public Comp_ValueIO
{
public:
    Comp_ValueIOInput() : Comp_ValueIO (machine().GetInputCount()) { SetName (Translate ("Wnd/IO/Input") + ":"); }

private:
    void ShowValues() override { ShowBits (machine().GetInputs()); }
};

class Comp_ValueIOLimit : public Comp_ValueIO
{
public:
    Comp_ValueIOLimit() : Comp_ValueIO (machine().GetLimitCount()) { SetName (Translate ("Wnd/IO/Limit") + ":"); }

private:
    void ShowValues() override { ShowBits (machine().GetLimits()); }
};

class Comp_ValueIOJog : public Comp_ValueIO
{
public:
    Comp_ValueIOJog() : Comp_ValueIO (machine().GetJogCount())
    {
        SetName (Translate ("Wnd/IO/Jog") + ":");
        // Lamps count from 0, so these are the ninth to the eleventh and the machine has to report
        // at least 11 jog signals.
        bits.GetLED (8)->SetText ("A2");
        bits.GetLED (9)->SetText ("A1");
        bits.GetLED (10)->SetText ("S");
        AddLed ("POT");
    }

private:
    void ShowValues() override
    {
        ShowBits (machine().GetJogInputs());
        const auto& s = Settings();
        // A pot value of 0 gives log(1) = 0 and so level 0. When the quotient is below -1 the
        // logarithm is not a number, and the lamp keeps its former level.
        const double level = std::log (machine().GetJogPot() / s.jogPotCenterR0 + 1) / s.jogPotCenterR1;
        if (std::isfinite (level))
            leds[0]->SetLevel (level);
    }

    void PlaceLeds() override
    {
        // With a row size of 16 this is 12 * 11.5 + 16 + 5 = 159, so the lamp's left edge stands
        // 11 + 159 = 170 from the right and the lamp is 32 wide.
        const int widthOfBits = int ((rowSize - overlap) * 11.5 + rowSize + 5);
        Place (leds[0].get(), rowSize - 5 + widthOfBits, 2 * rowSize);
    }
};

class Comp_ValueIOCtrl : public Comp_ValueIO
{
public:
    Comp_ValueIOCtrl() : Comp_ValueIO (14)
    {
        SetName (Translate ("Wnd/IO/Ctrl") + ":");
        // Fourteen lamps then take two lines, which GetPreferredHeight allows for.
        bits.SetPerRow (8);
    }

private:
    void ShowValues() override { ShowBits (machine().GetCtrl()); }
};

class Comp_ValueIOAux : public Comp_ValueIO
{
public:
    Comp_ValueIOAux()
    {
        SetName (Translate ("Wnd/IO/Aux") + ":");
        for (int i = 1; i <= std::min (machine().GetAuxCount(), machine().GetAuxMax()); ++i)
            AddLed ("Aux" + juce::String (i));
    }

private:
    void ShowValues() override
    {
        for (size_t i = 0; i < leds.size(); ++i)
            leds[i]->SetLevel (share (machine().GetAux (int (i)), machine().GetAuxKind()));
    }

    void PlaceLeds() override
    {
        // "Aux1" is rightmost. With a row size of 16 each further lamp stands 26 more to the left
        // and, being 32 wide, overlaps its neighbour by 6.
        for (size_t i = 0; i < leds.size(); ++i)
            Place (leds[i].get(), int (i + 1) * (2 * rowSize - 6), 2 * rowSize);
    }
};

// 32 signals, of which a double-click shows or hides all but the first eight.
class Comp_ValueIOExt : public Comp_ValueIO
{
public:
    Comp_ValueIOExt (int port, const char* direction, uint32_t (MachineStateCls::*word) (int))
        : Comp_ValueIO (perLine), port (port), word (word)
    {
        // Ports count from 0 for the machine and from 1 in the caption.
        SetName ("Ext" + juce::String (port + 1) + " " + direction + ":");
    }

    void mouseDoubleClick (const juce::MouseEvent&) override
    {
        constexpr int all = 32;
        // Still eight per line, so the row goes from one line to four and back. Its preferred
        // height changes with that, which is why the page is laid out again.
        bits.SetCount (bits.GetCount() == perLine ? all : perLine);
        bits.resized();
        layOutPageOf (*this);
    }

private:
    static constexpr int perLine = 8;

    void ShowValues() override { ShowBits ((machine().*word) (port)); }

    const int port;
    uint32_t (MachineStateCls::*const word) (int);
};

class Comp_ValueIOController : public Comp_ValueIO
{
public:
    Comp_ValueIOController()
    {
        SetName (Translate ("Wnd/IO/Controller") + ":");
        for (const auto& lamp : lamps)
            AddLed (lamp.name);
    }

private:
    void ShowValues() override
    {
        for (size_t i = 0; i < leds.size(); ++i)
            leds[i]->SetState (lamps[i].isOn());
    }

    // With an empty place beside the first and the last, and a small gap in the middle.
    void PlaceLeds() override
    {
        const int step = rowSize - overlap;
        // One entry for each of `lamps`, in the same order, as distances to the left of the first.
        // With a row size of 16 the step is 12 and they are 0, 24, 36, 53, 65, 77 and 101.
        const int places[] = {0, 2 * step, 3 * step, 4 * step + 5, 5 * step + 5, 6 * step + 5, 8 * step + 5};
        for (size_t i = 0; i < leds.size(); ++i)
            Place (leds[i].get(), rowSize + places[i], rowSize);
    }
};
}

std::unique_ptr<Comp_ValueIO> Comp_ValueIO::Create (const juce::String& kind)
{
    // Kinds are compared with their case. A custom row starts without lamps and gets them from
    // SetLEDs.
    if (kind == "custom")
        return std::make_unique<Comp_ValueIOCustom>();
    if (kind == "controller")
        return std::make_unique<Comp_ValueIOController>();
    if (kind == "output")
        return std::make_unique<Comp_ValueIOOutput>();
    if (kind == "input")
        return std::make_unique<Comp_ValueIOInput>();
    if (kind == "limit")
        return std::make_unique<Comp_ValueIOLimit>();
    if (kind == "jog")
        return std::make_unique<Comp_ValueIOJog>();
    if (kind == "ctrl")
        return std::make_unique<Comp_ValueIOCtrl>();
    if (kind == "aux")
        return std::make_unique<Comp_ValueIOAux>();
    for (const int port : {0, 1})
    {
        // "extin1" is port 0, "extin2" port 1.
        if (kind == "extin" + juce::String (port + 1))
            return std::make_unique<Comp_ValueIOExt> (port, "In", &MachineStateCls::GetExtIn);
        if (kind == "extout" + juce::String (port + 1))
            return std::make_unique<Comp_ValueIOExt> (port, "Out", &MachineStateCls::GetExtOut);
    }
    return nullptr;
}

// ---- Comp_ValueIOCustom ----

namespace
{
// Turns an upper-case, non-empty name into a function that reads the state afresh at each call.
// Names of `lamps` are tried first, then a signal letter with a digit, then a named parameter; a
// name that fits none gives a lamp that stays off.
std::function<bool()> stateOf (const juce::String& name)
{
    using Word = uint32_t (MachineStateCls::*)();
    static const std::map<juce::juce_wchar, Word> words{{'O', &MachineStateCls::GetOutputs},
                                                        {'I', &MachineStateCls::GetInputs},
                                                        {'L', &MachineStateCls::GetLimits},
                                                        {'J', &MachineStateCls::GetJogInputs},
                                                        {'C', &MachineStateCls::GetCtrl}};
    for (const auto& lamp : lamps)
        if (name == lamp.name)
            return lamp.isOn;
    const auto word = words.find (name[0]);
    // Signals count from 1 in the list and from 0 in the word: "O1" reads bit 0 of the outputs.
    // Just one digit is read, so bits 0 to 8 can be reached.
    if (const auto digit = name[1]; word != words.end() && digit >= '1' && digit <= '9')
        return [read = word->second, bit = int (digit - '1')] { return hasBit ((machine().*read)(), bit); };
    if (name.startsWithChar ('_'))
        return [parameter = name.toStdString()]
        {
            // One without a value counts as set.
            const double value = Globals().program->state.namedValues.GetIndexedValue (parameter, true, true);
            // Written as a negation because a comparison with NaN is false: NaN counts as set
            // here, while "> 1e-6" would make it unset.
            return ! (std::abs (value) <= 1e-6);
        };
    return [] { return false; };
}
}

// The last of the list stands at the right edge, so it comes first here.
void Comp_ValueIOCustom::SetLEDs (const juce::String& list, int size)
{
    leds.clear();
    // Done before the lamps are added, since AddLed gives each the current row size.
    if (size > 0)
        SetRowSize (size);

    const auto names = juce::StringArray::fromTokens (list, ",", {});
    for (int i = names.size(); --i >= 0;)
    {
        const auto name = names[i].trim().toUpperCase();
        if (name.isEmpty())
        {
            // Empty entries are kept as gaps: "ES,,O1" becomes O1, null, ES.
            leds.push_back (nullptr);
            continue;
        }
        auto& led = AddLed (name.startsWithChar ('_') ? juce::String() : name.substring (0, 2));
        led.isOn = stateOf (name);
        led.colourOn = juce::Colour (Settings().uiLEDColorDarkGreen);
    }
    // The row's own size may be unchanged, and then no resized would place the new lamps.
    PlaceLeds();
}

int Comp_ValueIOCustom::GetTotalWidth() const
{
    // Steps overlap, so the leftmost lamp adds the missing 4. For "ES,,O1" with a row size of 16:
    // 4 + 12 + 6 + 12 = 34, which is also where PlaceLeds puts the left edge of ES.
    int width = leds.empty() ? 0 : overlap;
    for (const auto& led : leds)
        width += GetStep (led.get());
    return width;
}

void Comp_ValueIOCustom::ShowValues()
{
    for (auto& led : leds)
        if (led != nullptr)
            led->SetState (led->isOn());
}

void Comp_ValueIOCustom::PlaceLeds()
{
    int fromRight = rowSize;
    for (auto& led : leds)
    {
        if (led != nullptr)
            Place (led.get(), fromRight, rowSize);
        fromRight += GetStep (led.get());
    }
}

// ---- Comp_ValueIOGroup ----

Comp_ValueIOGroup::Comp_ValueIOGroup (const IONameTable& description)
    : table (description), foldedLines (std::max (0, int (description.numbered)))
{
    SetName (Translate ("Wnd/IO/" + table.title) + ":");
    // Only value and on/off cells get a lamp. PlaceLeds walks the same cells and takes the next
    // lamp for each, so a new kind of cell has to be handled in both.
    for (const auto& cell : table.cells)
    {
        if (cell.kind == IOCellEnd)
            break;
        if (cell.kind == IOCellRowBreak)
            ++totalLines;
        else if (cell.kind == IOCellValue)
            AddLed (cell.name);
        else if (cell.kind == IOCellOnOff)
            AddLed (cell.name).colourPartial = juce::Colour (Settings().uiLEDColorBlue);
    }
    // Known only after the loop has counted the row breaks.
    shownLines = foldedLines > 0 ? foldedLines : totalLines;
}

void Comp_ValueIOGroup::PlaceLeds()
{
    // Each line is filled from right to left. With a row size of 16 an on/off lamp at the start of
    // a line stands 16 from the edge and moves the next to 28; a wide value lamp stands at 25 and
    // moves it to 37. Lines from shownLines on are placed but hidden.
    int fromRight = rowSize, line = 0;
    auto led = leds.begin();
    for (const auto& cell : table.cells)
        switch (cell.kind)
        {
            case IOCellEnd: return;
            case IOCellGap: fromRight += 5; break;
            case IOCellWideGap: fromRight += rowSize - overlap; break;
            case IOCellRowBreak:
                ++line;
                fromRight = rowSize;
                break;
            default:
            {
                const bool wide = cell.kind == IOCellValue;
                if (wide)
                    fromRight += rowSize - 7;
                (*led)->setVisible (line < shownLines);
                (*led)->setBounds (getWidth() - fromRight, top + line * rowSize, wide ? 2 * rowSize : rowSize, rowSize);
                fromRight += rowSize - overlap;
                ++led;
            }
        }
}

void Comp_ValueIOGroup::ShowValues()
{
    int32_t values[IONameTable::maxValues] = {}, scales[IONameTable::maxValues] = {};
    // Without an answer the lamps keep what they showed before.
    if (machine().CtrlGetIOValues (table.groupId, values, scales) < 1)
        return;
    // Values come in the order of the lamps, and lamps beyond maxValues are left alone. A value of
    // 50 with scale 200 shows 0.25; with scale 0 any value but 0 lights the lamp fully.
    for (size_t i = 0; i < std::min (leds.size(), std::size (values)); ++i)
        leds[i]->SetLevel (scales[i] != 0 ? share (values[i], scales[i]) : values[i] != 0);
}

void Comp_ValueIOGroup::mouseDoubleClick (const juce::MouseEvent&)
{
    if (foldedLines == 0)
        return;
    // The lamps are shown or hidden in PlaceLeds, not here, so the new number of lines takes
    // effect through the layout.
    shownLines = shownLines == totalLines ? foldedLines : totalLines;
    layOutPageOf (*this);
    repaint();
}
