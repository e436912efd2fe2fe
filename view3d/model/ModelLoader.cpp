/*
 * Loads a machine model on a worker thread and hands it over once, with the atomic flags stop and
 * ready as the whole exchange between the threads.
 */
#include "view3d/model/ModelLoader.h"

#include "core/ThreadHandler.h"

void ModelLoader::Start (const juce::File& file)
{
    // The old worker must have ended first: it still uses stop and model, both replaced below.
    End();
    stop = ready = false;
    model = std::make_unique<Obj3d::RootCls>();
    worker = std::thread (
        [this, file]
        {
            Kestrovan::RunWorker (nullptr, nullptr,
                                  [&]
                                  {
                                      model->LoadFromFile (file, [this] { return stop.load(); });
                                      return 0;
                                  });
            ready = ! stop;
        });
}

void ModelLoader::Stop()
{
    stop = true;
}

void ModelLoader::End()
{
    Stop();
    if (worker.joinable())
        worker.join();
}

std::unique_ptr<Obj3d::RootCls> ModelLoader::Take()
{
    return ready.exchange (false) && ! stop ? std::move (model) : nullptr;
}
