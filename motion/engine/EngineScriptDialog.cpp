#include "app/core/Settings.h"
#include "core/TextConvert.h"
#include "interpreter/exec/DialogRecord.h"
#include "interpreter/parser/Program.h"
#include "motion/engine/EngineParts.h"
#include "motion/engine/EngineServices.h"

#include <cmath>

static constexpr double millimetresPerInch = 25.4;

// ---- Alerts ----

void MotionEngineCls::ShowDialogAlert (EngineDialogs::Icon icon, const juce::String& title, const juce::String& text)
{
    auto* windows = services.GetDialogs ();
    if (windows == nullptr)
    {
        Print (title.toStdString () + ": " + text.toStdString ());
        return;
    }
    const int run = dialogs->Open ();
    windows->ShowAlert (icon, title, text, [link = dialogs, run] (bool ok) { link->Close (run, ok); });
}

void MotionEngineCls::ShowError (const juce::String& message)
{
    ShowDialogAlert (EngineDialogs::WarningIcon, services.Translate ("Error"), services.Translate (message));
}

void MotionEngineCls::SendDialogButtonsASync (bool ok, bool cancel, juce::WaitableEvent* done)
{
    if (auto* windows = services.GetDialogs ())
        windows->PressButtons (ok, cancel, done);
    else if (done != nullptr)
        done->signal ();
}

/** The operator's answers are used here, on the engine's thread, and only while their run is still there. */
void MotionEngineCls::TakeDialogAnswers ()
{
    const auto answers = dialogs->Take ();
    if (answers.closed)
        services.RequestRefresh ();
    if (IsRunIdle ())
        return;
    if (answers.script.has_value ())
        TakeScriptAnswer (*answers.script);
    if (answers.cancelled)
    {
        stopEnded = GetRunItemCount () == 0;
        ReportEnd (nullptr);
    }
}

// ---- The dialog that a program describes ----

/**
    What an item shows. A parameter of the program is in the program's units, while defaults and remembered values are in
    those of the display. The modal state's lock is held.
*/
static double settleValue (Interpreter::InterpreterCls& interp, const Interpreter::DlgDataCls::Item& item,
                           const std::string& title, double displayPerProgram)
{
    auto& state = *interp.GetModalState ();
    const bool global = item.paramName.substr (0, 1) == "_";
    auto* params = interp.GetParams (global);
    if (params == nullptr || item.paramName.empty ())
        return item.defaultValue;

    const auto key = title + "," + item.paramName;
    const bool metric = state.units != Interpreter::UnitsInches;
    double value = params->GetValue (item.paramName, metric, true, -1) * (item.setUnits ? displayPerProgram : 1.0);
    if (!std::isfinite (value) && item.store && !global)
        value = state.GetNumber (key);
    if (!std::isfinite (value))
        value = item.defaultValue;
    if (item.store && !global)
        state.SetNumber (key, value);
    return value;
}

/** How many display units one unit of the program is. */
static double getDisplayPerProgram (const Interpreter::ModalStateCls& state, const SettingsStruct& settings)
{
    const bool programInches = state.units == Interpreter::UnitsInches;
    const bool displayInches = settings.units == 1;
    if (programInches == displayInches)
        return 1.0;
    return displayInches ? 1.0 / millimetresPerInch : millimetresPerInch;
}

void MotionEngineCls::ShowDialogWnd ()
{
    auto* windows = services.GetDialogs ();
    if (windows == nullptr || currentInterp == nullptr || currentInterp->GetModalState () == nullptr)
        return;
    auto& record = currentInterp->GetDialog ();
    auto& state = *currentInterp->GetModalState ();

    ScriptDialog dialog;
    ScriptAnswer answer;
    answer.title = *record.GetTitle ();
    dialog.title = juceStringFromStdString (answer.title);
    dialog.options = record.options;
    dialog.width = record.width;
    dialog.height = record.height;
    dialog.buttonWidth = record.buttonWidth;
    dialog.buttonHeight = record.buttonHeight;

    for (int i = 0; i < record.GetItemCount (); ++i)
    {
        const auto& source = *record.GetItem (i);
        ScriptDialog::Item item;
        item.kind = source.kind;
        item.choices = juce::StringArray::fromTokens (juceStringFromStdString (source.label), "|", "\"");
        item.caption = item.choices[0];
        item.choices.remove (0);
        item.decimals = source.decimals;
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
            const juce::String programFile (source.programFile.c_str ());
            const bool beside = item.caption.startsWith ("./") && programFile.isNotEmpty ();
            item.imageFile = beside ? juce::File::getCurrentWorkingDirectory ()
                                          .getChildFile (programFile)
                                          .getSiblingFile (item.caption.substring (2))
                                    : services.GetProfileFolder ().getChildFile (item.caption);
        }
        else if (item.kind != ScriptDialog::Label)
        {
            target = {source.paramName, source.store, source.setUnits};
            const std::lock_guard<Interpreter::StateLock> guard (state.lock);
            item.value =
                settleValue (*currentInterp, source, answer.title, getDisplayPerProgram (state, services.GetSettings ()));
        }
        dialog.items.push_back (item);
        answer.targets.push_back (target);
    }

    const int run = dialogs->Open ();
    windows->ShowScript (dialog,
                         [link = dialogs, run, answer] (bool ok, const std::vector<double>& values)
                         {
                             auto result = answer;
                             result.values = values;
                             link->Close (run, ok, ok ? std::optional<ScriptAnswer> (result) : std::nullopt);
                         });
}

void MotionEngineCls::TakeScriptAnswer (const ScriptAnswer& answer)
{
    if (currentInterp == nullptr || currentInterp->GetModalState () == nullptr)
        return;
    auto& state = *currentInterp->GetModalState ();
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    const double displayPerProgram = getDisplayPerProgram (state, services.GetSettings ());
    for (size_t i = 0; i < std::min (answer.targets.size (), answer.values.size ()); ++i)
    {
        const auto& target = answer.targets[i];
        const bool global = target.paramName.substr (0, 1) == "_";
        auto* params = currentInterp->GetParams (global);
        if (params == nullptr || target.paramName.empty ())
            continue;
        if (target.store && !global)
            state.SetNumber (answer.title + "," + target.paramName, answer.values[i]);
        const double value = target.setUnits ? answer.values[i] / displayPerProgram : answer.values[i];
        params->SetValue (target.paramName, state.units != Interpreter::UnitsInches, true, -1, true, value);
    }
}
