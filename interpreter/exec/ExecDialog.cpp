/*
 * Collects the description of one dialog over several comments and then settles what its
 * parameters hold. BeginDialog clears the shared dialog and reads title and sizes, AddDialogItem
 * appends an item and hands its properties one by one to SetDialogItem, and ShowDialog comes last,
 * because it works on whatever has gathered in the dialog by then. It either queues a record, so
 * that the dialog is dealt with in its place among the commands, or lets SettleDialog write the
 * parameters at once.
 */
#include "core/NumberText.h"
#include "core/StringUtils.h"
#include "core/TextConvert.h"
#include "expr/Evaluator.h"
#include "interpreter/exec/DialogValues.h"
#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/LineExec.h"

// Comments that describe a dialog with input fields for the operator, and show it.

namespace Interpreter
{

/** The parts between the commas that stand outside quotes. */
static std::vector<std::string> SplitAtCommas (std::string text)
{
    std::vector<std::string> parts;
    char* cursor = text.data();
    // The tokenizer moves a writable pointer through the text, hence the parameter by value;
    // trimCopy makes each part independent of that buffer.
    while (const char* part = nextTokenQuoted (&cursor, ',', "\"'"))
        parts.push_back (trimCopy (part));
    return parts;
}

/** True when the property has this key; its value is what follows. */
static bool TakeKey (const std::string& property, const char* key, std::string& value)
{
    const size_t length = std::strlen (key);
    // Only the start is compared, without regard to case, so "W= 120" matches "w=" and gives
    // "120", while "bw=80" doesn't match "w=". Without a match the value stays untouched.
    if (compareNoCaseN (property, key, length) != 0)
        return false;
    value = trimCopy (property.substr (length));
    return true;
}

int LineExecCls::BeginDialog (const std::string& argument)
{
    // Comes before the test for an empty argument, so even a bare command discards the previous
    // dialog.
    dialog.Reset();
    if (argument.empty())
        return 0;

    const auto parts = SplitAtCommas (argument);
    dialog.SetTitle (parts[0]);
    const std::pair<const char*, int*> sizes[] = {{"opt=", &dialog.options},
                                                  {"w=", &dialog.width},
                                                  {"h=", &dialog.height},
                                                  {"bw=", &dialog.buttonWidth},
                                                  {"bh=", &dialog.buttonHeight}};
    // Part 0 is the title and is never searched for keys. The other parts may come in any order,
    // and one without a known key is ignored.
    for (size_t i = 1; i < parts.size(); ++i)
        for (const auto& [key, size] : sizes)
            if (std::string value; TakeKey (parts[i], key, value))
                stringToInt (value, size);
    return 0;
}

int LineExecCls::AddDialogItem (const std::string& argument)
{
    const auto parts = SplitAtCommas (argument);
    DlgDataCls::Item& item = *dialog.AddItem (parts[0]);
    if (program != nullptr)
        item.programFile = program->GetName();
    // Properties apply from left to right: in "x=10,x=20" the second one wins.
    for (size_t i = 1; i < parts.size(); ++i)
        SetDialogItem (item, parts[i]);
    return 0;
}

/** Expressions of a dialog don't belong into the log, unless they fail. */
class QuietCallback : public Kestrovan::ExpressionUtils::Callback
{
public:
    explicit QuietCallback (InterpServices* log) : services (log) {}
    void OnResult (const std::string&, const std::string&, double) override {}
    void OnError (const std::string& statement, const std::string& message) override
    {
        // Without services the error is dropped; SetDialogItem passes them only when
        // FeedsMachine() holds.
        if (services != nullptr)
            services->ReportExpressionError (statement, message);
    }

private:
    InterpServices* services;
};

void LineExecCls::SetDialogItem (DlgDataCls::Item& item, const std::string& property)
{
    std::string text;
    // The result tells whether the key matched, not whether the expression worked. A failed
    // expression thus still ends the chain of keys below and isn't tried as another property.
    const auto evaluate = [&] (const char* key, double& target)
    {
        if (! TakeKey (property, key, text))
            return false;
        trimChars (text, " \"'");
        QuietCallback callback (FeedsMachine() ? &services : nullptr);
        double value = 0.0;
        // A result that is infinite or not a number counts as a failure, and the target keeps its
        // former value.
        if (EvaluateStatements (text, callback, value) && std::isfinite (value))
            target = value;
        return true;
    };

    // The evaluation needs a double, but the item stores an int. Starting from the present value
    // means that a failed expression writes back the same number.
    double decimals = item.decimals;
    if (TakeKey (property, "param=", text))
        item.paramName = text;
    else if (evaluate ("dec=", decimals))
    {
        if (int whole; RoundToInt (decimals, whole))
            item.decimals = whole;
    }
    else if (evaluate ("def=", item.defaultValue) || evaluate ("min=", item.minimum) || evaluate ("max=", item.maximum))
        return;
    else if (TakeKey (property, "setun", text)) // short for "setunits"
        item.setUnits = true;
    else if (TakeKey (property, "store", text))
        item.store = true;
    else if (TakeKey (property, "typ=label", text))
        item.kind = DlgDataCls::Label;
    else if (TakeKey (property, "typ=checkbox", text))
        item.kind = DlgDataCls::Checkbox;
    else if (TakeKey (property, "typ=image", text))
        item.kind = DlgDataCls::Image;
    else if (TakeKey (property, "x=", text))
        stringToInt (text, &item.x);
    else if (TakeKey (property, "y=", text))
        stringToInt (text, &item.y);
    else if (TakeKey (property, "w=", text))
        stringToInt (text, &item.w);
    else if (TakeKey (property, "h=", text))
        stringToInt (text, &item.h);
    else if (TakeKey (property, "color=", text))
        stringToIntHex (text, &item.colour);
}

/**
    On the machine the engine shows the dialog when it comes to this place. Otherwise the program goes on without asking. Only
    skipped lines ask when the operator's last answer was not stored.
*/
int LineExecCls::ShowDialog (const std::string&)
{
    if (RefuseWithToolComp ("DLGSHOW") != 0)
        return 1;
    // Must be done before either branch below, as SettleDialog passes the title on when it looks
    // for the values.
    if (dialog.GetTitle()->empty())
        dialog.SetTitle (dialogTitleDefault);
    if (commandConsumer != nullptr)
        QueueComment (MotionCmd::CommentDialog, "");
    else if (! live && savedCommandConsumer != nullptr && NeedsFreshAnswer())
    {
        // The type has to be Comment: OfferQueuedCommand sends such records to
        // savedCommandConsumer while lines are skipped, and other types to commandConsumer.
        CmdQueueCls::Record record = cmdQueue.Make (MotionCmd::Comment, mainLine);
        record->comment.commentKind = MotionCmd::CommentDialog;
        cmdQueue.Push (std::move (record));
    }
    else
        SettleDialog();
    return 0;
}

// One item is enough: it must name a parameter that isn't global and lack the "store" property.
// Items without a parameter never cause a question.
bool LineExecCls::NeedsFreshAnswer()
{
    for (int i = 0; i < dialog.GetItemCount(); ++i)
        if (const DlgDataCls::Item& item = *dialog.GetItem (i);
            ! item.paramName.empty() && ! IsGlobalParameter (item.paramName) && ! item.store)
            return true;
    return false;
}

void LineExecCls::SettleDialog()
{
    const std::string title = *dialog.GetTitle();
    const double displayPerProgram = GetDisplayPerProgram (*modalState, services.GetSettings());
    for (int i = 0; i < dialog.GetItemCount(); ++i)
    {
        DlgDataCls::Item& item = *dialog.GetItem (i);
        // An item without a parameter, such as a plain label, has nowhere to put a value.
        if (item.paramName.empty())
            continue;
        auto& params = IsGlobalParameter (item.paramName) ? modalState->namedValues : frames.GetCurrent()->locals;
        item.value = SettleDialogValue (*modalState, params, item, title, displayPerProgram);
        // The item keeps the undivided value; only the parameter is converted. With "setunits" and
        // a factor of 25.4, an item value of 50.8 is stored as 2.
        params.SetValue (item.paramName, modalState->units != UnitsInches, true, -1, false,
                         item.setUnits ? item.value / displayPerProgram : item.value);
    }
}

} // namespace Interpreter
