#include "devices/drivers/ControllerSim.h"

#include "core/Live.h"
#include "machine/MachineStatus.h"
#include "machine/RunState.h"
#include "settings/Settings.h"

#include <cmath>

// The groups that the state panel shows, read without any lock: constants, settings and the machine's status only.

namespace
{
enum Group
{
    GroupSimulation,
    GroupOutput,
    GroupPwm,
    GroupInput,
    GroupLimit,
    GroupJog,
    GroupCtrl,
    GroupAux,
    GroupExt1In,
    GroupExt2In,
    GroupExt1Out,
    GroupExt2Out,
    GroupCount
};

// Cells by name: "." small gap, "_" wide gap, "/" row break, "=" in front of a value cell.
struct GroupText
{
    const char* title;
    const char* cells;
};

const GroupText groups[GroupExt1In] = {
    {"Simulation", "ER _ AL MT . LM SL TH _ ES"},
    {"Output", "1 2 3 4 . 5 6 7 8"},
    {"PWM", "=PWM1 =PWM2 . =PWM6"},
    {"Input", "1 2 3 4 . 5 6 7 8"},
    {"Limit", "1 2 3 4 . 5 6 7 8 . S"},
    {"Jog", "1 2 3 4 . 5 6 7 8 . A2 A1 S . =POT"},
    {"Ctrl", "1 2 3 4 . 5 6 7 8 / 9 10 11 12 . 13 14"},
    {"Aux", "=1 =2 =3 =4"},
};

const char* const extTitles[] = {"Ext1 In", "Ext2 In", "Ext1 Out", "Ext2 Out"};

juce::String extCells()
{
    juce::StringArray cells;
    for (int i = 1; i <= 32; ++i)
    {
        cells.add (juce::String (i));
        if (i % 8 == 0 && i < 32)
            cells.add ("/");
        else if (i % 4 == 0 && i < 32)
            cells.add (".");
    }
    return cells.joinIntoString (" ");
}

int kindOf (const juce::String& cell)
{
    if (cell == ".")
        return IOCellGap;
    if (cell == "_")
        return IOCellWideGap;
    if (cell == "/")
        return IOCellRowBreak;
    return cell.startsWith ("=") ? IOCellValue : IOCellOnOff;
}

struct ValueWriter
{
    int32_t* values;
    int32_t* scales;
    int count = 0;

    void Add (int value, int scale = 0)
    {
        values[count] = value;
        scales[count++] = scale;
    }
    void AddBits (uint32_t word, int bits)
    {
        for (int i = 0; i < bits; ++i)
            Add ((word >> i) & 1u);
    }
};
} // namespace

int ControllerSim::GetIOGroupCount()
{
    return GroupCount;
}

bool ControllerSim::GetIONames (int group, IONameTable* table)
{
    if (group < 0 || group >= GroupCount || table == nullptr)
        return false;

    const bool extension = group >= GroupExt1In;
    table->groupId = IONameTable::firstGroupId + group;
    table->title = extension ? extTitles[group - GroupExt1In] : groups[group].title;
    table->numbered = extension;

    const auto cells = juce::StringArray::fromTokens (extension ? extCells() : juce::String (groups[group].cells), " ", "");
    int n = 0;
    for (const auto& text : cells)
    {
        auto& cell = table->cells[n++];
        cell.kind = kindOf (text);
        const bool named = cell.kind == IOCellOnOff || cell.kind == IOCellValue;
        cell.name = named ? text.trimCharactersAtStart ("=") : juce::String();
    }
    if (n < IONameTable::maxCells)
        table->cells[n].kind = IOCellEnd;
    return true;
}

int ControllerSim::GetIOValues (int groupId, int32_t* values, int32_t* scales)
{
    const auto& settings = services.GetSettings();
    const auto& status = services.GetStatus();
    ValueWriter out{values, scales};
    switch (groupId - IONameTable::firstGroupId)
    {
        case GroupSimulation:
            out.Add (status.error);
            out.Add (status.axisLock);
            out.Add (status.motorsEnabled);
            out.Add (status.limitsEnabled);
            out.Add (readLive (settings.softLimitsIgnore) == 0);
            out.Add (status.thcEnabled);
            out.Add (services.GetRunState().GetAbortState() >= RunStateCls::EStopRequested);
            break;
        case GroupOutput:
            out.AddBits (status.outputs, 8);
            for (const int channel : {0, 1, 5})
                if (status.pwm[channel].freq != 0 && status.pwm[channel].duty != 0)
                {
                    values[channel] = (int32_t) status.pwm[channel].duty;
                    scales[channel] = status.pwmKind;
                }
            break;
        case GroupPwm:
            for (const int channel : {0, 1, 5})
                out.Add ((int32_t) status.pwm[channel].duty, status.pwmKind);
            break;
        case GroupInput: out.AddBits (status.inputs, 8); break;
        case GroupLimit: out.AddBits (status.limits, 9); break;
        case GroupJog:
            out.AddBits (status.jogInputs, 11);
            out.Add ((int) (std::log (status.jogPot / settings.jogPotCenterR0 + 1.0) * 20000.0 / settings.jogPotCenterR1), 20000);
            break;
        case GroupCtrl: out.AddBits (status.ctrl, 14); break;
        case GroupAux:
            for (int i = 0; i < 4; ++i)
                out.Add (status.aux[i], status.auxKind);
            break;
        case GroupExt1In: out.AddBits (status.extIn[0], 32); break;
        case GroupExt2In: out.AddBits (status.extIn[1], 32); break;
        case GroupExt1Out: out.AddBits (status.extOut[0], 32); break;
        case GroupExt2Out: out.AddBits (status.extOut[1], 32); break;
        default: break;
    }
    return out.count;
}
