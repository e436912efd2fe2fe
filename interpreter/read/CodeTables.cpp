/*
 * Describes G and M codes in two constant tables and finds the row for a given code number. Each
 * row carries the code, its group, two strings of word letters, a title and a help text that can
 * be null. While the globals are being set up, IndexRows walks each table once and builds an array
 * that maps a code to its row position, with -1 where no row exists. FindGCode and FindMCode then
 * go from code to index array to table row without searching. G codes are keyed by ten times their
 * number, so G05.1 is 51, while M codes are keyed by the number itself.
 */
#include "interpreter/read/CodeTables.h"

#include <array>

namespace Interpreter
{

// clang-format off
const GCodeTableRow gCodeTable[gCodeCount] = {
    { 0, GroupMotion, "XYZABCUVW@^HE", "", "Motion - Rapid Move", "G00 rapid moves are used to move machine from point to point, not cutting material. These moves take place at velocity set in settings. The moves are interpolated so all axes in motion reach the end point at the same time." },
    { 10, GroupMotion, "XYZABCUVW@^HE", "", "Motion - Linear Feed Move", "G01 linear feed moves are used to cut in a straight line at a feed rate specified by F. The moves are interpolated so all axes in motion reach the end point at the same time." },
    { 20, GroupMotion, "XYZABCUVW@^IJKRP", "", "Motion - Arc Feed CW Move", "G02 arc feed moves are used to cut an arc at a feed rate specified by F in the CW direction. An arc is defined by its start and end points, its radius or center point, a direction, and a plane." },
    { 30, GroupMotion, "XYZABCUVW@^IJKRP", "", "Motion - Arc Feed CCW Move", "G03 arc feed moves are used to cut an arc at a feed rate specified by F in the CCW direction. An arc is defined by its start and end points, its radius or center point, a direction, and a plane." },
    { 40, GroupNonModal, "P", "P", "Dwell", "G04 dwell is a pause in the program. The duration of the dwell is specified in seconds with P word. No machine activity will take place during dwell." },
    { 50, GroupMotion, "XYZIJKPQR", "", "Motion - Cubic Spline", "G05 is a cubic B-spline feed move in the XY plane at a feed rate specified by F. Spline is defined with end point and offset to both control points." },
    { 51, GroupMotion, "XYZIJK", "", "Motion - Quadratic Spline", "G05.1 is a quadratic B-spline feed move in the XY plane at a feed rate specified by F. Spline is defined with end point and offset to control point." },
    { 52, GroupMotion, "XYZPL", "", "Motion - NURBS Block", "G05.2 is a NURBS curve feed move in the XY plane at a feed rate specified by F. NURBS curve is defined with block of control points, weights and order. Block is ended with G05.3." },
    { 53, GroupMotion, "", "", "Motion - NURBS Block End", "G05.2 is a NURBS curve feed move in the XY plane at a feed rate specified by F. NURBS curve is defined with block of control points, weights and order. Block is ended with G05.3." },
    { 60, GroupMotion, "XYZ", "", "Shapes", "G06 Shapes" },
    { 61, GroupMotion, "", "", "Shapes Clear", "G06.1 Shapes Clear" },
    { 62, GroupMotion, "HPRDQXYZABCUVW", "HP", "Shapes Load", "G06.2 Shapes Load" },
    { 63, GroupMotion, "HXYZ", "", "Shapes Process", "G06.3 Shapes Process" },
    { 70, GroupLathe, "", "", "Lathe Mode - Diameter", "G07 is diameter mode for axis X on a lathe. When in the diameter mode, X axis moves on a lathe will be 1/2 the distance to the center of the lathe." },
    { 80, GroupLathe, "", "", "Lathe Mode - Radius", "G08 is radius mode for axis X on a lathe. When in radius mode, X axis moves on a lathe will be the distance from the center." },
    { 90, GroupNonModal, "XYZABCUVWHE", "", "Stop, Sync & SetPosition", "G09 is forced exact stop between moves. Actual machine position is checked and synchronized before next line is executed. Alternatively position can also be set." },
    { 100, GroupNonModal, "LPXYZABCUVWDRIJKQHE", "L", "Settings", "G10 sets various settings depending on L Word. L1, L10, L11 - Tool Table, L2, L20 - Coordinate System" },
    { 150, GroupPolar, "", "", "Polar Coordinates - Cancel", "G15 cancels polar coordinate positioning command." },
    { 160, GroupPolar, "", "", "Polar Coordinates - Enable", "G16 enables polar coordinate positioning in a program. The setting is modal and will remain active until G15, polar coordinate cancel, is commanded or the system is reset. In the polar coordinate mode movement end points are specified as a radius and angle from the origin. Origin is determined by the absolute / incremental position mode setting. In absolute mode origin is at zero point, in incremental mode origin is current position." },
    { 170, GroupPlane, "", "", "Plane XY", "G17 sets XY plane. Plane is used with arc, circle and cycle commands." },
    { 180, GroupPlane, "", "", "Plane ZX", "G18 sets ZX plane. Plane is used with arc, circle and cycle commands." },
    { 190, GroupPlane, "", "", "Plane YZ", "G19 sets YZ plane. Plane is used with arc, circle and cycle commands." },
    { 200, GroupUnits, "", "", "Units - Inches", "G20 sets inches as programming units." },
    { 210, GroupUnits, "", "", "Units - Millimeters", "G21 sets millimeters as programming units." },
    { 700, GroupUnits, "", "", "Units - Inches", "G70 sets inches as programming units." },
    { 710, GroupUnits, "", "", "Units - Millimeters", "G71 sets millimeters as programming units." },
    { 280, GroupMotion, "XYZABCUVW", "", "Home - Go To", "G28 moves one or more axes to the home position via an intermediate point." },
    { 281, GroupNonModal, "XYZABCUVW", "", "Home - Set", "G28.1 sets current machine position as home position." },
    { 300, GroupMotion, "XYZABCUVW", "", "Home - Go To", "G30 moves one or more axes to the home position via an intermediate point." },
    { 301, GroupNonModal, "XYZABCUVW", "", "Home - Set", nullptr },
    { 310, GroupMotion, "XYZABCUVWHE", "*", "Probe", "G31 probe command moves machine in straight line. As soon as probe input is activated machine stops and position is stored in parameters." },
    { 320, GroupMotion, "XYZFHE", "*F", "Threading", "G32 command moves machine in straight line. Feed speed is synchronized with spindle speed. This is useful for threading." },
    { 330, GroupMotion, "XYZKHE", "*K", "Spindle Synchronized Motion", "G33 command moves machine in straight line. Feed speed is synchronized with spindle speed. This is useful for threading." },
    { 331, GroupMotion, "XYZKHEP", "*K", "Rigid Tapping", "G33.1 command moves machine in straight line. Feed speed is synchronized with spindle speed. When endpoint is reached spindle rotation is reversed and machine moves back towards startpoint. When startpoint is reached spindle is reversed again. When spindle stops and reverses machine makes unsynchronized move back to start position." },
    { 381, GroupMotion, "XYZABCUVW@^HE", "*", "Probe", "G38.2-G38.5 probe command moves machine in straight line. As soon as probe input is activated machine stops and position is stored in parameters." },
    { 382, GroupMotion, "XYZABCUVW@^HE", "*", "Probe", "G38.2-G38.5 probe command moves machine in straight line. As soon as probe input is activated machine stops and position is stored in parameters." },
    { 383, GroupMotion, "XYZABCUVW@^HE", "*", "Probe", "G38.2-G38.5 probe command moves machine in straight line. As soon as probe input is activated machine stops and position is stored in parameters." },
    { 384, GroupMotion, "XYZABCUVW@^HE", "*", "Probe", "G38.2-G38.5 probe command moves machine in straight line. As soon as probe input is activated machine stops and position is stored in parameters." },
    { 385, GroupMotion, "XYZABCUVW@^HE", "*", "Probe", "G38.2-G38.5 probe command moves machine in straight line. As soon as probe input is activated machine stops and position is stored in parameters." },
    { 400, GroupToolComp, "", "", "Tool Compensation - Cancel", "G40 cancels the tool compensation mode." },
    { 410, GroupToolComp, "D", "", "Tool Compensation - Left", "G41 enables tool compensation to the left of the tool path. D word specifies tool number or P word specifies tool diameter." },
    { 411, GroupToolComp, "DL", "D", "Tool Compensation - Dynamic Left", "G41.1 enables tool compensation to the left of the tool path. D word specifies tool diameter." },
    { 420, GroupToolComp, "D", "", "Tool Compensation - Right", "G42 enables tool compensation to the right of the tool path. D word specifies tool number or P word specifies tool diameter." },
    { 421, GroupToolComp, "DL", "D", "Tool Compensation - Dynamic Right", "G42.1 enables tool compensation to the right of the tool path. D word specifies tool diameter." },
    { 430, GroupToolOffset, "H", "", "Tool Offset - Enable+", "G43 sets a positive tool length offset. H word specifies tool number." },
    { 431, GroupToolOffset, "XYZABCUVW", "", "Tool Offset - Dynamic Enable+", "G43.1 sets a positive tool length offset. AXIS words specify offset values." },
    { 440, GroupToolOffset, "H", "", "Tool Offset - Enable-", "G44 sets a negative tool length offset. H word specifies tool number." },
    { 441, GroupToolOffset, "XYZABCUVW", "", "Tool Offset - Dynamic Enable-", "G44.1 sets a negative tool length offset. AXIS words specify offset values." },
    { 490, GroupToolOffset, "", "", "Tool Offset - Cancel", "G49 cancels the tool offset mode." },
    { 500, GroupScale, "", "", "Axes Scale - Cancel", "G50 cancels axes scaling." },
    { 510, GroupScale, "XYZABCUVWIJKP", "", "Axes Scale - Enable", "G51 enables axes scaling/mirroring. All positions are multiplied by specified scale factor." },
    { 520, GroupAxisOffset, "XYZABCUVW", "*", "Axes Offset - Set", "G52 sets axes offset. All positions are offset by specified offset value." },
    { 521, GroupAxisOffset, "", "", "Axes Offset - Cancel", "G52.1 cancels axis offset." },
    { 530, GroupNonModal, "", "", "Machine Coordinate System", "G53 specifies that machine moves in machine coordinate system without any offset or transformation applied." },
    { 540, GroupCoordSystem, "", "", "Coordinate System 1", "G54 sets coordinate system 1 as current coordinate system. Optionally you can set desired coordinate system number with P word." },
    { 541, GroupCoordSystem, "P", "P", "Coordinate System P", "G54.1 sets coordinate system, specified with P word, as current coordinate system." },
    { 550, GroupCoordSystem, "", "", "Coordinate System 2", "G55 sets coordinate system 2 as current coordinate system." },
    { 560, GroupCoordSystem, "", "", "Coordinate System 3", "G56 sets coordinate system 3 as current coordinate system." },
    { 570, GroupCoordSystem, "", "", "Coordinate System 4", "G57 sets coordinate system 4 as current coordinate system." },
    { 580, GroupCoordSystem, "", "", "Coordinate System 5", "G58 sets coordinate system 5 as current coordinate system." },
    { 590, GroupCoordSystem, "P", "", "Coordinate System 6", "G59 sets coordinate system 6 as current coordinate system." },
    { 591, GroupCoordSystem, "", "", "Coordinate System 7", "G59.1 sets coordinate system 7 as current coordinate system." },
    { 592, GroupCoordSystem, "", "", "Coordinate System 8", "G59.2 sets coordinate system 8 as current coordinate system." },
    { 593, GroupCoordSystem, "", "", "Coordinate System 9", "G59.3 sets coordinate system 9 as current coordinate system." },
    { 610, GroupBlending, "", "", "Blend - Cancel", "G61 sets exact stop mode. Machine will decelerate to full stop at end of each programmed move with sharp corner." },
    { 611, GroupBlending, "", "", "Blend - Cancel", nullptr },
    { 640, GroupBlending, "P", "", "Blend - Enable", "G64 sets blend mode. Machine will blend corners between moves in order to achieve maximum possible speed without breaking acceleration rules. Maximum allowed toolpath deviance can be adjusted." },
    { 650, GroupMacroCall, "PLABCIJKDEFHMQRSTUVWXYZ", "P", "Macro Call", nullptr },
    { 680, GroupRotation, "XYZUVWR", "R", "Axes Rotate - Enable", "G68 enables axes rotation. Rotation point is specified with X and Y words, angle with R." },
    { 690, GroupRotation, "", "", "Axes Rotate - Cancel", "G69 cancels axes rotation." },
    { 120, GroupMotion, "XYZ@^RKFEWDPQA", "", "Mill: Circular Pocket CW", "G12 is used to cut a circular pocket using the current position as the center point in the CW direction. Word W defines the diameter of the pocket and D that of the tool. The pocket is cut from its center outwards: P is the step over amount and Q the allowance that a last pass takes off. K is the depth of each level, E the feed rate down to it and A the angle of a helical entry." },
    { 130, GroupMotion, "XYZ@^RKFEWDPQA", "", "Mill: Circular Pocket CCW", "G13 is used to cut a circular pocket using the current position as the center point in the CCW direction. Word W defines the diameter of the pocket and D that of the tool. The pocket is cut from its center outwards: P is the step over amount and Q the allowance that a last pass takes off. K is the depth of each level, E the feed rate down to it and A the angle of a helical entry." },
    { 720, GroupMotion, "XYZ@^RKFWHDPQ", "", "Mill: Facing", "Mill: Facing" },
    { 721, GroupMotion, "", "", "Mill: Profile", "Mill: Profile" },
    { 722, GroupMotion, "", "", "Mill: Pocket", "Mill: Pocket" },
    { 750, GroupMotion, "", "", "Turn: Pattern Repeating", "Turn: Pattern Repeating" },
    { 760, GroupMotion, "XZPIJKRQLEAH", "ZPIJK", "Turn: Threading", "Turn: Threading" },
    { 770, GroupMotion, "", "", "Turn: X Roughing", "Turn: X Roughing " },
    { 780, GroupMotion, "", "", "Turn: Z Roughing", "Turn: Z Roughing " },
    { 790, GroupMotion, "", "", "Turn: Grooving", "Turn: Grooving" },
    { 800, GroupMotion, "", "", "Cancel Motion", "Cancel motion" },
    { 810, GroupMotion, "XYZ@^RPLFS", "", "Drill: Drill", "Drill: Drill" },
    { 820, GroupMotion, "XYZ@^RPLFS", "", "Drill: Drill, Dwell", "Drill: Drill, Dwell" },
    { 730, GroupMotion, "XYZ@^RPLFSQDHE", "", "Drill: Drill, Speed Peck, Dwell", "Drill: Drill, Dwell, Speed Peck" },
    { 830, GroupMotion, "XYZ@^RPLFSQDHE", "", "Drill: Drill, Peck, Dwell", "Drill: Drill, Dwell, Peck" },
    { 740, GroupMotion, "XYZ@^RKLFS", "", "Drill: Tapping Left", "Drill: Tapping Left" },
    { 840, GroupMotion, "XYZ@^RKLFS", "", "Drill: Tapping Right", "Drill: Tapping Right" },
    { 850, GroupMotion, "XYZ@^RPLF", "", "Drill: Boring, Feed Out", "Drill: Boring, Feed Out" },
    { 860, GroupMotion, "XYZ@^RPLF", "", "Drill: Boring, Rapid Out, Spindle Stop", "Drill: Boring, Rapid Out, Spindle Stop" },
    { 870, GroupMotion, "XYZ@^RPLF", "", "Drill: Boring, Rapid Out, Spindle Reverse", "Drill: Boring, Rapid Out, Spindle Reverse" },
    { 880, GroupMotion, "XYZ@^RPLF", "", "Drill: Boring, Feed Out, Spindle Stop", "Drill: Boring, Feed Out, Spindle Stop" },
    { 890, GroupMotion, "XYZ@^RPLF", "", "Drill: Boring, Feed Out, Spindle Reverse", "Drill: Boring, Feed Out, Spindle Reverse" },
    { 900, GroupDistance, "", "", "Distance Mode - Absolute", "G90 sets absolute mode for X, Y, Z, U, V and W axes. In absolute mode, the machine will move to the commanded position in the active user coordinate system." },
    { 901, GroupArcCentre, "", "", "Distance Mode IJK - Absolute", "G90.1 sets absolute arc center mode for arcs. In absolute arc mode, IJK values designate position of arc center in the active user coordinate system." },
    { 902, GroupRotaryDistance, "", "", "Distance Mode ABC - Absolute", "G90.2 sets absolute mode for A, B and C axes. In absolute mode, the machine will move to the commanded position in the active user coordinate system." },
    { 910, GroupDistance, "", "", "Distance Mode - Incremental", "G91 sets incremental mode for X, Y, Z, U, V and W axes. In incremental mode, the machine will move to the commanded distance from current position in the active user coordinate system." },
    { 911, GroupArcCentre, "", "", "Distance Mode IJK - Incremental", "G91.1 sets incremental arc center mode for arcs. In incremental arc mode, IJK values designate distance to arc center from arc start point." },
    { 912, GroupRotaryDistance, "", "", "Distance Mode ABC - Incremental", "G91.2 sets incremental mode for A, B and C axes. In incremental mode, the machine will move to the commanded distance from current position in the active user coordinate system." },
    { 920, GroupWorkOffset, "XYZABCUVWHE", "*", "Working Offset - Set", "G92 sets working offset. Current position becomes position set with X, Y, Z, U, V and W words" },
    { 921, GroupWorkOffset, "XYZABCUVWHE", "", "Working Offset - Cancel", "G92.1 cancels working offset." },
    { 930, GroupFeedMode, "", "", "Feed Mode - Inverse Time", "G93 sets inverse time mode. In this mode, an F word means the move should be completed in 1/F minutes." },
    { 940, GroupFeedMode, "", "", "Feed Mode - Units per Minute", "G94 sets feed per minute mode. In this mode desired feed rate is specified in units/minute." },
    { 950, GroupFeedMode, "", "", "Feed Mode - Units per Revolution", "G95 sets feed per revolution mode. In this mode the feed rate is specified in units/revolution of the spindle." },
    { 960, GroupSpindleMode, "DS", "S", "Spindle Mode - CSS", "G96 sets CSS spindle mode. In this mode machine will try to keep the surface speed constant based on cutting diameter. Surface speed is specified in surface units per minute." },
    { 970, GroupSpindleMode, "", "", "Spindle Mode - RPM", "G97 sets RPM spindle mode. In this mode the spindle speed is specified in revolutions per minute." },
    { 980, GroupCycleReturn, "", "", "Cycle Return - Initial Point", "G98 specifies that a canned cycle end at the initial Z level." },
    { 990, GroupCycleReturn, "", "", "Cycle Return - R Point", "G99 specifies that a canned cycle end at the programmed R level." },
};

// The key is the plain M number here, so M6 is 6 and a code with a decimal part has no place in
// this table. Rows stand together by group and not in numeric order: M70 comes first and M0 is at
// position 34. A row can be moved freely as far as FindMCode is concerned, because the index is
// rebuilt from the codes at each start. Each letter in the second string also stands in the first,
// and a new row should keep to that. M17, M18 and M30 have no help text, so code that shows it
// must allow for null.
const MCodeTableRow mCodeTable[mCodeCount] = {
    { 70, MGroupModalState, "", "", "Modal State Store", "M70 stores modal state in current level." },
    { 71, MGroupModalState, "", "", "Modal State Invalidate", "M71 invalidates stored modal state in current level." },
    { 72, MGroupModalState, "", "", "Modal State Restore", "M72 restores modal state in current level." },
    { 73, MGroupModalState, "", "", "Modal State Store & Autorestore", "M73 stores modal state in current level and restores it at end of subprocedure." },
    { 82, MGroupRotaryDistance, "", "", "Distance Mode - ABC Absolute", "M82 sets absolute mode for A, B and C axes. In absolute mode, the machine will move to the commanded position in the active user coordinate system." },
    { 83, MGroupRotaryDistance, "", "", "Distance Mode - ABC Incremental", "M83 sets incremental mode for A, B and C axes. In incremental mode, the machine will move to the commanded distance from current position in the active user coordinate system." },
    { 6, MGroupTool, "", "", "Tool Change", "M6 executes tool change." },
    { 61, MGroupTool, "Q", "Q", "Tool Select", "M61 selects active tool number." },
    { 3, MGroupSpindle, "", "", "Spindle CW", "M3 turns spindle on in CW direction." },
    { 4, MGroupSpindle, "", "", "Spindle CCW", "M4 turns spindle on in CCW direction." },
    { 5, MGroupSpindle, "", "", "Spindle Stop", "M5 turns spindle off." },
    { 9, MGroupCoolantOff, "", "", "Mist & Flood Off", "M9 turns mist and flood cooling off." },
    { 7, MGroupMist, "", "", "Mist On", "M7 turns mist cooling on." },
    { 17, MGroupMist, "P", "", "Mist Off", nullptr },
    { 8, MGroupFlood, "", "", "Flood On", "M8 turns flood cooling on." },
    { 18, MGroupFlood, "P", "", "Flood Off", nullptr },
    { 10, MGroupInOut, "P", "P", "Motor Enable On/Off", "M10 turns motor enable on/off." },
    { 11, MGroupInOut, "P", "P", "Probe Enable On/Off", "M11 turns probe enable on/off." },
    { 59, MGroupInOut, "P", "P", "Input Wait", "M59 waits for input signal." },
    { 62, MGroupInOut, "PQ", "Q", "Output", "M62 sets Output pins on/off." },
    { 63, MGroupInOut, "PQER", "P", "Output PWM", "M63 sets PWM signal on Output pins." },
    { 64, MGroupInOut, "HPQERDL", "H", "Output ExtOut", "M64 sends value to OutExt." },
    { 65, MGroupInOut, "HQERD", "Q", "Output Serial", "M65 sends value to Serial." },
    { 66, MGroupInOut, "HQERD", "HQ", "Output I2C", "M66 sends value to I2C." },
    { 48, MGroupEnables, "", "", "Feed & Spindle Override - Enable", "M48 enables feed speed and spindle speed overrides." },
    { 49, MGroupEnables, "", "", "Feed & Spindle Override - Disable", "M49 disables feed speed and spindle speed overrides." },
    { 50, MGroupEnables, "P", "P", "Feed Override Enable/Disable", "M50 enables/disables feed speed override." },
    { 51, MGroupEnables, "P", "P", "Spindle Override - Enable/Disable", "M51 enables/disables spindle speed override." },
    { 53, MGroupEnables, "P", "P", "Pause - Enable/Disable", "M53 enables/disables program pause button." },
    { 54, MGroupEnables, "PQR", "P", "THC - Enable/Disable", "M54 enables/disables THC." },
    { 55, MGroupEnables, "P", "P", "Transformation - Enable/Disable", "M55 enables/disables transformations." },
    { 56, MGroupEnables, "P", "P", "Warp - Enable/Disable", "M56 enables/disables warp." },
    { 57, MGroupEnables, "P", "P", "Swap - Enable/Disable", "M57 enables/disables axis swap & copy." },
    { 58, MGroupEnables, "P", "P", "Meta - Enable/Disable", "M58 enables/disables metamorphosis." },
    { 0, MGroupProgram, "", "", "Program Pause", "M0 pauses a program." },
    { 1, MGroupProgram, "", "", "Program Pause (optional)", "M1 pauses a program if the optional flag is set." },
    { 2, MGroupProgram, "", "", "Program End", "M2 stops program." },
    { 30, MGroupProgram, "", "", "Program End", nullptr },
    { 98, MGroupProgram, "PL", "P", "Subprogram Call", "M98 calls subprocedure defined with word P. Word L specifies number of repetitions." },
    { 99, MGroupProgram, "P", "", "Return From Subprogram", "M99 is used to return from subprogram back to main program." },
};
// clang-format on

namespace
{

// Turns a table into a direct lookup from code to row position. The compiler deduces Row and count
// from the array passed by reference, so one body serves both row types and the loop bound cannot
// drift from the table; only size is given by hand. Each code must lie from 0 to size - 1, since
// it is used as a subscript without a check, and a negative one would become a huge value in the
// cast to size_t. Positions are stored as short, which on the usual platforms limits a table to
// 32768 rows.
template <size_t size, class Row, size_t count>
std::array<short, size> IndexRows (const Row (&table)[count])
{
    // A std::array of short declared like this starts with indeterminate values, so each element
    // has to be written before it is read. The loop below writes only the elements whose code
    // occurs in the table, which leaves the gaps to the fill.
    std::array<short, size> rows;
    // The marker for "no row" has to be negative because 0 is a real position: G00 is row 0 of the
    // G table and M70 is row 0 of the M table. With a fill of 0, an unknown code such as M52 would
    // be answered with the row for M70. The finders test for >= 0, so the marker and that test
    // have to change together, and the element type has to stay signed.
    rows.fill (-1);
    // Writes the position of each row into the element chosen by its code, so the order of the
    // rows does not matter. For example, G70 has code 700 and is the 25th row, right after G21, so
    // element 700 becomes 24, while element 220 keeps -1 because there is no G22. Codes have to be
    // unique: if two rows shared one, the later would overwrite the earlier without any message,
    // and the earlier row could no longer be found by its code.
    for (size_t i = 0; i < count; i++)
        rows[(size_t) table[i].code] = (short) i;
    // From here on each element is either -1 or a position below count. The finders depend on
    // this, as they subscript the table with any value that is not negative and make no further
    // check against the number of rows.
    return rows;
}

// The size of 1000 leaves room for codes up to 999, which is G99.9 in the scaled form; the highest
// in the table is 990 for G99. The same 1000 is written out in the range check of FindGCode, so
// both have to be changed together. This definition has to stay below gCodeTable, because globals
// in one source file are initialized from top to bottom and IndexRows reads the finished rows.
// Being const, the array keeps its contents for the rest of the run.
const std::array<short, 1000> gRows = IndexRows<1000> (gCodeTable);
// M codes are not scaled, so 100 elements cover M0 to M99, and M99 is in use as the last one.
// Adding a row for M100 or above needs a larger size here and the same new limit in FindMCode;
// without the first, IndexRows would write past the end of its array. As with the G index, the
// table must be defined earlier in the file than this line.
const std::array<short, 100> mRows = IndexRows<100> (mCodeTable);

} // namespace

// Returns the row for a G code, or null when the code is negative, above 999 or not in the table,
// so callers have to test the result. The argument is ten times the programmed number: G01 is
// asked for as 10 and G38.2 as 382. Passing the plain number can hit a wrong row instead of
// failing, since 51 gives G05.1 and not G51, which is 510. The pointer leads into the constant
// table itself, so it stays valid while the program runs and must not be freed. Call it only once
// the globals of this file are initialized, because the index is filled then.
const GCodeTableRow* FindGCode (int code)
{
    // The order of the tests matters: && stops at the first false one, so gRows is read only after
    // the code is known to lie from 0 to 999. That also makes the cast to size_t harmless, as no
    // negative value reaches it. For G28.1 the code is 281, gRows[281] holds 27 and the result is
    // the address of gCodeTable[27]. For 220 the range tests pass, but the element is -1 and the
    // result is null.
    return code >= 0 && code < 1000 && gRows[(size_t) code] >= 0 ? &gCodeTable[gRows[(size_t) code]] : nullptr;
}

// Works like FindGCode but takes the M number unscaled, so M30 is asked for as 30 and not 300,
// which would be out of range and give null. Null is also the answer for numbers inside the range
// that have no row, such as 52 or 60. Code 0 is a valid request that finds the row for M0, so a
// caller cannot use 0 to mean "no code". The row belongs to the table, and repeated calls with one
// code return the same address.
const MCodeTableRow* FindMCode (int code)
{
    // The limit of 100 is the size of mRows and has to follow it. With code 3 the element holds 8,
    // because M3 is the ninth row, and the address of mCodeTable[8] is returned. With code 99 the
    // last element is read and gives position 39, while 100 fails the range test before any
    // element is touched.
    return code >= 0 && code < 100 && mRows[(size_t) code] >= 0 ? &mCodeTable[mRows[(size_t) code]] : nullptr;
}

} // namespace Interpreter
