/*
 * Feeds thousands of random lines to the interpreter and checks after each one that no move, path
 * point or position has become infinite or undefined. Lines may be refused, but even then the
 * state must stay finite. State builds up over the 100 lines of a round, so odd modes and offsets
 * meet each other, and the next round starts with a new runner.
 */
#include "interpreter/run/tests/RunProgram.h"

#include <gtest/gtest.h>

#include <random>

/** Lines of random codes and words, most of them nonsense; the same ones in every run. */
static std::string OddLine (std::mt19937& random)
{
    static const char* const codes[] = {
        "G0",     "G1",     "G2",      "G3",      "G0 G53", "G1 G91", "G90",    "G16",   "G15",    "G17",   "G18",   "G19",
        "G20",    "G21",    "G92",     "G92.1",   "G52",    "G52.1",  "G51",    "G50",   "G68",    "G69",   "G54",   "G59",
        "G10 L1", "G10 L2", "G10 L20", "G10 L10", "G10 L9", "G10 L3", "G43",    "G43.1", "G44.1",  "G49",   "G28",   "G30",
        "G28.1",  "G7",     "G8",      "G93",     "G94",    "G95",    "G96",    "G97",   "G38.1",  "G38.2", "G33",   "G33.1",
        "G9",     "M3",     "M55",     "G4",      "G61",    "G64",    "T1 M61", "M62",   "M64 H1", "M65",   "G91.2", "G90.1",
        "G5",     "G5.1",   "G5.2",    "G5.3",    "G6",     "G6.1",   "G12",    "G13",   "G72",    "G73",   "G76",   "G81",
        "G83",    "G84",    "G87",     "G98",     "G99",    "G80",    "G40",    "G41.1", "G42.1"};
    // The huge powers are finite themselves, but adding two of them exceeds the range of a double.
    // The tiny ones provoke overflow when something is divided by them.
    static const char* const values[] = {
        "0",          "1",         "-1", "2.5", "90", "-0.001", "1000000", "[10 ** 308]", "[-1 * 10 ** 308]", "[10 ** -308]",
        "[10 ** 15]", "0.0000001", "3",  "45"};

    const auto pick = [&] (int count) { return (int) (random() % (unsigned) count); };
    std::string line = codes[pick (std::size (codes))];
    // Counting down to 0 gives one to five words. The 23 must match the number of letters in the
    // string.
    for (int i = pick (5); i >= 0; --i)
        line += std::string (" ") + "XYZABCUVWIJKPQRFSDEHL@^"[pick (23)] + values[pick (std::size (values))];
    return line;
}

TEST (OddPrograms, NeverMakeAPositionThatIsNotFinite)
{
    // The fixed seed lets a failure be repeated. The generator lives outside the loop, so each
    // round continues the sequence.
    std::mt19937 random (1);
    int accepted = 0;
    for (int round = 0; round < 200; ++round)
    {
        ProgramRunner runner;
        runner.services.settings.warpResolution = 1000.0; // the moves are long
        // Every fourth round also works on a warped surface given by three points.
        if (round % 4 == 0)
            for (const POSITION& point : {POSITION (0, 0, 0), POSITION (10, 0, 1), POSITION (0, 10, 2)})
                runner.state.warpPoints.Add (point);
        std::string history;
        for (int i = 0; i < 100; ++i)
        {
            std::string line = OddLine (random);
            // The odd line is put between moves with tool compensation switched on, so it meets a
            // path that is still being offset.
            if (i % 10 == 0) // some beside their path
                line = "G40 G17\nG1 F100 G41.1 D3 X1\nY5\n" + line + "\n" + OddLine (random) + "\nG1 X5\nY1";
            history += line + "\n";
            // Even lines are run and odd ones previewed, so both ways are covered on the same
            // state. The compensated blocks fall on multiples of ten and are therefore run.
            accepted += i % 2 == 0 ? runner.Run (line) == -1 : runner.Preview (line) == -1;

            for (const MotionCmd::Data& record : runner.machine.records)
                if (record.IsMove())
                    for (const double* values : {record.move.startPosition, record.move.endPosition, record.move.moveVector})
                        ASSERT_TRUE (POSITION (values).IsValid()) << history;
            for (const RecordingPath::Point& point : runner.path.points)
                ASSERT_TRUE (point.end.IsValid()) << history;
            // The history in the message holds all lines of the round up to this one, because the
            // cause may lie many lines back.
            ASSERT_TRUE (runner.state.machinePosition.IsValid()) << history;
            ASSERT_TRUE (runner.state.workPosition.IsValid()) << history;
        }
    }
    // Guards against a test that passes because nearly everything is refused: more than 1000 of
    // the 20000 entries must be accepted.
    EXPECT_GT (accepted, 1000);
}
