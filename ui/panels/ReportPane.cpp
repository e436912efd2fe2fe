#include "ui/panels/ReportPane.h"

#include "app/commands/Commands.h"
#include "app/commands/FileTypes.h"
#include "app/core/Globals.h"
#include "app/core/SystemReport.h"
#include "core/ReplaceFile.h"
#include "core/TextConvert.h"
#include "core/ThreadHandler.h"
#include "ui/panels/MidTab.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
enum Buttons
{
    RefreshButton = 1,
    SaveButton,
    firstSection = 10
};

struct Section
{
    const char *button, *title;
    void (*print) (juce::StringArray& lines);
    bool takesTime = false;
};
constexpr Section sections[] = {{"Computer", "SystemInfo ", PrintInfoSystem},
                                {"USB", "USBInfo ", PrintInfoUsb, true},
                                {"USB HID", "HIDInfo ", PrintInfoHid, true},
                                {"Device", "DeviceInfo ", PrintInfoController}};
constexpr int sectionCount = int (std::size (sections));
constexpr int ruleLength = 64;

// Devices that answer slowly must not hold up the window and its stop buttons.
void onWorker (std::function<void()> work)
{
    Kestrovan::StartWorker (nullptr, nullptr, "Report",
                            [work]
                            {
                                work();
                                return 0;
                            });
}

void saveReport (const juce::String& path, const std::vector<juce::StringArray>& parts)
{
    juce::StringArray lines;
    for (int i = 0; i < sectionCount; ++i)
    {
        lines.add (juce::String (sections[i].title).paddedRight ('-', ruleLength));
        lines.addArray (parts[size_t (i)]);
    }
    lines.add (juce::String::repeatedString ("-", ruleLength));
    std::string error;
    if (! replaceFile (path.toStdString(), (lines.joinIntoString ("\n") + "\n").toStdString(), &error))
        Globals().ShowMessage (juce::MessageBoxIconType::WarningIcon, Translate ("The report was not saved!"),
                               juceStringFromStdString (error));
}
}

Comp_Log::Comp_Log (bool framed) : Comp_WithToolbar (framed), section (firstSection)
{
    setName ("Log");
    report.setReadOnly (true);
    report.setMultiLine (true, false);
    report.setScrollbarsShown (true);
    report.setCaretVisible (false);
    report.setFont (makeCodeFont (16));
    addAndMakeVisible (report);
    ShowSection (true);
}

void Comp_Log::BuildReport (int kind, FILE* file)
{
    const int index = kind - firstSection;
    if (! juce::isPositiveAndBelow (index, sectionCount))
        return;
    if (file == nullptr)
    {
        ShowSection (std::exchange (section, kind) != kind);
        return;
    }
    juce::StringArray lines;
    sections[index].print (lines);
    fputs ((lines.joinIntoString ("\n") + "\n").toRawUTF8(), file);
    fflush (file);
}

void Comp_Log::ShowSection (bool fromTop)
{
    juce::StringArray lines;
    const auto& shown = sections[section - firstSection];
    if (! shown.takesTime)
    {
        shown.print (lines);
        Show (lines, fromTop);
        return;
    }
    if (fromTop)
        Show ({"..."}, true);
    onWorker (
        [pane = juce::Component::SafePointer<Comp_Log> (this), id = section, print = shown.print, fromTop]
        {
            juce::StringArray found;
            print (found);
            juce::MessageManager::callAsync (
                [=]
                {
                    if (pane != nullptr && pane->section == id)
                        pane->Show (found, fromTop);
                });
        });
}

void Comp_Log::Show (const juce::StringArray& lines, bool fromTop)
{
    report.setScrollToShowCursor (fromTop);
    report.setText (lines.joinIntoString ("\n"), false);
    if (fromTop)
        report.moveCaretToTop (false);
}

void Comp_Log::Save()
{
    juce::String extension, filter;
    const auto path = Globals().commands->ShowFileDialog (FileText, {}, true, extension, filter);
    if (path.isEmpty())
        return;
    std::vector<juce::StringArray> parts (sectionCount);
    const auto print = [] (std::vector<juce::StringArray>& all, bool slow)
    {
        for (int i = 0; i < sectionCount; ++i)
            if (sections[i].takesTime == slow)
                sections[i].print (all[size_t (i)]);
    };
    print (parts, false);
    onWorker (
        [path, parts, print]() mutable
        {
            print (parts, true);
            saveReport (path, parts);
        });
}

void Comp_Log::UpdateSettings()
{
    Comp_WithToolbar::UpdateSettings();
    const juce::Colour text (IsUnframed() ? Settings().uiMidColorText : Settings().uiColorText);
    report.setColour (juce::TextEditor::highlightedTextColourId, text.contrasting (0.4f));
    for (const int id :
         {juce::TextEditor::backgroundColourId, juce::TextEditor::highlightColourId, juce::TextEditor::outlineColourId,
          juce::TextEditor::focusedOutlineColourId, juce::TextEditor::shadowColourId})
        report.setColour (id, juce::Colours::transparentBlack);
    report.setColour (juce::TextEditor::textColourId, text);
    report.applyColourToAllText (text);
    report.applyFontToAllText (makeCodeFont (16));
}

void Comp_Log::ResizedContent (juce::Rectangle<int> area)
{
    report.setBounds (area.withTrimmedLeft (4));
}

juce::ToolbarItemComponent* Comp_Log::CreateToolbarItem (int index)
{
    constexpr int firstSectionIndex = 3;
    if (index == 0)
        return NewButton (RefreshButton, "Refresh", "Refresh");
    if (index == 1)
        return NewButton (SaveButton, "Save", "Save");
    if (index == 2)
        return NewSpacer();
    const int i = index - firstSectionIndex;
    return i < sectionCount ? NewButton (firstSection + i, sections[i].button, sections[i].button)
                            : NewLastItem (i - sectionCount);
}

void Comp_Log::ToolbarButtonClicked (MyToolbarButton* button)
{
    const int id = button->getItemId();
    if (id == RefreshButton)
        ShowSection (false);
    else if (id == SaveButton)
        Save();
    else if (id == closeButton)
    {
        if (auto* tabs = findParentComponentOfClass<Comp_MidTab>())
            tabs->ClosePane (this);
    }
    else
        BuildReport (id);
}
