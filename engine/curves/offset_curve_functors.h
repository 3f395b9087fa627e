#pragma once

// The conditions under which a point or a line satisfies two connections of which one or both end on a curve.
// A point at the signed distance `offset` from a curve lies on its offset curve, to the right of the rising
// parameter. Round the outside of a corner that offset is an arc, for which each functor has a closed form.

#include "engine/curves/curve_functor.h"

namespace sketch_solver {

/// A point of an offset curve lies on a line or a circle.
class offset_point_functor : public curve_functor {
public:
    bool accepts_bound(const parameter_bound &corner) final;
    /// The point that satisfies the condition when `t` is a root.
    vector2 solution_at(double t) const;

protected:
    /// Of two solutions at one corner the one nearer to `present` is taken.
    offset_point_functor(const solve_geometry &curve, double offset, vector2 present)
        : curve_functor(curve), offset_(offset), present_(present) {}

    /// The points of the line or circle that lie `radius` from `centre`.
    virtual small_array<vector2, 2> points_around(vector2 centre, double radius) const = 0;
    bool needs_tangent(const curve_point &) const final { return offset_ != 0.0; }

    double offset_;

private:
    vector2 present_;
    std::optional<vector2> corner_solution_;
};

class offset_distance_functor final : public offset_point_functor {
public:
    offset_distance_functor(const solve_geometry &curve, double offset, vector2 centre, double radius,
                            vector2 present)
        : offset_point_functor(curve, offset, present), centre_(centre), radius_(std::abs(radius)) {}

private:
    function_value value_at(const curve_frame &at) override;
    small_array<vector2, 2> points_around(vector2 centre, double radius) const override;

    vector2 centre_;
    double radius_;
};

class offset_line_functor final : public offset_point_functor {
public:
    offset_line_functor(const solve_geometry &curve, double offset, vector2 line_point, vector2 direction,
                        vector2 present)
        : offset_point_functor(curve, offset, present), line_point_(line_point), direction_(direction) {}

private:
    function_value value_at(const curve_frame &at) override;
    small_array<vector2, 2> points_around(vector2 centre, double radius) const override;

    vector2 line_point_;
    vector2 direction_;
};

/// The tangent of a curve passes `gap` to the right of a point.
class tangent_line_distance_functor final : public curve_functor {
public:
    /// Where a corner leaves a choice, the direction nearest to `present` is taken.
    tangent_line_distance_functor(const solve_geometry &curve, vector2 point, double gap, vector2 present)
        : curve_functor(curve), point_(point), gap_(gap), present_(present) {}

    bool accepts_bound(const parameter_bound &corner) override;
    /// The direction of that tangent when `t` is a root.
    vector2 direction_at(double t) const;

private:
    function_value value_at(const curve_frame &at) override;

    vector2 point_;
    double gap_;
    vector2 present_;
    std::optional<vector2> corner_direction_;
};

/// A condition on the offsets of two curves.
class offset_pair_functor : public curve_pair_functor {
public:
    /// Whether the two offsets nearly touch there, so that a root is nearly a double one.
    virtual bool is_grazing(const curve_frame &first, const curve_frame &second) const = 0;

protected:
    offset_pair_functor(const solve_geometry &first, const solve_geometry &second,
                        std::array<double, 2> offsets)
        : curve_pair_functor(first, second), offsets_(offsets) {}

    std::array<double, 2> offsets_;
};

/// The offsets of two curves cross.
class offset_intersection_functor_2d final : public offset_pair_functor {
public:
    offset_intersection_functor_2d(const solve_geometry &first, const solve_geometry &second,
                                   std::array<double, 2> offsets)
        : offset_pair_functor(first, second, offsets) {}

    std::optional<double> accepts_bound(pair_side side, const parameter_bound &corner, double other) override;
    bool is_grazing(const curve_frame &first, const curve_frame &second) const override;
    /// The crossing when `first` is the parameter of a root on the first curve.
    vector2 solution_at(double first) const;

private:
    pair_function_value pair_value_at(const curve_frame &first, const curve_frame &second) override;
    bool needs_tangents() const override { return offsets_ != std::array{0.0, 0.0}; }

    std::optional<vector2> corner_solution_;
};

/// One line touches the offsets of two curves.
class common_tangent_functor_2d final : public offset_pair_functor {
public:
    struct tangent_line {
        vector2 point;
        vector2 direction;
    };

    common_tangent_functor_2d(const solve_geometry &first, const solve_geometry &second,
                              std::array<double, 2> offsets)
        : offset_pair_functor(first, second, offsets) {}

    std::optional<double> accepts_bound(pair_side side, const parameter_bound &corner, double other) override;
    bool is_grazing(const curve_frame &first, const curve_frame &second) const override;
    /// The line when `second` is the parameter of a root on the second curve.
    tangent_line solution_at(double second) const;

private:
    pair_function_value pair_value_at(const curve_frame &first, const curve_frame &second) override;
    bool holds(vector2 value, tolerances within) const override {
        return std::abs(value.x) < within.length && std::abs(value.y) < within.angle;
    }

    std::optional<tangent_line> corner_solution_;
};

/// A condition that changes by less than this along a unit length of its curve may have a double root nearby.
inline constexpr double grazing_slope = 0.02;

} // namespace sketch_solver
