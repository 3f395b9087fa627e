/*
 * Keeps the state that constraint nodes share while the engine solves: an internal state, a public
 * status derived from it, and two older copies of both. An evaluation starts in
 * `begin_evaluation`, which copies the pair and then resets it; merging afterwards lets the public
 * status only stay as bad or get worse, and reports compare it with one of the copies. Undo swaps
 * the live pair with a copy. Values and messages to the application go through `access`, which a
 * derived constructor must set before these methods run.
 */
#include "engine/graph/connector.h"

#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/variables/v_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/planning/refiling.h"

#include <utility>

namespace sketch_solver {

// Several internal states share one public status. A connection still UNRESOLVED counts as
// over-defined, while REDUNDANT and PRUNED count as solved, because what they demand is met by
// others.
d_status_code d_status_of(node_status state) {
    switch (state) {
    case NON_ALGEBRAIC:
        return D_NON_ALGEBRAIC;
    case UNRESOLVED:
    case NOT_RESOLVABLE:
    case OVER_DEF:
        return D_OVER_DEFINED;
    case BETWEEN_FIXED:
        return D_BETWEEN_FIXED;
    case BETWEEN_SET_MEMBERS:
        return D_BETWEEN_SET_MEMBERS;
    case NOT_CONSISTENT_DIMENSIONS:
        return D_NOT_CONSISTENT_DIMENSIONS;
    case NOT_CONSISTENT_OTHER:
        return D_NOT_CONSISTENT_OTHER;
    case NOT_CONSISTENT_UNKNOWN:
        return D_NOT_CONSISTENT_UNKNOWN;
    case NOT_CHANGED:
        return D_NOT_SOLVED;
    case RESOLVED:
    case WELL_DEF:
    case UNDER_DEF:
    case PRUNED:
    case REDUNDANT:
        return D_SOLVED;
    default:
        return D_UNKNOWN;
    }
}

int d_status_severity(d_status_code status) {
    switch (status) {
    case D_BETWEEN_FIXED:
    case D_BETWEEN_SET_MEMBERS:
        return 0;
    case D_OVER_DEFINED:
        return 1;
    case D_NON_ALGEBRAIC:
        return 2;
    case D_NOT_CONSISTENT_DIMENSIONS:
    case D_NOT_CONSISTENT_OTHER:
    case D_NOT_CONSISTENT_UNKNOWN:
        return 3;
    case D_NOT_CONSISTENT:
        return 4;
    case D_NOT_SOLVED:
        return 5;
    case D_NOT_CHANGED:
        return 6;
    case D_SOLVED:
        return 7;
    default:
        return 8;
    }
}

// The strict comparison lets `second` win a tie. D_NOT_CONSISTENT_DIMENSIONS and
// D_NOT_CONSISTENT_OTHER both rank 3, so `merge_d_status`, which passes the new status second,
// ends with the newer of the two.
d_status_code more_severe_d_status(d_status_code first, d_status_code second) {
    return d_status_severity(first) < d_status_severity(second) ? first : second;
}

connector::connector(node_list *owner, dimension_type_code dimension_type)
    : node(owner), type(dimension_type) {
    // A connector made on no list takes no serial here. `d_node` relies on this: it passes null
    // and draws its number itself once it has joined its list.
    if (graph_contents *graph = owner_node())
        serial = graph->next_connection_serial();
}

connector::~connector() = default;

bool connector::is_on_trial() const { return access && access->record; }

bool connector::is_angular_d_node() const {
    const d_node *dimension = as_d_node();
    return dimension && dimension->is_angular_type();
}

graph_contents *connector::owner_node() const {
    return is_linked() ? static_cast<graph_contents *>(owner()->holder()) : nullptr;
}

// Compares enumerators by their order, so reordering `node_status` changes what this lowers.
void connector::cap_state(node_status limit) {
    if (state > limit)
        set_state(limit);
}

d_status_code connector::merge_d_status(d_status_code status) {
    public_status = more_severe_d_status(public_status, status);
    return public_status;
}

void connector::report_d_status(bool against_saved) {
    report_status(against_saved ? saved_public_status : older_public_status, public_status);
}

void connector::report_status(d_status_code old_status, d_status_code new_status) const {
    access->report_status(old_status, new_status);
}

void connector::keep_state() {
    saved_state = state;
    saved_public_status = public_status;
    access->keep();
}

// Swapping instead of copying makes the step reversible: a second call brings back what the first
// one replaced.
void connector::restore_saved() {
    std::swap(state, saved_state);
    std::swap(public_status, saved_public_status);
}

void connector::restore_older_state() {
    std::swap(state, older_state);
    std::swap(public_status, older_public_status);
}

void connector::clear_failure() {
    // The inconsistent states are tested as a range, so an enumerator inserted between
    // NOT_CONSISTENT_DIMENSIONS and NOT_CHANGED would be treated as a failure too.
    if (state == OVER_DEF || (state >= NOT_CONSISTENT_DIMENSIONS && state <= NOT_CHANGED))
        set_state(RESOLVED);
    public_status = D_UNKNOWN;
}

bool connector::statuses_clear() const {
    return public_status == D_UNKNOWN && saved_public_status == D_UNKNOWN && older_public_status == D_UNKNOWN;
}

void connector::mark_changed(changed_mode mode) {
    change_mode = mode;
    // The application may ask for the status from inside its callback, so that comes last.
    const d_status_code old_status = public_status;
    // The copies are cleared as well; otherwise a later swap could bring back a status that
    // belonged to the former value.
    public_status = saved_public_status = older_public_status = D_UNKNOWN;
    report_status(old_status, D_UNKNOWN);
    if (v_node *variable = variable_of(*this))
        variable->mark_changed(mode);
}

void connector::expire_change(bool re_evaluation_only) {
    if (!re_evaluation_only || change_mode == CHANGED_UNTIL_RE_EVALUATE)
        change_mode = UNCHANGED;
}

void connector::update_value_access(bool with_direction) { access->refresh(with_direction); }

void connector::set_value(double value) { access->set_value(value); }

double connector::stated_value() const { return access->value(); }

void connector::erase_variable() {
    // A variable whose link reports another connection, or none, is left alone.
    if (!value_end || value_end->connection() != this)
        return;
    // Nobody needs to hear that the status of what is being erased has gone.
    public_status = D_UNKNOWN;
    value_node_object()->erase();
}

g_node *connector::value_node_object() const { return value_end ? value_end->owner_node() : nullptr; }

placement_level connector::solve_level() const {
    if (!value_end || value_end->is_enabled())
        return LEVEL_EXACT;
    return level_min(LEVEL_EXACT, value_node_object()->mode_word());
}

// Internal connections pass unseen. For the others, a status between fixed geometry is accepted
// only if the ends really cannot move, and D_UNKNOWN is refused.
bool connector::result_acceptable(bool check) const {
    if (is_internal())
        return true;
    switch (public_status) {
    case D_BETWEEN_FIXED:
    case D_BETWEEN_SET_MEMBERS:
        return ends_cannot_move();
    case D_SOLVED:
        return !check || check_satisfied();
    default:
        return false;
    }
}

void connector::begin_evaluation() {
    // The copies must be taken before the resets below, or undo would restore UNRESOLVED and
    // D_UNKNOWN.
    saved_state = older_state = state;
    saved_public_status = older_public_status = public_status;
    public_status = D_UNKNOWN;
    state = UNRESOLVED;
    access->init_flags();
    cluster_record_ = nullptr;
    needs_numeric_solving = false;
}

// Only clears the pointer; the link end itself is not destroyed here.
bool connector::drop_value_link(const link_end *end) {
    if (value_end != end)
        return false;
    value_end = nullptr;
    return true;
}

void connector::refile_value_node(node_list &waiting) {
    g_node *variable = value_node_object();
    // A variable that is already RESOLVED needs no further solving, so it stays where it is.
    if (variable && variable->status != RESOLVED)
        refile_node(variable, waiting);
}

} // namespace sketch_solver
