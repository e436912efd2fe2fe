#pragma once

#include <atomic>
#include <functional>
#include <mutex>

// What the view asks of OpenGL. These entry points stand in front of those of the system's library.
namespace WatchedGL
{
    extern std::atomic<int> draws, uploads;

    // On the GL thread, when a frame is complete.
    void AtFrameEnd (std::function<void()> action);
}
