/*
 * Lets the probing subprograms measure simulated workpieces of known shape and compares what they
 * report within a small tolerance. TryAll comes first and installs a machine with one obstacle,
 * which asks the member touches at each position; a test changes the workpiece by assigning that
 * member. Try does this case by case: it clears the way, goes to machine zero, puts the workpiece
 * there, runs the call and evaluates the expected results. Parameters, modes and warp points
 * outlast a case, so later tests put them back themselves.
 */
#include "app/macros/tests/MachineScripts.h"

#include "app/macros/DefaultScripts.h"
#include "ui/dialogs/WarpDialog.h"
#include "ui/widgets/DialogHost.h"

// The probe-and-measure subprograms on workpieces of known sizes. The tip has a radius of 1, so the machine touches a face that
// far in front of it.
class Measuring : public MachineScripts
{
protected:
    void TryAll (const std::function<void()>& prepare = {})
    {
        // The lambda holds this and not a copy of the workpiece, so a new value of touches counts
        // from the next position on.
        Connect ([this] (SimMachine& sim) { sim.AddObstacle ([this] (const POSITION& tip) { return touches (tip); }); });
        PrepareProbe();
        // These values replace some of those that PrepareProbe has just set and therefore have to
        // follow it.
        Set ("_probe_speed = 3000; _probe_speed_low = 300; _probe_swdist = 0.2; _probe_trav = 1; _probe_length = 20");
        if (prepare)
            prepare();
    }

    // The call is a bare pointer, often into a temporary string that lives only until the end of
    // the statement with Try, so a Case must not be kept longer. The names in results are
    // evaluated as expressions and may also be calls such as towork(_measure_x, 0).
    struct Case
    {
        const char* call;
        std::function<bool (const POSITION&)> workpiece;
        std::vector<std::pair<const char*, double>> results;
    };

    void Try (const std::vector<Case>& cases)
    {
        for (const auto& c : cases)
        {
            // The workpiece is taken away before the machine goes back, first up to Z0 and then
            // across, so that the way to the start cannot run into the last one.
            touches = {[] (const POSITION&) { return false; }};
            ASSERT_TRUE (RunCode ("G90 G53 G00 Z0\nG53 G00 X0 Y0"));
            touches = c.workpiece;
            ASSERT_TRUE (RunCode (c.call)) << c.call;
            for (const auto& [name, value] : c.results)
                EXPECT_NEAR (Get (name), value, 0.03) << c.call << " " << name << "\n" << Log();
        }
    }

    std::function<bool (const POSITION&)> touches = [] (const POSITION&) { return false; };
};

TEST_F (Measuring, EdgesAndCorners)
{
    TryAll();
    // The first face stops the machine at Y-2 and lies one radius beyond, at -3; the inner corners
    // go from 2 and 3 to 3 and 4 likewise. The second edge leans by atan 0.25 = 14.036 degrees
    // from the Y axis, whose own angle is 90. For the outer corner the radius counts the other
    // way: contact at X-3 and Y-4 means faces at -2 and -3.
    Try ({{"G65 P130 H1 E-1", [] (auto& tip) { return tip.Y <= -2; }, {{"_measure_y", -3}, {"_return", 0}}},
          {"G65 P135 H0 E1 D4", [] (auto& tip) { return tip.X + 0.25 * tip.Y >= 2; }, {{"_measure_rot", 90 + 14.036}}},
          {"G65 P140 H0 E1", [] (auto& tip) { return tip.X >= 2 || tip.Y >= 3; }, {{"_measure_x", 3}, {"_measure_y", 4}}},
          {"G65 P140 H1 E1", [] (auto& tip) { return tip.X <= -2 || tip.Y >= 3; }, {{"_measure_x", -3}, {"_measure_y", 4}}},
          {"G65 P145 H0 E1 D4",
           [] (auto& tip) { return tip.Z <= -1 && tip.X >= -3 && tip.Y >= -4; },
           {{"_measure_x", -2}, {"_measure_y", -3}, {"_machine_x", -2}}}});
}

TEST_F (Measuring, SlotsTabsAndProtrusions)
{
    TryAll();
    // In the slot the machine touches at -2 and 3, so the middle is 0.5 and the width 5 plus two
    // radii, 7. Around a tab or a protrusion the radii come off instead: contact 4 to each side of
    // the middle is a way of 8 and a size of 6.
    Try ({{"G65 P160 H0",
           [] (auto& tip) { return tip.X <= -2 || tip.X >= 3; },
           {{"_measure_x", 0.5}, {"_measure_sizex", 7}, {"_machine_x", 0.5}}},
          {"G65 P165 H1 D6",
           [] (auto& tip) { return tip.Z <= -1 && std::abs (tip.Y - 1) <= 4; },
           {{"_measure_y", 1}, {"_measure_sizey", 6}}},
          {"G65 P155 I6 J4",
           [] (auto& tip) { return tip.Z <= -1 && std::abs (tip.X - 1) <= 4 && std::abs (tip.Y + 0.5) <= 3; },
           {{"_measure_x", 1}, {"_measure_y", -0.5}, {"_measure_sizex", 6}, {"_measure_sizey", 4}}}});
}

TEST_F (Measuring, Surfaces)
{
    TryAll();
    const auto slope = [] (auto& tip) { return tip.Z <= -1.5 + 0.1 * tip.X; };
    // The probe's size in Z is 0, so heights are reported as touched. The slope averages to its
    // height in the middle, -1.5, whether one point or several are taken.
    Try ({{"G65 P190", slope, {{"_return", -1.5}}},
          {"G65 P191 D8", slope, {{"_return", -1.5}}},
          {"G65 P192 D8", slope, {{"_return", -1.5}, {"_machine_x", 0}}}});
    // Three points evenly spread on that circle lie at X4, X-2 and X-2, and a slope of 0.1 over a
    // distance of 6 gives 0.6.
    EXPECT_TRUE (Log().contains ("Max delta: 0.6")) << Log(); // three points, 4 from the middle
    EXPECT_TRUE (Log().contains ("Max delta: 0.4")) << Log();
}

// What a measurement sets, and what it offers to set, makes a zero of the place that was touched.
TEST_F (Measuring, OffsetsOfATurnedWorkpieceUnderASurface)
{
    TryAll();
    for (const double x : {-100, 100})
        for (const double y : {-100, 100})
            Globals().program->state.warpPoints.Add ({x, y, -0.7});
    const auto corner = [] (auto& tip) { return tip.X >= 2 || tip.Y >= 3; }; // the machine is at X3 Y4 then
    const auto top = [] (auto& tip) { return tip.Z <= -1.5; };
    // Four things shift the work zero together: the coordinate system with its turn of 30 degrees,
    // the work offset, the G52 shift and the warp points above. An offset that leaves one of them
    // out misses the place.
    const std::string turned = "G10 L2 P2 X1 Y-2 Z4 R30\nG55\nG92.1 X2 Y3 Z0.5\nG52 X1 Y-1 Z0.5\n";
    const double c = std::cos (30 * 3.14159265358979 / 180), s = 0.5;
    // With the zero in the corner at X3 Y4, a move to work X-5 Y-4 turned by 30 degrees ends at 3
    // - 5c + 4s and 4 - 5s - 4c, about 0.67 and -1.96.
    for (const std::string offered : {"$<cmd_setworkoffset>", "$<cmd_setcsoffset>"})
        Try ({{(turned + "G65 P140 H0 E1\n" + offered + "\nG90 G0 X-5 Y-4").c_str(),
               corner,
               {{"_machine_x", 3 - 5 * c + 4 * s}, {"_machine_y", 4 - 5 * s - 4 * c}}},
              {(turned + "G65 P130 H0 E1\nG65 P102 H0 E1\n" + offered).c_str(), corner, {{"towork(_measure_x, 0)", 0}}},
              {(turned + "G65 P190\n" + offered).c_str(), top, {{"towork(_measure_z, 2)", 0}}}});
    // These two subprograms set the offset themselves, without an offered command. The second case
    // expects no results; it only undoes the plane, the turn, the shift and the matrix before the
    // next round.
    for (const std::string call : {"G65 P120 R1", "G65 P121 R1"})
        for (const std::string shifted :
             {"", "G52 X4 Y3 Z1.25\n", "G18\nG68 X2 Z5 R20\n", "G10 L3 X1 Y0 Z0 A0 B1 C0 I0 J0 K2\nM55 P1\n"})
            Try ({{(turned + shifted + call).c_str(), top, {{"towork(_measure_z, 2)", 0}}},
                  {"G69 G52.1 G17\nG10 L3 X1 Y0 Z0 A0 B1 C0 I0 J0 K1", top, {}}});
    Globals().program->state.warpPoints.Clear();
}

// Whatever else turns, scales or shifts the operator's programs: in his modes the offered line makes a zero of the place.
TEST_F (Measuring, OffersCountInTheOperatorsModes)
{
    TryAll();
    for (const double x : {-100, 100})
        for (const double y : {-100, 100})
            Globals().program->state.warpPoints.Add ({x, y, -0.7});
    // Takes the command's built-in text and puts the operator's answer in place of the dialog, so
    // the script runs through without a box.
    const auto script = [] (CommandID id, const char* answer)
    { return GetDefaultCommandScript (*commands().GetCommand (id)).replace ("(dlgshow)", answer).toStdString(); };
    // Begins by cancelling units, plane, turn, scale and matrix, because each round inherits the
    // modes of the one before.
    const std::string start = "G21 G17 G69 G50\nG10 L3 X1 Y0 Z0 A0 B1 C0 I0 J0 K0\nG10 L2 P2 X1 Y-2 Z4 R30\nG55\n"
                              "G92.1 X2 Y3 Z0.5\nG52 X1 Y-1 Z0.5\n";
    // The vectors 1.6, 1.2 and -1, 1.5 have neither length 1 nor a right angle between them, so
    // this matrix stretches and skews besides turning.
    const std::string matrix = "G10 L3 X1.6 Y1.2 Z0 A-1 B1.5 C0 I1 J2 K3\nM55 P1\n";
    const auto face = [] (auto& tip) { return tip.X >= 2 || tip.Y >= 3; }; // the machine is at X3 Y4 then
    const auto top = [] (auto& tip) { return tip.Z <= -1.5; };
    for (const std::string mode :
         {"G68 X2 Y5 R20\n", "G51 X1 Y2 Z1 I2 J-0.5 K3\nG68 R-50\n", "G18\n", "G51 P2\nG20\n", matrix.c_str()})
    {
        const std::string state = start + mode;
        // Measures once, then runs each offered command from machine zero with the workpiece gone.
        // The offer can therefore rely only on the stored measurement and not on where the probe
        // stands. The state is set up anew each time, so the second offer does not build on the
        // first.
        const auto offers = [&] (const std::string& measuring, auto workpiece, const std::string& move, auto results)
        {
            Try ({{(state + measuring).c_str(), workpiece, {}}});
            for (const std::string offered : {"$<cmd_setworkoffset>\n", "$<cmd_setcsoffset>\n"})
                Try ({{(state + offered + move).c_str(), [] (auto&) { return false; }, results}});
        };
        using Results = std::vector<std::pair<const char*, double>>;
        offers (script (805, "#<orient> = 1"), face, {}, Results{{"towork(_measure_x, 0)", 0}});
        offers (script (807, "#<corner> = 1"), face, "G90 G0 X0 Y0", Results{{"_machine_x", 3}, {"_machine_y", 4}});
        offers ("G65 P190", top, {}, Results{{"towork(_measure_z, 2)", 0}});
    }
    // In this combination of plane and turn both offers have to leave the numbers as start has set
    // them, work offset X2 and coordinate system X1. The last case only restores the modes.
    Try ({{(start + "G18 G68 R20\nG65 P140 H0 E1\n$<cmd_setworkoffset>\n$<cmd_setcsoffset>").c_str(),
           face,
           {{"_workoff_x", 2}, {"_coordsys_x", 1}}},
          {start.c_str(), face, {}}});
    Globals().program->state.warpPoints.Clear();
}

// Row by row, there and back.
TEST_F (Measuring, AGridOfPoints)
{
    TryAll();
    touches = [] (auto& tip) { return tip.Z <= -0.5 + 0.1 * tip.Y; };
    // The text ends at the equals sign, and the loop appends 1 or 0 to it.
    const auto answers = "#<sizeX>=2\n#<sizeY>=1.2\n#<stepX>=0.5\n#<stepY>=0.5\n#<return>=0.3\n#<exact>=";
    for (const bool exact : {true, false})
    {
        ASSERT_TRUE (RunCode ("G90 G53 G00 Z0\nG53 G00 X0 Y0"));
        const auto script =
            GetDefaultCommandScript (*commands().GetCommand (815)).replace ("(dlgshow)", answers + juce::String (int (exact)));
        ASSERT_TRUE (RunCode (script.toStdString()));
        // Held to the end of the pass, so the list cannot change while it is compared.
        const std::lock_guard<std::mutex> guard (Globals().program->pointsLock);
        const auto& points = Globals().program->points;
        // A length of 2 in steps of 0.5 makes 5 points in a row. A width of 1.2 needs 4 rows:
        // exact steps of 0.5 reach out to 1.5, while otherwise three steps of 0.4 fit the width.
        ASSERT_EQ (points.GetCount(), 5 * 4) << Log();
        const double step = exact ? 0.5 : 0.4;
        // Point 4 ends the first row at X2, point 5 begins the next one at the same X, and point 9
        // is back at X0. The fourth row runs backwards too, so point 19 ends at X0.
        for (const auto& [index, x, y] : {std::tuple (4, 2.0, 0.0), {5, 2.0, step}, {9, 0.0, step}, {19, 0.0, 3 * step}})
        {
            EXPECT_NEAR (points.GetPosition (index).X, x, 0.01) << index;
            EXPECT_NEAR (points.GetPosition (index).Y, y, 0.01) << index;
            EXPECT_NEAR (points.GetPosition (index).Z, -0.5 + 0.1 * y, 0.01) << index;
        }
    }
}

// Measured, taken over as a surface to follow, the work zero set on it: then the tool stays on it.
TEST_F (Measuring, AProgramFollowsTheSurface)
{
    const auto height = [] (double x, double y) { return -1.5 + 0.05 * x + 0.02 * y; };
    TryAll();
    touches = [&] (auto& tip) { return tip.Z <= height (tip.X, tip.Y); };
    ASSERT_TRUE (RunCode ("G90 G53 G00 Z0\nG53 G00 X0 Y0"));
    const auto answers = "#<sizeX>=6\n#<sizeY>=4\n#<stepX>=2\n#<stepY>=2\n#<return>=0.5\n#<exact>=1";
    ASSERT_TRUE (RunCode (GetDefaultCommandScript (*commands().GetCommand (815)).replace ("(dlgshow)", answers).toStdString()));
    // 6 / 2 + 1 = 4 points in a row and 4 / 2 + 1 = 3 rows.
    ASSERT_EQ (Globals().program->points.GetCount(), 4 * 3) << Log();

    ASSERT_TRUE (Until ([] { return Run (Command::warpProgram); }));
    auto* window = dynamic_cast<MyDocumentWindow*> (juce::Component::getCurrentlyModalComponent());
    auto* dialog = dynamic_cast<Comp_Warp*> (dynamic_cast<Form_Comp*> (window->getContentComponent())->GetComponent());
    // Has to exist before the button is pressed, as it closes the box that follows and records
    // that there was one.
    BoxCloser operatorReads;
    dialog->buttonClicked (&dialog->pointsButton);
    ASSERT_TRUE (Until ([&] { return operatorReads.sawBox; }));
    // Cancel only closes the window here. The points taken over by the button stay in force, as
    // the moves below depend on them.
    dialog->cancelButton.triggerClick();
    ASSERT_TRUE (Until ([] { return Globals().IsUIReady(); }));

    // The workpiece goes away, because from here on the tool moves on the very surface that would
    // count as touched.
    touches = [] (auto&) { return false; };
    // At X1 Y1 the surface lies at -1.5 + 0.05 + 0.02 = -1.43, and the command below makes that
    // place the zero of Z.
    ASSERT_TRUE (RunCode ("G90 G53 G0 X1 Y1\nG53 G0 Z" + std::to_string (height (1, 1))));
    constexpr CommandID zToZero = 697;
    ASSERT_TRUE (Run (zToZero));
    ASSERT_TRUE (UntilIdle());
    for (const double resolution : {0.0, 0.1, 1.0, 100.0})
    {
        Settings().warpResolution = resolution;
        ASSERT_TRUE (RunCode ("G90 G0 Z0.5\nX0 Y0\nG1 F600 Z0"));
        // Started straight from the engine, this returns while the machine is still moving, so the
        // looks below catch it on the way, on slanting lines as well as on a half circle.
        ASSERT_TRUE (engine().RunCode ({}, "G90 G1 F600 X6\nX5 Y4\nX0 Y1\nG2 X2 Y1 I1 J0"));
        int looks = 0;
        const auto onSurface = [&]
        {
            const POSITION tip = machine().GetMotorPosition();
            EXPECT_NEAR (tip.Z, height (tip.X, tip.Y), 0.02) << resolution << " at " << tip.ToString();
            // More than ten looks are required, since the run may seem idle before it has begun.
            return ++looks > 10 && engine().IsRunIdle();
        };
        ASSERT_TRUE (Until (onSurface));
    }
}

// The tip stands beside the spindle's axis, and with the probe turned on the other side.
TEST_F (Measuring, CalibratesAnEccentricProbe)
{
    TryAll();
    int boxes = 0;
    touches = [&] (const POSITION& tip)
    {
        // Between the first and the second answer the probe stands turned by half a turn, so its
        // offset of 0.2 and -0.1 changes sign. The hole's middle at X0.5 stays where it is, which
        // lets the two measurements be told apart.
        const double side = boxes == 1 ? -1 : 1;
        return std::hypot (tip.X - 0.5 + side * 0.2, tip.Y + side * -0.1) > 3;
    };
    // The command's own script is replaced, so that the calibration runs with a known hole: 3 of
    // free way plus the radius of 1 makes D8.
    commands().GetScriptFile (commands().GetCommand (Command::probeCalibration)).replaceWithText ("G65 P108 D8\n");
    ASSERT_TRUE (Run (Command::probeCalibration));
    // The count rises only after an answer, and touches reads it, so each answer also turns the
    // probe.
    for (; boxes < 2; ++boxes)
    {
        ASSERT_TRUE (AnswerOk()) << Log();
    }
    ASSERT_TRUE (UntilIdle());
    EXPECT_NEAR (Get ("_probe_sizex"), 1, 0.02) << Log();
    EXPECT_NEAR (Get ("_probe_sizey"), 1, 0.02);
    EXPECT_NEAR (Get ("_probe_offx"), 0.2, 0.02);
    EXPECT_NEAR (Get ("_probe_offy"), -0.1, 0.02);

    // A power cut takes nothing of it.
    const auto isSaved = []
    {
        // A fresh object reads the file itself, as the settings in memory would hold the value
        // whether or not it was saved.
        SettingsUtilsCls saved;
        return saved.Load (Globals().GetSettingsFile()) && std::abs (saved.getDoubleValue ("probeOffX") - 0.2) < 0.02;
    };
    EXPECT_TRUE (Until (isSaved, 5));
}
