#pragma once

#include "devices/discovery/ControllerList.h"
#include "devices/link/CtrlFrame.h"

#include <optional>

// Asks all controllers of the local network who they are.
class NetEnumCls
{
public:
    NetEnumCls (int port, uint32_t adapter); // the address of this computer to use, first octet in the lowest byte; 0 for all
    ~NetEnumCls();
    NetEnumCls (const NetEnumCls&) = delete;
    NetEnumCls& operator= (const NetEnumCls&) = delete;

    bool IsOpen() const { return socket >= 0; } // the port may be taken

    // One question; its answers come within a tenth of a second each.
    std::vector<ControllerInfo> Ask();

    static CtrlFrame MakeRequest (uint8_t id);
    static std::optional<ControllerInfo> ReadAnswer (const CtrlFrame& answer, uint8_t id); // none for anything else

    static juce::String FormatIp (uint32_t address);
    static juce::String FormatMac (uint64_t address);

private:
    void Send (const CtrlFrame& request);

    const int port;
    const uint32_t adapter;
    int socket = -1;
    uint8_t lastId = 0;
};
