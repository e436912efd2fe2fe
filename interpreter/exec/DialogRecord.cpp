/*
 * Keeps the items and title of a dialog behind one mutex, which each method holds only while it
 * runs. Items are owned through pointers, so adding more never moves one that was already handed
 * out.
 */
#include "interpreter/exec/DialogRecord.h"

namespace Interpreter
{

/** The name under which the program reads the value of an item. */
static std::string ParamNameFromLabel (const std::string& label)
{
    std::string name;
    for (char c : label)
    {
        if (c == 0)
            break;

        // Works byte by byte on ASCII, whatever the locale: "Hole Dia." becomes "hole_dia_", so
        // different labels can share a name. A label that starts with a replaced character gets a
        // leading underscore, which IsGlobalParameter takes as the sign of a global parameter.
        const char lower = c >= 'A' && c <= 'Z' ? (char) (c - 'A' + 'a') : c;
        const bool keep = lower == '-' || (lower >= 'a' && lower <= 'z') || (lower >= '0' && lower <= '9');
        name += keep ? lower : '_';
    }
    return name;
}

void DlgDataCls::Reset()
{
    const std::lock_guard<std::mutex> hold (mutex);
    items.clear();
    options = 0;
    width = 0;
    height = 0;
    buttonWidth = 70;
    buttonHeight = 26;
}

void DlgDataCls::SetTitle (const std::string& text)
{
    const std::lock_guard<std::mutex> hold (mutex);
    title = text;
}

const std::string* DlgDataCls::GetTitle()
{
    const std::lock_guard<std::mutex> hold (mutex);
    return &title;
}

DlgDataCls::Item* DlgDataCls::AddItem (const std::string& label)
{
    const std::lock_guard<std::mutex> hold (mutex);
    items.push_back (std::make_unique<Item>());
    items.back()->label = label;
    items.back()->paramName = ParamNameFromLabel (label);
    return items.back().get();
}

int DlgDataCls::GetItemCount()
{
    const std::lock_guard<std::mutex> hold (mutex);
    return (int) items.size();
}

DlgDataCls::Item* DlgDataCls::GetItem (int n)
{
    const std::lock_guard<std::mutex> hold (mutex);
    return n >= 0 && n < (int) items.size() ? items[(size_t) n].get() : nullptr;
}

} // namespace Interpreter
