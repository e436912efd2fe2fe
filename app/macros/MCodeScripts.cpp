/*
 * Builds the replacement programs for M2 to M6 from text templates, plus the checks and opening
 * modes that other script builders share. M3, M4 and M5 come from one template. M6 is a chain of
 * fragments whose O-word blocks open in one fragment and close in a later one, so they make sense
 * only when joined in the order of GetDefaultMCodeScript. The M6 program stores start position and
 * spindle state at its beginning, and the measuring and return parts read them again.
 */
#include "app/macros/MCodeScripts.h"

#include "core/StringUtils.h"
#include "core/TextConvert.h"

// M73 has to stay first, since it stores the caller's modes before the lines below change them.
const char* const machinePreamble = R"(M73
G17 G90 G91.1 G90.2 G08 G15 G94
M50P0
M55P0
M56P0
M57P0
M10P1
M11P1
)";

namespace
{

// The M code runs first, then the wait; a delay of 0 gives no G04. @WHEN@ completes a variable
// name: start reads _spindle_delay_start.
const char* const spindleScript = R"((print,@TEXT@)
@CODE@
O<Kestrovan> if [#<_spindle_delay_@WHEN@> GT 0]
  G04 P#<_spindle_delay_@WHEN@>
O<Kestrovan> endif
)";

const char* const sensorCheck = R"(O<Kestrovan> if[[#<_tc_toolmeasure>] AND [#<_probe_pin_1> EQ 0] AND [#<_probe_pin_2> EQ 0]]
  (msg,Sensor is not configured)
  M2
O<Kestrovan> endif

)";

// @PLACE@ stands directly before the endif, so the text put there must end with a line break.
const char* const sensorPlaceCheck = R"(O<Kestrovan> if[ACTIVE[] AND [#<_tc_enable> GT 0] AND [#<_tc_toolmeasure> GT 0]]
@PLACE@O<Kestrovan> endif

)";

// Opens the O<en>, O<st> and O<atcen> blocks that later fragments close. The start is stored twice
// before any move: in program coordinates for returnToStart and in machine coordinates for the way
// back from the sensor. Tool measuring forces the spindle stop even with _tc_spindlecheck off.
// _tc_action is read bit by bit: 1 shows a message, 2 pauses with M0, 3 does both.
const char* const changePosition = R"(
O<en> if [ACTIVE[] AND #<_tc_enable>]
  (print,Toolchange)
  #<wstartx> = #<_x>
  #<wstarty> = #<_y>
  #<wstartz> = #<_z>
  #<startx> = #<_machine_x>
  #<starty> = #<_machine_y>
  #<spindle> = #<_spindle>
  #<spindlecheck> = [#<_tc_spindlecheck> OR [#<_tc_toolmeasure> GT 0]]

  O<sp> if [#<spindlecheck> AND [#<spindle> NE 5]]
    (print,  Spindle is ON)
    M5
  O<sp> endif

  O<st> if [#<_tc_skipsame> AND [#<_current_tool> EQ #<_selected_tool>]]
    (print,  Skip same tool)
  O<st> else
    O<sh> if [#<_tc_safeheight_en>]
      (print,  Move to safe height)
      G53 G00 Z#<_tc_safeheight>
    O<sh> endif

    O<po> if [#<_tc_pos_en>]
      (print,  Move to position)
      O<posh> if [#<_tc_safeheight_en>]
        G53 G00 X#<_tc_pos_x> Y#<_tc_pos_y>
        G53 G00 Z#<_tc_pos_z>
      O<posh> else
        G53 G00 X#<_tc_pos_x> Y#<_tc_pos_y> Z#<_tc_pos_z>
      O<posh> endif
      G09
    O<po> endif

    O<ms> if [AND[#<_tc_action>, 1]]
      O<tn> if [#<_toolchangename>]
        (msg,Change tool to\  $<_toolchangename>)
      O<tn> else
        (msg,Change tool:\  #<_current_tool,0>: $<_current_tool>\to\  #<_selected_tool,0>: $<_selected_tool>)
      O<tn> endif
    O<ms> else
      O<tn> if [#<_toolchangename>]
        (print,  Change tool to $<_toolchangename>)
      O<tn> else
        (print,  Change tool #<_current_tool,0> to #<_selected_tool,0>)
      O<tn> endif
    O<ms> endif
    O<ac> if [AND[#<_tc_action>, 2]]
      M0
    O<ac> endif
    G09

    O<atcen> if [#<_tc_atc_en>]
      (print,  ATC enabled)
)";

// Unloading and loading are the same way through another pocket.
const char* const changerWay = R"(
      O<@ID@> if [#<@TOOL@> GT 0]
        (print,  @Do@ tool #<@TOOL@,0>)
        O<@ID@ex> if [#<_tool_exists|#<@TOOL@>> EQ 0]
          (msg,@Which@ tool #<@TOOL@,0> does not exist in tool table)
          M2
        O<@ID@ex> endif
        O<@ID@sk> if [#<_tool_skipchange_num|#<@TOOL@>> EQ 0]
          #<@ID@posx> = #<_tool_tc_x_num|#<@TOOL@>>
          #<@ID@posy> = #<_tool_tc_y_num|#<@TOOL@>>
          #<@ID@posz> = #<_tool_tc_z_num|#<@TOOL@>>
          #<@ID@posx_in1> = [#<@ID@posx> - #<_tc_@do@_in1_x>]
          #<@ID@posy_in1> = [#<@ID@posy> - #<_tc_@do@_in1_y>]
          #<@ID@posz_in1> = [#<@ID@posz> - #<_tc_@do@_in1_z>]
          #<@ID@posx_in2> = [#<@ID@posx_in1> - #<_tc_@do@_in2_x>]
          #<@ID@posy_in2> = [#<@ID@posy_in1> - #<_tc_@do@_in2_y>]
          #<@ID@posz_in2> = [#<@ID@posz_in1> - #<_tc_@do@_in2_z>]
          (print,  @Do@ in2 position X#<@ID@posx_in2> Y#<@ID@posy_in2> Z#<@ID@posz_in2>)
          (print,  @Do@ in1 position X#<@ID@posx_in1> Y#<@ID@posy_in1> Z#<@ID@posz_in1>)
          (print,  @Do@ position X#<@ID@posx> Y#<@ID@posy> Z#<@ID@posz>)

          O<@ID@pos> if [#<_tc_safeheight_en>]
            G53 G00 X#<@ID@posx_in2> Y#<@ID@posy_in2>
            G53 G00 Z#<@ID@posz_in2>
          O<@ID@pos> else
            G53 G00 X#<@ID@posx_in2> Y#<@ID@posy_in2> Z#<@ID@posz_in2>
          O<@ID@pos> endif
          G53 G01 X#<@ID@posx_in1> Y#<@ID@posy_in1> Z#<@ID@posz_in1> F#<_tc_atc_speed2>
          G53 G01 X#<@ID@posx> Y#<@ID@posy> Z#<@ID@posz> F#<_tc_atc_speed>
          G09
@PINS@
          #<@ID@posx_out1> = [#<@ID@posx> + #<_tc_@do@_out1_x>]
          #<@ID@posy_out1> = [#<@ID@posy> + #<_tc_@do@_out1_y>]
          #<@ID@posz_out1> = [#<@ID@posz> + #<_tc_@do@_out1_z>]
          #<@ID@posx_out2> = [#<@ID@posx_out1> + #<_tc_@do@_out2_x>]
          #<@ID@posy_out2> = [#<@ID@posy_out1> + #<_tc_@do@_out2_y>]
          #<@ID@posz_out2> = [#<@ID@posz_out1> + #<_tc_@do@_out2_z>]
          (print,  @Do@ out1 position X#<@ID@posx_out1> Y#<@ID@posy_out1> Z#<@ID@posz_out1>)
          (print,  @Do@ out2 position X#<@ID@posx_out2> Y#<@ID@posy_out2> Z#<@ID@posz_out2>)
          G53 G01 X#<@ID@posx_out1> Y#<@ID@posy_out1> Z#<@ID@posz_out1> F#<_tc_atc_speed>
          G53 G01 X#<@ID@posx_out2> Y#<@ID@posy_out2> Z#<@ID@posz_out2> F#<_tc_atc_speed2>
          O<@ID@sh> if [#<_tc_safeheight_en>]
            G53 G00 Z#<_tc_safeheight>
          O<@ID@sh> endif
        O<@ID@sk> endif
      O<@ID@> endif
)";

// A set value of 0 leaves the pin alone.
const char* const changerPin = R"(
          O<@ID@p@STEP@> if [[#<_tc_@do@_pin@P@> GT 0] AND [#<_tc_@do@_pin@P@set@S@> GT 0]]
            M62 P#<_tc_@do@_pin@P@> Q[#<_tc_@do@_pin@P@set@S@>-1]
            O<@ID@d@STEP@> if [#<_tc_@do@_pin@P@delay@S@> GT 0]
              G04 P#<_tc_@do@_pin@P@delay@S@>
            O<@ID@d@STEP@> endif
          O<@ID@p@STEP@> endif
)";

// M6 comes before the measuring because the sensor shifts and the table entry are looked up by
// _current_tool, which has to be the new tool by then. The offset is contact height minus sensor
// height minus the tool's own Z shift: contact at -40, sensor at -100 and shift 0 give 60. Mode 2
// writes it to the tool table, mode 1 puts it in force with G43.1.
const char* const measure = R"(
      M6
    O<atcen> else
      M6
    O<atcen> endif

    O<tm> if [[#<_tc_toolmeasure> GT 0] AND [#<_tool_skipmeasure_num|#<_current_tool>> EQ 0]]
      G09
      (print,  Measure tool)
      #<sox> = [DEF[#<_tool_so_x_num|#<_current_tool>>,0]]
      #<soy> = [DEF[#<_tool_so_y_num|#<_current_tool>>,0]]
      #<soz> = [DEF[#<_tool_so_z_num|#<_current_tool>>,0]]

      G53 G00 Z#<_tooloff_safeheight>
      G53 G00 X[#<_tooloff_sensorx> - #<sox>] Y[#<_tooloff_sensory> - #<soy>]
      G53 G00 Z#<_tooloff_rapidheight>

      M11P0
      G53 G38.2 Z-100000 F#<_tooloff_speed>
      G91 G53 G01 Z[+#<_tooloff_swdist>]
      o<low> if [#<_tooloff_speed_low> GT 0]
        G90 G53 G38.2 Z-100000 F#<_tooloff_speed_low>
        G91 G53 G01 Z[+#<_tooloff_swdist>] F#<_tooloff_speed>
      o<low> endif
      M11P1 G90
      G53 G00 Z#<_tooloff_safeheight>

      o<chk> if[ACTIVE[] AND NOTEXISTS[#<_probe_z>]]
        (msg,Measuring failed)
        M2
      o<chk> endif

      #<off> = [#<_probe_z> - #<_tooloff_sensorz> - #<soz>]
      O<tmset> if [#<_tc_toolmeasure> EQ 2]
        (print,  Set tooltable Z#<off>)
        G10 L1 P#<_current_tool> Z#<off>
      O<tmset> elseif [#<_tc_toolmeasure> EQ 1]
        (print,  Set tool offset Z#<off>)
        G43.1 Z#<off>
      O<tmset> endif
      G53 G00 X#<startx> Y#<starty>
    O<tm> elseif [[#<_tc_toolmeasure> EQ 1] AND [#<_tc_tooloff_en> EQ 1]]
      G43
    O<tm> endif
  O<st> endif
)";

/*
    Which length holds after M6 depends on the settings Set Offset (down) and Measure Offset (across):

                        Disable          To Tool Offset   To Tool Table
    Disable             the old tool's   measured         measured         only if an offset was in force before
    From Tool Offset    the old tool's   measured         measured
    From Tool Table     the table's      the table's      measured, as the table has it now

    A tool with Skip Tool Measure has what stands under Disable, but the table's length where both settings say Tool Offset.

    After this script the caller's offsets are in force, but not its modes or matrix: the way back is written without them.
*/
const char* const enableToolOffset = R"(
  O<toen> if [#<_tc_tooloff_en>]
    M72
    M71
    (print,  Enable tool offset)
    O<tois> if [#<_tc_tooloff_en> EQ 2]
      G43
    O<tois> elseif [#<_tc_tooloff_en> EQ 1]
      G43.1
    O<tois> endif
    M73
    G90 G08 G15
    M55P0
    M56P0
    M57P0
  O<toen> endif
)";

// Has to follow enableToolOffset, so that the stored program coordinates are reached with the new
// tool's length. X and Y go first, Z last. The spindle restarts under the same spindlecheck as the
// M5, in its former direction.
const char* const returnToStart = R"(
  o<ar> if [#<_tc_autoreturn>]
    G00 X#<wstartx> Y#<wstarty>
    G00 Z#<wstartz>
  O<ar> endif

  O<sp> if [#<spindlecheck> AND [#<spindle> EQ 3]]
    (print,  Turn spindle CW)
    M3
  O<sp> elseif [#<spindlecheck> AND [#<spindle> EQ 4]]
    (print,  Turn spindle CCW)
    M4
  O<sp> endif
)";

// Where the program is only read, the new tool has its length too.
const char* const readOnly = R"(O<en> elseif [#<_tc_enable>]
  M6
)";

// Closes the O<en> chain and so must be the last fragment. With _tc_enable at 0 the change is a
// bare M6.
const char* const withoutChanger = R"(O<en> else
  M6
O<en> endif
)";

// Pairs are applied from first to last to the same text, so marks inside an inserted value are
// filled by the pairs after it. text is a copy, which leaves the templates untouched.
std::string Fill (std::string text, std::initializer_list<std::pair<const char*, std::string>> values)
{
    for (const auto& [name, value] : values)
        replaceAll (text, name, value);
    return text;
}

// Both directions share changerWay; the label prefixes un and ld keep their O-words apart within
// one program. In-points are subtracted from the pocket and out-points added: a pocket at X100
// with in1 10 and in2 30 is approached over X60, then X90, then X100. Tool 0, or a tool marked to
// skip the change, gets no way.
std::string GetChangerWay (bool unloads)
{
    std::string pins;
    // Yields the steps 11, 12, 21 and 22; step 12 reads pin1set2 and pin1delay2. A set value of 1
    // sends Q0, a value of 2 sends Q1.
    for (const char* pin : {"1", "2"})
        for (const char* step : {"1", "2"})
            pins += Fill (changerPin, {{"@STEP@", std::string (pin) + step}, {"@P@", pin}, {"@S@", step}});
    // @PINS@ must be the first pair, because the pin text carries @ID@ and @do@ marks that the
    // later pairs fill.
    return Fill (changerWay, {{"@PINS@", pins},
                              {"@ID@", unloads ? "un" : "ld"},
                              {"@TOOL@", unloads ? "_current_tool" : "_selected_tool"},
                              {"@Which@", unloads ? "Current" : "Selected"},
                              {"@Do@", unloads ? "Unload" : "Load"},
                              {"@do@", unloads ? "unload" : "load"}});
}

std::string GetSpindleScript (const char* text, const char* code, const char* when)
{
    return Fill (spindleScript, {{"@TEXT@", text}, {"@CODE@", code}, {"@WHEN@", when}});
}

} // namespace

std::string GetDefaultMCodeScript (int code)
{
    switch (code)
    {
        case 2: return "M2";
        case 3: return GetSpindleScript ("Start spindle CW", "M3", "start");
        case 4: return GetSpindleScript ("Start spindle CCW", "M4", "start");
        case 5: return GetSpindleScript ("Stop spindle", "M5", "stop");
        case 6:
            // Both checks precede the preamble, so they stop before a mode is changed.
            // enableToolOffset appears twice, for the branch that moves the machine and for the
            // one that only reads. Fill's std::string as second operand is what lets the const
            // char* pieces be added.
            return sensorCheck + Fill (sensorPlaceCheck, {{"@PLACE@", GetSensorPlaceCheckText().toStdString()}}) +
                   machinePreamble + changePosition + GetChangerWay (true) + GetChangerWay (false) + measure + enableToolOffset +
                   returnToStart + readOnly + enableToolOffset + withoutChanger;
        default: return {};
    }
}

juce::String GetDefaultMCodeScriptText (int code)
{
    return juceStringFromStdString (GetDefaultMCodeScript (code));
}

// The condition needs all five values to be 0; a single other value counts as a set place. M6 and
// the tool offset subprogram share this text.
juce::String GetSensorPlaceCheckText()
{
    return R"(o<chk> if[[#<_tooloff_safeheight> EQ 0] AND [#<_tooloff_rapidheight> EQ 0] AND [#<_tooloff_sensorx> EQ 0] AND [#<_tooloff_sensory> EQ 0] AND [#<_tooloff_sensorz> EQ 0]]
  (msg,Tool sensor is not set up: Program Options/Offsets, Safe Height, Rapid Height and Sensor Position are all 0)
  M2
o<chk> endif
)";
}

// One configured pin of the two is enough. Both blocks can use the label chk because they follow
// each other and don't nest. checkTool adds the test of the current tool's probe mark in the tool
// table.
juce::String GetProbeCheckText (bool checkTool)
{
    juce::String text = R"(o<chk> if[[#<_probe_pin_1> EQ 0] AND [#<_probe_pin_2> EQ 0]]
  (msg,Probe pin is not configured)
  M2
o<chk> endif

)";
    if (checkTool)
        text += R"(o<chk> if [[#<_probe_use_tooltable> GT 0] AND [#<_tool_isprobe_num|#<_current_tool>>] EQ 0]
  (msg,Current tool is not probe)
  M2
o<chk> endif

)";
    return text;
}
