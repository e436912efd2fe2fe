/*
 * Checks how ErrorListCls joins several reports into one text, and where it cuts a message.
 */
#include "interpreter/read/ErrorList.h"

#include <gtest/gtest.h>

using Interpreter::ErrorListCls;

TEST (ErrorList, KeepsTheFirstMessageAndTheFirstLine)
{
    ErrorListCls errors;
    EXPECT_EQ (errors.GetText (true), "");

    errors.Report ("SetMove", nullptr, 0, "", "No %s", "feed");
    errors.Report ("Cmd_MotionStraight", "G1 X%s", 11, "part.nc", nullptr);
    errors.Report ("ExecCode", "other", 12, "other.nc", "Second");

    EXPECT_EQ (errors.GetText (true), "No feed\n\nLine 12:\nG1 X%s\n\nFile: part.nc");
    EXPECT_EQ (errors.GetText (false), "No feed\n\nLine:\nG1 X%s\n\nFile: part.nc");
    EXPECT_EQ (errors.GetTrace(), (std::vector<std::string>{"SetMove", "Cmd_MotionStraight", "ExecCode"}));
}

TEST (ErrorList, CutsALongMessage)
{
    ErrorListCls errors;
    errors.Report ("ExecCode", nullptr, 0, "", "%s", std::string (600, 'x').c_str());
    EXPECT_EQ (errors.GetMessage(), std::string (511, 'x'));
}
