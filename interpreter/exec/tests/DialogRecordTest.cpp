/*
 * Checks that labels become lower-case parameter names, with blanks and % as underscores, and that
 * an index past the end gives null.
 */
#include "interpreter/exec/DialogRecord.h"

#include <gtest/gtest.h>

TEST (DialogRecord, NamesTheParameterAfterTheLabel)
{
    Interpreter::DlgDataCls dialog;
    EXPECT_EQ (dialog.AddItem ("Feed Rate-2 %")->paramName, "feed_rate-2__");
    EXPECT_EQ (dialog.AddItem ("Z_top")->paramName, "z_top");
    EXPECT_EQ (dialog.GetItem (2), nullptr);
}
