#pragma once

// The conditions behind feet, tangent points, nearest points and crossings. Each serves ellipses and all
// other curves alike.

#include "engine/curves/curve_functor.h"

namespace sketch_solver {

/// The normal of the curve passes through a point.
class foot_functor final : public curve_functor {
public:
    foot_functor(const solve_geometry &curve, vector2 point) : curve_functor(curve), point_(point) {}
    bool accepts_bound(const parameter_bound &corner) override;

private:
    function_value value_at(const curve_frame &at) override;
    bool needs_tangent(const curve_point &at) const override;

    vector2 point_;
};

/// The tangent is parallel to a unit vector.
class line_tangent_functor final : public curve_functor {
public:
    line_tangent_functor(const solve_geometry &curve, vector2 direction)
        : curve_functor(curve), direction_(direction) {}
    bool accepts_bound(const parameter_bound &corner) override;

private:
    function_value value_at(const curve_frame &at) override;
    bool holds(double value, tolerances within) const override { return std::abs(value) < within.angle; }

    vector2 direction_;
};

/// The curve crosses a line or a circle, as that lies when the functor is made.
class crossing_functor final : public curve_functor {
public:
    crossing_functor(const solve_geometry &curve, const solve_geometry &line_or_circle);

private:
    function_value value_at(const curve_frame &at) override;
    bool needs_tangent(const curve_point &) const override { return false; }

    bool is_line_;
    vector2 position_;
    vector2 direction_;
    double radius_;
};

/// How the tangents of two curves stand to each other where the normal of the one meets the other.
enum class curve_relation {
    nearest,  ///< parallel: the normal is a common one
    touching, ///< the same, where a corner that pierces the other curve counts as well
    normal,   ///< at a right angle: the normal of the one touches the other
};

class curve_pair_relation_functor final : public curve_pair_functor {
public:
    /// `normal_of` is the curve whose normal joins the two points.
    curve_pair_relation_functor(const solve_geometry &first, const solve_geometry &second,
                                curve_relation relation, pair_side normal_of)
        : curve_pair_functor(first, second), relation_(relation), normal_of_(normal_of) {}
    std::optional<double> accepts_bound(pair_side side, const parameter_bound &corner, double other) override;

private:
    pair_function_value pair_value_at(const curve_frame &first, const curve_frame &second) override;
    bool holds(vector2 value, tolerances within) const override {
        return std::abs(value.x) < within.length && std::abs(value.y) < within.angle;
    }

    bool is_at_corner(const curve_ref &corner, const curve_frame &foot, bool foot_is_corner) const;

    curve_relation relation_;
    pair_side normal_of_;
};

/// The points of two curves coincide.
class curve_pair_crossing_functor final : public curve_pair_functor {
public:
    using curve_pair_functor::curve_pair_functor;

private:
    pair_function_value pair_value_at(const curve_frame &first, const curve_frame &second) override {
        return {first.point - second.point, first.first, -second.first};
    }
    bool needs_tangents() const override { return false; }
};

} // namespace sketch_solver
