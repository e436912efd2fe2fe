/*
 * Gives names to command numbers and says which of them stop the machine. Several names mark the
 * first or last number of a block, and code elsewhere gets an index by subtracting the first one.
 * Moving a block or putting a number into it therefore changes what the index means. The numbers
 * must also agree with the rows of the command table.
 */
#pragma once

#include "app/commands/CommandItem.h"

// The commands that code refers to by name. CommandTable.cpp has a row for every command, and says what it does.
namespace Command
{
// File
constexpr CommandID closeProgram = 3, openProgram = 4, openLastFile = 5, openFile = 6, openCode = 7;
// Both ends belong to the range: 9 to 108 are 100 recent files, 120 to 219 are 100 generators.
constexpr CommandID recentFiles = 8, firstRecentFile = 9, lastRecentFile = 108, firstGenerator = 120, lastGenerator = 219;
constexpr CommandID firstLanguage = 228, exitProgram = 261;

// View
constexpr CommandID topView = 264, sideView = 265, frontView = 266, perspectiveView = 267;
constexpr CommandID zoomIn = 268, zoomOut = 269, zoomPosition = 270, zoomPart = 271, followPosition = 272;
constexpr CommandID showPosition = 275, showGrid = 276, showAxesLines = 277, showAxesCenter = 278, showLimits = 279,
                    showExtents = 280, showStoredPositions = 281, showToolSensor = 282, showHistory = 283, showGauges = 284,
                    showHover = 285, showCompleted = 286, showDepthTest = 287, showMultisample = 288, showObjects = 289;
constexpr CommandID panelLeft = 291, panel3D = 292, panelUtilities = 293, panelRight = 294;

// Program
constexpr CommandID find = 313, findNext = 314;
constexpr CommandID optionalBlocks = 318, mdiMenu = 319, clearMDIHistory = 322;
constexpr CommandID transformProgram = 332, shiftProgram = 333, scaleProgram = 334, rotateProgram = 335, mirrorProgram = 336,
                    fitProgram = 337, warpProgram = 340;
// The distance from firstAxisCopy plus 1 is the kind of axis swap: 341 is kind 1, 342 is kind 2.
constexpr CommandID firstAxisCopy = 341, copyProgram = 344, copyLine = 345, paste = 346;

// Machine: runs, overrides and switches
constexpr CommandID emergencyStop = 349, start = 350, stop = 351, pauseOrGoOn = 352;
constexpr CommandID startFile = 355, startCode = 356, startFromLine = 358;
constexpr CommandID speedOverride = 364, traverseFactor = 366, feedFactor = 371, spindleOverride = 375, spindleFactor = 377;
constexpr CommandID pauseEnable = 383, pauseOptional = 384, singleStep = 385;
constexpr CommandID motorsEnable = 387, softLimits = 388, hardLimits = 389, probeTrigger = 390;
constexpr CommandID thcInc = 391, thcDec = 392, thcStop = 393;
constexpr CommandID mist = 394, flood = 395, spindle = 396, spindleCW = 397, spindleCCW = 398;
// The distance from firstOutput is the bit of the output: 403 is bit 0, 405 is bit 2. The numbers
// up to 434 leave room for 32 bits before outputPWM.
constexpr CommandID outputs = 399, firstOutput = 403, outputPWM = 435;

// Machine: tools, moves and positions
constexpr CommandID currentTool = 437, changeTool = 438, selectTool = 539, editToolTable = 640;
constexpr CommandID moveMenu = 643, moveToZero = 644, moveTo = 645, moveXYToZero = 657, moveToG28 = 659, moveToG30 = 660;
constexpr CommandID moveToLine = 661, moveToLineXY = 662, moveCameraToLineXY = 665;
constexpr CommandID machinePositionMenu = 666, machinePositionTo = 668, machinePositionToValue = 669,
                    machinePositionAxisToZero = 670;
constexpr CommandID workMenu = 690, workToValue = 693, workAxisToZero = 694, workZToZero = 697, workXYToZero = 704,
                    measureWorkHeight = 706, workOffsetToZero = 708, workOffsetTo = 709;
// Coordinate systems count from 1: firstSystem, 729, is system 1 and 731 is system 3.
constexpr CommandID systemMenu = 726, currentSystem = 727, firstSystem = 729, systemTo = 739, systemToValue = 740,
                    systemAxisToZero = 741, systemZToZero = 744, systemXYToZero = 751, measureSystemHeight = 753,
                    systemOffsetToZero = 755, systemOffsetTo = 756, editSystems = 770;
constexpr CommandID toolOffset = 772, toolOffsetTo = 774, measureToolLength = 788, home = 790;

// Machine: the rest
constexpr CommandID probeCalibration = 803, gantrySquare = 816, pointCount = 818, firstUserCommand = 837, lastUserCommand = 936;
constexpr CommandID panelMenu = 937, showDoubleValue = 944;
constexpr CommandID operatorMenu = 967, operatorAxisToZero = 968, operatorAxisTo = 969, operatorOffsetToZero = 970,
                    operatorOffsetTo = 971;

// Help and Jog
constexpr CommandID checkForUpdates = 990, jogMenu = 994, setJogSpeed = 996;
// The two halves are equally long: 1001 to 1026 and 1027 to 1052 have 26 numbers each.
constexpr CommandID firstJog = 1001, firstStep = 1027, lastJog = 1052; // jogs while held; from firstStep on single steps

// UpdateCommandStates ends here when it is asked for the whole range, so a command with a higher
// number would be left out. The value must stay below commandCount.
constexpr CommandID last = 1055;

// Can be evaluated at compile time. Mist, flood and spindle do not count as stops here, although
// RefreshStopCommands refreshes them together with the stops.
constexpr bool isStop (CommandID id)
{
    return id == emergencyStop || id == stop;
}

constexpr bool mayStop (CommandID id) // or release what was stopped
{
    // pauseOrGoOn is included because one command both pauses a run and lets it go on.
    return isStop (id) || id == pauseOrGoOn;
}
}
