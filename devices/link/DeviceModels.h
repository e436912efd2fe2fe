#pragma once

#include "devices/link/CtrlFrame.h"

#include <algorithm>
#include <iterator>

// As the settings keep it.
enum class DeviceModel : int32_t
{
    Simulation = 0,
    Arlo = 1,
    ArloBootloader = 2,
    Bexa = 17,
    BexaBootloader = 18,
    Bexa2 = 19,
    Bexa2Bootloader = 20,
    CirraV1 = 33,
    CirraV1Bootloader = 34,
    Cirra = 49, // from here on, the bootloader's code is 256 higher
    Dovra = 50,
    Elma = 51,
    Fusca = 52,
    CirraBootloader = 305,
    DovraBootloader = 306,
    ElmaBootloader = 307,
    FuscaBootloader = 308,
    PoKeys = 4096,
    PoKeys57CNC = 4097,
    PoKeys57CNCdb25 = 4113
};

struct DeviceModelInfo
{
    DeviceModel model;
    const char* name;
    // How its serial text on USB begins. A dot stands before the serial number; older models have that in their identity.
    const char* serialText = "";
    uint32_t code = 0; // a CtrlDeviceCode, of those that the link can talk to
};

constexpr DeviceModelInfo deviceModels[] = {
    {DeviceModel::Simulation, "Simulation"},
    {DeviceModel::Arlo, "Kestrovan ARLO", "000000010001"},
    {DeviceModel::ArloBootloader, "Kestrovan ARLO (bootloader)"},
    {DeviceModel::Bexa, "Kestrovan BEXA", "000000020001"},
    {DeviceModel::BexaBootloader, "Kestrovan BEXA (bootloader)", "900000020001"},
    {DeviceModel::Bexa2, "Kestrovan BEXA"},
    {DeviceModel::Bexa2Bootloader, "Kestrovan BEXA (bootloader)"},
    {DeviceModel::CirraV1, "Kestrovan CIRRA (v1)", "000000030001", CtrlFirstGeneration},
    {DeviceModel::CirraV1Bootloader, "Kestrovan CIRRA (v1) (bootloader)", "900000030001"},
    {DeviceModel::Cirra, "Kestrovan CIRRA", "0003009.", CtrlCirra},
    {DeviceModel::Dovra, "Kestrovan DOVRA", "0003004.", CtrlDovra},
    {DeviceModel::Elma, "Kestrovan ELMA", "000300e.", CtrlElma},
    {DeviceModel::Fusca, "Kestrovan FUSCA", "000300d.", CtrlFusca},
    {DeviceModel::CirraBootloader, "Kestrovan CIRRA (bootloader)", "9003009.", CtrlCirra},
    {DeviceModel::DovraBootloader, "Kestrovan DOVRA (bootloader)", "9003004.", CtrlDovra},
    {DeviceModel::ElmaBootloader, "Kestrovan ELMA (bootloader)", "900300e.", CtrlElma},
    {DeviceModel::FuscaBootloader, "Kestrovan FUSCA (bootloader)", "900300d.", CtrlFusca},
    {DeviceModel::PoKeys, "PoLabs PoKeys"},
    {DeviceModel::PoKeys57CNC, "PoLabs PoKeys57CNC"},
    {DeviceModel::PoKeys57CNCdb25, "PoLabs PoKeys57CNCdb25"},
    // Of a family without a name
    {DeviceModel::Simulation, "", "0003000.", CtrlUnidentified},
    {DeviceModel::Simulation, "", "9003000.", CtrlUnidentified},
};

/** The first row that fits; null: there is none. */
template <typename Rule>
const DeviceModelInfo* findDeviceModel (const Rule& fits)
{
    const auto* found = std::find_if (std::begin (deviceModels), std::end (deviceModels), fits);
    return found != std::end (deviceModels) ? found : nullptr;
}
