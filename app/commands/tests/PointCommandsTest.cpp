/*
 * Takes the list of points through its commands in one run: adding, saving, clearing and loading.
 * The file dialog is replaced by a function that returns the path in answer, so answer is set
 * before each save or load. Later steps build on the points and files that earlier ones left.
 */
#include "app/commands/tests/RunningApplication.h"

#include "app/commands/FileTypes.h"

TEST_F (RunningApplication, PointsAreCollectedSavedAndLoaded)
{
    constexpr CommandID load = 819, save = 820, saveStl = 821, saveDxf = 822, clear = 824, addPosition = 825, addCamera = 826;
    const auto dialog = fileDialog;
    std::string answer;
    fileDialog = [&] (const FileQuestion&) { return juce::File (answer); };
    auto& points = Globals().program->points;

    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G21 G90 G0 X3 Y4")));
    ASSERT_TRUE (UntilIdle());
    ASSERT_TRUE (Run (addPosition));
    const double first[] = {1, 2, 0}, second[] = {3, 6, 0};
    // The machine stands at X3 Y4 and the middle of the offsets is ((1 + 3) / 2, (2 + 6) / 2) =
    // (2, 4), which gives the expected point X5 Y8.
    std::copy_n (first, 3, Settings().cameraOffset1);
    std::copy_n (second, 3, Settings().cameraOffset2);
    ASSERT_TRUE (Run (addCamera));
    ASSERT_EQ (points.GetCount(), 2);
    EXPECT_NEAR (points.GetPosition (1).X, 5, 0.01) << "the middle of two offsets at one height";
    EXPECT_NEAR (points.GetPosition (1).Y, 8, 0.01);

    answer = folder.file ("points.csv");
    EXPECT_TRUE (Run (save));
    answer = folder.file ("points.dxf");
    EXPECT_TRUE (Run (saveDxf));
    EXPECT_NE (TempFolder::read (answer).find ("VERTEX"), std::string::npos);
    answer = folder.file ("no such folder/points.stl");
    EXPECT_FALSE (Run (saveStl));
    const auto operatorHears = []
    {
        // True only once a box was there to be cancelled, so this also proves that the failed
        // command told the operator.
        return Until ([] { return juce::ModalComponentManager::getInstance()->cancelAllModalComponents(); }) &&
               Until ([] { return Globals().IsUIReady(); });
    };
    ASSERT_TRUE (operatorHears());

    answer = folder.write ("empty.csv", "no points\n");
    EXPECT_FALSE (Run (load));
    ASSERT_TRUE (operatorHears());
    EXPECT_EQ (points.GetCount(), 2) << "what was measured stays";
    EXPECT_TRUE (Run (clear));
    EXPECT_EQ (points.GetCount(), 0);
    answer = folder.file ("points.csv");
    EXPECT_TRUE (Run (load));
    EXPECT_EQ (points.GetCount(), 2);

    // A file is in the units of the display, the list is not.
    Settings().units = 1;
    answer = folder.write ("inches.csv", "X1 Y2 A3\n");
    EXPECT_TRUE (Run (load));
    // 2 inches are 2 * 25.4 = 50.8 mm in the list, while the angle A is not scaled.
    EXPECT_NEAR (points.GetPosition (0).Y, 50.8, 1e-9);
    EXPECT_EQ (points.GetPosition (0).A, 3);
    answer = folder.file ("saved.csv");
    EXPECT_TRUE (Run (save));
    EXPECT_EQ (TempFolder::read (answer), "X1.000000 Y2.000000 A3.000000 \n");
    // The replacement refers to the local answer and must not be called after this test.
    fileDialog = dialog;
}
