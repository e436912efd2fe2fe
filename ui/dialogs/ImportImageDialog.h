#pragma once

#include "converters/ImportOptions.h"
#include "imaging/Image.h"
#include "ui/dialogs/OptionsPanel.h"

// Tries the options on a picture, behind a window that shows how far it is.
class ImportImageGen : public juce::ThreadWithProgressWindow
{
public:
    // `done` is called on the message thread, not after this has gone.
    ImportImageGen (const ImgMath::ImageCls& source, const ImportImageData& chosen, std::function<void()> done);
    ~ImportImageGen() override { stopThread (-1); }

    const ImgMath::ImageCls& GetPicture() const { return picture; } // not valid when it was cancelled

private:
    void run() override;
    void threadComplete (bool cancelled) override;

    ImgMath::ImageCls picture;
    const ImportImageData options;
    const std::function<void()> whenDone;
};

// How a picture is prepared and traced, with a preview. Without a picture there is nothing to choose.
class Comp_DlgImportImage : public OptionsPanel
{
public:
    explicit Comp_DlgImportImage (const ImportImageData& remembered);

    void OnButton (juce::Button* button) override;
    void ResizedContent (juce::Rectangle<int> area) override;

    const juce::Image& GetShown() const { return shown; }

    ImportImageData options;
    MyTextButton sourceButton, previewButton;

private:
    void Show (const ImgMath::ImageCls& picture); // black when it is not valid

    ImgMath::ImageCls source;
    juce::Image shown;
    MyImage preview;
    MySeparatorH line;
    MySeparatorV border;
    std::unique_ptr<ImportImageGen> generator;
};
