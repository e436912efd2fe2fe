#pragma once

#include "settings/ConversionOptions.h"

#include <cstdint>

enum BacklashType
{
    BacklashDisabled = 0,
    BacklashExternal = 1, // the controller takes up the play
    BacklashInternal = 2  // the planner does
};

// Every setting of the active profile, read directly by the whole program. Windows apply an edited copy; what changes during a
// run (overrides, jog speeds, limits) is read and written by readLive and writeLive.
// The fields are named like their keys in the settings file (importCAD.Units is "importCAD_Units"); SettingsTable.cpp holds their
// defaults and ranges.
// Lengths in millimetres; motor and jog speeds in units per second, program speeds in units per minute. Fields with [9]
// go by AxisIndex. An int that means yes or no holds 0 or 1.
// A new record holds the defaults.
struct SettingsStruct
{
    SettingsStruct();

    // What follows from other fields and has no key of its own. Call it after those fields have changed.
    void UpdateDerived();

    // Whether an axis can go from rest to this speed (units per cycle) at once: it could also brake from it on a short way.
    bool CanStartWith (int axis, double step) const;

    int saveDisabled; // 1: SaveSettings writes no file, because the settings came from a file loaded for the moment

    // Statistics and system information
    int firmware;    // of the controller that was last opened, as it reported it
    int serial;      // serial number of the controller that was last opened
    wchar_t os[32];  // operating system name followed by " (64 bit)" or " (32 bit)"
    wchar_t cpu[32]; // processor vendor, then " (", the number of processors and ")"
    int mem;         // size of the main memory in megabytes
    wchar_t gfx[96]; // the OpenGL context's texts, joined by ";"
    int commCnt;     // these are kept for older versions that use them
    int commSd;
    int commRd;
    int commErr;
    int commDpl;
    int cnt;           // number of program starts: every load of a settings file adds 1
    int tim;           // running time in minutes: every save adds the minutes since the program started
    wchar_t lang[260]; // file name of the user-interface language, empty for none
    int codepage;

    // Files, overrides, expressions
    wchar_t fileLastOpen[1040];   // the file last chosen in a dialog, where the next one starts
    int fileRecentSize;           // the most entries the recent-file list keeps
    double speedTraverseOverride; // traverse speed override as a factor (1 = 100 %)
    double speedFeedOverride;     // feed override factor
    double speedSpindleOverride;  // spindle speed override factor
    int enableExprEval;           // values typed into numeric widgets and position fields are evaluated as expressions

    // Camera offset, warp and the simulated controller
    double cameraOffset1[3]; // X, Y, Z of point 1 of the camera offset dialog
    double cameraOffset2[3]; // the same of point 2
    double cameraCalDist;    // scale calibration distance of the camera offset dialog
    double warpResolution;   // resolution of the warp transformation of programs
    double simPosition[9];   // where the simulated controller stands: the next start continues from there
    double simBacklash[9];   // its state of backlash
    int simBacklashEnabled;  // the simulated controller simulates backlash

    // Main window, columns and windows
    int displayState; // the main window was full screen; the bounds below are then those of before
    int displayX;     // position and size of the main window when not full screen
    int displayY;
    int displayW;
    int displayH;
    int displayPanelLeft; // the left column is shown (View menu)
    int displayPanel3D;   // the 3D view is shown
    int displayPanelMid;
    int displayPanelRight; // the right column is shown
    int displayBarLeft;    // width of the left column in pixels
    int displayBarRight;   // width of the right column
    int displayBarMid;     // size of the middle pane area
    int displayDlgX;       // position of the last dialog window
    int displayDlgY;
    int displaySetX; // position and size of the settings window
    int displaySetY;
    int displaySetW;
    int displaySetH;
    int displayEditX; // position of the G-code editor window
    int displayEditY;
    int displayEditW; // size of the G-code editor window
    int displayEditH;
    int displayEditVisible; // the G-code editor pane is open
    int displayScriptX;     // position of the script editor window
    int displayScriptY;
    int displayScriptW; // size of the script editor window
    int displayScriptH;
    int displayCamX; // position of the camera window
    int displayCamY;
    int displayCamW; // size of the camera window
    int displayCamH;
    int displayCamSlider;   // camera window slider
    double displayCamScale; // camera window scale
    uint32_t displayCamColor;
    int displayCamZoom; // camera window zoom
    int displayLogX;    // position of the log window
    int displayLogY;
    int displayLogW; // size of the log window
    int displayLogH;
    int displayTTX; // position of the tool table window
    int displayTTY;
    int displayTTW; // size of the tool table window
    int displayTTH;
    int displayCSX; // position of the coordinate-system window
    int displayCSY;
    int displayCSW; // size of the coordinate-system window
    int displayCSH;
    int displayPosTab;             // selected tab of the position panel
    int displayStateTab;           // selected tab of the state panel
    int displayStateTabScroll[30]; // scroll position of each state tab
    int displayMidTab;             // selected middle pane tab

    // 3D view camera and display options
    double display3DPanX; // pan of the 3D view's camera
    double display3DPanY;
    double display3DAngleX; // rotation of the camera in radians (about -30 degrees)
    double display3DAngleY;
    double display3DAngleZ;      // rotation about the third axis
    double display3DFieldOfView; // field of view of the camera
    int displayFollowPosition;   // the view follows the tool position
    int displayPosition;         // the tool position is drawn
    int displayGrid;
    int displayAxesLines;  // the axis lines are drawn
    int displayAxesCenter; // the axes centre mark is drawn
    // above 0, bit n draws the gauge of the axis in row n of the position display; negated, all are hidden and the bits kept
    int displayGauges;
    int displayLimits;  // the machine limits are drawn
    int displayExtents; // the program extents are drawn
    int displayG28;     // the G28 position is drawn
    int displayG30;     // the G30 position is drawn
    int displayToolSen; // the tool sensor position is drawn
    int displayToolpathHistory;
    int displayHover;     // the tool-path segment under the mouse is highlighted
    int displayCompleted; // the executed part of the tool path is drawn in its own colour
    int displayDepthTest;
    int displayMultisample;
    int displayObjects; // the machine model objects are drawn

    // Program switches
    int gcodeOptionalBlock;   // the optional-block switch of the Program menu
    int singleStepEnabled;    // single-step mode of the Program menu
    int pauseOptionalEnabled; // the optional pause is honoured (Program menu)
    // 0 the soft limits apply, 3 they are ignored
    int softLimitsIgnore;

    // General page and connection
    int settingsPageNumber;   // the settings window page shown last
    wchar_t description[260]; // of the machine, shown in the main window's title
    int units;                // units of the profile: 0 metric (millimetres), 1 imperial (inches)
    wchar_t notes[1040];      // free notes of the general page
    wchar_t password[128];    // hash of the settings password; plain text when it comes from an older file
    int passwordGiven;        // 1 once the settings password was entered since the program started
    int checkForUpdates;
    int connectionTypeUSB;               // controllers are looked for on USB
    int connectionTypeNetwork;           // controllers are looked for on the network
    int connectionAdapterIP;             // address of the adapter that network discovery binds to, 0 for every adapter
    int connectionPort;                  // UDP port of network discovery
    int connectionPrimaryDevice;         // the primary controller: connection type shifted left by 16, OR the model
    int connectionPrimarySerial;         // serial number of the primary controller
    int connectionPrimaryIP;             // IPv4 address of the primary controller on the network
    int connectionPrimaryPort;           // port of the primary controller on the network
    wchar_t connectionPrimaryIdent[260]; // identifying text of the primary controller
    int connectionSafemode;              // safe mode of USB controller recognition

    // Look of the user interface
    wchar_t uiDefaultFont[260]; // only set by editing the file; no save writes it
    uint32_t uiColorMain;
    uint32_t uiColorBack;
    uint32_t uiColorText;
    uint32_t uiColorOutline;
    wchar_t uiColorSkin[1040];  // skin of the colour scheme
    int uiGap;                  // gap between panels in pixels
    int uiGap2;                 // second, smaller gap inside panels
    float uiOutlineRadius;      // outline corner radius
    float uiOutlineRadiusSmall; // outline radius limited to 6
    float uiOutlineThick;
    int uiRefreshRate;          // interval of the state-manager timer in milliseconds
    int uiLineLimit;            // line limit of a program's preview run
    int uiTimeLimit;            // time limit of a preview run in seconds
    int uiLoopLimit;            // loop limit of a preview run
    double uiRunTimeCorrection; // correction factor of the run-time estimate

    // Dialogs and commands
    int uiDialogType;        // file dialogs: 0 the toolkit's own, 1 those of KDE if zenity is missing, 2 those of KDE
    int uiDialogOptionApply; // the buttons of dialogs: 0 "OK" and "Cancel", 1 "Apply" and "Close"
    int uiSpindleCmd;        // how the spindle commands act: 0 natively, 1 by M-codes
    int uiCoolantCmd;        // how the coolant commands act: 0 natively, 1 by M-codes
    int uiAutoRedraw;        // kept for older versions
    int uiAutoRedraw1;       // the program is redrawn automatically after program commands
    int uiAutoRedraw2;       // the program is redrawn automatically after machine commands

    // Menu bar and toolbars
    uint32_t uiMenuColorTitleBack;
    uint32_t uiMenuColorTitleText;
    uint32_t uiMenuColorBack;
    uint32_t uiMenuColorText;
    int uiMenuSize;    // height of the menu bar in pixels
    int uiMenuDlgSize; // height of dialog title bars, derived from uiMenuSize
    uint32_t uiToolbarColorBack;
    uint32_t uiToolbarColorBtn;
    uint32_t uiToolbarColorBtnActive;
    uint32_t uiToolbarColorBtnAlert;
    int uiToolbarSizeTop;    // button size of the top toolbar
    int uiToolbarSizeLeft;   // button size of the left toolbar
    int uiToolbarSizeRight;  // button size of the right toolbar
    int uiToolbarSizeBottom; // button size of the bottom toolbars
    int uiToolbarButtons;
    int uiToolbarHints;

    // Position panel
    uint32_t uiPositionColorBack;
    uint32_t uiPositionColorWork;
    uint32_t uiPositionColorMachine;
    uint32_t uiPositionColorOperator;
    uint32_t uiPositionColorGCode;
    uint32_t uiPositionColorBtn;
    uint32_t uiPositionColorBtnLimNeg;
    uint32_t uiPositionColorBtnLimPos;
    int uiPositionSize;         // row size
    int uiPositionNoOfRows;     // number of axis rows shown
    int uiPositionNoOfDecimals; // decimals of position values
    int uiPositionAxisOrder[9]; // AxisIndex shown in each row, -1 for none
    int positionShowsABC;       // 1 when the position display shows one of these axes
    int positionShowsUVW;
    // action of the work position buttons: 0 disabled, 1 set the work position, 2 set the coordinate system
    int uiPositionWorkBtnMode;
    int uiPositionMachineBtnMode; // action of the machine position buttons: 0 disabled, 1 set the machine position

    // Speed and spindle panels
    uint32_t uiSpeedColorBack;
    uint32_t uiSpeedColorValue;
    uint32_t uiSpeedColorBtn;
    uint32_t uiSpeedColorBtnAct;
    uint32_t uiSpeedColorBtnAlert;
    int uiSpeedPanel;
    int uiSpeedSize;               // panel size
    double uiSpeedOverrideFeedMin; // lowest feed override factor
    double uiSpeedOverrideFeedMax; // highest feed override factor
    double uiSpeedOverrideFeedStep;
    double uiSpeedOverrideTraverseMin; // lowest traverse override factor
    double uiSpeedOverrideTraverseMax; // highest traverse override factor
    double uiSpeedOverrideTraverseStep;
    int uiSpeedOverrideSlider; // what the override slider sets: 1 feed, 2 traverse, 3 both
    int uiSpindlePanel;
    int uiSpindleSize;           // panel size
    double uiSpindleOverrideMin; // lowest spindle override factor
    double uiSpindleOverrideMax; // highest spindle override factor
    double uiSpindleOverrideStep;
    int uiSpindleRPM; // source of the spindle speed shown: 0 as set, 1 from the index pulse, 2 from the encoder

    // State panel and LEDs
    uint32_t uiStateColorBack;
    uint32_t uiStateColorValue;
    uint32_t uiStateColorLabel;
    int uiStateGCode; // the G-code state tab is shown
    int uiStateIO;    // the I/O state tab is shown
    int uiStateIOLedSize;
    uint32_t uiLEDColorRed;
    uint32_t uiLEDColorGreen;
    uint32_t uiLEDColorDarkGreen;
    uint32_t uiLEDColorOrange;
    uint32_t uiLEDColorBlue;
    int uiStatusSize; // size of the status area
    // the LEDs of the status area: flag names "ER", "AL", "MT", "LM", "TH", "SL", "ES" separated by ","
    wchar_t uiStateStatusLEDs[260];

    // Jog panel
    uint32_t uiJogColorBack;
    uint32_t uiJogColorValue;
    uint32_t uiJogColorBtn;
    uint32_t uiJogColorArrows;
    int uiJogPanel;   // 0 hidden, 1 shown, 2 fixed
    int uiJogSize;    // panel size
    int uiJogCrossXY; // the XY jog buttons form a cross
    int uiJogCrossUV; // the UV jog buttons form a cross

    // Colours of the 3D view
    uint32_t ui3DColorBack;
    uint32_t ui3DColorAxes;
    uint32_t ui3DColorGrid;
    uint32_t ui3DColorLimits;
    uint32_t ui3DColorExtents;
    uint32_t ui3DColorExtentsFeed;
    uint32_t ui3DColorGauges;
    uint32_t ui3DColorToolpathTraverse;
    uint32_t ui3DColorToolpathLine;
    uint32_t ui3DColorToolpathArc;
    uint32_t ui3DColorToolpathSync;
    uint32_t ui3DColorToolpathProbe;
    uint32_t ui3DColorToolpathSelected;
    uint32_t ui3DColorToolpathCompleted;
    uint32_t ui3DColorToolpathHover;
    uint32_t ui3DColorToolpathHistory;
    uint32_t ui3DColorPositionPos;
    uint32_t ui3DColorPositionSim;
    uint32_t ui3DColorPositionG28;
    uint32_t ui3DColorPositionG30;
    uint32_t ui3DColorPositionToolSen;
    uint32_t ui3DColorWire;
    uint32_t ui3DColorWireSkin;

    // Options of the 3D view
    double ui3DAlpha;          // opacity of the tool path
    double ui3DAlphaTrav;      // opacity of traverse moves
    double ui3DThickness;      // line thickness of the tool path
    double ui3DResolution;     // resolution of the preview run
    int ui3DRefresh;           // refresh interval of the 3D view in milliseconds
    int ui3DRefreshFast;       // fast refresh while the mouse moves the view
    int ui3DHideSubLevel;      // subroutine nesting level from which moves are hidden in the preview, 0 hiding none
    int ui3DHideExternalSubs;  // moves of external subroutines are hidden
    int ui3DHideExternalMCode; // moves of M-code scripts are hidden
    double ui3DToolHolderLen;
    double ui3DToolHolderDia;
    int ui3DToolOff;             // the drawn tool follows the tool offset
    int ui3DToolLen;             // the drawn tool has the tool's length
    int ui3DToolDia;             // the drawn tool has the tool's diameter
    int ui3DToolpathHistorySize; // number of tool-path history points
    double ui3DRotationX;        // rotation of the displayed geometry in radians
    double ui3DRotationY;
    double ui3DRotationZ;
    double ui3DScaleX; // scale of the displayed geometry (a negative scale mirrors)
    double ui3DScaleY;
    double ui3DScaleZ;
    int ui3DAxisLink;                  // the Link option of the axis system
    double ui3DAxisThickness;          // line thickness of the axis system
    int ui3DAxisEnabled[9];            // the axis is part of the drawn axis system
    double ui3DAxisOrigin[9];          // origin of the axis in the drawing
    double ui3DAxisOrientation[9];     // orientation in radians
    int ui3DAxisRotation[3];           // A, B, C: the rotary axis turns the drawing
    double ui3DAxisRotationOff[3];     // offset of that rotation
    int ui3DAxisRotationInterpolation; // rotations are interpolated along the moves

    // Colours of the G-code listing and the MDI line
    uint32_t uiGCodeColorBack;
    uint32_t uiGCodeColorLineNo;
    uint32_t uiGCodeColorGWord;
    uint32_t uiGCodeColorMWord;
    uint32_t uiGCodeColorAxisWord;
    uint32_t uiGCodeColorIJKRWord;
    uint32_t uiGCodeColorNWord;
    uint32_t uiGCodeColorOWord;
    uint32_t uiGCodeColorSWord;
    uint32_t uiGCodeColorTWord;
    uint32_t uiGCodeColorFWord;
    uint32_t uiGCodeColorNumber;
    uint32_t uiGCodeColorParam;
    uint32_t uiGCodeColorExpression;
    uint32_t uiGCodeColorComment;
    uint32_t uiGCodeColorScript;
    uint32_t uiGCodeColorOther;
    uint32_t uiGCodeColorError;
    int uiGCodeTextSize; // text size of the listing
    uint32_t uiGCodeMDIColorBack;
    uint32_t uiGCodeMDIColorFocus;
    uint32_t uiGCodeMDIColorText;
    int uiGCodeMDITextSize;   // text size of the MDI line
    int uiGCodeMDIHistory;    // the MDI history is remembered
    int uiGCodeMDIHistoryCnt; // number of MDI history entries

    // Middle panes and counters
    uint32_t uiMidColorBack;
    uint32_t uiMidColorText;
    uint32_t uiMidColorBtn;
    int uiMidUseForEdit; // the G-code editor is embedded as a middle pane instead of a window
    int uiMidUseForCam;  // kept for older versions
    int uiMidUseForLog;  // the log is embedded as a middle pane instead of a window
    int uiCntLimit;      // the state manager prints a "Limit Count: " line to the log
    int uiCntInput;      // the state manager prints an "Input Count: " line
    int uiCntJog;        // the state manager prints a "Jog Count: " line
    int uiCntErrEStp;    // the state manager prints an "Error & EStop Count: " line

    // Motors
    int motorStepWidth;        // step pulse width
    int motorEnable;           // the motor enable output is used
    int motorEnableInvert;     // the enable output is inverted
    int motorEnableEStop;      // enable output option labelled On EStop
    int motorEnableDynamic;    // enable output option labelled Dynamic
    int motorOutputOrder[9];   // axis of each motor output, -1 for none
    int motorOutputReverse[9]; // other than 0: reversed
    int motorOutputInvert[9];  // other than 0: inverted
    double motorStepsPerUnit[9];
    double motorMaxSpeed[9]; // units per second
    double motorMaxAcceleration[9];
    double motorMaxDeceleration[9];
    double motorBacklash[9];
    double motorBacklashRounded[9]; // the backlash as a whole number of motor steps
    int motorBacklashType;          // who compensates the backlash: a BacklashType

    // Motor limits and limit switches
    double motorLimitNeg[9];   // lower motor limit
    double motorLimitPos[9];   // upper motor limit
    int motorLimitNegEn[9];    // the lower limit is enabled
    int motorLimitPosEn[9];    // the upper limit is enabled
    int motorLimitPinNeg[9];   // input pin of the lower limit switch
    int motorLimitPinPos[9];   // input pin of the upper limit switch
    int motorLimitPinInv[9];   // the limit switch inputs are inverted
    int motorLimitPinEStop[9]; // a limit switch triggers E-stop ("EStop")

    // Motion and range limits
    double motionMaxSpeed; // maximum path speed, units per second
    double motionMaxAcceleration;
    double motionMaxDeceleration;
    int motionCoordSys[3];    // the Enable switch of the axis groups XYZ (0), ABC (1) and UVW (2)
    double motionLimitNeg[9]; // lower range limit
    double motionLimitPos[9]; // upper range limit
    int motionLimitNegEn[9];
    int motionLimitPosEn[9];

    // Blending and kinematics
    int motionBlendBacklash;        // blending of backlash moves: 0 disabled, 1 precise, 2 loose
    double motionBlendTolerance[3]; // of the axis groups XYZ, ABC and UVW, as in the next three
    int motionBlendToleranceEnforce[3];
    double motionJoinAngle[3];  // radians
    double motionBreakAngle[3]; // radians
    int motionKinematicsId;     // registered id of the kinematics, 1 for the direct mapping

    // Controller buffer and look-ahead
    double cycleTime;       // seconds; fixed, the file only shows it
    int motionEngineBuffer; // fixed, the file only shows it
    int deviceBuffer;       // controller buffer
    int deviceBufferSync;
    int deviceMaxPacket;
    int readAhead; // look-ahead length
    double curveTolerance;

    // Jogging
    double jogSpeedDef; // default jog speed, units per second
    double jogStepDef;
    double jogRoundDef;
    double jogSpeed; // current jog speed, step and rounding: each load begins with the defaults
    double jogStep;
    double jogRound;
    int jogContinuousStep; // 0 after every load
    int jogProbeLock;
    int jogPinInvert[11];  // the jog input pins
    double jogSpeedKbd;    // keyboard jog speed, units per second
    int jogPotCenter;      // jog potentiometer reading (0..1023 scale) that gives half speed
    double jogPotCenterR1; // the curve through that reading: speed factor 1 - ln (reading / R0 + 1) / R1
    double jogPotCenterR0;

    // Handwheel (MPG)
    int ioMPGEnabled;         // the handwheel input is used
    int ioMPGPPR;             // pulses per revolution
    int ioMPGReverse;         // counting direction reversed
    int ioMPGModeStep[5];     // the five handwheel modes: 1 for steps
    double ioMPGModeSpeed[5]; // speed, units per second
    double ioMPGModeRound[5];
    int ioMPGAxisDir[9]; // handwheel direction

    // E-stop, error input and pin inversion
    int eStopEnabled;       // the E-stop input is used
    int eStopInvert;        // the E-stop input is inverted
    int errorEnabled;       // the error input is used
    int errorInvert;        // the error input is inverted
    int outputPinInvert[8]; // the eight outputs
    int inputPinInvert[8];  // the eight inputs

    // Spindle
    int spindleMode;     // 0: one output for clockwise and one for counter-clockwise; 1: an on/off output and a direction output
    int spindlePinCW;    // clockwise output (spindleMode 1: on/off)
    int spindlePinCCW;   // counter-clockwise output (spindleMode 1: direction)
    int spindlePinSpeed; // speed output
    double spindleSpeedMin;    // lowest spindle speed (rpm)
    double spindleSpeedMax;    // highest spindle speed (rpm)
    double spindleDelayStart;  // seconds waited after a start
    double spindleDelayStop;   // seconds waited after a stop
    int spindleFreqMode;       // speed signal: 0 frequency, 1 PWM, 2 RC servo
    int spindleMinFreq;        // frequency at the lowest speed, Hz
    int spindleMaxFreq;        // frequency at the highest speed, Hz
    int spindleStepWidth;      // pulse width of the frequency signal
    int spindlePWMFreq;        // PWM frequency, Hz
    int spindleRCLo;           // RC servo pulse at the lowest speed
    int spindleRCHi;           // RC servo pulse at the highest speed
    int spindleEncPPR;         // spindle encoder pulses per revolution
    int spindleEncReverse;     // encoder direction reversed
    int spindleEncIdxPPR;      // index pulses per revolution
    int spindleEncIdxPPRDiv;   // index pulse divider
    int spindleEncIdxInvert;   // index input inverted
    int spindleEncIdxDebounce; // index debounce time (shown in milliseconds)
    int spindleSync;           // spindle speed used for synchronised motion: 0 as set, 1 from the index, 2 from the encoder
    int spindleSyncSignal;     // synchronisation signal: 0 none, 1 from the index, 2 from the encoder

    // Coolant
    int mistPin;     // mist output
    int mistIntOn;   // interval mode: on time
    int mistIntOff;  // interval mode: off time
    int floodPin;    // flood output
    int floodIntOn;  // interval mode: on time
    int floodIntOff; // interval mode: off time

    // I2C, serial, encoder and extension ports
    int ioI2CFreq;        // I2C clock, Hz
    int ioSer0BaudRate;   // first serial port
    int ioSer1BaudRate;   // second serial port
    int ioEncPPR;         // encoder input pulses per revolution
    int ioEncReverse;     // encoder direction reversed
    int ioExtFreq;        // extension port clock, Hz
    int ioExtSEL1Invert;  // SEL1 line inverted
    int ioExtSEL1InSize;  // input size on SEL1
    int ioExtSEL1OutSize; // output size on SEL1
    int ioExtSEL1Timer;   // SEL1 timer
    int ioExtSEL2Invert;  // SEL2 line inverted
    int ioExtSEL2InSize;
    int ioExtSEL2OutSize;
    int ioExtSEL2Timer;

    // Torch height control
    int thcAxis;        // AxisIndex of the axis moved by torch height control, -1 none
    int thcPin[3];      // the Dec, Inc and OK input pins
    double thcRangeMin; // lower end of the correction range
    double thcRangeMax; // upper end of the correction range
    double thcSpeed;    // correction speed

    // Program defaults
    int programUnits;           // 0 G21 (millimetres), 1 G20 (inches)
    int programPlane;           // 0 G17, 1 G19, 2 G18
    int programDistanceMode;    // 0 G90, 1 G91
    int programDistanceModeIJK; // 0 G90.1, 1 G91.1
    int programDistanceModeABC; // 0 G90.2, 1 G91.2
    int programLatheMode;       // 1 G07, 0 G08
    int programCycleReturnMode; // 1 G98, 0 G99
    double speedTraverse;       // traverse speed, units per minute
    double speedTraverseABC;    // traverse speed of the rotary axes
    double speedFeed;           // feed speed, units per minute
    double speedSpindle;        // spindle speed (rpm)
    double programTrans[12];
    int programUseEWord; // E word option of the interpreter ("Use E Word")

    // Paths and Python
    wchar_t gcodeSubprocedureFolders[5200]; // the folders searched for subprograms, one per line (each line ends with a newline)
    wchar_t pythonLib[1040];                // path of the Python 3 shared library loaded at run time

    // MIDI
    wchar_t midiIn[260];  // name of the MIDI input device
    wchar_t midiOut[260]; // name of the MIDI output device
    int midiInDbg;        // MIDI input debugging

    // Events
    int eventStartFromState;    // a start from a chosen line restores the modal state
    int eventStartFromMist;     // a start from a line restores mist
    int eventStartFromFlood;    // a start from a line restores flood
    int eventStartFromSpindle;  // a start from a line restores the spindle
    int eventStartFromPosition; // a start from a line restores the position
    int eventEStopOutputs;      // E-stop switches the outputs off
    int eventEStopMist;
    int eventEStopFlood;
    int eventEStopSpindle;
    wchar_t eventOnStart[1040]; // file name of the program run by the OnStart event
    wchar_t eventOnEnd[1040];   // file name of the program run by the OnEnd event
    wchar_t eventOnStop[1040];  // file name of the program run by the OnStop event; looked up under "Scripts/"

    // Probing
    int probePin[2];      // the inputs of probe 1 and probe 2
    double probeSpeed;    // probing speed, units per minute
    double probeSpeedLow; // slow probing speed ("Low")
    double probeSwDist;   // return distance after the switch triggers
    double probeSizeZ;
    double probeSizeX;
    double probeSizeY;
    double probeOffX;
    double probeOffY;
    double probeTravel;
    double probeLength;
    int probeUseToolTable;
    double probeSafeHeight;
    int probeEStop;

    // Homing
    double homeSpeed;    // homing speed, units per minute
    double homeSpeedLow; // slow homing speed ("Low")
    double homeSwDist;   // return distance after the switch triggers
    int homeOrder[9];    // place of the axis in the homing order
    int homeDir[9];
    double homeSwPos[9];  // machine position of the home switch
    double homeMoveTo[9]; // position moved to after homing

    // Tool offset measuring
    double tooloffSpeed;    // measuring speed, units per minute
    double tooloffSpeedLow; // slow measuring speed ("Low")
    double tooloffSwDist;   // return distance
    double tooloffSafeHeight;
    double tooloffRapidHeight;
    double tooloffSensorPos[3]; // X, Y, Z of the sensor

    // Work offset measuring
    double workoffSpeed;    // measuring speed, units per minute
    double workoffSpeedLow; // slow measuring speed ("Low")
    double workoffSwDist;   // return distance
    double workoffSize;     // size of the measuring object ("Size")
    int workoffUseProbe;    // measure with the probe input

    // Tool change
    int tcEnable;       // tool change handling is on
    int tcSkipSame;     // a change to the tool already in the spindle is skipped
    int tcSpindleCheck; // spindle check before a change ("Spindle Check")
    int tcSafeHeightEn; // the move to the safe height is enabled
    double tcSafeHeight;
    int tcPositionEn;     // the move to the tool change position is enabled
    double tcPosition[3]; // X, Y, Z of the tool change position
    int tcAction;         // bit set: bit 0 show a message, bit 1 pause
    int tcToolMeasure;    // measure the new tool: 0 no, 1 into the tool offset, 2 into the tool table
    int tcToolOffEn;      // set the tool offset: 0 no, 1 from the measured tool offset, 2 from the tool table
    int tcAutoReturn;     // automatic return after the change ("AutoReturn")
    int tcATCEnable;      // the automatic tool changer sequences below are used
    double tcATCSpeed;    // speed of the changer moves, units per minute
    double tcATCSpeed2;   // second changer speed

    // Automatic tool changer: how a tool is put away, then how one is fetched
    double tcATCUnloadIn1[3];     // X, Y, Z of the first move-in position
    double tcATCUnloadIn2[3];     // X, Y, Z of the second move-in position
    int tcATCUnloadPin1;          // first output pin
    int tcATCUnloadPin1Set1;      // first state of the first pin: 0 not set, 1 off, 2 on
    double tcATCUnloadPin1Delay1; // delay after the first state
    int tcATCUnloadPin1Set2;      // second state of the first pin: 0 not set, 1 off, 2 on
    double tcATCUnloadPin1Delay2; // delay after the second state
    int tcATCUnloadPin2;          // second output pin
    int tcATCUnloadPin2Set1;      // first state of the second pin: 0 not set, 1 off, 2 on
    double tcATCUnloadPin2Delay1; // delay after it
    int tcATCUnloadPin2Set2;      // second state of the second pin: 0 not set, 1 off, 2 on
    double tcATCUnloadPin2Delay2; // delay after it
    double tcATCUnloadOut1[3];    // X, Y, Z of the first move-out position
    double tcATCUnloadOut2[3];    // X, Y, Z of the second move-out position
    double tcATCLoadIn1[3];
    double tcATCLoadIn2[3];
    int tcATCLoadPin1;
    int tcATCLoadPin1Set1;
    double tcATCLoadPin1Delay1;
    int tcATCLoadPin1Set2;
    double tcATCLoadPin1Delay2;
    int tcATCLoadPin2;
    int tcATCLoadPin2Set1;
    double tcATCLoadPin2Delay1;
    int tcATCLoadPin2Set2;
    double tcATCLoadPin2Delay2;
    double tcATCLoadOut1[3];
    double tcATCLoadOut2[3];

    // Gantry squaring
    double gantrySquareSpeed; // speed, units per minute
    int gantrySquareAxis;     // AxisIndex of the axis to square, -1 none
    int gantrySquareDir;      // direction: -1 minus, 1 plus
    double gantrySquareMoveU; // move distance labelled U
    double gantrySquareMoveV; // move distance labelled V

    // Machine type
    // the codes of the settings window: 1 CNC, 1000 Router, 2000 Mill, 2100 Horizontal mill, 2200 Vertical mill, 3000 Lathe,
    // 4000 Plasma, 5000 Laser, 6000 Water Jet, 7000 Plotter, 8000 Printer3D, 9000 Foam Cutter, 10000 EDM, 10100 Wire EDM, 10200
    // Sinker EDM, 11000 Robot, 12000 Pick'n'Place, 999999 Other
    int machineType;

    // Machine data and calculator inputs
    double fsSpindleMin; // lowest spindle speed of the machine, rpm
    double fsSpindleMax; // highest spindle speed, rpm
    double fsSpindlePow; // spindle power, shown in kW, or in HP when the units setting is 1
    double fsSpindleTor;
    int fsSpindleAdj;  // spindle speed adjustment in percent
    int fsLoadAdj;     // load adjustment in percent
    int fsMaterial;    // material last chosen in the cutting-data calculator
    double fsCutDepth; // cutting depth last entered
    double fsCutWidth; // cutting width last entered
    double fsProfile;  // profile percentage last entered

    // Motor drivers
    double driverCurrent;    // motor current as a single-precision number
    int driverMicrostepping; // microstepping: 1 full step, 2 half, 3 1/4, 4 1/8, 5 1/16, 6 1/32

    // Imports and exports: what was chosen last
    ImportCADOptions importCAD;
    ImportGerberOptions importGerber;
    ImportNCDrillOptions importNCDrill;
    ImportImageOptions importImage;
    ExportDXFOptions exportDXF;
    ExportCSVOptions exportCSV;
};

// The settings in force.
SettingsStruct& Settings();
