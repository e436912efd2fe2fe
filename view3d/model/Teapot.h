#pragma once

#include "view3d/shapes/Solids.h"

/** A sample mesh: what a change of lights and materials looks like on a round thing. Of the GL thread. */
class TeapotMeshCls
{
public:
    TeapotMeshCls (juce::Colour colour, float scale);
    void Draw() const;

    static juce::String GetText(); // as an OBJ file has it

private:
    std::vector<ShapeMeshStruct> meshes;
};
