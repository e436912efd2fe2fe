#include "devices/link/CtrlNet.h"

// A lost frame must be repeated before the moves that the device holds (some 600 ms) have run out; but a late answer is none that
// is lost, and a network that is gone for seconds comes back. An e-stop goes out as often as it can, for just as long.
// So the first repetitions follow as fast as the link answers, the others at growing distances.
static constexpr int sends = 12, fastSends = 7;
static constexpr double patience[sends - fastSends] = {800, 1500, 2700, 4000, 5000}; // ms
static constexpr double estopInterval = 25.0;
static constexpr int estopSends = 576;
static constexpr double searchPatience = 120.0; // somebody waits to hear whether there is a device at all

int CtrlNetLink::GetMaxSends (const CtrlContext& context) const
{
    return context.Request.command == CtrlCommand::EStop ? estopSends : sends;
}

double CtrlNetLink::GetPatience (const CtrlContext& context, int send) const
{
    if (context.Request.command == CtrlCommand::EStop)
        return estopInterval;
    if (context.SubType == CtrlUnidentified)
        return searchPatience;
    return send < fastSends ? std::clamp (2.0 * context.AnswerTime, 25.0, 100.0) : patience[send - fastSends];
}

CtrlLink::Sent CtrlNetLink::Send (const CtrlContext& context)
{
    return socket->Send (&context.Request, sizeof (context.Request)) ? Sent::Yes : Sent::Never;
}

CtrlLink::Got CtrlNetLink::Receive (CtrlContext& context, double waitMs)
{
    return socket->Receive (&context.Response, sizeof (context.Response), waitMs);
}
