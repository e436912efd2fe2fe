#pragma once

#include "imaging/Image.h"

#include <functional>

namespace ImgMath
{
// How a long step tells what it has done, and hears whether to go on.
class ProgressCls
{
public:
    // Told the part done, 0 to below 1. False: stop.
    std::function<bool (double)> callback;

    bool Report (double fraction) // for every row or outline; asks when there is something to tell
    {
        constexpr double least = 0.001;
        last = fraction;
        return std::abs (last - told) < least ? ! stopped : Ask();
    }
    // For every pixel or point of what can be long; asks now and then.
    bool GoOn() { return (++steps & 0x3fff) != 0 ? ! stopped : Ask(); }

private:
    bool Ask()
    {
        told = last;
        stopped = stopped || (callback && ! callback (told));
        return ! stopped;
    }

    double last = 0, told = -1;
    uint32_t steps = 0;
    bool stopped = false;
};

// A filter makes the destination out of the source, which has the same size. False: it hasn't, or the filter was stopped
// half-way. The two may be the same picture.
class ImgProcessCls
{
public:
    virtual ~ImgProcessCls() = default;
    virtual bool Process (const ImageCls& source, ImageCls& destination) = 0;

    ProgressCls progress;
};

class ImgProcessNegative : public ImgProcessCls
{
public:
    bool Process (const ImageCls& source, ImageCls& destination) override;
};

// Grey in every channel that the destination has.
class ImgProcessGray : public ImgProcessCls
{
public:
    bool Process (const ImageCls& source, ImageCls& destination) override;
};

// Gives small areas of one colour the most similar colour beside them.
class ImgProcessDespeckle : public ImgProcessCls
{
public:
    bool Process (const ImageCls& source, ImageCls& destination) override;

    double tightness = 0; // 0 to 8; the larger, the more similar that colour must be
    int level = 0;        // 0 to 20; areas below 2 ^ (level - 1) pixels
};

// Reduces a picture to a few grey levels, or to the colours of a palette.
class ImgProcessDither : public ImgProcessCls
{
public:
    enum Kind
    {
        Generic = 1, // the nearest level; all others spread what it misses over the pixels to come
        FloydSteinberg,
        JarvisJudiceNinke,
        Stucki,
        Atkinson,
        Burkes,
        Sierra,
        SierraTwoRow,
        SierraLite
    };
    explicit ImgProcessDither (int ditherKind) : kind (ditherKind) {}

    void SetGrayLevels (int count);
    void SetColourCube(); // six levels a channel, 216 colours
    RGB GetNearest (const RGB& colour) const;
    bool Process (const ImageCls& source, ImageCls& destination) override;

    std::vector<RGB> palette; // the first one counts of those that are equally near; black without any

private:
    const int kind;
};

// Reduces a picture to a few of its colours.
class ImgProcessQuantize : public ImgProcessCls
{
public:
    bool Process (const ImageCls& source, ImageCls& destination) override;

    // The steps that make the palette, for one of several pictures. Counting may be stopped: false.
    void ClearHistogram();
    bool CountColours (const ImageCls& image);
    void BuildPalette();

    int colors = 2; // 1 to 256
    bool useBackColor = false;
    RGB backColor{255, 255, 255}; // stays as it is

    std::vector<RGB> palette; // what the last run has made

private:
    Pixels<uint32_t> histogram; // empty: nothing counted
};
}
