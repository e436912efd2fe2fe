/*
 * Makes a sample teapot from four formulas. GetText samples each surface on a grid of u and v and
 * writes it as OBJ text; the constructor has ObjModelCls read that text back and builds one mesh
 * for each shape found, which Draw then shows.
 */
#include "view3d/model/Teapot.h"

#include "geometry/ObjModel.h"

namespace
{
// Each surface is a grid over u and v, from 0 to 1.
using Surface = VECTOR (*) (double u, double v);

// A flattened ball: u goes once around Z, v climbs from the lower pole at Z -0.75 to the upper one
// at 0.75.
VECTOR pot (double u, double v)
{
    const double angle = 2 * pi * u, height = pi * (v - 0.5);
    return {std::cos (height) * std::cos (angle), std::cos (height) * std::sin (angle), 0.75 * std::sin (height)};
}

VECTOR knob (double u, double v)
{
    // The small copy reaches from Z 0.7375 to 0.9625, so its lower end sinks into the pot's top at
    // 0.75.
    return pot (u, v) * 0.15 + VECTOR (0, 0, 0.85);
}

// A tube around a curve in the plane of X and Z
VECTOR tube (double u, double radius, double x, double z, double direction)
{
    // The minus sign sets the sense of rotation so that normalOf, which crosses the u way with the
    // v way, points out of the tube.
    const double angle = -2 * pi * u, out = radius * std::cos (angle);
    return {x - out * std::sin (direction), radius * std::sin (angle), z + out * std::cos (direction)};
}

VECTOR spout (double u, double v)
{
    // X grows by 0.75 and Z by 1.5 * v for each unit of v, a slope of 2 * v, hence the atan. The
    // radius shrinks from 0.22 to 0.1.
    return tube (u, 0.22 - 0.12 * v, 0.8 + 0.75 * v, -0.15 + 0.75 * v * v, std::atan (2 * v));
}

VECTOR handle (double u, double v)
{
    // Half an ellipse, from (-0.8, 0.4) through (-1.4, 0) to (-0.8, -0.4) in X and Z.
    const double angle = pi * (0.5 + v);
    return tube (u, 0.07, -0.8 + 0.6 * std::cos (angle), 0.4 * std::sin (angle), angle + pi / 2);
}

VECTOR normalOf (Surface surface, double u, double v)
{
    constexpr double step = 1e-3;
    const double middle = juce::jlimit (step, 1 - step, v); // the poles have none of their own
    // Differences across the point in both ways; u needs no limit, as every surface repeats after
    // a full turn.
    const auto along = [&] (double du, double dv) { return surface (u + du, middle + dv) - surface (u - du, middle - dv); };
    return VECTOR::Cross (along (step, 0), along (0, step)).Normalized (1);
}
}

juce::String TeapotMeshCls::GetText()
{
    constexpr int columns = 16, rows = 10;
    juce::MemoryOutputStream text;
    text << "# A teapot\ng teapot\n";
    int first = 1;
    for (const Surface surface : {pot, knob, spout, handle})
    {
        for (int row = 0; row <= rows; ++row)
            for (int column = 0; column <= columns; ++column)
            {
                const double u = double (column) / columns, v = double (row) / rows;
                const auto write = [&text] (const char* word, const VECTOR& p) {
                    text << word << " " << juce::String (p.X, 5) << " " << juce::String (p.Y, 5) << " " << juce::String (p.Z, 5)
                         << "\n";
                };
                write ("v", surface (u, v));
                write ("vn", normalOf (surface, u, v));
                text << "vt " << juce::String (u, 5) << " " << juce::String (v, 5) << "\n";
            }
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column)
            {
                // OBJ counts from 1, with 17 points to a row: the first face is 1, 2, 19, 18.
                const int corner = first + row * (columns + 1) + column, above = corner + columns + 1;
                text << "f";
                for (const int index : {corner, corner + 1, above + 1, above})
                    text << " " << index << "/" << index << "/" << index;
                text << "\n";
            }
        // Indices run on through all surfaces: 11 * 17 = 187 points each, so the second begins at
        // 188.
        first += (rows + 1) * (columns + 1);
    }
    text << "g\n";
    return text.toString();
}

TeapotMeshCls::TeapotMeshCls (juce::Colour colour, float scale)
{
    ObjModelCls model;
    model.LoadText (GetText());
    for (const auto& shape : model.GetShapes())
    {
        SolidMesh mesh;
        mesh.indices = shape.indices;
        for (size_t i = 0; i < shape.positions.size(); ++i)
        {
            const auto& p = shape.positions[i];
            const auto n = i < shape.normals.size() ? shape.normals[i] : std::array<float, 3>{0.5f, 0.5f, 0.5f};
            mesh.vertices.push_back ({{p[0] * scale, p[1] * scale, p[2] * scale}, {n[0], n[1], n[2]}});
        }
        meshes.emplace_back().BuildSolid (colour, mesh);
    }
}

void TeapotMeshCls::Draw() const
{
    for (const auto& mesh : meshes)
        mesh.Draw();
}
