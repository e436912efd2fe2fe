#pragma once

#include "view3d/model/Model.h"

/** Meshes that a small property file lists, each with its colour and place. Of the GL thread. */
class ShapeMeshListCls
{
public:
    /** Appends. What can't be read is left out. */
    void Load (const juce::File& file, const StopCheck& stop = {});
    void Clear() { meshes.clear(); }
    void Draw() const;

    int GetCount() const { return int (meshes.size()); }

private:
    std::vector<ShapeMeshStruct> meshes;
};
