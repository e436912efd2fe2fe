#include "devices/link/CtrlNet.h"

// A lost frame must be repeated before the moves that the device holds (some 600 ms) have run out; but a late answer is none that
// is lost, and a network that is gone for seconds comes back. An e-stop goes out as often as it can, for just as long, and what
// is urgent as often as the link answers. Of the others, only the first repetitions do, and then at growing distances.
static constexpr double patience[] = {25, 25, 50, 100, 150, 200, 300, 600, 1200, 2400, 4000, 5350}; // ms
static constexpr double longestGap = 14400.0;
static constexpr double longestAnswer = 100.0;
static constexpr double estopInterval = 25.0;
static constexpr double searchPatience = 120.0; // somebody waits to hear whether there is a device at all

int CtrlNetLink::GetMaxSends (const CtrlContext& context) const
{
    const bool isSteady = context.Urgent || context.Request.command == CtrlCommand::EStop;
    return isSteady ? int (longestGap / GetPatience (context, 0)) : (int) std::size (patience);
}

double CtrlNetLink::GetPatience (const CtrlContext& context, int send) const
{
    if (context.Request.command == CtrlCommand::EStop)
        return estopInterval;
    if (context.SubType == CtrlUnidentified)
        return searchPatience;
    return std::max (patience[context.Urgent ? 0 : send], std::min (2.0 * context.AnswerTime, longestAnswer));
}

CtrlLink::Sent CtrlNetLink::Send (const CtrlContext& context)
{
    return socket->Send (&context.Request, sizeof (context.Request)) ? Sent::Yes : Sent::Never;
}

CtrlLink::Got CtrlNetLink::Receive (CtrlContext& context, double waitMs)
{
    return socket->Receive (&context.Response, sizeof (context.Response), waitMs);
}
