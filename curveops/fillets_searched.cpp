#include "curveops/fillets.h"

#include "model/QEBQZNewtonFunction.h"

#include <algorithm>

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
        sides_ = {offsets_[0] > 0 ? 1.0 : -1.0, offsets_[1] > 0 ? 1.0 : -1.0};
    }

    double least_offset() const { return std::min(std::abs(offsets_[0]), std::abs(offsets_[1])); }

    /// The point that it starts from is the crossing of two offsets already. From there the offsets change in
    /// `steps`, which keeps the search in its corner.
    bool move_to(double radius, int steps) {
        param_pair params = params_;
        for (int step = 1; step <= steps; ++step) {
            const auto offset = [&](std::size_t side) {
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
    bool move_to(double radius) { return move_to(radius, gentle_steps) || move_to(radius, 1); }

    centred_fillet fillet() const {
        const QEBQZMathPoint start = first_.PointAt(params_[0]);
        return {{start, second_.PointAt(params_[1])},
                start + offsets_[0] * QEBQZMathDirection(velocity_at(first_, params_[0])).Normal()};
    }

    /// How the centre moves as the radius grows; not finite where the curves are parallel.
    QEBQZMathVector centre_rate() const {
        const QEBQZMathDirection tangent1 = velocity_at(first_, params_[0]),
                                 tangent2 = velocity_at(second_, params_[1]);
        return (1 / (tangent1 ^ tangent2)) * (sides_[0] * tangent2 - sides_[1] * tangent1);
    }

private:
    static constexpr int gentle_steps = 6;

    const QEBQZCurve &first_;
    const QEBQZCurve &second_;
    param_pair params_;
    param_pair offsets_;
    param_pair sides_;
};

/// By how much the radius must grow for a circle between the two present tangents to pass through `point`,
/// with the point facing their corner.
double growth_to_reach(const offset_crossing &crossing, double radius, const QEBQZMathPoint &point) {
    const QEBQZMathVector rate = crossing.centre_rate(), from_point = crossing.fillet().centre - point;
    const double quadratic = rate.SquareNorm() - 1, half_linear = rate * from_point - radius;
    const double constant = from_point.SquareNorm() - radius * radius;
    const double root = std::sqrt(std::max(0.0, half_linear * half_linear - quadratic * constant));
    return half_linear > 0 ? -constant / (half_linear + root) : (root - half_linear) / quadratic;
}

} // namespace

std::optional<centred_fillet> fillet_of_radius(const QEBQZCurve &first, const QEBQZCurve &second,
                                               const QEBQZMathPoint &picked, double radius) {
    offset_crossing crossing(first, second, picked);
    return crossing.move_to(radius) ? std::optional(crossing.fillet()) : std::nullopt;
}

// From a circle that surely fits, the radius is corrected as if the curves were their tangents, until it
// stays.
std::optional<fillet_ends> searched_fillet_through(const QEBQZCurve &first, const QEBQZCurve &second,
                                                   const QEBQZMathPoint &point) {
    constexpr int most_rounds = 60, most_halvings = 8;
    offset_crossing crossing(first, second, point);
    double radius = crossing.least_offset();
    if (!(radius >= QEBQZTolerance::GetResolution()) || !crossing.move_to(radius))
        return std::nullopt;

    for (int round = 0; round < most_rounds; ++round) {
        double growth = growth_to_reach(crossing, radius, point);
        if (std::abs(growth) <= QEBEpsg * radius)
            break;
        if (!std::isfinite(growth))
            return std::nullopt;
        growth = std::clamp(growth, -radius / 2, radius);
        for (int halvings = 0; !crossing.move_to(radius + growth, 2); growth /= 2)
            if (++halvings > most_halvings)
                return std::nullopt;
        radius += growth;
    }
    const centred_fillet fillet = crossing.fillet();
    const bool passes =
        std::abs(point.DistanceTo(fillet.centre) - radius) <= QEBQZTolerance::GetSolverResolution();
    return passes && is_usual_radius(radius) ? std::optional(fillet.ends) : std::nullopt;
}

} // namespace sketch_solver
