#pragma once

#include "core/Position.h"

#include <juce_opengl/juce_opengl.h>

struct SettingsStruct;

/** Upright gauges at the left edge: where each axis stands between its motor limits. */
class GaugesCls
{
public:
    GaugesCls(); // on the message thread, to which the fonts belong

    // GL thread

    /** Size of the view in its own pixels. */
    void Draw (const SettingsStruct& settings, const POSITION& machinePosition, int viewWidth, int viewHeight, float scale);
    void Release();

private:
    struct Gauge
    {
        int axis, x, width;
        float mark;
        bool operator== (const Gauge& g) const { return axis == g.axis && x == g.x && width == g.width && mark == g.mark; }
    };
    struct Picture
    {
        std::vector<Gauge> gauges;
        int height = 0;
        float scale = 0;
        uint32_t colour = 0;
        bool operator== (const Picture& p) const
        {
            return gauges == p.gauges && height == p.height && scale == p.scale && colour == p.colour;
        }
    };

    static Picture LayOut (const SettingsStruct& settings, const POSITION& machinePosition, int viewHeight);
    juce::Image Paint (const Picture& picture) const;
    void Upload (const juce::Image& image);

    std::array<juce::GlyphArrangement, axisCount> axisGlyphs;
    Picture shown; // what the texture holds
    GLuint texture = 0;
};
