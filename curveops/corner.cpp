/*
 * Turns a checked pair of curves into a fillet arc. The entry point rejects bad arguments, takes
 * the supports, and then splits on whether a radius was given. With one, a search finds centre and
 * ends; without one, a closed form or a search finds the two contacts and the arc is laid through
 * them and the point. The arc is written last, after its sweep has been tested.
 */
#include "curveops/corner.h"

#include "curveops/all_intersections.h"
#include "curveops/fillets.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZLine.h"

using namespace sketch_solver;

namespace {

/// No fillet sweeps less than this, nor leaves less of a whole turn.
constexpr double least_sweep = 0.001;

// Between 0 and pi, from vectors of whatever length, since both arguments of the arctangent scale
// alike.
double unsigned_angle(const QEBQZMathVector &from, const QEBQZMathVector &to) {
    return std::atan2(std::abs(from ^ to), from * to);
}

std::optional<fillet_ends> ends_of_fillet_through(const QEBQZCurve &first, const QEBQZCurve &second,
                                                  const QEBQZMathPoint &point, const former_fillet &former) {
    const auto line = [](const QEBQZCurve &curve) {
        return curve.IsKindOf(QEBQZLine_Type) ? static_cast<const QEBQZLine *>(&curve) : nullptr;
    };
    const auto circle = [](const QEBQZCurve &curve) {
        return curve.IsKindOf(QEBQZCircle_Type) ? static_cast<const QEBQZCircle *>(&curve) : nullptr;
    };
    if (line(first) && line(second))
        return fillet_through(*line(first), *line(second), point, former);
    if (circle(first) && line(second))
        return fillet_through(*circle(first), *line(second), point);
    // The curves change places here and the answer is not swapped back, so `start` lies on the
    // circle whichever curve came first.
    if (line(first) && circle(second))
        return fillet_through(*circle(second), *line(first), point);
    if (circle(first) && circle(second))
        return fillet_through(*circle(first), *circle(second), point, former);
    return searched_fillet_through(first, second, point);
}

HRESULT round_through(const QEBQZCurve &first, const QEBQZCurve &second, const QEBQZMathPoint &point,
                      QEBQZCircleBd &arc) {
    // The arc's old circle is read here, before anything overwrites it, because it decides between
    // two equal candidates.
    const std::optional<fillet_ends> ends =
        ends_of_fillet_through(first, second, point, {arc.GetCenter(), arc.GetRadius()});
    // A point on top of an end would leave one chord without a direction, and the angle below
    // needs both.
    if (!ends || std::min(point.DistanceTo(ends->start), point.DistanceTo(ends->end)) <
                     QEBQZTolerance::GetSolverResolution())
        return E_FAIL;
    // The chords turn at the point by half of the sweep: in the middle of a quarter circle they
    // turn by 45 degrees, which gives 90.
    const double sweep = 2 * unsigned_angle(point - ends->start, ends->end - point);
    // Written as a negation so that a NaN fails too.
    if (!(least_sweep <= sweep && sweep <= QEB2PI - least_sweep))
        return E_FAIL;
    return arc.Set3PointsArc(ends->start, point, ends->end, 1);
}

HRESULT round_with(const QEBQZCurve &first, const QEBQZCurve &second, const QEBQZMathPoint &picked,
                   double radius, QEBQZCircleBd &arc) {
    const std::optional<centred_fillet> fillet =
        radius > 0 ? fillet_of_radius(first, second, picked, radius) : std::nullopt;
    if (!fillet)
        return E_FAIL;
    const QEBQZMathVector to_start = fillet->ends.start - fillet->centre,
                          to_end = fillet->ends.end - fillet->centre;
    // The angle is at most pi, so there is no upper limit to test.
    if (!(unsigned_angle(to_start, to_end) >= least_sweep))
        return E_FAIL;
    const HRESULT status = arc.Create(fillet->centre, radius, QEBQZMathI.AngleTo(to_start),
                                      QEBQZMathI.AngleTo(to_end), QEBQZMathI);
    // A negative cross product means that the shorter way is clockwise. From (0, 1) to (1, 0) it
    // is -1, and counterclockwise the arc would sweep 270 degrees.
    if (SUCCEEDED(status) && (to_start ^ to_end) < 0)
        arc.SetSense(-1);
    return status;
}

} // namespace

HRESULT Corner(const QEBQZCurveBdH &first, const QEBQZCurveBdH &second, const QEBQZMathPoint &picked,
               const double *radius, const QEBQZCircleBdH &arc) {
    if (!are_two_curves(first, second) || !is_finite(picked) || (radius && !is_usual_radius(*radius)) ||
        arc.Erased() || !QEBQZObjectH(arc)->IsA(QEBQZCircleBd_Type))
        return E_INVALIDARG;
    const auto support1 = support_window_of(*first.Get()), support2 = support_window_of(*second.Get());
    if (!support1 || !support2)
        return E_FAIL;
    // Copies: the point may be the arc's own centre, and a notice may make the host drop its handle.
    const QEBQZCircleBdH written = arc;
    const QEBQZMathPoint place = picked;
    return radius ? round_with(support1->curve, support2->curve, place, *radius, *written.Get())
                  : round_through(support1->curve, support2->curve, place, *written.Get());
}
