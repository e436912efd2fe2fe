/*
 * Makes a uniquely named folder, writes and reads files in it as plain bytes, and deletes it with
 * everything inside when the object goes.
 */
#include "testsupport/TempFolder.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>

TempFolder::TempFolder()
{
    // mkdtemp replaces the six X in place, so the string holds the real name only after the call.
    std::string pattern = (std::filesystem::temp_directory_path() / "xelto-test-XXXXXX").string();
    if (mkdtemp (pattern.data()) == nullptr)
        throw std::runtime_error ("no temporary folder");
    folder = pattern;
}

TempFolder::~TempFolder()
{
    // Takes the error instead of an exception, which must not leave a destructor.
    std::error_code ignored;
    std::filesystem::remove_all (folder, ignored);
}

std::string TempFolder::write (const std::string& name, const std::string& content) const
{
    const std::filesystem::path target = std::filesystem::path (folder) / name;
    std::filesystem::create_directories (target.parent_path());
    std::ofstream (target, std::ios::binary) << content;
    return target.string();
}

std::string TempFolder::read (const std::string& fullPath)
{
    std::ifstream in (fullPath, std::ios::binary);
    std::ostringstream text;
    text << in.rdbuf();
    return text.str();
}
