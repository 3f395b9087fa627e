/*
 * Retires connections that already follow from another one, the subject, through symmetries,
 * patterns or shared offset distances. A chain_walker starts at the two ends of the subject and
 * goes from pair to pair of geometries that stand in the same relation. At a newly reached pair it
 * looks for an enabled connection of the same type and value node and retires it. Connections on
 * which the conclusion rests, given by the caller or met on the way, are kept, or the conclusion
 * would lose its ground. The entry functions at the end first check the counts in the solving
 * context, so a sketch without such relations skips the walk.
 */
#include "engine/graph/duplicate_connections.h"

#include "engine/base/angles.h"
#include "engine/base/solving_context.h"
#include "engine/graph/p_node.h"
#include "engine/graph/pattern_spoke_searches.h"
#include "engine/graph/symmetry_queries.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/g_node/group_links.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

namespace sketch_solver {

namespace {

// The larger label goes into the upper half, so the order of the arguments does not matter: labels
// 3 and 7 give 7 * 2^32 + 3 either way. Distinct pairs keep distinct keys as long as labels are
// non-negative and fit in 32 bits.
long long pair_key(const g_node &first, const g_node &second) {
    const auto [low, high] = std::minmax(first.rigid_label, second.rigid_label);
    return (static_cast<long long>(high) << 32) + low;
}

/// How much farther out than `from` its offset `to` lies: for a circle the gain in radius, for a line the
/// gain in distance from `beside`.
double outward_step(const g_node &from, const g_node &to, vector2 beside) {
    // A radius going from 2 to 5 gives 3, and one going from 5 to 2 gives -3.
    if (from.is_circle_kind())
        return to.shape->circle_radius() - from.shape->circle_radius();
    const vector2 foot = project_point_on_line(beside, *from.shape);
    // The product is scaled by the distance of `beside` from the line, so callers may use its sign
    // but not its size. For the line y = 0, `beside` at (0, 2) and an offset at y = -1, it is (0,
    // -1) * (0, -2) = 2, which is outward.
    return dot(project_point_on_line(beside, *to.shape) - foot, foot - beside);
}

/// Whether the offsets lie on such sides of the two ends that they stand to each other as the ends do.
bool offsets_keep_relation(const d_node &relation, const g_node &first, const g_node &first_offset,
                           const g_node &second, const g_node &second_offset) {
    const vector2 first_place = first.shape->position(), second_place = second.shape->position();
    // Each step is measured from the place of the other end. A positive product means that both
    // offsets go outward or both inward, a negative one that they go opposite ways.
    const double agreement =
        outward_step(first, first_offset, second_place) * outward_step(second, second_offset, first_place);
    // Two lines keep their relation when both shift the same way. With lines at y = 0 and y = 4
    // both moved up by 1, the first comes nearer the second and the second goes away from the
    // first, so the product is negative.
    if (first.is_line() && second.is_line())
        return agreement < 0.0;
    // Here both have to go outward or both inward. A circle of radius 2 touching a line still
    // touches it when the radius becomes 3 and the line moves 1 away from the centre. A distance
    // also needs ends of one kind.
    if (first.is_line() || second.is_line() || relation.type == GRX_EQUAL_RADIUS ||
        first.same_position_label(second))
        return agreement > 0.0 && (relation.type != GRX_DISTANCE || first.same_kind(second));
    // Tells outer from inner tangency. Radii 3 and 2 with centres 5 apart touch from outside, so
    // one must grow as the other shrinks: 4 and 1. Radii 5 and 2 with centres 3 apart touch from
    // inside, so both must grow: 6 and 3.
    const bool lie_apart = (first_place - second_place).length() >
                           std::max(first.shape->circle_radius(), second.shape->circle_radius());
    return relation.type == GRX_TANGENT && (lie_apart ? agreement < 0.0 : agreement > 0.0);
}

/// A shared distance that makes one end an offset of the other. With a point at either end nothing follows.
bool is_shared_offset(const link_end &end) {
    const g_node &near = *end.owner_node(), &far = *end.far_node();
    return end.is_enabled() && end.dimension()->is_shared_distance() &&
           (near.same_class_for_kind(far) || same_offset_base(near, far)) && !near.is_point() &&
           !far.is_point();
}

/// Goes from pair to pair of geometries that stand to each other as the ends of the subject do.
class chain_walker {
public:
    chain_walker(d_node &subject, std::span<d_node *const> reasons, const visit_mark *more_reasons = nullptr)
        : subject_(subject), more_reasons_(more_reasons) {
        for (d_node *reason : reasons)
            keep(reason);
        // Queues the subject's own pair and marks it as visited, so the walk does not come back to
        // it and prune there. If both ends are in one set, nothing is queued and the walk ends at
        // once.
        reach(*subject.first_end_node(), *subject.second_end_node());
    }

    void walk() { walk_by(&chain_walker::step_to_images); }
    void walk_direct() { walk_by(&chain_walker::step_over_shared_offsets); }

private:
    void walk_by(void (chain_walker::*step)(g_node &, g_node &)) {
        while (!waiting_.empty()) {
            // The pair is copied before it is removed, because the step may add to waiting_ and
            // move its storage.
            const auto [first, second] = waiting_.back();
            waiting_.pop_back();
            (this->*step)(*first, *second);
        }
    }

    // Null is accepted, since a coincidence test may succeed without naming a connection.
    void keep(d_node *reason) {
        if (reason)
            kept_.insert(reason);
    }

    bool is_kept(const d_node &connection) const {
        return kept_.contains(&connection) || (more_reasons_ && more_reasons_->is_on(connection));
    }

    // True only the first time a pair is met. That is what ends the walk on closed chains of
    // images.
    bool reach(g_node &first, g_node &second) {
        if (first.same_set(second) || !visited_.insert(first, second))
            return false;
        waiting_.emplace_back(&first, &second);
        return true;
    }

    /// `mirror` is the axis that has led here, if one has.
    void prune_between(g_node &first, g_node &second, const g_node *mirror = nullptr) {
        // The duplicate goes only if it is no reason for the conclusion and asks for the same help
        // choice. One with parameter nodes also needs a mirror axis and matching ellipse
        // parameters, so pattern and offset steps leave it alone.
        d_node *duplicate = find_duplicate(subject_, first, second);
        if (duplicate && !is_kept(*duplicate) && same_help_choice(subject_, *duplicate) &&
            (!duplicate->has_flag(D_PARAMETER_NODES) ||
             (mirror && ellipse_parameters_agree(subject_, *duplicate, *mirror))))
            duplicate->retire(PRUNED);
    }

    /// A symmetry that has given up a part may have done so on the strength of the duplicate.
    static ptr_stack<link_end> whole_symmetries(g_node &geometry) {
        ptr_stack<link_end> spokes, whole;
        collect_links_of_type(geometry, GRX_SYMMETRIC_SPOKE, spokes);
        for (link_end *spoke : spokes.top_down())
            if (spoke->dimension()->hub_of()->code == HUB_POSITIONS_AND_DIRECTIONS)
                whole.push(spoke);
        return whole;
    }

    // A geometry on the axis is its own image, and the coincidence that puts it there becomes a
    // reason to keep. Otherwise the image is the other end of a symmetry about the same axis, or
    // null if the given spokes hold none.
    g_node *image_in(const g_node &axis, g_node &geometry, const ptr_stack<link_end> &spokes) {
        if (d_node *on_axis = nullptr; coincident_with(geometry, axis, false, &on_axis)) {
            keep(on_axis);
            return &geometry;
        }
        for (const link_end *spoke : spokes)
            if (spoke->dimension()->third_geometry()->same_set(axis))
                return spoke->other_node();
        return nullptr;
    }

    void step_through_symmetries(g_node &first, g_node &second) {
        const ptr_stack<link_end> of_first = whole_symmetries(first), of_second = whole_symmetries(second);
        const auto try_pair = [this](g_node *one, g_node *other, const g_node &axis) {
            if (one && other && reach(*one, *other))
                prune_between(*one, *other, &axis);
        };
        // No spokes are passed for the first end, so this loop covers just the case where it lies
        // on the axis. Pairs in which both ends have a symmetry are left to the next loop and are
        // not tried twice.
        for (const link_end *spoke : of_second) {
            const g_node &axis = *spoke->dimension()->third_geometry();
            try_pair(image_in(axis, first, {}), spoke->other_node(), axis);
        }
        for (const link_end *spoke : of_first) {
            const g_node &axis = *spoke->dimension()->third_geometry();
            try_pair(spoke->other_node(), image_in(axis, second, of_second), axis);
        }
    }

    void step_to_images(g_node &first, g_node &second) {
        if (current_solving_context().symmetric_count > 0)
            step_through_symmetries(first, second);
        // Relations give up their directions and positions on the strength of the connections with an aspect.
        if (current_solving_context().patterned_count == 0 || subject_.aspects != 0)
            return;
        ptr_stack<link_end> spokes;
        collect_links_of_type(first, GRX_PATTERN_SPOKE, spokes);
        collect_links_of_type(second, GRX_PATTERN_SPOKE, spokes);
        // A pair is expanded once per pattern, as pattern_step() reaches all its images in one go.
        for (const link_end *spoke : spokes)
            if (const pattern_node &pattern = pattern_of(*spoke->dimension());
                visited_by_pattern_[&pattern].insert(first, second))
                pattern_step(first, second, pattern);
    }

    /// Goes to all images of the pair under one pattern at once.
    void pattern_step(g_node &first, g_node &second, const pattern_node &pattern) {
        const auto orbit_of = [&](g_node &start) {
            visited_set<g_node> seen;
            return pattern_spoke_walk(start, &pattern, seen);
        };
        const auto try_pair = [&](g_node &one, g_node &other) {
            // Recorded even if the pair was reached before by another route, so that this pattern
            // is not walked again from one of its own images.
            visited_by_pattern_[&pattern].insert(one, other);
            if (reach(one, other))
                prune_between(one, other);
        };
        // A reference of the pattern stays in place, so the other end alone runs through its
        // images.
        if (is_pattern_reference(second, pattern)) {
            for (const pattern_instance &image : orbit_of(first))
                try_pair(*image.node, second);
        } else if (is_pattern_reference(first, pattern)) {
            for (const pattern_instance &image : orbit_of(second))
                try_pair(first, *image.node);
        } else {
            // Images are paired by equal step: the image of the first end at step 1 goes with that
            // of the second end at step 1. A step found in just one of the two orbits is skipped.
            std::unordered_map<step_count, g_node *> images_of_first;
            for (const pattern_instance &image : orbit_of(first))
                images_of_first.try_emplace(pattern.step_difference(image.step, 0), image.node);
            for (const pattern_instance &image : orbit_of(second))
                if (const auto partner = images_of_first.find(pattern.step_difference(image.step, 0));
                    partner != images_of_first.end())
                    try_pair(*partner->second, *image.node);
        }
    }

    void step_over_shared_offsets(g_node &first, g_node &second) {
        ptr_stack<link_end> from_first, from_second;
        collect_links_of_type(first, GRX_DISTANCE, from_first);
        for (const link_end *one : from_first.top_down()) {
            if (!is_shared_offset(*one) || one->far_node()->same_set(second))
                continue;
            // Collected only once the first end has a usable offset, which spares the search in
            // the common case of none.
            if (from_second.empty())
                collect_links_of_type(second, GRX_DISTANCE, from_second);
            // `one` is tested again on each pass, because try_offsets() may have retired
            // connections in the meantime. Both distances must share one value node, or the two
            // ends would be offset by different amounts.
            for (const link_end *other : from_second.top_down())
                if (is_shared_offset(*one) && is_shared_offset(*other) &&
                    !other->far_node()->same_set(first) &&
                    one->dimension()->value_node() == other->dimension()->value_node())
                    try_offsets(*one, *other);
        }
    }

    void try_offsets(const link_end &one, const link_end &other) {
        g_node &first = *one.far_node(), &second = *other.far_node();
        // reach() comes last because it marks the pair as visited. A pair that fails the relation
        // test here can still be tried through other offsets.
        if (!find_duplicate(subject_, first, second) ||
            !offsets_keep_relation(subject_, *one.owner_node(), first, *other.owner_node(), second) ||
            !reach(first, second))
            return;
        // Both distances are kept before the pruning, since the duplicate found may itself be a
        // shared distance.
        keep(one.dimension());
        keep(other.dimension());
        prune_between(first, second);
    }

    d_node &subject_;
    const visit_mark *more_reasons_;
    // Grows during the walk, so a connection used in an earlier step is not retired in a later
    // one.
    visited_set<d_node> kept_;
    visited_pairs visited_;
    // Kept apart from visited_, since a pair reached through one pattern still has to be expanded
    // under the others.
    std::unordered_map<const pattern_node *, visited_pairs> visited_by_pattern_;
    std::vector<std::pair<g_node *, g_node *>> waiting_;
};

/// A dimension with a value of its own has no duplicates: another may ask for another value.
bool can_have_duplicates(const d_node &connection) {
    return !connection.hub_of() && connection.type != GRX_EQUAL_DISTANCE &&
           (connection.is_shared_distance() || connection.is_constraint_like());
}

bool can_have_images(const d_node &connection) {
    return current_solving_context().symmetric_count + current_solving_context().patterned_count > 0 &&
           can_have_duplicates(connection);
}

// Ends that are points are refused here because is_shared_offset() would reject their links
// anyway.
bool can_have_offset_copies(const d_node &connection) {
    return current_solving_context().equal_distance_count > 0 && can_have_duplicates(connection) &&
           !connection.first_end_node()->is_point() && !connection.second_end_node()->is_point();
}

} // namespace

// Equal numbers are not enough: the two must have the same value node serial. Disabled connections
// are not searched, so a retired duplicate is not found again. The result is null when there is no
// match.
d_node *find_duplicate(const d_node &original, g_node &first, g_node &second) {
    const link_end *found =
        find_link_between_groups(first, second, link_scope::enabled, [&](const d_node &other) {
            return other.type == original.type && other.value_node_serial() == original.value_node_serial();
        });
    return found ? found->dimension() : nullptr;
}

// When the choices differ, the candidate may go only if it has no help case at all. When they are
// equal, just NONE and ONE_SIDE count as the same; GENERAL and TWO_SIDES are refused even against
// themselves.
bool same_help_choice(const d_node &original, const d_node &candidate) {
    if (original.help_choice() != candidate.help_choice())
        return candidate.help_case() == HELP_CHOICE_NONE;
    return original.help_choice() == HELP_CHOICE_NONE || original.help_choice() == HELP_CHOICE_ONE_SIDE;
}

bool ellipse_parameters_agree(const d_node &original, const d_node &candidate, const g_node &axis) {
    const auto fixed_parameter = [](const d_node &connection) -> const p_node * {
        // Exactly one parameter node, fixed and on an ellipse, is required of both connections;
        // otherwise they are taken not to agree.
        const std::vector<p_node *> nodes = p_nodes_of(connection);
        return nodes.size() == 1 && nodes[0]->is_fixed() && nodes[0]->curve.kind() == GRX_ELLIPSE ? nodes[0]
                                                                                                  : nullptr;
    };
    const p_node *own = fixed_parameter(original), *theirs = fixed_parameter(candidate);
    if (!own || !theirs)
        return false;
    // A reflection reverses the sense in which the parameter runs.
    const solve_geometry &image = *theirs->curve.shape;
    // The image may have its direction opposite to the mirrored one, which shifts its parameter by
    // half a turn. In degrees, a parameter of 30 is then expected at -30, or at 180 - 30 = 150
    // when turned.
    const bool is_turned =
        dot(mirror_in_line(own->curve.shape->direction(), *axis.shape), image.direction()) < 0.0;
    return image.same_point_at((is_turned ? half_turn : 0.0) - own->parameter(), theirs->parameter());
}

bool visited_pairs::insert(const g_node &first, const g_node &second) {
    return pairs_.insert(pair_key(first, second)).second;
}

void mark_duplicate_d_nodes(d_node &implied, std::span<d_node *const> reasons) {
    if (can_have_images(implied))
        chain_walker(implied, reasons).walk();
}

void mark_direct_duplicate_d_nodes(d_node &implied, std::span<d_node *const> reasons) {
    if (can_have_offset_copies(implied))
        chain_walker(implied, reasons).walk_direct();
}

// Each walk has a walker of its own, so pairs visited by the first are open to the second, and
// reasons gathered on the way are not carried over. Those in `reasons` hold for both.
void mark_all_duplicate_d_nodes(d_node &implied, const visit_mark &reasons) {
    if (can_have_images(implied))
        chain_walker(implied, {}, &reasons).walk();
    if (can_have_offset_copies(implied))
        chain_walker(implied, {}, &reasons).walk_direct();
}

} // namespace sketch_solver
