/*
 * Turns motion records into preview lines for positionConsumer. DrawCmd filters out what isn't to
 * be seen and picks a form by the kind of move; DrawArc and DrawArrow break theirs into points,
 * which DrawMove passes on one at a time. Since DrawMove gives only a target, the order of the
 * points makes the shape, and marks that aren't real travel have to lead back to their start.
 */
#include "geometry/ArcStepping.h"
#include "interpreter/exec/Consumers.h"
#include "interpreter/exec/LineExec.h"
#include "settings/Settings.h"

namespace Interpreter
{

/** The preview can leave out what subroutines and M-code programs do. */
bool LineExecCls::IsHiddenInPreview() const
{
    if (options.drawHidden)
        return false;
    const SettingsStruct& settings = services.GetSettings();
    // The limit counts frames: with 2, the third nested frame is the first to be hidden. Zero or
    // less turns the limit off.
    if (settings.ui3DHideSubLevel > 0 && frames.GetCount() > settings.ui3DHideSubLevel)
        return true;
    if (settings.ui3DHideExternalSubs == 0 && settings.ui3DHideExternalMCode == 0)
        return false;

    const ContextCls::Data* frame = frames.GetCurrent();
    const SubsCls::Data* sub = frame != nullptr ? frame->subroutine : nullptr;
    if (sub == nullptr)
        return false;
    // Reached only when at least one of the two settings for external programs is on; either one
    // hides these calls.
    if (sub->callKind == SubsCls::CalledForShapes)
        return true;
    if (sub->kind != SubsCls::OwnProgram)
        return false;
    // The range test relies on the order of the enum: a call kind inserted between CalledByCall
    // and CalledByNumber would be hidden as well.
    return sub->callKind == SubsCls::CalledByMCode
               ? settings.ui3DHideExternalMCode != 0
               : settings.ui3DHideExternalSubs != 0 && sub->callKind >= SubsCls::CalledByCall &&
                     sub->callKind <= SubsCls::CalledByNumber;
}

// Expects a positionConsumer; DrawCmd has tested it before any drawing starts.
void LineExecCls::DrawMove (const MotionCmd::Data& record, const POSITION& point, int kind)
{
    positionConsumer->Move (record.line, point, kind, record.move.moveNumber, (const char*) record.move.axisGiven,
                            toolpathColour);
}

int LineExecCls::DrawCmd (const MotionCmd::Data* record)
{
    if (record == nullptr || ! record->IsMove() || positionConsumer == nullptr || IsHiddenInPreview())
        return 0;

    const MotionCmd::MoveData& move = record->move;
    const POSITION start (move.startPosition), end (move.endPosition);

    // The order of the tests matters: an arc is drawn as an arc whatever its speed mode, and a
    // traverse is never taken for a probe move.
    if (record->IsArc())
        DrawArc (*record, start, end);
    else if (record->type == MotionCmd::MoveTraverse)
        DrawMove (*record, end, MoveKindRapid);
    else if (move.probeMode > 0)
    {
        // Nobody knows how far the probe will go: a mark at its start tells the direction.
        POSITION delta = end - start;
        // A probe move of 100 gets a mark 15 long, one of 10 keeps its length.
        delta.ClampMagnitude (15.0);
        if (options.drawArrows)
            DrawArrow (*record, start, delta);
        else if (options.drawExtraMoves)
        {
            DrawMove (*record, start + delta, MoveKindFeed);
            DrawMove (*record, start, MoveKindFeed);
        }
    }
    else if (move.speedMode == MotionCmd::SpeedSynchronised || move.speedMode == MotionCmd::SpeedTapping)
    {
        DrawMove (*record, end, MoveKindSpindle);
        // Tapping goes back out of the hole, so the preview returns to the start instead of
        // staying at the bottom.
        if (move.speedMode == MotionCmd::SpeedTapping)
            DrawMove (*record, start, MoveKindSpindle);
    }
    else
        DrawMove (*record, end, MoveKindFeed);
    return 0;
}

void LineExecCls::DrawArc (const MotionCmd::Data& record, const POSITION& start, const POSITION& end)
{
    const MotionCmd::MoveData& move = record.move;
    const VECTOR centre (move.arcCenter), helix (move.arcHelix), normal (move.arcNormal);

    bool handled = false;
    // The consumer gets the whole arc first. Only a nonzero result with handled still false leads
    // on to the pieces below.
    if (! positionConsumer->Arc (record.line, start, end, centre, helix, move.arcSweep, move.arcRadius, options.arcTolerance,
                                 normal, move.moveNumber, (const char*) move.axisGiven, toolpathColour, &handled) ||
        handled)
        return;

    ArcIteratorCls pieces;
    // With no pieces to step through, a straight line to the end keeps the path connected.
    if (pieces.Init (start, end, centre, helix, normal, move.arcSweep, move.arcRadius, options.arcTolerance) < 1)
    {
        DrawMove (record, end, MoveKindArc);
        return;
    }
    POSITION point;
    for (bool last = false; ! last;)
    {
        // Next also fills the point when it reports the last piece, so that point is drawn before
        // the loop ends.
        last = pieces.Next (point);
        DrawMove (record, point, MoveKindArc);
    }
}

/** A shaft with a closed head, drawn in one go back to its start, in each group of axes that moves. */
void LineExecCls::DrawArrow (const MotionCmd::Data& record, const POSITION& start, const POSITION& delta)
{
    const POSITION tip = start + delta;
    // All corners begin at the start, so a group that doesn't move adds nothing to the head.
    POSITION base = start, left = start, right = start;

    for (int group = 0; group < 3; ++group)
    {
        const VECTOR v = delta.GetGroup (group);
        double side = v.Length() / 4.0;
        // Written as a negation so that a length that is not a number is skipped too.
        if (! (side >= 0.000001))
            continue;
        // The head takes a quarter of the shaft, up to 3.5, which is reached at a length of 14.
        side = std::min (side, 3.5);

        VECTOR across (1.0, 0.0, 0.0);
        // A direction at right angles to the shaft in X and Y. For v = (3, 4, 0) it is (1, -0.75,
        // 0), scaled to (0.8, -0.6, 0); the case without Y avoids a division by zero.
        if (std::abs (v.X) >= 0.000001)
            across = std::abs (v.Y) < 0.000001 ? VECTOR (0.0, 1.0, 0.0) : VECTOR (1.0, -v.X / v.Y, 0.0).Normalized (1.0);

        const VECTOR back = start.GetGroup (group) + v - v.Normalized (side * std::cos (pi / 6.0));
        const VECTOR wing = across * (side * std::sin (pi / 6.0));
        base.SetGroup (group, back);
        left.SetGroup (group, back + wing);
        right.SetGroup (group, back - wing);
    }

    // Shaft to the base, round the head and back to the base, then home along the shaft.
    for (const POSITION* point : std::initializer_list<const POSITION*>{&base, &left, &tip, &right, &base, &start})
        DrawMove (record, *point, MoveKindArrow);
}

} // namespace Interpreter
