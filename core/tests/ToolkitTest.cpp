/*
 * Shows that the JUCE core module links, by calling one juce::String function.
 */
#include <gtest/gtest.h>

TEST (Toolkit, CoreModuleIsLinked)
{
    EXPECT_EQ (juce::String ("a,b").fromFirstOccurrenceOf (",", false, false), "b");
}
