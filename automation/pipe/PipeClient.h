#pragma once

#include <string>

// Asks the instance that serves the pipe, from a process in which the application doesn't run. The request has its final "\n".
// Empty without an answer. Any thread.
std::string PipeTransact (const std::string& request, bool wantReply);
