/*
 * Carries a coincidence or tangency from one pair of geometries to the pairs that mirror it. A
 * walk starts from the relation's own two ends, mirrors both in one axis at a time and queues each
 * new pair, so that images of images are reached too. Depending on the mode, a step relates the
 * new pair or retires the relation found there. The visited pairs outlast a walk and stop later
 * ones of the same type, while the kept reasons are cleared after each walk.
 */
#include "engine/rules/symmetry/mirrored_relations.h"

#include "engine/graph/duplicate_connections.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/rules/connections/connection_order.h"
#include "engine/rules/symmetry/mirror_tests.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// A new tangency takes its side from the drawing, so the two halves must be drawn alike.
bool would_touch_alike(const mirrored_keys &keys, const solve_geometry &axis) {
    if (keys.key.involves_curve())
        return false;
    // The side test takes the line as the far geometry, so a pair with its line near is swapped
    // first.
    if (keys.near().kind == GRX_LINE)
        return near_sides_mirrored(keys.swapped(), axis);
    return keys.far().kind == GRX_LINE ? near_sides_mirrored(keys, axis) : circles_touch_alike(keys);
}

} // namespace

bool relation_images::propagate_relation_through_symmetry(d_node &relation) {
    g_node &first = *relation.first_end_node(), &second = *relation.second_end_node();
    // The last test also queues the starting pair; it fails when an earlier walk has already come
    // to that pair for this type.
    if ((!mirrors_.is_mirrored(first) && !mirrors_.is_mirrored(second)) ||
        !reach(relation, {&first, &second, &relation}))
        return false;
    kept_.insert(&relation);

    bool changed = false;
    while (!waiting_.empty()) {
        // Copied and popped before the steps, because each step may push onto the same vector.
        const image_pair pair = waiting_.back();
        waiting_.pop_back();
        for (const symmetry &each : mirrors_.of(*pair.first))
            changed |= step(relation, pair, each.axis);
        // Axes that mirror the first geometry were taken above. Here it stays in place: a point on
        // the axis of two mirrored lines passes its incidence from one line to the other.
        for (const symmetry &each : mirrors_.of(*pair.second))
            if (mirrors_.own_image(*pair.first, each.axis))
                changed |= step(relation, pair, each.axis);
    }
    while (d_node *image = equal_images_.pop())
        image->retire(PRUNED);
    kept_.clear();
    return changed;
}

// The key is unordered, so a pair and its reverse count as one, and mirroring twice in one axis
// ends at a visited pair.
bool relation_images::reach(const d_node &relation, const image_pair &pair) {
    if (pair.first->same_set(*pair.second) ||
        !visited_.insert(unordered_key(pair.first->rigid_label, pair.second->rigid_label, relation.type))
             .second)
        return false;
    waiting_.push_back(pair);
    return true;
}

bool relation_images::step(d_node &relation, const image_pair &from, const g_node &axis) {
    const mirror_image first = mirrors_.image_of(*from.first, axis);
    const mirror_image second = mirrors_.image_of(*from.second, axis);
    if (!first || !second)
        return false;
    const image_pair to{first.node, second.node};
    if (!reach(relation, to))
        return false;
    // What makes the two geometries images must be kept before anything is retired, or the search
    // could take a relation that this very step rests on.
    for (d_node *reason : {first.reason, second.reason})
        if (reason)
            for (d_node *ground : mirrors_.grounds_of(*reason))
                kept_.insert(ground);
    // The entry that `reach` has just pushed is handed over, not the local copy, so that `stated`
    // is still set when the pair is taken up.
    return mode_ == rule_mode::add ? add_image(relation, from, to, axis)
                                   : retire_image(relation, from, waiting_.back(), axis);
}

bool relation_images::add_image(const d_node &relation, const image_pair &from, const image_pair &to,
                                const g_node &axis) {
    const mirrored_keys keys{incidence(*from.first->shape, *from.second->shape),
                             incidence(*to.first->shape, *to.second->shape)};
    return (relation.type != GRX_TANGENT || would_touch_alike(keys, *axis.shape)) &&
           mirrors_.relate(*to.first, relation.type, *to.second);
}

bool relation_images::retire_image(d_node &relation, const image_pair &from, image_pair &to,
                                   const g_node &axis) {
    const link_end *found =
        find_link_between_groups(*to.first, *to.second, link_scope::enabled, [&](const d_node &other) {
            if (other.type != relation.type || other.is_shared_distance() != relation.is_shared_distance() ||
                kept_.contains(&other))
                return false;
            // Compared with the relation one step back, across this axis only. If none was found
            // there, `stated` is null and nothing matches.
            if (other.has_flag(D_PARAMETER_NODES))
                return from.stated && ellipse_parameters_agree(*from.stated, other, axis);
            return same_help_choice(relation, other);
        });
    if (!found)
        return false;
    d_node &image = *found->dimension();
    to.stated = &image;
    if (image.type == GRX_COINCIDENT && (mirrors_.is_axis(*to.first) || mirrors_.is_axis(*to.second)))
        mirrors_.note_grounds(image, kept_.members());
    if (!image.is_shared_distance())
        return image.retire(PRUNED);
    // Whatever is as long as the image is as long as the original.
    merge_value_nodes(*image.value_node(), *relation.value_node());
    equal_images_.push(&image);
    return true;
}

bool propagate_relations_through_symmetries(mirror_map &mirrors) {
    // Parallel, perpendicular and concentric geometry is carried over by its labels.
    relation_images images(mirrors, rule_mode::add);
    bool changed = false;
    for (const dimension_type_code type : {GRX_COINCIDENT, GRX_TANGENT})
        for (d_node *relation : enabled_connections(mirrors.graph(), type))
            if (help_allows_propagation(*relation))
                changed |= images.propagate_relation_through_symmetry(*relation);
    return changed;
}

} // namespace sketch_solver
