#pragma once

#include <atomic>
#include <functional>

// What the view asks of OpenGL. These entry points stand in front of those of the system's library.
namespace WatchedGL
{
extern std::atomic<int> draws, uploads;           // of the frame that is being drawn
extern std::atomic<int> frameDraws, frameUploads; // of the last complete one

// On the GL thread, when a frame is complete.
void AtFrameEnd (std::function<void()> action);
}
