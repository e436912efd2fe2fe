#include "app/commands/tests/RunningApplication.h"
#include "ui/widgets/tests/Gallery.h"

namespace
{
    void saveImage (const juce::Image& image, const juce::String& name)
    {
        const auto file = juce::File (XELTO_BINARY_DIR).getChildFile ("gallery").getChildFile (name + ".png");
        file.getParentDirectory().createDirectory();
        file.deleteFile();
        juce::FileOutputStream stream (file);
        juce::PNGImageFormat().writeImageToStream (image, stream);
    }

    class Widgets : public RunningApplication
    {
    protected:
        void SetUp() override
        {
            RunningApplication::SetUp();
            juce::LookAndFeel::setDefaultLookAndFeel (&look);
            applyColourScheme();
        }

        void TearDown() override
        {
            MyDocumentWindow::CloseAll();
            juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
            RunningApplication::TearDown();
        }

        MyLookAndFeel look;
    };
}

TEST_F (Widgets, GalleryShowsThem)
{
    Gallery gallery;
    gallery.UpdateSettings();
    for (const float scale : {1.0f, 1.5f})
        saveImage (gallery.createComponentSnapshot (gallery.getLocalBounds(), true, scale), "widgets-" + juce::String (int (scale * 100)));
}
