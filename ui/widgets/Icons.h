#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// Path data is a block in the toolkit's path format. Drawables belong to the caller.

juce::Image createImageFromPathData (int size, const void* data, size_t bytes, juce::Colour colour);
juce::Image createImageFromSvgFile (int size, int margin, const juce::File& file, juce::Colour fill, juce::Colour stroke);
std::unique_ptr<juce::Drawable> createDrawableFromPathData (const void* data, size_t bytes, juce::Colour colour, float margin,
                                                            float width, float height, float xOffset, float yOffset,
                                                            float rotation);
std::unique_ptr<juce::Drawable> createDrawableFromPathDataSimple (const void* data, size_t bytes, juce::Colour colour,
                                                                  float margin, float side);
std::unique_ptr<juce::Drawable> createDrawableFromPathData32 (const void* data, size_t bytes, juce::Colour colour);

// The image of a toolbar button from image data or else a file, with a text and the mark of a menu. A negative thickness keeps
// that of the image. Paths are drawn at half their size with any scale but 1.
std::unique_ptr<juce::Drawable> createToolbarButtonImage (const juce::File& file, const void* data, size_t bytes, bool restyle,
                                                          juce::Colour colour, const juce::String& text, float margin, float size,
                                                          float thickness, float scale, float width, bool arrow);
void restyleDrawable (juce::Drawable* drawable, juce::Colour colour, float thickness, float scale);

// The program's own artwork: SVG drawings of 50 x 50 and shapes in the path format. Static.
struct IconData
{
    const void* data = nullptr;
    size_t bytes = 0;
};
IconData getCommandIcon (int commandId);         // SVG of a built-in toolbar button; null for others
IconData getPaneIcon (const juce::String& name); // SVG of any icon by its name in IconArtwork.cpp: "Refresh", "Save", "Feed", ...
// Path data: "Logo", a letter ("X"), or any icon, in a square of 36.
IconData getShape (const juce::String& name);
