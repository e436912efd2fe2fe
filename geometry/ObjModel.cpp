#include "geometry/ObjModel.h"

#include "core/Files.h"

namespace
{
// A line as its first word, the rest, and the words of the rest.
struct Line
{
    explicit Line (const juce::String& text)
    {
        const auto line = text.trim();
        words.addTokens (line, " \t\v\f\r", {});
        words.removeEmptyStrings();
        keyword = words[0];
        words.remove (0);
        rest = line.substring (keyword.length()).trim();
    }

    template <size_t count>
    std::array<float, count> GetNumbers() const
    {
        std::array<float, count> numbers{};
        for (size_t i = 0; i < count; ++i)
            numbers[i] = words[int (i)].getFloatValue();
        return numbers;
    }

    juce::String keyword, rest;
    juce::StringArray words;
};
}

juce::Result ObjModelCls::LoadFile (const juce::File& objFile)
{
    file = objFile;
    return LoadText (file.loadFileAsString());
}

juce::Result ObjModelCls::LoadText (const juce::String& text)
{
    positions.clear();
    normals.clear();
    textureCoords.clear();
    shapes.clear();
    ParseLines (juce::StringArray::fromLines (text));
    return juce::Result::ok();
}

void ObjModelCls::ParseLines (const juce::StringArray& lines)
{
    std::vector<ObjMaterialStruct> materials;
    ObjMaterialStruct material;
    std::vector<Face> faces;
    juce::String name;
    for (const auto& text : lines)
    {
        const Line line (text);
        if (line.keyword == "v")
            positions.push_back (line.GetNumbers<3>());
        else if (line.keyword == "vn")
            normals.push_back (line.GetNumbers<3>());
        else if (line.keyword == "vt")
            textureCoords.push_back (line.GetNumbers<2>());
        else if (line.keyword == "f")
        {
            Face face;
            for (const auto& word : line.words)
            {
                const auto numbers = juce::StringArray::fromTokens (word, "/", {});
                const auto index = [&numbers] (int i) { return std::max (0, numbers[i].getIntValue()) - 1; };
                face.push_back ({index (0), index (1), index (2)});
            }
            faces.push_back (face);
        }
        else if (line.keyword == "usemtl")
        {
            const auto found = std::find_if (materials.rbegin(), materials.rend(),
                                             [&line] (const ObjMaterialStruct& m) { return m.name == line.rest; });
            if (found != materials.rend())
                material = *found;
        }
        else if (line.keyword == "mtllib")
            ParseMaterials (line.rest, materials);
        else if (line.keyword == "g" || line.keyword == "o")
        {
            FinishShape (faces, material, name);
            faces.clear();
            name = line.words[0];
        }
    }
    FinishShape (faces, material, name);
}

// Corners at the same position become one vertex, which has what the first of them had.
void ObjModelCls::FinishShape (const std::vector<Face>& faces, const ObjMaterialStruct& material, const juce::String& name)
{
    if (faces.empty())
        return;
    ObjShapeStruct shape;
    shape.name = name;
    shape.material = material;
    std::unordered_map<int, uint32_t> vertexOf;
    const auto addVertex = [&] (const Corner& corner)
    {
        const auto [place, added] = vertexOf.emplace (corner.position, uint32_t (shape.positions.size()));
        if (added)
        {
            const auto copy = [] (int index, const auto& from, auto& to)
            {
                if (index >= 0 && index < int (from.size()))
                    to.push_back (from[size_t (index)]);
            };
            copy (corner.position, positions, shape.positions);
            copy (corner.normal, normals, shape.normals);
            copy (corner.texture, textureCoords, shape.textureCoords);
        }
        shape.indices.push_back (place->second);
    };
    const auto exists = [this] (const Corner& corner)
    { return corner.position >= 0 && corner.position < int (positions.size()); };
    for (const auto& face : faces)
        if (std::all_of (face.begin(), face.end(), exists))
            for (size_t k = 2; k < face.size(); ++k)
                for (const size_t corner : {size_t (0), k - 1, k})
                    addVertex (face[corner]);
    shapes.push_back (std::move (shape));
}

juce::Result ObjModelCls::ParseMaterials (const juce::String& name, std::vector<ObjMaterialStruct>& materials) const
{
    using Material = ObjMaterialStruct;
    static const std::map<juce::String, Material::Colour Material::*> colours = {{"Ka", &Material::ambient},
                                                                                 {"Kd", &Material::diffuse},
                                                                                 {"Ks", &Material::specular},
                                                                                 {"Kt", &Material::transmittance},
                                                                                 {"Ke", &Material::emission}};
    static const std::map<juce::String, float Material::*> numbers = {{"Ni", &Material::refraction},
                                                                      {"Ns", &Material::shininess}};
    static const std::map<juce::String, juce::String Material::*> maps = {{"map_Ka", &Material::ambientMap},
                                                                          {"map_Kd", &Material::diffuseMap},
                                                                          {"map_Ks", &Material::specularMap},
                                                                          {"map_Ns", &Material::shininessMap}};

    const auto materialFile = fileInside (file.getParentDirectory(), name);
    if (file == juce::File() || ! isRegularFile (materialFile))
        return juce::Result::fail ("Cannot open file: " + name);

    materials.clear();
    Material material;
    for (const auto& text : juce::StringArray::fromLines (materialFile.loadFileAsString()))
    {
        const Line line (text);
        if (line.keyword == "newmtl")
        {
            materials.push_back (material);
            material.name = line.rest;
        }
        else if (const auto colour = colours.find (line.keyword); colour != colours.end())
            material.*colour->second = line.GetNumbers<3>();
        else if (const auto number = numbers.find (line.keyword); number != numbers.end())
            material.*number->second = line.words[0].getFloatValue();
        else if (const auto map = maps.find (line.keyword); map != maps.end())
            material.*map->second = line.rest;
        else if (! line.words.isEmpty())
            material.other.set (line.keyword, line.words[0]);
    }
    materials.push_back (material);
    return juce::Result::ok();
}
