/*
 * Carries out what several operations have in common: running a command from any thread and
 * handing out texts. Both forms of `run` end in runWith, which tries the immediate way before it
 * waits for the message thread. Texts leave either as new blocks or as entries of a set that is
 * never emptied.
 */
#include "automation/api/Frame.h"

#include "app/commands/CommandIds.h"
#include "app/commands/StopAtOnce.h"
#include "app/core/Product.h"
#include "automation/api/Operations.h"
#include "core/TextConvert.h"

#include <set>

namespace
{
template <typename Char>
Char* copyOf (const std::basic_string<Char>& text)
{
    // The extra element stays zero, as calloc clears the block, and ends the text. Null when
    // memory runs out.
    auto* block = static_cast<Char*> (std::calloc (text.size() + 1, sizeof (Char)));
    if (block != nullptr)
        std::copy (text.begin(), text.end(), block);
    return block;
}

// Callers may hold these texts for as long as they like, so none ever goes: there are few different ones.
template <typename Char>
const Char* keep (const std::basic_string<Char>& text)
{
    static std::mutex mutex; // guards texts
    static auto& texts = *new std::set<std::basic_string<Char>>;
    const std::lock_guard<std::mutex> guard (mutex);
    // Entries of a std::set don't move when others are added, so the pointer stays good; an equal
    // text gives the earlier pointer.
    return texts.insert (text).first->c_str();
}
}

static bool runWith (CommandID id, std::optional<CommandArgsStruct> arguments)
{
    if (! OperationFrame::isUp())
        return false;
    // Comes before `ask`, so a command handled here doesn't wait for the message thread. Without a
    // value the command takes the usual way.
    if (const auto done = runAtOnce (id, arguments ? &*arguments : nullptr))
        return *done;
    // Id and arguments are captured by value, because the caller may have gone when this runs.
    return OperationFrame::ask (false, [id, arguments]
                                { return Globals().commands->RunCommand (id, arguments ? &*arguments : nullptr); });
}

bool OperationFrame::run (CommandID id)
{
    return runWith (id, {});
}

bool OperationFrame::run (CommandID id, const CommandArgsStruct& arguments)
{
    return runWith (id, arguments);
}

juce::String OperationFrame::versionText()
{
    return juce::String ("Kestrovan Xelto ") + Product::version;
}

juce::String OperationFrame::decodeStart (const char* text)
{
    constexpr int limit = 1024;
    return juceStringFromUtf8 (text, limit);
}

char* OperationFrame::newText (const juce::String& text)
{
    return copyOf (text.toStdString());
}

wchar_t* OperationFrame::newTextW (const juce::String& text)
{
    return copyOf (toWide (text));
}

const char* OperationFrame::keptText (const juce::String& text)
{
    return keep (text.toStdString());
}

const wchar_t* OperationFrame::keptTextW (const juce::String& text)
{
    return keep (toWide (text));
}
