/*
 * Keeps a property set in an XML file: the root's tag is the set's name, and each child element is
 * one property with its value as text. Loading checks the whole text before it merges anything, so
 * a refused file leaves the set as it was. Saving builds the tree under the set's lock and then
 * replaces the file under the process lock, if there is one.
 */
#include "settings/SettingsUtils.h"

#include "core/Files.h"
#include "core/ReplaceFile.h"
#include "core/Xml.h"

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

// Whether every element ends, in its order, and nothing follows the last. The toolkit's parser takes a file that was cut off,
// or stops at a damaged tag, and what it did not see would be lost for good at the next save.
bool isWhole (const std::string& text)
{
    std::vector<std::string> open;
    bool ended = false;
    for (size_t tag = text.find ('<'); tag != std::string::npos; tag = text.find ('<', tag))
    {
        const auto skip = [&] (const char* begin, const char* end)
        {
            const size_t length = strlen (begin);
            if (text.compare (tag, length, begin) != 0)
                return false;
            tag = text.find (end, tag + length);
            return true;
        };
        // The bare "<!" comes last, as it also begins a comment and a CDATA section, which may
        // hold a ">" of their own. Without an end marker the place becomes npos and the loop
        // stops, with ended still false inside an open element.
        if (skip ("<?", "?>") || skip ("<!--", "-->") || skip ("<![CDATA[", "]]>") || skip ("<!", ">"))
            continue;

        const size_t end = text.find ('>', tag);
        // Refuses a tag after the root's end, one that is cut off, and "<>", whose empty content
        // has no front().
        if (ended || end == std::string::npos || end == tag + 1)
            return false;
        const auto content = text.substr (tag + 1, end - tag - 1);
        const bool closes = content.front() == '/';
        // Here closes counts as 1 and drops the slash: "/a" gives "a", and so do "a/" and "a
        // x='1'".
        const auto name = content.substr (closes, content.find_first_of (" \t\r\n/", 1) - closes);
        tag = end;
        if (! closes)
            open.push_back (name);
        if (closes || content.back() == '/')
        {
            if (open.empty() || open.back() != name)
                return false;
            open.pop_back();
            ended = open.empty();
        }
    }
    return ended;
}

// The toolkit writes each letter outside ASCII as a number.
std::string withPlainLetters (const std::string& xml)
{
    std::string result;
    size_t done = 0;
    // An ampersand of the text itself is written as "&amp;", so "&#" begins a number here:
    // "&#233;" becomes its letter in UTF-8, while "&#10;" stays.
    for (size_t at; (at = xml.find ("&#", done)) != std::string::npos;)
    {
        const size_t end = xml.find (';', at);
        const auto letter = juce::juce_wchar (std::stoul (xml.substr (at + 2, end - at - 2)));
        constexpr juce::juce_wchar firstLetter = 160; // below stand signs that no editor shows
        result.append (xml, done, at - done);
        result += letter >= firstLetter ? juce::String::charToString (letter).toStdString() : xml.substr (at, end + 1 - at);
        done = end + 1;
    }
    return result.append (xml, done);
}
}

SettingsUtilsCls::SettingsUtilsCls() : SettingsUtilsCls ("Settings") {}

SettingsUtilsCls::SettingsUtilsCls (const juce::String& name) : juce::PropertySet (false), name (name) {}

// Runs when a value changes through the base class. LoadText writes to the underlying list
// instead, so loading neither marks the set as changed nor sends a message.
void SettingsUtilsCls::propertyChanged()
{
    sendChangeMessage();
    changed = true;
}

bool SettingsUtilsCls::Load (const juce::File& file)
{
    const ProcessLockScope processScope (processLock);
    return processScope.entered && isRegularFile (file) && LoadText (file.loadFileAsString());
}

bool SettingsUtilsCls::LoadText (const juce::String& text)
{
    const auto root = readXml (text.toStdString());
    if (root == nullptr || ! root->getTagName().equalsIgnoreCase (name) || ! isWhole (text.toStdString()))
        return false;

    const juce::ScopedLock scope (getLock());
    // Text between the elements has an empty tag name. Of two elements with the same tag the later
    // one wins; keys that the file lacks keep their values.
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
    return processScope.entered &&
           replaceFile (file.getFullPathName().toStdString(), withPlainLetters (root.toString().toStdString()));
}

bool SettingsUtilsCls::SaveFile (const juce::File& file)
{
    // Save takes this lock again, which the toolkit's critical section allows within a thread. It
    // is held until the mark is cleared, so a change from another thread can't lose its mark; a
    // failed save keeps it.
    const juce::ScopedLock scope (getLock());
    if (file == juce::File() || file.isDirectory() || ! file.getParentDirectory().createDirectory() || ! Save (file))
        return false;
    changed = false;
    return true;
}
