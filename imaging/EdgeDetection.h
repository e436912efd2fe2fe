#pragma once

#include "imaging/Filters.h"

namespace ImgMath
{
// Y counts upwards from the bottom edge of the picture.
struct PointCls
{
    int x = 0, y = 0;
};

struct OutlineCls
{
    std::vector<PointCls> points; // a closed one doesn't repeat its first point
    RGB color{};                  // of what was traced
    bool isHole = false;
    bool isOpen = false;
};

// Finds outlines, adds them to the list, and draws them into the destination.
class ImgProcessEdgeDetection : public ImgProcessCls
{
public:
    bool Process (const ImageCls& source, ImageCls& destination) override;

    bool useBackColor = false;
    RGB backColor{255, 255, 255}; // is not traced
    std::vector<OutlineCls> outlines;

protected:
    struct Pixel
    {
        int x, y; // y from the top
    };

    virtual bool FindOutlines (const ImageCls& picture) = 0; // false: stopped
    virtual int GetLowestY() const = 0;                      // of a point in the bottom row
    bool IsInside (Pixel p) const { return p.x >= 0 && p.x < width && p.y >= 0 && p.y < height; }
    size_t IndexOf (Pixel p) const { return size_t (p.y) * size_t (width) + size_t (p.x); }
    OutlineCls BeginOutline (uint32_t colour) const;

    int width = 0, height = 0;
    uint32_t background = 0;
    bool isGray = false;
};

// Thins every area of one colour to lines of one pixel and follows these; points are the middles of pixels.
class ImgProcessEdgeDetectionCenter : public ImgProcessEdgeDetection
{
private:
    bool FindOutlines (const ImageCls& picture) override;
    int GetLowestY() const override { return 0; }

    uint32_t ColourAt (Pixel p) const { return pixels[IndexOf (p)]; }
    bool Thin();
    bool IsKept (Pixel p, int pass) const;
    int GetSurroundings (Pixel p) const;
    bool TraceLines();
    int FindStart (Pixel p) const;
    bool CanStep (int direction, Pixel p) const;
    bool Follow (Pixel start, int direction, OutlineCls& line);

    Pixels<uint32_t> pixels;
    Pixels<uint8_t> traced; // for each pixel, the directions in which a line left it or from which one came
};

// Walks along the borders of every area of one colour; points are corners of pixels.
class ImgProcessEdgeDetectionOutline : public ImgProcessEdgeDetection
{
private:
    enum Mode
    {
        Outer,
        Hole
    };
    struct Side
    {
        Pixel pixel;
        int side; // 0 east, 1 north, 2 west, 3 south
    };

    bool FindOutlines (const ImageCls& picture) override;
    int GetLowestY() const override { return 1; }

    uint32_t ColourAt (Pixel p) const { return image->GetNumber (IndexOf (p)); }
    bool IsBackground (Pixel p) const { return useBackColor && ColourAt (p) == background; }
    bool IsTraced (Side s) const { return (traced[IndexOf (s.pixel)] >> s.side & 1) != 0; }
    bool AddOutline (Side from, Mode mode);
    bool Trace (Side from, Mode mode);
    bool FindNext (Side& s, Mode mode) const;

    const ImageCls* image = nullptr; // while it is searched
    std::vector<PointCls> border;    // the last that was traced
    Pixels<uint8_t> traced;          // for each pixel, the sides that were traced as a border of its own area
};
}
