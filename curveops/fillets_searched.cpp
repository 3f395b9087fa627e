/*
 * Finds fillets numerically, for supports of whatever kind. For a given radius, both curves are
 * offset towards the picked point, and the crossing of the offsets is followed while they grow or
 * shrink to that radius. For a given point, a circle through it slides along the nearer curve
 * until it meets the other one. Both ways start at the feet of the point, which is what ties the
 * answer to its corner.
 */
#include "curveops/fillets.h"

#include "model/QEBQZNewtonFunction.h"
#include "model/search_range.h"

#include <algorithm>
#include <numeric>

namespace sketch_solver {
namespace {

/// The centre of a fillet is where two curves meet once each is offset to its left.
class offset_crossing {
public:
    offset_crossing(const QEBQZCurve &first, const QEBQZCurve &second, const QEBQZMathPoint &picked)
        : first_(first), second_(second) {
        const curve_foot foot1 = foot_on(first, picked), foot2 = foot_on(second, picked);
        params_ = {foot1.param, foot2.param};
        offsets_ = {distance_to_the_left(first, foot1, picked), distance_to_the_left(second, foot2, picked)};
        // Kept apart from the offsets, because the final offset is the side times the radius,
        // whatever the distance was at first.
        sides_ = {offsets_[0] > 0 ? 1.0 : -1.0, offsets_[1] > 0 ? 1.0 : -1.0};
    }

    /// The point that it starts from is the crossing of two offsets already. From there the offsets change in
    /// `steps`, which keeps the search in its corner.
    bool move_to(double radius, int steps) {
        // Works on a copy, so that a failed attempt leaves the start intact for the next one.
        param_pair params = params_;
        for (int step = 1; step <= steps; ++step) {
            const auto offset = [&](std::size_t side) {
                // An offset of 1 on its way to 4 in six steps takes the values 1.5, 2, 2.5, 3, 3.5
                // and 4. Each solution is the start for the next step.
                return std::lerp(offsets_[side], sides_[side] * radius, double(step) / steps);
            };
            if (!solve_on(first_, second_,
                          QEBQZCornerFunction(&first_, offset(0), &second_, offset(1), STOP_WHEN_SETTLED),
                          QEBQZTolerance::GetSolverResolution2(), params))
                return false;
        }
        params_ = params;
        offsets_ = {sides_[0] * radius, sides_[1] * radius};
        return true;
    }
    // When a small step gets stuck, a single stride straight to the radius may still succeed.
    bool move_to(double radius) { return move_to(radius, gentle_steps) || move_to(radius, 1); }

    // Describes a fillet of the wanted radius after `move_to` has succeeded; before that the
    // offsets are still the distances of the picked point.
    centred_fillet fillet() const {
        const QEBQZMathPoint start = first_.PointAt(params_[0]);
        return {{start, second_.PointAt(params_[1])},
                start + offsets_[0] * QEBQZMathDirection(velocity_at(first_, params_[0])).Normal()};
    }

private:
    static constexpr int gentle_steps = 6;

    const QEBQZCurve &first_;
    const QEBQZCurve &second_;
    param_pair params_;
    param_pair offsets_;
    param_pair sides_;
};

/// A circle that touches a curve, on its left when `offset` is positive. The radius is the size of that.
struct touching_circle {
    QEBQZMathPoint contact;
    QEBQZMathPoint centre;
    double offset;

    bool touches(const QEBQZMathPoint &place) const {
        return std::abs(place.DistanceTo(centre) - std::abs(offset)) <= QEBQZTolerance::GetSolverResolution();
    }
};

// The centre lies on the normal at the contact, equally far from the contact and the point. For a
// contact at the origin, a curve along x and the point (3, 1), the offset is 10 / 2 = 5. A point
// on the tangent yields no finite offset, which `keeps_clear` turns down.
touching_circle circle_through(const QEBQZMathPoint &point, const QEBQZCurve &curve, double param) {
    const QEBQZMathPoint contact = curve.PointAt(param);
    const QEBQZMathVector left = QEBQZMathDirection(velocity_at(curve, param)).Normal(),
                          way = point - contact;
    const double offset = way.SquareNorm() / (2 * (way * left));
    return {contact, contact + offset * left, offset};
}

} // namespace

std::optional<centred_fillet> fillet_of_radius(const QEBQZCurve &first, const QEBQZCurve &second,
                                               const QEBQZMathPoint &picked, double radius) {
    offset_crossing crossing(first, second, picked);
    return crossing.move_to(radius) ? std::optional(crossing.fillet()) : std::nullopt;
}

// The smallest circle through the point that touches the nearer curve keeps clear of the other. From there
// its contact moves away from the corner until the circle touches that, too.
std::optional<fillet_ends> searched_fillet_through(const QEBQZCurve &first, const QEBQZCurve &second,
                                                   const QEBQZMathPoint &point) {
    const curve_foot foot1 = foot_on(first, point), foot2 = foot_on(second, point);
    const double height = point.DistanceTo(foot1.point);
    // The comparison is strict, so the swapped call does not swap again, even for equal distances.
    // The ends are exchanged on the way back.
    if (point.DistanceTo(foot2.point) < height) {
        const std::optional<fillet_ends> found = searched_fillet_through(second, first, point);
        return found ? std::optional(fillet_ends{found->end, found->start}) : std::nullopt;
    }
    const std::optional<search_range> range = search_range::of(first);
    if (!range || !(height >= QEBQZTolerance::GetResolution()))
        return std::nullopt;

    const double side1 = distance_to_the_left(first, foot1, point) > 0 ? 1 : -1,
                 side2 = distance_to_the_left(second, foot2, point) > 0 ? 1 : -1;
    // At the foot the circle has half of `height` as its radius. Its centre must be at least a
    // radius away from the second curve, on the side of the point.
    const auto keeps_clear = [&](double param) {
        const touching_circle circle = circle_through(point, first, param);
        const double radius = side1 * circle.offset;
        return radius > 0 && is_usual_radius(radius) &&
               side2 * distance_to_the_left(second, foot_on(second, circle.centre), circle.centre) >= radius;
    };
    const QEBQZMathVector velocity = velocity_at(first, foot1.param);
    // Positive when moving along the first curve leads further to the point's side of the second,
    // away from the corner.
    const double outwards = side2 * (velocity_at(second, foot2.param) ^ velocity) > 0 ? 1 : -1;
    double clear = foot1.param, crossing = clear;
    // The first stride is about `height` long and each later one twice the last, so the contact
    // tries about 1, 3 and 7 heights. If it stands still at the end of the range, the circle has
    // met nothing.
    for (double step = outwards * height / velocity.Norm();; step *= 2) {
        crossing = std::clamp(clear + step, range->low(), range->high());
        if (!keeps_clear(crossing))
            break;
        if (crossing == clear)
            return std::nullopt;
        clear = crossing;
    }
    // Halves the gap until no double lies between the two. `crossing` has failed the test
    // throughout, and the circle is taken from `clear`.
    for (double middle; (middle = std::midpoint(clear, crossing)) != clear && middle != crossing;)
        (keeps_clear(middle) ? clear : crossing) = middle;

    const touching_circle circle = circle_through(point, first, clear);
    const QEBQZMathPoint end = foot_on(second, circle.centre).point;
    // The test can also fail because the radius became unusable, or the circle may cut the first
    // curve elsewhere. So the nearest points of both curves must lie on the circle.
    return circle.touches(foot_on(first, circle.centre).point) && circle.touches(end)
               ? std::optional(fillet_ends{circle.contact, end})
               : std::nullopt;
}

} // namespace sketch_solver
