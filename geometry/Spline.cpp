#include "geometry/Spline.h"

#include "geometry/ArcStepping.h"

namespace Kestrovan
{
void SplineCls::Clear()
{
    points.clear();
    knots.clear();
    normKnots.clear();
    degree = 0;
}

SplinePointStruct* SplineCls::AddPoint()
{
    points.push_back (std::make_unique<SplinePointStruct>());
    return points.back().get();
}

void SplineCls::AddKnot (double value)
{
    knots.push_back (value);
}

int SplineCls::GetSegmentCount (int perPoint, double factor, double divisor) const
{
    double length = 0.0;
    for (size_t i = 1; i < points.size(); ++i)
        length += std::hypot (points[i]->x - points[i - 1]->x, points[i]->y - points[i - 1]->y);

    // A huge or broken drawing must not ask for more samples than are of any use.
    constexpr double most = 1e6, mostByLength = 1e4;
    const double byLength = std::round (2.0 * factor * length / divisor);
    return int (std::min (
        most, std::max (double (perPoint) * GetCount(), std::isfinite (byLength) ? std::min (mostByLength, byLength) : 0.0)));
}

// One conversion of a spline: its knots and the curve's points at parameters along them.
class SplineSampler
{
public:
    explicit SplineSampler (const SplineCls& spline) : p (spline.degree), n (spline.GetCount()), points (spline.points) {}

    // False when the spline has no curve: fewer control points than its degree needs, or knots without extent.
    bool MakeKnots (const std::vector<double>& given, std::vector<double>& out)
    {
        const auto count = size_t (n + std::max (0, p) + 1);
        out.clear();
        const bool usable =
            given.size() == count && std::all_of (given.begin(), given.end(), [] (double k) { return std::isfinite (k); });
        if (usable)
        {
            const auto [low, high] = std::minmax_element (given.begin(), given.end());
            for (const double k : given)
                out.push_back ((k - *low) * (n - p) / (*high - *low));
        }
        else
        {
            for (int i = 0; i < int (count); ++i)
                out.push_back (i <= p ? 0 : i < n ? i - p : n - p);
        }
        knots = &out;
        return p >= 0 && n > p && std::isfinite (out.front());
    }

    // The curve lies between the knots p and n: outside of them it lacks control points.
    std::vector<double> Parameters (int count) const
    {
        const double from = (*knots)[size_t (p)], to = (*knots)[size_t (n)];
        std::vector<double> samples (knots->begin() + p, knots->begin() + n + 1);
        for (int i = 1; i < count - 1; ++i)
            samples.push_back (from + i * ((to - from) / (count - 1)));
        std::sort (samples.begin(), samples.end());
        samples.erase (std::unique (samples.begin(), samples.end()), samples.end());
        return samples;
    }

    // False where no control point has any weight.
    bool PointAt (double t, double low, double high, VECTOR& point)
    {
        // The control points whose part of the knots the parameter lies in, both ends included.
        const auto& k = *knots;
        const double u = juce::jlimit (low, high, t);
        const auto from = std::lower_bound (k.begin(), k.end(), u), to = std::upper_bound (k.begin(), k.end(), u);
        int first = int (from - k.begin()) - (from != k.end() && *from == u ? 0 : 1) - p;
        int last = int (to - k.begin()) - (to != k.begin() && *(to - 1) == u ? 1 : 0) + p;
        first = juce::jlimit (0, n - 1, first);
        last = juce::jlimit (0, n - 1, last);

        double x = 0.0, y = 0.0, sum = 0.0;
        Basis (first, last, t);
        for (int j = first; j <= last; ++j)
        {
            const double w = basis[size_t (j - first)] * points[size_t (j)]->weight;
            x += w * points[size_t (j)]->x;
            y += w * points[size_t (j)]->y;
            sum += w;
        }
        if (sum == 0.0)
            return false;
        point.X = x / sum;
        point.Y = y / sum;
        return true;
    }

private:
    // The basis functions of degree p over a range of control points, degree by degree. Spans are closed at both ends.
    void Basis (int first, int last, double t)
    {
        const auto& k = *knots;
        const auto at = [&k] (int i) { return k[size_t (i)]; };
        basis.assign (size_t (last - first + p + 1), 0.0);
        for (int j = first; j <= last + p; ++j)
            basis[size_t (j - first)] = at (j) <= t && t <= at (j + 1) ? 1.0 : 0.0;
        for (int d = 1; d <= p; ++d)
        {
            for (int j = first; j <= last + p - d; ++j)
            {
                double value = 0.0;
                if (t != at (j) && at (j) != at (j + d))
                    value += basis[size_t (j - first)] * (t - at (j)) / (at (j + d) - at (j));
                if (t != at (j + d + 1) && at (j + d + 1) != at (j + 1))
                    value += basis[size_t (j - first) + 1] * (at (j + d + 1) - t) / (at (j + d + 1) - at (j + 1));
                basis[size_t (j - first)] = value;
            }
        }
    }

    const int p, n;
    const std::vector<std::unique_ptr<SplinePointStruct>>& points;
    const std::vector<double>* knots = nullptr;
    std::vector<double> basis;
};

namespace
{
VECTOR endOf (const std::vector<std::unique_ptr<Vertex>>& vertices)
{
    return vertices.back()->position.GetXYZ();
}
}

bool SplineCls::ToVertices (int count, std::vector<std::unique_ptr<Vertex>>& out, double z)
{
    out.clear();
    if (points.empty())
        return false;

    SplineSampler curve (*this);
    const auto samples = curve.MakeKnots (knots, normKnots) ? curve.Parameters (count) : std::vector<double>();
    const auto pointAt = [&] (double t, VECTOR& point) { return curve.PointAt (t, samples.front(), samples.back(), point); };

    // Only clamped knots lead it from the first control point to the last one.
    VECTOR previous (points.front()->x, points.front()->y, z), last (points.back()->x, points.back()->y, z);
    if (! samples.empty() && samples.front() > normKnots.front())
        pointAt (samples.front(), previous);
    if (! samples.empty() && samples.back() < normKnots.back())
        pointAt (samples.back(), last);

    const auto addLine = [&out] (const VECTOR& point) { out.push_back (std::make_unique<Vertex> (point)); };
    addLine (previous);
    bool first = true;
    for (size_t i = 0; i < samples.size(); ++i)
    {
        VECTOR point (0.0, 0.0, z);
        if (! pointAt (samples[i], point) || (first && point == previous))
            continue;

        if (i == 0)
        {
            addLine (point);
        }
        else
        {
            // Tangents from points a little inside the interval.
            VECTOR after (0.0, 0.0, z), before (0.0, 0.0, z);
            BiarcArc a, b;
            bool curved = pointAt (samples[i - 1] + tolerance, after) && pointAt (samples[i] - tolerance, before);
            const VECTOR t0 = (after - previous).Normalized (1.0), t1 = (point - before).Normalized (1.0);
            curved = curved && t0.IsUnitLength (0.01) && t1.IsUnitLength (0.01) && fitBiarc (a, b, previous, t0, point, t1);
            if (curved)
            {
                out.emplace_back (arcToVertex (a, true));
                out.emplace_back (arcToVertex (b, false));
            }
            else if (point != endOf (out))
            {
                addLine (point);
            }
        }
        previous = point;
        first = false;
    }

    if (last != endOf (out))
        addLine (last);
    return true;
}

void SplineCls::AppendTo (const POSITION& offset, Poly& target, double scale)
{
    AppendTo (offset, target, scale, 0.0);
}

void SplineCls::AppendTo (const POSITION& offset, Poly& target, double scale, double z)
{
    // More arcs make no curve of a path truer, and a scale with a few digits too many would fill the memory with them.
    constexpr int most = 200;
    std::vector<std::unique_ptr<Vertex>> samples;
    if (! ToVertices (std::min (most, GetSegmentCount (4, 1.0, 25.0)), samples, z))
        return;
    // The first sample is the point that the target stands at.
    for (size_t i = 1; i < samples.size(); ++i)
    {
        auto& v = *samples[i];
        v.position *= scale;
        v.position += offset;
        v.centre = v.centre * scale + offset.GetXYZ();
        target.AddVertex (samples[i].release());
    }
}
}
