/*
 * Hashes the settings password with the system's crypt library and checks a typed one by hashing
 * it again with the stored hash as the setting, which carries method and salt.
 */
#include "app/core/Password.h"

#include <crypt.h>

namespace
{
const char* const method = "$y$";
constexpr int longestPassword = 31;

juce::String encrypt (const juce::String& password, const char* setting)
{
    crypt_data data{};
    const char* hash = crypt_r (password.toRawUTF8(), setting, &data);
    return hash != nullptr && hash[0] != '*' ? juce::String (hash) : juce::String();
}
}

juce::String HashPassword (const juce::String& password)
{
    char setting[CRYPT_GENSALT_OUTPUT_SIZE];
    if (crypt_gensalt_rn (method, 0, nullptr, 0, setting, sizeof (setting)) == nullptr)
        return {};
    return encrypt (password, setting);
}

bool IsPasswordHash (const juce::String& stored)
{
    return stored.startsWith (method) && stored.length() > longestPassword;
}

bool CheckPassword (const juce::String& typed, const juce::String& stored)
{
    // A failed hash comes back empty and can't match, for a stored one has more than 31
    // characters. Shorter text is compared as it stands.
    return IsPasswordHash (stored) ? encrypt (typed, stored.toRawUTF8()) == stored : typed == stored;
}
