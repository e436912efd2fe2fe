#pragma once

#include "converters/BoardConverter.h"
#include "converters/gerber/Copper.h"

// Mills a circuit board from one of its layers: insulates the copper, clears around it, marks and drills the pads. Each operation
// is a layer of the program with a tool of its own.
class Gerber2GCode : public BoardConverter<ImportGerberData>
{
public:
    using BoardConverter::BoardConverter;

private:
    using Paths = ClipperLib::Paths;

    bool Convert() override;
    bool AddOperations();
    bool MergeCopper (std::shared_ptr<Gerber::Board> drawn, Gerber::CopperParts parts);
    void AddPads (const char* layer, int tool, const std::array<bool, 5>& kinds);
    void AddCenterlines();
    bool AddOutlines();
    bool AddIsolation();
    bool GrowCopper (double distance, Paths& outlines);
    bool ClearCopper();
    bool Hatch (const Paths& outlines);
    bool Arrange();
    void JoinRows();
    void WriteHeader();
    bool WriteLayers();

    ShapeLayer& GetCutLayer (const char* name);
    // One part of the work after the other
    Gerber::Progress NextPhase();

    const std::shared_ptr<Gerber::Board> board = std::make_shared<Gerber::Board>();
    std::shared_ptr<Gerber::Areas> copper;
    int phase = 0, phases = 1;
};
