#pragma once

#include "engine/interface/dimension_system.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

namespace sketch_solver::test {

struct geometry;

/// The numbers of a point, line, circle, ellipse or curve; a kind leaves alone those that it does not have.
struct figure {
    geometry_type_code kind = GRX_POINT;
    vector2 position{};          ///< the point, a point of the line, or the centre
    vector2 direction{1.0, 0.0}; ///< of the line or the major axis
    double radius = 0.0;         ///< the major one of an ellipse
    double minor_radius = 0.0;
    /// Of a free-form curve (track.h), whose `position` is the first of them.
    std::vector<vector2> control_points{};
    bool closed = false;
    /// Of an offset curve (sketch_offsets.h).
    const geometry *parent = nullptr;
    double offset = 0.0;
    // Of a spline (sketch_splines.h).
    int degree = 0;
    std::vector<double> knots{};
    std::vector<double> weights{}; ///< empty unless it is rational

    bool operator==(const figure &) const = default;
    bool is_finite() const;
    /// In the order of the geometry's statement in a sketch file.
    std::vector<double> numbers() const;
};

/// What geometries and dimensions have in common. They outlive their erasure, so that a callback which names
/// an erased one is caught instead of crashing.
struct sketch_object {
    std::string name;
    bool erased = false;
};

struct dimension;
struct geometry;
struct sketch_variable;

/// How a spline is handed to the engine.
struct spline_recipe {
    bs_rigidity rigidity = GRX_BS_RIGIDITY_FLEXIBLE;
    /// Its control points, or with `passes_through` its points at the parameters 0, 1, 2 and so on. Without
    /// any, the figure gives the control points.
    std::vector<const geometry *> points{};
    bool passes_through = false;
};

struct geometry : sketch_object, figure {
    g_node *handle = nullptr;
    /// Where it stood when it was fixed; empty while it is not.
    std::optional<figure> fixed_at;
    /// The set that it has joined, and its figure in the frame of that (sketch_sets.h).
    geometry *set = nullptr;
    figure in_set{};
    /// Of a set, in the order in which they have joined.
    std::vector<geometry *> members{};
    /// Both as they were when that was taken.
    figure when_noted{}, set_when_noted{};
    /// How far rounding may have taken it from where the motions handed over lead; for a member, from its
    /// place in its set, counted from when its figure was taken.
    double rounding = 0.0;
    /// It was redrawn, or has joined a set after a solve: an undo gives it a motion from before that.
    bool undo_may_shift_in_set = false;
    /// An undo has been made since it was added.
    bool was_undone = false;
    /// By the engine, at any time.
    bool was_moved = false;
    /// As the callbacks have told them.
    g_status_code told_status = G_UNKNOWN;
    int told_mask = 0;
    /// How often the engine has evaluated this parametric curve.
    long evaluator_calls = 0;
    /// Of a pattern: the geometry that defines it, and the engine, which alone knows its step.
    const geometry *defining = nullptr;
    dimension_system *step_source = nullptr;
    /// The DEPENDENCEs from which this curve is derived.
    std::vector<const dimension *> dependences{};
    spline_recipe recipe{};
};

struct help_point {
    const geometry *on;
    vector2 point;
    double parameter = 0.0; ///< in place of the point, on a free-form curve
    bool fixed = false;     ///< the dimension is held at this place of the curve
};

struct dimension : sketch_object {
    dimension_type_code type = GRX_DISTANCE;
    std::vector<geometry *> ends;
    double value = 0.0; ///< angles in radians
    std::vector<help_point> help;

    // Of a directed distance.
    distance_direction direction_kind = GRX_NOT_DIRECTED;
    vector2 direction;
    const geometry *direction_line = nullptr;

    /// Of a DEPENDENCE: the control point of the curve that follows the other geometry.
    int control_point = 0;
    /// In place of the other geometry: the variable that is the height of that point.
    const sketch_variable *height = nullptr;

    /// Of a PATTERNED.
    int multiplier = 0;
    /// Of an EQUAL_PARAMETER, whose first end is the curve: the dimensions that meet it at one place.
    std::array<dimension *, 2> meeting{};

    /// A change of chirality was asked for, after which an angle may hold with either sign.
    bool may_be_mirrored = false;

    /// One of the two is set.
    d_node *handle = nullptr;
    r_node *radius_handle = nullptr;
    d_status_code told_status = D_UNKNOWN;

    bool is_radius() const {
        return type == GRX_RADIUS || type == GRX_MAJOR_RADIUS || type == GRX_MINOR_RADIUS;
    }
    bool has_value() const { return type == GRX_DISTANCE || type == GRX_ANGLE || is_radius(); }
};

} // namespace sketch_solver::test
