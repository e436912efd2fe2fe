#include "app/macros/DefaultScripts.h"

juce::String GetDefaultCommandScript (const CommandItemStruct& item)
{
    return coordinateScript (item.id);
}
