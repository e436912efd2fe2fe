#include "app/macros/DefaultScripts.h"
#include "app/macros/ProbeLibrary.h"

namespace
{
using Text = juce::String;

struct Field
{
    const char *label, *param, *decimals, *value, *min, *max, *flags;
};

Text fields (std::initializer_list<Field> rows)
{
    Text text;
    for (const auto& f : rows)
        text << "(dlg," << f.label << ", x=20, dec=" << f.decimals << ", def=" << f.value << ", min=" << f.min
             << ", max=" << f.max << ", " << f.flags << "param=" << f.param << ")\n";
    return text;
}

constexpr const char *units = "setunits, ", *store = "store, ", *both = "setunits, store, ";

const Text millingFields = fields ({
    {"X", "posx", "3", "_x", "-10000", "10000", units},
    {"Y", "posy", "3", "_y", "-10000", "10000", units},
    {"Top Z", "topz", "3", "'setunit(0,0);'", "-10000", "10000", both},
    {"Bottom Z", "botz", "3", "'setunit(-5,-0.25);'", "-10000", "10000", both},
    {"Step Down", "stepz", "3", "'setunit(1,0.05);'", "0.01", "10000", both},
    {"Feed Speed", "speed_feed", "1", "'(_feedspeed_upm);'", "0.1", "10000", both},
});

const Text drillingFields = fields ({
    {"X", "posx", "3", "_x", "-10000", "10000", units},
    {"Y", "posy", "3", "_y", "-10000", "10000", units},
    {"Top Z", "topz", "3", "'setunit(0,0);'", "-10000", "10000", both},
});

// The centre of the hole or protrusion that was measured last.
const Text measuredCentre =
    Text ("o<size> if [#<_measure_validxysize>]\n") + measuredPlace + "#<posx> = #<poswx>\n#<posy> = #<poswy>\no<size> endif\n";

// A diameter of the tool table goes before the last answer, which was for another tool.
const char* const toolDiameter = R"(o<tool> if [#<_tool_dia_num|#<_current_tool>> GT 0]
  #<tool_dia> = #<_tool_dia_num|#<_current_tool>>
o<tool> endif
)";

const char* const execute = "  $<cmdline>\n";
// The milling cycles don't switch the spindle themselves.
const char* const executeWithSpindle = R"(  o<sp> if [#<_spindle> EQ 5]
    M3
    $<cmdline>
    M5
  o<sp> else
    $<cmdline>
  o<sp> endif
)";

// Asks for the values, composes one line of a canned cycle, and does with it what the operator chose.
Text cycle (const Text& name, const Text& questions, const Text& computed, const Text& commandLine, const char* run = execute)
{
    return "(name," + name + ")\n\n(dlgname," + name + ")\n" + questions +
           "(dlg,Action|Nothing|Execute|\\Clipboard|MDI, typ=checkbox, x=20, w=90, def=1, store, param=option)\n(dlgshow)\n\n" +
           computed + "(txt,cmdline," + commandLine + ")\n" + R"(G09
(print,|!$<name>)
(print,  $<cmdline>)

o<opt> if [#<option> EQ 2]
  M73
  G17 G90 G90.2 G8 G15 G94
)" + run + R"(o<opt> elseif [#<option> EQ 3]
  (clipboard,$<cmdline>)
o<opt> elseif [#<option> EQ 4]
  (mdi,$<cmdline>)
o<opt> endif

M2
)";
}

Text nothing (const Text& name)
{
    return "(name," + name + ")\n\n\nM2\n";
}

const char* const stepover = "#<stepover> = [#<tool_dia>*#<tool_stepover>/100]\n#<finish> = MMTOUNIT[0.1]\n";
// The level above the work where the cycle's feed begins.
const char* const raisedTop = "#<topzinit> = MMTOUNIT[1]\n#<topz> = [#<topz> + #<topzinit>]";
}

juce::String cycleScript (CommandID id)
{
    switch (id)
    {
        case 792:
            return cycle ("Cycle Mill Facing",
                          toolDiameter + measuredCentre + millingFields +
                              fields ({{"Size X", "sizex", "3", "'if(_measure_validxysize, _measure_sizex, setunit(125,5));'",
                                        "0.1", "10000", units},
                                       {"Size Y", "sizey", "3", "'if(_measure_validxysize, _measure_sizey, setunit(75,3));'",
                                        "0.1", "10000", units},
                                       {"Tool Diameter", "tool_dia", "2", "'defnz(_tool_dia_num|_current_tool, setunit(40,2));'",
                                        "0", "10000", both},
                                       {"Stepover %", "tool_stepover", "1", "40", "1", "100", store}}),
                          stepover,
                          "G98 G72 X#<posx> Y#<posy> R#<topz> Z#<botz> K#<stepz> W#<sizex> H#<sizey> D#<tool_dia> P#<stepover> "
                          "Q#<finish> F#<speed_feed>",
                          executeWithSpindle);
        case 793: return nothing ("Cycle Mill Profile");
        case 794: return nothing ("Cycle Mill Pocket");
        case 795:
            return cycle ("Cycle Mill Circular Pocket",
                          toolDiameter + measuredCentre + millingFields +
                              fields ({{"Plunge Speed", "speed_plunge", "1", "'(_feedspeed_upm/10);'", "0.1", "10000", both},
                                       {"Diameter", "diameter", "3", "'if(_measure_validxysize, _measure_sizex, setunit(25,1));'",
                                        "0.1", "10000", units},
                                       {"Tool Diameter", "tool_dia", "2",
                                        "'defnz(_tool_dia_num|_current_tool, setunit(6,0.25));'", "0", "10000", both},
                                       {"Stepover %", "tool_stepover", "1", "40", "1", "100", store}}),
                          stepover,
                          "G98 G12 X#<posx> Y#<posy> R#<topz> Z#<botz> K#<stepz> W#<diameter> D#<tool_dia> P#<stepover> "
                          "Q#<finish> F#<speed_feed> E#<speed_plunge>",
                          executeWithSpindle);
        case 796:
            return cycle ("Cycle Drill",
                          drillingFields +
                              fields ({{"Bottom Z", "botz", "3", "'setunit(-15,-0.75);'", "-10000", "10000", both},
                                       {"Step Down", "stepz", "3", "'setunit(2,0.1);'", "0", "10000", both},
                                       {"Clear", "clear", "3", "'setunit(6,0.25);'", "0", "10000", both},
                                       {"Dwell", "dwell", "1", "0.5", "0", "10", store},
                                       {"Plunge Speed", "speed_plunge", "1", "_feedspeed_upm", "0.1", "250000", both},
                                       {"Spindle", "spindle", "1", "_spindlespeed_rpm", "0.1", "250000", store}}),
                          Text (raisedTop) + "#<break> = MMTOUNIT[0.5]\n",
                          "G98 G73 X#<posx> Y#<posy> R#<topz> H#<topzinit> Z#<botz> Q#<stepz> P#<dwell> E#<clear> D#<break> "
                          "F#<speed_plunge> S#<spindle>");
        case 797:
            return cycle ("Cycle Drill Tap",
                          drillingFields + fields ({{"Bottom Z", "botz", "3", "'setunit(-15,-1);'", "-10000", "10000", both},
                                                    {"Pitch", "pitch", "3", "'setunit(1,0.01);'", "0.01", "10000", both},
                                                    {"Spindle", "spindle", "1", "_spindlespeed_rpm", "0.1", "250000", store}}),
                          raisedTop, "G98 G84 X#<posx> Y#<posy> R#<topz> Z#<botz> K#<pitch> S#<spindle>");
        case 798: return nothing ("Cycle Turn RoughingX");
        case 799: return nothing ("Cycle Turn RoughingZ");
        case 800: return nothing ("Cycle Turn Grooving");
        case 801: return nothing ("Cycle Turn Threading");
        default: return {};
    }
}
