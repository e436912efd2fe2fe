/*
 * Builds the program's icons from a table of path strings and hands them out as SVG text or as
 * path data. A lookup by command or by name finds an entry, its lines are stroked, its areas and
 * letters are added, and the outline is written once into a cache that serves later calls. The
 * emergency stop and the logo are drawn by code of their own instead of the table, yet go through
 * the same cache. The returned pointers lead into that cache, so callers must not free them.
 * Nothing here locks, so callers have to keep to one thread.
 */
#include "ui/widgets/Icons.h"

#include "app/commands/CommandIds.h"
#include "ui/widgets/LookAndFeel.h"

// Every icon lies in a square of 50 and is drawn with one pen, in the syntax of SVG paths: lines, filled areas and letters. What
// leaves here are filled outlines, which keep their weight in every size and colour.
namespace
{
// In units of the square of 50. Half of it, 1.6, falls on each side of a line, so lines need that
// much distance from the edge or the view box cuts them. With round ends a line of 0.1, such as
// "M21 20 V20.1", becomes a dot about 3.2 wide.
constexpr float pen = 3.2f;
constexpr float side = 50.0f;

// A text and the box it is centred in. The text is only pointed to, so it has to be a literal or
// live as long as the table.
struct Letters
{
    const char* text = nullptr;
    float x = 0, y = 0, width = 0, height = 0;
};

// The name is also the key in the cache, so it must be unique: of two entries with one name, the
// lookup finds only the first, and both would share one drawing.
struct Artwork
{
    int command; // 0 for icons that only have a name
    const char* name;
    const char* lines;
    // Filled as they are, without the pen: the square of Stop is 32 wide, while the same square
    // among the lines would come out at 35.2.
    const char* areas = "";
    Letters letters = {};
};

constexpr const char* cube = "M25 4 L44 14.5 V35.5 L25 46 L6 35.5 V14.5 Z M6 14.5 L25 25 L44 14.5 M25 25 V46";
// The circle is made of two half arcs, since an SVG arc that ends where it starts draws nothing.
// The compiler can't join a pointer to a literal, so ZoomIn, ZoomOut and ZoomPart repeat this path
// in full and have to be changed along with it.
constexpr const char* lens = "M5 20 A15 15 0 1 1 35 20 A15 15 0 1 1 5 20 Z M31 31 L45 45";
constexpr const char* goRight = "M5 40 H44 M36 32 L44 40 L36 48";
constexpr const char* origin = "M12 33 H22 M12 40 H22 M30 36.5 A6 9 0 1 1 42 36.5 A6 9 0 1 1 30 36.5 Z"; // "= 0"
constexpr Letters above (const char* text)
{
    // The box covers the upper 28 of the 50. The arrow of goRight begins at y = 32, or 30.4 with
    // its stroke, and so stays clear of it.
    return {text, 0, 0, side, 28};
}

// Searched from the top, and the first match wins. Commands that share a picture with another one
// get no entry here but one in the map in getCommandIcon.
const Artwork artworks[] = {
    {Command::openProgram, "Open", "M27 6 H44 V44 H27 M5 25 H29 M19 14 L30 25 L19 36"},
    {Command::start, "Start", "", "M12 6 L43 25 L12 44 Z"},
    {Command::stop, "Stop", "", "M9 9 H41 V41 H9 Z"},
    {Command::pauseOrGoOn, "Pause", "", "M11 8 H20 V42 H11 Z M30 8 H39 V42 H30 Z"},
    {Command::topView, "TopView", cube, "M25 4 L44 14.5 L25 25 L6 14.5 Z"},
    {Command::sideView, "SideView", cube, "M25 25 L44 14.5 V35.5 L25 46 Z"},
    {Command::frontView, "FrontView", cube, "M25 25 L6 14.5 V35.5 L25 46 Z"},
    {Command::perspectiveView, "PerspectiveView", cube},
    {Command::zoomIn, "ZoomIn", "M5 20 A15 15 0 1 1 35 20 A15 15 0 1 1 5 20 Z M31 31 L45 45 M20 12.5 V27.5 M12.5 20 H27.5"},
    {Command::zoomOut, "ZoomOut", "M5 20 A15 15 0 1 1 35 20 A15 15 0 1 1 5 20 Z M31 31 L45 45 M12.5 20 H27.5"},
    {Command::zoomPosition, "ZoomPosition", lens, "M15 20 A5 5 0 1 1 25 20 A5 5 0 1 1 15 20 Z"},
    {Command::zoomPart, "ZoomPart", "M5 20 A15 15 0 1 1 35 20 A15 15 0 1 1 5 20 Z M31 31 L45 45 M13.5 14.5 H26.5 V25.5 H13.5 Z"},
    {Command::mist, "Mist",
     "M17 5 H33 V13 H17 Z M21 20 V20.1 M29 20 V20.1 M16 28 V28.1 M25 28 V28.1 M34 28 V28.1 M11 36 V36.1 M20.5 36 V36.1 "
     "M29.5 36 V36.1 M39 36 V36.1 M7 44 V44.1 M16 44 V44.1 M25 44 V44.1 M34 44 V44.1 M43 44 V44.1"},
    {Command::flood, "Flood", "M17 5 H33 V13 H17 Z M21 18 V35 M29 18 V35 M5 43 Q10 37 15 43 T25 43 T35 43 T45 43"},
    {Command::spindle, "Spindle",
     "M14 5 H36 V18 H14 Z M18 18 L21 29 H29 L32 18 M25 29 V45 M10 36 A15 5 0 0 0 40 36 M40 36 L35 33 M40 36 L42.5 41"},
    {Command::moveToZero, "MoveToZero", goRight, "", above ("0")},
    {Command::moveXYToZero, "MoveXYToZero", goRight, "", above ("XY")},
    {Command::moveToG28, "MoveToG28", goRight, "", above ("G28")},
    {Command::moveToG30, "MoveToG30", goRight, "", above ("G30")},
    {Command::workOffsetToZero, "RemoveOffset",
     "M9 4 V41 H46 M4 10 L9 4 L14 10 M40 36 L46 41 L40 46 M21 9 L39 27 M39 9 L21 27"}, // axes, crossed out
    {Command::workXYToZero, "ZeroXY", origin, "", above ("XY")},
    {Command::workZToZero, "ZeroZ", origin, "", above ("Z")},
    {Command::measureWorkHeight, "MeasureHeight", "M25 5 V31 M15 21 L25 31 L35 21 M5 39 H45 V45 H5 Z"},
    {Command::measureToolLength, "MeasureLength",
     "M8 5 H24 V14 H8 Z M12 14 V39 L16 45 L20 39 V14 M38 7 V43 M32 13 L38 7 L44 13 M32 37 L38 43 L44 37"},
    {Command::home, "Home", "M5 25 L25 7 L45 25 M11 21 V44 H39 V21 M20 44 V30 H30 V44"},

    {0, "Save", "M7 7 H36 L43 14 V43 H7 Z M15 7 V18 H33 V7 M14 43 V28 H36 V43"},
    {0, "Delete", "M7 12 H43 M18 12 V6 H32 V12 M11 12 L14 45 H36 L39 12 M21 20 V37 M29 20 V37"},
    {0, "Verify", "M7 27 L20 40 L43 11"},
    {0, "Close", "M25 5 V24 M14 12 A17.5 17.5 0 1 0 36 12"},
    {0, "Pin", "M18 5 H32 M20 5 V20 L13 29 H37 L30 20 V5 M25 29 V46"},
    {0, "Copy", "M6 6 H30 V34 H6 Z M37 15 H44 V44 H18 V41 M12 15 H24 M12 24 H24"},
    {0, "Clear", "M6 9 H44 M6 20 H24 M6 31 H19 M28 26 L44 43 M44 26 L28 43"},
    {0, "Refresh", "M7 22 A18.5 18.5 0 0 1 41 17 M42 6 V18 H30 M43 28 A18.5 18.5 0 0 1 9 33 M8 44 V32 H20"},
    {0, "Computer", "M5 7 H45 V34 H5 Z M25 34 V43 M15 43 H35"},
    {0, "USB", "M25 9 V39 M25 31 L13 24 V17 M25 26 L37 19 V15",
     "M25 2 L30 10 H20 Z M20 42 A5 5 0 1 1 30 42 A5 5 0 1 1 20 42 Z "
     "M10 14 A3 3 0 1 1 16 14 A3 3 0 1 1 10 14 Z M34 9 H40 V15 H34 Z"},
    {0, "USB HID",
     "M14 13 H36 Q46 13 46 27 Q46 40 40 38 L33 31 H17 L10 38 Q4 40 4 27 Q4 13 14 13 Z M16 18 V27 M11.5 22.5 H20.5 "
     "M32 22.5 V22.6 M38 22.5 V22.6"},
    {0, "Device",
     "M12 12 H38 V38 H12 Z M20 20 H30 V30 H20 Z M18 4 V12 M25 4 V12 M32 4 V12 M18 38 V46 M25 38 V46 M32 38 V46 "
     "M4 18 H12 M4 25 H12 M4 32 H12 M38 18 H46 M38 25 H46 M38 32 H46"},
    {0, "Camera", "M5 13 H33 V37 H5 Z M33 21 L45 14 V36 L33 29"},
    {0, "Zoom", lens},
    {0, "Color", "M25 5 Q42 25 38 35 A14 14 0 0 1 12 35 Q8 25 25 5 Z", "M25 8 V45 A13 13 0 0 1 12 35 Q9 26 25 8 Z"},
    {0, "Upload", "M25 33 V6 M14 17 L25 6 L36 17 M6 33 V44 H44 V33"},
    {0, "Download", "M25 6 V33 M14 22 L25 33 L36 22 M6 33 V44 H44 V33"},
    {0, "Undo", "M16 6 L6 16 L16 26 M6 16 H31 A13 13 0 0 1 31 42 H14"},
    {0, "Redo", "M34 6 L44 16 L34 26 M44 16 H19 A13 13 0 0 0 19 42 H36"},
    {0, "Feed", "M5 40 A20.5 20.5 0 1 1 45 40 M25 33 L35 19 M12 35 H13 M37 35 H38 M25 18 V19",
     "M21 34 A4 4 0 1 1 29 34 A4 4 0 1 1 21 34 Z"},
    {0, "Traverse", "M7 9 L23 25 L7 41 M25 9 L41 25 L25 41"},
    {0, "Jog", "M25 5 V45 M5 25 H45 M18 12 L25 5 L32 12 M18 38 L25 45 L32 38 M12 18 L5 25 L12 32 M38 18 L45 25 L38 32"},
    {0, "Plus", "M25 8 V42 M8 25 H42"},
    {0, "Minus", "M8 25 H42"},
    {0, "Menu", "M7 11 H43 M7 25 H43 M7 39 H43"},
    {0, "Reset", "M8 44 V31 M19 44 V31 M30 44 V31 M41 44 V31 M16 5 L7 13 L16 21 M7 13 H36 A5 5 0 0 1 41 18 V22"},
    {0, "Decrease", "M8 44 V12 M18 44 V21 M28 44 V30 M38 30 V44 M31 37 L38 44 L45 37 M38 30 V6"},
    {0, "Increase", "M8 44 V36 M18 44 V27 M28 44 V18 M38 44 V6 M31 13 L38 6 L45 13"},
};

// Adds the letters as outlines, so whoever draws the icon needs no font. They stay on one line and
// may be squeezed to half their width, which gives "G28" a chance to fit at full height.
void addLetters (juce::Path& path, const Letters& letters)
{
    if (letters.text == nullptr)
        return;
    juce::GlyphArrangement glyphs;
    glyphs.addFittedText (makeDisplayFontBold (letters.height), letters.text, letters.x, letters.y, letters.width, letters.height,
                          juce::Justification::centred, 1, 0.5f);
    glyphs.createPath (path);
}

// Joins the three parts of an entry into one path that only has to be filled. Everything stays in
// the square of 50; makeShape scales it afterwards.
juce::Path outlineOf (const Artwork& artwork)
{
    juce::Path path;
    const auto lines = juce::Drawable::parseSVGPath (artwork.lines);
    // Stroking replaces whatever the target path holds, so it has to come before the areas and
    // letters are added. Entries such as Start have no lines and skip it.
    if (! lines.isEmpty())
        juce::PathStrokeType (pen, juce::PathStrokeType::curved, juce::PathStrokeType::rounded).createStrokedPath (path, lines);
    path.addPath (juce::Drawable::parseSVGPath (artwork.areas));
    addLetters (path, artwork.letters);
    return path;
}

// Holds each drawing under its key from its first use on. Nothing is ever removed or rewritten,
// and a std::map doesn't move its elements when others are added, so the pointers given out stay
// valid until the program ends.
struct Cache
{
    IconData Keep (const juce::String& key, const std::function<void (juce::MemoryOutputStream&)>& write)
    {
        // A new key gets an empty block here, and that emptiness is the sign that it still has to
        // be written.
        auto& block = blocks[key];
        if (block.isEmpty())
        {
            // The stream may make the block larger than its content and trims it only when it is
            // destroyed. So it has to go out of scope before the size is read below.
            juce::MemoryOutputStream stream (block, false);
            write (stream);
        }
        return {block.getData(), block.getSize()};
    }

    std::map<juce::String, juce::MemoryBlock> blocks;
};

Cache& cache()
{
    static Cache instance;
    return instance;
}

// The prefix keeps SVG text apart from path data: "svg Save" and "shape Save" are two blocks. The
// content is only asked for while the block is empty, so it must depend on nothing but the key.
IconData keepSvg (const juce::String& key, const std::function<juce::String()>& content)
{
    return cache().Keep (
        "svg " + key,
        [&] (juce::MemoryOutputStream& stream)
        {
            stream << "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"50\" height=\"50\" viewBox=\"0 0 50 50\">" << content()
                   << "</svg>";
        });
}

// Gives null data for a missing entry. The path's text holds absolute coordinates behind small
// letters, which SVG would read as relative ones; hence the capitals.
IconData svgOf (const Artwork* artwork)
{
    if (artwork == nullptr)
        return {};
    // The toolkit's text form of a path is that of SVG but for the case of its letters.
    return keepSvg (artwork->name, [&] { return "<path d=\"" + outlineOf (*artwork).toString().toUpperCase() + "\"/>"; });
}

template <typename Condition>
const Artwork* find (Condition condition)
{
    const auto* found = std::find_if (std::begin (artworks), std::end (artworks), condition);
    return found != std::end (artworks) ? found : nullptr;
}

// Upper and lower case count: "save" doesn't find "Save".
const Artwork* findByName (const juce::String& name)
{
    return find ([&] (const Artwork& artwork) { return name == artwork.name; });
}

// A hexagon with an X. Its y grows upwards, as window icons want it.
juce::Path makeLogo()
{
    // The hexagon has its centre at y = -25 and a corner at the top. A radius of 46 and half the
    // stroke of 8 reach 50 up and down, so the logo is about 100 high. createImageFromPathData
    // relies on this ratio of height and centre when it flips the path.
    juce::Path lines;
    lines.addPolygon ({0, -25}, 6, 46, 0);
    auto cross = juce::Drawable::parseSVGPath ("M-17 -45 L17 -5 M17 -45 L-17 -5");
    juce::Path logo;
    juce::PathStrokeType (8, juce::PathStrokeType::curved, juce::PathStrokeType::rounded).createStrokedPath (logo, lines);
    // The cross is stroked into itself and then added. Stroked straight into the logo, it would
    // wipe out the hexagon.
    juce::PathStrokeType (11, juce::PathStrokeType::curved, juce::PathStrokeType::rounded).createStrokedPath (cross, cross);
    logo.addPath (cross);
    return logo;
}

// The logo comes first, then the icons, then single characters; any other name leaves the path
// empty. Only icons and letters are fitted to the square of 36, while the logo keeps its own
// measure.
juce::Path makeShape (const juce::String& name)
{
    constexpr float shapeSide = 36.0f;
    if (name == "Logo")
        return makeLogo();
    juce::Path path;
    if (const auto* artwork = findByName (name))
    {
        path = outlineOf (*artwork);
        // From 50 to 36 is a factor of 0.72, which thins the pen from 3.2 to about 2.3.
        path.applyTransform (juce::AffineTransform::scale (shapeSide / side));
    }
    else if (name.length() == 1)
    {
        juce::GlyphArrangement glyphs;
        glyphs.addFittedText (makeDisplayFontBold (shapeSide), name, 0, 0, shapeSide, shapeSide, juce::Justification::centred, 1);
        glyphs.createPath (path);
    }
    return path;
}
}

IconData getCommandIcon (int commandId)
{
    // The key shares its prefix with the names of the table, so no entry may be called the same.
    if (commandId == Command::emergencyStop) // in colours of its own
        return keepSvg ("349",
                        []
                        {
                            return juce::String (
                                "<circle cx=\"25\" cy=\"25\" r=\"24\" fill=\"#d8101c\"/>"
                                "<path d=\"M16 16 L34 34 M34 16 L16 34\" fill=\"none\" stroke=\"#ffffff\" stroke-width=\"6\" "
                                "stroke-linecap=\"round\"/>");
                        });
    // What a command does to the work position and to the coordinate system looks the same.
    static const std::map<int, int> sameAs = {{Command::systemOffsetToZero, Command::workOffsetToZero},
                                              {Command::systemXYToZero, Command::workXYToZero},
                                              {Command::systemZToZero, Command::workZToZero},
                                              {Command::measureSystemHeight, Command::measureWorkHeight}};
    // Looked up once, without following chains: the command on the right needs an entry of its own
    // in the table.
    const auto same = sameAs.find (commandId);
    const int id = same != sameAs.end() ? same->second : commandId;
    // Without the test for 0, a command of 0 would match the first entry that only has a name, and
    // get the picture of Save.
    return id == 0 ? IconData() : svgOf (find ([id] (const Artwork& artwork) { return artwork.command == id; }));
}

// The icons of commands can be had by name, too, such as "Start". An unknown name gives null data.
IconData getPaneIcon (const juce::String& name)
{
    return svgOf (findByName (name));
}

IconData getShape (const juce::String& name)
{
    return cache().Keep ("shape " + name,
                         [&] (juce::MemoryOutputStream& stream) { makeShape (name).writePathToStream (stream); });
}
