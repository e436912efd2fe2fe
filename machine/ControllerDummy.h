#pragma once

#include "machine/Controller.h"

/** Stands in while no controller is connected. It is never open, so nothing is ever sent to it. */
class ControllerDummy : public ControllerCls
{
public:
    bool Open() override { return false; }
    void Close() override {}
    bool Poll (int) override { return false; }
    bool IsOpen() override { return false; }
};
