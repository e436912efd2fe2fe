#pragma once

#include "core/StringList.h"

#include <cstdint>
#include <cstdio>
#include <juce_core/juce_core.h>
#include <string>

// Null when the file can't be opened; the caller closes it.
FILE* openFile (const char* path, const char* mode);
FILE* openFile (const std::string& path, const char* mode);
FILE* openFile (const wchar_t* path, const char* mode);
FILE* openFile (const std::wstring& path, const char* mode);
FILE* openFile (const juce::String& path, const juce::String& mode);

// True when it can be opened for reading.
bool fileExists (const char* path);
bool fileExists (const std::string& path);
bool fileExists (const wchar_t* path);
bool fileExists (const std::wstring& path);
bool fileExists (const juce::String& path);

// Append the regular files whose names end and begin as given, in the folder's own order. Hidden names and links are
// skipped. The recursive forms give full paths.
void listFiles (Kestrovan::StringList& list, const std::string& dir, bool fullPath, const std::string& ending,
                const std::string& beginning);
void listFilesW (Kestrovan::WStringList& list, const std::wstring& dir, bool fullPath, const std::wstring& ending,
                 const std::wstring& beginning);
void listFilesRecursive (Kestrovan::StringList& list, const std::string& dir, const std::string& ending,
                         const std::string& beginning);
void listFilesRecursiveW (Kestrovan::WStringList& list, const std::wstring& dir, const std::wstring& ending,
                          const std::wstring& beginning);

// False for devices and pipes, whose reading may never end.
bool isRegularFile (const juce::File& file);
// The file of a name that came from outside the application; none when the name leads out of the folder.
juce::File fileInside (const juce::File& folder, const juce::String& name);

// Valid text, whatever the file holds. The toolkit's loadFileAsString may give invalid text.
juce::String loadText (const juce::File& file);

bool countFileBytes (const char* path, uint64_t& size, bool binaryMode); // the mode has no effect
// 0: equal, -1: a file can't be opened, else the number of the first line that differs.
int compareTextFiles (const char* pathA, const char* pathB);
// As strncpy: no terminator when the text fills the buffer.
char* copyToCharBuffer (const juce::String& text, char* buffer, int size);
