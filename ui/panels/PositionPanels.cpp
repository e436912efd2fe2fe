/*
 * Shows one axis position per row, in four kinds that differ in their source, colours and actions.
 * UpdateState lets the kind fetch its values and then follows colour changes. GetActions gives a
 * list whose places have a meaning: the first action belongs to a click, the second to a double
 * click, and the popup menu offers them all. An action that needs a value opens the editor first,
 * and ValueEntered then turns the text into a number and runs the command with it.
 */
#include "ui/panels/PositionPanels.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/NumberText.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"
#include "ui/widgets/TypedNumber.h"

namespace
{
using S = SettingsStruct;
using Action = Comp_PositionPanel::Action;

using namespace Command;

// Stands last in the lists below, behind the places for the click and the double click.
constexpr Action switchDoubleValue{panelMenu, showDoubleValue};

class WorkPanel : public Comp_PositionPanel
{
public:
    explicit WorkPanel (int axis) : Comp_PositionPanel (axis, "Work", &S::uiPositionColorWork, &S::uiPositionColorMachine) {}

    bool HasButtonAction() const override { return Settings().uiPositionWorkBtnMode > 0; }

    std::vector<Action> GetActions() const override
    {
        // The mode decides which coordinates the buttons change. In the default case two empty
        // actions hold the first two places, so a click can't run the display switch by mistake.
        switch (Settings().uiPositionWorkBtnMode)
        {
            case 1: return {{workMenu, workAxisToZero}, {workMenu, workToValue, true}, switchDoubleValue};
            case 2: return {{systemMenu, systemAxisToZero}, {systemMenu, systemToValue, true}, switchDoubleValue};
            default: return {{}, {}, switchDoubleValue};
        }
    }

    void UpdateValues() override
    {
        SetValue (Globals().machineState->GetWorkUnitsPosition()[unsigned (axis)]);
        ShowLimits();
    }
};

class MachinePanel : public Comp_PositionPanel
{
public:
    explicit MachinePanel (int axis) : Comp_PositionPanel (axis, "Machine", &S::uiPositionColorMachine, nullptr) {}

    bool HasButtonAction() const override { return Settings().uiPositionMachineBtnMode > 0; }

    std::vector<Action> GetActions() const override
    {
        // An empty list leaves the click, the double click and the menu without effect.
        if (Settings().uiPositionMachineBtnMode != 1)
            return {};
        return {{machinePositionMenu, machinePositionAxisToZero}, {machinePositionMenu, machinePositionToValue, true}};
    }

    // Ignores the request, so the switch for the second value has no effect on this row.
    void ShowSecondValue (bool) override {}

    void UpdateValues() override
    {
        SetValue (Globals().machineState->GetMotorUnitsPosition()[unsigned (axis)]);
        ShowLimits();
    }
};

class OperatorPanel : public Comp_PositionPanel
{
public:
    explicit OperatorPanel (int axis)
        : Comp_PositionPanel (axis, "Operator", &S::uiPositionColorOperator, &S::uiPositionColorGCode)
    {
        ShowSecondValue (true);
    }

    bool HasButtonAction() const override { return true; }

    std::vector<Action> GetActions() const override
    {
        return {{operatorMenu, operatorAxisToZero},
                {operatorMenu, operatorAxisTo, true},
                {operatorMenu, operatorOffsetToZero},
                {operatorMenu, operatorOffsetTo, true},
                switchDoubleValue};
    }

    // The first row of each axis group also shows how far the group has to go.
    void UpdateValues() override
    {
        SetValue (Globals().machineState->GetOperatorUnitsPosition()[unsigned (axis)]);
        // Axes 0 to 2 share length 0, axes 3 to 5 share length 1, and so on.
        if (axis % 3 == 0)
            SetSecondValue (ToDisplay (Globals().machineState->GetDistanceLengths()[unsigned (axis / 3)]));
    }
};

class GCodePanel : public Comp_PositionPanel
{
public:
    explicit GCodePanel (int axis) : Comp_PositionPanel (axis, "GCode", &S::uiPositionColorGCode, nullptr) {}

    void ShowSecondValue (bool) override {}

    void UpdateValues() override
    {
        // Loaded once, so the test and the use see the same pointer. Without a user interface the
        // position is not a number.
        const auto* ui = Globals().userInterface.load();
        const auto index = unsigned (axis);
        SetValue (ToDisplay (ui != nullptr ? ui->GetSelectedPosition()[index] : std::nan ("")));
        SetSecondValue (GetValue());

        Interpreter::ProgramSummary summary;
        double size;
        int lines;
        // The range is the extent of the program's feed moves on this axis. Without results it
        // falls back to 0 to 0, so no old range stays.
        if (Globals().program->GetResults (summary, size, lines))
            SetRange (ToDisplay (summary.minFeed[index]), ToDisplay (summary.maxFeed[index]));
        else
            SetRange (0, 0);
    }
};

// A position at a limit shows, although the axis has not crossed it.
int limitSide (double position, double negative, double positive)
{
    // With limits of -100 and 100, a position of exactly 100 gives 1 and -100 gives -1, because
    // the tolerance moves each limit slightly inwards. Equal limits switch the test off, and a
    // position that isn't a number gives 0.
    constexpr double tolerance = 1e-11;
    if (negative == positive) // no limits
        return 0;
    return negative + tolerance > position ? -1 : position > positive - tolerance ? 1 : 0;
}
}

// ---- Comp_PositionPanel ----

std::unique_ptr<Comp_PositionPanel> Comp_PositionPanel::Create (int axis, int kind)
{
    // Kinds other than the three named here get a G-code row.
    switch (kind)
    {
        case Work: return std::make_unique<WorkPanel> (axis);
        case Machine: return std::make_unique<MachinePanel> (axis);
        case Operator: return std::make_unique<OperatorPanel> (axis);
        default: return std::make_unique<GCodePanel> (axis);
    }
}

Comp_PositionPanel::Comp_PositionPanel (int axis, const char* kindName, uint32_t SettingsStruct::*colour,
                                        uint32_t SettingsStruct::*secondColour)
    : Comp_BasePanel (FrameBottom), axis (axis), colour (colour), secondColour (secondColour)
{
    const auto letter = juce::String::charToString (juce::juce_wchar (axisLetterFromIndex (axis)));
    setName ("PositionPanel " + juce::String (kindName) + " " + letter);
    // UpdateSettings looks up the caption's shape by this name, so it has to be set before that
    // call.
    GetCaptionButton().setName (letter);
    setWantsKeyboardFocus (true);
    setMouseClickGrabsKeyboardFocus (true);
    Comp_PositionPanel::UpdateSettings();
}

void Comp_PositionPanel::UpdateSettings()
{
    const auto& s = Settings();
    SetBackgroundColour (juce::Colours::transparentBlack);
    SetFrameColour (juce::Colour (s.uiColorOutline));
    UpdateValueFont (float (s.uiPositionSize));
    SetCaptionImage (getShape (GetCaptionButton().getName()), false, juce::Colour (s.uiColorText));
    SetDecimals (s.uiPositionNoOfDecimals);
    SetValueColour (juce::Colour (s.*colour));
    if (secondColour != nullptr)
        SetSecondValueColour (juce::Colour (s.*secondColour));
    resized();
    repaint();
}

void Comp_PositionPanel::UpdateState()
{
    UpdateValues();
    UpdateColours();
}

// An expression or a client may change them at any time.
void Comp_PositionPanel::UpdateColours()
{
    // The colours are kept as pointers to settings members, so each refresh reads their present
    // values. Nothing is set while the main colour is the same.
    const juce::Colour wanted (Settings().*colour);
    if (GetValueColour() == wanted)
        return;
    SetValueColour (wanted);
    if (secondColour != nullptr)
        SetSecondValueColour (juce::Colour (Settings().*secondColour));
}

double Comp_PositionPanel::ToDisplay (double machineUnits) const
{
    // Only linear axes depend on the chosen display unit. Other axes pass through unchanged.
    return isLinearAxis (axis) ? mmToDisplayUnits (machineUnits) : machineUnits;
}

void Comp_PositionPanel::ShowLimits()
{
    const auto& s = Settings();
    // The limits are compared with the motor position, which is also the second value, and not
    // with the main value of the row. Both are still in machine units here, and only what is shown
    // gets converted.
    const double position = Globals().machineState->GetMotorPositionAxis (axis);
    SetSecondValue (ToDisplay (position));
    SetRange (ToDisplay (s.motionLimitNeg[axis]), ToDisplay (s.motionLimitPos[axis]));

    // The motion limits come first. The motor limits are asked only if those report nothing, so
    // either pair can colour the button.
    int side = limitSide (position, s.motionLimitNeg[axis], s.motionLimitPos[axis]);
    if (side == 0)
        side = limitSide (position, s.motorLimitNeg[axis], s.motorLimitPos[axis]);
    const juce::Colour wanted (side < 0   ? s.uiPositionColorBtnLimNeg
                               : side > 0 ? s.uiPositionColorBtnLimPos
                                          : s.uiPositionColorBtn);
    if (GetCaptionColour() != wanted)
        SetCaptionColour (wanted);
}

Comp_PositionPanel::Action Comp_PositionPanel::GetAction (size_t index) const
{
    const auto actions = GetActions();
    // A place beyond the list gives an empty action, which the callers recognise by its command of
    // 0.
    return index < actions.size() ? actions[index] : Action();
}

bool Comp_PositionPanel::Click()
{
    const auto action = GetAction (0);
    // Returns false without running anything if the row has no button action or its first place is
    // empty.
    if (! HasButtonAction() || action.command == 0)
        return false;
    auto args = CommandArgsStruct::WithValue (axis);
    return Globals().commands->ExecutePressed (action.command, &args) != 0;
}

void Comp_PositionPanel::DoubleClicked()
{
    const auto command = GetAction (1).command;
    const auto* item = command != 0 ? Globals().commands->GetCommand (command) : nullptr;
    // The editor doesn't open for a command that is unknown or disabled at the moment.
    if (item != nullptr && item->enabled)
        EditValue (command);
}

void Comp_PositionPanel::Run (const Action& action)
{
    if (action.needsValue)
        return EditValue (action.command);
    // The axis travels as the value of the command here. In ValueEntered it is the index, since
    // the value is the typed number.
    auto args = CommandArgsStruct::WithValue (axis);
    Globals().commands->ExecutePressed (action.command, &args);
}

void Comp_PositionPanel::ShowPopupMenu (juce::Point<int> screenPosition)
{
    juce::PopupMenu menu;
    CommandID previousGroup = 0;
    for (const auto& action : GetActions())
    {
        const auto* item = action.command != 0 ? Globals().commands->GetCommand (action.command) : nullptr;
        const auto* group = Globals().commands->GetCommand (action.group);
        // Empty places and commands that aren't registered leave no entry.
        if (item == nullptr || group == nullptr)
            continue;
        // A separator stands where the group changes, but not at the top: the operator row gets
        // four entries, a line and then the display switch.
        if (menu.getNumItems() > 0 && action.group != previousGroup)
            menu.addSeparator();
        previousGroup = action.group;

        juce::PopupMenu::Item entry (group->displayName + "/" + item->displayName);
        entry.isEnabled = item->enabled;
        entry.isTicked = item->checked;
        entry.shortcutKeyDescription = item->shortcutText;
        // The menu may outlive the row, hence the safe pointer. The action is copied because the
        // list it comes from is temporary.
        entry.action = [panel = juce::Component::SafePointer<Comp_PositionPanel> (this), action]
        {
            if (panel != nullptr)
                panel->Run (action);
        };
        menu.addItem (entry);
    }
    if (menu.getNumItems() > 0)
        menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (this).withTargetScreenArea (
            {screenPosition.x, screenPosition.y, 0, 0}));
}

void Comp_PositionPanel::EditValue (CommandID command)
{
    const auto& s = Settings();
    OpenValueEditor (axis, command, GetValue(), juce::Colour (s.uiPositionColorBtn), juce::Colour (s.uiPositionColorBack));
}

double Comp_PositionPanel::ReadValue (const juce::String& text) const
{
    // With expressions switched off, only a plain number is read.
    if (Settings().enableExprEval == 0)
        return typedNumber (text);
    if (! text.containsOnly ("=+-*/() 0123456789.,eE")) // a slip of the finger is no name that stands for a place
        return std::nan ("");

    auto expression = text.trim();
    if (expression.startsWithChar ('=')) // relative to what the row shows
    {
        // A relative entry needs a position to start from.
        if (! std::isfinite (GetValue()))
            return std::nan ("");
        expression = expression.substring (1).trimStart();
        // A missing sign means plus. If the row shows 12.5, "=3" becomes 12.5+3 and gives 15.5,
        // while "=-2" gives 10.5.
        if (! expression.startsWithChar ('+') && ! expression.startsWithChar ('-'))
            expression = "+" + expression;
        expression = juce::String (formatFixed (GetValue(), 6, false)) + expression;
    }
    Kestrovan::ExpressionUtils::Evaluator evaluator;
    return typedNumber (expression, evaluator);
}

void Comp_PositionPanel::ValueEntered (const juce::String& text, CommandID command)
{
    double value = ReadValue (text);
    // Text that can't be read as a number ends here, and no command runs.
    if (! std::isfinite (value))
        return;
    // The typed number is in display units, the command takes millimetres for linear axes.
    // Converting comes before cutting, so the four decimals apply to the millimetres: with inches
    // shown, 0.12345 becomes 3.13563 and is cut to 3.1356.
    if (isLinearAxis (axis))
        value = displayUnitsToMm (value);
    auto args = CommandArgsStruct::WithIndex (axis, cutToFourDecimals (value));
    Globals().commands->ExecutePressed (command, &args);
}
