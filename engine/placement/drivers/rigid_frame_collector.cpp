/*
 * Reduces a stream of geometries with targets to one or two anchors and finds the rigid motion
 * that carries them there. `add` keeps the anchors and notes when they suffice, `take_transforms`
 * can replace their targets, and `motion` compares the drawn shapes with copies at those targets.
 * Targets are looked up only for anchors already held, so adding comes first.
 */
#include "engine/placement/drivers/rigid_frame_collector.h"

#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>
#include <cassert>

namespace sketch_solver {

namespace {

/// Geometry that is still to be placed is compared by what is known of it, not by where it happens to lie.
bool adds_nothing(const g_node &first, const g_node &candidate) {
    if (first.status == RESOLVED && candidate.status == RESOLVED)
        return first.same_class_for_kind(candidate);
    return same_frame_feature(*first.shape, *candidate.shape);
}

solve_geometry_copy shape_at(const g_node &geometry, const transform &target) {
    solve_geometry_copy copy(*geometry.shape);
    copy.set_current_transform(target);
    return copy;
}

} // namespace

bool orientation_fixes_frame(const g_node &geometry) {
    return kind_rigid_freedoms(*geometry.shape) == kind_rigid_freedoms(GRX_SET);
}

void rigid_frame_collector::anchor::hold(const g_node &geometry, const transform *wanted) {
    node = &geometry;
    if (wanted) {
        target = *wanted;
        target.offset_1 = target.offset_2 = 0.0;
    }
}

void rigid_frame_collector::add(const g_node &geometry, const transform *target) {
    // Two lines hold a frame, but a motion is found from one of them alone, and could slide along it.
    if (complete && second.node && first.node->is_line() && second.node->is_line() &&
        geometry.folded_kind() == GRX_POINT)
        second.hold(geometry, target);
    // A swapped-in point is no line, so the swap above happens at most once and later geometry is
    // ignored.
    if (complete)
        return;
    if (!first.node) {
        first.hold(geometry, target);
        complete = orientation_fixes_frame(geometry);
        return;
    }
    // A repeat of the first, such as the same point again, leaves the frame open for the next
    // candidate.
    if (adds_nothing(*first.node, geometry))
        return;

    const geometry_type_code kind = geometry.folded_kind();
    if (kind == GRX_POINT || kind == GRX_LINE)
        second.hold(geometry, target);
    complete = second.node || orientation_fixes_frame(geometry) || is_offset_kind(*geometry.shape);
}

void rigid_frame_collector::take_transforms(std::span<g_node *const> nodes,
                                            std::span<const transform> targets) {
    assert(nodes.size() == targets.size());
    for (anchor *held : {&first, &second}) {
        // An anchor that is not among the nodes keeps its earlier target. Testing `held->node` as
        // well keeps an empty anchor from matching a null entry.
        const auto found = std::ranges::find(nodes, held->node);
        if (held->node && found != nodes.end())
            held->target = targets[static_cast<std::size_t>(found - nodes.begin())];
    }
}

bool rigid_frame_collector::motion(transform &result, bool rotate) const {
    if (!first.node)
        return false;
    const solve_geometry &first_shape = *first.node->shape;
    const solve_geometry_copy first_target = shape_at(*first.node, first.target);
    // Two anchors are used together only if one of them is a point or circle. Two lines go by the
    // first alone, which leaves open the slide that a point would fix.
    if (!second.node || (!first.node->is_point_or_circle() && !second.node->is_point_or_circle()))
        return move_set_to_identical(result, first_shape, first_target, nullptr, nullptr, rotate);

    const solve_geometry_copy second_target = shape_at(*second.node, second.target);
    return move_set_to_identical(result, first_shape, first_target, second.node->shape.get(), &second_target,
                                 rotate);
}

} // namespace sketch_solver
