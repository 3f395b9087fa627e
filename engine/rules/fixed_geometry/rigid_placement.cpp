/*
 * Builds geometry outwards from what is fixed by moving the real shapes, keeps in each node's
 * `number` what has become known of it, and prunes connections that hold without having been
 * needed. place_from_fixed marks the frame and spreads the shared aspects from it; run then works
 * through waiting_, where place_node gathers a body of identical geometries, places it, tests its
 * remaining links and spreads what was learnt. wake refills that queue as neighbours become known.
 * touch has to come before the first change to a node, because the destructor restores places and
 * clears numbers only from what touch has recorded.
 */
#include "engine/rules/fixed_geometry/rigid_placement.h"

#include "engine/graph/duplicate_connections.h"
#include "engine/graph/list_traversals.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/rules/fixed_geometry/rigid_groups.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// What a connection with an aspect hands from a known geometry to the other.
struct shared_aspect {
    connection_aspect aspect;
    known_aspect known;
    void (*move)(solve_geometry &, const solve_geometry &);
};

// A row ties the aspect of a connection to the bit it sets and the move that hands it on. For a
// perpendicular connection pass_aspects takes make_perpendicular_nearest instead of the move given
// here.
constexpr shared_aspect shared_aspects[] = {
    {ASPECT_POSITION, KNOWN_POSITION, make_same_position},
    {ASPECT_DIRECTION, KNOWN_DIRECTION, make_parallel_nearest},
    {ASPECT_RADIUS, KNOWN_RADIUS, make_equal_radius},
    {ASPECT_MAJOR_RADIUS, KNOWN_MAJOR_RADIUS, make_equal_major_radius},
    {ASPECT_MINOR_RADIUS, KNOWN_MINOR_RADIUS, make_equal_minor_radius},
};

/// Of other curves only the fixed ones are known.
bool can_be_placed(const g_node &geometry) {
    return (geometry.is_basic_kind() || geometry.is_circle_kind() || geometry.is_pattern_node()) &&
           geometry.number != CONTRADICTED;
}

/// Those that are used first stay. Incidences construct best; of equal ones, what a rule has added gives way.
int priority_of(const link_end *end) {
    const d_node &connection = *end->dimension();
    const int own = connection.is_internal() ? 0 : 1;
    switch (connection.type) {
    case GRX_COINCIDENT:
        // Higher values are used first: an out-of-play incidence gives 12, others 11 or 10 when
        // internal, then tangencies with 6 or 5.
        return connection.is_out_of_play() ? 12 : 10 + own;
    case GRX_TANGENT:
        return 5 + own;
    case GRX_DISTANCE:
        return 4;
    case GRX_SYMMETRIC_SPOKE:
    case GRX_PATTERN_SPOKE:
        return 2;
    default:
        return 1;
    }
}

} // namespace

// All bits that the kind asks for must be set together. A line needs 4 + 64 = 68, so one with only
// its direction (4) is not fully known. Kinds without a case count as known only through
// KNOWN_IDENTITY.
bool is_fully_known(const g_node &geometry) {
    const auto has = [&](int aspects) { return (geometry.number & aspects) == aspects; };
    if (has(KNOWN_IDENTITY))
        return true;
    switch (geometry.kind()) {
    case GRX_POINT:
    case GRX_CIRCLE_IN_SET:
        return has(KNOWN_POSITION);
    case GRX_LINE:
    case GRX_SET:
        return has(KNOWN_DIRECTION | KNOWN_OFFSET);
    case GRX_CIRCLE:
        return has(KNOWN_POSITION | KNOWN_RADIUS);
    case GRX_ELLIPSE:
        return has(KNOWN_POSITION | KNOWN_DIRECTION | KNOWN_MAJOR_RADIUS | KNOWN_MINOR_RADIUS);
    case GRX_LINEAR_PATTERN:
        return has(KNOWN_DIRECTION | KNOWN_STEP_OR_VALUE);
    case GRX_CIRCULAR_PATTERN:
        return has(KNOWN_POSITION | KNOWN_STEP_OR_VALUE);
    default:
        return false;
    }
}

// One connection that does not hold spoils the whole collection: place_node then applies none of
// it, not even the parts that agreed.
void rigid_placement::findings::note(d_node &connection, bool holds) {
    implied.push_back(&connection);
    contradicted |= !holds;
}

void rigid_placement::findings::note(hub_node &hub, hub_code part, bool holds) {
    implied_parts.push_back({&hub, part});
    contradicted |= !holds;
}

// Marks and numbers live on the nodes, so they are cleared here for the next user. The sides are
// undone backwards because place_from may save the same one for several attempts; the oldest value
// has to be written last.
rigid_placement::~rigid_placement() {
    for (g_node *geometry : waiting_)
        is_waiting_.clear(*geometry);
    for (g_node *geometry : touched_)
        geometry->number = 0;
    for (const auto &[geometry, motion] : saved_places_)
        geometry->shape->set_current_transform(motion);
    for (const auto &[shared, status, value] : saved_values_) {
        shared->status = status;
        shared->value = value;
    }
    for (auto side = saved_sides_.rbegin(); side != saved_sides_.rend(); ++side)
        side->first->offset_side = side->second;
}

// Only the first call for a node resets its number and saves its place. Later calls leave both
// alone, so the place kept is the one from before the placement.
void rigid_placement::touch(g_node &geometry) {
    if (!touched_.insert(&geometry))
        return;
    geometry.number = 0;
    if (!geometry.is_auxiliary_node())
        saved_places_.push_back({&geometry, geometry.shape->selected_transform()});
}

void rigid_placement::place_from_fixed(const node_list &geometries) {
    std::vector<g_node *> fixed;
    for_each_node(geometries, [&](g_node &geometry) {
        if (!geometry.is_auxiliary_node() && geometry.effective_fix_state() == FIX_FIXED &&
            !is_drag_handle(geometry)) {
            touch(geometry);
            geometry.number = KNOWN_IDENTITY;
            fixed.push_back(&geometry);
        }
    });
    // Spreading starts only after every fixed geometry is marked. Otherwise one that is fixed but
    // not yet marked could be moved as a learner of another.
    for (g_node *geometry : fixed) {
        if (g_node *set = binding_set(*geometry))
            wake(*set);
        spread_all_aspects(*geometry);
    }
    run();
}

// A member of a binding set that is not yet fully known is represented by its set, which is queued
// in its place. The mark keeps a node from being queued twice while it waits.
void rigid_placement::wake(g_node &geometry) {
    g_node *set = binding_set(geometry);
    g_node &body = set && !is_fully_known(geometry) ? *set : geometry;
    if (body.number == CONTRADICTED || is_waiting_.is_on(body))
        return;
    is_waiting_.set(body);
    waiting_.push_back(&body);
}

// Symmetries and patterns can use partial knowledge, so their geometries are woken even when this
// one is only partly known. A plain neighbour outside a set is woken only once this geometry is
// fully known.
void rigid_placement::wake_neighbours(const g_node &geometry) {
    for (const link_end *end : geometry.links.enabled()) {
        if (const hub_node *hub = end->far_node()->as_symmetric_hub()) {
            for (const d_node *spoke : hub->spokes)
                if (!is_fully_known(*spoke->first_end_node()))
                    wake(*spoke->first_end_node());
        } else if (end->type() == GRX_PATTERN_SPOKE && !geometry.is_pattern_node()) {
            g_node &pattern = *end->dimension()->hub_third_geometry();
            if (is_fully_known(pattern))
                wake_instances(*end->dimension()->hub_of());
            else
                wake(pattern);
        } else if (g_node &far = *end->far_node(); !far.is_auxiliary_node() && !is_fully_known(far) &&
                                                   (is_fully_known(geometry) || binding_set(far))) {
            wake(far);
        }
    }
}

void rigid_placement::run() {
    for (; !waiting_.empty(); waiting_.pop_front()) {
        g_node &geometry = *waiting_.front();
        if (!is_waiting_.is_on(geometry))
            continue;
        // The mark goes before the node is looked at, so that something learnt on the way can
        // queue it again. Entries whose mark gather_body has cleared were handled with their body
        // and are skipped above.
        is_waiting_.clear(geometry);
        if (geometry.is_set_node())
            place_set(geometry);
        else if (pattern_node *pattern = geometry.as_pattern())
            place_pattern(*pattern);
        else
            place_node(geometry);
    }
}

/// False when the far geometry learns nothing.
bool rigid_placement::pass_aspects(const link_end &end) {
    const d_node &connection = *end.dimension();
    const g_node &near = *end.owner_node();
    g_node &far = *end.far_node();
    if (connection.aspects == 0 || is_fully_known(far) || !can_be_placed(far) || binding_set(far))
        return false;
    touch(far);
    // An identity link to a fully known geometry settles everything at once. While the near one is
    // only partly known, the loop below hands over just the single aspects that it knows.
    if (connection.is_identity_link() && is_fully_known(near)) {
        make_identical_nearest(*far.shape, *near.shape);
        far.number |= KNOWN_IDENTITY;
        return true;
    }
    const int before = far.number;
    for (const auto &[aspect, known, move] : shared_aspects) {
        if (!connection.has_aspect(aspect) || knows(far, known) || !knows(near, known) ||
            (known == KNOWN_RADIUS && far.kind() == GRX_CIRCLE_IN_SET))
            continue;
        (connection.type == GRX_PERPENDICULAR ? make_perpendicular_nearest : move)(*far.shape, *near.shape);
        far.number |= known;
    }
    return far.number != before;
}

void rigid_placement::spread_all_aspects(g_node &start) {
    ptr_stack<g_node> learners;
    learners.push(&start);
    // A geometry comes back on the stack each time it learns something more. This ends because a
    // step only adds bits, and pass_aspects reports a learner only when its number has changed.
    while (g_node *geometry = learners.pop()) {
        if (geometry->links.active() > budget_)
            continue;
        budget_ -= geometry->links.active();
        for (const link_end *end : geometry->links.enabled()) {
            if (pass_aspects(*end)) {
                used_.insert(end->dimension());
                learners.push(end->far_node());
            }
        }
        wake(*geometry);
        wake_neighbours(*geometry);
    }
}

/// The members of a known group are each looked at on their own.
void rigid_placement::gather_body(g_node &geometry) {
    body_.clear();
    body_.insert(&geometry);
    for (int index = 0; index < body_.size() && !is_fully_known(geometry); ++index) {
        is_waiting_.clear(*body_[index]);
        for (const link_end *end : body_[index]->links.enabled())
            if (is_identity_link(*end) && !binding_set(*end->far_node()) && !is_fully_known(*end->far_node()))
                body_.insert(end->far_node());
    }
}

// Connections with aspects have already been dealt with by pass_aspects, so apart from hubs,
// pattern spokes and shared distances only those without any are collected. The order matters for
// placing alone, hence no sorting for a known geometry.
rigid_placement::link_ends rigid_placement::links_to_known_geometry() const {
    link_ends links;
    for (const g_node *member : body_)
        for (link_end *end : member->links.enabled())
            if (end->far_node()->as_symmetric_hub() || end->type() == GRX_PATTERN_SPOKE ||
                (end->dimension()->aspects == 0 && is_fully_known(*end->far_node())) ||
                (end->dimension()->is_shared_distance() && is_fully_known(*end->far_node())))
                links.push_back(end);
    if (links.size() > 1 && !is_fully_known(*body_[0]))
        std::ranges::stable_sort(links, std::greater(), priority_of);
    return links;
}

// With `learnt` at 0 this moves the body without claiming anything, which place_from needs for a
// trial. The other members are not given the motion but are fitted to the moved one.
void rigid_placement::apply_to_body(g_node &moved, const transform &motion, int learnt) {
    for (g_node *member : body_) {
        touch(*member);
        member->number |= learnt;
    }
    apply_current_transform(motion, *moved.shape);
    for (g_node *member : body_)
        if (member != &moved)
            make_identical_nearest(*member->shape, *moved.shape);
}

void rigid_placement::place_node(g_node &geometry) {
    if ((!is_fully_known(geometry) && !can_be_placed(geometry)) || geometry.links.active() > budget_)
        return;
    gather_body(geometry);
    const link_ends links = links_to_known_geometry();
    const int known_before = geometry.number;

    findings found;
    // Starting from -1 gives at least one pass. Further passes follow as long as one adds a bit,
    // since a direction found by a late link may let an earlier one settle the offset.
    for (int known = -1; known != geometry.number;) {
        known = geometry.number;
        for (link_end *end : links)
            if (!is_fully_known(geometry))
                place_by_connection(*end);
    }
    if (!is_fully_known(geometry))
        place_by_several(links, found);
    for (link_end *end : links)
        test_connection(*end, found);

    // Neighbours hear of the new knowledge only after all links have been tested, so nothing is
    // built on a place that its own connections deny.
    if (!found.contradicted) {
        apply(found);
        if (geometry.number != known_before)
            for (g_node *member : body_)
                spread_all_aspects(*member);
    } else if (geometry.number != known_before) {
        // Overwriting the number drops every known bit as well, and wake and can_be_placed refuse
        // the body from now on.
        for (g_node *member : body_)
            member->number = CONTRADICTED;
    }
    body_.clear();
}

// A retired shared distance is left out of the marking of duplicates. Whether a connection is
// still enabled is asked here, as it may have been switched off since it was noted.
void rigid_placement::apply(const findings &found) {
    for (d_node *connection : found.implied)
        if (connection->is_fully_enabled() && connection->retire(PRUNED) && !connection->is_shared_distance())
            mark_all_duplicate_d_nodes(*connection, used_.mark());
    for (const auto &[hub, part] : found.implied_parts) {
        if (part == HUB_DIRECTIONS)
            hub->release_directions();
        else
            hub->release_positions();
    }
}

} // namespace sketch_solver
