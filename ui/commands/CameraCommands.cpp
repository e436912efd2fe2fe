/*
 * Measures how far the camera sits from the tool and keeps the result in the settings. A mark
 * stores the motor position in cameraMark, and a later read subtracts the position of that moment
 * from it, so the mark has to come first. During an edit gesture the commands do nothing and
 * answer false.
 */
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "motion/engine/MachineState.h"
#include "ui/dialogs/CameraDialog.h"
#include "ui/widgets/DialogHost.h"

// The tool marks a feature, then the camera is moved over it and read: the way between is the camera's offset at that height.

bool CommandsCls::machine_CameraMark()
{
    if (IsEditGesture())
        return false;
    cameraMark = Globals().machineState->GetMotorPosition();
    return true;
}

bool CommandsCls::ReadCameraOffset (double offset[3])
{
    if (IsEditGesture())
        return false;
    const auto position = Globals().machineState->GetMotorPosition();
    const auto way = cameraMark - position;
    // X and Y are the way back to the mark, Z is the height itself: marked at X 10, read at X 4
    // and Z 25, it gives 6 and 25.
    const double measured[3] = {way.X, way.Y, position.Z};
    for (int i = 0; i < 3; ++i)
        offset[i] = way.IsValid() ? measured[i] : 0.0;
    return true;
}

bool CommandsCls::machine_CameraRead1()
{
    return ReadCameraOffset (Settings().cameraOffset1);
}
bool CommandsCls::machine_CameraRead2()
{
    return ReadCameraOffset (Settings().cameraOffset2);
}

bool CommandsCls::machine_CameraOffsetDialog()
{
    if (IsEditGesture() || ! Globals().uiUp || ! makeWay())
        return false;
    Globals().SetLock (true);
    openDialog (new Comp_CamOffset,
                [this] (int) // its OK keeps the values
                {
                    Globals().SetLock (false);
                    RequestRefresh();
                });
    return true;
}

bool CommandsCls::machine_CameraCalibrateScale()
{
    auto& s = Settings();
    if (IsEditGesture())
        return false;
    // Without a distance the old scale stays, and the answer is still true.
    if (s.cameraCalDist > 0.0)
        s.displayCamScale = s.displayCamSlider / s.cameraCalDist;
    return true;
}
