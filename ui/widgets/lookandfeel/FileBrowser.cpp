/*
 * Gives the file chooser its header text, its rows and its layout. The rows take their colours
 * from the list that shows them, the header from the settings. The layout works downwards from the
 * path row through the list to the name box, after a preview, if there is one, has taken its share
 * of the width. It also sets up the keyboard behaviour of the name box and the dialog around it.
 */
#include "settings/Settings.h"
#include "ui/widgets/LookAndFeel.h"

juce::AttributedString MyLookAndFeel::createFileChooserHeaderText (const juce::String& title, const juce::String& instructions)
{
    const juce::Colour colour (Settings().uiColorText);
    juce::AttributedString text;
    text.setJustification (juce::Justification::centred);
    text.append (title + "\n\n", makeFontBold (17.0f), colour);
    text.append (instructions, makeFont (14.0f), colour);
    return text;
}

void MyLookAndFeel::drawFileBrowserRow (juce::Graphics& g, int width, int height, const juce::File&, const juce::String& name,
                                        juce::Image* icon, const juce::String& size, const juce::String& time, bool isDirectory,
                                        bool isSelected, int, juce::DirectoryContentsDisplayComponent& display)
{
    using Display = juce::DirectoryContentsDisplayComponent;
    // The display class isn't itself a component, so the cast finds the one that carries the
    // colours. If there is none, the colours of this look and feel serve.
    const auto* component = dynamic_cast<juce::Component*> (&display);
    const auto colourOf = [&] (int id) { return component != nullptr ? component->findColour (id) : findColour (id); };

    if (isSelected)
        g.fillAll (colourOf (Display::highlightColourId));

    constexpr int textX = 32;
    // Icons are scaled down to fit their cell of 28 pixels but never enlarged.
    const auto placement = juce::RectanglePlacement::centred | juce::RectanglePlacement::onlyReduceInSize;
    // An image is drawn with the opacity of the current colour, so an opaque colour is set first.
    g.setColour (juce::Colours::black);
    if (icon != nullptr && icon->isValid())
        g.drawImageWithin (*icon, 2, 2, textX - 4, height - 4, placement, false);
    else if (const auto* drawable = isDirectory ? getDefaultFolderImage() : getDefaultDocumentFileImage())
        drawable->drawWithin (g, juce::Rectangle<int> (2, 2, textX - 4, height - 4).toFloat(), placement, 1.0f);

    const auto colour = colourOf (isSelected ? Display::highlightedTextColourId : Display::textColourId);
    g.setColour (colour);
    g.setFont (makeFont (0.7f * float (height)));
    // Folders and narrow rows show the name alone, over the whole width beside the icon.
    if (width <= 450 || isDirectory)
    {
        g.drawFittedText (name, textX, 0, width - textX, height, juce::Justification::centredLeft, 1);
        return;
    }

    // For a row 500 wide the size starts at 350 and the time at 400. The name then has 318 pixels,
    // the size 42 and the time 92, the last two after a gap of 8.
    const int sizeX = juce::roundToInt (0.7f * float (width));
    const int dateX = juce::roundToInt (0.8f * float (width));
    g.drawFittedText (name, textX, 0, sizeX - textX, height, juce::Justification::centredLeft, 1);
    g.setFont (makeFont (0.5f * float (height)));
    g.setColour (colour.withAlpha (0.8f));
    g.drawFittedText (size, sizeX, 0, dateX - sizeX - 8, height, juce::Justification::centredRight, 1);
    g.drawFittedText (time, dateX, 0, width - dateX - 8, height, juce::Justification::centredRight, 1);
}

// The path box, the name box and the button must exist, as they are used unchecked; the list and
// the preview may be null.
void MyLookAndFeel::layoutFileBrowserComponent (juce::FileBrowserComponent& browser,
                                                juce::DirectoryContentsDisplayComponent* list,
                                                juce::FilePreviewComponent* preview, juce::ComboBox* pathBox,
                                                juce::TextEditor* nameBox, juce::Button* upButton)
{
    constexpr int margin = 8, rowHeight = 22, labelWidth = 50;
    int width = browser.getWidth() - 2 * margin;
    if (preview != nullptr)
    {
        // For a browser 600 wide, width starts at 584 and the preview gets 194, from 398 to 592.
        // The 386 that remain end at 394, which leaves a gap of 4.
        const int previewWidth = width / 3;
        preview->setBounds (width - previewWidth + margin, 0, previewWidth, browser.getHeight());
        width -= previewWidth + 4;
    }

    pathBox->setBounds (margin, 4, width - labelWidth - 6, rowHeight);
    upButton->setBounds (width - labelWidth + margin, 4, labelWidth, rowHeight);

    int y = 4 + rowHeight + 4;
    if (auto* component = dynamic_cast<juce::Component*> (list))
    {
        // The list starts at 30 and ends 30 above the bottom edge. The name box follows 4 lower
        // with a height of 22, which leaves 4 free beneath it. A change to one of these heights
        // must be carried into the 60.
        component->setBounds (margin, y, width, browser.getHeight() - 60);
        y = component->getBottom() + 4;
    }
    nameBox->setBounds (margin + labelWidth, y, width - labelWidth, rowHeight);
    // The browser is captured by reference, so it must live as long as this callback can run. The
    // dialog is looked up when the key is pressed, and outside a dialog the key does nothing.
    nameBox->onEscapeKey = [&browser] // it would keep the key from the Cancel button
    {
        if (auto* dialog = browser.findParentComponentOfClass<juce::FileChooserDialogBox>())
            dialog->setVisible (false);
    };
    // The cursor is there when the window opens: the window itself has no use for the keys.
    nameBox->setExplicitFocusOrder (1);
    if (auto* dialog = browser.findParentComponentOfClass<juce::FileChooserDialogBox>())
        dialog->setWantsKeyboardFocus (false);
}
