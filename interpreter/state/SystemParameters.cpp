#include "interpreter/state/SystemParameters.h"

namespace Interpreter
{

const SystemParameter* findSystemParameter (int number)
{
    const SystemParameter* end = systemParameters + parameterCount;
    const SystemParameter* found =
        std::lower_bound (systemParameters, end, number, [] (const SystemParameter& p, int n) { return p.number < n; });
    return found != end && found->number == number ? found : nullptr;
}

bool applyWriteRule (const SystemParameter& parameter, double& value)
{
    const double low = parameter.low, high = parameter.high;
    switch (parameter.rule)
    {
        case WriteRule::None: return false;
        case WriteRule::Raw:
        case WriteRule::Code: return true;
        case WriteRule::Clamp: value = value < low ? low : value > high ? high : value; return true;
        case WriteRule::Switch: value = std::fabs (value) < low ? 0.0 : 1.0; return true;
        case WriteRule::IntegerOrDefault:
            value = value >= low && value <= high ? std::round (value) : parameter.defaultValue;
            return true;
        case WriteRule::IntegerClamp: value = std::round (value < low ? low : value > high ? high : value); return true;
        case WriteRule::IntegerInRange:
            if (! (value >= low && value < high))
                return false;
            value = std::round (value);
            return true;
    }
    return false;
}

} // namespace Interpreter
