/*
 * Lets the operator try image options and see the result before anything is converted. The panel
 * loads the picture once into `source`, and its fields write straight into `options`. A preview
 * hands copies of both to a background thread, whose window reports progress and can cancel it.
 * When that thread ends, a callback on the message thread takes the worker over, draws its picture
 * into `shown` and lets the worker go. `source` stays untouched, so each preview starts from the
 * original.
 */
#include "ui/dialogs/ImportImageDialog.h"

#include "app/commands/StartConversion.h"
#include "app/core/Language.h"
#include "converters/image/Image2GCode.h"
#include "converters/image/TracePicture.h"
#include "settings/Settings.h"

ImportImageGen::ImportImageGen (const ImgMath::ImageCls& source, const ImportImageData& chosen, std::function<void()> done)
    : juce::ThreadWithProgressWindow ("Please wait", true, true, -1), picture (source), options (chosen),
      whenDone (std::move (done))
{
    auto& window = *getAlertWindow();
    window.setColour (juce::AlertWindow::backgroundColourId, juce::Colour (Settings().uiColorBack));
    window.setColour (juce::AlertWindow::textColourId, juce::Colour (Settings().uiColorText));
    window.setColour (juce::AlertWindow::outlineColourId, juce::Colour (Settings().uiColorOutline));
}

void ImportImageGen::run()
{
    std::vector<ImgMath::SplineListCls> splines;
    const char* current = nullptr;
    // The tracer calls this as it goes. Steps are compared by pointer, so the message is set again
    // only when a different string arrives, while the bar moves with every call. Returning false
    // asks the tracer to stop after a cancel.
    const auto report = [&] (const char* step, double done)
    {
        if (step != current)
            setStatusMessage (current = step);
        setProgress (done);
        return ! threadShouldExit();
    };
    // An empty picture is how failure travels: GetPicture() then hands out one that is not valid,
    // and the preview goes black.
    if (! tracePicture (picture, options, splines, report))
        picture.Clear();
}

void ImportImageGen::threadComplete (bool cancelled)
{
    // Tracing may still have finished between the cancel and the end of the thread, so the picture
    // is cleared here too.
    if (cancelled)
        picture.Clear();
    // The callback of the preview destroys this object, and `whenDone` with it. Calling the member
    // directly would destroy the function while it runs; the local copy outlives both. No member
    // may be touched after the call.
    const auto done = whenDone; // this goes meanwhile
    done();
}

Comp_DlgImportImage::Comp_DlgImportImage (const ImportImageData& remembered)
    : OptionsPanel ("ImportImage", "Image", 775, 620), options (remembered), sourceButton ("Source"), previewButton ("Preview")
{
    constexpr int x = 100, beside = x + 24, height = 22, row = height + 8;
    const auto hasPicture = [this] { return source.IsValid(); };
    const auto caption = [] (const char* text) { return Translate (text) + ":"; };
    // Binds a whole-number option to a number field, which works in doubles: an entry of 7.6 is
    // stored as 8. The setter refers to the option itself, so `value` has to be a member of
    // `options`, not a local.
    const auto addCount = [&] (juce::Rectangle<int> place, int& value, double minimum, double maximum, double preset)
    {
        AddNumber (
            place, {}, value, [&value] (double entered) { value = juce::roundToInt (entered); },
            {minimum, maximum, 1, 0, 0, preset}, hasPicture);
    };
    // This comes before the buttons are set up, because they ask only once whether there is a
    // picture. The other fields ask again at each Update().
    source.LoadFromFile (options.File.getFullPathName());

    int y = 8;
    AddBox ({x, y, 90, height}, caption ("Grayscale"), {}, options.Grayscale, hasPicture);
    AddBox ({x + 100, y, 90, height}, caption ("Invert"), {}, options.Invert, hasPicture);
    y += row;
    // Combo box ids start at 1, since 0 means that nothing is selected, while the option counts
    // from 0. Dither 2 is therefore shown as id 3, Floyd-Steinberg.
    AddChoice (
        {x, y, 140, height}, caption ("Dither"),
        {{1, "None"},
         {2, "Generic"},
         {3, "Floyd-Steinberg"},
         {4, "Jarvis-Judice-Ninke"},
         {5, "Stucki"},
         {6, "Atkinson"},
         {7, "Burkes"},
         {8, "Sierra"},
         {9, "Sierra Two-Row"},
         {10, "Sierra Lite"}},
        options.Dither + 1, [this] (int id) { options.Dither = id - 1; }, hasPicture);
    addCount ({x + 150, y, 90, height}, options.DitherColors, 2, 32, 4);
    y += row;
    AddBox ({x, y, 24, height}, caption ("Back Color"), {}, options.BackgroundColorUse, hasPicture);
    AddColour ({beside, y, 140, height}, options.BackgroundColor, hasPicture);
    y += row;
    AddBox ({x, y, 24, height}, caption ("Quantize"), {}, options.Quantize, hasPicture);
    addCount ({beside, y, 90, height}, options.QuantizeColors, 2, 256, 2);
    y += row;
    AddBox ({x, y, 24, height}, caption ("Despeckle"), {}, options.Despeckle, hasPicture);
    addCount ({beside, y, 90, height}, options.DespeckleLevel, 0, 20, 8);
    AddNumber ({beside + 100, y, 110, height}, {}, options.DespeckleTightness, {0, 8, 0.001, 0, 0, 2}, hasPicture);
    y += row + 12;

    const std::tuple<const char*, int, int> detections[] = {
        {"None", x, 70}, {"Outline", x + 70, 70}, {"Centerline", x + 140, 90}};
    for (int i = 0; i < 3; ++i)
    {
        const auto [text, left, width] = detections[i];
        // Three separate boxes act as one group. A click stores the index and ignores the new
        // state, then Update() sets all three again: clicking Outline stores 1 and turns the
        // others off, and clicking it once more leaves it on.
        AddBox (
            {left, y, width, height}, i == 0 ? caption ("Edge Detection") : juce::String(), text,
            [this, i] { return options.EdgeDetection == i; }, [this, i] (bool) { options.EdgeDetection = i; }, hasPicture);
    }

    for (auto* button : {&sourceButton, &previewButton})
    {
        button->setWantsKeyboardFocus (false);
        button->setMouseClickGrabsKeyboardFocus (false);
        button->setEnabled (source.IsValid());
        button->addListener (this);
        addAndMakeVisible (button);
    }
    addAndMakeVisible (preview);
    addAndMakeVisible (line);
    addAndMakeVisible (border);
    if (source.IsValid())
    {
        shown = juce::Image (juce::Image::RGB, source.GetWidth(), source.GetHeight(), true);
        Show (source);
    }
    // Boxes get their first state here, not when they are added. The layout must follow as well,
    // since the base constructor set the size before there were rows and could not reach this
    // class's ResizedContent().
    Update();
    resized();
}

// `shown` must already have been created, which happens only for a valid source; without one both
// buttons are disabled.
void Comp_DlgImportImage::Show (const ImgMath::ImageCls& picture)
{
    {
        // The inner block ends the write access to the pixels before the preview gets the image.
        juce::Image::BitmapData bitmap (shown, juce::Image::BitmapData::writeOnly);
        if (picture.CopyToBitmap (bitmap) == 0)
            shown.clear (shown.getBounds());
    }
    preview.SetImage (shown);
    resized();
    preview.repaint();
}

void Comp_DlgImportImage::OnButton (juce::Button* button)
{
    if (button == &sourceButton)
        Show (source);
    if (button != &previewButton)
        return;
    generator = std::make_unique<ImportImageGen> (source, options,
                                                  [this]
                                                  {
                                                      // Moving the worker into a local keeps its picture
                                                      // alive while it is drawn, leaves `generator` empty
                                                      // and destroys the worker when the callback returns.
                                                      const auto finished = std::move (generator);
                                                      Show (finished->GetPicture());
                                                  });
    generator->launchThread();
}

void Comp_DlgImportImage::ResizedContent (juce::Rectangle<int> area)
{
    OptionsPanel::ResizedContent (area);
    // These 30 pixels are the heading and the gap below it in the base layout, so the line begins
    // where the rows are measured from.
    area.removeFromTop (30);
    line.setBounds (area.removeFromTop (8));
    border.setBounds (area.getX() + 345, area.getY(), 8, area.getHeight() - 10);

    constexpr int left = 355, largest = 2520;
    int width = 175, height = 175;
    if (source.IsValid())
    {
        const int64_t w = source.GetWidth(), h = source.GetHeight();
        // The picture keeps its proportions and is not enlarged. With an area of 745 by 500, one
        // of 3000 by 4000 first gets width 390 and height 520; that exceeds 460, so it becomes 345
        // by 460. The products are computed in 64 bits so that large pictures do not overflow.
        width = int (std::min<int64_t> ({area.getWidth() - left, w, largest}));
        height = int (h * width / w);
        if (height > area.getHeight() - 40)
        {
            height = area.getHeight() - 40;
            width = int (w * height / h);
        }
    }
    // The two buttons span 150 pixels, so starting at width + 205 ends them at the picture's right
    // edge, 355 + width. For a picture narrower than 150 they start at its left edge instead.
    const int buttons = area.getX() + std::max (left, width + 205);
    sourceButton.setBounds (buttons, area.getY(), 70, 26);
    previewButton.setBounds (buttons + 80, area.getY(), 70, 26);
    preview.setBounds (area.getX() + left, area.getY() + 30, width, height);
    preview.image.setBoundingBox (preview.getLocalBounds().toFloat());
}
