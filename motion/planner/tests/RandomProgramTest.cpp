/*
 * Builds a machine and a program from a seed, lets PlannerRig run them to the end and then goes
 * over the positions that were sent. RandomProgram draws everything from one generator, first the
 * settings and the moves, later the disturbances during the run. RunPrograms hooks these into the
 * rig, continues after pauses and hands a run that ended properly to Check, which names the first
 * broken rule. A failure reports its seed, with which the same run can be repeated.
 */
#include "motion/planner/Geometry.h"
#include "motion/planner/tests/PathDistance.h"
#include "motion/planner/tests/PlannerRig.h"

#include <gtest/gtest.h>

#include <random>

using namespace PlannerGeometry;

// Walks random programs on random machines and checks in every cycle what must always hold: each axis keeps its speed and
// acceleration, the motion follows the programmed path, and it ends exactly where it should.

namespace
{
// In seconds; it turns the difference of two positions into a speed.
constexpr double cycle = 0.001;

class RandomProgram
{
public:
    enum Extra
    {
        None,
        Backlash,
        Limits
    };

    // Every other one with a ring so short that it wraps.
    RandomProgram (unsigned seed, Extra extra) : rig (seed % 2 == 0 ? 1024 : 32768), random (seed)
    {
        // Comes first: AddBacklash writes into the first record of the program, and AddLimits
        // switches on the limits that SetUpMachine has switched off.
        Build();
        if (extra == Backlash)
            AddBacklash();
        else if (extra == Limits)
            AddLimits();
    }

    PlannerRig rig;
    bool disturb = false; // overrides and pauses while it runs

    // The order of the draws is part of what a seed means: one draw more or less changes all that
    // follows it.
    double Uniform (double low, double high) { return std::uniform_real_distribution<double> (low, high) (random); }
    // From 0 to count - 1, so Pick (n) == 0 is true once in n times on average.
    int Pick (int count) { return std::uniform_int_distribution<int> (0, count - 1) (random); }

    // Runs in every cycle and at every send. A pause begins with abortState 1; the value 2 is
    // awaited here together with the paused state and answered with 3, which lets the run go on.
    // That answer does not depend on disturb.
    void Disturb()
    {
        auto& settings = rig.settings;
        const int state = rig.planner.GetState();
        if (state == MotionInterp::StatePaused && rig.abortState == 2)
            rig.abortState = 3;
        else if (disturb && rig.abortState == 0 && Pick (400) == 0)
            rig.abortState = 1;
        // One in eight of these overrides is 0 and stays until a later draw replaces it, about 300
        // calls on.
        if (disturb && Pick (300) == 0)
            settings.speedFeedOverride = Pick (8) == 0 ? 0.0 : Uniform (0.1, 2.0);
        if (disturb && Pick (500) == 0)
            settings.speedTraverseOverride = Uniform (0.1, 1.5);
    }

private:
    // Chooses external or internal compensation, never none. A third of the axes have no play, the
    // others 0.01 to 0.2. The state at the start is 0, half or all of the play: the draws 0 to 3
    // give 0, 0.5, 1 and 1.5, the last cut to 1.
    void AddBacklash()
    {
        auto& s = rig.settings;
        s.motorBacklashType = 1 + Pick (2);
        s.motionBlendBacklash = Pick (3);
        for (double& play : s.motorBacklashRounded)
            play = Pick (3) == 0 ? 0.0 : 0.01 * (1 + Pick (20));
        // A jog may have ended anywhere in the play.
        for (int k = 0; k < 9; ++k)
            rig.program.front().begin.backlashState[k] = s.motorBacklashRounded[k] * std::min (1.0, 0.5 * Pick (4));
    }

    // The start lies between -5 and 5 and so within these limits, but the moves were drawn without
    // regard to them and may lead outside. Such a program may end at a limit.
    void AddLimits()
    {
        auto& s = rig.settings;
        for (int k = 0; k < 9; ++k)
        {
            s.motionLimitNeg[k] = s.motorLimitNeg[k] = Uniform (-25, -5);
            s.motionLimitPos[k] = s.motorLimitPos[k] = Uniform (5, 25);
            s.motionLimitNegEn[k] = s.motionLimitPosEn[k] = Pick (2);
            s.motorLimitNegEn[k] = s.motorLimitPosEn[k] = 1;
        }
    }

    void Build()
    {
        SetUpMachine();
        Axes start{};
        for (double& value : start)
            value = Uniform (-5, 5);
        // Must precede the sections, as each continues from the rig's end point.
        rig.Start (start);
        groups = 1 + Pick (3);
        const int sections = 4 + Pick (8);
        for (int i = 0; i < sections; ++i)
            AddSection();
        rig.Add (MotionCmd::End);
    }

    void SetUpMachine()
    {
        auto& s = rig.settings;
        for (int k = 0; k < 9; ++k)
        {
            s.motorMaxSpeed[k] = Uniform (10, 60);
            s.motorMaxAcceleration[k] = Uniform (20, 400);
            s.motorMaxDeceleration[k] = Uniform (20, 400);
            // All limits are off, so the programs can wander freely unless AddLimits follows.
            s.motionLimitNegEn[k] = s.motionLimitPosEn[k] = s.motorLimitNegEn[k] = s.motorLimitPosEn[k] = 0;
        }
        s.motionMaxSpeed = Uniform (20, 60);
        s.motionMaxAcceleration = Uniform (20, 400);
        s.motionMaxDeceleration = Uniform (20, 400);
        for (int g = 0; g < 3; ++g)
        {
            // The first group is always on. The others are drawn without regard to groups, so a
            // program may also move one that is switched off.
            s.motionCoordSys[g] = g == 0 || Pick (3) > 0;
            s.motionBlendTolerance[g] = Uniform (0.01, 1.5);
        }
        s.readAhead = Pick (3) == 0 ? 10 + Pick (30) : 500;
        rig.exactStop = Pick (4) == 0;
    }

    void AddSection()
    {
        switch (Pick (7))
        {
            case 0: rig.Traverse (NextPoint (10.0)); break;
            case 1:
            case 2:
                // One to six lines, long and short in turn, the last one long.
                for (int i = Pick (6); i >= 0; --i)
                    rig.Line (NextPoint (i % 2 == 0 ? 10.0 : 1.0), Feed());
                break;
            case 3: AddArcs(); break;
            case 4:
            case 5: AddCurve(); break;
            case 6:
                rig.Add (Pick (2) == 0 ? MotionCmd::Spindle : MotionCmd::Delay);
                if (Pick (3) == 0)
                    rig.Line (rig.GetEnd(), Feed()); // goes nowhere
                break;
        }
    }

    // In units per minute, from 60 to 3000. That is 1 to 50 per second, which can be more than an
    // axis allows.
    double Feed() { return 60.0 * Uniform (1, 50); }

    // Each axis moves with a chance of one half, so the point may also be the old one: with one
    // group, once in eight times.
    Axes NextPoint (double size)
    {
        Axes next = rig.GetEnd();
        for (int k = 0; k < 3 * groups; ++k)
            if (Pick (2) == 0)
                next[(size_t) k] += Uniform (-size, size);
        return next;
    }

    void AddArcs()
    {
        const double feed = Feed();
        for (int i = Pick (3); i >= 0; --i)
        {
            const int code = -Pick (3);
            const Plane plane (code);
            const Axes& at = rig.GetEnd();
            const double radius = Uniform (0.2, 8), angle = Uniform (-pi, pi);
            Axes others = at;
            if (Pick (3) == 0)
                others[(size_t) plane.normal] += Uniform (-3, 3);
            if (groups > 1 && Pick (3) == 0)
                others[4] += Uniform (-3, 3);
            // The centre lies one radius from the current point, so the arc begins on its circle.
            // It turns by 0.2 radians up to a full circle, either way; a changed normal axis makes
            // it a helix.
            rig.Arc (at[(size_t) plane.first] + radius * std::cos (angle), at[(size_t) plane.second] + radius * std::sin (angle),
                     Uniform (0.2, 2 * pi) * (Pick (2) == 0 ? 1 : -1), feed, code, &others);
            if (Pick (2) == 0)
                rig.Line (NextPoint (4.0), feed);
        }
    }

    /** Short segments, as a CAM system writes them. */
    void AddCurve()
    {
        const double feed = Feed(), length = Uniform (0.02, 0.4), bend = Uniform (0, 0.1);
        const double ratio = Uniform (0.1, 1.1);
        double heading = Uniform (-pi, pi), slope = 0.0, turn = 0.0;
        for (int i = 20 + Pick (200); i > 0; --i)
        {
            // The turn itself changes by at most a fifth of bend per segment, so the curvature
            // varies gradually instead of jumping.
            turn = std::clamp (turn + Uniform (-0.2, 0.2) * bend, -bend, bend);
            heading += turn;
            slope = std::clamp (slope + Uniform (-0.1, 0.1) * bend, -0.5, 0.5);
            Axes next = rig.GetEnd();
            // The three parts together always have the length drawn above, whatever heading and
            // slope are.
            next[0] += length * std::cos (heading) * std::cos (slope);
            next[1] += length * std::sin (heading) * std::cos (slope);
            next[2] += length * std::sin (slope);
            // The fourth axis goes along for 32 segments and rests for the next 32, so the curve
            // also contains the changes between both.
            if (groups > 1 && i % 64 < 32)
                next[3] += length * (ratio + Uniform (-0.02, 0.02));
            rig.Line (next, feed);
        }
    }

    std::mt19937 random;
    int groups = 1;
};

/** Of the record and the moves beside it, as a corner belongs to two of them. */
double DeviationFromPath (const std::vector<MotionCmd::Data>& program, const PlannerRig::Sent& item, int group)
{
    double best = DistanceToPath (program[(size_t) item.line], item.tool.data(), group);
    // Looks each way for the nearest record that moves, past delays and lines that go nowhere, and
    // stops there. A wider search could hide a deviation behind a distant part of the path that
    // happens to be near.
    for (const int step : {-1, 1})
        for (int i = item.line + step; i > 0 && i < (int) program.size(); i += step)
            if (program[(size_t) i].GetMaxGroupDistance() > 0.0)
            {
                best = std::min (best, DistanceToPath (program[(size_t) i], item.tool.data(), group));
                break;
            }
    return best;
}

// Returns the first breach as text, or an empty string. The comparisons are written as ! (a <= b)
// so that a position that is not a number fails too.
std::string Check (const RandomProgram& run)
{
    const auto& s = run.rig.settings;
    auto positions = run.rig.GetPositions();
    positions.insert (positions.begin(), run.rig.sent.front()); // where it begins
    Axes velocity{};
    for (size_t i = 1; i < positions.size(); ++i)
    {
        const auto &from = positions[i - 1], &to = positions[i];
        const auto where = [&] (const std::string& what, int axis, double value, double limit)
        {
            return what + " of axis " + std::to_string (axis) + ": " + std::to_string (value) + ", allowed " +
                   std::to_string (limit) + ", position " + std::to_string (i) + " in line " + std::to_string (to.line) +
                   " type " + std::to_string (to.type);
        };
        if (to.line < from.line)
            return where ("Order", 0, to.line, from.line);

        // Corners up to the join angle are passed at speed.
        const double joins = 0.0011 * std::max (from.velocity, to.velocity) * (1 + to.line - from.line);
        // The allowance for joins grows with the lines passed: at velocity 40 it is 0.044 units
        // per second within a line and 0.088 into the next.
        for (int k = 0; k < 9; ++k)
        {
            const double now = (to.position[(size_t) k] - from.position[(size_t) k]) / cycle;
            if (! (std::fabs (now) <= s.motorMaxSpeed[k] * 1.000001 + joins))
                return where ("Speed", k, now, s.motorMaxSpeed[k]);
            // The velocity before the first step is 0, so the motion must also begin from rest.
            const double change = std::fabs (now - velocity[(size_t) k]);
            // The larger of the two, as the change does not tell speeding up from braking. With
            // 400 an axis may change by about 0.566 units per second in a cycle, plus the
            // allowances.
            const double limit = std::max (s.motorMaxAcceleration[k], s.motorMaxDeceleration[k]);
            if (! (change <= 1.4143 * limit * cycle + joins + 1e-6))
                return where ("Acceleration", k, change / cycle, limit);
            velocity[(size_t) k] = now;
            if (s.motorLimitNegEn[k] != 0 &&
                ! (to.position[(size_t) k] >= s.motorLimitNeg[k] - 1e-6 && to.position[(size_t) k] <= s.motorLimitPos[k] + 1e-6))
                return where ("Position", k, to.position[(size_t) k], s.motorLimitPos[k]);
        }
        for (int g = 0; g < 3; ++g)
        {
            // Internal compensation may add the play of the group's three axes to the deviation;
            // with exact stop it is all that remains besides rounding.
            const double play = s.motorBacklashType == 2 ? Norm (s.motorBacklashRounded + 3 * g) : 0.0;
            const double tolerance = (run.rig.exactStop ? 0.0 : s.motionBlendTolerance[g]) + play + 1e-8;
            const double deviation = DeviationFromPath (run.rig.program, to, g);
            if (! (deviation <= tolerance))
                return where ("Deviation", 3 * g, deviation, tolerance);
        }
    }
    // A run that ended at a limit has not reached the programmed end, so that comparison is left
    // out.
    if (run.rig.planner.GetState() == MotionInterp::StateLimitReached)
        return {};
    // With internal compensation the motors stand off by the play that they have taken up.
    const Axes &last = positions.back().position, &tool = positions.back().tool, &end = run.rig.GetEnd();
    // Without internal compensation the end must match to the last bit.
    for (size_t k = 0; k < 9; ++k)
        if (s.motorBacklashType == 2 ? std::fabs (tool[k] - end[k]) > 1e-9 : last[k] != end[k])
            return "The last position is not the programmed one";
    return {};
}

// Gives up after ten failures, so that a general fault does not flood the log.
void RunPrograms (unsigned firstSeed, unsigned count, bool disturb, RandomProgram::Extra extra = RandomProgram::None)
{
    int failures = 0;
    for (unsigned seed = firstSeed; seed < firstSeed + count && failures < 10; ++seed)
    {
        RandomProgram run (seed, extra);
        run.disturb = disturb;
        run.rig.onCycle = [&run] { run.Disturb(); };
        run.rig.onSend = [&run] (const PlannerRig::Sent&) // this may take time, in which the operator does something
        {
            run.Disturb();
            return true;
        };
        bool ended = run.rig.Run();
        // Run also returns while paused; it is called again until the program ends in another
        // state.
        while (ended && run.rig.planner.GetState() == MotionInterp::StatePaused)
            ended = run.rig.Run();
        // Check comes last because it expects a run that has ended. A stop at a limit counts as an
        // end only where limits were added.
        const std::string problem =
            ! ended ? "It does not end"
            : run.rig.planner.GetState() != MotionInterp::StateFinished &&
                    (extra != RandomProgram::Limits || run.rig.planner.GetState() != MotionInterp::StateLimitReached)
                ? "It ends in state " + std::to_string (run.rig.planner.GetState())
                : Check (run);
        if (! problem.empty())
        {
            ++failures;
            ADD_FAILURE() << "Seed " << seed << ": " << problem;
        }
    }
}
} // namespace

// The four tests use separate ranges of seeds, here 1 to 200, so none repeats the programs of
// another.
TEST (RandomPrograms, KeepTheirLimitsAndPath)
{
    RunPrograms (1, 200, false);
}

TEST (RandomPrograms, KeepThemThroughOverridesAndPauses)
{
    RunPrograms (100001, 200, true);
}

TEST (RandomPrograms, KeepThemWithBacklash)
{
    RunPrograms (200001, 200, true, RandomProgram::Backlash);
}

// Only here are motor limits on, and with them the position test in Check.
TEST (RandomPrograms, StayInsideTheSoftLimits)
{
    RunPrograms (300001, 200, true, RandomProgram::Limits);
}
