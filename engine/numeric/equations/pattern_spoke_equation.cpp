/*
 * Measures how far one instance of a pattern is from the place and direction that its steps from
 * another instance call for. `case_of` turns a row number into a measure, and `write_row` states
 * that measure as a generic lambda for `differentiate_row`, so that value and derivatives come
 * from one formula. Angles enter as a plain present value plus a change that is right to the
 * second order around the present state.
 */
#include "engine/numeric/equations/pattern_spoke_equation.h"

#include "engine/base/angles.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/numeric/curves/differentiated_row.h"
#include "engine/numeric/equations/general_kernels.h"
#include "engine/placement/drivers/pattern_spokes.h"

namespace sketch_solver {

namespace {

/// By how much the bearing of `ray` changes, to the second order; at the centre it does not.
template <class Number>
Number bearing_turn(const jet_vector<Number> &ray) {
    const vector2 present = ray.value();
    const double squared = present.length_squared();
    if (present.length() <= zero_tolerance())
        return Number();
    // The tangent of the angle.
    const jet_vector<Number> start(present / squared);
    // At the present ray `ahead` is 1, and 1, -1, 2 are the value and the first two derivatives of
    // 1/x there. The tangent agrees with the angle to the second order: from (2, 0) to (2, 0.2),
    // `start` is (0.5, 0) and the result 0.1, for a true turn of 0.0997.
    const Number ahead = dot(start, ray);
    return cross(start, ray) * ahead.mapped(1.0, -1.0, 2.0);
}

/// A hole in the middle of a ring is its own image, and has no bearing.
bool has_instance_at_centre(const hub_node &relation) {
    const circular_pattern_node *ring = relation.third_geometry()->as_circular_pattern();
    return ring && ring->is_at_centre(*relation.spokes.back());
}

} // namespace

// Settled once, so that rows 0 and 1 keep their meaning however the instance moves afterwards.
pattern_spoke_equation::pattern_spoke_equation(int row, hub_node &relation, equation_list &list)
    : with_row_requests(row, relation, list), is_at_centre(has_instance_at_centre(relation)) {}

// A line has its direction in row 1, since one row places it; other instances need two rows for
// their place, which puts a direction in row 2. Without positions the numbering starts at the
// bearing or the direction.
pattern_spoke_equation::pattern_row pattern_spoke_equation::case_of(int row) const {
    const g_node &instance = *hub.end_1_geometry();
    if (!hub.relates_positions())
        return instance.is_point_or_circle() ? pattern_row::bearing : pattern_row::directions;
    if (instance.is_line())
        return row == 0 ? pattern_row::line_place : pattern_row::directions;
    if (is_at_centre && row < 2)
        return row == 0 ? pattern_row::place_x : pattern_row::place_y;
    return row == 0 ? pattern_row::reach : row == 1 ? pattern_row::bearing : pattern_row::directions;
}

// A bearing is an angle only in a ring. Along a straight pattern it is the sideways gap, which is
// a length already.
bool pattern_spoke_equation::symmetry_row_is_angular(int row) const {
    return case_of(row) == pattern_row::directions ||
           (case_of(row) == pattern_row::bearing && hub.third_geometry()->kind() == GRX_CIRCULAR_PATTERN);
}

void pattern_spoke_equation::drop(bool redundant) { drop_constraint(*hub.spokes[0], redundant); }

void pattern_spoke_equation::write_row(int row, const row_request &request) const {
    const pattern_row measured = case_of(row);
    const instance_pair pair = instances_of(*hub.spokes.back());
    const solve_geometry &shape = *hub.third_geometry()->shape;
    const bool is_ring = shape.kind == GRX_CIRCULAR_PATTERN;
    const double steps = pair.steps;

    const double rate = is_ring ? steps * shape.pattern_orientation() : 0.0;
    // Only the plain number is normalised and the changes are added outside, so the derivatives
    // meet no jump. With 180 degrees required and -179 present, the difference of -359 becomes 1.
    const auto angle_miss = [&](double present, const auto &turned, const auto &pattern) {
        return angular_row_factor() * (normalise_angle(present - turn_of_steps(shape, pair.steps)) + turned -
                                       rate * pattern.step_change());
    };
    const auto ring_miss = [&](const auto &first, const auto &second, const auto &pattern) {
        const auto centre = pattern.position();
        if (measured == pattern_row::line_place)
            return first.distance_of(centre) - (pair.opposed ? -1.0 : 1.0) * second.distance_of(centre);
        const auto from = first.position() - centre, to = second.position() - centre;
        if (measured == pattern_row::reach)
            return from.length(zero_tolerance()) - to.length(zero_tolerance());
        if (is_at_centre) {
            const vector2 axis = measured == pattern_row::place_x ? vector2{1.0, 0.0} : vector2{0.0, 1.0};
            const auto further = rate * pattern.step_change();
            // Turning the axis back replaces turning `from` forward. For a quarter turn
            // counter-clockwise and `from` at (1, 0), the y axis goes back to (1, 0), so `to` must
            // have y = 1. The two `mapped` calls are cosine and sine at zero, for a change of the
            // step.
            const vector2 turned_back = motion_of_steps(shape, -pair.steps).rotate_direction(axis);
            return dot(axis, to) - further.mapped(1.0, 0.0, -1.0) * dot(turned_back, from) -
                   further.mapped(0.0, 1.0, 0.0) * cross(from, turned_back);
        }
        // Without a change of bearing to measure, the required turn stands in for it, and the
        // difference in `angle_miss` is 0.
        const double present =
            bearing_change(pair, centre.value()).value_or(turn_of_steps(shape, pair.steps));
        return angle_miss(present, bearing_turn(to) - bearing_turn(from), pattern);
    };
    const auto row_miss = [&](const auto &first, const auto &second, const auto &pattern) {
        const auto along = pattern.direction();
        // Two steps of 10 ask for 20. With the pattern along (1, 0) and a gap of (20, 1), the
        // reach row gives 0 and the bearing row -1.
        const auto reach = steps * (shape.pattern_value() + pattern.step_change());
        if (measured == pattern_row::line_place) {
            // The lines are parallel by another row, so their gap is the same everywhere.
            const vector2 place = numeric_cluster::vars_of(hub.end_1_geometry())->reference_point;
            return second.distance_of(place) - (pair.opposed ? -1.0 : 1.0) * first.distance_of(place) +
                   reach * cross(along, second.direction());
        }
        const auto gap = second.position() - first.position();
        return measured == pattern_row::reach ? dot(gap, along) - reach : cross(gap, along);
    };
    const auto miss = [&](const auto &first, const auto &second, const auto &pattern) {
        if (measured == pattern_row::directions)
            return angle_miss(direction_change(pair), second.turn() - first.turn(), pattern);
        return is_ring ? ring_miss(first, second, pattern) : row_miss(first, second, pattern);
    };
    // The directions row is linear in the turns of the two instances, so it holds over a full
    // turn; the other measures are curved.
    differentiate_row(
        request,
        {row_end{hub.end_1_geometry()}, row_end{hub.end_2_geometry()}, row_end{hub.third_geometry()}}, miss,
        measured == pattern_row::directions ? row_trust::full_turn : row_trust::small_turns);
}

} // namespace sketch_solver
