/*
 * Reads a property file that lists numbered meshes and turns each into a coloured mesh ready to
 * draw. Load combines the values of a mesh with those shared by all, places the vertices on the
 * processor and only then hands them to BuildSolid, so Draw needs no placement of its own.
 */
#include "view3d/model/MeshList.h"

#include "core/Files.h"
#include "settings/SettingsUtils.h"

namespace
{
const juce::String axes[] = {"x", "y", "z"};

// The value for all meshes has no number after its name.
Obj3d::PlacementStruct readPlacement (const juce::PropertySet& values, const juce::String& number)
{
    // Keys are put together as name, axis and number, such as "offsetx2". Missing values leave the
    // mesh as it is: 0 for vectors, 1 for the scale.
    const auto vector = [&] (const juce::String& key)
    {
        VECTOR v;
        for (int i = 0; i < 3; ++i)
            v[i] = values.getDoubleValue (key + axes[i] + number, 0);
        return v;
    };
    return {vector ("offset"), values.getDoubleValue ("scale" + number, 1), vector ("rotate"), vector ("translate")};
}

juce::Colour readColour (const juce::PropertySet& values, const juce::String& number)
{
    const auto shared = values.getValue ("color", "0xffaaaa00");
    return juce::Colour (uint32_t (values.getValue ("color" + number, shared).getHexValue32()));
}

// Those below the count that have a file, however large the count is.
std::set<int> listedNumbers (SettingsUtilsCls& values)
{
    const int count = values.getIntValue ("count");
    std::set<int> numbers;
    for (const auto& key : values.getAllProperties().getAllKeys())
    {
        // Walks the existing keys instead of counting up. The comparison of the texts refuses
        // "file" and "file07", whose numbers would read as 0 and 7. The set puts the meshes in
        // numeric order.
        const auto number = key.substring (4);
        if (key.startsWith ("file") && number == juce::String (number.getIntValue()) && number.getIntValue() >= 0 &&
            number.getIntValue() < count)
            numbers.insert (number.getIntValue());
    }
    return numbers;
}
}

void ShapeMeshListCls::Load (const juce::File& file, const StopCheck& stop)
{
    SettingsUtilsCls values ("Obj3D");
    if (! values.Load (file))
        return;
    const auto folder = file.getSiblingFile ("3dObj");
    const auto shared = readPlacement (values, {});
    juce::int64 bytesLeft = mostMeshBytes;
    for (const int i : listedNumbers (values))
    {
        const juce::String number (i);
        const auto meshFile = fileInside (folder, values.getValue ("file" + number));
        const auto read = meshFile.getFileExtension() == ".off" ? ReadOffFile : ReadStlFile;
        MeshTriangles triangles;
        // The size is taken off before the test, so once the budget is overdrawn the meshes that
        // follow are left out too.
        if (! isRegularFile (meshFile) || (bytesLeft -= meshFile.getSize()) < 0 ||
            read (meshFile.getFullPathName(), triangles, stop).failed())
            continue;

        // Offsets add up before scaling: with offsets 1 and 10 and scales 3 and 2, a coordinate p
        // becomes (p + 11) * 6, then is turned and moved.
        auto place = readPlacement (values, number);
        place.offset = place.offset + shared.offset;
        place.scale *= shared.scale;
        place.orientation = place.orientation + shared.orientation;
        place.translation = place.translation + shared.translation;
        auto solid = BuildMeshFromTriangles (triangles);
        place.Apply (solid, stop);
        meshes.emplace_back().BuildSolid (readColour (values, number), solid);
    }
}

void ShapeMeshListCls::Draw() const
{
    for (const auto& mesh : meshes)
        mesh.Draw();
}
