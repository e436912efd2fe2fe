/*
 * Replays recorded polylines as machine moves, clears them, or starts a new recording that can be
 * filled with the outlines of a text. ExecShape picks one of these by the motion code: RunShapes
 * walks the list and sends each vertex out as a straight or arc move, and AddTextShapes appends
 * outlines to the list. Both work on modalState->shapes, and take its write lock for as long as
 * they read or extend it.
 */
#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/LineExec.h"
#include "interpreter/read/CodeTables.h"

// Shapes are polylines that a program records, or makes of a text, and runs as moves.

namespace Interpreter
{

// In millimetres: it stands in for a converted Q, so the program's unit isn't applied to it.
static constexpr double defaultTextSize = 10.0;

int LineExecCls::ExecShape()
{
    CountMachineCommand();
    Kestrovan::PolyList& shapes = modalState->shapes;
    switch (words.gCodes[GroupMotion])
    {
        case 60:
        {
            const bool machineCoords = TakeMachineCoords();
            // Held for the whole run, because RunShapes keeps references to shapes and vertices
            // inside the list.
            const juce::ScopedWriteLock hold (shapes.lock);
            // Axis words shift the whole drawing. An axis that isn't written counts as 0, so X10
            // alone moves every vertex by 10 along X and leaves the others.
            if (RunShapes (machineCoords, modalState->PositionToMM (AxisWordsPosition (0.0))) != 0)
                return Trace ("ExecCode");
            FinishMotion ("XYZABCUVW");
            return 0;
        }
        case 61:
        {
            modalState->ResetShapeState();
            modalState->ClearShapes();
            FinishMotion ("");
            return 0;
        }
        case 62:
        {
            modalState->ResetShapeState();
            // A missing H becomes 0 and is refused below. Only 2 brings in a text; 1 leaves the
            // state as just reset.
            const int source = words.H.present ? ToInteger (words.H.value) : 0;
            if (source != 1 && source != 2)
                return Fail ("ExecCode", "Invalid number %s", "H");
            if (source == 2 && AddTextShapes() != 0)
                return 1;
            FinishMotion ("XYZABCUVWHPRDQ");
            return 0;
        }
        default: return Fail ("ExecCode", "Not implemented in this version");
    }
}

/** A rapid move to the beginning of each shape, then along it. The list is locked. */
int LineExecCls::RunShapes (bool machineCoords, const POSITION& offset)
{
    // Only the pieces within shapes count; the rapid moves between shapes add nothing to the
    // total.
    const Kestrovan::PolyList& shapes = modalState->shapes;
    double length = 0.0;
    for (int s = 0; s < shapes.GetCount(); ++s)
        for (int i = 1; i < shapes.GetAt (s)->GetCount(); ++i)
            length += Kestrovan::segmentLength (*shapes.GetAt (s)->GetVertex (i - 1), *shapes.GetAt (s)->GetVertex (i));

    // With axis swap kind 2 in force an arc in work coordinates is run as a straight move to its
    // end.
    const bool keepsArcs = machineCoords || ! modalState->axisSwapOn || modalState->axisSwapKind != 2;
    for (int s = 0; s < shapes.GetCount(); ++s)
    {
        const Kestrovan::Poly& shape = *shapes.GetAt (s);
        POSITION from;
        for (int i = 0; i < shape.GetCount(); ++i)
        {
            const Kestrovan::Vertex& vertex = *shape.GetVertex (i);
            MoveEnd end;
            if (FindEndPos (machineCoords, false, true, vertex.position + offset, end.work, unset, unset, end.machine,
                            end.program) != 0)
                return 1;

            // Start, end and centre of an arc must be in one system, so the end is taken from the
            // same one that the move is made in.
            const POSITION to = machineCoords ? end.machine : end.work;
            const double pieceLength = i > 0 ? Kestrovan::segmentLength (*shape.GetVertex (i - 1), vertex) : 0.0;
            // Whole length over piece length: in a drawing of 100 mm a piece of 25 mm gets 4. The
            // first vertex and pieces without length get 1, which also avoids a division by zero.
            const double part = pieceLength > 0.0 ? length / pieceLength : 1.0;
            const int failed = i > 0 && vertex.IsArc() && keepsArcs
                                   ? Cmd_MotionArc (machineCoords, vertex.flags, vertex.dir, from, to,
                                                    vertex.centre + offset.GetXYZ(), end.work, end.machine, part)
                                   : Cmd_MotionStraight (machineCoords, i == 0, end.work, end.machine, part);
            if (failed != 0)
                return 1;
            from = to;
        }
    }
    return 0;
}

/** The text and the name of its font stand in numbered parameters. */
int LineExecCls::AddTextShapes()
{
    const auto textOf = [this] (const LineWord& word)
    {
        const int number = word.present ? ToInteger (word.value) : 0;
        return number > 0 ? GetNumberedTable (number).GetText (number) : std::string();
    };
    const std::string text = textOf (words.P), font = textOf (words.R);
    const double size = words.Q.present ? modalState->UnitToMM (words.Q.value) : defaultTextSize;
    // Written as a negation so that a size that isn't a number is refused, too.
    if (! (size > 0.0) || size > farthestPosition)
        return Fail ("ExecCode", "Invalid number %s", "Q");
    // An absent or empty text parameter is no error; it adds no shapes.
    if (text.empty())
        return 0;

    Kestrovan::PolyArray outlines;
    {
        // The message thread draws the text, and it may be waiting for the state.
        const POSITION offset = modalState->PositionToMM (AxisWordsPosition (0.0));
        const bool open = words.D.present && ToInteger (words.D.value) > 0;
        // The offset above is worked out from modalState before this, while the lock is still
        // held.
        StateLock::Released released (realModalState->lock);
        if (! Kestrovan::PolyList::Text2Polys (outlines, text, font, false, false, offset, size, 1.0, open, true))
            return Fail ("ExecCode", "Unexpected");
    }
    // Taken only once the outlines are complete, so nobody waits for the list while the text is
    // drawn. Each outline's ownership then passes to the list.
    const juce::ScopedWriteLock hold (modalState->shapes.lock);
    for (auto& outline : outlines)
        modalState->shapes.Add (outline.release());
    return 0;
}

} // namespace Interpreter
