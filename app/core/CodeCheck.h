#pragma once

#include <functional>
#include <memory>
#include <string>

// Looks for the first error of a program on a worker, as a preview does: nothing moves, and its limits end endless loops.
// Message thread.
class CodeCheck
{
public:
    CodeCheck();
    ~CodeCheck();

    // Ends a check that still runs. fromMachine: the program begins at the machine's position. `done` gets the error with its
    // line, or an empty text.
    void Start (const std::string& program, bool fromMachine, std::function<void (const juce::String& error)> done);
    void Abort(); // `done` isn't called any more
    bool IsRunning() const;

private:
    struct Job;
    std::shared_ptr<Job> job;
};
