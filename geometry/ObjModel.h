#pragma once

#include <array>
#include <juce_core/juce_core.h>
#include <vector>

struct ObjMaterialStruct
{
    using Colour = std::array<float, 3>;

    juce::String name;
    Colour ambient{}, diffuse{}, specular{}, transmittance{}, emission{};
    float shininess = 1, refraction = 0;
    juce::String ambientMap, diffuseMap, specularMap, shininessMap; // names of pictures
    juce::StringPairArray other;                                    // by name, whatever the case
};

/** One group of an OBJ file: three indices a triangle into positions, normals and texture coordinates. */
struct ObjShapeStruct
{
    juce::String name;
    std::vector<std::array<float, 3>> positions, normals;
    std::vector<std::array<float, 2>> textureCoords;
    std::vector<uint32_t> indices;
    ObjMaterialStruct material;
};

/** A Wavefront OBJ model with the materials of the MTL file beside it. */
class ObjModelCls
{
public:
    juce::Result LoadFile (const juce::File& objFile);
    juce::Result LoadText (const juce::String& text);

    const std::vector<ObjShapeStruct>& GetShapes() const { return shapes; }

private:
    struct Corner
    {
        int position, texture, normal; // from 0 on; -1: none
    };
    using Face = std::vector<Corner>;

    void ParseLines (const juce::StringArray& lines);
    void FinishShape (const std::vector<Face>& faces, const ObjMaterialStruct& material, const juce::String& name);
    juce::Result ParseMaterials (const juce::String& name, std::vector<ObjMaterialStruct>& materials) const;

    juce::File file;
    std::vector<std::array<float, 3>> positions, normals; // of the whole text
    std::vector<std::array<float, 2>> textureCoords;
    std::vector<ObjShapeStruct> shapes;
};
