/*
 * Measures the drawn shapes of a solved sketch and queues a candidate dimension for each value
 * found. Single geometries go to the radius entry and pairs to the pair entry, which filters them,
 * puts them in order and picks a measuring routine. All routes end in one step that drops what the
 * trial check refuses or the application weighs below zero, and pushes the rest on the public
 * heap.
 */
#include "engine/autodim/dimension_candidates.h"

#include "engine/base/abort_check.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/geometry/point_pairs.h"

namespace sketch_solver {

bool dimension_candidates::find_all(std::span<g_node *const> geometries) {
    for (const dimension_type_code type : {GRX_RADIUS, GRX_MAJOR_RADIUS, GRX_MINOR_RADIUS})
        for (g_node *geometry : geometries)
            radius_candidates(type, *geometry);

    // Since `b` starts behind `a`, each pair comes up once for each type: four geometries give 6
    // pairs for angles, then 6 for distances.
    for (const dimension_type_code type : {GRX_ANGLE, GRX_DISTANCE})
        for (auto a = geometries.begin(); a != geometries.end(); ++a)
            for (auto b = a + 1; b != geometries.end(); ++b) {
                if (!(*a)->same_set(**b))
                    pair_candidates(type, **a, **b);
                // Polled for skipped pairs too. After an abort the heap keeps what was queued
                // before it.
                if (check_abort())
                    return false;
            }
    return true;
}

void dimension_candidates::radius_candidates(dimension_type_code type, g_node &geometry) {
    if (type == GRX_RADIUS ? geometry.is_circle_kind() : geometry.kind() == GRX_ELLIPSE)
        queue_candidate({dimension_item(type, *radius_value_of(type, *geometry.shape)), {&geometry}});
}

void dimension_candidates::pair_candidates(dimension_type_code type, g_node &a, g_node &b,
                                           const measuring_direction &direction) {
    // Without an under-defined end there is nothing for a dimension to take. Two geometries
    // outside any set both have a null owner, so the owner has to be tested before the two are
    // compared.
    if (&a == &b || (a.status != UNDER_DEF && b.status != UNDER_DEF) ||
        (a.owning_set() && a.owning_set() == b.owning_set()))
        return;
    // The routines below rely on this order: `distance_candidates` looks only at `second` to learn
    // that neither is a curve. Equal kinds keep the order of the caller.
    const bool is_swapped = b.offset_base()->kind() < a.offset_base()->kind();
    g_node &first = is_swapped ? b : a, &second = is_swapped ? a : b;
    if (type == GRX_ANGLE)
        angle_candidates(first, second);
    else if (direction.is_directed())
        directed_candidates(direction, first, second);
    else
        distance_candidates(first, second);
}

void dimension_candidates::angle_candidates(g_node &first, g_node &second) {
    if (first.has_direction_kind() && second.has_direction_kind() && !first.same_direction_label(second) &&
        !first.opposite_direction_label(second))
        queue_candidate(
            {dimension_item(GRX_ANGLE, direction_angle(*first.shape, *second.shape)), {&first, &second}});
}

void dimension_candidates::distance_candidates(g_node &first, g_node &second) {
    const solve_geometry &from = *first.shape, &to = *second.shape;
    const auto queue_plain = [&](double distance) {
        queue_candidate({dimension_item(GRX_DISTANCE, distance), {&first, &second}});
    };
    // Two lines need a shared direction label; being drawn parallel is not enough.
    if (second.is_kind(GRX_POINT, GRX_LINE)) {
        if (first.is_point() || first.same_direction_label(second))
            queue_plain(closest_points(from, to)->gap());
    } else if (same_offset_base(from, to)) {
        // Offsets of 5 and -2 from one base lie 7 apart all along, so no place is recorded.
        queue_plain(std::abs(from.offset_distance() - to.offset_distance()));
    } else {
        for (const point_pair &places : extremal_point_pairs(from, to))
            queue_candidate(candidate_at(dimension_item(GRX_DISTANCE, places.gap()), first, second, places));
    }
}

void dimension_candidates::directed_candidates(const measuring_direction &direction, g_node &first,
                                               g_node &second) {
    const auto between = [&](vector2 from, vector2 to) {
        // The length of the gap along the direction, without sign: from (1, 1) to (4, 5) along (1,
        // 0) it is 3.
        return dimension_item(direction, std::abs(dot(to - from, direction.unit())));
    };
    if (second.is_point())
        return queue_candidate({between(first.shape->point(), second.shape->point()), {&first, &second}});
    for (const point_pair &places : direction_point_pairs(*first.shape, *second.shape, direction.unit()))
        queue_candidate(
            candidate_at(between(places.on_first.point(), places.on_second.point()), first, second, places));
}

bool dimension_candidates::is_possible(const candidate &entry) const {
    const check_result verdict =
        entry.ends[1] ? trial_d_node(partition_, entry.request(), *entry.ends[0], *entry.ends[1])
                      : check_radius(partition_, entry.request(), *entry.ends[0]);
    // Any verdict but an outright refusal lets the candidate through.
    return verdict != GRX_CHECK_NOT_POSSIBLE;
}

void dimension_candidates::queue_candidate(candidate entry) {
    if (!is_possible(entry))
        return;
    // Weighed only after the check, so that the application is not asked about impossible
    // dimensions. A weight of zero still counts.
    entry.weight = entry.item.weight(*entry.ends[0], entry.ends[1]);
    if (entry.weight >= 0.0)
        heap.push(std::move(entry));
}

} // namespace sketch_solver
