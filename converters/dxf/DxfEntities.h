#pragma once

#include "converters/Shapes.h"
#include "geometry/Spline.h"

#include <dxflib/dl_creationadapter.h>
#include <dxflib/dl_dxf.h>

#include <map>

// Turns the entities that the library reads into polylines. Those of a block wait until an insert places the block; it may name
// blocks that come later in the file.
class DxfEntities : public DL_CreationAdapter
{
public:
    DxfEntities (Shapes& target, DL_Dxf& reader, double curveToleranceMm);
    bool End(); // behind the last entity; false: its blocks make more of the drawing than fits in the memory

private:
    using PolyPtr = std::unique_ptr<Kestrovan::Poly>;

    struct Sheet // what an entity is drawn on
    {
        std::string layer;
        bool isPaper; // the page around views of the model: its frame and title
    };
    struct Insert
    {
        std::string block;
        POSITION place, scale;
        double angle; // radians
        bool mirrored;
    };
    struct Item // one of the two
    {
        PolyPtr poly;
        std::unique_ptr<Insert> insert;
    };
    struct Block
    {
        POSITION base;
        std::vector<Item> items;
        bool isBeingPlaced = false;
    };

    void addBlock (const DL_BlockData& data) override;
    void endBlock() override { block = nullptr; }
    void addPoint (const DL_PointData& data) override;
    void addLine (const DL_LineData& data) override;
    void addArc (const DL_ArcData& data) override;
    void addCircle (const DL_CircleData& data) override;
    void addEllipse (const DL_EllipseData& data) override;
    void addPolyline (const DL_PolylineData& data) override;
    void addVertex (const DL_VertexData& data) override;
    void addSpline (const DL_SplineData& data) override;
    void addControlPoint (const DL_ControlPointData& data) override;
    void addKnot (const DL_KnotData& data) override;
    void addInsert (const DL_InsertData& data) override;
    void endEntity() override { Finish(); }
    void endSequence() override { Finish(); }

    Sheet GetSheet() { return {getAttributes().getLayer(), getAttributes().isInPaperSpace()}; }
    // Seen from below: the entity's X and Z point the other way.
    bool IsMirrored() { return getExtrusion()->getDirection()[2] < 0; }
    void Add (PolyPtr poly, const Sheet& sheet);
    void Draw (PolyPtr poly, const Sheet& sheet);
    ShapeLayer& GetLayer (const std::string& name);
    bool HasRoomFor (const std::string& name);
    bool Place (const Insert& insert, std::vector<PolyPtr>& placed);
    void Finish(); // takes over the polyline whose points have come
    void FinishSpline();
    double Fineness() const; // of curves

    Shapes& shapes;
    DL_Dxf& library;
    const double tolerance; // in the drawing's units

    std::map<std::string, Block> blocks;
    Block* block = nullptr; // being defined
    juce::int64 placedPieces = 0;
    std::vector<std::pair<PolyPtr, std::string>> paper; // with their layers

    PolyPtr open; // a polyline or spline whose points are coming
    Sheet openSheet{};
    bool isSpline = false, isClosed = false, isMirrored = false;
    double bulge = 0; // of the segment to the next vertex
    Kestrovan::SplineCls spline;
    double splineZ = 0;
};
