#pragma once

#include "core/Position.h"
#include "geometry/MeshFiles.h"
#include "view3d/shapes/Solids.h"

#include <optional>

/** The machine itself, as the file 3dObj.txt of the profile describes it: parts in assemblies that move with the axes. */
namespace Obj3d
{

/** How a mesh comes to its place: moved, scaled, turned about X, Y, Z (radians), moved again. */
struct PlacementStruct
{
    VECTOR offset{0, 0, 0};
    double scale = 1;
    VECTOR orientation{0, 0, 0};
    VECTOR translation{0, 0, 0};

    void Apply (SolidMesh& mesh, const StopCheck& stop = {}) const;
};

/** What an assembly hands down to its parts. A value of their own replaces it. */
struct AttributesStruct
{
    std::optional<juce::Colour> colour;
    std::optional<VECTOR> offset, orientation, translation;
    std::optional<double> scale;

    void FromXml (const juce::XmlElement& element);
    void ToXml (juce::XmlElement& element) const;
    PlacementStruct GetPlacement() const;
};

/** Where mesh files lie, and when to give up reading them. */
struct MeshSource
{
    juce::File folder;
    StopCheck stop;
    juce::int64& bytesLeft; // for mesh files
};

class Obj3dBase
{
public:
    virtual ~Obj3dBase() = default;

    // Any thread
    virtual bool FromXml (const juce::XmlElement& element, const AttributesStruct& inherited) = 0;
    virtual std::unique_ptr<juce::XmlElement> ToXml() const = 0;
    virtual void MakeSolids (const MeshSource& source) = 0; // takes as long as the mesh files are large

    // GL thread, as the destructor after Build
    virtual void Build() = 0; // sends the solids to the graphics card
    virtual void Draw (const POSITION& machine) const = 0;

    juce::String name;
    bool enable = true;
    AttributesStruct attributes;

protected:
    void ReadHead (const juce::XmlElement& element, const AttributesStruct& inherited);
    std::unique_ptr<juce::XmlElement> WriteHead (const char* tag) const;
};

class PartCls : public Obj3dBase
{
public:
    bool FromXml (const juce::XmlElement& element, const AttributesStruct& inherited) override;
    std::unique_ptr<juce::XmlElement> ToXml() const override;
    void MakeSolids (const MeshSource& source) override;
    void Build() override;
    void Draw (const POSITION& machine) const override;

private:
    void AddMeshFile (const MeshSource& source);
    void AddCylinder();
    double Get (const char* attribute, double missing = 0) const { return shape->getDoubleAttribute (attribute, missing); }
    VECTOR GetOrigin() const { return {Get ("X"), Get ("Y"), Get ("Z")}; }

    std::unique_ptr<juce::XmlElement> shape; // as the file has it; null: none
    std::vector<SolidMesh> solids;
    GLBufferList meshes;
};

class AssemblyCls : public Obj3dBase
{
public:
    bool FromXml (const juce::XmlElement& element, const AttributesStruct& inherited) override;
    std::unique_ptr<juce::XmlElement> ToXml() const override;
    void MakeSolids (const MeshSource& source) override;
    void Build() override;
    void Draw (const POSITION& machine) const override;

    const std::vector<std::unique_ptr<Obj3dBase>>& GetItems() const { return items; }

private:
    VECTOR positionFactors{0, 0, 0}; // of the axes X, Y, Z
    VECTOR rotationFactors{0, 0, 0}; // of A, B, C
    VECTOR rotationCentre{0, 0, 0};
    std::vector<std::unique_ptr<Obj3dBase>> items;
};

class RootCls
{
public:
    bool LoadFromFile (const juce::File& file, const StopCheck& stop = {});
    bool SaveToFile (const juce::File& file) const;
    void Build() { topAssembly.Build(); }
    void Draw (const POSITION& machine) const { topAssembly.Draw (machine); }

    POSITION world = POSITION::Zero(); // not 0: the machine moves the workpiece along this axis, not the tool
    AttributesStruct attributes;
    AssemblyCls topAssembly;
};

} // namespace Obj3d
