/*
 * Keeps the call frames of a run as a stack. Each frame is a heap object of its own, so a pointer
 * from Push or a getter stays valid while further frames go on top, and ends when its frame is
 * popped.
 */
#include "interpreter/read/Context.h"

namespace Interpreter
{

ContextCls::Data* ContextCls::Push (const std::string& name, SubsCls::Data* subroutine, LineListCls* lines, int startLine)
{
    frames.push_back (std::make_unique<Data>());

    Data* frame = frames.back().get();
    frame->name = name;
    frame->subroutine = subroutine;
    frame->lines = lines;
    frame->currentLine = startLine;
    return frame;
}

void ContextCls::Pop()
{
    if (! frames.empty())
        frames.pop_back();
}

void ContextCls::Clear()
{
    // Innermost first; vector::clear would leave the order of destruction open.
    while (! frames.empty())
        frames.pop_back();
}

ContextCls::Data* ContextCls::GetItem (int n) const
{
    return n >= 0 && n < GetCount() ? frames[(size_t) n].get() : nullptr;
}

ContextCls::Data* ContextCls::GetFirst() const
{
    return GetItem (0);
}

ContextCls::Data* ContextCls::GetCurrent() const
{
    // Without frames this asks for -1, which GetItem answers with null.
    return GetItem (GetCount() - 1);
}

ContextCls::Data* ContextCls::FindFrame (const std::string& name) const
{
    for (int i = GetCount() - 1; i >= 0; --i)
        if (frames[(size_t) i]->name == name)
            return frames[(size_t) i].get();
    return nullptr;
}

// The nearest finite value decides: with three frames, the locals of frame 1 are asked before
// those of frame 0. For numbers up to 30 the walk ends at a frame without calledByM98.
bool ContextCls::IsSetByCaller (int number) const
{
    for (int i = GetCount() - 1; i > 0 && (number > 30 || GetItem (i)->calledByM98); --i)
        if (const double value = GetItem (i - 1)->locals.GetKeyValue (std::to_string (number), true, true, -1);
            std::isfinite (value))
            return value != 0.0;
    return false;
}

ContextCls::Data* ContextCls::NextLine()
{
    Data* frame = GetCurrent();
    if (frame != nullptr)
        ++frame->currentLine;
    return frame;
}

} // namespace Interpreter
