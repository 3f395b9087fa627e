/*
 * Sets the end points of a given line so that it cuts the corner of two curves near a picked
 * point. `Chamfer` finds the corner, or a replacement root on each support, and builds one leg per
 * curve. `point_outwards` must turn the legs towards the picked point before `chamfer_corner`
 * copies them, because its sector and directions depend on that. The corner then chooses a
 * construction by which sizes were given. The line is changed only after both ends have been
 * found.
 */
#include "curveops/chamfer.h"

#include "curveops/all_intersections.h"
#include "curveops/body_intersections.h"
#include "curveops/intersections.h"
#include "curveops/line_crossings.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZNewtonFunction.h"

#include <algorithm>

using namespace sketch_solver;

namespace {

// A size without a value was not given, and `chamfer_corner::ends` chooses its construction by
// that. `mode` matters later only for the way from a single distance.
struct chamfer_sizes {
    chamfer_mode mode;
    std::optional<double> length;
    std::optional<double> angle;
    std::array<std::optional<double>, 2> distances;
};

// The meaning of the two values depends on the mode: length and angle, two distances, or the first
// distance and the angle.
chamfer_sizes sizes_of(chamfer_mode mode, const double *value1, const double *value2) {
    const auto given = [](const double *value) { return value ? std::optional(*value) : std::nullopt; };
    if (mode == LENGTH_AND_ANGLE)
        return {mode, given(value1), given(value2), {}};
    if (mode == TWO_DISTANCES)
        return {mode, std::nullopt, std::nullopt, {given(value1), given(value2)}};
    return {mode, std::nullopt, given(value2), {given(value1), std::nullopt}};
}

QEBQZMathDirection turned(const QEBQZMathDirection &direction, double angle) {
    return std::cos(angle) * direction + std::sin(angle) * direction.Normal();
}

/// One of the two curves, as it leaves the corner.
struct chamfer_leg {
    curve_window support;
    /// The corner; without one, the place from which distances count.
    curve_foot root;
    /// The tangent there, towards the chamfer.
    QEBQZMathDirection outwards;
    /// 1 when the picked point lies to the left of the curve's parameter, else -1.
    double side;

    bool is_line() const { return support.curve.IsKindOf(QEBQZLine_Type); }
    // The root itself does not count as ahead.
    bool is_ahead(const QEBQZMathPoint &point) const { return (point - root.point) * outwards > 0; }

    /// The point ahead at a straight distance from the root.
    std::optional<curve_foot> at_distance(double distance) const {
        const QEBQZMathPoint on_tangent = root.point + distance * outwards;
        if (is_line())
            return foot_on(support.curve, on_tangent);
        // A straight distance is a chord, not a length along the curve, so the point is sought on
        // a circle around the root. A host failure counts as no point.
        const auto found =
            EvalIntersectionBodies(support, QEBPCircle(to_host(root.point), distance, 0, QEB2PI), QEBEpsg);
        std::optional<curve_foot> best;
        for (const intersection &crossing : found.value_or(std::vector<intersection>())) {
            const QEBQZMathPoint point = support.curve.PointAt(crossing.start[0]);
            // The circle can meet the curve on both sides of the root or more than once. Points
            // behind are dropped, and the one nearest to the point on the tangent wins.
            if (is_ahead(point) &&
                (!best || on_tangent.DistanceTo(point) < on_tangent.DistanceTo(best->point)))
                best = {crossing.start[0], point};
        }
        return best;
    }
};

using chamfer_ends = std::array<curve_foot, 2>;

class chamfer_corner {
public:
    // `has_sector_` is the last field because `are_parallel` reads `legs_`, which must be
    // initialised before it.
    chamfer_corner(const std::array<chamfer_leg, 2> &legs, bool is_closed, const QEBQZMathPoint &picked,
                   const chamfer_sizes &sizes)
        : legs_(legs), picked_(picked), sizes_(sizes), has_sector_(is_closed && !are_parallel()) {}

    // The corner and the given angle are two angles of a triangle, so their sum must stay below
    // pi. In a corner of 2.0 an angle of 1.0 is accepted, while 1.2 makes 3.2 and is refused.
    bool takes_angle() const {
        return !sizes_.angle ||
               *sizes_.angle + (has_sector_ ? sector() : 0) < QEBPI - QEBQZTolerance::GetAngle(0);
    }

    // Distances go first, then the length; with neither, the chamfer passes through the picked
    // point.
    std::optional<chamfer_ends> ends() const {
        const auto &[distance1, distance2] = sizes_.distances;
        if (distance1 && distance2) {
            const auto start = legs_[0].at_distance(*distance1), end = legs_[1].at_distance(*distance2);
            return start && end ? std::optional(chamfer_ends{*start, *end}) : std::nullopt;
        }
        if (distance1 || distance2)
            return from_one_distance(distance1 ? 0 : 1);
        return sizes_.length ? of_length(*sizes_.length) : through_near();
    }

private:
    bool are_parallel() const {
        // Opposite directions count as parallel too, as only the sine is tested.
        return std::abs(legs_[0].outwards ^ legs_[1].outwards) < QEBQZTolerance::GetAngle(0);
    }
    bool are_parallel_lines() const { return legs_[0].is_line() && legs_[1].is_line() && !has_sector_; }
    /// The angle between the two legs, up to pi.
    double sector() const {
        return std::atan2(std::abs(legs_[0].outwards ^ legs_[1].outwards),
                          legs_[0].outwards * legs_[1].outwards);
    }

    /// From the first curve to the second, where the legs make a sector.
    QEBQZMathDirection direction() const {
        // Takes the line's own direction, not `outwards`, so the angle does not depend on which
        // way the leg was turned.
        if (are_parallel_lines())
            return turned(velocity_at(legs_[0].support.curve, legs_[0].root.param),
                          sizes_.angle.value_or(QEBPIBY2));
        if (are_parallel())
            return turned(legs_[0].outwards, sizes_.angle.value_or(QEBPIBY2));
        // Without an angle both ends get the same one. The sum follows the law of sines, as each
        // leg is as long as the sine of the angle opposite: in a right corner with pi/4 it is
        // 0.707 of the second direction minus 0.707 of the first.
        const double angle = sizes_.angle.value_or((QEBPI - sector()) / 2);
        return std::sin(angle) * legs_[1].outwards - std::sin(sector() + angle) * legs_[0].outwards;
    }

    /// Where the line from `origin` meets a leg: the nearest such point, or in a sector the nearest ahead.
    std::optional<curve_foot> crossing(const chamfer_leg &leg, const QEBQZMathPoint &origin,
                                       const QEBQZMathDirection &along, bool only_ahead) const {
        for (const line_crossing &found :
             line_crossings(leg.support, origin, along).value_or(std::vector<line_crossing>()))
            if (!only_ahead || found.way >= -QEBQZTolerance::GetResolution())
                return curve_foot{found.param, found.point};
        return std::nullopt;
    }

    std::optional<chamfer_ends> through_near() const {
        QEBQZMathDirection along = direction();
        const auto start = crossing(legs_[0], picked_, -along, has_sector_);
        if (!start)
            return std::nullopt;
        // Without a sector the start may lie on either side of the picked point. `along` is
        // flipped so that it leads from the start through that point.
        if ((picked_ - start->point) * along < -QEBQZTolerance::GetResolution())
            along = -along;
        // Between parallel lines the end may lie behind, as the picked point need not be between
        // them.
        const auto end = crossing(legs_[1], picked_, along, !are_parallel_lines());
        return end ? std::optional(chamfer_ends{*start, *end}) : std::nullopt;
    }

    /// Parallel to the chamfer through the picked point.
    std::optional<chamfer_ends> of_length(double length) const {
        const std::optional<chamfer_ends> through = through_near();
        const QEBQZMathVector chord =
            through ? (*through)[1].point - (*through)[0].point : QEBQZMathVector(0, 0);
        if (are_parallel_lines())
            return std::abs(chord.Norm() - length) <= QEBQZTolerance::GetResolution() ? through
                                                                                      : std::nullopt;
        if (!has_sector_ && !through)
            return std::nullopt;

        // In a sector the tangents tell a better start than the picked point, which may be far off.
        const QEBQZMathDirection along = has_sector_ ? direction() : QEBQZMathDirection(chord);
        const auto start_on = [&](std::size_t side) {
            if (!has_sector_)
                return (*through)[side].param;
            // The law of sines gives the distance from the corner along the tangent. For a length
            // of 10 at pi/4 in a right corner it is 10 * 0.707 / 1 = 7.07. It is exact for lines
            // and a first guess for curves.
            const double setback = length * std::abs(along ^ legs_[1 - side].outwards) / std::sin(sector());
            return foot_on(legs_[side].support.curve, legs_[side].root.point + setback * legs_[side].outwards)
                .param;
        };
        const QEBQZCurve &first = legs_[0].support.curve, &second = legs_[1].support.curve;
        param_pair params{start_on(0), start_on(1)};
        // Moves both parameters from their start values until the chord has the wanted direction
        // and length.
        if (!solve_on(first, second,
                      QEBQZChamferFunction(&first, &second, along, length, STOP_WHEN_NO_BETTER),
                      QEBQZTolerance::GetSolverResolution2(), params))
            return std::nullopt;
        const chamfer_ends found{curve_foot{params[0], first.PointAt(params[0])},
                                 curve_foot{params[1], second.PointAt(params[1])}};
        // The solver can end on the far side of the corner, and such a solution is refused.
        return !has_sector_ || (legs_[0].is_ahead(found[0].point) && legs_[1].is_ahead(found[1].point))
                   ? std::optional(found)
                   : std::nullopt;
    }

    /// The way from a given end: through the picked point, or turned towards its side from the way to the
    /// corner.
    QEBQZMathDirection leaving(const chamfer_leg &leg, const curve_foot &from) const {
        // In this mode only one distance was given and there is no angle, so the picked point sets
        // the way.
        if (sizes_.mode == TWO_DISTANCES)
            return picked_ - from.point;
        const QEBQZMathDirection tangent = velocity_at(leg.support.curve, from.param);
        // Without an angle, half the smaller angle between the tangents is taken: pi/4 in a right
        // corner.
        const double angle = sizes_.angle.value_or(std::min(sector(), QEBPI - sector()) / 2);
        if (are_parallel_lines())
            return turned(tangent, -angle);
        // The product tells whether the corner lies ahead along the parameter. If not, the tangent
        // is reversed, which swaps left and right, so the sign of the turn changes with it.
        return (leg.root.point - from.point) * tangent > 0 ? turned(tangent, leg.side * angle)
                                                           : turned(-tangent, -leg.side * angle);
    }

    std::optional<chamfer_ends> from_one_distance(std::size_t given) const {
        const chamfer_leg &other = legs_[1 - given];
        const std::optional<curve_foot> from = legs_[given].at_distance(*sizes_.distances[given]);
        if (!from)
            return std::nullopt;
        std::optional<curve_foot> to;
        for (const line_crossing &found :
             line_crossings(other.support, from->point, leaving(legs_[given], *from))
                 .value_or(std::vector<line_crossing>())) {
            // The chamfer must run forwards from the given end and, in a sector, reach the other
            // leg on its outward side. Parallel lines take any crossing.
            const bool is_fit =
                are_parallel_lines() || (found.way > 0 && (!has_sector_ || other.is_ahead(found.point)));
            // Of several crossings, the one nearest to the other leg's root is kept.
            if (is_fit &&
                (!to || other.root.point.DistanceTo(found.point) < other.root.point.DistanceTo(to->point)))
                to = {found.param, found.point};
        }
        if (!to)
            return std::nullopt;
        // The end on the first curve always comes first, whichever distance was given.
        return given == 0 ? chamfer_ends{*from, *to} : chamfer_ends{*to, *from};
    }

    std::array<chamfer_leg, 2> legs_;
    QEBQZMathPoint picked_;
    chamfer_sizes sizes_;
    /// The supports cross at an angle.
    bool has_sector_;
};

/// A leg that points along the parameter of its curve.
chamfer_leg leg_at(const curve_window &support, double param, const QEBQZMathPoint &picked) {
    // The direction is provisional until `point_outwards`, but `side` stays tied to the curve's
    // parameter. A picked point exactly on the curve counts as left.
    const QEBQZCurve &curve = support.curve;
    return {support,
            {param, curve.PointAt(param)},
            velocity_at(curve, param),
            distance_to_the_left(curve, foot_on(curve, picked), picked) < 0 ? -1.0 : 1.0};
}

/// Where the supports do not meet, distances count from the end of the curve that is nearer to this place:
/// the picked point or, between parallel lines, the start of the chamfer through it.
QEBQZMathPoint place_without_corner(const curve_window &first, const curve_window &second,
                                    const QEBQZMathPoint &picked, const chamfer_sizes &sizes) {
    if (sizes.mode != DISTANCE_AND_ANGLE || !sizes.angle || !first.curve.IsKindOf(QEBQZLine_Type) ||
        !second.curve.IsKindOf(QEBQZLine_Type))
        return picked;
    // Goes back from the picked point with the same negative angle that `leaving` uses between
    // parallel lines, so that both describe one chamfer.
    const auto starts =
        line_crossings(first, picked, turned(velocity_at(first.curve, first.limits.low), -*sizes.angle));
    return starts && !starts->empty() ? starts->front().point : picked;
}

double root_without_corner(const QEBQZCurveBd &curve, const curve_window &support,
                           const QEBQZMathPoint &place, const chamfer_sizes &sizes) {
    double foot = foot_on(support.curve, place).param;
    const std::optional<QEBCrvLimits> ends = extents_of(curve);
    // Without a distance there is nothing to count from an end, so the foot of the place serves as
    // the root.
    if (!ends || !(sizes.distances[0] || sizes.distances[1]))
        return foot;
    // The foot must be in the same turn as the ends before they are compared. For an arc from 5.5
    // to 7, a foot at 0.5 becomes 6.78 and chooses 7; unshifted it would choose 5.5.
    if (support.curve.IsPeriodic())
        foot = nearest_repeat(foot, (ends->low + ends->high) / 2, support.curve.GetPeriod());
    return std::abs(foot - ends->low) < std::abs(foot - ends->high) ? ends->low : ends->high;
}

/// Turns both legs towards the picked point. In a corner the sides of the curves decide, not those of their
/// tangents.
void point_outwards(std::array<chamfer_leg, 2> &legs, bool is_closed, const QEBQZMathPoint &picked) {
    const double sine = legs[0].outwards ^ legs[1].outwards;
    const bool has_sector = is_closed && std::abs(sine) >= QEBQZTolerance::GetAngle(0);
    // Each leg is judged by the side of the other curve. With legs along +x and +y the sine is 1;
    // a point at (-1, 1) lies left of the second, so the first turns to -x, and the second stays.
    const bool turns_round[] = {
        has_sector ? sine * legs[1].side > 0 : (picked - legs[0].root.point) * legs[0].outwards < 0,
        has_sector ? sine * legs[0].side < 0 : (picked - legs[1].root.point) * legs[1].outwards < 0};
    for (const std::size_t side : {0U, 1U})
        if (turns_round[side])
            legs[side].outwards = -legs[side].outwards;
}

// Null means not given and is accepted. A NaN fails the comparison and is refused.
bool is_absent_or_size(const double *value) {
    return !value || (*value > QEBEpsilon && std::isfinite(*value));
}

} // namespace

// Refuses bad input with E_INVALIDARG and returns E_FAIL when no chamfer is found. In both cases
// `line` keeps its end points.
HRESULT Chamfer(const QEBQZCurveBdH &first, const QEBQZCurveBdH &second, const QEBQZMathPoint &picked,
                const double *value1, const double *value2, int mode, const QEBQZLineBdH &line) {
    if (mode < LENGTH_AND_ANGLE || mode > DISTANCE_AND_ANGLE || !is_absent_or_size(value1) ||
        !is_absent_or_size(value2) || !are_two_curves(first, second) || !is_finite(picked) || line.Erased() ||
        !QEBQZObjectH(line)->IsA(QEBQZLineBd_Type))
        return E_INVALIDARG;
    const chamfer_sizes sizes = sizes_of(static_cast<chamfer_mode>(mode), value1, value2);
    const auto support1 = support_window_of(*first.Get()), support2 = support_window_of(*second.Get());
    param_pair roots{};
    const HRESULT met = EvalIntersection(first, second, picked, roots[0], roots[1]);
    if (!support1 || !support2 || FAILED(met))
        return E_FAIL;
    // Any success other than S_OK means no corner, so the roots are replaced by a foot or an end
    // of each curve.
    const QEBQZMathPoint place =
        met == S_OK ? picked : place_without_corner(*support1, *support2, picked, sizes);
    if (met != S_OK)
        roots = {root_without_corner(*first.Get(), *support1, place, sizes),
                 root_without_corner(*second.Get(), *support2, place, sizes)};

    std::array legs{leg_at(*support1, roots[0], picked), leg_at(*support2, roots[1], picked)};
    // Gets `place`, not `picked`: without a corner the legs must point from their roots towards
    // the place by which those roots were chosen.
    point_outwards(legs, met == S_OK, place);
    const chamfer_corner corner(legs, met == S_OK, picked, sizes);
    if (!corner.takes_angle())
        return E_INVALIDARG;
    // Ends that nearly coincide are refused as well, since they would make a line without a
    // direction.
    std::optional<chamfer_ends> ends;
    if (!in_host_context([&] { ends = corner.ends(); }) || !ends ||
        !((*ends)[0].point.DistanceTo((*ends)[1].point) > QEBQZTolerance::GetSolverResolution()))
        return E_FAIL;
    QEBQZLineBdH(line)->SetEndPoints((*ends)[0].point, (*ends)[1].point);
    return S_OK;
}
