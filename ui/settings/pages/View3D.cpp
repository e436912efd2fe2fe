/*
 * Builds the page for the 3D view: its colours, its properties and the geometry of the axes. Most
 * rows are tied directly to a field. The presets are the exception: ApplyPreset writes many fields
 * at once and then has the controls show them, while a later change of an angle or a mirror box by
 * hand clears the choice of preset. The arrays for the axes have nine entries in the order XYZ,
 * ABC, UVW, so an axis system is named by the index of its first axis, 0, 3 or 6.
 */
#include "ui/settings/pages/View3D.h"
#include "ui/settings/ColourSchemes.h"

Form_Settings_View3D::Form_Settings_View3D (Form_Settings& window, const char* path) : Form_SettingsBase (window, path)
{
    // The sections stand on the page in the order of these calls.
    AddColours();
    AddProperties();
    AddGeometry();
}

void Form_Settings_View3D::AddColours()
{
    ColoursFromScheme (matchView);
    // The colours drawn on the background have to suit it, so a new background is followed by
    // matchViewToBackground.
    Colour ("Background", &S::ui3DColorBack).OnChange (Changing (matchViewToBackground));
    Colour ("Axes", &S::ui3DColorAxes);
    Colour ("Grid", &S::ui3DColorGrid);
    Colour ("Limits", &S::ui3DColorLimits);
    Colour ("Extents", &S::ui3DColorExtents);
    Colour ("Extents Feed", &S::ui3DColorExtentsFeed);
    Colour ("Gauges", &S::ui3DColorGauges);
    Separator();
    Colour ("Traverse", &S::ui3DColorToolpathTraverse);
    Colour ("Line", &S::ui3DColorToolpathLine);
    Colour ("Arc", &S::ui3DColorToolpathArc);
    Colour ("Sync", &S::ui3DColorToolpathSync);
    Colour ("Probe", &S::ui3DColorToolpathProbe);
    Colour ("Selected", &S::ui3DColorToolpathSelected, true);
    Colour ("Hover", &S::ui3DColorToolpathHover, true);
    Colour ("Completed", &S::ui3DColorToolpathCompleted, true);
    Colour ("History", &S::ui3DColorToolpathHistory, true);
    Separator();
    Colour ("Position", &S::ui3DColorPositionPos, true);
    Colour ("Simulation", &S::ui3DColorPositionSim, true);
    Colour ("G28", &S::ui3DColorPositionG28, true);
    Colour ("G30", &S::ui3DColorPositionG30, true);
    Colour ("Tool Sensor", &S::ui3DColorPositionToolSen, true);
    Colour ("Wire", &S::ui3DColorWire, true);
    Colour ("Wire Skin", &S::ui3DColorWireSkin, true);
}

void Form_Settings_View3D::AddProperties()
{
    // One range for the two alphas, which end at 1, and one for the length and diameter of the
    // tool holder.
    constexpr NumberRange share{0.1, 0.1, 1}, size{0.1, 0.1, 1000};
    Heading ("Properties");
    Separator();
    Number ("Alpha", &S::ui3DAlpha, share);
    Number ("Traverse", &S::ui3DAlphaTrav, share).Beside (230);
    Number ("Thickness", &S::ui3DThickness, {0.1, 0.1, 5});
    // The range depends on the unit of length in use when the page is built; it is not chosen
    // again afterwards.
    Number ("Resolution", &S::ui3DResolution,
            InInches() ? NumberRange{0.01, 0.01, 0.2, 0, 5, 0.004} : NumberRange{0.01, 0.1, 2, 0, 100}, Units::length);
    Number ("Refresh", &S::ui3DRefresh, {1, 10, 1000}, {"ms"});
    Toggle ("", &S::ui3DRefreshFast, "Fast").Beside (190);
    Number ("Hide Sub Level", &S::ui3DHideSubLevel, {1, 1, 0});
    Toggle ("", &S::ui3DHideExternalSubs, "Subs").Beside (190);
    Toggle ("", &S::ui3DHideExternalMCode, "MCode").Beside (290);
    Number ("History Size", &S::ui3DToolpathHistorySize, {1, 1024, 131072});
    Separator();
    Number ("Tool Size", &S::ui3DToolHolderLen, size);
    Number ("Diameter", &S::ui3DToolHolderDia, size).Beside (230);
    Toggle ("", &S::ui3DToolOff, "Offset").Caption (Translated ("Show"));
    Toggle ("", &S::ui3DToolLen, "Length").Beside (110);
    Toggle ("", &S::ui3DToolDia, "Diameter").Beside (220);
}

// ---- Geometry ----

void Form_Settings_View3D::AddGeometry()
{
    // Angles are stored in radians and shown in degrees: the pi / 2 of a preset reads as 90. The
    // factor is borrowed, but the label is left empty.
    constexpr ShownUnit degrees{"", Units::radians.factor};
    Heading ("Geometry");
    Separator();
    auto owned = std::make_unique<MyComboBox>();
    // The page keeps a plain pointer for the callbacks below, while Add takes over the ownership.
    // It has to be fetched before the move empties owned.
    presets = owned.get();
    int id = 0;
    // The ids run from 1 to 4, and ApplyPreset gets the id less 1. The names must therefore stay
    // in the order of its table.
    for (const auto* name : {"Normal", "Mirror", "Lathe", "Foam Cutter"})
        presets->addItem (Translated (name), ++id);
    Add ("Select Preset", std::move (owned)).Width (150).OnChange ([this] { ApplyPreset (presets->GetSelectedId() - 1); });

    // The last number is the horizontal place of the axis; 24 also marks the one that begins the
    // line.
    const std::tuple<const char*, SettingField, SettingField, int> axes[] = {{"X:", &S::ui3DRotationX, &S::ui3DScaleX, 24},
                                                                             {"Y:", &S::ui3DRotationY, &S::ui3DScaleY, 158},
                                                                             {"Z:", &S::ui3DRotationZ, &S::ui3DScaleZ, 292}};
    for (const auto& [name, rotation, scale, x] : axes)
    {
        const bool first = x == 24;
        // An angle changed by hand no longer fits the chosen preset, so the choice goes back to 0,
        // which is none. The first angle carries the caption of the whole line and is indented;
        // the others follow beside it.
        auto& angle = Number ("", rotation, {1, 1, 180, -360, 360}, degrees)
                          .Width (90)
                          .Caption (first ? Translated ("Rotate & Mirror") + "   " + name : juce::String (name))
                          .OnChange ([this] { presets->SetSelectedId (0); });
        if (first)
            angle.Indent (x);
        else
            angle.Beside (x);
        // The scale is used as a sign: the box switches between -1 and 1, and -1 mirrors the axis.
        // It stands 2 behind the angle, which is 90 wide: for Y at 158 + 92 = 250.
        Toggle ("", scale, "", 25).OnlyFor (-1, 1).Beside (x + 92).OnChange ([this] { presets->SetSelectedId (0); });
    }
    Separator();
    Toggle ("Axis System", &S::ui3DAxisLink, "Link");
    Number ("Axis Thickness", &S::ui3DAxisThickness, {0.1, 0.1, 5});
    Separator();

    AddAxisSystem ("XYZ", 0);
    for (int axis = 0; axis < 3; ++axis)
    {
        // Each box gets one letter of "ABC" as its text and one element of the array as its field;
        // only the first has a caption.
        auto& turns = Toggle (axis == 0 ? "Rotation" : "", {&S::ui3DAxisRotation, axis}, "", 55).ItemText ("ABC"[axis]);
        if (axis > 0)
            turns.Beside (55 * axis);
    }
    Point ("Rotation Offset", &S::ui3DAxisRotationOff, {0.01, 10, 500});
    Toggle ("Rotation Interpolation", &S::ui3DAxisRotationInterpolation, "@Enable");
    Separator();
    AddAxisSystem ("ABC", 3);
    Separator();
    AddAxisSystem ("UVW", 6);
}

void Form_Settings_View3D::AddAxisSystem (const char* axes, int first)
{
    // The text serves as the heading and also gives the letters of the boxes, so it needs at least
    // three characters.
    Label (axes);
    for (int axis = 0; axis < 3; ++axis)
    {
        // The index counts through all nine axes: for UVW, with first at 6, the box for W is
        // element 8.
        auto& shown = Toggle (axis == 0 ? "Axis" : "", {&S::ui3DAxisEnabled, first + axis}, "", 55).ItemText (axes[axis]);
        if (axis > 0)
            shown.Beside (55 * axis);
    }
    // The field names the first of three neighbouring elements, those of this axis system.
    Point ("Origin", {&S::ui3DAxisOrigin, first}, {1, 10, 500});
    Point ("Orientation", {&S::ui3DAxisOrientation, first}, {1, 1, 180}, {"", Units::radians.factor});
}

void Form_Settings_View3D::ApplyPreset (int preset)
{
    // The preset must be from 0 to 3, as it is used as an index without a check.
    constexpr double quarter = juce::MathConstants<double>::halfPi, half = juce::MathConstants<double>::pi;
    struct Preset
    {
        double rotation[3], scale[3];
        int link;
        // Axes left out of a list are zero and so hidden: {1, 1, 1} shows X, Y and Z alone.
        int shown[9];            // of the axes X to W
        double distance;         // of XYZ and UVW from the middle
        double turnXYZ, turnUVW; // about Y
    };
    // In the order of the names in AddGeometry. The last one shows X, Y, U and V and links the
    // systems, with 300 to each side of the middle.
    static constexpr Preset all[] = {
        {{0, 0, 0}, {1, 1, 1}, 0, {1, 1, 1}, 0, 0, 0},
        {{0, 0, 0}, {-1, -1, 1}, 0, {1, 1, 1}, 0, 0, 0},
        {{quarter, half, quarter}, {1, 1, 1}, 0, {1, 0, 1}, 0, quarter, 0},
        {{0, 0, 0}, {1, 1, 1}, 1, {1, 1, 0, 0, 0, 0, 1, 1, 0}, 300, 0, half},
    };
    const auto& chosen = all[preset];

    auto& s = settings;
    s.ui3DRotationX = chosen.rotation[0];
    s.ui3DRotationY = chosen.rotation[1];
    s.ui3DRotationZ = chosen.rotation[2];
    s.ui3DScaleX = chosen.scale[0];
    s.ui3DScaleY = chosen.scale[1];
    s.ui3DScaleZ = chosen.scale[2];
    s.ui3DAxisLink = chosen.link;
    std::copy (std::begin (chosen.shown), std::end (chosen.shown), s.ui3DAxisEnabled);
    // Both arrays are handled as pointers here, which no longer know their length, so each must
    // have nine elements. Everything is cleared first, so that no offset or turn set by hand
    // remains under the preset.
    for (auto* values : {s.ui3DAxisOrigin, s.ui3DAxisOrientation})
        std::fill (values, values + 9, 0.0);
    std::fill (std::begin (s.ui3DAxisRotationOff), std::end (s.ui3DAxisRotationOff), 0.0);
    std::fill (std::begin (s.ui3DAxisRotation), std::end (s.ui3DAxisRotation), 0);
    // Elements 2 and 8 are the third axes of XYZ and UVW. Opposite signs put the two systems on
    // both sides of the middle: 300 and -300 for the last preset, so 600 apart.
    s.ui3DAxisOrigin[2] = chosen.distance;
    s.ui3DAxisOrigin[8] = -chosen.distance;
    // Elements 1 and 7 are the turns about the second axis. The half turn of UVW in the last
    // preset makes it face XYZ.
    s.ui3DAxisOrientation[1] = chosen.turnXYZ;
    s.ui3DAxisOrientation[7] = chosen.turnUVW;
    s.ui3DAxisRotationInterpolation = 1;
    // Comes last, so that the controls show the finished preset and not a part of it.
    ShowAll();
}
