#include "devices/link/CtrlNet.h"

// A late answer isn't lost, and a network that is gone for seconds comes back.
static constexpr double longestGap = 14400.0; // ms
static constexpr double leastPatience = 25.0, longestAnswer = 100.0;
static constexpr double searchPatience = 120.0; // ms; the operator waits to hear whether there is a device at all
static constexpr int searchSends = 12;

int CtrlNetLink::GetMaxSends (const CtrlContext& context) const
{
    return context.SubType == CtrlUnidentified ? searchSends : int (longestGap / GetPatience (context));
}

double CtrlNetLink::GetPatience (const CtrlContext& context) const
{
    if (context.Request.command == CtrlCommand::EStop)
        return leastPatience;
    return context.SubType == CtrlUnidentified ? searchPatience
                                               : std::clamp (2.0 * context.AnswerTime, leastPatience, longestAnswer);
}

/** A datagram that can't be sent counts as lost on its way: the computer's own address may be gone for a moment. */
CtrlLink::Sent CtrlNetLink::Send (const CtrlContext& context)
{
    const bool mayGetLost = context.Type == CtrlContext::Udp && context.SubType != CtrlUnidentified;
    return socket->Send (&context.Request, sizeof (context.Request)) || mayGetLost ? Sent::Yes : Sent::Never;
}

CtrlLink::Got CtrlNetLink::Receive (CtrlContext& context, double waitMs)
{
    return socket->Receive (&context.Response, sizeof (context.Response), waitMs);
}
