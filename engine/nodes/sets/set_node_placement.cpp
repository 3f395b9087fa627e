// Taking a set out of the graph: as it stands, or by splitting it at its anchors.

#include "engine/graph/computed_d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/r_node.h"
#include "engine/nodes/auxiliary/proxy_nodes.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/nodes/groups/owner_group_node.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/nodes/sets/anchor_census.h"
#include "engine/nodes/sets/member_images.h"
#include "engine/placement/drivers/side_recording.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// The members that hold a set in one and the same way.
struct anchor_group {
    // Must hold at least one member before `first` is called, which reads entry 0 without a test.
    ptr_stack<g_node> members;
    /// Stands for the first member; the member itself while it stays in the set.
    g_node *image = nullptr;

    g_node &first() const { return *members[0]; }
};

// Splits one set at its anchors. Members that anchor it alike are grouped, images take their
// places inside, the originals go out to the candidates, and new connections tie the two sides
// together. The groups pile up in the object, so it serves for a single split.
class set_split {
public:
    set_split(set_node &set, bool keeps_direction, node_list &candidates, node_list &connections)
        : set_(set), keeps_direction_(keeps_direction), candidates_(candidates), connections_(connections) {}

    void at_one_anchor(node_list &resolved) {
        collect_anchors(keeps_direction_);
        assert(groups_.size() == 1);
        anchor_group &anchor = groups_[0];
        // The image has to be made while the original is still a member, because it takes over the
        // original's links inside the set.
        make_images(anchor);
        take_out(anchor);
        // The direction is settled inside the set, and the line outside has to know it.
        if (keeps_direction_ && anchor.first().is_line())
            anchor.first().add_internal_constraint(GRX_PARALLEL, *anchor.image, connections_);
        new image_owner_group_node(*anchor.image, resolved, keeps_direction_);
    }

    void at_two_anchors(node_list &resolved) {
        collect_anchors(keeps_direction_);
        // Collecting may have passed over a line that holds only the direction. A pair needs two
        // groups, so that line is fetched as the second.
        if (groups_.size() < 2)
            add_first_angular_line();
        assert(groups_.size() == 2);
        split_pair(resolved);
    }

    /// The lines stay, and the set is free to slide along them until the point is known.
    void at_one_point(node_list &resolved) {
        groups_.resize(2);
        for (g_node *member : set_.members.members<g_node>())
            if (is_anchor(*member, false))
                groups_[member->is_line()].members.push(member);
        split_pair(resolved);
    }

private:
    void collect_anchors(bool leave_angular) {
        for (g_node *member : set_.members.members<g_node>()) {
            if (!is_anchor(*member, leave_angular))
                continue;
            // Compared with the first member of each known group only. If C anchors like A but B
            // does not, the anchors A, B, C give the groups {A, C} and {B}.
            const auto group = std::ranges::find_if(groups_, [member](const anchor_group &known) {
                return is_same_anchor(*member, known.first());
            });
            (group != groups_.end() ? *group : groups_.emplace_back()).members.push(member);
        }
    }

    void add_first_angular_line() {
        for (const link_end *end : set_.constraining_links()) {
            if (g_node *line = end->owner_node();
                line->is_line() && !is_same_anchor(*line, groups_[0].first())) {
                groups_.emplace_back().members.push(line);
                return;
            }
        }
    }

    // Where the set keeps its direction, a line that gives it stays a member; in the other cases
    // every group is taken out.
    bool leaves(const anchor_group &group) const { return !keeps_direction_ || !group.first().is_line(); }

    void split_pair(node_list &resolved) {
        anchor_group &first = groups_[0], &second = groups_[1];
        // Chosen from the shapes as they stand, before any member is replaced or moved to another
        // list.
        const dimension_type_code type = anchor_pair_type(first.first(), second.first());
        for (anchor_group &group : groups_) {
            // A group that stays is its own image, so the connection inside the set can be made in
            // the same way for both groups.
            group.image = &group.first();
            if (leaves(group))
                make_images(group);
        }
        // A second pass, so that both groups have their images, and the inner links are handed
        // over, before the first original leaves.
        for (anchor_group &group : groups_)
            if (leaves(group))
                take_out(group);

        // The originals and their images get a connection of the same type, joined in one ring.
        // Points 3 and 4 apart along the axes are 5 apart however the set is turned, but their
        // displacement (3, 4) becomes (-4, 3) after a quarter turn.
        computed_d_node &outside = add_computed_d(first.first(), second.first(), connections_, type);
        computed_d_node &inside = add_computed_d(*first.image, *second.image, connections_, type);
        outside.join_ring(inside);
        // No motion changes a distance or an angle. A displacement is known only when the set has been
        // turned.
        if (type != GRX_DISPLACEMENT)
            inside.give_value();
        new anchor_owner_group_node(inside, leaves(first), leaves(second), resolved, keeps_direction_);
    }

    // Two lines give an angle, with a type of its own when they are perpendicular. Two other
    // geometries give a distance, or a displacement if the direction is kept. A line and a point
    // on it are coincident; a line with a circle gives a distance even where they meet.
    dimension_type_code anchor_pair_type(const g_node &first, const g_node &second) const {
        if (first.is_line() && second.is_line())
            return are_perpendicular(*first.shape, *second.shape) ? GRX_PERPENDICULAR : GRX_ANGLE;
        if (!first.is_line() && !second.is_line())
            return keeps_direction_ ? GRX_DISPLACEMENT : GRX_DISTANCE;
        const bool is_on_line =
            (first.is_point() || second.is_point()) && are_incident(*first.shape, *second.shape);
        return is_on_line ? GRX_COINCIDENT : GRX_DISTANCE;
    }

    void make_images(anchor_group &group) {
        // Goes from the top of the stack down, so the first member comes last and `group.image`
        // ends as its image: for A, B, C the images are made of C, B, A. The callers rely on that.
        for (g_node *member : group.members.top_down()) {
            group.image = &make_member_image(*member, set_.members);
            hand_over_inner_links(*member, *group.image);
        }
    }

    void take_out(const anchor_group &group) {
        for (g_node *member : group.members) {
            member->move_to_list(&candidates_);
            // A frozen member is thawed as it leaves, since the set no longer carries it.
            if (member->is_plainly_frozen())
                set_.thaw(*member);
        }
        // Told once, after the last member has left and before the ties are made.
        set_.note_changed_members();
        for (g_node *member : group.members)
            if (member != &group.first())
                tie_to_first(*member, group.first());
    }

    /// Outside the set nothing else says that the two are at one place.
    void tie_to_first(g_node &twin, g_node &first) {
        // Two plainly fixed members need no tie. Otherwise a path between them that already
        // settles the aspect is enough, and a further constraint would only repeat it. The path
        // itself is not used.
        const auto is_tied = [&](connection_aspect aspect) {
            ptr_stack<d_node> path;
            return (twin.is_plainly_fixed() && first.is_plainly_fixed()) ||
                   find_cluster_path(twin, first, aspect, path);
        };
        if (!twin.is_line()) {
            if (!is_tied(ASPECT_POSITION))
                twin.add_internal_constraint(GRX_CONCENTRIC, first, connections_);
        } else if (!is_tied(ASPECT_IDENTITY)) {
            // Asked before the coincidence is added, so that the answer rests only on what tied
            // the lines before.
            const bool is_parallel = is_tied(ASPECT_DIRECTION);
            d_node &coincidence = *twin.add_identity_link(first, connections_);
            if (!is_parallel)
                coincidence.add_parallel_for_lines(connections_, true);
        }
    }

    set_node &set_;
    const bool keeps_direction_;
    node_list &candidates_;
    node_list &connections_;
    std::vector<anchor_group> groups_;
};

} // namespace

bool set_node::place_locally(node_list &resolved, node_list &candidates, node_list &internal_connections) {
    local_code = classify_local_solve(nullptr, nullptr, true);
    // Only the two codes without an angle let the set turn freely. For the others the direction is
    // taken as settled, and the split leaves the lines in the set.
    const bool keeps_direction = local_code != LOCAL_SET_ONE_ANCHOR && local_code != LOCAL_SET_TWO_ANCHORS;
    set_split split(*this, keeps_direction, candidates, internal_connections);
    switch (local_code) {
    case LOCAL_DIRECT:
    case LOCAL_CLUSTER:
        place_as_it_stands(resolved, candidates, internal_connections);
        return true;
    case LOCAL_SET_ONE_ANCHOR:
    case LOCAL_SET_ONE_ANCHOR_ANGLE:
        split.at_one_anchor(resolved);
        break;
    case LOCAL_SET_TWO_ANCHORS:
    case LOCAL_SET_TWO_ANCHORS_ANGLE:
        split.at_two_anchors(resolved);
        break;
    case LOCAL_SET_ONE_POINT:
        split.at_one_point(resolved);
        break;
    default:
        // Nothing has been moved for an unhandled code; only `local_code` has been stored.
        return false;
    }
    // After a split the set is not placed yet. It goes back to the candidates, to be classified
    // again with its anchors replaced. A set placed as it stands has returned above.
    move_to_list(&candidates);
    return true;
}

void set_node::place_as_it_stands(node_list &resolved, node_list &candidates, node_list &) {
    orientation = 0;
    // Emptied first, so that placing the set again does not list its links twice.
    placing_links_.clear();
    for (link_end *end : constraining_links()) {
        placing_links_.push_back(end);
        if (end->dimension()->hub_of())
            record_connection_side(*end);
    }
    // A held set leaves the radii that are variables to be measured.
    if (!is_held())
        for (const g_node *member : members.members<g_node>())
            for (link_end *end : member->radius_links.enabled())
                placing_links_.push_back(end);

    // The list of links has to be complete by now: settling the links and offering the neighbours
    // both walk through it.
    mark_resolved_into(resolved);
    set_members_status(RESOLVED);
    settle_local_links(RESOLVED);
    offer_neighbours(candidates);
}

void set_node::settle_local_links(node_status state) {
    for (link_end *end : placing_links_) {
        // A radius gets its value settled from the resolved geometry; any other link is retired
        // with the given state.
        if (r_node *radius = end->connection()->as_r_node())
            radius->settle_value_resolved();
        else
            retire_placing_link(*end, state);
    }
}

void set_node::offer_neighbours(node_list &candidates) {
    for (const link_end *end : placing_links_) {
        end->connection()->refile_value_node(candidates);
        // A link without a partner end has no far body to ask for. One that leads back into this
        // set is passed over, or the set just resolved would be filed as a candidate again.
        if (end->partner_end() && far_body(*end) != this)
            refile_node(far_body(*end), candidates);
    }
}

// One member that is unresolvable or plainly fixed is enough to refuse, and so is a constraint
// with both ends in the set.
bool set_node::can_join_cluster() const {
    for (const g_node *member : members.members<g_node>())
        if (member->status == NOT_RESOLVABLE || member->is_plainly_fixed())
            return false;
    return std::ranges::none_of(constraining_links(),
                                [](const link_end *end) { return end->dimension()->within_one_set(); });
}

bool set_node::take_back_displaced_anchors() {
    for (const link_end *end : constraining_links()) {
        d_node &connection = *end->dimension();
        if (connection.within_one_set() && connection.type == GRX_DISPLACEMENT) {
            // The cast relies on a displacement inside one set being a computed one with an owner
            // group, as `split_pair` makes it. Replacing the group can change the links being
            // walked, so the function returns at once and takes back one per call.
            static_cast<computed_d_node &>(connection).owner_group->replace_group();
            note_changed_members();
            return true;
        }
    }
    return false;
}

void set_node::proxy_for_fixed_member() {
    // The proxy is what `settle_on_fixed_member` later looks for to bring the set onto the member.
    // A held set gets none.
    if (g_node *member = single_fixed_member(); member && !is_held())
        make_rigid_proxy(*member, *owner()).tie_to_subject(top_owner()->internal_d_list);
}

} // namespace sketch_solver
