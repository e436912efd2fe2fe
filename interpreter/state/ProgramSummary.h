#pragma once

#include "core/Position.h"

namespace Interpreter
{

/** What a pass over the whole program found out. */
struct ProgramSummary
{
    double runLength = 0.0, totalLength = 0.0; // mm; the total is scaled up when a limit ended the pass early
    double runTime = 0.0, totalTime = 0.0;     // seconds
    POSITION minAll = POSITION::Invalid(), maxAll = POSITION::Invalid();
    POSITION minFeed = POSITION::Invalid(), maxFeed = POSITION::Invalid();
    POSITION minTraverse = POSITION::Invalid(), maxTraverse = POSITION::Invalid();
    POSITION minCut = POSITION::Invalid(), maxCut = POSITION::Invalid();
    double minSpeed = 0.0, maxSpeed = 0.0, minSpindle = 0.0, maxSpindle = 0.0;
    int lineLimitCount = 0; // lines parsed when a line or time limit ended the pass, else 0
    int loopLimitCount = 0;
    int toolCompErrors = 0;
    int toolCompErrorLine = -1; // the first
    int unknownLengthLine = -1; // the first that takes the length of a tool which is in no table
    double loadSeconds = 0.0;
};

} // namespace Interpreter
