#pragma once

#include "geometry/Poly.h"

#include <juce_core/juce_core.h>
#include <juce_graphics/juce_graphics.h>

namespace Kestrovan
{
using PolyArray = std::vector<std::unique_ptr<Poly>>;

constexpr double touching = 0.0005; // between the ends of lines that meet; in mm or the drawing's unit

// A list of polylines. Its lock guards the access to single ones. A pass over the whole list works without the lock, so nobody
// else may use the list meanwhile. Long passes end early when `stop` says so.
class PolyList
{
public:
    using Stop = std::function<bool()>;

    PolyList() = default;
    virtual ~PolyList();
    PolyList (const PolyList&) = delete;
    PolyList& operator= (const PolyList&) = delete;

    void Clear();
    int GetCount() const { return static_cast<int> (polys.size()); }
    Poly* GetAt (int index) const;
    void Add (Poly* poly); // takes it over
    Poly* GetLast();       // made when there is none
    Poly* PeekFirst() const;
    Poly* PeekLast() const;
    std::unique_ptr<Poly> Remove (int index);
    std::unique_ptr<Poly> RemoveFirst() { return Remove (0); }
    std::unique_ptr<Poly> RemoveLast() { return Remove (GetCount() - 1); }
    void DeleteAt (int index);
    int AppendAllTo (Poly* target) const;
    Vertex* GetLastVertex() const;

    void AddPoint (const POSITION& position);
    void AddPoint (double x, double y, double z);
    void AddArcPoint (const POSITION& position, const VECTOR& centre, int dir);
    void AddArcPoint (int dir, double x, double y, double z, double cx, double cy, double cz);
    bool BiarcTo (double x, double y, double z, double tx, double ty, double tz);

    void ExtendBounds (POSITION& min, POSITION& max) const;
    void GetBounds (POSITION& min, POSITION& max) const;

    void Translate (const POSITION& offset);
    void ScaleXY (double factor);
    void RotateXY (double angle);
    void MirrorX (double sum);
    void MirrorY (double sum);
    void Reverse();
    void MoveToUVW();
    void RotateToYZ();
    void RotateToXZ();
    void Smooth (double value);
    void InterpolateArcs (double tolerance);

    // Drawn shapes become cutting contours. False, with the list as it was, when a coordinate is unusable or `stop` ended it.
    bool Process (bool path, bool stroke, bool fill, bool unite, bool offsetRound, double offset, const Stop& stop = {});

    // Nearest neighbour first, from the origin on. Like the next two, false with the list as it was when `stop` ended it.
    bool Order (bool allowReverse, const Stop& stop = {});
    bool Join (double tolerance, const Stop& stop = {});
    bool AddTabs (double distance, double size, double first, const Stop& stop = {});

    int SaveDxf (const std::string& path) const;
    int SaveToFile (const std::string& path) const;
    int LoadFromFile (const std::string& path);

    // Text becomes outlines on the message thread, outlines become polylines anywhere. False when the wait for the message
    // thread was given up.
    static bool Text2Path (juce::Path& path, juce::Rectangle<float>& bounds, const juce::String& text,
                           const juce::String& fontName, double size, bool italic, bool bold);
    static void PathToPolys (PolyArray& target, const juce::Path& path, const POSITION& offset, bool open, double scale,
                             double z);
    static bool Text2Polys (PolyArray& target, const std::string& text, const std::string& fontName, bool italic, bool bold,
                            const POSITION& offset, double size, double scale, bool open, bool raised);

    mutable juce::ReadWriteLock lock;
    PolyArray polys;
};

// Between polylines and the clipping library's integer paths: one unit there is a millionth of the drawing unit.
ClipperLib::cInt toClipperInt (double value);
double fromClipperInt (ClipperLib::cInt value);
void decimatePath (ClipperLib::Path& path, ClipperLib::cInt minDist);
void decimatePaths (ClipperLib::Paths& paths, ClipperLib::cInt minDist);
void pathsToPolys (ClipperLib::Paths& paths, bool close, PolyArray& out);
void splitPolyTree (const ClipperLib::PolyTree& tree, ClipperLib::Paths& open, ClipperLib::Paths& outer,
                    ClipperLib::Paths& holes);
}
