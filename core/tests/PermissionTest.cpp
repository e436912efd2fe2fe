#include "core/Permission.h"

#include "core/Clock.h"

#include <gtest/gtest.h>

TEST (Permission, WhoLeavesAQuestionByAStopKeyHasSaidNo)
{
    enum
    {
        StopKey, // whose window closes as the key goes up
        OtherKeyMeanwhile,
        AnswerBehindIt,
        Answer
    };
    for (const int closedBy : {StopKey, OtherKeyMeanwhile, AnswerBehindIt, Answer})
    {
        SCOPED_TRACE (closedBy);
        const auto press = [] (double made, double begun)
        {
            auto permission = Permission::ForPress (made, begun);
            Permission::SetPress (&permission);
            Permission::SetPress (nullptr);
        };
        const double now = Clock::Seconds();
        Permission script, other;
        const Permission::Scope scope (script);
        {
            const Permission::Question question;
            if (closedBy != Answer)
            {
                auto stopKey = Permission::ForPress (now, now);
                Permission::SetPress (&stopKey);
                Permission::StopGoingOn();
                Permission::SetPress (nullptr);
                EXPECT_FALSE (other.IsValid()) << "at work by himself";
                EXPECT_TRUE (Permission::Current().IsValid()) << "waits for somebody";
            }
            if (closedBy == OtherKeyMeanwhile)
                press (now + 0.1, now + 0.1);
            closedBy >= AnswerBehindIt ? press (now + 0.8, now + 0.7) : press (now + 0.3, now);
        }
        EXPECT_EQ (script.MayMove(), closedBy >= AnswerBehindIt);
    }
}
