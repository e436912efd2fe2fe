#include "geometry/DxfWriter.h"
#include "core/TextConvert.h"

namespace
{
constexpr const char* product = "Kestrovan";

DL_Attributes layerAttributes (const std::string& name, int colour)
{
    return {name, colour, 0, 100, "CONTINUOUS"};
}

const DL_Attributes entityAttributes{"Feed", 7, -1, -1, "BYLAYER"};

// The library reports no write error; a whole drawing ends with its end mark.
bool endsWhole (const std::string& path)
{
    juce::FileInputStream in{juce::File (juceStringFromStdString (path))};
    if (! in.openedOk() || in.getTotalLength() < 4)
        return false;
    in.setPosition (in.getTotalLength() - 4);
    return in.readEntireStreamAsString() == "EOF\n";
}
}

bool DxfWriter::Open (const std::string& path)
{
    file = std::make_unique<FileReplacement> (path);
    if (file->Stream() != nullptr)
        writer.reset (dxf.out (file->TemporaryPath().c_str(), DL_Codes::AC1009));
    return IsOpen();
}

void DxfWriter::WriteHeader()
{
    auto& dw = *writer;
    dw.comment (product);
    dw.sectionHeader();
    dw.dxfString (9, "$ACADVER");
    dw.dxfString (1, "AC1009");
    dw.sectionEnd();

    dw.sectionTables();
    dxf.writeVPort (dw);

    dw.tableLinetypes (3);
    dxf.writeLinetype (dw, {"CONTINUOUS", "Continuous", 0, 0, 0.0});
    dxf.writeLinetype (dw, {"BYLAYER", "BYLAYER", 0, 0, 0.0});
    dxf.writeLinetype (dw, {"BYBLOCK", "BYBLOCK", 0, 0, 0.0});
    dw.tableEnd();

    dw.tableLayers (3);
    dxf.writeLayer (dw, {"0", 0}, layerAttributes ("0", 3));
    dxf.writeLayer (dw, {"Feed", 0}, layerAttributes ("Feed", 7));
    dxf.writeLayer (dw, {"Traverse", 0}, layerAttributes ("Traverse", 4));
    dw.tableEnd();

    dw.tableStyle (0);
    dxf.writeStyle (dw, {"Standard", 0, 0.0, 1.0, 0.0, 0, 2.5, "txt", ""});
    dw.tableEnd();
    dxf.writeView (dw);
    dxf.writeUcs (dw);

    dw.tableAppid (1);
    dxf.writeAppid (dw, "ACAD");
    dxf.writeAppid (dw, product);
    dw.tableEnd();
    dxf.writeDimStyle (dw, 2.5, 0.625, 0.625, 0.625, 2.5);
    dxf.writeBlockRecord (dw);
    dw.tableEnd();
    dw.sectionEnd();

    dw.sectionBlocks();
    for (const char* block : {"*Model_Space", "*Paper_Space", "*Paper_Space0"})
    {
        dxf.writeBlock (dw, {block, 0, 0.0, 0.0, 0.0});
        dxf.writeEndBlock (dw, block);
    }
    dw.sectionEnd();
    dw.sectionEntities();
}

// The library's own polyline lies at elevation 0, and its vertex has no flags.

void DxfWriter::StartPolyline (bool planar, double elevation)
{
    writer->dxfString (0, "POLYLINE");
    writer->dxfString (8, entityAttributes.getLayer());
    writer->dxfInt (62, entityAttributes.getColor());
    writer->dxfString (6, entityAttributes.getLinetype());
    writer->dxfInt (66, 1); // vertices follow
    writer->dxfInt (70, planar ? 0 : 8);
    writer->coord (10, 0.0, 0.0, planar ? elevation : 0.0);
}

void DxfWriter::WriteVertex (const DxfVertex& vertex)
{
    writer->dxfString (0, "VERTEX");
    writer->dxfString (8, entityAttributes.getLayer());
    writer->coord (10, vertex.x, vertex.y, vertex.z);
    if (std::abs (vertex.bulge) > 1e-10)
        writer->dxfReal (42, vertex.bulge);
    if (vertex.flags > 0)
        writer->dxfInt (70, vertex.flags);
}

void DxfWriter::WritePoly (const Kestrovan::Poly& poly)
{
    const int count = poly.GetCount();
    if (count == 0)
        return;

    bool planar = false;
    for (int i = 0; i < count; ++i)
        planar = planar || poly.GetVertex (i)->IsArc();

    const auto pointAt = [&] (int i)
    {
        POSITION p = poly.GetPosition (i);
        p.InvalidToZero();
        return p;
    };
    StartPolyline (planar, pointAt (0).Z);
    for (int i = 0; count > 1 && i < count; ++i)
    {
        // A vertex carries the bulge of the segment that leaves it.
        const POSITION p = pointAt (i);
        double bulge = 0.0;
        const auto* next = poly.GetVertex (i + 1);
        if (next != nullptr && next->IsArc())
        {
            const POSITION end = pointAt (i + 1);
            Kestrovan::arcToBulge (next->dir, bulge, p.X, p.Y, end.X, end.Y, next->centre.X, next->centre.Y);
        }
        if (std::isinf (bulge)) // a full circle, which has none
        {
            bulge = std::copysign (1.0, bulge);
            WriteVertex ({p.X, p.Y, p.Z, bulge, 0});
            WriteVertex ({2.0 * next->centre.X - p.X, 2.0 * next->centre.Y - p.Y, p.Z, bulge, 0});
            continue;
        }
        WriteVertex ({p.X, p.Y, p.Z, std::isfinite (bulge) ? bulge : 0.0, planar ? 0 : 32});
    }
    dxf.writePolylineEnd (*writer);
}

void DxfWriter::WritePolyline (std::vector<DxfVertex>& vertices, bool planar)
{
    if (vertices.empty())
        return;
    StartPolyline (planar, vertices.front().z);
    for (auto& vertex : vertices)
    {
        vertex.flags = planar ? 0 : 32;
        WriteVertex (vertex);
    }
    dxf.writePolylineEnd (*writer);
}

void DxfWriter::WriteEnd()
{
    writer->sectionEnd();
    writer->dxfEOF();
}

bool DxfWriter::Close()
{
    if (! IsOpen())
        return false;
    writer->close();
    writer.reset();
    const bool whole = endsWhole (file->TemporaryPath()) && file->Commit();
    file.reset();
    return whole;
}
