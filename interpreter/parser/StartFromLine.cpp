#include "core/Live.h"
#include "core/NumberText.h"
#include "core/TextConvert.h"
#include "expr/Evaluator.h"
#include "interpreter/parser/LineParse.h"
#include "interpreter/state/ProgramModes.h"
#include "machine/MachineStateProvider.h"
#include "settings/Settings.h"

namespace Interpreter
{

namespace
{

constexpr double noChange = ModalStateCls::notSet;
constexpr double standing = 0.05; // mm: so near a place, the tool has not been jogged away from there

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

// What the skipped lines have set and RestoreModalStateSet doesn't know.
void TakeOverOffsets (const ModalStateCls& from, ModalStateCls& to)
{
    to.selectedTool = from.selectedTool; // which the next change brings
    to.toolOffset = from.toolOffset;
    to.toolOffsetForeign = from.toolOffsetForeign;
    to.toolOffsetProgrammed = from.toolOffsetProgrammed;
    to.toolOffsetSign = from.toolOffsetSign;
    to.toolOffsetTool = from.toolOffsetTool;
    to.workOffset = from.workOffset;
    to.axisOffset = from.axisOffset;
    to.scaleCentreXYZ = from.scaleCentreXYZ;
    to.scaleXYZ = from.scaleXYZ;
    to.scaleCentreUVW = from.scaleCentreUVW;
    to.scaleUVW = from.scaleUVW;
    to.rotationCentreXYZ = from.rotationCentreXYZ;
    to.rotationAngleXYZ = from.rotationAngleXYZ;
    to.rotationCentreUVW = from.rotationCentreUVW;
    to.rotationAngleUVW = from.rotationAngleUVW;
    to.coordSysOffset = from.coordSysOffset;
    to.coordSysRotation = from.coordSysRotation;
    to.transform = from.transform;
    to.home1 = from.home1;
    to.home2 = from.home2;
    to.MachineToWork();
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

/** M0, or M1 where it halts, and nothing else. */
bool isHalt (const char* line, bool pauseOptionalEnabled)
{
    int number = 0, code = -1, end = 0;
    std::sscanf (line, " %*1[Nn]%*d%n", &number);
    const bool hasCode = std::sscanf (line + number, " %*1[Mm]%d %n", &code, &end) == 1;
    const char next = line[number + end];
    return hasCode && (code == 0 || (code == 1 && pauseOptionalEnabled)) && (next == 0 || next == '(' || next == ';');
}

} // namespace

/*
    A program that was broken off has left the spindle, which may be a laser, as no line of the next one expects it. However that
    one is started, it begins with the spindle as the operator has left it. Only a spindle that stands isn't started unasked: he
    sees it standing. The one exception is the program that has stopped it, and now does its work again.
*/
void LineParseCls::FindSpindle()
{
    auto& state = *realModalState;
    if (auto* machine = state.GetMachineStateProvider(); machine != nullptr && machine->IsInitialized())
        takeSwitches (state, *machine);
    auto& found = state.spindleFound;
    const auto name = program->GetName();
    const bool isSame = found.has_value() && found->program == name && (! name.empty() || runOrigin.IsKnown());
    if (! found.has_value())
        found = ModalStateCls::Spindle{state.spindleState, state.spindleSpeed, {}, false};
    else if (state.spindleState == 0 && ! (isSame && found->stopped))
        found->state = 0;
    spindleFound = found;
}

/** Before a line switches it. */
void LineParseCls::NoteSpindle (int state)
{
    auto& found = modalState->spindleFound;
    if (options.kind == RunKind::Command)
    {
        if (! spindleFound.has_value())
            spindleFound = found.value_or (ModalStateCls::Spindle{modalState->spindleState, modalState->spindleSpeed, {}, false});
        if (found.has_value())
            found = ModalStateCls::Spindle{state, GetSpindleRpm (modalState->workPosition.X), {}, false};
    }
    else if (options.kind == RunKind::StopScript && found.has_value())
        found->stopped = state == 0;
}

/** What a run that was broken off has switched is nobody's wish. */
void LineParseCls::LeaveSpindle (bool reachedEnd)
{
    auto& found = realModalState->spindleFound;
    const auto name = program->GetName();
    if (options.kind == RunKind::Command)
    {
        if (! reachedEnd)
            found = spindleFound;
    }
    else if (reachedEnd && runStartLine == 0)
        found.reset();
    else if (found.has_value() && (! reachedEnd || found->program == name)) // behind a start line it goes on with the broken run
    {
        found->program = name;
        found->stopped = realModalState->spindleState == 0;
    }
}

// Brings it back before anything moves. Behind skipped lines one that turns stays on: the way to the start line switches it.
std::string LineParseCls::GetSpindleText (bool skipped)
{
    auto& state = *modalState;
    if (! spindleFound.has_value())
        return {};
    const auto found = *spindleFound;
    if (found.state == 0)
    {
        state.spindleSpeed = found.speed;
        return std::exchange (state.spindleState, 0) != 0 ? "M5\n" : "";
    }
    const bool differs = found.state != state.spindleState || found.speed != state.spindleSpeed;
    if (skipped || found.state == 0 || ! differs || services.GetSettings().eventStartFromSpindle == 0)
        return {};
    return (found.state == 1 ? "M3 S" : "M4 S") + formatFixed (std::abs (found.speed), 6, true) + "\n";
}

// Up to the start line the program runs on a state of its own.
void LineParseCls::SkipToStartLine()
{
    privateState = MakePrivateState();
    CopyShapes (realModalState->shapes, privateState->shapes);
    modalState = privateState.get();
    if (! runOrigin.IsOf (program->GetName()))
        runOrigin.Forget();
    runOrigin.GoBack (*modalState);
    if (runOrigin.HasNewHeight (*modalState))
        skippedHeights.ofChange = modalState->machinePosition.Z;
    modalState->spindleState = spindleFound->state;
    modalState->spindleSpeed = spindleFound->speed;
    startedFromLine = true;
    NoteBegin();
}

// Only a call leads there: to a line between sub and endsub, or to one of an O-number behind the program's end.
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
    The lines from here on reach the machine. Behind skipped lines it is first brought to where they would have left it: modes
    and offsets at once, coolant, spindle and position by a program of its own, behind the user's start program.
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

    if (commandConsumer != nullptr && ! (RunStartEvents()))
    {
        services.Print ("|!Abort", true);
        stop = true;
        return 0;
    }
    if (QueueBegin() != 0)
        return Trace ("StartFromLine");
    StartArguments arguments{{"line", 0}, {"miststate", noChange}, {"floodstate", noChange}, {"spindlestate", noChange}};
    SubsCls::Data* record = nullptr;
    if (const auto spindleText = GetSpindleText (skipped != nullptr); ! spindleText.empty())
    {
        record = AddTextProgram ("~spindle", spindleText);
        record->temporary = true;
        record->resetProgramState = programState == 0;
        QueueBeforeLine (*record);
    }
    if (skipped == nullptr && ! options.runEvents)
        return 0;
    std::string restoreText;
    if (skipped != nullptr && RestoreSkipped (*skipped, arguments, restoreText) != 0)
    {
        begun.reset(); // it was no run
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

// The return from the last of the calls moves the frame on by one line.
void LineParseCls::QueueBeforeLine (SubsCls::Data& record)
{
    auto& frame = *frames.GetCurrent();
    if (frame.pendingCalls.empty())
        frame.currentLine--;
    frame.pendingCalls.push_back (&record);
}

// Null when the user has no such program.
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

int LineParseCls::RestoreSkipped (const ModalStateCls& skipped, StartArguments& arguments, std::string& restoreText)
{
    const auto& settings = services.GetSettings();
    auto& real = *modalState;
    if (skipped.currentTool != real.currentTool)
        return Fail ("RestoreSkipped", "Tool %d is not in the spindle", skipped.currentTool);
    const double z = skipped.machinePosition.Z;
    const bool halts = isHalt (text, readLive (settings.pauseOptionalEnabled) != 0);
    if (halts)
        skippedWay.Halt (skipped.machinePosition.GetXYZ());
    const auto undone = runOrigin.FindUndone (program->GetName(), skipped, real);
    if (! undone.empty())
    {
        const bool isAbove = IsLathe() || IsAboveWork (z);
        if (! halts || ! isAbove)
            return Fail ("RestoreSkipped", "What was set by hand does not hold there: the program has %s. Start from the %s.",
                         undone.c_str(), skippedHeights.hasHalted ? "halt, and set it there again" : "first line");
        skippedHeights.ofChange = z; // above the work, until he has set it
    }
    if (real.IsToolUnmeasured() || skipped.HasForeignLength())
        return Fail ("RestoreSkipped", "%s", unmeasuredToolText);
    if (skipped.toolCompMode != 0)
        return Fail ("RestoreSkipped", "Tool compensation can not be used with %s", "start from line");
    if (skippedProbeLine >= 0) // offsets and parameters may hang on what it would have found
        return Fail ("RestoreSkipped", "The probe move of line %d can not be skipped", skippedProbeLine + 1);
    const bool staysOff = IsLathe() && ! undone.empty(); // a lathe's tool, until he has set it
    const bool goesThere =
        (skipped.motionLineCount > 0 || runOrigin.IsKnown()) && settings.eventStartFromPosition != 0 && ! staysOff;
    if (goesThere && IsLathe() && CheckLatheWay (skipped.machinePosition) != 0)
        return 1;
    if (goesThere && IsHeightLeft() && z != skippedHeights.ofChange)
        return Fail ("RestoreSkipped", "%s", unknownHeightText);

    if (settings.eventStartFromState != 0 && skipped.valid)
    {
        bool done = false;
        RestoreModalStateCmd (*begun, true, done); // limits and the pause button work on the way
        TakeOverTables (skipped, real);
        if (RestoreModalStateSet (skipped) != 0)
            return 1;
        RestoreWaySwitches (skipped, true);
        TakeOverOffsets (skipped, real);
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
    if ((differs || goesThere) && skipped.spindleState >= 0 && skipped.spindleState <= 2)
    {
        if (differs)
            arguments["spindlestate"] = skipped.spindleState == 2 ? -1 : skipped.spindleState;
        static constexpr const char* commands[] = {"M5\n", "M3\n", "M4\n"};
        if (settings.eventStartFromSpindle != 0 && (differs || skipped.spindleState > 0))
            (skipped.spindleState == 0 ? restoreText : spindleStart) += commands[skipped.spindleState];
    }
    if (goesThere)
        restoreText += GetApproachText (skipped.machinePosition, spindleStart);
    else
        restoreText += spindleStart;
    return 0;
}

bool LineParseCls::IsLathe() const
{
    constexpr int lathe = 3000;
    const auto& settings = services.GetSettings();
    return settings.machineType == lathe || settings.programLatheMode != 0 || settings.programPlane == PlaneZX;
}

void LineParseCls::NoteSkippedWay (const MotionCmd::Data& record, const POSITION& start, const POSITION& end)
{
    const POSITION way = end - start;
    const bool turns = ! axesIsZeroABC (way.values) || ! axesIsZeroUVW (way.values);
    const bool isStraight = record.type == MotionCmd::MoveLine && record.move.speedMode < MotionCmd::SpeedSynchronised;
    if (turns)
        skippedWay.Turn();
    skippedWay.Add (record.type == MotionCmd::MoveTraverse ? SkippedWay::Rapid
                    : isStraight && ! turns                ? SkippedWay::Cut
                                                           : SkippedWay::Closed,
                    start.GetXYZ(), end.GetXYZ(), modalState->ToMachine ({}).X);
}

// A lathe's tool stands there already, or it begins off the part.
int LineParseCls::CheckLatheWay (const POSITION& target)
{
    if (IsThere (target))
        return 0;
    auto way = skippedWay;
    way.Add (SkippedWay::Rapid, target.GetXYZ(), target.GetXYZ(), modalState->ToMachine ({}).X);
    if (! skippedWay.IsChanged())
        skippedWay = way;
    if (! way.IsKnown())
        return Fail ("CheckLatheWay", "The tool can not go to that line by itself. Start from a line in front of it.");
    auto place = modalState->machinePosition;
    if (way.IsOff (place.GetXYZ()))
        return 0;
    place.X = way.GetOff().X;
    place.Z = way.GetOff().Z;
    const auto& settings = services.GetSettings();
    const auto shown = modalState->ToWork (place).MmToInch (settings.units != 0);
    return Fail ("CheckLatheWay", "The tool has to begin off the part. Jog it to X%s Z%s or farther first.",
                 formatFixed (shown.X, 3, true).c_str(), formatFixed (shown.Z, 3, true).c_str());
}

bool LineParseCls::IsThere (const POSITION& target) const
{
    const auto& place = modalState->machinePosition;
    return std::equal (target.values, target.values + axisCount, place.values,
                       [] (double there, double here) { return std::abs (there - here) < standing; });
}

/** The way has left the height to the lines behind it. A program that names none leaves it to the operator. */
bool LineParseCls::IsHeightLeft() const
{
    const bool went = services.GetSettings().eventStartFromPosition != 0 && ! IsLathe();
    return went && skippedHeights.isNamed && std::isfinite (skippedHeights.ofChange);
}

/*
    The way to the place where the skipped lines ended, usually at cutting depth. A mill rises, goes across, and down as slowly as
    they went, or as the tool table has it. What the spindle's outputs switch may be a laser, so it goes on above the place, and
    what a stop has left on goes off for the way. M73 brings the program's modes back at the end.
*/
std::string LineParseCls::GetApproachText (const POSITION& target, const std::string& spindleStart) const
{
    std::string approach = "M73\nG8 G15 G90 G90.2 G94\n";
    if (! spindleStart.empty() && modalState->spindleState > 0)
        approach = "M5\n" + approach;
    double feed = 60.0 * (skippedPlungeSpeed > 0.0 ? skippedPlungeSpeed : skippedSpeed);
    if (const double ofTool = modalState->toolTable.GetFeedZ (modalState->currentTool); ofTool > 0.0)
        feed = feed > 0.0 ? std::min (feed, ofTool) : ofTool;
    if (feed > 0.0)
        approach += "F" + formatFixed (modalState->MMToUnit (feed), 6, true) + "\n";

    const auto move = [this] (bool rapid, const POSITION& axes)
    { return (rapid ? "G53 G00 " : "G53 G01 ") + modalState->PositionFromMM (axes).ToString() + "\n"; };
    const auto toPlace = [&] (bool rapid, const VECTOR& place) { return move (rapid, POSITION::Invalid().WithXYZ (place)); };
    const auto toZ = [&] (bool rapid, double z) { return toPlace (rapid, VECTOR::Invalid().SetZ (z)); };
    if (IsLathe() && ! IsThere (target))
    {
        const auto& legs = skippedWay.GetLegs();
        if (legs.empty()) // it comes from wherever it is, as at each start
            return approach + spindleStart;
        approach += move (true, target.WithXYZ (legs.front().end)) + spindleStart;
        for (size_t i = 1; i < legs.size(); ++i)
            approach += toPlace (legs[i].kind == SkippedWay::Rapid, legs[i].end);
        return approach;
    }
    const auto& heights = skippedHeights;
    const auto& state = *modalState;
    // What was changed has no height yet: the program goes down with it. And one that names no height leaves that to the
    // operator, who may have set it anew where it has halted.
    const bool isChanged = std::isfinite (heights.ofChange);
    const bool isByHand = ! isChanged && heights.hasHalted && ! heights.isNamed;
    // A longer tool goes up as far as there is known to be room.
    const double here = state.machinePosition.Z, highestWay = state.wayIn.GetHighestZ(),
                 limit = state.GetHighestZ (services.GetSettings()),
                 room = std::isfinite (limit) ? limit : std::max ({heights.highest, highestWay, here}),
                 highest = std::max ({heights.highestTip + state.GetToolLength(), highestWay, isChanged ? here : target.Z});
    if (! IsLathe() && highest > here)
        approach += toZ (true, std::min (highest, room));
    POSITION across = target;
    across.Z = ModalStateCls::notSet;
    return approach + move (true, across) + spindleStart + (isChanged || isByHand ? "" : toZ (false, target.Z));
}

} // namespace Interpreter
