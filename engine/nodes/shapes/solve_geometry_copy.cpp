/*
 * Shows a borrowed shape as if it had moved: raw values are read from `source` with `current`
 * false and sent through this copy's own transforms. Read with its current motion, the source
 * would add that motion to the copy's. An offset is evaluated differently, by moving its
 * underlying curve with shown_base() and building the offset on it anew. Control points, weights
 * and the offset distance are written to the source, while set_pattern_value() changes only this
 * copy.
 */
#include "engine/nodes/shapes/solve_geometry_copy.h"

#include "engine/curves/offset_shape.h"
#include "engine/placement/geometry/kind_freedoms.h"

namespace sketch_solver {

solve_geometry_copy::solve_geometry_copy() : solve_geometry(GRX_AUXILIARY) {}

// Points at the root through source_geometry(), so when `original` is itself a copy, it may be
// destroyed before this one.
solve_geometry_copy::solve_geometry_copy(const solve_geometry &original)
    : solve_geometry(original), source(&original.source_geometry()) {
    detached = true;
    keep_motion_of(original);
}

// Takes the pointer itself, because source_geometry() would dereference null for a copy that shows
// nothing yet.
solve_geometry_copy::solve_geometry_copy(const solve_geometry_copy &original)
    : solve_geometry(original), source(original.source) {
    keep_motion_of(original);
}

void solve_geometry_copy::assign(const solve_geometry &original) {
    assign_from(original);
    source = &original.source_geometry();
    detached = true;
    // Has to follow the change of `source`, with which it compares `original`.
    keep_motion_of(original);
}

/// The copy of an offset starts with the motion of its base, but the copy of such a copy with that one's own.
void solve_geometry_copy::keep_motion_of(const solve_geometry &original) {
    // `original` differs from `source` only if it is itself a copy, and the cast relies on that.
    if (is_offset_kind(kind) && &original != source)
        transforms = static_cast<const solve_geometry_copy &>(original).transforms;
}

solve_geometry_copy solve_geometry_copy::shown_base() const {
    // Built from the underlying curve and not from this copy, so the result does not depend on
    // this copy's lifetime.
    solve_geometry_copy base(source->underlying_geometry());
    base.transforms = transforms;
    return base;
}

const solve_geometry &solve_geometry_copy::underlying_geometry() const {
    return is_offset_kind(kind) ? source->underlying_geometry() : *this;
}

// ---- Points, lines and circles ----

vector2 solve_geometry_copy::point(bool current) const { return mapped_point(source->point(false), current); }

vector2 solve_geometry_copy::line_point(bool current) const {
    return mapped_point(source->line_point(false), current);
}

vector2 solve_geometry_copy::line_direction(bool current) const {
    return mapped_direction(source->line_direction(false), current);
}

vector2 solve_geometry_copy::circle_centre(bool current) const {
    return mapped_point(source->circle_centre(false), current);
}

double solve_geometry_copy::circle_radius(bool current) const {
    return mapped_radius_1(source->circle_radius(false), current);
}

vector2 solve_geometry_copy::position(bool current) const {
    if (kind == GRX_OFFSET_OF_CURVE)
        return base_position(current);
    return mapped_point(source->position(false), current);
}

vector2 solve_geometry_copy::direction(bool current) const {
    return is_directed_kind(kind) ? mapped_direction(source->direction(false), current) : vector2{};
}

// ---- Ellipses and curves ----

vector2 solve_geometry_copy::ellipse_centre(bool current) const {
    return mapped_point(source->ellipse_centre(false), current);
}

vector2 solve_geometry_copy::ellipse_direction(bool current) const {
    return mapped_direction(source->ellipse_direction(false), current);
}

double solve_geometry_copy::ellipse_major_radius(bool current) const {
    return mapped_radius_1(source->ellipse_major_radius(false), current);
}

double solve_geometry_copy::ellipse_minor_radius(bool current) const {
    return mapped_radius_2(source->ellipse_minor_radius(false), current);
}

curve_values solve_geometry_copy::evaluate(double parameter, bool current) const {
    // An ellipse may have been resized as well as moved.
    if (kind == GRX_ELLIPSE)
        return solve_geometry::evaluate(parameter, current);
    // Mapping the source's values would not do here: a changed distance shifts each point along
    // its own normal, which no single rigid motion can express.
    if (is_offset_kind(kind))
        return offset_point_and_derivatives(shown_base(), parameter, offset_distance(current), current);
    return mapped_values(source->evaluate(parameter, false), current);
}

vector2 solve_geometry_copy::curve_direction(bool current) const {
    return mapped_direction(source->curve_direction(false), current);
}

curve_discontinuity solve_geometry_copy::discontinuity_data(int index, discontinuity_side side,
                                                            bool current) const {
    curve_discontinuity raw = source->discontinuity_data(index, side, false);
    // The source gave the point at the raw distance, so the difference is added along the normal:
    // raw 2 and current 5 shift it by 3. This comes before the mapping, because the normal is read
    // from the unmoved underlying curve.
    if (is_offset_kind(kind))
        raw.values.point +=
            (offset_distance(current) - offset_distance(false)) *
            unit_vector(source->underlying_geometry().discontinuity_data(index, side, false).values.first)
                .perpendicular();
    return {raw.parameter, mapped_values(raw.values, current)};
}

vector2 solve_geometry_copy::control_point(int index, bool current) const {
    return mapped_point(source->control_point(index, false), current);
}

void solve_geometry_copy::set_control_point(int index, vector2 place) {
    editable_source().set_control_point(index, place);
}

void solve_geometry_copy::set_control_point_weight(int index, double weight) {
    editable_source().set_control_point_weight(index, weight);
}

void solve_geometry_copy::set_offset_distance(double value) { editable_source().set_offset_distance(value); }

vector2 solve_geometry_copy::offset_vector(double parameter, bool current) const {
    if (!is_offset_kind(kind))
        return source->offset_vector(parameter, current);
    // Both points have received the same motion, so its translation cancels and its rotation
    // remains.
    return evaluate(parameter, current).point - shown_base().evaluate(parameter, current).point;
}

// ---- Patterns ----

double solve_geometry_copy::pattern_value(bool current) const {
    return mapped_radius_1(source->pattern_value(false), current);
}

// Reaches the value through the first offset of this copy's transform: if 10 is shown and 12 is
// wanted, the offset changes by 2 and the source keeps its value.
void solve_geometry_copy::set_pattern_value(double value, bool record) {
    offset_current_1(value - pattern_value(), record);
}

vector2 solve_geometry_copy::pattern_step_direction(bool current) const {
    return mapped_direction(source->pattern_step_direction(false), current);
}

vector2 solve_geometry_copy::pattern_centre(bool current) const {
    return mapped_point(source->pattern_centre(false), current);
}

} // namespace sketch_solver
