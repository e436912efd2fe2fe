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

    // What is loaded, for tests. Message thread only.
    using Plugins = std::map<std::string, std::unique_ptr<juce::DynamicLibrary>>; // by path
    using Place = Plugins::const_iterator;
    Place GetFirst() const { return plugins.begin(); }
    const Plugins::value_type* GetNext (Place& place) const { return place != plugins.end() ? &*place++ : nullptr; }

    // The first one that converts coordinates both ways, with "MetamorphFor" and "MetamorphInv". Nothing calls these.
    struct Metamorph
    {
        const Plugins::value_type* plugin = nullptr; // all null without one
        void *forward = nullptr, *inverse = nullptr;
    };
    const Metamorph& GetMetamorphPlugin() const { return metamorph; }

private:
    void FindMetamorph (const Plugins::value_type& plugin);

    std::shared_timed_mutex lock; // a call holds it shared, and nobody unloads the library meanwhile
    Plugins plugins;
    Metamorph metamorph;
};
