#include "converters/ImportOptions.h"
#include "settings/SettingsTable.h"

#include <gtest/gtest.h>

TEST (ImportOptions, BeginWithTheLastOnesAndStayInRange)
{
    juce::PropertySet file;
    file.setValue ("importCAD_Scale", 20000);
    file.setValue ("importCAD_Loops", 0);
    SettingsStruct settings;
    LoadSettingsRecord (file, settings);

    ImportCADData drawing;
    recallOptions (drawing, settings);
    EXPECT_EQ (drawing.Scale, 10000);
    EXPECT_EQ (drawing.Loops, 1);
    EXPECT_EQ (drawing.FeedSpeed, 1500);
    EXPECT_EQ (drawing.PlungeSpeed, 100);
    EXPECT_EQ (drawing.SpindleSpeed, 24000);
    EXPECT_EQ (drawing.SafeHeight, 5);
    EXPECT_TRUE (drawing.SortReverseShapes);

    drawing.Scale = 2.5;
    drawing.TopOnPause = true;
    rememberOptions (drawing, settings);
    SaveSettingsRecord (settings, file);
    EXPECT_EQ (file.getDoubleValue ("importCAD_Scale"), 2.5);
    ImportCADData next;
    recallOptions (next, settings);
    EXPECT_TRUE (next.TopOnPause);

    ExportCSVData points;
    points.Separator = 200;
    rememberOptions (points, settings);
    EXPECT_EQ (settings.exportCSV.Separator, 200);
    recallOptions (points, settings);
    EXPECT_EQ (points.Separator, 200);
}
