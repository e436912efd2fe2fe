#pragma once

#include "devices/link/CtrlContext.h"

/** A controller on the network. */
class CtrlNetLink : public CtrlLink
{
public:
    explicit CtrlNetLink (std::unique_ptr<FrameSocket> openSocket) : socket (std::move (openSocket)) {}

    int GetMaxSends (const CtrlContext& context) const override;
    double GetPatience (const CtrlContext& context) const override;
    Sent Send (const CtrlContext& context) override;
    Got Receive (CtrlContext& context, double waitMs) override;

private:
    const std::unique_ptr<FrameSocket> socket;
};
