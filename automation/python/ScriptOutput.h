#pragma once

// Python's lock is held for all of this.

// While one lives, what Python prints goes to the log. Several scripts may run at a time: the last one ends it.
class ScriptOutput
{
public:
    ScriptOutput();
    ~ScriptOutput();
    ScriptOutput (const ScriptOutput&) = delete;
    ScriptOutput& operator= (const ScriptOutput&) = delete;
};

// Makes the module with the type of the output objects, in each new interpreter. False: it can't be made.
bool addOutputModule();
