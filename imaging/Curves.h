#pragma once

#include "core/Vector.h"
#include "imaging/EdgeDetection.h"

#include <optional>

namespace ImgMath
{
// The points of an outline between two corners. Both ends belong to it.
struct CurveCls
{
    std::vector<VECTOR> points; // Z is the width of the line there, where it is known
    bool cyclic = false;        // a closed outline without corners
};

struct CurveListCls
{
    std::vector<CurveCls> curves;
    bool isHole = false, isOpen = false;
};

struct SplineSegmentStruct
{
    enum Kind
    {
        Line = 1,
        Cubic = 3
    };
    VECTOR p0, p1, p2, p3; // of a line only the ends count
    Kind kind = Line;
    double deviation = 0; // mean distance from the straight line, in pixels

    VECTOR GetPoint (double position) const; // 0 to 1, along the cubic
    // Appends points about a step apart, the end among them; those inside a cubic have no Z. Without a step there are a few.
    void Sample (std::vector<VECTOR>& points, double step) const;
};

struct SplineListCls
{
    std::vector<SplineSegmentStruct> segments; // each begins where the one before ends
    bool isHole = false, isOpen = false;
};

// The way of every dark pixel to the nearest white one, in pixels: half the width of a drawn line in its middle.
class DistanceMapCls
{
public:
    bool Build (const ImageCls& image, ProgressCls& progress); // false: stopped

    bool IsEmpty() const { return distances.empty(); }
    double GetLargestAround (const VECTOR& point) const; // in outline coordinates

private:
    int width = 0, height = 0;
    Pixels<double> distances;
};

// Cuts outlines at their corners; two that are neighbours may count as one. False: stopped.
bool splitOutlines (std::vector<OutlineCls> outlines, std::vector<CurveListCls>& curves, ProgressCls& progress,
                    bool mergeAdjacent = false);

// Replaces the curves by a few lines and cubics that stay within two pixels. An outline that has none is left out. False:
// stopped.
bool fitCurves (std::vector<CurveListCls> curves, const DistanceMapCls& widths, std::vector<SplineListCls>& splines,
                ProgressCls& progress);
}
