#include "engine/evaluation/final_check.h"

#include "engine/graph/d_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/nodes/groups/owner_group_node.h"
#include "engine/nodes/sets/set_node.h"

namespace sketch_solver {
namespace {

bool has_turned_inside_out(const g_node &geometry) {
    if (geometry.kind() == GRX_ELLIPSE) {
        const solve_geometry &shape = *geometry.shape;
        const transform motion = geometry.current_transform();
        return (shape.ellipse_major_radius() < -linear_resolution() && !motion.offset_1_is_zero()) ||
               (shape.ellipse_minor_radius() < -linear_resolution() && !motion.offset_2_is_zero());
    }
    return geometry.is_circle_kind() && geometry.shape->circle_radius() < -linear_resolution() &&
           !geometry.current_transform().offset_1_is_zero();
}

/// A group that is moved as a whole takes along the members that have failed before. A circle or an ellipse
/// may have failed in its size alone, and is placed all the same.
bool was_moved_after_failing(const g_node &geometry) {
    return geometry.status >= NOT_CONSISTENT_DIMENSIONS && geometry.status <= NOT_CONSISTENT_UNKNOWN &&
           (geometry.is_point() || geometry.is_line()) && !geometry.shape->is_back_at_raw_values() &&
           !geometry.current_transform().is_identity();
}

/// The centre of a circle may have been placed before its radius failed. And the images in a split set fail
/// with their anchors, and the set with its images; but a motion that leaves the failed anchor in its place,
/// as a scaling about a point of a line does, may have been given to the set all the same.
bool was_moved_though_left_alone(const g_node &geometry) {
    const g_status_code least = geometry.is_set_node() ? G_NOT_CONSISTENT : G_NOT_CHANGED;
    return geometry.public_status >= least && geometry.public_status <= G_NOT_CHANGED &&
           !geometry.is_temporary() && !geometry.is_held() && !geometry.shape->is_back_at_raw_values() &&
           !geometry.current_transform().is_identity();
}

bool is_misplaced(const g_node &geometry) {
    return !geometry.is_temporary() && !geometry.is_held() &&
           (has_turned_inside_out(geometry) || was_moved_after_failing(geometry));
}

/// Dimensions are measured on images, and nothing measures a set, so both have to be compared with the
/// geometry that the application will get.
bool has_come_apart(g_node &geometry) {
    if (geometry.companion_node())
        return !agrees_with_source(geometry);
    // A failed network that is moved as a whole takes control points along, but not the spline.
    if (const spline_g_node *spline = geometry.as_spline())
        return status_is_resolved(geometry.status) && !spline->meets_control_nodes();
    const set_node *set = as_set(&geometry);
    return set && !set->is_intact();
}

/// A circle that shrinks to a point and grows again has what holds its rim on the other side of its centre.
/// Where the centre is loose it could have given way instead.
bool has_turned_over(const d_node &contact) {
    const g_node *circle = contact.end_node_1;
    const g_node *rim = contact.end_node_2;
    if (circle->kind() != GRX_CIRCLE)
        std::swap(circle, rim);
    if (circle->kind() != GRX_CIRCLE || circle->current_transform().offset_1_is_zero() ||
        circle->underdefined_word == NOT_CLASSIFIED ||
        !(circle->underdefined_word & GRX_POSITION_UNDERDEFINED))
        return false;
    const auto centre = [&](bool current) { return circle->shape->circle_centre(current); };
    const auto outwards = [&](bool current) { return rim->shape->position(current) - centre(current); };
    // The end of a half circle passes a centre that stays where it is. When a loose triangle turns, the
    // centre of the circle through its corners goes along.
    if (contact.type == GRX_COINCIDENT && rim->is_point())
        return (centre(true) - centre(false)).length() < linear_resolution() &&
               dot(outwards(true), outwards(false)) < 0.0;
    return contact.type == GRX_TANGENT && rim->is_line() &&
           cross(outwards(true), rim->shape->line_direction(true)) *
                   cross(outwards(false), rim->shape->line_direction(false)) <
               0.0;
}

} // namespace

void final_check::check(d_node &dimension) {
    const auto is_between_frozen = [&dimension] { return dimension.fixedness_class() == FIXEDNESS_FROZEN; };
    if (dimension.public_status != D_SOLVED && !is_between_frozen()) {
        all_acceptable = all_acceptable && dimension.result_acceptable(false);
        return;
    }
    if (dimension.check_satisfied() && !(keeps_sides_ && has_turned_over(dimension)))
        return;
    all_acceptable = false;
    const bool between_frozen = is_between_frozen();
    if (between_frozen && dimension.state == NOT_CONSISTENT_UNKNOWN)
        return;
    take_back(
        *dimension.end_node_1,
        {.clear_underdefined_word = true, .second_start = dimension.end_node_2, .cross_disabled = true});
    if (between_frozen)
        dimension.set_state(NOT_CONSISTENT_UNKNOWN);
    else
        blame(dimension);
}

void final_check::check(r_node &radius) {
    if (radius.public_status != D_SOLVED) {
        all_acceptable = all_acceptable && radius.result_acceptable(false);
    } else if (!radius.check_satisfied()) {
        all_acceptable = false;
        take_back(*radius.geometry, {});
        blame(radius);
    }
}

void final_check::check(e_node &equation) {
    if (equation.public_status != D_SOLVED) {
        all_acceptable = false;
    } else if (!equation.check_satisfied()) {
        all_acceptable = false;
        found_violation = true;
        for (const term_link *term : equation.terms())
            take_back(*term->owner_node(), {.clear_underdefined_word = true});
        blame(equation);
    }
}

void final_check::check(g_node &geometry) {
    if (taken_back_.contains(&geometry))
        return;
    const bool is_to_blame = has_come_apart(geometry) || is_misplaced(geometry);
    if (!is_to_blame && !was_moved_though_left_alone(geometry))
        return;
    all_acceptable = false;
    take_back(geometry, {.cross_disabled = true});
    if (is_to_blame)
        geometry.lower_status(NOT_CONSISTENT_UNKNOWN);
}

void final_check::take_back(g_node &start, not_changed_options options) {
    found_violation = true;
    // Once a network has gone back most of its connections fail; it need not be walked for each of them.
    const auto is_back = [this](const g_node *geometry) {
        return !geometry || taken_back_.contains(geometry);
    };
    if (is_back(&start) && is_back(options.second_start))
        return;
    const int known = taken_back_.size();
    options.mask = &taken_back_;
    start.walk_not_changed(options);
    for (int index = known; index < taken_back_.size(); ++index)
        put_back(*taken_back_[index]);
}

/// Held geometry stays where the application has moved it, unless its set could not follow.
void final_check::put_back(g_node &geometry) {
    set_node *set = as_set(&geometry);
    if (!geometry.is_held() || (set && !set->is_intact()))
        geometry.reset_current_transform(true);
    if (set && !set->is_intact())
        for (g_node *member : set->joined())
            member->reset_current_transform(true);
}

void final_check::blame(connector &connection) {
    connection.cap_state(NOT_CONSISTENT_UNKNOWN);
    connection.merge_d_status(D_NOT_CONSISTENT_UNKNOWN);
}

} // namespace sketch_solver
