/*
 * Runs a converter on a worker and keeps unfinished imports out of the program. startConverter
 * hands the object to the worker, whose Run calls Convert; the work reports through Progress,
 * which also tells it when to end. ImportConverter::Run wraps this and clears the program's lines
 * unless the result is Done.
 */
#include "converters/Converter.h"

#include "core/FileLines.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "settings/Settings.h"

Converter::Result Converter::Run (Kestrovan::ThreadHandler* progressHandler)
{
    handler = progressHandler;
    const bool done = Convert();
    // An abort outweighs whatever Convert returned.
    return aborted ? Aborted : done ? Done : Failed;
}

bool Converter::Progress (double fractionDone)
{
    lastProgress = std::max (1e-6, fractionDone); // 0 reports the end
    // Once set, aborted stays set within a run and the handler is not asked again.
    aborted = aborted || (handler != nullptr && ! handler->ThreadProgress (std::this_thread::get_id(), lastProgress));
    return ! aborted;
}

bool startConverter (std::unique_ptr<Converter> converter, Kestrovan::ThreadHandler* handler, Kestrovan::SignalCallback* callback)
{
    return Kestrovan::StartWorker (handler, callback, "Converter",
                                   [shared = std::shared_ptr<Converter> (std::move (converter)), handler]() mutable
                                   {
                                       // A drawing can be large: it goes before the program is loaded.
                                       const auto job = std::move (shared);
                                       return int (job->Run (handler));
                                   });
}

ImportConverter::ImportConverter (const juce::File& sourceFile, const ConverterHost& application)
    : source (sourceFile), services (application.services), lines (application.program.lines),
      errors (application.program.loadErrors), units (application.services.GetSettings().units),
      curveTolerance (application.services.GetSettings().curveTolerance)
{
}

Converter::Result ImportConverter::Run (Kestrovan::ThreadHandler* progressHandler)
{
    // Half a drawing must not stand there, ready to start.
    struct Unfinished
    {
        Interpreter::LineListCls& lines;
        bool finished = false;
        // Runs on an exception too, when finished is still false.
        ~Unfinished()
        {
            if (! finished)
                lines.Clear();
        }
    } program{lines};

    lines.SetName (toWide (source.getFullPathName()));
    const auto result = Converter::Run (progressHandler);
    program.finished = result == Done;
    return result;
}

bool ImportConverter::ReadSource (std::string& text) const
{
    juce::FileInputStream stream (source);
    const auto size = stream.openedOk() ? stream.getTotalLength() : -1;
    // A file that did not open counts as -1. Sizes above the range of int are refused because the
    // read takes an int.
    if (size < 0 || size > std::numeric_limits<int>::max())
        return false;
    text.resize (size_t (size));
    // A short read fails here, so a cut-off text is not converted.
    return stream.read (text.data(), int (size)) == size && IsWhole (text);
}

bool ImportConverter::IsWhole (std::string_view text) const
{
    if (! holdsZeros (text))
        return true;
    services.Print ("|!" + source.getFullPathName().toStdString() + " is damaged: it holds zeros!", true);
    return false;
}
