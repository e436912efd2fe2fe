/*
 * Tries the four script families in order and returns the first text that isn't empty.
 */
#include "app/macros/DefaultScripts.h"

juce::String GetDefaultCommandScript (const CommandItemStruct& item)
{
    for (const auto script : {coordinateScript, cycleScript, measureScript, homeScript})
        if (const auto text = script (item.id); text.isNotEmpty())
            return text;
    return {};
}
