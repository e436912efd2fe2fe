/*
 * Checks UTF-8 coding first by the single character, then in whole texts for std::string, wide
 * strings, fixed buffers and juce::String. The character tests look at the returned byte count,
 * the value and the error codes -1 and -2, and a sweep decodes again what it has encoded. The text
 * tests show what a caller gets when a character can't be carried over: a mark takes its place and
 * the rest of the text follows.
 */
#include "core/TextConvert.h"

#include <gtest/gtest.h>

namespace
{
// Claims 8 available bytes even for shorter literals. The zero that ends c_str() is no
// continuation byte, so a sequence cut short, such as E2 82, gives -1 here and not -2.
int decode (const std::string& bytes, int32_t& codePoint, int available = 8)
{
    return decodeUtf8Char (nullptr, &codePoint, reinterpret_cast<const unsigned char*> (bytes.c_str()), available);
}
}

TEST (Utf8, Decodes)
{
    const struct
    {
        const char* bytes;
        int result;
        int32_t codePoint;
        // clang-format off
    } cases[] = {
        { "A", 1, 0x41 },          { "\xC3\xA9", 2, 0xE9 },         { "\xC3\x41", -1, 0 },
        { "\xC0\x80", -1, 0 },     { "\xC1\xBF", -1, 0 },           { "\xE0\x80\x80", -1, 0 },
        { "\xE0\xA0\x80", 3, 0x800 }, { "\xED\xA0\x80", 3, 0xD800 }, { "\xF4\x90\x80\x80", 4, 0x110000 },
        { "\xF0\x8F\xBF\xBF", -1, 0 }, { "\xF8\x88\x80\x80\x80", 5, 0x200000 }, { "\xF8\x87\xBF\xBF\xBF", -1, 0 },
        { "\xFC\x84\x80\x80\x80\x80", 6, 0x4000000 }, { "\xFD\xBF\xBF\xBF\xBF\xBF", 6, 0x7FFFFFFF },
        { "\xFE", -1, 0 },         { "\xFF", -1, 0 },               { "\x80", -1, 0 },   { "\xE2\x82", -1, 0 },
    };
    // clang-format on
    for (const auto& c : cases)
    {
        // The failing cases expect 0 as well, so a decoder that writes a value before it gives up
        // is caught.
        int32_t codePoint = 0;
        EXPECT_EQ (decode (c.bytes, codePoint), c.result) << c.bytes;
        EXPECT_EQ (codePoint, c.codePoint) << c.bytes;
    }
    int32_t codePoint;
    // C3 announces two bytes and one is available: -2 means too little room or input, -1
    // malformed.
    EXPECT_EQ (decode ("\xC3", codePoint, 1), -2);
}

TEST (Utf8, EncodesWhatItDecodes)
{
    // The step grows with the value: it is 1 up to 96 and 11 at 970, so small values are all tried
    // and large ones thinned out.
    for (uint64_t value = 1; value < 0x80000000u; value += 1 + value / 97)
    {
        // One byte more than the encoder may use, so a zero is left to end the text that decode()
        // builds from it.
        unsigned char bytes[9] = {};
        const int length = encodeUtf8Char (nullptr, bytes, uint32_t (value), 8);
        int32_t codePoint;
        ASSERT_EQ (decode (reinterpret_cast<char*> (bytes), codePoint), length);
        ASSERT_EQ (uint32_t (codePoint), value);
    }
    unsigned char bytes[2] = {7, 7};
    // A value that is too big is refused before the room is looked at: even with no room the
    // answer is -1.
    EXPECT_EQ (encodeUtf8Char (nullptr, bytes, 0x80000000u, 0), -1);
    EXPECT_EQ (encodeUtf8Char (nullptr, bytes, 0xE9, 1), -2);
    EXPECT_EQ (encodeUtf8Char (nullptr, bytes, 0x41, 0), -2);
    EXPECT_EQ (bytes[0], 7);
}

TEST (TextConvert, LostCharactersLeaveAMark)
{
    EXPECT_EQ (utf8ToWide ("A\xC3\xA9"
                           "B"),
               L"A\u00E9B");
    EXPECT_EQ (utf8ToWide ("A\xFF"
                           "B"),
               L"A#B");
    EXPECT_EQ (utf8ToWide ("x\xE2"), L"x#");
    // The length of the std::string counts, so a zero inside doesn't end the text.
    EXPECT_EQ (utf8ToWide (std::string ("a\0b", 3)).size(), 3u);
    EXPECT_EQ (wideToUtf8 (L"\u20AC"), "\xE2\x82\xAC");
    EXPECT_EQ (wideToUtf8Direct ({wchar_t (0x80000000u), L'x'}), "#x");

    char buffer[3];
    EXPECT_EQ (wideToUtf8Buffer (L"ABC", buffer, 3), 2);
    EXPECT_STREQ (buffer, "AB");
    // The euro sign takes three bytes and only two are free beside the closing zero. What doesn't
    // fit is marked "~", what can't be read "#".
    EXPECT_EQ (wideToUtf8Buffer (L"\u20AC", buffer, 3), 1);
    EXPECT_STREQ (buffer, "~");
    wchar_t wide[3];
    EXPECT_EQ (utf8ToWideBuffer ("\xFF"
                                 "bc",
                                 wide, 3),
               2);
    EXPECT_EQ (std::wstring (wide), L"#b");
}

TEST (TextConvert, ToolkitTexts)
{
    EXPECT_EQ (juceStringFromUtf8 ("ABC", 2), "AB");
    // Here the text does end at the first zero, though three bytes were given.
    EXPECT_EQ (juceStringFromUtf8 ("A\0B", 3), "A");
    EXPECT_EQ (juceStringFromStdString ("\xFFx"), "#x");
    EXPECT_EQ (juceStringFromStdString ("\xF9\x80\x80\x80\x80x"), "#x"); // no letter of the toolkit's
    const juce::String word = juceStringFromStdString ("Gr\xC3\xB6\xC3\x9F"
                                                       "e");
    EXPECT_EQ (word.length(), 5);
    // Three letters of one byte and two of two bytes: 3 + 2 * 2 = 7.
    EXPECT_EQ (juceStringToStdString (word).size(), 7u);
    EXPECT_EQ (juceStringToStdString (reverseUtf8String (word)), "e\xC3\x9F\xC3\xB6rG");
    char buffer[4];
    EXPECT_EQ (copyJuceStringToBuffer ("ABCDE", buffer, 4), 3);
    EXPECT_STREQ (buffer, "ABC");
}
