#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

namespace Kestrovan
{

/**
    Named numbers, whatever the case of their names, held in millimetres and degrees. An entry holds its value itself or is
    bound to a numbered slot of a provider.

    Any thread may use the table. Its mutex covers look-up, insertion and iteration only and is never held while a provider
    runs, so a provider may use the table itself.
*/
class NameValueCls
{
public:
    enum UnitKind
    {
        UnitNone = 0,
        UnitLength = 1,
        UnitPerLength = 2,
        UnitAngle = 3,
        UnitPerAngle = 4,
        UnitByAxis = 5,   // length or angle
        UnitPerByAxis = 6 // per length or per angle
    };

    /** Gives and takes the values of bound entries, in millimetres and degrees. */
    class LookupCls
    {
    public:
        virtual ~LookupCls() = default;
        virtual double GetValue (int index, int axis) = 0;
        /** The flag is what the table's caller passed. False: refused. */
        virtual bool SetValue (int index, int axis, bool flag, double value) = 0;
    };

    struct Entry
    {
        double value;         // NaN: unset
        int32_t bindingIndex; // 0: the value is held here
        int32_t unitKind;
        bool persistent; // kept in the parameter file
    };

    /** A walk over the entries as they were when it began. */
    class Cursor
    {
        friend class NameValueCls;
        std::vector<std::pair<std::string, Entry>> items;
        size_t next = 0;
    };

    NameValueCls() = default;
    NameValueCls (const NameValueCls&) = delete;
    NameValueCls& operator= (const NameValueCls&) = delete;
    virtual ~NameValueCls() = default;

    /** Set before other threads use the table. */
    void SetLookup (LookupCls* read, LookupCls* write);
    LookupCls* GetReadLookup() const { return readLookup; }
    LookupCls* GetWriteLookup() const { return writeLookup; }

    /** Adds a bound entry; false for index 0 and for a name that exists. */
    bool Register (const std::string& name, int index, int unitKind);

    // Operations with Key in their name take a name that is lower case already. metric false: the caller works in inches;
    // degrees false: in radians; axis: an axis index or -1.

    double GetValue (const std::string& name, bool metric, bool degrees, int axis) const;
    double GetValue (const std::wstring& name, bool metric, bool degrees, int axis) const;
    double GetKeyValue (const std::string& key, bool metric, bool degrees, int axis) const;
    double GetEntryValue (const Entry* entry, bool metric, bool degrees, int axis) const;

    /** Creates the entry when it is missing; only then unitKind counts. */
    bool SetValue (const std::string& name, bool metric, bool degrees, int axis, bool flag, double value, int unitKind = UnitNone,
                   bool persistent = false);
    bool SetValue (const std::wstring& name, bool metric, bool degrees, int axis, bool flag, double value,
                   int unitKind = UnitNone, bool persistent = false);
    bool SetKeyValue (const std::string& key, bool metric, bool degrees, int axis, bool flag, double value,
                      int unitKind = UnitNone, bool persistent = false);

    /** The text is name or name|element, the element a number or the name of an entry that holds it. */
    double GetIndexedValue (const std::string& text, bool metric, bool degrees) const;
    double GetIndexedValue (const std::wstring& text, bool metric, bool degrees) const;
    bool SetIndexedValue (const std::string& text, bool metric, bool degrees, int axis, bool flag, double value,
                          int unitKind = UnitNone, bool persistent = false);
    bool SetIndexedValue (const std::wstring& text, bool metric, bool degrees, int axis, bool flag, double value,
                          int unitKind = UnitNone, bool persistent = false);

    /** A text kept as character codes in numbered entries: its length in entry n, the codes after it. */
    std::string GetText (int n) const;

    /** Copies of the entry. */
    std::optional<Entry> Find (const std::string& name) const;
    std::optional<Entry> FindKey (const std::string& key) const;
    bool Contains (const std::string& name) const { return Find (name).has_value(); }
    bool ContainsKey (const std::string& key) const { return FindKey (key).has_value(); }

    bool Remove (const std::string& name);
    bool RemoveKey (const std::string& key);
    void Clear();
    size_t GetCount() const;

    Cursor First() const;
    /** The entry lives as long as the cursor. */
    bool Next (Cursor& cursor, const Entry*& entry, std::string& key) const;

    /** Takes over all entries of the other table instead of its own, but not its lookups. Null changes nothing. */
    int CopyFrom (const NameValueCls* other);

private:
    /** Takes the element off the name; false when there isn't exactly one. */
    bool SplitIndexedName (std::string& key, int& axis, bool metric, bool degrees) const;

    mutable std::mutex mutex; // guards entries
    std::unordered_map<std::string, Entry> entries;
    LookupCls* readLookup = nullptr;
    LookupCls* writeLookup = nullptr;
};

} // namespace Kestrovan
