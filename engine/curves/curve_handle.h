#pragma once

#include "engine/base/vector2.h"

#include <optional>

namespace sketch_solver {

class solve_geometry;

/// The end of its range at which a search left a curve parameter.
enum curve_end_tag : int { END_NONE = 0, END_LOWER = 1, END_UPPER = 2 };

/// A point that follows one geometry during solving: a free point of the plane for points, lines and
/// circles, a curve parameter for ellipses and curves. A plain value, cheap to make and to copy.
///
/// As a shape keeps three transforms over its drawn values, a handle keeps three displacements over its
/// base, and the evaluation mode selects among them by the same rule. The `set_` operations change the base,
/// the `move_to_` operations the selected displacement.
class curve_handle {
public:
    /// A plane point at the origin.
    curve_handle() = default;

    /// A point for `followed`, which must outlive the handle if it is a curve. Starts at parameter 0.
    explicit curve_handle(const solve_geometry &followed);

    bool is_plane_point() const { return curve == nullptr; }

    /// The curve on which the point slides; null for a plane point.
    const solve_geometry *shape() const { return curve; }

    // Reading

    vector2 point() const;

    /// Zero for a plane point.
    double parameter() const;

    /// The point as it was at the beginning of the present stage. Nothing here calls it.
    vector2 reference_point() const;

    /// `t` clamped to the range of a bounded curve, or wrapped into the period of a closed one.
    double wrap_parameter(double t) const;

    // The base. A plane point ignores parameters; of the curves only ellipses can take a point.

    void set_point(vector2 position);
    void set_parameter(double t);
    void set_from_adaptor(const curve_handle &other);

    // Tentative moves

    void move_to_point(vector2 position);
    void move_to_parameter(double t);
    void move_to_adaptor(const curve_handle &other);

    /// Slides a curve point by roughly a multiple of `distance` that grows with `step`.
    void nudge(double step, double distance);

    // Stages; each is the counterpart of an operation on a shape's transforms.

    void reset_displacements();

    /// Ends a stage. With `keep_result`, the trial starts from the result.
    void commit_step(bool keep_result);

    /// Clears the selected displacement; with `cancel_way_back` it takes back the stage underneath as well.
    void reset_selected(bool cancel_way_back);
    void invert_selected();

    /// Exchanges the present stage with the one underneath, each reversed.
    void exchange_selected();

    /// `earlier` is a copy from when the plan was made, whose way back leads to the initial place.
    void set_motion_before_plan(const curve_handle &earlier) { before_plan = -earlier.way_back; }
    void count_from_initial();

    /// Whether a new stage starts from the base again, or continues from the last solution.
    bool starts_fresh = true;

    // Fixing

    /// Set by the dimension that owns the handle: solving must leave the point where it is.
    bool held = false;
    /// The same for a whole evaluation: the parameter is fixed.
    bool parameter_is_fixed = false;
    bool is_fixed() const { return held || parameter_is_fixed; }

private:
    enum class adaptor_state { committed_result, committed_trial, moved, reset };

    vector2 &selected();
    const vector2 &selected() const;
    vector2 current_place() const;
    vector2 reference_place() const;
    vector2 point_at(vector2 place) const;
    std::optional<vector2> place_of(vector2 position) const;
    vector2 place_of(const curve_handle &other) const;
    void move_to_place(vector2 place);

    // A place is a position in the plane, or a parameter in its x coordinate.
    const solve_geometry *curve = nullptr;
    vector2 base;
    vector2 result;
    vector2 way_back;
    vector2 trial;
    vector2 before_plan;
    adaptor_state state = adaptor_state::reset;
};

} // namespace sketch_solver
