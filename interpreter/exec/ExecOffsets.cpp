#include "core/Live.h"
#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/LineExec.h"
#include "interpreter/read/CodeTables.h"
#include "interpreter/state/WorkFrame.h"
#include "settings/Settings.h"

namespace Interpreter
{

// ---- Plane and tool ----

int LineExecCls::Set_Plane (int plane)
{
    if (modalState->toolCompMode != 0 && plane != PlaneXY)
        return Fail ("Set_Plane", "Tool compensation can not be used with Plane %s", planeNames[plane]);

    modalState->plane = plane;
    if (! isNearZero (modalState->rotationAngleXYZ) || ! isNearZero (modalState->rotationAngleUVW))
        RecomputeWorkPosition();
    return 0;
}

int LineExecCls::Cmd_ToolCompensation (int mode, double diameter)
{
    if (modalState->plane != PlaneXY)
        return Fail ("Cmd_ToolCompensation", "Tool compensation can not be used with Plane %s", planeNames[modalState->plane]);

    constexpr double largestTool = 1e6; // mm; of what lies beyond nothing can be reckoned
    if (! (std::fabs (diameter) <= largestTool))
        return Fail ("Cmd_ToolCompensation", "Invalid number %s", "D");

    CutterCompCls& compensation = cmdQueue.GetCompensation();
    if (mode != 0)
        compensation.StartCompensation ({modalState->machinePosition.X, modalState->machinePosition.Y},
                                        (mode == 1) != IsMirrored() ? 1 : -1, diameter);
    else if (compensation.IsActive())
    {
        // The tool stands where its compensated path has ended.
        compensation.FinishCompensation();
        modalState->machinePosition.X = compensation.GetLastOut().x;
        modalState->machinePosition.Y = compensation.GetLastOut().y;
        RecomputeWorkPosition();
    }

    modalState->toolCompMode = mode;
    if (! live && mode != 0)
        skippedCompLine = mainLine;
    modalState->toolCompDiameter = diameter;
    return 0;
}

/** Moves wait for the next corner of their contour, so nothing may ask the machine meanwhile or send it elsewhere. */
int LineExecCls::RefuseWithToolComp (const char* code)
{
    return modalState->toolCompMode == 0 ? 0 : Fail ("ExecCode", "Tool compensation can not be used with %s", code);
}

/** What lies left of the programmed path is then on the right of the machine's. */
bool LineExecCls::IsMirrored() const
{
    const auto place = [this] (double x, double y) { return modalState->ToMachine (POSITION (VECTOR (x, y, 0.0))); };
    const POSITION origin = place (0.0, 0.0), x = place (1.0, 0.0) - origin, y = place (0.0, 1.0) - origin;
    return x.X * y.Y < x.Y * y.X;
}

int LineExecCls::ExecToolComp()
{
    int& code = words.gCodes[GroupToolComp];
    if (code < 0)
        return 0;

    double diameter = 0.0;
    switch (code)
    {
        case 400: break;
        case 410:
        case 420:
        {
            const int tool = words.D.present ? ToInteger (words.D.value) : modalState->currentTool;
            if (const ToolTableEntry* entry = modalState->toolTable.Find (tool))
                diameter = entry->diameter;
            break;
        }
        case 411:
        case 421:
            diameter = words.D.present ? modalState->UnitToMM (words.D.value) : 0.0;
            words.L.present = false;
            break;
        default: return Fail ("ExecCode", "Unexpected");
    }

    // Without a usable diameter G41 and G42 switch off.
    const bool on = std::isfinite (diameter) && diameter > 0.0;
    if (Cmd_ToolCompensation (! on ? 0 : code < 420 ? 1 : 2, on ? diameter : 0.0) != 0)
        return Trace ("ExecCode");
    if (code != 400)
        words.D.present = false;
    code = -1;
    return 0;
}

int LineExecCls::Set_ToolOffsetEnabled (bool on)
{
    if (modalState->toolOffsetOn != on)
    {
        modalState->toolOffsetOn = on;
        RecomputeWorkPosition();
    }
    return 0;
}

int LineExecCls::Set_ToolOffset (const POSITION& offsets)
{
    if (! IsToolOffsetFrozen())
    {
        modalState->toolOffset.SetValid (offsets);
        RecomputeWorkPosition();
    }
    return 0;
}

/**
    Notes the first line that uses a tool without a length, because the tool would go too deep. An operator who measures no tool
    at all needs no lengths.
*/
void LineExecCls::NoteUnknownLength (int tool)
{
    const bool measured = modalState->IsMeasuredByChange (tool);
    const bool comesWithChange =
        toolTouched && tool == modalState->currentTool && measured && readLive (modalState->GetSettings().tcToolMeasure) == 2;
    if (comesWithChange)
        return;
    if (measured && unknownLengthLine < 0)
        unknownLengthLine = mainLine;
    const ToolTableEntry* other = nullptr;
    for (auto place = modalState->toolTable.First(); unknownLengthLine < 0 && modalState->toolTable.Next (place, other);)
        if (other->offset.Z != 0.0)
            unknownLengthLine = mainLine;
}

int LineExecCls::ExecToolOffset()
{
    int& code = words.gCodes[GroupToolOffset];
    if (code < 0)
        return 0;

    switch (code)
    {
        case 430:
        case 440:
        {
            const int tool = words.H.present ? ToInteger (words.H.value) : modalState->currentTool;
            if (words.H.present && tool == 0)
            {
                Set_ToolOffsetEnabled (true); // with the present offset
                words.H.present = false;
                break;
            }
            if (tool < 0)
                return Fail ("ExecCode", "Tool number is not valid");

            const ToolTableEntry* entry = modalState->toolTable.Find (tool);
            // When tool changes measure, a length of 0 means that the tool was never measured. Otherwise it may be that of the
            // shortest tool.
            if (tool > 0 && (entry == nullptr || (entry->offset.Z == 0.0 && modalState->IsMeasuredByChange (tool))))
                NoteUnknownLength (tool);
            modalState->toolOffsetSign = code == 430 ? 1 : -1;
            modalState->toolOffsetTool = words.H.present ? tool : -1;
            Set_ToolOffset ((entry != nullptr ? entry->offset : POSITION()) * modalState->toolOffsetSign);
            // A length of 0 was never measured. After a tool change that was broken off, another tool than this may be in the
            // spindle.
            if (modalState->measuredTool >= 0 && (words.H.present || (entry != nullptr && entry->offset.Z != 0.0)))
                modalState->measuredTool = modalState->currentTool;
            Set_ToolOffsetEnabled (true);
            words.H.present = false;
            break;
        }
        case 431:
        case 441:
            modalState->toolOffsetSign = code == 431 ? 1 : -1;
            modalState->toolOffsetTool = -1;
            if (words.Z.present)
                modalState->measuredTool = modalState->currentTool;
            Set_ToolOffset (AxisWordsInMM() * modalState->toolOffsetSign);
            Set_ToolOffsetEnabled (true);
            ClearLetters ("XYZABCUVW");
            break;
        case 490: Set_ToolOffsetEnabled (false); break;
        default: return Fail ("ExecCode", "Unexpected");
    }
    code = -1;
    return 0;
}

// ---- Offsets between program and machine ----

int LineExecCls::Set_WorkOffset (const POSITION& values)
{
    const POSITION before = modalState->workOffset.ValidOrZero();
    modalState->workOffset.SetValid (values);
    if (begun != nullptr) // the place where the run began moves only with the zeros that the operator sets
        begun->workOffset = begun->workOffset.ValidOrZero() + modalState->workOffset.ValidOrZero() - before;
    RecomputeWorkPosition();
    return 0;
}

/** The current position then reads the given values, and on the other axes what it reads now. */
int LineExecCls::Set_WorkOffsetFromPosition (const POSITION& values)
{
    if (SkipsZero (values))
        return SkipZero (values, modalState->coordSys);
    if (std::isfinite (values.Z) && RequireToolLength() != 0)
        return 1;
    const WorkFrame frame (*modalState);
    const POSITION& now = modalState->workPosition;
    const POSITION from = frame.Shape (now), to = frame.Shape (POSITION (now).SetValid (values));
    return Set_WorkOffset (modalState->workOffset.ValidOrZero() + offsetChange (from, to, values));
}

int LineExecCls::Set_AxisOffset (const POSITION& values)
{
    modalState->axisOffset.SetValid (values);
    RecomputeWorkPosition();
    return 0;
}

int LineExecCls::ExecWorkOffset()
{
    int& code = words.gCodes[GroupWorkOffset];
    if (code < 0)
        return 0;
    if (code != 920 && code != 921)
        return Fail ("ExecCode", "Unexpected");
    if (UseAxisByIndex() != 0)
        return 1;

    POSITION values = AxisWordsInMM();
    if (words.gCodes[GroupNonModal] == 530)
    {
        // The words are machine coordinates.
        POSITION machine = values;
        machine.FillInvalid (modalState->machinePosition);
        POSITION place = modalState->ToWork (machine);
        if (code == 921) // the offset that makes a zero point of it
            place = WorkFrame (*modalState).Shape (place) - WorkFrame (*modalState).Shape (POSITION());
        values = POSITION::SelectWhereValid (place, values);
        words.gCodes[GroupNonModal] = -1;
    }

    const int failed =
        code == 920 ? Set_WorkOffsetFromPosition (values) : Set_WorkOffset (values.HasAnyValid() ? values : POSITION());
    if (failed != 0)
        return 1;
    ClearLetters ("XYZABCUVWEH");
    code = -1;
    return 0;
}

int LineExecCls::ExecAxisOffset()
{
    int& code = words.gCodes[GroupAxisOffset];
    if (code < 0)
        return 0;
    if (code != 520 && code != 521)
        return Fail ("ExecCode", "Unexpected");

    if (code == 520)
    {
        Set_AxisOffset (AxisWordsInMM());
        ClearLetters ("XYZABCUVW");
    }
    else
        Set_AxisOffset (POSITION());
    code = -1;
    return 0;
}

// ---- Scaling and rotation ----

int LineExecCls::Set_AxisScaleXYZ (const VECTOR& centre, const VECTOR& factors)
{
    modalState->scaleCentreXYZ = centre;
    modalState->scaleXYZ = factors;
    RecomputeWorkPosition();
    return modalState->toolCompMode == 0 ? 0 : Cmd_ToolCompensation (modalState->toolCompMode, modalState->toolCompDiameter);
}

int LineExecCls::Set_AxisScaleUVW (const VECTOR& centre, const VECTOR& factors)
{
    modalState->scaleCentreUVW = centre;
    modalState->scaleUVW = factors;
    RecomputeWorkPosition();
    return 0;
}

int LineExecCls::Set_AxisRotationXYZ (const VECTOR& centre, double angle)
{
    modalState->rotationCentreXYZ = centre;
    modalState->rotationAngleXYZ = angle;
    RecomputeWorkPosition();
    return 0;
}

int LineExecCls::Set_AxisRotationUVW (const VECTOR& centre, double angle)
{
    modalState->rotationCentreUVW = centre;
    modalState->rotationAngleUVW = angle;
    RecomputeWorkPosition();
    return 0;
}

static VECTOR WordVector (const LineWord& x, const LineWord& y, const LineWord& z, double absent)
{
    return {x.present ? x.value : absent, y.present ? y.value : absent, z.present ? z.value : absent};
}

int LineExecCls::ExecScale()
{
    int& code = words.gCodes[GroupScale];
    if (code < 0)
        return 0;
    if (code == 500)
    {
        Set_AxisScaleXYZ (VECTOR::Zero(), VECTOR::One());
        Set_AxisScaleUVW (VECTOR::Zero(), VECTOR::One());
        code = -1;
        return 0;
    }
    if (code != 510)
        return Fail ("ExecCode", "Unexpected");

    const bool xyz = words.X.present || words.Y.present || words.Z.present;
    const bool uvw = words.U.present || words.V.present || words.W.present;
    const bool ijk = words.I.present || words.J.present || words.K.present;
    if (xyz && uvw)
        return Fail ("ExecCode", "Words '%s' and '%s' can not be used at same time", "XYZ", "UVW");
    if (ijk && words.P.present)
        return Fail ("ExecCode", "Words '%s' and '%s' can not be used at same time", "IJK", "P");

    // From a factor of 0 nothing can be scaled back.
    for (const char* letter = words.P.present ? "P" : "IJK"; *letter != 0; ++letter)
        if (const LineWord* word = words.Find (*letter);
            word->present && ! (std::abs (word->value) >= 1e-9 && std::abs (word->value) <= 1e6))
            return Fail ("ExecCode", "Invalid number %s", std::string (1, *letter).c_str());

    const VECTOR centreXYZ = modalState->VectorToMM (WordVector (words.X, words.Y, words.Z, 0.0));
    const VECTOR centreUVW = modalState->VectorToMM (WordVector (words.U, words.V, words.W, 0.0));
    const VECTOR factors = words.P.present ? VECTOR::One() * words.P.value : WordVector (words.I, words.J, words.K, 1.0);
    if (words.P.present || ! uvw)
        Set_AxisScaleXYZ (centreXYZ, factors);
    if (words.P.present || uvw)
        Set_AxisScaleUVW (centreUVW, factors);

    ClearLetters ("XYZUVWIJKP");
    code = -1;
    return 0;
}

int LineExecCls::ExecRotation()
{
    int& code = words.gCodes[GroupRotation];
    if (code < 0)
        return 0;
    if (code == 690)
    {
        Set_AxisRotationXYZ (VECTOR::Zero(), 0.0);
        Set_AxisRotationUVW (VECTOR::Zero(), 0.0);
        code = -1;
        return 0;
    }
    if (code != 680)
        return Fail ("ExecCode", "Unexpected");

    const bool uvw = words.U.present || words.V.present || words.W.present;
    if (uvw && (words.X.present || words.Y.present || words.Z.present))
        return Fail ("ExecCode", "Words '%s' and '%s' can not be used at same time", "XYZ", "UVW");

    double angle = words.R.present ? words.R.value : 0.0;
    if (options.tolerateNonFinite && ! std::isfinite (angle))
        angle = 0.0; // a check doesn't know an angle yet that the program will measure
    if (! (std::abs (angle) <= farthestPosition))
        return Fail ("ExecCode", "Invalid number %s", "R");
    if (uvw)
        Set_AxisRotationUVW (modalState->VectorToMM (WordVector (words.U, words.V, words.W, 0.0)), angle);
    else
        Set_AxisRotationXYZ (modalState->VectorToMM (WordVector (words.X, words.Y, words.Z, 0.0)), angle);
    ClearLetters ("XYZUVWR");
    code = -1;
    return 0;
}

// ---- Coordinate systems ----

int LineExecCls::Set_CoordinateSystemSelected (unsigned number)
{
    if (number < 1 || number > 999)
        return Fail ("Set_CoordinateSystemSelected", "Coordinate system number is not valid");

    const CoordSysTableEntry* entry = modalState->coordSysTable.Find ((int) number);
    modalState->coordSysOffset = entry != nullptr ? entry->offsets : POSITION();
    modalState->coordSysRotation = entry != nullptr ? entry->rotation : 0.0;
    modalState->coordSys = (int) number;
    RecomputeWorkPosition();
    return 0;
}

int LineExecCls::ExecCoordSystem()
{
    int& code = words.gCodes[GroupCoordSystem];
    if (code < 0)
        return 0;

    int number = 0;
    if (code == 541)
    {
        if (words.P.present)
            number = ToInteger (words.P.value);
        if (words.P.present && (number < 1 || number > 993))
            return Fail ("ExecCode", "Coordinate system number is not valid");
        number = words.P.present ? number + 6 : 0;
    }
    else if (code == 590 && words.P.present)
    {
        number = ToInteger (words.P.value);
        if (number < 1 || number > 999)
            return Fail ("ExecCode", "Coordinate system number is not valid");
    }
    else if (code >= 540 && code <= 590 && code % 10 == 0)
        number = code / 10 - 53;
    else if (code >= 591 && code <= 593)
        number = code - 584;
    else
        return Fail ("ExecCode", "Unexpected");

    if (number > 0 && Set_CoordinateSystemSelected ((unsigned) number) != 0)
        return Trace ("ExecCode");
    if (code == 541 || code == 590)
        words.P.present = false;
    code = -1;
    return 0;
}

// ---- Zeros that skipped lines set ----

/** The program was broken off when it ran last. A reload of its file is still the same program. */
bool LineExecCls::IsBrokenRun() const
{
    return brokenRun.begun != nullptr && program != nullptr && program->GetName() == brokenRun.program;
}

/*
    Skipped lines may set a zero from the tool's place. The run that was broken off has done that already, so the zero that the
    display shows holds, and the tool has stood where the line says. After a move the tool's place isn't known, because the move
    went by another zero.
*/
bool LineExecCls::SkipsZero (const POSITION& values) const
{
    return ! live && values.HasAnyValid() && (IsBrokenRun() || modalState->motionLineCount > 0);
}

int LineExecCls::SkipZero (const POSITION& values, int coordSys)
{
    if (modalState->motionLineCount > 0)
        return Fail ("SkipZero", "The zero that line %d sets from the tool's place can not be skipped", mainLine + 1);
    const int shown = modalState->coordSys;
    Set_CoordinateSystemSelected ((unsigned) coordSys);
    modalState->machinePosition = modalState->ToMachine (POSITION (modalState->workPosition).SetValid (values));
    return Set_CoordinateSystemSelected ((unsigned) shown);
}

} // namespace Interpreter
