#pragma once

#include <string>
#include <vector>

// Texts are bytes here. White space is ' ' and \t \n \v \f \r. Positions count from 0, -1 means not found.

int strncmpNoCase (const char* a, const char* b, size_t n);
// 0 when equal ignoring case, -1 for different lengths, else 1 + the index of the first difference.
int compareNoCase (const std::string& a, const std::string& b);
int compareNoCaseN (const std::string& a, const std::string& b, size_t n);
bool startsWith (const std::string& text, const std::string& prefix);
bool endsWith (const std::string& text, const std::string& suffix);
bool startsWithW (const std::wstring& text, const std::wstring& prefix);
bool endsWithW (const std::wstring& text, const std::wstring& suffix);
int findString (const std::string& text, const std::string& part, int start);
bool consistsOf (const std::string& text, const std::string& set);

std::string toLowerCopy (const std::string& text);
std::string toUpperCopy (const std::string& text);

int replaceAll (std::string& text, const std::string& from, const std::string& to); // the number of replacements
std::string padLeftCopy (const std::string& text, size_t width, char fill);

void trimLeft (std::string& text);
void trimRight (std::string& text);
void trim (std::string& text);
void trimLeftChar (std::string& text, char c); // either case of c
void trimRightChar (std::string& text, char c);
void trimLeftChars (std::string& text, const std::string& set);
void trimRightChars (std::string& text, const std::string& set);
void trimChars (std::string& text, const std::string& set);
std::string trimRightCopy (const std::string& text);
std::string trimCopy (const std::string& text);
std::string trimRightCharCopy (const std::string& text, char c);

// Appends the pieces, without CR, LF and TAB at their ends, and returns their number.
int splitString (const std::string& text, char delimiter, std::vector<std::string>& out, bool skipEmpty);
int splitStringW (const std::wstring& text, wchar_t delimiter, std::vector<std::wstring>& out, bool skipEmpty);

// Tokenizers over a writable text: the delimiter after the token becomes NUL, the cursor null after the last token.
char* nextToken (char** cursor, const char* delimiters);
// Delimiters between quote characters don't count; the quotes stay in the token.
char* nextTokenQuoted (char** cursor, char delimiter, const char* quotes);

// Lexer steps: each takes what it recognises off the front of the text.
bool consumeChar (std::string& text, char c);
bool consumeQuotedString (std::string& text, std::string& out);
bool consumeIdentifier (std::string& text, std::string& out);

// Writes at the cursor, at most `room` bytes with the terminator, and moves the cursor after the text. Returns the number
// of characters written; negative, with nothing written, when the text doesn't fit.
int appendPrintf (char** cursor, int room, const char* format, ...) __attribute__ ((format (printf, 3, 4)));
