/*
 * Records which geometries of a rigid group are identical, share a centre, or are parallel or
 * perpendicular. The `rigid_groups` constructor sorts the geometry by what stays, moves together
 * or belongs to one set. For each relation a key turns every geometry into a disc,
 * `relate_in_group` looks up those with similar keys, and a callback makes the exact test and adds
 * the connection. The result is a star about the first geometry of a kind, so the order within the
 * groups decides which one becomes the centre.
 */
#include "engine/rules/fixed_geometry/fixed_geometry_rules.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/fixed_geometry/rigid_groups.h"
#include "engine/rules/fixed_geometry/shape_keys.h"

#include <algorithm>

namespace sketch_solver {
namespace {

d_node &add_flagged_internal_d(g_node &first, g_node &second, dimension_type_code type,
                               node_list &relations) {
    // The labels are not merged: they are made anew before anything reads them.
    d_node &relation = *first.add_internal_d(second, type, relations, nullptr, false);
    relation.flags |= D_OUT_OF_PLAY;
    return relation;
}

/// Offers each geometry in turn to the later ones that are still unrelated; `relate` answers whether it has
/// dealt with the pair. Only geometries whose keys agree within `tolerance` are offered to each other.
template <class Key, class Relate>
void relate_in_group(const geometry_group &group, Key key_of, double tolerance, Relate relate) {
    if (group.size() < 2)
        return;
    // Keys and group run in step, so an index from the tree is also an index into `group`. A key
    // has to bring any two geometries that `relate` may accept within the tolerance, or the pair
    // is missed.
    std::vector<disc> keys;
    for (const g_node *geometry : group)
        keys.push_back(key_of(*geometry->shape));
    const disc_tree tree(keys);

    visited_set<g_node> dealt_with;
    std::vector<int> alike;
    for (std::size_t centre = 0; centre < group.size(); ++centre) {
        // This skips what an earlier centre has taken and also keeps the centre from being offered
        // to itself. If 0 takes 2 and 3, then 1 is the next centre; four identical geometries get
        // three connections instead of six.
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
    // Squares the unit vector as a complex number, which doubles its angle. Done twice, directions
    // of 30, 120 and 210 degrees all end at 120 degrees.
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
        // For a line `last` is by now the parallel connection, so the state goes to that one and
        // not to the coincidence.
        last->set_state(centre.is_held() && other.is_held() ? BETWEEN_FIXED : BETWEEN_SET_MEMBERS);
        return true;
    });
}

void relate_directions_in_group(const geometry_group &group, node_list &relations) {
    const auto directed = select(group, [](const g_node &geometry) { return geometry.has_direction_kind(); });
    // The key turns four times as fast as the direction: an error of 0.001 moves it by about
    // 0.004. The factor 8 leaves double that room, and the exact tests below decide.
    relate_in_group(
        directed, direction_key, 8.0 * (angular_resolution() + epsilon), [&](g_node &centre, g_node &other) {
            const bool parallel = are_parallel(*centre.shape, *other.shape);
            // A refused geometry stays available, both to later centres and as a centre itself.
            if (!parallel && !are_perpendicular(*centre.shape, *other.shape))
                return false;
            add_flagged_internal_d(centre, other, parallel ? GRX_PARALLEL : GRX_PERPENDICULAR, relations);
            return true;
        });
}

void relate_centres_in_group(const geometry_group &group, node_list &relations) {
    auto centred = select(group, [](const g_node &geometry) { return geometry.has_position_kind(); });
    // Points go to the front so that a point, where there is one, becomes the centre of the star;
    // the order is otherwise kept.
    std::ranges::stable_partition(centred, &g_node::is_point);
    const auto position_key = [](const solve_geometry &shape) { return disc{shape.position(), 0.0}; };
    relate_in_group(centred, position_key, linear_resolution(), [&](g_node &centre, g_node &other) {
        if (!same_position(*centre.shape, *other.shape))
            return false;
        // Identical geometry gets no concentric connection but still counts as dealt with, so it
        // does not start a second star in the same place.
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
        mark_identity_group(*geometry, represented, marked);
        chosen.push_back(geometry);
    }
    for (g_node *geometry : marked)
        represented.clear(*geometry);
    return chosen;
}

/// None of a set that is fixed throughout: its members are related with the rest of the fixed geometry.
geometry_group movable_members(const geometry_group &members) {
    // An empty set passes this test too, which gives the same empty result.
    const auto is_fixed = [](const g_node *member) { return member->effective_fix_state() == FIX_FIXED; };
    return std::ranges::all_of(members, is_fixed) ? geometry_group() : members;
}

bool stays(const g_node &geometry) {
    return geometry.is_plainly_fixed() && geometry.record_code() == DRAG_RECORD_NONE;
}

bool is_shifted(const g_node &geometry) {
    return geometry.is_plainly_fixed() && geometry.drag_type() == GRX_DT_TRANSLATION;
}

} // namespace

rigid_groups::rigid_groups(const node_list &geometries) {
    // Kept apart so that they can follow the geometry outside sets, which thereby comes first when
    // centres are chosen.
    geometry_group staying_members;
    for (g_node *geometry : geometries.members<g_node>()) {
        if (const node_list *members = geometry->member_list()) {
            geometry_group &own = sets.emplace_back();
            for (g_node *member : members->members<g_node>()) {
                if (member->is_auxiliary_node() || !member->shape->is_in_range())
                    continue;
                own.push_back(member);
                // A member that is fixed itself stays only while its set is not dragged; if the
                // set stays, so do all its members taken here.
                if (stays(*geometry) || (stays(*member) && !geometry->drag))
                    staying_members.push_back(member);
                else if (is_shifted(*geometry) || is_shifted(*member))
                    translated.push_back(member);
            }
            std::ranges::reverse(own);
        } else if (geometry->is_plainly_fixed() && !is_drag_handle(*geometry) &&
                   geometry->shape->is_in_range()) {
            if (stays(*geometry))
                staying.push_back(geometry);
            else if (geometry->record_code() == DRAG_RECORD_ONE_MATRIX)
                moved_as_one.push_back(geometry);
        }
    }
    std::ranges::reverse(staying);
    std::ranges::reverse(moved_as_one);
    staying.insert(staying.end(), staying_members.rbegin(), staying_members.rend());
}

void relate_coincident_fixed_geometry(const node_list &geometries, node_list &relations) {
    const rigid_groups groups(geometries);
    relate_coincident_in_group(groups.staying, relations);
    relate_coincident_in_group(groups.moved_as_one, relations);
    for (const geometry_group &members : groups.sets)
        relate_coincident_in_group(movable_members(members), relations);
}

void relate_fixed_directions_and_centres(const node_list &geometries, node_list &relations,
                                         bool include_unlinked) {
    const auto takes_part = [include_unlinked](const g_node &geometry) {
        return geometry.is_plainly_fixed() || (geometry.effective_fix_state() != FIX_FROZEN &&
                                               (include_unlinked || geometry.links.active() > 0));
    };
    const rigid_groups groups(geometries);
    geometry_group distinct = select(one_of_each_identity_group(groups.staying), takes_part);
    // This must come before the translated members are added. A shift keeps directions, so those
    // can be compared with staying geometry, but it changes the distances between centres.
    relate_centres_in_group(distinct, relations);
    std::ranges::copy(select(groups.translated, takes_part), std::back_inserter(distinct));
    relate_directions_in_group(distinct, relations);
    relate_directions_in_group(groups.moved_as_one, relations);
    relate_centres_in_group(groups.moved_as_one, relations);
    for (const geometry_group &members : groups.sets) {
        const geometry_group related = select(movable_members(members), takes_part);
        relate_directions_in_group(related, relations);
        relate_centres_in_group(related, relations);
    }
}

} // namespace sketch_solver
