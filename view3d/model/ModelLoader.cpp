#include "view3d/model/ModelLoader.h"

#include "core/ThreadHandler.h"

void ModelLoader::Start (const juce::File& file)
{
    Stop();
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
    if (worker.joinable())
        worker.join();
    stop = ready = false;
    model = nullptr;
}

std::unique_ptr<Obj3d::RootCls> ModelLoader::Take()
{
    return ready.exchange (false) ? std::move (model) : nullptr;
}
