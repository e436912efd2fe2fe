/*
 * Makes readable text of a stored shortcut and packs a pressed key into the same number. Both use
 * one bit layout, so what keyOf returns can go straight into keyPressToText. The table of key
 * names is built on first use and shared by later calls.
 */
#include "app/commands/KeyText.h"

namespace
{
// The static is initialised once, even with several threads, and the returned reference stays
// valid until the program ends.
const std::map<int, juce::String>& namedKeys()
{
    static const auto names = []
    {
        // clang-format off
        using K = juce::KeyPress;
        std::map<int, juce::String> keys {
            {K::spaceKey, "Space"},         {K::returnKey, "Return"},           {K::escapeKey, "Escape"},
            {K::backspaceKey, "Backspace"}, {K::leftKey, "Left"},               {K::rightKey, "Right"},
            {K::upKey, "Up"},               {K::downKey, "Down"},               {K::pageUpKey, "PageUp"},
            {K::pageDownKey, "PageDown"},   {K::homeKey, "Home"},               {K::endKey, "End"},
            {K::insertKey, "Insert"},       {K::deleteKey, "Delete"},           {K::tabKey, "Tab"},
            {K::playKey, "Play"},           {K::stopKey, "Stop"},               {K::fastForwardKey, "FastForward"},
            {K::rewindKey, "Rewind"},       {K::numberPadAdd, "NUM+"},          {K::numberPadSubtract, "NUM-"},
            {K::numberPadMultiply, "NUM*"}, {K::numberPadDivide, "NUM/"},       {K::numberPadDecimalPoint, "NUM."},
            {K::numberPadSeparator, "NUMseparator"}, {K::numberPadDelete, "NUMdelete"},
            // Letters of a local keyboard layout
            {263, juce::String::fromUTF8 ("Ć")}, {269, juce::String::fromUTF8 ("Č")}, {273, juce::String::fromUTF8 ("Đ")},
            {353, juce::String::fromUTF8 ("Š")}, {382, juce::String::fromUTF8 ("Ž")}};
        // clang-format on
        const int functionKeys[] = {K::F1Key,  K::F2Key,  K::F3Key,  K::F4Key,  K::F5Key,  K::F6Key,  K::F7Key,
                                    K::F8Key,  K::F9Key,  K::F10Key, K::F11Key, K::F12Key, K::F13Key, K::F14Key,
                                    K::F15Key, K::F16Key, K::F17Key, K::F18Key, K::F19Key, K::F20Key, K::F21Key,
                                    K::F22Key, K::F23Key, K::F24Key, K::F25Key, K::F26Key, K::F27Key, K::F28Key,
                                    K::F29Key, K::F30Key, K::F31Key, K::F32Key, K::F33Key, K::F34Key, K::F35Key};
        for (int i = 0; i < 35; ++i)
            keys.emplace (functionKeys[i], "F" + juce::String (i + 1));
        const int digits[] = {K::numberPad0, K::numberPad1, K::numberPad2, K::numberPad3, K::numberPad4,
                              K::numberPad5, K::numberPad6, K::numberPad7, K::numberPad8, K::numberPad9};
        for (int i = 0; i < 10; ++i)
            keys.emplace (digits[i], "NUM" + juce::String (i));
        return keys;
    }();
    return names;
}
}

juce::String keyPressToText (uint64_t shortcut)
{
    if (shortcut == 0)
        return {};
    // Ctrl+A is 2 << 32 | 65 = 8589934657: the lower half gives 65, the upper half 2.
    const int code = int (uint32_t (shortcut)), modifiers = int (shortcut >> 32);
    // Comes before the prefixes, so a slash is shown without its modifiers.
    if (code == '/')
        return "/";

    juce::String text;
    const char* const prefixes[] = {"Shift+", "Ctrl+", "Alt+", "Cmd+"};
    // The order of the prefixes has to match the modifier bits 1, 2, 4 and 8. Higher flags, such
    // as JUCE's mouse buttons, add nothing.
    for (int i = 0; i < 4; ++i)
        if ((modifiers & (1 << i)) != 0)
            text << prefixes[i];

    // Codes in this range are shown as their character, in capitals: 97 gives "A". Space is 32 and
    // so takes its name from the table.
    if (code >= 33 && code <= 175)
        return text + juce::String::charToString (juce::CharacterFunctions::toUpperCase (juce::juce_wchar (code)));
    const auto named = namedKeys().find (code);
    // A code without a name is shown in hexadecimal: 0x1234 gives "#1234".
    return text + (named != namedKeys().end() ? named->second : "#" + juce::String::toHexString (code));
}

uint64_t keyOf (const juce::KeyPress& key)
{
    // The cast to uint32_t keeps a negative key code from spreading its sign into the modifier
    // half.
    return uint64_t (uint32_t (key.getModifiers().getRawFlags())) << 32 | uint32_t (key.getKeyCode());
}
