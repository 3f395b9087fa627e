#include "engine/rules/fixed_geometry/fixed_geometry_rules.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/fixed_geometry/shape_keys.h"

#include <algorithm>

namespace sketch_solver {
namespace {

using geometry_group = std::vector<g_node *>;

/// Offers each geometry in turn to the later ones that are still unrelated; `relate` answers whether it has
/// dealt with the pair. Only geometries whose keys agree within `tolerance` are offered to each other.
template <class Key, class Relate>
void relate_in_group(const geometry_group &group, Key key_of, double tolerance, Relate relate) {
    if (group.size() < 2)
        return;
    std::vector<disc> keys;
    for (const g_node *geometry : group)
        keys.push_back(key_of(*geometry->shape));
    const disc_tree tree(keys);

    visited_set<g_node> dealt_with;
    std::vector<int> alike;
    for (std::size_t centre = 0; centre < group.size(); ++centre) {
        if (!dealt_with.insert(group[centre]))
            continue;
        tree.find_alike(keys[centre], tolerance, alike);
        for (const int index : alike) {
            g_node *other = group[static_cast<std::size_t>(index)];
            if (!dealt_with.contains(other) && relate(*group[centre], *other))
                dealt_with.insert(other);
        }
    }
}

template <class Test>
geometry_group select(geometry_group group, Test wanted) {
    std::erase_if(group, [&](g_node *geometry) { return !wanted(*geometry); });
    return group;
}

/// The direction at four times the angle, which parallel and perpendicular geometry has in common.
disc direction_key(const solve_geometry &shape) {
    const auto doubled = [](vector2 unit) {
        return vector2{unit.x * unit.x - unit.y * unit.y, 2.0 * unit.x * unit.y};
    };
    return {doubled(doubled(shape.direction())), 0.0};
}

void relate_coincident_in_group(const geometry_group &group, node_list &relations) {
    relate_in_group(group, identity_key, identity_key_tolerance(group), [&](g_node &centre, g_node &other) {
        if (!centre.same_kind(other) || !are_identical(*centre.shape, *other.shape))
            return false;
        d_node *last = &add_flagged_internal_d(centre, other, GRX_COINCIDENT, relations);
        if (centre.is_line())
            last = &add_flagged_internal_d(centre, other, GRX_PARALLEL, relations);
        last->set_state(BETWEEN_FIXED);
        return true;
    });
}

void relate_directions_in_group(const geometry_group &group, node_list &relations) {
    const auto directed = select(group, [](const g_node &geometry) { return geometry.has_direction_kind(); });
    relate_in_group(
        directed, direction_key, 8.0 * (angular_resolution() + epsilon), [&](g_node &centre, g_node &other) {
            const bool parallel = are_parallel(*centre.shape, *other.shape);
            if (!parallel && !are_perpendicular(*centre.shape, *other.shape))
                return false;
            add_flagged_internal_d(centre, other, parallel ? GRX_PARALLEL : GRX_PERPENDICULAR, relations);
            return true;
        });
}

void relate_centres_in_group(const geometry_group &group, node_list &relations) {
    auto centred = select(group, [](const g_node &geometry) { return geometry.has_position_kind(); });
    std::ranges::stable_partition(centred, &g_node::is_point);
    const auto position_key = [](const solve_geometry &shape) { return disc{shape.position(), 0.0}; };
    relate_in_group(centred, position_key, linear_resolution(), [&](g_node &centre, g_node &other) {
        if (!same_position(*centre.shape, *other.shape))
            return false;
        if (!centre.same_kind(other) || !are_identical(*centre.shape, *other.shape))
            add_flagged_internal_d(centre, other, GRX_CONCENTRIC, relations);
        return true;
    });
}

geometry_group one_of_each_identity_group(const geometry_group &group) {
    const visit_mark represented;
    ptr_stack<g_node> marked;
    geometry_group chosen;
    for (g_node *geometry : group) {
        if (represented.is_on(*geometry))
            continue;
        mark_identity_group_once(*geometry, represented, &marked);
        chosen.push_back(geometry);
    }
    for (g_node *geometry : marked)
        represented.clear(*geometry);
    return chosen;
}

} // namespace

std::array<geometry_group, 2> fixed_groups(const node_list &geometries) {
    geometry_group staying, moved_as_one;
    for (g_node *geometry : geometries.members<g_node>()) {
        if (!geometry->is_plainly_fixed() || geometry->is_set_node() || !geometry->shape->is_in_range())
            continue;
        if (geometry->record_code() == DRAG_RECORD_NONE)
            staying.push_back(geometry);
        else if (geometry->record_code() == DRAG_RECORD_ONE_MATRIX)
            moved_as_one.push_back(geometry);
    }
    std::ranges::reverse(staying);
    std::ranges::reverse(moved_as_one);
    return {std::move(staying), std::move(moved_as_one)};
}

d_node &add_flagged_internal_d(g_node &first, g_node &second, dimension_type_code type,
                               node_list &relations) {
    // The labels are not merged: they are made anew before anything reads them.
    d_node &relation = *first.add_internal_d(second, type, relations, nullptr, false);
    relation.flags |= D_OUT_OF_PLAY;
    return relation;
}

void relate_coincident_fixed_geometry(const node_list &geometries, node_list &relations) {
    for (const geometry_group &group : fixed_groups(geometries))
        relate_coincident_in_group(group, relations);
}

void relate_fixed_directions_and_centres(const node_list &geometries, node_list &relations) {
    const auto [staying, moved_as_one] = fixed_groups(geometries);
    const geometry_group distinct = one_of_each_identity_group(staying);
    relate_centres_in_group(distinct, relations);
    relate_directions_in_group(distinct, relations);
    relate_directions_in_group(moved_as_one, relations);
    relate_centres_in_group(moved_as_one, relations);
}

} // namespace sketch_solver
