/*
 * Loads the picture, has it traced into splines and writes each spline as a rapid move to its
 * start followed by a G01 or G05 for each segment. A failed load, a stopped trace or an abort ends
 * the conversion with false.
 */
#include "converters/image/Image2GCode.h"

#include "converters/image/TracePicture.h"
#include "core/NumberText.h"
#include "interpreter/read/LineList.h"

namespace
{
// Takes one letter for each value, so there must be at least as many letters as values.
std::string words (const char* letters, std::initializer_list<double> values)
{
    std::string text;
    for (const double value : values)
        text += std::string (" ") + *letters++ + formatFixed (value, 6, false);
    return text;
}
}

bool Image2GCode::Convert()
{
    ImgMath::ImageCls picture;
    std::vector<ImgMath::SplineListCls> splines;
    if (picture.LoadFromFile (source.getFullPathName()) == 0 ||
        ! tracePicture (picture, options, splines, [this] (const char*, double done) { return Progress (done); }))
        return false;

    lines.AddLine ("%");
    for (const auto& spline : splines)
    {
        if (IsAborted())
            return false;
        const auto& start = spline.segments.front().p0;
        lines.AddLine ("G00" + words ("XY", {start.X, start.Y}));
        for (const auto& s : spline.segments)
        {
            const VECTOR first = s.p1 - s.p0, second = s.p2 - s.p3;
            lines.AddLine (s.kind == ImgMath::SplineSegmentStruct::Line
                               ? "G01" + words ("XY", {s.p3.X, s.p3.Y})
                               : "G05" + words ("XYIJPQ", {s.p3.X, s.p3.Y, first.X, first.Y, second.X, second.Y}));
        }
    }
    lines.AddLine ("%");
    return true;
}
