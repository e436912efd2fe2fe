// A handwheel pendant in software, for trying the program without one:
//   fake_pendant PROGRAM ARGUMENTS...
// starts the program and reads what the pendant does from its own input, a report a line:
//   X 2 +3      selector at X (-, X, Y, Z, A, B, C), step 2, three counts of the wheel
//   X 2 0 3     the key 3 is held
//   X 2 0 12 3  the function key and 3
// A number and "*" in front repeat the line, 20 ms apart. "display" prints what it shows, "unplug" takes it away.

#include "testsupport/emulation/FakeHid.h"

#include <iostream>
#include <sstream>
#include <thread>

namespace
{
void printDisplay (FakeHid& pendant)
{
    constexpr size_t size = 72, lines[] = {11, 16, 16, 16};
    auto features = pendant.GetFeatures();
    if (features.size() < size)
        return;
    std::string text;
    for (size_t i = features.size() / size * size - size, end = i + size; i < end; ++i)
        if (i % 8 != 0)
            text += char (features[i]);
    size_t at = 3;
    for (const size_t length : lines)
    {
        std::cout << "|" << text.substr (at, length) << "|\n";
        at += length;
    }
    std::cout << std::flush;
}

void report (FakeHid& pendant, const std::string& line)
{
    constexpr uint8_t steps[] = {0, 0x0d, 0x0e, 0x0f, 0x10, 0x1a};
    int times = 1, step = 0, counts = 0, key = 0, second = 0;
    char axis = '-';
    const auto star = line.find ('*');
    if (star != std::string::npos)
        times = std::stoi (line);
    std::istringstream words (star != std::string::npos ? line.substr (star + 1) : line);
    words >> axis >> step >> counts >> key >> second;
    const auto place = std::string ("XYZABC").find (axis);
    const auto selector = uint8_t (place != std::string::npos ? 0x11 + place : 0);
    for (int i = 0; i < times; ++i)
    {
        pendant.Report ({4, 0, uint8_t (key), uint8_t (second), steps[juce::jlimit (0, 5, step)], selector, uint8_t (counts)});
        std::this_thread::sleep_for (std::chrono::milliseconds (20));
    }
}
}

int main (int count, char** arguments)
{
    FakeHid pendant (0x10ce, 0xeb91, FakeHid::WithDisplay);
    if (count > 1 && fork() == 0)
    {
        execvp (arguments[1], arguments + 1);
        std::perror (arguments[1]);
        _exit (1);
    }
    for (std::string line; std::getline (std::cin, line);)
        if (line == "display")
            printDisplay (pendant);
        else if (line == "unplug")
            pendant.Unplug();
        else
            report (pendant, line);
}
