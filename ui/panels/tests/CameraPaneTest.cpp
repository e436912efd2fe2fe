/*
 * Drives the camera pane through its slider and toolbar inside a running application and looks at
 * the settings and tabs that result, then checks the tray icon's picture, menu and name.
 */
#include "ui/panels/CameraPane.h"
#include "app/commands/tests/RunningApplication.h"
#include "ui/mainwindow/TrayIcon.h"
#include "ui/panels/MidTab.h"

using CameraPaneTest = RunningApplication;

TEST_F (CameraPaneTest, ItsSliderAndColourReachTheSettings)
{
    Comp_MidTab tabs;
    tabs.setSize (400, 300);
    auto owned = std::make_unique<Comp_Cam> (false);
    auto& pane = *owned;
    pane.UpdateSettings();
    tabs.AddPane (std::move (owned));
    EXPECT_EQ (pane.slider.getValue(), 100);
    // Both values lie past what the setting takes: 0 is stored as 5 and 1000 as 500.
    for (const int end : {0, 1000})
    {
        pane.slider.setValue (end, juce::sendNotificationSync);
        EXPECT_EQ (Settings().displayCamSlider, end == 0 ? 5 : 500);
    }

    const auto click = [&] (int item)
    { pane.ToolbarButtonClicked (dynamic_cast<MyToolbarButton*> (pane.GetToolbar().getItemComponent (item))); };
    click (2); // opens the selector
    EXPECT_TRUE (Until ([] { return juce::ModalComponentManager::getInstance()->getNumModalComponents() > 0; }));
    juce::ModalComponentManager::getInstance()->cancelAllModalComponents();
    click (4);
    // tabs has owned the pane since AddPane, so neither pane nor click may be used once its tab
    // has gone.
    EXPECT_TRUE (Until ([&] { return tabs.getNumTabs() == 1; }));

    Comp_Cam framed (true);
    framed.UpdateSettings();
    EXPECT_EQ (framed.GetToolbar().getNumItems(), 3);
}

TEST_F (CameraPaneTest, TheTrayIconLeavesTheProgram)
{
    const auto icon = TrayIconComponent::CreateIcon();
    EXPECT_EQ (icon.getWidth(), 16);
    // Either spot may be clear but not both, so a blank picture fails.
    EXPECT_FALSE (icon.getPixelAt (8, 8).isTransparent() && icon.getPixelAt (4, 8).isTransparent());
    const auto menu = TrayIconComponent::CreateMenu();
    juce::PopupMenu::MenuItemIterator item (menu);
    ASSERT_TRUE (item.next());
    EXPECT_EQ (item.getItem().text, "Exit");
    TrayIconComponent tray;
    EXPECT_EQ (tray.getName(), "Kestrovan Tray Icon");
}
