/*
 * Checks the lookup of texts and the reading of language files from a folder. Without a
 * translation a text is shortened to what follows its last single slash. With a file loaded, its
 * entries, font and writing direction apply until the next load replaces them.
 */
#include "app/core/Language.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>

TEST (Language, TextsWithoutTranslation)
{
    const TempFolder folder;
    LanguageCls language{juce::File (folder.path())};
    EXPECT_EQ (language.Translate ("File/Recent Files/Recent 1"), "Recent 1");
    // A double slash stands for a slash in the text and doesn't separate.
    EXPECT_EQ (language.Translate ("Open//Save"), "Open/Save");
    EXPECT_EQ (language.Translate ("OK"), "OK");
    EXPECT_EQ (language.Translate (""), "");
}

TEST (Language, LoadsAndSwitches)
{
    const TempFolder folder;
    folder.write ("de.txt",
                  "; comment\r\n(name,Deutsch)\n(font,Sans)\n@@Machine=Maschine\nOK=Gut\nOK=In Ordnung\na=b=c\n\"x=y\"=z\n");
    folder.write ("en.txt", "(NAME,English)\n");
    folder.write ("none.txt", "OK=Hm\n(name,None)\n");
    folder.write ("rtl.txt", "(name,Rtl)\nOK=abc\n(dir,RTL)\nNo=abc\n");
    LanguageCls language{juce::File (folder.path())};
    juce::String font;
    language.onFont = [&] (const juce::String& name) { font = name; };

    language.GetLanguageList();
    // none.txt isn't counted: its name line comes after a text.
    EXPECT_EQ (language.GetLanguageCount(), 3);
    EXPECT_EQ (language.GetLanguage (0)->file, "en.txt");

    EXPECT_TRUE (language.Load ("de.txt"));
    EXPECT_EQ (language.GetDisplayName(), "Deutsch");
    EXPECT_EQ (font, "Sans");
    EXPECT_EQ (language.Translate ("Machine"), "Maschine");
    // The later of two entries for the same text wins.
    EXPECT_EQ (language.Translate ("OK"), "In Ordnung");
    EXPECT_EQ (language.Translate ("\"x=y\""), "z");
    // The line a=b=c has two equals signs and is ignored. A text that contains one needs quotes,
    // as "x=y" does.
    EXPECT_EQ (language.Translate ("a"), "a");

    EXPECT_TRUE (language.Load ("rtl.txt"));
    // The direction counts from its line on: this entry stands before it and stays, while "No"
    // after it is reversed.
    EXPECT_EQ (language.Translate ("OK"), "abc");
    EXPECT_EQ (language.Translate ("No"), "cba");
    EXPECT_EQ (language.Translate ("Yes"), "seY");

    folder.write ("damaged.txt", "OK=Gut" + std::string (3, '\0') + "\nNo=Nein\n");
    EXPECT_TRUE (language.Load ("damaged.txt"));
    // The line with zero bytes is dropped and the next one still counts. It isn't "KO" either, so
    // the direction of the file before is gone.
    EXPECT_EQ (language.Translate ("OK"), "OK");
    EXPECT_EQ (language.Translate ("No"), "Nein");

    EXPECT_FALSE (language.Load ("missing.txt"));
    EXPECT_EQ (language.Translate ("OK"), "OK");
}
