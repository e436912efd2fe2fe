#pragma once

#include "converters/ImportOptions.h"
#include "geometry/Poly.h"
#include "imaging/Curves.h"

// Carries out all that the options choose, from the first filter to the curves; without edge detection there are none. The
// picture is changed into what a preview shows. Progress gets the name of the step and the part of all steps that is done. False:
// stopped.
bool tracePicture (ImgMath::ImageCls& picture, const ImportImageData& options, std::vector<ImgMath::SplineListCls>& splines,
                   const std::function<bool (const char* step, double done)>& progress);

// The ends of a line are appended; what a cubic becomes replaces the vertices. False: there is no curve.
bool toVertices (const ImgMath::SplineSegmentStruct& segment, std::vector<std::unique_ptr<Kestrovan::Vertex>>& vertices);
