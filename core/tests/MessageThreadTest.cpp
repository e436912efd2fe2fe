#include "core/MessageThread.h"

#include <gtest/gtest.h>

namespace
{
// Makes the test's own thread the message thread.
struct MessageThreadTest : testing::Test
{
    MessageThreadTest() { juce::MessageManager::getInstance()->setCurrentThreadAsMessageThread(); }
    ~MessageThreadTest() override
    {
        MessageThread::SetLeaving (false);
        juce::MessageManager::deleteInstance();
    }

    static void Dispatch (const std::atomic<bool>& until)
    {
        while (! until)
            juce::MessageManager::getInstance()->runDispatchLoopUntil (5);
    }
};
}

TEST_F (MessageThreadTest, ResultComesBackFromTheMessageThread)
{
    const auto messageThread = std::this_thread::get_id();
    std::atomic<bool> done{false};
    std::optional<std::thread::id> ranOn;
    std::thread caller (
        [&]
        {
            ranOn = MessageThread::Ask ([] { return std::this_thread::get_id(); });
            done = true;
        });
    Dispatch (done);
    caller.join();
    EXPECT_EQ (ranOn, messageThread);
    EXPECT_EQ (MessageThread::Ask ([] { return 7; }), 7);
}

TEST_F (MessageThreadTest, LeavingEndsTheWaitAndTheFunctionNeverRuns)
{
    auto ran = std::make_shared<std::atomic<bool>> (false);
    bool result = true;
    std::thread caller ([&] { result = MessageThread::Run ([ran] { *ran = true; }); });
    std::this_thread::sleep_for (std::chrono::milliseconds (30));
    MessageThread::SetLeaving (true);
    caller.join(); // this thread dispatched nothing: without the flag it would hang here
    juce::MessageManager::getInstance()->runDispatchLoopUntil (20);
    EXPECT_FALSE (result);
    EXPECT_FALSE (*ran);
}
