#pragma once

#include "geometry/MeshFiles.h"
#include "view3d/shapes/Buffers.h"

/** A list of lit triangles while it is made. */
struct SolidMesh
{
    std::vector<NormalVertexStruct> vertices;
    std::vector<uint32_t> indices;
};

/** Triangles that share their corners; counter-clockwise as seen from outside. */
struct PrimitiveMeshStruct
{
    std::vector<VECTOR> vertices;
    std::vector<std::array<size_t, 3>> triangles;
};

enum class RevolutionPart
{
    BottomCap = -1,
    Side = 0,
    TopCap = 1
};

// Axes are 0 for X, 1 for Y and 2 for Z.

VECTOR axisDirection (int axis);
/** One surface of a body turned about an axis: from radius1 at the origin to radius2 at the height. */
SolidMesh BuildRevolutionMesh (const VECTOR& origin, int axis, RevolutionPart part, int segments, float height, float radius1,
                               float radius2);
SolidMesh BuildSphereMesh (const VECTOR& centre, int stacks, int slices, float radius);
SolidMesh BuildBoxMesh (const VECTOR& corner, const VECTOR& opposite);
/** About the Z axis, with a diameter for each end. */
PrimitiveMeshStruct BuildCylinderMesh (int sides, double z0, double z1, double diameter0, double diameter1);
/** What a round tool cuts on its way from one point to another, up to a height above them. */
PrimitiveMeshStruct BuildSlotMesh (int sides, const VECTOR& from, const VECTOR& to, double height, double width);
/** Each triangle has vertices of its own, all with its normal. */
SolidMesh BuildMeshFromTriangles (const MeshTriangles& triangles);
SolidMesh BuildMeshFromIndexed (const PrimitiveMeshStruct& mesh);

/** A body in one colour. */
class ShapeMeshStruct
{
public:
    enum Caps
    {
        Open,
        Closed
    };

    /** Cylinder, cone or ring. A cap of radius 0 is left out. */
    void BuildCylinder (const VECTOR& origin, Caps caps, float height, float bottomRadius, float topRadius, int axis,
                        juce::Colour colour, int segments);
    void BuildSphere (juce::Colour colour, const VECTOR& centre, float radius);
    void BuildSolid (juce::Colour colour, const SolidMesh& mesh);
    void Clear() { buffers.clear(); }
    void Draw() const;

private:
    void Add (const SolidMesh& mesh);

    juce::Colour colour = juce::Colours::white;
    GLBufferList buffers;
};
