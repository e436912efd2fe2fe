/*
 * Builds one table of rows that tells generic code how to find, default and limit the members of a
 * SettingsStruct. KEY or OPTION turns a member into a Field holding its key text, byte offset and
 * array length, with the element type as template argument. Int, Bool, Double, Float, Colour or
 * Text then adds the kind, default and limits and returns a SettingRow. makeTable lists these
 * rows, and SettingsTable keeps the one list that callers share. Rows hold offsets, not addresses,
 * so the table is tied to the layout of SettingsStruct and not to one object of it.
 */
#include "settings/SettingsTable.h"

#include "core/Units.h"

#include <climits>
#include <cstddef>

namespace
{
// One value, or one for each element of an array field.
struct Defaults : std::vector<double>
{
    // Not explicit on purpose of use: a row can pass a plain number, as in Int (KEY (mem), 0),
    // where the 0 becomes a double and then a list of one. The parentheses matter, because
    // std::vector<double> (1, value) means one element equal to value, while braces around the
    // same two arguments would make two elements, 1 and value.
    Defaults (double value) : std::vector<double> (1, value) {}
    // Takes the braced defaults of array fields, one number for each element from index 0 on. {40,
    // 40, 40, 60, 60, 60, 40} gives a list of seven, and {25} gives a list of one, the same as a
    // plain 25. Braces also forbid narrowing: integer constants that a double holds exactly are
    // accepted, but an int variable inside the braces would not compile.
    Defaults (std::initializer_list<double> values) : std::vector<double> (values) {}
};

// Carries what the compiler knows about one member of SettingsStruct to the function that makes
// its row. T is used by none of the fields; it is there so that the type of the member takes part
// in overload resolution. Double (KEY (x), 0) on an int member fails to compile, because a
// Field<int> does not convert to a Field<double>, so a row cannot be given a kind that disagrees
// with the type of its member.
template <typename T>
struct Field
{
    // KEY and OPTION pass a string literal here, which lives as long as the program. Other callers
    // have to do the same, as Field keeps just the pointer.
    const char* key;
    // Counted in bytes from the start of SettingsStruct, also for a member of a nested options
    // struct. Add it to a char pointer to the object, not to a pointer of the element type, or it
    // would be scaled by the size of that type.
    size_t offset;
    // Zero for a plain member and the array length for an array, so 0 means one value and not
    // none. A loop over the values has to treat 0 as 1. For text it is the number of wchar_t in
    // the array, including the place for the terminator.
    int elements;
};

// Member is the declared type of the member, array extent included, and has to be given explicitly
// because no argument carries it. An int yields Field<int> with 0 elements, and an int[9] yields
// Field<int> with 9, so both reach the same row function. One dimension is removed: a double[3][4]
// would become Field<double[4]>, which none of the row functions accepts, so a two-dimensional
// member is refused at compile time.
template <typename Member>
constexpr auto fieldOf (const char* key, size_t offset)
{
    // std::extent_v is 0 for a type that is not an array, which is where the 0 of plain members
    // comes from. It is a std::size_t, so the cast spells out the conversion to int, the type in
    // which the element count is kept.
    return Field<std::remove_extent_t<Member>>{key, offset, static_cast<int> (std::extent_v<Member>)};
}

// Derives key, type and offset from one name, so they cannot drift apart: KEY (uiGap) gives the
// text "uiGap", the type of that member and its offset. Renaming a member therefore also renames
// its key, and settings stored under the old key no longer match the row. decltype does not
// evaluate its operand, so no SettingsStruct object is needed. offsetof is guaranteed for
// standard-layout types, so virtual functions or members with mixed access in SettingsStruct would
// take away that guarantee.
#define KEY(name) fieldOf<decltype (SettingsStruct::name)> (#name, offsetof (SettingsStruct, name))
// Does the same for a member of a nested options struct. OPTION (importCAD, FeedSpeed) gives the
// key "importCAD_FeedSpeed", since adjacent string literals are joined, and an offset that counts
// from the start of SettingsStruct, not of importCAD. The prefix keeps keys apart where several
// groups use the same member name, such as FeedSpeed in importCAD, importGerber, importNCDrill and
// importImage. The operand of decltype must stay without parentheses of its own: with them the
// type would be a reference, and the row functions would not match.
#define OPTION(options, name)                                                                                                    \
    fieldOf<decltype (SettingsStruct::options.name)> (#options "_" #name, offsetof (SettingsStruct, options.name))

// Common end of the numeric kinds. T is deduced from the field and then dropped, so from here on
// the kind is what tells a reader of the row how wide an element is and how to interpret it. The
// callers below pair T and kind; calling this directly with another pair would compile and
// describe the memory wrongly. Defaults and limits travel as double for each kind, which is exact
// for 32-bit integers, as a double holds whole numbers up to 2 to the power of 53.
template <typename T>
SettingRow number (SettingKind kind, const Field<T>& field, const Defaults& defaults, double low, double high)
{
    // The values are matched to the members of SettingRow by position, so a change of order there
    // has to be repeated here and in Text. The 0 after the element count is the text length and
    // nullptr is the default text, neither of which a number has. Defaults adds no data to its
    // base, so it can be taken as a plain std::vector<double> with nothing lost. The list goes in
    // at its own length, beside the element count and not adjusted to it. LoadAndSave is the
    // normal use; a row that differs appends With in the table.
    return {field.key, kind, field.offset, field.elements, 0, defaults, nullptr, low, high, SettingUse::LoadAndSave};
}

// A row without limits gets the full range of int, so a stored value that fits the field is within
// its limits. Where limits are given they hold for the elements of an array alike:
// uiPositionAxisOrder has nine defaults, 0 to 8, and the one range -1 to 8. Keep the limits within
// int, because they arrive as double and a larger one would compile: the 2000000000 of uiLineLimit
// is below INT_MAX, which is 2147483647.
SettingRow Int (const Field<int>& field, const Defaults& defaults, double low = INT_MIN, double high = INT_MAX)
{
    // Both bounds are inclusive in meaning: settings such as displayDlgX use -1 as default and as
    // lowest value at once, so a check that excluded the bound would reject the default.
    return number (SettingKind::Int, field, defaults, low, high);
}

// For switches that are stored in an int. The limits are fixed at 0 and 1 and cannot be passed, so
// a setting with more states has to be an Int: uiJogPanel runs from 0 to 2, and displayGauges
// starts at 7. Arrays work too, with a braced list of ones and zeros.
SettingRow Bool (const Field<int>& field, const Defaults& defaults)
{
    // The kind is Bool although the memory is an int, so code that goes through the offset has to
    // read and write a whole int here. The name of the kind does not mean the C++ type bool; that
    // one has the kind Flag.
    return number (SettingKind::Bool, field, defaults, 0, 1);
}

// Overload for members declared as bool. The table writes Bool for both storage types and the
// compiler picks the overload from the member, so changing a member from int to bool changes the
// kind of its row with no edit in the table.
SettingRow Bool (const Field<bool>& field, const Defaults& defaults)
{
    // Flag differs from Bool in the width of the memory. On the usual platforms an int takes four
    // bytes and a bool one, so writing an int through the offset of a bool would overwrite the
    // three bytes behind it, and in an array of bool the elements would be found at the wrong
    // places.
    return number (SettingKind::Flag, field, defaults, 0, 1);
}

// Largest finite double, about 1.8e308, used with both signs as the range of a Double without
// limits. The negative bound has to be written as -anything, because numeric_limits<double>::min()
// is the smallest positive normal value and not the lowest one. Finite values lie in this range,
// but an infinity lies outside it. A NaN compares false with both bounds, so whether it passes
// depends on how a check is worded.
constexpr double anything = std::numeric_limits<double>::max();

// Without limits, as for display3DPanX, the row accepts the whole finite range. Limits are in the
// same unit as the stored value, so a changed unit means new numbers for default, lowest and
// highest together. A lowest value above 0 keeps zero out: motorStepsPerUnit starts at 0.00001 and
// cameraCalDist at 0.001, while motorMaxSpeed starts at 0 and so allows it.
SettingRow Double (const Field<double>& field, const Defaults& defaults, double low = -anything, double high = anything)
{
    // Nothing here compares the default with the limits, so they have to be kept consistent by
    // hand. For ui3DThickness the default 1.2 lies between 1 and 5; raising the lowest value to
    // 1.5 would leave a default outside its own range, and the row would still compile.
    return number (SettingKind::Double, field, defaults, low, high);
}

// Has no default limits, so a row must state both. The range used for Double would not suit it,
// because the largest finite float is about 3.4e38 and a double bound of 1.8e308 has no float
// equivalent.
SettingRow Float (const Field<float>& field, const Defaults& defaults, double low, double high)
{
    // The default stays a double in the row. The 1.2 of uiOutlineThick becomes about 1.20000005
    // once stored in the float member, so reading the member back and comparing it with the
    // default of the row as doubles finds a difference. Convert the default to float before such a
    // comparison.
    return number (SettingKind::Float, field, defaults, low, high);
}

// The default is one 32-bit number with alpha in the highest byte, then red, green and blue:
// 0x80f0e68c has alpha 0x80, and 0xff1f2930 is fully opaque. The parameter is a single uint32_t
// and not a Defaults, so a colour row has exactly one default. Members of type int do not match,
// which is why importImage_BackgroundColor, with its default of -1, is an Int row.
SettingRow Colour (const Field<uint32_t>& field, uint32_t argb)
{
    // Here argb turns into a double and then into a list of one. The value has to stay unsigned on
    // the way: 0xffffdc00 is 4294958080, but read as a signed int it is -9216 and would fall below
    // the lowest value 0. The upper limit is 4294967295, so the range covers each 32-bit pattern,
    // and a conversion back has to go to uint32_t, as int ends at 2147483647.
    return number (SettingKind::Colour, field, argb, 0, UINT32_MAX);
}

// For members that are arrays of wchar_t; a pointer member does not match Field<wchar_t>. Pass a
// string literal as default, since the row goes into a table that lives until the program ends.
// The default has to fit the array together with its terminator, which is not compared here. A
// text may contain line breaks: the default of gcodeSubprocedureFolders holds two folders, each
// ended by a newline.
SettingRow Text (const Field<wchar_t>& field, const wchar_t* text)
{
    // The array length goes into the slot after the element count, and the element count is 0,
    // because a text is one value and not a list of characters. A wchar_t[64] thus gives 0
    // elements and length 64, counted in characters; in bytes that is 128 on Windows and 256 on
    // Linux. The default list is empty and both limits are 0, so the kind has to be checked before
    // the defaults or limits of a row are used: reading the first number of a text row would go
    // past the end of an empty list.
    return {field.key, SettingKind::Text, field.offset, 0, field.elements, {}, text, 0, 0, SettingUse::LoadAndSave};
}

// Kind (key, default or defaults by element, lowest, highest), in the order of the file.
std::vector<SettingRow> makeTable()
{
    // A new setting needs a member in SettingsStruct and a row here, at the place where it belongs
    // in the file. A duplicate key compiles, so look for it by hand. Limits belong to one row and
    // cannot compare two settings, but ranges that meet can keep a pair in order:
    // uiSpeedOverrideFeedMin ends at 1 where uiSpeedOverrideFeedMax begins, so the minimum cannot
    // exceed the maximum. spindleSpeedMin and spindleSpeedMax share the range 0 to 1000000, so
    // their limits do not order them. SaveOnly and LoadOnly mark rows that are used in one
    // direction.
    return {
        // clang-format off
        // Statistics and system information
        Int (KEY (firmware), 0),
        Int (KEY (serial), 0),
        Text (KEY (os), L""),
        Text (KEY (cpu), L""),
        Int (KEY (mem), 0),
        Text (KEY (gfx), L""),
        Int (KEY (commCnt), 0),
        Int (KEY (commSd), 0),
        Int (KEY (commRd), 0),
        Int (KEY (commErr), 0),
        Int (KEY (commDpl), 0),
        Int (KEY (cnt), 0),
        Int (KEY (tim), 0),
        Text (KEY (lang), L""),
        Int (KEY (codepage), 0),

        // Files, overrides, expressions
        Text (KEY (fileLastOpen), L""),
        Int (KEY (fileRecentSize), 30, 0, 100),
        Double (KEY (speedTraverseOverride), 1, 0, 10),
        Double (KEY (speedFeedOverride), 1, 0, 10),
        Double (KEY (speedSpindleOverride), 1, 0, 10),
        Bool (KEY (enableExprEval), 1),

        // Camera offset, warp and the simulated controller
        Double (KEY (cameraOffset1), {0}, -1000000, 1000000),
        Double (KEY (cameraOffset2), {0}, -1000000, 1000000),
        Double (KEY (cameraCalDist), 10, 0.001, 1000),
        Double (KEY (warpResolution), 1, 0, 100),
        Double (KEY (simPosition), {0}, -2000000000, 2000000000),
        Double (KEY (simBacklash), {0}, 0, 2000000000),
        Bool (KEY (simBacklashEnabled), 0),

        // Main window, columns and windows
        Bool (KEY (displayState), 0),
        Int (KEY (displayX), 0, 0, 10000),
        Int (KEY (displayY), 0, 0, 10000),
        Int (KEY (displayW), 0, 0, 10000),
        Int (KEY (displayH), 0, 0, 10000),
        Int (KEY (displayPanelLeft), 1),
        Int (KEY (displayPanel3D), 1),
        Int (KEY (displayPanelMid), 0),
        Int (KEY (displayPanelRight), 1),
        Int (KEY (displayBarLeft), 260, 50, 10000),
        Int (KEY (displayBarRight), 260, 50, 10000),
        Int (KEY (displayBarMid), 380, 50, 10000),
        Int (KEY (displayDlgX), -1, -1, 10000),
        Int (KEY (displayDlgY), -1, -1, 10000),
        Int (KEY (displaySetX), -1, -1, 10000),
        Int (KEY (displaySetY), -1, -1, 10000),
        Int (KEY (displaySetW), -1, -1, 10000),
        Int (KEY (displaySetH), -1, -1, 10000),
        Int (KEY (displayEditX), -1, -1, 10000),
        Int (KEY (displayEditY), -1, -1, 10000),
        Int (KEY (displayEditW), 480, -1, 10000),
        Int (KEY (displayEditH), 310, -1, 10000),
        Int (KEY (displayEditVisible), 0),
        Int (KEY (displayScriptX), -1, -1, 10000),
        Int (KEY (displayScriptY), -1, -1, 10000),
        Int (KEY (displayScriptW), 480, -1, 10000),
        Int (KEY (displayScriptH), 310, -1, 10000),
        Int (KEY (displayCamX), -1, -1, 10000),
        Int (KEY (displayCamY), -1, -1, 10000),
        Int (KEY (displayCamW), 480, -1, 10000),
        Int (KEY (displayCamH), 310, -1, 10000),
        Int (KEY (displayCamSlider), 100, 5, 500),
        Double (KEY (displayCamScale), 10, 0.0001, 1000),
        Colour (KEY (displayCamColor), 0xffffdc00),
        Int (KEY (displayCamZoom), 1, 1, 10),
        Int (KEY (displayLogX), -1, -1, 10000),
        Int (KEY (displayLogY), -1, -1, 10000),
        Int (KEY (displayLogW), 542, -1, 10000),
        Int (KEY (displayLogH), 480, -1, 10000),
        Int (KEY (displayTTX), -1, -1, 10000),
        Int (KEY (displayTTY), -1, -1, 10000),
        Int (KEY (displayTTW), 0, -1, 10000),
        Int (KEY (displayTTH), 0, -1, 10000),
        Int (KEY (displayCSX), -1, -1, 10000),
        Int (KEY (displayCSY), -1, -1, 10000),
        Int (KEY (displayCSW), 0, -1, 10000),
        Int (KEY (displayCSH), 0, -1, 10000),
        Int (KEY (displayPosTab), 0, 0, 3),
        Int (KEY (displayStateTab), 0, 0, 21),
        Int (KEY (displayStateTabScroll), {0}),
        Int (KEY (displayMidTab), 0, 0, 21),

        // 3D view camera and display options
        Double (KEY (display3DPanX), 0),
        Double (KEY (display3DPanY), 0),
        Double (KEY (display3DAngleX), -0.52359879),
        Double (KEY (display3DAngleY), -0.52359879),
        Double (KEY (display3DAngleZ), 0),
        Double (KEY (display3DFieldOfView), 0.1),
        Int (KEY (displayFollowPosition), 0),
        Int (KEY (displayPosition), 1),
        Int (KEY (displayGrid), 1),
        Int (KEY (displayAxesLines), 1),
        Int (KEY (displayAxesCenter), 1),
        Int (KEY (displayGauges), 7),
        Int (KEY (displayLimits), 1),
        Int (KEY (displayExtents), 1),
        Int (KEY (displayG28), 0),
        Int (KEY (displayG30), 0),
        Int (KEY (displayToolSen), 0),
        Int (KEY (displayToolpathHistory), 0),
        Int (KEY (displayHover), 1),
        Int (KEY (displayCompleted), 1),
        Int (KEY (displayDepthTest), 1),
        Int (KEY (displayMultisample), 0),
        Int (KEY (displayObjects), 0),

        // Program switches
        Bool (KEY (gcodeOptionalBlock), 1),
        Bool (KEY (singleStepEnabled), 0),
        Bool (KEY (pauseOptionalEnabled), 1),
        Int (KEY (softLimitsIgnore), 0, 0, 3),

        // General page and connection
        Int (KEY (settingsPageNumber), 0),
        Text (KEY (description), L""),
        Bool (KEY (units), 0),
        Text (KEY (notes), L""),
        Text (KEY (password), L""),
        Int (KEY (checkForUpdates), 1),
        Bool (KEY (connectionTypeUSB), 1),
        Bool (KEY (connectionTypeNetwork), 0),
        Int (KEY (connectionAdapterIP), 0),
        Int (KEY (connectionPort), 4357, 1024, 32768),
        Int (KEY (connectionPrimaryDevice), 0),
        Int (KEY (connectionPrimarySerial), 0),
        Int (KEY (connectionPrimaryIP), 0),
        Int (KEY (connectionPrimaryPort), 0),
        Text (KEY (connectionPrimaryIdent), L""),
        Bool (KEY (connectionSafemode), 1),

        // Look of the user interface
        Text (KEY (uiDefaultFont), L"").With (SettingUse::LoadOnly),
        Colour (KEY (uiColorMain), 0xff1f2930),
        Colour (KEY (uiColorBack), 0xff141b21),
        Colour (KEY (uiColorText), 0xffe0d6cc),
        Colour (KEY (uiColorOutline), 0xff3c4d59),
        Text (KEY (uiColorSkin), L""),
        Int (KEY (uiGap), 4, 0, 30),
        Int (KEY (uiGap2), 1, 0, 30),
        Float (KEY (uiOutlineRadius), 6, 0, 30),
        Float (KEY (uiOutlineThick), 1.2, 0, 8),
        Int (KEY (uiRefreshRate), 150, 25, 1000),
        Int (KEY (uiLineLimit), 2500000, 0, 2000000000),
        Int (KEY (uiTimeLimit), 60, 0, 3600),
        Int (KEY (uiLoopLimit), 100, 0, 1000000),
        Double (KEY (uiRunTimeCorrection), 0.5, 0, 1),

        // Dialogs and commands
        Int (KEY (uiDialogType), 1, 0, 2),
        Bool (KEY (uiDialogOptionApply), 0),
        Bool (KEY (uiSpindleCmd), 0),
        Bool (KEY (uiCoolantCmd), 0),
        Bool (KEY (uiAutoRedraw), 0),
        Bool (KEY (uiAutoRedraw1), 1),
        Bool (KEY (uiAutoRedraw2), 1),

        // Menu bar and toolbars
        Colour (KEY (uiMenuColorTitleBack), 0x00000000),
        Colour (KEY (uiMenuColorTitleText), 0xffe0d6cc),
        Colour (KEY (uiMenuColorBack), 0xff1f2930),
        Colour (KEY (uiMenuColorText), 0xffe0d6cc),
        Int (KEY (uiMenuSize), 24, 16, 64),
        Int (KEY (uiMenuDlgSize), 0).With (SettingUse::SaveOnly),
        Colour (KEY (uiToolbarColorBack), 0xff1f2930),
        Colour (KEY (uiToolbarColorBtn), 0xffe0d6cc),
        Colour (KEY (uiToolbarColorBtnActive), 0xffffa500),
        Colour (KEY (uiToolbarColorBtnAlert), 0xffff0000),
        Int (KEY (uiToolbarSizeTop), 42, 16, 250),
        Int (KEY (uiToolbarSizeLeft), 42, 16, 250),
        Int (KEY (uiToolbarSizeRight), 42, 16, 250),
        Int (KEY (uiToolbarSizeBottom), 42, 16, 250),
        Bool (KEY (uiToolbarButtons), 1),
        Bool (KEY (uiToolbarHints), 1),

        // Position panel
        Colour (KEY (uiPositionColorBack), 0xff1f2930),
        Colour (KEY (uiPositionColorWork), 0xffffa500),
        Colour (KEY (uiPositionColorMachine), 0xff39ff14),
        Colour (KEY (uiPositionColorOperator), 0xffe84f4f),
        Colour (KEY (uiPositionColorGCode), 0xff3090bb),
        Colour (KEY (uiPositionColorBtn), 0xffe0d6cc),
        Colour (KEY (uiPositionColorBtnLimNeg), 0xffff0000),
        Colour (KEY (uiPositionColorBtnLimPos), 0xffdc143c),
        Int (KEY (uiPositionSize), 42, 36, 100),
        Int (KEY (uiPositionNoOfRows), 4, 1, 9),
        Int (KEY (uiPositionNoOfDecimals), 3, 1, 4),
        Int (KEY (uiPositionAxisOrder), {0, 1, 2, 3, 4, 5, 6, 7, 8}, -1, 8),
        Int (KEY (uiPositionWorkBtnMode), 1, 0, 2),
        Bool (KEY (uiPositionMachineBtnMode), 0),

        // Speed and spindle panels
        Colour (KEY (uiSpeedColorBack), 0xff1f2930),
        Colour (KEY (uiSpeedColorValue), 0xffe0d6cc),
        Colour (KEY (uiSpeedColorBtn), 0xffe0d6cc),
        Colour (KEY (uiSpeedColorBtnAct), 0xffffa500),
        Colour (KEY (uiSpeedColorBtnAlert), 0xffff0000),
        Bool (KEY (uiSpeedPanel), 1),
        Int (KEY (uiSpeedSize), 42, 36, 100),
        Double (KEY (uiSpeedOverrideFeedMin), 0, 0, 1),
        Double (KEY (uiSpeedOverrideFeedMax), 2.5, 1, 10),
        Double (KEY (uiSpeedOverrideFeedStep), 0.1, 0.01, 1),
        Double (KEY (uiSpeedOverrideTraverseMin), 0, 0, 1),
        Double (KEY (uiSpeedOverrideTraverseMax), 1, 1, 10),
        Double (KEY (uiSpeedOverrideTraverseStep), 0.1, 0.01, 1),
        Int (KEY (uiSpeedOverrideSlider), 1, 1, 3),
        Bool (KEY (uiSpindlePanel), 1),
        Int (KEY (uiSpindleSize), 42, 36, 100),
        Double (KEY (uiSpindleOverrideMin), 0, 0, 1),
        Double (KEY (uiSpindleOverrideMax), 10, 1, 10),
        Double (KEY (uiSpindleOverrideStep), 0.1, 0.01, 1),
        Int (KEY (uiSpindleRPM), 0, 0, 2),

        // State panel and LEDs
        Colour (KEY (uiStateColorBack), 0xff1f2930),
        Colour (KEY (uiStateColorValue), 0xffe0d6cc),
        Colour (KEY (uiStateColorLabel), 0xffe0d6cc),
        Bool (KEY (uiStateGCode), 1),
        Bool (KEY (uiStateIO), 1),
        Int (KEY (uiStateIOLedSize), 20, 20, 60),
        Colour (KEY (uiLEDColorRed), 0xffb22222),
        Colour (KEY (uiLEDColorGreen), 0xff00ff7f),
        Colour (KEY (uiLEDColorDarkGreen), 0xff006400),
        Colour (KEY (uiLEDColorOrange), 0xffff4500),
        Colour (KEY (uiLEDColorBlue), 0xff1e90ff),
        Int (KEY (uiStatusSize), 20, 20, 60),
        Text (KEY (uiStateStatusLEDs), L"SL,LM"),

        // Jog panel
        Colour (KEY (uiJogColorBack), 0xff1f2930),
        Colour (KEY (uiJogColorValue), 0xffe0d6cc),
        Colour (KEY (uiJogColorBtn), 0xffe0d6cc),
        Colour (KEY (uiJogColorArrows), 0xffe0d6cc),
        Int (KEY (uiJogPanel), 1, 0, 2),
        Int (KEY (uiJogSize), 42, 36, 100),
        Bool (KEY (uiJogCrossXY), 0),
        Bool (KEY (uiJogCrossUV), 0),

        // Colours of the 3D view
        Colour (KEY (ui3DColorBack), 0xff141b21),
        Colour (KEY (ui3DColorAxes), 0xff8b0000),
        Colour (KEY (ui3DColorGrid), 0xffa9a9a9),
        Colour (KEY (ui3DColorLimits), 0xffff8c00),
        Colour (KEY (ui3DColorExtents), 0xff2f4f4f),
        Colour (KEY (ui3DColorExtentsFeed), 0xff556b2f),
        Colour (KEY (ui3DColorGauges), 0xffa4a4a4),
        Colour (KEY (ui3DColorToolpathTraverse), 0xff008080),
        Colour (KEY (ui3DColorToolpathLine), 0xfff5deb3),
        Colour (KEY (ui3DColorToolpathArc), 0xfff5deb3),
        Colour (KEY (ui3DColorToolpathSync), 0xffffff00),
        Colour (KEY (ui3DColorToolpathProbe), 0xffff00ff),
        Colour (KEY (ui3DColorToolpathSelected), 0xffff0000),
        Colour (KEY (ui3DColorToolpathCompleted), 0xff53cc42),
        Colour (KEY (ui3DColorToolpathHover), 0xff4781c7),
        Colour (KEY (ui3DColorToolpathHistory), 0xff282828),
        Colour (KEY (ui3DColorPositionPos), 0xe5ffff00),
        Colour (KEY (ui3DColorPositionSim), 0xe5ff4500),
        Colour (KEY (ui3DColorPositionG28), 0xe5556b2f),
        Colour (KEY (ui3DColorPositionG30), 0xe53a4f3f),
        Colour (KEY (ui3DColorPositionToolSen), 0xe5387e7e),
        Colour (KEY (ui3DColorWire), 0xffff0000),
        Colour (KEY (ui3DColorWireSkin), 0x80f0e68c),

        // Options of the 3D view
        Double (KEY (ui3DAlpha), 0.3, 0, 1),
        Double (KEY (ui3DAlphaTrav), 1, 0, 1),
        Double (KEY (ui3DThickness), 1.2, 1, 5),
        Double (KEY (ui3DResolution), 0.1, 0, 100),
        Int (KEY (ui3DRefresh), 250, 25, 2500),
        Bool (KEY (ui3DRefreshFast), 0),
        Int (KEY (ui3DHideSubLevel), 0, 0, 1000),
        Bool (KEY (ui3DHideExternalSubs), 0),
        Bool (KEY (ui3DHideExternalMCode), 0),
        Double (KEY (ui3DToolHolderLen), 10, 0, 1000),
        Double (KEY (ui3DToolHolderDia), 2.5, 0, 1000),
        Bool (KEY (ui3DToolOff), 0),
        Bool (KEY (ui3DToolLen), 0),
        Bool (KEY (ui3DToolDia), 0),
        Int (KEY (ui3DToolpathHistorySize), 8192, 128, 131072),
        Double (KEY (ui3DRotationX), 0, -2 * pi, 2 * pi),
        Double (KEY (ui3DRotationY), 0, -2 * pi, 2 * pi),
        Double (KEY (ui3DRotationZ), 0, -2 * pi, 2 * pi),
        Double (KEY (ui3DScaleX), 1, -10, 10),
        Double (KEY (ui3DScaleY), 1, -10, 10),
        Double (KEY (ui3DScaleZ), 1, -10, 10),
        Int (KEY (ui3DAxisLink), 0),
        Double (KEY (ui3DAxisThickness), 1.2, 1, 5),
        Bool (KEY (ui3DAxisEnabled), {1, 1, 1, 0}),
        Double (KEY (ui3DAxisOrigin), {0}, -1000000, 1000000),
        Double (KEY (ui3DAxisOrientation), {0}, -360, 360),
        Bool (KEY (ui3DAxisRotation), {0}),
        Double (KEY (ui3DAxisRotationOff), {0}, -1000000, 1000000),
        Bool (KEY (ui3DAxisRotationInterpolation), 1),

        // Colours of the G-code listing and the MDI line
        Colour (KEY (uiGCodeColorBack), 0xff1f2930),
        Colour (KEY (uiGCodeColorLineNo), 0xffc98cf9),
        Colour (KEY (uiGCodeColorGWord), 0xfff4b472),
        Colour (KEY (uiGCodeColorMWord), 0xff53d5ee),
        Colour (KEY (uiGCodeColorAxisWord), 0xffbd8cea),
        Colour (KEY (uiGCodeColorIJKRWord), 0xffab9abe),
        Colour (KEY (uiGCodeColorNWord), 0xff8c9bf2),
        Colour (KEY (uiGCodeColorOWord), 0xffcd9456),
        Colour (KEY (uiGCodeColorSWord), 0xfff62646),
        Colour (KEY (uiGCodeColorTWord), 0xffbd8cea),
        Colour (KEY (uiGCodeColorFWord), 0xffdc2dcb),
        Colour (KEY (uiGCodeColorNumber), 0xffb2cd38),
        Colour (KEY (uiGCodeColorParam), 0xffb2cd38),
        Colour (KEY (uiGCodeColorExpression), 0xff80878b),
        Colour (KEY (uiGCodeColorComment), 0xff93825e),
        Colour (KEY (uiGCodeColorScript), 0xfff0b7cc),
        Colour (KEY (uiGCodeColorOther), 0xff93825e),
        Colour (KEY (uiGCodeColorError), 0xffff0000),
        Int (KEY (uiGCodeTextSize), 18, 15, 100),
        Colour (KEY (uiGCodeMDIColorBack), 0xff1f2930),
        Colour (KEY (uiGCodeMDIColorFocus), 0xff41494f),
        Colour (KEY (uiGCodeMDIColorText), 0xffe0d6cc),
        Int (KEY (uiGCodeMDITextSize), 25, 15, 100),
        Bool (KEY (uiGCodeMDIHistory), 0),
        Int (KEY (uiGCodeMDIHistoryCnt), 3, 1, 10),

        // Middle panes and counters
        Colour (KEY (uiMidColorBack), 0xff1f2930),
        Colour (KEY (uiMidColorText), 0xffe0d6cc),
        Colour (KEY (uiMidColorBtn), 0xffe0d6cc),
        Bool (KEY (uiMidUseForEdit), 0),
        Bool (KEY (uiMidUseForCam), 0),
        Bool (KEY (uiMidUseForLog), 0),
        Bool (KEY (uiCntLimit), 0),
        Bool (KEY (uiCntInput), 0),
        Bool (KEY (uiCntJog), 0),
        Bool (KEY (uiCntErrEStp), 0),

        // Motors
        Int (KEY (motorStepWidth), 12, 1, 250),
        Bool (KEY (motorEnable), 1),
        Bool (KEY (motorEnableInvert), 0),
        Bool (KEY (motorEnableEStop), 0),
        Bool (KEY (motorEnableDynamic), 0),
        Int (KEY (motorOutputOrder), {0, 1, 2, 3, 4, 5, 6, 7, 8}, -1, 8),
        Int (KEY (motorOutputReverse), {0}, 0, 8),
        Int (KEY (motorOutputInvert), {0}, 0, 8),
        Double (KEY (motorStepsPerUnit), {100}, 0.00001, 20000000),
        Double (KEY (motorMaxSpeed), {40, 40, 40, 60, 60, 60, 40}, 0, 1000000),
        Double (KEY (motorMaxAcceleration), {25}, 0, 100000000),
        Double (KEY (motorMaxDeceleration), {25}, 0, 100000000),
        Double (KEY (motorBacklash), {0}, 0, 10),
        Int (KEY (motorBacklashType), 1, 0, 2),

        // Motor limits and limit switches
        Double (KEY (motorLimitNeg), {-20, -20, -10, 0}, -1000000, 1000000),
        Double (KEY (motorLimitPos), {200, 350, 40, 0}, -1000000, 1000000),
        Bool (KEY (motorLimitNegEn), {1, 1, 1, 0}),
        Bool (KEY (motorLimitPosEn), {1, 1, 1, 0}),
        Int (KEY (motorLimitPinNeg), {0}, 0, 9),
        Int (KEY (motorLimitPinPos), {0}, 0, 9),
        Bool (KEY (motorLimitPinInv), {0}),
        Bool (KEY (motorLimitPinEStop), {1}),

        // Motion and range limits
        Double (KEY (motionMaxSpeed), 40, 0, 1000000),
        Double (KEY (motionMaxAcceleration), 25, 0, 100000000),
        Double (KEY (motionMaxDeceleration), 25, 0, 100000000),
        Bool (KEY (motionCoordSys), {1}),
        Double (KEY (motionLimitNeg), {-20, -20, -10, 0}, -1000000, 1000000),
        Double (KEY (motionLimitPos), {200, 350, 40, 0}, -1000000, 1000000),
        Bool (KEY (motionLimitNegEn), {1, 1, 1, 0}),
        Bool (KEY (motionLimitPosEn), {1, 1, 1, 0}),

        // Blending and kinematics
        Int (KEY (motionBlendBacklash), 0, 0, 2),
        Double (KEY (motionBlendTolerance), {1.5}, 0, 100),
        Bool (KEY (motionBlendToleranceEnforce), {1}),
        Double (KEY (motionJoinAngle), {0}, 0, pi),
        Double (KEY (motionBreakAngle), {2.8797932657906435}, 0, pi),

        // Controller buffer and look-ahead
        Double (KEY (cycleTime), 0.001).With (SettingUse::SaveOnly),
        Int (KEY (motionEngineBuffer), 32768).With (SettingUse::SaveOnly),
        Int (KEY (deviceBuffer), 128, 4, 128),
        Int (KEY (deviceBufferSync), 32, 4, 128),
        Int (KEY (deviceMaxPacket), 5, 1, 20),
        Int (KEY (readAhead), 500, 2, 10000),
        Double (KEY (curveTolerance), 0.05, 0.0001, 100),

        // Jogging
        Double (KEY (jogSpeedDef), 12, 0.01, 1000000),
        Double (KEY (jogStepDef), 0.1, 0.001, 2500),
        Double (KEY (jogRoundDef), 0.1, 0, 5),
        Int (KEY (jogContinuousStep), 0),
        Bool (KEY (jogProbeLock), 0),
        Bool (KEY (jogPinInvert), {0}),
        Double (KEY (jogSpeedKbd), 12, 0.01, 1000000),
        Int (KEY (jogPotCenter), 167, 1, 1023),
        Double (KEY (jogPotCenterR1), 0).With (SettingUse::SaveOnly),
        Double (KEY (jogPotCenterR0), 0).With (SettingUse::SaveOnly),

        // Handwheel (MPG)
        Bool (KEY (ioMPGEnabled), 0),
        Int (KEY (ioMPGPPR), 100, 0, 6000),
        Bool (KEY (ioMPGReverse), 0),
        Bool (KEY (ioMPGModeStep), {1, 1, 0}),
        Double (KEY (ioMPGModeSpeed), {40, 40, 6, 20, 40}, 0.01, 1000000),
        Double (KEY (ioMPGModeRound), {0.1, 1, 0.1, 1}, 0, 5),
        Int (KEY (ioMPGAxisDir), {1}, -1, 1),

        // E-stop, error input and pin inversion
        Bool (KEY (eStopEnabled), 0),
        Bool (KEY (eStopInvert), 0),
        Bool (KEY (errorEnabled), 0),
        Bool (KEY (errorInvert), 0),
        Bool (KEY (outputPinInvert), {0}),
        Bool (KEY (inputPinInvert), {0}),

        // Spindle
        Bool (KEY (spindleMode), 0),
        Int (KEY (spindlePinCW), 0, 0, 8),
        Int (KEY (spindlePinCCW), 0, 0, 8),
        Int (KEY (spindlePinSpeed), 0, 0, 8),
        Double (KEY (spindleSpeedMin), 1200, 0, 1000000),
        Double (KEY (spindleSpeedMax), 24000, 0, 1000000),
        Double (KEY (spindleDelayStart), 0, 0, 30),
        Double (KEY (spindleDelayStop), 0, 0, 30),
        Int (KEY (spindleFreqMode), 0, 0, 2),
        Int (KEY (spindleMinFreq), 0, 0, 500000),
        Int (KEY (spindleMaxFreq), 1500, 0, 500000),
        Int (KEY (spindleStepWidth), 0, 0, 250),
        Int (KEY (spindlePWMFreq), 12000, 10, 500000),
        Int (KEY (spindleRCLo), 800, 200, 3000),
        Int (KEY (spindleRCHi), 2400, 200, 3000),
        Int (KEY (spindleEncPPR), 100, 0, 6000),
        Bool (KEY (spindleEncReverse), 0),
        Int (KEY (spindleEncIdxPPR), 1, 0, 6000),
        Int (KEY (spindleEncIdxPPRDiv), 1, 1, 6000),
        Bool (KEY (spindleEncIdxInvert), 0),
        Int (KEY (spindleEncIdxDebounce), 100, 0, 50000),
        Int (KEY (spindleSync), 0, 0, 2),
        Int (KEY (spindleSyncSignal), 0, 0, 2),

        // Coolant
        Int (KEY (mistPin), 0, 0, 8),
        Int (KEY (mistIntOn), 0, 0, 10),
        Int (KEY (mistIntOff), 0, 0, 10),
        Int (KEY (floodPin), 0, 0, 8),
        Int (KEY (floodIntOn), 0, 0, 10),
        Int (KEY (floodIntOff), 0, 0, 10),

        // I2C, serial, encoder and extension ports
        Int (KEY (ioI2CFreq), 400000, 1000, 3400000),
        Int (KEY (ioSer0BaudRate), 19200, 1200, 2000000),
        Int (KEY (ioSer1BaudRate), 115200, 1200, 2000000),
        Int (KEY (ioEncPPR), 100, 0, 6000),
        Bool (KEY (ioEncReverse), 0),
        Int (KEY (ioExtFreq), 100000, 1000, 10000000),
        Bool (KEY (ioExtSEL1Invert), 0),
        Int (KEY (ioExtSEL1InSize), 0, 0, 4),
        Int (KEY (ioExtSEL1OutSize), 0, 0, 10),
        Int (KEY (ioExtSEL1Timer), 1000, 10, 5000),
        Bool (KEY (ioExtSEL2Invert), 0),
        Int (KEY (ioExtSEL2InSize), 0, 0, 4),
        Int (KEY (ioExtSEL2OutSize), 0, 0, 10),
        Int (KEY (ioExtSEL2Timer), 1000, 10, 5000),

        // Torch height control
        Int (KEY (thcAxis), -1, -1, 8),
        Int (KEY (thcPin), {0}, 0, 8),
        Double (KEY (thcRangeMin), -100, -1000000, 1000000),
        Double (KEY (thcRangeMax), 100, -1000000, 1000000),
        Double (KEY (thcSpeed), 10, 0, 100),

        // Program defaults
        Bool (KEY (programUnits), 0),
        Int (KEY (programPlane), 0, 0, 2),
        Bool (KEY (programDistanceMode), 0),
        Bool (KEY (programDistanceModeIJK), 1),
        Bool (KEY (programDistanceModeABC), 0),
        Bool (KEY (programLatheMode), 0),
        Bool (KEY (programCycleReturnMode), 1),
        Double (KEY (speedTraverse), 2400, 0.001, 1000000),
        Double (KEY (speedTraverseABC), 2400, 0.001, 1000000),
        Double (KEY (speedFeed), 2100, 0.001, 1000000),
        Double (KEY (speedSpindle), 24000, 0, 1000000),
        Double (KEY (programTrans), {1, 0, 0, 0, 1, 0, 0, 0, 1, 0}),
        Bool (KEY (programUseEWord), 0),

        // Paths and Python
        Text (KEY (gcodeSubprocedureFolders), L"./Scripts\n../../Samples/Sub\n"),
        Text (KEY (pythonLib), L"/usr/lib/x86_64-linux-gnu/libpython3.5m.so"),

        // MIDI
        Text (KEY (midiIn), L""),
        Text (KEY (midiOut), L"Microsoft GS Wavetable Synth"),
        Bool (KEY (midiInDbg), 0),

        // Events
        Bool (KEY (eventStartFromState), 1),
        Bool (KEY (eventStartFromMist), 1),
        Bool (KEY (eventStartFromFlood), 1),
        Bool (KEY (eventStartFromSpindle), 1),
        Bool (KEY (eventStartFromPosition), 1),
        Bool (KEY (eventEStopOutputs), 0),
        Bool (KEY (eventEStopMist), 1),
        Bool (KEY (eventEStopFlood), 1),
        Bool (KEY (eventEStopSpindle), 1),
        Text (KEY (eventOnStart), L"OnStart.gcode"),
        Text (KEY (eventOnEnd), L"OnEnd.gcode"),
        Text (KEY (eventOnStop), L"OnStop.gcode"),

        // Probing
        Int (KEY (probePin), {0}, 0, 8),
        Double (KEY (probeSpeed), 100, 0.001, 1000000),
        Double (KEY (probeSpeedLow), 0, 0, 1000000),
        Double (KEY (probeSwDist), 1, 0, 1000000),
        Double (KEY (probeSizeZ), 0, -1000000, 1000000),
        Double (KEY (probeSizeX), 1, 0, 1000000),
        Double (KEY (probeSizeY), 1, 0, 1000000),
        Double (KEY (probeOffX), 0, -10, 10),
        Double (KEY (probeOffY), 0, -10, 10),
        Double (KEY (probeTravel), 3, 0, 1000000),
        Double (KEY (probeLength), 0, 0, 1000000),
        Bool (KEY (probeUseToolTable), 0),
        Double (KEY (probeSafeHeight), 35, -1000000, 1000000),
        Bool (KEY (probeEStop), 1),

        // Homing
        Double (KEY (homeSpeed), 100, 0.001, 1000000),
        Double (KEY (homeSpeedLow), 0, 0, 1000000),
        Double (KEY (homeSwDist), 1, 0, 1000000),
        Int (KEY (homeOrder), {0}, 0, 9),
        Int (KEY (homeDir), {0}, -1, 1),
        Double (KEY (homeSwPos), {0}, -1000000, 1000000),
        Double (KEY (homeMoveTo), {0}, -1000000, 1000000),

        // Tool offset measuring
        Double (KEY (tooloffSpeed), 100, 0.001, 1000000),
        Double (KEY (tooloffSpeedLow), 0, 0, 1000000),
        Double (KEY (tooloffSwDist), 1, 0, 1000000),
        Double (KEY (tooloffSafeHeight), 0, -1000000, 1000000),
        Double (KEY (tooloffRapidHeight), 0, -1000000, 1000000),
        Double (KEY (tooloffSensorPos), {0}, -1000000, 1000000),

        // Work offset measuring
        Double (KEY (workoffSpeed), 100, 0.001, 1000000),
        Double (KEY (workoffSpeedLow), 0, 0, 1000000),
        Double (KEY (workoffSwDist), 1, 0, 1000000),
        Double (KEY (workoffSize), 1.6, -1000000, 1000000),
        Bool (KEY (workoffUseProbe), 0),

        // Tool change
        Bool (KEY (tcEnable), 0),
        Bool (KEY (tcSkipSame), 1),
        Bool (KEY (tcSpindleCheck), 1),
        Bool (KEY (tcSafeHeightEn), 1),
        Double (KEY (tcSafeHeight), 35, -1000000, 1000000),
        Bool (KEY (tcPositionEn), 0),
        Double (KEY (tcPosition), {0}, -1000000, 1000000),
        Int (KEY (tcAction), 1, 0, 3),
        Int (KEY (tcToolMeasure), 0, 0, 2),
        Int (KEY (tcToolOffEn), 0, 0, 2),
        Bool (KEY (tcAutoReturn), 0),
        Bool (KEY (tcATCEnable), 0),
        Double (KEY (tcATCSpeed), 100, 0.001, 1000000),
        Double (KEY (tcATCSpeed2), 200, 0.001, 1000000),

        // Automatic tool changer
        Double (KEY (tcATCUnloadIn1), {0}),
        Double (KEY (tcATCUnloadIn2), {0}),
        Int (KEY (tcATCUnloadPin1), 0),
        Int (KEY (tcATCUnloadPin1Set1), 0),
        Double (KEY (tcATCUnloadPin1Delay1), 0),
        Int (KEY (tcATCUnloadPin1Set2), 0),
        Double (KEY (tcATCUnloadPin1Delay2), 0),
        Int (KEY (tcATCUnloadPin2), 0),
        Int (KEY (tcATCUnloadPin2Set1), 0),
        Double (KEY (tcATCUnloadPin2Delay1), 0),
        Int (KEY (tcATCUnloadPin2Set2), 0),
        Double (KEY (tcATCUnloadPin2Delay2), 0),
        Double (KEY (tcATCUnloadOut1), {0}),
        Double (KEY (tcATCUnloadOut2), {0}),
        Double (KEY (tcATCLoadIn1), {0}),
        Double (KEY (tcATCLoadIn2), {0}),
        Int (KEY (tcATCLoadPin1), 0),
        Int (KEY (tcATCLoadPin1Set1), 0),
        Double (KEY (tcATCLoadPin1Delay1), 0),
        Int (KEY (tcATCLoadPin1Set2), 0),
        Double (KEY (tcATCLoadPin1Delay2), 0),
        Int (KEY (tcATCLoadPin2), 0),
        Int (KEY (tcATCLoadPin2Set1), 0),
        Double (KEY (tcATCLoadPin2Delay1), 0),
        Int (KEY (tcATCLoadPin2Set2), 0),
        Double (KEY (tcATCLoadPin2Delay2), 0),
        Double (KEY (tcATCLoadOut1), {0}),
        Double (KEY (tcATCLoadOut2), {0}),

        // Gantry squaring
        Double (KEY (gantrySquareSpeed), 100, 0.001, 1000000),
        Int (KEY (gantrySquareAxis), -1, -1, 8),
        Int (KEY (gantrySquareDir), 0, -1, 1),
        Double (KEY (gantrySquareMoveU), 1, 0, 1000000),
        Double (KEY (gantrySquareMoveV), 1, 0, 1000000),

        // Machine type
        Int (KEY (machineType), 1),

        // Machine data and calculator inputs
        Double (KEY (fsSpindleMin), 0, 0, 1000000),
        Double (KEY (fsSpindleMax), 24000, 0, 1000000),
        Double (KEY (fsSpindlePow), 0, 0, 1000),
        Double (KEY (fsSpindleTor), 0, 0, 1000),
        Int (KEY (fsSpindleAdj), 100, 10, 200),
        Int (KEY (fsLoadAdj), 100, 10, 200),
        Int (KEY (fsMaterial), 1),
        Double (KEY (fsCutDepth), 6, 0, 1000),
        Double (KEY (fsCutWidth), 1, 0, 1000),
        Double (KEY (fsProfile), 100, 1, 100),

        // Motor drivers
        Double (KEY (driverCurrent), 0.5, 0, 2.5),
        Int (KEY (driverMicrostepping), 4, 1, 6),

        // Drawing import (DXF, HPGL/PLT, SVG)
        Bool (OPTION (importCAD, Units), 0),
        Double (OPTION (importCAD, Scale), 1, 0, 10000),
        Int (OPTION (importCAD, Origin), 0, 0, 5),
        Int (OPTION (importCAD, Loops), 1, 1, 1000),
        Bool (OPTION (importCAD, InterpolateArcs), 0),
        Bool (OPTION (importCAD, Smooth), 0),
        Bool (OPTION (importCAD, SortShapes), 1),
        Bool (OPTION (importCAD, SortReverseShapes), 1),
        Bool (OPTION (importCAD, ProcessShapes), 0),
        Bool (OPTION (importCAD, ShapeFill), 0),
        Bool (OPTION (importCAD, ShapePath), 1),
        Bool (OPTION (importCAD, ShapeStroke), 0),
        Bool (OPTION (importCAD, ShapeUnion), 0),
        Double (OPTION (importCAD, ShapeOffset), 0, -10000, 10000),
        Bool (OPTION (importCAD, ShapeOffsetRound), 1),
        Double (OPTION (importCAD, FeedSpeed), 1500, 0, 1000000),
        Double (OPTION (importCAD, PlungeSpeed), 100, 0, 1000000),
        Bool (OPTION (importCAD, UseToolChange), 0),
        Bool (OPTION (importCAD, UseToolChangeOffset), 0),
        Bool (OPTION (importCAD, UseToolChangePause), 0),
        Bool (OPTION (importCAD, UseSpindle), 1),
        Double (OPTION (importCAD, SpindleSpeed), 24000, 0, 1000000),
        Bool (OPTION (importCAD, UseFlood), 0),
        Bool (OPTION (importCAD, UseMist), 0),
        Bool (OPTION (importCAD, Mode), 0),
        Bool (OPTION (importCAD, UseUVW), 0),
        Int (OPTION (importCAD, Plane), 0, 0, 2),
        Bool (OPTION (importCAD, SafeHeightEnabled), 1),
        Double (OPTION (importCAD, SafeHeight), 5, -1000000, 1000000),
        Double (OPTION (importCAD, StartHeight), 0, -1000000, 1000000),
        Double (OPTION (importCAD, StepDown), 0, -1000000, 1000000),
        Double (OPTION (importCAD, CutHeight), 0, -1000000, 1000000),
        Bool (OPTION (importCAD, TabEnabled), 0),
        Double (OPTION (importCAD, TabDistance), 0, 0, 1000000),
        Double (OPTION (importCAD, TabSize), 0, 0, 1000000),
        Bool (OPTION (importCAD, TangKnifeEnabled), 0),
        Bool (OPTION (importCAD, BottomOffSpindle), 0),
        Bool (OPTION (importCAD, BottomOffFlood), 0),
        Bool (OPTION (importCAD, BottomOffMist), 0),
        Double (OPTION (importCAD, BottomOffDelay), 0, 0, 180),
        Bool (OPTION (importCAD, BottomOffPause), 0),
        Bool (OPTION (importCAD, TopOffSpindle), 0),
        Bool (OPTION (importCAD, TopOffFlood), 0),
        Bool (OPTION (importCAD, TopOffMist), 0),
        Double (OPTION (importCAD, TopOffDelay), 0, 0, 180),
        Bool (OPTION (importCAD, TopOffPause), 0),
        Bool (OPTION (importCAD, TopOnSpindle), 0),
        Bool (OPTION (importCAD, TopOnFlood), 0),
        Bool (OPTION (importCAD, TopOnMist), 0),
        Double (OPTION (importCAD, TopOnDelay), 0, 0, 180),
        Bool (OPTION (importCAD, TopOnPause), 0),
        Bool (OPTION (importCAD, BottomOnSpindle), 0),
        Bool (OPTION (importCAD, BottomOnFlood), 0),
        Bool (OPTION (importCAD, BottomOnMist), 0),
        Double (OPTION (importCAD, BottomOnDelay), 0, 0, 180),
        Bool (OPTION (importCAD, BottomOnPause), 0),

        // Gerber import (RS-274X)
        Double (OPTION (importGerber, FeedSpeed), 1500, 0, 1000000),
        Double (OPTION (importGerber, PlungeSpeed), 100, 0, 1000000),
        Double (OPTION (importGerber, SafeHeight), 5, -1000000, 1000000),
        Double (OPTION (importGerber, StartHeight), 0, -1000000, 1000000),
        Bool (OPTION (importGerber, UseToolChange), 0),
        Bool (OPTION (importGerber, UseToolChangeOffset), 0),
        Bool (OPTION (importGerber, Mirror), 0),
        Double (OPTION (importGerber, PCBSizeX), 0, 0, 1000000),
        Double (OPTION (importGerber, PCBSizeY), 0, 0, 1000000),
        Bool (OPTION (importGerber, UseSpindle), 1),
        Double (OPTION (importGerber, SpindleSpeed), 24000, 0, 1000000),
        Bool (OPTION (importGerber, UseFlood), 0),
        Bool (OPTION (importGerber, UseMist), 0),
        Bool (OPTION (importGerber, UsePolygons), 1),
        Bool (OPTION (importGerber, UseTracks), 1),
        Bool (OPTION (importGerber, UsePads), 1),
        Bool (OPTION (importGerber, UsePadsWithHoles), 1),
        Bool (OPTION (importGerber, MarkPadsCircle), 0),
        Bool (OPTION (importGerber, MarkPadsRectangle), 0),
        Bool (OPTION (importGerber, MarkPadsOval), 0),
        Bool (OPTION (importGerber, MarkPadsPolygon), 0),
        Bool (OPTION (importGerber, MarkPadsOther), 0),
        Double (OPTION (importGerber, MarkPadsCutHeight), -0.15, -1000000, 1000000),
        Bool (OPTION (importGerber, MarkPadsPause), 0),
        Int (OPTION (importGerber, MarkPadsToolNumber), 1, 0, 10000),
        Bool (OPTION (importGerber, DrillPadsCircle), 0),
        Bool (OPTION (importGerber, DrillPadsRectangle), 0),
        Bool (OPTION (importGerber, DrillPadsOval), 0),
        Bool (OPTION (importGerber, DrillPadsPolygon), 0),
        Bool (OPTION (importGerber, DrillPadsOther), 0),
        Double (OPTION (importGerber, DrillPadsCutHeight), -3, -1000000, 1000000),
        Bool (OPTION (importGerber, DrillPadsPause), 0),
        Int (OPTION (importGerber, DrillPadsToolNumber), 2, 0, 10000),
        Bool (OPTION (importGerber, CutModeIsolation), 1),
        Bool (OPTION (importGerber, CutModeCenterline), 0),
        Bool (OPTION (importGerber, CutModeOutline), 0),
        Int (OPTION (importGerber, CutModePasses), 1, 0, 100),
        Double (OPTION (importGerber, CutModeCutHeight), -0.15, -1000000, 1000000),
        Bool (OPTION (importGerber, CutModePause), 0),
        Int (OPTION (importGerber, CutModeToolNumber), 3, 0, 10000),
        Double (OPTION (importGerber, CutModeToolDiameter), 0.2, 0, 1000000),
        Bool (OPTION (importGerber, ClearCopperEnabled), 0),
        Bool (OPTION (importGerber, ClearCopperOutline), 1),
        Double (OPTION (importGerber, ClearCopperBorder), 0, 0, 100),
        Double (OPTION (importGerber, ClearCopperCutHeight), -0.15, -1000000, 1000000),
        Bool (OPTION (importGerber, ClearCopperPause), 0),
        Int (OPTION (importGerber, ClearCopperToolNumber), 4, 0, 10000),
        Double (OPTION (importGerber, ClearCopperToolDiameter), 0.2, 0, 1000000),

        // Drill file import (Excellon)
        Double (OPTION (importNCDrill, FeedSpeed), 1500, 0, 1000000),
        Double (OPTION (importNCDrill, PlungeSpeed), 100, 0, 1000000),
        Double (OPTION (importNCDrill, SafeHeight), 5, -1000000, 1000000),
        Double (OPTION (importNCDrill, StartHeight), 0, -1000000, 1000000),
        Double (OPTION (importNCDrill, CutHeight), -3, -1000000, 1000000),
        Bool (OPTION (importNCDrill, UseToolChange), 0),
        Bool (OPTION (importNCDrill, UseToolChangeOffset), 0),
        Bool (OPTION (importNCDrill, UseSpindle), 1),
        Bool (OPTION (importNCDrill, UseFlood), 0),
        Bool (OPTION (importNCDrill, UseMist), 0),
        Bool (OPTION (importNCDrill, Mirror), 0),
        Double (OPTION (importNCDrill, SizeX), 0, 0, 100000),
        Double (OPTION (importNCDrill, SizeY), 0, 0, 100000),

        // Image import
        Bool (OPTION (importImage, Grayscale), 0),
        Bool (OPTION (importImage, Invert), 0),
        Int (OPTION (importImage, Dither), 0, 0, 9),
        Int (OPTION (importImage, DitherColors), 8, 2, 32),
        Bool (OPTION (importImage, BackgroundColorUse), 0),
        Int (OPTION (importImage, BackgroundColor), -1),
        Bool (OPTION (importImage, Quantize), 1),
        Int (OPTION (importImage, QuantizeColors), 2, 2, 256),
        Bool (OPTION (importImage, Despeckle), 1),
        Int (OPTION (importImage, DespeckleLevel), 8, 0, 20),
        Double (OPTION (importImage, DespeckleTightness), 2, 0, 8),
        Bool (OPTION (importImage, SingleChannel), 0),
        Int (OPTION (importImage, EdgeDetection), 0, 0, 2),
        Bool (OPTION (importImage, UseWidths), 0),
        Double (OPTION (importImage, FeedSpeed), 1500, 0, 1000000),
        Double (OPTION (importImage, PlungeSpeed), 100, 0, 1000000),
        Double (OPTION (importImage, SafeHeight), 5, -1000000, 1000000),
        Double (OPTION (importImage, StartHeight), 0, -1000000, 1000000),
        Double (OPTION (importImage, CutHeight), -3, -1000000, 1000000),
        Bool (OPTION (importImage, UseToolChange), 0),
        Bool (OPTION (importImage, UseToolChangeOffset), 0),
        Bool (OPTION (importImage, UseSpindle), 1),
        Bool (OPTION (importImage, UseFlood), 0),
        Bool (OPTION (importImage, UseMist), 0),
        Bool (OPTION (importImage, Mirror), 0),
        Double (OPTION (importImage, SizeX), 0, 0, 100000),
        Double (OPTION (importImage, SizeY), 0, 0, 100000),

        // Export
        Bool (OPTION (exportDXF, InterpolateArcs), 0),
        Bool (OPTION (exportDXF, Force2D), 1),
        Bool (OPTION (exportCSV, UseAxisNames), 1),
        Int (OPTION (exportCSV, Separator), 9, 1, 255),
        Bool (OPTION (exportCSV, SkipUnusedValue), 1),
        Bool (OPTION (exportCSV, SkipSameValue), 0),
        // clang-format on
    };
}

#undef KEY
}

// Gives access to the rows without letting callers change them. A global object that calls this in
// its constructor may be constructed before or after those of other source files, as the language
// does not fix that order; a local static is ready in both cases. It also helps at exit: the table
// is then complete before that constructor ends, so it is destroyed after the object, whose
// destructor may still use it. When several threads make the first call at once, one builds the
// table and the others wait.
const std::vector<SettingRow>& SettingsTable()
{
    // Made at the first call, because global objects are constructed from it.
    static const std::vector<SettingRow> table = makeTable();
    // Each call returns the same vector, and nothing here adds or removes rows after it is built,
    // so pointers to rows and their indices stay valid until the program ends. Bind the result to
    // a const reference, because plain auto would copy the whole table. makeTable and the
    // functions it uses must not call SettingsTable, since entering the initialization of a local
    // static again from within itself is undefined behaviour. If building the table throws, for
    // lack of memory for example, the next call tries again.
    return table;
}
