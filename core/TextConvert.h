#pragma once

#include "core/Utf8.h"

#include <juce_core/juce_core.h>
#include <string>

// Conversions between UTF-8, wide (UTF-32) and toolkit texts. None fails: what can't be converted becomes '#', and a text
// that runs out of room ends with '~'.

std::wstring toWide (const juce::String& text);
std::string wideToUtf8Direct (const std::wstring& text);
std::string wideToUtf8 (const std::wstring& text, Utf8EncodeFn encode = encodeUtf8Char);
int wideToUtf8Into (const std::wstring& text, std::string& out, Utf8EncodeFn encode = encodeUtf8Char);
// `size` counts the terminator and is at least 2; the result doesn't count it.
int wideToUtf8Buffer (const wchar_t* text, char* buffer, int size, Utf8EncodeFn encode = encodeUtf8Char);

std::wstring utf8ToWide (const std::string& text, Utf8DecodeFn decode = decodeUtf8Char);
int utf8ToWideInto (const std::string& text, std::wstring& out, Utf8DecodeFn decode = decodeUtf8Char);
int utf8ToWideBuffer (const char* text, wchar_t* buffer, int capacity, Utf8DecodeFn decode = decodeUtf8Char);

// Ends at the first NUL or after `length` bytes.
juce::String juceStringFromUtf8 (const char* text, int length, Utf8DecodeFn decode = decodeUtf8Char);
juce::String juceStringFromStdString (const std::string& text, Utf8DecodeFn decode = decodeUtf8Char);
std::string juceStringToStdString (const juce::String& text);
// Cut at size - 1 bytes and always terminated; returns the length of the copy.
int copyJuceStringToBuffer (const juce::String& text, char* buffer, int size);
juce::String reverseUtf8String (const juce::String& text);
