#pragma once

#include "interpreter/state/ModalState.h"

#include <memory>
#include <string>

namespace Interpreter
{

/**
    How the last run of a program began that didn't reach its end. Lines that are skipped begin there again: where the tool was
    stopped, those that depend on its place would shift the job.
*/
class RunOriginCls
{
public:
    void Forget();
    bool IsKnown() const { return begin != nullptr; }
    /** A reload of its file is still the same program. */
    bool IsOf (const std::wstring& file) const { return IsKnown() && file == program; }
    /** A run that began so has left this state behind. One that began at a line goes on with the work of the run before it. */
    void Keep (std::unique_ptr<ModalStateCls> begun, const ModalStateCls& left, const std::wstring& file, bool reachedEnd,
               bool fromLine);
    /** The place where the run began, and all else as it was there, except what has been changed since that run. */
    void GoBack (ModalStateCls& state);

    /** While the program halts, the operator may set zeros, or put in another tool, until it goes on or ends. */
    void Halt (const ModalStateCls& state);
    void GoOn (const ModalStateCls& state);
    void ForgetHalts();
    /** Behind the skipped lines: what he has set there is in force as the display shows it. They may have set it, too. */
    bool HasKeptZeros (const ModalStateCls& state) const;
    /** The tool that began there was another one, or the part lies elsewhere. */
    bool HasNewHeight (const ModalStateCls& state) const;

private:
    void KeepZeros (ModalStateCls& state) const;

    std::unique_ptr<ModalStateCls> begin, end, now; // `now`: as the skipping began
    std::unique_ptr<ModalStateCls> halted;
    std::unique_ptr<ModalStateCls> before, after; // what the operator has changed at halts
    std::wstring program;
};

} // namespace Interpreter
