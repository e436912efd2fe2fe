#pragma once

#include "interpreter/exec/DialogRecord.h"
#include "interpreter/state/ModalState.h"

namespace Interpreter
{

/** How many display units one unit of the program is. */
double GetDisplayPerProgram (const ModalStateCls& state, const SettingsStruct& settings);

/** Lengths are remembered in millimetres: the display may change its units meanwhile. */
double GetRememberedPerShown (const ModalStateCls& state, bool setUnits, double displayPerProgram);

/**
    What an item of a dialog shows: the value of its parameter, else the one that the operator gave last, else the default.
    Parameters of a program are in its units, defaults in those of the display.
*/
double SettleDialogValue (ModalStateCls& state, const Kestrovan::NameValueCls& params, const DlgDataCls::Item& item,
                          const std::string& title, double displayPerProgram);

inline bool IsGlobalParameter (const std::string& name)
{
    return ! name.empty() && name[0] == '_';
}

} // namespace Interpreter
