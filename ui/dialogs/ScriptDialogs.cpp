/*
 * Keeps the dialogs of scripts in one map and hands out rising numbers for them, starting at 1. A
 * number is not used again after its dialog is closed.
 */
#include "ui/dialogs/ScriptDialogs.h"

ScriptDialogs& ScriptDialogs::Get()
{
    static ScriptDialogs instance;
    return instance;
}

uint64_t ScriptDialogs::Add (std::unique_ptr<Comp_DlgCustom> dialog)
{
    const std::lock_guard guard (lock);
    dialogs[++last] = std::move (dialog);
    return last;
}

Comp_DlgCustom* ScriptDialogs::Find (uint64_t number) const
{
    const auto found = dialogs.find (number);
    return found != dialogs.end() ? found->second.get() : nullptr;
}

void ScriptDialogs::Close (uint64_t number)
{
    // Declared before the guard, so it is destroyed after the guard: the dialog's destructor runs
    // with the mutex already released. CloseAll relies on the same order.
    std::unique_ptr<Comp_DlgCustom> closed; // goes without the lock
    const std::lock_guard guard (lock);
    if (const auto found = dialogs.find (number); found != dialogs.end())
    {
        closed = std::move (found->second);
        dialogs.erase (found);
    }
}

void ScriptDialogs::CloseAll()
{
    decltype (dialogs) closed;
    const std::lock_guard guard (lock);
    std::swap (closed, dialogs);
}

double ScriptDialogs::GetValue (uint64_t number, int index) const
{
    const std::lock_guard guard (lock);
    const auto* dialog = Find (number);
    return dialog != nullptr ? dialog->GetValue (index) : std::numeric_limits<double>::quiet_NaN();
}
