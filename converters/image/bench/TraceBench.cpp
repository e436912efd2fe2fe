/*
 * Measures how long tracing takes, step by step, for a drawing, for noise and for a photo with and
 * without dithering. The pictures are computed, not loaded, and reach the measuring function
 * before its timed loop begins. That function listens to the progress reports and books the time
 * between two of them under the step that was named last.
 */
#include "converters/image/TracePicture.h"
#include "imaging/tests/Pictures.h"

#include <benchmark/benchmark.h>
#include <chrono>

namespace
{
// A drawing of many strokes, as a scanner gives it
ImgMath::ImageCls makeDrawing (int size)
{
    // The fixed seed gives the same strokes and specks in every run, so that times can be
    // compared.
    juce::Random random (1);
    auto picture = toBuffer (drawn (size, size,
                                    [&] (juce::Graphics& g)
                                    {
                                        const float s = float (size);
                                        for (int i = 0; i < 200; ++i)
                                            g.drawEllipse (random.nextFloat() * s, random.nextFloat() * s, s / 8, s / 10, 8);
                                    }));
    // One speck for every 100 pixels: 160000 for a size of 4000. Some may fall on the same pixel.
    for (int i = 0; i < size * size / 100; ++i)
        picture.SetPixel (random.nextInt (size), random.nextInt (size), {});
    return picture;
}

ImgMath::ImageCls makePhoto (int size)
{
    ImgMath::ImageCls picture (size, size, 3);
    juce::Random random (1);
    // Each channel is a slope up to 199 plus noise up to 49, so the sum of at most 248 fits into a
    // byte.
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            picture.SetPixel (x, y,
                              {uint8_t (x * 200 / size + random.nextInt (50)), uint8_t (y * 200 / size + random.nextInt (50)),
                               uint8_t ((x + y) * 100 / size + random.nextInt (50))});
    return picture;
}

void trace (benchmark::State& state, const ImgMath::ImageCls& picture, ImportImageData options, int edgeDetection)
{
    using Clock = std::chrono::steady_clock;
    options.EdgeDetection = edgeDetection;
    for (auto _ : state)
    {
        // Tracing changes the picture, so each pass needs a fresh copy. Copying counts in the
        // total time but not in the counters of the steps.
        auto work = picture;
        std::vector<ImgMath::SplineListCls> splines;
        auto last = Clock::now();
        std::string current;
        tracePicture (work, options, splines,
                      [&] (const char* step, double)
                      {
                          const auto now = Clock::now();
                          // The first report has no step before it to be charged.
                          if (! current.empty())
                              state.counters[current] += std::chrono::duration<double> (now - last).count();
                          last = now;
                          current = step;
                          return true;
                      });
        // No report follows the last step, so its remaining time is added here.
        state.counters[current] += std::chrono::duration<double> (Clock::now() - last).count();
        state.counters["outlines"] = double (splines.size());
    }
}

ImportImageData raw()
{
    ImportImageData options;
    options.Quantize = options.Despeckle = false;
    return options;
}
ImportImageData dithered()
{
    auto options = raw();
    options.Dither = 2;
    options.DitherColors = 2;
    return options;
}
}

// With one iteration the counters are the times of a single trace; more would add up in them.
BENCHMARK_CAPTURE (trace, drawing_outlines, makeDrawing (4000), {}, 1)->Unit (benchmark::kSecond)->Iterations (1);
BENCHMARK_CAPTURE (trace, drawing_centre_lines, makeDrawing (4000), {}, 2)->Unit (benchmark::kSecond)->Iterations (1);
BENCHMARK_CAPTURE (trace, noise_despeckled, noise (1000, 1000), {}, 1)->Unit (benchmark::kSecond)->Iterations (1);
BENCHMARK_CAPTURE (trace, noise_outlines, noise (1000, 1000), raw(), 1)->Unit (benchmark::kSecond)->Iterations (1);
BENCHMARK_CAPTURE (trace, noise_centre_lines, noise (1000, 1000), raw(), 2)->Unit (benchmark::kSecond)->Iterations (1);
BENCHMARK_CAPTURE (trace, halftone_outlines, makePhoto (1000), dithered(), 1)->Unit (benchmark::kSecond)->Iterations (1);
BENCHMARK_CAPTURE (trace, photo_outlines, makePhoto (1000), raw(), 1)->Unit (benchmark::kSecond)->Iterations (1);
BENCHMARK_CAPTURE (trace, photo_centre_lines, makePhoto (1000), raw(), 2)->Unit (benchmark::kSecond)->Iterations (1);
