// The members of a set, its freedoms and its statuses.

#include "engine/nodes/sets/set_node.h"

#include "engine/graph/d_node.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>

namespace sketch_solver {

set_node::set_node(void *application, node_list &owner, geometry_type_code set_kind)
    : g_node(application, owner, set_kind) {}

set_node::set_node(std::unique_ptr<solve_geometry> own_shape, node_list &owner)
    : g_node(std::move(own_shape), owner) {}

// ---- Membership ----

void set_node::add_dependant(g_node &member) {
    // The fixed-member count is cached, so each change of membership has to discard it, or later
    // questions about freedoms would be answered from the old members.
    g_node::add_dependant(member);
    note_changed_members();
}

void set_node::remove_dependant(g_node &member) {
    g_node::remove_dependant(member);
    note_changed_members();
}

// The members outlive their set: since `members` owns its nodes, each is moved to the list that
// holds the set before the set itself goes.
void set_node::remove() {
    for (g_node *member : members.members<g_node>()) {
        member->leave_set();
        member->move_to_list(owner());
    }
    // An anchor that a plan has taken out is still joined but no longer in `members`, so the loop
    // above would not reach it.
    assert(references.dependants.empty() && "the plan must be dropped first");
    g_node::remove();
}

// Call it for frozen anchors alone: `restore_member_sources` sets each one recorded here to
// FIX_FROZEN, without looking at what it was before.
void set_node::thaw(g_node &anchor) {
    anchor.fix_state = FIX_FREE;
    thawed_.push_back(&anchor);
}

void set_node::restore_member_sources() {
    // Walks those that have joined, because anchors taken out by a plan stand in another list.
    for (g_node *member : joined())
        member->move_to_list(&members);
    // The exchange empties the record, so a second call freezes nothing again.
    for (g_node *anchor : std::exchange(thawed_, {}))
        anchor->fix_state = FIX_FROZEN;
    note_changed_members();
}

void set_node::reset() {
    for (g_node *member : members.members<g_node>()) {
        if (member->kind() == GRX_CIRCLE_IN_SET)
            member->change_kind(GRX_CIRCLE);
        member->reset();
    }
    placing_links_.clear();
    g_node::reset();
}

// ---- Freedoms ----

int set_node::fixed_member_count() const {
    // Counts on first demand. The remembered member is the last fixed one in list order, so it
    // identifies the fixed member only when the count is one.
    if (!fixed_member_count_) {
        fixed_member_count_ = 0;
        for (g_node *member : members.members<g_node>()) {
            if (member->is_plainly_fixed()) {
                ++*fixed_member_count_;
                last_fixed_member_ = member;
            }
        }
    }
    return *fixed_member_count_;
}

bool set_node::is_held() const {
    if (fix_state != FIX_FREE)
        return true;
    // About a point or a circle it can still turn, and along a line it can slide.
    const g_node *pivot = single_fixed_member();
    // Two or more fixed members give no single pivot, so the set counts as held, as it does with
    // one fixed ellipse.
    return is_fixed() && !(pivot && (pivot->is_point() || pivot->is_line() || pivot->is_circle_kind()));
}

// Sums what fixed members hold as if they were independent. If a set has three freedoms and a
// point holds two, two fixed points give 4, capped to 3, which keeps the free count from going
// negative.
freedom_counts set_node::freedoms_of() const {
    constexpr int all = kind_rigid_freedoms(GRX_SET);
    int held = is_plainly_fixed() ? all : 0;
    for (const g_node *member : members.members<g_node>())
        if (member->is_plainly_fixed())
            held = std::min(held + kind_rigid_freedoms(member->kind()), all);
    return {.held = held, .free = all - held};
}

int set_node::count_constrained_members() const {
    int count = 0;
    for (const g_node *member : members.members<g_node>())
        count += (member->is_plainly_fixed() && !is_plainly_fixed()) || !member->all_links_take_no_freedoms();
    return count;
}

ptr_stack<link_end> set_node::constraining_links() const {
    ptr_stack<link_end> found;
    for (const g_node *member : members.members<g_node>())
        for (link_end *end : member->links.enabled()) {
            const d_node &connection = *end->dimension();
            // A connection between two members turns up in the links of both, so only its first
            // end is taken. With one end disabled it is met once, and whichever end is enabled
            // counts.
            const bool is_met_twice =
                connection.first_end->node_or_set() == connection.second_end()->node_or_set() &&
                connection.is_fully_enabled();
            if (!connection.is_out_of_play() && !(is_met_twice && end != connection.first_end))
                found.push(end);
        }
    return found;
}

bool set_node::prune_between_members() {
    bool pruned = false;
    for (const g_node *member : members.members<g_node>()) {
        ptr_stack<d_node> inside;
        for (const link_end *end : member->links.enabled())
            if (end->connection()->state == BETWEEN_SET_MEMBERS)
                inside.push(end->dimension());
        // Retiring waits until the links have been walked, since it can change which are enabled.
        // The call stands right of `|=`, so it runs even after an earlier success.
        for (d_node *connection : inside)
            pruned |= connection->retire(PRUNED);
    }
    return pruned;
}

bool prune_set_member_connections(const node_list &geometries) {
    bool pruned = false;
    for (g_node *geometry : geometries.members<g_node>())
        pruned |= geometry->prune_between_members();
    return pruned;
}

// ---- Statuses ----

void set_node::set_members_status(node_status new_status) {
    // Reaches present members, images included, but not anchors that are out of the set.
    for (g_node *member : members.members<g_node>())
        set_solve_state(*member, new_status);
}

void set_node::mark_under_defined() {
    g_node::mark_under_defined();
    for (g_node *member : members.members<g_node>())
        member->mark_under_defined();
}

void set_node::spread_status_to_links(node_status failure) {
    ptr_stack<link_end> leaving;
    for (link_end *end : constraining_links()) {
        if (end->dimension()->ends_in_one_set())
            end->connection()->cap_state(failure);
        else
            leaving.push(end);
    }
    // `constraining_links` reads only the ordinary links, so radius connections need their own
    // pass.
    for (const g_node *member : members.members<g_node>())
        for (const link_end *end : member->radius_links.enabled())
            end->connection()->cap_state(failure);
    spread_link_status(leaving, failure);
}

// A fixed or frozen set translates its internal status instead: UNRESOLVED becomes G_OVER_DEFINED
// for all that have joined. Well-defined and under-defined are not handed on, so members keep
// their own result.
void set_node::report_member_statuses() {
    g_status_code handed_on = public_status;
    if (is_plainly_fixed_or_frozen())
        handed_on = status == UNRESOLVED ? G_OVER_DEFINED : status == NOT_CHANGED ? G_NOT_CHANGED : G_UNKNOWN;
    if (handed_on == G_WELL_DEFINED || handed_on == G_UNDER_DEFINED)
        return;
    for (g_node *member : joined())
        member->record_status(handed_on);
}

} // namespace sketch_solver
