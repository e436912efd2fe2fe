#include "app/commands/tests/RunningApplication.h"
#include "app/core/Scripting.h"
#include "automation/api/Operations.h"
#include "automation/plugins/Plugins.h"
#include "testsupport/Paths.h"
#include "ui/mainwindow/MainForm.h"
#include "ui/mainwindow/MainWindow.h"

class PluginTest : public RunningApplication
{
protected:
    void Prepare() override
    {
        folder.write ("profiles/Test/Plugin.txt", "; " + plugin + "\n\n/no/such.so\n" + folder.file ("profiles/Test/Plugin.txt") +
                                                      "\n" + binaries + "libxelto.so\n  " + plugin + " \n");
        folder.write ("profiles/Test/BtnTop.txt", "plugin \"" + plugin + "\" \"Turn\" val=Turn param=1+1.6\n");
    }

    static MyToolbarButton* Button()
    {
        auto& bar = Globals().mainWindow->GetMainForm().GetLayout().GetToolbar (0);
        for (int i = 0; i < bar.getNumItems(); ++i)
            if (auto* button = dynamic_cast<MyToolbarButton*> (bar.getItemComponent (i));
                button != nullptr && button->GetKind() == ToolbarPlugin)
                return button;
        return nullptr;
    }

    const std::string binaries = inBuild ("bin/");
    const std::string plugin = binaries + "libtest_plugin.so";
};

TEST_F (PluginTest, APluginLivesWithTheApplication)
{
    EXPECT_EQ (API_GetParam ("_plugin_window"), 1) << "it found a window that works";

    ASSERT_NE (Button(), nullptr);
    // Again until it counts: a press is ignored while the windows are held up.
    EXPECT_TRUE (Until ([] { return API_GetParam ("_plugin_turned") == 3 || (Button()->triggerClick(), false); }));

    auto& plugins = *Globals().plugins;
    EXPECT_TRUE (plugins.Call (plugin, "Turn", ""));
    EXPECT_EQ (API_GetParam ("_plugin_turned"), 0);
    EXPECT_FALSE (plugins.Call (plugin, "Bend", "") || plugins.Call ("", "Turn", "") ||
                  plugins.Call (binaries + "libxelto.so", "Stop", ""));

    const auto& loaded = dynamic_cast<PluginManagerCls&> (plugins);
    auto place = loaded.GetFirst();
    const auto* only = loaded.GetNext (place);
    ASSERT_NE (only, nullptr);
    EXPECT_EQ (only->first, plugin);
    EXPECT_EQ (loaded.GetNext (place), nullptr);
    const auto& metamorph = loaded.GetMetamorphPlugin();
    EXPECT_EQ (metamorph.plugin, only);
    EXPECT_EQ (metamorph.inverse, only->second->getFunction ("MetamorphInv"));

    Globals().Shutdown();
    EXPECT_EQ (metamorph.plugin, nullptr);
    EXPECT_TRUE (juce::File (folder.file ("plugin-ended")).existsAsFile());
    EXPECT_FALSE (plugins.Call (plugin, "Turn", ""));
    Globals().Init();
}
