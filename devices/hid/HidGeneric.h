#pragma once

#include "core/Clock.h"
#include "devices/hid/HidDevice.h"
#include "devices/hid/HidServices.h"
#include "expr/Evaluator.h"
#include "motion/engine/JogDevice.h"

#include <atomic>
#include <list>
#include <map>
#include <mutex>

// How a value lies in a report, lowest byte first.
struct HidValueFormat
{
    const char* name;
    int size;
    double (*read) (const uint8_t* bytes);
    void (*write) (uint8_t* bytes, double value);

    static const HidValueFormat* Find (const std::string& name); // null: there is none
};

struct HidValueStruct
{
    std::string name; // of a variable; "#2" in a command is the second number that came with it
    int offset = 0;
    const HidValueFormat* format = nullptr; // null: passed over
    int reportId = 0;                       // above 0: stands only in reports of this number
};

/** Any device that the profile describes: its reports become variables, and variables become reports for it. */
class HidGenericDevice : public HidDeviceCls
{
public:
    explicit HidGenericDevice (HidServices& s) : services (s), evaluator (s.GetEvaluator()) {}

    /** One that fails is told in the log, and never runs again. */
    using Statements = std::list<Kestrovan::ExpressionUtils::ParsedText>;

    /** A report for the device: on request, by time, or by time as long as a condition holds. */
    struct HidDeviceCommandCls
    {
        int writeSize = reportSize; // 0: nothing is sent
        int reportId = 0;
        int commandId = 0; // above 0: the byte behind the report's number
        std::vector<HidValueStruct> values;
        Statements statements; // run before it is sent
        double period = 0.0;   // s, 0 off
        std::unique_ptr<Kestrovan::ExpressionUtils::ParsedText> condition;
        double lastWrite = -std::numeric_limits<double>::infinity(); // s
    };

    int Process (int timeoutMs, const std::vector<HidRequest>& requests) override;
    void FindListeners (const std::vector<HidGenericDevice*>& others);

    int readSize = reportSize;
    std::vector<HidValueStruct> values;
    Statements readStatements;   // run after each report
    HidDeviceCommandCls regular; // the one without a name, and without a condition
    std::map<std::string, HidDeviceCommandCls> commands;

private:
    Permission OwnPermission() const;
    void Obey (const HidRequest& request);
    void TakeReport();
    void ForgetValues();
    void SetVariable (const std::string& variable, double value, bool isKnown);
    bool AskForJogs (const Statements& statements) const;
    bool UsesValuesOf (const HidGenericDevice& other) const;
    void TellListeners();
    void EndPass (const Statements& statements, double begun, bool byOther);
    bool IsDue (HidDeviceCommandCls& command, double now);
    void Run (Statements& statements, const Permission& asked, bool again = false);
    void Send (HidDeviceCommandCls& command, const Permission& asked, const std::vector<double>& arguments = {});
    bool GetValue (const std::string& variable, const std::vector<double>& arguments, double& value);

    HidServices& services;
    Kestrovan::ExpressionUtils::Evaluator& evaluator;
    JogSender::Kind jogs = JogSender::TellsChanges;
    std::map<const Statements*, double> passes; // of those that ask for jogs, when they have last begun, in s
    std::atomic<bool> isAsking{false};          // for a jog
    std::atomic<bool> isHeldUp{false};          // another device keeps it from that
    std::vector<HidGenericDevice*> listeners;   // jog with its values, as a lever with those of its pedal
    std::mutex running;                         // guards the statements
    std::atomic<bool> gone{false};
    std::array<uint8_t, reportSize> output{}; // what a command doesn't set stays as the last one left it
    double lastAnswer = Clock::Seconds();     // s; the last time that it could be asked
    double allHeard = lastAnswer;             // s; no report waited then, and the next one may have been made at once
};
