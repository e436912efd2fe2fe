#pragma once

#include "devices/link/CtrlFrame.h"
#include "devices/link/FrameSocket.h"

#include <array>
#include <functional>
#include <memory>

/** How an exchange ended. Below 0 the device can't be relied on any more, CtrlGivenUp apart. */
enum CtrlResult : int
{
    CtrlAccepted = 0,
    CtrlDuplicate = 1,   // accepted before, and its answer lost: this one carries no news
    CtrlSendFailed = -1, // the network refused it
    CtrlBadRequest = -2, // no such command, or not for this device
    CtrlNoAnswer = -10,  // after all repetitions
    CtrlNoLink = -101,
    CtrlRefused = -151, // values that no device may get; nothing was sent
    CtrlGivenUp = -200  // CtrlContext::MustStop
};

struct CtrlContext;

/** The way to one open device. */
class CtrlLink
{
public:
    enum class Sent
    {
        Yes,
        Again, // not this time
        Never
    };
    using Got = Reception; // a frame is in the context's Response

    virtual ~CtrlLink() = default;
    virtual int GetMaxSends (const CtrlContext& context) const = 0;
    /** How long an answer is waited for, in ms. */
    virtual double GetPatience (const CtrlContext& context) const = 0;
    virtual Sent Send (const CtrlContext& context) = 0;
    virtual Got Receive (CtrlContext& context, double waitMs) = 0;

    int disturbances = 0; // attempts of this exchange that failed because the cable was disturbed
};

/**
    One open device, with what it said last. Functions that take one never throw; a failed exchange leaves it usable. Only one
    thread at a time may use it: the holder of the controller's lock, if it is a driver's.
*/
struct CtrlContext
{
    enum LinkType
    {
        Usb = 1,
        Udp = 2,
        Tcp = 3
    };

    std::unique_ptr<CtrlLink> Link;
    int32_t Type = 0;
    uint32_t SubType = 0; // a CtrlDeviceCode
    uint32_t Serial = 0;
    uint32_t VersionMain = 0; // yyyymmdd
    uint32_t VersionBoot = 0; // only known from ctrlOpenUsb
    bool BootLoader = false;
    uint16_t UsbVid = 0;
    uint16_t UsbPid = 0;
    uint8_t UsbBus = 0;
    std::array<uint8_t, 8> UsbPorts{}; // from the root hub down
    CtrlInfo Info;

    uint8_t RequestId = 0;
    double AnswerTime = 50.0;                    // ms that the last answers took, repetitions included
    uint32_t RequestLength = sizeof (CtrlFrame); // lengths and time-outs (ms) count for USB only
    uint32_t ResponseLength = sizeof (CtrlFrame);
    uint32_t RequestTimeout = 10;
    uint32_t ResponseTimeout = 10;
    CtrlFrame Request;
    CtrlFrame Response;

    uint32_t CommCnt = 0;
    uint32_t RetriesSendCnt = 0;
    uint32_t RetriesReadCnt = 0;
    uint32_t ErrorTransferCnt = 0;
    uint32_t DuplicateCnt = 0;

    CtrlStatus Status;
    bool StatusValid = false; // Status is new; its reader clears this flag
    CtrlConfig Config;
    CtrlStatusExt StatusExt;
    bool StatusExtValid = false;

    /** Asked at least every 10 ms while an exchange waits; true ends it with CtrlGivenUp. */
    std::function<bool()> MustStop;
    /** Asked before each time that the next request is sent; false ends its exchange with CtrlGivenUp. */
    std::function<bool()> MaySend;
};

constexpr uint32_t ctrlAnySerial = 0xFFFFFFFF;

/** Opens and identifies a device; null when it isn't there. The address (first octet in the lowest byte) and port are for
 * networks. */
std::unique_ptr<CtrlContext> ctrlOpen (int type, uint32_t serial, uint32_t address, int port);

/**
    For maintenance: a device on USB whatever it runs, boot loader and first generation included. Without ports, the first one.
    deviceCode: what was found there, even when it can't be opened; 0 nothing.
*/
std::unique_ptr<CtrlContext> ctrlOpenUsb (uint16_t vendorId, uint16_t productId, uint8_t bus, const std::array<uint8_t, 8>& ports,
                                          uint32_t& deviceCode);

/** Starts a request with an empty payload. */
int ctrlRequestInit (CtrlContext& context, unsigned command, uint16_t p1, uint16_t p2);
/** Sends the request until the device has answered it. */
int ctrlTransact (CtrlContext& context);
/** Sends a request that the device can't answer, such as a restart. */
int ctrlTransactOnce (CtrlContext& context);
