/*
 * Runs previews of the image import dialog on a generated picture, white on the left and black on
 * the right, and judges each result by the two upper corner pixels. A preview goes on after the
 * button handler has returned and holds a modal component meanwhile, so the tests wait for that
 * component to go before they look. Cancelling, deleting the dialog in mid-preview and an
 * unreadable file are covered too.
 */
#include "ui/dialogs/ImportImageDialog.h"
#include "app/commands/tests/RunningApplication.h"

namespace
{
class ImportImageDialogTest : public RunningApplication
{
protected:
    ImportImageData Write (int size)
    {
        // The last argument clears the picture, so the half that isn't painted white is black.
        juce::Image picture (juce::Image::RGB, size, size, true);
        picture.clear ({0, 0, size / 2, size}, juce::Colours::white);
        ImportImageData options;
        options.File = juce::File (folder.file ("picture.png"));
        juce::FileOutputStream stream (options.File);
        juce::PNGImageFormat().writeImageToStream (picture, stream);
        // Switched off so that the preview differs from the file only by what a test asks for.
        options.Quantize = options.Despeckle = false;
        return options;
    }
    static bool IsPreviewOver() { return juce::Component::getCurrentlyModalComponent() == nullptr; }
    static juce::Colour Left (const Comp_DlgImportImage& dialog) { return dialog.GetShown().getPixelAt (0, 0); }
    static juce::Colour Right (const Comp_DlgImportImage& dialog)
    {
        return dialog.GetShown().getPixelAt (dialog.GetShown().getWidth() - 1, 0);
    }
};
}

TEST_F (ImportImageDialogTest, EachPreviewBeginsWithThePictureOfTheFile)
{
    auto options = Write (40);
    options.Invert = true;
    Comp_DlgImportImage dialog (options);
    EXPECT_EQ (Left (dialog), juce::Colours::white);
    // The second round is the one that matters: inverting the result of the first would bring the
    // white left side back.
    for (int i = 0; i < 2; ++i)
    {
        dialog.OnButton (&dialog.previewButton);
        EXPECT_FALSE (IsPreviewOver());
        ASSERT_TRUE (Until (IsPreviewOver));
        EXPECT_EQ (Left (dialog), juce::Colours::black);
        EXPECT_EQ (Right (dialog), juce::Colours::white);
    }
    dialog.OnButton (&dialog.sourceButton);
    EXPECT_EQ (Left (dialog), juce::Colours::white);
}

TEST_F (ImportImageDialogTest, ACancelledPreviewIsBlack)
{
    auto options = Write (3000);
    options.EdgeDetection = 2; // the centre line of half a picture takes its time
    Comp_DlgImportImage dialog (options);
    dialog.OnButton (&dialog.previewButton);
    // Ends the modal state while the preview is still at work. The file is white on the left, so
    // black there can't be the source picture left standing.
    juce::Component::getCurrentlyModalComponent()->exitModalState (0);
    ASSERT_TRUE (Until ([&] { return Left (dialog) == juce::Colours::black; }));

    // The dialog may go while there is one.
    auto other = std::make_unique<Comp_DlgImportImage> (options);
    other->OnButton (&other->previewButton);
    other = nullptr;
    EXPECT_TRUE (Until (IsPreviewOver));
}

TEST_F (ImportImageDialogTest, WithoutAPictureNothingCanBeChosen)
{
    ImportImageData options;
    options.File = juce::File (folder.write ("broken.png", "no picture"));
    Comp_DlgImportImage dialog (options);
    EXPECT_FALSE (dialog.previewButton.isEnabled());
    for (auto* child : dialog.getChildren())
        if (dynamic_cast<MyRadioButton*> (child) != nullptr || dynamic_cast<MySlider*> (child) != nullptr)
            EXPECT_FALSE (child->isEnabled());
    EXPECT_TRUE (dialog.okButton.isEnabled());
}
