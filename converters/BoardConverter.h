#pragma once

#include "converters/Converter.h"
#include "converters/Shapes.h"

// What the files of a circuit board have in common: they are cut in the plane, with the feeds, heights and outputs of their
// options.
template <typename Options>
class BoardConverter : public ImportConverter
{
public:
    BoardConverter (const Options& chosen, const ConverterHost& application)
        : ImportConverter (chosen.File, application), options (chosen), shapes (units)
    {
        shapes.SetOutput (&lines);
        shapes.stop = [this] { return IsAborted(); };
        auto& o = shapes.options;
        o.Mode = 0;
        o.FeedSpeed = options.FeedSpeed;
        o.PlungeSpeed = options.PlungeSpeed;
        o.SafeHeight = options.SafeHeight;
        o.StartHeight = options.StartHeight;
        o.UseToolChange = options.UseToolChange;
        o.UseToolChangeOffset = options.UseToolChangeOffset;
        o.UseSpindle = options.UseSpindle;
        o.SpindleSpeed = options.SpindleSpeed;
        o.UseFlood = options.UseFlood;
        o.UseMist = options.UseMist;
    }

protected:
    const Options options;
    Shapes shapes;
};
