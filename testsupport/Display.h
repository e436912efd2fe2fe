#pragma once

#include <sys/types.h>

// A virtual display for tests that open windows. Create it before the toolkit's GUI is initialised.
class TestDisplay
{
public:
    explicit TestDisplay (int width = 1600, int height = 1000);
    ~TestDisplay() { End(); }
    TestDisplay (const TestDisplay&) = delete;
    TestDisplay& operator= (const TestDisplay&) = delete;

    static void Resize (int width, int height); // at most to the size that it began with
    void End();                                 // before its time: those who use it lose their connection

private:
    pid_t server = -1;
};
