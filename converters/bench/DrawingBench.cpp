#include "converters/dxf/Dxf2GCode.h"
#include "converters/tests/ConverterApplication.h"

#include <benchmark/benchmark.h>
#include <fstream>
#include <sys/resource.h>

namespace
{
// 145000 outlines with 1.1 million vertices, 57 MB
void writeSheet (const juce::File& file)
{
    juce::Random random (1);
    std::ofstream out (file.getFullPathName().toStdString());
    out << std::fixed << std::setprecision (12) << "0\nSECTION\n2\nENTITIES\n";
    for (int i = 0; i < 145000; ++i)
    {
        const double x = random.nextDouble() * 2000, y = random.nextDouble() * 2000;
        const int corners = 3 + random.nextInt (10);
        out << "0\nLWPOLYLINE\n5\n"
            << i << "\n330\n1F\n100\nAcDbEntity\n8\nLayer" << i % 3 << "\n100\nAcDbPolyline\n90\n"
            << corners << "\n70\n1\n43\n0.0\n";
        for (int k = 0; k < corners; ++k)
            out << "10\n" << x + 3 * std::cos (k * 6.283 / corners) << "\n20\n" << y + 3 * std::sin (k * 6.283 / corners) << "\n";
    }
    out << "0\nENDSEC\n0\nEOF\n";
}

void importSheet (benchmark::State& state)
{
    const juce::TemporaryFile file;
    writeSheet (file.getFile());
    ImportCADData options;
    options.File = file.getFile();
    options.Mode = 0;
    for (auto _ : state)
    {
        ConverterApplication application;
        if (Dxf2GCode (options, application.host).Run (nullptr) != Converter::Done)
            state.SkipWithError ("not imported");
    }
    rusage usage{};
    getrusage (RUSAGE_SELF, &usage);
    state.counters["peak MB"] = double (usage.ru_maxrss) / 1024;
}
}

BENCHMARK (importSheet)->Unit (benchmark::kMillisecond)->Name ("import a DXF drawing of 57 MB");
