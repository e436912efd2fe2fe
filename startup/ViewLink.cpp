#include "startup/ViewLink.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "app/core/UserInterface.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"

void ViewLink::Read (ViewValues& values)
{
    values.machinePosition = globals.machineState->GetMotorPosition().FillInvalid (POSITION::Zero());

    const auto& state = globals.program->state;
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    values.workOrigin = state.GetProgramOrigin (values.workOriginAngleXY, values.workOriginAngleUV);
    values.coordSysOrigin = state.GetCoordSysOffset (values.coordSysAngle);
    values.home1 = state.home1;
    values.home2 = state.home2;
    values.toolNumber = state.currentTool;
    if (const auto* tool = state.toolTable.Find (state.currentTool))
    {
        values.toolDiameter = std::isfinite (tool->diameter) ? tool->diameter : 0.0;
        values.toolOffset = tool->offset.GetXYZ().ValidOrZero();
    }
}

bool ViewLink::GetExtents (ViewExtents& extents)
{
    Interpreter::ProgramSummary summary;
    double size;
    int lines;
    if (! globals.program->GetResults (summary, size, lines))
        return false;
    extents = {summary.minAll, summary.maxAll, summary.minFeed, summary.maxFeed};
    return true;
}

int ViewLink::GetRunningLine()
{
    const auto& engine = *globals.motionEngine;
    return engine.GetRunItemCount() == 0 && globals.commands->IsControllerRunning() ? engine.GetLastLine() : -1;
}

juce::File ViewLink::GetModelFile()
{
    return globals.GetProfileFolder().getChildFile ("3dObj.txt");
}

POSITION ViewLink::GetMachinePosition()
{
    return globals.machineState->GetMotorPosition();
}

POSITION ViewLink::GetWorkPosition()
{
    return globals.machineState->GetWorkPosition();
}

void ViewLink::CenterView()
{
    globals.commands->CenterViewOnPosition();
}

void ViewLink::FocusWindow()
{
    if (auto* ui = globals.userInterface.load())
        if (auto* form = ui->GetForm())
            form->getTopLevelComponent()->grabKeyboardFocus();
}
