/*
 * Turns path data, pictures and SVG files into images and drawables, and recolours them. Path data
 * is loaded and then scaled or centred in a box. A file is tried as a picture first and then as
 * XML, which is stripped, measured and only then given to the toolkit's SVG reader. A toolbar
 * button is stacked from an invisible frame, the image, the text and the arrow of a menu, in this
 * order. Where there is nothing to draw, the public functions return a blank image or composite
 * instead of null.
 */
#include "ui/widgets/Icons.h"

#include "core/Xml.h"
#include "imaging/PictureFile.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
juce::Path loadPath (const void* data, size_t bytes)
{
    juce::Path path;
    path.loadPathFromData (data, bytes);
    return path;
}

// Invisible: it only makes the drawable as large as the box and its margin.
void addFrame (juce::DrawableComposite& drawable, float margin, float width, float height)
{
    // The composite deletes its children, so plain new is right here and below.
    auto* frame = new juce::DrawableRectangle();
    // Given by three corners: top left, top right and bottom left. A box of 32 with a margin of 4
    // reaches from -4 to 36 and makes the drawable 40 wide.
    frame->setRectangle (juce::Parallelogram<float> ({-margin, -margin}, {width + margin, -margin}, {-margin, height + margin}));
    frame->setFill (juce::Colours::transparentBlack);
    frame->setStrokeFill (juce::Colours::transparentBlack);
    frame->setStrokeThickness (0);
    drawable.addChildComponent (frame);
}

void addMenuArrow (juce::DrawableComposite& drawable, float right, juce::Colour colour)
{
    juce::Path arrow;
    // Points downwards, 7 wide and 5 high, with its right corner at the given x. The stroke in the
    // same colour thickens it beyond these corners.
    arrow.addTriangle (right, 0, right - 3.5f, 5, right - 7, 0);
    auto* shape = new juce::DrawablePath();
    shape->setPath (arrow);
    shape->setFill (colour);
    shape->setStrokeFill (colour);
    shape->setStrokeThickness (5);
    drawable.addAndMakeVisible (shape);
}

// On a square button the height falls with the length of the whole text: "XY" gets 30, "Home" 26,
// "Reset" 22 and anything from six characters on 18. A wide button keeps 30.
float toolbarTextHeight (int length, bool wide)
{
    if (wide || length <= 3)
        return 30;
    return length == 4 ? 26 : (length == 5 ? 22 : 18);
}

// Lines break between words; a word that is still too long when it is squeezed would be cut.
juce::Font toolbarFont (const juce::String& text, bool wide, float room)
{
    const auto font = makeFontBold (toolbarTextHeight (text.length(), wide));
    float longest = 0;
    for (const auto& word : juce::StringArray::fromTokens (text, false))
        longest = std::max (longest, font.getStringWidthFloat (word));
    // The widest a word may be at full scale and still fit when squeezed, with 5 % to spare. With
    // a room of 48 and a scale factor of 0.7 that is about 65, so a word 80 wide at height 18 is
    // set at about 14.6.
    const float fitting = 0.95f * room / juce::Font::getDefaultMinimumHorizontalScaleFactor();
    return longest > fitting ? font.withHeight (font.getHeight() * fitting / longest) : font;
}

// Takes out what the toolkit's reader of drawings would follow without end, and pictures, which it reads by means of its own.
void removeTraps (juce::XmlElement& element)
{
    if (element.hasAttribute ("d")) // it steps over the end behind a command without its numbers, but not behind this one
        element.setAttribute ("d", element.getStringAttribute ("d") + " M");
    element.removeAttribute ("stroke-dasharray"); // as short as they like, and each becomes a path
    // Renamed, the property means nothing to the reader, while the rest of the style stays in
    // force.
    if (element.hasAttribute ("style"))
        element.setAttribute ("style", element.getStringAttribute ("style").replace ("dasharray", "dashes"));
    const bool clips = element.hasTagNameIgnoringNamespace ("clipPath");
    for (auto* child = element.getFirstChildElement(); child != nullptr;)
    {
        // Taken before the child may be deleted.
        auto* next = child->getNextElement();
        const auto tag = child->getTagNameWithoutNamespace();
        if (tag == "image" ||
            (clips && juce::StringArray{"g", "svg", "switch", "a"}.contains (tag))) // their shapes may be clipped, too
            element.removeChildElement (child, true);
        else
        {
            if (tag == "use")
                child->removeAttribute ("id"); // so that none names another one
            // A call cleans the attributes of its own element but judges only the children by
            // their tags, so the outermost element is never removed.
            removeTraps (*child);
        }
        child = next;
    }
}

// The toolkit breaks a curve into the more pieces the longer it is, and makes much of each for an outline.
int countPieces (const juce::Drawable& drawable, int most)
{
    // Counts the drawable itself and the pieces of its path, then its children, each with what is
    // left of the limit. So the result stops at the limit exactly, and a huge drawing costs no
    // more than that.
    constexpr float outlineTolerance = 0.15f;
    int count = 1;
    if (const auto* shape = dynamic_cast<const juce::DrawablePath*> (&drawable))
        for (juce::PathFlatteningIterator piece (shape->getPath(), {}, outlineTolerance); count < most && piece.next();)
            ++count;
    for (const auto* child : drawable.getChildren())
        if (const auto* part = dynamic_cast<const juce::Drawable*> (child); part != nullptr && count < most)
            count += countPieces (*part, most - count);
    return count;
}

// Without a tag it counts everything, the element itself included. A double, because the product
// formed in isTooLarge could overflow an int.
double countElements (const juce::XmlElement& element, const juce::String& tag = {})
{
    double count = tag.isEmpty() || element.getTagNameWithoutNamespace() == tag;
    for (const auto* child : element.getChildIterator())
        count += countElements (*child, tag);
    return count;
}

// Meant for a copy that is only measured, as it overwrites the width of every outline.
void removeOutlines (juce::XmlElement& element)
{
    element.setAttribute ("stroke-width", "0");
    for (auto* child : element.getChildIterator())
        if (! child->isTextElement())
            removeOutlines (*child);
}

// Far more than an icon has: a second's work.
bool isTooLarge (const juce::XmlElement& drawing)
{
    constexpr int mostPieces = 200000;
    // Each "use" can repeat much of the drawing, so the count is multiplied before the reader gets
    // to build anything: 1000 elements with 250 uses make 251000 and are refused, with 150 uses
    // they make 151000 and go on to the closer look.
    if (countElements (drawing) * (1 + countElements (drawing, "use")) > mostPieces)
        return true;
    // Measured without outlines, since making those is the very work to be avoided. The drawing
    // itself keeps them.
    juce::XmlElement plain (drawing);
    removeOutlines (plain);
    const auto drawable = juce::Drawable::createFromSVG (plain);
    // The count stops at the limit, so reaching it already means too large. A drawing that can't
    // be read doesn't count as such.
    return drawable != nullptr && countPieces (*drawable, mostPieces) >= mostPieces;
}

std::unique_ptr<juce::Drawable> readDrawable (const juce::File& file)
{
    // Null if the file is neither a picture nor XML, or if the drawing is too large.
    if (const auto picture = readPicture (file); picture.isValid())
        return std::make_unique<juce::DrawableImage> (picture);
    const auto drawing = readXml (file);
    if (drawing == nullptr)
        return nullptr;
    // Has to come before isTooLarge, which runs the toolkit's reader as well.
    removeTraps (*drawing);
    return isTooLarge (*drawing) ? nullptr : juce::Drawable::createFromSVG (*drawing);
}
}

juce::Image createImageFromPathData (int size, const void* data, size_t bytes, juce::Colour colour)
{
    juce::Image image (juce::Image::ARGB, size, size, true);
    if (data == nullptr || bytes == 0)
        return image;
    const auto path = loadPath (data, bytes);
    juce::Graphics g (image);
    g.setColour (colour);
    // The flip turns y into -h/2 - y, but the scaling is worked out from the bounds before it.
    // Both agree when the centre of the path lies at -h/4, as with the logo: it is about 100 high
    // around -25, and -50 - y maps it onto itself.
    g.fillPath (path, juce::AffineTransform::verticalFlip (-path.getBounds().getHeight() / 2)
                          .followedBy (path.getTransformToScaleToFit (0, 0, float (size), float (size), true,
                                                                      juce::Justification::centred)));
    return image;
}

juce::Image createImageFromSvgFile (int size, int margin, const juce::File& file, juce::Colour fill, juce::Colour stroke)
{
    juce::Image image (juce::Image::ARGB, size, size, true);
    const auto drawable = readDrawable (file);
    if (drawable == nullptr)
        return image;
    // Transparent black stands for "leave as it is". Only shapes directly below the root are
    // coloured; those in nested groups keep their own colours.
    for (auto* child : drawable->getChildren())
        if (auto* shape = dynamic_cast<juce::DrawableShape*> (child))
        {
            if (fill != juce::Colours::transparentBlack)
                shape->setFill (fill);
            if (stroke != juce::Colours::transparentBlack)
                shape->setStrokeFill (stroke);
        }
    juce::Graphics g (image);
    // The margin goes off on every side: a size of 32 with a margin of 4 leaves 24 for the
    // drawing, which keeps its proportions.
    drawable->drawWithin (g, juce::Rectangle<int> (size, size).reduced (margin).toFloat(), juce::RectanglePlacement::centred,
                          1.0f);
    return image;
}

std::unique_ptr<juce::Drawable> createDrawableFromPathData (const void* data, size_t bytes, juce::Colour colour, float margin,
                                                            float width, float height, float xOffset, float yOffset,
                                                            float rotation)
{
    auto drawable = std::make_unique<juce::DrawableComposite>();
    // Without data the composite stays empty and doesn't even get its frame, so it has no size.
    if (data == nullptr || bytes == 0)
        return drawable;
    addFrame (*drawable, margin, width, height);

    const auto path = loadPath (data, bytes);
    auto* shape = new juce::DrawablePath();
    shape->setPath (path);
    shape->setFill (colour);
    shape->setStrokeType (juce::PathStrokeType (0, juce::PathStrokeType::curved, juce::PathStrokeType::rounded));
    shape->setStrokeFill (juce::Colours::transparentBlack);
    // The path is centred but not scaled. One of 36 in a box of 32 therefore reaches 2 into the
    // margin on each side.
    const auto placement = juce::RectanglePlacement (juce::RectanglePlacement::centred | juce::RectanglePlacement::doNotResize);
    // Centred first, then turned about the middle of the box, by radians, and moved last, so that
    // the offset itself isn't turned.
    shape->setTransform (placement.getTransformToFit (path.getBounds(), {width, height})
                             .rotated (rotation, width / 2, height / 2)
                             .translated (xOffset, yOffset));
    drawable->addAndMakeVisible (shape);
    return drawable;
}

std::unique_ptr<juce::Drawable> createDrawableFromPathDataSimple (const void* data, size_t bytes, juce::Colour colour,
                                                                  float margin, float side)
{
    return createDrawableFromPathData (data, bytes, colour, margin, side, side, 0, 0, 0);
}

std::unique_ptr<juce::Drawable> createDrawableFromPathData32 (const void* data, size_t bytes, juce::Colour colour)
{
    return createDrawableFromPathDataSimple (data, bytes, colour, 4, 32);
}

std::unique_ptr<juce::Drawable> createToolbarButtonImage (const juce::File& file, const void* data, size_t bytes, bool restyle,
                                                          juce::Colour colour, const juce::String& text, float margin, float size,
                                                          float thickness, float scale, float width, bool arrow)
{
    auto drawable = std::make_unique<juce::DrawableComposite>();
    std::unique_ptr<juce::Drawable> image;
    // Image data comes before the file, which is only read if the data is missing or can't be
    // used. If both fail, the button still has its frame, text and arrow.
    if (data != nullptr && bytes != 0)
        image = juce::Drawable::createFromImageData (data, bytes);
    if (image == nullptr)
        image = readDrawable (file);

    addFrame (*drawable, margin, size, size);
    if (image != nullptr)
    {
        if (restyle)
            restyleDrawable (image.get(), colour, thickness, scale);
        // The composite takes over the image and deletes it with its other children.
        drawable->addAndMakeVisible (image.release());
    }

    // With a size of 48 and a width of 120 the text gets 110, and the arrow ends at 100. On a
    // square button both use the full 48.
    const bool wide = width > size;
    const float textWidth = wide ? width - 10 : size;
    if (text.isNotEmpty() || arrow)
    {
        auto* label = new juce::DrawableText();
        label->setText (text);
        label->setColour (colour);
        // With true the label also takes over the height and the horizontal scale of the font, not
        // just its typeface.
        label->setFont (toolbarFont (text, wide, textWidth), true);
        label->setJustification (juce::Justification::centred);
        label->setBoundingBox (juce::Parallelogram<float> ({0, 0}, {textWidth, 0}, {0, size}));
        drawable->addAndMakeVisible (label);
    }
    if (arrow)
        addMenuArrow (*drawable, textWidth - (wide ? 10.0f : 0.0f), colour);
    return drawable;
}

// Outlined shapes keep a faint fill, solid ones take the colour.
void restyleDrawable (juce::Drawable* drawable, juce::Colour colour, float thickness, float scale)
{
    // Ends the recursion for children that aren't drawables, for which the cast below gives null.
    if (drawable == nullptr)
        return;
    if (auto* shape = dynamic_cast<juce::DrawableShape*> (drawable))
    {
        // Read before the thickness is set; afterwards a solid shape with a new stroke would pass
        // for an outlined one and lose its full colour.
        const bool outlined = shape->getStrokeType().getStrokeThickness() > 0;
        if (thickness >= 0)
            shape->setStrokeThickness (thickness);
        shape->setStrokeFill (colour);
        shape->setFill (outlined ? juce::Colours::black.withAlpha (0.2f) : colour);
        if (auto* path = dynamic_cast<juce::DrawablePath*> (shape); path != nullptr && scale != 1.0f)
        {
            // Halves the path itself, so a second call with such a scale would halve it again:
            // from 50 to 25 to 12.5.
            auto half = path->getPath();
            half.applyTransform (juce::AffineTransform::scale (0.5f));
            path->setPath (half);
        }
    }
    else if (auto* label = dynamic_cast<juce::DrawableText*> (drawable))
        label->setColour (colour);

    // Goes down through all groups, so nested shapes and texts are restyled as well.
    for (auto* child : drawable->getChildren())
        restyleDrawable (dynamic_cast<juce::Drawable*> (child), colour, thickness, scale);
}
