#include "devices/link/CtrlNet.h"

/** A lost frame must be repeated before the moves that the device holds have run out. The last send has all the time. */
double CtrlNetLink::GetPatience (const CtrlContext&, int send) const
{
    return send < GetMaxSends() - 1 ? 25.0 : 1200.0;
}

CtrlLink::Sent CtrlNetLink::Send (const CtrlContext& context)
{
    return socket->Send (&context.Request, sizeof (context.Request)) ? Sent::Yes : Sent::Never;
}

CtrlLink::Got CtrlNetLink::Receive (CtrlContext& context, double waitMs)
{
    return socket->Receive (&context.Response, sizeof (context.Response), waitMs);
}
