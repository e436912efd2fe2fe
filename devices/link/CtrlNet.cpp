#include "devices/link/CtrlNet.h"

// A lost frame must be repeated before the moves that the device holds (some 600 ms) have run out; but a late answer is none that
// is lost, and a network that is gone for seconds comes back. An e-stop goes out as often as it can, for just as long.
// So the first repetitions follow as fast as the link answers, the others at growing distances.
static constexpr double patience[] = {100, 140, 200, 280, 400, 560, 780, 1100, 1500, 2100, 3000, 3440}; // ms
static constexpr int fastRepetitions = 8;
static constexpr double estopInterval = 25.0;
static constexpr int estopSends = 576;
static constexpr double searchPatience = 120.0; // somebody waits to hear whether there is a device at all

int CtrlNetLink::GetMaxSends (const CtrlContext& context) const
{
    if (context.Request.command == CtrlCommand::EStop)
        return estopSends;
    return (context.SubType == CtrlUnidentified ? 0 : fastRepetitions) + (int) std::size (patience);
}

double CtrlNetLink::GetPatience (const CtrlContext& context, int send) const
{
    if (context.Request.command == CtrlCommand::EStop)
        return estopInterval;
    if (context.SubType == CtrlUnidentified)
        return searchPatience;
    return send < fastRepetitions ? std::clamp (2.0 * context.AnswerTime, 25.0, 100.0) : patience[send - fastRepetitions];
}

CtrlLink::Sent CtrlNetLink::Send (const CtrlContext& context)
{
    return socket->Send (&context.Request, sizeof (context.Request)) ? Sent::Yes : Sent::Never;
}

CtrlLink::Got CtrlNetLink::Receive (CtrlContext& context, double waitMs)
{
    return socket->Receive (&context.Response, sizeof (context.Response), waitMs);
}
