#include "core/Permission.h"

#include <gtest/gtest.h>

#include <thread>

TEST (Permission, HoldsUntilTheNextStop)
{
    const Permission before;
    const auto script = std::make_shared<Permission>();
    {
        const Permission::Scope scope (script);
        Permission::Stop();
        EXPECT_TRUE (Permission::Current().Holds()) << "what the script does next is meant to follow its own stop";
        EXPECT_FALSE (before.Holds());

        const Permission::Scope newForEachPress; // a message box that the script has opened
        EXPECT_TRUE (Permission::Current().Holds());
        Permission::Stop();
    }
    EXPECT_FALSE (script->Holds());
    EXPECT_TRUE (Permission::Current().Holds()) << "a new request";
}

TEST (Permission, IsSharedByTheThreadsThatWorkForTheSameScript)
{
    const Permission::Scope scope{Permission()};
    std::thread (
        [shared = Permission::Share()]
        {
            const Permission::Scope worker (shared);
            Permission::Stop();
        })
        .join();
    EXPECT_TRUE (Permission::Current().Holds());
}
