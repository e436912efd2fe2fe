#pragma once

// What SetOpenCB asked for: the lines of the program loaded, 0 for none, -1 after a failure.
void tellHost (int lines);
