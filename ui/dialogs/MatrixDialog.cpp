/*
 * Edits the program's transformation as twelve numbers and applies it through `preview`, which can
 * keep it or take it back. Fields, clipboard words and TransformCls share one order, column by
 * column, so an index means the same element in all of them. Values reach the program only after
 * SetAffine() accepts them. The on/off switch bypasses `preview` and changes the interpreter's
 * state directly, under its lock.
 */
#include "ui/dialogs/MatrixDialog.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/NumberText.h"
#include "interpreter/run/Program.h"

using Interpreter::TransformCls;

namespace
{
// The position of a letter is the index of its element: X, Y, Z are the first column and I, J, K
// the shift, so J is element 10.
constexpr char words[] = "XYZABCUVWIJK"; // of the elements in a program line

// Reads a line as Copy() writes it. Words may come in any order, a missing one counts as 0 and a
// repeated one takes its last value. Reading stops at a comment, a slash or the line end. On
// false, `values` may be partly filled and must not be used.
bool readLine (const juce::String& text, std::array<double, 12>& values)
{
    auto rest = text.trimStart();
    for (const juce::String code : {"G10", "L3"})
    {
        if (! rest.startsWith (code))
            return false;
        rest = rest.substring (code.length()).trimStart();
    }
    values.fill (0.0);
    for (const char* at = rest.toRawUTF8(); *at != 0 && std::strchr (";/\r\n", *at) == nullptr;)
    {
        if (*at == ' ' || *at == '\t')
        {
            ++at;
            continue;
        }
        const char* word = std::strchr (words, std::toupper (*at));
        // `end` starts at the character after the letter, so a letter without a number leaves both
        // pointers equal and is refused. "G10 L30" fails as well: after "L3" the remaining "0" is
        // no known letter.
        const char* end = ++at;
        const double value = parseDecimal (at, &end);
        if (word == nullptr || end == at || ! std::isfinite (value))
            return false;
        values[size_t (word - words)] = value;
        at = end;
    }
    return true;
}
}

Comp_Trans::Comp_Trans() : Comp_Transforming ("Trans", false)
{
    setName ("Transformation");
    title = Text ("Transformation");
    for (size_t i = 0; i < elements.size(); ++i)
    {
        auto& element = elements[i];
        // The letter is the row and the digit the column: element 4 is "B1", and A3, B3 and C3 are
        // the shift.
        element.SetCaption (juce::String::charToString (juce::juce_wchar ("ABC"[i % 3])) + juce::String (i / 3) + ":");
        element.SetRange (-100000, 100000, 0.0001, 1, 100, std::numeric_limits<double>::quiet_NaN());
        element.SetListener (this);
        addAndMakeVisible (element);
    }
    addAndMakeVisible (line);
    AddButton (switchButton, {});
    AddButton (clearButton, "Clear");
    AddButton (redrawButton, "Redraw");
    for (auto* button : {&switchButton, &clearButton, &redrawButton})
        GreyWhileRunning (*button);

    Show (preview.Now());
    ShowSwitch();
    setSize (500, 270);
}

void Comp_Trans::Show (const TransformCls& transform)
{
    Values values;
    transform.GetAffine (values.data());
    for (size_t i = 0; i < elements.size(); ++i)
        elements[i].SetValue (values[i]);
    MarkCaption (nullptr);
}

// The button names what a click will do, not the present state: while the transformation is on it
// reads "Disable".
void Comp_Trans::ShowSwitch()
{
    auto& state = Globals().program->state;
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    switchButton.setButtonText (Text (state.transformOn ? "Disable" : "Enable"));
}

Comp_Trans::Values Comp_Trans::GetValues() const
{
    Values values;
    std::transform (elements.begin(), elements.end(), values.begin(), [] (const MySlider& e) { return e.GetExactValue(); });
    return values;
}

// Whether a matrix can be inverted depends on all its values together, so the field changed last
// gets the mark. With A0, B1 and C2 at 1 and the rest 0, setting B1 to 0 empties a column and
// marks B1; any later change that makes the matrix invertible removes the mark.
void Comp_Trans::DoubleValueChanged (MyBaseComp* field, double)
{
    MarkCaption (TransformCls::IsInvertible (GetValues().data()) ? nullptr : field);
}

// Every caption is coloured on each call, so at most one carries the alert colour.
void Comp_Trans::MarkCaption (MyBaseComp* wrong)
{
    for (auto& element : elements)
        element.GetCaptionLabel().setColour (
            juce::Label::textColourId,
            juce::Colour (&element == wrong ? Settings().uiToolbarColorBtnAlert : Settings().uiColorText));
}

void Comp_Trans::OnOK()
{
    TransformCls wanted;
    if (! wanted.SetAffine (GetValues().data()))
    {
        // Redraw may have applied other values since the dialog opened, so the earlier
        // transformation is set again before the warning says that nothing changed.
        preview.Set (preview.Before());
        return Globals().PostWarning (Translate ("These values can't be used. The transformation was not changed."));
    }
    if (! preview.IsSet (wanted)) // else a program may have set another meanwhile
        preview.Set (wanted);
    preview.Keep();
}

void Comp_Trans::OnButton (juce::Button* button)
{
    TransformCls wanted;
    if (button == &switchButton)
    {
        auto& state = Globals().program->state;
        {
            // The block releases the lock before ShowSwitch(), which takes it itself.
            const std::lock_guard<Interpreter::StateLock> guard (state.lock);
            state.transformOn = ! state.transformOn;
        }
        ShowSwitch();
    }
    else if (button == &clearButton || wanted.SetAffine (GetValues().data()))
    {
        preview.Set (wanted);
        Show (wanted);
    }
    else
        Show (preview.Now());
    Globals().commands->RedrawTransformed();
}

// ---- Menu ----

void Comp_Trans::mouseDown (const juce::MouseEvent& event)
{
    if (! event.mods.isPopupMenu())
        return;
    juce::PopupMenu menu;
    AddMenuItem (menu, "Copy", true, [this] { Copy(); });
    AddMenuItem (menu, "Paste", MayChange(), [this] { Paste(); });
    menu.addSeparator();
    AddMenuItem (menu, "Set As Default", true, [this] { SetAsDefault(); });
    ShowMenu (menu, event);
}

void Comp_Trans::Copy() const
{
    juce::String text ("G10 L3");
    // Four decimals are written, so pasting the line back restores the values to that precision.
    for (size_t i = 0; i < elements.size(); ++i)
        text << " " << juce::String::charToString (juce::juce_wchar (words[i])) << juce::String (elements[i].GetValue(), 4);
    juce::SystemClipboard::copyTextToClipboard (text);
}

void Comp_Trans::Paste()
{
    Values values;
    TransformCls wanted;
    // MayChange() is asked again because a program can start while the menu is open. An unusable
    // clipboard leaves both the fields and the transformation as they are.
    if (! MayChange() || ! readLine (juce::SystemClipboard::getTextFromClipboard(), values) || ! wanted.SetAffine (values.data()))
        return;
    preview.Set (wanted);
    Show (wanted);
    Globals().commands->RedrawTransformed();
}

void Comp_Trans::SetAsDefault() const
{
    const auto values = GetValues();
    // Values that can't be inverted are not stored, and the previous default stays.
    if (TransformCls::IsInvertible (values.data()))
        std::copy (values.begin(), values.end(), Settings().programTrans);
}

// ---- Layout ----

void Comp_Trans::ResizedContent (juce::Rectangle<int> area)
{
    constexpr int left = 30, width = 120, height = 22;
    int y = area.getY() + 16;
    // Each line on screen holds one matrix column, three fields wide, at 30, 190 and 350 from the
    // left; y moves on only after the third.
    for (size_t i = 0; i < elements.size(); ++i)
    {
        elements[i].setBounds (left + int (i % 3) * (width + 40), y, width, height);
        y += i % 3 == 2 ? height + 8 : 0;
    }
    line.setBounds (area.getX(), y, area.getWidth(), 16);
    int x = left;
    for (auto* button : {&switchButton, &clearButton, &redrawButton})
    {
        button->setBounds (x, y + 24, 70, 24);
        x += 80;
    }
}
