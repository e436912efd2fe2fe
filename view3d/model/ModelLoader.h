#pragma once

#include "view3d/model/Model.h"

#include <thread>

/** Reads a machine model on a thread of its own: neither a frame nor Stop waits for large mesh files. Of the GL thread. */
class ModelLoader
{
public:
    ~ModelLoader() { End(); }

    void Start (const juce::File& file); // gives up the one before
    void Stop();                         // without waiting for its end
    /** Once, as soon as it is read; null before and after. */
    std::unique_ptr<Obj3d::RootCls> Take();
    bool IsReady() const { return ready && ! stop; } // any thread

private:
    void End();

    std::thread worker;
    std::atomic<bool> stop{false}, ready{false};
    std::unique_ptr<Obj3d::RootCls> model; // the worker's until it is ready
};
