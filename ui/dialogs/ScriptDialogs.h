#pragma once

#include "ui/dialogs/CustomDialog.h"

// The dialogs that scripts have made, under the numbers by which scripts know them. A number that is no dialog, or one that is
// closed, finds nothing. Message thread only, but where a line says any thread.
class ScriptDialogs
{
public:
    static ScriptDialogs& Get();

    uint64_t Add (std::unique_ptr<Comp_DlgCustom> dialog); // never 0
    Comp_DlgCustom* Find (uint64_t number) const;
    void Close (uint64_t number);
    void CloseAll();

    double GetValue (uint64_t number, int index) const; // any thread; NaN for none

private:
    mutable std::mutex lock; // guards the map for GetValue
    std::map<uint64_t, std::unique_ptr<Comp_DlgCustom>> dialogs;
    uint64_t last = 0;
};
