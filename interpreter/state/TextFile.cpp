#include "interpreter/state/TextFile.h"

#include "core/Files.h"
#include "core/NumberText.h"
#include "core/ReplaceFile.h"
#include "core/TextConvert.h"

#include <cerrno>

namespace Interpreter::TextFile
{

bool readLine (FILE* file, std::string& line)
{
    line.clear();
    // By length: a damaged file may hold zeros, which end no line.
    char* text = nullptr;
    size_t room = 0;
    const auto length = getline (&text, &room, file);
    if (length > 0)
        line.assign (text, size_t (length));
    free (text);
    if (line.empty())
        return false;
    while (! line.empty() && (line.back() == '\n' || line.back() == '\r'))
        line.pop_back();
    return true;
}

FILE* openForReading (const std::wstring& path, bool& missing)
{
    errno = 0;
    FILE* file = openFile (path, "r");
    missing = file == nullptr && errno == ENOENT;
    return file;
}

std::string numberText (double value)
{
    char text[400];
    return formatNumber (text, sizeof text, value) > 0 ? text : "0.0";
}

bool save (const std::wstring& path, const std::string& content, std::string* error)
{
    return replaceFile (wideToUtf8 (path), content, error);
}

void addSkipped (std::string* skippedLines, std::string line)
{
    std::replace (line.begin(), line.end(), '\0', '?');
    if (skippedLines != nullptr && ! line.empty())
        *skippedLines += line + "\n";
}

} // namespace Interpreter::TextFile
