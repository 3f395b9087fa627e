/*
 * Walks the tree of offsets built on a curve, tests its members and reports solved offsets to the
 * application. `collect_with_offsets` supplies the members for both the tests and the reports. For
 * a report, the motion of the base and its sources is determined once, then each offset compares
 * its distance with what the application holds and with its undo memory.
 */
#include "engine/nodes/curves/offset_family.h"

#include "engine/curves/offset_shape.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>

namespace sketch_solver {
namespace {

// `geometry` itself is left out of the test, so a curve without offsets answers false, whatever
// its own state.
template <class Test>
bool any_offset_below(const g_node &geometry, Test test) {
    return !geometry.offsets.empty() &&
           std::ranges::any_of(collect_with_offsets(geometry),
                               [&](const g_node *member) { return member != &geometry && test(*member); });
}

/// A dependent curve keeps no motion of its own: it has moved when anything that it is derived from has.
bool dependants_moved(const g_node &curve) {
    // The curve is among its own sources, so its own motion counts too.
    return !std::ranges::all_of(with_all_sources(curve), [](const g_node *source) {
        return source->current_transform().is_full_identity();
    });
}

/// An undo gives back the very number that the application had, unless it has changed that meanwhile.
void hand_over_offset(g_node &offset, bool base_moved, hand_over occasion) {
    const auto &shape = static_cast<const offset_shape &>(*offset.shape);
    int changes = shape.changes_to_report(base_moved);
    // With no memory yet there is nothing an undo could restore, and an unchanged offset needs no
    // memory. Once a memory exists, even an unchanged offset goes on to `exchange`.
    if (!offset.earlier_places && (is_undo(occasion) || changes == 0))
        return;

    // The first two members stay empty, and `radius` carries the offset's distance.
    const application_place present{{}, {}, shape.application_distance_from_parent()};
    if (!offset.earlier_places)
        offset.earlier_places = std::make_unique<undo_memory<application_place>>(present);
    double gap = shape.distance_from_parent();
    if (const std::optional<application_place> earlier = offset.earlier_places->exchange(occasion, present);
        earlier && std::abs(earlier->radius - gap) < linear_resolution()) {
        // If the memory holds 5 and the solver arrives within the linear resolution of it, exactly
        // 5 is reported. The change flag is then added when the application's present number
        // differs, which the shape alone may not have flagged.
        gap = earlier->radius;
        changes |= gap != present.radius ? OFFSET_CHANGED_DISTANCE : 0;
    }
    if (changes != 0)
        shape.report_offset(gap, changes);
}

} // namespace

ptr_stack<g_node> collect_with_offsets(const g_node &geometry) {
    ptr_stack<g_node> family;
    family.push(const_cast<g_node *>(&geometry));
    // The size is read again on each pass, so offsets pushed here are expanded in turn, level by
    // level.
    for (int next = 0; next < family.size(); ++next)
        for (g_node *offset : family[next]->offsets)
            family.push(offset);
    return family;
}

bool is_in_offset_family(const g_node &geometry) { return !geometry.offsets.empty() || geometry.is_offset(); }

// Two curves of which neither is an offset answer false, even when both are the same curve.
bool same_offset_base(const g_node &first, const g_node &second) {
    return (first.is_offset() || second.is_offset()) && same_offset_base(*first.shape, *second.shape);
}

const g_node *carrier_of(const g_node &offset) {
    g_node *base = const_cast<g_node &>(offset).offset_base();
    return base->rigid_body()->cluster_record ? base->rigid_body() : base;
}

bool has_unresolved_offset(const g_node &geometry) {
    return any_offset_below(geometry, [](const g_node &offset) { return offset.status != RESOLVED; });
}

bool has_held_offset(const g_node &geometry) {
    return any_offset_below(geometry,
                            [](const g_node &offset) { return offset.is_plainly_fixed_or_frozen(); });
}

void report_solved_offsets(const g_node &base, hand_over occasion) {
    // All offsets share this answer, since they are built on the base and follow its motion.
    const bool moved = dependants_moved(base);
    for (g_node *member : collect_with_offsets(base))
        if (member != &base)
            hand_over_offset(*member, moved, occasion);
}

} // namespace sketch_solver
