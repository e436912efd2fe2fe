/*
 * Shows a colour in a swatch and lets the user change it in a selector inside a modal call-out
 * box. The swatch's background colour is the stored value, so SetColour and GetColour work on it
 * directly. While the box is open, changes in the selector pass through changeListenerCallback to
 * the swatch and on to the listener, and global mouse events can feed the selector colours from a
 * picture. The modal callback owns box and selector; the picker holds bare pointers, which
 * componentBeingDeleted clears.
 */
#include "ui/widgets/ColorPicker.h"

#include "ui/widgets/Fields.h"

namespace
{
std::unique_ptr<juce::Drawable> makeStar (juce::Colour fill)
{
    juce::Path star;
    star.addStar ({}, 5, 20, 50, 0.2f);
    auto drawable = std::make_unique<juce::DrawablePath>();
    drawable->setPath (star);
    drawable->setFill (fill);
    drawable->setStrokeFill (juce::Colours::black);
    drawable->setStrokeThickness (5);
    return drawable;
}

// Owns the box and the selector in it for as long as the box is open. The box goes first.
class MyCollorPickerCallOutBoxCallback : public juce::ModalComponentManager::Callback, private juce::Timer
{
public:
    MyCollorPickerCallOutBoxCallback (std::unique_ptr<MyColorSelector> selector, juce::Rectangle<int> area)
        : content (std::move (selector)), callout (*content, area, nullptr)
    {
        callout.setVisible (true);
        callout.enterModalState (true, this);
        startTimer (200);
    }

    // The modal manager deletes this callback afterwards, and the box and the selector with it.
    void modalStateFinished (int) override {}

    // The order of these two members matters: the box is built on *content, and when it is deleted
    // the picker still reads the last colour from the selector.
    std::unique_ptr<MyColorSelector> content;
    juce::CallOutBox callout;

private:
    void timerCallback() override
    {
        // A click in another program doesn't reach the box, so the loss of the foreground is
        // polled five times a second.
        if (! juce::Process::isForegroundProcess())
            callout.dismiss();
    }
};

// What is left of the display on that side of the centre.
juce::Rectangle<int> sideOf (juce::Point<int> centre, int side)
{
    const auto* display = juce::Desktop::getInstance().getDisplays().getDisplayForPoint (centre);
    if (display == nullptr)
        return {};
    // With the centre at x = 500 on a display from 0 to 1920, side 1 leaves 500 to 1920 and side 2
    // leaves 0 to 500.
    const auto all = display->userArea;
    switch (side)
    {
        case 1: return all.withLeft (centre.x);
        case 2: return all.withRight (centre.x);
        case 3: return all.withBottom (centre.y);
        case 4: return all.withTop (centre.y);
        default: return {};
    }
}
}

MyColorPicker::MyColorPicker (int mode) : button ({}, juce::DrawableButton::ImageOnButtonBackground), mode (mode)
{
    setMouseClickGrabsKeyboardFocus (false);
    swatch.setReadOnly (true);
    swatch.setPopupMenuEnabled (false);
    swatch.setMultiLine (false);
    swatch.setScrollbarsShown (false);
    swatch.setCaretVisible (false);
    swatch.setWantsKeyboardFocus (false);
    swatch.setMouseClickGrabsKeyboardFocus (false);
    swatch.setBounds (0, 0, 150, 22);
    addAndMakeVisible (swatch);

    // The button keeps copies of both images, so these may go at the end of the constructor.
    const auto normal = makeStar (juce::Colours::lightgrey), over = makeStar (juce::Colours::darkgrey);
    button.setImages (normal.get(), over.get());
    button.setMouseClickGrabsKeyboardFocus (false);
    button.setBounds (160, 0, 30, 22);
    button.addListener (this);
    addAndMakeVisible (button);
    GetCaptionLabel().attachToComponent (this, true);
}

// An open selector would go on to report to what is gone.
MyColorPicker::~MyColorPicker()
{
    juce::Desktop::getInstance().removeGlobalMouseListener (this);
    if (selector != nullptr)
        selector->removeChangeListener (this);
    if (callOutBox != nullptr)
    {
        // dismiss() only posts a message, so the box outlives the picker and must not call back
        // into it.
        callOutBox->removeComponentListener (this);
        callOutBox->dismiss();
    }
}

void MyColorPicker::SetCaption (const juce::String& text)
{
    MyBaseComp::SetCaption (text);
    setName (GetCaptionLabel().getName());
}

void MyColorPicker::SetColour (const juce::Colour& colour)
{
    swatch.setColour (juce::TextEditor::backgroundColourId, colour);
    swatch.repaint();
}

juce::Colour MyColorPicker::GetColour() const
{
    // Until the first SetColour this gives the look and feel's default background.
    return swatch.findColour (juce::TextEditor::backgroundColourId);
}

void MyColorPicker::setVisible (bool visible)
{
    juce::Component::setVisible (visible);
    SetLabelsVisible (visible);
}

void MyColorPicker::resized()
{
    auto area = getLocalBounds();
    // Of a width of 200 the swatch gets 165, then come a gap of 5 and the button with 30.
    button.setBounds (area.removeFromRight (35).withTrimmedLeft (5));
    swatch.setBounds (area);
}

// ---- Open selector ----

void MyColorPicker::buttonClicked (juce::Button*)
{
    ShowSelector (button.getScreenBounds(), mode);
}

void MyColorPicker::ShowSelector (juce::Rectangle<int> screenArea, int side)
{
    // One selector at a time: a second one would overwrite the pointers to the first.
    if (callOutBox != nullptr)
        return;
    const auto keys = juce::ModifierKeys::getCurrentModifiersRealtime();
    auto content = std::make_unique<MyColorSelector> (allowHsluv && (keys.isShiftDown() || keys.isCtrlDown()), showAlpha);
    selector = content.get();
    selector->SetCurrentColour (GetColour(), juce::sendNotification);
    selector->setSize (250, 300);
    selector->addChangeListener (this);

    // The modal state owns it.
    callOutBox = &(new MyCollorPickerCallOutBoxCallback (std::move (content), screenArea))->callout;
    callOutBox->addComponentListener (this);
    juce::Desktop::getInstance().addGlobalMouseListener (this);
    // Mode 0 gives an empty area, and the box stays where its constructor put it.
    if (const auto area = sideOf (screenArea.getCentre(), side); ! area.isEmpty())
        callOutBox->updatePosition (screenArea, area);
}

void MyColorPicker::changeListenerCallback (juce::ChangeBroadcaster* source)
{
    const auto* changed = dynamic_cast<MyColorSelector*> (source);
    if (changed == nullptr)
        return;
    const auto colour = changed->GetCurrentColour();
    SetColour (colour);
    // The int has the same bits as the ARGB value, so opaque colours are negative: 0xffff0000
    // arrives as -65536.
    if (listener != nullptr)
        listener->IntValueChanged (this, int (colour.getARGB()));
}

void MyColorPicker::componentBeingDeleted (juce::Component&)
{
    if (selector != nullptr)
    {
        // Change messages are asynchronous, and one may still be pending. The last colour is
        // therefore fetched here directly, which also means that closing the box reports a colour
        // even if nothing was changed.
        selector->removeChangeListener (this);
        changeListenerCallback (selector);
    }
    juce::Desktop::getInstance().removeGlobalMouseListener (this);
    callOutBox->removeComponentListener (this);
    selector = nullptr;
    callOutBox = nullptr;
}

// ---- Colours of a picture. These events come from the whole application. ----

void MyColorPicker::mouseDown (const juce::MouseEvent& event)
{
    if (event.mods.isShiftDown() || event.mods.isRightButtonDown())
        PickFromImage (event);
}

void MyColorPicker::mouseMove (const juce::MouseEvent& event)
{
    if (event.mods.isShiftDown())
        PickFromImage (event);
}

void MyColorPicker::PickFromImage (const juce::MouseEvent& event)
{
    auto* picture = dynamic_cast<MyImage*> (event.eventComponent);
    if (! pickFromImages || selector == nullptr || picture == nullptr)
        return;
    // The picture is drawn again at its size on screen, so that the event's position is also the
    // pixel's position. At least 1 x 1, as an image can't be empty.
    juce::Image image (juce::Image::ARGB, juce::jmax (1, picture->getWidth()), juce::jmax (1, picture->getHeight()), true);
    {
        juce::Graphics g (image);
        picture->paint (g);
    }
    selector->SetCurrentColour (image.getPixelAt (event.x, event.y), juce::sendNotification);
}
