/*
 * Moves settings between a SettingsStruct in memory and a set of named properties, driven by the
 * rows of SettingsTable(). A row knows the offset, kind, range and defaults of its field, and
 * numbers of whatever stored type travel as double. Loading fills the fields row by row, then
 * resets the session values, then works out the derived ones; this order matters because the later
 * steps read what the earlier ones wrote. Edited copies come back through TakeOverChanges, which
 * merges differences instead of copying the whole record.
 */
#include "settings/SettingsTable.h"

namespace
{
// The offset counts bytes, hence the char pointer; element then counts in units of T. T must be
// the field's real type, which callers ensure by switching on row.kind.
template <typename T>
T& fieldAt (SettingsStruct& settings, const SettingRow& row, int element)
{
    return reinterpret_cast<T*> (reinterpret_cast<char*> (&settings) + row.offset)[element];
}

template <typename T>
const T& fieldAt (const SettingsStruct& settings, const SettingRow& row, int element)
{
    return fieldAt<T> (const_cast<SettingsStruct&> (settings), row, element);
}

// Writes without a range check; limiting is left to SettingRow::Set. Int and Bool both live in an
// int and are rounded, so 2.6 is stored as 3.
void setNumber (SettingsStruct& settings, const SettingRow& row, int element, double value)
{
    switch (row.kind)
    {
        case SettingKind::Int:
        case SettingKind::Bool: fieldAt<int> (settings, row, element) = static_cast<int> (std::round (value)); break;
        case SettingKind::Flag: fieldAt<bool> (settings, row, element) = value != 0; break;
        case SettingKind::Double: fieldAt<double> (settings, row, element) = value; break;
        case SettingKind::Float: fieldAt<float> (settings, row, element) = static_cast<float> (value); break;
        case SettingKind::Colour: fieldAt<uint32_t> (settings, row, element) = static_cast<uint32_t> (value); break;
        case SettingKind::Text: break;
    }
}

double parseNumber (const SettingRow& row, const juce::String& text)
{
    switch (row.kind)
    {
        case SettingKind::Int: return text.getIntValue();
        case SettingKind::Bool:
        case SettingKind::Flag: return text.getIntValue() > 0 ? 1 : 0;
        // The unsigned cast keeps colours with the top bit set positive: ff000000 becomes
        // 4278190080, not a negative number that the range limits would distort.
        case SettingKind::Colour: return static_cast<uint32_t> (text.getHexValue32());
        default: return text.getDoubleValue();
    }
}

// capacity counts characters including the closing zero, while copyToUTF32 wants bytes. With
// capacity 8, a text of 10 characters keeps 7 and the zero goes into target[7].
void copyText (wchar_t* target, int capacity, const juce::String& text)
{
    const auto length = std::min (text.length(), capacity - 1);
    text.substring (0, length).copyToUTF32 (reinterpret_cast<juce::CharPointer_UTF32::CharType*> (target),
                                            sizeof (wchar_t) * static_cast<size_t> (capacity));
    target[length] = 0;
}

// What the file can't change: it begins anew with every load.
void startValues (SettingsStruct& settings)
{
    // Runs after the rows are filled, since the jog values are copied from their Def fields and
    // the backlash test reads the loaded axes.
    settings.passwordGiven = 0;
    settings.positionShowsABC = settings.positionShowsUVW = 0;
    settings.cycleTime = 0.001;
    settings.motionEngineBuffer = 32768;
    settings.jogContinuousStep = 0;
    settings.jogSpeed = settings.jogSpeedDef;
    settings.jogStep = settings.jogStepDef;
    settings.jogRound = settings.jogRoundDef;

    const auto& backlash = settings.motorBacklash;
    if (std::none_of (std::begin (backlash), std::end (backlash), [] (double value) { return value > 0; }))
        settings.motorBacklashType = BacklashDisabled;
    settings.UpdateDerived();
}
}

juce::String SettingRow::Key (int element) const
{
    // A plain field has elements 0 and uses the bare key. An array, even of one element, appends
    // the index, so element 2 of "abc" is stored as "abc2".
    return elements > 0 ? juce::String (key) + juce::String (element) : juce::String (key);
}

double SettingRow::Default (int element) const
{
    // The last default serves all further elements: with defaults {1, 2}, element 5 gets 2. The
    // list must not be empty, or size() - 1 would wrap around.
    return defaults[std::min (static_cast<size_t> (element), defaults.size() - 1)];
}

SettingRow SettingRow::With (SettingUse newUse) const
{
    auto row = *this;
    row.use = newUse;
    return row;
}

double SettingRow::Get (const SettingsStruct& settings, int element) const
{
    switch (kind)
    {
        case SettingKind::Int:
        case SettingKind::Bool: return fieldAt<int> (settings, *this, element);
        case SettingKind::Flag: return fieldAt<bool> (settings, *this, element);
        case SettingKind::Double: return fieldAt<double> (settings, *this, element);
        case SettingKind::Float: return static_cast<double> (fieldAt<float> (settings, *this, element));
        case SettingKind::Colour: return fieldAt<uint32_t> (settings, *this, element);
        case SettingKind::Text: break;
    }
    return 0;
}

void SettingRow::Set (SettingsStruct& settings, int element, double value) const
{
    // NaN slips through both comparisons unchanged, which is why Load replaces it before calling
    // here.
    setNumber (settings, *this, element, std::min (std::max (value, low), high));
}

juce::String SettingRow::GetText (const SettingsStruct& settings) const
{
    return juce::String (&fieldAt<wchar_t> (settings, *this, 0));
}

void SettingRow::SetText (SettingsStruct& settings, const juce::String& newText) const
{
    copyText (&fieldAt<wchar_t> (settings, *this, 0), capacity, newText);
}

// Defaults go in through setNumber, so unlike loaded values they aren't limited to low and high.
void SettingRow::SetDefault (SettingsStruct& settings) const
{
    if (kind == SettingKind::Text)
        SetText (settings, juce::String (text));
    else
        for (int element = 0; element < std::max (elements, 1); ++element)
            setNumber (settings, *this, element, Default (element));
}

void SettingRow::Load (const juce::PropertySet& properties, SettingsStruct& settings) const
{
    if (use == SettingUse::SaveOnly)
        return;
    if (kind == SettingKind::Text)
    {
        SetText (settings, properties.getValue (key, juce::String (text)));
        return;
    }
    for (int element = 0; element < std::max (elements, 1); ++element)
    {
        const auto name = Key (element);
        // A missing key gives the default, not the value the record held before.
        auto value = properties.containsKey (name) ? parseNumber (*this, properties.getValue (name)) : Default (element);
        // Infinity also falls back to the default here, rather than being limited to the end of
        // the range.
        if (! std::isfinite (value))
            value = Default (element);
        Set (settings, element, value);
    }
}

void SettingRow::Save (const SettingsStruct& settings, juce::PropertySet& properties) const
{
    if (use == SettingUse::LoadOnly)
        return;
    if (kind == SettingKind::Text)
    {
        properties.setValue (key, GetText (settings));
        return;
    }
    for (int element = 0; element < std::max (elements, 1); ++element)
    {
        auto value = Get (settings, element);
        if (! std::isfinite (value))
            value = Default (element);
        if (kind == SettingKind::Colour)
            properties.setValue (Key (element),
                                 "0x" + juce::String::toHexString (static_cast<int> (static_cast<uint32_t> (value))));
        else if (kind == SettingKind::Double || kind == SettingKind::Float)
            properties.setValue (Key (element), value);
        else
            properties.setValue (Key (element), static_cast<int> (value));
    }
}

SettingsStruct::SettingsStruct()
{
    // Clears fields that no row covers. It has to come first, as it would wipe anything set
    // earlier, and it allows only members that may be overwritten bytewise.
    std::memset (static_cast<void*> (this), 0, sizeof (*this));
    for (const auto& row : SettingsTable())
        row.SetDefault (*this);
    motionKinematicsId = 1;
    startValues (*this);
}

SettingsStruct& Settings()
{
    static SettingsStruct settings;
    return settings;
}

// True if the step is at most one motor step after rounding, or if its speed can be braked within
// shortWay, by v² <= 2·s·a. With a deceleration of 100 the bound is 40: at a cycle time of 0.001,
// a step of 0.006 gives 36 and passes, 0.007 gives 49 and passes only as a single motor step.
bool SettingsStruct::CanStartWith (int axis, double step) const
{
    constexpr double shortWay = 0.2;
    const double speed = step / cycleTime;
    return std::abs (std::lround (step * motorStepsPerUnit[axis])) <= 1 ||
           speed * speed <= 2.0 * shortWay * motorMaxDeceleration[axis];
}

void SettingsStruct::UpdateDerived()
{
    uiOutlineRadiusSmall = std::min (uiOutlineRadius, 6.0f);
    uiMenuDlgSize = std::min (uiMenuSize - 4, 32);

    // The engine takes up backlash in whole steps, and not more than fit into 16 bits.
    constexpr double mostSteps = 32000;
    for (int axis = 0; axis < 9; ++axis)
    {
        motorBacklash[axis] = std::min (motorBacklash[axis], mostSteps / motorStepsPerUnit[axis]);
        // Rounded to whole steps and turned back into units: 0.0112 at 400 steps per unit is 4.48
        // steps, so 4 steps or 0.01. Steps per unit must not be zero.
        motorBacklashRounded[axis] = std::round (motorBacklash[axis] * motorStepsPerUnit[axis]) / motorStepsPerUnit[axis];
    }

    // Half speed at the reading that stands in jogPotCenter, none at the highest one.
    const auto centre = std::min (jogPotCenter, 1022);
    const auto steps = 1023.0 / centre;
    jogPotCenterR1 = 2 * std::log (steps - 1);
    jogPotCenterR0 = centre / (steps - 2);
}

void LoadSettingsRecord (const juce::PropertySet& properties, SettingsStruct& settings)
{
    for (const auto& row : SettingsTable())
        row.Load (properties, settings);

    // Without a stored value the rapid height follows the loaded safe height instead of its row's
    // default, so this waits until the rows are through.
    if (! properties.containsKey ("tooloffRapidHeight"))
        settings.tooloffRapidHeight = settings.tooloffSafeHeight;
    ++settings.cnt;
    startValues (settings);
}

void SaveSettingsRecord (const SettingsStruct& settings, juce::PropertySet& properties)
{
    for (const auto& row : SettingsTable())
        row.Save (settings, properties);
}

// Merges by comparing edited with opened, so changes made to settings in the meantime survive. If
// opened and edited both hold 5 and settings holds 7, the 7 stays; if edited holds 6, settings
// gets 6.
void TakeOverChanges (const SettingsStruct& opened, const SettingsStruct& edited, SettingsStruct& settings)
{
    for (const auto& row : SettingsTable())
        if (row.kind == SettingKind::Text)
        {
            if (row.GetText (edited) != row.GetText (opened))
                row.SetText (settings, row.GetText (edited));
        }
        else
            for (int element = 0; element < std::max (row.elements, 1); ++element)
                if (const double value = row.Get (edited, element); value != row.Get (opened, element))
                    row.Set (settings, element, value);

    if (edited.motionKinematicsId != opened.motionKinematicsId) // no row has it
        settings.motionKinematicsId = edited.motionKinematicsId;

    // What is in use follows a new default.
    if (edited.jogSpeedDef != opened.jogSpeedDef)
        settings.jogSpeed = settings.jogSpeedDef;
    if (edited.jogStepDef != opened.jogStepDef)
        settings.jogStep = settings.jogStepDef;
    if (edited.jogRoundDef != opened.jogRoundDef)
        settings.jogRound = settings.jogRoundDef;
    // A new password clears passwordGiven; otherwise it keeps its state, as startValues isn't
    // called here.
    if (juce::String (edited.password) != juce::String (opened.password))
        settings.passwordGiven = 0;

    // The limits come from the merged settings, so a narrowed range pulls in the current override
    // at once: 150 with a new maximum of 120 becomes 120.
    const auto limit = [] (double& value, double lowest, double highest)
    { value = std::max (lowest, std::min (value, highest)); };
    limit (settings.speedFeedOverride, settings.uiSpeedOverrideFeedMin, settings.uiSpeedOverrideFeedMax);
    limit (settings.speedTraverseOverride, settings.uiSpeedOverrideTraverseMin, settings.uiSpeedOverrideTraverseMax);
    limit (settings.speedSpindleOverride, settings.uiSpindleOverrideMin, settings.uiSpindleOverrideMax);
    // Comes last because the merge may have changed the backlash, steps per unit or pot centre it
    // calculates from.
    settings.UpdateDerived();
}
