#include "interpreter/state/ModalState.h"
#include "StateTestServices.h"
#include "core/TextConvert.h"
#include "interpreter/state/SystemParameters.h"
#include "testsupport/FullDisk.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>

using namespace Interpreter;

namespace
{

class ModalState : public testing::Test
{
protected:
    ModalState() : state (&services)
    {
        state.SetMachineStateProvider (&services.machine);
        state.RegisterSystemParameters();
    }

    double Read (const std::string& name) { return state.namedValues.GetIndexedValue (name, true, true); }
    bool Write (const std::string& name, double value, bool flag = true)
    {
        return state.namedValues.SetIndexedValue (name, true, true, -1, flag, value);
    }

    StateTestServices services;
    ModalStateCls state;
};

} // namespace

// ---- Parameters ----

TEST (SystemParameters, TableIsComplete)
{
    std::set<std::string> names;
    for (int i = 0; i < parameterCount; ++i)
    {
        const SystemParameter& p = systemParameters[i];
        EXPECT_EQ (p.number, i + (i < 630 ? 1 : 3)) << p.name; // 631 and 632 have no name
        EXPECT_TRUE (names.insert (p.name).second) << p.name;
        EXPECT_EQ (p.rule == WriteRule::None, p.write == ParameterWrite::No) << p.name;
        EXPECT_TRUE (p.write == ParameterWrite::No || p.target->store != nullptr) << p.name;
        EXPECT_EQ (findSystemParameter (p.number), &p);
    }
    EXPECT_EQ (findSystemParameter (631), nullptr);
    EXPECT_EQ (findSystemParameter (797), nullptr);
}

TEST_F (ModalState, AllParametersAnswer)
{
    EXPECT_EQ (state.namedValues.GetCount(), 798u);
    Write ("_start_loops", 5);
    state.RegisterSystemParameters();
    EXPECT_EQ (state.namedValues.GetCount(), 798u);
    EXPECT_EQ (Read ("_start_loops"), 0.0);

    state.measurePosition = state.measureSize = VECTOR (1, 1, 1);
    state.measureRotation = 0.0;
    state.toolTable.Add (2)->feed = 1.0;
    state.toolTable.Find (2)->spindleSpeed = 1.0;
    state.coordSysTable.Add (2);
    services.machine.probePosition.SetZero();
    services.window.ready = true;
    services.window.selectedPosition.SetZero();
    for (const SystemParameter& p : systemParameters)
        if (p.number < 700 || p.number > 753) // extents of a program: there is none
            EXPECT_TRUE (std::isfinite (state.GetValue (p.number, 2))) << p.name;
    EXPECT_TRUE (std::isnan (state.GetValue (0, 2)));
    EXPECT_TRUE (std::isnan (state.GetValue (632, 2)));
}

TEST_F (ModalState, ReadsWhereTheValueLives)
{
    state.workPosition = POSITION (1, 2, 3, 4, 5, 6, 7, 8, 9);
    state.plane = PlaneZX;
    state.feedMode = 2;
    state.feedPerRevolution = 0.1;
    state.toolTable.Add (5)->diameter = 6.0;
    state.toolTable.Find (5)->name = "F\xc3\xa4s"; // a umlaut: two bytes
    state.warpOn = true;
    for (const auto& point : {POSITION (0, 0, 1), POSITION (10, 0, 1), POSITION (0, 10, 1)})
        state.warpPoints.Add (point);
    services.machine.inputs = 5;
    services.machine.motorPosition = POSITION (1, 1, 30);
    services.settings.cameraOffset1[2] = 0.0;
    services.settings.cameraOffset2[2] = 60.0;
    services.settings.cameraOffset2[0] = 4.0;
    services.toGo = POSITION (3, 4, 0);

    const struct
    {
        const char* name;
        double value;
    } rows[] = {
        {"_x", 1},
        {"_work_axis|2", 3},
        {"_work_axis|9", unset},
        {"_work_axis", unset},
        {"_plane", 18},
        {"_distancemode_ijk", 91.1},
        {"_lathemode", 8},
        {"_cyclereturnmode", 98},
        {"_spindle", 5},
        {"_flood", 9},
        {"_motion", 800},
        {"_feedmode", 95},
        {"_feedspeed", 0.1},
        {"_tool_exists|5", 1},
        {"_tool_exists|6", 0},
        {"_tool_name|5", 3},
        {"_tool_dia_num|5", 6},
        {"_tool_dia_num|6", unset},
        {"_trans_scale_x", 1},
        {"_trans_a0", 1},
        {"_warp_offset", 1},
        {"_probe", 0},
        {"_probe_x", unset},
        {"_cam_offset_x", 2},
        {"_hw_input", 5},
        {"_hw_input_num|1", 1},
        {"_hw_input_num|2", 0},
        {"_hw_input_num|33", unset},
        {"_hw_input_num|0", unset},
        {"_hw_output_freq8", 8},
        {"_hw_output_duty2", 2},
        {"_hw_aux_num|3", 102},
        {"_hw_dist_xyz", 5},
        {"_ui_width", 0},
        {"_selected_gcode_line", -1},
        {"_meta_en", 0},
    };
    state.metaOn = true;
    for (const auto& row : rows)
    {
        const double value = Read (row.name);
        EXPECT_TRUE (value == row.value || (std::isnan (value) && std::isnan (row.value))) << row.name << " " << value;
    }
}

TEST_F (ModalState, WritesWithinLimits)
{
    state.toolTable.Add (3);
    state.coordSysTable.Add (2)->offsets.Y = 7.0;
    const struct
    {
        const char* name;
        double written, read;
        bool accepted = true;
    } rows[] = {
        {"_units", 20.9, 20},
        {"_units", 22, 20},
        {"_distancemode_ijk", 90.14, 90.1},
        {"_distancemode_ijk", 91.06, 91.1},
        {"_cyclereturnmode", 99, 99},
        {"_selected_tool", 999.6, 1000},
        {"_selected_tool", 1000, 1000},
        {"_coordsys", 0.49, 1, false},
        {"_coordsys", unset, 1, false},
        {"_coordsys", 5, 5},
        {"_coordsys", 1.5, 2},
        {"_workoff_x", 2e6, 1e6},
        {"_workoff_x", unset, unset},
        {"_tooloff", 5e-14, 0},
        {"_tooloff", 2e-13, 1},
        {"_measure", 0.0000005, 0},
        {"_measure", -0.000002, 1},
        {"_axisscale_i", 0, 1},
        {"_axisscale_i", -2, -2},
        {"_tool_dia_num|3", -3, 0},
        {"_tool_dia_num|4", 5, unset},
        {"_motoroutputorder_1", 8, 8},
        {"_motoroutputorder_1", 8.4, -1},
        {"_limitpin_xn", 9, 9},
        {"_limitpin_xn", 9.4, 0},
        {"_home_dir_x", -1, -1},
        {"_home_dir_x", -1.4, 0},
        {"_spindle_rc_lo", 199.9, 200},
        {"_spindle_rc_hi", 3000.4, 3000},
        {"_spindle_freq_min", 500000.4, 0},
        {"_spindle_pwm_freq", 9.4, 10},
        {"_motorspeed_axis|3", 50, 50},
        {"_motorspeed_x", unset, 50},
        {"_jog_stepdef", 3000, 2500},
        {"_probe_size_axis|2", -4, -4},
        {"_hw_returnparam", -2.7, -2},
        {"_x", 5, 0, false},
        {"_spindle_usepwm", 1, 0, false},
        {"_hw_serial", 1, 0, false},
    };
    services.settings.motorMaxSpeed[0] = 50.0;
    services.settings.spindleFreqMode = 0;
    for (const auto& row : rows)
    {
        EXPECT_EQ (Write (row.name, row.written), row.accepted) << row.name;
        const double value = Read (row.name);
        EXPECT_TRUE (value == row.read || (std::isnan (value) && std::isnan (row.read))) << row.name << " " << value;
    }
    EXPECT_EQ (state.coordSysOffset.Y, 7.0); // taken from the table

    Write ("_motorlimit_xn", -5);
    EXPECT_EQ (services.settings.motorLimitNeg[0], -5.0);
    EXPECT_EQ (services.settings.motionLimitNeg[0], -5.0);

    EXPECT_TRUE (Write ("_motorspeed_x", 60, false)); // not while a program is only read
    EXPECT_EQ (Read ("_motorspeed_x"), 50.0);
    EXPECT_TRUE (Write ("_workoff_y", 3, false));
    EXPECT_EQ (Read ("_workoff_y"), 3.0);
}

TEST_F (ModalState, ProbeOfTheToolTable)
{
    services.settings.probeUseToolTable = 1;
    services.settings.probeOffX = 1.0;
    state.toolTable.Add (1)->type = 1;
    state.toolTable.Add (2)->type = ToolProbe;

    Write ("_current_tool", 1);
    Write ("_probe_offx", 15);
    EXPECT_TRUE (std::isnan (Read ("_probe_offx")));
    Write ("_current_tool", 2);
    Write ("_probe_offx", 15);
    Write ("_probe_swdist", 3);
    EXPECT_EQ (Read ("_probe_offx"), 10.0);
    EXPECT_EQ (Read ("_probe_off_axis|0"), 10.0);
    EXPECT_EQ (state.toolTable.GetOffX (2), 10.0);
    EXPECT_EQ (services.settings.probeOffX, 1.0);
    EXPECT_EQ (services.settings.probeSwDist, 3.0);
}

TEST_F (ModalState, UnitsOfExpressions)
{
    services.settings.units = 1;
    state.workPosition = POSITION (25.4, 0, 0, 90, 0, 0, 0, 0, 0);
    double value = 0.0;
    EXPECT_TRUE (state.GetSymbol ("_x", value));
    EXPECT_EQ (value, 1.0);
    EXPECT_TRUE (state.GetSymbol ("_a", value));
    EXPECT_EQ (value, 90.0);

    // Degrees and revolutions are no lengths.
    EXPECT_TRUE (state.SetSymbol ("_speed_spindle", 1000));
    EXPECT_TRUE (state.SetSymbol ("_speed_traverseabc", 1000));
    EXPECT_TRUE (state.SetSymbol ("_speed_traverse", 100));
    EXPECT_EQ (services.settings.speedSpindle, 1000.0);
    EXPECT_EQ (services.settings.speedTraverseABC, 1000.0);
    EXPECT_EQ (services.settings.speedTraverse, 2540.0);

    EXPECT_FALSE (state.GetSymbol ("_own", value));
    EXPECT_TRUE (state.SetSymbol ("_own", 4));
    EXPECT_TRUE (state.GetSymbol ("_own", value));
    EXPECT_FALSE (state.HasSymbol ("_"));
    EXPECT_FALSE (state.SetSymbol ("x", 4));

    EXPECT_TRUE (state.SetSymbolDry ("_speed_spindle", 5));
    EXPECT_EQ (services.settings.speedSpindle, 1000.0);
}

TEST (StepsPerUnit, WaitsForTheMachineAndLeavesTheMotors)
{
    SettingsStruct settings;
    MachineStatusStruct status;
    status.motorSteps[0] = 1000;
    status.motorPosition[0] = 10.0;
    settings.motorStepsPerUnit[0] = settings.motorStepsPerUnit[1] = 100.0;
    StepsPerUnitChanges changes;
    changes.Set (0, 200.0);
    changes.Set (-1, 200.0);
    EXPECT_EQ (settings.motorStepsPerUnit[0], 100.0);
    EXPECT_TRUE (changes.Store (settings, status));
    EXPECT_FALSE (changes.Store (settings, status));
    EXPECT_EQ (settings.motorStepsPerUnit[0], 200.0);
    EXPECT_EQ (settings.motorStepsPerUnit[1], 100.0);
    EXPECT_EQ (status.motorPosition[0], 5.0);
}

// ---- Reset and copies ----

TEST_F (ModalState, ResetGroups)
{
    services.settings.programUnits = 2;
    services.settings.programPlane = 5;
    services.settings.programDistanceModeIJK = 7;
    services.settings.programLatheMode = 1;
    for (double& tolerance : services.settings.motionBlendTolerance)
        tolerance = 0.0;
    state.workOffset.X = 5.0;
    state.axisOffset.X = 5.0;
    state.Reset (false, false, false);
    EXPECT_EQ (state.units, UnitsMillimetres);
    EXPECT_EQ (state.plane, PlaneXY);
    EXPECT_EQ (state.arcCentreMode, 1);
    EXPECT_EQ (state.latheMode, 1);
    EXPECT_EQ (state.blendMode, 1);
    EXPECT_EQ (state.axisOffset.X, 0.0);
    EXPECT_EQ (state.workOffset.X, 5.0);
    EXPECT_EQ (state.namedValues.GetCount(), 798u);

    services.settings.motionBlendTolerance[1] = 0.5;
    state.Reset (true, true, true);
    EXPECT_EQ (state.blendMode, 0);
    EXPECT_EQ (state.blendTolerance, 0.5);
    EXPECT_EQ (state.workOffset.X, 0.0);
    EXPECT_EQ (state.namedValues.GetCount(), 0u);
}

TEST_F (ModalState, CopiesStandOnTheirOwn)
{
    state.workOffset.X = 5.0;
    state.toolTable.Add (3)->diameter = 6.0;
    state.toolTableChanged = true;
    state.SetNumber ("n", 1);
    state.SetNumber ("n", 2);
    state.RegisterSystemParameters();

    ModalStateCls copy;
    copy.CopyFrom (nullptr, true);
    copy.CopyFrom (&state, true);
    EXPECT_EQ (copy.toolTable.GetDiameter (3), 6.0);
    EXPECT_FALSE (copy.toolTableChanged);
    EXPECT_EQ (copy.GetNumber ("n"), 2.0);
    copy.namedValues.SetValue (std::string ("_workoff_x"), true, true, -1, false, 9.0);
    EXPECT_EQ (copy.workOffset.X, 9.0);
    EXPECT_EQ (state.workOffset.X, 5.0);

    copy.CopyFrom (&copy, false);
    EXPECT_EQ (copy.namedValues.GetCount(), 798u);
    copy.CopyFrom (&state, false);
    EXPECT_EQ (copy.namedValues.GetCount(), 0u);
    EXPECT_TRUE (std::isnan (copy.GetNumber ("n")));
}

// ---- Coordinates ----

TEST_F (ModalState, ThereAndBack)
{
    state.toolOffsetOn = true;
    state.toolOffset.Z = 30.0;
    state.workOffset = POSITION (10, 20, 0, 5, 0, 0, 1, 2, 3);
    state.axisOffset.Y = -3.0;
    state.scaleXYZ = VECTOR (2, unset, -1);
    state.scaleUVW = VECTOR (0.5, 1, 1);
    state.scaleCentreXYZ = VECTOR (1, unset, 0);
    state.rotationAngleXYZ = 30.0;
    state.rotationCentreXYZ = VECTOR (4, 5, 6);
    state.rotationAngleUVW = -20.0;
    state.coordSysRotation = 45.0;
    state.coordSysOffset = POSITION (100, 200, 300, 10, 0, 0, 0, 0, 0);
    state.transform.Rotate (10, 20, 30);
    const POSITION work (1, 2, 3, 4, 5, 6, 7, 8, 9);
    for (const int plane : {PlaneXY, PlaneYZ, PlaneZX})
    {
        state.plane = plane;
        const POSITION machine = state.ToMachine (work);
        EXPECT_FALSE (machine.IsEqual (work));
        EXPECT_TRUE (state.ToWork (machine).IsEqual (work)) << state.ToWork (machine).ToString();
    }
}

TEST_F (ModalState, EachStepOfTheWayToTheMachine)
{
    const POSITION x1 (1, 0, 0, 0, 0, 0, 1, 0, 0);
    state.rotationAngleXYZ = 90.0;
    EXPECT_TRUE (state.ToMachine (x1).IsEqual (POSITION (0, 1, 0, 0, 0, 0, 1, 0, 0)));
    state.rotationAngleXYZ = 0.0;
    state.coordSysRotation = 90.0;
    EXPECT_TRUE (state.ToMachine (x1).IsEqual (POSITION (0, 1, 0, 0, 0, 0, 0, 1, 0)));
    state.coordSysRotation = 0.0;

    state.workOffset.X = 10.0;
    state.scaleXYZ = VECTOR (2, 2, 2);
    state.scaleUVW = VECTOR (3, 3, 3);
    EXPECT_TRUE (state.ToMachine (x1).IsEqual (POSITION (12, 0, 0, 0, 0, 0, 3, 0, 0)));
    state.scaleXYZ.X = 0.0; // counts as 1: the way back divides by it
    EXPECT_EQ (state.ToWork (POSITION (12, 0, 0)).X, 2.0);

    // What is not set counts as 0, on its axis and on those that turn with it.
    state.coordSysOffset.Y = state.coordSysRotation = state.rotationAngleXYZ = unset;
    state.workOffset.Y = state.axisOffset.X = unset;
    EXPECT_TRUE (state.ToWork (POSITION (12, 3, 0)).IsEqual (POSITION (2, 1.5, 0)));
    double xyz = 0.0, uvw = 0.0;
    EXPECT_TRUE (state.GetProgramOrigin (xyz, uvw).IsEqual (POSITION (10, 0, 0)));
    EXPECT_EQ (xyz, 0.0);

    EXPECT_EQ (state.WorkToMachine (POSITION(), true, true, true, 0.3).Z, 0.3);
    EXPECT_EQ (state.WorkToMachine (POSITION(), true, true, false, 0.3).Z, 0.0);

    state.toolOffsetOn = true;
    state.toolOffset.X = 50.0;
    EXPECT_EQ (state.GetProgramOrigin (xyz, uvw).X, 10.0); // without the tool
}

TEST (Conversions, PolarWords)
{
    POSITION out;
    double angle = 0.0, distance = 0.0;
    const POSITION in (10, 30, 5);
    EXPECT_FALSE (splitPlaneCoords (1, PlaneXY, in, out, angle, distance, unset, unset));
    EXPECT_EQ (distance, 10.0);
    EXPECT_EQ (angle, 30.0);
    EXPECT_TRUE (std::isnan (out.X) && std::isnan (out.Y) && out.Z == 5.0);
    EXPECT_TRUE (splitPlaneCoords (0, PlaneXY, in, out, angle, distance, 1.0, unset));
    EXPECT_EQ (out.X, 10.0);
}

// ---- Texts ----

TEST_F (ModalState, ExpandsReferences)
{
    state.toolTable.Add (3)->name = "Six";
    state.toolTable.Add (4)->name = "$<_tool_name|4>"; // names itself
    state.currentTool = 3;
    state.programName = "part";
    state.namedTexts["operator"] = "Ann";
    for (const auto& [name, value] : std::map<std::string, double>{{"1000", 2}, {"1001", 'H'}, {"1002", 'i'}})
        Write (name, value);

    const struct
    {
        std::string text, expanded;
    } rows[] = {
        {"$<_toolchangename> $<_current_tool>", "??? Six"},
        {"$<_tool_name|3>, $<_tool_name|12>, $<_tool_name|x>.", "Six, ???, ."},
        {"$<_tool_name|3", "$<_tool_name|3"},
        {"$<name>$<desc>$<axis|3>$<axis|9>", "partA"},
        {"$<500> $<-1> $<1000> $<2000>", "ERROR ERROR Hi "},
        {"$<operator>$<nobody>", "Ann"},
        {"$<open $<name", "$<open $<name"},
    };
    for (const auto& row : rows)
    {
        std::string text = row.text;
        state.ExpandText (text);
        EXPECT_EQ (text, row.expanded) << row.text;
    }
    std::string text = "$<_tool_name|4>";
    state.ExpandText (text); // ends
}

// ---- Files ----

TEST_F (ModalState, TablesAndOffsetsSurviveARestart)
{
    TempFolder folder;
    folder.write ("Parameters.txt", "; own names\n_mine 5 7\n _indented 6\nno 5\n_empty\n_coordsys 2\n_workoff_x 1.5\n");
    folder.write ("CoordinateSystem.txt", "N2 X9\nnonsense\n");
    state.SetSymbol ("_early", 1); // does not keep the file from being read
    state.LoadTables (utf8ToWide (folder.path()));
    EXPECT_EQ (Read ("_mine"), 5.0);
    EXPECT_EQ (Read ("_indented"), 6.0);
    EXPECT_EQ (state.workOffset.X, 1.5);
    EXPECT_EQ (state.coordSysOffset.X, 9.0);
    EXPECT_NE (services.told.find ("nonsense"), std::string::npos);

    state.toolTable.Add (3);
    ASSERT_TRUE (state.SaveToolTable());
    state.SetSymbol ("_tool_dia_num|3", 6); // not saved when the settings are applied
    state.workOffset.X = 2.5;
    state.home2.W = -1.0;
    state.LoadTables (utf8ToWide (folder.path()));
    EXPECT_EQ (state.toolTable.GetDiameter (3), 6.0);
    EXPECT_EQ (state.workOffset.X, 2.5);
    ASSERT_TRUE (state.SaveTables());

    ModalStateCls next (&services);
    next.LoadTables (utf8ToWide (folder.path()));
    EXPECT_EQ (next.workOffset.X, 2.5);
    EXPECT_EQ (next.home2.W, -1.0);
    EXPECT_EQ (next.coordSys, 2);
    EXPECT_EQ (next.namedValues.GetValue (std::string ("_mine"), true, true, -1), 5.0);
    EXPECT_EQ (next.toolTable.GetDiameter (3), 6.0);
    const std::string file = TempFolder::read (folder.file ("Parameters.txt"));
    EXPECT_EQ (file.substr (0, file.find ('\n') + 17), "_coordsys 2\n\n_workoff_x 2.5\n");
    EXPECT_EQ (file.substr (file.find ("_empty")), "_empty \n_indented 6.0\n_mine 5.0\n");

    TempFolder other; // another profile starts afresh
    next.LoadTables (utf8ToWide (other.path()));
    EXPECT_EQ (next.workOffset.X, 0.0);
    EXPECT_EQ (next.toolTable.Count(), 0);
    EXPECT_FALSE (next.namedValues.Contains ("_mine"));
}

TEST_F (ModalState, TheToolAndItsOffsetSurviveARestart)
{
    TempFolder folder;
    state.LoadTables (utf8ToWide (folder.path()));
    state.units = 1; // the file has none
    state.selectedTool = state.currentTool = state.measuredTool = 3;
    state.toolOffsetOn = true;
    state.toolOffset.Z = 31.2093;
    ASSERT_TRUE (state.SaveTables());
    const std::string plain = TempFolder::read (folder.file ("Parameters.txt")); // as before sign and row were kept
    EXPECT_NE (plain.find ("_tooloff 1.0\n"), std::string::npos);
    state.toolOffsetSign = -1;
    state.toolOffsetTool = 7;
    state.measuredTool = 4;
    for (const bool unknown : {false, true})
    {
        state.toolUnknown = unknown;
        ASSERT_TRUE (state.SaveTables());
        for (int start = 0; start < 2; ++start)
        {
            ModalStateCls next (&services);
            next.LoadTables (utf8ToWide (folder.path()));
            EXPECT_EQ (next.currentTool, unknown ? 0 : 3);
            EXPECT_EQ (next.toolUnknown, unknown);
            EXPECT_TRUE (next.toolOffsetOn);
            EXPECT_EQ (next.toolOffset.Z, 31.2093);
            EXPECT_EQ (next.toolOffsetSign, -1);
            EXPECT_EQ (next.toolOffsetTool, 7);
            EXPECT_EQ (next.measuredTool, unknown ? -1 : 4);
            ASSERT_TRUE (next.SaveTables());
        }
    }

    // The file of another profile takes the place of all of it.
    state.toolUnknown = false;
    folder.write ("Parameters.txt", plain);
    state.ReadParameterFile (utf8ToWide (folder.file ("Parameters.txt")));
    EXPECT_EQ (state.toolOffsetSign, 1);
    EXPECT_EQ (state.toolOffsetTool, -1);
    EXPECT_EQ (state.measuredTool, 3); // an older file doesn't tell
    folder.write ("Parameters.txt", "_workoff_z 1.0\n");
    state.ReadParameterFile (utf8ToWide (folder.file ("Parameters.txt")));
    EXPECT_FALSE (state.toolOffsetOn);
    EXPECT_EQ (state.toolOffset.Z, 0.0);
}

TEST_F (ModalState, TheFirstSystemIsInForceWithoutAParameterFile)
{
    TempFolder folder;
    folder.write ("CoordinateSystem.txt", "N1 X9 R30\n");
    for (int start = 0; start < 2; ++start)
    {
        ModalStateCls next (&services);
        next.LoadTables (utf8ToWide (folder.path()));
        EXPECT_EQ (next.coordSysOffset.X, 9.0) << start;
        EXPECT_EQ (next.coordSysRotation, 30.0) << start;
        ASSERT_TRUE (next.SaveTables());
    }
}

// Another thread writes when the disk answers: the state may hold something newer then, or be gone.
TEST_F (ModalState, ASaveThatComesLateReplacesNothingNewer)
{
    TempFolder folder;
    std::function<void()> last;
    {
        ModalStateCls other (&services);
        other.LoadTables (utf8ToWide (folder.path()));
        other.workOffset.X = 2.5;
        const auto late = other.MakeSave (other);
        other.workOffset.X = 3.5;
        ASSERT_TRUE (other.SaveTables());
        late();
        EXPECT_NE (TempFolder::read (folder.file ("Parameters.txt")).find ("_workoff_x 3.5"), std::string::npos);
        other.workOffset.X = 4.5;
        last = other.MakeSave (other);
    }
    last();
    EXPECT_NE (TempFolder::read (folder.file ("Parameters.txt")).find ("_workoff_x 4.5"), std::string::npos);
}

TEST_F (ModalState, AFullDiskIsToldAndCostsNothing)
{
    TempFolder folder;
    state.LoadTables (utf8ToWide (folder.path()));
    state.workOffset.X = 2.5;
    ASSERT_TRUE (state.SaveTables());
    const std::string before = TempFolder::read (folder.file ("Parameters.txt"));

    state.workOffset.X = 3.5;
    state.toolTable.Add (1)->offset.Z = 80;
    state.coordSysTable.Add (2)->offsets.X = 7;
    state.toolTableChanged = state.coordSysTableChanged = true;
    {
        const FullDisk disk;
        EXPECT_FALSE (state.SaveTables());
        // Settings are applied: the older files must not take the place of what was measured.
        state.LoadTables (utf8ToWide (folder.path()));
    }
    EXPECT_TRUE (state.toolTableChanged && state.coordSysTableChanged);
    EXPECT_EQ (state.toolTable.Find (1)->offset.Z, 80);
    EXPECT_EQ (state.coordSysTable.GetOffsets (2).X, 7);
    EXPECT_NE (services.told.find ("Work offsets"), std::string::npos);
    EXPECT_NE (services.told.find ("tool table"), std::string::npos);
    EXPECT_EQ (TempFolder::read (folder.file ("Parameters.txt")), before);

    state.LoadTables (utf8ToWide (folder.path()));
    EXPECT_FALSE (state.toolTableChanged);
    EXPECT_NE (TempFolder::read (folder.file ("ToolTable.txt")).find ("Z80"), std::string::npos);
}

// What a damaged file still holds is used, and nothing of it is lost at the next save.
TEST_F (ModalState, DamagedTablesAreToldAndKept)
{
    using namespace std::string_literals;
    const struct
    {
        const char* file;
        std::string content;
        bool told;
    } cases[] = {{"ToolTable.txt", "T1 D6.0\nT2 D\0.0;x\nT3 D8.0\n"s, true},
                 {"ToolTable.txt", "\0\0\0\nT3 D8.0\n"s, true},
                 {"ToolTable.txt", "T3 D8.0\nT4 D9.0 X0.0 Y0.0 Z-1", true}, // it was -125
                 {"ToolTable.txt", "T3 D8.0\n", false},
                 {"CoordinateSystem.txt", "N1 X5.0\nN2 X\0.0\n"s, true},
                 {"Parameters.txt", "_home1_x 1\n_workoff_x q7\n", true},
                 {"Parameters.txt", "", true},
                 {"Parameters.txt", "_tool 2\n_tooloff_z 1", true}, // it was 12.5: nobody knows the tool
                 {"Parameters.txt", "; mine\n\n_mine\n", false}};
    for (const auto& [name, content, told] : cases)
    {
        TempFolder folder;
        const auto path = folder.write (name, content);
        StateTestServices operatorServices;
        ModalStateCls next (&operatorServices);
        next.LoadTables (utf8ToWide (folder.path()));
        EXPECT_EQ (operatorServices.told.find (path) != std::string::npos, told) << name << ": " << content;
        EXPECT_EQ (next.toolUnknown, content.find ("_tooloff") != std::string::npos) << content;
        if (content.find ("T3") != std::string::npos)
            EXPECT_EQ (next.toolTable.GetDiameter (3), 8);

        ASSERT_TRUE (next.SaveTables());
        const auto kept = path.substr (0, path.size() - 4) + ".unreadable.txt";
        EXPECT_EQ (TempFolder::read (kept), told ? content : "") << name << ": " << content;
    }
}
