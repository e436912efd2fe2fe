#include "devices/drivers/IOGroups.h"

#include "core/Live.h"
#include "machine/MachineStatus.h"
#include "machine/RunState.h"
#include "settings/Settings.h"

#include <cmath>

IOGroupList allIOGroups (const char* title)
{
    return {
        {title, stateCells, IOGroup::State},
        {"Output", eightCells, IOGroup::Outputs, 0xFF},
        {"PWM", pwmCells, IOGroup::Pwm},
        {"Input", eightCells, IOGroup::Inputs, 0xFF},
        {"Limit", "1 2 3 4 . 5 6 7 8 . S", IOGroup::Limits, 0x1FF},
        {"Jog", jogCells, IOGroup::Jog, 0x7FF},
        {"Ctrl", "1 2 3 4 . 5 6 7 8 / 9 10 11 12 . 13 14", IOGroup::Ctrl, 0x3FFF},
        {"Aux", "=1 =2 =3 =4", IOGroup::Aux},
        {"Ext1 In", extCells, IOGroup::Ext1In, extBits},
        {"Ext2 In", extCells, IOGroup::Ext2In, extBits},
        {"Ext1 Out", extCells, IOGroup::Ext1Out, extBits},
        {"Ext2 Out", extCells, IOGroup::Ext2Out, extBits},
    };
}

static int kindOf (const juce::String& cell)
{
    if (cell == ".")
        return IOCellGap;
    if (cell == "_")
        return IOCellWideGap;
    if (cell == "/")
        return IOCellRowBreak;
    return cell.startsWith ("=") ? IOCellValue : IOCellOnOff;
}

bool getIONames (const IOGroupList& groups, int index, IONameTable* table)
{
    if (index < 0 || index >= (int) groups.size() || table == nullptr)
        return false;
    const auto& group = groups[(size_t) index];
    table->groupId = IONameTable::firstGroupId + index;
    table->title = group.title;
    table->numbered = group.source >= IOGroup::Ext1In;

    int n = 0;
    for (const auto& text : juce::StringArray::fromTokens (group.cells, " ", ""))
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

namespace
{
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
    void AddBits (uint32_t word, uint32_t bits)
    {
        for (int i = 0; i < 32; ++i)
            if ((bits >> i & 1u) != 0)
                Add (word >> i & 1u);
    }
};
} // namespace

/** Where the potentiometer stands, 0 to 1, as jogging understands it. */
static double potLevel (const MachineStatusStruct& status, const SettingsStruct& settings)
{
    const double level = std::log (status.jogPot / settings.jogPotCenterR0 + 1.0) / settings.jogPotCenterR1;
    return std::isfinite (level) ? juce::jlimit (0.0, 1.0, level) : 0.0;
}

int getIOValues (const IOGroupList& groups, ControllerServices& services, int groupId, int32_t* values, int32_t* scales)
{
    const int index = groupId - IONameTable::firstGroupId;
    if (index < 0 || index >= (int) groups.size())
        return 0;
    const auto& group = groups[(size_t) index];
    const auto& settings = services.GetSettings();
    const auto& status = services.GetStatus();
    ValueWriter out{values, scales};
    switch (group.source)
    {
        case IOGroup::State:
            out.Add (status.error);
            out.Add (status.axisLock);
            out.Add (status.motorsEnabled);
            out.Add (status.limitsEnabled);
            out.Add (readLive (settings.softLimitsIgnore) == 0);
            out.Add (status.thcEnabled);
            out.Add (services.GetRunState().GetAbortState() >= RunStateCls::EStopRequested);
            break;
        case IOGroup::Outputs:
            for (int i = 0; i < 8; ++i)
            {
                const auto& pwm = status.pwm[i];
                if ((group.bits >> i & 1u) == 0)
                    continue;
                if (pwm.freq != 0 && pwm.duty != 0)
                    out.Add ((int32_t) pwm.duty, status.pwmKind);
                else
                    out.Add (status.outputs >> i & 1u);
            }
            break;
        case IOGroup::OutputsAndPwm:
            out.AddBits (status.outputs, group.bits);
            for (int i = 0; i < status.pwmCount; ++i)
                out.Add ((int32_t) status.pwm[i].duty, status.pwmKind);
            break;
        case IOGroup::Pwm:
            for (const int channel : {0, 1, 5})
                out.Add ((int32_t) status.pwm[channel].duty, status.pwmKind);
            break;
        case IOGroup::Inputs: out.AddBits (status.inputs, group.bits); break;
        case IOGroup::Limits: out.AddBits (status.limits, group.bits); break;
        case IOGroup::Jog:
            out.AddBits (status.jogInputs, group.bits);
            out.Add ((int) (20000.0 * potLevel (status, settings)), 20000);
            break;
        case IOGroup::Ctrl: out.AddBits (status.ctrl, group.bits); break;
        case IOGroup::Aux:
            for (int i = 0; i < 4; ++i)
                out.Add (status.aux[i], status.auxKind);
            break;
        case IOGroup::Ext1In: out.AddBits (status.extIn[0], group.bits); break;
        case IOGroup::Ext2In: out.AddBits (status.extIn[1], group.bits); break;
        case IOGroup::Ext1Out: out.AddBits (status.extOut[0], group.bits); break;
        case IOGroup::Ext2Out: out.AddBits (status.extOut[1], group.bits); break;
    }
    return out.count;
}

void ControllerWithIO::TellModel()
{
    auto& status = services.GetStatus();
    status.controllerKind = kind;
    status.serial = serial;
    status.hwVersion = firmwareVersion;
    status.versionValid = firmwareVersion == requiredVersion;
    status.outputCount = 8;
    status.pwmCount = 3;
    status.pwmKind = 100000;
    status.inputCount = 8;
    status.limitCount = 9;
    status.jogCount = 11;
    status.ctrlCount = 14;
    status.auxCount = 4;
    status.auxKind = 1023;
    status.extInCount = 32;
    status.extOutCount = 32;
}
