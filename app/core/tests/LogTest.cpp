/*
 * Checks how printed pieces form lines, which lines are kept, and what the output callbacks of a
 * host receive. The log's lines and the callback's text are compared separately, since they may
 * differ.
 */
#include "app/core/Log.h"

#include <gtest/gtest.h>

namespace
{
std::string received;
std::wstring receivedWide;
LogCls* printingLog = nullptr;

// The callback owns the text and has to free it.
void takeText (char* text)
{
    received += text;
    std::free (text);
}

void takeWideText (wchar_t* text)
{
    receivedWide += text;
    std::free (text);
}

std::vector<std::string> linesOf (const LogCls& log)
{
    std::vector<std::string> lines;
    juce::String line;
    for (int i = 0; log.GetLogLine (i, line); ++i, line.clear())
        lines.push_back (line.toStdString());
    return lines;
}

using Lines = std::vector<std::string>;
}

TEST (Log, LinesGrowUntilTheyEnd)
{
    received.clear();
    receivedWide.clear();
    LogCls log;
    log.outputCB = takeText;
    log.outputWCB = takeWideText;

    log.PrintNewLine (false);
    // A line break on an empty log adds no line, yet the host gets it: received begins with "\n".
    EXPECT_EQ (linesOf (log), Lines());
    log.Print ("a", false);
    log.Print (juce::CharPointer_UTF8 ("\xc3\xa4"), true);
    // Ending a line opens an empty one, which the next text continues.
    EXPECT_EQ (linesOf (log), Lines ({"a\xc3\xa4", ""}));
    log.PrintNewLine (false);
    log.PrintNewLine (true);
    log.PrintLine ("c", false);
    EXPECT_EQ (linesOf (log), Lines ({"a\xc3\xa4", "", "", "c"}));
    EXPECT_EQ (log.GetLastLogLineLength(), 1);
    EXPECT_EQ (received, "\na\xc3\xa4\n\n\nc\n");
    EXPECT_EQ (receivedWide, L"\na\u00e4\n\n\nc\n");
}

TEST (Log, KeepsTheNewestLines)
{
    LogCls log;
    for (int i = 0; i <= LogCls::maxLines; ++i)
        log.Print (juce::String (i), true);
    juce::String last;
    EXPECT_EQ (log.GetLogLineCount(), LogCls::maxLines);
    // The numbers 0 to maxLines are printed. The last place holds the open, empty line, so the
    // newest number is one before it.
    EXPECT_TRUE (log.GetLogLine (LogCls::maxLines - 2, last));
    EXPECT_EQ (last, juce::String (LogCls::maxLines));
}

// A host may hand the text to its window's thread, which prints too, and wait for it.
TEST (Log, AHostMayWaitForAThreadThatPrints)
{
    LogCls log;
    printingLog = &log;
    log.outputCB = [] (char* text)
    {
        // Only "a" starts a thread, or "b" would start another one in turn.
        if (*text == 'a')
            std::thread ([] { printingLog->Print ("b", true); }).join();
        takeText (text);
    };
    received.clear();
    log.Print ("a", true);
    // "b" is printed while the callback for "a" still waits, but is delivered after it: the second
    // Print has to return without waiting for its own delivery.
    EXPECT_EQ (received, "a\nb\n");
}
