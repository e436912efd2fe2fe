#include "geometry/MeshFiles.h"

#include "core/Files.h"

#include <fstream>

namespace
{
const juce::Result notOpened = juce::Result::fail ("Input file is not a valid"), stopped = juce::Result::fail ("Stopped");

bool isStopped (const StopCheck& stop)
{
    return stop != nullptr && stop();
}

// ---- STL: 80 bytes, the number of facets, 50 bytes for each: normal, three corners, two bytes without meaning ----

constexpr size_t headerSize = 80, facetSize = 50;

juce::Result invalidStl (const juce::String& missing)
{
    return juce::Result::fail ("Input file is not a valid STL file" + (missing.isEmpty() ? "" : " (missing " + missing + ")"));
}

// The error for a file that ends inside a facet: names the first value that is missing.
juce::Result cutFacet (size_t bytes)
{
    const auto value = bytes / sizeof (float);
    if (value >= 12)
        return invalidStl ("attribute byte count");
    return invalidStl (juce::String (value < 3 ? "normal " : "vertex ") + "xyz"[value % 3] + "-coordinate");
}

MeshTriangleStruct readFacet (const char* data)
{
    float values[12];
    memcpy (values, data, sizeof values);
    const auto vector = [&values] (int i) { return VECTOR (values[i], values[i + 1], values[i + 2]); };
    MeshTriangleStruct triangle{{vector (3), vector (6), vector (9)}, vector (0)};
    // Some programs leave the normals out.
    if (! triangle.normal.IsValid() || triangle.normal.Length() == 0)
        triangle.normal = GetTriangleNormal (triangle.corners[0], triangle.corners[1], triangle.corners[2]);
    return triangle;
}
}

VECTOR GetTriangleNormal (const VECTOR& a, const VECTOR& b, const VECTOR& c)
{
    return VECTOR::Cross (b - a, c - a).Normalized (1);
}

juce::Result ReadStlFile (const juce::String& path, MeshTriangles& triangles, const StopCheck& stop)
{
    const std::unique_ptr<FILE, int (*) (FILE*)> file (openFile (path, "rb"), fclose);
    if (file == nullptr)
        return notOpened;
    char header[headerSize];
    uint32_t count = 0;
    if (fread (header, 1, headerSize, file.get()) != headerSize)
        return invalidStl ({});
    if (fread (&count, sizeof count, 1, file.get()) != 1)
        return invalidStl ("number of facets");

    size_t left = juce::ByteOrder::swapIfBigEndian (count);
    triangles.reserve (triangles.size() + std::min (left, size_t (juce::File (path).getSize()) / facetSize));
    constexpr size_t facetsAtOnce = 1024;
    std::vector<char> block (facetsAtOnce * facetSize);
    while (left > 0)
    {
        if (isStopped (stop))
            return stopped;
        const size_t wanted = std::min (left, facetsAtOnce), bytes = fread (block.data(), 1, wanted * facetSize, file.get());
        for (size_t facet = 0; facet < bytes / facetSize; ++facet)
            triangles.push_back (readFacet (&block[facet * facetSize]));
        if (bytes < wanted * facetSize)
            return cutFacet (bytes % facetSize);
        left -= wanted;
    }
    return juce::Result::ok();
}

// ---- OFF: words ----

juce::Result ReadOffFile (const juce::String& path, MeshTriangles& triangles, const StopCheck& stop)
{
    const auto invalid = juce::Result::fail ("Input file is not a valid OFF file");
    std::ifstream file (path.toStdString());
    file.imbue (std::locale::classic());
    if (! file.is_open())
        return notOpened;

    std::string word;
    int64_t vertexCount = 0, faceCount = 0, edgeCount = 0;
    if (! (file >> word >> vertexCount >> faceCount >> edgeCount) || word != "OFF")
        return invalid;

    constexpr int64_t stopInterval = 1024;
    std::vector<VECTOR> vertices;
    for (int64_t i = 0; i < vertexCount; ++i)
    {
        VECTOR vertex;
        if (! (file >> vertex.X >> vertex.Y >> vertex.Z))
            return invalid;
        vertices.push_back (vertex);
        if (i % stopInterval == 0 && isStopped (stop))
            return stopped;
    }
    for (int64_t i = 0; i < faceCount; ++i)
    {
        int64_t corners = 0, index[3] = {};
        if (! (file >> corners >> index[0] >> index[1] >> index[2]) || corners != 3)
            return invalid;
        MeshTriangleStruct triangle;
        for (size_t corner = 0; corner < 3; ++corner)
        {
            if (index[corner] < 0 || index[corner] >= int64_t (vertices.size()))
                return invalid;
            triangle.corners[corner] = vertices[size_t (index[corner])];
        }
        triangle.normal = GetTriangleNormal (triangle.corners[0], triangle.corners[1], triangle.corners[2]);
        triangles.push_back (triangle);
        if (i % stopInterval == 0 && isStopped (stop))
            return stopped;
    }
    return juce::Result::ok();
}
