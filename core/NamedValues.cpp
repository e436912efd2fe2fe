/*
 * Keeps a table of named numbers that several threads may use, with names in lower case as keys.
 * An entry either holds its value, in millimetres and degrees, or has a binding index, and then
 * its value is read and written through the lookups. The public forms lower or convert the name
 * and pass it to the key forms, which convert units at the border. Values that can't be read come
 * back as NaN.
 */
#include "core/NamedValues.h"

#include "core/Axis.h"
#include "core/NumberText.h"
#include "core/StringUtils.h"
#include "core/TextConvert.h"
#include "core/Units.h"

#include <climits>
#include <cmath>
#include <limits>

namespace Kestrovan
{

namespace
{
constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();

// From millimetres and degrees to the caller's units.
double toCaller (double value, int unitKind, bool metric, bool degrees, int axis)
{
    // Units that depend on the axis are settled first; an axis that is neither linear nor rotary
    // means no conversion.
    if (unitKind == NameValueCls::UnitByAxis || unitKind == NameValueCls::UnitPerByAxis)
    {
        const bool per = unitKind == NameValueCls::UnitPerByAxis;
        unitKind = isLinearAxis (axis)   ? (per ? NameValueCls::UnitPerLength : NameValueCls::UnitLength)
                   : isRotaryAxis (axis) ? (per ? NameValueCls::UnitPerAngle : NameValueCls::UnitAngle)
                                         : NameValueCls::UnitNone;
    }
    switch (unitKind)
    {
        case NameValueCls::UnitLength: return metric ? value : value / mmPerInch;
        case NameValueCls::UnitPerLength: return metric ? value : value * mmPerInch;
        case NameValueCls::UnitAngle: return degrees ? value : value * pi / 180.0;
        case NameValueCls::UnitPerAngle: return degrees ? value : value * 180.0 / pi;
        default: return value;
    }
}

// The way back is the conversion of the reciprocal unit.
double toStorage (double value, int unitKind, bool metric, bool degrees, int axis)
{
    // The table is indexed by unit kind, so its order must follow the enumeration. A length of 2
    // written in inches is treated like a "per length" value, hence 2 * mmPerInch. Unknown kinds
    // pass through unchanged.
    constexpr int reciprocal[] = {NameValueCls::UnitNone,     NameValueCls::UnitPerLength, NameValueCls::UnitLength,
                                  NameValueCls::UnitPerAngle, NameValueCls::UnitAngle,     NameValueCls::UnitPerByAxis,
                                  NameValueCls::UnitByAxis};
    const bool known = unitKind >= 0 && unitKind <= NameValueCls::UnitPerByAxis;
    return toCaller (value, known ? reciprocal[unitKind] : unitKind, metric, degrees, axis);
}

// The nearest integer; -1 for what is none or beyond an int.
int toElement (double value)
{
    value = std::round (value);
    // NaN fails both comparisons and so gives -1 as well; 2.6 gives 3.
    return value >= INT_MIN && value <= INT_MAX ? int (value) : -1;
}

bool beginsName (const std::string& text)
{
    const char c = text[0];
    return c == '_' || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}
}

// Either may be null: bound names then read as NaN and refuse to be written. No lock guards the
// two pointers, so set them before other threads use the table.
void NameValueCls::SetLookup (LookupCls* read, LookupCls* write)
{
    readLookup = read;
    writeLookup = write;
}

bool NameValueCls::Register (const std::string& name, int index, int unitKind)
{
    // 0 marks an entry that holds its own value, so it can't serve as a binding.
    if (index == 0)
        return false;
    const std::lock_guard<std::mutex> guard (mutex);
    // A name that already exists, bound or not, stays as it is, and the result is false.
    return entries.try_emplace (toLowerCopy (name), Entry{notANumber, index, unitKind, false}).second;
}

// Reading

double NameValueCls::GetValue (const std::string& name, bool metric, bool degrees, int axis) const
{
    return GetKeyValue (toLowerCopy (name), metric, degrees, axis);
}

double NameValueCls::GetValue (const std::wstring& name, bool metric, bool degrees, int axis) const
{
    return GetValue (wideToUtf8 (name), metric, degrees, axis);
}

double NameValueCls::GetKeyValue (const std::string& key, bool metric, bool degrees, int axis) const
{
    // FindKey gives a copy, so the lookup is called without the lock.
    const auto entry = FindKey (key);
    return GetEntryValue (entry ? &*entry : nullptr, metric, degrees, axis);
}

// Takes an entry from anywhere, such as a cursor: for a bound one the current value is fetched,
// not the one in the copy. NaN passes through the conversion as NaN.
double NameValueCls::GetEntryValue (const Entry* entry, bool metric, bool degrees, int axis) const
{
    if (entry == nullptr)
        return notANumber;
    double value = entry->value;
    if (entry->bindingIndex != 0)
        value = readLookup != nullptr ? readLookup->GetValue (entry->bindingIndex, axis) : notANumber;
    return toCaller (value, entry->unitKind, metric, degrees, axis);
}

// Writing

bool NameValueCls::SetValue (const std::string& name, bool metric, bool degrees, int axis, bool flag, double value, int unitKind,
                             bool persistent)
{
    return SetKeyValue (toLowerCopy (name), metric, degrees, axis, flag, value, unitKind, persistent);
}

bool NameValueCls::SetValue (const std::wstring& name, bool metric, bool degrees, int axis, bool flag, double value, int unitKind,
                             bool persistent)
{
    return SetValue (wideToUtf8 (name), metric, degrees, axis, flag, value, unitKind, persistent);
}

// Creates the name when it is new. unitKind counts only then; later writes use the kind that the
// entry has. flag matters only to bound names, which hand it on to the lookup.
bool NameValueCls::SetKeyValue (const std::string& key, bool metric, bool degrees, int axis, bool flag, double value,
                                int unitKind, bool persistent)
{
    int bindingIndex;
    {
        const std::lock_guard<std::mutex> guard (mutex);
        Entry& entry = entries.try_emplace (key, Entry{notANumber, 0, unitKind, false}).first->second;
        // Once persistent, an entry stays so, whatever later writes say.
        entry.persistent = entry.persistent || persistent;
        value = toStorage (value, entry.unitKind, metric, degrees, axis);
        bindingIndex = entry.bindingIndex;
        if (bindingIndex == 0)
        {
            entry.value = value;
            return true;
        }
    }
    // The lock is released by now: the mutex isn't recursive, so a lookup that came back to this
    // table would otherwise block itself.
    return writeLookup != nullptr && writeLookup->SetValue (bindingIndex, axis, flag, value);
}

// Indexed names

double NameValueCls::GetIndexedValue (const std::string& text, bool metric, bool degrees) const
{
    std::string key = toLowerCopy (text);
    // -1 stands for no axis and remains when the text has no bar.
    int axis = -1;
    return SplitIndexedName (key, axis, metric, degrees) ? GetKeyValue (key, metric, degrees, axis) : notANumber;
}

double NameValueCls::GetIndexedValue (const std::wstring& text, bool metric, bool degrees) const
{
    return GetIndexedValue (wideToUtf8 (text), metric, degrees);
}

bool NameValueCls::SetIndexedValue (const std::string& text, bool metric, bool degrees, int axis, bool flag, double value,
                                    int unitKind, bool persistent)
{
    std::string key = toLowerCopy (text);
    return SplitIndexedName (key, axis, metric, degrees) &&
           SetKeyValue (key, metric, degrees, axis, flag, value, unitKind, persistent);
}

bool NameValueCls::SetIndexedValue (const std::wstring& text, bool metric, bool degrees, int axis, bool flag, double value,
                                    int unitKind, bool persistent)
{
    return SetIndexedValue (wideToUtf8 (text), metric, degrees, axis, flag, value, unitKind, persistent);
}

// Takes "name|element" apart: "tab|3" gives the key "tab" and axis 3. Without a bar, key and axis
// stay as they came and the result is true. Expects lower case, since the element may be a key
// too.
bool NameValueCls::SplitIndexedName (std::string& key, int& axis, bool metric, bool degrees) const
{
    if (key.find ('|') == std::string::npos)
        return true;
    std::vector<std::string> pieces;
    if (splitString (key, '|', pieces, true) != 2)
        return false;

    double element;
    // In "tab|i" the element is the value of i, in the caller's units. An unknown i reads as NaN,
    // which toElement turns into -1.
    if (beginsName (pieces[1]))
        element = GetKeyValue (pieces[1], metric, degrees, -1);
    else
        stringToDouble (pieces[1], &element);
    axis = toElement (element);
    key = pieces[0];
    return true;
}

// Reads a text stored as numbers: entry n holds the length and the entries after it one character
// code each. With 100 = 2, 101 = 72 and 102 = 105, GetText (100) gives "Hi".
std::string NameValueCls::GetText (int n) const
{
    constexpr int longest = 511;
    std::string text;
    if (n <= 0)
        return text;

    // Held for the whole text, so that length and characters belong together.
    const std::lock_guard<std::mutex> guard (mutex);
    const auto lengthEntry = entries.find (std::to_string (n));
    const double length = lengthEntry != entries.end() ? std::round (lengthEntry->second.value) : 0.0;
    // Written as a negation so that NaN, too, leads to the empty text.
    if (! (length >= 1.0 && length <= longest))
        return text;
    for (int i = 1; i <= int (length); ++i)
    {
        // The sum is made in long long because n + i could overflow an int. A missing entry is
        // left out, while a code of 0 ends the text.
        const auto found = entries.find (std::to_string ((long long) n + i));
        if (found == entries.end())
            continue;
        const char code = char (std::llround (found->second.value)); // bytes from 128 on are held as 4294967168 and up
        if (code == 0)
            break;
        text += code;
    }
    return text;
}

// Entries

std::optional<NameValueCls::Entry> NameValueCls::Find (const std::string& name) const
{
    return FindKey (toLowerCopy (name));
}

// Returns a copy, as the entry itself may change or vanish once the lock is released.
std::optional<NameValueCls::Entry> NameValueCls::FindKey (const std::string& key) const
{
    const std::lock_guard<std::mutex> guard (mutex);
    const auto found = entries.find (key);
    if (found == entries.end())
        return {};
    return found->second;
}

bool NameValueCls::Remove (const std::string& name)
{
    return RemoveKey (toLowerCopy (name));
}

// A bound name loses its binding too and must be registered again.
bool NameValueCls::RemoveKey (const std::string& key)
{
    const std::lock_guard<std::mutex> guard (mutex);
    return entries.erase (key) > 0;
}

void NameValueCls::Clear()
{
    const std::lock_guard<std::mutex> guard (mutex);
    entries.clear();
}

size_t NameValueCls::GetCount() const
{
    const std::lock_guard<std::mutex> guard (mutex);
    return entries.size();
}

// Takes a snapshot, so later changes to the table don't disturb a walk through it. The keys are
// sorted as text, since the map has no order of its own: "10" comes before "9".
NameValueCls::Cursor NameValueCls::First() const
{
    Cursor cursor;
    {
        const std::lock_guard<std::mutex> guard (mutex);
        cursor.items.assign (entries.begin(), entries.end());
    }
    std::sort (cursor.items.begin(), cursor.items.end(), [] (auto& a, auto& b) { return a.first < b.first; });
    return cursor;
}

bool NameValueCls::Next (Cursor& cursor, const Entry*& entry, std::string& key) const
{
    if (cursor.next >= cursor.items.size())
    {
        entry = nullptr;
        return false;
    }
    const auto& item = cursor.items[cursor.next++];
    key = item.first;
    // Points into the cursor, so it is valid only as long as the cursor lives and isn't filled
    // anew.
    entry = &item.second;
    return true;
}

// Replaces all entries, with their bindings, but not the lookups. Null leaves the table alone and
// gives 0; otherwise the result is the new count.
int NameValueCls::CopyFrom (const NameValueCls* other)
{
    if (other == nullptr)
        return 0;
    // One lock at a time: two tables may copy from each other.
    std::unordered_map<std::string, Entry> copy;
    {
        const std::lock_guard<std::mutex> guard (other->mutex);
        copy = other->entries;
    }
    const std::lock_guard<std::mutex> guard (mutex);
    // The old entries go into copy, which was declared before the guard and so is freed after the
    // lock is released.
    entries.swap (copy);
    return int (entries.size());
}

} // namespace Kestrovan
