/*
 * Turns polylines into files and text and reads them back: a line-based text format, DXF and
 * binary STL. One walk over a vertex's numbers feeds both text writers, so both put the axis words
 * first and the arc words after them. Text and STL output is built in memory and handed to
 * replaceFile in one go, while DXF goes through its writer step by step. Loading takes the file
 * line by line and passes each readable vertex on to a polyline. The savers return a count, and 0
 * when writing failed.
 */
#include "core/Axis.h"
#include "core/Files.h"
#include "core/NumberText.h"
#include "core/ReplaceFile.h"
#include "geometry/Delaunay.h"
#include "geometry/DxfWriter.h"
#include "geometry/PolyList.h"

namespace
{
using namespace Kestrovan;

constexpr const char* withoutPosition = ";INVALID";

// Calls write (name, value) for every number of a vertex's line.
template <typename Write>
void forEachNumber (const Vertex& vertex, bool withArc, Write write)
{
    // An axis without a finite value is left out, so a vertex with X alone yields one word.
    for (unsigned axis = 0; axis < 9; ++axis)
        if (std::isfinite (vertex.position.Get (axis)))
            write (std::string (1, axisLetters[axis]), vertex.position.Get (axis));
    if (! withArc || ! vertex.IsArc())
        return;
    write ("R", vertex.dir);
    if (std::isfinite (vertex.centre.X))
        write ("CX", vertex.centre.X);
    if (std::isfinite (vertex.centre.Y))
        write ("CY", vertex.centre.Y);
}

// Coordinates get six decimals, so 1.5 becomes 1.500000, while R is written as a whole number. A
// vertex without any axis value still takes up a line.
void writeLine (std::string& text, const Vertex& vertex, bool withArc)
{
    if (vertex.position.IsAllNaN())
        text += withoutPosition;
    else
        forEachNumber (vertex, withArc,
                       [&text] (const std::string& name, double value) {
                           text +=
                               name + (name == "R" ? std::to_string (int (value)) : juce::String (value, 6).toStdString()) + " ";
                       });
    text += '\n';
}

// What a line of the text format holds; the arc fields follow the axis words.
std::unique_ptr<Vertex> readLine (std::string line)
{
    auto vertex = std::make_unique<Vertex>();
    const auto arc = line.find_first_of ("Rr");
    const auto comment = line.find_first_of (";/");
    // npos is the largest value, so this is false without an R, and true for an R on a line
    // without a comment. An R inside a comment starts no arc.
    if (arc < comment)
    {
        const char* cursor = line.c_str() + arc + 1;
        // The inner limit brings the number into range before the cast to int, the outer one
        // leaves -1, 0 or 1: R5 becomes 2, then 1.
        vertex->dir = juce::jlimit (-1, 1, int (juce::jlimit (-2.0, 2.0, parseDecimal (cursor, &cursor))));
        double* const coordinates[] = {&vertex->centre.X, &vertex->centre.Y};
        for (int i = 0; i < 2; ++i)
        {
            while (*cursor == ' ')
                ++cursor;
            // CX must come before CY, in capitals or small letters. At the end of the string the
            // first test already fails, so cursor[1] is not read beyond it.
            if (std::toupper (cursor[0]) != 'C' || std::toupper (cursor[1]) != "XY"[i])
                return nullptr;
            *coordinates[i] = parseDecimal (cursor + 2, &cursor);
            if (! std::isfinite (*coordinates[i]))
                return nullptr;
        }
        vertex->centre.Z = 0.0;
        // The arc words are cut off so that Parse gets the axis words alone.
        line.resize (arc);
    }

    bool ok = false;
    vertex->position = POSITION::Parse (line, ok);
    return ok ? std::move (vertex) : nullptr;
}

template <typename Add>
int readVertices (const std::string& path, Add add)
{
    FILE* file = openFile (path, "r");
    if (file == nullptr)
        return 0;
    int count = 0;
    char piece[512];
    while (fgets (piece, sizeof (piece), file) != nullptr)
    {
        if (auto vertex = readLine (piece))
        {
            add (vertex.release());
            ++count;
        }
    }
    fclose (file);
    return count;
}

// Copies the value's memory as it lies, so the argument's type sets the number of bytes. Callers
// must pass the exact type the format asks for.
template <typename Value>
void append (std::string& bytes, Value value)
{
    bytes.append (reinterpret_cast<const char*> (&value), sizeof (value));
}

template <typename Polys>
int saveDxf (const std::string& path, const Polys& polys)
{
    DxfWriter writer;
    if (! writer.Open (path))
        return 0;
    writer.WriteHeader();
    int count = 0;
    for (const Poly* poly : polys)
    {
        writer.WritePoly (*poly);
        ++count;
    }
    writer.WriteEnd();
    // A failed Close turns the result into 0, even though all polylines were handed over.
    return writer.Close() ? count : 0;
}
}

namespace Kestrovan
{
int Poly::SaveToFile (const std::string& path) const
{
    std::string text;
    for (auto& v : vertices)
        writeLine (text, *v, true);
    return replaceFile (path, text) ? GetCount() : 0;
}

int Poly::LoadFromFile (const std::string& path)
{
    // The old vertices go before the file is opened, so a failed open does not bring them back.
    Clear();
    return readVertices (path, [this] (Vertex* vertex) { AddVertex (vertex); });
}

int Poly::ToStringArray (juce::StringArray& lines) const
{
    for (auto& v : vertices)
    {
        juce::String line = v->position.IsAllNaN() ? withoutPosition : "";
        forEachNumber (*v, true,
                       [&line] (const std::string& name, double value)
                       {
                           char number[32] = "";
                           if (name == "R")
                               snprintf (number, sizeof (number), "%d", int (value));
                           else
                               formatNumber (number, sizeof (number), value);
                           // A number that formats to nothing takes its letter with it.
                           if (number[0] != 0)
                               line << juce::String (name) << number << " ";
                       });
        lines.add (line);
    }
    return GetCount();
}

juce::String Poly::ToString() const
{
    juce::StringArray lines;
    ToStringArray (lines);
    return lines.joinIntoString ("\n");
}

int Poly::SaveDxf (const std::string& path) const
{
    return saveDxf (path, std::vector<const Poly*>{this});
}

int Poly::SaveStl (const std::string& path, const std::function<bool()>& stop) const
{
    std::vector<DelaunayPointStruct> points;
    VECTOR running;
    for (auto& v : vertices)
    {
        // Carried from vertex to vertex; no point is added until the merged one is valid.
        running = VECTOR::Merge (v->position.GetXYZ(), running);
        if (running.IsValid())
            points.push_back ({float (running.X), float (running.Y), float (running.Z)});
    }
    if (points.size() < 3)
        return 0;

    std::vector<DelaunayTriangleStruct> triangles;
    if (! DelaunayCls().triangulateDelaunay (points, triangles, 1e-5f, stop))
        return 0;

    // Binary STL has an 80-byte header, a 4-byte count and 50 bytes per triangle: 12 for the
    // normal, 36 for the corners, 2 for the attribute. Two triangles make 184 bytes.
    std::string bytes (80, '\0');
    bytes.reserve (84 + triangles.size() * 50);
    append (bytes, uint32_t (triangles.size()));
    for (const auto& t : triangles)
    {
        for (int i = 0; i < 3; ++i)
            append (bytes, 0.0f);
        for (const int corner : {t.a, t.b, t.c})
        {
            const auto& p = points[size_t (corner)];
            append (bytes, p.x);
            append (bytes, p.y);
            append (bytes, p.z);
        }
        append (bytes, uint16_t (0));
    }
    return replaceFile (path, bytes) ? int (triangles.size()) : 0;
}

int PolyList::SaveDxf (const std::string& path) const
{
    // Held until the file is written, because the collected pointers still belong to the list.
    const juce::ScopedReadLock guard (lock);
    std::vector<const Poly*> all;
    for (auto& poly : polys)
        all.push_back (poly.get());
    return saveDxf (path, all);
}

// The vertices of all polylines follow one another without a separator and without arc words, so
// the file keeps neither the division into polylines nor the arcs. The lock covers the building of
// the text, not the writing to disk.
int PolyList::SaveToFile (const std::string& path) const
{
    std::string text;
    int lines = 0;
    {
        const juce::ScopedReadLock guard (lock);
        for (auto& poly : polys)
            for (int i = 0; i < poly->GetCount(); ++i, ++lines)
                writeLine (text, *poly->GetVertex (i), false);
    }
    return replaceFile (path, text) ? lines : 0;
}

int PolyList::LoadFromFile (const std::string& path)
{
    const juce::ScopedWriteLock guard (lock);
    // GetLast locks again inside this write lock, which JUCE allows on the same thread. It makes a
    // polyline if the list has none; otherwise the vertices join the last one.
    return readVertices (path, [this] (Vertex* vertex) { GetLast()->AddVertex (vertex); });
}
}
