#pragma once

#include "view3d/Source.h"

class MyGlobalsCls;

/** What the 3D view shows of the machine and of the loaded program. */
class ViewLink : public ViewSource
{
public:
    explicit ViewLink (MyGlobalsCls& globals) : globals (globals) {}

    void Read (ViewValues& values) override;
    bool GetExtents (ViewExtents& extents) override;
    int GetRunningLine() override;
    juce::File GetModelFile() override;
    POSITION GetMachinePosition() override;
    POSITION GetWorkPosition() override;
    void CenterView() override;
    void FocusWindow() override;

private:
    MyGlobalsCls& globals;
};
