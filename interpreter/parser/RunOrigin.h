#pragma once

#include "interpreter/parser/LineList.h"
#include "interpreter/state/ModalState.h"

#include <map>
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
    void GoBack (ModalStateCls& state, const LineListCls& lines);

    /** The program halts behind a line, and the operator may set zeros there, or put in another tool, until it goes on or ends.
     */
    void ForgetHalts()
    {
        halts.clear();
        halted = nullptr;
    }
    void Halt (int line, const LineListCls& lines, const ModalStateCls& state);
    void GoOn (const ModalStateCls& state);
    /** A skipped line: what he has changed there holds again from here on. */
    void PassHalt (int line, ModalStateCls& state) const;

private:
    struct HaltStates
    {
        std::string text; // of the line
        std::unique_ptr<ModalStateCls> begin, end;
    };

    bool FindHalts (const LineListCls& lines);

    std::unique_ptr<ModalStateCls> begin, end, now; // `now`: as lines are skipped
    std::map<int, HaltStates> halts;                // by line
    HaltStates* halted = nullptr;
    std::wstring program;
};

} // namespace Interpreter
