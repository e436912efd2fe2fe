/*
 * Puts a settings record into force throughout the program. ChangeSettings frames a change: it
 * locks the window, stops the state manager, copies the old record, lets the caller edit the
 * shared one, saves it and hands the copy to SetMainSettings. That function passes the new values
 * on to the controller, kinematics, Python, sound, MIDI, interpreter, window and 3D view, in that
 * order. The copy travels along as "previous", so later steps can tell what changed; null means
 * that there is nothing to compare with. Opening a settings file and accepting edited settings
 * both take this path, and both refuse while the controller runs or a worker thread exists.
 */
#include "app/commands/Commands.h"
#include "app/commands/FileTypes.h"
#include "app/core/Globals.h"
#include "app/core/Scripting.h"
#include "app/core/StateManager.h"
#include "core/Clock.h"
#include "core/TextConvert.h"
#include "devices/hid/HidManager.h"
#include "interpreter/run/Program.h"
#include "interpreter/state/ProgramModes.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"
#include "motion/kinematics/Kinematics.h"
#include "settings/SettingsTable.h"
#include "sound/Midi.h"
#include "sound/Sound.h"
#include "view3d/View.h"

#include <future>

namespace
{
// Where called programs are looked for: the folders of the setting, then the profile's own.
void setSubprogramFolders (Interpreter::SubsPathCls& paths)
{
    const auto profile = Globals().GetProfileFolder();
    const auto scripts = profile.getChildFile ("Scripts");
    paths.Clear();
    paths.baseFolder = toWide (profile.getFullPathName());
    bool hasScripts = false;
    for (const auto& line : juce::StringArray::fromLines (juce::String (Settings().gcodeSubprocedureFolders)))
    {
        // getChildFile returns an absolute path unchanged, so a line may name a folder below the
        // profile or one elsewhere. Lines that lead to no folder are skipped.
        const auto folder = profile.getChildFile (line);
        if (! folder.isDirectory())
            continue;
        // Remembers whether the setting lists the profile's Scripts folder itself. Then it keeps
        // the place it was given there and is not added a second time at the end.
        hasScripts = hasScripts || folder == scripts;
        paths.AddLines (toWide (folder.getFullPathName()));
    }
    if (! hasScripts)
        paths.AddLines (toWide (scripts.getFullPathName()));
}

void setOptions (Interpreter::ProgramCls& program)
{
    // One base set is filled first and then assigned to the three sets of the program, so a value
    // set in the base after an assignment would miss that set. Commands take the base as it is,
    // runs add events, and the preview replaces what it needs.
    const auto& s = Settings();
    Interpreter::InterpOptions machine;
    machine.collectStatistics = false;
    machine.runOptionalBlocks = s.gcodeOptionalBlock != 0;
    machine.tolerateNonFinite = false;
    machine.feedWithoutMotion = 1;
    machine.replaceEWord = s.programUseEWord != 0;
    // These stay zero for commands and runs; the preview takes its limits from the settings below.
    machine.lineLimit = machine.timeLimit = machine.loopLimit = 0;
    machine.runTimeCorrection = 0.5;
    machine.arcTolerance = s.curveTolerance;
    machine.reportUndefinedMCodes = true;
    machine.runEvents = false;
    machine.drawArrows = machine.drawExtraMoves = false;
    program.commandOptions = machine;

    program.runOptions = machine;
    program.runOptions.runEvents = true;

    // The reference is bound to loadOptions after the assignment, so the lines below change the
    // preview alone. Events stay off there, as in the base.
    auto& preview = program.loadOptions = machine;
    preview.collectStatistics = true;
    preview.tolerateNonFinite = true;
    preview.lineLimit = s.uiLineLimit;
    preview.timeLimit = s.uiTimeLimit;
    preview.loopLimit = s.uiLoopLimit;
    preview.loopTime = 1000;
    preview.runTimeCorrection = s.uiRunTimeCorrection;
    // Preview arcs follow the resolution of the 3D view instead of the curve tolerance that runs
    // use.
    preview.arcTolerance = s.ui3DResolution;
    preview.drawArrows = true;
}

// What the 3D view builds its scene from.
bool sameScene (const SettingsStruct& a, const SettingsStruct& b)
{
    const auto holds = [] (const SettingRow& row)
    {
        // A row belongs to the scene if its key starts with one of these words. A new setting that
        // shapes the scene needs such a key or an entry here, or a change to it will not rebuild
        // the view.
        const juce::String key (row.key);
        const auto begins = {"ui3D",       "uiPositionAxisOrder", "uiPositionNoOfRows",
                             "motorLimit", "motionLimit",         "tooloffSensorPos"};
        return std::any_of (begins.begin(), begins.end(), [&] (const char* begin) { return key.startsWith (begin); });
    };
    const auto same = [&] (const SettingRow& row)
    {
        // Number of bytes to compare. A Double row with 3 elements gives 24 bytes; a row of
        // another kind counts as int, and 0 elements count as one. The rows picked above must
        // therefore stand for int or double fields.
        const size_t size =
            (row.kind == SettingKind::Double ? sizeof (double) : sizeof (int)) * size_t (std::max (1, row.elements));
        const auto field = [&] (const SettingsStruct& s) { return reinterpret_cast<const char*> (&s) + row.offset; };
        // Bytes are compared, not numbers: 0.0 and -0.0 count as different, which costs no more
        // than one extra rebuild.
        return std::memcmp (field (a), field (b), size) == 0;
    };
    const auto& rows = SettingsTable();
    return std::all_of (rows.begin(), rows.end(), [&] (const SettingRow& row) { return ! holds (row) || same (row); });
}

bool sameTransformation (const SettingsStruct& a, const SettingsStruct& b)
{
    // Compares exactly: the smallest difference in one element makes ApplyProgramSettings set the
    // transformation anew.
    return std::equal (std::begin (a.programTrans), std::end (a.programTrans), std::begin (b.programTrans));
}

// What follows from other settings as soon as they are in force, whatever their file says.
void deriveSettings (SettingsStruct& s)
{
    // The number comes from the settings and may be out of range, so it is held within the array
    // that is searched below. With 0 rows nothing is found and both flags go off.
    const int rows = juce::jlimit (0, int (std::size (s.uiPositionAxisOrder)), s.uiPositionNoOfRows);
    const auto shows = [&] (int first, int last)
    {
        return std::any_of (s.uiPositionAxisOrder, s.uiPositionAxisOrder + rows,
                            [=] (int axis) { return axis >= first && axis <= last; });
    };
    // Axes 3 to 5 are A, B, C and 6 to 8 are U, V, W. If the rows in use hold the axes 0, 1, 2 and
    // 4, the 4 turns on the ABC flag and the UVW flag stays off.
    s.positionShowsABC = shows (3, 5);
    s.positionShowsUVW = shows (6, 8);
    std::copy (std::begin (s.motorLimitNeg), std::end (s.motorLimitNeg), s.motionLimitNeg);
    std::copy (std::begin (s.motorLimitPos), std::end (s.motorLimitPos), s.motionLimitPos);
    std::copy (std::begin (s.motorLimitNegEn), std::end (s.motorLimitNegEn), s.motionLimitNegEn);
    std::copy (std::begin (s.motorLimitPosEn), std::end (s.motorLimitPosEn), s.motionLimitPosEn);
}

void applyKinematics (bool changed)
{
    // The object is replaced only if another kinematics was chosen or none exists yet. The
    // parameters are set in either case, because they can change while the id stays the same.
    auto* kinematics = KinematicsItem::GetCurrent (Settings().motionKinematicsId);
    if (changed || CurrentKinematics == nullptr)
        CurrentKinematics.reset (kinematics->Create());
    CurrentKinematics->SetParameters (kinematics->GetParameters());
}

void applyToView (Comp_OpenGL& view, bool sceneChanged)
{
    const auto& s = Settings();
    // The values named ui3DRotation are passed on as the offset of the scene, not as angles.
    view.SetSceneOffset (float (s.ui3DRotationX), float (s.ui3DRotationY), float (s.ui3DRotationZ));
    view.SetSceneScale (float (s.ui3DScaleX), float (s.ui3DScaleY), float (s.ui3DScaleZ));
    if (sceneChanged)
        view.RecreateContext();
}

// Settings reach the controller through its buffer: waits until it has taken them all.
void waitForController()
{
    auto& machine = *Globals().machineState;
    // Waiting ends after 500 ms at the latest, so a controller that takes no more data cannot hold
    // up the caller for good. The outcome is not reported; the caller goes on either way.
    const double end = Clock::Milliseconds() + 500.0;
    while (machine.IsInitialized() && ! machine.IsBufferEmpty() && Clock::Milliseconds() < end)
        Clock::Sleep (1.0);
}
}

// What the interpreter reads of the profile. Only the message thread may do this: the windows show the same tables.
void CommandsCls::ApplyProgramSettings (const SettingsStruct* previous)
{
    auto& program = *Globals().program;
    setSubprogramFolders (program.subsPaths);
    setOptions (program);

    auto& state = program.state;
    ModalValues before;
    {
        // The values in force are copied before LoadTables, so that they can be put back
        // afterwards. This lock is released before the files are read and taken again for the
        // changes below.
        const std::lock_guard<Interpreter::StateLock> guard (state.lock);
        before = state;
    }
    program.LoadTables (toWide (Globals().GetProfileFolder().getFullPathName()));

    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    // Set, not multiplied: applying the same settings again must not move the work.
    if (previous == nullptr || ! sameTransformation (*previous, Settings()))
        state.transform.SetAffine (Settings().programTrans);
    if (previous != nullptr)
    {
        // Without previous settings the state stays as the tables and settings left it. Otherwise
        // tool and switch values that were in force survive the reload.
        state.Take<ToolValues, WaySwitches> (before);
        state.toolChangeName.clear();
        // The spindle's button uses this speed, and an edge finder bursts at the default one.
        Interpreter::endSurfaceSpeed (before);
        // A speed in force is kept unless its setting was changed. With 12000 in force and an
        // unchanged setting of 10000, 12000 stays; if the setting becomes 8000, the old speed is
        // not put back. The feed below follows the same rule.
        if (previous->speedSpindle == Settings().speedSpindle)
            state.spindleSpeed = before.spindleSpeed;
        if (previous->speedFeed == Settings().speedFeed)
            state.feedPerMinute = before.feedPerMinute;
    }
    // Comes last, and still under the lock, so that it works with the transformation and tool
    // values set above.
    state.MachineToWork();
}

void CommandsCls::SetMainSettings (const SettingsStruct* previous)
{
    auto& globals = Globals();
    auto& s = Settings();
    auto& view = globals.view3D;
    const bool otherKinematics = previous == nullptr || previous->motionKinematicsId != s.motionKinematicsId;
    if (view != nullptr)
        view->StopTimer();

    // The device threads and the view's timer stand still while what they use is replaced; both
    // start again at the end.
    globals.hidManager->StopThreads();
    ConnectPrimaryController();
    applyKinematics (otherKinematics);
    globals.python->Initialise (juce::String (s.pythonLib));
    globals.sound->Initialize();
    globals.midiIn->Open();
    globals.midiOut->Open();

    // Reading the profile's files takes the longest: side by side, none of them waits for this thread.
    std::vector<std::future<void>> jobs;
    // std::launch::async gives each job a thread of its own. The jobs run beside one another and
    // beside ApplyProgramSettings, so none may rely on a result of the others.
    jobs.push_back (std::async (std::launch::async, [this] { IndexShortcuts(); }));
    jobs.push_back (std::async (std::launch::async, [&globals] { globals.stateManager->LoadEventExpressions(); }));
    jobs.push_back (std::async (std::launch::async, [&globals] { globals.hidManager->LoadDeviceFile(); }));

    // Stays on the calling thread, which therefore has to be the message thread.
    ApplyProgramSettings (previous);
    // wait, unlike get, does not throw a job's exception again. The lists must be finished before
    // the window updates and the device threads start.
    for (auto& job : jobs)
        job.wait(); // a job that failed leaves its list incomplete
    if (auto* ui = globals.userInterface.load())
        ui->UpdateSettings();
    // Must come before sameScene: the previous record holds derived limits, so the new one needs
    // its own derived first, or the two would not be comparable.
    deriveSettings (s);
    // With previous null, otherKinematics is true, and the || keeps the null pointer from being
    // followed.
    if (view != nullptr)
        applyToView (*view, otherKinematics || ! sameScene (*previous, s));

    globals.hidManager->StartThreads();
    waitForController();
    if (view != nullptr)
        view->StartTimer (s.ui3DRefresh);
}

void CommandsCls::SaveSettings()
{
    // A failure is reported and nothing more: ChangeSettings goes on, and the new values are in
    // force although the file does not hold them.
    if (! Globals().SaveSettings())
        Globals().PostWarning (Translate ("There is a problem accessing settings file."));
}

// Closes the program, and every part takes the changed settings over.
void CommandsCls::ChangeSettings (const std::function<void (SettingsStruct&)>& change)
{
    auto& globals = Globals();
    auto& s = Settings();
    globals.SetLock (true);
    globals.stateManager->Stop();

    const auto before = std::make_unique<SettingsStruct> (s);
    change (s);
    // Saved before deriveSettings runs. The derived fields may be out of date in the file, which
    // does no harm because they are worked out again whenever settings are applied.
    SaveSettings();
    SetMainSettings (before.get());

    globals.SetLock (false);
    globals.SetProgress (0);
    RequestRefresh();
    globals.RefreshWindow();
    // Started last, when the parts have the new settings. s refers to the shared record, so this
    // is already the new refresh rate.
    globals.stateManager->Start (s.uiRefreshRate);
}

bool CommandsCls::ApplySettingsFile (const juce::File& file, bool temporary, const juce::PropertySet* connection)
{
    // A file that does not load is turned down here, while the program is still open and the
    // settings are untouched.
    if (IsControllerRunning() || threadHandler.GetThreadCount() != 0 || ! SettingsUtilsCls().Load (file))
        return false;

    CloseProgram(); // it was made for another machine
    ChangeSettings (
        [&] (SettingsStruct& s)
        {
            // The window keeps its present place and size: they are noted before the file is
            // loaded and written back afterwards.
            const int x = s.displaySetX, y = s.displaySetY, w = s.displaySetW, h = s.displaySetH;
            Globals().LoadSettingsFile (file);
            // Connection values given by the caller replace those of the file; with null the
            // file's own stay in force.
            for (const auto& row : SettingsTable())
                if (connection != nullptr && juce::String (row.key).startsWith ("connection"))
                    row.Load (*connection, s);
            s.displaySetX = x;
            s.displaySetY = y;
            s.displaySetW = w;
            s.displaySetH = h;
            // A password from the file is not taken over; the whole array is cleared.
            std::fill (std::begin (s.password), std::end (s.password), L'\0');
            // Set inside the change, so it is in place when ChangeSettings comes to saving.
            s.saveDisabled = temporary;
        });
    return true;
}

bool CommandsCls::OpenSettingsFile()
{
    juce::String extension, filter;
    const auto path = ShowFileDialog (FileSettings, Globals().GetProfileFolder(), false, extension, filter);
    // The order matters: the question comes only after a file was chosen, and nothing is applied
    // without consent.
    return path.isNotEmpty() && MayReplaceSettings() && ApplySettingsFile (juce::File (path), false);
}

bool CommandsCls::SaveSettingsFileAs()
{
    juce::String extension, filter;
    const auto path = ShowFileDialog (FileSettings, Globals().GetProfileFolder(), true, extension, filter);
    // A cancelled dialog gives false without a warning; a failed save gives false with one.
    if (path.isEmpty())
        return false;
    const bool saved = Globals().SaveSettingsFile (juce::File (path));
    if (! saved)
        Globals().PostWarning (Translate ("There is a problem accessing settings file."));
    return saved;
}

bool CommandsCls::ApplyEditedSettings (const SettingsStruct& opened, const SettingsStruct& edited)
{
    if (IsControllerRunning() || threadHandler.GetThreadCount() != 0)
        return false;
    // The record as it was opened goes along with the edited one, so that edits can be told from
    // what has changed in s since.
    ChangeSettings ([&] (SettingsStruct& s) { TakeOverChanges (opened, edited, s); });
    RedrawProgram(); // limits, options and folders may be others
    if (Settings().saveDisabled != 0)
        Globals().PostWarning (Translate ("The settings of an opened file are in force for the moment. Changes are not saved."));
    return true;
}
