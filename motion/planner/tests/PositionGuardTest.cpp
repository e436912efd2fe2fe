/*
 * Feeds a fresh PositionGuard four positions of one axis, a cycle apart, and compares the fault it
 * reports with the one in a table. The machine is the one of the default settings, altered by the
 * case's own function where it has one, so a changed default can upset the table. The middle two
 * positions must pass and the last one must give the expected fault.
 */
#include "motion/planner/PositionGuard.h"
#include "settings/Settings.h"

#include <gtest/gtest.h>

#include <cmath>

// That it lets every healthy motion pass is a rule of the other tests: PlannerRig shows it each position.

namespace
{
struct Case
{
    const char* name;
    int type;
    double positions[4]; // of X, a cycle apart
    int fault;           // at the last one
    // Does nothing unless the case brings its own; a lambda without captures converts to this
    // plain pointer.
    void (*change) (SettingsStruct&, MotionCmd::Data&) = [] (SettingsStruct&, MotionCmd::Data&) {};
};

constexpr double nan = std::numeric_limits<double>::quiet_NaN();
using MotionCmd::Jog;
using MotionCmd::MoveLine;

// Speed 40, range -20 to 200.
const Case cases[] = {
    {"full speed", MoveLine, {0, 0.04, 0.08, 0.12}, PositionGuard::None},
    {"a cycle left out", MoveLine, {0, 0.04, 0.08, 0.16}, PositionGuard::None},
    {"a jump", MoveLine, {0, 0.04, 0.08, 0.2}, PositionGuard::TooFar},
    {"a jump back", Jog, {10, 10.04, 10.08, 0}, PositionGuard::TooFar},
    {"any speed allowed",
     MoveLine,
     {0, 0, 0, 5},
     PositionGuard::None,
     [] (SettingsStruct& s, MotionCmd::Data&) { s.motorMaxSpeed[0] = 0; }},
    {"not a number", MoveLine, {0, 0.04, 0.08, nan}, PositionGuard::NotFinite},
    {"to the limit", MoveLine, {199.9, 199.95, 199.98, 200}, PositionGuard::None},
    {"through it", MoveLine, {199.9, 199.94, 199.98, 200.02}, PositionGuard::OutsideLimits},
    {"through the lower one", MoveLine, {-19.9, -19.94, -19.98, -20.02}, PositionGuard::OutsideLimits},
    {"further out", MoveLine, {201, 201.04, 201.08, 201.12}, PositionGuard::None},
    {"all limits ignored",
     MoveLine,
     {199.9, 199.94, 199.98, 200.02},
     PositionGuard::None,
     [] (SettingsStruct& s, MotionCmd::Data&) { s.softLimitsIgnore = 3; }},
    {"ignored by the move",
     MoveLine,
     {199.9, 199.94, 199.98, 200.02},
     PositionGuard::None,
     [] (SettingsStruct&, MotionCmd::Data& r) { r.move.limitKind = 3; }},
    {"motor limits only",
     MoveLine,
     {199.9, 199.94, 199.98, 200.02},
     PositionGuard::OutsideLimits,
     [] (SettingsStruct& s, MotionCmd::Data&) { s.softLimitsIgnore = 2; }},
    {"a jog runs through it", Jog, {199.9, 199.94, 199.98, 200.02}, PositionGuard::OutsideLimits},
    {"a jog brakes too late", Jog, {199.9, 199.94, 199.98, 200.019}, PositionGuard::None},
};
} // namespace

// At speed 40 a cycle covers 0.04; a step of 0.08 still passes, one of 0.12 does not. The repeated
// check at the end shows that a refused position is not taken over: after the jump from 0.08 to
// 0.2 it would otherwise see no movement and report nothing.
TEST (PositionGuard, StopsWhatNoPlanContains)
{
    for (const auto& c : cases)
    {
        SettingsStruct settings;
        MotionCmd::Data record ((MotionCmd::Type) c.type);
        c.change (settings, record);
        PositionGuard guard;
        // The other eight axes stay at 0.
        double position[9] = {c.positions[0]};
        guard.Begin (position);
        for (int i = 1; i < 4; ++i)
        {
            position[0] = c.positions[i];
            EXPECT_EQ (guard.Check (settings, record, position).fault, i < 3 ? PositionGuard::None : c.fault) << c.name << i;
        }
        // What was refused has not been sent.
        if (c.fault != PositionGuard::None)
            EXPECT_EQ (guard.Check (settings, record, position).fault, c.fault) << c.name;
    }
}
