/*
 * Spreads a few colours from the settings over the colour ids of the toolkit's controls and loads
 * the picture used as window skin. applyColourScheme drives it all: it fills the default look and
 * feel from a table, replaces the shared skin image, and last tells the open top-level windows.
 * That order matters, because the windows look up colours and skin again when they are told.
 * Calling it again after a change of settings overwrites the earlier scheme in place.
 */
#include "ui/widgets/lookandfeel/Skin.h"

#include "imaging/PictureFile.h"
#include "settings/Settings.h"
#include "ui/widgets/LookAndFeel.h"

// The image is built at the first call and handed out by reference, so applyColourScheme can
// assign to it and later callers see the new picture. Until a scheme has been applied it is a null
// image.
juce::Image& skinImage()
{
    static juce::Image image;
    return image;
}

namespace
{
// The id is a plain int because each control class declares its colour ids in an enum of its own,
// and one array has to hold them all.
struct ColourEntry
{
    int id;
    juce::Colour colour;
};

// One row for each colour of a control.
void setColours (juce::LookAndFeel& look, const SettingsStruct& settings)
{
    const juce::Colour text (settings.uiColorText);
    const juce::Colour back (settings.uiColorBack);
    const juce::Colour outline (settings.uiColorOutline);
    // Fully transparent, so whatever lies behind the control shows through, for example behind
    // labels and scroll bars.
    const auto none = juce::Colours::transparentBlack;
    const auto black = juce::Colours::black;
    const auto button = juce::Colours::whitesmoke;

    // Table headers and alert windows swap text and back, so they stand out as the inverse of
    // lists and editors. Text buttons and toggle buttons use fixed whitesmoke and black instead of
    // the user's colours. Shades come from contrasting(), which mixes in black on a bright colour
    // and white on a dark one: with 0.15 a light background gets a slightly darker highlight and a
    // dark one a slightly lighter one, so the rows suit both kinds of scheme.
    const ColourEntry colours[] = {
        {juce::CaretComponent::caretColourId, text},
        {juce::TextEditor::backgroundColourId, back},
        {juce::TextEditor::textColourId, text},
        {juce::TextEditor::highlightColourId, back.contrasting (0.15f)},
        {juce::TextEditor::highlightedTextColourId, text},
        {juce::TextEditor::outlineColourId, outline},
        {juce::TextEditor::focusedOutlineColourId, outline.contrasting (0.15f)},
        {juce::TextEditor::shadowColourId, none},
        {juce::Label::backgroundColourId, none},
        {juce::Label::textColourId, text},
        {juce::Label::outlineColourId, none},
        {juce::Label::backgroundWhenEditingColourId, none},
        {juce::Label::textWhenEditingColourId, text},
        {juce::Label::outlineWhenEditingColourId, none},
        {juce::ComboBox::textColourId, text},
        {juce::ComboBox::backgroundColourId, back},
        {juce::ComboBox::outlineColourId, outline},
        {juce::ComboBox::buttonColourId, text},
        {juce::ComboBox::arrowColourId, text.contrasting (0.25f)},
        {juce::ComboBox::focusedOutlineColourId, outline.contrasting (0.15f)},
        {juce::PopupMenu::textColourId, text},
        {juce::PopupMenu::headerTextColourId, text},
        {juce::PopupMenu::backgroundColourId, back},
        {juce::PopupMenu::highlightedTextColourId, text},
        {juce::PopupMenu::highlightedBackgroundColourId, back},
        {juce::ListBox::backgroundColourId, back},
        {juce::ListBox::outlineColourId, outline},
        {juce::ListBox::textColourId, text},
        {juce::TableHeaderComponent::textColourId, back},
        {juce::TableHeaderComponent::backgroundColourId, text},
        {juce::TableHeaderComponent::outlineColourId, outline},
        {juce::TableHeaderComponent::highlightColourId, none},
        {juce::Slider::backgroundColourId, back},
        {juce::Slider::thumbColourId, text},
        {juce::Slider::trackColourId, outline},
        {juce::Slider::rotarySliderFillColourId, juce::Colours::red},
        {juce::Slider::rotarySliderOutlineColourId, juce::Colours::yellow},
        {juce::Slider::textBoxTextColourId, text},
        {juce::Slider::textBoxBackgroundColourId, back},
        {juce::Slider::textBoxHighlightColourId, text},
        {juce::Slider::textBoxOutlineColourId, outline},
        {juce::AlertWindow::backgroundColourId, text},
        {juce::AlertWindow::textColourId, back},
        {juce::AlertWindow::outlineColourId, outline},
        {juce::ScrollBar::backgroundColourId, none},
        {juce::ScrollBar::thumbColourId, back},
        {juce::ScrollBar::trackColourId, outline},
        {juce::TextButton::buttonColourId, button},
        {juce::TextButton::buttonOnColourId, button.contrasting (0.2f)},
        {juce::TextButton::textColourOffId, black},
        {juce::TextButton::textColourOnId, black},
        {juce::ToggleButton::textColourId, black},
        {juce::ToggleButton::tickColourId, black},
        {juce::ToggleButton::tickDisabledColourId, black.withAlpha (0.5f)},
        {juce::Toolbar::backgroundColourId, juce::Colour (settings.uiToolbarColorBack)},
        {juce::Toolbar::separatorColourId, outline},
        {juce::DirectoryContentsDisplayComponent::highlightColourId, text.withAlpha (0.2f)},
        {juce::DirectoryContentsDisplayComponent::textColourId, text},
        {juce::DirectoryContentsDisplayComponent::highlightedTextColourId, text},
        {juce::FileBrowserComponent::currentPathBoxBackgroundColourId, back},
        {juce::FileBrowserComponent::currentPathBoxTextColourId, text},
        {juce::FileBrowserComponent::currentPathBoxArrowColourId, text.contrasting (0.25f)},
        {juce::FileBrowserComponent::filenameBoxBackgroundColourId, back},
        {juce::FileBrowserComponent::filenameBoxTextColourId, text},
    };
    // A look and feel keeps one colour for each id, so a repeated id would take the value of its
    // last row. A colour set on a single control still wins over the ones stored here.
    for (const auto& entry : colours)
        look.setColour (entry.id, entry.colour);
}
}

// Call this on the message thread: it changes the skin image, which is bound to that thread, and
// walks the list of open windows.
void applyColourScheme()
{
    const auto& settings = Settings();
    // Controls without a look and feel of their own or from a parent fall back to the default one,
    // so this reaches them without being handed each control.
    setColours (juce::LookAndFeel::getDefaultLookAndFeel(), settings);

    const juce::String skin (settings.uiColorSkin);
    // juce::File expects an absolute path, hence the test before one is built. Any other text
    // gives a null image, which also drops the skin of an earlier scheme.
    skinImage() = juce::File::isAbsolutePath (skin) ? readPicture (juce::File (skin)) : juce::Image();

    // Controls copy colours when they are made; this is what makes them look again.
    for (int i = juce::TopLevelWindow::getNumTopLevelWindows(); --i >= 0;)
        if (auto* window = juce::TopLevelWindow::getTopLevelWindow (i))
            window->sendLookAndFeelChange();
}
