#pragma once

#include "core/Vector.h"

#include <functional>
#include <juce_core/juce_core.h>
#include <vector>

// Solids from other programs, as triangles.

struct MeshTriangleStruct
{
    VECTOR corners[3];
    VECTOR normal;
};
using MeshTriangles = std::vector<MeshTriangleStruct>;

/** True when the result isn't wanted any more. Long steps ask it now and then. */
using StopCheck = std::function<bool()>;

/** The most bytes of all files of one model together: its list of files may name the same one thousands of times. */
constexpr juce::int64 mostMeshBytes = juce::int64 (1) << 30;

// They append. After a failure the list is of no use.
juce::Result ReadStlFile (const juce::String& path, MeshTriangles& triangles, const StopCheck& stop = {}); // the binary form
juce::Result ReadOffFile (const juce::String& path, MeshTriangles& triangles, const StopCheck& stop = {});

/** Of length 1, or 0 for three points on a line. */
VECTOR GetTriangleNormal (const VECTOR& a, const VECTOR& b, const VECTOR& c);
