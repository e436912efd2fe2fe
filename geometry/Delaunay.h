#pragma once

#include <functional>
#include <vector>

struct DelaunayPointStruct
{
    float x = 0.0f, y = 0.0f, z = 0.0f;
};

struct DelaunayTriangleStruct
{
    int a, b, c; // clockwise with Y up
};

// Triangulates points in the XY plane. They are inserted in ascending Y: each one removes the triangles whose circumcircle
// holds it and fills the hole with a fan. Triangles that lie wholly below the sweep line are final and searched no more.
class DelaunayCls
{
public:
    // False when `stop` ended it.
    bool triangulateDelaunay (const std::vector<DelaunayPointStruct>& points, std::vector<DelaunayTriangleStruct>& result,
                              float tolerance, const std::function<bool()>& stop = {});

private:
    struct TriangleStruct
    {
        int a, b, c;
        double cx, cy, r2;
        int activePrev, activeNext;
        bool removed;
    };

    struct EdgeStruct
    {
        int next, a, b, count;
    };

    struct BucketStruct
    {
        int generation = 0, head = -1;
    };

    void Prepare (const std::vector<DelaunayPointStruct>& source, float requestedTolerance);
    void InsertPoint (int index);
    void MakeTriangle (int a, int b, int c);
    void AddEdge (int a, int b);
    void Unlink (int triangle);

    float tolerance = 0.0f;
    std::vector<DelaunayPointStruct> points; // the caller's, then the three corners of the triangle around them all
    std::vector<int> order;
    std::vector<BucketStruct> buckets;
    std::vector<EdgeStruct> edges;
    int generation = 0;
    std::vector<TriangleStruct> triangles; // in the order in which they were made
    int activeHead = -1, activeTail = -1;
};
