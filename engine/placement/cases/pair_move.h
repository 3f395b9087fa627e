#pragma once

#include "engine/base/evaluation_state.h"
#include "engine/base/vector2.h"
#include "engine/nodes/shapes/solve_geometry.h"

#include <optional>

namespace sketch_solver {

class dimension_value_access;

/// One number for two folded kinds, for the labels of a `switch`.
constexpr int kind_pair(geometry_type_code first, geometry_type_code second) {
    return first * (GRX_AUXILIARY + 1) + second;
}

/// One connection, seen from the geometry that is being placed. Built on the caller's stack; owns nothing.
///
/// Three kinds of routine work on it. A side case stores in the value object on which side the drawing lies;
/// a place case composes onto a transform the motion of `first` that satisfies the connection on that side;
/// a measure case gives the present signed value. All read the geometries through their current transforms.
struct pair_move {
    /// The geometry that moves.
    const solve_geometry *first = nullptr;
    /// The known geometry.
    const solve_geometry *second = nullptr;
    /// Keeps the side code and the help points. Side cases need one; the others also work without.
    dimension_value_access *value_object = nullptr;
    /// Whether `first` is the connection's first end.
    bool a_is_first = true;
    /// The connection's chirality code, or 0 where no rim is involved.
    side_code code = 0;
    /// The required distance, or angle in radians.
    double value = 0.0;
    /// The third geometry of a symmetry or a pattern.
    const solve_geometry *extra = nullptr;
    /// The multiplier of a pattern.
    int steps = 0;
    /// Whether `second` stands for its mirror image, on which the parameters of an ellipse run backwards.
    bool second_is_mirrored = false;

    /// Position, line direction, characteristic direction and line point of the known geometry.
    vector2 position() const { return second->position(); }
    vector2 direction() const { return second->line_direction(); }
    vector2 axis_direction() const { return second->direction(); }
    vector2 line_point() const { return second->line_point(); }

    int folded_kinds() const { return kind_pair(first->folded_kind(), second->folded_kind()); }
    bool involves_curve() const { return first->is_ellipse_like() || second->is_ellipse_like(); }

    /// The side code in the value object; 0 without one.
    int side() const;
    /// `value` on the positive side, else its negative.
    double signed_value() const;

    /// From where to look for the contact on `second`: `curve_end_parameter`, also on a mirror image.
    std::optional<double> contact_start() const;

    /// The same connection seen from its other end.
    pair_move swapped() const { return {second, first, value_object, !a_is_first, code, value, nullptr}; }
    /// The same connection with a stand-in, usually a moved copy, for the geometry that moves.
    pair_move with_first(const solve_geometry &stand_in) const {
        pair_move result = *this;
        result.first = &stand_in;
        return result;
    }

    /// What must be added to the radius of the circle `first` to turn this condition on its rim into one on
    /// its centre.
    double signed_rim_offset() const;
    /// Whether the connection holds between the two geometries as they stand, on the side of `code`.
    bool is_satisfied() const;
};

/// The condition that `moving` lies on, or passes through, `known`.
inline pair_move incidence(const solve_geometry &moving, const solve_geometry &known) {
    return {.first = &moving, .second = &known};
}

} // namespace sketch_solver
