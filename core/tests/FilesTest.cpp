/*
 * Tests listing, opening, comparing and counting files, and the checks on names that come from
 * elsewhere. Most tests build their own temporary folder; the last uses fixed system paths and
 * only looks at them. The listing tests compare without regard to order.
 */
#include "core/Files.h"
#include "testsupport/TempFolder.h"

#include <filesystem>
#include <gmock/gmock.h>

using testing::UnorderedElementsAre;

namespace
{
std::vector<std::wstring> items (const Kestrovan::WStringList& list)
{
    std::vector<std::wstring> result;
    for (size_t i = 0; i < list.GetCount(); ++i)
        result.push_back (list.Get (i));
    return result;
}
}

TEST (Files, ListsByNameWithoutHiddenNamesAndLinks)
{
    TempFolder folder;
    const std::string deep = folder.file ("e");
    std::filesystem::create_directories (deep);
    for (const char* name : {"a.txt", ".b.txt", "c.TXT", "\xC3\xA9.txt", "Expr_2.txt", "MyExpr.txt", "e/f.txt"})
        folder.write (name, "");
    std::filesystem::create_symlink (folder.file ("a.txt"), folder.file ("d.txt"));

    // Widens byte by byte, which is right only while the folder's path is ASCII.
    const std::wstring root (folder.path().begin(), folder.path().end());
    Kestrovan::WStringList list;
    listFilesW (list, root + L"/none", false, L"", L"");
    EXPECT_EQ (list.GetCount(), 0u);
    // Without the flag, bare names are expected. The hidden file, the link d.txt, c.TXT with its
    // other case and the file in the subfolder must be absent.
    listFilesW (list, root, false, L".txt", L"");
    EXPECT_THAT (items (list), UnorderedElementsAre (L"a.txt", L"\u00E9.txt", L"Expr_2.txt", L"MyExpr.txt"));
    list.Clear();
    // With the flag, names come with their folder, and the slash at its end must not be doubled.
    // MyExpr.txt shows that the last argument has to match the beginning of a name.
    listFilesW (list, root + L"/", true, L".txt", L"Expr");
    EXPECT_THAT (items (list), UnorderedElementsAre (root + L"/Expr_2.txt"));
    list.Clear();
    listFilesRecursiveW (list, root, L"", L"f");
    EXPECT_THAT (items (list), UnorderedElementsAre (root + L"/e/f.txt"));
}

// The toolkit wrote past the end of such names and lines.
TEST (Files, NamesAndTextsOfOldSystemsBecomeValid)
{
    const TempFolder folder;
    // 0xE0 and 0xE4 each announce two more bytes in UTF-8. Here a space follows the first and
    // nothing the second, so each must become "#".
    const std::string old = "\xE0 la carte, et plus long\xE4";
    const juce::String valid ("# la carte, et plus long#");
    folder.write ("old/" + old, "");
    const auto found = juce::File (folder.file ("old")).findChildFiles (juce::File::findFiles, false);
    ASSERT_EQ (found.size(), 1);
    EXPECT_EQ (found[0].getFileName(), valid);
    // 0xC0 0x80 is an overlong form of the zero character.
    const juce::File zero (folder.write ("zero", " a\xC0\x80 and much more behind it"));
    EXPECT_TRUE (loadText (zero).endsWith (" and much more behind it"))
        << "the toolkit must not take the damaged bytes for the end of the text";
}

TEST (Files, OpensWidePaths)
{
    TempFolder folder;
    folder.write ("\xE2\x82\xAC.txt", "x");
    // The same euro sign as the three bytes above, now as one wide character.
    const std::wstring path = std::wstring (folder.path().begin(), folder.path().end()) + L"/\u20AC.txt";
    EXPECT_TRUE (fileExists (path));
    EXPECT_FALSE (fileExists (path + L"x"));
}

TEST (Files, ComparesAndCounts)
{
    TempFolder folder;
    const auto two = folder.write ("two", "a\nb\n"), three = folder.write ("three", "a\nb\nc\n");
    const auto other = folder.write ("other", "a\nb\nd\n"), big = folder.write ("big", std::string (65537, 'x'));
    EXPECT_EQ (compareTextFiles (three.c_str(), three.c_str()), 0);
    // The result is the first line that differs, counted from 1. A missing third line counts like
    // a different one, and a file that cannot be opened gives -1.
    EXPECT_EQ (compareTextFiles (two.c_str(), three.c_str()), 3);
    EXPECT_EQ (compareTextFiles (other.c_str(), three.c_str()), 3);
    EXPECT_EQ (compareTextFiles (two.c_str(), "/none"), -1);
    uint64_t size;
    EXPECT_TRUE (countFileBytes (big.c_str(), size, true));
    EXPECT_EQ (size, 65537u);
    EXPECT_FALSE (countFileBytes (folder.path().c_str(), size, true));
}

TEST (Files, NamesOfOthersStayInTheirFolder)
{
    const juce::File folder ("/profile");
    EXPECT_EQ (fileInside (folder, "a/b.stl"), juce::File ("/profile/a/b.stl"));
    // The empty name and "." mean the folder itself, "a/../../b" starts inside but climbs out, and
    // "~" can stand for a home folder.
    for (const char* name : {"", ".", "..", "../a", "a/../../b", "/etc/passwd", "~", "~/a", "~aaaaaaaaaaaaaaaaaaaaaaaa/a.stl"})
        EXPECT_EQ (fileInside (folder, name), juce::File()) << name;
    // This is a link to the running program, so links to regular files count as regular. /dev/zero
    // is a device whose content never ends.
    EXPECT_TRUE (isRegularFile (juce::File ("/proc/self/exe")));
    EXPECT_FALSE (isRegularFile (juce::File ("/dev/zero")));
}
