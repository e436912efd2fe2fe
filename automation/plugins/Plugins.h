#pragma once

#include "app/core/Scripting.h"

#include <juce_core/juce_core.h>
#include <map>
#include <shared_mutex>

// The libraries that "Plugin.txt" of the profile lists, a path a line; ";" begins a comment. One that can't be opened, or has no
// function "Initialize", is passed over. "Shutdown" is called at the end, when there is one.
class PluginManagerCls : public PluginServices
{
public:
    void Load() override;
    void Unload() override;
    bool Call (std::string pluginPath, std::string function, std::string expression) override;

private:
    std::shared_timed_mutex lock; // a call holds it shared, and nobody unloads the library meanwhile
    std::map<std::string, std::unique_ptr<juce::DynamicLibrary>> plugins; // by path
};
