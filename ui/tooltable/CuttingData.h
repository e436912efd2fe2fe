#pragma once

#include "ui/tooltable/ToolTypes.h"

// Each material has a row in all tables of CuttingData.cpp, and a place in `materialOrder` (SpeedFeedPage.cpp).
constexpr int materialGroupCount = 34;
extern const char* const materialNames[materialGroupCount];

// What is known about cutting a material: speeds in ft/min, lengths in inches, power in HP.
struct MaterialDataStruct
{
    int group = materialGroupCount; // none
    double hardness = 0;            // Brinell, as the default one
    double defaultHardness = 0;
    double janka = 0;                                  // of wood; 0: not given
    double jankaDefault = -1;                          // -1: not measured in Janka
    double unitPower = 0;                              // for one cubic inch a minute
    double minBhn = 0, maxBhn = 0;                     // both 0: no range
    double speedSpreadCarbide = 0, speedSpreadHss = 0; // over the range of hardness
    double threadMillFactor = 0;
    double pcdFactor = 0; // 0: none
};

bool FillMaterialData (MaterialDataStruct& material, int group); // false and empty when there is no such group

// The columns of the tables. -1: this tool has none.
struct ToolCutting
{
    int toolClass, chipLoadRow;
};
ToolCutting getToolCutting (const ToolTableEntry& tool);

struct SurfaceSpeed
{
    double speed;  // 0: not for this tool
    double factor; // with coolant at high pressure
};
SurfaceSpeed getSurfaceSpeed (int group, int toolClass);
double getChipLoad (int group, int chipLoadRow, double diameter);
double getAnnularCutterArea (double diameter); // 0: too large
