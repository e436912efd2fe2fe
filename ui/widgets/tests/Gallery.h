/*
 * Declares a page of sample widgets that it creates, owns and looks up by name.
 */
#pragma once

#include "ui/widgets/ColorPicker.h"
#include "ui/widgets/DialogHost.h"
#include "ui/widgets/Icons.h"
#include "ui/widgets/Led.h"
#include "ui/widgets/LookAndFeel.h"
#include "ui/widgets/Sliders.h"

// Every widget in every state, for the eye.
class Gallery : public Comp_Base
{
public:
    Gallery();
    ~Gallery() override;

    juce::Component* Find (const juce::String& name) const;

private:
    // Forwards the arguments as they came, so that a constructor taking a reference, like
    // ProgressBar's, binds to the caller's variable. The vector owns the widget before it is
    // shown; the returned reference lasts as long as the gallery.
    template <typename Type, typename... Args>
    Type& Add (int x, int y, int w, int h, Args&&... args)
    {
        auto* widget = new Type (std::forward<Args> (args)...);
        widgets.emplace_back (widget);
        widget->setBounds (x, y, w, h);
        addAndMakeVisible (widget);
        return *widget;
    }

    void AddHeading (const juce::String& text, int x, int y);
    void AddButtons (int x, int y);
    void AddToggles (int x, int y);
    void AddFields (int x, int y);
    void AddToolbars (int x, int y);
    void AddIcons (int x, int y);
    void AddLamps (int x, int y);
    void AddControls (int x, int y);

    // In order of creation: Find searches from the front, the destructor removes from the back.
    std::vector<std::unique_ptr<juce::Component>> widgets;
};
