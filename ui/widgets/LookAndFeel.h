/*
 * Declares how the program's controls look: functions that make its fonts, a call that applies the
 * colours of the settings, and a look and feel whose overrides the toolkit calls whenever it
 * measures, lays out or paints a control. Measuring and drawing are separate calls, so a font or
 * margin changed in one has to be changed in its partner too. Empty bodies and null results switch
 * off parts that the toolkit would otherwise draw.
 */
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// A window with a menu bar in its title bar, and beside it the program's file name and the title. Only the main window is one.
class MenuTitleBar
{
public:
    // Pure, so a window that takes on this interface has to say where its menu bar lies, while the
    // file name may stay empty.
    virtual juce::Rectangle<int> GetMenuBarBounds() const = 0;
    virtual juce::String GetProgramFileName() const { return {}; }

protected:
    // Protected and not virtual: a window cannot be deleted through a MenuTitleBar pointer, only
    // through its own type.
    ~MenuTitleBar() = default;
};

// Writes the colours of the settings into the default look and feel and loads the skin. All windows repaint.
void applyColourScheme();

// These fonts are returned by value. A widget may keep one and change its height, as Comp_LED
// does, without touching the font of another.
juce::Font makeFont (float height);
juce::Font makeFontBold (float height);
juce::Font makeMenuBarFont (float height);
juce::Font makeTitleFont();                // of dialogs and pages
juce::Font makeDisplayFont (float height); // values
juce::Font makeDisplayFontBold (float height);
juce::Font makeLEDFont (float height);
juce::Font makeCodeFont (float height);
juce::Font makeCodeFontBold (float height);
juce::Font makeCodeFontItalic (float height);
juce::Font makeCodeFontBoldItalic (float height);

// Draws all controls of the toolkit in the colours, fonts and sizes of the settings.
class MyLookAndFeel : public juce::LookAndFeel_V3
{
public:
    MyLookAndFeel();

    // The default sans-serif font and the families below are those that the program carries with it.
    juce::Typeface::Ptr getTypefaceForFont (const juce::Font&) override;

    // Scroll bars
    bool areScrollbarButtonsVisible() override { return false; }
    // Nothing to draw: areScrollbarButtonsVisible() says no, and the thumb gets the whole length
    // of the bar.
    void drawScrollbarButton (juce::Graphics&, juce::ScrollBar&, int, int, int, bool, bool, bool) override {}
    // thumbStart and thumbSize run along the bar, so they are measured in y when it is vertical
    // and in x otherwise. The size can be 0 when no thumb is to be shown.
    void drawScrollbar (juce::Graphics&, juce::ScrollBar&, int x, int y, int width, int height, bool vertical, int thumbStart,
                        int thumbSize, bool mouseOver, bool mouseDown) override;
    // Null leaves the bar without an image effect.
    juce::ImageEffectFilter* getScrollbarEffect() override { return nullptr; }
    // On a very long page the proportional thumb would shrink to almost nothing; this is its lower
    // limit.
    int getMinimumScrollbarThumbSize (juce::ScrollBar&) override;
    // The width of a vertical bar and the height of a horizontal one, unless a viewport sets its
    // own thickness.
    int getDefaultScrollbarWidth() override { return 18; }
    int getScrollbarButtonSize (juce::ScrollBar&) override { return 0; }

    // Buttons
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour& background, bool mouseOver,
                               bool down) override;
    juce::Font getTextButtonFont (juce::TextButton&, int buttonHeight) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool mouseOver, bool down) override;
    // Has to measure in the font that drawButtonText() draws with, or the label no longer fits the
    // button.
    int getTextButtonWidthToFitText (juce::TextButton&, int buttonHeight) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool mouseOver, bool down) override;
    // Returns nothing, so the new width can reach the caller only through the button itself.
    void changeToggleButtonWidthToFitText (juce::ToggleButton&) override;
    // Takes a plain component and a rectangle, so a tick can be drawn for more than toggle
    // buttons.
    void drawTickBox (juce::Graphics&, juce::Component&, float x, float y, float w, float h, bool ticked, bool enabled,
                      bool mouseOver, bool down) override;
    void drawDrawableButton (juce::Graphics&, juce::DrawableButton&, bool mouseOver, bool down) override;

    // Alert windows
    juce::AlertWindow* createAlertWindow (const juce::String& title, const juce::String& message, const juce::String& button1,
                                          const juce::String& button2, const juce::String& button3, juce::MessageBoxIconType icon,
                                          int buttonCount, juce::Component* associated) override;
    // The window has already laid out title and message in the two fonts below; the finished
    // layout is passed in to be painted in textArea.
    void drawAlertBox (juce::Graphics&, juce::AlertWindow&, const juce::Rectangle<int>& textArea, juce::TextLayout&) override;
    juce::Font getAlertWindowTitleFont() override;
    juce::Font getAlertWindowMessageFont() override;
    // For the input fields of the window and their captions, not for the message.
    juce::Font getAlertWindowFont() override;

    // Progress bars
    void drawProgressBar (juce::Graphics&, juce::ProgressBar&, int width, int height, double progress,
                          const juce::String& text) override;
    // Not opaque, so the toolkit paints what lies behind first. Pixels that drawProgressBar()
    // leaves alone then show the parent, not leftovers.
    bool isProgressBarOpaque (juce::ProgressBar&) override { return false; }

    // Text editors
    void fillTextEditorBackground (juce::Graphics&, int width, int height, juce::TextEditor&) override;
    // Called after the text has been painted: a filled area here would cover it. Backgrounds
    // belong in fillTextEditorBackground().
    void drawTextEditorOutline (juce::Graphics&, int width, int height, juce::TextEditor&) override;
    // The caller owns the new caret.
    juce::CaretComponent* createCaretComponent (juce::Component* keyFocusOwner) override;

    // File browser
    juce::AttributedString createFileChooserHeaderText (const juce::String& title, const juce::String& instructions) override;
    // Both the list and the tree of files draw their rows with this; the last argument is the one
    // that asks.
    void drawFileBrowserRow (juce::Graphics&, int width, int height, const juce::File&, const juce::String& name,
                             juce::Image* icon, const juce::String& size, const juce::String& time, bool isDirectory,
                             bool isSelected, int index, juce::DirectoryContentsDisplayComponent&) override;
    // The preview is null in a browser that was made without one.
    void layoutFileBrowserComponent (juce::FileBrowserComponent&, juce::DirectoryContentsDisplayComponent*,
                                     juce::FilePreviewComponent*, juce::ComboBox* pathBox, juce::TextEditor* nameBox,
                                     juce::Button* upButton) override;

    // Menus
    void preparePopupMenuWindow (juce::Component& menu) override;
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    // textColour is null for an item without a colour of its own, and icon is null for one without
    // a picture, so both need a test before use.
    void drawPopupMenuItem (juce::Graphics&, const juce::Rectangle<int>& area, bool separator, bool active, bool highlighted,
                            bool ticked, bool hasSubMenu, const juce::String& text, const juce::String& shortcut,
                            const juce::Drawable* icon, const juce::Colour* textColour) override;
    juce::Font getPopupMenuFont() override;
    // width and height are results. standardHeight is 0 or less when the menu was shown without a
    // fixed item height, and the font then has to decide.
    void getIdealPopupMenuItemSize (const juce::String& text, bool separator, int standardHeight, int& width,
                                    int& height) override;
    // With nothing drawn here, whatever lies behind the menu bar stays visible between its items.
    void drawMenuBarBackground (juce::Graphics&, int, int, bool, juce::MenuBarComponent&) override {}
    juce::Font getMenuBarFont (juce::MenuBarComponent&, int index, const juce::String& text) override;
    int getDefaultMenuBarHeight() override;
    void drawMenuBarItem (juce::Graphics&, int width, int height, int index, const juce::String& text, bool mouseOver, bool open,
                          bool mouseOverBar, juce::MenuBarComponent&) override;

    // Combo boxes and labels
    juce::Font getComboBoxFont (juce::ComboBox&) override;
    // Labels ask for this each time they paint, and for their editor too, so a font set on a label
    // counts only as far as it is passed on here.
    juce::Font getLabelFont (juce::Label&) override;

    // Sliders
    void drawLinearSlider (juce::Graphics&, int x, int y, int width, int height, float position, float minPosition,
                           float maxPosition, juce::Slider::SliderStyle, juce::Slider&) override;
    // minPosition and maxPosition matter only for the slider styles with two or three values.
    void drawLinearSliderBackground (juce::Graphics&, int x, int y, int width, int height, float position, float minPosition,
                                     float maxPosition, juce::Slider::SliderStyle, juce::Slider&) override;
    void drawLinearSliderThumb (juce::Graphics&, int x, int y, int width, int height, float position, float minPosition,
                                float maxPosition, juce::Slider::SliderStyle, juce::Slider&) override;
    // The thumb reaches this far beyond its position, so getSliderLayout() has to leave that much
    // room at both ends of the track.
    int getSliderThumbRadius (juce::Slider&) override;
    // The slider owns the label and asks for a new one when its look and feel changes, so a
    // pointer to the old one must not be kept.
    juce::Label* createSliderTextBox (juce::Slider&) override;
    juce::ImageEffectFilter* getSliderEffect (juce::Slider&) override { return nullptr; }
    juce::Font getSliderPopupFont (juce::Slider&) override;
    juce::Slider::SliderLayout getSliderLayout (juce::Slider&) override;

    // Windows
    void drawCornerResizer (juce::Graphics&, int width, int height, bool mouseOver, bool dragging) override;
    // The strip that is dragged to resize a window stays invisible.
    void drawResizableFrame (juce::Graphics&, int, int, const juce::BorderSize<int>&) override {}
    void fillResizableWindowBackground (juce::Graphics&, int width, int height, const juce::BorderSize<int>&,
                                        juce::ResizableWindow&) override;
    void drawResizableWindowBorder (juce::Graphics&, int width, int height, const juce::BorderSize<int>&,
                                    juce::ResizableWindow&) override;
    // titleX and titleWidth give the room that the window's buttons leave free. icon is null for a
    // window without one.
    void drawDocumentWindowTitleBar (juce::DocumentWindow&, juce::Graphics&, int width, int height, int titleX, int titleWidth,
                                     const juce::Image* icon, bool titleOnLeft) override;
    // type is one of the bits of juce::DocumentWindow::TitleBarButtons. The window owns the button
    // it gets.
    juce::Button* createDocumentWindowButton (int type) override;
    // A window need not have all three buttons; the missing ones are null.
    void positionDocumentWindowButtons (juce::DocumentWindow&, int x, int y, int width, int height, juce::Button* minimise,
                                        juce::Button* maximise, juce::Button* close, bool onLeft) override;
    void drawStretchableLayoutResizerBar (juce::Graphics&, int width, int height, bool vertical, bool mouseOver,
                                          bool dragging) override;
    // The box keeps the image between its paints, so a costly shadow can be rendered once and used
    // again.
    void drawCallOutBoxBackground (juce::CallOutBox&, juce::Graphics&, const juce::Path&, juce::Image&) override;
    int getCallOutBoxBorderSize (const juce::CallOutBox&) override { return 20; }

    // Tabs
    int getTabButtonSpaceAroundImage() override { return 0; }
    // Neighbouring tabs share this many pixels. getTabButtonBestWidth() has to allow for them, or
    // the label loses room.
    int getTabButtonOverlap (int tabDepth) override;
    int getTabButtonBestWidth (juce::TabBarButton&, int tabDepth) override;
    void drawTabButton (juce::TabBarButton&, juce::Graphics&, bool mouseOver, bool down) override;
    juce::Font getTabButtonFont (juce::TabBarButton&, float height) override;
    void drawTabButtonText (juce::TabBarButton&, juce::Graphics&, bool mouseOver, bool down) override;
    void drawTabbedButtonBarBackground (juce::TabbedButtonBar&, juce::Graphics&) override {}
    // Painted above the tabs at the back and below the front one, so a line drawn here is
    // interrupted by the front tab alone.
    void drawTabAreaBehindFrontButton (juce::TabbedButtonBar&, juce::Graphics&, int width, int height) override;
    // The toolkit also tests mouse positions against this path: a new shape changes where a tab
    // can be clicked.
    void createTabButtonShape (juce::TabBarButton&, juce::Path&, bool mouseOver, bool down) override;
    void fillTabButtonShape (juce::TabBarButton&, juce::Graphics&, const juce::Path&, bool mouseOver, bool down) override;

    // Table headers
    void drawTableHeaderBackground (juce::Graphics&, juce::TableHeaderComponent&) override;
    // flags holds the column bits of juce::TableHeaderComponent, among them the direction of
    // sorting.
    void drawTableHeaderColumn (juce::Graphics&, juce::TableHeaderComponent&, const juce::String& name, int id, int width,
                                int height, bool mouseOver, bool mouseDown, int flags) override;

    // Toolbars
    void paintToolbarBackground (juce::Graphics&, int width, int height, juce::Toolbar&) override;
    void paintToolbarButtonBackground (juce::Graphics&, int width, int height, bool mouseOver, bool mouseDown,
                                       juce::ToolbarItemComponent&) override;
    // Called for the toolbar styles that show text, not for juce::Toolbar::iconsOnly.
    void paintToolbarButtonLabel (juce::Graphics&, int x, int y, int width, int height, const juce::String& text,
                                  juce::ToolbarItemComponent&) override;
};
