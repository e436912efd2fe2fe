/*
 * Loads the libraries that the profile lists, keeps them by path and lets a caller run one of
 * their functions with a whole number. Load fills the map, Call looks a library up in it, and
 * Unload empties it after the shutdown calls. Changes to the map take the lock alone while calls
 * share it, so a library stays loaded until a running Call returns.
 */
#include "automation/plugins/Plugins.h"

#include "app/core/Globals.h"

namespace
{
int valueOf (const std::string& expression)
{
    double value = 0;
    std::string error;
    // An empty text, a failed evaluation, NaN or a value beyond the range of int ends as 0; 2.6
    // becomes 3.
    const bool known = ! expression.empty() && Globals().evaluator->Execute (expression, value, error) &&
                       std::abs (value) <= std::numeric_limits<int>::max();
    return known ? juce::roundToInt (value) : 0;
}

// False without that function.
bool callEvent (juce::DynamicLibrary& library, const char* name)
{
    const auto function = reinterpret_cast<void (*)()> (library.getFunction (name));
    if (function != nullptr)
        function();
    return function != nullptr;
}
}

void PluginManagerCls::Load()
{
    juce::StringArray lines;
    readProfileFile (Globals().GetProfileFolder().getChildFile ("Plugin.txt"), lines);
    for (const auto& line : lines)
    {
        const auto path = line.trim();
        auto library = std::make_unique<juce::DynamicLibrary>();
        // An empty name would open the program itself.
        if (path.isEmpty() || path.startsWith (";") || ! library->open (path) || ! callEvent (*library, "Initialize"))
            continue;
        const std::lock_guard<std::shared_timed_mutex> guard (lock);
        const auto place = plugins.insert_or_assign (path.toStdString(), std::move (library)).first;
        // A path listed twice replaces the library in the same map entry, so addresses taken from
        // the old one must be looked up again.
        if (metamorph.plugin == nullptr || metamorph.plugin == &*place)
            FindMetamorph (*place);
    }
}

void PluginManagerCls::FindMetamorph (const Plugins::value_type& plugin)
{
    metamorph = {&plugin, plugin.second->getFunction ("MetamorphFor"), plugin.second->getFunction ("MetamorphInv")};
    if (metamorph.forward == nullptr || metamorph.inverse == nullptr)
        metamorph = {};
}

void PluginManagerCls::Unload()
{
    // A function that doesn't return keeps its library, not the program from ending.
    const std::unique_lock<std::shared_timed_mutex> guard (lock, std::chrono::seconds (2));
    if (! guard.owns_lock())
        return;
    metamorph = {};
    for (const auto& [path, library] : plugins)
        callEvent (*library, "Shutdown");
    plugins.clear();
}

bool PluginManagerCls::Call (std::string pluginPath, std::string function, std::string expression)
{
    // Evaluated before the lock is taken, so a slow expression doesn't hold up Unload.
    const int argument = valueOf (expression);
    const std::shared_lock<std::shared_timed_mutex> guard (lock);
    const auto plugin = plugins.find (pluginPath);
    auto* address = plugin != plugins.end() ? plugin->second->getFunction (function) : nullptr;
    if (address != nullptr)
        reinterpret_cast<void (*) (int)> (address) (argument);
    return address != nullptr;
}
