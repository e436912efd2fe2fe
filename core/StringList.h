#pragma once

#include <iosfwd>
#include <string>
#include <vector>

namespace Kestrovan
{

/** An ordered list of texts. Adding a text cuts it into lines: without CR, LF and TAB at their ends, empty ones dropped. */
template <typename String>
class BasicStringList
{
public:
    using Char = typename String::value_type;

    BasicStringList() = default;
    explicit BasicStringList (const String& text) { AddLines (text); }
    explicit BasicStringList (const Char* text) { AddLines (text); }
    BasicStringList (const BasicStringList&) = default;
    BasicStringList& operator= (const BasicStringList&) = default;
    virtual ~BasicStringList() = default;

    virtual void Clear() { items.clear(); }
    size_t GetCount() const { return items.size(); }

    /** The number of lines appended. */
    size_t AddLines (const String& text);
    void AddLines (const Char* text) { AddLines (String (text)); }
    void LoadFromStream (std::basic_istream<Char>& in);

    /** An index beyond the end gives an empty text. */
    String Get (size_t index) const { return GetRef (index); }
    const String& GetRef (size_t index) const;
    void RemoveAt (size_t index);

    using Cursor = size_t;
    Cursor Begin() const { return 0; }
    bool Next (Cursor& cursor, String& item) const;

    size_t Assign (const BasicStringList& other);
    void Sort (bool descending);

private:
    std::vector<String> items;
};

extern template class BasicStringList<std::string>;
extern template class BasicStringList<std::wstring>;

using StringList = BasicStringList<std::string>;
using WStringList = BasicStringList<std::wstring>;

} // namespace Kestrovan
