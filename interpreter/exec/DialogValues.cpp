/*
 * Settles what a dialog item shows, working in display units and converting only the program's
 * parameter on the way in and the remembered number both ways.
 */
#include "interpreter/exec/DialogValues.h"

#include "settings/Settings.h"

namespace Interpreter
{

double GetDisplayPerProgram (const ModalStateCls& state, const SettingsStruct& settings)
{
    const int display = settings.units == 1 ? UnitsInches : UnitsMillimetres;
    return mmToUnit (display, unitToMM (state.units, 1.0));
}

double GetRememberedPerShown (const ModalStateCls& state, bool setUnits, double displayPerProgram)
{
    // Millimetres per display unit: the program's unit cancels out. Items without units are
    // remembered as they are.
    return setUnits ? state.UnitToMM (1.0) / displayPerProgram : 1.0;
}

double SettleDialogValue (ModalStateCls& state, const Kestrovan::NameValueCls& params, const DlgDataCls::Item& item,
                          const std::string& title, double displayPerProgram)
{
    const bool remembered = item.store && ! IsGlobalParameter (item.paramName);
    const std::string key = title + "," + item.paramName;
    const double rememberedPerShown = GetRememberedPerShown (state, item.setUnits, displayPerProgram);

    double value = params.GetValue (item.paramName, state.units != UnitsInches, true, -1);
    // Done before the fallbacks, which are already in display units; NaN stays NaN and still
    // reaches them.
    if (item.setUnits)
        value *= displayPerProgram;
    if (! std::isfinite (value) && remembered)
        value = state.GetNumber (key) / rememberedPerShown;
    if (! std::isfinite (value))
        value = item.defaultValue;
    // Stores the settled value whichever source it came from, so a parameter or default replaces
    // the older one.
    if (remembered)
        state.SetNumber (key, value * rememberedPerShown);
    return value;
}

} // namespace Interpreter
