#pragma once

#include "core/Clock.h"
#include "devices/hid/HidDevice.h"
#include "devices/hid/HidServices.h"
#include "devices/hid/ValueHabit.h"
#include "expr/Evaluator.h"
#include "expr/Repetition.h"
#include "motion/engine/JogDevice.h"

#include <atomic>
#include <list>
#include <map>
#include <mutex>
#include <set>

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

/**
    Any device that the profile describes: its reports become variables, and variables become reports for it.

    A jog may hang on more than its own device tells: on another one's pedal, an input, a variable. So while the device is silent,
    its statements are looked at again and again. Nothing comes of that but the jog that they would ask for now.
*/
class HidGenericDevice : public HidDeviceCls
{
public:
    explicit HidGenericDevice (HidServices& s) : services (s), evaluator (s.GetEvaluator()) {}

    /** One that fails is told in the log, and never runs again, but where it would stop the machine. */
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
    /** All that the profile describes, this one too. */
    void Join (const std::vector<HidGenericDevice*>& all);

    int readSize = reportSize;
    std::vector<HidValueStruct> values;
    Statements readStatements;   // run after each report
    HidDeviceCommandCls regular; // the one without a name, and without a condition
    std::map<std::string, HidDeviceCommandCls> commands;

private:
    using Axes = std::array<double, axisCount>;

    struct Stick
    {
        std::string name;
        Permission pushed;                          // when somebody has pushed it
        Kestrovan::ExpressionUtils::Variables rest; // what all devices told when it asked for nothing
        Axes jog{};                                 // that it asked for when it was looked at last
        bool isUnknown = true;
    };

    struct Key
    {
        std::string value;
        double before = 0.0, pressed = 0.0; // what it was then
    };
    struct Press
    {
        Kestrovan::ExpressionUtils::Repetition::Calls calls;
        Key key; // that is held for them
    };

    Permission OwnPermission() const;
    void NoteHabit (const std::string& value, double told);
    ValueHabit GetHabit (const std::string& value) const;
    void NoteRepeats (size_t size, double now);
    bool IsOutOfReach (double now);
    bool IsJogAsked() const;
    void Obey (const HidRequest& request);
    void TakeReport();
    void ForgetValues();
    void SetVariable (const std::string& variable, double value, bool isKnown);
    bool IsHeard() const { return Clock::Seconds() - allHeard <= JogDeviceCls::longestHoldUp; }
    void Refuse();
    void Lose();
    void ForgetPushes();
    void Doubt();
    void Trust();
    Kestrovan::ExpressionUtils::Variables GetForgotten() const;
    void Remember();
    void Tell (Kestrovan::ExpressionUtils::Look& look);
    bool IsSetElsewhere (const std::string& variable);
    void TellForgotten (Kestrovan::ExpressionUtils::Look& look);
    Kestrovan::ExpressionUtils::Look GetNow (const Statements& statements);
    bool Ask (Statements& statements, Kestrovan::ExpressionUtils::Look& look);
    bool IsTakenIn (Statements& statements, Kestrovan::ExpressionUtils::Look look);
    void AskAgain();
    double GetNow (const Kestrovan::ExpressionUtils::Look& look, const std::string& variable);
    template <typename Call>
    void ForEachDevice (const Call& call) const;
    bool IsPushedFrom (double start, const std::string& value, const ValueHabit& habit, Statements& statements,
                       const Kestrovan::ExpressionUtils::Look& now, const Axes& jog);
    bool IsPush (Statements& statements, const Kestrovan::ExpressionUtils::Look& now, const Axes& jog,
                 const Kestrovan::ExpressionUtils::Variables& rest);
    void NoteRest (Statements& statements, const Kestrovan::ExpressionUtils::Look& now, const Axes& jog);
    Kestrovan::ExpressionUtils::Look LookForPush (Statements& statements, Stick& stick);
    Key FindKey (Statements& statements);
    void KeepPresses (Statements& statements, const Kestrovan::ExpressionUtils::Repetition::Calls& calls,
                      std::optional<bool> mayBeHeld = {});
    void EndPass (const Statements& statements, double begun);
    bool IsDue (HidDeviceCommandCls& command, double now);
    /** once: somebody has asked for it, and not the device. */
    void Run (Statements& statements, const Permission& asked, bool once = false);
    void ObeyStops (const Statements& statements);
    void Send (HidDeviceCommandCls& command, const Permission& asked, const std::vector<double>& arguments = {},
               bool once = false);
    bool GetValue (const std::string& variable, const std::vector<double>& arguments, double& value);

    HidServices& services;
    Kestrovan::ExpressionUtils::Evaluator& evaluator;
    std::vector<HidGenericDevice*> others;
    std::set<std::string> computed;                  // by the statements behind its reports
    std::set<std::string> variables;                 // these, and what it tells
    std::map<const Statements*, Stick> sticks;       // those that may ask for jogs, each for itself
    std::map<const Statements*, Statements> failed;  // that may stop the machine
    std::map<const Statements*, Press> presses;      // of keys that are held
    bool hasReported = false;
    bool isHeard = false;                          // it has reported at all
    double joined = 0.0;                           // s
    std::optional<bool> hasStepped;                // by the last report, as far as is known
    Kestrovan::ExpressionUtils::Look lastPass;     // the variables as the statements found them behind the last report
    Kestrovan::ExpressionUtils::Variables results; // what they have made of them
    std::atomic<bool> asking{false};               // for a jog
    bool gone = false;
    std::array<uint8_t, reportSize> lastBytes{}; // of its last report
    double lastOwnReport = 0.0;                  // s
    double streamBegin = 0.0;                    // s, and how many came since then without a gap
    int inStream = 0;
    int singles = 0; // streams in a row that were hardly any
    int repeats = 0;
    bool alwaysReports = false;               // not only when something changes
    std::array<uint8_t, reportSize> output{}; // what a command doesn't set stays as the last one left it
    double lastAnswer = Clock::Seconds();     // s; the last time that it could be asked
    std::atomic<double> allHeard{lastAnswer}; // s; no report waited then, and the next one may have been made at once

    mutable std::mutex tells;                        // guards what others look at:
    std::vector<std::string> doubted;                // while it can't be heard
    std::map<std::string, ValueHabit> habits;        // by the name of the value
};
