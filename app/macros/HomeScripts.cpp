/*
 * Supplies the G-code for homing the axes and for squaring a gantry driven by two motors, each
 * opened by a name line and the shared machinePreamble. Both are complete programs that end with
 * M2; in the homing text that M2 also keeps the run from falling into the probehome subroutine
 * written below it. Homing walks the order numbers 1 to 9 and, for each, the axes 0 to 8, so axes
 * with an equal order number run one after another, and an order of 0 matches nothing. Squaring
 * lends two motor outputs to U and V and hands them back at the end.
 */
#include "app/macros/DefaultScripts.h"
#include "app/macros/MCodeScripts.h"

namespace
{
// One axis after the other, in the order of the settings: onto its switch, back off, once more slowly, to its place.
const char* const home = R"(
(status)
#<homed>=0
#<main>=0
o<mainloop> while [#<main> LT 9]
  #<axis>=0
  o<axisloop> while [#<axis> LT 9]
    #<order> = [#<_home_order_axis|#<axis>> - 1]
    o<ord> if [#<order> EQ #<main>]

      #<dir> = 0
      #<pin> = 0
      o<dir> if [#<_home_dir_axis|#<axis>> GT +0.5]
        #<dir> = +1
        #<pin> = #<_limitpin_p_axis|#<axis>>
      o<dir> elseif [#<_home_dir_axis|#<axis>> LT -0.5]
        #<dir> = -1
        #<pin> = #<_limitpin_n_axis|#<axis>>
      o<dir> endif
      o<checkdir> if [#<dir> EQ 0]
        (msg,Direction is not configured)
        M2
      o<checkdir> endif
      o<checkpin> if [#<pin> EQ 0]
        (msg,Limit switch is not configured)
        M2
      o<checkpin> endif
      ;--------------------------------------------
      o<probehome> call [#<axis>] [#<dir>]
      #<homed> = 1
      ;--------------------------------------------
    o<ord> endif
    #<axis> = [#<axis> + 1]
  o<axisloop> endwhile
  #<main> = [#<main> + 1]
o<mainloop> endwhile

o<none> if [#<homed> EQ 0]
  (print,|!No axis is set up for homing)
  (status,No axis is set up for homing)
o<none> endif

M11P1
M2


o<probehome> sub
  M73
  G21
  #<axis> = #1
  #<dir> = #2

  M11P0
  G53 G38.1 H#<axis> E#<dir> F#<_home_speed>
  G10 L9 H#<axis> E[#<_home_swpos_axis|#<axis>>]
  G91 G91.2 G53 G01 H#<axis> E[-#<dir> * #<_home_swdist>]

  o<low> if [#<_home_speed_low> GT 0]
    G90 G90.2 G53 G38.1 H#<axis> E#<dir> F#<_home_speed_low>
    G10 L9 H#<axis> E[#<_home_swpos_axis|#<axis>>]
    G91 G91.2 G53 G01 H#<axis> E[-#<dir> * #<_home_swdist>] F#<_home_speed>
  o<low> endif

  M11P1 G90 G90.2
  G53 G00 H#<axis> E[#<_home_moveto_axis|#<axis>>]

o<probehome> endsub

)";

// The two motors of the axis run as U and V, each onto its own switch.
const char* const gantrySquare = R"(
;check if U and V are available
#<cnt> = 0
o<loop> while [#<cnt> LE 8]
  o<chk> if [[#<_motoroutputorder_axis|#<cnt>> EQ 6] OR [#<_motoroutputorder_axis|#<cnt>> EQ 7]]
    (msg,Can not perform script if U or V axis is assigned to output)
    M2
  o<chk> endif
  #<cnt> = [#<cnt> + 1]
o<loop> endwhile

;check axis
o<chkaxis> if [#<_gantrysquare_axis> LT 0]
  (msg,Square axis is not set)
  M2
o<chkaxis> endif

;check direction and limit switches
#<pinu> = 0
#<pinv> = 0
o<chkdir> if [#<_gantrysquare_dir> EQ +1]
  o<chkpin> if [#<_limitpin_up> LE 0]
    (msg,Limit pin U+ is not set)
    M2
  o<chkpin> endif
  o<chkpin> if [#<_limitpin_vp> LE 0]
    (msg,Limit pin V+ is not set)
    M2
  o<chkpin> endif
  #<pinu> = #<_limitpin_up>
  #<pinv> = #<_limitpin_vp>
o<chkdir> elseif [#<_gantrysquare_dir> EQ -1]
  o<chkpin> if [#<_limitpin_un> LE 0]
    (msg,Limit pin U- is not set)
    M2
  o<chkpin> endif
  o<chkpin> if [#<_limitpin_vn> LE 0]
    (msg,Limit pin V- is not set)
    M2
  o<chkpin> endif
  #<pinu> = #<_limitpin_un>
  #<pinv> = #<_limitpin_vn>
o<chkdir> else
  (msg,Square direction is not set)
  M2
o<chkdir> endif

;configure U and V axis
#<uv> = 0
#<cnt> = 0
o<loop> while [#<cnt> LE 8]
  o<chk> if [#<_motoroutputorder_axis|#<cnt>> EQ [#<_gantrysquare_axis>]]
    o<chkuv> if [#<uv> LT 2]
      #<_motoroutputorder_axis|#<cnt>> = [#<uv> + 6]
    o<chkuv> endif
    #<uv> = [#<uv> + 1]
  o<chk> endif
  #<cnt> = [#<cnt> + 1]
o<loop> endwhile

;check U and V axis
o<chkuv> if [#<uv> GT 2]
  (msg,More than two axes not allowed)
o<chkuv> elseif [#<uv> LT 2]
  (msg,Less than two axes not allowed)
o<chkuv> else
  G09
  M11P0
  G38.1 U#<_gantrysquare_dir> V#<_gantrysquare_dir> F#<_gantrysquare_speed>
  G04 P0.25
  G09
  #<ok> = 0
  o<chksw> if [[#<_hw_limit_num|#<pinu>>] AND [#<_hw_limit_num|#<pinv>>]]
    (print,Gantry is square)
    #<ok> = 1
  o<chksw> elseif [#<_hw_limit_num|#<pinu>>]
    #<tmp> = #<_hw_motor_v>
    G38.1 V#<_gantrysquare_dir>
    G09
    #<tmp> = ABS[#<_hw_motor_v> - #<tmp>]
    (print,Gantry is square, V axis difference was #<tmp>)
    #<ok> = 1
  o<chksw> elseif [#<_hw_limit_num|#<pinv>>]
    #<tmp> = #<_hw_motor_u>
    G38.1 U#<_gantrysquare_dir>
    G09
    #<tmp> = ABS[#<_hw_motor_u> - #<tmp>]
    (print,Gantry is square, U axis difference was #<tmp>)
    #<ok> = 1
  o<chksw> else
    (msg,Something is wrong! Gantry is not squared)
  o<chksw> endif

  ;move to compensate
  o<chkok> if [#<ok>]
    G91 G53 G00 U[-#<_gantrysquare_dir> * #<_gantrysquare_move_u>] V[-#<_gantrysquare_dir> * #<_gantrysquare_move_v>]
    G90
  o<chkok> endif
  M11P1
o<chkuv> endif

;restore settings back
#<cnt> = 0
o<loop> while [#<cnt> LE 8]
  o<chk> if [[#<_motoroutputorder_axis|#<cnt>> EQ 6] OR [#<_motoroutputorder_axis|#<cnt>> EQ 7]]
    #<_motoroutputorder_axis|#<cnt>> = [#<_gantrysquare_axis>]
  o<chk> endif
  #<cnt> = [#<cnt> + 1]
o<loop> endwhile
G09

M2


)";
}

juce::String homeScript (CommandID id)
{
    switch (id)
    {
        // A direction above 0.5 takes the plus limit pin, one below -0.5 the minus pin; a value in
        // between, or pin 0, ends the program with M2, so axes later in the order stay unhomed.
        // probehome touches the switch, sets the axis to the switch position with G10 L9 and backs
        // off against the direction: with direction +1 and a switch distance of 5 the move is -5.
        // The slow second touch needs a low speed above 0 and sets the position again.
        case 790: return juce::String ("(name,Home)\n\n") + machinePreamble + home;
        // The checks of U and V, axis, direction and pins come before the first change of a motor
        // output, so their M2 leaves the settings as they were. Then outputs 1 and 3, if both
        // drive axis 1, become 6 and 7. The last loop turns a 6 or 7 back into the square axis,
        // which works because the first check refused outputs that already had these numbers. A
        // motor count other than two skips the moves but still reaches this loop.
        case 816: return juce::String ("(name,Gantry Square)\n\n") + machinePreamble + gantrySquare;
        default: return {};
    }
}
