/*
 * Computes the triangles of simple bodies and holds them, in one colour, as buffers ready to draw.
 * Revolutions, spheres and boxes come out directly as a SolidMesh, whose vertices carry their
 * normals. Cylinders and slots first come out as a PrimitiveMeshStruct with shared corners, and
 * BuildMeshFromIndexed and BuildMeshFromTriangles then turn them into a SolidMesh with flat faces.
 * The Build functions only compute. ShapeMeshStruct hands each finished mesh to GLBufferStruct,
 * replaces its old buffers on each build and sets its own lighting and fill mode when it draws.
 */
#include "view3d/shapes/Solids.h"

using namespace juce::gl;

namespace
{
constexpr float twoPi = juce::MathConstants<float>::twoPi;

// The direction across the axis at an angle, and the axis itself.
VECTOR radialDirection (int axis, double angle)
{
    // For all three axes the angle grows clockwise as seen from the positive end of the axis: from
    // Z to Y, from X to Z and from Y to X. BuildRevolutionMesh relies on this, as one order of
    // indices then faces outward about any of them.
    const double s = std::sin (angle), c = std::cos (angle);
    return axis == 0 ? VECTOR (0.0, s, c) : axis == 1 ? VECTOR (c, 0.0, s) : VECTOR (s, c, 0.0);
}

NormalVertexStruct vertexAt (const VECTOR& p, const VECTOR& n)
{
    const auto f = [] (double v) { return static_cast<float> (v); };
    return {{f (p.X), f (p.Y), f (p.Z)}, {f (n.X), f (n.Y), f (n.Z)}};
}
}

VECTOR axisDirection (int axis)
{
    return {axis == 0 ? 1.0 : 0.0, axis == 1 ? 1.0 : 0.0, axis == 2 ? 1.0 : 0.0};
}

SolidMesh BuildRevolutionMesh (const VECTOR& origin, int axis, RevolutionPart part, int segments, float height, float radius1,
                               float radius2)
{
    SolidMesh mesh;
    const auto along = axisDirection (axis);
    // The value of the part is the sign of the cap's normal: -1 points against the axis, 1 along
    // it. Reordering or renumbering RevolutionPart would turn the lighting of the caps round.
    const auto flat = along * static_cast<double> (part);
    const auto top = origin + along * height;
    for (int i = 0; i < segments; ++i)
    {
        const auto out = radialDirection (axis, static_cast<double> (twoPi) * i / segments);
        const bool cap = height == 0;
        mesh.vertices.push_back (vertexAt (top + out * radius2, cap ? flat : radius2 > 0 ? out : -along));
        mesh.vertices.push_back (vertexAt (origin + out * radius1, cap ? flat : radius1 > 0 ? out : along));

        // Each segment adds two vertices, the far one at an even index and the near one after it.
        // The last segment goes back to the first pair instead of repeating it: of 4 segments, the
        // one with i = 3 joins vertices 6 and 7 to 0 and 1.
        const auto far = static_cast<uint32_t> (2 * i), nextFar = i + 1 < segments ? far + 2 : 0;
        for (const uint32_t index : {far, nextFar, far + 1, nextFar, nextFar + 1, far + 1})
            mesh.indices.push_back (index);
    }
    return mesh;
}

SolidMesh BuildSphereMesh (const VECTOR& centre, int stacks, int slices, float radius)
{
    SolidMesh mesh;
    // Both counts are divisors below, so a mesh without stacks or slices stays empty.
    if (stacks < 1 || slices < 1)
        return mesh;
    // Rows run from the pole at +Z down to the one at -Z. Each has one point more than there are
    // slices: the last lies where the first does, so the index arithmetic needs no wrap at the
    // seam.
    for (int i = 0; i <= stacks; ++i)
    {
        const double phi = juce::MathConstants<double>::pi * (0.5 - static_cast<double> (i) / stacks);
        for (int j = 0; j <= slices; ++j)
        {
            const double theta = static_cast<double> (twoPi) * j / slices;
            const VECTOR out (std::cos (phi) * std::cos (theta), std::cos (phi) * std::sin (theta), std::sin (phi));
            mesh.vertices.push_back (vertexAt (centre + out * radius, out));
        }
    }
    for (int i = 0; i < stacks; ++i)
        for (int j = 0; j < slices; ++j)
        {
            // k1 is a point of the upper row and k2 the one right below it. With 18 slices a row
            // has 19 points, so i = 1, j = 2 gives k1 = 21 and k2 = 40.
            const auto k1 = static_cast<uint32_t> (i * (slices + 1) + j), k2 = k1 + static_cast<uint32_t> (slices) + 1;
            // All points of the first row lie on one pole and those of the last row on the other.
            // There one triangle of each square would have no area, so it is left out.
            if (i != 0)
                mesh.indices.insert (mesh.indices.end(), {k1, k2, k1 + 1});
            if (i != stacks - 1)
                mesh.indices.insert (mesh.indices.end(), {k1 + 1, k2, k2 + 1});
        }
    return mesh;
}

SolidMesh BuildBoxMesh (const VECTOR& a, const VECTOR& b)
{
    // The two corners may come in either order. Sorting each coordinate keeps the faces below
    // turned outward even for a negative length.
    const auto [x0, x1] = std::minmax (a.X, b.X);
    const auto [y0, y1] = std::minmax (a.Y, b.Y);
    const auto [z0, z1] = std::minmax (a.Z, b.Z);
    struct Face
    {
        VECTOR normal;
        VECTOR corners[4];
        uint32_t indices[6];
    };
    // Opposite faces list their corners the same way round, so one of the two needs the other
    // index order to be counter-clockwise from outside. Corners are not shared between faces, as
    // each face has a normal of its own: 24 vertices and 36 indices in all.
    const Face faces[] = {
        {{0.0, 0.0, 1.0}, {{x0, y0, z1}, {x1, y0, z1}, {x1, y1, z1}, {x0, y1, z1}}, {0, 1, 3, 1, 2, 3}},
        {{0.0, 0.0, -1.0}, {{x0, y0, z0}, {x1, y0, z0}, {x1, y1, z0}, {x0, y1, z0}}, {0, 3, 1, 1, 3, 2}},
        {{0.0, -1.0, 0.0}, {{x0, y0, z0}, {x1, y0, z0}, {x1, y0, z1}, {x0, y0, z1}}, {0, 1, 3, 1, 2, 3}},
        {{0.0, 1.0, 0.0}, {{x0, y1, z0}, {x1, y1, z0}, {x1, y1, z1}, {x0, y1, z1}}, {0, 3, 1, 1, 3, 2}},
        {{-1.0, 0.0, 0.0}, {{x0, y1, z0}, {x0, y0, z0}, {x0, y0, z1}, {x0, y1, z1}}, {0, 1, 3, 1, 2, 3}},
        {{1.0, 0.0, 0.0}, {{x1, y1, z0}, {x1, y0, z0}, {x1, y0, z1}, {x1, y1, z1}}, {0, 3, 1, 1, 3, 2}},
    };
    SolidMesh mesh;
    for (const auto& face : faces)
    {
        const auto base = static_cast<uint32_t> (mesh.vertices.size());
        for (const auto& corner : face.corners)
            mesh.vertices.push_back (vertexAt (corner, face.normal));
        for (const uint32_t index : face.indices)
            mesh.indices.push_back (base + index);
    }
    return mesh;
}

namespace
{
// Between two outlines of as many points, which the vertices begin with.
void addWall (PrimitiveMeshStruct& mesh, size_t count)
{
    // The walls face outward if the outline runs counter-clockwise from above and the second
    // outline is the upper one. The remainder closes the ring: with 4 points, i = 3 is joined to
    // 0.
    for (size_t i = 0; i < count; ++i)
    {
        const size_t next = (i + 1) % count;
        mesh.triangles.push_back ({i, count + next, count + i});
        mesh.triangles.push_back ({i, next, count + next});
    }
}
}

PrimitiveMeshStruct BuildCylinderMesh (int sides, double z0, double z1, double diameter0, double diameter1)
{
    PrimitiveMeshStruct mesh;
    // A negative number of sides counts as 0. The loops then do nothing, the division by sides is
    // not reached, and just the two centres remain, without triangles.
    const auto count = static_cast<size_t> (std::max (0, sides));
    // The order of the vertices is fixed by addWall: first the ring at z0, then the one at z1, and
    // the two centres after them. With 12 sides the rings are 0 to 11 and 12 to 23, the centres 24
    // and 25.
    for (const auto& [z, diameter] : {std::pair{z0, diameter0}, {z1, diameter1}})
        for (size_t i = 0; i < count; ++i)
        {
            const double angle = juce::MathConstants<double>::twoPi * static_cast<double> (i) / sides;
            mesh.vertices.emplace_back (std::cos (angle) * diameter / 2, std::sin (angle) * diameter / 2, z);
        }
    mesh.vertices.emplace_back (0, 0, z0);
    mesh.vertices.emplace_back (0, 0, z1);
    for (size_t i = 0; i < count; ++i)
    {
        const size_t next = (i + 1) % count;
        // The cap at z0 runs the other way round than the one at z1, so that both face outward
        // while z0 is below z1.
        mesh.triangles.push_back ({2 * count, next, i});
        mesh.triangles.push_back ({2 * count + 1, count + i, count + next});
    }
    addWall (mesh, count);
    return mesh;
}

/*  Half of the outline goes round each end. A cap has a fan about both, and two triangles between them:

          0 --------- 5
        1    A --- B    4
          2 --------- 3
*/
PrimitiveMeshStruct BuildSlotMesh (int sides, const VECTOR& from, const VECTOR& to, double height, double width)
{
    PrimitiveMeshStruct mesh;
    if (sides < 3)
        return mesh;
    // For an odd number the end at "to" gets the extra point: of 5 sides, 2 go round "from" and 3
    // round "to".
    const auto count = static_cast<size_t> (sides), half = count / 2;
    const double step = juce::MathConstants<double>::twoPi / sides;
    // Half a step past the perpendicular puts the long sides parallel to the move. Along +X with 6
    // sides the points lie at 120, 180 and 240 degrees about "from", then at 300, 0 and 60 about
    // "to", as in the drawing. When both points have the same X and Y, atan2 gives 0 and the
    // outline closes to a plain polygon.
    const double start = std::atan2 (to.Y - from.Y, to.X - from.X) + juce::MathConstants<double>::halfPi + step / 2;
    const VECTOR up (0, 0, height);
    for (const auto& raised : {VECTOR(), up})
        for (size_t i = 0; i < count; ++i)
        {
            const double angle = start + static_cast<double> (i) * step;
            mesh.vertices.push_back ((i < half ? from : to) + VECTOR (std::cos (angle), std::sin (angle), 0) * (width / 2) +
                                     raised);
        }
    // The raised centres follow two places after the lower ones, which addToCaps counts on with
    // centre + 2.
    for (const auto& centre : {from, to, from + up, to + up})
        mesh.vertices.push_back (centre);

    const auto addToCaps = [&] (size_t centre, size_t a, size_t b, size_t raised)
    {
        mesh.triangles.push_back ({centre, b, a});
        mesh.triangles.push_back ({centre + 2, a + raised, b + raised});
    };
    const size_t first = 2 * count, second = first + 1;
    // The edge that leaves the last point of an end still belongs to that end's fan. With 6 sides,
    // A takes the edges 0-1, 1-2 and 2-3 and B takes 3-4, 4-5 and 5-0. What remains is A, B, 3 and
    // B, A, 0, added below for both caps.
    for (size_t i = 0; i < count; ++i)
        addToCaps (i < half ? first : second, i, (i + 1) % count, count);
    mesh.triangles.push_back ({first, second, half});
    mesh.triangles.push_back ({first + 2, half + count, second + 2});
    mesh.triangles.push_back ({second, first, 0});
    mesh.triangles.push_back ({second + 2, count, first + 2});
    addWall (mesh, count);
    return mesh;
}

// Takes the shared corners apart again, since a corner where several faces meet would need a
// different normal for each of them.
SolidMesh BuildMeshFromIndexed (const PrimitiveMeshStruct& mesh)
{
    MeshTriangles triangles;
    for (const auto& [a, b, c] : mesh.triangles)
    {
        const VECTOR &p = mesh.vertices[a], &q = mesh.vertices[b], &r = mesh.vertices[c];
        triangles.push_back ({{p, q, r}, GetTriangleNormal (p, q, r)});
    }
    return BuildMeshFromTriangles (triangles);
}

SolidMesh BuildMeshFromTriangles (const MeshTriangles& triangles)
{
    SolidMesh mesh;
    mesh.vertices.reserve (3 * triangles.size());
    mesh.indices.reserve (3 * triangles.size());
    for (const auto& triangle : triangles)
        for (const auto& corner : triangle.corners)
        {
            // The index is taken before its vertex is added, so the indices simply count up from
            // 0.
            mesh.indices.push_back (static_cast<uint32_t> (mesh.vertices.size()));
            mesh.vertices.push_back (vertexAt (corner, triangle.normal));
        }
    return mesh;
}

void ShapeMeshStruct::Add (const SolidMesh& mesh)
{
    buffers.push_back (GLBufferStruct::CreateLit (GL_TRIANGLES, mesh.vertices, mesh.indices));
}

void ShapeMeshStruct::BuildCylinder (const VECTOR& origin, Caps caps, float height, float bottomRadius, float topRadius, int axis,
                                     juce::Colour newColour, int segments)
{
    Clear();
    colour = newColour;
    if (height != 0 || bottomRadius > 0 || topRadius > 0)
        Add (BuildRevolutionMesh (origin, axis, RevolutionPart::Side, segments, height, bottomRadius, topRadius));
    // The two caps pass their radii in opposite order, 0 to the rim below and the rim to 0 above.
    // That reverses the direction of their triangles, so each faces away from the body. A closed
    // cone with a top radius of 0 ends up with two buffers, its side and its bottom.
    if (caps == Closed && bottomRadius > 0)
        Add (BuildRevolutionMesh (origin, axis, RevolutionPart::BottomCap, segments, 0, 0, bottomRadius));
    if (caps == Closed && topRadius > 0)
        Add (BuildRevolutionMesh (origin + axisDirection (axis) * height, axis, RevolutionPart::TopCap, segments, 0, topRadius,
                                  0));
}

void ShapeMeshStruct::BuildSphere (juce::Colour newColour, const VECTOR& centre, float radius)
{
    // With 9 stacks and 18 slices, both angles advance in steps of 20 degrees, which makes 190
    // vertices.
    BuildSolid (newColour, BuildSphereMesh (centre, 9, 18, radius));
}

void ShapeMeshStruct::BuildSolid (juce::Colour newColour, const SolidMesh& mesh)
{
    Clear();
    colour = newColour;
    Add (mesh);
}

void ShapeMeshStruct::Draw() const
{
    const MatrixScope matrix;
    // GLTextCls::Draw turns lighting off and draws polygons as lines, so both are set again here
    // for each body.
    glEnable (GL_LIGHTING);
    glLineWidth (1.0f);
    glColor4f (colour.getFloatRed(), colour.getFloatGreen(), colour.getFloatBlue(), colour.getFloatAlpha());
    glPolygonMode (GL_FRONT_AND_BACK, GL_FILL);
    buffers.Draw();
}
