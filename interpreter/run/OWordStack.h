#pragma once

#include <memory>
#include <string>
#include <vector>

namespace Interpreter
{

// The kinds from If on are blocks within a program, which a GOTO may leave.
enum class OWordKind
{
    None,
    Number, // an O-number alone marks the start of a numbered subprogram
    Sub,
    Return,
    EndSub,
    Call,
    SubprogramCall, // M98 and G65
    Exec,
    ShapesLoadCall, // G6.2
    If,
    ElseIf,
    Else,
    EndIf,
    Do,
    While,
    EndWhile,
    Repeat,
    EndRepeat,
    Break,
    Continue
};

struct OWordBlock
{
    std::string name;
    OWordKind kind;
    int line;                     // the line that opened the block; of a call: the first line of the called program
    int count = 0;                // repetitions made so far
    bool done = false;            // a branch has run; a loop ends at its closing line
    int remaining = 0;            // repetitions still to run
    bool returning = false;       // a return ran inside this sub
    bool afterProgramEnd = false; // the program called after the main program's end
};

// Open blocks of all call frames, the innermost last; call blocks stand between those of the caller and the called.
class OWordStackCls
{
public:
    OWordBlock* Push (const std::string& name, OWordKind kind, int line);
    OWordBlock* GetTop();
    OWordBlock* Find (const std::string& name);
    OWordBlock* FindKind (OWordKind kind);
    OWordBlock* Get (int index);
    bool Pop();
    bool RemoveAt (int index);
    void Clear() { blocks.clear(); }
    int GetCount() const { return (int) blocks.size(); }

private:
    std::vector<std::unique_ptr<OWordBlock>> blocks;
};

} // namespace Interpreter
