#include "settings/SettingsUtils.h"

#include "core/ReplaceFile.h"

namespace
{
// Held for the scope. No lock counts as entered.
struct ProcessLockScope
{
    explicit ProcessLockScope (juce::InterProcessLock* lock) : lock (lock), entered (lock == nullptr || lock->enter()) {}
    ~ProcessLockScope()
    {
        if (lock != nullptr && entered)
            lock->exit();
    }

    juce::InterProcessLock* lock;
    bool entered;
};
}

SettingsUtilsCls::SettingsUtilsCls() : SettingsUtilsCls ("Settings") {}

SettingsUtilsCls::SettingsUtilsCls (const juce::String& name) : juce::PropertySet (false), name (name) {}

void SettingsUtilsCls::propertyChanged()
{
    sendChangeMessage();
    changed = true;
}

bool SettingsUtilsCls::Load (const juce::File& file)
{
    const ProcessLockScope processScope (processLock);
    if (! processScope.entered || ! file.existsAsFile())
        return false;

    const auto text = file.loadFileAsString();
    juce::XmlDocument document (text);
    const auto outer = document.getDocumentElement (true);
    if (outer == nullptr || ! outer->getTagName().equalsIgnoreCase (name))
        return false;
    const auto root = document.getDocumentElement();
    // The parser takes a file that was cut off, and what it lost would be lost for good at the next save.
    const auto complete = text.containsIgnoreCase ("</" + name) || text.trimEnd().endsWith ("/>");
    if (root == nullptr || ! complete)
        return false;

    const juce::ScopedLock scope (getLock());
    for (const auto* element : root->getChildIterator())
        if (element->getTagName().isNotEmpty())
            getAllProperties().set (element->getTagName(), element->getAllSubText());
    return true;
}

bool SettingsUtilsCls::Save (const juce::File& file)
{
    juce::XmlElement root (name);
    {
        const juce::ScopedLock scope (getLock());
        const auto& properties = getAllProperties();
        for (int i = 0; i < properties.size(); ++i)
            root.createNewChildElement (properties.getAllKeys()[i])->addTextElement (properties.getAllValues()[i]);
    }

    const ProcessLockScope processScope (processLock);
    return processScope.entered && replaceFile (file.getFullPathName().toStdString(), root.toString().toStdString());
}

bool SettingsUtilsCls::SaveFile (const juce::File& file)
{
    const juce::ScopedLock scope (getLock());
    if (file == juce::File() || file.isDirectory() || ! file.getParentDirectory().createDirectory() || ! Save (file))
        return false;
    changed = false;
    return true;
}
