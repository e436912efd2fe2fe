#pragma once

#include <juce_core/juce_core.h>

#include <functional>
#include <vector>

/** A dialog that a program has described: copies of everything, so the program may end while it is open. */
struct ScriptDialog
{
    enum ItemKind
    {
        Number,
        Label,
        Checkbox,
        Image
    };

    struct Item
    {
        int kind = Number;
        juce::String caption;
        juce::StringArray choices; // of a checkbox
        double value = 0.0;        // in display units
        int decimals = 3;          // of the step that its buttons make
        int moreDecimals = 0;      // shown and kept behind those
        double minimum = 0.0;
        double maximum = 0.0;
        int x = 0, y = 0, w = 0, h = 0;
        int colour = 0;
        juce::File imageFile; // of an image whose caption names no built-in picture
    };

    juce::String title;
    int options = 0;
    int width = 0, height = 0;
    int buttonWidth = 0, buttonHeight = 0;
    std::vector<Item> items;
};

/** The windows through which the engine talks to the operator. Any thread may call; nothing waits for the operator. */
class EngineDialogs
{
public:
    enum Icon
    {
        InfoIcon,
        WarningIcon
    };

    virtual ~EngineDialogs() = default;

    /**
        While an alert is open, a further text follows a warning and replaces what only informs; a repeated text is counted. Every
        call is answered once, on any thread, when the alert has closed.
    */
    virtual void ShowAlert (Icon icon, const juce::String& title, const juce::String& text,
                            std::function<void (bool ok)> closed) = 0;
    /** A value for each item; they count only with ok. A second dialog while one is open is refused: ok false, no values. */
    virtual void ShowScript (const ScriptDialog& dialog,
                             std::function<void (bool ok, const std::vector<double>& values)> closed) = 0;
    /** Ends an open script dialog as if cancelled. */
    virtual void CloseScript() = 0;
    /** Closes an open alert that only informs. A warning stays until it has been read. */
    virtual void CloseMessage() = 0;
    /** Presses OK or Cancel of the dialog that is open. done may be null; it is signalled also when there is none. */
    virtual void PressButtons (bool ok, bool cancel, juce::WaitableEvent* done) = 0;
};
