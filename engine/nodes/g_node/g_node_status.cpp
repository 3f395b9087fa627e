/*
 * Keeps what is known about a node's solution and tells the application when it changes. The
 * internal status, the public status and the underdefined word exist in a current, a saved and a
 * reported version, and the save and swap methods move them together with those of the node's
 * parameters. g_status translates the internal status, record_status lets the more important
 * public status win, and report_status notifies against either older version. reset_solution turns
 * the last result into both older versions before it clears the node for the next solve. The
 * freedom counts and the fix state that these decisions rest on are worked out here too.
 */
#include "engine/nodes/g_node/g_node.h"

#include "engine/base/solving_context.h"
#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/nodes/auxiliary/shape_follower.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/drag/drag_record.h"
#include "engine/placement/geometry/geometry_changes.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/geometry/solution_reports.h"

#include <algorithm>
#include <utility>

namespace sketch_solver {

namespace {

/// The lower, the more it matters to the application.
enum status_rank {
    // The order is the rule itself: record_status compares these numbers, so a new rank has to be
    // inserted by its importance.
    RANK_FIXED,
    RANK_FROZEN,
    RANK_OVER_DEFINED,
    RANK_NON_ALGEBRAIC,
    RANK_NOT_CONSISTENT,
    RANK_NOT_CHANGED,
    RANK_SOLVED,
    RANK_UNKNOWN,
};

status_rank rank_of(g_status_code status) {
    switch (status) {
    case G_FIXED:
        return RANK_FIXED;
    case G_FROZEN:
        return RANK_FROZEN;
    case G_OVER_DEFINED:
        return RANK_OVER_DEFINED;
    case G_NON_ALGEBRAIC:
        return RANK_NON_ALGEBRAIC;
    case G_NOT_CONSISTENT:
    // The inconsistent codes share one rank, which lets record_status replace one by another and
    // so keep the latest detail.
    case G_NOT_CONSISTENT_DIMENSIONS:
    case G_NOT_CONSISTENT_OTHER:
    case G_NOT_CONSISTENT_UNKNOWN:
        return RANK_NOT_CONSISTENT;
    case G_NOT_CHANGED:
        return RANK_NOT_CHANGED;
    // These two tie, so of the pair the one recorded first stays.
    case G_WELL_DEFINED:
    case G_UNDER_DEFINED:
        return RANK_SOLVED;
    default:
        return RANK_UNKNOWN;
    }
}

/// What is known about a node before any solving.
g_status_code status_before_solving(const g_node &geometry) {
    if (geometry.is_plainly_fixed())
        return G_FIXED;
    return geometry.is_plainly_frozen() ? G_FROZEN : G_UNKNOWN;
}

void forget_result(g_node &geometry) {
    geometry.public_status = status_before_solving(geometry);
    // Reads the public status set just before. A held node has nothing to classify and gets 0.
    geometry.underdefined_word = geometry.public_status == G_UNKNOWN ? NOT_CLASSIFIED : 0;
    // Like geometry, what a solve without classification places counts as under-defined.
    for (p_node *parameter : geometry.p_nodes)
        parameter->status = UNDER_DEF;
}

bool is_known_to_application(g_node &geometry) {
    // Of an identity group only the representative is known, so a change is announced once and not
    // for each member.
    return !geometry.is_temporary() && geometry.representative() == &geometry;
}

void toggle_and_report(g_node &geometry, fix_state_code held) {
    // The old values are taken before the state changes, since the notifications below need both
    // sides.
    const g_status_code old_status = geometry.g_status();
    const int old_word = geometry.underdefined_word;
    // Asking for the state the node already has releases it, unless it is auxiliary. A fixed node
    // toggled to fixed becomes free and UNKNOWN, which is announced as G_FIXED to G_UNKNOWN; a
    // frozen one goes straight to fixed.
    if (geometry.fix_state == held && !geometry.is_auxiliary_node()) {
        geometry.fix_state = FIX_FREE;
        geometry.status = UNKNOWN;
    } else {
        geometry.fix_state = held;
    }
    // The reported version moves along, so that a later report against it starts from what is
    // announced here.
    geometry.public_status = geometry.reported_public_status = geometry.g_status();
    geometry.underdefined_word = geometry.reported_underdefined_word = 0;
    notify_g_status(old_status, geometry.public_status, *geometry.shape);
    notify_underdefined_status(old_word, 0, *geometry.shape);
}

/// A direction is taken from positions, which round by their distance from the origin, over the size of the
/// drawing; approximate ones may be off by the resolution. Stays far below the turn by which the trial stage
/// nudges.
double angular_noise(bool approximate) {
    constexpr double magnification = 1000.0;
    constexpr double most = 1e-7;
    // A drawing no larger than the resolution gives no usable size to divide by. The 0 leaves the
    // caller with the plain angular resolution.
    const bounding_box &drawn = current_mode_record().box;
    if (!drawn.count_above_one() || drawn.largest_side() <= linear_resolution())
        return 0.0;
    const double rounding = magnification * epsilon * drawn.centre().length();
    // With the centre 100 sides away from the origin, exact positions give 1000 * epsilon * 100.
    // For approximate ones a resolution of 1e-8 sides gives at least 1e-8, and one of 1e-6 sides
    // is cut to 1e-7.
    return std::min(std::max(rounding, approximate ? linear_resolution() : 0.0) / drawn.largest_side(), most);
}

} // namespace

// ---- Fix state ----

fix_state_code g_node::effective_fix_state() const {
    // A node's own fixing wins. In a fixed set a free member counts as fixed but a frozen one as
    // frozen, and in a free set a frozen member counts as free.
    const g_node *set = containing_set();
    if (!set || fix_state == FIX_FIXED)
        return fix_state;
    if (fix_state == FIX_FROZEN)
        return set->fix_state == FIX_FREE ? FIX_FREE : FIX_FROZEN;
    return set->fix_state;
}

bool g_node::pair_not_both_held(const g_node &other) const { return triple_not_all_held(other, other); }

bool g_node::triple_not_all_held(const g_node &second, const g_node &third) const {
    // Three plainly fixed nodes answer true in spite of all being held. False is left for nodes
    // that are all held with at least one of them not plainly fixed.
    if (is_plainly_fixed() && second.is_plainly_fixed() && third.is_plainly_fixed())
        return true;
    return !is_held() || !second.is_held() || !third.is_held();
}

void g_node::toggle_fixed() {
    // A node the application does not know changes its fix state silently and keeps its status.
    // Freezing such a node does nothing at all.
    if (is_known_to_application(*this))
        toggle_and_report(*this, FIX_FIXED);
    else
        fix_state = fix_state == FIX_FIXED ? FIX_FREE : FIX_FIXED;
}

void g_node::toggle_frozen() {
    if (is_known_to_application(*this))
        toggle_and_report(*this, FIX_FROZEN);
}

// ---- Freedoms ----

freedom_counts g_node::freedoms_of() const {
    if (is_plainly_fixed_or_frozen())
        return {.held = kind_rigid_freedoms(kind())};
    return {.free = freedoms};
}

int g_node::radius_freedoms() const { return radius_links.active(); }

// Equal-radius links add one together, however many there are: two active radius links and three
// equal-radius links give 3.
int g_node::radius_freedoms_taken() const {
    for (const link_end *end : links.enabled())
        if (end->type() == GRX_EQUAL_RADIUS)
            return radius_freedoms() + 1;
    return radius_freedoms();
}

// Equal-radius links count here through their connection's own freedoms_taken, so the sum starts
// from radius_freedoms and not from radius_freedoms_taken.
int g_node::freedoms_taken_by_links() const {
    int taken = radius_freedoms();
    for (const link_end *end : links.enabled())
        if (const d_node *connection = end->dimension(); !connection->is_out_of_play())
            taken += connection->freedoms_taken;
    return taken;
}

bool g_node::is_free_circle() const {
    return is_circle_kind() && freedoms == kind_freedoms(GRX_CIRCLE) && radius_freedoms() == 0 &&
           radius_freedoms_taken() == 0;
}

bool g_node::is_point_like() const {
    if (!is_circle_kind())
        return is_point();
    // A circle passes for a point when it is held, or when free_after_radius no longer gives the
    // full count of a circle.
    return is_plainly_fixed_or_frozen() || free_after_radius() != kind_freedoms(GRX_CIRCLE);
}

bool g_node::is_near_circular_ellipse() const {
    constexpr double least_ratio = 0.9;
    if (kind() != GRX_ELLIPSE)
        return false;
    const double major_radius = shape->ellipse_major_radius();
    const double minor_radius = shape->ellipse_minor_radius();
    // Tested both ways, so it does not matter which radius is larger. Radii 9.5 and 10 pass, as 9
    // < 9.5 and 8.55 < 10; radii 8 and 10 fail, as 9 is not below 8. Products also spare a
    // division by a zero radius.
    return least_ratio * minor_radius < major_radius && least_ratio * major_radius < minor_radius;
}

bool g_node::all_links_take_no_freedoms() const {
    // A node without enabled links answers true.
    for (const link_end *end : links.enabled())
        if (!end->dimension()->is_out_of_play())
            return false;
    return true;
}

bool g_node::has_no_radius_links() const { return radius_links.active() == 0; }

// ---- Internal status ----

void g_node::set_status(node_status new_status) { set_solve_state(*this, new_status); }

bool g_node::lower_status(node_status ceiling) {
    // Relies on the numeric order of node_status. The status is never raised, and the answer tells
    // whether it changed.
    if (status <= ceiling)
        return false;
    set_solve_state(*this, ceiling);
    return true;
}

void g_node::mark_not_changed(bool move_back) {
    if (move_back && !is_held())
        reset_current_transform(true);
    lower_status(NOT_CHANGED);
    // Disabled radius links are capped too, unlike in the freedom counts, which look at active
    // ones.
    for (const link_end *end : radius_links.all())
        end->connection()->cap_state(NOT_CHANGED);
}

void g_node::set_resolved(node_list &list) {
    set_resolved_simple();
    orientation = PLACED_BY_GROUP;
    // A curve hands its result on to the rigid body of its source node, but not while it depends
    // on something itself.
    if (is_parametric_or_spline() && !curve_has_dependence())
        propagate_to_rigid_body(*source_node(), list);
}

void g_node::set_resolved_simple() {
    status = RESOLVED;
    set_members_status(RESOLVED);
}

// Counts failures as settled too, whereas status_is_done wants a final classification, an
// unchanged node or a fixed one.
bool g_node::is_settled() const {
    return is_plainly_fixed() || status == UNRESOLVED || status == NOT_RESOLVABLE || status == OVER_DEF ||
           status_is_resolved(status);
}

bool g_node::status_is_done() const {
    return status == NOT_CHANGED || status == WELL_DEF || status == UNDER_DEF || is_plainly_fixed();
}

void g_node::classify_definition(bool loosely) {
    if (is_auxiliary_node())
        return;
    // Two constructions of one place differ by rounding only, which lines at a small angle magnify, and
    // double roots more. Only what an iteration has approximated differs by the resolutions.
    constexpr double magnification = 1000.0;
    // The cap keeps magnified rounding from exceeding the resolution, and the linear tolerance is
    // never below the angular one.
    double angular = std::min(magnification * epsilon, angular_resolution());
    double linear = std::max(magnification * zero_tolerance(), angular);
    // The smallest word over all modes decides, so one approximate mode is enough if no other is
    // lower.
    const bool inexact = std::ranges::min(mode_words) == LEVEL_APPROXIMATE;
    if (loosely || inexact) {
        // The full linear resolution needs both conditions; one alone widens the tolerance by
        // magnified rounding only.
        const bool approximate = loosely && inexact;
        // Magnified rounding stays far below a coarse resolution, whereas the share of a nudge that falls
        // along a freedom often does not reach it.
        constexpr double most_magnification = 1e5;
        // With a zero tolerance of 1e-11, a resolution of 1e-4 gives 1e-6, while a resolution of
        // 1e-8 caps it at 1e-8.
        const double rounding = std::min(most_magnification * zero_tolerance(), linear_resolution());
        linear = std::max(linear, approximate ? linear_resolution() : rounding);
        // Replaces the earlier value without a comparison, which cannot tighten it because that
        // value was capped at the same resolution.
        angular = std::max(angular_resolution(), angular_noise(approximate));
    }
    // The mask serves twice: zero means well defined, and the word itself is what report_status
    // passes to the application.
    underdefined_word = static_cast<int>(change_mask(*shape, linear, angular));
    set_solve_state(*this, underdefined_word == 0 ? WELL_DEF : UNDER_DEF);
}

// ---- Public status ----

g_status_code g_node::g_status() const {
    // The node's own hold hides whatever the solver found; the state of a containing set is not
    // asked.
    if (fix_state != FIX_FREE)
        return fix_state == FIX_FIXED ? G_FIXED : G_FROZEN;
    switch (status) {
    case NON_ALGEBRAIC:
        return G_NON_ALGEBRAIC;
    // A node that was never resolved reads as over-defined, and one resolved but not yet
    // classified reads as well defined.
    case UNRESOLVED:
    case NOT_RESOLVABLE:
    case OVER_DEF:
        return G_OVER_DEFINED;
    case NOT_CONSISTENT_DIMENSIONS:
        return G_NOT_CONSISTENT_DIMENSIONS;
    case NOT_CONSISTENT_OTHER:
        return G_NOT_CONSISTENT_OTHER;
    case NOT_CONSISTENT_UNKNOWN:
        return G_NOT_CONSISTENT_UNKNOWN;
    case NOT_CHANGED:
        return G_NOT_CHANGED;
    case RESOLVED:
    case WELL_DEF:
        return G_WELL_DEFINED;
    case UNDER_DEF:
        return G_UNDER_DEFINED;
    default:
        return G_UNKNOWN;
    }
}

void g_node::record_status(g_status_code new_status) {
    // For a held node the status passed in is ignored.
    if (is_plainly_fixed_or_frozen())
        new_status = status_before_solving(*this);
    const status_rank rank = rank_of(new_status);
    const status_rank recorded = rank_of(public_status);
    // After G_WELL_DEFINED, G_NOT_CONSISTENT takes over, then G_NOT_CONSISTENT_OTHER replaces it
    // on equal rank, and a later G_NOT_CHANGED is ignored.
    if (rank < recorded || (rank == recorded && rank == RANK_NOT_CONSISTENT))
        public_status = new_status;
}

void g_node::report_status(bool against_saved) {
    if (!is_known_to_application(*this))
        return;
    // Only notifies: neither older version is updated, so a second call passes on the same pair.
    notify_g_status(against_saved ? saved_public_status : reported_public_status, public_status, *shape);
    notify_underdefined_status(against_saved ? saved_underdefined_word : reported_underdefined_word,
                               underdefined_word, *shape);
    for (const p_node *parameter : p_nodes)
        parameter->report_status(against_saved);
}

void g_node::reset_public_status(changed_mode change) {
    public_status = saved_public_status = reported_public_status = status_before_solving(*this);
    change_mode = change;
}

bool g_node::has_no_public_status() const {
    return public_status == G_UNKNOWN && saved_public_status == G_UNKNOWN &&
           reported_public_status == G_UNKNOWN;
}

void g_node::reset_change_mode(bool keep_until_evaluate) {
    // With the flag set, only CHANGED_UNTIL_RE_EVALUATE is cleared and other modes survive.
    if (!keep_until_evaluate || change_mode == CHANGED_UNTIL_RE_EVALUATE)
        change_mode = UNCHANGED;
}

void g_node::save_state() {
    saved_status = status;
    saved_public_status = public_status;
    saved_underdefined_word = underdefined_word;
    for (p_node *parameter : p_nodes)
        parameter->save_state();
}

// An exchange and not a restore, so a second call brings the first state back.
void g_node::swap_saved_state() {
    std::swap(status, saved_status);
    std::swap(public_status, saved_public_status);
    std::swap(underdefined_word, saved_underdefined_word);
    for (p_node *parameter : p_nodes)
        parameter->swap_saved_state();
}

void g_node::swap_reported_state() {
    std::swap(status, reported_status);
    std::swap(public_status, reported_public_status);
    std::swap(underdefined_word, reported_underdefined_word);
    for (p_node *parameter : p_nodes)
        parameter->swap_reported_state();
}

// ---- Resets ----

void g_node::reset_solution() {
    if (!is_auxiliary_node()) {
        // In drawn mode the current transform is left as it is.
        if (current_evaluation_mode() != MODE_DRAWN)
            shape->reset_current_transform(false);
        shape->free_saved_transforms();
        shape->reset_evaluation_cache();
    }
    if (earlier_places)
        earlier_places->begin_plan();

    // The last result becomes what the application knows.
    saved_status = reported_status = status;
    saved_public_status = reported_public_status = public_status;
    saved_underdefined_word = reported_underdefined_word = underdefined_word;
    for (p_node *parameter : p_nodes)
        parameter->reset_solution();
    // Has to follow the copies above, because it overwrites the public status, the underdefined
    // word and the status of the parameters.
    forget_result(*this);

    status = UNRESOLVED;
    state_flags = 0;
    mode_words.fill(LEVEL_EXACT);
    local_code = LOCAL_NONE;
    orientation = 0;
    placement_stamp = -1;
    measure = 0.0;
    group = nullptr;
    cluster_record = nullptr;
    shape_hook.reset();

    drag.reset();
    drag_distance = 0.0;
    drag_level = NO_DRAG_LEVEL;

    count_held();
}

// Adds to counters shared by the whole solve, so a second call for a node would count it twice. A
// node adds to the fixed or the frozen count, not to both.
void g_node::count_held() {
    solving_context &census = current_solving_context();
    census.count_geometry_kind(kind());
    if (is_plainly_fixed())
        ++census.fixed_count;
    else if (is_plainly_frozen())
        ++census.frozen_count;
}

void g_node::reset_report_state() {
    if (shape_hook)
        shape_hook->apply(*shape);
    forget_result(*this);
    state_flags &= ~unsigned{G_DIAGNOSE};
}

void g_node::reset_for_evaluation(solve_stage stage) {
    forget_result(*this);
    // The second stage reads what the first has marked.
    if (stage == STAGE_FIRST)
        state_flags &= ~unsigned{G_DIAGNOSE};
    clear_busy();
    if (shape_hook) {
        // The drawn mode holds for the hook only and ends with this block, before the transforms
        // are committed below.
        const evaluation_mode_scope scope(MODE_DRAWN);
        shape_hook->apply(*shape);
    }
    reset_saved_transforms_and_level(stage);
}

} // namespace sketch_solver
