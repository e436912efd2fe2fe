/*
 * Finds the centre of a programmed arc from its I, J, K words or from its radius, or returns an
 * error text. Both ways work in coordinates turned so that the arc lies in X and Y; FindArcCentre
 * picks one and turns its result back.
 */
#include "interpreter/exec/ArcCentre.h"

#include "core/NumberText.h"
#include "interpreter/state/Conversions.h"

namespace Interpreter
{

static std::string Letter (const char* letters, int index)
{
    // Wraps round: in plane 2 (ZX) the second axis is index 3, which gives X.
    return std::string (1, letters[index % 3]);
}

static std::string FromIJK (const ArcCentreWords& words, VECTOR& centre)
{
    const std::string plane = planeNames[words.plane];
    centre = words.ijk.InPlane (words.plane);
    if (std::isfinite (centre.Z))
        return "Arc with " + Letter ("IJK", words.plane + 2) + " word is invalid in " + plane + " plane";

    const VECTOR start = words.start.InPlane (words.plane);
    for (int i : {0, 1})
    {
        // From the start, a missing word counts as 0: start X 10 with I -4 and no J gives X 6 and
        // the start's own Y.
        if (words.centreMode == 1)
            centre[i] = (std::isfinite (centre[i]) ? centre[i] : 0.0) + start[i];
        else if (! std::isfinite (centre[i]))
            return "Arc without " + Letter ("IJK", words.plane + i) + " is not valid in absolute mode";
    }
    return {};
}

/** The centre stands beside the middle of the chord, on the left for a short counter-clockwise arc. */
static std::string FromRadius (const ArcCentreWords& words, VECTOR& centre)
{
    const int plane = words.plane;
    if (! std::isfinite (words.programEnd.GetInPlane (plane, 0)) && ! std::isfinite (words.programEnd.GetInPlane (plane, 1)))
        return "Arc with R and without words " + Letter ("XYZ", plane) + " or " + Letter ("XYZ", plane + 1) +
               " is not valid in " + planeNames[plane] + " plane";

    const VECTOR start = words.start.InPlane (plane), end = words.end.InPlane (plane);
    const double dx = end.X - start.X, dy = end.Y - start.Y;
    // The chord gives the direction to the centre, and half its length is a divisor below.
    if (std::abs (dx) < 1e-13 && std::abs (dy) < 1e-13)
        return "Arc with same start and end position is not valid";

    const double half = 0.5 * std::hypot (dx, dy), radius = std::abs (words.radius);
    if (half - radius > 0.005)
        return "Arc radius is too small to reach end position \n\n    Radius: " + formatFixed (radius, 6, true) +
               "\n    Half distance: " + formatFixed (half, 6, true);

    // A radius up to 0.005 too short has passed the check above; the centre then lies on the
    // chord, and no root of a negative number is taken.
    const double fromChord = half / radius > 0.999999999999 ? 0.0 : std::sqrt ((radius - half) * (radius + half));
    // From (0, 0) to (6, 0) with radius 5 and turns 1, half is 3 and side is 4, so the centre is
    // (3, 4); radius -5 gives (3, -4).
    const double side = (words.turns >= 0) == (words.radius >= 0.0) ? fromChord : -fromChord;
    centre = VECTOR (0.5 * (start.X + end.X) - side * 0.5 * dy / half, 0.5 * (start.Y + end.Y) + side * 0.5 * dx / half, 0.0);
    return {};
}

std::string FindArcCentre (const ArcCentreWords& words, VECTOR& centre)
{
    const bool hasIJK = words.ijk.HasAnyValid(), hasRadius = std::isfinite (words.radius);
    if (hasIJK && hasRadius)
        return "Arc with IJK and R at same time is not valid";
    if (! hasIJK && ! hasRadius)
        return "Arc without IJK or R is not valid";

    const std::string error = hasIJK ? FromIJK (words, centre) : FromRadius (words, centre);
    // On an error centre may already be overwritten, so it holds no usable result.
    if (error.empty())
    {
        centre.Z = words.end.GetInPlane (words.plane, 2);
        centre.RotateToPlane (-words.plane);
    }
    return error;
}

} // namespace Interpreter
