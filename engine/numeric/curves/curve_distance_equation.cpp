/*
 * Holds a distance or tangency in which at least one end is an ellipse or curve, with the
 * parameter of each curve's foot as a further unknown. The constructor picks the starting feet and
 * the number of rows: one for the distance and one for each foot, or a single row where a tangency
 * happens at a point that both ends already share. A foot may also rest in a corner of its curve,
 * where it has no usable tangent, so the rows change form there. start, refresh and
 * accepts_solution all judge by way_out_of_corner whether such a rest still suits the other end.
 * Feet that move are passed on to the help parameters of the connection after each step and again
 * at commit.
 */
#include "engine/numeric/curves/curve_distance_equation.h"

#include "engine/curves/curve_handle.h"
#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/nodes/g_node/group_links.h"
#include "engine/numeric/curves/differentiated_row.h"
#include "engine/numeric/equations/general_kernels.h"
#include "engine/numeric/iteration/saved_values.h"
#include "engine/numeric/linear/dense_matrix.h"
#include "engine/placement/sides/dimension_end_parameters.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace sketch_solver {
namespace {

/// The signed distance between two ends, of which a circle counts by its centre. `side` is that of the
/// drawing.
template <class Geometry>
auto curve_distance_value(const Geometry &first, const Geometry &second, int side) {
    // The cross product with the tangent measures across the curve. With the foot at (0, 0), a
    // unit tangent (1, 0) and a centre at (0, 3) it gives -3, which SIDE_NEGATIVE turns into 3.
    const double normal_sign = side == SIDE_NEGATIVE ? -1.0 : 1.0;
    // Between two curves the first one always takes this role, so its tangent decides the sign.
    const Geometry &curve = first.is_curve() ? first : second;
    const Geometry &other = first.is_curve() ? second : first;
    const auto foot = curve.place();
    if (other.is_line())
        return (side == SIDE_POSITIVE ? -1.0 : 1.0) * other.distance_of(foot.point);
    // Anything that is neither line nor curve counts by its position. At a corner the plain length
    // replaces the part along the normal, and the side no longer matters.
    if (!other.is_curve()) {
        const auto offset = other.position() - foot.point;
        return curve.parameter->at_corner() ? offset.length(epsilon)
                                            : normal_sign * cross(offset, foot.tangent);
    }

    const auto other_foot = other.place();
    const auto gap = foot.point - other_foot.point;
    if (!curve.parameter->at_corner())
        return normal_sign * cross(gap, foot.tangent);
    // With both feet in corners there is no tangent to measure across, so only the length is left.
    if (other.parameter->at_corner())
        return gap.length(epsilon);
    // Unlike the length of the gap, its part along the other normal is smooth where the corner touches.
    const vector2 heading = curve_ref(*curve.parameter->corner, curve.shape).direction();
    // The side refers to the first curve, so the sign flips where the other runs against it. For a
    // gap of (0, 2) and a heading of (1, 0), another tangent of (1, 0) gives -2; one of (-1, 0)
    // gives 2, flipped to -2 again.
    return (dot(heading, other_foot.tangent.value()) < 0.0 ? -normal_sign : normal_sign) *
           cross(gap, other_foot.tangent);
}

/// The parameter at which a fixed coincidence holds `point` on `curve`.
std::optional<double> fixed_parameter_of(const g_node &point, const g_node &curve) {
    // A coincidence whose parameter is still free is passed over, because it does not say where on
    // the curve the point will end up.
    for (const link_end *end : point.links.all())
        if (end->type() == GRX_COINCIDENT && end->far_node() == &curve)
            if (const p_node *parameter = find_p_node(curve, *end->dimension());
                parameter && parameter->is_fixed())
                return parameter->parameter();
    return std::nullopt;
}

// Without a carried end the tag is END_NONE and the point is null.
struct carried_end {
    curve_end_tag tag = END_NONE;
    g_node *point = nullptr;
};

/// The end at the foot, if it lies in a point from which the application derives the curve. However the curve
/// changes, it will end there.
carried_end carried_end_at(const curve_parameter &foot) {
    const solve_geometry &curve = foot.geometry();
    const parameter_range range = curve.parameter_limits();
    if (!range.bounded || !is_dependence_end(*foot.curve))
        return {};
    const vector2 place = curve.evaluate(foot.value).point;
    // The ends are compared by place and not by parameter. On a curve whose two ends meet, a foot
    // at the lower limit therefore also matches the upper one; the lower is tried first and wins.
    for (const auto &[tag, t] : {std::pair(END_LOWER, range.lower), std::pair(END_UPPER, range.upper)})
        if (place.equals(curve.evaluate(t).point))
            for (g_node *point : defining_nodes_of(*foot.curve))
                if (point->is_point() && place.equals(point->shape->position()))
                    return {tag, point};
    return {};
}

/// The point of its own through which a curve passes at the foot, whatever becomes of either.
g_node *passed_point_at(const curve_parameter &foot) {
    // A spline is asked only for a control point at the foot; any other curve only for a defining
    // point at its end.
    const spline_g_node *spline = const_cast<g_node &>(*foot.curve).as_spline();
    return spline ? spline->control_point_at(foot.value) : carried_end_at(foot).point;
}

/// The same, or else a point that is held there.
const g_node *carried_point_at(const curve_parameter &foot) {
    if (const g_node *passed = passed_point_at(foot))
        return passed;
    d_node *coincidence = nullptr;
    const g_node *point = coincident_point_at_parameter(*foot.curve, foot.value, &coincidence);
    const p_node *parameter = point ? find_p_node(*foot.curve, *coincidence) : nullptr;
    // A coincidence that is pruned, or whose parameter may still slide, does not hold the point at
    // the foot.
    const bool is_held = parameter && parameter->is_fixed() && coincidence->state != PRUNED;
    return is_held ? point : nullptr;
}

} // namespace

// One ellipse-like end is enough. Identity links, the offset family and GRX_NORMAL are turned away
// even if they measure a distance.
bool curve_distance_equation::serves(const d_node &dimension) {
    return dimension.measure_type() == GRX_DISTANCE && !dimension.is_identity_link() &&
           !dimension.has_flag(D_OFFSET_FAMILY) && dimension.type != GRX_NORMAL &&
           (dimension.first_end_node()->is_ellipse_like() || dimension.second_end_node()->is_ellipse_like());
}

// Starts from one row for the distance and adds one for each foot: a line and an ellipse make two
// rows, two curves three. A shared contact brings this back to one.
curve_distance_equation::curve_distance_equation(int row, d_node &dimension, equation_list &list)
    : with_row_requests(row, dimension, list, 1) {
    const std::array ends{connection.first_end_node(), connection.second_end_node()};
    for (const int end : {0, 1}) {
        if (ends[end]->is_ellipse_like()) {
            feet[end] = make_end_parameter(*ends[end], *ends[1 - end]);
            ++row_count;
        }
    }
    if (connection.type != GRX_TANGENT)
        return;
    const bool are_curves = feet[0] && feet[1];
    if (are_curves ? meet_at_carried_point() : meet_at_control_point()) {
        shared_contact = true;
        for (std::optional<curve_parameter> &foot : feet)
            if (foot) {
                // The shared point already says where an unpinned foot lies, so it becomes a
                // constant without a column. A pinned foot stays an unknown, since a constraint of
                // the cluster determines it.
                foot->fixed = !foot->pinned;
                foot->carried_end = carried_end_at(*foot).tag;
            }
    } else {
        shared_contact = are_curves && find_shared_contact();
    }
    // The distance is zero by the shared point and the feet have their places, so only the row for
    // the direction remains.
    if (shared_contact)
        row_count = 1;
}

curve_parameter curve_distance_equation::make_end_parameter(const g_node &curve, const g_node &other) const {
    curve_parameter foot(curve);
    // Falls back to parameter 0 if neither the help nor the drawing yields a foot.
    foot.value = curve_end_parameter(*curve.shape, connection.measuring_access(), *other.shape).value_or(0.0);

    const p_node *parameter = find_p_node(curve, connection);
    // A fixed parameter pins the foot only if the constraint that fixes it belongs to this
    // cluster; otherwise no equation here would determine it.
    foot.pinned = parameter && parameter->fixed_link && cluster.has_constraint(parameter->fixed_link);
    foot.may_hold = !foot.pinned && !connection.has_flag(D_HELP_UNKNOWN);
    // Against a point only a GRX_DISTANCE may rest in a corner, and on an offset curve nothing
    // may.
    foot.may_rest_in_corner = !curve.is_offset() && (!other.is_point() || connection.type == GRX_DISTANCE);
    return foot;
}

/// Two curves that are built through one point, and touch there.
bool curve_distance_equation::find_shared_contact() const {
    g_node &first = *connection.first_end_node();
    g_node &second = *connection.second_end_node();
    // Works only with feet that are pinned on both sides. That is why the constructor need not
    // mark any foot as fixed after a yes.
    if (!feet[0]->pinned || !feet[1]->pinned || !first.curve_has_dependence() ||
        !second.curve_has_dependence())
        return false;
    return std::ranges::any_of(defining_nodes_of(first), [&](const g_node *point) {
        const auto is_at = [point](const curve_parameter &foot) {
            const std::optional<double> t = fixed_parameter_of(*point, *foot.curve);
            // The places are compared rather than the parameters, as two parameters may lead to
            // one point of a curve.
            return t && foot.geometry().same_point_at(foot.value, *t);
        };
        return point->is_point() && depends_on(second, *point) && is_at(*feet[0]) && is_at(*feet[1]);
    });
}

/// Two curves that are drawn touching at a point which both carry there. Where the contact is held on one of
/// them, the point says where it is on the other.
bool curve_distance_equation::meet_at_carried_point() {
    // Moves the unpinned foot to where the carried point is fixed on its curve, and leaves it
    // alone if there is no such place. The new value stays even if the answer turns out to be no.
    for (const int end : {0, 1})
        if (curve_parameter &other = *feet[1 - end]; feet[end]->pinned && !other.pinned)
            if (const g_node *point = carried_point_at(*feet[end]))
                other.value = fixed_parameter_of(*point, *other.curve).value_or(other.value);
    // Has to follow the loop, which may have moved one of the feet.
    const g_node *first = carried_point_at(*feet[0]), *second = carried_point_at(*feet[1]);
    // Held on both curves, the contact may itself be what makes the two points one.
    const bool is_held = feet[0]->pinned && feet[1]->pinned;
    return first && second && (first == second || (!is_held && first->same_set(*second)));
}

/// A line or circle that is drawn touching a spline at a control point through which both pass.
bool curve_distance_equation::meet_at_control_point() const {
    // Called only where exactly one end is a curve, so one foot is set and the other end is the
    // line or circle.
    const curve_parameter &foot = feet[0] ? *feet[0] : *feet[1];
    g_node &other = feet[0] ? *connection.second_end_node() : *connection.first_end_node();
    g_node *passed = passed_point_at(foot);
    return passed && find_link_between_groups(*passed, other, link_scope::all, [](const d_node &incidence) {
               return incidence.type == GRX_COINCIDENT && incidence.state != PRUNED;
           });
}

/// Each place that is held takes a freedom, which the shared point has taken already.
int curve_distance_equation::implied_freedoms() const {
    const auto is_pinned = [](const auto &foot) { return foot && foot->pinned; };
    // With a shared contact and both feet pinned this is 2; without a shared contact it is 0,
    // because then each foot has its own row.
    return shared_contact ? static_cast<int>(std::ranges::count_if(feet, is_pinned)) : 0;
}

// Fixed feet take no column and leave no gap. From column 7, two free feet get 7 and 8; if the
// first is fixed, the second gets 7 and the result is 1.
int curve_distance_equation::assign_columns(int column) {
    int taken = 0;
    for (std::optional<curve_parameter> &foot : feet)
        if (foot && !foot->fixed)
            foot->column = column + taken++;
    return taken;
}

// Gives access to the live parameter, to which curve_contact_point_equation keeps a pointer, so
// this equation must outlive that use. A curve of the same set counts as the curve itself.
curve_parameter *curve_distance_equation::find_parameter(const g_node &curve) {
    for (std::optional<curve_parameter> &foot : feet)
        if (foot && (foot->curve == &curve || foot->curve->same_set(curve)))
            return &*foot;
    return nullptr;
}

// ---- Rows ----

row_end curve_distance_equation::end_of_row(int end) const {
    return {end == 0 ? connection.first_end_node() : connection.second_end_node(),
            feet[end] ? &*feet[end] : nullptr};
}

std::optional<int> curve_distance_equation::end_of_foot_row(int row) const {
    // Row 0 is the distance unless the contact is shared. Then row 1 belongs to the first foot
    // there is, and row 2 to the second of two. With a shared contact row 0 is itself a foot row:
    // that of the only foot, or of the second if there are two, which compares tangents.
    if (row == 0 && !shared_contact)
        return std::nullopt;
    return feet[0] && (row == 1 || !feet[1]) ? 0 : 1;
}

/// Between two curves one foot row puts the feet opposite each other, and the second makes the tangents
/// parallel. That stays regular where the curves touch.
bool curve_distance_equation::compares_tangents(int end) const {
    // A line is always met by direction, as its position says nothing about where along it the
    // foot belongs. If the first foot is in a corner it offers no tangent, so the second foot goes
    // back to the row by position.
    return end_of_row(1 - end).node->is_line() || (end == 1 && feet[0] && !feet[0]->at_corner());
}

void curve_distance_equation::write_row(int row, const row_request &request) const {
    if (const std::optional<int> end = end_of_foot_row(row))
        write_foot_row(*end, request);
    else
        write_distance_row(request);
}

void curve_distance_equation::write_distance_row(const row_request &request) const {
    const side_signs signs = rim_signs();
    const int side = connection.measuring_access()->offset_side;
    const double required = required_distance();
    // With all signs 1, a value of 10 between the centres, a radius of 3 at the second end, none
    // at the first and 7 required, the row gives 10 - 3 - 7 = 0.
    differentiate_row(request, {end_of_row(0), end_of_row(1)}, [&](const auto &first, const auto &second) {
        return signs.centres * curve_distance_value(first, second, side) + signs.first * first.radius() -
               signs.second * second.radius() - required;
    });
    // The required distance enters the row above as a plain number, so its own slope has to be
    // added separately, and only when first derivatives are asked for.
    if (request.order == 1)
        add_shared_distance_column(cluster, connection, *request.matrix, request.row);
}

void curve_distance_equation::write_foot_row(int end, const row_request &request) const {
    // A foot in a corner is held there: residual 0 with slope 1 in its own column asks for a step
    // of 0, and still gives that column a row to determine it.
    if (feet[end]->at_corner()) {
        request.set_residual(0.0);
        request.add_slope(feet[end]->column, 1.0);
        return;
    }
    const bool by_tangents = compares_tangents(end);
    differentiate_row(
        request, {end_of_row(end), end_of_row(1 - end)}, [&](const auto &own, const auto &other) {
            const auto foot = own.place();
            // Zero when the other end lies square to the tangent at the foot. With the foot at (0,
            // 0), a unit tangent (1, 0) and a centre at (0.5, 3) the row gives 0.5, so the foot
            // has to move along.
            if (!by_tangents)
                return dot((other.is_curve() ? other.place().point : other.position()) - foot.point,
                           foot.tangent);
            // The cross product vanishes for directions that are parallel or opposite, so it does
            // not matter which way either geometry runs.
            return angular_row_factor() *
                   cross(foot.tangent, other.is_line() ? other.direction() : other.place().tangent);
        });
}

bool curve_distance_equation::is_satisfied(const dense_vector &residuals, double linear_tolerance,
                                           double angular_tolerance) const {
    return each_row_within(residuals, [&](int row) {
        const std::optional<int> end = end_of_foot_row(row);
        // Rows that compare tangents hold a scaled sine and take the angular tolerance; the
        // distance and the rows by position are lengths.
        return end && compares_tangents(*end) ? angular_tolerance : linear_tolerance;
    });
}

// ---- The feet as unknowns ----

/// Asks both, also after a yes.
template <class Action>
bool curve_distance_equation::ask_feet(Action action) {
    bool any = false;
    for (std::optional<curve_parameter> &foot : feet)
        any |= foot && action(*foot);
    // The actions also do work, such as clearing a flag or wrapping a parameter. Stopping at the
    // first yes would leave the second foot undone.
    return any;
}

void curve_distance_equation::save_unknowns(saved_values &saved) {
    for (std::optional<curve_parameter> &foot : feet)
        if (foot)
            saved.keep(*foot);
}

// Empty means that there is no reason to leave: the end has no foot in a corner, or the other end
// lies within what the corner covers. Otherwise the result is the side on which the foot should go
// on.
std::optional<discontinuity_side> curve_distance_equation::way_out_of_corner(int end) const {
    if (!feet[end] || !feet[end]->at_corner())
        return std::nullopt;
    const curve_ref corner(*feet[end]->corner, feet[end]->geometry());
    const auto by_direction = [&corner](vector2 heading) {
        return corner.direction_inside(heading) ? std::nullopt
                                                : std::optional(corner.side_of_direction(heading));
    };
    const auto by_point = [&corner](vector2 place) {
        return corner.point_at_corner(place) ? std::nullopt : std::optional(corner.side_of_point(place));
    };

    const row_end other = end_of_row(1 - end);
    const solve_geometry &shape = *other.node->shape;
    // A line is judged by its direction and a point or circle by its position. For another curve
    // it depends on the connection: a tangency looks at how that curve runs at its foot, a
    // distance at where the foot is.
    if (!other.parameter)
        return shape.kind == GRX_LINE ? by_direction(shape.line_direction()) : by_point(shape.position());
    const curve_values there = shape.evaluate(other.parameter->value);
    return connection.type == GRX_TANGENT ? by_direction(there.first) : by_point(there.point);
}

/// From next to a corner, as that of an outline on which a point is put, no iteration finds the way in while
/// the rest of the figure gives way. A parameter that others may share stays where they expect it.
void curve_distance_equation::enter_corner_nearby(int end) {
    curve_parameter &foot = *feet[end];
    // Applies only to a free foot that may rest in a corner and has no parameter node of its own
    // for this connection.
    if (!foot.is_free() || !foot.may_rest_in_corner || find_p_node(*foot.curve, connection))
        return;
    const solve_geometry &other = *end_of_row(1 - end).node->shape;
    foot.value =
        corner_met_from_help(foot.geometry(), *connection.measuring_access(), other).value_or(foot.value);
}

void curve_distance_equation::start() {
    for (const int end : {0, 1}) {
        if (feet[end]) {
            // The order matters: the foot is first brought to a nearby corner, then snapped to it,
            // and only a foot that is in a corner can be told to leave it.
            enter_corner_nearby(end);
            feet[end]->snap_to_corner();
        }
        if (const std::optional<discontinuity_side> side = way_out_of_corner(end))
            feet[end]->leave_corner(*side);
    }
}

void curve_distance_equation::refresh() {
    // Unlike start, this only raises a doubt about the corner during the iteration and does not
    // call leave_corner.
    for (const int end : {0, 1})
        if (const std::optional<discontinuity_side> side = way_out_of_corner(end))
            feet[end]->doubt_corner(*side);
}

// A foot left in a corner that the other end points out of is no true nearest place or contact,
// even if all rows are within tolerance.
bool curve_distance_equation::accepts_solution() const {
    return !way_out_of_corner(0) && !way_out_of_corner(1);
}

bool curve_distance_equation::take_changed() {
    // Reading clears the mark, so each change is reported once.
    return ask_feet([](curve_parameter &foot) { return std::exchange(foot.changed, false); });
}

double curve_distance_equation::step_limit(const dense_vector &step) {
    double fraction = no_step_limit;
    // Both feet move by the same step, so the tighter limit counts: 0.4 and 0.9 give 0.4. Without
    // feet that limit it, the step stays unlimited.
    for (std::optional<curve_parameter> &foot : feet)
        if (foot)
            fraction = std::min(fraction, foot->step_limit(step));
    return fraction;
}

void curve_distance_equation::apply_step(const dense_vector &step) {
    for (std::optional<curve_parameter> &foot : feet)
        if (foot)
            foot->apply_step(step);
    // The helps follow after every step, so whatever reads them between steps finds the present
    // feet.
    pass_help_parameters();
}

bool curve_distance_equation::wrap_parameters(const dense_vector &, bool step_taken) {
    return ask_feet([step_taken](curve_parameter &foot) { return foot.wrap(step_taken); });
}

void curve_distance_equation::perturb(dense_vector &offsets) {
    for (const std::optional<curve_parameter> &foot : feet)
        if (foot)
            foot->perturb(offsets);
}

bool curve_distance_equation::release_held() { return ask_feet(std::mem_fn(&curve_parameter::release_held)); }

// ---- Outcome ----

void curve_distance_equation::pass_help_parameters() const {
    for (const std::optional<curve_parameter> &foot : feet)
        if (foot)
            connection.measuring_access()->move_help_parameter(foot->geometry(), foot->present());
}

void curve_distance_equation::commit() {
    // The feet are passed on before the base class commits, so that it already finds the final
    // parameters in the helps.
    pass_help_parameters();
    dimension_equation::commit();
}

void curve_distance_equation::finish() {
    // Hands over no parameter, unlike pass_help_parameters; the help keeps what was moved into it
    // before.
    for (const std::optional<curve_parameter> &foot : feet)
        if (foot)
            connection.measuring_access()->settle_help_for(foot->geometry(), true);
}

} // namespace sketch_solver
