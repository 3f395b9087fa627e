/*
 * Works out where a drag wants its geometry, and measures how near to that it has come.
 * `nudged_target` makes a trial target, which `apply_target` hands to the geometry, while
 * `with_curves_between` and `with_points_between` widen a list by what goes along with its
 * entries. `has_reached_target` and `miss_of` compare the request with the shape as it stands, so
 * they are to be asked after the step has been solved.
 */
#include "engine/evaluation/drag_targets.h"

#include "engine/base/angles.h"
#include "engine/graph/d_node.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace sketch_solver {
namespace {

/// A point on a small circle must stay near the place where it sits. Answers the part of `motion` that allows
/// it.
double point_nudge_limit(g_node &geometry, const transform &motion) {
    if (!geometry.is_point())
        return 1.0;
    const double length = motion.displacement_of(geometry.shape->point()).length();
    double allowed = length;
    ptr_stack<link_end> coincidences;
    collect_links_of_type(geometry, GRX_COINCIDENT, coincidences);
    // A circle of no size sets no scale, and a nudge of no size would not show what the drag moves.
    for (const link_end *end : coincidences)
        if (end->far_node()->is_circle_kind() &&
            end->far_node()->shape->circle_radius() > linear_resolution())
            allowed = std::min(allowed, 0.1 * end->far_node()->shape->circle_radius());
    // On a circle of radius 10, a nudge 5 long may be only 1 long, which gives 0.2. The factor
    // 0.99 lets a cut of one percent or less go. With a length of zero the test fails, so there is
    // no division by zero.
    return 0.99 * length > allowed ? allowed / length : 1.0;
}

/// What is listed, and what goes where that does: the points where two listed curves meet, or the curves
/// through two listed points or about one.
std::vector<listed_geometry> with_geometry_between(listed_geometries listed, bool finds_points) {
    std::vector<listed_geometry> moved(listed.begin(), listed.end());
    visited_set<g_node> known;
    for (const listed_geometry &entry : listed)
        known.insert(entry.geometry);
    // Holds the first guide that met each candidate. Another guide has to meet it too: with points
    // A and B on line L, A is only recorded here, and B then adds L. Two ties to the same guide do
    // not count as two.
    std::unordered_map<const g_node *, const g_node *> first_guides;
    // Taken as a copy, since its geometry is replaced below. What is added so inherits the type,
    // motion and value of the guide that completed it.
    for (listed_geometry entry : listed) {
        const g_node *guide = entry.geometry;
        // Points lead to curves and curves to points, so a guide of the kind that is sought has
        // nothing to offer. What lies on a curve that changes its size need not follow its motion.
        if (guide->is_point() == finds_points || !keeps_size(entry))
            continue;
        for (const d_node *tie : guide->enquire_d_nodes()) {
            g_node *led = tie->opposite(*guide);
            const bool is_sought =
                finds_points ? led->is_point() : led->is_kind(GRX_LINE, GRX_CIRCLE, GRX_ELLIPSE);
            const bool is_led =
                (tie->type == GRX_CONCENTRIC && !finds_points) ||
                (tie->type == GRX_COINCIDENT && first_guides.emplace(led, guide).first->second != guide);
            // The insertion comes last, so that a candidate which one guide does not yet lead can
            // still be added by a later one.
            if (is_sought && is_led && !led->is_held() && known.insert(led)) {
                entry.geometry = led;
                moved.push_back(entry);
            }
        }
    }
    return moved;
}

} // namespace

drag_target nudged_target(const listed_geometry &entry, double step, double sense) {
    nudge_amounts nudge = nudge_transform(step, sense);
    // The nudge is made anew with the smaller sense, so that the motion and the radius change used
    // below belong to the same nudge.
    if (const double limit = point_nudge_limit(*entry.geometry, nudge.motion); limit < 1.0)
        nudge = nudge_transform(step, sense * limit);
    listed_geometry nudged = entry;
    nudged.asked = nudge.motion;
    drag_target target{nudged.motion(), entry.geometry->dragged_radius(entry.type)};
    if (target.radius)
        *target.radius += nudge.radius;
    return target;
}

void apply_target(const listed_geometry &entry, const drag_target &target) {
    entry.geometry->apply_drag(entry.type, target.motion, target.radius, true);
}

// A request for a radius does no harm if it names the present one, within the linear resolution. A
// dragged radius for which no value is given counts as a change of size.
bool keeps_size(const listed_geometry &entry) {
    const auto asks_for_present_radius = [&entry] {
        return entry.value && entry.geometry->is_circle_kind() &&
               std::abs(*entry.value - entry.geometry->shape->circle_radius(false)) <= linear_resolution();
    };
    return moves_by_transform(entry.type) &&
           (!entry.geometry->dragged_radius(entry.type) || asks_for_present_radius());
}

// A list with no entry or a single one has no neighbours that differ, and so moves as one.
bool move_as_one(listed_geometries listed) {
    const auto differ = [](const listed_geometry &one, const listed_geometry &next) {
        return one.motion() != next.motion();
    };
    return std::ranges::adjacent_find(listed, differ) == listed.end();
}

std::vector<listed_geometry> with_curves_between(listed_geometries listed) {
    return with_geometry_between(listed, false);
}

// A point between two curves takes over the entry of one of them, which suits the other only if
// both have the same motion. If any motions differ, the list comes back as it was.
std::vector<listed_geometry> with_points_between(listed_geometries listed) {
    return move_as_one(listed) ? with_geometry_between(listed, true)
                               : std::vector<listed_geometry>(listed.begin(), listed.end());
}

bool has_place_to_pull(const listed_geometry &entry) {
    return !entry.geometry->is_held() && (!moves_by_transform(entry.type) ||
                                          entry.geometry->has_position_kind() || entry.geometry->is_line());
}

bool is_unsolved(const listed_geometry &entry) { return entry.geometry->radius_chain_unsolved(); }

bool has_reached_target(const listed_geometry &entry) {
    const solve_geometry &shape = *entry.geometry->shape;
    const std::optional<double> radius = entry.geometry->dragged_radius(entry.type);
    // The comparison is negated so that a radius which is not a number counts as missed.
    if (radius && entry.value && !(std::abs(*radius - *entry.value) <= linear_resolution()))
        return false;
    // Without a transform there was only the radius to reach, and that has been tested.
    if (!moves_by_transform(entry.type))
        return true;

    transform motion = entry.motion();
    // The remainder takes the short way round: 359 degrees against 1 degree differ by 2, not by
    // 358. The turn needs a test of its own, because a circle turned about its centre still covers
    // the same place.
    if (!(std::abs(std::remainder(motion.angle() - shape.selected_transform().angle(), full_turn)) <=
          angular_resolution()))
        return false;
    motion.offset_1 = shape.selected_transform().offset_1;
    motion.offset_2 = shape.selected_transform().offset_2;
    // The target is tried on a copy, so that asking does not move the shape itself.
    solve_geometry_copy asked(shape);
    asked.set_current_transform(motion);
    return are_identical(asked, shape);
}

double miss_of(const listed_geometry &entry) {
    const solve_geometry &shape = *entry.geometry->shape;
    const std::optional<double> radius = entry.geometry->dragged_radius(entry.type);
    const double size = radius && entry.value ? *radius - *entry.value : 0.0;
    if (!moves_by_transform(entry.type))
        return std::abs(size);
    // A set has no place of its own, but the one at which it is held.
    if (entry.geometry->is_set_node()) {
        // The miss is the distance between the places to which the asked and the present transform
        // take the same point. Without a drag record or an origin point, a default position stands
        // in.
        const drag_record *record = entry.geometry->drag.get();
        const g_node *held = record ? record->origin_point : nullptr;
        const vector2 place = held ? held->shape->raw_position() : vector2{};
        return (entry.motion().apply_to_point(place) - shape.selected_transform().apply_to_point(place))
            .length();
    }
    solve_geometry_copy asked(shape);
    asked.set_current_transform(entry.motion());
    const vector2 way = asked.position() - shape.position();
    if (shape.kind != GRX_LINE)
        return std::hypot(way.length(), size);
    // A line loses nothing by sliding along itself: with direction (1, 0), a way of (3, 4) counts
    // as 4. For unit directions the second part is the sine of the angle between them, so opposite
    // directions count as parallel.
    return std::hypot(cross(way, shape.line_direction()),
                      cross(asked.line_direction(), shape.line_direction()));
}

// Single misses add up as the root of their squares: 3 and 4 make 5, and an empty list gives 0.
double miss_of(listed_geometries listed) {
    double miss = 0.0;
    for (const listed_geometry &entry : listed)
        miss = std::hypot(miss, miss_of(entry));
    return miss;
}

} // namespace sketch_solver
