#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"

namespace
{
using namespace Command;
constexpr int maxOutputs = 32;
constexpr int firstReplyParameter = 100010;

MachineStateCls& machine()
{
    return *Globals().machineState;
}

template <typename Change>
void changeModalState (Change change)
{
    auto& state = Globals().program->state;
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    change (state);
}

// Pins count from 1; 0 and less are none.
void setPin (Interpreter::ModalStateCls& state, int pin, bool on)
{
    if (pin < 1 || pin > maxOutputs)
        return;
    const uint32_t bit = uint32_t (1) << (pin - 1);
    state.outputs = on ? state.outputs | bit : state.outputs & ~bit;
}

bool numberOf (const CommandArgsStruct* args, double& value)
{
    if (args == nullptr || args->kind != CommandArgsStruct::Value || ! std::isfinite (args->value))
        return false;
    value = args->value;
    return true;
}
}

bool CommandsCls::QueueRecord (MotionCmd::Type type, const std::function<void (MotionCmd::Data&)>& fill)
{
    if (! IsControllerReady())
        return false;
    auto record = std::make_unique<MotionCmd::Data> (type);
    fill (*record);
    return Globals().motionEngine->AddCommand (std::move (record));
}

bool CommandsCls::AreEnabled (std::initializer_list<CommandID> ids)
{
    return std::all_of (ids.begin(), ids.end(),
                        [this] (CommandID id)
                        {
                            RefreshCommand (id);
                            const auto* item = GetCommand (id);
                            return item != nullptr && item->enabled;
                        });
}

void CommandsCls::RefreshShown (std::initializer_list<CommandID> ids)
{
    for (const CommandID id : ids)
    {
        RefreshCommand (id);
        RefreshButtons (id);
    }
}

bool CommandsCls::SwitchCoolant (CommandID id, bool on)
{
    const bool isMist = id == mist;
    if (IsEditGesture() || ! AreEnabled ({id}))
        return false;
    if (Settings().uiCoolantCmd != 0)
    {
        const bool started = Globals().motionEngine->IsReadyForCommand() &&
                             RunText (isMist ? (on ? "M7" : "M17") : (on ? "M8" : "M18"), false, false);
        if (started)
            RefreshShown ({id});
        return started;
    }

    const bool taken = QueueRecord (isMist ? MotionCmd::CoolantMist : MotionCmd::CoolantFlood,
                                    [on] (MotionCmd::Data& record)
                                    {
                                        record.onOff.on = on;
                                        record.onOff.immediate = 1;
                                    });
    if (! taken)
        return false;
    changeModalState (
        [&] (auto& state)
        {
            (isMist ? state.mistOn : state.floodOn) = on;
            setPin (state, isMist ? Settings().mistPin : Settings().floodPin, on);
        });
    GetCommand (id)->checked = on;
    RefreshShown ({id});
    return true;
}

bool CommandsCls::machine_Mist()
{
    return SwitchCoolant (mist, ! machine().IsMistOn());
}
bool CommandsCls::machine_Flood()
{
    return SwitchCoolant (flood, ! machine().IsFloodOn());
}

// direction: 1 clockwise, -1 counter-clockwise, 0 off.
void CommandsCls::SpindleSwitched (int direction, bool direct)
{
    if (direct)
        changeModalState (
            [direction] (auto& state)
            {
                const auto& s = Settings();
                state.spindleByProgram = false;
                if (Globals().motionEngine->IsRunIdle()) // a program goes on as it has switched it itself
                    state.spindleState = direction == 0 ? SpindleOff : direction > 0 ? SpindleOnCW : SpindleOnCCW;
                // One output for each direction, or one to run and one for the direction.
                const bool runAndDirection = s.spindleMode != 0;
                setPin (state, s.spindlePinCW, runAndDirection ? direction != 0 : direction > 0);
                if (direction != 0 || ! runAndDirection)
                    setPin (state, s.spindlePinCCW, direction < 0);
            });
    GetCommand (spindle)->checked = direction != 0;
    if (direction != 0)
        MarkSpindleDirection (direction);
    RefreshShown ({spindle, spindleCW, spindleCCW});
}

void CommandsCls::MarkSpindleDirection (int direction)
{
    GetCommand (spindleCW)->checked = direction > 0;
    GetCommand (spindleCCW)->checked = direction < 0;
}

bool CommandsCls::SwitchSpindle (int direction, bool reverse)
{
    const int wanted = reverse ? -machine().GetSpindleDir() : direction;
    if (wanted != 0 && ! Globals().motionEngine->MaySwitchSpindleOn())
        return false;
    const bool direct = Settings().uiSpindleCmd == 0;
    const bool done = direct ? QueueRecord (reverse ? MotionCmd::SpindleCmd : MotionCmd::Spindle,
                                            [&] (MotionCmd::Data& record)
                                            {
                                                if (reverse)
                                                {
                                                    record.spindleCmd.code = MotionCmd::ReverseSpindle;
                                                    record.spindleCmd.immediate = 1;
                                                    return;
                                                }
                                                record.spindle.direction = direction;
                                                record.spindle.immediate = 1;
                                            })
                             : RunText (direction == 0  ? "M5"
                                        : direction > 0 ? "M3"
                                                        : "M4",
                                        false, false);
    if (done)
        SpindleSwitched (direction, direct);
    return done;
}

bool CommandsCls::machine_Spindle()
{
    const bool turning = machine().GetSpindleDir() != 0;
    if (IsEditGesture() || ! AreEnabled ({spindle}) || (! turning && ! AreEnabled ({spindleCW, spindleCCW})))
        return false;
    return SwitchSpindle (turning ? 0 : GetCommand (spindleCW)->checked ? 1 : -1, false);
}

// On a turning spindle both reverse it; on a standing one they choose how it will start.
bool CommandsCls::machine_SpindleCW()
{
    return ChooseSpindleDirection (1);
}
bool CommandsCls::machine_SpindleCCW()
{
    return ChooseSpindleDirection (-1);
}

bool CommandsCls::ChooseSpindleDirection (int direction)
{
    if (IsEditGesture() || ! AreEnabled ({spindle, spindleCW, spindleCCW}))
        return false;
    if (machine().GetSpindleDir() != 0)
        return SwitchSpindle (GetCommand (spindleCW)->checked ? -1 : 1, true);

    const bool direct = Settings().uiSpindleCmd == 0;
    if (direction > 0 && direct && ! IsControllerReady())
        return false;
    GetCommand (spindle)->checked = false;
    MarkSpindleDirection (direction);
    RefreshButtons (0);
    return direction < 0 || direct;
}

bool CommandsCls::machine_ApplySpindleOverride()
{
    if (! IsControllerReady())
        return false;
    QueueRecord (MotionCmd::SpindleCmd,
                 [] (MotionCmd::Data& record)
                 {
                     record.spindleCmd.code = MotionCmd::SetSpindleSpeed;
                     record.spindleCmd.immediate = 1;
                 });
    return true;
}

bool CommandsCls::machine_SetOutput (int output, bool on)
{
    if (IsEditGesture() || output < 0 || output >= maxOutputs || ! AreEnabled ({outputs, firstOutput + output}))
        return false;
    const bool taken = QueueRecord (MotionCmd::Output,
                                    [&] (MotionCmd::Data& record)
                                    {
                                        record.output.pin = output + 1;
                                        record.output.value = on;
                                        record.output.immediate = 1;
                                    });
    if (! taken)
        return false;
    changeModalState ([&] (auto& state) { setPin (state, output + 1, on); });
    GetCommand (firstOutput + output)->checked = on;
    return true;
}

bool CommandsCls::IsOutput (double index) const
{
    return index >= 0.0 && index < machine().GetOutputCount();
}

bool CommandsCls::machine_Output (CommandArgsStruct* args)
{
    return args != nullptr && args->kind == CommandArgsStruct::IndexValue && IsOutput (args->integer) &&
           std::isfinite (args->value) && machine_SetOutput (args->integer, args->value > 1e-6);
}

int CommandsCls::OutputOf (const CommandArgsStruct* args) const
{
    double value;
    return numberOf (args, value) && IsOutput (std::round (value)) ? int (std::round (value)) : -1;
}

bool CommandsCls::machine_OutputToggle (CommandArgsStruct* args)
{
    return machine_OutputToggleN (OutputOf (args));
}

bool CommandsCls::machine_OutputOn (CommandArgsStruct* args)
{
    return machine_SetOutput (OutputOf (args), true);
}

bool CommandsCls::machine_OutputOff (CommandArgsStruct* args)
{
    return machine_SetOutput (OutputOf (args), false);
}

bool CommandsCls::machine_OutputToggleN (int output)
{
    const bool isOn = output >= 0 && output < maxOutputs && (machine().GetOutputs() >> output & 1) != 0;
    return machine_SetOutput (output, ! isOn);
}

bool CommandsCls::machine_OutputPWM (CommandArgsStruct* args)
{
    const bool withFrequency = args != nullptr && args->kind == CommandArgsStruct::IndexTwoValues;
    if (IsEditGesture() || args == nullptr || (args->kind != CommandArgsStruct::IndexValue && ! withFrequency) ||
        ! IsOutput (args->integer) || ! std::isfinite (args->value) || ! std::isfinite (args->value2) ||
        ! AreEnabled ({outputPWM}))
        return false;
    return QueueRecord (MotionCmd::OutputPWM,
                        [&] (MotionCmd::Data& record)
                        {
                            record.outputPWM.pin = args->integer + 1;
                            record.outputPWM.frequency =
                                withFrequency && args->value2 > 0.0 ? args->value2 : Settings().spindlePWMFreq;
                            record.outputPWM.duty = args->value;
                            record.outputPWM.immediate = 1;
                        });
}

bool CommandsCls::machine_I2CNoReply (int address, const uint8_t* data, int count)
{
    return machine_I2C (address, data, count, nullptr, 0);
}

bool CommandsCls::machine_I2C (int address, const uint8_t* data, int count, int* reply, int replyCount)
{
    if (IsEditGesture() || ! Globals().uiUp || ! IsControllerReady())
        return false;
    juce::WaitableEvent* answered = replyCount > 0 ? machine().CtrlCreateEvent (10) : nullptr;
    const bool taken = QueueRecord (MotionCmd::I2C,
                                    [&] (MotionCmd::Data& record)
                                    {
                                        record.bus.address = address;
                                        record.bus.length = juce::jlimit (0, MotionCmd::BusData::maxLength, count);
                                        std::copy_n (data, record.bus.length, record.bus.data);
                                        record.bus.replyParam = firstReplyParameter;
                                        record.bus.replyCount = replyCount;
                                    });
    if (! taken || answered == nullptr)
        return taken;
    if (! answered->wait (600))
        return false;
    for (int i = 0; reply != nullptr && i < replyCount; ++i)
    {
        const double value =
            Globals().program->state.namedValues.GetKeyValue (std::to_string (firstReplyParameter + i), true, true, -1);
        reply[i] = std::isfinite (value) ? juce::roundToInt (value) : 0;
    }
    return true;
}

bool CommandsCls::QueueSpi (int channel, int pin, const std::vector<uint8_t>& data)
{
    if (IsEditGesture() || ! Globals().uiUp || channel < 1 || channel > 2 || data.size() > size_t (MotionCmd::BusData::maxLength))
        return false;
    return QueueRecord (MotionCmd::ExtOut,
                        [&] (MotionCmd::Data& record)
                        {
                            record.bus.channel = channel;
                            record.bus.address = pin;
                            record.bus.length = int (data.size());
                            std::copy (data.begin(), data.end(), record.bus.data);
                        });
}

// The value's bytes, the most significant first, after as many zeros as it takes.
bool CommandsCls::machine_SPI (int channel, int value, int count)
{
    const auto bits = uint32_t (value);
    if (count < 0)
        count = bits > 65535 ? 4 : bits > 255 ? 2 : 1;
    if (count > MotionCmd::BusData::maxLength)
        return false;
    std::vector<uint8_t> data (size_t (count), 0);
    for (int i = 0; i < std::min (count, 4); ++i)
        data[size_t (count - 1 - i)] = uint8_t (bits >> (8 * i));
    return QueueSpi (channel, 0, data);
}

// Unlike machine_SPI, the least significant byte first.
bool CommandsCls::machine_SPIPin (int channel, int pin, int value, int count)
{
    if (pin <= 0 || count > MotionCmd::BusData::maxLength)
        return false;
    std::vector<uint8_t> data (size_t (std::max (1, count)), 0);
    for (size_t i = 0; i < std::min<size_t> (data.size(), 4); ++i)
        data[i] = uint8_t (uint32_t (value) >> (8 * i));
    return QueueSpi (channel, pin, data);
}
