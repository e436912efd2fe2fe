#include "view3d/View.h"
#include "view3d/Vertices.h"
