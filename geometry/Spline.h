#pragma once

#include "geometry/Poly.h"

namespace Kestrovan
{
struct SplinePointStruct
{
    double x = 0.0, y = 0.0, weight = 0.0;
};

// A rational B-spline in the XY plane. Fill it (degree, points, knots where there are any), then turn it into vertices.
class SplineCls
{
public:
    void Clear();
    SplinePointStruct* AddPoint(); // owned by the spline
    void AddKnot (double value);
    int GetCount() const { return static_cast<int> (points.size()); }
    int GetSegmentCount (int perPoint, double factor, double divisor) const;

    // Lines and biarcs along the curve at height z; false only without control points.
    bool ToVertices (int count, std::vector<std::unique_ptr<Vertex>>& out, double z);
    void AppendTo (const POSITION& offset, Poly& target, double scale);
    void AppendTo (const POSITION& offset, Poly& target, double scale, double z);

    double tolerance = 1e-5; // parameter step of the tangent estimates
    int degree = 0;

private:
    friend class SplineSampler;
    std::vector<std::unique_ptr<SplinePointStruct>> points;
    std::vector<double> knots, normKnots;
};
}
