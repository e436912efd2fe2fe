#include "core/NamedValues.h"
#include "core/Units.h"

#include <gtest/gtest.h>

using Kestrovan::NameValueCls;

namespace
{
constexpr double none = std::numeric_limits<double>::quiet_NaN();

// Slots of nine values. It reads the table that asks it, as the machine's state does.
struct Slots : NameValueCls::LookupCls
{
    explicit Slots (NameValueCls& t) : table (t) { table.SetLookup (this, this); }
    double GetValue (int index, int axis) override
    {
        table.GetCount();
        return index * 100.0 + axis;
    }
    bool SetValue (int index, int axis, bool flag, double value) override
    {
        table.GetCount();
        written = {double (index), double (axis), double (flag), value};
        return index != 13;
    }
    NameValueCls& table;
    std::vector<double> written;
};
}

TEST (NamedValues, NamesKeepTheirUnitKindWhateverTheirCase)
{
    NameValueCls table;
    EXPECT_TRUE (std::isnan (table.GetValue ("feed", true, true, -1)));
    table.SetValue ("Feed", false, true, -1, false, 1.0, NameValueCls::UnitLength);
    EXPECT_EQ (table.GetValue ("FEED", true, true, -1), 25.4);
    EXPECT_TRUE (std::isnan (table.GetKeyValue ("Feed", true, true, -1)));
    table.SetValue ("feed", false, true, -1, false, 2.0, NameValueCls::UnitNone, true);
    EXPECT_EQ (table.GetValue (L"feed", true, true, -1), 50.8);
    table.SetValue ("feed", true, true, -1, false, 2.0);
    EXPECT_TRUE (table.Find ("feed")->persistent);
    EXPECT_EQ (table.GetCount(), 1u);
}

TEST (NamedValues, ConvertsByUnitKindAndAxis)
{
    const struct
    {
        int unitKind, axis;
        double factor; // from storage to inches and radians
    } cases[] = {{0, 0, 1},        {1, -1, 1 / 25.4}, {2, -1, 25.4}, {3, -1, pi / 180}, {4, -1, 180 / pi}, {5, 0, 1 / 25.4},
                 {5, 8, 1 / 25.4}, {5, 3, pi / 180},  {5, -1, 1},    {6, 7, 25.4},      {6, 5, 180 / pi},  {6, 9, 1}};
    for (const auto& c : cases)
    {
        NameValueCls table;
        table.SetValue ("a", true, true, c.axis, false, 10.0, c.unitKind);
        EXPECT_NEAR (table.GetValue ("a", false, false, c.axis), 10.0 * c.factor, 1e-12) << c.unitKind << " " << c.axis;
        table.SetValue ("a", false, false, c.axis, false, 10.0 * c.factor);
        EXPECT_NEAR (table.GetValue ("a", true, true, c.axis), 10.0, 1e-12) << c.unitKind << " " << c.axis;
    }
}

TEST (NamedValues, BoundNamesReachTheProviderWithoutTheLock)
{
    NameValueCls table;
    EXPECT_FALSE (table.Register ("x", 0, 0));
    EXPECT_TRUE (table.Register ("_Work_Axis", 7, NameValueCls::UnitByAxis));
    EXPECT_FALSE (table.Register ("_work_axis", 8, 0));
    EXPECT_TRUE (std::isnan (table.GetValue ("_work_axis", true, true, 2)));
    EXPECT_FALSE (table.SetValue ("_work_axis", true, true, 2, true, 1));

    Slots slots (table);
    EXPECT_EQ (table.GetValue ("_work_axis", true, true, 2), 702.0);
    EXPECT_TRUE (table.SetValue ("_work_axis", false, true, 2, true, 2));
    EXPECT_EQ (slots.written, (std::vector<double>{7, 2, 1, 50.8}));
    table.Register ("readonly", 13, 0);
    EXPECT_FALSE (table.SetValue ("readonly", true, true, -1, false, 2));
}

TEST (NamedValues, ElementsOfIndexedNames)
{
    NameValueCls table;
    Slots slots (table);
    table.Register ("w", 1, 0);
    table.SetValue ("n", true, true, -1, false, 3.4);
    const struct
    {
        const char* text;
        double value;
    } cases[] = {{"W|2", 102},    {"w|2.5", 103}, {"w|N", 103}, {"w|#", 99},    {"w", 99},     {"w|1e20", 99},
                 {"a|b|c", none}, {"w|", none},   {"|3", none}, {"w|none", 99}, {"w||4|", 104}};
    for (const auto& c : cases)
    {
        const double value = table.GetIndexedValue (c.text, true, true);
        EXPECT_TRUE (value == c.value || (std::isnan (value) && std::isnan (c.value))) << c.text << " gave " << value;
        slots.written.clear();
        EXPECT_EQ (table.SetIndexedValue (c.text, true, true, -1, false, 5), ! std::isnan (c.value)) << c.text;
        EXPECT_EQ (slots.written.empty(), std::isnan (c.value)) << c.text;
    }
    table.SetIndexedValue ("w", true, true, 6, false, 5);
    EXPECT_EQ (slots.written[1], 6.0);
}

TEST (NamedValues, TextInNumberedEntries)
{
    NameValueCls table;
    const auto set = [&] (const char* name, double value) { table.SetValue (name, true, true, -1, false, value); };
    set ("100", 3);
    set ("101", 72);
    set ("102", 105);
    EXPECT_EQ (table.GetText (100), "Hi");
    set ("100", 600);
    EXPECT_EQ (table.GetText (100), "");
    EXPECT_EQ (table.GetText (0), "");
}

TEST (NamedValues, CopiesAndWalks)
{
    NameValueCls table, copy;
    table.SetValue ("b", true, true, -1, false, 2, NameValueCls::UnitLength, true);
    table.SetValue ("a", true, true, -1, false, 1);
    copy.SetValue ("old", true, true, -1, false, 1);
    EXPECT_EQ (copy.CopyFrom (nullptr), 0);
    EXPECT_EQ (copy.CopyFrom (&table), 2);
    EXPECT_EQ (copy.CopyFrom (&copy), 2);

    std::string key, keys;
    const NameValueCls::Entry* entry;
    for (auto cursor = copy.First(); copy.Next (cursor, entry, key);)
    {
        keys += key;
        copy.Remove (key); // the walk goes on over what was there
        EXPECT_EQ (entry->persistent, key == "b");
    }
    EXPECT_EQ (keys, "ab");
    EXPECT_EQ (copy.GetCount(), 0u);
}

TEST (NamedValues, ThreadsShareTheTable)
{
    NameValueCls table;
    std::atomic<bool> stop{false};
    std::thread reader (
        [&]
        {
            NameValueCls other;
            while (! stop)
            {
                table.GetValue ("1", true, true, -1);
                other.CopyFrom (&table);
            }
        });
    for (int i = 0; i < 3000; ++i)
        table.SetValue (std::to_string (i), true, true, -1, false, i);
    table.Clear();
    stop = true;
    reader.join();
    EXPECT_EQ (table.GetCount(), 0u);
}
