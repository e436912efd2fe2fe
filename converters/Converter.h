#pragma once

#include "core/ThreadHandler.h"

#include <juce_core/juce_core.h>
#include <memory>
#include <string_view>

namespace Interpreter
{
class ErrorListCls;
class InterpServices;
class LineListCls;
class ProgramCls;
} // namespace Interpreter

// The application around a converter; outlives it.
struct ConverterHost
{
    Interpreter::ProgramCls& program;      // imports write its lines, exports read them
    Interpreter::InterpServices& services; // the settings, and what an interpreter needs
};

// One conversion: made on the message thread from its options, run once on a worker of its own, gone after that. The options are
// copied. The folder's formats:
//
//   Dxf2GCode      (ImportCADData, ConverterHost)      dxf/Dxf2GCode.h
//   HPGL2GCode     (ImportCADData, ConverterHost)      hpgl/HPGL2GCode.h
//   SVG2GCode      (ImportCADData, ConverterHost)      svg/SVG2GCode.h
//   Gerber2GCode   (ImportGerberData, ConverterHost)   gerber/Gerber2GCode.h
//   NCDrill2GCode  (ImportNCDrillData, ConverterHost)  excellon/NCDrill2GCode.h
//   CSV2GCode      (juce::File, ConverterHost)         csv/CSV2GCode.h
//   Midi2GCode     (juce::File, ConverterHost)         midi/Midi2GCode.h
//   Image2GCode    (ImportImageData, ConverterHost)    image/Image2GCode.h
//   GCode2CSV      (ExportCSVData, ConverterHost)      export/GCode2CSV.h
//   GCode2Dxf      (ExportDXFData, ConverterHost)      export/GCode2Dxf.h
class Converter
{
public:
    enum Result
    {
        Done = 0,
        Failed = 1,
        Aborted = 2
    };

    virtual ~Converter() = default;

    // The whole job on the calling thread. Without a handler it shows no progress and can't be aborted.
    virtual Result Run (Kestrovan::ThreadHandler* progressHandler);

protected:
    virtual bool Convert() = 0; // false: failed, or given up after an abort

    // Asked at least several times a second. False, and false from then on: give up.
    bool Progress (double fractionDone);
    bool IsAborted() { return ! Progress (lastProgress); }

private:
    Kestrovan::ThreadHandler* handler = nullptr;
    double lastProgress = 0;
    bool aborted = false;
};

// Starts the conversion and returns. The callback gets a Converter::Result. False: no thread, and no signal.
bool startConverter (std::unique_ptr<Converter> converter, Kestrovan::ThreadHandler* handler,
                     Kestrovan::SignalCallback* callback);

// Writes a file's G-code into the program, which is named after the file. Whatever ends early leaves the program empty.
class ImportConverter : public Converter
{
public:
    ImportConverter (const juce::File& sourceFile, const ConverterHost& application);
    Result Run (Kestrovan::ThreadHandler* progressHandler) override;

protected:
    bool ReadSource (std::string& text) const; // all of it, or false

    // Half a drawing is not imported, nor a number that was cut off: the log tells why.
    bool IsWhole (std::string_view text) const;

    const juce::File source;
    Interpreter::InterpServices& services;
    Interpreter::LineListCls& lines;
    Interpreter::ErrorListCls& errors; // tells the operator why the import has failed
    const int units;                   // of the program: 0 mm, 1 inches
    const double curveTolerance;       // mm
};
