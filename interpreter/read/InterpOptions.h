#pragma once

namespace Interpreter
{

enum class RunKind
{
    Program,   // however it was started
    Command,   // typed or pressed by the operator
    StopScript // tidies up after a program was stopped
};

// How a program is run. The application keeps one set for previews, one for machine runs and one for commands.
struct InterpOptions
{
    bool collectStatistics = false;
    bool runOptionalBlocks = false; // lines that begin with '/' run
    bool tolerateNonFinite = true;  // accept NaN and infinite values; never for a run that feeds the machine
    int feedWithoutMotion = 1;      // axis words after G80 move with G1 instead of G0
    bool replaceEWord = true;       // E stands for the rotary axis of the selected tool
    int lineLimit = 0;              // lines read; 0 = no limit, for all three
    int timeLimit = 0;              // seconds
    int loopLimit = 0;              // repetitions, jumps and restarts
    int loopTime = 0;               // milliseconds, or half of lineLimit, that a program is read before loopLimit ends its loops
    double runTimeCorrection = 1.0; // weight of the feed-rate estimate in the run time
    double arcTolerance = 0.5;      // of drawn arcs
    bool reportUndefinedMCodes = true;
    bool runEvents = true; // run the start and end events
    RunKind kind = RunKind::Program;
    bool drawArrows = false;
    bool drawExtraMoves = false;
    bool drawHidden = false; // also what the settings hide in the 3D view
};

} // namespace Interpreter
