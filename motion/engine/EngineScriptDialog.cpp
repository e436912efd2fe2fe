/*
 * Puts up alert boxes and the dialog that a program describes, and brings the operator's answers
 * back to the engine. A window's callback doesn't touch the engine: it hands its result to the
 * shared dialogs object through Close, with the run number that Open gave. TakeDialogAnswers later
 * collects what has gathered there, writes script values into the interpreter's parameters, and
 * ends the run on a cancel.
 */
#include "core/TextConvert.h"
#include "interpreter/exec/DialogValues.h"
#include "interpreter/run/Program.h"
#include "motion/engine/EngineParts.h"
#include "motion/engine/EngineServices.h"
#include "settings/Settings.h"

#include <cmath>

// ---- Alerts ----

void MotionEngineCls::ShowDialogAlert (EngineDialogs::Icon icon, const juce::String& title, const juce::String& text)
{
    auto* windows = services.GetDialogs();
    if (windows == nullptr)
    {
        // Without a window the alert becomes a log line, and no dialog is opened that a run would
        // have to wait for.
        Print (title.toStdString() + ": " + text.toStdString());
        return;
    }
    const int run = dialogs->Open();
    // An error has nothing to cancel: when its box is closed by Escape, a halted program stays halted.
    windows->ShowAlert (icon, title, text,
                        [link = dialogs, run, icon] (bool ok) { link->Close (run, ok || icon == EngineDialogs::WarningIcon); });
}

// Translates only the title; callers such as ReportEnd and TellGap pass a message that is
// translated already.
void MotionEngineCls::ShowError (const juce::String& message)
{
    ShowDialogAlert (EngineDialogs::WarningIcon, services.Translate ("Error"), message);
}

void MotionEngineCls::SendDialogButtonsASync (bool ok, bool cancel, juce::WaitableEvent* done)
{
    // Without dialogs there is nothing to press, but the event is still signalled, or a caller
    // waiting on it would hang.
    if (auto* windows = services.GetDialogs())
        windows->PressButtons (ok, cancel, done);
    else if (done != nullptr)
        done->signal();
}

/** The operator's answers are used here, on the engine's thread, and only while their run is still there. */
void MotionEngineCls::TakeDialogAnswers()
{
    auto answers = dialogs->Take();
    if (answers.closed)
        services.RequestRefresh();
    // The answers are already taken out at this point, so those that arrive after the run has
    // ended are dropped.
    if (IsRunIdle())
        return;
    if (answers.script.has_value())
        TakeScriptAnswer (*answers.script);
    if (answers.cancelled)
    {
        work.EndBy (GetRunItemCount() == 0 ? RunWork::Stopped : RunWork::Failed);
        // Null shows no further box; ReportEnd moves the planner to StateFinished, and
        // HandleFinished then winds the run down.
        ReportEnd (nullptr);
    }
}

// ---- The dialog that a program describes ----

void MotionEngineCls::ShowDialogWnd()
{
    auto* windows = services.GetDialogs();
    if (windows == nullptr || currentInterp == nullptr || currentInterp->GetLineState() == nullptr)
        return;
    auto& record = currentInterp->GetDialog();
    auto& state = *currentInterp->GetLineState();

    ScriptDialog dialog;
    ScriptAnswer answer;
    answer.title = *record.GetTitle();
    dialog.title = juceStringFromStdString (answer.title);
    dialog.options = record.options;
    dialog.width = record.width;
    dialog.height = record.height;
    dialog.buttonWidth = record.buttonWidth;
    dialog.buttonHeight = record.buttonHeight;

    for (int i = 0; i < record.GetItemCount(); ++i)
    {
        const auto& source = *record.GetItem (i);
        ScriptDialog::Item item;
        item.kind = source.kind;
        // The label holds caption and choices in one text: "Mode|Fast|Slow" gives the caption Mode
        // and the choices Fast and Slow. A bar within double quotes doesn't split, and an empty
        // label gives an empty caption without choices.
        item.choices = juce::StringArray::fromTokens (juceStringFromStdString (source.label), "|", "\"");
        item.caption = item.choices[0];
        item.choices.remove (0);
        item.decimals = source.decimals;
        item.moreDecimals = source.setUnits && services.GetSettings().units == 1 ? 2 : 0; // an inch is 25 times as long
        item.minimum = source.minimum;
        item.maximum = source.maximum;
        item.x = source.x;
        item.y = source.y;
        item.w = source.w;
        item.h = source.h;
        item.colour = source.colour;

        ScriptAnswer::Target target;
        if (item.kind == ScriptDialog::Image)
        {
            const juce::String programFile (source.programFile.c_str());
            // "./" means beside the program: with "jobs/a.nc", "./b.png" becomes "jobs/b.png"
            // under the working directory. Other names are looked up in the profile's folder.
            const bool beside = item.caption.startsWith ("./") && programFile.isNotEmpty();
            item.imageFile = beside ? juce::File::getCurrentWorkingDirectory()
                                          .getChildFile (programFile)
                                          .getSiblingFile (item.caption.substring (2))
                                    : services.GetProfileFolder().getChildFile (item.caption);
        }
        else if (item.kind != ScriptDialog::Label)
        {
            target = {source.paramName, source.store, source.setUnits};
            // Held for one item at a time, and released before the window is shown.
            const std::lock_guard<Interpreter::StateLock> guard (state.lock);
            const auto* params = currentInterp->GetParams (Interpreter::IsGlobalParameter (source.paramName));
            item.value = params == nullptr || source.paramName.empty()
                             ? source.defaultValue
                             : Interpreter::SettleDialogValue (state, *params, source, answer.title,
                                                               Interpreter::GetDisplayPerProgram (state, services.GetSettings()));
        }
        dialog.items.push_back (item);
        // Labels and images add an empty target too, so that targets and items keep the same
        // index.
        answer.targets.push_back (target);
    }

    const int run = dialogs->Open();
    windows->ShowScript (dialog,
                         [link = dialogs, run, answer] (bool ok, const std::vector<double>& values)
                         {
                             // The captured answer is const in this lambda, so the values go into
                             // a copy.
                             auto result = answer;
                             result.values = values;
                             // A cancelled dialog carries no answer, so its parameters stay as
                             // they were.
                             link->Close (run, ok, ok ? std::optional<ScriptAnswer> (result) : std::nullopt);
                         });
}

void MotionEngineCls::TakeScriptAnswer (const ScriptAnswer& answer)
{
    if (currentInterp == nullptr || currentInterp->GetLineState() == nullptr)
        return;
    auto& state = *currentInterp->GetLineState();
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    const double displayPerProgram = Interpreter::GetDisplayPerProgram (state, services.GetSettings());
    // Values and targets are paired by index; a surplus on either side is ignored.
    for (size_t i = 0; i < std::min (answer.targets.size(), answer.values.size()); ++i)
    {
        const auto& target = answer.targets[i];
        const bool global = target.paramName.substr (0, 1) == "_";
        auto* params = currentInterp->GetParams (global);
        if (params == nullptr || target.paramName.empty())
            continue;
        // Remembered under title and name, as in "Pocket,depth"; global parameters are not
        // remembered this way.
        if (target.store && ! global)
            currentInterp->GetModalState()->SetNumber (
                answer.title + "," + target.paramName,
                answer.values[i] * Interpreter::GetRememberedPerShown (state, target.setUnits, displayPerProgram));
        // Back from the operator's units to the program's: with a factor of 25.4, an entry of 50.8
        // is stored as 2.
        const double value = target.setUnits ? answer.values[i] / displayPerProgram : answer.values[i];
        params->SetValue (target.paramName, state.units != Interpreter::UnitsInches, true, -1, true, value);
    }
}
