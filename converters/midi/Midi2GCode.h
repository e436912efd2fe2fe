#pragma once

#include "converters/Converter.h"

// Plays a MIDI file: the program's expressions send the notes and wait between them.
class Midi2GCode : public ImportConverter
{
public:
    using ImportConverter::ImportConverter;

private:
    bool Convert() override;
};
