#pragma once

// What follows a run that a command has started. Any thread; the second also draws the program anew, because the command
// changes positions or offsets.
void _MotionEngine_CB();
void _MotionEngine_CB_Reload();
