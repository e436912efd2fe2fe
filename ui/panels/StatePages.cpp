#include "ui/panels/StatePages.h"

#include "app/core/Globals.h"
#include "motion/engine/MachineState.h"
#include "ui/panels/IORows.h"
#include "ui/panels/ValueRows.h"

// ---- Comp_StatePanels ----

Comp_Base& Comp_StatePanels::Add (std::unique_ptr<Comp_Base> row)
{
    const auto& s = Settings();
    row->SetBackgroundColour (juce::Colours::transparentBlack);
    row->SetFrameColour (juce::Colour (s.uiColorOutline));
    row->SetValueColour (juce::Colour (s.uiStateColorValue));
    row->SetCaptionColour (juce::Colour (s.uiStateColorLabel));
    addAndMakeVisible (*row);
    return *rows.emplace_back (std::move (row));
}

int Comp_StatePanels::PlaceRows (int width)
{
    constexpr int separator = 15, scrollBarWidth = 18;
    const int x = Settings().uiGap;
    int y = 0;
    for (auto& row : rows)
    {
        if (row == nullptr)
        {
            y += separator;
            continue;
        }
        row->setBounds (x, y, std::max (0, width - x - scrollBarWidth), row->GetPreferredHeight());
        y = row->getBottom() + Settings().uiGap2;
    }
    return y;
}

void Comp_StatePanels::LayOut (int width)
{
    PlaceRows (width); // some rows know their height only at their width
    setSize (width, PlaceRows (width));
}

void Comp_StatePanels::UpdateState()
{
    const SafePointer<Component> alive (this); // while an expression waits, this may be deleted
    for (size_t i = 0; alive != nullptr && i < rows.size(); ++i)
        if (rows[i] != nullptr)
            rows[i]->UpdateState();
}

void layOutPageOf (Comp_Base& row)
{
    if (auto* page = dynamic_cast<Comp_StatePanels*> (row.getParentComponent()))
        page->LayOut (page->getWidth());
}

// ---- The built-in pages ----

Comp_StateGCode::Comp_StateGCode()
{
    setName (Translate ("Wnd/GCode"));
    Add (std::make_unique<Comp_ValueGCodes>());
    Add (std::make_unique<Comp_ValueMCodes>());
    Add (std::make_unique<Comp_ValueOtherCodes>());
}

void Comp_StateIO::Rebuild()
{
    setName (Translate ("Wnd/IO"));
    Clear();
    auto& machine = *Globals().machineState;
    const int groups = machine.CtrlGetIOGroupCount();
    for (int i = 0; i < groups; ++i)
        if (IONameTable table; machine.CtrlGetIONames (i, &table))
            Add (std::make_unique<Comp_ValueIOGroup> (table));

    if (groups <= 0)
    {
        const std::pair<const char*, int> rows[] = {{"controller", 1},
                                                    {"output", machine.GetOutputCount()},
                                                    {"input", machine.GetInputCount()},
                                                    {"limit", machine.GetLimitCount()},
                                                    {"jog", machine.GetJogCount()},
                                                    {"ctrl", machine.GetCtrlCount()},
                                                    {"aux", machine.GetAuxCount()},
                                                    {"extin1", machine.GetExtInCount()},
                                                    {"extin2", machine.GetExtInCount()},
                                                    {"extout1", machine.GetExtOutCount()},
                                                    {"extout2", machine.GetExtOutCount()}};
        for (const auto& [kind, count] : rows)
            if (count > 0)
                Add (Comp_ValueIO::Create (kind));
    }
    LayOut (getWidth());
}
