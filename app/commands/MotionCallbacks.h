#pragma once

// Called on any thread when a run that a command has started has ended. The second also draws the program anew: for commands that
// change positions or offsets.
void _MotionEngine_CB();
void _MotionEngine_CB_Reload();
