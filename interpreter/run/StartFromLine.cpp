#include "core/Live.h"
#include "core/NumberText.h"
#include "core/TextConvert.h"
#include "expr/Evaluator.h"
#include "interpreter/run/LineParse.h"
#include "interpreter/state/ProgramModes.h"
#include "machine/MachineStateProvider.h"
#include "settings/Settings.h"

namespace Interpreter
{

namespace
{

constexpr double noChange = ModalStateCls::notSet;

void CopyShapes (const Kestrovan::PolyList& from, Kestrovan::PolyList& to)
{
    const juce::ScopedReadLock guard (from.lock);
    for (const auto& shape : from.polys)
    {
        auto copy = std::make_unique<Kestrovan::Poly>();
        for (int i = 0; i < shape->GetCount(); i++)
            copy->AddVertex (new Kestrovan::Vertex (*shape->GetVertex (i)));
        to.polys.push_back (std::move (copy));
    }
}

// What G10 has written.
void TakeOverTables (const ModalStateCls& from, ModalStateCls& to)
{
    to.coordSysTable.CopyFrom (from.coordSysTable);
    to.coordSysTableChanged = to.coordSysTable.HasFileName();
    to.toolTable.CopyFrom (from.toolTable);
    to.toolTableChanged = to.toolTable.HasFileName();
}

/** The height of the machine at which the tool's tip touches the zero of that coordinate system. */
double GetTipAtZero (const ModalStateCls& state, int coordSys)
{
    return state.coordSysTable.GetOffsets (coordSys).ValidOrZero().Z + state.workOffset.ValidOrZero().Z + state.GetTableLength();
}

void TakeOverParameters (const ModalStateCls& from, ModalStateCls& to)
{
    const Kestrovan::NameValueCls::Entry* entry;
    std::string key;
    for (auto cursor = from.namedValues.First(); from.namedValues.Next (cursor, entry, key);)
        if (entry->bindingIndex == 0)
            to.namedValues.SetKeyValue (key, true, true, -1, false, entry->value, entry->unitKind, entry->persistent);
}

void TakeOverShapes (ModalStateCls& from, ModalStateCls& to)
{
    const juce::ScopedWriteLock guard (to.shapes.lock);
    to.shapes.polys.swap (from.shapes.polys);
}

} // namespace

std::unique_ptr<ModalStateCls> LineParseCls::MakePrivateState() const
{
    auto state = std::make_unique<ModalStateCls>();
    state->CopyFrom (realModalState, true);
    return state;
}

/*
    Up to the start line the program runs on a state of its own. It begins with the zero, the coordinate system and the tool that
    the display shows. If the last run was broken off, it begins at the place and with the modes with which that run began.
*/
void LineParseCls::SkipToStartLine()
{
    realModalState->UpdateFromMachine();
    privateState = MakePrivateState();
    CopyShapes (realModalState->shapes, privateState->shapes);
    modalState = privateState.get();
    auto& state = *modalState;
    if (std::exchange (state.spindleByProgram, false))
        state.spindleState = SpindleOff; // StartFromLine switches it off
    if (IsBrokenRun())
    {
        const auto& broken = *brokenRun.begun;
        state.Take<ReadingModes, ScalingValues, MachineSwitches, WaySwitches> (broken);
        state.blendMode = broken.blendMode;
        state.blendTolerance = broken.blendTolerance;
        state.machinePosition = broken.machinePosition;
        state.machinePosition.Z += GetTipAtZero (state, state.coordSys) - GetTipAtZero (broken, state.coordSys);
        state.MachineToWork();
    }
    NoteBegin();
}

// Only a call leads there: to a line between sub and endsub, or to one of an O-number after the program's end.
bool LineParseCls::IsInSubprogram (int line)
{
    if (blocks.FindKind (OWordKind::Sub) != nullptr)
        return true;
    const auto& table = subs.GetDefinitions();
    return skippedEndLine >= 0 && std::any_of (table.begin(), table.end(),
                                               [&] (const auto& entry)
                                               {
                                                   const auto& sub = *entry.second;
                                                   return sub.kind == SubsCls::MainNumber && sub.startLine > skippedEndLine &&
                                                          sub.startLine <= line;
                                               });
}

int LineParseCls::RefuseStartInSubprogram()
{
    FetchAgain (runStartLine); // the refusal names it
    return Fail ("ParseLine", "Can not start inside subprocedure");
}

/*
    The lines from here on reach the machine. Between Start From Selected Line and the first cut this happens, in this order:

    1. The lines above are read on a state of their own (SkipToStartLine). Only their questions reach the operator.
    2. Their parameters and shapes become those of the run. #OnStart runs, and may refuse the start.
    3. Another tool in the spindle, an unknown length and a contour in work (G41, G42) refuse it, too. Otherwise modes, offsets
       and tables become those that the skipped lines have left (RestoreSkipped).
    4. A spindle that a broken run has left on is switched off.
    5. OnStart.gcode runs. The modes that it sets end with it.
    6. Coolant is switched on or off. The tool goes up, across, and down to where the skipped lines have ended. The spindle is
       switched on above that place (GetWayText).
    7. The machine's switches follow, one a line (ControlRun). Then comes the selected line.

    A start from the first line has nothing to bring back: only #OnStart, 4 and 5.
*/
int LineParseCls::StartFromLine (bool generate, bool& stop)
{
    stop = false;
    if (live)
        return 0;
    const auto skipped = std::move (privateState);
    commandConsumer = savedCommandConsumer;
    positionConsumer = savedPositionConsumer;
    live = true;
    modalState = realModalState;
    if (auto* evaluator = services.GetEvaluator(); evaluator != nullptr && FeedsMachine())
        for (const auto& [name, value] : readVariables)
            evaluator->SetVariable (name, false, value);
    if (skipped != nullptr)
    {
        TakeOverParameters (*skipped, *modalState);
        TakeOverShapes (*skipped, *modalState);
    }
    if (! generate)
        return 0;

    if (commandConsumer != nullptr && ! RunStartEvents())
    {
        services.Print ("|!Abort", true);
        stop = true;
        return 0;
    }
    if (QueueBegin() != 0)
        return Trace ("StartFromLine");
    StartArguments arguments{{"line", 0}, {"miststate", noChange}, {"floodstate", noChange}, {"spindlestate", noChange}};
    SubsCls::Data* record = nullptr;
    const bool isProgram = commandConsumer != nullptr && options.kind == RunKind::Program;
    // The run that was broken off has left the spindle's output on. It may be a laser.
    if (isProgram && std::exchange (modalState->spindleByProgram, false) &&
        std::exchange (modalState->spindleState, SpindleOff) != SpindleOff)
    {
        record = AddTextProgram ("~spindle", "M5\n");
        record->temporary = true;
        record->resetProgramState = programState == 0;
        QueueBeforeLine (*record);
    }
    if (skipped == nullptr && ! options.runEvents)
        return 0;
    std::string restoreText;
    if (skipped != nullptr && RestoreSkipped (*skipped, arguments, restoreText) != 0)
    {
        begun.reset(); // the run has not begun
        return Trace ("StartFromLine");
    }

    const POSITION place =
        modalState->PositionFromMM (skipped != nullptr ? skipped->machinePosition : modalState->machinePosition);
    for (int axis = 0; axis < axisCount; axis++)
        arguments[std::string ("posstate_") + "xyzabcuvw"[axis]] = place.values[axis];

    record = nullptr;
    if (options.runEvents && FindEventProgram (services.GetSettings().eventOnStart, record) != 0)
        return Trace ("StartFromLine");
    if (record != nullptr)
    {
        record->resetProgramState = true;
        record->restoresModes = skipped != nullptr; // those of the skipped lines hold
        record->motionMode = skipped != nullptr ? skipped->motionMode : -1;
        record->namedArguments = arguments;
        QueueBeforeLine (*record);
    }
    if (! restoreText.empty())
    {
        record = AddTextProgram ("~actscrpt", restoreText);
        record->temporary = true;
        record->motionMode = skipped->motionMode;
        QueueBeforeLine (*record);
    }
    return 0;
}

bool LineParseCls::RunStartEvents()
{
    if (! options.runEvents && (options.drawArrows || options.drawExtraMoves))
        return true;
    StateLock::Released released (realModalState->lock);
    return std::isfinite (services.RunEventList (options.runEvents ? RunEvent::OnStart : RunEvent::OnCmd));
}

// Null when the operator has no such program.
int LineParseCls::FindEventProgram (const wchar_t* fileName, SubsCls::Data*& record)
{
    record = subs.FindOrLoadFile (wideToUtf8 (fileName), {});
    if (record != nullptr)
        record->temporary = true; // the next start looks for it anew
    if (record != nullptr && record->kind == SubsCls::BadFile)
        return Fail ("FindEventProgram", "%s ('%s')", record->error.c_str(), record->name.c_str());
    if (record == nullptr || record->kind <= SubsCls::EmptyFile)
    {
        record = nullptr;
        return 0;
    }
    record->values.assign (30, ModalStateCls::notSet);
    record->namedArguments.clear();
    return 0;
}

int LineParseCls::RestoreSkipped (ModalStateCls& skipped, StartArguments& arguments, std::string& restoreText)
{
    const auto& settings = services.GetSettings();
    auto& real = *modalState;
    if (skipped.currentTool != real.currentTool)
        return Fail ("RestoreSkipped", "Tool %d is not in the spindle", skipped.currentTool);
    skipped.measuredTool = real.measuredTool; // reading measures nothing
    if (! skipped.IsTipKnown())
        return Fail ("RestoreSkipped", "%s", unmeasuredToolText);
    if (skipped.toolCompMode != 0)
        return Fail ("RestoreSkipped", "Tool compensation can not be used with start from line. Choose line %d, where it begins",
                     skippedCompLine + 1);
    const bool goesThere = (skipped.motionLineCount > 0 || IsBrokenRun()) && settings.eventStartFromPosition != 0;
    if (goesThere && IsLathe() && CheckLathePlace (skipped.machinePosition) != 0)
        return 1;

    if (settings.eventStartFromState != 0 && skipped.valid)
    {
        bool done = false;
        RestoreModalStateCmd (*begun, true, done); // limits and the pause button work on the way
        TakeOverTables (skipped, real);
        if (RestoreModalStateSet (skipped) != 0)
            return 1;
        RestoreWaySwitches (skipped, true);
        real.Take<ToolValues, ZeroValues, ScalingValues> (skipped);
        real.MachineToWork();
        skippedSwitches = std::make_shared<const ModalValues> (skipped);
    }
    arguments["line"] = frames.GetFirst()->currentLine + 1;
    if (skipped.mistOn != real.mistOn)
    {
        arguments["miststate"] = skipped.mistOn;
        if (settings.eventStartFromMist != 0)
            restoreText += skipped.mistOn ? "M17 P1\n" : "M17 P0\n";
    }
    if (skipped.floodOn != real.floodOn)
    {
        arguments["floodstate"] = skipped.floodOn;
        if (settings.eventStartFromFlood != 0)
            restoreText += skipped.floodOn ? "M18 P1\n" : "M18 P0\n";
    }
    std::string spindleStart;
    const bool differs = skipped.spindleState != real.spindleState;
    if (differs)
        arguments["spindlestate"] = skipped.spindleState == SpindleOnCCW ? -1 : skipped.spindleState;
    if (settings.eventStartFromSpindle != 0 && skipped.spindleByProgram)
        spindleStart = skipped.spindleState == SpindleOnCCW ? "M4\n" : "M3\n";
    else if (settings.eventStartFromSpindle != 0 && differs)
        restoreText += "M5\n";
    restoreText += goesThere ? GetWayText (skipped.machinePosition, spindleStart) : spindleStart;
    real.motionMode = skipped.motionMode;
    return 0;
}

bool LineParseCls::IsLathe() const
{
    constexpr int lathe = 3000;
    const auto& settings = services.GetSettings();
    return settings.machineType == lathe || settings.programLatheMode != 0 || settings.programPlane == PlaneZX;
}

/**
    Refuses the start until the operator has jogged a lathe's tool to its place: the part may stand in the way, and nothing tells
    its shape.
*/
int LineParseCls::CheckLathePlace (const POSITION& target)
{
    constexpr double jogged = 0.05; // mm: how near the tool must be
    const bool inches = services.GetSettings().units != 0;
    const POSITION shown = modalState->ToWork (target).MmToInch (inches);
    bool isThere = true;
    std::string place;
    for (int axis = 0; axis < axisCount; ++axis)
    {
        const bool isAway = std::abs (target.values[axis] - modalState->machinePosition.values[axis]) > jogged;
        isThere = isThere && ! isAway;
        if (isAway || axis == 0 || axis == 2)
            place += (place.empty() ? "" : " ") + (axisLetterFromIndex (axis) + formatFixed (shown.values[axis], 3, true));
        if (axis == 0 && modalState->latheMode == 1) // typed under G7 it would be a diameter
            place += " (radius)";
    }
    return isThere ? 0
                   : Fail ("CheckLathePlace",
                           "Jog the tool to %s first, where that line begins, or start from a line that begins off the part.",
                           place.c_str());
}

/*
    The way to the place where the skipped lines ended, usually at cutting depth. A mill's tool rises until its tip is as high as
    the tips were in those lines, goes across, and down as slowly as they did. The spindle is switched on above the place, and not
    on the way, because it may be a laser. M73 brings the program's modes back at the end.
*/
std::string LineParseCls::GetWayText (const POSITION& target, const std::string& spindleStart) const
{
    const auto& state = *modalState;
    const auto move = [&state] (const char* codes, const POSITION& axes)
    { return codes + state.PositionFromMM (axes).ToString() + "\n"; };
    const auto toZ = [&move] (const char* codes, double z)
    { return move (codes, POSITION::Invalid().WithXYZ (VECTOR::Invalid().SetZ (z))); };

    std::string way = "M73\nG8 G15 G90 G90.2 G94\n";
    if (const double feed = skippedWay.feedDown > 0.0 ? skippedWay.feedDown : skippedWay.feed; feed > 0.0)
        way += "F" + formatFixed (state.MMToUnit (60.0 * feed), 6, true) + "\n";
    if (IsLathe())
        return way + spindleStart + move ("G53 G01 ", target);

    const double height = std::min (skippedWay.highestTip + state.GetTableLength(), state.GetHighestZ (services.GetSettings()));
    if (height > state.machinePosition.Z)
        way += toZ ("G53 G00 ", height);
    POSITION across = target;
    across.Z = ModalStateCls::notSet;
    return way + move ("G53 G00 ", across) + spindleStart + (skippedWay.staysUp ? "" : toZ ("G53 G01 ", target.Z));
}

} // namespace Interpreter
