/*
 * Takes geometry nodes apart when they are erased or reset, puts them in order for sorting, and
 * spreads level numbers along their links. Erasing clears dependants, connections, offsets,
 * parameters and equation terms before the node itself goes. The comparisons share one sign
 * convention and try structure before coordinates, so places are read only to break a tie. A level
 * lives in `number`, where 0 means not reached yet; a spread can only lower a level that is
 * already there.
 */
#include "engine/nodes/g_node/g_node.h"

#include "engine/base/callback_dispatch.h"
#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/p_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/nodes/auxiliary/shape_follower.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/drag/drag_record.h"
#include "engine/nodes/splitting/split_copy_node.h"
#include "engine/placement/geometry/geometry_order.h"

#include <initializer_list>
#include <optional>

namespace sketch_solver {

// ---- Erasing ----

namespace {

void remove_connections_on(const link_list &list) {
    // The loop counts on remove() taking the end out of this list. The first end is fetched anew
    // each round, because stepping on from a removed one would read a node that is gone.
    while (const link_end *end = list.first())
        end->connection()->remove();
}

} // namespace

void g_node::remove() {
    leave_set();
    // One at a time, since a dependant that forgets this node may erase itself or others.
    for (g_node *dependant : references.dependants.snapshot())
        if (references.dependants.contains(dependant))
            dependant->forget(*this);

    remove_connections_on(links);
    // The outermost first, so that none has any left of its own.
    if (!offsets.empty())
        for (const ptr_stack<g_node> family = collect_with_offsets(*this);
             g_node * member : family.top_down())
            if (member != this)
                member->remove();
    remove_connections_on(radius_links);
    // Taken from the back, and each removal must shrink `p_nodes`, or the loop would not end.
    while (!p_nodes.empty())
        p_nodes.back()->remove();
    // Unlike the connections above, an equation outlives this node. It loses only the term and
    // stays with its other unknowns.
    while (auto *term = static_cast<term_link *>(term_links.first())) {
        e_node &equation = term->equation();
        equation.remove_term(*term);
        // It says something else now, which nobody has solved.
        equation.mark_changed(CHANGED_UNTIL_RE_EVALUATE);
    }

    // The copies stay alive, so their pointer back to this node is cleared or it would dangle.
    for (g_node *copy : split_copies)
        static_cast<split_copy_node *>(copy)->source_ = nullptr;

    // Only a permanent node that represents itself is reported. This has to come before
    // node::remove(), since the report still reads the node's application geometry.
    if (!is_temporary() && representative() == this)
        notify_erased();
    node::remove();
}

void g_node::notify_erased() { frustum::erased_node(GRX_G_NODE, this, application_geometry()); }

void g_node::reset() {
    // A temporary node has no state to go back to, so resetting it means erasing it. Nothing of
    // the node may be touched after that, hence the return.
    if (is_temporary()) {
        remove();
        return;
    }
    shape->free_saved_transforms();
    clear_owned_nodes();
    group = nullptr;
    drag.reset();
    shape_hook.reset();
    for (p_node *parameter : p_nodes)
        parameter->reset_links();
}

// ---- Order ----

namespace {

constexpr int stands_ahead = 1;
constexpr int stands_behind = -1;
constexpr int undecided = 0;

// Values within the tolerance of each other count as equal. With a tolerance of 0.5, 5.0 against
// 4.0 gives 1, 4.0 against 5.0 gives -1, and 4.2 against 4.0 gives 0, which leaves the choice to a
// later criterion.
int larger_first(double own, double other, double tolerance) {
    if (own > other + tolerance)
        return stands_ahead;
    return own < other - tolerance ? stands_behind : undecided;
}

// The y values count only when the x values tie within the tolerance.
int larger_first(vector2 own, vector2 other, double tolerance) {
    const int by_x = larger_first(own.x, other.x, tolerance);
    return by_x != undecided ? by_x : larger_first(own.y, other.y, tolerance);
}

// Swapping the arguments turns the order round: 2 against 5 asks whether 5 is larger than 2 and
// gives 1. For flags, false therefore goes ahead of true.
int smaller_first(int own, int other) { return larger_first(other, own, 0.0); }

// Earlier answers outrank later ones. All of them are worked out before the call, so a decisive
// first answer does not spare the others.
int first_decision(std::initializer_list<int> answers) {
    for (const int answer : answers)
        if (answer != undecided)
            return answer;
    return undecided;
}

/// By direction, then by the offset from the origin. Every reading may be a callback, so each is made once.
int compare_lines(const solve_geometry &own, const solve_geometry &other) {
    const vector2 own_direction = own.line_direction(), other_direction = other.line_direction();
    if (const int by_direction = larger_first(own_direction, other_direction, angular_resolution()))
        return by_direction;
    // The cross product is the same for whichever point of the line is given: (0, 3) and (7, 3) on
    // a line along (1, 0) yield one value. Comparing the points themselves would separate equal
    // lines.
    return larger_first(cross(own.line_point(), own_direction), cross(other.line_point(), other_direction),
                        linear_resolution());
}

/// For two shapes of one kind.
int compare_places(const solve_geometry &own, const solve_geometry &other) {
    const double linear = linear_resolution();
    if (own.kind == GRX_LINE)
        return compare_lines(own, other);

    if (const int by_position = larger_first(own.position(), other.position(), linear))
        return by_position;
    // Radii matter only for shapes whose positions tie. Kinds without a case here, such as points,
    // end undecided.
    if (own.kind == GRX_CIRCLE)
        return larger_first(own.circle_radius(), other.circle_radius(), linear);
    if (own.kind == GRX_ELLIPSE)
        return first_decision(
            {larger_first(own.ellipse_major_radius(), other.ellipse_major_radius(), linear),
             larger_first(own.ellipse_minor_radius(), other.ellipse_minor_radius(), linear),
             larger_first(own.ellipse_direction(), other.ellipse_direction(), angular_resolution())});
    return undecided;
}

int member_count(const g_node &set) {
    const node_list *members = const_cast<g_node &>(set).member_list();
    return members ? members->count() : 0;
}

} // namespace

int g_node::sort_key() const { return shape->serial; }

// Plainly fixed nodes go first, then lower kinds, then nodes with fewer links and fewer radius
// links. A node with 2 links thus stands ahead of a similar one with 3.
int g_node::compare_to(const node &other_node) const {
    assert(other_node.is_g_node());
    const auto &other = static_cast<const g_node &>(other_node);
    const int by_structure = first_decision(
        {smaller_first(!is_plainly_fixed(), !other.is_plainly_fixed()), smaller_first(kind(), other.kind()),
         smaller_first(links.total(), other.links.total()),
         smaller_first(radius_links.total(), other.radius_links.total())});
    // Past this test both nodes are variables or neither is, which is what makes the casts to
    // v_node below valid.
    if (by_structure == undecided && is_variable() != other.is_variable())
        return smaller_first(is_variable(), other.is_variable());
    if (by_structure == undecided && is_variable())
        return larger_first(static_cast<const v_node &>(*this).value(),
                            static_cast<const v_node &>(other).value(), 0.0);
    // An auxiliary node that ties on structure stays tied; its place is not compared.
    if (by_structure != undecided || is_auxiliary_node())
        return by_structure;
    if (is_set_node())
        return smaller_first(member_count(*this), member_count(other));
    // After an exception from a callback the places are missing. If a node then went ahead of one that it was
    // behind before, the sort under way would run past the start of its list.
    const int by_place = compare_places(*shape, *other.shape);
    return current_context().thrown ? stands_behind : by_place;
}

void g_node::before_sort() {
    if (node_list *members = member_list())
        members->sort();
    links.enable_all_and_sort();
    radius_links.enable_all_and_sort();
}

int g_node::compare_shapes(const g_node &other) const {
    // A lone variable is always made the left-hand side, and the answer is negated to match. The
    // swapped call cannot swap again, because its own node is then the variable.
    if (other.is_variable() && !is_variable())
        return -other.compare_shapes(*this);
    if (is_auxiliary_node() || other.is_auxiliary_node())
        return smaller_first(is_auxiliary_node(), other.is_auxiliary_node());
    return geometry_order(*shape, *other.shape);
}

// ---- Levels ----

namespace {

constexpr int top_level = 1;

// A single radius link is enough; otherwise one enabled link with a dimension-like connection
// decides.
bool has_valued_dimension(const g_node &geometry) {
    if (!geometry.has_no_radius_links())
        return true;
    for (const link_end *end : geometry.links.enabled())
        if (end->dimension()->is_dimension_like())
            return true;
    return false;
}

/// By how much the level grows across a connection; nothing when the connection passes no level on.
std::optional<int> level_growth(const d_node &connection, bool identity_is_free) {
    switch (connection.type) {
    case GRX_DISTANCE:
    case GRX_ANGLE:
        return 0;
    case GRX_COINCIDENT:
        return connection.is_identity_link() && identity_is_free ? 0 : 1;
    case GRX_EQUAL_RADIUS:
    case GRX_EQUAL_MAJOR_RADIUS:
    case GRX_EQUAL_MINOR_RADIUS:
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
    case GRX_SYMMETRIC:
    case GRX_SYMMETRIC_SPOKE:
    case GRX_SYMMETRY_AXIS_SPOKE:
    case GRX_PATTERNED:
    case GRX_PATTERN_SPOKE:
        return std::nullopt;
    default:
        return 1;
    }
}

/// Answers whether the node's level has fallen.
bool offer_level(g_node &geometry, int level) {
    // Only a real fall is accepted. This ends the spread on loops: links that add 0 bring the same
    // level back, and it is refused.
    if (geometry.number != 0 && geometry.number <= level)
        return false;
    const bool is_dragged = geometry.drag && geometry.drag->code != DRAG_RECORD_NONE;
    // A dragged node, or one with a valued dimension, goes straight to the top. Offered 4, it
    // takes 1 and spreads from there.
    geometry.number = is_dragged || (level > top_level && has_valued_dimension(geometry)) ? top_level : level;
    return true;
}

} // namespace

void g_node::propagate_level(int level, const visit_mark *mark) {
    propagate_levels(std::array{this}, level, mark);
}

void propagate_levels(std::span<g_node *const> starts, int level, const visit_mark *mark) {
    // Breadth first, so that few nodes are lowered more than once.
    ptr_stack<g_node> lowered;
    // A start that already has this level or a lower one is not queued, so nothing spreads from
    // it.
    for (g_node *start : starts)
        if (offer_level(*start, level))
            lowered.push(start);
    // The list grows while it is read, so it is walked by index up to its current size.
    for (int next = 0; next < lowered.size(); ++next) {
        const g_node &geometry = *lowered[next];
        // Without a mark, identity links add nothing anywhere. With one, they cost a level when
        // crossed from a marked node.
        const bool identity_is_free = !mark || !mark->is_on(geometry);
        for (const link_end *end : geometry.links.enabled()) {
            const std::optional<int> growth = level_growth(*end->dimension(), identity_is_free);
            // The node's own number is used, not the level once offered to it, as it may have been
            // pulled to the top or lowered again since.
            if (growth && offer_level(*end->far_node(), geometry.number + *growth))
                lowered.push(end->far_node());
        }
    }
}

void g_node::mark_scale_dependent() {
    state_flags |= G_SCALE_DEPENDENT;
    // Other kinds mark only themselves.
    if (!is_parametric_or_spline() && kind() != GRX_SCALABLE_SET)
        return;
    // What follows from such a change cannot be traced, so everything is solved again.
    if (const graph_contents *graph = top_owner())
        for (g_node *geometry : graph->resolved_list.members<g_node>())
            geometry->state_flags |= G_SCALE_DEPENDENT;
}

} // namespace sketch_solver
