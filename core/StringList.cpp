#include "core/StringList.h"

#include "core/StringUtils.h"

#include <algorithm>
#include <istream>

namespace Kestrovan
{

namespace
{
int splitLines (const std::string& text, std::vector<std::string>& out)
{
    return splitString (text, '\n', out, true);
}
int splitLines (const std::wstring& text, std::vector<std::wstring>& out)
{
    return splitStringW (text, L'\n', out, true);
}
}

template <typename String>
size_t BasicStringList<String>::AddLines (const String& text)
{
    return size_t (splitLines (text, items));
}

template <typename String>
void BasicStringList<String>::LoadFromStream (std::basic_istream<Char>& in)
{
    const Char lineEnd[] = {' ', '\n', '\r', '\t', 0};
    for (String line; std::getline (in, line);)
    {
        line.erase (line.find_last_not_of (lineEnd) + 1);
        if (! line.empty())
            items.push_back (line);
    }
}

template <typename String>
const String& BasicStringList<String>::GetRef (size_t index) const
{
    static const String none;
    return index < items.size() ? items[index] : none;
}

template <typename String>
void BasicStringList<String>::RemoveAt (size_t index)
{
    if (index < items.size())
        items.erase (items.begin() + std::ptrdiff_t (index));
}

template <typename String>
bool BasicStringList<String>::Next (Cursor& cursor, String& item) const
{
    if (cursor >= items.size())
        return false;
    item = items[cursor++];
    return true;
}

template <typename String>
size_t BasicStringList<String>::Assign (const BasicStringList& other)
{
    const std::vector<String> copy = other.items; // before Clear: it may be this list
    Clear();
    items.insert (items.end(), copy.begin(), copy.end());
    return items.size();
}

template <typename String>
void BasicStringList<String>::Sort (bool descending)
{
    std::sort (items.begin(), items.end());
    if (descending)
        std::reverse (items.begin(), items.end());
}

template class BasicStringList<std::string>;
template class BasicStringList<std::wstring>;

} // namespace Kestrovan
