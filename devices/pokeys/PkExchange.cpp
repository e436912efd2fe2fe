#include "core/Clock.h"
#include "devices/pokeys/PkDevice.h"

static constexpr size_t parts = 8, partPayload = 56;
using MultiRequest = std::array<PkFrame, parts>;

/** Frames that are damaged, or answer an earlier request, are passed over. */
static bool awaitAnswer (PkDevice& device, double end)
{
    for (double left; (left = end - Clock::Milliseconds()) > 0.0;)
    {
        const auto got = device.link->Receive (device.reply, left);
        if (got == Reception::Broken)
            return false;
        if (got == Reception::Frame && pkIsAnswer (device.reply, device.requestId))
            return true;
    }
    return false;
}

static double endOfWait (const PkDevice& device, int send)
{
    return Clock::Milliseconds() + device.link->GetPatience (device, send);
}

static int sendFailure (const PkDevice& device)
{
    return device.connectionType == PkLinkNet ? PkFailed : PkNoAnswer;
}

int pkTransact (PkDevice& device)
{
    if (device.link == nullptr)
        return PkFailed;
    for (int send = 0; send < device.link->GetMaxSends (device); ++send)
    {
        if (const int result = pkSendNoReply (device); result != PkDone)
            return result;
        if (awaitAnswer (device, endOfWait (device, send)))
            return PkDone;
        device.link->Recover();
    }
    return PkNoAnswer;
}

int pkSendNoReply (PkDevice& device)
{
    if (device.link == nullptr)
        return PkFailed;
    pkSeal (device.request, ++device.requestId);
    return device.link->Send (device.request.bytes.data(), sizeof (device.request.bytes)) ? PkDone : sendFailure (device);
}

/** Every part is a frame with an id of its own. The device answers the last one. */
static MultiRequest makeParts (PkDevice& device)
{
    constexpr uint8_t first = 8, last = 16;
    MultiRequest request;
    for (size_t i = 0; i < parts; ++i)
    {
        auto& part = request[i];
        part = device.request;
        part[PkFrame::Parameters] = uint8_t (i + (i == 0 ? first : i == parts - 1 ? last : 0));
        std::copy_n (device.multiPayload.begin() + i * partPayload, partPayload, part.bytes.begin() + PkFrame::Payload);
        pkSeal (part, ++device.requestId);
    }
    return request;
}

/** Over USB the answer tells whether the payload has arrived, and has a checksum for its own. */
static int awaitMultiAnswer (PkDevice& device, double end)
{
    constexpr uint8_t refused = 0xB1;
    while (awaitAnswer (device, end))
    {
        const auto& bytes = device.reply.bytes;
        if (bytes[PkFrame::Command] == refused)
            return PkNoAnswer;
        if (bytes[PkFrame::Command] == device.request[PkFrame::Command])
            return std::accumulate (bytes.begin() + PkFrame::Payload, bytes.end() - 1, uint8_t (0)) == bytes.back() ? PkDone
                                                                                                                    : PkNoAnswer;
    }
    device.link->Recover();
    return PkNoAnswer;
}

int pkTransactMulti (PkDevice& device)
{
    if (device.connectionType == PkLinkHid)
        return PkNoAnswer;
    if (device.link == nullptr)
        return PkFailed;
    if (device.connectionType == PkLinkBulk)
    {
        constexpr double patience = 500.0; // ms
        const auto request = makeParts (device);
        device.link->Send (request.data(), sizeof (request)); // whether it has arrived shows in the answer
        return awaitMultiAnswer (device, Clock::Milliseconds() + patience);
    }
    for (int send = 0; send < device.link->GetMaxSends (device); ++send)
    {
        const auto request = makeParts (device);
        if (! device.link->Send (request.data(), sizeof (request)))
            return PkFailed;
        if (awaitAnswer (device, endOfWait (device, send)))
            return PkDone;
    }
    return PkNoAnswer;
}
