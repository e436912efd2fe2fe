#pragma once

#include "core/ReplaceFile.h"
#include "geometry/Poly.h"

#include <dxflib/dl_dxf.h>
#include <dxflib/dl_writer_ascii.h>

struct DxfVertex
{
    double x = 0.0, y = 0.0, z = 0.0, bulge = 0.0;
    int flags = 0;
};

// Writes polylines as a release 12 drawing: Open, WriteHeader, any number of polylines, WriteEnd, Close. The file appears
// under its name only when all of it was written.
class DxfWriter
{
public:
    bool Open (const std::string& path);
    bool IsOpen() const { return writer != nullptr; }

    void WriteHeader();
    void WritePoly (const Kestrovan::Poly& poly);
    void WritePolyline (std::vector<DxfVertex>& vertices, bool planar);
    void WriteEnd();
    bool Close(); // false when the file could not be written whole

private:
    void StartPolyline (bool planar, double elevation);
    void WriteVertex (const DxfVertex& vertex);

    DL_Dxf dxf;
    std::unique_ptr<DL_WriterA> writer;
    std::unique_ptr<FileReplacement> file;
};
