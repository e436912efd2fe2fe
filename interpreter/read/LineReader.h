#pragma once

#include "core/StringList.h"
#include "interpreter/read/Context.h"
#include "interpreter/read/ErrorList.h"
#include "interpreter/read/InterpOptions.h"
#include "interpreter/read/InterpServices.h"
#include "interpreter/read/LineList.h"
#include "interpreter/read/LineWords.h"
#include "interpreter/state/ModalState.h"

#include <string>
#include <unordered_map>
#include <vector>

namespace Kestrovan
{
namespace ExpressionUtils
{
class Callback;
}
} // namespace Kestrovan

namespace Interpreter
{

class InterpreterCmdCls;
class MachinePlacesCls;

/** What reading knows of a run: the line, and where its parameters stand. */
struct ReadRecord
{
    char text[maxLineLength + 1] = {};
    int textLength = 0;
    int lineIndex = -1; // in the text of the frame at lineDepth; given with every error
    int lineDepth = 0;  // of the frame that the line belongs to, the main program's is 0
    int position = 0;
    int itemCount = 0; // words, comments and other items read in this line

    LineWordsStruct words;
    Kestrovan::StringList bracketComments;
    Kestrovan::StringList lineComments; // ';', '/' and '//'; nothing uses them
    Kestrovan::StringList scriptLines;  // collected from '!' lines; nothing uses them
    bool scriptBlockEnded = false;
    int programState = 0; // 0 before the opening '%', 1 in the program, 2 in a script block

    ContextCls frames;
    ModalStateCls* modalState = nullptr; // what the lines work on: realModalState while live, else a copy
    ModalStateCls* realModalState = nullptr;
    InterpreterCmdCls* commandConsumer = nullptr; // null: nothing goes out
    bool live = false; // from the start line on: the lines work on the real state with the consumers attached
    std::unordered_map<std::string, double> readVariables; // of the expression language, set by lines that send no commands

private:
    friend class LineReaderCls;

    bool ifTrue = false;
    int exponentStart = -1;   // of a number in this line that goes on like 1.5E-05
    int textReplacements = 0; // made in this line by named texts
};

/**
    Reads a line: its text becomes numbers, parameters, comments and the set of words. It sends nothing and moves nothing:
    LineExecCls carries the words out, LineParseCls chooses the lines.

    The functions that read begin at `position` and move it past what they used. Every operation returns 0, or 1 after an error
    was recorded, unless it says otherwise. The one that finds an error reports it with Fail; those that pass it on add their
    name with Trace.
*/
class LineReaderCls : public ReadRecord
{
public:
    LineReaderCls (ErrorListCls& errorList, InterpServices& application) : errors (errorList), services (application) {}

    // What the caller sets
    LineListCls* program = nullptr;
    InterpOptions options;
    MachinePlacesCls* machinePlaces = nullptr; // is told of the parameters that a program uses, while it loads

    std::string GetFileName() const;
    LineListCls* GetLineList() const;
    /** Commands reach the machine: what is written must be a number. */
    bool FeedsMachine() const { return commandConsumer != nullptr && live; }

    int Fail (const char* method, const char* format, ...) __attribute__ ((format (printf, 3, 4)));
    int Trace (const char* method);

    // ---- What the functions of expressions use, too (Functions.cpp) ----

    int ReadHex (int& value);
    int ReadBin (int& value);
    int ReadExpr (double& value);
    int ReadParameter (double& value, int& elementIndex, int& displayForm, bool mustExist, bool mayLackValue = false);
    /** Parameters below 1000 belong to the call frame, the others to the modal state. One that is not set reads as `unset`. */
    double GetNumberedParameter (int number, double unset = 0.0);
    void SetNumberedParameter (int number, double value);

protected:
    void ClearLine();
    /** Loads the text of an earlier line again: errors name that line from here on. */
    void FetchAgain (int line);

    // ---- Words (Words.cpp), and whether they go together (WordChecks.cpp) ----

    /** What begins with this character: a word, a comment, a parameter that is set, or an expression. */
    int ReadWordOrComment (char c);
    int CheckLine();

    /** Call argument 1 to 26 as the line gives it, NaN when absent. */
    double GetArgument (int n) const;
    void SetArgument (int n, double value);
    /** Drops the listed words; '*' stands for all axis words. The number of words that were there. */
    int ClearLetters (const char* letters);
    static bool GCodeUsesLetter (int codeTimesTen, char letter);

    // ---- Numbers and expressions (Numbers.cpp, Expressions.cpp, Functions.cpp) ----

    int ReadInteger (int& value);
    int ReadNumberValue (double& value, bool checkFinite, bool nonFiniteToZero);
    int ReadExpression (double& value, bool checkFinite, bool nonFiniteToZero);
    int ReadArguments (std::vector<double>& arguments);
    /** Runs a text of the expression language. Where no commands go out it changes nothing outside. */
    bool EvaluateStatements (const std::string& statements, Kestrovan::ExpressionUtils::Callback& callback, double& value);

    // ---- Parameters and named texts (Parameters.cpp, Expressions.cpp) ----

    Kestrovan::NameValueCls& GetNumberedTable (int number);

    // ---- Comments, scripts and names (Texts.cpp) ----

    void SkipBlanks();
    /** Only N has been read so far. */
    bool BeginsLine() const;
    int ReadEOL (bool onlyComments);
    int ReadScriptBlock();
    int ReadScriptText();
    int ReadString (std::string& word, char terminator, bool letters, bool digits, bool anyCharacter, bool parameters);

    ErrorListCls& errors;
    InterpServices& services;

private:
    int ReadG();
    int ReadM();
    int ReadI();
    int ReadT();
    int ReadD();
    /** All other letters, '@' and '^' included. */
    int ReadWord (char letter, bool nonFiniteToZero);
    int ReadParameterSet();
    int ReadLookupValue();
    int ReadOptional();
    bool DividesValues() const;
    int FailDivision();
    int ReadComment (char replaced);

    int ReadNumber (double& value);
    int ReadIntegerValue (int& value);
    int ReadBinaryOperator (int& code);
    int ExecBinary (double& left, int code, double right);
    int ReadFunction (double& value);
    int ReadFunctionOperator (int& function, int& argumentCount);
    int ReadFunctionArguments (double* arguments, int count);
    int ExecFuction (int function, int argumentCount, double& value);
    int ReadParameterName (std::string& name, int& elementIndex, int& displayForm);

    int SkipExpression();
    int ReadBracketComment (char replaced, std::string& comment);
    std::string TakeRestOfLine();

    struct WordUseTally;
    int CheckCodes (WordUseTally& tally);
    int CheckWordsOfMotion (WordUseTally& tally);
    int CheckLatheWords();
    int CheckExponent();
    int CheckG (int code, WordUseTally& tally, bool shareH);
    int CheckM (int code, WordUseTally& tally);
    static bool MCodeUsesLetter (int code, char letter);
    int ReplaceEWord();
    int FailTogether (const char* method, const std::string& first, const std::string& second);
};

} // namespace Interpreter
