#include "core/TaskAge.h"

#include "core/Clock.h"

#include <fstream>
#include <sstream>
#include <unistd.h>

double getTaskAge (const std::string& task)
{
    constexpr int fieldsBetween = 19; // the state and others follow the name, which may hold anything
    std::ifstream file ("/proc/" + task + "/stat");
    std::string text;
    if (! std::getline (file, text))
        return 0.0;
    std::istringstream fields (text.substr (text.rfind (')') + 1));
    for (int i = 0; i < fieldsBetween; ++i)
        fields >> text;
    double ticks = 0.0;
    fields >> ticks;
    return Clock::MillisecondsWithSleep() / 1000.0 - ticks / double (sysconf (_SC_CLK_TCK));
}
