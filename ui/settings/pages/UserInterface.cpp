/*
 * Builds the pages for the look of the program, from the general colours to the panels and the
 * MIDI devices. Rows are added in the order of the calls, and each is tied to a field of the
 * settings by a pointer to member, so an edit needs no code here unless something else has to
 * follow. Such follow-ups are given to OnChange or to a button, mostly as functions that take the
 * settings and are wrapped in Changing. The free functions at the top are those follow-ups. An
 * empty caption with Beside puts a further control on the line already begun.
 */
#include "app/commands/Commands.h"
#include "app/commands/FileTypes.h"
#include "app/core/Globals.h"
#include "sound/Midi.h"
#include "ui/settings/ColourSchemes.h"
#include "ui/settings/pages/SettingsRows.h"

namespace
{
// Shared by the position, speed, spindle and jog panels, so that their sizes accept the same
// values.
constexpr NumberRange panelSize{1, 1, 100};

void recolour (SettingsStruct& settings)
{
    // Shift or Ctrl held while the button is clicked asks for the light scheme instead of the dark
    // one. The keys are read at this moment, because the callback gets no mouse event to take them
    // from.
    const auto keys = juce::ModifierKeys::getCurrentModifiersRealtime();
    const bool light = keys.isShiftDown() || keys.isCtrlDown();
    // Ending the text at its first character empties the skin, so no image remains from before the
    // reset.
    settings.uiColorSkin[0] = 0;
    // The scheme comes first: matchAllPanels gets nothing but the settings, so whatever it takes
    // from the scheme has to be in them already.
    matchSchemeTo (settings, juce::Colour (light ? 0xffececec : 0xff1f2930));
    matchAllPanels (settings);
}

void chooseSkin (SettingsStruct& settings)
{
    juce::String extension, filter;
    // The field gives access to its row, whose text functions read and write the skin without this
    // code handling the character array.
    const SettingField skin (&SettingsStruct::uiColorSkin);
    // The dialog starts at the present skin, looked up in the profile folder. A skin stored with a
    // full path is found too, since getChildFile returns an absolute path as it is.
    const auto chosen = Globals().commands->ShowFileDialog (
        FileImage, Globals().GetProfileFolder().getChildFile (skin.row->GetText (settings)), false, extension, filter);
    // An empty answer means that nothing was chosen, and the present skin stays.
    if (chosen.isNotEmpty())
        skin.row->SetText (settings, chosen);
}

// No axis stands in two rows.
void moveAxisTo (SettingsStruct& settings, int row)
{
    // Runs after the new choice was stored, since it compares the others with order[row]. With 0,
    // 1, 2 in the first rows, choosing 0 in the third gives 0, 1, 0, and the first is then set to
    // -1, which leaves -1, 1, 0. Choosing -1 itself changes nothing else, so several rows can be
    // empty.
    auto& order = settings.uiPositionAxisOrder;
    for (int other = 0; other < 9; ++other)
        if (other != row && order[other] == order[row])
            order[other] = -1;
}
}

// ---- The whole application ----

void SettingsRows::UserInterface()
{
    Heading ("Colors");
    // The main colour is the base of the scheme: a new one is passed on to matchSchemeTo at once.
    // The three colours below have no such follow-up.
    Colour ("Main", &S::uiColorMain, true).OnChange (Changing ([] (S& s) { matchSchemeTo (s, juce::Colour (s.uiColorMain)); }));
    Colour ("Background", &S::uiColorBack, true);
    Colour ("Outline", &S::uiColorOutline, true);
    Colour ("Text", &S::uiColorText, true);
    Separator();
    Text ("Skin", &S::uiColorSkin).Width (369);
    // The text ends at 369 and the button starts at 374, which leaves a gap of 5.
    Button ("@...", Changing (chooseSkin)).Size (30).Beside (374);
    Separator();
    // The two buttons differ in reach: this one also replaces the scheme and clears the skin,
    // while the next keeps both and only matches the panels.
    Button ("Reset All", Changing (recolour));
    Button ("Match Other", [this] { matchAllPanels (settings); }).Beside (120);
    Separator();
    Heading ("Properties");
    Number ("Gap", &S::uiGap, {1, 1, 30}, {"pt"}).Width (100);
    Number ("", &S::uiGap2, {1, 1, 30}, {"pt"}).Width (100).Beside (120);
    Number ("Outline Radius", &S::uiOutlineRadius, {1, 1, 30}, {"pt"});
    Number ("Outline Thickness", &S::uiOutlineThick, {0.1, 0.1, 8}, {"pt"});
    Separator();
    Number ("Refresh Rate", &S::uiRefreshRate, {1, 10, 1000}, {"ms"});
    // The count is shown in thousands: 500000 lines read as 500.
    Number ("Line Limit", &S::uiLineLimit, {1, 100, 10000, 0, 2000000}, {"x1000", 0.001});
    Number ("Time Limit", &S::uiTimeLimit, {1, 60, 3600}, {"s"});
    Number ("Loop Limit", &S::uiLoopLimit, {1, 10, 1000});
    Number ("Run Time Correction", &S::uiRunTimeCorrection, {0.01, 0.05, 0.5});
    Separator();
    Heading ("Dialogs");
    // The value for "on" is fixed when the page is built. A type of 2 is kept and comes back when
    // the box is cleared and ticked again, whereas a type of 0 can only turn into 1.
    Toggle ("Native File Dialogs", &S::uiDialogType, "@Enable").Values ({0, std::max (1, settings.uiDialogType)});
    // The page adds a second word to buttons that Options has already made, giving "OK/Cancel" and
    // "Apply/Close" in English. Both words are translated apart, so the pair needs no translation
    // of its own.
    auto& buttons = *Options ("Dialog Options", &S::uiDialogOptionApply, {"@OK", "@Apply"}).control;
    const auto addText = [&] (int index, const char* second)
    {
        // The index counts the children of the control, so the buttons must come first among them
        // and in the order given. A child of another kind would make the cast throw.
        auto& item = dynamic_cast<juce::Button&> (*buttons.getChildComponent (index));
        item.setButtonText (item.getButtonText() + "/" + Translate (second));
    };
    addText (0, "Cancel");
    addText (1, "Close");
    Separator();
    Heading ("Commands");
    Options ("Spindle Command", &S::uiSpindleCmd, {"Native", "Uses M-Code"});
    Options ("Coolant Command", &S::uiCoolantCmd, {"Native", "Uses M-Code"});
    Separator();
    // Two separate fields on one line: redrawing after program commands and after machine commands
    // can be chosen independently.
    Toggle ("Auto Redraw", &S::uiAutoRedraw1, "On Program Cmd", 140);
    Toggle ("", &S::uiAutoRedraw2, "On Machine Cmd", 140).Beside (140);
}

void SettingsRows::Menus()
{
    // The page passes the match function for its own group of colours; the panel pages below do
    // the same with theirs.
    ColoursFromScheme (matchMenus);
    Colour ("Title Background", &S::uiMenuColorTitleBack, true);
    Colour ("Title Text", &S::uiMenuColorTitleText);
    Colour ("Background", &S::uiMenuColorBack);
    Colour ("Text", &S::uiMenuColorText);
    Separator();
    Heading ("Properties");
    Number ("Title Size", &S::uiMenuSize, {1, 1, 64}, {"pt"});
}

void SettingsRows::Toolbars()
{
    // One range for the four sides, so that no toolbar can be set to a size the others refuse.
    constexpr NumberRange size{1, 1, 42};
    ColoursFromScheme (matchToolbars);
    Colour ("Background", &S::uiToolbarColorBack, true);
    Colour ("Button", &S::uiToolbarColorBtn);
    Colour ("Button Active", &S::uiToolbarColorBtnActive);
    Colour ("Button Alert", &S::uiToolbarColorBtnAlert);
    Separator();
    Heading ("Properties");
    Number ("Size Top", &S::uiToolbarSizeTop, size, {"pt"});
    Number ("Size Left", &S::uiToolbarSizeLeft, size, {"pt"});
    Number ("Size Right", &S::uiToolbarSizeRight, size, {"pt"});
    Number ("Size Bottom", &S::uiToolbarSizeBottom, size, {"pt"});
    Options ("Buttons", &S::uiToolbarButtons, {"Hide", "Show"});
    Options ("Hints", &S::uiToolbarHints, {"Hide", "Show"});
}

// ---- Panels ----

void SettingsRows::PositionPanel()
{
    ColoursFromScheme (matchPositions);
    Colour ("Background", &S::uiPositionColorBack, true);
    Colour ("Work", &S::uiPositionColorWork);
    Colour ("Machine", &S::uiPositionColorMachine);
    Colour ("Operator", &S::uiPositionColorOperator);
    Colour ("GCode", &S::uiPositionColorGCode);
    Separator();
    Colour ("Button", &S::uiPositionColorBtn);
    Colour ("Button Lim-", &S::uiPositionColorBtnLimNeg);
    Colour ("Button Lim+", &S::uiPositionColorBtnLimPos);
    Separator();
    Heading ("Properties");
    Number ("Size", &S::uiPositionSize, panelSize, {"pt"});
    Number ("Number of Rows", &S::uiPositionNoOfRows, {1, 1, 9});
    Number ("Number of Decimals", &S::uiPositionNoOfDecimals, {1, 1, 4});
    Separator();
    // One choice for each of the nine entries of the axis order, three to a line: rows 0, 3 and 6
    // begin a line, and row 5 stands at 280 because 5 % 3 is 2.
    for (int row = 0; row < 9; ++row)
    {
        // The field is a single element of the array. The caption contains a number and so is put
        // together here instead of being passed as fixed text. The callback copies row, as the
        // loop is long over when it runs, and it may empty another row that had the same axis.
        auto& axis = Choice ("", {&S::uiPositionAxisOrder, row}, Axes())
                         .Width (70)
                         .Caption (Translated ("Row") + " " + juce::String (row + 1) + ":")
                         .OnChange (Changing ([=] (S& s) { moveAxisTo (s, row); }));
        if (row % 3 != 0)
            axis.Beside (140 * (row % 3));
    }
    Separator();
    Heading ("Commands");
    // Both options below are captioned "Button"; only these labels tell which part of the panel
    // they belong to.
    Label (Translated ("@Wnd/Work"));
    Options ("Button", &S::uiPositionWorkBtnMode, {"@Disable", "Work Position", "Coordinate System"}, 130);
    Label (Translated ("@Wnd/Machine"));
    Options ("Button", &S::uiPositionMachineBtnMode, {"@Disable", "Machine Position"}, 130);
}

void SettingsRows::SpeedPanel()
{
    // Puts lowest, highest and step of one override on a line, at 0, 140 and 280. It is used for
    // feed, traverse and spindle, so a change to a range here applies to all three.
    const auto limits = [this] (SettingField lowest, SettingField highest, SettingField step)
    {
        constexpr ShownUnit percent{"", 100};
        // The lowest value may go up to 100 and the highest starts there, so the two cannot cross
        // and 100 percent stays within reach.
        Number ("", lowest, {0.1, 0.1, 1000, 0, 100}, percent)
            .Width (100)
            .Caption (Translated ("Override") + ": " + Translated ("Min"));
        Number ("", highest, {0.1, 0.1, 1000, 100, 1000}, percent).Width (100).Beside (140).Caption (Translated ("Max"));
        Number ("", step, {0.1, 0.1, 100, 1, 100}, percent).Width (100).Beside (280).Caption (Translated ("Step"));
    };

    ColoursFromScheme (matchSpeeds);
    Colour ("Background", &S::uiSpeedColorBack, true);
    Colour ("Value", &S::uiSpeedColorValue);
    Colour ("Button", &S::uiSpeedColorBtn);
    Colour ("Button Active", &S::uiSpeedColorBtnAct);
    Colour ("Button Alert", &S::uiSpeedColorBtnAlert);
    Separator();
    Heading ("Speed");
    Options ("", &S::uiSpeedPanel, {"Hide", "Show"});
    Number ("Size", &S::uiSpeedSize, panelSize, {"pt"});
    limits (&S::uiSpeedOverrideFeedMin, &S::uiSpeedOverrideFeedMax, &S::uiSpeedOverrideFeedStep);
    limits (&S::uiSpeedOverrideTraverseMin, &S::uiSpeedOverrideTraverseMax, &S::uiSpeedOverrideTraverseStep);
    // Stored as 1, 2 or 3 instead of a position counted from 0. "Both" is 3, the bits of feed and
    // traverse together.
    Options ("", &S::uiSpeedOverrideSlider, {"Feed", "Traverse", "Both"}).Values ({1, 2, 3}).Caption (Translated ("Slider"));
    Separator();
    Heading ("Spindle");
    Options ("", &S::uiSpindlePanel, {"Hide", "Show"});
    Number ("Size", &S::uiSpindleSize, panelSize, {"pt"});
    limits (&S::uiSpindleOverrideMin, &S::uiSpindleOverrideMax, &S::uiSpindleOverrideStep);
    Options ("Spindle RPM", &S::uiSpindleRPM, {"As Set", "From Index", "From Encoder"});
}

void SettingsRows::StatePanel()
{
    // Serves the LEDs and the status display, which therefore accept the same sizes.
    constexpr NumberRange lampSize{1, 1, 1};
    ColoursFromScheme (matchStates);
    Colour ("Background", &S::uiStateColorBack, true);
    Colour ("Value", &S::uiStateColorValue);
    Colour ("Label", &S::uiStateColorLabel);
    Separator();
    Heading ("GCode");
    Options ("", &S::uiStateGCode, {"Hide", "Show"});
    Separator();
    Heading ("IO");
    Options ("", &S::uiStateIO, {"Hide", "Show"});
    Number ("LED Size", &S::uiStateIOLedSize, lampSize, {"pt"});
    Colour ("LED Red", &S::uiLEDColorRed);
    Colour ("LED Green", &S::uiLEDColorGreen);
    Colour ("LED Dark Green", &S::uiLEDColorDarkGreen);
    Colour ("LED Orange", &S::uiLEDColorOrange);
    Colour ("LED Blue", &S::uiLEDColorBlue);
    Separator();
    Number ("Status Size", &S::uiStatusSize, lampSize, {"pt"});
    Text ("Status LEDs", &S::uiStateStatusLEDs);
}

void SettingsRows::JogPanel()
{
    ColoursFromScheme (matchJogPanel);
    Colour ("Background", &S::uiJogColorBack, true);
    Colour ("Value", &S::uiJogColorValue);
    Colour ("Button", &S::uiJogColorBtn);
    Colour ("Arrows", &S::uiJogColorArrows);
    Separator();
    Heading ("Properties");
    Options ("", &S::uiJogPanel, {"Hide", "Show", "Fixed"});
    Number ("Size", &S::uiJogSize, panelSize, {"pt"});
    // The two crosses are separate fields, so either can be shown without the other.
    Toggle ("", &S::uiJogCrossXY, "XY Cross");
    Toggle ("", &S::uiJogCrossUV, "UV Cross").Beside (110);
}

void SettingsRows::Code()
{
    constexpr NumberRange textSize{1, 1, 100};
    ColoursFromScheme (matchCode);
    // The text has to stay readable on its background, so a new background is followed by
    // matchCodeToBackground. The word colours below are stored as chosen, with no follow-up.
    Colour ("Background", &S::uiGCodeColorBack, true).OnChange (Changing (matchCodeToBackground));
    Colour ("Line No", &S::uiGCodeColorLineNo);
    Colour ("G Word", &S::uiGCodeColorGWord);
    Colour ("M Word", &S::uiGCodeColorMWord);
    Colour ("Axis Word", &S::uiGCodeColorAxisWord);
    Colour ("IJKR Word", &S::uiGCodeColorIJKRWord);
    Colour ("N Word", &S::uiGCodeColorNWord);
    Colour ("O Word", &S::uiGCodeColorOWord);
    Colour ("S Word", &S::uiGCodeColorSWord);
    Colour ("T Word", &S::uiGCodeColorTWord);
    Colour ("F Word", &S::uiGCodeColorFWord);
    Colour ("Numbers", &S::uiGCodeColorNumber);
    Colour ("Param", &S::uiGCodeColorParam);
    Colour ("Expression", &S::uiGCodeColorExpression);
    Colour ("Comment", &S::uiGCodeColorComment);
    Colour ("Script", &S::uiGCodeColorScript);
    Colour ("Other", &S::uiGCodeColorOther);
    Separator();
    Heading ("Properties");
    Number ("Text Size", &S::uiGCodeTextSize, textSize, {"pt"});
    Separator();
    Heading ("MDI");
    Number ("MDI Text Size", &S::uiGCodeMDITextSize, {1, 1, 25}, {"pt"});
    // The MDI line has its own background and text colours, apart from those of the code above.
    Colour ("MDI Background", &S::uiGCodeMDIColorBack, true);
    Colour ("MDI Focus", &S::uiGCodeMDIColorFocus, true);
    Colour ("MDI Text", &S::uiGCodeMDIColorText);
    Toggle ("History", &S::uiGCodeMDIHistory, "@Enable");
    Number ("History Count", &S::uiGCodeMDIHistoryCnt, {1, 1, 10});
}

// ---- Utilities ----

void SettingsRows::Utilities()
{
    ColoursFromScheme (matchUtilities);
    Colour ("Background", &S::uiMidColorBack, true);
    Colour ("Text", &S::uiMidColorText);
    Colour ("Button", &S::uiMidColorBtn);
    Separator();
    Heading ("Panels");
    Toggle ("Edit", &S::uiMidUseForEdit, "Embed");
    Toggle ("Camera", &S::uiMidUseForCam, "Embed");
    Toggle ("Log", &S::uiMidUseForLog, "Embed");
    Separator();
    Heading ("Counters");
    Toggle ("Limit", &S::uiCntLimit, "Enable");
    Toggle ("Input", &S::uiCntInput, "Enable");
    Toggle ("Jog", &S::uiCntJog, "Enable");
    Toggle ("Error & EStop", &S::uiCntErrEStp, "Enable");
    Separator();

    // Adds a box with the devices of one direction. It takes either list of devices, as it needs
    // just their count and names. The names are read once while the page is built, so a device
    // plugged in later is missing until the page is built again.
    const auto device = [this] (const char* caption, SettingField field, const auto& devices)
    {
        juce::StringArray names;
        // The setting holds a name, not a number, so two devices of the same name could not be
        // told apart and are listed once.
        for (int i = 0; i < devices.GetDeviceCount(); ++i)
            names.addIfNotAlreadyThere (devices.GetDeviceName (i));
        auto owned = std::make_unique<MyComboBox>();
        // The reference is taken before the pointer is moved into Add. It stays good because the
        // box itself does not move, only its ownership.
        auto& box = *owned;
        // Ids start at 1, since 0 stands for no selection.
        box.addItemList (names, 1);
        box.setText (field.row->GetText (settings), juce::dontSendNotification); // one that is not connected keeps its name
        // The chosen text is stored, so the setting still names the right device when the order of
        // devices changes.
        Add (caption, std::move (owned))
            .Width (300)
            .OnChange ([this, field, &box] { field.row->SetText (settings, box.getText()); });
    };
    Heading ("Midi");
    // Both device objects are dereferenced here and must exist before this page is built.
    device ("Midi In", &S::midiIn, *Globals().midiIn);
    Toggle ("", &S::midiInDbg, "Debug").Beside (320);
    device ("Midi Out", &S::midiOut, *Globals().midiOut);
}
