/*
 * Gives the neutral answers of the base class for those methods that return a POSITION or a
 * juce::File, types that the header only declares and doesn't define.
 */
#include "expr/ExprServices.h"

#include "core/Position.h"

#include <juce_core/juce_core.h>

namespace Kestrovan
{
namespace ExpressionUtils
{

POSITION ExprServices::GetWorkPosition()
{
    return {};
}

POSITION ExprServices::GetMachinePosition()
{
    return {};
}

POSITION ExprServices::ToMachine (const POSITION& work)
{
    return work;
}

POSITION ExprServices::ToWork (const POSITION& machine)
{
    return machine;
}

juce::File ExprServices::GetProfileFile (const std::string&)
{
    return {};
}

} // namespace ExpressionUtils
} // namespace Kestrovan
