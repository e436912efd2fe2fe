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
    char piece[512];
    while (fgets (piece, sizeof piece, file) != nullptr)
    {
        line += piece;
        if (line.back() == '\n')
            break;
    }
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

void addSkipped (std::string* skippedLines, const std::string& line)
{
    if (skippedLines != nullptr && ! line.empty())
        *skippedLines += line + "\n";
}

} // namespace Interpreter::TextFile
