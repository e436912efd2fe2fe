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
    return GetItem (GetCount() - 1);
}

ContextCls::Data* ContextCls::FindFrame (const std::string& name) const
{
    for (int i = GetCount() - 1; i >= 0; --i)
        if (frames[(size_t) i]->name == name)
            return frames[(size_t) i].get();
    return nullptr;
}

ContextCls::Data* ContextCls::NextLine()
{
    Data* frame = GetCurrent();
    if (frame != nullptr)
        ++frame->currentLine;
    return frame;
}

} // namespace Interpreter
