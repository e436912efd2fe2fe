#pragma once

#include "expr/Value.h"

#include <string>
#include <vector>

namespace Kestrovan
{
namespace ExpressionUtils
{

class ExprServices;

/** Reads a text statement by statement. Only the first error of a statement is kept. */
struct ParseState
{
    ParseState (std::string text, void* functionContext) : input (std::move (text)), context (functionContext) {}

    bool AtEnd() const { return position >= input.size(); }

    std::string input;
    size_t position = 0;
    std::string error;
    /** Handed to every function term. */
    void* context;
    int nesting = 0;
    /** Some function in what has been read so far may wait, or move the machine. */
    bool waits = false;
    bool moves = false;
    std::vector<TermRef> calls; // of functions
};

/** The next statement up to and including its ";". An empty one gives the number 0. On failure there is no term and the
    statement text is the whole rest of the input. The statement failed whenever there is an error text. */
TermRef ParseStatement (ParseState& state, std::string& statementText, std::string& errorText);

/** The text consists of calls that stop the machine, or release it, at once: nothing in it has to be computed or waited for. */
bool OnlyStops (const std::string& text, ExprServices& services);

} // namespace ExpressionUtils
} // namespace Kestrovan
