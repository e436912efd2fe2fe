/*
 * Checks the model of the machine and the kinds of vertex buffers by what they put on the screen.
 * The fixture writes a description and a small mesh into the profile, and the tests then read
 * pixels at known places, either from the finished picture or straight from GL at the end of a
 * frame. Work at the end of a frame runs on the GL thread, so results come back through atomics
 * that the test waits for. Further tests save and reload the description, and time a very large
 * mesh.
 */
#include "view3d/model/MeshList.h"
#include "view3d/model/Teapot.h"
#include "view3d/shapes/Markers.h"
#include "view3d/tests/ViewWindow.h"

namespace
{
// The cuboid is red and stays put, while the inner assembly is green and follows the X axis. Its
// four parts lie one behind the other along Y, about X10. The plate, 2 wide and scaled by 10,
// covers Y140 to Y160 once moved, so its middle is at Y150. One part names the description itself,
// so reading has to cope with a file that contains itself.
const char* const description = R"(<Object>
 <Assembly>
  <Color Value="ffff0000"/>
  <Items>
   <Part><Cuboid X="20" Y="20" L="-20" W="20" H="5"/></Part>
   <Part><Filename Value="../3dObj.txt"/></Part>
   <Assembly>
    <Position X="1"/>
    <Color Value="ff00ff00"/>
    <Items>
     <Part><Cylinder X="10" Y="60" R1="10" L="-5" A="2"/></Part>
     <Part><Cylinder X="10" Y="90" R1="10" R2="0" L="5" A="2"/></Part>
     <Part><Sphere X="10" Y="120" R="10"/></Part>
     <Part><Filename Value="plate.stl"/><Scale Value="10"/><Translation Y="140"/></Part>
    </Items>
   </Assembly>
  </Items>
 </Assembly>
</Object>)";

class ModelTest : public ViewWindow
{
protected:
    void Prepare() override
    {
        const juce::File profile (folder.file ("profiles/Test"));
        profile.getChildFile ("3dObj").createDirectory();
        profile.getChildFile ("3dObj.txt").replaceWithText (description);

        WritePlate (1, 2);
    }

    // Two triangles that make a square, face up and have no normals; as often as wanted.
    void WritePlate (int copies, float size) const
    {
        // A binary STL file: 80 bytes of header, the number of triangles, then 50 bytes for each.
        // The header is blank, so it does not begin like a text file of that format. The normals
        // are written as zeros, which leaves it to the reader to find them from the corners.
        juce::MemoryOutputStream plate;
        plate.writeRepeatedByte (' ', 80);
        plate.writeInt (2 * copies);
        for (int copy = 0; copy < copies; ++copy)
            for (const auto& facet : {std::array<float, 9>{0, 0, 0, 1, 0, 0, 1, 1, 0}, {0, 0, 0, 1, 1, 0, 0, 1, 0}})
            {
                for (int i = 0; i < 3; ++i)
                    plate.writeFloat (0);
                for (const float value : facet)
                    plate.writeFloat (size * value);
                plate.writeShort (0);
            }
        juce::File (folder.file ("profiles/Test/3dObj/plate.stl")).replaceWithData (plate.getData(), plate.getDataSize());
    }

    // Lit, so only the kind of colour is known.
    static char ColourAt (float x, float y)
    {
        const auto at = PixelOf (x, y, 0);
        const auto colour = PictureAt (at);
        const int red = colour.getRed(), green = colour.getGreen(), blue = colour.getBlue();
        // Light changes the brightness but hardly the ratio, so a colour counts when it is more
        // than twice each of the others. The background and greys give '-'.
        return red > 2 * green && red > 2 * blue ? 'r' : green > 2 * red && green > 2 * blue ? 'g' : '-';
    }

    // How much more red than green the middle of the view is when nothing else is drawn. GL thread.
    static int RednessOf (const std::function<void()>& draw)
    {
        using namespace juce::gl;
        // With both matrices at identity, the view spans -1 to 1 each way, and the drawings can
        // give their corners in those units. The modelview matrix comes last so that it is the
        // current one when draw is called.
        for (const GLenum matrix : {GL_PROJECTION, GL_MODELVIEW})
        {
            glMatrixMode (matrix);
            glLoadIdentity();
        }
        glClear (GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        draw();
        GLint port[4];
        glGetIntegerv (GL_VIEWPORT, port);
        uint8_t middle[4];
        glReadPixels (port[2] / 2, port[3] / 2, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, middle);
        // A grey gives 0 and green a negative value, so just a clearly red pixel passes the limit
        // of 30 in the tests.
        return middle[0] - middle[1];
    }

    static std::string ColoursAt (float x)
    {
        std::string colours;
        // One point for each part, from the cuboid at Y30 to the plate at Y150.
        for (const float y : {30.0f, 60.0f, 90.0f, 120.0f, 150.0f})
            colours += ColourAt (x, y);
        return colours;
    }
};
}

using LargeModelRealTime = ModelTest;

TEST_F (ModelTest, ItsPartsMoveWithTheAxes)
{
    auto& s = Settings();
    s.displayGrid = s.displayLimits = s.displayExtents = s.displayAxesLines = s.displayAxesCenter = s.displayPosition = 0;
    ASSERT_TRUE (Load ("G21 G90 F60000\nG1 X0 Y0\nG1 X150 Y160\nM2\n")); // so wide is the picture
    Run (Command::topView);
    Run (Command::zoomPart);
    Draw();
    EXPECT_EQ (ColoursAt (10), "-----");

    s.displayObjects = 1;
    Draw();
    // The model may still be loading after the first frame, so frames are drawn until all five
    // parts show.
    EXPECT_TRUE (Until (
        []
        {
            Draw (1);
            return ColoursAt (10) == "rgggg";
        }))
        << ColoursAt (10);

    ASSERT_TRUE (engine().RunCode ({}, "G90 G0 X100", false));
    ASSERT_TRUE (UntilIdle());
    Draw();
    // After the move to X100 the green parts are found 100 further on, at X110, while the cuboid
    // has stayed at X10.
    EXPECT_EQ (ColoursAt (10), "r----");
    EXPECT_EQ (ColoursAt (110), "-gggg");
}

TEST_F (ModelTest, WhatIsSavedIsReadAgain)
{
    const juce::File file (folder.file ("profiles/Test/3dObj.txt")), copy = file.getSiblingFile ("copy.txt");
    Obj3d::RootCls model, again;
    ASSERT_TRUE (model.LoadFromFile (file));
    ASSERT_TRUE (model.SaveToFile (copy));
    ASSERT_TRUE (again.LoadFromFile (copy));
    ASSERT_TRUE (again.SaveToFile (file));
    // The first save is compared with a save of what was read back from it, not with the text
    // written by hand, which may be laid out differently.
    EXPECT_EQ (file.loadFileAsString(), copy.loadFileAsString());
    // The cuboid, the file and the inner assembly.
    EXPECT_EQ (again.topAssembly.GetItems().size(), 3u);

    // An own value replaces the inherited one; a negative scale turns the surface round.
    SolidMesh triangle{{{{1, 0, 0}, {0, 0, 1}}, {{0, 1, 0}, {0, 0, 1}}, {{0, 0, 0}, {0, 0, 1}}}, {0, 1, 2}};
    // The corner at X1 goes to 1 * -2 + 10 = 8. A negative scale mirrors the body, so the normal
    // is reversed and the triangle has to start with index 1 to keep facing outward.
    Obj3d::PlacementStruct place;
    place.scale = -2;
    place.translation = {10, 0, 0};
    place.Apply (triangle);
    EXPECT_EQ (triangle.vertices[0].position[0], 8);
    EXPECT_EQ (triangle.vertices[0].normal[2], -1);
    EXPECT_EQ (triangle.indices[0], 1u);
}

TEST_F (ModelTest, ListedMeshesAreDrawn)
{
    const juce::File list (folder.file ("profiles/Test/list.txt"));
    // The list claims two billion entries but names three files. Going through every number would
    // hold up the frame in which it is loaded.
    list.replaceWithText ("<Obj3D><count>2000000000</count><scale>2</scale><scale0>3</scale0><file0>plate.stl</file0>"
                          "<file7>../3dObj.txt</file7><file1999999999>plate.stl</file1999999999></Obj3D>");
    std::atomic<int> count{-1}, red{0};
    WatchedGL::AtFrameEnd (
        [&]
        {
            ShapeMeshListCls meshes;
            meshes.Load (list);
            meshes.Draw();
            red = RednessOf ([] { TeapotMeshCls (juce::Colours::red, 0.5f).Draw(); });
            // Set last, because the test waits for it and then reads red as well.
            count = meshes.GetCount();
        });
    view().Repaint();
    EXPECT_TRUE (Until ([&] { return count >= 0; }));
    // The function refers to variables of this test, so it is taken away before they go out of
    // scope.
    WatchedGL::AtFrameEnd ({});
    EXPECT_EQ (count, 2);
    EXPECT_GT (red, 30);
}

TEST_F (ModelTest, EachKindOfVertexIsDrawn)
{
    using namespace juce::gl;
    const std::vector<uint32_t> triangle{0, 1, 2};
    // Each entry draws something red over the middle of the view with another kind of vertex or
    // another way of building it, and its place in the list is the number printed on failure.
    const std::function<void()> drawings[] = {
        []
        {
            glColor3f (1, 0, 0);
            glPointSize (9);
            GLBufferStruct::Create (GL_POINTS, std::vector<PointVertexStruct>{{{0, 0, 0}}}).Draw();
        },
        [&]
        {
            std::vector<ColorNormalVertexStruct> corners;
            for (const auto& [x, y] : {std::pair{-1.0f, -1.0f}, {1.0f, -1.0f}, {0.0f, 1.0f}})
                corners.push_back ({{x, y, 0}, {0, 0, 1}, {255, 0, 0, 255}});
            GLBufferStruct::CreateLit (GL_TRIANGLES, corners, triangle).Draw();
        },
        [&]
        {
            GLuint texture;
            glGenTextures (1, &texture);
            glBindTexture (GL_TEXTURE_2D, texture);
            glTexParameteri (GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
            glTexParameteri (GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
            // Two texels, green on the left and red on the right. The corners all use 0.75 across,
            // which falls in the red one, so lost texture coordinates would show as green. Nearest
            // filtering keeps the two from mixing, and white leaves the texel's colour as it is.
            const uint8_t pixels[] = {0, 255, 0, 255, 255, 0, 0, 255};
            glTexImage2D (GL_TEXTURE_2D, 0, GL_RGBA, 2, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
            glColor3f (1, 1, 1);
            std::vector<TexturedVertexStruct> corners;
            for (const auto& [x, y] : {std::pair{-1.0f, -1.0f}, {1.0f, -1.0f}, {0.0f, 1.0f}})
                corners.push_back ({{x, y, 0}, {0, 0, 1}, {0.75f, 0.5f}});
            GLBufferStruct::CreateTextured (GL_TRIANGLES, corners, triangle).Draw();
            // Otherwise the drawings that follow would be textured too.
            glDisable (GL_TEXTURE_2D);
            glDeleteTextures (1, &texture);
        },
        [] { DiscMarkerCls (juce::Colours::red).Draw ({}); },
        []
        {
            ShapeMeshStruct cylinder;
            // Covers the way from shared corners to flat faces; the end of the cylinder, 1 across,
            // lies over the middle of the view.
            cylinder.BuildSolid (juce::Colours::red, BuildMeshFromIndexed (BuildCylinderMesh (12, -0.5, 0.5, 1, 1)));
            cylinder.Draw();
        },
    };
    std::vector<int> reds;
    std::atomic<bool> done{false};
    WatchedGL::AtFrameEnd (
        [&]
        {
            // Later frames call this again. Once done is set, reds belongs to the test and must
            // not grow any more.
            if (done)
                return;
            for (const auto& draw : drawings)
                reds.push_back (RednessOf (draw));
            done = true;
        });
    view().Repaint();
    EXPECT_TRUE (Until ([&] { return done.load(); }));
    WatchedGL::AtFrameEnd ({});
    for (size_t i = 0; i < reds.size(); ++i)
        EXPECT_GT (reds[i], 30) << i;
}

// A part of a million triangles: the window goes on while it is read, and is hidden without waiting for it.
TEST_F (LargeModelRealTime, TheProgramDoesNotWaitForIt)
{
    const auto milliseconds = [] (const std::function<void()>& work)
    {
        const double begin = Clock::Milliseconds();
        work();
        return Clock::Milliseconds() - begin;
    };
    Settings().displayObjects = 1;
    // Two triangles for each of 500000 copies make a million, a file of about 50 MB.
    WritePlate (500000, 0.01f);
    // Reading the model here, on its own, gives the time that hiding the window is measured
    // against.
    const double load =
        milliseconds ([&] { Obj3d::RootCls().LoadFromFile (juce::File (folder.file ("profiles/Test/3dObj.txt"))); });
    context().Recreate();
    const double frame = milliseconds ([] { Draw (1); });
    const double hide = milliseconds ([&] { panel->setVisible (false); });
    std::cout << "read in " << load << " ms, first frame " << frame << " ms, hidden in " << hide << " ms\n";
    // Had hiding waited for the whole reading, it would take about as long as load. With a load of
    // 1000 ms the limit is 600. The time of the frame is printed but not checked.
    EXPECT_LT (hide, 100 + load / 2);
    panel->setVisible (true);
}
