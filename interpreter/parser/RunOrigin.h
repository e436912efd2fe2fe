#pragma once

#include "interpreter/state/ModalState.h"

#include <memory>
#include <string>

namespace Interpreter
{

/**
    How the last run of a program began that didn't reach its end. Lines that are skipped begin there again: where the tool was
    stopped, those that depend on its place would shift the job.

    What the operator has set by hand since a program was started from its first line, at a halt or between runs, is in force as
    the display shows it. Skipped lines may set it, too, but not otherwise. A program that was stopped before it
    has gone anywhere changes nothing of that, nor does another program.
*/
class RunOriginCls
{
public:
    /** Another program has begun nowhere yet. */
    void Forget() { begin.reset(); }
    bool IsKnown() const { return begin != nullptr; }
    /** A reload of its file is still the same program. */
    bool IsOf (const std::wstring& file) const { return IsKnown() && file == program; }
    /** A run that began so has left this state. One that began at a line goes on with the work of the run before it. */
    void Keep (std::unique_ptr<ModalStateCls> begun, const ModalStateCls& left, const std::wstring& file, bool reachedEnd,
               bool fromLine);
    /** The place where the run began, and all else as it was there, except what has been changed since. */
    void GoBack (ModalStateCls& state);
    /** The tool that began there was another one, or the part lies elsewhere. */
    bool HasNewHeight (const ModalStateCls& state) const;

    /** The program has left this state to the operator, until it goes on or ends. */
    void Halt (const ModalStateCls& state);
    void GoOn (const ModalStateCls& state);
    void BeginAnew (const std::wstring& file);
    /** What the skipped lines have in its place, by name; empty when they undo nothing. */
    std::string FindUndone (const std::wstring& file, const ModalStateCls& skipped, const ModalStateCls& shown) const;

private:
    /** Differ in what has been set by hand. */
    struct Hands
    {
        std::string FindUndone (const ModalStateCls& skipped, const ModalStateCls& shown) const;

        std::unique_ptr<ModalStateCls> before, after;
        std::wstring program; // that was started from its first line then
    };

    std::unique_ptr<ModalStateCls> begin, end;
    std::unique_ptr<ModalStateCls> halted;
    Hands hands, earlier;
    std::wstring program;
};

} // namespace Interpreter
