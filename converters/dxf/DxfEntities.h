#pragma once

#include "converters/Shapes.h"
#include "geometry/Spline.h"

#include <dxflib/dl_creationadapter.h>
#include <dxflib/dl_dxf.h>

#include <map>
#include <set>

// Turns the entities that the library reads into polylines. Those of a block wait until an insert places the block; it may name
// blocks that come later in the file.
class DxfEntities : public DL_CreationAdapter
{
public:
    DxfEntities (Shapes& target, DL_Dxf& reader, double curveToleranceMm);
    bool End(); // after the last entity; false: its blocks make more of the drawing than fits in the memory

private:
    using PolyPtr = std::unique_ptr<Kestrovan::Poly>;

    struct Sheet // what an entity is drawn on
    {
        std::string layer;
        bool isPaper;         // the page around views of the model: its frame and title
        bool isHidden, isOff; // off: so are the parts of a block that have no layer of their own
    };
    struct Insert
    {
        std::string block;
        POSITION place, scale;
        double angle; // radians
        bool mirrored;
    };
    struct Item
    {
        Sheet sheet;
        PolyPtr poly; // or
        std::unique_ptr<Insert> insert;
    };
    struct Placed
    {
        PolyPtr poly;
        Sheet sheet;
    };
    struct Block
    {
        POSITION base;
        std::vector<Item> items;
        bool isBeingPlaced = false;
    };

    void addLayer (const DL_LayerData& data) override;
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

    Sheet GetSheet();
    // Seen from below: the entity's X and Z point the other way.
    bool IsMirrored() { return getExtrusion()->getDirection()[2] < 0; }
    void Add (PolyPtr poly, const Sheet& sheet);
    void Draw (PolyPtr poly, const Sheet& sheet);
    ShapeLayer& GetLayer (const std::string& name);
    void AddInsert (const Insert& insert, const Sheet& sheet);
    bool HasRoomFor (const std::string& name);
    bool Place (const Insert& insert, const Sheet& sheet, std::vector<Placed>& placed);
    void Finish(); // takes over the polyline whose points have come
    void FinishSpline();
    void FinishMesh();
    double Fineness() const; // of curves

    Shapes& shapes;
    DL_Dxf& library;
    const double tolerance; // in the drawing's units

    std::set<std::string> layersOff, frozenLayers;
    std::map<std::string, Block> blocks;
    Block* block = nullptr; // being defined
    juce::int64 placedPieces = 0;
    std::vector<Placed> paper, hidden; // left out as long as there is anything else

    PolyPtr open; // a polyline or spline whose points are coming
    Sheet openSheet{};
    int meshColumns = 0;      // none: it is no mesh
    bool isMeshRound = false; // the last column meets the first; so does the last row of a closed one
    bool isSpline = false, isClosed = false, isMirrored = false;
    double bulge = 0; // of the segment to the next vertex
    Kestrovan::SplineCls spline;
    double splineZ = 0;
};
