#pragma once

#include "devices/link/FrameSocket.h"
#include "devices/pokeys/PkFrame.h"
#include "devices/pokeys/PkModels.h"
#include "devices/pokeys/PkPulse.h"

#include <optional>
#include <string>
#include <vector>

/** How a request ended. */
enum PkResult : int
{
    PkDone = 0,
    PkFailed = -1, // no link, the network refused the request, or the device reports a failure
    PkNoAnswer = -10,
    PkBadIndex = -20,
    PkNotCapable = -30 // the device has no such thing; nothing was sent
};

enum PkLinkType : uint8_t
{
    PkLinkHid = 0,
    PkLinkNet = 1,
    PkLinkBulk = 2
};

struct PkDevice;

/** The way to one open device. */
class PkLink
{
public:
    virtual ~PkLink() = default;
    virtual int GetMaxSends (const PkDevice&) const { return 2; }
    /** How long the answer to the n-th send (from 0) of the device's request is waited for, in ms. */
    virtual double GetPatience (const PkDevice& device, int send) const = 0;
    virtual bool Send (const void* bytes, size_t size) = 0;
    virtual Reception Receive (PkFrame& answer, double waitMs) = 0;
    /** After a send that got no answer. */
    virtual void Recover() {}
};

struct PkPin
{
    int32_t counterValue = 0;
    int32_t analogValue = 0;
    uint8_t function = 0;
    uint8_t counterOptions = 0;
    uint8_t inputValue = 0;
    uint8_t outputValue = 0;
    bool counterCapable = false;
    uint8_t optionC1 = 0, optionC2 = 0, optionC3 = 0;
    uint8_t optionD7[4] = {};
    bool outputAlternate = false; // its output goes to a mask of its own
};

/** What the device keeps of one; no request reads it. */
using PkEncoder = std::array<uint8_t, 16>;

/** As the device keeps them. */
struct PkNetSettings
{
    uint8_t netByte = 0;
    std::array<uint8_t, 4> netAddressA{}, netAddressB{}, netAddressC{}, netAddressD{};
    uint16_t netValue16 = 0;
    uint8_t netFlags = 0;
};

/** One open device, with what it said last. One thread at a time may use it. */
struct PkDevice : PkModel
{
    std::shared_ptr<PkLink> link; // copies of the record have the same
    PkLinkType connectionType = PkLinkHid;

    uint32_t serialNumber = 0;
    std::string deviceName; // the user's, else that of its type
    std::string buildDate;
    uint8_t firmwareVersion = 0, firmwareRevision = 0;
    uint8_t option8F = 0, option8FToWrite = 0;
    std::optional<PkNetSettings> netSettings;

    std::vector<PkPin> pins;
    std::vector<PkEncoder> encoders;
    uint32_t pwmPeriod = 0;
    std::vector<uint32_t> pwmDuty;
    std::vector<uint8_t> pwmEnabled;
    std::vector<uint8_t> pwmPinMap; // the pin of each channel, from 1
    uint32_t word38 = 0;
    std::vector<uint8_t> bytesDA;
    PkPulseEngine pe;

    // How long a device on the network is waited for: a request is sent at most sendRetries + 2 times.
    uint32_t sendRetries = 3, receiveRetries = 10, receiveTimeoutMs = 100;

    uint8_t requestId = 0;
    PkFrame request;
    PkFrame reply;
    std::array<uint8_t, 448> multiPayload{};
};

/** Starts a request with an empty payload. */
inline void pkRequestInit (PkFrame& request, uint8_t command, uint8_t p1 = 0, uint8_t p2 = 0, uint8_t p3 = 0, uint8_t p4 = 0)
{
    request = {{{0, command, p1, p2, p3, p4}}};
}

/** Sends the request until the device has answered it. */
int pkTransact (PkDevice& device);
/** The same with the large payload. HID has none. */
int pkTransactMulti (PkDevice& device);
/** Sends the request once and waits for nothing. */
int pkSendNoReply (PkDevice& device);

/** A request without payload. */
inline int pkAsk (PkDevice& device, uint8_t command, uint8_t p1 = 0, uint8_t p2 = 0, uint8_t p3 = 0, uint8_t p4 = 0)
{
    pkRequestInit (device.request, command, p1, p2, p3, p4);
    return pkTransact (device);
}
