/*
 * Reads lists of points from text, from a file or from the running program, and gives the tables
 * that show them a common look. Text from any source goes through readPoints, and the caller
 * passes the POSITION member that decides which axes a line must have. The painting functions work
 * as a pair: one draws the row, the other picks a text colour that stands out on it.
 */
#include "ui/dialogs/PointTable.h"

#include "app/commands/Commands.h"
#include "app/commands/FileTypes.h"
#include "app/core/Globals.h"
#include "core/FileLines.h"
#include "interpreter/run/Program.h"

std::optional<PointList> readPoints (const juce::String& text, bool (POSITION::*wanted)() const)
{
    PointList points;
    bool comments = false, others = false;
    for (const auto& each : juce::StringArray::fromLines (text))
    {
        const auto line = each.trim();
        if (line.isEmpty())
            continue;
        bool understood = false;
        const POSITION point = POSITION::Parse (line.toStdString(), understood);
        if (line.startsWithChar ('/') || line.startsWithChar (';'))
            comments = true;
        else if (understood && (point.*wanted)())
            points.push_back (point);
        else
            others = true;
    }
    // Lines that are not understood are tolerated as soon as one point was found. Without points,
    // text of comments alone gives an empty list, while empty text or foreign lines give no
    // result.
    if (points.empty() && (others || ! comments))
        return {};
    return points;
}

std::optional<PointList> loadPoints (juce::File& lastFile, bool (POSITION::*wanted)() const)
{
    juce::String extension, filter;
    const juce::File file (Globals().commands->ShowFileDialog (FilePoints, lastFile, false, extension, filter));
    if (! file.existsAsFile())
        return {};
    lastFile = file;
    juce::StringArray lines;
    bool isDamaged = false;
    readFileLines (file, lines, isDamaged);
    auto points = isDamaged ? std::nullopt : readPoints (lines.joinIntoString ("\n"), wanted); // a surface needs them all
    if (! points)
        Globals().PostWarning (Translate (isDamaged ? "The file is damaged!" : "The file holds no points!") + "\n" +
                               file.getFullPathName());
    return points;
}

PointList measuredPoints()
{
    auto& program = *Globals().program;
    // Held for the whole loop, so that the count and the points read by index belong together.
    const std::lock_guard<std::mutex> guard (program.pointsLock);
    PointList points;
    for (int i = 0; i < program.points.GetCount(); ++i)
        if (const POSITION point = program.points.GetPosition (i); point.IsValidXYZ())
            points.push_back (point);
    return points;
}

void setUpPointTable (juce::TableListBox& table, const juce::String& columns)
{
    constexpr int width = 93;
    // Column ids start at 1 because JUCE does not allow 0 as an id.
    for (int i = 0; i < columns.length(); ++i)
        table.getHeader().addColumn (columns.substring (i, i + 1), i + 1, width, width, width,
                                     juce::TableHeaderComponent::visible);
    table.setOutlineThickness (1);
    table.setHeaderHeight (17);
    table.setRowHeight (int (juce::Font (15.0f).getHeight()) + 2);
}

void paintPointRow (juce::Graphics& g, const juce::Component& table, int row, bool selected)
{
    if (selected)
        g.fillAll (table.findColour (juce::ListBox::textColourId));
    else if (row % 2 != 0)
        g.fillAll (table.findColour (juce::ListBox::backgroundColourId).contrasting (0.05f));
}

juce::Colour getPointTextColour (const juce::Component& table, bool selected)
{
    // A selected row swaps the two colours of the list. The alpha is forced to 1 because a
    // see-through background colour would make the text vanish.
    return selected ? table.findColour (juce::ListBox::backgroundColourId).withAlpha (1.0f)
                    : table.findColour (juce::ListBox::textColourId);
}
