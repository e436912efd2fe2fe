/*
 * Loads, saves and draws a machine model: a tree of assemblies whose leaves are parts with one
 * shape each. Loading reads the XML, passes attributes down the tree and computes triangles in
 * MakeSolids, without OpenGL. Build then has to run with the GL context active to move these
 * triangles into buffers, and Draw follows the machine position by nesting matrices. The parts
 * draw only what the last Build made.
 */
#include "view3d/model/Model.h"

#include "core/Files.h"
#include "core/Xml.h"

using namespace juce::gl;

namespace Obj3d
{

namespace
{
VECTOR readVector (const juce::XmlElement& element, const char* const (&names)[3])
{
    return {element.getDoubleAttribute (names[0]), element.getDoubleAttribute (names[1]), element.getDoubleAttribute (names[2])};
}

void writeVector (juce::XmlElement& element, const char* const (&names)[3], const VECTOR& vector)
{
    for (int i = 0; i < 3; ++i)
        element.setAttribute (names[i], vector[i]);
}

constexpr const char* xyz[] = {"X", "Y", "Z"};
constexpr const char* abc[] = {"A", "B", "C"};
constexpr const char* centre[] = {"CX", "CY", "CZ"};

// Ties a tag to its member, so that FromXml and ToXml go through the same table and can't differ
// in names.
struct VectorRow
{
    const char* tag;
    std::optional<VECTOR> AttributesStruct::*value;
};
constexpr VectorRow vectorRows[] = {{"Offset", &AttributesStruct::offset},
                                    {"Orientation", &AttributesStruct::orientation},
                                    {"Translation", &AttributesStruct::translation}};
}

// ---- Attributes ----

void AttributesStruct::FromXml (const juce::XmlElement& element)
{
    // Only elements that are present replace a value; the others keep what was inherited. Below a
    // parent with scale 2, a child without Scale has 2, and one with Scale 3 has 3, not 6.
    if (const auto* own = element.getChildByName ("Color"))
        colour = juce::Colour::fromString (own->getStringAttribute ("Value"));
    if (const auto* own = element.getChildByName ("Scale"))
        scale = own->getDoubleAttribute ("Value");
    for (const auto& row : vectorRows)
        if (const auto* own = element.getChildByName (row.tag))
            this->*row.value = readVector (*own, xyz);
}

void AttributesStruct::ToXml (juce::XmlElement& element) const
{
    // Inherited values were copied into this object on reading, so they are written here as its
    // own. Reading them again gives the same result, because values replace and don't add up.
    if (colour)
        element.createNewChildElement ("Color")->setAttribute ("Value", colour->toString());
    if (scale)
        element.createNewChildElement ("Scale")->setAttribute ("Value", *scale);
    for (const auto& row : vectorRows)
        if (this->*row.value)
            writeVector (*element.createNewChildElement (row.tag), xyz, *(this->*row.value));
}

PlacementStruct AttributesStruct::GetPlacement() const
{
    const VECTOR none (0, 0, 0);
    return {offset.value_or (none), scale.value_or (1), orientation.value_or (none), translation.value_or (none)};
}

void PlacementStruct::Apply (SolidMesh& mesh, const StopCheck& stop) const
{
    // Offset, scale, turn about X, Y and Z, then translation. Without a turn, a point (1, 0, 0)
    // with offset (1, 0, 0), scale 2 and translation (0, 5, 0) ends at (4, 5, 0).
    const bool turns = ! orientation.IsZero();
    const auto turned = [&] (const VECTOR& v)
    { return turns ? v.RotatedX (orientation.X).RotatedY (orientation.Y).RotatedZ (orientation.Z) : v; };
    const auto store = [] (float (&values)[3], const VECTOR& v)
    {
        for (int i = 0; i < 3; ++i)
            values[i] = static_cast<float> (v[i]);
    };
    constexpr size_t stopInterval = 4096;
    // Asks for a stop at the first vertex and then every 4096, as asking each time would cost too
    // much. After a stop the remaining vertices keep their old values.
    for (size_t i = 0; i < mesh.vertices.size() && ! (i % stopInterval == 0 && stop && stop()); ++i)
    {
        auto& [position, normal] = mesh.vertices[i];
        // Normals are directions: they take the turn, but no offset, translation or size. A
        // negative scale mirrors all three axes, so it also reverses them.
        const VECTOR p (position[0], position[1], position[2]), n (normal[0], normal[1], normal[2]);
        store (position, turned ((p + offset) * scale) + translation);
        store (normal, turned (scale < 0 ? -n : n));
    }
    if (scale < 0) // a mirrored triangle shows its other side
        for (size_t i = 0; i + 2 < mesh.indices.size(); i += 3)
            std::swap (mesh.indices[i], mesh.indices[i + 1]);
}

// ---- Parts and assemblies ----

void Obj3dBase::ReadHead (const juce::XmlElement& element, const AttributesStruct& inherited)
{
    name = element.getStringAttribute ("Name");
    enable = element.getBoolAttribute ("Enable", true);
    // Starts from the parent's values and lays the element's own over them. Enable isn't passed
    // down; a disabled assembly hides its children by not drawing them.
    attributes = inherited;
    attributes.FromXml (element);
}

std::unique_ptr<juce::XmlElement> Obj3dBase::WriteHead (const char* tag) const
{
    auto element = std::make_unique<juce::XmlElement> (tag);
    element->setAttribute ("Name", name);
    element->setAttribute ("Enable", enable ? 1 : 0);
    attributes.ToXml (*element);
    return element;
}

bool PartCls::FromXml (const juce::XmlElement& element, const AttributesStruct& inherited)
{
    shape = nullptr;
    if (! element.hasTagName ("Part"))
        return false;
    ReadHead (element, inherited);
    // The order of this list decides, not that of the file: a part with both Sphere and Filename
    // becomes a mesh file. The element is copied because the document is gone after loading, and
    // ToXml writes it back unchanged. A part without a shape is still valid.
    for (const char* tag : {"Filename", "Cuboid", "Cylinder", "Sphere"})
        if (const auto* found = element.getChildByName (tag); found != nullptr && shape == nullptr)
            shape = std::make_unique<juce::XmlElement> (*found);
    return true;
}

std::unique_ptr<juce::XmlElement> PartCls::ToXml() const
{
    auto element = WriteHead ("Part");
    if (shape != nullptr)
        element->addChildElement (new juce::XmlElement (*shape));
    return element;
}

void PartCls::MakeSolids (const MeshSource& source)
{
    solids.clear();
    if (shape == nullptr)
        return;
    if (shape->hasTagName ("Filename"))
        AddMeshFile (source);
    else if (shape->hasTagName ("Cuboid"))
        solids.push_back (BuildBoxMesh (GetOrigin(), GetOrigin() + VECTOR (Get ("L"), Get ("W"), Get ("H"))));
    else if (shape->hasTagName ("Cylinder"))
        AddCylinder();
    else
        solids.push_back (BuildSphereMesh (GetOrigin(), 9, 18, static_cast<float> (Get ("R"))));

    // Worked into the vertices here, so Draw needs no matrix for a part. A cylinder can consist of
    // three solids, which all get the same placement.
    const auto placement = attributes.GetPlacement();
    for (auto& solid : solids)
        placement.Apply (solid, source.stop);
}

// Profiles come from other people: only what lies in the folder of the meshes is read.
void PartCls::AddMeshFile (const MeshSource& source)
{
    const auto file = fileInside (source.folder, shape->getStringAttribute ("Value"));
    // The budget is shared by the parts of the whole tree and reduced before the test, so a file
    // too large for the rest also shuts out the mesh files after it.
    if (! isRegularFile (file) || (source.bytesLeft -= file.getSize()) < 0)
        return;
    MeshTriangles triangles;
    if (ReadStlFile (file.getFullPathName(), triangles, source.stop).wasOk())
        solids.push_back (BuildMeshFromTriangles (triangles));
}

void PartCls::AddCylinder()
{
    constexpr int segments = 18;
    const int wanted = shape->getIntAttribute ("A"), axis = wanted >= 0 && wanted <= 2 ? wanted : 0;
    const auto along = axisDirection (axis);
    auto origin = GetOrigin();
    auto length = static_cast<float> (Get ("L"));
    // Without R2 the cylinder is straight; an R2 of 0 makes a cone.
    auto radius1 = static_cast<float> (Get ("R1")), radius2 = static_cast<float> (Get ("R2", Get ("R1")));
    if (length < 0) // seen from its other end: else it would be inside out
    {
        // Length -10 from 0 with radii 5 and 2 becomes length 10 from -10 with radii 2 and 5: the
        // same body. The origin has to move before the sign changes.
        origin = origin + along * length;
        length = -length;
        std::swap (radius1, radius2);
    }

    if (length != 0 || radius1 > 0 || radius2 > 0)
        solids.push_back (BuildRevolutionMesh (origin, axis, RevolutionPart::Side, segments, length, radius1, radius2));
    // A cap is a flat revolution of length 0 between the axis and the radius. The tip of a cone
    // has radius 0 and needs none.
    if (radius1 > 0)
        solids.push_back (BuildRevolutionMesh (origin, axis, RevolutionPart::BottomCap, segments, 0, 0, radius1));
    if (radius2 > 0)
        solids.push_back (BuildRevolutionMesh (origin + along * length, axis, RevolutionPart::TopCap, segments, 0, radius2, 0));
}

void PartCls::Build()
{
    meshes.clear();
    for (const auto& solid : solids)
        meshes.push_back (GLBufferStruct::CreateLit (GL_TRIANGLES, solid.vertices, solid.indices));
    // The buffers hold the data now, so the memory is given back. A second Build without
    // MakeSolids before it would therefore leave the part empty.
    solids = {};
}

void PartCls::Draw (const POSITION&) const
{
    // A part with no colour, neither its own nor inherited, counts as fully transparent and isn't
    // drawn.
    const auto colour = attributes.colour.value_or (juce::Colours::transparentBlack);
    if (! enable || colour.isTransparent()) // it would hide what is behind it
        return;
    glEnable (GL_LIGHTING);
    glPolygonMode (GL_FRONT_AND_BACK, GL_FILL);
    glColor4f (colour.getFloatRed(), colour.getFloatGreen(), colour.getFloatBlue(), colour.getFloatAlpha());
    meshes.Draw();
}

bool AssemblyCls::FromXml (const juce::XmlElement& element, const AttributesStruct& inherited)
{
    if (! element.hasTagName ("Assembly"))
        return false;
    ReadHead (element, inherited);
    if (const auto* position = element.getChildByName ("Position"))
        positionFactors = readVector (*position, xyz);
    if (const auto* rotation = element.getChildByName ("Rotation"))
    {
        rotationFactors = readVector (*rotation, abc);
        rotationCentre = readVector (*rotation, centre);
    }
    if (const auto* children = element.getChildByName ("Items"))
        for (const auto* child : children->getChildIterator())
        {
            std::unique_ptr<Obj3dBase> item;
            if (child->hasTagName ("Assembly"))
                item = std::make_unique<AssemblyCls>();
            else if (child->hasTagName ("Part"))
                item = std::make_unique<PartCls>();
            else
                continue;
            // The attributes are already merged with those from above, so values reach any depth.
            // Items with other tags are skipped and won't be in a saved file.
            item->FromXml (*child, attributes);
            items.push_back (std::move (item));
        }
    return true;
}

std::unique_ptr<juce::XmlElement> AssemblyCls::ToXml() const
{
    auto element = WriteHead ("Assembly");
    writeVector (*element->createNewChildElement ("Position"), xyz, positionFactors);
    auto* rotation = element->createNewChildElement ("Rotation");
    writeVector (*rotation, abc, rotationFactors);
    writeVector (*rotation, centre, rotationCentre);
    auto* children = element->createNewChildElement ("Items");
    for (const auto& item : items)
        children->addChildElement (item->ToXml().release());
    return element;
}

void AssemblyCls::MakeSolids (const MeshSource& source)
{
    for (const auto& item : items)
        item->MakeSolids (source);
}

void AssemblyCls::Build()
{
    for (const auto& item : items)
        item->Build();
}

// Turned about the centre, then moved, both as the axes say.
void AssemblyCls::Draw (const POSITION& machine) const
{
    if (! enable || items.empty())
        return;
    // Children draw inside this scope, so movements add up down the tree, while the siblings of
    // this assembly don't see them.
    const MatrixScope matrix;
    // OpenGL applies the last call to the vertices first. For a half turn about Z with the centre
    // at x = 10, a point at 12 goes to 2, -2 and back to 8, then gets the translation. An axis
    // without a valid position counts as 0.
    glTranslate (positionFactors * machine.GetXYZ().ValidOrZero());
    glTranslate (rotationCentre);
    glRotate (rotationFactors * machine.GetABC().ValidOrZero());
    glTranslate (-rotationCentre);
    for (const auto& item : items)
        item->Draw (machine);
}

// ---- The file ----

bool RootCls::LoadFromFile (const juce::File& file, const StopCheck& stop)
{
    *this = {};
    // The object was emptied above, so after a failure nothing of the model before is left, though
    // parts of the new one may be.
    const auto document = readXml (file);
    if (document == nullptr || ! document->hasTagName ("Object"))
        return false;
    if (const auto* axes = document->getChildByName ("World"))
        for (int axis = 0; axis < axisCount; ++axis)
            world.values[axis] = axes->getDoubleAttribute (juce::String::charToString (axisLetterFromIndex (axis)));
    attributes.FromXml (*document);
    const auto* top = document->getChildByName ("Assembly");
    if (top == nullptr || ! topAssembly.FromXml (*top, attributes))
        return false;
    // Lives only for this call, as the budget of all mesh files together. The triangles still wait
    // for Build afterwards.
    auto bytesLeft = mostMeshBytes;
    topAssembly.MakeSolids ({file.getSiblingFile ("3dObj"), stop, bytesLeft});
    return true;
}

bool RootCls::SaveToFile (const juce::File& file) const
{
    juce::XmlElement document ("Object");
    auto* axes = document.createNewChildElement ("World");
    // The first three axes are always written, the others only if they aren't 0. Loading reads a
    // missing one as 0, so nothing is lost.
    for (int axis = 0; axis < axisCount; ++axis)
        if (axis < 3 || world.values[axis] != 0)
            axes->setAttribute (juce::String::charToString (axisLetterFromIndex (axis)), world.values[axis]);
    attributes.ToXml (document);
    document.addChildElement (topAssembly.ToXml().release());
    return document.writeTo (file);
}

} // namespace Obj3d
