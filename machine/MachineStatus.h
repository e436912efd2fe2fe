#pragma once

#include "core/Live.h"

#include <cstdint>

/**
    What the controller last reported. The driver writes it after every exchange with the device, all threads read it without a
    lock, so two fields may come from different reports. Positions are units (millimetres, degrees).
*/
struct MachineStatusStruct
{
    /** The state without a controller. Numbers of inputs and outputs, and full scales, stay. */
    void Reset();

    Live<bool> initialized;    // a controller is open and identified
    Live<int64_t> connectTime; // wall clock in ms of the last successful open: its change tells a new connection
    Live<int32_t> controllerKind;
    Live<int32_t> serial;
    Live<int32_t> hwVersion;
    Live<bool> versionValid; // the firmware is the one that the driver requires

    Live<int32_t> motorSteps[9];
    Live<double> motorPosition[9];
    Live<double> backlash[9]; // offsets in effect
    Live<double> thcValue;
    Live<bool> thcEnabled;
    Live<double> probePosition[9]; // NaN: none
    Live<bool> probeValid;         // a position was captured since the last ResetProbe

    Live<double> speed;
    Live<double> accel;
    Live<double> spindleSpeed;
    Live<int32_t> spindleDir;
    Live<bool> mistOn;
    Live<bool> floodOn;

    Live<int32_t> bufferAvailable; // free command space
    Live<bool> bufferEmpty;        // everything sent was executed
    Live<double> answerTime;       // ms, that the controller usually takes
    Live<bool> movesLost;          // some were not carried out: the next ones must begin where the axes stand
    Live<double> bufferUtilization;
    Live<int32_t> sourceIndex = -1; // queue index of the command in work
    Live<int32_t> currentLine = -1; // its program line

    Live<bool> speedOverrideEnabled = true;
    Live<bool> spindleOverrideEnabled = true;
    Live<bool> pauseEnabled = true;

    struct PwmChannel
    {
        Live<uint32_t> freq; // tenths of Hz
        Live<uint32_t> duty; // thousandths of a percent
    };

    // The counts are those of the connected model, the kinds the full scale of the values.
    Live<int32_t> outputCount = 8;
    Live<uint32_t> outputs;
    Live<int32_t> pwmCount = 4;
    Live<int32_t> pwmKind = 100000;
    PwmChannel pwm[32];
    Live<int32_t> inputCount = 8;
    Live<uint32_t> inputs;
    Live<int32_t> limitCount = 8;
    Live<uint32_t> limits;
    Live<int32_t> jogCount = 11;
    Live<uint32_t> jogInputs;
    Live<uint16_t> jogPot; // 0 to 1023
    Live<int32_t> ctrlCount = 14;
    Live<uint32_t> ctrl;
    Live<int32_t> auxCount = 4;
    Live<uint16_t> auxKind = 1023;
    Live<uint16_t> aux[8];
    Live<int32_t> extInCount = 32;
    Live<uint32_t> extIn[2];
    Live<int32_t> extOutCount = 32;
    Live<uint32_t> extOut[2];

    Live<bool> error;
    Live<bool> motorsEnabled;
    Live<bool> limitsEnabled;
    Live<int32_t> axisLock;

    // Spindle index input, then the encoders of spindle and handwheel and the general one. Directions are -1, 0, 1.
    Live<double> ctrlSpindleIdxRpm;
    Live<int32_t> ctrlSpindleIdxValue;
    Live<double> ctrlSpindleRpm;
    Live<int8_t> ctrlSpindleDir;
    Live<int32_t> ctrlSpindleValue;
    Live<double> ctrlMpgRpm;
    Live<int8_t> ctrlMpgDir;
    Live<int32_t> ctrlMpgValue;
    Live<double> ctrlMpgVelocity;
    Live<bool> ctrlMpgInDoubt; // the handwheel may be turning although its velocity reads 0
    Live<double> ctrlEncRpm;
    Live<int8_t> ctrlEncDir;
    Live<int32_t> ctrlEncValue;

    Live<int32_t> resultWord; // of the last probe, serial, extension-output or I2C command

    // Events counted since the controller was opened.
    Live<int32_t> limitEvents;
    Live<int32_t> inputEvents;
    Live<int32_t> jogEvents;
    Live<int32_t> errorEStopEvents;
};
