#pragma once

#include "converters/Converter.h"
#include "converters/ImportOptions.h"

// Follows the lines of a picture, one unit for a pixel. The program moves in the plane only, at the height where the tool stands.
class Image2GCode : public ImportConverter
{
public:
    Image2GCode (const ImportImageData& chosen, const ConverterHost& application)
        : ImportConverter (chosen.File, application), options (chosen)
    {
    }

private:
    bool Convert() override;

    const ImportImageData options;
};
