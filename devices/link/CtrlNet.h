#pragma once

#include "devices/link/CtrlContext.h"

#include <netinet/in.h>

/** A controller on the network. */
class CtrlNetLink : public CtrlLink
{
public:
    CtrlNetLink (int socketHandle, const sockaddr_in& deviceAddress, bool isDatagram);
    ~CtrlNetLink() override;

    int GetMaxSends() const override { return 12; }
    double GetPatience (const CtrlContext& context, int send) const override;
    Sent Send (const CtrlContext& context) override;
    Got Receive (CtrlContext& context, double waitMs) override;

private:
    const int socket;
    const sockaddr_in address;
    const bool datagram; // else a stream
    size_t filled = 0;   // bytes of a frame that the stream has delivered so far
};

/** Null when the device can't be reached. */
std::unique_ptr<CtrlNetLink> ctrlNetLinkOpen (uint32_t address, int port, bool datagram);
