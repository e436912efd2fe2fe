#include "app/macros/DefaultScripts.h"
#include "app/macros/MCodeScripts.h"
#include "core/Axis.h"

namespace
{
// The text once for each axis: @ is its letter, ~ the small one.
juce::String forAxes (const juce::String& text)
{
    juce::String all;
    for (const char* axis = axisLetters; *axis != 0; ++axis)
        all << text.replace ("@", juce::String::charToString (juce::juce_wchar (*axis)))
                   .replace ("~", juce::String::charToString (juce::juce_wchar (*axis + 'a' - 'A')));
    return all;
}

// A statement for each axis that the "To ..." command was given.
juce::String forGivenAxes (const juce::String& statement)
{
    return forAxes ("O<Kestrovan> if[#<_coord_~_en> GT 0]\n  " + statement + "\nO<Kestrovan> endif\n");
}

juce::String forGivenRotation (const juce::String& statement)
{
    return "O<Kestrovan> if[#<_coord_rot_en> GT 0]\n  " + statement + "\nO<Kestrovan> endif\n";
}

// The words of a sub-menu "Axis To Zero": nine axes, then XY and UV.
juce::String zeroWords (int member)
{
    if (member == 9)
        return "X0 Y0";
    if (member == 10)
        return "U0 V0";
    return juce::String::charToString (juce::juce_wchar (axisLetters[member])) + "0";
}

const juce::String allZero = "X0 Y0 Z0 A0 B0 C0 U0 V0 W0";

juce::String withSelectedLine (const juce::String& statement)
{
    return "O<Kestrovan> if[#<_selected_gcode> GT 0]\n" + statement + "\nO<Kestrovan> endif\n";
}

juce::String selected (const juce::String& letters)
{
    juce::String words;
    for (auto c = letters.getCharPointer(); ! c.isEmpty(); ++c)
    {
        const auto letter = juce::String::charToString (*c);
        words << (words.isEmpty() ? "" : " ") << letter << "#<_selected_gcode_" << letter.toLowerCase() << ">";
    }
    return words;
}

juce::String probing (const juce::String& name, const juce::String& rest)
{
    return "(name," + name + ")\n" + GetProbeCheckText (false) + rest;
}

juce::String measureAllTools()
{
    return probing ("Measure All Tools", GetSensorPlaceCheckText() + machinePreamble) + R"(o<loop> do
  G53 G00 Z#<_tooloff_safeheight>

  (dlgname)
  (dlg, Tool Number, x=20, dec=0, def=0, min=1, max=999, store, param=num)
  (dlgshow)
  o<end> if [NOTEXISTS[#<num>]]
    M2
  o<end> endif
  o<skp> if [#<_tool_skipmeasure_num|#<num>> GT 0]
    (msg,Measuring skipped)
  o<skp> else
    M61 Q#<num>
    G65 P122 Q#<num> R2
  o<skp> endif
  #<num> = [#<num>+1]
o<loop> while[#<num> LT 1000]
M2
)";
}

// Where M6 and G43 take the length from the tool table, that of a new cutter must stand there.
const char* const measureLength = R"(o<set> if [#<_tc_tooloff_en> EQ 2]
  G65 P122 R2
  G43
o<set> else
  G65 P122 R1
o<set> endif
M2
)";

// To a place in work coordinates: it lies where transformation and warp put it, and where the program turns it in its plane.
const juce::String workPreamble = juce::String (machinePreamble).replace ("M55P0\nM56P0\n", "").replace ("G17 ", "");

juce::String moveTo()
{
    return workPreamble +
           forAxes ("O<Kestrovan> if[#<_coord_~_en> GT 0]\n  #<~> = #<_coord_~>\nO<Kestrovan> else\n  #<~> = #<_~>\nO<Kestrovan> "
                    "endif\n\n") +
           "G00 X#<x> Y#<y> Z#<z> A#<a> B#<b> C#<c> U#<u> V#<v> W#<w>\n";
}

struct ZeroFamily
{
    CommandID first;
    const char *before, *after;
};
}

juce::String coordinateScript (CommandID id)
{
    const juce::String preamble (machinePreamble);

    static const ZeroFamily families[] = {{648, "", "\n"}, // a move, after the preamble
                                          {671, "G10 L9 ", ""},
                                          {695, "G92 ", ""},
                                          {712, "G92.1 ", "\n"},
                                          {742, "G10 L20 P#<_coordsys> ", "\n"},
                                          {759, "G10 L2 P#<_coordsys> ", "\n"},
                                          {777, "G43.1 ", "\n"}};
    for (const auto& family : families)
        if (id >= family.first && id <= family.first + 10)
            return (family.first == 648 ? workPreamble + "G00 " : juce::String (family.before)) + zeroWords (id - family.first) +
                   family.after;

    constexpr const char* systems[] = {"G54\n", "G55\n", "G56\n", "G57\n", "G58\n", "G59\n", "G59.1\n", "G59.2\n", "G59.3\n"};
    if (id >= 729 && id <= 737)
        return systems[id - 729];

    switch (id)
    {
        // Tools
        case 438: return "T#<_toolnumber> M6";
        case 539: return "M61 Q#<_toolnumber>\nG43";
        case 641: return probing ("Measure Current Tool", "G65 P122 Q#<_current_tool> R2\nM2\n");
        case 642: return measureAllTools();

        // Moves
        case 644: // a tool below zero may stand in the part, so it goes up first; one above zero goes down last
            return workPreamble + "G00 Z[MAX[#<_z>, 0]]\nG00 X0 Y0 A0 B0 C0 U0 V0\nG00 Z0 W0\n";
        case 645: return moveTo();
        case 659: return "G28\n";
        case 660: return "G30\n";
        case 661: return preamble + withSelectedLine ("  G53 G00 " + selected (axisLetters));
        case 662: return preamble + withSelectedLine ("  G53 G00 " + selected ("XYUV"));
        case 663: return preamble + "G53 G00 X[#<_machine_x> + #<_cam_offset_x>] Y[#<_machine_y> + #<_cam_offset_y>]\n";
        case 664: return preamble + "G53 G00 X[#<_machine_x> - #<_cam_offset_x>] Y[#<_machine_y> - #<_cam_offset_y>]\n";
        case 665:
            return preamble +
                   withSelectedLine (
                       "G53 G00 X[#<_selected_gcode_x> - #<_cam_offset_x>] Y[#<_selected_gcode_y> - #<_cam_offset_y>]");

        // Machine position
        case 667: return "G10 L9 " + allZero;
        case 668: return forGivenAxes ("G10 L9 @#<_coord_~>").trimEnd();
        case 683: return "G10 L9 A[#<_machine_a> MOD 360]";
        case 684: return "G10 L9 B[#<_machine_b> MOD 360]";
        case 685: return "G10 L9 C[#<_machine_c> MOD 360]";
        case 686: return "G10 L9 A[#<_machine_a> MOD 360] B[#<_machine_b> MOD 360] C[#<_machine_c> MOD 360]";
        case 687: return "G28.1";
        case 688: return "G30.1";
        case 689:
            return "G10 L9 X#<_hw_motor_x> Y#<_hw_motor_y> Z#<_hw_motor_z>A#<_hw_motor_a> B#<_hw_motor_b> C#<_hw_motor_c>"
                   "U#<_hw_motor_u> V#<_hw_motor_v> W#<_hw_motor_w>";

        // Work position and its offset
        case 691: return "G92 " + allZero;
        case 692: return forGivenAxes ("G92 @#<_coord_~>");
        case 706: return probing ("Measure Work Height", "G65 P120 R1\nM2\n");
        case 708: return "G92.1\n";
        case 709: return forGivenAxes ("G92.1 @[#<_coord_~>]");
        case 723: return withSelectedLine ("G53 G92 " + selected (axisLetters));
        case 724: return withSelectedLine ("G53 G92 " + selected ("XY"));
        case 725: return "G92.1\nG53 G92.1 X[#<_machine_x> + #<_cam_offset_x>] Y[#<_machine_y> + #<_cam_offset_y>]\n";

        // Coordinate systems: the position in the current one, then its offset
        case 738: return "G10 L20 P#<_coordsys> " + allZero + " R0\n";
        case 739: // the position is read in the system as it is turned then
            return forGivenRotation ("G10 L20 P#<_coordsys> R#<_coord_rot>") +
                   forGivenAxes ("G10 L20 P#<_coordsys> @#<_coord_~>");
        case 753: return probing ("Measure CS Height", "G65 P121 R1\nM2\n");
        case 755: return "G10 L2 P#<_coordsys> " + allZero + " R0\n";
        case 756:
            return forGivenAxes ("G10 L2 P#<_coordsys> @#<_coord_~>") + forGivenRotation ("G10 L2 P#<_coordsys> R#<_coord_rot>");

        // Tool offset
        case 773: return "G43.1 " + allZero + "\n";
        case 774: return forGivenAxes ("G43.1 @#<_coord_~>");
        case 788: return probing ("Measure Tool Length", measureLength);
        case 789: return "G43\n";
        default: return {};
    }
}
