#include "motion/kinematics/Kinematics.h"
#include "ui/settings/SettingsWindow.h"
#include "ui/settings/pages/MachinePages.h"
#include "ui/settings/pages/SettingsRows.h"
#include "ui/widgets/LookAndFeel.h"

void SettingsRows::Motion()
{
    constexpr NumberRange acceleration{0.01, 1, 10000};
    Positive ("Maximum Speed", &S::motionMaxSpeed, {0.01, 1, 10000}, Units::perMinute);
    Positive ("Max Acceleration", &S::motionMaxAcceleration, acceleration, Units::acceleration);
    Positive ("Max Deceleration", &S::motionMaxDeceleration, acceleration, Units::acceleration);
    Separator();
    Toggle ("Motion XYZ", {&S::motionCoordSys, 0}, "Enable", 120);
    Toggle ("Motion ABC", {&S::motionCoordSys, 1}, "Enable", 120);
    Toggle ("Motion UVW", {&S::motionCoordSys, 2}, "Enable", 120);
}

void SettingsRows::AdvancedMotion()
{
    Number ("Cycle Time", &S::cycleTime, {0.001, 0.001, 0.5, 0.001, 0.5}, {"sec"}).Enabled (false);
    Number ("Motion Engine Buffer", &S::motionEngineBuffer, {1, 256, 32768, 32, 1048576}).Enabled (false);
    Number ("Device Buffer", &S::deviceBuffer, {1, 1, 128});
    Number ("", &S::deviceBufferSync, {1, 1, 128}).Beside (180);
    Number ("Device Max Packet", &S::deviceMaxPacket, {1, 1, 20});
    Separator();
    Number ("Read Ahead", &S::readAhead, {1, 10, 1000});
    Number ("Curve Tolerance", &S::curveTolerance, {0.0001, 0.1, 2}, Units::length);
}

// ---- Blend ----

Form_Settings_MotionBlend::Form_Settings_MotionBlend (Form_Settings& window, const char* path) : Form_SettingsBase (window, path)
{
    Options ("Blend Backlash", &S::motionBlendBacklash, {"Disable", "Precise", "Loose"}, 90);
    Separator();
    AddGroup (0, "XYZ");
    AddGroup (1, "ABC");
    AddGroup (2, "UVW");
    UpdateInfo();
}

void Form_Settings_MotionBlend::AddGroup (int group, const char* name)
{
    Label (name, makeFontBold (17));
    auto& tolerance = Number ("Blend Tolerance", {&S::motionBlendTolerance, group}, {0.0001, 0.1, 10},
                              group == 1 ? ShownUnit{"°"} : Units::length)
                          .OnChange ([=] { UpdateInfo(); });
    Toggle ("", {&S::motionBlendToleranceEnforce, group}, "Enforce").Beside (190);
    Number ("Join Angle", {&S::motionJoinAngle, group}, {1, 1, 180, 0, 180}, {"", Units::radians.factor});
    Number ("Break Angle", {&S::motionBreakAngle, group}, {1, 1, 180, 0, 180}, Units::radians).Beside (240);
    for (auto*& line : info[group])
    {
        line = &Label ({}, makeFont (15));
        line->setVisible (false);
    }
    info[group][0]->SetCaption (Translated ("Info") + ":");
    tolerance.Menu (Translated ("Info"),
                    [=]
                    {
                        for (auto* line : info[group])
                            line->setVisible (! line->isVisible());
                        Relayout();
                    });
    Separator();
}

// What the tolerance asks for at full speed, and what speed it allows at full acceleration.
void Form_Settings_MotionBlend::UpdateInfo()
{
    const auto& unit = Units::length;
    const double factor = InInches() ? unit.inchFactor : unit.factor;
    const juce::String name (InInches() ? unit.inchText : unit.text);
    const auto speed = [&] (double value) { return "v=" + juce::String (value * factor * 60, 2) + name + "/min"; };
    const auto acceleration = [&] (double value)
    { return "a=" + juce::String (value * factor, 2) + name + juce::String::fromUTF8 ("/s²"); };

    const double v = settings.motionMaxSpeed, a = settings.motionMaxAcceleration;
    for (int group = 0; group < 3; ++group)
    {
        const double tolerance = settings.motionBlendTolerance[group];
        const bool valid = tolerance > 0;
        info[group][0]->SetText (valid ? speed (v) + "; " + acceleration (v * v / tolerance) : "NAN");
        info[group][1]->SetText (valid ? acceleration (a) + "; " + speed (std::sqrt (tolerance * a)) : "");
    }
}

// ---- Kinematics ----

struct Form_Settings_MotionKinematic::Frame : MyBaseComp, juce::Component
{
};

Form_Settings_MotionKinematic::Form_Settings_MotionKinematic (Form_Settings& window, const char* path)
    : Form_SettingsBase (window, path)
{
    constexpr int panelMargin = 140;
    auto owned = std::make_unique<MyComboBox>();
    auto* types = owned.get();
    for (const auto* item : KinematicsItem::GetRegistry())
        if (item->id > 0)
            types->addItem (item->description, item->id);
    Add ("Kinematic", std::move (owned))
        .OnChange (
            [=]
            {
                StoreParameters();
                ShowType (types->GetSelectedId());
            });
    auto holder = std::make_unique<Frame>();
    frame = holder.get();
    Add ("", std::move (holder)).Indent (-panelMargin);
    ShowType (settings.motionKinematicsId);
    types->SetSelectedId (settings.motionKinematicsId);
}

Form_Settings_MotionKinematic::~Form_Settings_MotionKinematic()
{
    StoreParameters();
    frame->removeAllChildren();
}

void Form_Settings_MotionKinematic::ShowType (int id)
{
    auto* item = KinematicsItem::GetCurrent (id);
    settings.motionKinematicsId = item->id;
    frame->removeAllChildren();
    shown.reset (item->Create());
    auto* panel = shown->GetComponent();
    panel->SetUnits (settings.units);
    panel->SetParameters (window.GetKinematicsParameters (item->id));
    frame->addAndMakeVisible (panel);
    frame->height = panel->getHeight();
    Relayout();
}

void Form_Settings_MotionKinematic::StoreParameters()
{
    juce::Array<double> values;
    shown->GetComponent()->GetParameters (values);
    window.SetKinematicsParameters (shown->GetId(), values);
}
