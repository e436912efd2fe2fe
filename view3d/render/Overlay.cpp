/*
 * Draws a row of axis gauges over the 3D view as one textured quad. Draw lays the gauges out from
 * the settings and the machine position; only when the resulting Picture differs from the one last
 * uploaded, or no texture exists, does it paint a new image and send it to GL. The letters are
 * laid out once in the constructor, so painting on the GL thread needs no font work. Release
 * forgets texture and Picture together, so a later Draw builds both again.
 */
#include "view3d/render/Overlay.h"

#include "core/Axis.h"
#include "settings/Settings.h"
#include "view3d/shapes/Buffers.h"

using namespace juce::gl;

namespace
{
// In view units, before scaling. Nine gauges fit: the first starts at 5 and each takes 10 + 3, so
// 5 + 9 * 13 = 122.
constexpr int imageWidth = 122;

// With barHeight this keeps the bar's bottom 3 above the view's edge: a height of 400 gives top 13
// and height 384, ending at 397. Below 16 the bar's height is 0, not negative.
int barTop (int viewHeight)
{
    return viewHeight - 6 > 9 ? 13 : viewHeight - 3;
}
int barHeight (int viewHeight)
{
    return viewHeight - 6 > 9 ? viewHeight - 16 : 0;
}

// With limits -100 and 100, position 50 and view height 400, the mark is 150 / 200 * 384 = 288
// above the bottom, at 397 - 288 = 109. A position beyond the limits is not clamped.
float markOf (const SettingsStruct& s, int axis, double position, int viewHeight)
{
    auto low = static_cast<float> (s.motorLimitNeg[axis]), high = static_cast<float> (s.motorLimitPos[axis]);
    // Negated so that NaN limits take the fallback too; equal limits would divide by zero.
    if (! (low < high))
    {
        low = -100;
        high = 100;
    }
    const auto height = static_cast<float> (barHeight (viewHeight));
    const float above = (static_cast<float> (position) - low) / (high - low) * height;
    // NaN never equals itself, so such a mark would make the Picture differ at each Draw and
    // upload every time.
    return std::isfinite (above) ? static_cast<float> (barTop (viewHeight)) + height - above : 0.0f;
}
}

GaugesCls::GaugesCls()
{
    const juce::Font font (juce::Font::getDefaultMonospacedFontName(), 12, juce::Font::plain);
    for (int i = 0; i < axisCount; ++i)
    {
        auto& letter = axisGlyphs[static_cast<size_t> (i)];
        letter.addCurtailedLineOfText (font, juce::String::charToString (static_cast<juce::juce_wchar> (axisLetterFromIndex (i))),
                                       0, 0, 10, false);
        letter.justifyGlyphs (0, letter.getNumGlyphs(), 0, 0, 10, 10, juce::Justification::centredTop);
    }
}

GaugesCls::Picture GaugesCls::LayOut (const SettingsStruct& s, const POSITION& machinePosition, int viewHeight)
{
    constexpr int gap = 3, gaugeWidth = 10;
    Picture picture;
    picture.height = viewHeight;
    picture.colour = s.ui3DColorGauges;
    int x = 5;
    for (int i = 0; i < axisCount; ++i)
    {
        const int axis = s.uiPositionAxisOrder[i];
        // Bit i is a place in the display order, not an axis number. Skipped places leave no hole:
        // with bits 0 and 2 set, the gauges start at 5 and 18.
        if ((s.displayGauges >> i & 1) == 0 || axis < 0 || axis >= axisCount)
            continue;
        picture.gauges.push_back ({axis, x, gaugeWidth, markOf (s, axis, machinePosition.values[axis], viewHeight)});
        x += gaugeWidth + gap;
    }
    return picture;
}

juce::Image GaugesCls::Paint (const Picture& picture) const
{
    const auto scaled = [&] (int size) { return std::max (1, juce::roundToInt (static_cast<float> (size) * picture.scale)); };
    juce::Image image (juce::Image::ARGB, scaled (imageWidth), scaled (picture.height), true, juce::SoftwareImageType());
    juce::Graphics g (image);
    g.addTransform (juce::AffineTransform::scale (picture.scale));

    const juce::Colour base (picture.colour), frame = base.darker (0.5f), fill = base.darker (0.8f).withAlpha (0.5f);
    const int top = barTop (picture.height), height = barHeight (picture.height);
    for (const auto& gauge : picture.gauges)
    {
        g.setColour (frame);
        axisGlyphs[static_cast<size_t> (gauge.axis)].draw (g,
                                                           juce::AffineTransform::translation (static_cast<float> (gauge.x), 3));
        g.drawRect (gauge.x, top, gauge.width, height);
        g.setColour (fill);
        g.fillRect (gauge.x + 1, top + 1, std::max (0, gauge.width - 2), std::max (0, height - 2));
        g.setColour (base);
        g.fillRect (gauge.x, static_cast<int> (gauge.mark - 1), gauge.width, 2);
    }
    return image;
}

void GaugesCls::Upload (const juce::Image& image)
{
    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::readOnly);
    if (texture == 0)
        glGenTextures (1, &texture);
    glBindTexture (GL_TEXTURE_2D, texture);
    // No mipmaps are uploaded, and with GL's default minifying filter the texture would be
    // incomplete without them.
    glTexParameteri (GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri (GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glPixelStorei (GL_UNPACK_ALIGNMENT, 4);
    // GL wants the row length in pixels, while the stride is in bytes and may include padding. It
    // is reset below, as it would also apply to later uploads.
    glPixelStorei (GL_UNPACK_ROW_LENGTH, pixels.lineStride / pixels.pixelStride);
    glTexImage2D (GL_TEXTURE_2D, 0, GL_RGBA, pixels.width, pixels.height, 0, GL_BGRA, GL_UNSIGNED_BYTE, pixels.data);
    glPixelStorei (GL_UNPACK_ROW_LENGTH, 0);
}

void GaugesCls::Release()
{
    if (texture != 0)
        glDeleteTextures (1, &texture);
    texture = 0;
    shown = {};
}

void GaugesCls::Draw (const SettingsStruct& settings, const POSITION& machinePosition, int viewWidth, int viewHeight, float scale)
{
    auto picture = LayOut (settings, machinePosition, viewHeight);
    // Must precede the comparison, since a new scale changes the image's pixel size.
    picture.scale = scale;
    if (texture == 0 || ! (picture == shown))
    {
        Upload (Paint (picture));
        shown = picture;
    }

    glMatrixMode (GL_PROJECTION);
    glLoadIdentity();
    // Y grows downwards, so the image's first row lands on top without flipping. Both matrices are
    // overwritten, not pushed; later drawing has to load its own.
    glOrtho (0, viewWidth, viewHeight, 0, -1, 1);
    glMatrixMode (GL_MODELVIEW);
    glLoadIdentity();
    glSwitchOff ({GL_DEPTH_TEST, GL_LIGHTING, GL_CULL_FACE, GL_MULTISAMPLE});
    glPolygonMode (GL_FRONT_AND_BACK, GL_FILL);
    glBlendFunc (GL_ONE, GL_ONE_MINUS_SRC_ALPHA); // the image's colours hold their alpha already
    glEnable (GL_TEXTURE_2D);
    glBindTexture (GL_TEXTURE_2D, texture);
    glColor4f (1, 1, 1, 1);
    glBegin (GL_QUADS);
    constexpr int corners[][2] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    for (const auto& corner : corners)
    {
        glTexCoord2i (corner[0], corner[1]);
        glVertex2i (corner[0] * imageWidth, corner[1] * viewHeight);
    }
    glEnd();
    glBindTexture (GL_TEXTURE_2D, 0);
    glDisable (GL_TEXTURE_2D);
    glBlendFunc (GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
}
