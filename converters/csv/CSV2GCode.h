#pragma once

#include "converters/Converter.h"
#include "core/Position.h"

// A point a line: numbers in the order of the axes, or after the letters of their axes. What a line doesn't name stays.
// The first point is written whole: nobody knows where the machine stands.
class CSV2GCode : public ImportConverter
{
public:
    CSV2GCode (const juce::File& file, const ConverterHost& application) : ImportConverter (file, application) {}

private:
    bool Convert() override;
    bool TakeLine (std::string_view line);
    void WriteMove();

    POSITION current = POSITION::Invalid(), written = current;
};
