/*
 * Turns the import options into a list of steps and runs them in order on the caller's picture.
 * The constructor only queues the steps; Run carries them out and passes their progress on.
 * Filters change the picture in place, so each one sees what the earlier ones left. Edge detection
 * then hands its result through the members: outlines become curves, and curves become the
 * caller's splines. The queued steps hold the address of their Tracing object, so it must stay
 * where it is until Run is over.
 */
#include "converters/image/TracePicture.h"

#include "geometry/Spline.h"

using namespace ImgMath;

namespace
{
struct Step
{
    // Only the pointer is kept, so the text must outlive the step. The names come from string
    // literals, which also holds for those in the constructor's local table.
    const char* name;
    std::function<bool (ProgressCls&)> run;
};

// Drops the top byte: 0x80FF4000 becomes 255, 64, 0.
RGB toRGB (int argb)
{
    return {uint8_t (argb >> 16), uint8_t (argb >> 8), uint8_t (argb)};
}

class Tracing
{
public:
    Tracing (ImageCls& work, const ImportImageData& chosen, std::vector<SplineListCls>& result)
        : picture (work), options (chosen), splines (result)
    {
        // In the order of ImgProcessDither::Kind
        constexpr const char* dithers[] = {"Dither Generic", "Dither FloydSteinberg", "Dither JarvisJudiceNinke",
                                           "Dither Stucki",  "Dither Atkinson",       "Dither Burkes",
                                           "Dither Sierra",  "Dither SierraTwoRow",   "Dither SierraLite"};
        if (options.Grayscale)
            AddFilter<ImgProcessGray> ("Grayscale");
        if (options.Invert)
            AddFilter<ImgProcessNegative> ("Invert");
        // The option counts from 1, the table from 0: 2 gives "Dither FloydSteinberg". Zero or a
        // number above 9 adds no step.
        if (options.Dither > 0 && options.Dither <= int (std::size (dithers)))
            AddFilter<ImgProcessDither> (dithers[options.Dither - 1], options.Dither).SetGrayLevels (options.DitherColors);
        if (options.Quantize && options.QuantizeColors > 0)
        {
            auto& filter = AddFilter<ImgProcessQuantize> ("Quantize Colors");
            filter.colors = options.QuantizeColors;
            // Has to come before the white background below, since it writes both fields.
            SetBackground (filter);
            // Only white is no line: the paper of a scan is nearly white.
            if (options.EdgeDetection == 2 && ! options.BackgroundColorUse)
            {
                filter.useBackColor = true;
                filter.backColor = {255, 255, 255};
            }
        }
        if (options.Despeckle && options.DespeckleLevel > 0)
        {
            auto& filter = AddFilter<ImgProcessDespeckle> ("Despeckle");
            filter.level = options.DespeckleLevel;
            filter.tightness = options.DespeckleTightness;
        }
        if (options.SingleChannel)
            steps.push_back ({"SingleChannel", [this] (ProgressCls&)
                              {
                                  picture.ToGray();
                                  return true;
                              }});
        if (options.EdgeDetection == 1)
            AddDetection<ImgProcessEdgeDetectionOutline> ("EdgeDetection Outline");
        else if (options.EdgeDetection == 2)
            AddDetection<ImgProcessEdgeDetectionCenter> ("EdgeDetection Center");
    }

    bool Run (const std::function<bool (const char*, double)>& report)
    {
        for (size_t i = 0; i < steps.size(); ++i)
        {
            ProgressCls progress;
            // A step's own progress is scaled to the whole list: half of the second of three steps
            // gives (1 + 0.5) / 3 = 0.5.
            progress.callback = [&] (double done) { return report (steps[i].name, (double (i) + done) / double (steps.size())); };
            if (! progress.Report (0) || ! steps[i].run (progress))
                return false;
        }
        return true;
    }

private:
    template <typename Filter, typename... Arguments>
    Filter& AddFilter (const char* name, Arguments... arguments)
    {
        // The step and this method share the filter. The reference returned therefore reaches the
        // object that will run, and the constructor can still set its fields after the step is
        // queued.
        const auto filter = std::make_shared<Filter> (arguments...);
        steps.push_back ({name, [this, filter] (ProgressCls& progress)
                          {
                              filter->progress = progress;
                              return filter->Process (picture, picture);
                          }});
        return *filter;
    }

    template <typename Filter>
    void SetBackground (Filter& filter) const
    {
        filter.useBackColor = options.BackgroundColorUse;
        filter.backColor = toRGB (options.BackgroundColor);
    }

    template <typename Detection>
    void AddDetection (const char* name)
    {
        steps.push_back ({name, [this] (ProgressCls& progress)
                          {
                              // The widths must be taken before the detection, which writes its
                              // result into the same picture.
                              if (options.EdgeDetection == 2 && options.UseWidths && ! widths.Build (picture, progress))
                                  return false;
                              Detection filter;
                              filter.progress = progress;
                              SetBackground (filter);
                              const bool done = filter.Process (picture, picture);
                              outlines = std::move (filter.outlines);
                              return done;
                          }});
        // This step and the next move their input out of the members, so a Tracing can run only
        // once.
        steps.push_back ({"EdgeDetection Split",
                          [this] (ProgressCls& progress) { return splitOutlines (std::move (outlines), curves, progress); }});
        steps.push_back ({"EdgeDetection Fit",
                          [this] (ProgressCls& progress) { return fitCurves (std::move (curves), widths, splines, progress); }});
    }

    // The picture, the options and the splines belong to the caller and must live until Run
    // returns; the detection steps read the options again while they run.
    ImageCls& picture;
    const ImportImageData& options;
    std::vector<Step> steps;
    DistanceMapCls widths;
    std::vector<OutlineCls> outlines;
    std::vector<CurveListCls> curves;
    std::vector<SplineListCls>& splines;
};
}

bool tracePicture (ImageCls& picture, const ImportImageData& options, std::vector<SplineListCls>& splines,
                   const std::function<bool (const char*, double)>& progress)
{
    return Tracing (picture, options, splines).Run (progress);
}

bool toVertices (const SplineSegmentStruct& segment, std::vector<std::unique_ptr<Kestrovan::Vertex>>& vertices)
{
    if (segment.kind == SplineSegmentStruct::Line)
    {
        // The inner points p1 and p2 play no part in a line.
        for (const auto& end : {segment.p0, segment.p3})
            vertices.push_back (std::make_unique<Kestrovan::Vertex> (end));
        return true;
    }
    Kestrovan::SplineCls spline;
    spline.degree = 3;
    // Only X and Y of the four control points are used; their Z is dropped.
    for (const auto& point : {segment.p0, segment.p1, segment.p2, segment.p3})
        *spline.AddPoint() = {point.X, point.Y, 1};
    return spline.ToVertices (spline.GetSegmentCount (4, 1, 25), vertices, 0);
}
