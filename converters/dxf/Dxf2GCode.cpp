#include "converters/dxf/Dxf2GCode.h"

#include "converters/dxf/DxfEntities.h"

#include <istream>

namespace
{
// The library reads only as many corners or values as the file announces, and makes room for all that are announced. Some files
// announce a wrong number, so the library is told how many really follow.
struct Count
{
    std::string_view entity;
    int code; // of the group with the number
    int item; // code of the group that each corner or value has once
};
constexpr Count counts[] = {{"LWPOLYLINE", 90, 10}, {"SPLINE", 72, 40}, {"SPLINE", 73, 10}, {"SPLINE", 74, 11}};

constexpr std::string_view readEntities[] = {"LAYER",   "BLOCK",    "ENDBLK",     "POINT",  "LINE",   "ARC",    "CIRCLE",
                                             "ELLIPSE", "POLYLINE", "LWPOLYLINE", "VERTEX", "SPLINE", "INSERT", "SEQEND"};

std::string_view trimmed (std::string_view text)
{
    const auto isBlank = [] (char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; };
    while (! text.empty() && isBlank (text.back()))
        text.remove_suffix (1);
    while (! text.empty() && isBlank (text.front()))
        text.remove_prefix (1);
    return text;
}

// A part of the file as a stream.
class Window : private std::streambuf, public std::istream
{
public:
    Window() : std::istream (this) {}
    void Show (char* from, char* to)
    {
        setg (from, from, to);
        clear();
    }
};
}

bool Dxf2GCode::Read()
{
    std::string text;
    if (! ReadSource (text))
        return false;

    DL_Dxf library;
    DxfEntities entities (shapes, library, curveTolerance);
    Window window;
    std::string_view entity;
    bool isRead = false;
    char *const begin = text.data(), *const end = begin + text.size();
    const auto behindLine = [end] (char* from)
    {
        auto* feed = static_cast<char*> (std::memchr (from, '\n', size_t (end - from)));
        return feed != nullptr ? feed + 1 : end;
    };
    const auto codeOf = [] (const char* group) { return int (std::strtol (group, nullptr, 10)); };
    const auto countUpToNextEntity = [&] (char* group, int code)
    {
        int count = 0;
        for (; group < end && codeOf (group) != 0; group = behindLine (behindLine (group)))
            count += codeOf (group) == code;
        return count;
    };

    int groups = 0;
    for (char* group = begin; group < end; ++groups)
    {
        constexpr int groupsBetweenReports = 4096;
        if (groups % groupsBetweenReports == 0 && ! Progress (double (group - begin) / double (text.size())))
            return false;

        char* const value = behindLine (group);
        char* const next = behindLine (value);
        const int code = codeOf (group);
        if (code == 0)
        {
            entity = trimmed ({value, size_t (next - value)});
            isRead = std::find (std::begin (readEntities), std::end (readEntities), entity) != std::end (readEntities);
        }
        if (code == 0 || isRead)
        {
            window.Show (group, next);
            std::string counted;
            for (const auto& count : counts)
                if (code == count.code && entity == count.entity)
                {
                    counted = std::to_string (code) + "\n" + std::to_string (countUpToNextEntity (next, count.item)) + "\n";
                    window.Show (counted.data(), counted.data() + counted.size());
                }
            library.readDxfGroups (window, &entities);
        }
        group = next;
    }
    return entities.End() && ! IsAborted();
}
