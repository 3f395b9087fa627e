#include "engine/numeric/equations/change_equation.h"

#include "engine/base/resolution_context.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/linear/sparse_matrix.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

vector2 shift_of(const solve_geometry &shape) {
    return shape.selected_transform().displacement_of(shape.way_back().apply_to_point(shape.raw_position()));
}

/// The way of the place about which the geometry turns; of points and circles, of their own place.
vector2 shift_of(const member_record &record) {
    const solve_geometry &shape = *record.node->shape;
    const transform &motion = shape.selected_transform();
    if (shape.is_point_or_circle())
        return shift_of(shape);
    const vector2 place = record.vars.reference_point;
    const std::optional<transform> back = motion.inverse();
    return back ? place - back->apply_to_point(place) : vector2();
}

/// How far a line has moved along its left normal, seen from the place about which it turns.
double offset_of_line(const member_record &record) {
    const solve_geometry &shape = *record.node->shape;
    const vector2 pivot = record.vars.reference_point;
    const vector2 start = shape.way_back().apply_to_point(shape.raw_position());
    const vector2 heading = shape.way_back().rotate_direction(shape.direction(false));
    return cross(heading, pivot - start) - cross(shape.direction(), pivot - shape.position());
}

/// The radius with which the drag began.
double first_radius(const member_record &record, int component) {
    const solve_geometry &shape = *record.node->shape;
    const transform &motion = shape.selected_transform();
    if (shape.kind == GRX_CIRCLE)
        return shape.circle_radius() - motion.offset_1;
    return component == record.roles.size ? shape.ellipse_major_radius() - motion.offset_1
                                          : shape.ellipse_minor_radius() - motion.offset_2;
}

/// One term of the sum: a change since the drag began, and how fast it grows with an unknown.
struct counted_change {
    int column;
    double length;
    double slope = 1.0;
};

/// A radius counts by its ratio to what it was, so that it never shrinks to nothing. One that halves counts
/// like a point that goes across the figure twice: people expect a rounding to stay, and its sides to move.
counted_change change_of_radius(const member_record &record, int component, double scale) {
    constexpr double least_share = 1e-3;
    constexpr double weight_of_radius = 3.0;
    const double before = first_radius(record, component);
    const double now = std::max(before + (component == record.roles.size
                                              ? record.node->shape->selected_transform().offset_1
                                              : record.node->shape->selected_transform().offset_2),
                                linear_resolution());
    const double length = weight_of_radius * std::min(scale, before / least_share);
    return {record.columns[component], length * std::log(now / before), length / now};
}

/// But they do not expect anything to go much farther than what they drag. What goes beyond `far` counts by
/// its cube, so that a radius gives way instead.
counted_change change_of_place(const member_record &record, int component, double far) {
    const vector2 shift = shift_of(record);
    const double way = component == COMPONENT_X ? shift.x : shift.y;
    const double excess = shift.length() / far;
    return excess > 1.0
               ? counted_change{record.columns[component], way * excess * excess, 3.0 * excess * excess}
               : counted_change{record.columns[component], way};
}

counted_change change_of(const member_record &record, int component, double scale, double far) {
    // Where a line lies, the points on it tell. One without any needs a weight too, but so slight that no
    // turn of a line is worth moving a point by what the resolution shows: a dragged corner turns its two
    // sides, and their other ends stay.
    const double weight_of_line = std::sqrt(linear_resolution() / std::max(scale, linear_resolution()));
    const int column = record.columns[component];
    const solve_geometry &shape = *record.node->shape;
    if (record.roles.is_size(component))
        return change_of_radius(record, component, scale);
    if (component == record.roles.rotation) {
        const double turn = shape.selected_transform().angle() * record.vars.angular_scale;
        return shape.kind == GRX_LINE ? counted_change{column, -weight_of_line * turn, weight_of_line}
                                      : counted_change{column, turn};
    }
    if (shape.kind == GRX_LINE)
        return {column, weight_of_line * offset_of_line(record), weight_of_line};
    return change_of_place(record, component, far);
}

/// Without end where nothing is dragged away.
double much_farther_than_drag(const numeric_cluster &cluster) {
    constexpr double much_farther = 7.0;
    double way = 0.0;
    const auto follow = [&way](const member_record &dragged) {
        way = std::max(way, shift_of(*dragged.node->shape).length());
    };
    std::ranges::for_each(cluster.referred, follow);
    // What cannot reach its target is pulled there as a member.
    for (const member_record &record : cluster.members)
        if (record.node->record_code() != DRAG_RECORD_NONE)
            follow(record);
    return way > linear_resolution() ? much_farther * way : INFINITY;
}

template <class Action>
void for_each_change(const numeric_cluster &cluster, double far, Action action) {
    for (const member_record &record : cluster.members) {
        if (!record.node->is_kind(GRX_POINT, GRX_LINE, GRX_CIRCLE, GRX_ELLIPSE) || record.alias != 0)
            continue;
        for (int component = 0; component < record.roles.count; ++component) {
            if (var_fixed(record, component))
                continue;
            counted_change change = change_of(record, component, cluster.scale, far);
            if (record.reversed[component])
                change.slope = -change.slope;
            action(change);
        }
    }
}

} // namespace

change_equation::change_equation(numeric_cluster &dragged, double weight)
    : equation(ROWS_NONE, dragged.objective, 0), weight_(weight) {}

void change_equation::add_derivatives(sparse_matrix &gradient, dense_vector & /*step_bounds*/) {
    for_each_change(cluster, much_farther_than_drag(cluster), [&](const counted_change &change) {
        gradient(0, change.column) += 2.0 * weight_ * change.length * change.slope;
    });
}

void change_equation::add_second_derivatives(sparse_matrix &hessian, dense_vector & /*step_bounds*/,
                                             int /*row*/, double multiplier) {
    for_each_change(cluster, much_farther_than_drag(cluster), [&](const counted_change &change) {
        hessian.accumulate(change.column, change.column,
                           2.0 * multiplier * weight_ * change.slope * change.slope);
    });
}

double change_equation::measure() { return weight_ * change_since_start(cluster); }

double change_since_start(const numeric_cluster &cluster) {
    double sum = 0.0;
    for_each_change(cluster, much_farther_than_drag(cluster),
                    [&sum](const counted_change &change) { sum += change.length * change.length; });
    return sum;
}

dense_vector weights_of_change(const numeric_cluster &cluster) {
    dense_vector weights(cluster.unknowns);
    for_each_change(cluster, INFINITY, [&weights](const counted_change &change) {
        weights[change.column] += change.slope * change.slope;
    });
    // The parameter of a point on a curve changes nothing that is seen, but a norm needs a weight for it.
    for (double &weight : weights)
        weight = weight > 0.0 ? weight : 1.0;
    return weights;
}

} // namespace sketch_solver
