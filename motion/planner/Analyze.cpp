#include "machine/MotionCmdQueue.h"
#include "motion/planner/Geometry.h"
#include "motion/planner/Interpolator.h"
#include "settings/Settings.h"

// Decides how far a plan reaches. The analysis walks the records whose geometry is final and gathers their length until the
// machine could reach the programmed speed and stop again (a horizon). Behind the second horizon the stretch is planned, and
// run up to the first one.

using namespace PlannerGeometry;

void Interpolator_v1::Analyze()
{
    state = StateAnalysing;
    ClassifyRecord();

    auto& queue = services.GetQueue();
    const int stopMode = maxSpeedEnabled ? PlanMaxSpeedStop : PlanStop;
    if (analyseRec->id == queue.WrapIndex (planStart.index - queue.GetSize() / 2))
        planMode = stopMode;

    switch (planMode)
    {
        case PlanGathering:
        case PlanFirstHorizon: FindHorizon(); break;

        case PlanStop:
        case PlanEndRecord:
        case PlanMaxSpeedStop:
            planEnd = analysePoint;
            std::fill_n (gatheredDist, 3, 0.0);
            CalcSpeed (planStart, planEnd);
            break;

        case PlanJog:
            state = StateInterpolating;
            planEnd = analysePoint;
            break;

        case PlanSynchronised:
            planEnd = analysePoint;
            // For the way there and back; while it is synchronised, the spindle gives the speed.
            analyseRec->move.speed = services.GetSettings().speedTraverse / 60.0;
            CalcSpeed (planStart, planEnd);
            break;

        default: break;
    }
}

/** What the record does to the plan. */
void Interpolator_v1::ClassifyRecord()
{
    const auto& settings = services.GetSettings();
    const int stopMode = maxSpeedEnabled ? PlanMaxSpeedStop : PlanStop;
    auto& record = *analyseRec;
    switch (record.type)
    {
        case MotionCmd::End: planMode = maxSpeedEnabled ? PlanMaxSpeedStop : PlanEndRecord; break;

        case MotionCmd::MoveTraverse: planMode = stopMode; break;

        case MotionCmd::MoveLine:
        case MotionCmd::MoveArc:
            if (record.move.speedMode == MotionCmd::SpeedTapping)
            {
                // It starts from rest: what comes before it is run first.
                const PlannerPoint before = GetPrevious ({record.id, 0});
                if (planStart == before)
                    StartSynchronised (record);
                else
                {
                    planMode = PlanStop;
                    analysePoint = before;
                }
            }
            else if (! NeedsStop (record))
            {
                double distance[3];
                CalcTotalDistance (record, distance);
                for (int g = 0; g < 3; ++g)
                {
                    if (record.move.cornerAngle[g] > settings.motionJoinAngle[g] + 0.001 && ! maxSpeedEnabled)
                        planMode = PlanStop;
                    gatheredDist[g] += distance[g];
                }
            }
            break;

        case MotionCmd::Jog:
            planMode = PlanJog;
            StartJog();
            break;

        default:
            if (NeedsStop (record))
                planMode = stopMode;
            break;
    }
}

void Interpolator_v1::FindHorizon()
{
    if (analyseRec->GetMaxGroupDistance() <= 0.0)
        return;

    double needed[3];
    CalcMinDistance (*analyseRec, needed);
    const bool horizon = needed[0] <= gatheredDist[0] && needed[1] <= gatheredDist[1] && needed[2] <= gatheredDist[2];
    if (horizon && planMode == PlanFirstHorizon)
    {
        if (maxSpeedEnabled)
            EnterMaxSpeed();
        else
        {
            planMode = PlanSecondHorizon;
            CalcSpeed (planStart, analysePoint);
        }
        return;
    }
    if (horizon)
    {
        planMode = PlanFirstHorizon;
        planEnd = analysePoint;
        std::fill_n (gatheredDist, 3, 0.0);
    }
    CheckReadAhead();
}

/** Without a horizon in sight the stretch is planned as it is, and its first half is run. */
void Interpolator_v1::CheckReadAhead()
{
    auto& queue = services.GetQueue();
    const int readAhead = services.GetSettings().readAhead;
    if (queue.WrapIndex (analysePoint.index - planStart.index) < readAhead - 1)
        return;
    std::fill_n (gatheredDist, 3, 0.0);
    planEnd = {queue.WrapIndex (planStart.index + readAhead / 2), 0};
    if (maxSpeedEnabled)
    {
        EnterMaxSpeed();
        return;
    }
    planMode = PlanReadAhead;
    CalcSpeed (planStart, analysePoint);
}

/** Takes the backlash vector of the move that begins. */
void Interpolator_v1::GetDataBacklash()
{
    if (skipBacklashUpdate)
    {
        skipBacklashUpdate = false;
        return;
    }
    std::copy_n (backlashCur, 9, backlashPrev);
    std::copy_n (execRec->move.backlashVector, 9, backlashCur);
    SendBacklashChange();
}

/** Backlash that the controller takes up has to be told to it. */
bool Interpolator_v1::SendBacklashChange()
{
    if (services.GetSettings().motorBacklashType != BacklashExternal)
        return true;
    const bool same =
        std::equal (backlashCur, backlashCur + 9, backlashPrev, [] (double a, double b) { return std::fabs (a - b) <= tiny; });
    return same || Send (execRec, execPoint.index, true);
}
