#include "core/Clock.h"
#include "devices/link/CtrlContext.h"

#include <algorithm>
#include <cstring>

uint8_t CtrlFrame::CalcChecksum() const
{
    return uint8_t (code + command + (p1 & 0xFF) + (p1 >> 8) + (p2 & 0xFF) + (p2 >> 8) + id);
}

int ctrlRequestInit (CtrlContext& context, unsigned command, uint16_t p1, uint16_t p2)
{
    if (command > 255)
        return CtrlBadRequest;
    context.Request = {};
    context.Request.code = CtrlFrame::Request;
    context.Request.command = (uint8_t) command;
    context.Request.p1 = p1;
    context.Request.p2 = p2;
    return CtrlAccepted;
}

static constexpr double longestSlice = 10.0; // ms between two looks at MustStop

static bool mustStop (const CtrlContext& context)
{
    return context.MustStop && context.MustStop();
}

/** CtrlNoAnswer also when the device refuses: the request is then sent again. */
static int awaitAnswer (CtrlContext& context, double patience)
{
    const auto& answer = context.Response;
    const double end = Clock::Milliseconds() + patience;
    for (bool first = true;; first = false)
    {
        if (mustStop (context))
            return CtrlGivenUp;
        const double left = end - Clock::Milliseconds();
        if (left <= 0.0)
            return CtrlNoAnswer;
        if (! first)
            ++context.RetriesReadCnt;
        const auto got = context.Link->Receive (context, std::min (left, longestSlice));
        if (got == CtrlLink::Got::Broken)
            return CtrlNoAnswer;
        if (got == CtrlLink::Got::Nothing || answer.id != context.RequestId || answer.checksum != answer.CalcChecksum())
            continue;

        switch (answer.code)
        {
            case CtrlFrame::Accepted: ++context.CommCnt; return CtrlAccepted;
            case CtrlFrame::Repeated:
                ++context.CommCnt;
                ++context.DuplicateCnt;
                return CtrlDuplicate;
            case CtrlFrame::Rejected:
            case CtrlFrame::RejectedToo: return CtrlNoAnswer;
            default: break;
        }
    }
}

static int exchange (CtrlContext& context, bool readAnswer)
{
    if (context.Link == nullptr)
        return CtrlNoLink;
    if (context.Type != CtrlContext::Usb && context.SubType != CtrlUnidentified && ! IsCtrlModel (context.SubType))
        return CtrlBadRequest;

    // Every repetition carries the same id, so the device knows it as one.
    context.Request.id = ++context.RequestId;
    context.Request.checksum = context.Request.CalcChecksum();
    const auto maySend = std::exchange (context.MaySend, nullptr);
    context.Link->disturbances = 0;
    const double start = Clock::Milliseconds();
    for (int send = 0; send < context.Link->GetMaxSends (context); ++send)
    {
        if (mustStop (context) || (maySend && ! maySend()))
            return CtrlGivenUp;
        if (send > 0)
            ++context.RetriesSendCnt;
        const auto sent = context.Link->Send (context);
        if (sent == CtrlLink::Sent::Never)
            return CtrlSendFailed;
        if (sent == CtrlLink::Sent::Again || ! readAnswer)
            continue;
        const int result = awaitAnswer (context, context.Link->GetPatience (context));
        if (result != CtrlNoAnswer)
        {
            context.AnswerTime += 0.1 * (Clock::Milliseconds() - start - context.AnswerTime);
            return result;
        }
    }
    ++context.ErrorTransferCnt;
    return CtrlNoAnswer;
}

int ctrlTransact (CtrlContext& context)
{
    return exchange (context, true);
}

int ctrlTransactOnce (CtrlContext& context)
{
    return exchange (context, context.Type != CtrlContext::Usb);
}
