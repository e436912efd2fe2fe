#pragma once

#include "app/commands/CommandItem.h"
#include "app/core/UserInterface.h"
#include "ui/widgets/Drawing.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace Kestrovan::ExpressionUtils
{
class ParsedText;
}

// A toolbar in one of the frames of the panels.
class MyToolbar : public juce::Toolbar
{
public:
    explicit MyToolbar (int thickness = 30, int frameStyle = FrameBox) : thickness (thickness), frameStyle (frameStyle) {}

    int GetThickness() const { return thickness; }
    void SetThickness (int newThickness) { thickness = newThickness; }
    void AppendItem (std::unique_ptr<juce::ToolbarItemComponent> item); // behind the last one
    void paint (juce::Graphics& g) override;

    // Where a bubble beside a button goes, relative to the main form, and on which side of that point: 4 left, 8 right.
    static juce::Point<int> GetBubblePosition (const juce::Component* button, int& side);

    // A gap of `factor` thicknesses; 0 or less: as wide as there is room.
    class Spacer : public juce::ToolbarItemComponent
    {
    public:
        Spacer (int itemId, float factor, bool drawBar);
        void paint (juce::Graphics& g) override;
        bool getToolbarItemSizes (int toolbarThickness, bool vertical, int& preferred, int& minimum, int& maximum) override;
        void paintButtonArea (juce::Graphics&, int, int, bool, bool) override {}
        void contentAreaChanged (const juce::Rectangle<int>&) override {}

    private:
        const float factor;
        const bool drawBar;
    };

private:
    int thickness;
    const int frameStyle;
};

enum ToolbarButtonKindEnum
{
    ToolbarCommand,
    ToolbarSpace, // separator or spacer
    ToolbarPython,
    ToolbarPythonThread,
    ToolbarExpression,
    ToolbarPlugin,
    ToolbarPane // of a pane, which knows itself what it does
};

// Shows the state of a command or of two expressions, and carries what its click is to run. The toolbar's owner runs it.
// Texts are UTF-8. It never takes the keyboard: a Return for something else must not press it.
class MyToolbarButton : public juce::ToolbarItemComponent, public UIState
{
public:
    // From here on an id names no command.
    static constexpr uint32_t firstNonCommand = 0x10000000;

    MyToolbarButton (int itemId, const juce::String& label, std::unique_ptr<juce::Drawable> normalImage,
                     std::unique_ptr<juce::Drawable> toggledOnImage = {});
    ~MyToolbarButton() override;

    int GetCommandId() const { return commandId; }
    int GetKind() const { return kind; }
    void SetKind (int newKind) { kind = newKind; }
    const std::string& GetCode() const { return code; }
    void SetCode (const std::string& text) { code = text; }
    int GetSize() const { return size; }
    void SetSize (int pixels) { size = pixels; } // 0: the toolbar's thickness
    void SetUpdownExpr (const std::string& text) { updownExpr = {text, {}}; }
    void SetEnableExpr (const std::string& text) { enableExpr = {text, {}}; }
    const std::string& GetValueText() const { return valueText; }
    const std::string& GetParam() const { return param; }
    void SetParam (const std::string& text) { param = text; }

    void UpdateState() override;
    // Null for none. The record stays the button's own: give a copy to a function that deletes it.
    virtual CommandArgsStruct* GetCommandArgs();
    virtual void SetValueText (const std::string& text);

    void enablementChanged() override;
    void resized() override;
    void buttonStateChanged() override;
    void mouseDown (const juce::MouseEvent& event) override;
    bool getToolbarItemSizes (int toolbarThickness, bool vertical, int& preferred, int& minimum, int& maximum) override;
    void paintButtonArea (juce::Graphics&, int, int, bool, bool) override {}
    void contentAreaChanged (const juce::Rectangle<int>&) override;

protected:
    CommandArgsStruct args;
    std::string valueText;

private:
    juce::Drawable* GetImageToUse() const;
    bool WouldStop();
    void ChooseImage();
    void UpdateImage();
    struct StateExpression
    {
        std::string text;
        std::shared_ptr<Kestrovan::ExpressionUtils::ParsedText> parsed; // at its first run
    };
    // What the expression says, or `otherwise` when there is none. A failing one is reported, dropped and leaves `current`.
    bool Test (StateExpression& expression, const char* title, bool current, bool otherwise);

    const int commandId;
    int kind = ToolbarCommand;
    std::string code;
    int size = 0;
    StateExpression updownExpr, enableExpr;
    std::string param;
    std::unique_ptr<juce::Drawable> normalImage, toggledOnImage;
    juce::Drawable* currentImage = nullptr;
};

// Opens a menu of values and clicks itself with the chosen one.
class MyToolbarButtonMenu : public MyToolbarButton
{
public:
    using MyToolbarButton::MyToolbarButton;

    void SetValueText (const std::string& text) override; // "value@text|value@text|---|..."
    void mouseDown (const juce::MouseEvent& event) override;
    void mouseUp (const juce::MouseEvent&) override {}

private:
    void Choose (int item);

    std::vector<std::string> menuTexts, menuValues;
};

// A button or key may run a text of its own. If that does nothing but stop the machine, or release it, this gives it as an
// expression, even if it was written as a script; else an empty text.
std::string getStopExpression (int kind, std::string code);

// Any thread: it waits for no other one.
void runStopExpression (const std::string& expression);

// A toolbar button that stops the machine, or something in one.
bool isStopButton (const juce::Component* component);
