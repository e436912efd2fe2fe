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
    void GoBack (ModalStateCls& state) const;

private:
    std::unique_ptr<ModalStateCls> begin, end;
    std::wstring program;
};

} // namespace Interpreter
