#pragma once

#include <string>

// Asks the instance that serves the pipe, from a process in which the application doesn't run. Any thread. Without an answer the
// result is 0, NaN or an empty text.

std::string PipeTransact (const std::string& request, bool wantReply); // with its final "\n"

int PipeGetInt (const std::string& word, bool wantReply);
int PipeGetIntArg (const std::string& word, const std::string& text, bool wantReply);
int PipeGetIntArgW (const std::string& word, const std::wstring& text, bool wantReply);
double PipeGetDouble (const std::string& word, bool wantReply);
double PipeGetDoubleArg (const std::string& word, const std::string& text, bool wantReply);
double PipeGetDoubleArgW (const std::string& word, const std::wstring& text, bool wantReply);
std::string PipeGetTextArg (const std::string& word, const std::string& text, bool wantReply);
std::string PipeGetTextArgW (const std::string& word, const std::wstring& text, bool wantReply);
std::string PipeGetTextInt (const std::string& word, int number, bool wantReply);
std::string PipeGetTextDouble (const std::string& word, double number, bool wantReply);
