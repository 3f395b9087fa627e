// A set is placed as one body: shifted by a known position of a member, turned by a known direction.

#include "engine/placement/geometry/move_to_transforms.h"
#include "engine/rules/fixed_geometry/rigid_placement.h"

namespace sketch_solver {
namespace {

/// What is known of a member once its set is. While the size is open, the places of the members are too.
int known_with(const g_node &set, const g_node &member) {
    return set.kind() == GRX_SET ? KNOWN_IDENTITY : member.is_line() ? KNOWN_DIRECTION : 0;
}

} // namespace

/// The set that the geometry can only move with; null when it moves alone, as does the only member of a rigid
/// set that has connections.
g_node *rigid_placement::binding_set(const g_node &geometry) {
    g_node *set = geometry.containing_set();
    if (!set)
        return nullptr;
    // The answer is worked out at the first question about a set and then kept, so a later change
    // in the number of constrained members does not alter it.
    const auto [entry, is_new] = binds_members_.try_emplace(set);
    if (is_new)
        entry->second = set->kind() != GRX_SET || set->count_constrained_members() != 1;
    // An ellipse moves with its set even where the set does not bind its other members.
    return entry->second || geometry.is_ellipse_like() ? set : nullptr;
}

void rigid_placement::place_from_set(g_node &set) {
    constexpr int ends_for_each_link = 32;
    budget_ = 0;
    touch(set);
    // The set serves as its own frame: it counts as known just where it is drawn, and what follows
    // from that is spread through its members.
    set.number = KNOWN_IDENTITY;
    for (g_node *member : set.member_list()->members<g_node>()) {
        touch(*member);
        member->number = known_with(set, *member);
        // Members with 3 and 5 active links give a budget of 256.
        budget_ += ends_for_each_link * member->links.active();
    }
    // A second loop, so that every member is marked as known before the first one spreads.
    for (g_node *member : set.member_list()->members<g_node>())
        spread_all_aspects(*member);
    run();
}

/// From the members that are fixed, and so known from the start.
void rigid_placement::set_frame_from_members(g_node &set) {
    for (const g_node *member : set.member_list()->members<g_node>()) {
        if (!knows(*member, KNOWN_IDENTITY))
            continue;
        if (member->is_line()) {
            set.number |= KNOWN_DIRECTION;
        } else if (member->is_ellipse_like()) {
            set.number |= KNOWN_IDENTITY;
        } else {
            const vector2 place = member->shape->position();
            // The first fixed place becomes the anchor and later ones are compared with it. Points
            // at (0, 0), (0, 0) and (5, 0) give the offset twice and then the identity, as two
            // distinct places leave no turn.
            set.number |= set_anchors_.try_emplace(&set, place).first->second.differs(place) ? KNOWN_IDENTITY
                                                                                             : KNOWN_OFFSET;
        }
    }
}

void rigid_placement::place_set_member_link(g_node &set, link_end &end) {
    d_node &connection = *end.dimension();
    const g_node &member = *end.owner_node(), &far = *end.far_node();
    transform motion;
    if (connection.has_aspect(ASPECT_POSITION) && knows(far, KNOWN_POSITION) && !knows(set, KNOWN_OFFSET)) {
        move_to_position(*member.shape, *far.shape, motion);
        // The anchor is the place that a later turn of the set must leave where it is.
        set_anchors_[&set] = far.shape->position();
        set.number |= KNOWN_OFFSET;
    } else if (connection.has_aspect(ASPECT_DIRECTION) && knows(far, KNOWN_DIRECTION) &&
               !knows(set, KNOWN_DIRECTION)) {
        if (connection.type == GRX_PERPENDICULAR)
            move_to_perpendicular_nearest(*member.shape, *far.shape, motion);
        else
            move_to_parallel_nearest(*member.shape, *far.shape, motion);
        // The turn may have carried the anchor away, so it is shifted back. If (2, 0) went to (0,
        // 2), the displacement is (-2, 2) and the motion gets (2, -2) added.
        if (knows(set, KNOWN_OFFSET))
            motion.translate(-motion.displacement_of(set_anchors_.at(&set)));
        set.number |= KNOWN_DIRECTION;
    } else {
        // A link that moves nothing is not entered in used_, so place_set can still test it.
        return;
    }
    for (g_node *moved : set.member_list()->members<g_node>())
        moved->shape->transform_by_current(motion);
    used_.insert(&connection);
}

void rigid_placement::place_set(g_node &set) {
    const node_list &members = *set.member_list();
    if (is_fully_known(set) || members.count() > budget_)
        return;
    budget_ -= members.count();
    touch(set);
    link_ends links;
    for (g_node *member : members.members<g_node>()) {
        touch(*member);
        // Links between two members are left out, since moving the set as one body does not change
        // them.
        for (link_end *end : member->links.enabled())
            if (end->far_node()->containing_set() != &set)
                links.push_back(end);
    }
    // Fixed members come first, so that no link moves the set in a way they have already settled.
    set_frame_from_members(set);
    for (link_end *end : links)
        place_set_member_link(set, *end);
    // What has been learnt so far stays in set.number, and another call can go on from there.
    if (!is_fully_known(set))
        return;

    for (g_node *member : members.members<g_node>())
        member->number |= known_with(set, *member);
    findings found;
    for (link_end *end : links) {
        d_node &connection = *end->dimension();
        // While the size is open, only angles can be judged.
        if (set.kind() == GRX_SCALABLE_SET && !connection.is_angular_type())
            continue;
        if (!connection.is_identity_link())
            test_connection(*end, found);
        else if (is_fully_known(*end->far_node()) && !used_.contains(&connection))
            found.note(connection, connection.check_satisfied());
    }
    // On a contradiction the findings are dropped and nothing is spread, so no other geometry is
    // placed from this set.
    if (found.contradicted) {
        set.number = CONTRADICTED;
        for (g_node *member : members.members<g_node>())
            member->number = CONTRADICTED;
        return;
    }
    apply(found);
    for (g_node *member : members.members<g_node>())
        spread_all_aspects(*member);
}

} // namespace sketch_solver
