/*
 * Turns the M codes for motors, limits, inputs, outputs and bus transfers into records of the
 * command queue. ExecInOut takes the code of the line and hands its words on, where needed through
 * a method that picks the command by the words that are present. The Cmd_ methods then check
 * ranges, queue a record and, for switches and outputs, note the new state in modalState. Bus
 * transfers first become a list of bytes and all end in QueueBus. A result other than 0 means
 * failure and is passed up. Without a command consumer, pins, channels and sizes are still
 * checked, but no output or transfer is queued.
 */
#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/LineExec.h"
#include "interpreter/read/CodeTables.h"
#include "settings/Settings.h"

namespace Interpreter
{

// The most bytes that one bus record holds. CheckDataSize refuses more, and QueueBus copies no
// more than this.
static constexpr int maxData = MotionCmd::BusData::maxLength;
static constexpr const char* rangeMessage = "Value %s must be between %d and %d";
static constexpr const char* togetherMessage = "Words '%s' and '%s' can not be used at same time";
static constexpr const char* missingMessage = "Command '%s' without required '%s' word";
static constexpr const char* uselessMessage = "Word '%s' without command that uses it";

// A code below 0 means that the line has nothing to do here. After success the code becomes -1 and
// the words it used are cleared; after a failure both stay as they are.
int LineExecCls::ExecInOut()
{
    int& code = words.mCodes[MGroupInOut];
    if (code < 0)
        return 0;
    if (code != 59)
        CountMachineCommand();

    const int p = ToInteger (words.P.value);
    int result = 0;
    switch (code)
    {
        case 10: result = Cmd_MotorsEnable (p != 0); break;
        // P10 and above switch the soft limits, where P10 is off and P11 is on. Below 10 it is the
        // hard limits, where P0 is off.
        case 11: result = p >= 10 ? Cmd_LimitsSoftEnable (p != 10) : Cmd_LimitsHardEnable (p != 0); break;
        case 59: result = Cmd_WaitForInput (p); break;
        // The cast keeps the bit pattern, so a mask for P0 may use all 32 bits.
        case 62: result = Cmd_Output (p, (int) ToUnsigned (words.Q.value)); break;
        case 63: result = ExecPWM(); break;
        case 64: result = ExecSPI(); break;
        case 65:
        case 66: result = ExecSerialOrI2C (code); break;
        default: return Fail ("ExecCode", "Unexpected");
    }
    if (result != 0)
        return Trace ("ExecCode");

    // Reset only now, because QueueBus still reads the code from the words for its message.
    ClearLetters (code == 64 || code == 65 || code == 66 ? "PQRDEHL" : code == 63 ? "PQRE" : code == 62 ? "PQ" : "P");
    code = -1;
    return 0;
}

// R asks for a servo pulse, which fixes frequency and duty by itself, so neither Q nor E may stand
// beside it. Otherwise Q is the frequency and E the duty in percent, 50 when absent.
int LineExecCls::ExecPWM()
{
    const int pin = ToInteger (words.P.value);
    if (words.R.present)
    {
        if (words.Q.present)
            return Fail ("ExecCode", togetherMessage, "R", "Q");
        if (words.E.present)
            return Fail ("ExecCode", togetherMessage, "R", "E");
        return Cmd_OutputPWMRC (pin, words.R.value);
    }
    if (! words.Q.present)
        return Fail ("ExecCode", missingMessage, "M63", "Q");
    return Cmd_OutputPWM (pin, words.Q.value, words.E.present ? words.E.value : 50.0);
}

// Fails at the first of the letters that is present and names it together with the word it
// conflicts with. Callers test the result before they run their command, so nothing is queued
// then.
int LineExecCls::RefuseWords (const char* first, const char* letters)
{
    for (; *letters != 0; ++letters)
        if (words.Find (*letters)->present)
            return Fail ("ExecCode", togetherMessage, first, std::string (1, *letters).c_str());
    return 0;
}

// The order of the tests decides what the words mean: L0 comes first, then P for a pin, then E for
// bytes from parameters, and last Q as the value itself.
int LineExecCls::ExecSPI()
{
    const int channel = ToInteger (words.H.value), q = ToInteger (words.Q.value), e = ToInteger (words.E.value);
    // L0 queues a transfer without data. It has to be caught here, because the pin and parameter
    // commands raise a length of 0 to 1.
    if (words.L.present && std::abs (words.L.value) < 1e-13)
        return RefuseWords ("L", "PQERD") != 0 ? 1 : Cmd_OutputSPI (channel, 0, 0);

    const int length = words.L.present ? ToInteger (words.L.value) : 1;
    if (words.P.present)
        return RefuseWords ("P", "RD") != 0 ? 1
                                            : Cmd_OutputSPIpin (channel, ToInteger (words.P.value), words.Q.value > 0.0, length);

    if (words.E.present)
    {
        // Q is the first parameter and E their count. L may make the transfer longer than the
        // count, for instance to leave time for a reply; without L it is as long as the count.
        const int total = words.L.present ? length : e;
        if (! words.R.present)
            return RefuseWords ("E", "D") != 0 ? 1 : Cmd_OutputSPIparam (channel, q, e, 0, 0, total);
        if (! words.D.present)
            return Fail ("ExecCode", missingMessage, "M64", "D");
        return Cmd_OutputSPIparam (channel, q, e, ToInteger (words.R.value), ToInteger (words.D.value), total);
    }

    if (! words.Q.present)
        return Fail ("ExecCode", missingMessage, "M64", "Q");
    for (const char* letter : {"R", "D"})
        if (words.Find (*letter)->present)
            return Fail ("ExecCode", uselessMessage, letter);
    return Cmd_OutputSPI (channel, ToUnsigned (words.Q.value), length);
}

/** M65 and M66 differ in what H means: the serial channel, or the address of the I2C device. */
int LineExecCls::ExecSerialOrI2C (int code)
{
    const bool serial = code == 65;
    const int target = words.H.present ? ToInteger (words.H.value) : serial ? 1 : 0;

    // Without E, Q is the value to send. With E, Q is the number of the first parameter and E the
    // count, while R and D say in the same way where the reply goes.
    if (! words.E.present)
    {
        for (const char* letter : {"R", "D"})
            if (words.Find (*letter)->present)
                return Fail ("ExecCode", uselessMessage, letter);
        const unsigned value = ToUnsigned (words.Q.value);
        return serial ? Cmd_OutputSerial (target, value) : Cmd_OutputI2C (target, value);
    }

    if (words.R.present && ! words.D.present)
        return Fail ("ExecCode", missingMessage, serial ? "M65" : "M66", "D");
    // D counts reply bytes, so without R there is no place for them.
    if (! words.R.present && RefuseWords ("E", "D") != 0)
        return 1;

    const int first = ToInteger (words.Q.value), count = ToInteger (words.E.value);
    const int replyParam = words.R.present ? ToInteger (words.R.value) : 0;
    const int replyCount = words.R.present ? ToInteger (words.D.value) : 0;
    return serial ? Cmd_OutputSerialparam (target, first, count, replyParam, replyCount)
                  : Cmd_OutputI2Cparam (target, first, count, replyParam, replyCount);
}

int LineExecCls::Cmd_MotorsEnable (bool on)
{
    QueueSwitch (MotionCmd::MotorsEnable, on);
    modalState->motorsEnabled = on;
    return 0;
}

int LineExecCls::Cmd_LimitsHardEnable (bool on)
{
    QueueSwitch (MotionCmd::LimitsHardEnable, on);
    modalState->hardLimitsEnabled = on;
    return 0;
}

int LineExecCls::Cmd_LimitsSoftEnable (bool on)
{
    QueueSwitch (MotionCmd::LimitsSoftEnable, on);
    modalState->softLimitsEnabled = on;
    return 0;
}

int LineExecCls::Cmd_WaitForInput (int input)
{
    if (input < 1 || input > 8)
        return Fail ("Cmd_WaitForInput", rangeMessage, "P", 1, 8);
    if (commandConsumer != nullptr)
    {
        CmdQueueCls::Record record = MakeRecord (MotionCmd::WaitForInput);
        record->waitForInput.input = input;
        cmdQueue.Push (std::move (record));
    }
    return 0;
}

// Pin 0 sets all 32 outputs at once from the bits of the value; pins 1 to 32 switch one. Without a
// consumer modalState keeps the outputs it had.
int LineExecCls::Cmd_Output (int pin, int value)
{
    if (pin < 0 || pin > 32)
        return Fail ("Cmd_Output", rangeMessage, "P", 1, 32);
    if (commandConsumer == nullptr)
        return 0;

    CmdQueueCls::Record record = MakeRecord (MotionCmd::Output);
    record->output.pin = pin;
    record->output.value = value;
    cmdQueue.Push (std::move (record));

    // An output that is switched carries no PWM signal any more.
    if (pin == 0)
    {
        modalState->outputs = (uint32_t) value;
        modalState->pwmFrequency.fill (0.0);
        modalState->pwmDuty.fill (0.0);
        return 0;
    }
    const size_t index = (size_t) pin - 1;
    // Pin 1 is bit 0. Pin 3, for example, has index 2 and bit 4, and any value but 0 switches it
    // on.
    const uint32_t bit = 1u << index;
    modalState->outputs = value != 0 ? modalState->outputs | bit : modalState->outputs & ~bit;
    modalState->pwmFrequency[index] = modalState->pwmDuty[index] = 0.0;
    return 0;
}

int LineExecCls::Cmd_OutputPWM (int pin, double frequency, double duty)
{
    if (pin < 1 || pin > 32)
        return Fail ("Cmd_OutputPWM", rangeMessage, "P", 1, 32);
    if (commandConsumer == nullptr)
        return 0;

    CmdQueueCls::Record record = MakeRecord (MotionCmd::OutputPWM);
    record->outputPWM.pin = pin;
    record->outputPWM.frequency = frequency;
    record->outputPWM.duty = duty;
    cmdQueue.Push (std::move (record));
    // A duty of 0 gives no signal, so the frequency is noted as 0 too, although the record carries
    // the one that was asked for.
    modalState->pwmFrequency[(size_t) pin - 1] = duty > 0.0 ? frequency : 0.0;
    modalState->pwmDuty[(size_t) pin - 1] = duty;
    return 0;
}

/** The pulse of an RC servo: 50 Hz, between its widths at the lowest and the highest speed. */
int LineExecCls::Cmd_OutputPWMRC (int pin, double r)
{
    const SettingsStruct& settings = services.GetSettings();
    const double lowest = settings.spindleRCLo, highest = settings.spindleRCHi;
    // At 50 Hz a period lasts 20000 microseconds, and the result is the pulse's share of it in
    // percent. With widths of 1000 and 2000, r = 0 gives 5, r = 50 gives 7.5 and r = 100 gives 10.
    return Cmd_OutputPWM (pin, 50.0, ((lowest - highest) * (100.0 - r) + highest * 100.0) / 20000.0);
}

// ---- SPI, serial port and I2C ----

int LineExecCls::QueueBus (int type, int channel, int address, const std::vector<uint8_t>& data, int replyParam, int replyCount)
{
    // A reply asks the machine for something, which can't be done while compensated moves still
    // wait. This is tested before the consumer, so a run without one reports it as well.
    if (replyCount != 0 && RefuseWithToolComp (MCodeText (words.mCodes[MGroupInOut]).c_str()) != 0)
        return 1;
    if (commandConsumer == nullptr)
        return 0;
    CmdQueueCls::Record record = MakeRecord (type);
    record->bus.channel = channel;
    record->bus.address = address;
    record->bus.length = (int) std::min (data.size(), (size_t) maxData);
    std::copy_n (data.begin(), record->bus.length, record->bus.data);
    record->bus.replyParam = replyParam;
    record->bus.replyCount = replyCount;
    cmdQueue.Push (std::move (record));
    return 0;
}

/** One byte from each of the numbered parameters, after as many zeros as fill the length. */
std::vector<uint8_t> LineExecCls::BytesFromParameters (int first, int count, int length) const
{
    std::vector<uint8_t> data ((size_t) length, 0);
    for (int i = 0; i < count; ++i)
    {
        // In 64 bits the sum can't overflow when first is close to the largest int.
        const int64_t number = (int64_t) first + i;
        // Parameters from 1000 on are shared, those below belong to the current frame.
        const Kestrovan::NameValueCls& table = number >= 1000 ? modalState->namedValues : frames.GetCurrent()->locals;
        const double value = table.GetKeyValue (std::to_string (number), true, true, -1);
        // Only the low 8 bits are kept, so 300 is sent as 44. A value that isn't finite is sent as
        // 0.
        data[(size_t) (length - count + i)] = (uint8_t) ToInteger (std::isfinite (value) ? value : 0.0);
    }
    return data;
}

/** The bytes of the value, the least significant one first. */
static std::vector<uint8_t> LowBytes (unsigned value, int length)
{
    std::vector<uint8_t> data;
    // Beyond the fourth byte zeros follow, as a shift by 32 or more is undefined. 0x1234 with
    // length 3 gives 34 12 00, and a length of 0 or less gives no bytes.
    for (int i = 0; i < length; ++i)
        data.push_back (i < 4 ? (uint8_t) (value >> (8 * i)) : 0);
    return data;
}

// A value of 0 still takes one byte, so something is sent for it.
static int BytesNeeded (unsigned value)
{
    return value <= 0xff ? 1 : value <= 0xffff ? 2 : value <= 0xffffff ? 3 : 4;
}

// A negative length passes, because Cmd_OutputSPI takes it as a request to choose the length. The
// text names the limit as a number, so it has to change along with maxData.
int LineExecCls::CheckDataSize (const char* method, int length, int count, int replyCount)
{
    if (count < 0 || replyCount < 0 || length > maxData || count > maxData || replyCount > maxData)
        return Fail (method, "Maximum data size is 480");
    return 0;
}

int LineExecCls::Cmd_OutputSPI (int channel, unsigned value, int length)
{
    if (channel < 1 || channel > 2)
        return Fail ("Cmd_OutputSPI", rangeMessage, "H", 1, 2);
    if (CheckDataSize ("Cmd_OutputSPI", length, 0, 0) != 0)
        return 1;
    // A negative length is chosen from the value as 1, 2 or 4 bytes, never 3. L-1 with Q300 gives
    // 2 bytes.
    if (length < 0)
        length = value > 0xffff ? 4 : value < 256 ? 1 : 2;

    std::vector<uint8_t> data = LowBytes (value, length);
    // SPI sends the most significant byte first, unlike the serial port and I2C here: 300 goes out
    // as 01 2C.
    std::reverse (data.begin(), data.end());
    return QueueBus (MotionCmd::ExtOut, channel, 0, data, 0, 0);
}

int LineExecCls::Cmd_OutputSPIpin (int channel, int pin, bool on, int length)
{
    if (channel < 1 || channel > 2)
        return Fail ("Cmd_OutputSPIpin", rangeMessage, "H", 1, 2);
    if (CheckDataSize ("Cmd_OutputSPIpin", length, 0, 0) != 0)
        return 1;
    // The switch state is in the first byte, and zeros fill the rest of the length.
    return QueueBus (MotionCmd::ExtOut, channel, pin, LowBytes (on ? 1 : 0, std::max (length, 1)), 0, 0);
}

int LineExecCls::Cmd_OutputSPIparam (int channel, int firstParam, int count, int replyParam, int replyCount, int length)
{
    if (channel < 1 || channel > 2)
        return Fail ("Cmd_OutputSPIparam", rangeMessage, "H", 1, 2);
    // Even a count of 0 makes a transfer of one byte, which is then 0.
    length = std::max (length, 1);
    if (length < count)
        length = maxData + 1; // the bytes would not fit into the transfer
    if (CheckDataSize ("Cmd_OutputSPIparam", length, count, replyCount) != 0)
        return 1;
    if (firstParam <= 0)
        return Fail ("Cmd_OutputSPIparam", "Parameter is out of range '%s'", std::to_string (firstParam).c_str());
    return QueueBus (MotionCmd::ExtOut, channel, 0, BytesFromParameters (firstParam, count, length), replyParam, replyCount);
}

int LineExecCls::Cmd_OutputSerial (int channel, unsigned value)
{
    if (channel < 0 || channel > 1)
        return Fail ("Cmd_OutputSerial", rangeMessage, "H", 0, 1);
    return QueueBus (MotionCmd::Serial, channel, 0, LowBytes (value, BytesNeeded (value)), 0, 0);
}

int LineExecCls::Cmd_OutputSerialparam (int channel, int firstParam, int count, int replyParam, int replyCount)
{
    if (channel < 0 || channel > 1)
        return Fail ("Cmd_OutputSerialparam", rangeMessage, "H", 0, 1);
    // The transfer is as long as the count, so the count serves as length too. A negative count
    // has to be refused before BytesFromParameters makes a size of it.
    if (CheckDataSize ("Cmd_OutputSerialparam", count, count, replyCount) != 0)
        return 1;
    return QueueBus (MotionCmd::Serial, channel, 0, BytesFromParameters (firstParam, count, count), replyParam, replyCount);
}

int LineExecCls::Cmd_OutputI2C (int address, unsigned value)
{
    return QueueBus (MotionCmd::I2C, 0, address, LowBytes (value, BytesNeeded (value)), 0, 0);
}

// There is one I2C bus, so the channel is 0 and the address alone selects the device. As with the
// serial port, the bytes go out in the order of their parameters.
int LineExecCls::Cmd_OutputI2Cparam (int address, int firstParam, int count, int replyParam, int replyCount)
{
    if (CheckDataSize ("Cmd_OutputI2Cparam", count, count, replyCount) != 0)
        return 1;
    return QueueBus (MotionCmd::I2C, 0, address, BytesFromParameters (firstParam, count, count), replyParam, replyCount);
}

} // namespace Interpreter
