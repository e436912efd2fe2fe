#pragma once

#include <string>

// Seconds since a process or thread was started, a tick more at the most; 0 when nobody here knows it. By its name in "/proc".
double getTaskAge (const std::string& task);
