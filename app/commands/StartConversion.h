#pragma once

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "converters/Converter.h"

// Starts the converter of a format with its options, or with a file where it has none.
template <typename Format, typename Options>
bool startConversion (const Options& options, Kestrovan::ThreadHandler* handler, Kestrovan::SignalCallback* signal)
{
    const ConverterHost application{*Globals().program, Globals().GetInterpServices()};
    return startConverter (std::make_unique<Format> (options, application), handler, signal);
}

template <typename Format, typename Options>
bool startImport (const Options& options)
{
    return Globals().commands->ImportProgram ([&options] (auto* handler, auto* signal)
                                              { return startConversion<Format> (options, handler, signal); });
}

template <typename Format, typename Options>
bool startExport (const Options& options)
{
    return Globals().commands->ExportProgram (options.File, [&options] (auto* handler, auto* signal)
                                              { return startConversion<Format> (options, handler, signal); });
}
