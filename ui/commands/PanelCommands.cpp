/*
 * Carries out the commands for the left column of the main window: choosing tabs, editing and
 * clicking axis panels, folding the override panels, editing the jog speed. They reach the column
 * through leftColumn(), and without a window they answer false or do nothing. The operator offsets
 * don't need the window: they are worked out from the motor position and written to the
 * interpreter's state under its lock.
 */
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/Axis.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"
#include "ui/mainwindow/MainWindow.h"

namespace
{
// Null while the window isn't up, so callers test the result before they use it.
Layout_MainLeft* leftColumn()
{
    auto& globals = Globals();
    return globals.uiUp && globals.mainWindow != nullptr ? &globals.mainWindow->GetMainForm().GetLayout().GetLeft() : nullptr;
}

// choose gets the tabs and returns the index to show, so that one function serves both sets of
// tabs. The index is passed on unchecked: "previous" on tab 0 asks SelectTab for -1.
template <typename Tabs, typename Choose>
bool selectTab (Tabs Layout_MainLeft::*member, Choose choose)
{
    auto* left = leftColumn();
    if (left != nullptr)
        (left->*member).SelectTab (choose (left->*member));
    return left != nullptr;
}

// Null without a window and also when the current tab has no axis panels.
Comp_PositionPanel* panelOf (int axis)
{
    auto* left = leftColumn();
    auto* panels = left != nullptr ? left->positions.GetCurrentPanels() : nullptr;
    return panels != nullptr ? panels->GetPanel (axis) : nullptr;
}

// As the argument says, or else the other way round.
bool unfold (Comp_BasePanelOvrd& panel, const CommandArgsStruct* args)
{
    // A value above 0 unfolds and 0 or less folds; an argument of another kind counts as none and
    // toggles.
    const bool given = args != nullptr && args->kind == CommandArgsStruct::Value;
    panel.SetExpanded (given ? args->value > 0.0 : ! panel.IsExpanded(), true);
    return true;
}

void onMessageThread (std::function<void()> call)
{
    // On the message thread the call is done on return. From another thread it is only queued, so
    // it must not refer to the caller's local variables.
    if (juce::MessageManager::getInstance()->isThisTheMessageThread())
        call();
    else
        juce::MessageManager::callAsync (std::move (call));
}

// What the operator reads on an axis is the machine's position and this.
template <typename Offset>
void setOperatorOffset (int axis, Offset offset)
{
    // Also catches the -1 with which axisOf reports a missing argument.
    if (axis < 0 || axis >= axisCount)
        return;
    // Read before the lock is taken, so that the interpreter's state isn't held during the query.
    const double position = Globals().machineState->GetMotorPositionAxis (axis);
    auto& state = Globals().program->state;
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    state.operatorOffset[unsigned (axis)] = offset (position);
}

int axisOf (const CommandArgsStruct* args)
{
    // The range is tested before rounding, which keeps NaN and huge values away from roundToInt. A
    // value just below axisCount can still round up to it; setOperatorOffset turns that away.
    const bool given = args != nullptr && args->kind == CommandArgsStruct::Value && std::abs (args->value) < axisCount;
    return given ? juce::roundToInt (args->value) : -1;
}

bool isAxisValue (const CommandArgsStruct* args)
{
    // The axis is in integer and the number in value; NaN or infinity would spoil the offset, so
    // neither gets through.
    return args != nullptr && args->kind == CommandArgsStruct::IndexValue && std::isfinite (args->value);
}
}

bool CommandsCls::machine_PanelNext()
{
    return selectTab (&Layout_MainLeft::positions, [] (auto& tabs) { return tabs.GetCurrentTab() + 1; });
}

bool CommandsCls::machine_PanelPrev()
{
    return selectTab (&Layout_MainLeft::positions, [] (auto& tabs) { return tabs.GetCurrentTab() - 1; });
}

bool CommandsCls::machine_PanelSelect (int tab)
{
    return selectTab (&Layout_MainLeft::positions, [tab] (auto&) { return tab; });
}

bool CommandsCls::machine_StateNext()
{
    return selectTab (&Layout_MainLeft::states, [] (auto& tabs) { return tabs.GetCurrentTab() + 1; });
}

bool CommandsCls::machine_StatePrev()
{
    return selectTab (&Layout_MainLeft::states, [] (auto& tabs) { return tabs.GetCurrentTab() - 1; });
}

bool CommandsCls::machine_StateFirst()
{
    return selectTab (&Layout_MainLeft::states, [] (auto&) { return 0; });
}

bool CommandsCls::machine_StateLast()
{
    return selectTab (&Layout_MainLeft::states, [] (auto& tabs) { return tabs.GetTabCount() - 1; });
}

bool CommandsCls::machine_PanelShowDoubleValue()
{
    auto* left = leftColumn();
    if (left == nullptr)
        return false;
    if (auto* panels = left->positions.GetCurrentPanels())
        panels->SetShowSecondValue (! panels->GetShowSecondValue());
    return true;
}

bool CommandsCls::machine_PanelShowValue (int axis)
{
    auto* panel = panelOf (axis);
    // A missing panel and an action without a command both end as 0, and the answer is false.
    const CommandID command = panel != nullptr ? panel->GetAction (1).command : 0;
    if (command != 0)
        panel->EditValue (command);
    return command != 0;
}

bool CommandsCls::machine_PanelClick (int axis)
{
    auto* panel = panelOf (axis);
    return panel != nullptr && panel->Click();
}

bool CommandsCls::machine_OverrideSpeedShow (CommandArgsStruct* args)
{
    auto* left = leftColumn();
    return left != nullptr && unfold (left->speeds.feed, args);
}

bool CommandsCls::machine_OverrideSpindleShow (CommandArgsStruct* args)
{
    auto* left = leftColumn();
    return left != nullptr && unfold (left->speeds.spindle, args);
}

void CommandsCls::machine_OverrideSpeedEnsureVisible()
{
    onMessageThread (
        []
        {
            // Settings and window are looked up when the call runs, not when it was queued, as
            // either may have changed by then.
            const auto& s = Settings();
            auto* left = leftColumn();
            // A factor of 1.0 changes nothing, so the panel may stay folded. An open panel is left
            // as it is.
            if (left != nullptr && ! left->speeds.feed.IsExpanded() &&
                (s.speedFeedOverride != 1.0 || s.speedTraverseOverride != 1.0))
                left->speeds.feed.SetExpanded (true, true);
        });
}

void CommandsCls::machine_OverrideSpindleEnsureVisible()
{
    onMessageThread (
        []
        {
            auto* left = leftColumn();
            if (left != nullptr && ! left->speeds.spindle.IsExpanded() && Settings().speedSpindleOverride != 1.0)
                left->speeds.spindle.SetExpanded (true, true);
        });
}

// Wanted: these four answer false, also when done.
bool CommandsCls::machine_OperatorAxisToZero (CommandArgsStruct* args)
{
    // At position 120 the offset becomes -120, and the operator reads 0.
    setOperatorOffset (axisOf (args), [] (double position) { return -position; });
    return false;
}

bool CommandsCls::machine_OperatorAxisTo (CommandArgsStruct* args)
{
    if (isAxisValue (args))
        setOperatorOffset (args->integer, [args] (double position) { return args->value - position; });
    return false;
}

bool CommandsCls::machine_OperatorOffsetToZero (CommandArgsStruct* args)
{
    setOperatorOffset (axisOf (args), [] (double) { return 0.0; });
    return false;
}

bool CommandsCls::machine_OperatorOffsetTo (CommandArgsStruct* args)
{
    // Here the value is the offset itself, whatever the position is.
    if (isAxisValue (args))
        setOperatorOffset (args->integer, [args] (double) { return args->value; });
    return false;
}

bool CommandsCls::jog_JogSpeedShow()
{
    auto* left = leftColumn();
    if (left != nullptr)
        left->jog.EditJogSpeed();
    return left != nullptr;
}
