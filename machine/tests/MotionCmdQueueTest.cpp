/*
 * Checks the ring that carries motion records from a writer to a reader, and the records
 * themselves. Places are counted by three indexes: Push advances the write index, ReadNext the
 * read index, and the release calls free places up to the read index at most. The fixture's
 * helpers fill and read the ring, and the tests then compare indexes and counts. The last test
 * swaps in a clock of its own, so that a wait of many seconds takes no real time.
 */
#include "machine/MotionCmdQueue.h"
#include "core/Clock.h"

#include <gtest/gtest.h>

namespace
{
struct MotionCmdQueueTest : testing::Test
{
    MotionCmdQueue queue;

    void Push (int count)
    {
        MotionCmd::Data record (MotionCmd::MoveLine);
        for (int i = 0; i < count; ++i)
            EXPECT_TRUE (queue.Push (record));
    }
    // The ASSERT leaves this helper at the first null record, but not the test that called it.
    void Read (int count)
    {
        for (int i = 0; i < count; ++i)
            ASSERT_NE (queue.ReadNext(), nullptr);
    }
};
} // namespace

TEST_F (MotionCmdQueueTest, SizeStaysWithinItsBounds)
{
    // Too small a wish is raised to 32 and too large a one cut to 1048576; 1000 stays as it is,
    // not rounded to a power of two.
    const std::pair<int, int> sizes[] = {{10, 32}, {5000000, 1048576}, {1000, 1000}};
    for (const auto& [wanted, got] : sizes)
    {
        queue.Allocate (wanted);
        EXPECT_EQ (queue.GetSize(), got);
    }
}

TEST_F (MotionCmdQueueTest, OnePlaceAlwaysStaysEmpty)
{
    queue.Allocate (32);
    EXPECT_EQ (queue.GetFreeCount(), 31);
    Push (28);
    EXPECT_EQ (queue.GetFreeCount(), 3);
    Push (3);
    std::string warning;
    queue.onWarning = [&] (const std::string& text) { warning = text; };
    // All 31 usable places are taken by now, so this record must be refused, with a warning and an
    // unchanged count.
    EXPECT_FALSE (queue.Push (MotionCmd::Data (MotionCmd::Delay)));
    EXPECT_NE (warning, "");
    EXPECT_EQ (queue.GetUsedCount(), 31);
}

TEST_F (MotionCmdQueueTest, ReleasesOnlyWhatWasReadAndPassed)
{
    queue.Allocate (32);
    Push (10);
    Read (5);
    queue.ReleaseUpTo (5);
    Read (3); // held 5 to 9, read 8

    queue.ReleaseUpTo (5);
    EXPECT_EQ (queue.GetReleaseIndex(), 5);
    // Frees 5 and 6; record 7 becomes the oldest one held.
    queue.ReleaseUpTo (7);
    EXPECT_EQ (queue.GetReleaseIndex(), 7);
    EXPECT_EQ (queue.GetItem (6), nullptr);
    ASSERT_NE (queue.GetItem (7), nullptr);
    EXPECT_EQ (queue.GetItem (7)->id, 7);
    // The write index is 10, but records 8 and 9 are still unread, so the release stops at 8.
    queue.ReleaseUpTo (queue.GetWriteIndex());
    EXPECT_EQ (queue.GetReleaseIndex(), 8);
    queue.ReleaseUpTo (3); // a place long gone
    EXPECT_EQ (queue.GetReleaseIndex(), 8);
}

TEST_F (MotionCmdQueueTest, UnreadRecordsNeverSurviveADiscard)
{
    queue.Allocate (32);
    Push (9);
    Read (5);
    queue.ReleaseUpTo (3);
    // Takes the write index back from 9 to 5. Records 3 and 4, read but not released, stay.
    queue.DiscardUnread();
    EXPECT_EQ (queue.GetWriteIndex(), 5);
    EXPECT_EQ (queue.GetUsedCount(), 2);

    queue.ReleaseUpTo (5);
    Push (4);
    queue.DiscardUnread();
    EXPECT_EQ (queue.GetUsedCount(), 0);
}

TEST_F (MotionCmdQueueTest, RunsAroundTheRing)
{
    queue.Allocate (32);
    for (int i = 0; i < 100; ++i)
    {
        // With 20 records a round in 32 places, the second round already crosses the end of the
        // ring.
        Push (20);
        Read (20);
        queue.ReleaseUpTo (queue.GetReadIndex());
        EXPECT_EQ (queue.GetUsedCount(), 0);
    }
    EXPECT_EQ (queue.WrapIndex (-1), 31);
}

TEST (MotionCmdTest, KnowsWhereMotionStops)
{
    using namespace MotionCmd;
    Data pause (Pause);
    pause.pause.optional = 1;
    EXPECT_FALSE (pause.NeedsStop (false));
    EXPECT_TRUE (pause.NeedsStop (true));

    Data i2c (I2C);
    EXPECT_FALSE (i2c.NeedsStop (false));
    i2c.bus.replyCount = 2;
    EXPECT_TRUE (i2c.NeedsStop (false));

    Data comment (Comment);
    for (const auto& [kind, stops] :
         {std::pair{2, false}, {4, true}, {12, true}, {15, false}, {16, true}, {22, true}, {23, false}})
    {
        comment.comment.commentKind = kind;
        EXPECT_EQ (comment.NeedsStop (false), stops) << kind;
    }
}

TEST (MotionCmdTest, ACopyHasNoChildren)
{
    MotionCmd::Data record (MotionCmd::MoveLine, 7);
    record.move.endPosition[8] = 4.0;
    record.AddChild()->line = 1;
    record.AddChild()->line = 2;
    const MotionCmd::Data copy (record);
    EXPECT_EQ (copy.GetChildCount(), 0);
    EXPECT_EQ (copy.line, 7);
    EXPECT_EQ (copy.GetEndPosition()[8], 4.0);

    record.RemoveFirstChild();
    EXPECT_EQ (record.GetChild (0)->line, 2);
    EXPECT_EQ (record.GetChild (1), nullptr);
}

TEST_F (MotionCmdQueueTest, AWaitForRoomReportsWhenItTakesLong)
{
    struct Time : Clock::Source
    {
        explicit Time (MotionCmdQueue& q) : queue (q) { Clock::SetSource (this); }
        ~Time() override { Clock::SetSource (nullptr); }
        double Milliseconds() override { return now; }
        void Sleep (double) override
        {
            // Each sleep counts as a full second, whatever was asked for.
            now += 1000;
            if (now > releaseFrom)
                queue.ReleaseNext();
        }
        MotionCmdQueue& queue;
        double now = 0, releaseFrom = 20000;
    } time (queue);

    int warnings = 0;
    queue.onWarning = [&] (const std::string&) { ++warnings; };
    queue.Allocate (32);
    Push (31);
    Read (31);
    EXPECT_TRUE (queue.WaitForFree (0));
    // Of 32 places at most 31 can be free, so this fails at once, without a sleep.
    EXPECT_FALSE (queue.WaitForFree (32));
    EXPECT_EQ (time.now, 0);
    EXPECT_TRUE (queue.WaitForFree (2));
    // The sleeps that end at 21000 and 22000 release one record each, which makes the two free
    // places.
    EXPECT_EQ (time.now, 22000);
    EXPECT_EQ (warnings, 1);
    // Nothing is released from here on; two places are free, three are wanted, and the wait has to
    // give up.
    time.releaseFrom = 1e9;
    EXPECT_FALSE (queue.WaitForFree (3));
}
