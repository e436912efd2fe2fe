#include "machine/MachineStatus.h"

#include <limits>

void MachineStatusStruct::Reset()
{
    initialized = false;
    connectTime = 0;
    controllerKind = 0;
    serial = 0;
    hwVersion = 0;
    versionValid = false;

    for (int i = 0; i < 9; ++i)
    {
        motorSteps[i] = 0;
        motorPosition[i] = 0.0;
        backlash[i] = 0.0;
        probePosition[i] = std::numeric_limits<double>::quiet_NaN();
    }
    thcValue = 0.0;
    thcEnabled = false;
    probeValid = false;

    speed = 0.0;
    accel = 0.0;
    spindleSpeed = 0.0;
    spindleDir = 0;
    mistOn = false;
    floodOn = false;

    bufferAvailable = 0;
    bufferEmpty = false;
    answerTime = 0.0;
    movesLost = false;
    bufferUtilization = 0.0;
    sourceIndex = -1;
    currentLine = -1;

    speedOverrideEnabled = true;
    spindleOverrideEnabled = true;
    pauseEnabled = true;

    outputs = 0;
    for (auto& channel : pwm)
    {
        channel.freq = 0;
        channel.duty = 0;
    }
    inputs = 0;
    limits = 0;
    jogInputs = 0;
    jogPot = 0;
    ctrl = 0;
    for (auto& value : aux)
        value = 0;
    for (int word = 0; word < 2; ++word)
    {
        extIn[word] = 0;
        extOut[word] = 0;
    }

    error = false;
    motorsEnabled = false;
    limitsEnabled = false;
    axisLock = 0;

    ctrlSpindleIdxRpm = 0.0;
    ctrlSpindleIdxValue = 0;
    ctrlSpindleRpm = 0.0;
    ctrlSpindleDir = 0;
    ctrlSpindleValue = 0;
    ctrlMpgRpm = 0.0;
    ctrlMpgDir = 0;
    ctrlMpgValue = 0;
    ctrlMpgVelocity = 0.0;
    ctrlMpgInDoubt = false;
    ctrlEncRpm = 0.0;
    ctrlEncDir = 0;
    ctrlEncValue = 0;

    resultWord = 0;
    limitEvents = 0;
    inputEvents = 0;
    jogEvents = 0;
    errorEStopEvents = 0;
}
