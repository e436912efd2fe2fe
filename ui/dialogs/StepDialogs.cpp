/*
 * Offers dialogs that each add one step to the program's transformation: shift, scale, rotate or
 * mirror. The constructors register their fields with the common base, which stacks them in that
 * order. On OK the base wraps the AddStep of the dialog in two translations, so that the step
 * works about the program's zero point. Lengths are shown in display units and converted to
 * millimetres when the step is made.
 */
#include "ui/dialogs/StepDialogs.h"

#include "app/commands/Commands.h"
#include "app/commands/Places.h"
#include "app/core/Globals.h"
#include "interpreter/run/Program.h"
#include "interpreter/state/TransformStep.h"
#include "motion/engine/MachineState.h"

namespace
{
juce::String axisCaption (size_t axis)
{
    return juce::String::charToString (juce::juce_wchar ("XYZ"[axis])) + ":";
}
}

// ---- What all have in common ----

Comp_Step::Comp_Step (const juce::String& name, int left) : Comp_Transforming (name, true), fieldsLeft (left) {}

// Both references stand for the same object, once as a field and once as a component. The order of
// the calls is the order from top to bottom.
void Comp_Step::AddField (MyBaseComp& field, juce::Component& component, const juce::String& caption)
{
    field.SetCaption (caption);
    field.SetListener (this);
    addAndMakeVisible (component);
    fields.push_back (&component);
}

void Comp_Step::AddSlider (MySlider& slider, const juce::String& caption, const juce::String& unitsText, double value)
{
    AddField (slider, slider, caption);
    slider.SetUnitsText (unitsText);
    slider.SetValue (value);
}

void Comp_Step::ResizedContent (juce::Rectangle<int> area)
{
    constexpr int height = 22, gap = 8;
    int y = area.getY() + 11;
    for (auto* field : fields)
    {
        field->setBounds (fieldsLeft, y, dynamic_cast<MyRadioButton*> (field) != nullptr ? 80 : 150, height);
        if (auto* row = dynamic_cast<MyBaseComp*> (field))
            row->GetUnitsLabel().setBounds (field->getRight() - 4, y, 40, height);
        y += height + gap;
    }
}

void Comp_Step::OnOK()
{
    Globals().commands->PushTransformUndo();
    const POSITION zero = Globals().program->FindZeroPoint();
    auto& state = Globals().program->state;
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    auto transform = state.transform;
    // Moves the zero point to the origin for the step and back afterwards. With zero at X10 and a
    // factor of 2, a point at X15 goes to 5, 10 and then X20, while X10 stays where it is.
    transform.Translate (-zero.X, -zero.Y, -zero.Z);
    // The step is tried on a copy, so a refused one leaves the transformation of the program
    // untouched.
    if (! AddStep (transform))
        return;
    transform.Translate (zero.X, zero.Y, zero.Z);
    state.transform = transform;
}

// ---- Shift ----

namespace
{
// What the items of "Copy From" bring together, all in machine coordinates.
enum Place
{
    Extents,
    Centre,
    SelectedLine,
    ProgramZero,
    Machine,
    Camera
};

// The order matters: entry 0 gets id 2 in the box, since id 1 is "Zero", and IntValueChanged
// counts back by 2.
constexpr struct
{
    const char* text;
    Place from, to;
} shiftSources[] = {
    {"Extents To Zero", Extents, ProgramZero},
    {"Extents To Position", Extents, Machine},
    {"Extents To Camera", Extents, Camera},
    {"Center To Zero", Centre, ProgramZero},
    {"Center To Position", Centre, Machine},
    {"Center To Camera", Centre, Camera},
    {"G-Code Line To Zero", SelectedLine, ProgramZero},
    {"G-Code Line To Position", SelectedLine, Machine},
    {"G-Code Line To Camera", SelectedLine, Camera},
};

POSITION positionOf (Place place)
{
    auto& globals = Globals();
    auto& state = globals.program->state;
    switch (place)
    {
        case Extents:
        case Centre:
        {
            Interpreter::ProgramSummary summary;
            double size;
            int lines;
            if (! globals.program->GetResults (summary, size, lines))
                return POSITION::Invalid();
            // The extents stand for their lowest corner, the centre for the mean of both corners:
            // from X0 to X40 it is X20.
            return toolAtCorner (place == Extents ? summary.minAll : (summary.minAll + summary.maxAll) / 2.0);
        }
        case SelectedLine: return selectedLinePosition();
        case ProgramZero: return globals.program->FindZeroPoint() + Interpreter::toolOnMachine (state);
        case Machine: return globals.machineState->GetMotorPosition();
        case Camera: return cameraPosition();
    }
    return POSITION::Invalid();
}

// Back to where the program's zero point lies without a transformation.
POSITION shiftToZero()
{
    const POSITION zero = Globals().program->FindZeroPoint();
    const auto& state = Globals().program->state;
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    // If the zero point lies at X10 and the transformation carries it to X25, the result is -15.
    return zero - state.transform.Apply (zero);
}
}

Comp_Shift::Comp_Shift() : Comp_Step ("Shift", 95)
{
    for (size_t i = 0; i < 3; ++i)
    {
        shift[i].SetRange (-100000, 100000, 0.0001, 1, 100, std::numeric_limits<double>::quiet_NaN());
        AddSlider (shift[i], axisCaption (i), displayUnitsText(), 0.0);
    }
    AddField (source, source, Text ("Copy From") + ":");
    int id = 1;
    source.addItem (Text ("Zero"), id);
    for (const auto& item : shiftSources)
        source.addItem (Text (item.text), ++id);
    setSize (310, 223);
}

void Comp_Shift::IntValueChanged (MyBaseComp* field, int id)
{
    if (field != &source || id < 1)
        return;
    source.SetSelectedId (0); // the same source copies again
    POSITION way = shiftToZero();
    if (id > 1)
    {
        // Id 4, for example, is entry 2, "Extents To Camera".
        const auto& item = shiftSources[id - 2];
        // Extents and centre come from the calculated path and are of no use when it is out of
        // date; the selected line doesn't need that check.
        if (item.from != SelectedLine && ! isPathCurrent())
            return;
        way = positionOf (item.to) - positionOf (item.from);
        // These sources shift X and Y only. An invalid way keeps its Z, so that the check below
        // can still turn it away and leave the sliders alone. "Zero" does not come through here
        // and keeps its Z.
        way.Z = way.IsValid() ? 0.0 : way.Z;
    }
    if (way.IsValid())
        for (size_t i = 0; i < 3; ++i)
            shift[i].SetValue (mmToDisplayUnits (way[(unsigned) i]));
}

bool Comp_Shift::AddStep (Interpreter::TransformCls& transform) const
{
    return transform.Translate (displayUnitsToMm (shift[0].GetValue()), displayUnitsToMm (shift[1].GetValue()),
                                displayUnitsToMm (shift[2].GetValue()));
}

// ---- Scale, rotate, mirror ----

Comp_Scale::Comp_Scale() : Comp_Step ("Scale", 60)
{
    for (size_t i = 0; i < 3; ++i)
    {
        // The range begins above 0, since a factor of 0 would flatten the axis and could not be
        // undone by another scale.
        factors[i].SetRange (0.0001, 1000, 0.0001, 0.1, 10, std::numeric_limits<double>::quiet_NaN());
        AddSlider (factors[i], axisCaption (i), "x", 1.0);
    }
    setSize (280, 183);
}

bool Comp_Scale::AddStep (Interpreter::TransformCls& transform) const
{
    return transform.Scale (factors[0].GetValue(), factors[1].GetValue(), factors[2].GetValue());
}

Comp_Rotate::Comp_Rotate() : Comp_Step ("Rotate", 90)
{
    const char* const planes[] = {"XY", "YZ", "ZX"};
    for (size_t i = 0; i < 3; ++i)
    {
        angles[i].SetRange (-360, 360, 0.001, 1, 180, std::numeric_limits<double>::quiet_NaN());
        AddSlider (angles[i], Text (juce::String (planes[i]) + " Plane") + ":", juce::String::charToString (0xB0), 0.0);
    }
    setSize (290, 180);
}

bool Comp_Rotate::AddStep (Interpreter::TransformCls& transform) const
{
    // The fields begin with XY, but the angles are passed as YZ, ZX, XY, which are the turns about
    // X, Y and Z.
    return transform.Rotate (angles[1].GetValue(), angles[2].GetValue(), angles[0].GetValue());
}

Comp_Mirror::Comp_Mirror() : Comp_Step ("Mirror", 60)
{
    for (size_t i = 0; i < 3; ++i)
    {
        // Each axis is a field with a single item without text, whose state AddStep reads as item
        // 0.
        axes[i].AddItem ({}, false, false, 25);
        AddField (axes[i], axes[i], axisCaption (i));
    }
    setSize (200, 175);
}

bool Comp_Mirror::AddStep (Interpreter::TransformCls& transform) const
{
    return transform.Mirror (axes[0].GetState (0), axes[1].GetState (0), axes[2].GetState (0));
}
