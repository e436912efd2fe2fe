/*
 * Runs small programs through the planner in a rig and checks the states, positions and spindle
 * commands that come out. One cycle stands for one millisecond, so counts of positions are times
 * and the way between two positions times 1000 is a speed in mm/s. Most tests add records, change
 * settings or requests from a hook and then look at what was sent; the corner tests run just the
 * geometry pass on two records. Many expected numbers rest on the default acceleration of 25
 * mm/s2. Jogging and tapping have rigs of their own, with held keys and with a spindle that needs
 * time to change its speed.
 */
#include "motion/planner/Geometry.h"
#include "motion/planner/tests/PlannerRig.h"

#include <gtest/gtest.h>

using namespace PlannerGeometry;

namespace
{
double GetTop (const std::vector<PlannerRig::Sent>& positions)
{
    double top = 0.0;
    for (const auto& p : positions)
        top = std::max (top, p.velocity);
    return top;
}

// Counts what was sent and not the records of the program: a move counts once for each of its
// positions.
size_t CountType (const PlannerRig& rig, int type)
{
    return (size_t) std::count_if (rig.sent.begin(), rig.sent.end(), [=] (const auto& s) { return s.type == type; });
}
} // namespace

// 600 mm/min are 10 mm/s. Each ramp takes 0.4 s and 2 mm, the 6 mm between them 0.6 s, which makes
// 1.4 s or 1400 positions. The end has to be met exactly, without a rounding rest.
TEST (Planner, RunsALineWithARampOnEachSide)
{
    PlannerRig rig;
    rig.Start();
    rig.Line ({10}, 600);
    rig.Add (MotionCmd::End);
    ASSERT_TRUE (rig.Run());
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateFinished);

    const auto positions = rig.GetPositions();
    EXPECT_NEAR ((double) positions.size(), 1400.0, 1.0);
    EXPECT_NEAR (GetTop (positions), 10.0, 1e-9);
    EXPECT_EQ (positions.back().position[0], 10.0);
}

TEST (Planner, AnArcLeadsToAnEndFartherFromItsCentre)
{
    // G3 X0 Y202.7 Z50 I0 J100: the radii differ by what is accepted of rounded programs.
    PlannerRig rig;
    rig.settings.softLimitsIgnore = 3;
    rig.Start();
    const Axes others{0, 0, 50};
    auto& move = rig.Arc (0, 100, pi, 6000, 0, &others).move;
    // Arc has put the end at Y200. Moved out by 2.7 mm, it gets the mean radius of 100 and 102.7,
    // and the length is made to match.
    move.endPosition[1] = 202.7;
    move.arcRadius = 101.35;
    move.groupLength[0] = std::hypot (pi * move.arcRadius, 2.7, 50.0);
    rig.Add (MotionCmd::End);
    ASSERT_TRUE (rig.Run());
    const auto positions = rig.GetPositions();
    // 0.1 mm a cycle is the feed, with 2 percent to spare. A path that kept the first radius and
    // jumped to the end would show here as one long step.
    for (size_t i = 1; i < positions.size(); ++i)
        EXPECT_LT (Distance (positions[i - 1].position.data(), positions[i].position.data()), 0.102) << i; // 100 mm/s
    EXPECT_EQ (positions.back().position[1], 202.7);
}

// No Start here, so the program lacks the record that tells the position. An end needs none;
// anything that depends on it is refused before a single record is sent.
TEST (Planner, WhatAProgramMayBeginWith)
{
    const std::pair<MotionCmd::Type, int> cases[] = {{MotionCmd::End, MotionInterp::StateFinished},
                                                     {MotionCmd::Delay, MotionInterp::StateUnknownPosition}};
    for (const auto& [type, state] : cases)
    {
        PlannerRig rig;
        rig.Add (type);
        rig.Run (10);
        EXPECT_EQ (rig.planner.GetState(), state);
        EXPECT_TRUE (rig.sent.empty());
    }
}

TEST (Planner, RunsShortSegmentsAtFullFeed)
{
    PlannerRig rig;
    rig.settings.softLimitsIgnore = 3;
    rig.Start();
    // Chords of 0.1 mm on a radius of 50 mm, 300 mm in all, with a little Z so that the path does
    // not stay in a plane.
    const double radius = 50.0, step = 0.1 / radius;
    for (int i = 1; i <= 3000; ++i)
        rig.Line ({radius * std::sin (i * step), radius * (1.0 - std::cos (i * step)), 0.2 * std::sin (i * step)}, 1200);
    rig.Add (MotionCmd::End);

    // An override change and a pause in the middle end neither the plan nor the speed.
    int cycles = 0;
    rig.onCycle = [&]
    {
        ++cycles;
        // The planner sits in Paused until it is told to go on, so the resume is requested here,
        // at the first cycle of the second half.
        if (rig.planner.GetState() == MotionInterp::StatePaused)
            rig.abortState = 3;
        else if (cycles == 9000)
            rig.settings.speedFeedOverride = 0.9;
        else if (cycles == 12000)
            rig.abortState = 1;
    };
    ASSERT_TRUE (rig.Run());
    ASSERT_EQ (rig.planner.GetState(), MotionInterp::StatePaused);
    // Run looks at the state after each cycle and would take a planner that is still paused for
    // finished. This cycle passes the resume on first.
    rig.Cycle();
    ASSERT_TRUE (rig.Run());
    ASSERT_EQ (rig.planner.GetState(), MotionInterp::StateFinished);

    const auto positions = rig.GetPositions();
    EXPECT_NEAR (GetTop (positions), 20.0, 0.01);
    // 300 mm at 20 and 18 mm/s, a ramp of 0.8 s at each end and around the pause
    EXPECT_LT ((double) positions.size(), 1000.0 * (300.0 / 18.5 + 4 * 0.4 + 0.3));
    size_t slow = 0;
    for (const auto& p : positions)
        slow += p.velocity < 17.9;
    // From 18 mm/s at 25 mm/s2 a ramp is slower than 17.9 for 716 cycles. There are four: at the
    // start, into the pause, out of it and at the end. A fifth stop would go beyond the bound.
    EXPECT_LT (slow, 4 * 800u);
}

TEST (Planner, RunsARotaryAxisAlongWithShortSegments)
{
    // Rounded as a CAM system writes them: the axis's share of each segment differs, and some segments have none.
    // About 112 mm at 10 mm/s, or half of that where the axis keeps starting and stopping.
    for (const auto& [turn, longest] : {std::pair{0.08, 12000u}, std::pair{0.0004, 28000u}})
    {
        PlannerRig rig;
        rig.settings.softLimitsIgnore = 3;
        rig.Start();
        // To three digits, the turn of 0.0004 gives 0, 0.001, 0.001, 0.002, 0.002 for the first
        // five segments, so the axis moves in some of them and rests in others.
        const auto rounded = [] (double value) { return std::round (value * 1000.0) / 1000.0; };
        for (int i = 1; i <= 1000; ++i)
            rig.Line ({rounded (0.1 * i), rounded (3.0 * std::sin (i * 0.02)), 0.0, rounded (turn * i)}, 600);
        rig.Add (MotionCmd::End);
        ASSERT_TRUE (rig.Run());
        EXPECT_LT (rig.GetPositions().size(), longest);
    }
}

// Runs the same path twice, with coarse and with fine rounding, and compares the times. The fine
// run is the measure, so no expected time has to be written down.
TEST (Planner, RoundedTurnsOfARotaryAxisCostNoTime)
{
    // On a circle, where the join angle lets X and Y pass their own rounding.
    const auto run = [] (double step, double turn, double digit)
    {
        PlannerRig rig;
        rig.settings.softLimitsIgnore = 3;
        rig.settings.motionJoinAngle[0] = 0.05;
        rig.settings.motionBlendTolerance[1] = 0.01;
        rig.Start();
        const auto rounded = [digit] (double value) { return std::round (value / digit) * digit; };
        for (int i = 1; i * step <= 60.0; ++i)
        {
            // On a radius of 100 mm this angle gives a way of step along the circle for each
            // segment, up to 60 mm.
            const double angle = 0.01 * step * i;
            rig.Line (
                {rounded (100.0 * std::sin (angle)), rounded (100.0 - 100.0 * std::cos (angle)), 0.0, rounded (turn * step * i)},
                2400);
        }
        rig.Add (MotionCmd::End);
        EXPECT_TRUE (rig.Run());

        const auto positions = rig.GetPositions();
        EXPECT_EQ (positions.back().position[3], rig.GetEnd()[3]);
        // The way along the circle, got back from X and Y, tells where the rotary axis belongs.
        // Smoothing its turns may save time, but must not take it more than 0.02 away from there.
        for (const auto& p : positions)
            EXPECT_NEAR (p.position[3], turn * 100.0 * std::atan2 (p.position[0], 100.0 - p.position[1]), 0.02);
        return (double) positions.size();
    };
    // With a step of 0.03 and a turn of 0.004 the axis advances 0.00012 a segment. Rounded to
    // 0.001 it stands still for about eight segments and then jumps, which must cost less than 10
    // percent of time.
    for (const double step : {0.1, 0.03})
        for (const double turn : {0.004, 0.8, 5.0})
            EXPECT_LT (run (step, turn, 0.001), 1.1 * run (step, turn, 0.000001)) << step << " " << turn;
}

TEST (Planner, PassesOtherRecordsOnInOrder)
{
    PlannerRig rig;
    rig.Start();
    rig.Line ({5}, 600);
    rig.Add (MotionCmd::Spindle);
    rig.Add (MotionCmd::Output);
    rig.Line ({10}, 600);
    rig.Add (MotionCmd::Delay);
    rig.Line ({10, 5}, 600);
    rig.Add (MotionCmd::End);
    ASSERT_TRUE (rig.Run());

    // A move is sent as many positions of one type. Runs of the same type are folded into one
    // entry, which leaves the order of the records.
    std::vector<int> types;
    for (const auto& s : rig.sent)
        if (types.empty() || types.back() != s.type)
            types.push_back (s.type);
    EXPECT_EQ (types, (std::vector<int>{MotionCmd::Begin, MotionCmd::MoveLine, MotionCmd::Spindle, MotionCmd::Output,
                                        MotionCmd::MoveLine, MotionCmd::Delay, MotionCmd::MoveLine, MotionCmd::End}));
    for (const auto& s : rig.sent)
        if (s.type == MotionCmd::Delay)
        {
            // The record between two moves carries the place where the first has ended, so the
            // planner must not have run ahead into the second.
            EXPECT_EQ (s.position[0], 10.0);
        }
}

// A loop that waits writes texts, and gives neither a move nor an end.
TEST (Planner, HoldsBackNoLongRunOfTexts)
{
    PlannerRig rig;
    rig.Start();
    for (int i = 0; i < 300; ++i)
        rig.Add (MotionCmd::Comment);
    // False is right here: without an end record the planner goes on waiting. What counts is that
    // over 200 of the 301 records came out meanwhile, as an operator wants to read the texts of a
    // waiting loop.
    EXPECT_FALSE (rig.Run (2000));
    EXPECT_GT (rig.sent.size(), 200u);
}

TEST (Planner, LimitsOfASingleMove)
{
    struct Case
    {
        const char* name;
        std::function<MotionCmd::Data&(PlannerRig&)> add;
        double speed;
    };
    // The arc is limited by its centripetal acceleration: the root of 25 mm/s2 * 1 mm is 5 mm/s.
    // At 45 degrees Z has 0.707 of the path speed, so the path may run at 8 * 1.414 = 11.3 mm/s.
    // The last case asks for 100 mm/s, which the X motor could do, and gets the path limit of 40.
    const Case cases[] = {{"arc of radius 1", [] (PlannerRig& r) -> MotionCmd::Data& { return r.Arc (1, 0, 3, 2400); }, 5.0},
                          {"slow axis",
                           [] (PlannerRig& r) -> MotionCmd::Data& {
                               return r.Line ({0, 0, 10}, 2400);
                           },
                           8.0},
                          {"slow axis at 45 degrees",
                           [] (PlannerRig& r) -> MotionCmd::Data& {
                               return r.Line ({0, 10, 10}, 2400);
                           },
                           8.0 * std::sqrt (2.0)},
                          {"path limit", [] (PlannerRig& r) -> MotionCmd::Data& { return r.Line ({10}, 6000); }, 40.0}};
    for (const auto& c : cases)
    {
        PlannerRig rig;
        rig.settings.motorMaxSpeed[2] = 8.0;
        rig.settings.motorMaxSpeed[0] = 100.0;
        rig.Start();
        auto record = c.add (rig);
        // No plan has been made, so the test sets by hand what the limits depend on.
        rig.planner.groupCoordinated[0] = true;
        double distance[3];
        OpenPlanner::CalcTotalDistance (record, distance);
        rig.planner.CalcMoveLimits (record, distance, distance[0]);
        EXPECT_NEAR (record.move.regionMaxVel[3], c.speed, 1e-9) << c.name;
        // Before the ramps are known the middle one of the seven regions fills the whole move;
        // those before it end at 0 and those after it begin at 1.
        const double ends[] = {0, 0, 0, 1, 1, 1, 1};
        EXPECT_TRUE (std::equal (ends, ends + 7, record.move.regionEnd)) << c.name;
    }
}

// A move that cannot run must not spoil those before it: the two good lines are carried out to X4,
// and only then does the planner report the reason.
TEST (Planner, RefusesMovesThatCannotRun)
{
    struct Case
    {
        const char* name;
        std::function<void (PlannerRig&)> add;
        int state;
    };
    const Case cases[] = {{"no feed", [] (PlannerRig& r) { r.Line ({8}, 0); }, MotionInterp::StateZeroSpeed},
                          {"thread too fast for its axis",
                           [] (PlannerRig& r)
                           {
                               // 600 rpm at a pitch of 1.5 mm ask for 15 mm/s, three times what
                               // the axis can do. A thread cannot simply be run slower, so it has
                               // to be refused. The good lines are merely slowed down.
                               r.settings.motorMaxSpeed[0] = 5.0;
                               r.spindleSpeed = 600;
                               auto& move = r.Line ({8}, 0).move;
                               move.speedMode = MotionCmd::SpeedSynchronised;
                               move.feedRate = 1.5;
                           },
                           MotionInterp::StateSyncFailed}};
    for (const auto& c : cases)
    {
        PlannerRig rig;
        rig.Start();
        rig.Line ({2}, 600);
        rig.Line ({4}, 600);
        c.add (rig);
        rig.Add (MotionCmd::End);
        ASSERT_TRUE (rig.Run()) << c.name;
        EXPECT_EQ (rig.planner.GetState(), c.state) << c.name;
        EXPECT_NEAR (rig.GetLast().position[0], 4.0, 1e-9) << c.name;
    }
}

TEST (Planner, HaltsAtAPauseAndGoesOn)
{
    PlannerRig rig;
    rig.Start();
    rig.Line ({5}, 600);
    rig.Add (MotionCmd::Pause);
    rig.Line ({10}, 600);
    rig.Add (MotionCmd::End);
    ASSERT_TRUE (rig.Run());
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateHalted);
    EXPECT_EQ (rig.GetLast().position[0], 5.0);
    // Halted counts as an end for Run, so this returns after one more cycle. It shows that the
    // planner does not leave the halt by itself.
    rig.Run (20);
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateHalted);

    rig.abortState = 3;
    // One cycle takes the resume; otherwise Run could see the old state and return at once.
    rig.Cycle();
    ASSERT_TRUE (rig.Run());
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateFinished);
    EXPECT_EQ (rig.GetLast().position[0], 10.0);
}

TEST (Planner, AFeedOfNothingBrakesOnThePath)
{
    // In long moves and in short segments, by the override and by a spindle that stops.
    for (const double length : {100.0, 0.1, 0.02})
        for (const bool bySpindle : {false, true})
        {
            PlannerRig rig;
            rig.spindleSpeed = 900;
            rig.settings.speedFeedOverride = 1.5;
            rig.Start();
            // Half a segment beyond 100, because the sum of many steps of 0.02 is not exact and
            // the last segment could get lost.
            for (double x = length; x < 100.0 + 0.5 * length; x += length)
            {
                auto& move = rig.Line ({x}, 600).move;
                if (bySpindle)
                {
                    move.speedMode = MotionCmd::SpeedPerRevolution;
                    // 900 rpm are 15 turns a second, so 1 / 1.5 mm per turn gives 10 mm/s, and
                    // with the override of 1.5 it is 15, as in the other case.
                    move.feedRate = 1.0 / 1.5;
                }
            }
            rig.Add (MotionCmd::End);

            double position = 0.0, speed = 0.0;
            rig.onSend = [&] (const PlannerRig::Sent& s)
            {
                const double now = (s.position[0] - position) * 1000.0;
                // 25 mm/s2 change the speed by 0.025 mm/s in a cycle. The check covers both
                // directions and the joins between segments: a feed of nothing must not make the
                // axis stop dead.
                EXPECT_NEAR (now, speed, 0.0251) << length << " " << bySpindle;
                position = s.position[0];
                speed = now;
                return true;
            };
            double& feed = bySpindle ? rig.spindleSpeed : rig.settings.speedFeedOverride;
            // The feed is taken away before the first cycle, so the program has to begin with a
            // feed of nothing and still start later.
            const double full = std::exchange (feed, 0.0);
            // A ramp takes 600 of the 3000 cycles. Each round with feed covers 4.5 mm speeding up,
            // 36 mm at 15 mm/s and 4.5 mm braking afterwards, together 45 mm. Two rounds make 90
            // of the 100 mm, so the end does not come into the way.
            for (const double wanted : {0.0, full, 0.0, full, 0.0})
            {
                feed = wanted;
                for (int i = 0; i < 3000; ++i)
                    rig.Cycle();
                EXPECT_NEAR (speed, wanted > 0.0 ? 15.0 : 0.0, 1e-6) << length << " " << bySpindle;
            }
            feed = full;
            ASSERT_TRUE (rig.Run());
            EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateFinished);
            EXPECT_NEAR (position, 100.0, 1e-9);
        }
}

TEST (Planner, StopsWithARampAndEStopsAtOnce)
{
    for (const int request : {4, 6})
    {
        PlannerRig rig;
        rig.Start();
        rig.Line ({100}, 1200);
        rig.Add (MotionCmd::End);
        rig.onCycle = [&]
        {
            // Only while no request is pending, since the planner answers by changing abortState
            // and that answer must not be overwritten.
            if (rig.sent.size() == 1500 && rig.abortState == 0)
                rig.abortState = request;
        };
        ASSERT_TRUE (rig.Run());
        EXPECT_EQ (rig.planner.GetState(), request == 4 ? MotionInterp::StateStopped : MotionInterp::StateEStopped);
        // From 20 mm/s at 25 mm/s2: 800 more cycles.
        EXPECT_NEAR ((double) rig.sent.size(), request == 4 ? 2300 : 1500, 3);
    }
}

TEST (Planner, AStopComesBeforeTheNextSwitch)
{
    PlannerRig rig;
    rig.Start();
    for (int i = 0; i < 100; ++i)
        rig.Add (MotionCmd::Output);
    rig.Add (MotionCmd::End);
    rig.onSend = [&] (const PlannerRig::Sent&)
    {
        // The rig stores a record before it calls this, so the request is made while the tenth is
        // being sent. Exactly ten may come out: an output that is switched after a stop cannot be
        // taken back.
        if (rig.sent.size() == 10)
            rig.abortState = 4;
        return true;
    };
    ASSERT_TRUE (rig.Run());
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateStopped);
    EXPECT_EQ (rig.sent.size(), 10u);
}

TEST (Planner, ProbeEvents)
{
    // Trips in the move, does not trip at all, or another event comes.
    struct Case
    {
        bool expected;
        bool trips;
        int state;
    };
    // A probing move that expects the event ends in state 4 whether the event comes or not. In a
    // move that does not expect it the same event is a fault and gives state 3.
    for (const Case c : {Case{true, true, 4}, Case{true, false, 4}, Case{false, true, 3}})
    {
        PlannerRig rig;
        rig.Start();
        rig.Line ({10}, 600).expectEvent = c.expected;
        rig.Add (MotionCmd::Probe);
        rig.Line ({20}, 600);
        rig.Add (MotionCmd::End);
        rig.onCycle = [&]
        {
            // After half a second of the 1.4 s that the move takes, so the axis is moving when the
            // event comes.
            if (c.trips && rig.sent.size() == 500)
                rig.pendingEvent = 201;
        };
        ASSERT_TRUE (rig.Run());
        EXPECT_EQ (rig.planner.GetState(), c.state);
        // What has been read ahead is dropped, and the line to X20 behind the probe record must
        // not have begun.
        EXPECT_EQ (rig.queue.GetUnreadCount(), 0);
        EXPECT_LE (rig.GetLast().position[0], 10.0);
    }
}

TEST (Planner, AnOptionalPauseIsSwitchedBeforeItIsPlanned)
{
    for (const int on : {0, 1})
    {
        PlannerRig rig;
        rig.settings.pauseOptionalEnabled = on;
        rig.Start();
        rig.Line ({10}, 600);
        rig.Add (MotionCmd::Pause).pause.optional = 1;
        rig.Line ({10, 10}, 600);
        rig.Add (MotionCmd::End);
        rig.onCycle = [&]
        {
            // Past the middle of the line the pause is already planned. The switch is turned over
            // and the override forces a new plan, which must keep the first decision: switched on
            // at first it halts, switched off at first it runs through.
            if (rig.planner.position[0] > 5.0)
            {
                rig.settings.pauseOptionalEnabled = 1 - on;
                rig.settings.speedFeedOverride = 1.5; // a new plan
            }
        };
        ASSERT_TRUE (rig.Run());
        EXPECT_EQ (rig.planner.GetState(), on != 0 ? MotionInterp::StateHalted : MotionInterp::StateFinished);
    }
}

TEST (Planner, AStopOutranksAnEvent)
{
    struct Case
    {
        bool halted;
        int request;
        int state;
    };
    // Request and event arrive in the same cycle, and that one cycle has to show the state of the
    // request. In motion only the emergency stop is tried, as an ordinary stop needs its ramp
    // before the state changes.
    for (const Case c : {Case{true, 4, 7}, Case{true, 6, 8}, Case{false, 6, 8}})
    {
        PlannerRig rig;
        rig.Start();
        rig.Line ({10}, 600);
        rig.Add (MotionCmd::Pause);
        if (c.halted)
            ASSERT_TRUE (rig.Run());
        else
            while (rig.sent.size() < 500)
                rig.Cycle();
        rig.abortState = c.request;
        rig.pendingEvent = 201;
        rig.Cycle();
        EXPECT_EQ (rig.planner.GetState(), c.state) << c.halted << c.request;
    }
}

TEST (Planner, LosesTheController)
{
    PlannerRig rig;
    rig.Start();
    rig.Line ({10}, 600);
    rig.Add (MotionCmd::End);
    // False from onSend goes through SendCommand to the planner as a controller that no longer
    // takes positions.
    rig.onSend = [] (const PlannerRig::Sent& s) { return s.position[0] < 5.0; };
    ASSERT_TRUE (rig.Run());
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateConnectionLost);
}

TEST (Planner, SoftLimits)
{
    struct Case
    {
        const char* name;
        double startX;
        std::function<void (PlannerRig&)> add;
        int state;
        Axes end;
    };
    // State 13 means that a limit has cut the move short, 9 that the program came to its end. The
    // line meets X200 after 80 percent of its way, at Y100. The arc of radius 10 around X195 meets
    // it 5 mm right of the centre, where Y is the root of 100 - 25. An axis that is already
    // outside may come back or stay, but not go further out.
    const Case cases[] = {
        {"line",
         0,
         [] (PlannerRig& r) {
             r.Line ({250, 125}, 2400);
         },
         13,
         {200, 100}},
        {"to a limit that was typed in inches", 0, [] (PlannerRig& r) { r.Line ({200 + 1e-9}, 2400); }, 9, {200}},
        {"arc", 185, [] (PlannerRig& r) { r.Arc (195, 0, -2 * pi, 2400); }, 13, {200, std::sqrt (75.0)}},
        {"further out", -30, [] (PlannerRig& r) { r.Line ({-31}, 600); }, 13, {-30}},
        {"back, but not inside", -30, [] (PlannerRig& r) { r.Line ({-25}, 600); }, 9, {-25}},
        {"another axis while one is outside",
         -30,
         [] (PlannerRig& r) {
             r.Line ({-30, 0, 5}, 600);
         },
         9,
         {-30, 0, 5}},
        {"switched off for the move", 0, [] (PlannerRig& r) { r.Line ({205}, 2400).move.limitKind = 3; }, 9, {205}}};
    for (const auto& c : cases)
    {
        PlannerRig rig;
        // The axis has left its range while the limits were off.
        rig.settings.softLimitsIgnore = 3;
        rig.Start ({c.startX});
        // The begin record has to be taken while the limits are still off; only then are they
        // switched on for the move.
        rig.Run (5);
        rig.settings.softLimitsIgnore = 0;
        c.add (rig);
        rig.Add (MotionCmd::End);
        ASSERT_TRUE (rig.Run()) << c.name;
        EXPECT_EQ (rig.planner.GetState(), c.state) << c.name;
        for (size_t k = 0; k < 9; ++k)
            EXPECT_NEAR (rig.GetLast().position[k], c.end[k], 1e-6) << c.name << k;
        // A move that is cut down to nothing, like the one from -30 to -31, could divide by its
        // length. Each position is looked at, not just the last.
        for (const auto& s : rig.sent)
            for (const double value : s.position)
                ASSERT_TRUE (std::isfinite (value)) << c.name;
    }
}

TEST (Planner, ANewZeroBringsAnAxisBackIntoItsRange)
{
    PlannerRig rig;
    rig.Start ({-30});
    rig.Add (MotionCmd::End);
    ASSERT_TRUE (rig.Run());
    // The records of the second program are appended to the first and fed from where the rig
    // stopped. In Idle, Run carries on as long as there are records left.
    rig.planner.SetState (MotionInterp::StateIdle);
    rig.Start ({5});
    // From X5 around X10 to X15, well inside the range. If the planner still took X for being at
    // -30, the arc would be judged wrongly.
    rig.Arc (10, 0, pi, 600);
    rig.Add (MotionCmd::End);
    ASSERT_TRUE (rig.Run());
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateFinished);
    EXPECT_NEAR (rig.GetLast().position[0], 15.0, 1e-6);
}

// Rows are the setting from 0 to 3, columns the switch of the move from 0 to 4. A move with 4
// leaves the setting as it is, just like 0, and a 3 on either side gives 3.
TEST (Planner, LimitSwitchesOfSettingAndMove)
{
    const int expected[4][5] = {{0, 1, 2, 3, 0}, {1, 3, 1, 3, 1}, {2, 2, 3, 3, 2}, {3, 3, 3, 3, 3}};
    for (int setting = 0; setting < 4; ++setting)
        for (int record = 0; record < 5; ++record)
            EXPECT_EQ (BacklashCls::GetIgnoredLimits (setting, record), expected[setting][record]);
}

// ---- Corners ----

namespace
{
/** The corner between two moves as the geometry pass leaves it. */
struct Corner
{
    PlannerRig rig;
    MotionCmd::Data* first = nullptr;
    MotionCmd::Data* second = nullptr;

    // Needs a program of at least three records: the begin record and the two that meet at the
    // corner. The results of first are complete only when second has been analysed, as the corner
    // belongs to both.
    void Analyse()
    {
        for (size_t i = 0; i < 3; ++i)
            rig.queue.Push (rig.program[i]);
        auto& pass = rig.planner.backlash;
        pass.Init();
        for (int i = 1; i < 3; ++i)
        {
            auto& record = *rig.queue.GetItem (i);
            // The pass has to know which record it is working on before it analyses it.
            pass.limitIndex = i;
            pass.Analyze (record);
            (i == 1 ? first : second) = &record;
        }
    }
};
} // namespace

TEST (Corners, BetweenLines)
{
    struct Case
    {
        double firstLength;
        double feed;
        double radius;
    };
    // The radius is the smallest of three bounds. A deviation of 1.5 mm at a right angle allows
    // 1.5 / 0.41421 = 3.62. A first line of 2 mm allows 1.5 and keeps 0.5 for itself. At 2 mm/s, 2
    // * 2 / 25 = 0.16 is enough for the acceleration.
    for (const Case c : {Case{100, 600, 3.62132}, Case{2, 600, 1.5}, Case{100, 120, 0.16}})
    {
        Corner corner;
        corner.rig.Start();
        corner.rig.Line ({c.firstLength}, c.feed);
        corner.rig.Line ({c.firstLength, 100}, c.feed);
        corner.Analyse();
        const auto &a = corner.first->move, &b = corner.second->move;
        EXPECT_NEAR (a.endCorr.radius[0], c.radius, 1e-4);
        // In a right angle the tangent points lie one radius away from the corner, so both lines
        // lose just that much.
        EXPECT_NEAR (a.groupLength[0], c.firstLength - c.radius, 1e-4);
        EXPECT_NEAR (b.groupLength[0], 100 - c.radius, 1e-4);
        // The rounding is shared: each of the two moves carries one half of the 90 degrees.
        EXPECT_NEAR (a.endCorr.sweep[0], pi / 4, 1e-9);
        EXPECT_NEAR (b.startCorr.sweep[0], pi / 4, 1e-9);
        EXPECT_EQ (a.cornerAngle[0], 0.0);
    }
}

TEST (Corners, WithArcsAreBlended)
{
    const std::function<void (PlannerRig&)> corners[] = {
        [] (PlannerRig& r) { r.Line ({20}, 600), r.Arc (25, -10, -2, 600); },
        [] (PlannerRig& r) { r.Line ({20}, 600), r.Arc (25, 5, 2, 600); },
        [] (PlannerRig& r) {
            r.Arc (0, 10, 2, 600), r.Line ({20, 20}, 600);
        },
        [] (PlannerRig& r) { r.Arc (0, 10, 1.5, 600), r.Arc (10, 20, -1.5, 600); },
        [] (PlannerRig& r) { r.Arc (0, 10, 1.5, 600), r.Arc (10, 5, 1.5, 600); }};
    // Covers a line before an arc, an arc before a line and two arcs, bending to the same and to
    // opposite sides.
    for (const auto& add : corners)
    {
        Corner corner;
        corner.rig.Start();
        add (corner.rig);
        corner.Analyse();
        const auto &a = corner.first->move, &b = corner.second->move;
        EXPECT_GT (a.endCorr.length[0], 0.0);
        EXPECT_GT (b.startCorr.length[0], 0.0);
        EXPECT_LE (Distance (a.endCorr.endPoint, corner.rig.program[1].move.endPosition), 1.5);
        // The pieces join tangentially.
        const auto along = [] (const double* from, const double* to, const double* direction)
        { return ((to[0] - from[0]) * direction[0] + (to[1] - from[1]) * direction[1]) / Distance (from, to); };
        // The chord of an arc and the tangent at its start enclose half the sweep. If the blend
        // begins in the direction in which the move ends, the cosine between chord and direction
        // is that of the half angle.
        const double half = std::cos (0.5 * a.endCorr.sweep[0]);
        EXPECT_NEAR (along (a.endPosition, a.endCorr.endPoint, a.endDir), half, 1e-6);
    }
}

TEST (Corners, ExactStopStopsAtTheCorner)
{
    // G61 in the program, then a plain G64 again.
    PlannerRig rig;
    rig.Start();
    rig.Add (MotionCmd::MotionMode).motionMode.blend = 0;
    rig.Line ({10}, 600);
    rig.Line ({10, 10}, 600);
    rig.Add (MotionCmd::MotionMode).motionMode.blend = 1;
    rig.Line ({20, 10}, 600);
    rig.Line ({20, 20}, 600);
    rig.Add (MotionCmd::End);
    ASSERT_TRUE (rig.Run());
    // Compared without a tolerance: a corner that is stopped at is hit exactly, while one that is
    // blended is passed at some distance.
    const auto visits = [&] (double x, double y)
    {
        return std::any_of (rig.sent.begin(), rig.sent.end(),
                            [=] (const auto& s) { return s.position[0] == x && s.position[1] == y; });
    };
    EXPECT_TRUE (visits (10, 0));
    EXPECT_FALSE (visits (20, 10));
}

// ---- Backlash ----

TEST (Backlash, NextQuadrantAngle)
{
    // The next multiple of pi/2 in the given direction. From an angle that lies on one, even if
    // 1e-11 beside it, the search goes on to the following one. At -pi exactly, the result for the
    // negative direction is pi/2, which is the same place as -1.5 pi. Direction 0 gives 0.
    const double cases[][3] = {{pi / 2, 1, pi},   {pi / 2, -1, 0},   {0.3, 1, pi / 2},
                               {0.3, -1, 0},      {pi, 1, 1.5 * pi}, {-pi + 1e-11, -1, -1.5 * pi},
                               {-pi, -1, pi / 2}, {1, 0, 0}};
    for (const auto& c : cases)
        EXPECT_NEAR (nextQuadrantAngle (c[0], c[1]), c[2], 1e-12) << c[0] << " " << c[1];
}

// Type 1 leaves the compensation to the controller, type 2 lets the planner move the axes by the
// play. Both values are set alike for the three linear axes.
static void SetPlay (SettingsStruct& settings, int type, double play)
{
    settings.motorBacklashType = type;
    for (int k = 0; k < 3; ++k)
        settings.motorBacklash[k] = settings.motorBacklashRounded[k] = play;
}

TEST (Backlash, SplitsACircleAtItsQuadrants)
{
    for (const int type : {1, 2})
    {
        Corner corner;
        SetPlay (corner.rig.settings, type, 0.1);
        corner.rig.settings.softLimitsIgnore = 3;
        corner.rig.Start();
        // The circle starts at angle 0 on a quadrant, so three more quadrant angles lie within its
        // sweep. One axis turns round at each of them.
        corner.rig.Arc (-10, 0, 2 * pi, 600);
        corner.rig.Add (MotionCmd::End);
        corner.Analyse();
        // Three children, one for each of these angles, when the controller compensates, and the
        // moves need a stop there. The planner's own compensation has twice as many and runs
        // through.
        EXPECT_EQ (corner.first->GetChildCount(), type == 1 ? 3 : 6);
        EXPECT_EQ (corner.first->needsStop, type == 1 ? 1 : 0);
    }
}

TEST (Backlash, AShortWayBackTakesUpTheWholePlay)
{
    PlannerRig rig;
    SetPlay (rig.settings, 2, 0.1);
    rig.settings.motionBlendBacklash = 1;
    rig.Start();
    rig.Line ({-10, 10}, 600);
    // X turns back by 0.01 mm only, a tenth of the play, and then stands still while Y goes on.
    rig.Line ({-9.99, 10.2}, 600);
    rig.Line ({-9.99, 20}, 600);
    rig.Add (MotionCmd::End);
    ASSERT_TRUE (rig.Run());
    // The tool is the position plus the play taken up. If compensation were tied to the length of
    // the way back, X would still be short of its place at the end.
    EXPECT_NEAR (rig.GetPositions().back().tool[0], -9.99, 1e-9);
}

TEST (Backlash, EveryPieceOfAnArcFollowsTheSpindle)
{
    PlannerRig rig;
    SetPlay (rig.settings, 2, 0.1);
    rig.settings.speedSpindleOverride = 0.5;
    rig.Start();
    rig.Arc (10, 0, 2 * pi, 600).move.spindleSpeed = 10000.0; // G95 F0.06
    rig.Add (MotionCmd::End);
    ASSERT_TRUE (rig.Run());
    // The play splits the circle into pieces. Each of them must carry the spindle speed on: 10
    // mm/s times the spindle override of 0.5 is 5 mm/s, and a piece that had lost it would run at
    // 10.
    for (const auto& s : rig.GetPositions())
        ASSERT_LT (s.velocity, 5.1);
}

TEST (Backlash, InternalCompensationReachesEveryPoint)
{
    for (const int blending : {0, 1, 2})
    {
        PlannerRig rig;
        SetPlay (rig.settings, 2, 0.1);
        rig.settings.motionBlendBacklash = blending;
        rig.Start();
        rig.Line ({10, 2}, 600);
        rig.Line ({4, 5}, 600);
        rig.Line ({4, 5, 3}, 600);
        rig.Arc (4, 0, 2 * pi, 600);
        rig.Traverse ({1, 1, 1});
        rig.Line ({2, 2, 2}, 600);
        rig.Add (MotionCmd::End);
        std::vector<Axes> tool;
        rig.onSend = [&] (const PlannerRig::Sent& s)
        {
            // What the motors do, with the play that has been taken up.
            Axes at = s.position;
            // GetBacklashValue belongs to the position that is being sent, so it has to be read
            // here and not after the run.
            for (size_t k = 0; k < 9; ++k)
                at[k] += rig.planner.GetBacklashValue ((int) k);
            tool.push_back (at);
            return true;
        };
        ASSERT_TRUE (rig.Run());
        EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateFinished);
        for (size_t k = 0; k < 9; ++k)
            EXPECT_NEAR (tool.back()[k], rig.GetEnd()[k], 1e-9) << blending;
        const auto nearest = [&] (const Axes& point)
        {
            double best = 1e9;
            for (const auto& at : tool)
                best = std::min (best, Distance (at.data(), point.data()));
            return best;
        };
        // Three places must be reached by the tool itself: the end, the stop after the traverse,
        // and the far side of the circle, where Y turns round. The last lies within a blend and
        // may be missed by 0.03 mm.
        EXPECT_LT (nearest ({1, 1, 1}), 1e-9) << blending;
        EXPECT_LT (nearest ({4, -5, 3}), 0.03) << blending;
        // Taking up the play must not make an axis jump: 0.01 mm a cycle is the feed of 10 mm/s.
        // The traverse keeps to it as well, because its 5.4 mm are too short to get fast: it peaks
        // near 11.6 mm/s, of which Y has 8.6.
        for (size_t i = 1; i < rig.sent.size(); ++i)
            for (size_t k = 0; k < 3; ++k)
                ASSERT_LT (std::fabs (rig.sent[i].position[k] - rig.sent[i - 1].position[k]), 0.0101) << blending;
    }
}

TEST (Backlash, OffsetFollowsTheMotion)
{
    PlannerRig rig;
    SetPlay (rig.settings, 2, 0.1);
    rig.Start();
    rig.Traverse ({-0.3});
    rig.Add (MotionCmd::Delay);
    // Comes to -0.25, a way back of 0.05 mm, which is less than the play of 0.1.
    rig.Traverse ({-0.3 - 0.1 + 0.05 + 0.1});
    rig.Add (MotionCmd::End);
    std::vector<double> offsets;
    rig.onSend = [&] (const PlannerRig::Sent& s)
    {
        // After moving in the negative direction the offset is the whole play, and it stays so
        // during a record that does not move.
        if (s.type == MotionCmd::Delay)
            EXPECT_NEAR (rig.planner.GetBacklashValue (0), 0.1, 1e-12);
        offsets.push_back (rig.planner.GetBacklashValue (0));
        return true;
    };
    ASSERT_TRUE (rig.Run());
    EXPECT_NEAR (offsets.back(), 0.0, 1e-12);
    // The offset has to pass through the middle on its way from 0.1 to 0. If it changed in a
    // single step no value near 0.05 would appear.
    EXPECT_TRUE (std::any_of (offsets.begin(), offsets.end(), [] (double o) { return std::fabs (o - 0.05) < 1e-3; }));
}

TEST (Backlash, ExternalStopsAndTellsTheController)
{
    PlannerRig rig;
    SetPlay (rig.settings, 1, 0.1);
    rig.Start();
    rig.Line ({10, 1}, 600);
    rig.Line ({5, 6}, 600);
    rig.Add (MotionCmd::End);
    ASSERT_TRUE (rig.Run());
    // X turns round once and Y not at all, so a single record tells the controller about the play.
    // It is sent at the corner, which therefore must be reached exactly and cannot be blended.
    EXPECT_EQ (std::count_if (rig.sent.begin(), rig.sent.end(), [] (const auto& s) { return s.backlashOnly; }), 1);
    EXPECT_TRUE (std::any_of (rig.sent.begin(), rig.sent.end(),
                              [] (const auto& s) { return s.position[0] == 10.0 && s.position[1] == 1.0; }));
    EXPECT_EQ (rig.GetLast().position[0], 5.0);
    EXPECT_DOUBLE_EQ (rig.planner.GetBacklash (0), 0.1);
}

// ---- Jog ----

namespace
{
// Four times the usual acceleration, so that jogs reach their speed and brake within a short way.
struct JogRig : PlannerRig
{
    JogRig()
    {
        for (int k = 0; k < 3; ++k)
            settings.motorMaxDeceleration[k] = settings.motorMaxAcceleration[k] = 100;
        settings.motionMaxAcceleration = settings.motionMaxDeceleration = 100;
    }

    // The keys in jog have to be set before this, as the cycles at the end already take the
    // planner into the jog.
    void Jog (const Axes& start)
    {
        Start (start);
        Add (MotionCmd::Jog);
        for (int i = 0; i < 5; ++i)
            Cycle();
    }

    /** Lets go when the condition holds, and runs until the jog is over. */
    void ReleaseWhen (const std::function<bool()>& condition)
    {
        for (int i = 0; i < 100000 && planner.GetState() == MotionInterp::StateInterpolating; ++i)
        {
            // Asked before each cycle. Once it has held, the keys stay released, even if it does
            // not hold later.
            if (condition())
                jog = {};
            Cycle();
        }
    }
};
} // namespace

TEST (Jog, StopsOnTheGridAfterRelease)
{
    for (const int backlashType : {0, 1}) // the controller's own compensation doesn't shift the grid
    {
        JogRig rig;
        rig.settings.motorBacklashType = backlashType;
        rig.settings.motorBacklashRounded[0] = 0.07;
        rig.jog = {-1};
        rig.jogRound = 1.0;
        rig.Jog ({-2.5});
        // At 10 mm/s and 100 mm/s2 the axis needs 0.5 mm to brake and could stand at -3.7. It has
        // to go on to the next point of the grid, -4. A grid shifted by the play of 0.07 would
        // miss that.
        rig.ReleaseWhen ([&] { return rig.planner.position[0] <= -3.2; });
        EXPECT_NEAR (rig.planner.position[0], -4.0, 1e-9);
        EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateAnalysing);
        // The jog ends with a record of this type, and the planner is ready to read on.
        EXPECT_EQ (rig.GetLast().type, MotionCmd::Synchronize);
    }
}

TEST (Jog, BrakesAtALimitAndStaysBlocked)
{
    for (const double side : {-1.0, 1.0})
    {
        JogRig rig;
        rig.jogSpeed = 30.0;
        // Towards the limit with X and slowly along with Y, to see that a blocked axis does not
        // hold the other one.
        rig.jog = {side, 0.3};
        rig.Jog ({side > 0 ? 190.0 : -10.0, 0});
        const double limit = side > 0 ? 200.0 : -20.0;
        for (int i = 0; i < 3000; ++i)
        {
            rig.Cycle();
            // Checked in each cycle: braking has to begin early enough, as an overshoot could not
            // be seen afterwards. Multiplying by side turns the lower limit into an upper one.
            ASSERT_LE (side * rig.planner.position[0], side * limit + 1e-9);
        }
        EXPECT_NEAR (rig.planner.position[0], limit, 1e-4);
        // The key is still held, so the axis stays blocked; without that it would try to start
        // again in the next cycle.
        EXPECT_TRUE (rig.planner.jogBlocked[0]);
        EXPECT_GT (rig.planner.position[1], 1.0);
        rig.ReleaseWhen ([] { return true; });
        EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateAnalysing);
    }
}

TEST (Jog, PauseAndStopBrake)
{
    for (const int request : {1, 4})
    {
        JogRig rig;
        rig.jog = {1, 1};
        rig.Jog ({});
        for (int i = 0; i < 1000; ++i)
            rig.Cycle();
        // The speed holds for the path: with both keys held the axes share the 10 mm/s.
        EXPECT_NEAR (rig.planner.GetVelocity(), 10.0, 1e-9);
        rig.abortState = request;
        double last = 10.0;
        while (rig.planner.GetState() == MotionInterp::StateInterpolating)
        {
            rig.Cycle();
            // Both axes brake at 100 mm/s2, which makes 141.4 along the diagonal or 0.1414 mm/s a
            // cycle.
            ASSERT_GT (rig.planner.GetVelocity(), last - 0.1415);
            last = rig.planner.GetVelocity();
        }
        EXPECT_EQ (rig.planner.GetState(), request == 1 ? MotionInterp::StatePaused : MotionInterp::StateStopped);
        if (request == 1)
        {
            // The key is still held, so that the jog goes on.
            rig.abortState = 3;
            for (int i = 0; i < 1000; ++i)
                rig.Cycle();
            EXPECT_NEAR (rig.planner.GetVelocity(), 10.0, 1e-9);
        }
    }
}

// ---- Synchronised moves ----

namespace
{
/** A spindle that takes its time, as the planner's commands tell it. */
struct TappingRig : PlannerRig
{
    TappingRig()
    {
        spindleSpeed = target = 600;
        // Runs before the planner in each cycle. Commands that have come since the last one are
        // obeyed first, then the speed moves by at most 1 rpm towards its target, so 600 rpm take
        // 600 cycles to start or to stop.
        onCycle = [this]
        {
            for (; taken < spindleCommands.size(); ++taken)
            {
                // Code 5 turns the direction round and starts, code 1 stops. The direction
                // outlives a stop, so that the next 5 reverses it properly.
                if (spindleCommands[taken] == 5)
                    direction = -direction;
                target = spindleCommands[taken] == 1 ? 0.0 : direction * 600;
            }
            spindleSpeed += std::clamp (target - spindleSpeed, -1.0, 1.0);
        };
    }

    // Tells what the spindle has been switched to. It may still be coasting the other way, which
    // IsSpindleTurning finds by the sign of the product.
    int GetSpindleDir() override { return target == 0.0 ? 0 : target > 0.0 ? 1 : -1; }
    bool IsSpindleTurning (int told) override { return (told == 0 || told == GetSpindleDir()) && spindleSpeed * target >= 0.0; }

    void TapProgram (double depth, double pWord)
    {
        Start();
        Tap ({0, 0, -depth}, 1.5, pWord);
        // The tap ends where it began, so this line starts at Z0 and shows that the program goes
        // on after the tap.
        Line ({5, 0, 0}, 600);
        Add (MotionCmd::End);
    }

    double target = 0.0;
    double direction = 1.0;
    size_t taken = 0;
};
} // namespace

TEST (Tapping, GoesToTheEndAndBack)
{
    TappingRig rig;
    // The spindle runs past the programmed depth while it stops, so the lower limit would be in
    // the way.
    rig.settings.motionLimitNegEn[2] = rig.settings.motorLimitNegEn[2] = 0;
    rig.TapProgram (20, 0);
    double lowest = 0.0, turned = 0.0;
    rig.onSend = [&] (const PlannerRig::Sent& s)
    {
        lowest = std::min (lowest, s.position[2]);
        turned = std::max (turned, s.position[2]);
        return true;
    };
    ASSERT_TRUE (rig.Run());
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateFinished);
    // Stop and reverse at the bottom, then stop and reverse at the top, after which the spindle
    // turns as before.
    EXPECT_EQ (rig.spindleCommands, (std::vector<int>{1, 5, 1, 5}));
    EXPECT_LT (lowest, -20.0); // while the spindle comes to rest
    // From 600 rpm to rest in 0.6 s the spindle makes three more turns, at a pitch of 1.5 mm
    // another 4.5 mm. That leads to about -24.5, and in the same way above Z0 after the return.
    EXPECT_GT (lowest, -26.0);
    EXPECT_GT (turned, 0.0);
    EXPECT_EQ (rig.GetLast().position[0], 5.0);
    EXPECT_NEAR (rig.GetLast().position[2], 0.0, 1e-9);
}

TEST (Tapping, StopsAtALimit)
{
    TappingRig rig;
    // Leaves 1 mm below the depth, while the spindle needs about 4.5 mm to come to rest. The limit
    // counts for this way too, although the programmed end lies inside.
    rig.settings.motionLimitNeg[2] = rig.settings.motorLimitNeg[2] = -21;
    rig.TapProgram (20, 0);
    double lowest = 0.0;
    rig.onSend = [&] (const PlannerRig::Sent& s)
    {
        lowest = std::min (lowest, s.position[2]);
        return true;
    };
    ASSERT_TRUE (rig.Run());
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateLimitReached);
    EXPECT_GE (lowest, -21.0 - 1e-9);
}

TEST (Tapping, PausesWithTheSpindle)
{
    TappingRig rig;
    rig.settings.motionLimitNegEn[2] = rig.settings.motorLimitNegEn[2] = 0;
    rig.TapProgram (20, 0);
    for (int i = 0; i < 1000; ++i)
        rig.Cycle();
    rig.abortState = 1;
    ASSERT_TRUE (rig.Run());
    ASSERT_EQ (rig.planner.GetState(), MotionInterp::StatePaused);
    const double stoppedAt = rig.planner.position[2];
    EXPECT_GT (stoppedAt, -20.0);

    // Resumed, but the spindle stands still. A synchronised axis must wait for it and may not move
    // by any amount.
    rig.abortState = 3;
    for (int i = 0; i < 500; ++i)
        rig.Cycle();
    EXPECT_EQ (rig.planner.position[2], stoppedAt);
    // The rig does not start it by itself: the planner has stopped the spindle for the pause, and
    // switching it on again is left to the engine.
    rig.target = 600; // the engine starts the spindle again
    ASSERT_TRUE (rig.Run());
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateFinished);
    EXPECT_NEAR (rig.GetLast().position[2], 0.0, 1e-9);
}

TEST (Tapping, APausedPassFollowsNoSpindleThatTurnsTheOtherWay)
{
    for (const int phase : {OpenPlanner::SyncForward, OpenPlanner::SyncReturn})
    {
        TappingRig rig;
        rig.settings.motionLimitNegEn[2] = rig.settings.motorLimitNegEn[2] = 0;
        rig.TapProgram (20, 0);
        // Deep enough in the hole on either way that the pause comes in the middle of a pass.
        const auto isOnItsWay = [&] { return rig.planner.syncPhase == phase && rig.planner.position[2] < -5.0; };
        for (int i = 0; i < 100000 && ! isOnItsWay(); ++i)
            rig.Cycle();
        ASSERT_TRUE (isOnItsWay());
        rig.abortState = 1;
        ASSERT_TRUE (rig.Run());
        ASSERT_EQ (rig.planner.GetState(), MotionInterp::StatePaused);
        const double stoppedAt = rig.planner.position[2];

        const int direction = phase == OpenPlanner::SyncForward ? 1 : -1;
        // While paused, the planner tells which way the spindle has to turn for the pass to go on:
        // as programmed on the way in, reversed on the way out.
        EXPECT_EQ (rig.planner.GetAwaitedSpindleDir(), direction);
        rig.abortState = 3;
        // In 500 cycles the spindle gets to 500 rpm the wrong way, and in the next 500 back to
        // rest. The tool must stay where it is in both, as following it would cut across the
        // thread.
        for (const int target : {-direction * 600, 0}) // switched on the wrong way, and off again
        {
            rig.target = target;
            for (int i = 0; i < 500; ++i)
                rig.Cycle();
            EXPECT_EQ (rig.planner.position[2], stoppedAt);
        }
        // Set together with the target, since the next reversing command starts from this
        // direction.
        rig.direction = direction;
        rig.target = direction * 600;
        ASSERT_TRUE (rig.Run());
        EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateFinished);
        EXPECT_EQ (rig.planner.GetAwaitedSpindleDir(), 0);
        EXPECT_NEAR (rig.GetLast().position[2], 0.0, 1e-9);
    }
}

TEST (Tapping, ThePassAfterAPauseAtTheTurnRunsAsItsSpindleHasTo)
{
    TappingRig rig;
    rig.settings.motionLimitNegEn[2] = rig.settings.motorLimitNegEn[2] = 0;
    rig.TapProgram (20, 0);
    // Pauses while the spindle comes to rest at the bottom, between the two passes.
    for (int i = 0; i < 100000 && rig.planner.syncPhase != OpenPlanner::SyncEndStop; ++i)
        rig.Cycle();
    rig.abortState = 1;
    ASSERT_TRUE (rig.Run());
    ASSERT_EQ (rig.planner.GetState(), MotionInterp::StatePaused);
    EXPECT_EQ (rig.spindleSpeed, 0.0);

    rig.abortState = 3;
    rig.onSend = [&] (const PlannerRig::Sent&)
    {
        // On the way out the spindle must be told to run backwards or to stand still in each
        // position sent. If the pause had swallowed the reversal, the tool would be drawn out of a
        // forward turning thread.
        EXPECT_TRUE (rig.planner.syncPhase != OpenPlanner::SyncReturn || rig.target <= 0.0);
        return true;
    };
    ASSERT_TRUE (rig.Run());
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateFinished);
    EXPECT_EQ (rig.target, 600.0);
    EXPECT_NEAR (rig.GetLast().position[2], 0.0, 1e-9);
}

TEST (Tapping, APauseInTheMoveBeforeItChangesNothing)
{
    // In the middle, and so late that the ramp ends with the move.
    for (const int pauseAt : {3000, 5001, 5060})
    {
        // The line takes 5.08 s at 2 mm/s and begins to brake after about 5000 cycles. A pause at
        // 3000 lies in its middle, one at 5001 or 5060 in the ramp, so that braking and the end of
        // the move fall together.
        TappingRig rig;
        rig.Start ({0, 0, 20});
        rig.Line ({0, 0, 10}, 120);
        rig.Tap ({0, 0, 5}, 1.0);
        rig.Add (MotionCmd::End);
        double lowest = 20.0;
        rig.onSend = [&] (const PlannerRig::Sent& s)
        {
            EXPECT_TRUE (s.line == 2 || s.velocity < 2.0 + 1e-6) << pauseAt;
            lowest = std::min (lowest, s.position[2]);
            return true;
        };
        while (rig.positions < pauseAt)
            rig.Cycle();
        rig.abortState = 1;
        ASSERT_TRUE (rig.Run());
        ASSERT_EQ (rig.planner.GetState(), MotionInterp::StatePaused);
        // The pause belongs to the move before the tap, and no command for the spindle may have
        // gone out yet.
        EXPECT_TRUE (rig.spindleCommands.empty());
        rig.abortState = 3;
        rig.Cycle();
        ASSERT_TRUE (rig.Run (100000)) << pauseAt;
        EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateFinished);
        EXPECT_EQ (rig.spindleCommands, (std::vector<int>{1, 5, 1, 5}));
        // Three turns at a pitch of 1 mm take the tool from Z5 to about Z2. A tap that was begun
        // with a wrong speed would stop short or go too far.
        EXPECT_LT (lowest, 5.0) << pauseAt; // while the spindle comes to rest
        EXPECT_GT (lowest, 1.0) << pauseAt;
        EXPECT_NEAR (rig.GetLast().position[2], 10.0, 1e-9);
    }
}

TEST (Tapping, NoPassGoesOnWithASpindleThatIsReversed)
{
    for (const int phase : {OpenPlanner::SyncForward, OpenPlanner::SyncReturn})
    {
        TappingRig rig;
        rig.settings.motionLimitNegEn[2] = rig.settings.motorLimitNegEn[2] = 0;
        rig.TapProgram (30, 0);
        while (rig.planner.syncPhase != phase || std::fabs (rig.planner.position[2] + 15.0) > 1.0)
            rig.Cycle();
        const int direction = phase == OpenPlanner::SyncForward ? 1 : -1;
        EXPECT_EQ (rig.planner.GetAwaitedSpindleDir(), direction);
        // Somebody switches the spindle over in the middle of a pass, without the planner having
        // asked for it. The speed then falls by 1 rpm a cycle and passes through zero.
        rig.target = -direction * 600;
        rig.onSend = [&] (const PlannerRig::Sent&)
        {
            // Positions may follow the slowing spindle, but none may be sent once it turns the
            // other way.
            EXPECT_GE (rig.spindleSpeed * direction, 0.0);
            return true;
        };
        ASSERT_TRUE (rig.Run());
        EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateSyncFailed);
        // The planner stops the spindle as its last command, because the tool is still in the
        // hole.
        EXPECT_EQ (rig.spindleCommands.back(), 1);
        EXPECT_LT (rig.GetLast().position[2], -1.0);
    }
}

TEST (Tapping, NoThreadGoesOnAfterTheSpindleHasOutrunItsAxis)
{
    // With a pitch of 1.5 mm, 16 mm/s are 10.67 turns a second or 640 rpm. This is also what
    // GetHighestSpindleSpeed has to report.
    constexpr double fastest = 16.0; // 640 rpm
    for (const bool tap : {true, false})
        for (const double speed : {645.0, 900.0}) // a little uneven, and set by hand
        {
            TappingRig rig;
            rig.settings.motorMaxSpeed[2] = fastest;
            rig.settings.motionLimitNegEn[2] = rig.settings.motorLimitNegEn[2] = 0;
            rig.Start();
            if (tap)
                rig.Tap ({0, 0, -60}, 1.5);
            else
            {
                auto& move = rig.Line ({0, 0, -60}, 0).move;
                move.speedMode = MotionCmd::SpeedSynchronised;
                move.feedRate = 1.5;
            }
            // A tap leaves the tool at Z0 and a thread at -60. GetEnd gives the right height for
            // both, so that this line moves X alone.
            rig.Line ({5, 0, rig.GetEnd()[2]}, 600);
            rig.Add (MotionCmd::End);
            double highest = 0.0;
            rig.onSend = [&] (const PlannerRig::Sent& s)
            {
                highest = std::max (highest, s.velocity);
                return true;
            };
            while (rig.planner.position[2] > -5.0)
                rig.Cycle();
            EXPECT_NEAR (rig.planner.GetHighestSpindleSpeed(), 640.0, 1e-9);
            rig.target = speed;
            ASSERT_TRUE (rig.Run());
            // At 645 rpm the axis lags by less than 1 percent and the thread is finished. At 900
            // the thread is lost: the planner has to give up before Z-25, must not start the line
            // to X5, and may not exceed the axis limit in either case.
            const bool lost = speed > 700.0;
            EXPECT_EQ (rig.planner.GetState(), lost ? MotionInterp::StateSyncFailed : MotionInterp::StateFinished)
                << tap << speed;
            EXPECT_EQ (rig.GetLast().position[0], lost ? 0.0 : 5.0);
            EXPECT_LE (highest, fastest + 1e-9);
            if (lost)
                EXPECT_GT (rig.GetLast().position[2], -25.0);
        }
}

TEST (Tapping, AThreadWaitsForASpindleThatItsAxisCanFollow)
{
    enum
    {
        Slows,
        StaysFast,
        Stopped
    };
    for (const bool tap : {true, false})
        for (const int outcome : {Slows, StaysFast, Stopped})
        {
            TappingRig rig;
            rig.settings.motorMaxSpeed[2] = 16.0; // 640 rpm
            rig.settings.motionLimitNegEn[2] = rig.settings.motorLimitNegEn[2] = 0;
            // Much too fast at first, falling by 1 rpm a cycle, so the 640 rpm that the axis can
            // follow come after 2360 cycles.
            rig.spindleSpeed = 3000;
            rig.target = outcome == StaysFast ? 700 : 600;
            rig.Start();
            if (tap)
                rig.Tap ({0, 0, -20}, 1.5);
            else
                for (const double z : {-10.0, -20.0})
                {
                    auto& move = rig.Line ({0, 0, z}, 0).move;
                    move.speedMode = MotionCmd::SpeedSynchronised;
                    move.feedRate = 1.5;
                }
            rig.Add (MotionCmd::End);
            double lowest = 0.0, slowest = 16.0; // in mid-thread
            rig.onSend = [&] (const PlannerRig::Sent& s)
            {
                lowest = std::min (lowest, s.position[2]);
                if (s.position[2] < -8.0 && s.position[2] > -12.0)
                    slowest = std::min (slowest, s.velocity);
                return true;
            };
            // After these cycles the spindle still has about 2000 rpm, so the tool must not have
            // moved yet.
            for (int i = 0; i < 1000; ++i)
                rig.Cycle();
            EXPECT_NEAR (lowest, 0.0, 1e-6);
            if (outcome == Stopped)
                rig.abortState = 4;
            ASSERT_TRUE (rig.Run());
            // In the order of the enum. A target of 700 stays above the 640 rpm, so waiting has to
            // end in a failure and not go on for ever.
            const int states[] = {MotionInterp::StateFinished, MotionInterp::StateSyncFailed, MotionInterp::StateStopped};
            EXPECT_EQ (rig.planner.GetState(), states[outcome]) << tap;
            if (outcome == Slows)
                EXPECT_LT (lowest, -19.9) << tap;
            else
                EXPECT_NEAR (lowest, 0.0, 1e-6) << tap << outcome;
            // 600 rpm give 15 mm/s, measured within 2 mm on both sides of the join. When nothing
            // moved the start value of 16 remains and the check says nothing.
            EXPECT_GT (slowest, 14.0) << tap; // also where one move of the thread follows another
        }
}

TEST (Tapping, APauseInAThreadTakesEffectWhenTheToolIsOut)
{
    constexpr int pause = 1, stop = 4;
    // A pause within the thread is put off until the rapid has taken the tool out to X5. If the
    // program halts or ends there anyway, that state counts. A stop does not wait, and a tool that
    // has not begun to cut can pause at once.
    const struct
    {
        int request;
        Axes from; // the tool has come so far
        int next;  // after the rapid that takes the tool out
        MotionInterp::StateEnum state;
        Axes place;
    } cases[] = {
        {pause, {0, 0, 0}, MotionCmd::MoveTraverse, MotionInterp::StatePaused, {0, 0, 0}}, // it waits for the spindle
        {pause, {0, 0, -2}, MotionCmd::MoveTraverse, MotionInterp::StatePaused, {5, 0, -10}},
        {pause, {0, 0, -8}, MotionCmd::MoveTraverse, MotionInterp::StatePaused, {5, 0, -10}},
        {pause, {1, 0, -10}, MotionCmd::MoveTraverse, MotionInterp::StatePaused, {5, 0, -10}},
        {pause, {0, 0, -2}, MotionCmd::Pause, MotionInterp::StateHalted, {5, 0, -10}},
        {pause, {0, 0, -2}, MotionCmd::End, MotionInterp::StateFinished, {5, 0, -10}},
        {stop, {0, 0, -2}, MotionCmd::MoveTraverse, MotionInterp::StateStopped, {0, 0, -2}},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE (&c - cases);
        TappingRig rig;
        rig.Start();
        for (const double z : {-5.0, -10.0})
        {
            auto& move = rig.Line ({0, 0, z}, 0).move;
            move.speedMode = MotionCmd::SpeedSynchronised;
            move.feedRate = 1.5;
        }
        rig.Traverse ({5, 0, -10});
        if (c.next == MotionCmd::MoveTraverse)
            rig.Traverse ({5, 0, 0});
        else if (c.next == MotionCmd::Pause)
            rig.Add (MotionCmd::Pause).needsStop = 1;
        rig.Add (MotionCmd::End);
        // With the spindle at rest the thread cannot begin, which keeps the tool at the start for
        // the first case.
        if (c.from == Axes{})
            rig.spindleSpeed = rig.target = 0.0;
        const auto* place = rig.planner.position;
        // At least 100 cycles, so that in the first case, whose place is reached from the
        // beginning, the planner has come to wait for the spindle.
        for (int i = 0; i < 100000 && (place[0] < c.from[0] || place[2] > c.from[2] || i < 100); ++i)
            rig.Cycle();
        rig.abortState = c.request;
        ASSERT_TRUE (rig.Run());
        EXPECT_EQ (rig.planner.GetState(), c.state);
        EXPECT_NEAR (place[0], c.place[0], 1e-6);
        // At Z-2 the speed has grown to about 10 mm/s, and braking from that takes another 2 mm.
        EXPECT_NEAR (place[2], c.place[2], 2.5); // and the ramp
    }
}

TEST (Tapping, FeedComesFromTheSpindle)
{
    PlannerRig rig;
    rig.spindleSpeed = -600;
    // Switched on backwards by the program itself: the planner has to take over this direction and
    // use the size of the speed for its feed.
    rig.Start();
    rig.Tap ({0, 0, -5}, 1.5);
    for (int i = 0; i < 2; ++i)
        rig.Cycle();
    EXPECT_EQ (rig.planner.spindleDir, -1);
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateInterpolating);
    for (int i = 0; i < 300; ++i)
        rig.Cycle();
    // The spindle allows 15 mm/s; 300 cycles at 25 mm/s2 give up to 7.5, so the ramp is still
    // under way.
    EXPECT_GT (rig.planner.pathVelocity, 5.0);
}

TEST (Tapping, FeedPerRevolutionFollowsTheSpindle)
{
    PlannerRig rig;
    rig.spindleSpeed = 600;
    rig.Start();
    for (const double end : {50.0, 100.0})
    {
        auto& move = rig.Line ({end}, 0).move;
        move.speedMode = MotionCmd::SpeedPerRevolution;
        move.feedRate = 1.0;
    }
    rig.Add (MotionCmd::End);
    // Starts at the expected value, as the minimum is taken of it and can only fall when the speed
    // drops between the two moves.
    double atFirst = 0.0, later = 0.0, betweenMoves = 15.0;
    rig.onSend = [&] (const PlannerRig::Sent& s)
    {
        if (std::fabs (s.position[0] - 50.0) < 5.0)
            betweenMoves = std::min (betweenMoves, s.velocity);
        return true;
    };
    rig.onCycle = [&]
    {
        if (rig.sent.size() == 1500)
        {
            atFirst = rig.planner.GetVelocity();
            // Changed at about X13, with 0.2 s needed to get from 10 to 15 mm/s. The new speed is
            // reached long before the join at X50.
            rig.spindleSpeed = 900;
        }
        if (rig.sent.size() == 3000)
            later = rig.planner.GetVelocity();
    };
    ASSERT_TRUE (rig.Run());
    EXPECT_NEAR (atFirst, 10.0, 1e-6);
    EXPECT_NEAR (later, 15.0, 1e-6);
    EXPECT_NEAR (betweenMoves, 15.0, 1e-6);
    EXPECT_EQ (rig.GetLast().position[0], 100.0);
    EXPECT_EQ (CountType (rig, MotionCmd::End), 1u);
}

TEST (Tapping, ThreadingWaitsForTheSpindleAndKeepsItsPitch)
{
    PlannerRig rig;
    // Must have no effect on the thread: 300 rpm at 1 mm are 5 mm/s. With the override the axis
    // would do 2.5 and cut half the pitch.
    rig.settings.speedFeedOverride = 0.5;
    rig.Start();
    rig.Traverse ({5});
    auto& move = rig.Line ({5, 0, -8}, 0).move;
    move.speedMode = MotionCmd::SpeedSynchronised;
    move.feedRate = 1.0;
    rig.Traverse ({10, 0, -8});
    rig.Add (MotionCmd::End);
    int cycles = 0;
    // The spindle stands until cycle 5000, long after the traverse has ended, so the planner has
    // to wait at the start of the thread.
    rig.onCycle = [&] { rig.spindleSpeed = ++cycles < 5000 ? 0.0 : 300.0; };
    double fastest = 0.0;
    rig.onSend = [&] (const PlannerRig::Sent& s)
    {
        if (s.type == MotionCmd::MoveLine)
        {
            // Z has to be exactly 0 while waiting, since a slow creep would already spoil the
            // start of the thread.
            EXPECT_TRUE (cycles >= 5000 || s.position[2] == 0.0);
            fastest = std::max (fastest, s.velocity);
        }
        return true;
    };
    ASSERT_TRUE (rig.Run());
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateFinished);
    EXPECT_NEAR (fastest, 5.0, 1e-6);
    EXPECT_EQ (rig.GetLast().position, rig.GetEnd());
}

// ---- Maximum speed ----

TEST (MaximumSpeed, RunsFromPointToPoint)
{
    PlannerRig rig;
    // In this mode the programmed 20 mm/s do not bind: the check at the end lets each axis go 0.04
    // mm a cycle, which is 40 mm/s.
    rig.planner.maxSpeedEnabled = true;
    rig.Start();
    rig.Line ({30}, 1200);
    rig.Line ({30, 30}, 1200);
    rig.Add (MotionCmd::Spindle);
    rig.Traverse ({0, 30});
    rig.Add (MotionCmd::End);
    ASSERT_TRUE (rig.Run (50000));
    EXPECT_EQ (rig.planner.GetState(), MotionInterp::StateFinished);
    // The records between and after the moves must come out once each, neither lost nor repeated
    // at the points where one move ends and the next begins.
    EXPECT_EQ (CountType (rig, MotionCmd::Spindle), 1u);
    EXPECT_EQ (CountType (rig, MotionCmd::End), 1u);
    EXPECT_NEAR (rig.GetLast().position[0], 0.0, 0.1);
    EXPECT_NEAR (rig.GetLast().position[1], 30.0, 0.1);
    const auto positions = rig.GetPositions();
    for (size_t i = 1; i < positions.size(); ++i)
        for (size_t k = 0; k < 2; ++k)
            ASSERT_LE (std::fabs (positions[i].position[k] - positions[i - 1].position[k]), 0.0401);
}
