#pragma once

// The parameter at which a dimension meets an ellipse or a curve, as its two ends lie now: searched from the
// help where there is some, and else the place nearest to the other end. `access` may be null.

#include "engine/curves/curve_frame.h"
#include "engine/curves/parameter_bound.h"

#include <optional>

namespace sketch_solver {

class dimension_value_access;

struct end_parameter {
    /// When the search has failed: the end of the curve against which it ran, or else where it started.
    double value = 0.0;
    bool found = false;
    /// The corner on which it lies.
    std::optional<parameter_bound> corner{};

    /// The curve there. At a corner the tangent is the mean of the two sides'.
    curve_frame frame_on(const solve_geometry &curve) const;
};

struct end_parameter_pair {
    end_parameter first;
    end_parameter second;
};

/// From where a solve looks for the contact: the help parameter as it stands; without help, the place that
/// was nearest to `other` in the drawing. By now `other` may have passed the curve's centre.
std::optional<double> curve_end_parameter(const solve_geometry &curve, const dimension_value_access *access,
                                          const solve_geometry &other);

/// The corner in which the search from the help comes to rest, if it does.
std::optional<double> corner_met_from_help(const solve_geometry &curve, const dimension_value_access &access,
                                           const solve_geometry &other);

/// The foot of `other`, or the place whose tangent is parallel to it, whether or not the help is held.
end_parameter searched_end_parameter(const solve_geometry &curve, const dimension_value_access *access,
                                     const solve_geometry &other);
/// The same, but a held help parameter is the answer.
end_parameter dimension_end_parameter(const solve_geometry &curve, const dimension_value_access *access,
                                      const solve_geometry &other);

/// Of a dimension between two curves: the ends of their common normal. A held end stays, and the other is its
/// foot.
end_parameter_pair dimension_end_parameters(const solve_geometry &first, const solve_geometry &second,
                                            const dimension_value_access *access);

/// Lets the help on `curve`, if there is any and it is not held, follow a solution to `parameter`.
void pass_help_parameter(const solve_geometry &curve, dimension_value_access *access, double parameter);

} // namespace sketch_solver
