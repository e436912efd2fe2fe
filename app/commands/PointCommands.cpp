/*
 * Fills, empties, prints and saves the program's list of measured points. Changes made to the list
 * here hold pointsLock, because a running program may add points at the same time. Work that takes
 * long uses a copy, so that the lock is not held while a dialog is open or a file is written. The
 * commands do nothing during an edit gesture or while the user interface is not up.
 */
#include "app/commands/Commands.h"
#include "app/commands/FileTypes.h"
#include "app/commands/Places.h"
#include "app/core/Globals.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"

namespace
{
using Kestrovan::Poly;

Interpreter::ProgramCls& program()
{
    return *Globals().program;
}

// Programs measure meanwhile, so what takes long works on a copy.
void copyPoints (Poly& copy)
{
    const std::lock_guard<std::mutex> guard (program().pointsLock);
    program().points.CopyTo (copy);
}

bool addPoint (const POSITION& position)
{
    const std::lock_guard<std::mutex> guard (program().pointsLock);
    program().points.AddVertex (new Kestrovan::Vertex (position));
    return true;
}
}

// What was measured stays when the file holds no points.
bool CommandsCls::machine_PointsLoad()
{
    if (IsEditGesture() || ! Globals().uiUp)
        return false;
    juce::String extension, filter;
    const juce::File file (ShowFileDialog (FilePoints, lastPointFile, false, extension, filter));
    if (! file.existsAsFile())
        return false;
    // Remembered before loading, so the next dialog starts from this file even if it held no
    // points.
    lastPointFile = file;
    if (program().LoadPoints (file.getFullPathName().toStdString()))
        return true;
    Globals().PostWarning (Translate ("The file holds no points!") + "\n" + file.getFullPathName());
    return false;
}

// Shared by the save commands: asks for a path, copies the points and hands both to the writer. A
// writer's result above zero counts as saved.
bool CommandsCls::SavePoints (FileTypeEnum type, juce::File& last,
                              const std::function<int (const Poly&, const std::string&)>& save)
{
    if (IsEditGesture() || ! Globals().uiUp)
        return false;
    juce::String extension, filter;
    const auto path = ShowFileDialog (type, last, true, extension, filter);
    if (path.isEmpty())
        return false;
    last = juce::File (path);
    // Copied after the dialog has closed, so points measured while it was open are included.
    Poly points;
    copyPoints (points);
    const bool saved = save (points, path.toStdString()) > 0;
    // An empty list also gives false, but without a warning, as there was nothing to lose.
    if (! saved && points.GetCount() > 0)
        Globals().PostWarning (Translate ("The points could not be saved!") + "\n" + path);
    return saved;
}

bool CommandsCls::machine_PointsSave()
{
    // The program writes its own list, so here the copy only tells whether an empty list explains
    // the failure.
    return SavePoints (FilePoints, lastPointFile,
                       [] (const Poly&, const std::string& path) { return program().SavePoints (path); });
}

bool CommandsCls::machine_PointsSaveStl()
{
    return SavePoints (FileStl, lastStlFile, [] (const Poly& points, const std::string& path) { return points.SaveStl (path); });
}

bool CommandsCls::machine_PointsSaveDxf()
{
    return SavePoints (FileDxf, lastDxfFile, [] (const Poly& points, const std::string& path) { return points.SaveDxf (path); });
}

bool CommandsCls::machine_PointsToOutput()
{
    if (IsEditGesture() || ! Globals().uiUp)
        return false;
    Poly points;
    // Printing works on a copy, so points measured meanwhile don't disturb the loop.
    program().CopyPointsForDisplay (points);
    juce::StringArray lines;
    points.ToStringArray (lines);
    for (const auto& line : lines)
        Globals().Print (line, true);
    Globals().Print ({}, false);
    return true;
}

bool CommandsCls::machine_PointsClear()
{
    if (IsEditGesture() || ! Globals().uiUp)
        return false;
    const std::lock_guard<std::mutex> guard (program().pointsLock);
    program().points.Clear();
    return true;
}

bool CommandsCls::machine_PointsAddFromPosition()
{
    // The position is read last, once it is clear that the point may be added.
    return ! IsEditGesture() && Globals().uiUp && addPoint (Globals().machineState->GetMotorPosition());
}

bool CommandsCls::machine_PointsAddFromCamera()
{
    return ! IsEditGesture() && Globals().uiUp && addPoint (cameraPosition());
}
