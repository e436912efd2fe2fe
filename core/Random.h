#pragma once

/** A uniform random number in [0, 1) from the one generator of the process; any thread may call it. */
double randomUniform();
