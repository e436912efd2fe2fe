#pragma once

#include <functional>
#include <memory>
#include <string>

// Message thread. Interprets a program on a worker to find its first error. Nothing moves, and endless loops are ended.
class CodeCheck
{
public:
    CodeCheck();
    ~CodeCheck();

    // Ends a check that still runs. fromMachine: as in ProgramCheck. `done` gets the error with its line, or an empty text.
    void Start (const std::string& program, bool fromMachine, std::function<void (const juce::String& error)> done);
    void Abort(); // `done` isn't called any more
    bool IsRunning() const;

private:
    struct Job;
    std::shared_ptr<Job> job;
};
