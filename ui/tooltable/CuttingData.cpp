/*
 * Holds the fixed cutting data in tables and answers lookups on them without keeping state. A
 * material is a group, the row index shared by the name, material and speed tables. A tool goes
 * through getToolCutting first, which turns its type, material and coating into a column of the
 * speed table and a row of the chip load table. The caller passes these on with the group to
 * getSurfaceSpeed and getChipLoad. The indexes tie the tables together, so a row or column moved
 * in one must be moved in the others and in the rules that name it.
 */
#include "ui/tooltable/CuttingData.h"

// clang-format off

// ---- Materials ----

const char* const materialNames[materialGroupCount] = {
    "Aluminum: Cast", "Aluminum: Wrought", "Brass", "Cast Iron: Ductile", "Cast Iron: Gray",
    "Cobalt Chrome (ASTM F75, ISO 5832-4)", "Composite (PCB, Fiberglass)", "Copper Alloy", "Graphite", "Nickel Alloy (High Temp)",
    "Magnesium Alloy", "Nickel Alloy", "Plastics: Hard (ABS, Nylon, Foam)", "Plastics: Soft (Acetal, HDPE, PEEK)",
    "Stainless: Austenitic (316)", "Stainless: Martensitic (420)", "Stainless: Martensitic (17/4PH)",
    "Steel: Low Carbon Steel (AISI 1020, DIN 1.0402)", "Steel: Low Carbon Alloy (AISI 8620, DIN 1.6523)",
    "Steel: Medium Carbon Steel (AISI 1045, DIN 1.1191)", "Steel: Medium Carbon Alloy (AISI 4130, DIN 1.7218)",
    "Steel: High Carbon Steel (AISI 1090, DIN 1.1282)", "Steel: High Carbon Alloy (AISI 52100, DIN 1.7230)",
    "Steel: Tool Steel (AISI H13, DIN 1.2344)", "Steel: Structural Steel (A283C, S235)",
    "Steel: Structural Steel (A570Gr40, S275)", "Steel: Structural Steel (A572Gr50, S355)",
    "Titanium Alloy", "Tungsten Alloy", "Wax", "Wood: Hardwood", "Wood: MDF", "Wood: Plywood", "Wood: Softwood"
};

namespace
{

struct MaterialRow
{
    // minBhn and maxBhn are 0 for materials without a range of hardness, such as plastics. janka
    // is -1 except for hardwood and softwood, where 0 makes SetMaterial take the given hardness as
    // Janka. pcd is 0 for the same materials that have 0 for diamond tools in columns 3 and 15 of
    // the speed table.
    double hardness, janka, unitPower, minBhn, maxBhn, spreadCarbide, spreadHss, threadMill, pcd;
    // Chip loads are those of a model material, times a factor.
    int chipLoadModel;
    double chipLoadFactor;
    double coolantDrill, coolantMill; // how much faster with coolant at high pressure
};

// These are row indexes of the model materials, so they have to follow when a row is inserted
// before them. chipLoadAt compares with the first two and treats what is left as wood; a fourth
// model needs a case there.
constexpr int lightMetal = 0, steel = 17, wood = 30;

// A default hardness in the middle of the range leaves the table speed unchanged, as 175 does for
// low carbon steel with 90 to 260. The structural steels have the same range but start at 130, 140
// and 150, so they run a little faster.
constexpr MaterialRow materials[materialGroupCount] = {
    {90, -1, 0.32, 25, 155, 500, 200, 1.07, 0.98, lightMetal, 1, 2, 1.33},
    {85, -1, 0.32, 20, 150, 500, 200, 1.08, 0.98, lightMetal, 1, 1.61, 1.13},
    {145, -1, 1.0, 100, 190, 150, 75, 1.38, 1.84, lightMetal, 0.7, 2, 1.75},
    {245, -1, 1.1, 160, 330, 100, 30, 1.5, 0, steel, 0.9, 2, 2},
    {225, -1, 0.6, 150, 300, 150, 30, 1.1, 0, steel, 0.8, 2, 2},
    {397.5, -1, 1.5, 320, 475, 100, 35, 0.8, 0, steel, 0.6, 1, 1},
    {0, -1, 0.1, 0, 0, 0, 0, 0.74, 0.34, lightMetal, 0.7, 1, 1},
    {125, -1, 0.64, 50, 200, 250, 100, 0.54, 2.32, lightMetal, 0.7, 2, 1.75},
    {0, -1, 0.21, 0, 0, 500, 200, 0.8, 0.84, lightMetal, 0.8, 1, 1},
    {250, -1, 2.0, 100, 400, 20, 7, 0.76, 0, steel, 0.4, 1.5, 2},
    {100, -1, 0.16, 50, 150, 400, 200, 0.65, 1.1, lightMetal, 1, 1, 1},
    {140, -1, 1.9, 90, 190, 100, 7, 0.76, 0, steel, 0.5, 1.5, 2},
    {0, -1, 0.15, 0, 0, 0, 0, 0.91, 0.77, wood, 0.5, 1, 1},
    {0, -1, 0.08, 0, 0, 0, 0, 0.4, 0.77, wood, 0.7, 1, 1},
    {172.5, -1, 1.5, 135, 210, 100, 40, 0.98, 0, steel, 0.7, 2, 2},
    {375, -1, 1.5, 150, 600, 100, 35, 0.98, 0, steel, 0.6, 1.07, 1.07},
    {295, -1, 1.5, 160, 430, 100, 35, 0.98, 0, steel, 0.6, 1.07, 1.07},
    {175, -1, 1.1, 90, 260, 100, 90, 1.11, 0, steel, 1, 2, 2},
    {255, -1, 1.1, 140, 370, 110, 60, 1.11, 0, steel, 0.9, 2, 2},
    {235, -1, 1.5, 180, 290, 100, 33, 0.92, 0, steel, 0.9, 2, 2},
    {280, -1, 1.8, 160, 400, 80, 35, 0.92, 0, steel, 0.8, 2, 2},
    {245, -1, 1.5, 190, 300, 100, 33, 0.85, 0, steel, 0.8, 2, 2},
    {195, -1, 1.8, 170, 220, 75, 40, 0.78, 0, steel, 0.7, 2, 2},
    {475, -1, 2.1, 200, 750, 75, 25, 0.77, 0, steel, 0.6, 2, 2},
    {130, -1, 1.1, 90, 260, 100, 90, 1.11, 0, steel, 1, 2, 2},
    {140, -1, 1.1, 90, 260, 100, 90, 1.11, 0, steel, 1, 2, 2},
    {150, -1, 1.1, 90, 260, 100, 90, 1.11, 0, steel, 1, 2, 2},
    {265, -1, 1.1, 120, 410, 70, 55, 1.5, 0, steel, 0.6, 1.14, 1.64},
    {356.5, -1, 2.9, 271, 442, 150, 30, 1.1, 0, steel, 0.8, 2, 2},
    {0, -1, 0.15, 0, 0, 0, 0, 0.8, 0, wood, 1, 1, 1},
    {0, 0, 0.15, 0, 0, 0, 0, 0.8, 0, wood, 1, 1, 1},
    {0, -1, 0.08, 0, 0, 0, 0, 0.8, 0, wood, 1, 1, 1},
    {0, -1, 0.08, 0, 0, 0, 0, 0.8, 0, wood, 1, 1, 1},
    {0, 0, 0.05, 0, 0, 0, 0, 0.8, 0, wood, 1, 1, 1},
};

// ---- Tools ----

constexpr int otherwise = -1, coated = -2, hardCoated = -3; // TiAlN and AlTin

// getToolCutting walks the rules from the top, so a narrow rule has to stand before a wider one
// for the same types. With the plain carbide rule first, coated carbide end mills would get class
// 7 instead of 13 or 14.
struct ToolRule
{
    ToolTypes types;
    // A material other than `otherwise` has to match exactly. A coating can be given only by one
    // of the three negative marks: a plain coating number would fit no tool, since `fits` doesn't
    // compare it.
    int material, coating;
    // The chip load row is -1 for taps, whose feed follows from the pitch, and 18 for annular
    // cutters, whose load LookupChipLoad sets by diameter.
    ToolCutting cutting;
};

// The first that fits counts.
constexpr ToolRule toolRules[] = {
    {{EndMill, DoveTail}, carbide, hardCoated, {14, 13}},
    {{EndMill, DoveTail}, carbide, coated, {13, 12}},
    {{EndMill, DoveTail}, carbide, otherwise, {7, 6}},
    {{EndMill, DoveTail}, diamond, otherwise, {15, 13}},
    {{EndMill, DoveTail}, otherwise, coated, {11, 10}},
    {{EndMill, DoveTail}, otherwise, otherwise, {6, 5}},
    {SlotMill, carbide, otherwise, {7, 6}},
    {SlotMill, otherwise, otherwise, {6, 5}},
    {ThreadMill, otherwise, otherwise, {22, 6}},
    {{InsertMill, FaceMill}, otherwise, otherwise, {17, 15}},
    {{TwistDrill, ParabolicDrill}, carbide, coated, {16, 14}},
    {{TwistDrill, ParabolicDrill}, carbide, otherwise, {2, 2}},
    {{TwistDrill, ParabolicDrill}, diamond, otherwise, {3, 13}},
    {{TwistDrill, ParabolicDrill}, cobalt, otherwise, {10, 9}},
    {{TwistDrill, ParabolicDrill}, otherwise, coated, {12, 11}},
    {{TwistDrill, ParabolicDrill}, otherwise, otherwise, {1, 1}},
    {InsertDrill, otherwise, otherwise, {9, 8}},
    {ToolTypes (CenterDrill) | Reamer, carbide, otherwise, {2, 2}},
    {ToolTypes (CenterDrill) | Reamer, otherwise, otherwise, {1, 1}},
    {SpotDrill, carbide, otherwise, {2, 0}},
    {SpotDrill, otherwise, otherwise, {0, 0}},
    {SpadeDrill, carbide, otherwise, {2, 3}},
    {SpadeDrill, otherwise, otherwise, {4, 3}},
    {GunDrill, otherwise, otherwise, {5, 4}},
    {AnnularCutter, otherwise, otherwise, {23, 18}},
    {TapCut, carbide, otherwise, {20, -1}},
    {TapCut, otherwise, otherwise, {18, -1}},
    {TapForm, carbide, otherwise, {21, -1}},
    {TapForm, otherwise, otherwise, {19, -1}},
    {{Bore, TurnThreadInternal}, carbide, otherwise, {25, 17}},
    {{Bore, TurnThreadInternal}, otherwise, otherwise, {24, 16}},
};

// ---- Surface speeds: a row for each material, a column for each class of tools ----

constexpr int toolClassCount = 26;

// The column is the toolClass of the rules. Low carbon steel, for example, has 350 ft/min in
// column 7 for uncoated carbide end mills and 420 in column 13 for coated ones.
constexpr double speeds[materialGroupCount][toolClassCount] = {
    {200, 200, 450, 1100, 300, 464, 600, 900, 150, 850, 220, 660, 240, 1170, 1395, 2200, 495, 1080, 50, 47.5, 150, 125, 700, 725, 600, 1800},
    {200, 200, 675, 1230, 300, 464, 600, 1200, 150, 850, 220, 660, 240, 1560, 1865, 2200, 743, 1600, 50, 47.5, 175, 125, 880, 725, 500, 1800},
    {200, 200, 375, 1030, 125, 406, 350, 800, 150, 680, 220, 385, 240, 960, 900, 2200, 413, 960, 60, 72.6, 180, 72.6, 660, 450, 250, 1200},
    {75, 75, 275, 0, 90, 200, 90, 250, 50, 520, 83, 99, 90, 300, 418, 0, 303, 300, 40, 54, 120, 54, 310, 80, 70, 645},
    {100, 100, 350, 0, 90, 264, 100, 350, 65, 520, 110, 110, 120, 420, 518, 0, 385, 420, 45, 60.75, 135, 60.75, 330, 78, 80, 650},
    {30, 30, 190, 0, 33, 95, 45, 150, 25, 230, 34, 50, 35, 180, 200, 0, 212, 198, 5, 0, 12.5, 0, 100, 23, 25, 165},
    {161, 161, 359, 490, 241, 184, 483, 696, 117, 659, 175, 512, 190, 879, 824, 951, 381, 879, 30, 0, 90, 0, 319, 242, 483, 1392},
    {100, 100, 375, 1300, 120, 170, 350, 600, 55, 465, 110, 385, 120, 720, 900, 2100, 413, 720, 40, 48.4, 120, 48.4, 370, 175, 250, 1200},
    {166, 166, 560, 1800, 249, 150, 498, 996, 125, 706, 183, 548, 200, 1195, 1432, 1670, 617, 1195, 42, 39.9, 147, 105, 690, 249, 415, 1494},
    {15, 15, 60, 0, 15, 90, 15, 60, 15, 105, 17, 17, 18, 72, 96, 0, 66, 72, 10, 15, 25, 15, 70, 50, 35, 175},
    {200, 200, 675, 1230, 350, 450, 600, 1200, 200, 1100, 220, 660, 240, 1440, 1200, 2200, 743, 1440, 50, 0, 175, 0, 1010, 600, 800, 1650},
    {55, 55, 175, 0, 55, 150, 45, 225, 35, 225, 61, 50, 66, 270, 270, 0, 193, 270, 10, 20, 25, 20, 120, 23, 40, 250},
    {189, 189, 422, 720, 284, 288, 569, 820, 138, 776, 207, 604, 224, 1035, 971, 1400, 448, 1035, 50, 0, 175, 0, 500, 438, 569, 1640},
    {347, 347, 773, 720, 521, 288, 1042, 1500, 252, 1421, 378, 1105, 410, 1894, 1776, 1400, 821, 1894, 50, 0, 175, 0, 500, 802, 1042, 3000},
    {45, 45, 65, 0, 45, 140, 75, 250, 30, 345, 50, 83, 54, 300, 300, 0, 379, 300, 18, 36, 45, 45, 250, 55, 70, 400},
    {55, 55, 70, 0, 60, 180, 85, 300, 45, 430, 61, 94, 66, 360, 390, 0, 385, 360, 15, 19.95, 37.5, 19.95, 250, 108, 60, 500},
    {55, 55, 70, 0, 60, 172, 85, 300, 45, 430, 61, 94, 66, 360, 360, 0, 385, 360, 10, 0, 25, 0, 290, 45, 50, 300},
    {90, 90, 250, 0, 80, 239, 160, 350, 50, 650, 99, 176, 108, 420, 498, 0, 275, 420, 38, 80.18, 114, 80.18, 390, 100, 120, 800},
    {60, 60, 250, 0, 70, 239, 100, 275, 40, 480, 66, 110, 72, 330, 529, 0, 275, 330, 32, 38, 96, 65.92, 250, 80, 90, 600},
    {75, 75, 225, 0, 65, 215, 85, 250, 40, 335, 83, 94, 90, 300, 359, 0, 248, 300, 28, 56, 84, 70, 230, 78, 70, 600},
    {70, 70, 225, 0, 65, 200, 75, 200, 35, 470, 77, 83, 84, 240, 314, 0, 248, 240, 26, 52, 78, 65, 230, 65, 70, 600},
    {55, 55, 175, 0, 50, 198, 80, 200, 35, 490, 61, 88, 66, 240, 262, 0, 193, 240, 20, 0, 60, 0, 180, 40, 65, 500},
    {55, 55, 175, 0, 50, 198, 75, 175, 35, 440, 61, 83, 66, 210, 280, 0, 193, 210, 20, 0, 50, 0, 160, 40, 60, 400},
    {45, 45, 150, 0, 40, 175, 80, 200, 35, 400, 50, 88, 64, 240, 240, 0, 165, 240, 20, 0, 50, 0, 160, 48, 70, 400},
    {90, 90, 250, 0, 80, 239, 160, 350, 50, 650, 99, 176, 108, 420, 498, 0, 275, 420, 38, 80.18, 114, 80.18, 390, 100, 120, 800},
    {90, 90, 250, 0, 80, 239, 160, 350, 50, 650, 99, 176, 108, 420, 498, 0, 275, 420, 38, 80.18, 114, 80.18, 390, 100, 120, 800},
    {90, 90, 250, 0, 80, 239, 160, 350, 50, 650, 99, 176, 108, 420, 498, 0, 275, 420, 38, 80.18, 114, 80.18, 390, 100, 120, 800},
    {40, 40, 125, 0, 45, 98, 70, 175, 15, 325, 44, 77, 48, 210, 230, 0, 138, 210, 10, 20, 25, 20, 150, 35, 60, 200},
    {80, 80, 270, 0, 75, 210, 90, 300, 45, 420, 80, 95, 90, 360, 409, 0, 345, 360, 30, 40.5, 90, 40.5, 290, 40, 75, 525},
    {729, 729, 1623, 0, 1094, 288, 2188, 3150, 252, 1421, 378, 1105, 410, 1894, 1776, 0, 821, 1894, 78, 0, 234, 0, 2000, 1685, 1042, 3000},
    {347, 347, 773, 0, 521, 288, 1042, 1500, 252, 1421, 378, 1105, 410, 1894, 1776, 0, 821, 8000, 78, 0, 234, 0, 1050, 802, 1042, 3000},
    {347, 347, 773, 0, 521, 288, 1042, 1500, 252, 1421, 378, 1105, 410, 1894, 1776, 0, 821, 8000, 78, 0, 234, 0, 1050, 802, 1042, 3000},
    {347, 347, 773, 0, 521, 288, 1042, 1500, 252, 1421, 378, 1105, 410, 1894, 1776, 0, 821, 8000, 78, 0, 234, 0, 1050, 802, 1042, 3000},
    {347, 347, 773, 0, 521, 288, 1042, 1500, 252, 1421, 378, 1105, 410, 1894, 1776, 0, 821, 8000, 78, 0, 234, 0, 1050, 802, 1042, 3000},
};

// Classes 4 and 5, for spade and gun drills, don't count as drills here, so coolantFactor gives
// them 1, apart from class 4 in gray iron and tungsten.
constexpr bool isDrillClass (int c) { return c <= 3 || c == 9 || c == 10 || c == 12 || c == 16; }
constexpr bool isTurningClass (int c) { return c == 24 || c == 25; }
constexpr bool isMillClass (int c) { return c == 6 || c == 7 || c == 11 || c == 13 || c == 14 || c == 17 || isTurningClass (c); }

// ---- Chip loads: a row for each kind of tool, a column for each diameter ----

constexpr int diameterCount = 13, chipLoadRowCount = 19, modelRow = 6;
// Has to stay ascending, since getChipLoad does a binary search here, with one entry for each
// column of the chip load tables.
constexpr double diameters[diameterCount] = {0.0625, 0.125, 0.1875, 0.25, 0.375, 0.5, 0.75, 1, 1.5, 2, 3, 4, 5};

// Row 6 is also the divisor in chipLoadAt, so it may hold no 0. Rows 10, 12 and 13 are row 5 times
// 1.1, 1.2 and 1.2, and rows 11 and 14 are row 1 times 1.1. They are written out, so a change to
// row 5 or 1 has to be carried over by hand.
constexpr double lightMetalChipLoads[chipLoadRowCount][diameterCount] = {
    {0.00025, 0.00075, 0.001, 0.0015, 0.002, 0.0025, 0.003, 0.004, 0.005, 0.00625, 0.00625, 0.00625, 0.00625},
    {0.0005, 0.0015, 0.002, 0.003, 0.004, 0.005, 0.006, 0.008, 0.01, 0.0125, 0.0125, 0.0125, 0.0125},
    {0.0005, 0.0015, 0.002, 0.003, 0.004, 0.005, 0.006, 0.008, 0.01, 0.0125, 0.0125, 0.0125, 0.0125},
    {0.001, 0.003, 0.004, 0.006, 0.008, 0.013, 0.016, 0.019, 0.022, 0.025, 0.03, 0.037, 0.042},
    {0.0002, 0.0002, 0.0002, 0.0002, 0.0003, 0.0005, 0.0008, 0.0012, 0.0012, 0.0015, 0.0015, 0.0015, 0.0015},
    {0.0006, 0.0012, 0.0018, 0.0024, 0.0036, 0.0049, 0.0073, 0.009, 0.009, 0.009, 0.009, 0.009, 0.009},
    {0.0005, 0.001, 0.0015, 0.002, 0.003, 0.004, 0.006, 0.0075, 0.0075, 0.0075, 0.0075, 0.0075, 0.0075},
    {0.0005, 0.002, 0.004, 0.0047, 0.006, 0.0073, 0.01, 0.0125, 0.0165, 0.02, 0.02, 0.02, 0.02},
    {0.0005, 0.0005, 0.0005, 0.001, 0.001, 0.002, 0.0025, 0.0059, 0.0077, 0.0085, 0.0096, 0.0101, 0.0101},
    {0.0005, 0.0015, 0.002, 0.003, 0.004, 0.005, 0.006, 0.008, 0.01, 0.0125, 0.0125, 0.0125, 0.0125},
    {0.00066, 0.00132, 0.00198, 0.00264, 0.00396, 0.00539, 0.00803, 0.0099, 0.0099, 0.0099, 0.0099, 0.0099, 0.0099},
    {0.00055, 0.00165, 0.0022, 0.0033, 0.0044, 0.0055, 0.0066, 0.0088, 0.011, 0.01375, 0.01375, 0.01375, 0.01375},
    {0.00072, 0.00144, 0.00216, 0.00288, 0.00432, 0.00588, 0.00876, 0.0108, 0.0108, 0.0108, 0.0108, 0.0108, 0.0108},
    {0.00072, 0.00144, 0.00216, 0.00288, 0.00432, 0.00588, 0.00876, 0.0108, 0.0108, 0.0108, 0.0108, 0.0108, 0.0108},
    {0.00055, 0.00165, 0.0022, 0.0033, 0.0044, 0.0055, 0.0066, 0.0088, 0.011, 0.01375, 0.01375, 0.01375, 0.01375},
    {0.007, 0.007, 0.007, 0.007, 0.007, 0.007, 0.007, 0.008, 0.008, 0.008, 0.008, 0.008, 0.008},
    {0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018},
    {0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018, 0.018},
    {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0},
};
// What row 6 becomes in steel; the other rows are scaled by the ratio of the two at the same
// diameter.
constexpr double steelChipLoads[diameterCount] = {0.0004, 0.0005, 0.0008, 0.0013, 0.002, 0.003, 0.005, 0.0065, 0.0065, 0.0065, 0.0065, 0.0065, 0.0065};
constexpr double woodChipLoads[diameterCount] = {0.00125, 0.00675, 0.008375, 0.01, 0.01225, 0.0145, 0.019, 0.02, 0.03, 0.04, 0.06, 0.08, 0.1};

// ---- Annular cutters ----

struct AnnularCutterRow
{
    double diameter, area; // up to this diameter
};
// Has to stay ascending by diameter, as the first row that is large enough is taken. The area is
// that of the ring in square inches: 0.495 at 1 inch, where the whole hole would have 0.785.
constexpr AnnularCutterRow annularCutters[] = {
    {0.75, 0.353}, {0.8125, 0.43}, {0.875, 0.418}, {0.9375, 0.457}, {1.0, 0.495}, {1.0625, 0.714},
    {1.125, 0.766}, {1.25, 0.818}, {1.3125, 0.87}, {1.375, 0.921}, {1.4375, 0.973}, {1.5, 1.025},
    {1.5625, 1.077}, {1.625, 1.129}, {1.6875, 1.181}, {1.75, 1.232}, {1.8125, 1.284}, {1.875, 1.336},
    {1.9375, 1.388}, {2.0, 1.44}, {2.0625, 1.492}, {2.125, 1.543}, {2.25, 1.647}, {2.3125, 1.699},
    {2.375, 1.751}, {2.4375, 1.803}, {2.5, 1.854}, {2.5625, 1.906}, {2.625, 1.958}, {2.6875, 2.01},
    {2.75, 2.062}, {2.8125, 2.114}, {2.875, 2.166}, {2.9375, 2.217}, {3.0, 2.269},
};
// clang-format on

double coolantFactor (int group, int toolClass)
{
    const auto& material = materials[group];
    const bool hardIron = group == 4 || group == 28; // gray iron and tungsten
    if (isDrillClass (toolClass) || (hardIron && toolClass == 4))
        return material.coolantDrill;
    // Taps, thread mills and diamond end mills are among the classes that end here and gain
    // nothing from the coolant.
    if (! isMillClass (toolClass) || (hardIron && toolClass == 6) || (group == 7 && toolClass == 13))
        return 1;
    // Wrought aluminum gains more with insert and face mills and in turning than the 1.13 of its
    // row.
    return group == 1 && (toolClass == 17 || isTurningClass (toolClass)) ? 1.33 : material.coolantMill;
}

// Only milling cutters take more than in light metal.
double chipLoadAt (int group, int row, int column)
{
    const auto& material = materials[group];
    const double base = lightMetalChipLoads[row][column];
    if (material.chipLoadModel == lightMetal)
        return base * material.chipLoadFactor;
    const double* const model = material.chipLoadModel == steel ? steelChipLoads : woodChipLoads;
    // At 0.5 inch steel has 0.003 against 0.004 in row 6, a ratio of 0.75, and hardwood has
    // 0.0145, a ratio of 3.625.
    const double ratio = model[column] / lightMetalChipLoads[modelRow][column];
    const bool milling = row == 5 || row == 6 || row == 10 || row == 12 || row == 13;
    // At 0.5 inch in hardwood an end mill of row 6 gets the full 0.0145, while a drill of row 1
    // has its ratio cut to 1 and keeps 0.005.
    return base * (milling ? ratio : std::min (1.0, ratio)) * material.chipLoadFactor;
}

}

bool FillMaterialData (MaterialDataStruct& material, int group)
{
    // Clearing first leaves nothing of an earlier material behind on failure, and sets janka back
    // to 0, which means not given.
    material = {};
    material.group = group;
    if (group < 0 || group >= materialGroupCount)
        return false;
    const auto& row = materials[group];
    material.hardness = material.defaultHardness = row.hardness;
    material.jankaDefault = row.janka;
    material.unitPower = row.unitPower;
    material.minBhn = row.minBhn;
    material.maxBhn = row.maxBhn;
    material.speedSpreadCarbide = row.spreadCarbide;
    material.speedSpreadHss = row.spreadHss;
    material.threadMillFactor = row.threadMill;
    material.pcdFactor = row.pcd;
    return true;
}

// A carbide end mill gets {7, 6} without coating, {13, 12} with coating 1 and {14, 13} with
// coating 4. A type that stands in no rule gets -1 twice, on which Calculate returns false.
ToolCutting getToolCutting (const ToolTableEntry& tool)
{
    const auto fits = [&tool] (const ToolRule& rule)
    {
        // Coatings from 4 up fit both `coated` and `hardCoated`, so the rules for hardCoated must
        // come first.
        const bool coating = rule.coating == otherwise || (rule.coating == coated && tool.coating != 0) ||
                             (rule.coating == hardCoated && tool.coating >= 4);
        return rule.types.Has (tool.type) && (rule.material == otherwise || rule.material == tool.material) && coating;
    };
    const auto rule = std::find_if (std::begin (toolRules), std::end (toolRules), fits);
    return rule != std::end (toolRules) ? rule->cutting : ToolCutting{-1, -1};
}

// Indexes outside the table, among them the -1 of getToolCutting and the group of an unset
// material, give speed 0 and factor 1, so the caller can multiply without a test.
SurfaceSpeed getSurfaceSpeed (int group, int toolClass)
{
    if (group < 0 || group >= materialGroupCount || toolClass < 0 || toolClass >= toolClassCount)
        return {0, 1};
    const double speed = speeds[group][toolClass];
    return {speed, speed > 0 ? coolantFactor (group, toolClass) : 1};
}

// Draws a straight line between the two nearest columns. Group and row index the tables unchecked,
// so the caller must keep both in range. At 0.625 inch in low carbon steel, row 6 lies halfway
// between 0.003 at 0.5 and 0.005 at 0.75, which gives 0.004.
double getChipLoad (int group, int row, double diameter)
{
    const auto* const end = std::end (diameters);
    const auto* const upper = std::lower_bound (std::begin (diameters), end, diameter);
    const int column = int (upper - diameters);
    // Outside 0.0625 to 5 inches the end columns hold. This also keeps upper[-1] and upper[0]
    // below within the array.
    if (column == 0 || upper == end)
        return chipLoadAt (group, row, column == 0 ? 0 : diameterCount - 1);
    // Both ends are corrected for the material before the line is drawn, since the ratio and its
    // cap differ from column to column.
    const double low = chipLoadAt (group, row, column - 1), high = chipLoadAt (group, row, column);
    return low + (high - low) * (diameter - upper[-1]) / (upper[0] - upper[-1]);
}

// A diameter between two rows takes the larger one: 1.2 inch falls under 1.25 and gives 0.818.
// Above 3 inches the 0 makes GetRemovalRate count the whole hole.
double getAnnularCutterArea (double diameter)
{
    for (const auto& cutter : annularCutters)
        if (diameter <= cutter.diameter)
            return cutter.area;
    return 0;
}
