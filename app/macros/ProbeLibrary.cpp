/*
 * Generates the numbered subprograms O100 to O192, which measuring programs call by G65. One table
 * ties each number to a name, a text-building function and help lines, and the public functions
 * look a number up there. In the generated code the corner and tab programs use O131 to get past
 * an edge, O110 to touch, and O102 or O103 to report. Results pass between them in the _measure
 * variables, which O110 clears at its start, so a value has to be copied before the next touch. A
 * #<_return> left at NAN tells the caller of a failure.
 */
#include "app/macros/ProbeLibrary.h"

#include "app/macros/MCodeScripts.h"

#include <vector>

// Takes the machine distance from the present position to the measured point back into program
// coordinates: first through the inverse of the 2x2 matrix, then turned by -ang, then divided by
// the scale. With ang 90, scale 1, dx 0 and dy 10 the point lies at _x + 10 and _y. #<d> holds the
// new dx until dy has been worked out from the old one.
const char* const measuredPlace = R"(#<dx> = [#<_measure_x> - #<_machine_x>]
#<dy> = [#<_measure_y> - #<_machine_y>]
o<mat> if[#<_trans_en>]
  #<det> = [#<_trans_a0> * #<_trans_b1> - #<_trans_a1> * #<_trans_b0>]
  #<d> = [[#<_trans_b1> * #<dx> - #<_trans_a1> * #<dy>] / #<det>]
  #<dy> = [[#<_trans_a0> * #<dy> - #<_trans_b0> * #<dx>] / #<det>]
  #<dx> = #<d>
o<mat> endif
#<ang> = [#<_axisrot_ang> + #<_coordsys_rot>]
#<poswx> = [#<_x> + [COS[#<ang>] * #<dx> + SIN[#<ang>] * #<dy>] / #<_axisscale_i>]
#<poswy> = [#<_y> + [COS[#<ang>] * #<dy> - SIN[#<ang>] * #<dx>] / #<_axisscale_j>]
)";

namespace
{
using Text = juce::String;

// body receives the name so that its messages can carry it; functions that need no name leave the
// parameter unnamed.
struct Subprogram
{
    int number;
    const char* name;
    Text (*body) (const Text& name);
    std::vector<const char*> help;
};

// Declared ahead because help reads the table, while the table needs the functions defined in
// between.
const std::vector<Subprogram>& subprograms();

// ---- Pieces that the measuring programs share ----

Text stopWith (const Text& condition, const Text& message)
{
    // The label chk is used over and over, so this text may follow another chk block but not stand
    // inside one.
    return "o<chk> if[" + condition + "]\n  (msg," + message + ")\n  M2\no<chk> endif\n";
}

// q goes to O109 as Q: 1 checks pins and tool, 0 the pins alone. O109 reports failure by leaving
// #<_return> empty.
Text checkProbe (const Text& q, const Text& name)
{
    return "G65 P109 Q" + q + "\n" + stopWith ("NOTEXISTS[#<_return>]", "Probe error: " + name) + "\n";
}

// Both tests are needed by callers: #<_return> stays empty if O110 left early, and _measure stays
// 0 until its moves are done.
Text afterTouch (const Text& message)
{
    return stopWith ("NOTEXISTS[#<_return>] OR [#<_measure> EQ 0]", message);
}

// One touch along axis h in direction e; r 1 returns to the start.
Text probe (const Text& h, const Text& e, const Text& r, const Text& name)
{
    // Q is left out, and O110 then checks the tool as well as the pins. With r 0 the probe stays
    // where it backed off from the contact.
    return "G65 P110 H" + h + " E" + e + " R" + r + "\n" + afterTouch ("Measure error: " + name) + "\n";
}

// The caller's modes come back at the end. Distances must not depend on them.
const Text preamble = "M73\nG08 G15 G94\nM50P0\nM55P0\nM56P0\nM57P0\nM10P1\nG90 G90.2\n\n";

// For heights: the surface that was measured before counts in them.
const Text heightPreamble = preamble.replace ("M56P0\n", "");

// #<_return> is emptied after the check, because O109 sets it to 0 on success. From here on it
// stays empty until the program reaches its end.
Text begin (const Text& name)
{
    return checkProbe ("1", name) + "#<_return> = NAN[]\n";
}

// 0 counts as success, since callers test whether a value exists and not how large it is.
const Text end = "#<_return> = 0\nM99\n";

// last is the highest axis number allowed: 1 admits X and Y, 2 also Z. A missing H is caught
// before the range is compared.
Text readAxis (int last)
{
    return "#<axis> = #<hvalue>\n" + stopWith ("NOTEXISTS[#<axis>]", "Axis value missing") +
           stopWith ("[#<axis> LT 0] OR [#<axis> GT " + Text (last) + "]", "Axis value incorrect");
}

// XNOR is true when both comparisons agree. For 1 or -1 exactly one holds, so the program goes on;
// for 0 or 5 neither holds, and it stops.
Text readAxisAndDirection (int last)
{
    return readAxis (last) + "#<dir> = #<evalue>\n" + stopWith ("NOTEXISTS[#<dir>]", "Direction value missing") +
           stopWith ("[#<dir> EQ -1] XNOR [#<dir> EQ 1]", "Direction value incorrect");
}

Text readSize (const Text& variable, const Text& letter, const Text& message)
{
    return "#<" + variable + "> = #<" + letter + "value>\n" +
           stopWith ("NOTEXISTS[#<" + variable + ">] OR [#<" + variable + "> LE 0]", message);
}

// Axis and direction of the second face. turned: for Y it lies on the other side.
Text secondAxis (bool turned)
{
    // Corners use turned, the edge angle doesn't: axis 1 with direction -1 gives axis 0 with
    // direction +1 when turned and -1 otherwise. There is no row for axis 2, so Z ends in the
    // error branch even where the range check let it pass.
    const Text rows[] = {"0] AND [#<dir> EQ 1]]\n  #<axis2> = 1\n  #<dir2> = 1\n",
                         "0] AND [#<dir> EQ -1]]\n  #<axis2> = 1\n  #<dir2> = -1\n",
                         "1] AND [#<dir> EQ 1]]\n  #<axis2> = 0\n  #<dir2> = " + Text (turned ? -1 : 1) + "\n",
                         "1] AND [#<dir> EQ -1]]\n  #<axis2> = 0\n  #<dir2> = " + Text (turned ? 1 : -1) + "\n"};
    Text text;
    for (const auto& row : rows)
        text << (text.isEmpty() ? "o<ax> if[[#<axis> EQ " : "o<ax> elseif[[#<axis> EQ ") << row;
    return text + "o<ax> else\n  (msg,Axis and/or Dir values incorrect)\n  M2\no<ax> endif\n\n";
}

// Needs #<measureZ> set beforehand; the probe size is added because measured heights refer to the
// surface and not to the probe's own position.
const Text travelZ = "#<travelZ> = [#<measureZ> + #<_probe_trav> + #<_probe_sizez>]\n";
const Text travel = "G53 G00 Z#<travelZ>\n";

// ---- Reports ----

Text help (const Text&)
{
    std::vector<const Subprogram*> order;
    for (const auto& s : subprograms())
        order.push_back (&s);
    // The outside corner stands in front of the inside one.
    const auto inside = std::find_if (order.begin(), order.end(), [] (auto* s) { return s->number == 140; });
    // Relies on 140 being in the table with another entry after it; without that neighbour the
    // swap would reach past the end. Only the pointers change places, the table keeps its order.
    std::iter_swap (inside, inside + 1);

    // Without Q the program prints the list, with Q the lines of that number; an unknown number
    // falls through to the last else.
    Text list = "o<chk> if[NOTEXISTS[#<qvalue>]]\n(print,|!Help:)\n", details;
    for (const auto* s : order)
    {
        const Text title = Text (s->number) + "; " + s->name;
        list << "(print,  O" << title << ")\n";
        details << (details.isEmpty() ? "o<num> if[#<qvalue> EQ " : "o<num> elseif[#<qvalue> EQ ") << s->number << "]\n(print,|!O"
                << title << ")\n";
        for (const auto* line : s->help)
            details << "(print,  " << line << ")\n";
    }
    return list + "o<chk> else\n" + details + "o<num> else\n(print,|!Unknown)\no<num> endif\no<chk> endif\nM99\n";
}

Text argumentList (const Text&)
{
    Text text = "(print,Argument list:)\n";
    const Text letters = "ABCIJKDEFGHLMNOPQRSTUVWXYZ";
    for (int i = 0; i < letters.length(); ++i)
    {
        const auto letter = letters.substring (i, i + 1);
        text << "(print,  " << (i + 1) << " = #<" << (i + 1) << ">; " << letter << " = #<" << letter.toLowerCase() << "value>)\n";
    }
    return text + "M99\n";
}

// Reports count in the modes in which they are called: the operator's, after the M72 of the measuring program. An offset takes
// over the way from the program's zero to the measured place, scaled and turned as the program is. Where the program's Z is
// tilted against the machine's, X and Y of a place depend on a height that was not measured.
const Text tilt = R"(#<lean> = [ABS[#<_trans_a2>] + ABS[#<_trans_b2>] + ABS[#<_trans_c0>] + ABS[#<_trans_c1>]]
#<tilted> = [[#<_trans_en> AND [#<lean> GT 0.000001]] OR [[#<_axisrot_ang> NE 0] AND [#<_plane> NE 17]]]
)";

Text printWork (const Text& place)
{
    // Reads #<tilted>, so the text of tilt has to come before this one.
    return "(print,|!  Work coordinate:)\no<tlt> if[#<tilted>]\n  (print,  Unknown where the program is turned about X or Y)\n"
           "o<tlt> else\n  (print,  " +
           place + ")\no<tlt> endif\n\n";
}

// In the tilted case both commands become a semicolon, which turns a line that uses them into an
// empty comment, and M99 leaves before they are printed.
const char* const printCommands = R"(
o<tlt> if[#<tilted>]
  (txt,cmd_setworkoffset,;)
  (txt,cmd_setcsoffset,;)
  M99
o<tlt> endif
(print,|!  Set work position:)
(print,  $<cmd_setworkoffset>)
(print,|!  Set coordinate system #<_coordsys>:)
(print,  $<cmd_setcsoffset>)

M99
)";

// Reports one axis. _operator_axis keeps the negated position of the last report, so measuring 12
// and then 15 shows a delta of 3. The way to the measured place is scaled before it is added: work
// offset 5, place 20 and scale 2 give 45. In a turned program a way along X or Y shifts both
// offsets: for Y at 30 degrees it points to 120 degrees. The work offset turns by _axisrot_ang
// alone, the coordinate system by the sum with _coordsys_rot.
Text results (const Text&)
{
    return readAxis (2) + R"(
#<pos> = #<_measure_axis|#<axis>>
(print,|!  Machine coordinate:)
(print,  $<axis|#<axis>>#<pos>)

#<posw> = TOWORK[#<pos>,#<axis>]
)" + tilt + printWork ("$<axis|#<axis>>#<posw>") +
           R"(#<delta> = [#<pos> + #<_operator_axis|#<axis>>]
(print,|!  Operator delta:)
(print,  $<axis|#<axis>>#<delta>)
#<_operator_axis|#<axis>> = -#<pos>

o<scl> if[#<axis> EQ 0]
  #<way> = [#<posw> * #<_axisscale_i>]
o<scl> elseif[#<axis> EQ 1]
  #<way> = [#<posw> * #<_axisscale_j>]
o<scl> else
  #<way> = [#<posw> * #<_axisscale_k>]
o<scl> endif
#<offw> = [#<_workoff_axis|#<axis>> + #<way>]
#<offc> = [#<_coordsys_axis|#<axis>> + #<way>]
(txt,cmd_setworkoffset,G92.1 $<axis|#<axis>>#<offw>)
(txt,cmd_setcsoffset,G10 L2 P#<_coordsys> $<axis|#<axis>>#<offc>)

#<ang> = #<_axisrot_ang>
o<rot> if[[#<axis> LT 2] AND [#<ang> NE 0]]
  #<offx> = [#<_workoff_x> + #<way> * COS[#<ang> + 90 * #<axis>]]
  #<offy> = [#<_workoff_y> + #<way> * SIN[#<ang> + 90 * #<axis>]]
  (txt,cmd_setworkoffset,G92.1 X#<offx> Y#<offy>)
o<rot> endif
#<ang> = [#<ang> + #<_coordsys_rot>]
o<rot> if[[#<axis> LT 2] AND [#<ang> NE 0]]
  #<offx> = [#<_coordsys_x> + #<way> * COS[#<ang> + 90 * #<axis>]]
  #<offy> = [#<_coordsys_y> + #<way> * SIN[#<ang> + 90 * #<axis>]]
  (txt,cmd_setcsoffset,G10 L2 P#<_coordsys> X#<offx> Y#<offy>)
o<rot> endif
)" + printCommands;
}

// Does for X and Y together what O102 does for one axis. #<ang> comes from measuredPlace as the
// sum of both rotations and serves the coordinate system first; it is then set to _axisrot_ang for
// the work offset, so these two steps can't change places.
Text resultsXY (const Text&)
{
    return R"(#<posx> = #<_measure_x>
#<posy> = #<_measure_y>
(print,|!  Machine coordinate:)
(print,  X#<posx> Y#<posy>)

)" + Text (measuredPlace) +
           tilt + printWork ("X#<poswx> Y#<poswy>") +
           R"(#<deltax> = [#<posx> + #<_operator_x>]
#<deltay> = [#<posy> + #<_operator_y>]
(print,|!  Operator delta:)
(print,  X#<deltax> Y#<deltay>)
#<_operator_x> = -#<posx>
#<_operator_y> = -#<posy>

#<wayx> = [#<poswx> * #<_axisscale_i>]
#<wayy> = [#<poswy> * #<_axisscale_j>]
#<offcx> = [#<_coordsys_x> + COS[#<ang>] * #<wayx> - SIN[#<ang>] * #<wayy>]
#<offcy> = [#<_coordsys_y> + SIN[#<ang>] * #<wayx> + COS[#<ang>] * #<wayy>]
#<ang> = #<_axisrot_ang>
#<offwx> = [#<_workoff_x> + COS[#<ang>] * #<wayx> - SIN[#<ang>] * #<wayy>]
#<offwy> = [#<_workoff_y> + SIN[#<ang>] * #<wayx> + COS[#<ang>] * #<wayy>]

(txt,cmd_setworkoffset,G92.1 X#<offwx> Y#<offwy>)
(txt,cmd_setcsoffset,G10 L2 P#<_coordsys> X#<offcx> Y#<offcy>)
)" + printCommands;
}

// ---- The probe itself ----

Text calibrationPass (int axis, const Text& series, bool centre)
{
    // Names carry axis and series: X in the first series gives measure01_0, measure02_0 and
    // center0_0. A centring pass skips the return after its second touch, because it travels to
    // the middle anyway.
    const Text first = "#<measure" + Text (axis) + "1_" + series + ">", second = "#<measure" + Text (axis) + "2_" + series + ">";
    const Text middle = "#<center" + Text (axis) + "_" + series + ">";
    const auto touch = [] (const Text& e, bool back, const Text& result)
    {
        return "G65 P110 H#<axis> E" + e + " J0 R" + (back ? "1" : "0") + "\n" + afterTouch ("Probe Calibration Measure error") +
               result + " = #<_probe_axis|#<axis>>\n";
    };
    return "#<axis> = " + Text (axis) + "\n" + touch ("1", true, first) + touch ("-1", ! centre, second) +
           (centre ? middle + " = [[" + first + " + " + second + "] / 2]\nG53 G00 H#<axis> E" + middle + "\n" : Text()) + "\n";
}

Text calibration (const Text&)
{
    const auto series = [] (const Text& angle)
    {
        return calibrationPass (0, angle, true) + calibrationPass (1, angle, true) + calibrationPass (0, angle, true) +
               calibrationPass (1, angle, false) + calibrationPass (0, angle, false);
    };
    return "G65 P109 Q1\n" + stopWith ("NOTEXISTS[#<_return>]", "Probe error") + "#<_return> = NAN[]\n" +
           stopWith ("NOTEXISTS[#<dvalue>]", "Calibration ring size value missing") + "\n" + preamble + series ("0") +
           "(msg,Rotate probe to 180 degree!)\n\n" + series ("180") +
           R"(#<_probe_sizex> = [[#<dvalue> - [#<measure01_0> - #<measure02_0>]]/2]
#<_probe_sizey> = [[#<dvalue> - [#<measure11_0> - #<measure12_0>]]/2]
#<_probe_offx> = [-[#<center0_0> - #<center0_180>]/2]
#<_probe_offy> = [-[#<center1_0> - #<center1_180>]/2]

(print,|!Calibration:)
(print,  SizeX=#<_probe_sizex>)
(print,  SizeY=#<_probe_sizey>)
(print,  OffX=#<_probe_offx>)
(print,  OffY=#<_probe_offy>)
(msg,Rotate probe to 0 degree!)
)" + end;
}

// An early M99 leaves #<_return> empty, which is how callers see a failed check. A running spindle
// is no failure; it is stopped and the check goes on. A missing Q counts as 1.
Text probeCheck (const Text&)
{
    return R"(#<_return> = NAN[]
o<chk> if[LNOT[ACTIVE[]]]
  M99
o<chk> endif
o<chk> if[[#<_probe_pin_1> EQ 0] AND [#<_probe_pin_2> EQ 0]]
  (print,Probe pin is not configured)
  M99
o<chk> endif
o<chk> if [DEF[#<qvalue>,1] AND [#<_probe_use_tooltable> GT 0] AND [#<_tool_isprobe_num|#<_current_tool>>] EQ 0]
  (print,Current tool is not probe)
  M99
o<chk> endif
o<chk> if[#<_spindle> NE 5]
  (print,Spindle is ON)
  M5
o<chk> endif
)" + end;
}

// Clears the old results first, so an early exit can't pass them off as new. D limits the travel;
// without it the limit is 10000, or for Z downwards the probe length if that isn't 0. The touches
// run in incremental mode, and G90 is back before the optional return to the absolute #<start>. A
// low speed above 0 adds a second, slower touch after backing off by K.
Text singleProbe (const Text& name)
{
    // Along the probed axis the result is contact plus direction times size plus offset: contact
    // 50, direction +1, size 2 and offset 0.1 give 52.1. The other axes keep the plain probe
    // position. Passing J replaces the stored size and also sets the offset to 0.
    return R"(#<_return> = NAN[]
#<_measure> = 0
#<_measure_x> = NAN[]
#<_measure_y> = NAN[]
#<_measure_z> = NAN[]
#<_measure_sizex> = NAN[]
#<_measure_sizey> = NAN[]
#<_measure_sizez> = NAN[]
#<_measure_rot> = NAN[]
o<chk> if[LNOT[ACTIVE[]]]
  M99
o<chk> endif

)" + checkProbe ("[DEF[#<qvalue>, 1]]", name) +
           readAxisAndDirection (2) + R"(
#<dist> = DEFNZ[#<dvalue>,10000]
o<chk> if[NOTEXISTS[#<dvalue>] AND [#<axis> EQ 2] AND [#<dir> EQ -1]]
  #<dist> = DEFNZ[#<_probe_length>, #<dist>]
o<chk> endif
#<back> = DEF[#<kvalue>,#<_probe_swdist>]
o<chk> if[EXISTS[#<jvalue>]]
  #<size> = #<jvalue>
  #<off> = 0
o<chk> else
  #<size> = #<_probe_size_axis|#<axis>>
  #<off> = #<_probe_off_axis|#<axis>>
o<chk> endif
#<speed> = DEF[#<fvalue>,#<_probe_speed>]
#<speedlow> = DEF[#<ivalue>,#<_probe_speed_low>]

)" + preamble +
           R"(#<start> = #<_machine_axis|#<axis>>
M11P0 G91 G91.2
G53 G38.2 H#<axis> E[#<dir> * #<dist>] F#<speed>
G53 G01 H#<axis> E[-#<dir> * #<back>]
o<low> if[#<speedlow> GT 0]
  G53 G38.2 H#<axis> E[#<dir> * #<dist>] F#<speedlow>
  G53 G01 H#<axis> E[-#<dir> * #<back>] F#<speed>
o<low> endif
M11P1 G90 G90.2

o<ret> if [EXISTS[#<rvalue>] AND [#<rvalue> GT 0]]
  G53 G00 H#<axis> E#<start>
o<ret> endif

#<_measure> = 1
#<i> = 0
o<loop> while [#<i> LE 2]
  o<ax> if[#<i> EQ #<axis>]
    #<_measure_axis|#<axis>> = [#<_probe_axis|#<axis>> + #<dir>*#<size> + #<off>]
  o<ax> else
    #<_measure_axis|#<i>> = #<_probe_axis|#<i>>
  o<ax> endif
  #<i> = [#<i> + 1]
o<loop> endwhile
#<_return> = #<_measure_axis|#<axis>>
M99
)";
}

// ---- Edges and corners ----

Text edgePosition (const Text& name)
{
    // One touch with return; the result stays in the _measure variables for a report by the
    // caller.
    return begin (name) + readAxisAndDirection (2) + preamble + probe ("#<axis>", "#<dir>", "1", name) + end;
}

// Ends with the probe lowered beside the part, ready to touch back. A known top height in K saves
// the first Z touch. The probe moves out and descends by G38.3, which accepts a miss; contact
// means it is still above the part, so it lifts and moves on. With D 10 and size 2 the first step
// is 14 and each further one 6.5. The loop ends when a descent meets nothing.
Text edgeFind (const Text& name)
{
    return begin (name) + readAxisAndDirection (1) + readSize ("dist", "d", "Distance value incorrect") + preamble +
           "o<meas> if[NOTEXISTS[#<kvalue>]]\n" + probe ("2", "-1", "0", name) +
           "  #<measureZ> = #<_measure_z>\no<meas> else\n  #<measureZ> = #<kvalue>\no<meas> endif\n" + travelZ + travel + R"(
G91 G53 G00 H#<axis> E[#<dir> * [#<dist> + 2*#<_probe_size_axis|#<axis>>]]
G90
o<mov> while[1]
  M11P0
  G53 G38.3 Z[#<measureZ> - #<_probe_trav>] F#<_probe_speed>
  o<chk> if[LNOT[#<_probe>]]
    M11P1
    o<mov> break
  o<chk> endif
  G91 G53 G00 Z#<_probe_swdist>
  G90
  M11P1
  G53 G00 Z#<travelZ>
  G91 G53 G00 H#<axis> E[#<dir> * [#<dist>/4 + 2*#<_probe_size_axis|#<axis>>]]
  G90
o<mov> endwhile
)" + end;
}

// Touches the edge at two points that lie D apart along the other axis. Both formulas take the Y
// difference first and the X difference second, so the result is the direction of the edge itself:
// a Y face that rises 1 over 20 in X gives about 2.86 degrees, a straight X face 90 or -90.
Text edgeAngle (const Text& name)
{
    const auto touch = [&name] (const Text& number)
    {
        return probe ("#<axis>", "#<dir>", "1", name) + "#<measure" + number + "1> = #<_measure_axis|#<axis>>\n#<measure" +
               number + "2> = #<_measure_axis|#<axis2>>\n";
    };
    return begin (name) + readAxisAndDirection (1) + "#<dist> = #<dvalue>\n" +
           stopWith ("NOTEXISTS[#<dist>]", "Dist value incorrect") + secondAxis (false) + preamble + touch ("1") +
           "G91 G53 G00 H#<axis2> E[#<dir2> * #<dist>]\nG90\n" + touch ("2") + R"(
o<ax> if[#<axis> EQ 0]
  #<_measure_rot> = [ATAN2[[#<measure22>-#<measure12>],[#<measure21>-#<measure11>]]]
o<ax> elseif[#<axis> EQ 1]
  #<_measure_rot> = [ATAN2[[#<measure21>-#<measure11>],[#<measure22>-#<measure12>]]]
o<ax> else
  (msg,Measure Edge Angle Error)
  M2
o<ax> endif
)" + end;
}

// The second touch has cleared the first result, so both coordinates are written back from the
// copies.
const Text cornerPoint = "#<_measure_axis|#<axis>> = #<measure1>\n#<_measure_axis|#<axis2>> = #<measure2>\n";

// Both touches return to the start, so the second face is approached from the same point as the
// first. M72 comes after the last touch and before the report.
Text insideCorner (const Text& name)
{
    return begin (name) + readAxisAndDirection (2) + secondAxis (true) + preamble + probe ("#<axis>", "#<dir>", "1", name) +
           "#<measure1> = #<_measure_axis|#<axis>>\n" + probe ("#<axis2>", "#<dir2>", "1", name) +
           "#<measure2> = #<_measure_axis|#<axis2>>\n" + cornerPoint + "(print,|!" + name + ")\nM72\nG65 P103\n" + end;
}

// Works over the top of the part: out past the first face, touch back, lift, return to #<pos>,
// then the same for the second face. The first O131 finds the top height and the second gets it as
// K. The lift to #<travelZ> must come before each sideways move, as the probe is below the top
// after a touch. At the end it stands above the corner.
Text outsideCorner (const Text& name)
{
    return begin (name) + readAxisAndDirection (2) + readSize ("dist", "d", "Size value incorrect") + secondAxis (true) +
           preamble + "#<pos> = #<_machine_axis|#<axis>>\nG65 P131 H#<axis> E-#<dir> D#<dist>\n#<measureZ> = #<_measure_z>\n" +
           travelZ + probe ("#<axis>", "#<dir>", "0", name) + "#<measure1> = #<_measure_axis|#<axis>>\n" + travel +
           "G53 G00 H#<axis> E#<pos>\nG65 P131 H#<axis2> E-#<dir2> D#<dist> K#<measureZ>\n" +
           probe ("#<axis2>", "#<dir2>", "0", name) + "#<measure2> = #<_measure_axis|#<axis2>>\n" + travel + cornerPoint +
           "G53 G00 X#<_measure_x> Y#<_measure_y>\n(print,|!" + name + ")\nM72\nG65 P103 H#<axis>\n" + end;
}

// ---- Holes, protrusions, slots and tabs ----

Text middleOf (const Text& a, const Text& b)
{
    return "[[#<" + a + "> + #<" + b + ">] / 2]";
}

const Text centreXY =
    "#<_measure_x> = " + middleOf ("measure01", "measure02") +
    "\n#<_measure_sizex> = [ABS[#<measure01> - #<measure02>]]\n#<_measure_y> = " + middleOf ("measure11", "measure12") +
    "\n#<_measure_sizey> = [ABS[#<measure11> - #<measure12>]]\n";

Text reportXY (const Text& name, const Text& feature)
{
    return "(print,|!" + name + ")\nM72\nG65 P103\n(print,|!  " + feature +
           " size:)\n(print,  X#<_measure_sizex> Y#<_measure_sizey>)\n";
}

// X is measured again after Y because the first pass may miss the widest place. In a hole of 50,
// starting 7 off centre in Y, it finds a width of 48 but already the right middle, so Y then runs
// through the centre and the last X pass gives 50.
Text hole (const Text& name)
{
    const auto axis = [&name] (int index)
    {
        const Text h (index), letter = index == 0 ? "X" : "Y", value = " = #<_measure_" + letter.toLowerCase() + ">\n";
        const Text first = "measure" + h + "1", second = "measure" + h + "2";
        return probe (h, "1", "1", name) + "#<" + first + ">" + value + probe (h, "-1", "0", name) + "#<" + second + ">" + value +
               "G53 G00 " + letter + middleOf (first, second) + "\n\n";
    };
    return begin (name) + preamble + axis (0) + axis (1) + axis (0) + centreXY + reportXY (name, "Hole") + end;
}

// The first pass must be the one with measuresTop, since later passes use its #<measureZ> and
// #<travelZ>. Each pass moves its #<pos> to the middle it found, so the next one crosses nearer
// the centre. Half the size goes to O131 because the way out starts in the middle: size 30 gives
// D15.
Text protrusion (const Text& name)
{
    // Over one face and back against it, then the same on the other side.
    const auto axis = [&name] (int index, bool measuresTop)
    {
        const Text h (index), letter = index == 0 ? "X" : "Y", size = "#<dist" + letter.toLowerCase() + ">",
                              pos = "#<pos" + letter + ">";
        const Text value = " = #<_measure_" + letter.toLowerCase() + ">\n", first = "measure" + h + "1",
                   second = "measure" + h + "2";
        return "G65 P131 H" + h + " E1 D[" + size + "/2]" +
               (measuresTop ? "\n#<measureZ> = #<_measure_z>\n" + travelZ : Text (" K#<measureZ>\n")) +
               probe (h, "-1", "0", name) + "#<" + first + ">" + value + travel + "G53 G00 " + letter + pos + "\nG65 P131 H" + h +
               " E-1 D[" + size + "/2] K#<measureZ>\n" + probe (h, "1", "0", name) + "#<" + second + ">" + value + travel + pos +
               " = " + middleOf (first, second) + "\nG53 G00 " + letter + pos + "\n\n";
    };
    return begin (name) + readSize ("distx", "i", "Size value incorrect") + readSize ("disty", "j", "Size value incorrect") +
           preamble + "#<posX> = #<_machine_x>\n#<posY> = #<_machine_y>\n" + axis (0, true) + axis (1, false) + axis (0, false) +
           centreXY + reportXY (name, "Protrusion") + end;
}

const Text centreAxis =
    "#<_measure_axis|#<axis>> = " + middleOf ("measure1", "measure2") +
    "\n#<_measure_size_axis|#<axis>> = [ABS[#<measure1> - #<measure2>]]\nG53 G00 H#<axis> E#<_measure_axis|#<axis>>\n";

Text reportAxis (const Text& name, const Text& feature)
{
    return "(print,|!" + name + ")\nM72\nG65 P102 H#<axis>\n(print,|!  " + feature +
           " width:)\n(print,  $<axis|#<axis>>#<_measure_size_axis|#<axis>>)\n";
}

// Starts inside the slot. The first touch returns to the start and the second doesn't, as
// centreAxis then moves to the middle.
Text slot (const Text& name)
{
    return begin (name) + readAxis (1) + preamble + probe ("#<axis>", "1", "1", name) +
           "#<measure1> = #<_measure_axis|#<axis>>\n" + probe ("#<axis>", "-1", "0", name) +
           "#<measure2> = #<_measure_axis|#<axis>>\n" + centreAxis + reportAxis (name, "Slot") + end;
}

// The tab is touched from outside on both faces, so the probe lifts before it goes back over the
// top and again before it moves to the centre.
Text tab (const Text& name)
{
    return begin (name) + readAxis (1) + readSize ("dist", "d", "Size value incorrect") + preamble +
           "#<pos> = #<_machine_axis|#<axis>>\nG65 P131 H#<axis> E1 D[#<dist>/2]\n#<measureZ> = #<_measure_z>\n" + travelZ +
           probe ("#<axis>", "-1", "0", name) + "#<measure1> = #<_measure_axis|#<axis>>\n" + travel +
           "G53 G00 H#<axis> E#<pos>\nG65 P131 H#<axis> E-1 D[#<dist>/2] K#<measureZ>\n" + probe ("#<axis>", "1", "0", name) +
           "#<measure2> = #<_measure_axis|#<axis>>\n" + travel + centreAxis + reportAxis (name, "Tab") + end;
}

// ---- Surfaces and offsets ----

const Text returnZ = "#<_return> = #<_measure_z>\nM99\n";

// Returns the measured height in place of the usual 0, so a caller can use #<_return> directly.
Text surfaceHeight (const Text& name)
{
    return begin (name) + heightPreamble + probe ("2", "-1", "1", name) + "(print,|!" + name + ")\nM72\nG65 P102 H2 E-1\n" +
           returnZ;
}

// #<dist> is half of D, measured from the start point outwards; the start is kept in machine
// coordinates for the way back.
Text surfaceBegin (const Text& name)
{
    return begin (name) + "#<dist> = [#<dvalue>/2]\n" + stopWith ("NOTEXISTS[#<dist>]", "Distance value missing") +
           heightPreamble + "#<startX> = #<_machine_x>\n#<startY> = #<_machine_y>\n";
}

// Moves are relative to the point before. That works because the touch returns to its starting
// height each time; an empty move touches on the spot.
Text surfacePoint (const Text& move, int number, const Text& name)
{
    return (move.isNotEmpty() ? "G91 G53 G00 " + move + "\nG90\n" : Text()) + probe ("2", "-1", "1", name) + "#<measureZ" +
           Text (number) + "> = #<_measure_z>\n";
}

// delta must set #<md>. The height replaces the last touched Z before O102 reads it.
Text surfaceEnd (const Text& height, const Text& name, const Text& delta)
{
    return "#<_measure_z> = " + height + "\nG53 G00 X#<startX> Y#<startY>\n(print,|!" + name + ")\nM72\nG65 P102 H2 E-1\n" +
           delta + "(print,|!  Max delta: #<md>)\n" + returnZ;
}

// With D20 the points lie at (0, -10), (8.66, 5) and (-8.66, 5), each 10 from the start and evenly
// spread. The height is their mean, the delta the largest difference between two of them.
Text surfaceAngle3 (const Text& name)
{
    return surfaceBegin (name) + surfacePoint ("Y-#<dist>", 1, name) +
           "#<dx> = [#<dist> * COS[30]]\n#<dy> = [#<dist> * SIN[30]]\n" + surfacePoint ("X[#<dx>] Y[#<dist> + #<dy>]", 2, name) +
           surfacePoint ("X[-2*#<dx>]", 3, name) +
           surfaceEnd ("[[#<measureZ1> + #<measureZ2> + #<measureZ3>] / 3]", name, R"(#<d12> = [ABS[#<measureZ1> - #<measureZ2>]]
#<d23> = [ABS[#<measureZ2> - #<measureZ3>]]
#<d13> = [ABS[#<measureZ1> - #<measureZ3>]]
#<md> = [MAX3[#<d12>, #<d23>, #<d13>]]
)");
}

// With D20 the centre comes first and then the corners of a square, from (-10, -10) round to (-10,
// 10). The centre's height is the result, and the delta is the largest deviation of a corner from
// it.
Text surfaceAngle5 (const Text& name)
{
    return surfaceBegin (name) + surfacePoint ({}, 0, name) + surfacePoint ("X[-#<dist>] Y[-#<dist>]", 1, name) +
           surfacePoint ("X[2*#<dist>]", 2, name) + surfacePoint ("Y[2*#<dist>]", 3, name) +
           surfacePoint ("X[-2*#<dist>]", 4, name) +
           surfaceEnd ("#<measureZ0>", name, R"(#<d1> = [ABS[#<measureZ0> - #<measureZ1>]]
#<d2> = [ABS[#<measureZ0> - #<measureZ2>]]
#<d3> = [ABS[#<measureZ0> - #<measureZ3>]]
#<d4> = [ABS[#<measureZ0> - #<measureZ4>]]
#<md> = [MAX[MAX[#<d1>, #<d2>], MAX[#<d3>, #<d4>]]]
)");
}

// With the probe, or with a sensor of known height on the surface. The zero is set in the caller's modes, where all that turns,
// scales or shifts his programs counts: the tool stands above the surface, and reads its distance from it.
Text measureHeight (const Text& name, const Text& offset, const Text& apply)
{
    // Q follows _workoff_useprobe, so the tool has to be a probe only when one is used. The
    // sensor's height goes in as J: contact at -30 on a sensor of 20 puts the surface at -50.
    // Without R1 the offset is computed and returned but not set.
    return checkProbe ("#<_workoff_useprobe>", name) + "#<_return> = NAN[]\n" + heightPreamble +
           R"(o<chk> if[#<_workoff_useprobe>]
  G65 P110 H2 E-1 Q1 R1 D#<_probe_length> K#<_workoff_swdist> J#<_probe_sizez> F#<_probe_speed> I#<_probe_speed_low>
o<chk> else
  G65 P110 H2 E-1 Q0 R1 D10000 K#<_workoff_swdist> J#<_workoff_size> F#<_workoff_speed> I#<_workoff_speed_low>
o<chk> endif
)" + afterTouch (name + " Measure error") +
           R"(
#<off> = [#<)" +
           offset + R"(> + TOWORK[#<_measure_z>,2]]
o<chk> if[#<rvalue> EQ 1]
  M72
  M71
)" + apply +
           "o<chk> endif\n#<_return> = #<off>\nM99\n";
}

// With the tool at 15 and the surface at 5, G92 gets Z10, the distance between them, and the
// surface becomes 0.
Text workOffset (const Text& name)
{
    return measureHeight (name, "_workoff_z", "  G92 Z[#<_z> - TOWORK[#<_measure_z>,2]]\n");
}

Text coordinateSystem (const Text& name)
{
    return measureHeight (name, "_coordsys_z",
                          "  #<cs> = DEF[#<qvalue>,#<_coordsys>]\n  G10 L20 P#<cs> Z[#<_z> - TOWORK[#<_measure_z>,2]]\n");
}

// The length is taken over before the tool goes back, so that a stop or a limit on that way doesn't lose it. For G43.1 the
// caller's modes are brought back, so the preamble follows once more.
Text toolOffset (const Text& name)
{
    // J is the sensor height plus the tool's Z shift, so the measured Z is already the length:
    // contact at -40 and sensor at -100 give 60. Q picks the entry for the skip test and the
    // table, while the sensor shifts belong to the current tool. A skipped tool leaves #<_return>
    // empty. R1 sets the length by G43.1, R2 stores it in the table, and without R it is just
    // returned.
    return checkProbe ("0", name) + R"(#<_return> = NAN[]
#<num> = DEF[#<qvalue>,#<_current_tool>]
o<skp> if [#<_tool_skipmeasure_num|#<num>> GT 0]
  (print,Measuring skipped)
  M99
o<skp> endif
)" + GetSensorPlaceCheckText() +
           "\n" + preamble +
           R"(#<startX> = #<_machine_x>
#<startY> = #<_machine_y>
#<sox> = [DEF[#<_tool_so_x_num|#<_current_tool>>,0]]
#<soy> = [DEF[#<_tool_so_y_num|#<_current_tool>>,0]]
#<soz> = [DEF[#<_tool_so_z_num|#<_current_tool>>,0]]
G53 G00 Z#<_tooloff_safeheight>
G53 G00 X[#<_tooloff_sensorx> - #<sox>] Y[#<_tooloff_sensory> - #<soy>]
G53 G00 Z#<_tooloff_rapidheight>
G65 P110 H2 E-1 Q0 R0 D10000 K#<_tooloff_swdist> J[#<_tooloff_sensorz> + #<soz>] F#<_tooloff_speed> I#<_tooloff_speed_low>
)" + afterTouch (name + " Measure error") +
           R"(
#<off> = #<_measure_z>
o<chk> if[#<rvalue> EQ 1]
  M72
  M71
  G43.1 Z#<off>
)" + preamble +
           R"(o<chk> elseif[#<rvalue> EQ 2]
  G10 L1 P#<num> Z#<off>
o<chk> endif
G53 G00 Z#<_tooloff_safeheight>
G53 G00 X#<startX> Y#<startY>
#<_return> = #<off>
M99
)";
}

// Built at the first call and kept until the program ends, so the pointers from find stay valid.
// Numbers must be unique, as find takes the first match, and help lists in this order apart from
// its one swap. A new entry may not separate 140 from 145 without changing that list.
const std::vector<Subprogram>& subprograms()
{
    // clang-format off
    static const std::vector<Subprogram> all = {
        {100, "Help", help, {";Lists all O macros or shows help", "G65 P100", "G65 P100 Q100", "  ;Q - macro number"}},
        {101, "Argument List", argumentList, {";Lists all macro arguments", ";Use this macro to test argument values", "G65 P101"}},
        {102, "Measure Results", results, {";Prints measure results", "G65 P102 H0", "  ;H - axis number"}},
        {103, "Measure Results XY", resultsXY, {";Prints measure results", "G65 P103 H0", "  ;H - axis number"}},
        {108, "Probe Calibration", calibration, {";Calibrate Probe", "G65 P108 D29.9997", "  ;D29.9997 - Calibration ring diameter"}},
        {109, "Probe Check", probeCheck,
         {";Checks probe settings and stops the spindle", "G65 P109 Q0", "  ;Q0 - checks probe pins only", "G65 P109 Q1", "  ;Q1 - checks probe pins and probe type"}},
        {110, "Probe", singleProbe,
         {";Probes axis and takes measurement", "G65 P110 H2 E-1", "  ;H - axis number", "  ;E - direction", "G65 P110 H2 E-1 R1 Q1",
          "  ;R1 - return to start position", "  ;Q1 - checks probe pins and probe type", "G65 P110 H2 E-1 Q0 D10000 K1 J0 F500 I50",
          "  ;Q0 - checks probe pins only", "  ;D - distance (default: from settings)", "  ;K - back (default: from settings)",
          "  ;J - probe size (default: from settings)", "  ;F - probe speed (default: from settings)",
          "  ;I - probe low speed (default: from settings)"}},
        {120, "Measure Work Offset", workOffset, {";Measures Work Offset", "G65 P120 R1", "  ;R1 - set offset"}},
        {121, "Measure Coordinate System", coordinateSystem,
         {";Measures Coordinate System", "G65 P121", "G65 P121 Q1 R1", "  ;Q - coordinate system (default: current)", "  ;R1 - set offset"}},
        {122, "Measure Tool Offset", toolOffset,
         {";Measures Tool Offset", "G65 P122", "G65 P122 Q1 R1", "  ;Q - tool number (default: current)", "  ;R1 - set offset", "  ;R2 - set tool table"}},
        {130, "Measure Edge Position", edgePosition, {";Measures axis", "G65 P130 H0 E+1", "  ;H - axis number", "  ;E - direction"}},
        {131, "Measure Edge Find", edgeFind,
         {";Measures axis", "G65 P131 H0 E+1 D20", "  ;H - axis number", "  ;E - direction", "  ;D - approximate edge distance"}},
        {135, "Measure Edge Angle", edgeAngle,
         {";Measures angle in X or Y direction", "G65 P135 H0 E+1 D20", "  ;H - axis number", "  ;E - direction", "  ;D - distance between points"}},
        {140, "Measure Inside Corner", insideCorner, {";Measures inside corner", "G65 P140  H0 E+1", "  ;H - axis number", "  ;E - direction"}},
        {145, "Measure Outside Corner", outsideCorner,
         {";Measures outside corner", "G65 P145 H0 E+1 D20", "  ;H - axis number", "  ;E - direction", "  ;D - distance between points"}},
        {150, "Measure Hole", hole, {";Measures hole center and diameter", "G65 P150"}},
        {155, "Measure Protrusion", protrusion,
         {";Measures protrusion", "G65 P155 I90 J50", "  ;I - approximate size in X direction", "  ;J - approximate size in Y direction"}},
        {160, "Measure Slot", slot, {";Measures slot center and diameter", "G65 P160"}},
        {165, "Measure Tab", tab, {";Measures tab center and size", "G65 P165 H0 D10", "  ;H - axis number", "  ;D - approximate tab width"}},
        {190, "Measure Surface Height", surfaceHeight, {";Measures Z-", "G65 P190"}},
        {191, "Measure Surface Angle 3", surfaceAngle3, {";Measures Z- on three points", "G65 P191 D20", "  ;D - distance between points"}},
        {192, "Measure Surface Angle 5", surfaceAngle5, {";Measures Z- on five points", "G65 P192 D20", "  ;D - distance between points"}}};
    return all;
}
// clang-format on

const Subprogram* find (int number)
{
    for (const auto& s : subprograms())
        if (s.number == number)
            return &s;
    return nullptr;
}
}

// An unknown number gives an empty text. Otherwise the text opens with a line such as "o110
// ;Probe".
juce::String GetDefaultSubprogramText (int number)
{
    const auto* s = find (number);
    if (s == nullptr)
        return {};
    // The reports of results begin with their first statement.
    const bool headless = number == 102 || number == 103;
    return (headless ? Text() : "o" + Text (number) + " ;" + s->name + "\n") + s->body (s->name);
}

std::string GetDefaultSubprogram (int number)
{
    return GetDefaultSubprogramText (number).toStdString();
}

// On an unknown number name keeps the value it had, and the result is false.
bool GetDefaultSubprogramName (int number, juce::String& name)
{
    const auto* s = find (number);
    if (s != nullptr)
        name = s->name;
    return s != nullptr;
}
