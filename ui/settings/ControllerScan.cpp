/*
 * Lists the controllers that a ControllerFinder reports and hands the chosen one to the owner
 * through callbacks. The constructor closes the machine's link before it creates the finder,
 * StartScan starts the search and a timer, and the timer compares the finder's results with the
 * rows shown and refreshes them when they differ. The destructor gives up the finder and, under
 * some conditions, has the machine connected again.
 */
#include "ui/settings/ControllerScan.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "motion/engine/MachineState.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
// Without the link nothing could switch it off.
bool isSomethingOn()
{
    auto& machine = *Globals().machineState;
    return machine.IsInitialized() &&
           (machine.GetSpindleDir() != 0 || machine.IsMistOn() || machine.IsFloodOn() || machine.GetStatus().outputs != 0);
}
}

std::function<std::unique_ptr<ControllerFinder>()> MyControllerScan::makeFinder = []
{ return std::make_unique<ControllerListCls> ([] (const juce::String& text) { Log().PrintLine (text, true); }); };

// The state of the link is read in the initialiser list, as the body closes it and the destructor
// must know how it was before.
MyControllerScan::MyControllerScan()
    : keepsLink (isSomethingOn()), wasConnected (Globals().machineState->IsInitialized()),
      connectedDevice (Settings().connectionPrimaryDevice)
{
    height = 88;
    list.setModel (this);
    list.setRowHeight (22);
    list.setOutlineThickness (1);
    list.setBounds (0, 0, 400, height);
    addAndMakeVisible (list);
    // finder stays null then, and StartScan returns at once.
    if (keepsLink)
        return;
    Globals().machineState->CloseController (true);
    finder = makeFinder();
}

MyControllerScan::~MyControllerScan()
{
    // The search has to be over before the machine's own link takes the device again.
    finder = nullptr;
    const bool leaving = ! Globals().uiUp;
    // Restores only a link that the constructor closed, and only while the same primary device is
    // set.
    if (! leaving && ! keepsLink && wasConnected && Settings().connectionPrimaryDevice == connectedDevice)
        Globals().commands->machine_ControllerReconnect();
}

void MyControllerScan::StartScan (const SettingsStruct& settings)
{
    if (finder == nullptr)
        return;
    finder->Start (settings);
    // Rows that are already known appear now, not after the first 250 ms.
    timerCallback();
    startTimer (250);
}

void MyControllerScan::timerCallback()
{
    auto now = finder->GetFound();
    const auto same = [] (const ControllerInfo& a, const ControllerInfo& b) {
        return a.connectionType == b.connectionType && a.model == b.model && a.name == b.name && a.serialNumber == b.serialNumber;
    };
    if (std::equal (now.begin(), now.end(), found.begin(), found.end(), same))
        return;
    // Pointers passed to onClick point into the old vector and end here; the call with null below
    // tells the owner to drop them.
    found = std::move (now);
    // A selection is a row number, which may now stand for another controller.
    list.deselectAllRows();
    list.updateContent();
    list.repaint();
    if (onClick)
        onClick (nullptr);
}

void MyControllerScan::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected)
{
    if (row < 0 || row >= getNumRows())
        return;
    const auto text = findColour (juce::ListBox::textColourId);
    if (selected)
    {
        g.setColour (text);
        g.fillRect (2, 2, width - 4, height - 4);
    }
    const auto& info = found[size_t (row)];
    // Made opaque, since a translucent background colour would leave the text faint on the filled
    // row.
    g.setColour (selected ? findColour (juce::ListBox::backgroundColourId).withAlpha (1.0f) : text);
    g.setFont (makeFont (15));
    g.drawFittedText (ControllerListCls::GetDisplayText (CombinedDeviceCode (info.connectionType, info.model), info.serialNumber,
                                                         info.ipAddress, true),
                      6, 0, width - 8, height, juce::Justification::centredLeft, 1);
}

void MyControllerScan::listBoxItemClicked (int row, const juce::MouseEvent&)
{
    if (row < getNumRows() && onClick)
        onClick (&found[size_t (row)]);
}

void MyControllerScan::listBoxItemDoubleClicked (int row, const juce::MouseEvent&)
{
    if (row < getNumRows() && onDoubleClick)
        onDoubleClick (found[size_t (row)]);
}
