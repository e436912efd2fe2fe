#pragma once

// The settings password is kept as a salted hash that takes a while to compute.
juce::String HashPassword (const juce::String& password); // empty when the system can't
bool IsPasswordHash (const juce::String& stored);

// An older file holds the password itself.
bool CheckPassword (const juce::String& typed, const juce::String& stored);
