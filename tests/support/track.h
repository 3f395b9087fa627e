#pragma once

// The test application's curves, and searches along them by dense sampling. They judge the engine, so they
// use nothing of it beyond vector arithmetic.

#include "tests/support/sketch_objects.h"

#include <functional>

namespace sketch_solver::test {

struct track_point {
    vector2 point;
    vector2 first;
    vector2 second;
    /// In the second half of its piece.
    bool is_late = false;
    /// The share of the second derivative below which a speed is only rounding.
    double least_speed = 1e-9;

    /// Along the tangent, also where a piece starts or ends without speed.
    vector2 heading() const {
        const bool has_speed = first.length() > least_speed * second.length();
        return has_speed ? first : is_late ? -second : second;
    }
    vector2 tangent() const { return unit_vector(heading()); }
};

/// A curved figure as a function of one parameter. It refers to the figure, which must outlive it.
struct track {
    double lower = 0.0;
    double upper = 0.0;
    bool closed = false;
    /// At a joint, the piece above.
    std::function<track_point(double)> at{};
    /// Where the first derivative jumps, in rising order.
    std::vector<double> joints{};

    /// A parameter beyond the range of an open curve counts as the end.
    double in_range(double t) const;
    /// The ends of an open curve, and the joints.
    std::vector<double> special_parameters() const;
};

/// Whether the figure is an ellipse or a free-form curve: what has no closed forms.
bool is_curve(const figure &f);
/// Of a circle or a curve. A new kind of curve needs nothing but its case here to be measured.
track track_of(const figure &f);

/// A chain of cubic Bezier pieces, each over one unit of the parameter. Neighbours share a control point, and
/// a closed chain ends on its first.
figure bezier_chain(std::vector<vector2> control_points, bool closed = false);
int piece_count(const figure &chain);
/// Piece number `piece` at `u`, which runs from 0 to 1 over it.
track_point bezier_piece(const figure &chain, int piece, double u);

/// The sine between `direction` and the tangent at `t`, beyond what the rounding of control points far from
/// the origin explains. A corner has every tangent through which the curve turns there.
double sine_at(const track &curve, double t, vector2 direction);

/// The parameters at which `f` changes its sign, also by a jump at a joint, or comes within 1e-5 of zero.
std::vector<double> zeros_along(const track &curve, const std::function<double(const track_point &)> &f);

/// The same for two functions of a point on each of two curves, away from their joints.
std::vector<std::pair<double, double>>
zeros_along(const track &first, const track &second,
            const std::function<vector2(const track_point &, const track_point &)> &f);

} // namespace sketch_solver::test
