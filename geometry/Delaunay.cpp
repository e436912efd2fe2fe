#include "geometry/Delaunay.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

void DelaunayCls::Prepare (const std::vector<DelaunayPointStruct>& source, float requestedTolerance)
{
    tolerance = requestedTolerance > 0.0f ? requestedTolerance : std::numeric_limits<float>::epsilon();
    points = source;
    triangles.clear();
    activeHead = activeTail = -1;
    generation = 0;
    buckets.assign (source.size() * 2 + 11, {});

    order.resize (source.size());
    std::iota (order.begin(), order.end(), 0);
    // "Equal within the tolerance" is not transitive; a merge sort stays in bounds whatever the comparison answers.
    std::stable_sort (order.begin(), order.end(),
                      [this] (int i, int j)
                      {
                          const float dy = points[size_t (i)].y - points[size_t (j)].y,
                                      dx = points[size_t (i)].x - points[size_t (j)].x;
                          if (std::abs (dy) > tolerance)
                              return dy < 0.0f;
                          if (std::abs (dx) > tolerance)
                              return dx < 0.0f;
                          return i < j;
                      });

    const auto [left, right] = std::minmax_element (source.begin(), source.end(), [] (auto& p, auto& q) { return p.x < q.x; });
    const auto [bottom, top] = std::minmax_element (source.begin(), source.end(), [] (auto& p, auto& q) { return p.y < q.y; });
    const float size = std::max (right->x - left->x, top->y - bottom->y);
    const float mx = (left->x + right->x) / 2.0f, my = (bottom->y + top->y) / 2.0f;
    points.push_back ({mx - 2.0f * size, my - size, 0.0f});
    points.push_back ({mx, my + 2.0f * size, 0.0f});
    points.push_back ({mx + 2.0f * size, my - size, 0.0f});

    const int n = int (source.size());
    triangles.reserve (source.size() * 7);
    MakeTriangle (n, n + 1, n + 2);
}

void DelaunayCls::MakeTriangle (int a, int b, int c)
{
    const auto &p1 = points[size_t (a)], &p2 = points[size_t (b)], &p3 = points[size_t (c)];
    const double x1 = p1.x, y1 = p1.y, x2 = p2.x, y2 = p2.y, x3 = p3.x, y3 = p3.y;
    // The circumcentre is where the perpendicular bisectors meet.
    const double m1 = -(x2 - x1) / (y2 - y1), m2 = -(x3 - x2) / (y3 - y2);
    const double mx12 = (x1 + x2) / 2.0, my12 = (y1 + y2) / 2.0;
    const double mx23 = (x2 + x3) / 2.0, my23 = (y2 + y3) / 2.0;
    const bool flat12 = std::abs (y2 - y1) < tolerance, flat23 = std::abs (y3 - y2) < tolerance;

    TriangleStruct t{a, b, c, 0.0, 0.0, std::numeric_limits<double>::infinity(), activeTail, -1, false};
    if (flat12 && flat23)
    {
        // No circle passes through three points on one line: every later point counts as inside.
    }
    else
    {
        if (flat12)
        {
            t.cx = mx12;
            t.cy = m2 * (t.cx - mx23) + my23;
        }
        else
        {
            t.cx = flat23 ? mx23 : (m1 * mx12 - m2 * mx23 + my23 - my12) / (m1 - m2);
            t.cy = m1 * (t.cx - mx12) + my12;
        }
        const double dx = x2 - t.cx, dy = y2 - t.cy;
        t.r2 = dx * dx + dy * dy;
    }

    const int index = int (triangles.size());
    triangles.push_back (t);
    (activeTail < 0 ? activeHead : triangles[size_t (activeTail)].activeNext) = index;
    activeTail = index;
}

void DelaunayCls::Unlink (int triangle)
{
    const auto& t = triangles[size_t (triangle)];
    (t.activePrev < 0 ? activeHead : triangles[size_t (t.activePrev)].activeNext) = t.activeNext;
    (t.activeNext < 0 ? activeTail : triangles[size_t (t.activeNext)].activePrev) = t.activePrev;
}

void DelaunayCls::AddEdge (int a, int b)
{
    const auto key = (uint32_t (std::min (a, b)) * 256u) ^ uint32_t (std::max (a, b));
    auto& bucket = buckets[key % buckets.size()];
    if (bucket.generation != generation)
        bucket = {generation, -1};
    for (int i = bucket.head; i >= 0; i = edges[size_t (i)].next)
    {
        auto& edge = edges[size_t (i)];
        if ((edge.a == a && edge.b == b) || (edge.a == b && edge.b == a))
        {
            ++edge.count;
            return;
        }
    }
    edges.push_back ({bucket.head, a, b, 1});
    bucket.head = int (edges.size()) - 1;
}

void DelaunayCls::InsertPoint (int index)
{
    constexpr double onTheCircle = 1.0 + 1e-10; // inside of both triangles that meet there
    const double x = points[size_t (index)].x, y = points[size_t (index)].y;
    ++generation;
    edges.clear();
    for (int i = activeHead; i >= 0;)
    {
        auto& t = triangles[size_t (i)];
        const int next = t.activeNext;
        const double dx = x - t.cx, dy = y - t.cy;
        if (! (dx * dx + dy * dy > t.r2 * onTheCircle)) // a circle without a size holds everything
        {
            Unlink (i);
            t.removed = true;
            AddEdge (t.a, t.b);
            AddEdge (t.b, t.c);
            AddEdge (t.c, t.a);
        }
        else if (t.cy < y + tolerance && dy * dy > t.r2 + tolerance)
        {
            Unlink (i);
        }
        i = next;
    }
    for (size_t i = 0; i < edges.size(); ++i)
        if (edges[i].count == 1)
            MakeTriangle (edges[i].a, edges[i].b, index);
}

bool DelaunayCls::triangulateDelaunay (const std::vector<DelaunayPointStruct>& source,
                                       std::vector<DelaunayTriangleStruct>& result, float requestedTolerance,
                                       const std::function<bool()>& stop)
{
    if (source.size() < 3)
        return true;
    Prepare (source, requestedTolerance);

    const DelaunayPointStruct* last = nullptr;
    for (const int index : order)
    {
        if (stop && stop())
            return false;
        const auto& p = points[size_t (index)];
        if (last != nullptr && std::abs (p.x - last->x) < tolerance && std::abs (p.y - last->y) < tolerance)
            continue;
        InsertPoint (index);
        last = &p;
    }

    const int n = int (source.size());
    for (const auto& t : triangles)
        if (! t.removed && t.a < n && t.b < n && t.c < n)
            result.push_back ({t.a, t.b, t.c});
    return true;
}
