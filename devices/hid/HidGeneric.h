#pragma once

#include "devices/hid/HidDevice.h"
#include "devices/hid/HidServices.h"
#include "expr/RepeatedText.h"

#include <list>
#include <map>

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
    const HidValueFormat* format = nullptr;                 // null: passed over
    int reportId = 0;                                       // above 0: stands only in reports of this number
    double told = std::numeric_limits<double>::quiet_NaN(); // by the last report
    double kept = 0.0;                                      // of the variable, while the device is silent
};

/**
    Any device that the profile describes: its reports become variables, and variables become reports for it.

    Its statements run once for each report. While the device holds an axis, those that call `jog` run again with each poll.
    So the jog also ends by another device's pedal or an input, and a stick that is held still goes on jogging.
*/
class HidGenericDevice : public HidDeviceCls
{
public:
    explicit HidGenericDevice (HidServices& s) : services (s), evaluator (s.GetEvaluator()) {}
    ~HidGenericDevice() override { FallSilent(); }

    using Statements = std::list<Kestrovan::ExpressionUtils::RepeatedText>;

    /** A report for the device: on request, by time, or by time as long as a condition holds. */
    struct HidDeviceCommandCls
    {
        int writeSize = reportSize; // 0: nothing is sent
        int reportId = 0;
        int commandId = 0; // above 0: the byte after the report's number
        std::vector<HidValueStruct> values;
        Statements statements; // run before it is sent
        double period = 0.0;   // s, 0 off
        std::unique_ptr<Kestrovan::ExpressionUtils::RepeatedText> condition;
        double lastWrite = -std::numeric_limits<double>::infinity(); // s
    };

    int Process (int timeoutMs, const std::vector<HidRequest>& requests) override;
    bool OpenAgain() override;
    /** All that the profile describes, this one too. */
    void Join (const std::vector<HidGenericDevice*>& devices) { all = devices; }

    int readSize = reportSize;
    std::vector<HidValueStruct> values;
    Statements readStatements;   // run after each report
    HidDeviceCommandCls regular; // the one without a name, and without a condition
    std::map<std::string, HidDeviceCommandCls> commands;

private:
    using Cause = Kestrovan::ExpressionUtils::RepeatedText::Cause;

    void TakeReport();
    bool Decode();
    bool ReportsAllTheTime() const;
    void TakeSilence();
    void Lose();
    void FallSilent();
    void Return();
    void SetVariable (const std::string& variable, double value, const Kestrovan::ExpressionUtils::Silence& silenceOfDevice = {});
    bool IsAnyHeldUp() const;
    bool Run (Statements& statements, const std::string& text, Cause cause, bool onlyJogs = false);
    void RunByTime (HidDeviceCommandCls& command, const std::string& text);
    void Obey (const HidRequest& request);
    void Send (HidDeviceCommandCls& command, const std::vector<double>& arguments = {});
    bool GetValue (const std::string& variable, const std::vector<double>& arguments, double& value);

    HidServices& services;
    Kestrovan::ExpressionUtils::Evaluator& evaluator;
    std::vector<HidGenericDevice*> all;
    std::array<uint8_t, reportSize> output{}; // what a command doesn't set stays as the last one left it

    std::atomic<double> lastPoll{Clock::Seconds()}; // s; when no report was left to be read
    double firstPoll = 0.0;                         // s; 0 before it
    double lastReport = 0.0, firstReport = 0.0;     // s; the last one, and the first of those that came without a gap
    Permission polled;                              // of the last poll
    Permission pressed;                             // when the device has last told something new
    bool holdsAxis = false;

    std::mutex silenceLock; // guards isSilent, and what the values keep
    bool isSilent = false;
    std::atomic<bool> isLost{false}; // unplugged, or out of reach
    const std::shared_ptr<std::atomic<bool>> silence = std::make_shared<std::atomic<bool>> (false);
};
