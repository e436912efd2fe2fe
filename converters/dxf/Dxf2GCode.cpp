#include "converters/dxf/Dxf2GCode.h"

#include "converters/dxf/DxfEntities.h"

#include <istream>

namespace
{
// The library makes room for all items of an entity as soon as the file tells their count. A count is believed only if the rest
// of the file has so many bytes for each item.
struct Count
{
    std::string_view entity;
    int code;
    int bytesPerItem;
};
constexpr Count counts[] = {{"LWPOLYLINE", 90, 10}, {"SPLINE", 72, 5}, {"SPLINE", 73, 10}, {"SPLINE", 74, 10}};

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
        const auto* feed = static_cast<char*> (std::memchr (from, '\n', size_t (end - from)));
        return feed != nullptr ? from + (feed - from) + 1 : end;
    };

    int groups = 0;
    for (char* group = begin; group < end; ++groups)
    {
        constexpr int groupsBetweenReports = 4096;
        if (groups % groupsBetweenReports == 0 && ! Progress (double (group - begin) / double (text.size())))
            return false;

        char* const value = behindLine (group);
        char* const next = behindLine (value);
        const int code = int (std::strtol (group, nullptr, 10));
        if (code == 0)
        {
            entity = trimmed ({value, size_t (next - value)});
            isRead = std::find (std::begin (readEntities), std::end (readEntities), entity) != std::end (readEntities);
        }
        for (const auto& count : counts)
            if (code == count.code && entity == count.entity &&
                std::strtol (value, nullptr, 10) > (end - next) / count.bytesPerItem + 1)
                return false; // more than the file can hold
        if (code == 0 || isRead)
        {
            window.Show (group, next);
            library.readDxfGroups (window, &entities);
        }
        group = next;
    }
    return entities.End() && ! IsAborted();
}
