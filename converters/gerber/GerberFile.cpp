/*
 * Turns the text of a Gerber file into a Board. readBoard cuts the text into commands at the star
 * and percent signs and hands them in file order to one Reader. That Reader keeps the state that
 * commands leave for later ones, such as units, drawing mode, position and aperture, and appends
 * apertures, elements and remarks to the Board. The order matters, because a number is scaled by
 * the format and units in force when it is read. The first wrong command ends the reading with
 * Board::failed set; a fully read board is still checked for outlines that are too tangled to
 * fill.
 */
#include "converters/gerber/GerberFile.h"

#include "core/StringUtils.h"
#include "core/Vector.h"

namespace Gerber
{
namespace
{
// How many digits of a coordinate stand before and after the point that the file leaves out. With
// 3 decimals, 12345 is 12.345 units.
struct Format
{
    int integers = 2, decimals = 3; // digits
};

// Holds pointers into the board it fills: one to the chosen aperture, one to the element being
// drawn. Both rest on how Board stores them, so a change of container there has to be checked
// here.
class Reader
{
public:
    // Until a command sets the units, numbers count as inches.
    Reader (Board& result, double tolerance) : board (result) { drawing = {tolerance, mmPerInch}; }

    // Either a command, or all that stands between two percent signs. False: it is wrong.
    bool Read (const std::string& text, bool isBlock, int lineNumber)
    {
        line = lineNumber;
        // A macro goes on whole, as the stars in it part its own statements and not commands.
        if (text.compare (0, 2, "AM") == 0)
            return AddMacro (text);
        std::vector<std::string> commands;
        splitString (text, '*', commands, true);
        for (const auto& command : commands)
        {
            // Drawing commands have an effect only outside of percent signs; within them they are
            // skipped without a remark.
            const bool draws = std::strchr ("GDXY", command[0]) != nullptr;
            if (draws && isBlock)
                continue;
            if (! (draws ? Draw (command) : Set (command)))
                return false;
        }
        return true;
    }

private:
    enum Mode
    {
        Linear = 1,
        Clockwise,
        CounterClockwise
    };

    // Returns false so that callers can write "return Fail (...)" or "|| Fail (...)". A failure
    // that passes through two of them leaves two remarks, as "Macro missing" and then "AD" do.
    bool Fail (const char* what)
    {
        board.remarks.push_back (std::string (";ERROR: ") + what + "; line:" + std::to_string (line));
        return false;
    }
    bool Ignore (const std::string& code)
    {
        // These five codes are reported without the line.
        const std::string place =
            std::strstr ("SF IO PF KO RO", code.c_str()) == nullptr ? "; line:" + std::to_string (line) : "";
        board.remarks.push_back ((code == "SR" ? ";Unsupported code " : ";Unsupported & deprecated code ") + code + place);
        return true;
    }

    // The characters of a number, up to the first that can't belong to one
    static std::string NumberAt (const std::string& text, size_t at)
    {
        // Blanks inside a number are dropped: in "X1 200Y5" the number at 1 is "1200", and the Y
        // ends it. A start beyond the text gives an empty string, which ValueAt turns into 0.
        const size_t end = text.find_first_not_of ("0123456789+-. ", at);
        std::string number = text.substr (std::min (at, text.size()), end == std::string::npos ? end : end - at);
        number.erase (std::remove (number.begin(), number.end(), ' '), number.end());
        return number;
    }
    static double ValueAt (const std::string& text, size_t at) { return juce::String (NumberAt (text, at)).getDoubleValue(); }
    static bool Has (const std::string& text, char letter, size_t& behind)
    {
        // If the letter is missing, npos + 1 wraps around to 0, which the next line takes as not
        // found. A letter at the very end has no value and counts as missing too.
        behind = text.find (letter) + 1;
        return behind > 0 && behind < text.size();
    }
    // The value after a letter, if there is one
    static double ValueOf (const std::string& text, char letter, double otherwise)
    {
        size_t behind;
        return Has (text, letter, behind) ? ValueAt (text, behind) : otherwise;
    }

    // Parameters

    bool Set (const std::string& command)
    {
        // A parameter ends the element being drawn. The next drawing move starts a new one, which
        // then picks up a changed polarity.
        element = nullptr;
        const std::string code = command.substr (0, 2);
        const auto begins = [&] (const char* text) { return command.compare (0, std::strlen (text), text) == 0; };
        if (code == "FS")
            return SetFormat (command);
        if (code == "MO" || code == "LP")
        {
            const bool units = code == "MO";
            if (! begins (units ? "MOIN" : "LPD") && ! begins (units ? "MOMM" : "LPC"))
                return Fail (units ? "MO" : "LP");
            // Affects later numbers only; what has been read is already in mm.
            if (units)
                drawing.mmPerUnit = begins ("MOIN") ? mmPerInch : 1;
            else
                clears = begins ("LPC");
            return true;
        }
        if (code == "AD")
            return AddAperture (command) || Fail ("AD");
        if (code == "SR")
            return Ignore (code);
        if (code == "IP" && ! begins ("IPPOS") && ! begins ("IPNEG"))
            return Fail ("IP");

        // What changes the picture in a way that isn't supported is named; what leaves it as it is, is not.
        const double a = ValueOf (command, 'A', 0), b = ValueOf (command, 'B', 0);
        // For example, "OFA0B0" passes in silence while "OFA0.1B0" gets a remark. The last case
        // also catches codes that are unknown here: they get a remark, and reading goes on.
        const bool changes = code == "AS"   ? ! begins ("ASAXBY")
                             : code == "IP" ? begins ("IPNEG")
                             : code == "IR" ? ValueAt (command, 2) != 0
                             : code == "MI" ? a == 1 || b == 1
                             : code == "OF" ? a != 0 || b != 0
                             : code == "SF" ? ValueOf (command, 'A', 1) != 1 || ValueOf (command, 'B', 1) != 1
                             : code == "IJ" ? command != "IJ" && ! begins ("IJALBL")
                                            : code != "IN" && code != "LN" && command[0] != 'M';
        return ! changes || Ignore (code);
    }

    bool SetFormat (const std::string& command)
    {
        // Gives 0 where there is no digit, also past the end. "FSLAX24Y24" sets xFormat and
        // yFormat to 2 integers and 4 decimals; the loop then meets the digits themselves and
        // skips them.
        const auto digitAt = [&] (size_t i) { return i < command.size() && std::isdigit (command[i]) ? command[i] - '0' : 0; };
        for (size_t i = 2; i < command.size(); ++i)
            switch (command[i])
            {
                case 'A': incremental = false; break;
                case 'I': incremental = true; break;
                case 'L': padsDigits = false; break;
                case 'T': padsDigits = true; break;
                case 'X':
                case 'Y': (command[i] == 'X' ? xFormat : yFormat) = Format{digitAt (i + 1), digitAt (i + 2)}; break;
                default: break;
            }
        return true;
    }

    // "AMname*statement*statement": the first one of a name counts.
    bool AddMacro (const std::string& text)
    {
        element = nullptr;
        std::vector<std::string> statements;
        splitString (text, '*', statements, false);
        const std::string name = statements[0].substr (2);
        statements.erase (statements.begin());
        // The star that closes the last statement leaves an empty one behind. It has to go, since
        // Macro::Run rejects an empty statement and the aperture would fail.
        while (! statements.empty() && statements.back().empty())
            statements.pop_back();
        macros.emplace (name, std::move (statements));
        return true;
    }

    // "ADD10C,0.5X0.2"
    bool AddAperture (const std::string& command)
    {
        // In "ADD10C,0.5X0.2" the name begins at 5, so the code is 10, the name "C" and the
        // modifiers 0.5 and 0.2.
        const size_t nameAt = command.find_first_not_of ("0123456789", 3);
        if (command.size() < 5 || command[2] != 'D' || nameAt == std::string::npos)
            return false;
        const size_t comma = command.find (',', nameAt);
        const std::string name = command.substr (nameAt, comma == std::string::npos ? comma : comma - nameAt);
        std::vector<std::string> texts;
        if (comma != std::string::npos)
            splitString (command.substr (comma + 1), 'X', texts, false);
        std::vector<double> modifiers;
        for (const auto& text : texts)
            modifiers.push_back (ValueAt (text, 0));

        std::optional<Aperture> aperture;
        // The built-in shapes come first, so a macro named by just one of these letters is not
        // looked up. They need at least one modifier.
        if (name.size() == 1 && std::strchr ("CROP", name[0]) != nullptr)
        {
            if (modifiers.empty() ||
                ! std::all_of (modifiers.begin(), modifiers.end(), [] (double v) { return std::abs (v) < largest; }))
                return false;
            aperture = makeAperture (name[0], modifiers, drawing);
        }
        else
        {
            // The macro has to be defined before the aperture that uses it. Its statements are
            // worked out here, with the modifiers of this aperture.
            const auto macro = macros.find (name);
            if (macro == macros.end())
                return Fail ("Macro missing");
            aperture = makeMacroAperture (macro->second, modifiers, drawing);
            if (! aperture)
                return Fail ("Macro definition");
        }
        if (! aperture)
            return false;
        aperture->code = juce::String (command.substr (3, nameAt - 3)).getIntValue();
        // Elements point to their apertures. Adding at the end of a deque leaves such pointers
        // valid, which a vector would not. If a code is defined twice, the search in Move finds
        // the first.
        board.apertures.push_back (std::move (*aperture));
        return true;
    }

    // Drawing

    bool Draw (std::string command)
    {
        // Takes the G codes off the front one by one, then treats the rest as a move. "G01X100D01"
        // sets the mode to Linear and leaves "X100D01".
        while (command[0] == 'G')
        {
            const size_t end = command.find_first_not_of ("0123456789", 1);
            const int code = juce::String (command.substr (1, end == std::string::npos ? end : end - 1)).getIntValue();
            if (code == 4)
                return true; // a comment
            if (! SetMode (code))
                return Fail ("G");
            command = end == std::string::npos ? std::string() : juce::String (command.substr (end)).trim().toStdString();
            if (command.empty())
                return true;
            // A parameter may follow a G code without percent signs.
            if (std::strchr ("GDXYIJ", command[0]) == nullptr)
                return Set (command);
        }
        return Move (command) || Fail ("D");
    }

    bool SetMode (int code)
    {
        // 54 and 55 are accepted without effect, because the D number behind them already chooses
        // the aperture or the operation. An unknown code makes the file fail.
        switch (code)
        {
            case 1:
            case 2:
            case 3: mode = Mode (code); return true;
            case 36:
            case 37: inRegion = code == 36; return true;
            case 70:
            case 71: drawing.mmPerUnit = code == 70 ? mmPerInch : 1; return true;
            case 74:
            case 75: fullArcs = code == 75; return true;
            case 90:
            case 91: incremental = code == 91; return true;
            case 54:
            case 55: return true;
            default: return false;
        }
    }

    // Where zeros at the end are left out, they are put back before the point is set. With 2
    // integers and 4 decimals "015" becomes "015000", which is 1.5 units, or 38.1 mm if these are
    // inches. A sign takes one more place, so "-015" is filled up to seven characters.
    double GetCoordinate (const std::string& command, size_t at, const Format& format) const
    {
        std::string digits = NumberAt (command, at);
        const bool hasSign = ! digits.empty() && (digits[0] == '-' || digits[0] == '+');
        if (padsDigits)
            digits.resize (std::max (digits.size(), size_t (format.integers + format.decimals) + hasSign), '0');
        return juce::String (digits).getDoubleValue() / std::pow (10.0, format.decimals) * drawing.mmPerUnit;
    }

    bool Move (const std::string& command)
    {
        size_t at;
        Point target = current, centre;
        if (Has (command, 'X', at))
            target.x = GetCoordinate (command, at, xFormat) + (incremental ? current.x : 0);
        if (Has (command, 'Y', at))
            target.y = GetCoordinate (command, at, yFormat) + (incremental ? current.y : 0);
        if (mode != Linear)
        {
            if (Has (command, 'I', at))
                centre.x = GetCoordinate (command, at, xFormat);
            if (Has (command, 'J', at))
                centre.y = GetCoordinate (command, at, yFormat);
        }
        // Without a D the last operation holds, so "X100" after a D01 draws again. The limits keep
        // the conversion to int within range.
        if (Has (command, 'D', at))
            operation = int (juce::jlimit (-1.0, 1e9, ValueAt (command, at)));
        // Written as a negation so that a NaN fails as well.
        if (! (std::abs (target.x) < largest && std::abs (target.y) < largest && std::hypot (centre.x, centre.y) < largest))
            return false;

        // 1 draws, 2 only moves, 3 flashes and higher numbers choose an aperture. From 2 on the
        // element is let go first; a flash added to the vector could move the elements in memory
        // and leave the pointer dangling.
        if (operation == 1)
            DrawTo (target, centre);
        else if (operation > 0)
            element = nullptr;
        if (operation == 3)
            board.elements.push_back ({Element::Flash, aperture, clears, {target}});
        if (operation > 3)
        {
            // An unknown code is no error here: the elements that follow have no aperture.
            const auto found = std::find_if (board.apertures.begin(), board.apertures.end(),
                                             [this] (const Aperture& a) { return a.code == operation; });
            aperture = found != board.apertures.end() ? &*found : nullptr;
        }
        current = target;
        return true;
    }

    void DrawTo (Point target, Point centre)
    {
        // Kind, aperture and polarity are taken when an element starts, together with the point
        // where the move begins.
        if (element == nullptr)
        {
            board.elements.push_back ({inRegion ? Element::Region : Element::Track, aperture, clears, {current}});
            element = &board.elements.back();
        }
        if (mode == Linear)
        {
            // Repeated points are left out, so a line drawn on the spot leaves an element of a
            // single point.
            if (element->points.back() != target)
                element->points.push_back (target);
        }
        else if (fullArcs || target != current)
        {
            // An arc that ends where it starts is a whole turn if full arcs are on. Otherwise it
            // has no length and is skipped.
            DrawArc (target, centre);
        }
    }

    void DrawArc (Point target, Point centre)
    {
        const bool clockwise = mode == Clockwise;
        // Counter-clockwise from (0,-1) to (1,0) with I0 J1 goes right and up: x is negated, y is
        // kept, and the centre is (0,0).
        if (! fullArcs)
        {
            // The file leaves the signs out: the centre of a quarter lies on one side of the move.
            const bool right = target.x >= current.x, up = target.y >= current.y;
            if (up != clockwise)
                centre.x = -centre.x;
            if (right == clockwise)
                centre.y = -centre.y;
        }
        const double radius = std::hypot (centre.x, centre.y);
        const Point middle = current + centre;
        if (radius == 0 || target == middle) // no arc leads into its own centre
        {
            element->points.push_back (target);
            return;
        }
        // The sweep is measured in the direction of travel and must be positive. Counter-clockwise
        // from 90 to 0 degrees gives -90, which becomes 270.
        const double from = angleFromXY (-centre.x, -centre.y), to = angleFromXY (target.x - middle.x, target.y - middle.y);
        double sweep = clockwise ? from - to : to - from;
        if (target == current) // a whole turn, which rounded angles don't tell from none
            sweep = 2 * pi;
        else if (sweep <= 0)
            sweep += 2 * pi;

        // One step for each 10 degrees at least, and more where the tolerance asks for it. For a
        // whole turn of radius 1 and tolerance 0.01 that is 44 instead of 36. If the radius is
        // less than half the tolerance, acos gives NaN, the comparison fails and the 10 degrees
        // stay.
        double count = std::ceil (sweep / (pi / 18));
        if (const double fine = std::round (sweep / std::acos (1 - drawing.tolerance / radius)); fine > count)
            count = fine;
        // A count of 44 gives 43 chords: 42 points from the loop and the target. For a count of 1
        // the loop doesn't run, so nothing is divided by 0.
        const int last = int (juce::jlimit (0.0, double (mostPoints), count)) - 1;
        for (int i = 1; i < last; ++i)
        {
            const double angle = from + (clockwise ? -sweep : sweep) * i / last;
            element->points.push_back (middle + Point (radius * std::cos (angle), radius * std::sin (angle)));
        }
        // The target itself, not a computed point, so that the next move starts exactly where this
        // one ends.
        element->points.push_back (target);
    }

    Board& board;
    Drawing drawing;
    // Statements by name, kept as text because their values depend on the modifiers of the
    // aperture.
    std::map<std::string, std::vector<std::string>> macros;
    int line = 0;

    Mode mode = Linear;
    bool inRegion = false, fullArcs = false, incremental = false, clears = false;
    bool padsDigits = false; // the zeros at the end of a number are left out, not those at its start
    Format xFormat, yFormat;
    int operation = 0;
    Point current;
    const Aperture* aperture = nullptr;
    Element* element = nullptr; // that the next move adds to; always the last one
};

// Positive if the point lies left of the way from one to the other, negative if right, 0 if on the
// line through them.
double sideOf (Point from, Point to, Point point)
{
    return (to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x);
}

// No copper has an outline that crosses itself thousands of times. To fill it would take minutes that can't be interrupted.
bool isTangled (const Outline& outline)
{
    constexpr int most = 20000;
    using Edge = std::pair<Point, Point>; // from its lower end
    std::vector<Edge> edges, open;        // open: those that reach higher than the next one begins
    Point lengths;
    for (size_t i = 0; i < outline.size(); ++i)
    {
        // The last point is joined to the first, as the outline is closed.
        edges.emplace_back (outline[i], outline[(i + 1) % outline.size()]);
        const Point way = edges.back().second - edges.back().first;
        lengths += {std::abs (way.x), std::abs (way.y)};
    }
    for (auto& [low, high] : edges)
    {
        // Swapping x and y mirrors the outline and leaves the number of crossings as it is.
        if (lengths.y > lengths.x) // lying on its side it has fewer open at once
        {
            std::swap (low.x, low.y);
            std::swap (high.x, high.y);
        }
        if (low.y > high.y)
            std::swap (low, high);
    }
    std::sort (edges.begin(), edges.end(), [] (const Edge& a, const Edge& b) { return a.first.y < b.first.y; });
    int crossings = 0;
    for (const auto& [low, high] : edges)
    {
        const auto [left, right] = std::minmax (low.x, high.x);
        size_t kept = 0;
        for (const auto& other : open)
        {
            // Edges come sorted by their lower ends, so one that ends below this start can't meet
            // a later one either and is dropped. The others move up within the same vector, which
            // works because kept is never ahead of the edge being read.
            if (other.second.y <= low.y)
                continue;
            open[kept++] = other;
            const auto& [a, b] = other;
            // The cheap comparison of the x ranges comes first. Then the ends of each edge must
            // lie on opposite sides of the other. A product of 0 is a mere touch, so neighbours
            // that share a corner don't count.
            if (std::max (a.x, b.x) > left && std::min (a.x, b.x) < right && sideOf (low, high, a) * sideOf (low, high, b) < 0 &&
                sideOf (a, b, low) * sideOf (a, b, high) < 0)
                ++crossings;
        }
        open.resize (kept);
        open.emplace_back (low, high);
        if (crossings > most)
            return true;
    }
    return false;
}

// The points of a track are a path and not an outline, so tracks are left out.
bool isTangled (const Board& board)
{
    const auto& elements = board.elements;
    const auto& apertures = board.apertures;
    return std::any_of (elements.begin(), elements.end(),
                        [] (const Element& each) { return each.kind == Element::Region && isTangled (each.points); }) ||
           std::any_of (apertures.begin(), apertures.end(),
                        [] (const Aperture& each)
                        {
                            return std::any_of (each.flash.begin(), each.flash.end(),
                                                [] (const Aperture::Part& part) { return isTangled (part.outline); });
                        });
}
}

// Tells "G04" and "G4" while the command is still being collected, so that readBoard can take a
// percent sign in a comment as text.
static bool isComment (const std::string& command)
{
    const size_t at = command.find_first_not_of (" \t");
    return at != std::string::npos && command[at] == 'G' && juce::String (command.substr (at + 1, 2)).getIntValue() == 4;
}

bool readBoard (const std::string& text, double tolerance, Board& board, const std::function<bool (double)>& progress)
{
    Reader reader (board, tolerance);
    std::string command;
    bool inBlock = false;
    int line = 1;
    for (size_t i = 0; i < text.size(); ++i)
    {
        const char c = text[i];
        // Asks every 256 lines whether to go on.
        if (c == '\n' && ++line % 256 == 0 && ! progress (double (i) / double (text.size())))
            return false;
        // Within a block a star ends nothing and stays in the text, so Read gets "MOMM*" from
        // "%MOMM*%". Line breaks are dropped, which joins a command that spans lines.
        const bool ends = (c == '%' && (inBlock || ! isComment (command))) || (c == '*' && ! inBlock);
        if (! ends && c != '\n' && c != '\r')
            command += c;
        if (! ends)
            continue;
        if (! reader.Read (juce::String (command).trim().toStdString(), inBlock, line))
        {
            // Still true: false is kept for a stop by the caller, who finds a wrong file through
            // failed.
            board.failed = true;
            return true;
        }
        command.clear();
        if (c == '%')
            inBlock = ! inBlock;
    }
    if (isTangled (board))
    {
        board.remarks.emplace_back (";ERROR: An outline crosses itself too often");
        board.failed = true;
    }
    return true;
}
}
