/*
 * Turns the texts that a toolbar button carries into what it shows and what it hands to its
 * command. UpdateState runs the button's two expressions, or asks the command, and sets the toggle
 * state and the enablement; the toolkit's callbacks for these changes then choose, fit and fade
 * the picture. A value text stays text until GetCommandArgs reads it, so an expression in it gives
 * the value of that moment. The menu variant puts a popup before the click and sends the chosen
 * value down the same path. The functions at the end tell whether a press would stop the machine,
 * which decides if it acts on press or on release.
 */
#include "ui/widgets/Toolbar.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "app/core/StateManager.h"
#include "core/NumberText.h"
#include "core/StringUtils.h"
#include "core/TextConvert.h"
#include "expr/Parser.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"

namespace
{
// The caller reports errors itself, once.
class SilentCallback : public Kestrovan::ExpressionUtils::Callback
{
    void OnResult (const std::string&, const std::string&, double) override {}
    void OnError (const std::string&, const std::string&) override {}
};

bool evaluate (const std::string& expression, double& result)
{
    return Globals().evaluator->Evaluate (expression, result);
}

// Cuts the prefix off and says so; without it the text stays as it was, so calls can be tried one
// after the other.
bool takePrefix (std::string& text, const char* prefix)
{
    if (! startsWith (text, prefix))
        return false;
    text.erase (0, strlen (prefix));
    return true;
}

bool readNumber (std::string text, double& result)
{
    // The prefix is cut from a copy: if it is missing or the expression fails, the text is read as
    // a number just as it came.
    auto expression = text;
    if (takePrefix (expression, "expr:") && evaluate (expression, result))
        return true;
    return stringToDouble (text, &result);
}

CommandArgsStruct noArgs()
{
    // Kind 0 means no arguments, which GetCommandArgs turns into null. NaN keeps a number that was
    // not given from looking like 0.
    const double none = std::numeric_limits<double>::quiet_NaN();
    return {0, -1, none, none, {}};
}

CommandArgsStruct withNumber (double value)
{
    auto args = noArgs();
    args.kind = CommandArgsStruct::Value;
    args.value = value;
    return args;
}

// "str:text", "int:2.5", "dbl:2.5", "expr:1+1" or a number.
CommandArgsStruct readPlain (std::string text)
{
    double value = 0;
    if (takePrefix (text, "str:"))
    {
        // What follows is taken as it is: "str:int:2" gives the text "int:2", not a number.
        auto args = noArgs();
        args.kind = CommandArgsStruct::Text;
        args.text = text;
        return args;
    }
    // Rounds halves away from zero, so "int:2.5" gives 3 and "int:-2.5" gives -3.
    if (takePrefix (text, "int:"))
        return stringToDouble (text, &value) ? withNumber (std::round (value)) : noArgs();
    if (takePrefix (text, "expr:"))
        return evaluate (text, value) ? withNumber (value) : noArgs();
    // The answer does not matter here: "dbl:2.5" and "2.5" both go on as "2.5".
    takePrefix (text, "dbl:");
    return stringToDouble (text, &value) ? withNumber (value) : noArgs();
}

// An integer and one or two numbers.
CommandArgsStruct readList (const std::vector<std::string>& pieces)
{
    auto args = noArgs();
    int index = 0;
    double value = 0, value2 = args.value2;
    // Needs two or three pieces, which the caller checks. Nothing is stored until they have all
    // been read, so one bad piece leaves kind 0 instead of half a record. "[3;0.5]" gives integer
    // 3 and value 0.5, with value2 still NaN.
    if (! stringToInt (pieces[0], &index) || ! readNumber (pieces[1], value) ||
        (pieces.size() == 3 && ! readNumber (pieces[2], value2)))
        return args;
    args.kind = pieces.size() == 3 ? CommandArgsStruct::IndexTwoValues : CommandArgsStruct::IndexValue;
    args.integer = index;
    args.value = value;
    args.value2 = value2;
    return args;
}
}

MyToolbarButton::MyToolbarButton (int itemId, const juce::String& label, std::unique_ptr<juce::Drawable> normalImage,
                                  std::unique_ptr<juce::Drawable> toggledOnImage)
    : juce::ToolbarItemComponent (itemId, label, true), commandId (itemId), normalImage (std::move (normalImage)),
      toggledOnImage (std::move (toggledOnImage))
{
    // Not wanting the focus is not enough: a click would still offer it to a parent component, so
    // that is switched off too.
    setWantsKeyboardFocus (false);
    setMouseClickGrabsKeyboardFocus (false);
}

MyToolbarButton::~MyToolbarButton()
{
    if (auto& manager = Globals().stateManager)
        manager->RemoveUIState (this);
}

// ---- State ----

bool MyToolbarButton::Test (StateExpression& expression, const char* title, bool current, bool otherwise)
{
    if (expression.text.empty())
        return otherwise;
    // Parsed once and kept. The setters replace text and parsed form together, so a new text is
    // parsed anew.
    if (expression.parsed == nullptr)
        expression.parsed = std::make_shared<Kestrovan::ExpressionUtils::ParsedText> (expression.text);
    SilentCallback callback;
    double result = 0;
    std::string error;
    const SafePointer<juce::Component> alive (this); // while an expression waits, this may be deleted
    // The copy shares the parsed text and so keeps it alive during the run, even if the button and
    // its expression are gone by then.
    const auto own = expression;
    // Rounding residue counts as false: 0.1+0.2-0.3 leaves about 5.6e-17, far below the limit.
    if (Globals().evaluator->Execute (*own.parsed, result, error, &callback))
        return std::abs (result) >= 1e-13;
    Log().PrintError (title, {"|!  " + juceStringFromStdString (own.text), "|!|i  " + juceStringFromStdString (error)});
    // The reference points into the button, so it may be touched only while that lives. Emptied,
    // the expression is not run and reported again at the next update; from then on the fallback
    // decides.
    if (alive != nullptr)
        expression = {};
    return current;
}

void MyToolbarButton::UpdateState()
{
    // The cast also sorts out negative ids: -1 becomes 0xffffffff, which is above the limit.
    const auto* command = uint32_t (commandId) < firstNonCommand ? Globals().commands->GetCommand (commandId) : nullptr;
    const SafePointer<juce::Component> alive (this);
    const bool down =
        Test (updownExpr, "Expression Error (updown):", getToggleState(), command != nullptr && *command->checkedSource);
    if (alive == nullptr)
        return;
    // Without a notification, as this shows a state and must not run the command like a click.
    setToggleState (down, juce::dontSendNotification);
    const bool enable =
        Test (enableExpr, "Expression Error (enable):", isEnabled(), command == nullptr || *command->enabledSource);
    if (alive != nullptr)
        setEnabled (enable);
}

// The same button also releases an emergency stop, and its own value may ask for that.
bool MyToolbarButton::WouldStop()
{
    if (! isStopButton (this) || commandId != Command::emergencyStop)
        return isStopButton (this);
    const auto* value = GetCommandArgs();
    // While no emergency stop is requested, a press is a stop unless the value is 0 or less. The
    // negated comparison lets NaN count as a stop, too.
    return Globals().motionEngine->GetAbortState() < RunStateCls::EStopRequested &&
           (value == nullptr || value->kind != CommandArgsStruct::Value || ! (value->value <= 0.0));
}

// What a button shows is a moment old. So the press always reaches the command, which checks its state itself. A button with a
// condition of its own obeys that. A stop acts as its button goes down.
void MyToolbarButton::mouseDown (const juce::MouseEvent& event)
{
    if (kind == ToolbarCommand && enableExpr.text.empty())
        setEnabled (true);
    // Asked anew at each press, since the answer changes with the machine, and before the base
    // class handles the press and acts on it.
    setTriggeredOnMouseDown (WouldStop());
    juce::ToolbarItemComponent::mouseDown (event);
}

// ---- Arguments ----

void MyToolbarButton::SetValueText (const std::string& text)
{
    // GetCommandArgs does not read an empty text, so without this the arguments of the previous
    // text would live on.
    args.kind = 0;
    valueText = text;
}

CommandArgsStruct* MyToolbarButton::GetCommandArgs()
{
    if (startsWith (valueText, "["))
    {
        // "[5]" is read like a plain 5. Two or three pieces make an indexed record, and with more
        // the arguments stay as they were.
        auto list = valueText;
        trimLeftChar (list, '[');
        trimRightChar (list, ']');
        std::vector<std::string> pieces;
        splitString (list, ';', pieces, true);
        if (pieces.size() == 1)
            args = readPlain (pieces[0]);
        else if (pieces.size() == 2 || pieces.size() == 3)
            args = readList (pieces);
    }
    else if (! valueText.empty())
        args = readPlain (valueText);
    return args.kind != 0 ? &args : nullptr;
}

// ---- Image ----

juce::Drawable* MyToolbarButton::GetImageToUse() const
{
    if (getStyle() == juce::Toolbar::textOnly)
        return nullptr;
    return getToggleState() && toggledOnImage != nullptr ? toggledOnImage.get() : normalImage.get();
}

void MyToolbarButton::ChooseImage()
{
    auto* image = GetImageToUse();
    if (image == currentImage)
        return;
    if (currentImage != nullptr)
        removeChildComponent (currentImage);
    // The button owns both pictures through its members. Being a child just means being shown, so
    // removing one deletes nothing.
    currentImage = image;
    if (image != nullptr)
        addAndMakeVisible (image);
    UpdateImage();
}

void MyToolbarButton::UpdateImage()
{
    if (currentImage == nullptr)
        return;
    // Otherwise a press on the picture would go to the picture and not to the button.
    currentImage->setInterceptsMouseClicks (false, false);
    currentImage->setTransformToFit (getContentArea().toFloat(), juce::RectanglePlacement::centred);
    currentImage->setAlpha (isEnabled() ? 1.0f : 0.5f);
}

void MyToolbarButton::enablementChanged()
{
    juce::ToolbarItemComponent::enablementChanged();
    UpdateImage();
}

void MyToolbarButton::resized()
{
    // The base class works out the content area here, and UpdateImage fits the picture into it, so
    // this comes first.
    juce::ToolbarItemComponent::resized();
    UpdateImage();
}

void MyToolbarButton::buttonStateChanged()
{
    ChooseImage();
}

void MyToolbarButton::contentAreaChanged (const juce::Rectangle<int>&)
{
    ChooseImage();
}

bool MyToolbarButton::getToolbarItemSizes (int toolbarThickness, bool, int& preferred, int& minimum, int& maximum)
{
    // Three equal sizes keep the toolbar from stretching or squeezing the button.
    preferred = minimum = maximum = size > 0 ? size : toolbarThickness;
    return true;
}

// ---- Menu of values ----

void MyToolbarButtonMenu::SetValueText (const std::string& text)
{
    args.kind = 0;
    std::vector<std::string> pieces;
    splitString (text, '|', pieces, true);
    for (const auto& piece : pieces)
    {
        // The last @ divides, so a value may contain one: "a@b@Text" has the value "a@b". Without
        // any, the piece is both value and text.
        const auto at = piece.rfind ('@');
        menuValues.push_back (at == std::string::npos ? piece : piece.substr (0, at));
        menuTexts.push_back (at == std::string::npos ? piece : piece.substr (at + 1));
    }
}

void MyToolbarButtonMenu::mouseDown (const juce::MouseEvent& event)
{
    // The base class is not called, so the press itself does not click; Choose does that later.
    if (! isEnabled())
        return;
    juce::PopupMenu menu;
    for (size_t i = 0; i < menuTexts.size(); ++i)
    {
        // Item ids are index + 1, because 0 means closed without a choice. A separator uses up an
        // index as well: in "1@Slow|---|5@Fast", Fast has id 3 and Choose finds "5" at index 2.
        if (menuTexts[i] == "---")
            menu.addSeparator();
        else
            menu.addItem (int (i) + 1, juceStringFromStdString (menuTexts[i]));
    }
    const auto place = juce::Rectangle<int>().withPosition (event.getScreenPosition());
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (this).withTargetScreenArea (place),
                        [safe = juce::Component::SafePointer<MyToolbarButtonMenu> (this)] (int item)
                        {
                            if (safe != nullptr)
                                safe->Choose (item);
                        });
}

void MyToolbarButtonMenu::Choose (int item)
{
    if (item < 1 || item > int (menuValues.size()))
        return;
    // The value must be in place before the click, whose handler asks GetCommandArgs for it.
    valueText = menuValues[size_t (item) - 1];
    args.kind = 0;
    triggerClick();
}

std::string getStopExpression (int kind, std::string code)
{
    // Without imports and module names a simple script reads like an expression: "kestrovan.f()"
    // becomes "f()".
    if (kind == ToolbarPython || kind == ToolbarPythonThread)
        for (const char* module : {"import kestrovan;", "import kestrovan\n", "from kestrovan import *\n", "kestrovan."})
            replaceAll (code, module, "");
    else if (kind != ToolbarExpression)
        return {};
    return Kestrovan::ExpressionUtils::OnlyStops (code, *Globals().evaluator->GetServices()) ? code : std::string();
}

void runStopExpression (const std::string& expression)
{
    double result = 0;
    Globals().evaluator->Evaluate (expression, result);
}

static bool isStopNow (CommandID id)
{
    // Pause and spindle buttons change their meaning: they are stops unless the machine can
    // resume, or while the spindle turns.
    return Command::isStop (id) || (id == Command::pauseOrGoOn && ! Globals().motionEngine->CanResume()) ||
           (id == Command::spindle && Globals().machineState->GetSpindleDir() != 0);
}

bool isStopButton (const juce::Component* component)
{
    // Goes up through the parents, so a picture inside a button counts as the button. The nearest
    // button decides.
    for (; component != nullptr; component = component->getParentComponent())
        if (const auto* button = dynamic_cast<const MyToolbarButton*> (component))
            return (button->GetKind() == ToolbarCommand && isStopNow (button->GetCommandId())) ||
                   ! getStopExpression (button->GetKind(), button->GetCode()).empty();
    return false;
}
