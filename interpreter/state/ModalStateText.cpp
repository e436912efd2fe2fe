/*
 * Fills in references of the form $<name> in a text, such as a message with the current tool's
 * name. The fixed names come first, then tool names by number and axis letters, and what is left
 * goes through GetReferencedText. ExpandText holds the lock throughout, and ExpandToolNames relies
 * on that.
 */
#include "core/NumberText.h"
#include "core/StringUtils.h"
#include "interpreter/state/ModalState.h"

namespace Interpreter
{

namespace
{

constexpr int mostReferences = 32; // a text that holds its own reference must end some time

std::string orUnknown (const std::string& text)
{
    return text.empty() ? "???" : text;
}

bool isInteger (const std::string& text, int& number)
{
    return ! text.empty() && (text[0] == '+' || text[0] == '-' || std::isdigit ((unsigned char) text[0]) != 0) &&
           stringToInt (text, &number);
}

} // namespace

void ModalStateCls::ExpandText (std::string& text) const
{
    // Text without a reference returns before the lock is taken.
    if (text.find ("$<") == std::string::npos)
        return;
    const std::lock_guard<StateLock> guard (lock);

    replaceAll (text, "$<_toolchangename>", orUnknown (toolChangeName));
    replaceAll (text, "$<_current_tool>", orUnknown (toolTable.GetName (currentTool)));
    replaceAll (text, "$<_selected_tool>", orUnknown (toolTable.GetName (selectedTool)));
    ExpandToolNames (text);
    replaceAll (text, "$<name>", programName);
    replaceAll (text, "$<desc>", programDescription);
    for (int axis = 0; axis < axisCount; ++axis)
        replaceAll (text, "$<axis|" + std::to_string (axis) + ">", std::string (1, axisLetterFromIndex (axis)));

    size_t start = 0;
    // The search goes on from the same place after a replacement, so references inside the
    // inserted text are expanded too. The count ends this after 32.
    for (int count = 0; count < mostReferences && (start = text.find ("$<", start)) != std::string::npos; ++count)
    {
        const size_t end = text.find ('>', start + 2);
        if (end == std::string::npos)
            break;
        text.replace (start, end + 1 - start, GetReferencedText (text.substr (start + 2, end - start - 2)));
    }
}

void ModalStateCls::ExpandToolNames (std::string& text) const
{
    const std::string reference = "$<_tool_name|";
    size_t start = 0;
    for (int count = 0; count < mostReferences && (start = text.find (reference, start)) != std::string::npos; ++start)
    {
        const size_t end = text.find ('>', start);
        if (end == std::string::npos)
            continue;
        const size_t numberStart = start + reference.size();
        int number = 0;
        const bool known = isInteger (text.substr (numberStart, end - numberStart), number);
        text.replace (start, end + 1 - start, known ? orUnknown (toolTable.GetName (number)) : std::string());
        ++count;
    }
}

std::string ModalStateCls::GetReferencedText (const std::string& name) const
{
    int number = 0;
    // A number asks for a numbered value, and those below 1000 give "ERROR". Any other name is
    // looked up in the named texts and gives empty text when it isn't there.
    if (isInteger (name, number))
        return number < 1000 ? "ERROR" : namedValues.GetText (number);
    const auto found = namedTexts.find (name);
    return found != namedTexts.end() ? found->second : std::string();
}

} // namespace Interpreter
