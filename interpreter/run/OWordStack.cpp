/*
 * Keeps the open blocks in a vector whose back is the innermost one; searches run from there
 * outwards, and an empty stack or a bad index gives null or false.
 */
#include "interpreter/run/OWordStack.h"

namespace Interpreter
{

OWordBlock* OWordStackCls::Push (const std::string& name, OWordKind kind, int line)
{
    auto block = std::make_unique<OWordBlock>();
    block->name = name;
    block->kind = kind;
    block->line = line;
    blocks.push_back (std::move (block));
    // The block has its own allocation, so this pointer stays valid while the vector grows, until
    // the block itself is removed.
    return blocks.back().get();
}

OWordBlock* OWordStackCls::GetTop()
{
    return blocks.empty() ? nullptr : blocks.back().get();
}

OWordBlock* OWordStackCls::Find (const std::string& name)
{
    for (auto block = blocks.rbegin(); block != blocks.rend(); ++block)
        if ((*block)->name == name)
            return block->get();
    return nullptr;
}

OWordBlock* OWordStackCls::FindKind (OWordKind kind)
{
    for (auto block = blocks.rbegin(); block != blocks.rend(); ++block)
        if ((*block)->kind == kind)
            return block->get();
    return nullptr;
}

OWordBlock* OWordStackCls::Get (int index)
{
    return index >= 0 && index < GetCount() ? blocks[(size_t) index].get() : nullptr;
}

bool OWordStackCls::Pop()
{
    if (blocks.empty())
        return false;
    blocks.pop_back();
    return true;
}

bool OWordStackCls::RemoveAt (int index)
{
    if (index < 0 || index >= GetCount())
        return false;
    // Blocks further in move down by one, so indexes held by a caller shift.
    blocks.erase (blocks.begin() + index);
    return true;
}

} // namespace Interpreter
