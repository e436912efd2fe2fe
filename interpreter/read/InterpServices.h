#pragma once

#include <string>

struct SettingsStruct;

namespace Kestrovan
{
namespace ExpressionUtils
{
class Evaluator;
}
} // namespace Kestrovan

namespace Interpreter
{

enum class RunEvent
{
    OnStart, // a program starts
    OnCmd,   // a command or MDI line starts
    OnEnd    // a program has reached its end, and the machine rests
};

/** What a running program needs of the application around it; the defaults stand for "not there". */
class InterpServices
{
public:
    virtual ~InterpServices() = default;

    virtual SettingsStruct& GetSettings() = 0;

    /** The value of the event's expressions; one that is not finite refuses the start. */
    virtual double RunEventList (RunEvent) { return 0.0; }

    /** UTF-8 text for the application's log; it may begin with the markup "|b", "|i" and "|!". */
    virtual void Print (const std::string& /*text*/, bool /*newLine*/) {}
    virtual void ClearLog() {}
    virtual void ReportExpressionError (const std::string& /*statement*/, const std::string& /*message*/) {}

    virtual Kestrovan::ExpressionUtils::Evaluator* GetEvaluator() { return nullptr; }

    /** Built-in programs, empty when there is none. */
    virtual std::string GetDefaultMCodeScript (int /*code*/) { return {}; }
    virtual std::string GetDefaultSubprogram (int /*number*/) { return {}; }
};

} // namespace Interpreter
