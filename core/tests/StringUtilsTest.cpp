#include "core/StringUtils.h"
#include "core/StringList.h"

#include <gmock/gmock.h>
#include <sstream>

using testing::ElementsAre;

TEST (StringUtils, ComparesWhateverTheCase)
{
    EXPECT_EQ (compareNoCase ("Abc", "aBC"), 0);
    EXPECT_EQ (compareNoCase ("abc", "abd"), 3);
    EXPECT_EQ (compareNoCase ("abc", "ab"), -1);
    EXPECT_EQ (compareNoCaseN ("abcdef", "ABCxyz", 3), 0);
    EXPECT_EQ (compareNoCaseN ("abcdef", "ABCxyz", 7), -1);
    EXPECT_EQ (strncmpNoCase ("G01", "g01x", 3), 0);
    EXPECT_LT (strncmpNoCase ("G1", "G10", 3), 0);
    EXPECT_TRUE (startsWith ("abc", "") && ! startsWith ("ab", "abc") && endsWith ("abc", "bc") && ! endsWith ("c", "bc"));
}

TEST (StringUtils, TrimsReplacesAndPads)
{
    std::string text = " \t\v\n ";
    trim (text);
    EXPECT_EQ (text, "");
    text = "QqqA";
    trimLeftChar (text, 'q');
    EXPECT_EQ (text, "A");
    EXPECT_EQ (trimRightCharCopy ("100.00", '0'), "100.");
    text = "aaa";
    EXPECT_EQ (replaceAll (text, "a", "aa"), 3);
    EXPECT_EQ (text, "aaaaaa");
    EXPECT_EQ (replaceAll (text, "", "x"), 0);
    EXPECT_EQ (padLeftCopy ("7", 3, '0'), "007");
    EXPECT_EQ (padLeftCopy ("1234", 3, '0'), "1234");
}

TEST (StringUtils, Splits)
{
    std::vector<std::string> pieces;
    EXPECT_EQ (splitString ("a|b||", '|', pieces, false), 4);
    EXPECT_THAT (pieces, ElementsAre ("a", "b", "", ""));
    pieces.clear();
    EXPECT_EQ (splitString ("a| b |\tx\r|", '|', pieces, true), 3);
    EXPECT_THAT (pieces, ElementsAre ("a", " b ", "x"));
    EXPECT_EQ (splitString ("", '|', pieces, true), 0);
    EXPECT_EQ (splitString ("", '|', pieces, false), 1);
}

TEST (StringUtils, Tokens)
{
    char plain[] = "a,,b";
    char* cursor = plain;
    EXPECT_STREQ (nextToken (&cursor, ","), "a");
    EXPECT_STREQ (nextToken (&cursor, ","), "");
    EXPECT_STREQ (nextToken (&cursor, ","), "b");
    EXPECT_EQ (nextToken (&cursor, ","), nullptr);

    char quoted[] = "1 \"a b\" 3";
    cursor = quoted;
    EXPECT_STREQ (nextTokenQuoted (&cursor, ' ', "\""), "1");
    EXPECT_STREQ (nextTokenQuoted (&cursor, ' ', "\""), "\"a b\"");
    EXPECT_STREQ (nextTokenQuoted (&cursor, ' ', "\""), "3");
    EXPECT_EQ (nextTokenQuoted (&cursor, ' ', "\""), nullptr);
}

TEST (StringUtils, LexerSteps)
{
    std::string text = " 'x' + 1", out;
    EXPECT_TRUE (consumeQuotedString (text, out));
    EXPECT_TRUE (out == "x" && text == " + 1");
    text = "``b";
    out.clear();
    EXPECT_TRUE (consumeQuotedString (text, out) && out.empty() && text == "b");
    for (const char* open : {"'x", "'", "", "x'"})
        EXPECT_FALSE (consumeQuotedString (text = open, out)) << open;

    text = " _hw_x|2+1";
    EXPECT_TRUE (consumeIdentifier (text, out) && out == "_hw_x|2" && text == "+1");
    text = ".x.y";
    EXPECT_TRUE (consumeIdentifier (text, out) && out == ".x" && text == ".y");
    EXPECT_FALSE (consumeIdentifier (text = "5a", out));
}

TEST (StringUtils, PrintfKeepsToItsRoom)
{
    char buffer[8] = "";
    char* cursor = buffer;
    EXPECT_EQ (appendPrintf (&cursor, 8, "%s", "abc"), 3);
    EXPECT_LT (appendPrintf (&cursor, 5, "%s", "defgh"), 0);
    EXPECT_STREQ (buffer, "abc");
    EXPECT_EQ (cursor, buffer + 3);
}

TEST (StringList, LinesOfTextsAndStreams)
{
    Kestrovan::StringList list ("a\n\n  x  \r\nb\r\n");
    ASSERT_EQ (list.GetCount(), 3u);
    EXPECT_EQ (list.GetRef (1), "  x  ");
    EXPECT_EQ (list.Get (3), "");
    list.RemoveAt (3);
    list.RemoveAt (1);
    std::istringstream in ("  c \t\r\n \n");
    list.LoadFromStream (in);
    list.Sort (true);
    std::string item, all;
    for (auto cursor = list.Begin(); list.Next (cursor, item);)
        all += item + "|";
    EXPECT_EQ (all, "b|a|  c|");
    EXPECT_EQ (list.Assign (list), 3u);
}
