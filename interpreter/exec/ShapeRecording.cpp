/*
 * Turns the words of one line into changes of modes, shifts and vertices. RedirectCmds() keeps a
 * fixed order: modes first, since the axis words of the same line are read with them, then shifts,
 * comments and the move. The steps wipe the codes and letters they have used, so that
 * CheckRecordedLine() can refuse whatever is left. Modes, shifts and the recording point live in
 * modalState and carry over to the next line.
 */
#include "core/StringUtils.h"
#include "interpreter/exec/LineExec.h"
#include "interpreter/read/CodeTables.h"
#include "interpreter/read/Numbers.h"

// A program called by G6.2 draws shapes: its moves become vertices and the machine's own state stays as it is.

namespace Interpreter
{

enum ShapeMode // of ModalStateCls::shapeModes
{
    ShapeUnits,
    ShapePlane,
    ShapeDistance,
    ShapeArcCentre,
    ShapeRotaryDistance
};

namespace
{

// One G code that sets a mode; the code is ten times the number, so 901 is G90.1.
struct ShapeModeCode
{
    int group;
    int code;
    ShapeMode mode;
    int value;
};

constexpr ShapeModeCode modeCodes[] = {
    {GroupUnits, 200, ShapeUnits, UnitsInches},
    {GroupUnits, 700, ShapeUnits, UnitsInches},
    {GroupUnits, 210, ShapeUnits, UnitsMillimetres},
    {GroupUnits, 710, ShapeUnits, UnitsMillimetres},
    {GroupPlane, 170, ShapePlane, PlaneXY},
    {GroupPlane, 180, ShapePlane, PlaneZX},
    {GroupPlane, 190, ShapePlane, PlaneYZ},
    {GroupDistance, 900, ShapeDistance, 0},
    {GroupDistance, 910, ShapeDistance, 1},
    {GroupArcCentre, 901, ShapeArcCentre, 0},
    {GroupArcCentre, 911, ShapeArcCentre, 1},
    {GroupRotaryDistance, 902, ShapeRotaryDistance, 0},
    {GroupRotaryDistance, 912, ShapeRotaryDistance, 1},
};

} // namespace

int LineExecCls::RedirectCmds()
{
    for (const ShapeModeCode& row : modeCodes)
        if (words.gCodes[row.group] == row.code)
        {
            modalState->shapeModes[row.mode] = row.value;
            words.gCodes[row.group] = -1;
        }

    const auto takeOffset = [this]
    {
        // The new shift replaces the old one, and axes absent from the line get 0. The axis words
        // are spent here, so that a move on the same line doesn't take them as its target too.
        modalState->shapeOffset3 = Interpreter::PositionToMM (modalState->shapeModes[ShapeUnits], AxisWordsPosition (0.0));
        ClearLetters (axisLetters);
    };
    if (int& code = words.gCodes[GroupNonModal]; code == 90)
    {
        BeginShape();
        takeOffset();
        code = -1;
    }
    if (int& code = words.gCodes[GroupAxisOffset]; code >= 0)
    {
        takeOffset(); // none for G52.1
        code = -1;
    }

    RecordComments();
    if (words.gCodes[GroupMotion] >= 0 && RecordMove() != 0)
        return Trace ("RedirectCmds");
    return CheckRecordedLine();
}

/** The next vertex begins a polyline of its own. */
void LineExecCls::BeginShape()
{
    Kestrovan::PolyList& shapes = modalState->shapes;
    const juce::ScopedWriteLock hold (shapes.lock);
    // An empty polyline at the end is used again, so a repeated G80 leaves no empty ones behind.
    if (shapes.GetLast()->GetCount() > 0)
        shapes.Add (new Kestrovan::Poly);
}

/** Only the log hears of comments here. */
void LineExecCls::RecordComments()
{
    // Without a consumer of commands nothing is printed or cleared.
    if (commandConsumer == nullptr)
        return;
    for (size_t i = 0; i < bracketComments.GetCount(); ++i)
    {
        const std::string& comment = bracketComments.GetRef (i);
        if (compareNoCase (comment, "clear") == 0)
            services.ClearLog();
        else if (compareNoCaseN (comment, "print,", 6) == 0)
        {
            std::string text = comment.substr (6);
            modalState->ExpandText (text);
            services.Print (text, true);
        }
    }
}

int LineExecCls::RecordMove()
{
    int& code = words.gCodes[GroupMotion];
    if (code != 0 && code != 10 && code != 20 && code != 30 && code != 800)
        return 0; // refused as a leftover
    // G0 puts its end point first into the new polyline; G80 only ends the old one.
    if (code == 0 || code == 800)
        BeginShape();
    if (code != 800)
    {
        // A copy, because FixRedirectPos() moves the recording point and an arc needs both of its
        // ends.
        const POSITION from = modalState->shapeOffset1;
        FixRedirectPos();
        const POSITION& to = modalState->shapeOffset1;
        // Added to the vertices only: the recording point stays unshifted, or incremental moves
        // would add the shift again and again.
        const POSITION shift = modalState->shapeOffset2 + modalState->shapeOffset3;
        const int units = modalState->shapeModes[ShapeUnits], plane = modalState->shapeModes[ShapePlane];

        VECTOR centre = VECTOR::Invalid();
        const int direction = code == 20 ? -1 : code == 30 ? 1 : 0;
        if (direction != 0)
        {
            // A missing word becomes unset rather than 0, so that the two can be told apart.
            const auto word = [] (const LineWord& w) { return w.present ? w.value : unset; };
            const VECTOR ijk = Interpreter::VectorToMM (units, {word (words.I), word (words.J), word (words.K)});
            if (CalculateArcCenter (plane, modalState->shapeModes[ShapeArcCentre], AxisWordsPosition (unset).GetXYZ(),
                                    from.GetXYZ(), to.GetXYZ(), unitToMM (units, word (words.R)), direction, ijk, centre) != 0)
                return 1;
            centre = centre + shift.GetXYZ();
            // Only arcs use these letters; after a straight move they stay, and the line is
            // refused.
            ClearLetters ("IJKR");
        }
        modalState->motionMode = code;
        ClearLetters (axisLetters);
        AddShapeVertex (to + shift, centre, direction, plane);
    }
    code = -1;
    return 0;
}

void LineExecCls::AddShapeVertex (const POSITION& position, const VECTOR& centre, int direction, int plane)
{
    auto vertex = std::make_unique<Kestrovan::Vertex> (position, centre, direction);
    vertex->flags = direction != 0 ? plane : 0;
    const juce::ScopedWriteLock hold (modalState->shapes.lock);
    modalState->shapes.GetLast()->AddVertex (vertex.release());
}

/** The recording point follows the axis words of the line. */
int LineExecCls::FixRedirectPos()
{
    POSITION& position = modalState->shapeOffset1;
    // Converted before anything is added, as the recording point is in millimetres: an incremental
    // X1 in inches from X = 10 leads to 35.4.
    POSITION axes = Interpreter::PositionToMM (modalState->shapeModes[ShapeUnits], AxisWordsPosition (unset));
    for (int axis = 0; axis < axisCount; ++axis)
        if (modalState->shapeModes[axis >= 3 && axis <= 5 ? ShapeRotaryDistance : ShapeDistance] == 1)
            axes.values[axis] += position.values[axis];
    position.SetValid (axes);
    return 0;
}

int LineExecCls::CheckRecordedLine()
{
    // G codes come before M codes and words, and only the first leftover is reported.
    for (int code : words.gCodes)
        if (code >= 0)
            return Fail ("RedirectCmds", "Command '%s' can not be used here", GCodeText (code).c_str());
    for (int code : words.mCodes)
        if (code >= 0)
            return Fail ("RedirectCmds", "Command '%s' can not be used here", MCodeText (code).c_str());
    if (const std::string letters = WordLetters(); ! letters.empty())
        return Fail ("RedirectCmds", "Word '%s' without command that uses it", letters.c_str());
    return 0;
}

} // namespace Interpreter
