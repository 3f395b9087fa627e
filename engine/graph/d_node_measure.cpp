// Measuring a dimension on the present geometry, and the check that stands between a solve and its report.
//
// Every test here has the form "error < tolerance", so that a NaN fails it.

#include "engine/base/angles.h"
#include "engine/base/resolution_context.h"
#include "engine/base/warning_stream.h"
#include "engine/curves/parameter_domain.h"
#include "engine/curves/point_pair_list.h"
#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/graph/patterned_d_node.h"
#include "engine/graph/spline_part_d_node.h"
#include "engine/graph/variables/equal_parameter_d_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/geometry/directed_distance.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/sides/help_points.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

bool is_negated(const d_node &dimension) {
    return (dimension.access->chirality_bits & CHIRALITY_NEGATED_VALUE) != 0;
}

/// The gap between two offsets of one curve.
double offset_gap(const d_node &dimension, bool with_sign) {
    // With offsets 2 and 5 the difference is 3, and with the ends exchanged -3, which `with_sign`
    // keeps. The negated bit turns the result round in both modes, so even the unsigned gap can
    // come out negative.
    const double difference = dimension.second_end_node()->shape->offset_distance() -
                              dimension.first_end_node()->shape->offset_distance();
    const double gap = with_sign ? difference : std::abs(difference);
    return is_negated(dimension) ? -gap : gap;
}

measuring_lines lines_of(const d_node &directed) {
    // The lines are those where the replacing connection belongs, not where its link ends stand at
    // present. The pointers are borrowed from the nodes. Without a replacement both stay unset.
    const d_node *replacement = directed.replaced_by;
    if (!replacement)
        return {};
    return {replacement->end_node_1->shape.get(), replacement->end_node_2->shape.get()};
}

/// Negative when the ends lie against the recorded side.
std::optional<double> signed_distance(const d_node &dimension, std::optional<double> required) {
    const solve_geometry &first = *dimension.first_end_node()->shape;
    const solve_geometry &second = *dimension.second_end_node()->shape;
    // A directed distance is settled by its direction alone, so `required` and the chirality
    // matter only for the undirected measure below.
    if (const measuring_direction direction = dimension.distance_direction(); direction.is_directed())
        return distance_along_direction(first, second, *dimension.access, direction.unit(),
                                        lines_of(dimension));
    return measure_with_help(first, second, *dimension.access, dimension.chirality(), required);
}

/// A corner has every direction between those of its two sides.
bool meet_at_right_angle(const solve_geometry &first, const solve_geometry &second, const point_pair &touch) {
    const auto corner_at = [](const curve_handle &place) {
        return place.shape() ? domain_of(*place.shape()).corner_at(place.parameter()) : std::nullopt;
    };
    const auto first_corner = corner_at(touch.on_first), second_corner = corner_at(touch.on_second);
    // Two corners pass at once, without a look at their tangents.
    if (first_corner && second_corner)
        return true;
    const vector2 first_heading = unit_vector(first.tangent_at(touch.on_first));
    const vector2 second_heading = unit_vector(second.tangent_at(touch.on_second));
    // The headings are unit vectors, so their dot product is the cosine of the angle between them,
    // and near a right angle that is as good as the deviation in radians. Failing that, a single
    // corner passes when the perpendicular to the other heading lies between its sides.
    return std::abs(dot(first_heading, second_heading)) < angular_resolution() ||
           (first_corner &&
            curve_ref(*first_corner, first).direction_inside(second_heading.perpendicular())) ||
           (second_corner &&
            curve_ref(*second_corner, second).direction_inside(first_heading.perpendicular()));
}

/// With `anywhere`, a right angle counts also where the help of a circle, which no solver follows, does not
/// lead.
std::optional<double> normal_gap(const d_node &normal, bool anywhere) {
    const solve_geometry &first = *normal.first_end_node()->shape;
    const solve_geometry &second = *normal.second_end_node()->shape;
    point_pair touch{curve_handle(first), curve_handle(second)};
    bool found = normal_points(first, second, *normal.access, touch.on_first, touch.on_second);
    // Held means that at least one of the two places is at a fixed parameter. This decides which
    // of the two steps below can apply.
    const bool is_held = touch.on_first.is_fixed() || touch.on_second.is_fixed();
    // A search ends at a right angle, but a held place is taken as it is.
    if (anywhere && is_held && found && !meet_at_right_angle(first, second, touch))
        return std::nullopt;
    // Searches afresh only when the help did not lead to a contact. The condition is written as a
    // negated success, so that a NaN gap also leads to the search. The new points replace the old
    // ones even if they are no closer to a contact.
    if (anywhere && !is_held && normal.access->help_kind() > 0 &&
        !(found && touch.gap() < linear_resolution()))
        found = closest_points_into(first, second, touch.on_first, touch.on_second);
    return found ? std::optional(touch.gap()) : std::nullopt;
}

/// It has no agreed shape: the engine takes a negative radius for none at all, an application may not.
bool is_inside_out_ellipse(const solve_geometry &shape) {
    // Radii of 5 and -3 are inside out. A radius of zero, or one that is negative by less than the
    // tolerance, is still accepted.
    return shape.kind == GRX_ELLIPSE &&
           std::min(shape.ellipse_major_radius(), shape.ellipse_minor_radius()) < -linear_resolution();
}

/// All its control points may coincide.
bool is_spline_without_direction(const solve_geometry &shape) {
    if (shape.kind != GRX_SPLINE)
        return false;
    const parameter_range range = shape.parameter_limits();
    const curve_values start = shape.evaluate(range.lower);
    const vector2 chord = shape.evaluate(range.upper).point - start.point;
    // Both lengths have to vanish. A closed spline has no chord either, but its derivative at the
    // start still gives it a direction.
    return std::max(chord.length(), start.first.length()) <= epsilon;
}

bool involves_measurable_geometry(const d_node &dimension) {
    const auto is_measurable = [&dimension](const g_node *geometry) {
        // The order matters: null stands for a geometry that this type of dimension does not have,
        // and auxiliary nodes are accepted before their shape is looked at. A spline without
        // direction is refused only where directions are related, so a distance to it can still be
        // measured.
        return !geometry || geometry->is_auxiliary_node() ||
               (geometry->shape->is_in_range() && !is_inside_out_ellipse(*geometry->shape) &&
                !(dimension.is_angular_type() && is_spline_without_direction(*geometry->shape)));
    };
    const g_node *involved[] = {dimension.first_end_node(), dimension.second_end_node(),
                                dimension.third_geometry(), dimension.pair_2_first(),
                                dimension.pair_2_second()};
    return std::ranges::all_of(involved, is_measurable);
}

bool symmetric_spoke_holds(const d_node &spoke) {
    const solve_geometry &first = *spoke.hub_first_geometry()->shape;
    const solve_geometry &second = *spoke.hub_second_geometry()->shape;
    const solve_geometry &axis = *spoke.hub_third_geometry()->shape;
    // Tests the whole relation between the hub's three geometries, not the two ends of the spoke.
    // A part that the hub no longer relates is skipped, and with both parts released the spoke
    // holds. The hub's geometries are null for other connections, so only spokes may come here.
    return (!spoke.needs_position_test() || positions_symmetric(first, second, axis)) &&
           (!spoke.needs_direction_test() || directions_symmetric(first, second, axis));
}

bool pattern_spoke_holds(const d_node &spoke) {
    const solve_geometry &first = *spoke.hub_first_geometry()->shape;
    const solve_geometry &second = *spoke.hub_second_geometry()->shape;
    const solve_geometry &pattern = *spoke.hub_third_geometry()->shape;
    // The multiplier tells how many pattern steps lie between the two instances. Position and
    // direction are tested separately, as for a symmetric spoke, because each can be released on
    // its own.
    const int steps = spoke_multiplier(spoke);
    return (!spoke.needs_position_test() || pattern_step_matches(first, second, pattern, steps)) &&
           (!spoke.needs_direction_test() || pattern_image_matches(first, second, pattern, steps));
}

} // namespace

std::optional<double> d_node::current_value() const {
    // Reports the gap without the sign of the order of the ends, whereas `measure_near` keeps that
    // sign when there is a required value to compare with.
    if (has_flag(D_OFFSET_FAMILY))
        return offset_gap(*this, false);
    if (measure_type() == GRX_ANGLE)
        return direction_angle(*first_end_node()->shape, *second_end_node()->shape);
    return signed_distance(*this, std::nullopt);
}

std::optional<double> d_node::measure(bool near_required) const {
    // The required value is handed on only on request. For offsets and NORMAL its mere presence
    // changes the way of measuring, whatever the number is.
    return measure_near(near_required ? std::optional(value()) : std::nullopt);
}

std::optional<double> d_node::measure_near(std::optional<double> required) const {
    if (has_flag(D_OFFSET_FAMILY))
        return offset_gap(*this, required.has_value());

    const solve_geometry &first = *first_end_node()->shape;
    const solve_geometry &second = *second_end_node()->shape;
    switch (type) {
    case GRX_DISTANCE: {
        const std::optional<double> distance = signed_distance(*this, required);
        // Without the negated bit the sign is kept, so a distance of -10 misses a required 10 by
        // 20: the ends lie on the wrong side. With the bit only the size counts, and -10 is
        // reported as 10.
        return distance && is_negated(*this) ? std::abs(*distance) : distance;
    }
    case GRX_COINCIDENT:
        // A contact between different kinds of geometry is a distance. Geometries of one kind have
        // to be the same as a whole, which the next case tests.
        if (!is_identity_link())
            return signed_distance(*this, required);
        [[fallthrough]];
    case GRX_IDENTICAL:
        // Identity is a yes or no, turned into an error that fits the common test: against a
        // required 0, twice the tolerance is sure to fail and 0 is sure to pass.
        return are_identical(first, second) ? 0.0 : 2.0 * linear_resolution();
    case GRX_TANGENT:
        return signed_distance(*this, required);
    case GRX_ANGLE:
        return measure_separation(GRX_ANGLE, first, second);
    case GRX_CONCENTRIC:
        return (second.position() - first.position()).length();
    case GRX_PARALLEL:
        // For unit directions this is the sine of the angle between them, so opposite directions
        // count as parallel too. PERPENDICULAR uses the cosine in the same way.
        return std::abs(cross(first.direction(), second.direction()));
    case GRX_PERPENDICULAR:
        return std::abs(dot(first.direction(), second.direction()));
    case GRX_EQUAL_RADIUS:
        return std::abs(first.circle_radius() - second.circle_radius());
    case GRX_EQUAL_MAJOR_RADIUS:
        return std::abs(first.ellipse_major_radius() - second.ellipse_major_radius());
    case GRX_EQUAL_MINOR_RADIUS:
        return std::abs(first.ellipse_minor_radius() - second.ellipse_minor_radius());
    case GRX_NORMAL:
        // With a required value present, a right angle elsewhere on the curves may also be
        // accepted; see `normal_gap`.
        return normal_gap(*this, required.has_value());
    default:
        return std::nullopt;
    }
}

double d_node::value_to_check(check_stage stage) const {
    if (!value_node_link())
        return value();
    std::optional<double> shared = value_node()->solved_value();
    // Inside a cluster the shared value may not be solved yet, so the node's present value serves
    // instead. In other stages only a solved value counts, and failing that the dimension's own.
    if (!shared && stage == CHECK_IN_CLUSTER)
        shared = value_node()->value;
    if (!shared)
        return value();
    // The shared value has no side of its own, but the offset gap is measured with its sign.
    // Offsets 5 and 3 measure -2, so a shared 2 has to become -2 to match.
    return has_flag(D_OFFSET_FAMILY) && access->offset_side != SIDE_POSITIVE ? -*shared : *shared;
}

bool d_node::has_required_measure(check_stage stage) const {
    double required = value_to_check(stage);
    const std::optional<double> measured = measure_near(required);
    if (!measured)
        return false;
    // Angles are compared modulo a full turn: 350 and -10 degrees differ by 360, which leaves a
    // remainder of 0. Measures of PARALLEL and PERPENDICULAR pass through here as well, being
    // close to the angular error when small.
    if (measure_type() == GRX_ANGLE)
        return std::abs(std::remainder(*measured - required, full_turn)) < angular_resolution();
    // Two points have no side, so their distance comes out without a sign, and a required -5 has
    // to be met by 5.
    if (first_end_node()->is_point() && second_end_node()->is_point())
        required = std::abs(required);
    return std::abs(*measured - required) < linear_resolution();
}

/// The measure is taken at a fixed parameter, wherever the other geometry is.
static bool meets_fixed_parameters(const d_node &dimension) {
    return std::ranges::all_of(dimension.parameter_nodes, [&](const p_node *parameter) {
        // A parameter node without a fixed link asks for nothing. NORMAL is exempt and rests on
        // its measure alone, which takes held places into account in `normal_gap`.
        return !parameter || !parameter->fixed_link || dimension.type == GRX_NORMAL || parameter->is_met();
    });
}

bool d_node::holds(check_stage stage) const {
    const solve_geometry &first = *first_end_node()->shape;
    const solve_geometry &second = *second_end_node()->shape;
    switch (type) {
    case GRX_DEPENDENCE:
        return true;
    case GRX_PARAMETER_LINK:
        // Without a parameter node in the first place the link counts as not satisfied.
        return parameter_nodes[0] && parameter_nodes[0]->is_met();
    case GRX_SYMMETRIC:
        return are_symmetric(first, second, *third_geometry()->shape);
    case GRX_SYMMETRIC_SPOKE:
    case GRX_SYMMETRY_AXIS_SPOKE:
        return symmetric_spoke_holds(*this);
    case GRX_PATTERNED:
        // The pattern has to agree with its defining node first; an instance that fits a pattern
        // which has drifted from it does not pass. The cast is unchecked and relies on
        // GRX_PATTERNED being used by `patterned_d_node` alone.
        return third_geometry()->as_pattern()->agrees_with_defining_node() &&
               pattern_instance_matches(first, second, *third_geometry()->shape,
                                        static_cast<const patterned_d_node *>(this)->multiplier());
    case GRX_PATTERN_SPOKE:
        return pattern_spoke_holds(*this);
    case GRX_MIDPOINT:
        return equidistant_from(first, second, *third_geometry()->shape);
    case GRX_MIDPOINT_END_SPOKE:
    case GRX_MIDPOINT_SPOKE:
        // As with the other spokes, the three geometries of the hub are measured, so each spoke
        // answers for the whole constraint.
        return equidistant_from(*hub_first_geometry()->shape, *hub_second_geometry()->shape,
                                *hub_third_geometry()->shape);
    case GRX_EQUAL_DISTANCE:
        return equal_pair_distances(first, second, *pair_2_first()->shape, *pair_2_second()->shape);
    case GRX_SPLINE_DERIV1:
    case GRX_SPLINE_DERIV2:
    case GRX_SPLINE_DERIV1_DIR:
    case GRX_SPLINE_DERIV1_LEN:
    case GRX_SPLINE_CURVATURE:
        return static_cast<const spline_part_d_node &>(*this).is_met();
    case GRX_EQUAL_PARAMETER:
        return static_cast<const equal_parameter_d_node &>(*this).parameters_agree();
    case GRX_DISPLACEMENT:
        // Compares vectors and not lengths: from (1, 1) to (4, 5) a target of (3, 4) leaves no
        // error, while (4, 3) fails although it is as long.
        return (second.position() - first.position() - target_vector(false)).length() < linear_resolution();
    default:
        // A type that `measure_near` has no case for ends up here without a measure and so counts
        // as not satisfied. A new type therefore needs a case in one of the two switches.
        return has_required_measure(stage) && meets_fixed_parameters(*this);
    }
}

bool d_node::check_satisfied(check_stage stage, check_level level) const {
    // The order spares the measures any geometry that cannot be measured: such a dimension fails
    // without being evaluated. The drag constraint passes before either test.
    if (always_satisfied() || (involves_measurable_geometry(*this) && holds(stage)))
        return true;
    if (level == CHECK_AND_WARN)
        warning_stream() << "*** WARNING - Internal d_node not satisfied ***\n";
    return false;
}

} // namespace sketch_solver
