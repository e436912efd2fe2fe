/*
 * Builds the panes and dialogs of the program: a framed base whose colours follow the settings,
 * one variant with a strip of buttons, one with a vertical toolbar, a scrolling tab page, and the
 * conversion between millimetres and the unit on display. Margins keep the painted frame clear of
 * buttons and toolbar, while resized() hands the remaining area to ResizedContent(). Clicks and
 * keys end in hooks such as OnOK(), OnCancel() and OnButton(). A toolbar is filled only by
 * UpdateSettings(), so that has to run before its buttons can be seen.
 */
#include "ui/widgets/Panels.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/Units.h"
#include "ui/widgets/DialogHost.h"
#include "ui/widgets/Drawing.h"
#include "ui/widgets/Icons.h"
#include "ui/widgets/LookAndFeel.h"

#include <juce_gui_extra/juce_gui_extra.h>

// ---- Comp_Base ----

Comp_Base::Comp_Base (int frameStyle)
    : valueFont (makeDisplayFontBold (0.85f * float (Settings().uiPositionSize))), captionFont (makeFont (16.0f)),
      backgroundColour (Settings().uiColorMain), frameColour (Settings().uiColorOutline), valueColour (Settings().uiColorText),
      captionColour (Settings().uiColorText), mainSetting (Settings().uiColorMain), outlineSetting (Settings().uiColorOutline),
      textSetting (Settings().uiColorText), frameStyle (frameStyle)
{
}

// A colour moves to the new setting only if it still equals the setting it was taken from. The two
// text colours also have a flag that keeps them even when they happen to be equal.
void Comp_Base::UpdateSettings()
{
    const auto& settings = Settings();
    const auto follow = [] (juce::Colour colour, uint32_t taken, uint32_t now)
    { return colour == juce::Colour (taken) ? juce::Colour (now) : colour; };

    backgroundColour = follow (backgroundColour, mainSetting, settings.uiColorMain);
    frameColour = follow (frameColour, outlineSetting, settings.uiColorOutline);
    // Worked out before textSetting moves on below; afterwards follow() would compare with the new
    // colour and leave the old one in place.
    const auto value = valueColourSet ? valueColour : follow (valueColour, textSetting, settings.uiColorText);
    const auto caption = captionColourSet ? captionColour : follow (captionColour, textSetting, settings.uiColorText);
    mainSetting = settings.uiColorMain;
    outlineSetting = settings.uiColorOutline;
    textSetting = settings.uiColorText;

    SetValueColour (value);
    SetCaptionColour (caption);
    repaint();
}

int Comp_Base::GetPreferredHeight() const
{
    return int (valueFont.getHeight()) + 2;
}

void Comp_Base::paint (juce::Graphics& g)
{
    // The margins are taken off first, so the frame surrounds the content and not the button strip
    // or the toolbar.
    auto area = getLocalBounds();
    area.removeFromTop (marginTop);
    area.removeFromBottom (marginBottom);
    area.removeFromLeft (marginLeft);
    area.removeFromRight (marginRight);
    drawFrame (g, frameStyle, area, frameColour, backgroundColour, Settings().uiOutlineRadiusSmall);
}

MyDocumentWindow* Comp_Base::GetDocumentWindow() const
{
    return findParentComponentOfClass<MyDocumentWindow>();
}

juce::Rectangle<int> Comp_Base::WithoutFrame (juce::Rectangle<int> area) const
{
    if (frameStyle != FrameBox)
        return area;
    // With a gap of 4 and an outline of 3 the inset is 4 + 1 = 5, and an area 100 wide keeps 90.
    // An area smaller than both insets ends with size 0, never a negative one.
    const int inset = Settings().uiGap + int (0.5f * Settings().uiOutlineThick);
    return {area.getX() + inset, area.getY() + inset, juce::jmax (0, area.getWidth() - 2 * inset),
            juce::jmax (0, area.getHeight() - 2 * inset)};
}

// ---- Comp_WithButtons ----

namespace
{
constexpr int buttonGap = 10;
}

Comp_WithButtons::Comp_WithButtons (bool redrawOnOK, bool applyMode, bool showOK, bool showCancel, int buttonWidth,
                                    int buttonHeight)
    : Comp_Base (FrameBox), redrawOnOK (redrawOnOK), applyMode (applyMode), buttonWidth (juce::jlimit (70, 140, buttonWidth)),
      buttonHeight (juce::jlimit (26, 70, buttonHeight))
{
    // The panel takes the focus and listens to its own keys, while its buttons refuse the focus.
    // Return and Escape therefore still arrive in keyPressed() after a click on a button.
    setWantsKeyboardFocus (true);
    addKeyListener (this);

    const auto addButton = [this] (MyTextButton& button, const char* text, bool shown)
    {
        button.setWantsKeyboardFocus (false);
        button.setMouseClickGrabsKeyboardFocus (false);
        button.setButtonText (Translate (text));
        // A button that is not shown never becomes a child, which is how resized() knows to skip
        // it. Without any button marginBottom is left alone.
        if (! shown)
            return;
        button.addListener (this);
        addAndMakeVisible (button);
        // The member is the height after limiting; the constructor's parameter of the same name
        // may lie outside 26 to 70.
        marginBottom = this->buttonHeight + 9;
    };
    addButton (okButton, StaysOpen() ? "Apply" : "OK", showOK);
    addButton (cancelButton, StaysOpen() ? "Close" : "Cancel", showCancel);
}

bool Comp_WithButtons::StaysOpen() const
{
    return applyMode && Settings().uiDialogOptionApply != 0;
}

void Comp_WithButtons::resized()
{
    auto area = WithoutFrame (getLocalBounds());
    const auto strip = area.removeFromBottom (buttonHeight);
    // Placed from the right, Cancel first, so a missing button leaves no hole. With the strip
    // ending at 300 and buttons 80 wide, Cancel starts at 210 and OK at 120. The strip is taken
    // from the content even when it is empty.
    int x = strip.getRight();
    for (auto* button : {&cancelButton, &okButton})
        if (button->getParentComponent() == this && button->isVisible())
        {
            x -= buttonWidth + buttonGap;
            button->setBounds (x, strip.getY(), buttonWidth, buttonHeight);
        }
    ResizedContent (area);
}

void Comp_WithButtons::Accept()
{
    // OnOK() may close the window and delete this panel with it. What is needed afterwards is
    // therefore copied into locals, and the pointer turns null if the window is gone; no member
    // may be read after the call.
    const juce::Component::SafePointer<MyDocumentWindow> window (GetDocumentWindow());
    const bool redraw = redrawOnOK, stays = StaysOpen();
    OnOK();
    if (redraw)
        Globals().commands->RedrawTransformed();
    if (! stays && window != nullptr)
        window->Close (DialogOK);
}

void Comp_WithButtons::PressOK()
{
    // Return does not pass through the button, so a disabled OK has to be respected here.
    if (okButton.isEnabled())
        Accept();
}

void Comp_WithButtons::Cancel()
{
    // As in Accept(), the window is looked up before the hook, which may already have closed it.
    const juce::Component::SafePointer<MyDocumentWindow> window (GetDocumentWindow());
    OnCancel();
    if (window != nullptr)
        window->Close (DialogCancel);
}

void Comp_WithButtons::buttonClicked (juce::Button* button)
{
    if (button == &okButton)
        Accept();
    else if (button == &cancelButton)
        Cancel();
    else
        OnButton (button);
}

bool Comp_WithButtons::keyPressed (const juce::KeyPress& key, juce::Component* origin)
{
    // With a modifier held, Return and Escape go to OnKey() like other keys. Plain ones count as
    // handled even if OK is disabled. After Cancel() or PressOK() the panel may be gone, so
    // nothing but a constant is returned.
    const bool plain = ! key.getModifiers().isAnyModifierKeyDown();
    if (plain && key.isKeyCode (juce::KeyPress::escapeKey))
        Cancel();
    else if (plain && key.isKeyCode (juce::KeyPress::returnKey))
        PressOK();
    else
        return OnKey (key, origin);
    return true;
}

// ---- Comp_WithToolbar ----

Comp_WithToolbar::Comp_WithToolbar (bool framed)
    : Comp_Base (framed ? FrameBox : FrameLeft), unframed (! framed), toolbar (24, framed ? FrameBox : FrameNone)
{
    setWantsKeyboardFocus (true);
    toolbar.setVertical (true);
    toolbar.setStyle (juce::Toolbar::iconsOnly);
    addAndMakeVisible (toolbar);
    marginLeft = toolbar.GetThickness() + Settings().uiGap;
}

void Comp_WithToolbar::UpdateSettings()
{
    Comp_Base::UpdateSettings();
    const auto& settings = Settings();
    // Has to match the strip that resized() cuts off, toolbar plus gap; otherwise the frame and
    // the content drift apart.
    marginLeft = toolbar.GetThickness() + settings.uiGap;
    toolbar.setColour (juce::Toolbar::backgroundColourId,
                       juce::Colour (unframed ? settings.uiMidColorBack : settings.uiToolbarColorBack));
    toolbar.setColour (juce::Toolbar::separatorColourId, juce::Colour (settings.uiColorOutline));
    // The icons get their colour when they are made, so a new colour needs new items.
    toolbar.clear();
    // The first null ends the loop: CreateToolbarItem() must count up without holes and return
    // null at some point. Each item it returns passes into the toolbar's ownership.
    for (int index = 0; auto* item = CreateToolbarItem (index); ++index)
    {
        item->addListener (this);
        toolbar.AppendItem (std::unique_ptr<juce::ToolbarItemComponent> (item));
    }
}

MyToolbarButton* Comp_WithToolbar::NewButton (int itemId, const juce::String& icon, const juce::String& label) const
{
    const auto image = getPaneIcon (icon);
    const juce::Colour colour (unframed ? Settings().uiMidColorBtn : Settings().uiToolbarColorBtn);
    // A raw pointer for CreateToolbarItem() to return; UpdateSettings() then hands it to the
    // toolbar.
    auto* button = new MyToolbarButton (
        itemId, label, createToolbarButtonImage ({}, image.data, image.bytes, true, colour, {}, 10, 50, -1, 1, 0, false));
    button->SetKind (ToolbarPane);
    return button;
}

juce::ToolbarItemComponent* Comp_WithToolbar::NewSpacer() const
{
    return new MyToolbar::Spacer (-2, 1, false);
}

juce::ToolbarItemComponent* Comp_WithToolbar::NewLastItem (int index) const
{
    // index counts from the end of the pane's own items: 0 is a spacer, 1 the Close button, and
    // from 2 on null ends the loop in UpdateSettings(). A framed pane gets null at once.
    if (! unframed || index > 1)
        return nullptr;
    if (index == 0)
        return new MyToolbar::Spacer (-3, 0, false);
    return NewButton (closeButton, "Close", "Close");
}

void Comp_WithToolbar::resized()
{
    auto area = getLocalBounds();
    toolbar.setBounds (area.removeFromLeft (toolbar.GetThickness()));
    area.removeFromLeft (Settings().uiGap);
    ResizedContent (WithoutFrame (area));
}

void Comp_WithToolbar::buttonClicked (juce::Button* button)
{
    if (auto* toolbarButton = dynamic_cast<MyToolbarButton*> (button))
        ToolbarButtonClicked (toolbarButton);
}

void Comp_WithToolbar::buttonStateChanged (juce::Button* button)
{
    showToolbarHint (button);
}

// The main form's own bubble would be hidden by the window.
static void showHintInWindow (juce::Button& button, juce::Component& content)
{
    juce::AttributedString text;
    text.append (button.getButtonText(), makeFont (15), button.findColour (juce::TextButton::textColourOffId));
    // A parent does not own its children in this toolkit. The last argument of showAt() makes the
    // bubble delete itself once it has gone, after 1500 ms or at a click.
    auto* bubble = new juce::BubbleMessageComponent;
    content.addChildComponent (bubble);
    bubble->setAllowedPlacement (juce::BubbleComponent::right);
    bubble->showAt (content.getLocalArea (&button, button.getLocalBounds()), text, 1500, true, true);
}

void showToolbarHint (juce::Button* button)
{
    // Only compared: the button may be gone.
    static const juce::Button* last = nullptr;

    // last changes with every report, also when a button is pressed or left. Entering A shows its
    // hint; pressing A, or leaving it and coming back, does not show it again until another button
    // has reported.
    const bool entered = button->getState() == juce::Button::buttonOver && button != last;
    last = button;
    if (! entered || dynamic_cast<MyToolbarButton*> (button) == nullptr || Settings().uiToolbarHints == 0 ||
        button->getButtonText().isEmpty())
        return;
    if (auto* window = button->findParentComponentOfClass<MyDocumentWindow>())
        return showHintInWindow (*button, *window->getContentComponent());

    int side = 0;
    // side is filled in by this call and passed on to the bubble.
    const auto place = MyToolbar::GetBubblePosition (button, side);
    if (auto* ui = Messages().userInterface.load())
        ui->ShowBubble (button->getButtonText(), place.x, place.y, side);
}

// ---- Comp_TabViewport ----

Comp_TabViewport::Comp_TabViewport (juce::Component* page) : page (page)
{
    setScrollBarsShown (true, false);
    setWantsKeyboardFocus (true);
    setMouseClickGrabsKeyboardFocus (true);
    // False leaves the page with its creator; the viewport will not delete it.
    setViewedComponent (page, false);
}

void Comp_TabViewport::visibleAreaChanged (const juce::Rectangle<int>& area)
{
    // The index is checked against the array because a tab without a place in it, such as a
    // negative one, has nothing to remember.
    if (recordScroll && tabIndex >= 0 && tabIndex < juce::numElementsInArray (Settings().displayStateTabScroll))
        Settings().displayStateTabScroll[tabIndex] = area.getY();
}

// ---- Units ----

bool showsInches()
{
    // Any other value of the setting means millimetres.
    return Settings().units == 1;
}

double mmToDisplayUnits (double mm)
{
    return showsInches() ? mm / mmPerInch : mm;
}

// Undoes mmToDisplayUnits() only while the unit stays the same, so a value on display has to be
// converted back before the setting changes.
double displayUnitsToMm (double value)
{
    return showsInches() ? value * mmPerInch : value;
}

juce::String displayUnitsText()
{
    return showsInches() ? "in" : "mm";
}

double intervalInInches (double interval)
{
    // A tenth of the interval, but not below 0.0001 and never more than the interval itself: 1
    // becomes 0.1, 0.0005 becomes 0.0001, and 0.00005 stays as it is.
    return juce::jmin (interval, juce::jmax (interval / 10, 0.0001));
}
