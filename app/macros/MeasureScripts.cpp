/*
 * Builds the programs of the measuring commands 803 to 815 as text: a probe check, a dialog, the
 * opening modes where wanted, and a body that calls numbered subprograms by G65. The small helpers
 * write dialog lines whose param names must match the variables that the body reads. Choices
 * arrive as numbers counted from 1, which select turns into an axis and a direction. The surface
 * scan is the one body with a loop of its own.
 */
#include "app/macros/DefaultScripts.h"
#include "app/macros/MCodeScripts.h"

namespace
{
using Text = juce::String;

// width is pasted in as it stands, so it has to bring its own closing comma and space.
Text label (const Text& text, const Text& width = {})
{
    return "(dlg," + text + ", typ=label, x=20, " + width + "color=0xffa500)\n";
}
Text image (const Text& name, int x)
{
    return "(dlg,data::" + name + ", typ=image, x=" + Text (x) + ")\n";
}

Text choice (const Text& choices, const Text& param)
{
    return "(dlg,|" + choices + ", typ=checkbox, x=50, w=110, def=1, store, param=" + param + ")\n";
}

// value holds one default per display unit: "30, 1" becomes setunit(30, 1).
Text size (const Text& name, const Text& decimals, const Text& value, const Text& param)
{
    return "(dlg," + name + ", x=0, dec=" + decimals + ", def='setunit(" + value +
           ");', min=0.1, max=10000, setunits, store, param=" + param + ")\n";
}

// Decimals, default and minimum by the unit on display.
Text gridSize (const Text& name, int x, const Text& value, const Text& min, const Text& max, const Text& param)
{
    return "(dlg," + name + ", x=" + Text (x) + ", dec='setunit(1,2);', def='setunit(" + value + ");', min='setunit(" + min +
           ");', max=" + max + ", setunits, store, param=" + param + ")\n";
}

const Text startPosition = label ("Select start position");
const Text edges = choice ("X+|X-|Y+|Y-", "orient"), corners = choice ("X+Y+|X+Y-|X-Y-|X-Y+", "corner"),
           axes = choice ("X|Y", "orient");

struct Side
{
    int axis, dir;
};

// The choice as axis and, but for slots and tabs, direction of the first touch.
Text select (const Text& param, std::initializer_list<Side> sides)
{
    Text text;
    int number = 0;
    // Numbers count from 1 in list order, so the sides must stand in the same order as the choices
    // of the dialog.
    for (const auto& side : sides)
    {
        ++number;
        text << (number == 1 ? "o<st> if [#<" : "o<st> elseif [#<") << param << "> EQ " << number
             << "]\n  #<axis> = " << side.axis << "\n";
        if (side.dir != 0)
            text << "  #<dir> = " << (side.dir > 0 ? "+1" : "-1") << "\n";
    }
    // The else branch ends the program, so the body after it can count on #<axis> being set.
    return text + "o<st> else\n  (msg,Error)\n  M2\no<st> endif\n\n";
}

const Text selectEdge = select ("orient", {{0, 1}, {0, -1}, {1, 1}, {1, -1}});
// Gives just the first touch of each corner; the subprogram derives the second. Choice 2, X+Y-,
// starts with axis 1 in direction -1, and for that pair O140 and O145 take axis 0 in direction +1
// as the second face. Reordering either list here would measure another corner than the one
// chosen.
const Text selectCorner = select ("corner", {{0, 1}, {1, -1}, {0, -1}, {1, 1}});
const Text selectAxis = select ("orient", {{0, 0}, {1, 0}});

// A measuring program has modes of its own. Its report needs those of the operator, which this restores.
const Text reporting = "M72\n";

// O102 and O103 fill both variables with a finished command, so these lines have to come after the
// report. Where the program is tilted the variables hold a semicolon, and an uncommented line does
// nothing.
const Text offsetLines = ";$<cmd_setworkoffset> (uncomment this line to set work offset automatically)\n"
                         ";$<cmd_setcsoffset> (uncomment this line to set coordinate system automatically)\n";

// The probe check stands before the dialog, so nobody fills in values for a run that can't start.
// With moves false the preamble is left out; O190 to O192, which those programs call, set modes of
// their own. An empty title falls back to name.
Text measure (const Text& name, const Text& dialog, const Text& body, bool moves = true, const Text& title = {})
{
    return "(name," + name + ")\n" + GetProbeCheckText (true) + "\n(dlgname," + (title.isNotEmpty() ? title : name) + ")\n" +
           dialog + "(dlgshow)\n\n" + (moves ? Text (machinePreamble) + "\n" : Text()) + body + "M2\n";
}

// Steps are rounded up: size 40 with step 3 gives 14 steps and 15 points per row. With exact off
// the step shrinks to 40/14, about 2.86; with it on the step stays 3 and the size grows to 42. The
// counters are raised after the touch and compared with GT, which is where the extra point comes
// from. #<dir> flips after each row, so the probe scans back and forth without empty return trips.
// The lift by #<return> starts from where O110 backed off, as no R is passed.
const char* const surface = R"((pointsclear)
#<startX> = #<_machine_x>
#<startY> = #<_machine_y>

#<cntX> = ROUNDUP[#<sizeX> / #<stepX>]
#<cntY> = ROUNDUP[#<sizeY> / #<stepY>]
o<chk> if [#<exact> EQ 0]
  #<stepX> = [#<sizeX> / #<cntX>]
  #<stepY> = [#<sizeY> / #<cntY>]
o<chk> endif
#<sizeX> = [#<cntX> * #<stepX>]
#<sizeY> = [#<cntY> * #<stepY>]
(print,|!Measure Surface)
(print,  cntX=#<cntX,2>, cntY=#<cntY,2>)
(print,  sizeX=#<sizeX,2>, sizeY=#<sizeY,2>)
(print,  stepX=#<stepX,2>, stepY=#<stepY,2>)
#<dir> = 1
#<currY> = 0
o<loopy> while [1]
  #<currX> = 0
  o<loopx> while [1]

    G65 P110 H2 E-1
    o<chk> if[NOTEXISTS[#<_return>] OR [#<_measure> EQ 0]]
      (msg,Measure error)
      M2
    o<chk> endif

    #<posx> = #<_machine_x>
    #<posy> = #<_machine_y>
    (point,X#<posx> Y#<posy> Z#<_measure_z>)
    G91 G53 G00 Z#<return>
    G90
    #<currX> = [#<currX>+1]
    o<chk> if [#<currX> GT #<cntX>]
      o<loopx> break
    o<chk> endif
    G91 G53 G00 X[#<dir> * #<stepX>]
    G90
  o<loopx> endwhile
  #<currY> = [#<currY>+1]
  o<chk> if [#<currY> GT #<cntY>]
    o<loopy> break
  o<chk> endif
    G91 G53 G00 Y[#<stepY>]
    G90
  #<dir> = [-#<dir>]
o<loopy> endwhile

(print,  Number of points: #<_pointcnt,0>)

G53 G00 Z#<_probe_safeheigh>

)";
}

juce::String measureScript (CommandID id)
{
    const Text wide = "w=455, ";
    switch (id)
    {
        case 803:
            return measure ("Probe Calibration",
                            image ("MeasureHole", 75) + label ("Calibration ring size") + size ("Size", "5", "30, 1", "size"),
                            "G65 P108 D#<size>\n");
        case 804:
            // O131 first goes out over the edge against #<dir> and stays beside the part; O130
            // then touches back in #<dir>. M72 comes after both, right before the report.
            return measure (
                "Measure Edge Find", startPosition + image ("MeasureAxis", 0) + edges + size ("Distance", "2", "10, 0.5", "dist"),
                selectEdge + "G65 P131 H#<axis> E-#<dir> D#<dist>\nG65 P130 H#<axis> E#<dir>\n(print,|!Measure Edge Find)\n" +
                    reporting + "G65 P102 H#<axis>\n" + offsetLines);
        case 805:
            return measure ("Measure Edge Position", startPosition + image ("MeasureAxis", 0) + edges,
                            selectEdge + "G65 P130 H#<axis> E#<dir>\n(print,|!Measure Edge Position)\n" + reporting +
                                "G65 P102 H#<axis>\n" + offsetLines);
        case 806:
            // The angle is reduced to the deviation from the nearest right angle: 93 gives 3 and
            // -88 gives 2.
            return measure ("Measure Edge Angle",
                            startPosition + image ("MeasureAngle", 0) + edges + label ("Distance to next probe") +
                                size ("Distance", "2", "20, 1", "dist"),
                            selectEdge + "G65 P135 H#<axis> E#<dir> D#<dist>\n(print,|!Measure Edge Angle)\n"
                                         "#<rot> = [#<_measure_rot> - 90 * ROUND[#<_measure_rot> / 90]]\n(print,  R#<rot>)\n",
                            true, "Measure Angle");
        case 807:
            // M72 stands before the call here, because O140 prints its report itself: its own M73
            // stores the modes found at the call, and its M72 goes back to those. The same holds
            // for O145 to O165.
            return measure ("Measure Inside Corner", label ("Select corner", wide) + image ("MeasureCornerInside", 0) + corners,
                            selectCorner + reporting + "G65 P140 H#<axis> E#<dir>\n" + offsetLines);
        case 808:
            return measure ("Measure Outside Corner",
                            label ("Select corner", wide) + image ("MeasureCornerOutside", 0) + corners +
                                label ("Distance from X edge", wide) + size ("Edge", "2", "10, 0.5", "edge"),
                            selectCorner + reporting + "G65 P145 H#<axis> E#<dir> D#<edge>\n" + offsetLines);
        case 809: return measure ("Measure Hole", image ("MeasureHole", 75), reporting + "G65 P150\n");
        case 810:
            return measure ("Measure Protrusion",
                            startPosition + image ("MeasureProtrusion", 60) + label ("Protrusion size") +
                                size ("Size X", "2", "30, 1", "sizex") + size ("Size Y", "2", "30, 1", "sizey"),
                            reporting + "G65 P155 I#<sizex> J#<sizey>\n");
        case 811:
            return measure ("Measure Slot", label ("Select slot orientation") + image ("MeasureSlot", 20) + axes,
                            selectAxis + reporting + "G65 P160 H#<axis>\n");
        case 812:
            return measure ("Measure Tab",
                            label ("Select tab orientation") + image ("MeasureTab", 20) + axes + label ("Tab size") +
                                size ("Size", "2", "20, 1", "size"),
                            selectAxis + reporting + "G65 P165 H#<axis> D#<size>\n");
        case 813: return measure ("Measure Surface Height", image ("MeasureSurfaceHeight", 75), "G65 P190\n", false);
        case 814:
            return measure ("Measure Surface Angle",
                            image ("MeasureSurfaceAngle", 55) + label ("Distance") +
                                gridSize ({}, 50, "40,1.5", "1,0.1", "10000", "dist") +
                                "(dlg,|3 point|5 point, typ=checkbox, x=20, w=90, def=2, store, param=option)\n",
                            "o<chk> if[#<option> EQ 1]\n  G65 P191 D#<dist>\no<chk> elseif[#<option> EQ 2]\n  G65 P192 "
                            "D#<dist>\no<chk> endif\n",
                            false);
        case 815:
            return measure ("Measure Surface",
                            image ("MeasureSurface", 0) + label ("Size") +
                                gridSize ("X", 0, "40,1.5", "1,0.1", "10000", "sizeX") +
                                gridSize ("Y", 0, "30,1.0", "1,0.1", "10000", "sizeY") + label ("Step") +
                                gridSize ("X", 0, "5,0.25", "0.1,0.01", "10000", "stepX") +
                                gridSize ("Y", 0, "5,0.25", "0.1,0.01", "10000", "stepY") +
                                "(dlg,|Exact Step, typ=checkbox, x=80, def=1, store, param=exact)\n" + label ("Return distance") +
                                gridSize ({}, 80, "3,0.125", "0.1,0.01", "200", "return"),
                            surface);
        default: return {};
    }
}
