#include "geometry/MeshFiles.h"
#include "geometry/ObjModel.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>

namespace
{
class MeshFilesTest : public testing::Test
{
protected:
    juce::String Write (const char* name, const std::string& content) const
    {
        const juce::File file (folder.file (name));
        file.replaceWithData (content.data(), content.size());
        return file.getFullPathName();
    }

    juce::String ReadStl (const std::string& content)
    {
        triangles = MeshTriangles();
        return ReadStlFile (Write ("a.stl", content), triangles).getErrorMessage();
    }

    juce::String ReadOff (const std::string& content)
    {
        triangles = MeshTriangles();
        return ReadOffFile (Write ("a.off", content), triangles).getErrorMessage();
    }

    // Each facet is the same triangle in the plane of X and Y, without a normal.
    static std::string Stl (uint32_t count, int stored)
    {
        std::string content (80, ' ');
        content.append (reinterpret_cast<const char*> (&count), sizeof count);
        const float facet[12] = {0, 0, 0, 0, 0, 0, 2, 0, 0, 0, 2, 0};
        for (int i = 0; i < stored; ++i)
            content.append (reinterpret_cast<const char*> (facet), sizeof facet).append (2, '\0');
        return content;
    }

    const TempFolder folder;
    MeshTriangles triangles;
};

const juce::String invalid = "Input file is not a valid STL file";
}

TEST_F (MeshFilesTest, StlIsReadAsFarAsItGoes)
{
    EXPECT_EQ (ReadStl (Stl (0, 0)), "");
    EXPECT_EQ (ReadStl (Stl (3000, 3001)), "");
    ASSERT_EQ (triangles.size(), 3000u);
    EXPECT_EQ (triangles[2999].corners[1].X, 2);
    EXPECT_EQ (triangles[2999].normal.Z, 1);

    const std::pair<std::string, const char*> cases[] = {
        {"short", ""},
        {Stl (0, 0).substr (0, 82), " (missing number of facets)"},
        {Stl (3, 2), " (missing normal x-coordinate)"},
        {Stl (4000000000, 1), " (missing normal x-coordinate)"},
        {Stl (1, 1).substr (0, 96), " (missing vertex x-coordinate)"},
        {Stl (1, 1).substr (0, 84 + 4 * 11 + 3), " (missing vertex z-coordinate)"},
        {Stl (1, 1).substr (0, 133), " (missing attribute byte count)"},
    };
    for (const auto& [content, message] : cases)
    {
        EXPECT_EQ (ReadStl (content), invalid + message);
        EXPECT_LT (triangles.capacity(), 10u);
    }
    EXPECT_EQ (ReadStlFile (folder.file ("none.stl"), triangles).getErrorMessage(), "Input file is not a valid");
    EXPECT_TRUE (ReadStlFile (Write ("a.stl", Stl (1, 1)), triangles, [] { return true; }).failed());
}

TEST_F (MeshFilesTest, OffNeedsTrianglesOfItsOwnVertices)
{
    EXPECT_EQ (ReadOff ("OFF 3 1 0\n0 0 0\n2 0 0\n0 2 0\n3 0 2 1\n"), "");
    ASSERT_EQ (triangles.size(), 1u);
    EXPECT_EQ (triangles[0].normal.Z, -1);
    EXPECT_EQ (ReadOff ("OFF 3 1 0\n0 0 0\n1 0 0\n2 0 0\n3 0 1 2\n"), "");
    EXPECT_EQ (triangles[0].normal.Length(), 0);
    for (const char* text : {"COFF 3 1 0\n", "OFF 3", "OFF 4 1 0\n0 0 0\n1 0 0\n0 1 0\n1 1 0\n4 0 1 2 3\n",
                             "OFF 3 1 0\n0 0 0\n1 0 0\n0 1 0\n3 0 1 3\n", "OFF 3 1 0\n0 0 0\n1 0 0\n0 1 0\n3 0 -1 2\n",
                             "OFF 4000000000 1 0\n0 0 0\n"})
        EXPECT_EQ (ReadOff (text), "Input file is not a valid OFF file") << text;
}

TEST_F (MeshFilesTest, ObjGroupsHaveTheirMaterials)
{
    Write ("m.mtl", "newmtl red paint\nKd 1 0 0\nmap_Kd wood.png\nnewmtl blue\nKd 0 0 1\nillum 2\n");
    const juce::File secret (Write ("../secret.mtl", "newmtl blue\nKd 9 9 9\n"));
    ObjModelCls model;
    ASSERT_TRUE (
        model
            .LoadFile (juce::File (Write ("m.obj", "mtllib m.mtl\nmtllib ../secret.mtl\nv 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\n"
                                                   "vn 0 0 1\nvt 0.5 0.5\nusemtl red paint\ng plate rest\n"
                                                   "f 1//1 2//1 3//1 4//1\nusemtl unknown\nf 1 2 9\nf -1 2 3\n"
                                                   "o second\nusemtl blue\nf 1/1/1 2/1 3\n")))
            .wasOk());
    secret.deleteFile();
    ASSERT_EQ (model.GetShapes().size(), 2u);
    const auto &plate = model.GetShapes()[0], &second = model.GetShapes()[1];
    EXPECT_EQ (plate.name, "plate");
    EXPECT_EQ (plate.indices, (std::vector<uint32_t>{0, 1, 2, 0, 2, 3})); // faces outside of the positions are left out
    EXPECT_EQ (plate.normals.size(), 4u);
    EXPECT_EQ (plate.material.name, "red paint");
    EXPECT_EQ (plate.material.diffuse[0], 1);
    EXPECT_EQ (second.material.diffuse[2], 1);
    EXPECT_EQ (second.material.other["ILLUM"], "2");
    EXPECT_EQ (second.normals.size(), 1u);
    EXPECT_EQ (second.textureCoords.size(), 2u);
}

// Whatever a file holds, reading it ends.
TEST_F (MeshFilesTest, DamagedFilesEnd)
{
    const std::string stl = Stl (20, 20), off = "OFF 4 2 0\n0 0 0\n1 0 0\n0 1 0\n1 1 0\n3 0 1 2\n3 1 2 3\n",
                      obj = "v 0 0 0\nv 1 0 0\nvn 0 0 1\nv 1 1 0\ng a\nf 1//1 2//1 3/1/1\nusemtl b\nf 3 2 1\n";
    juce::Random random (1);
    for (int i = 0; i < 100; ++i)
        for (const auto& whole : {stl, off, obj})
        {
            auto content = whole.substr (0, size_t (random.nextInt (int (whole.size()) + 1)));
            for (int change = random.nextInt (4); change > 0 && ! content.empty(); --change)
                content[size_t (random.nextInt (int (content.size())))] = char (random.nextInt (256));
            ReadStl (content);
            ReadOff (content);
            ObjModelCls().LoadText (juce::String::createStringFromData (content.data(), int (content.size())));
        }
}
