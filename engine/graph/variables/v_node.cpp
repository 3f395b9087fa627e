// A variable's tie to its dimension, its value, and its statuses.

#include "engine/graph/variables/v_node.h"

#include "engine/base/angles.h"
#include "engine/base/bounding_box.h"
#include "engine/base/callback_dispatch.h"
#include "engine/graph/d_node.h"
#include "engine/graph/spreading_functors.h"
#include "engine/graph/variables/e_node.h"

#include <cassert>
#include <cmath>

namespace sketch_solver {

v_node::v_node(void *application, node_list &owner)
    : g_node(std::make_unique<solve_scalar>(application, false), owner) {
    freedoms = 1;
    scalar().free = true;
    read_start_value();
}

// The link end is shared: it stands on this variable's `term_links` and is the `value_end` of the
// dimension. It must be set before the start value is read, since that looks at `dimension()` to
// choose between measuring and asking the application. For a tied variable that reading leaves
// `known_value_` alone, so it is filled afterwards.
v_node::v_node(void *application, node_list &owner, connector &tied)
    : g_node(std::make_unique<solve_scalar>(application, false), owner) {
    assert(!tied.value_end);
    freedoms = 1;
    tied.value_end = dimension_link_ = new link_end(&tied, term_links);
    tied.access->read_variable(&scalar());
    read_start_value();
    known_value_.replace(scalar().value(false));
}

// There is no application object to read from, so the base and `known_value_` are both given the
// start directly.
v_node::v_node(double start, node_list &owner)
    : g_node(std::make_unique<solve_scalar>(nullptr, true), owner), known_value_(start) {
    freedoms = 1;
    scalar().set_base(start);
    reset_solution();
}

void v_node::remove() {
    // The dimension is fetched first, because `dimension()` is null once the link is cleared. The
    // tie is undone on both sides before the node itself goes.
    if (connector *tied = dimension()) {
        tied->drop_value_link(dimension_link_);
        tied->access->read_variable(nullptr);
        std::exchange(dimension_link_, nullptr)->remove();
        tied->mark_changed(CHANGED_UNTIL_RE_EVALUATE);
    }
    g_node::remove();
}

void v_node::notify_erased() { frustum::erased_node(GRX_V_NODE, this, application_geometry()); }

v_node *variable_of(const connector &connection) {
    return static_cast<v_node *>(connection.value_node_object());
}

// Only a distance or angle can have a representative; a radius is returned as it is, and a free
// variable gives null.
connector *v_node::acting_dimension() const {
    connector *tied = dimension();
    return tied && tied->is_d_node() ? tied->as_d_node()->representative() : tied;
}

bool v_node::has_direction() const { return dimension() && dimension()->is_angular_d_node(); }

bool v_node::is_dimension_variable() const {
    return dimension() && dimension()->is_d_node() && !has_direction();
}

int v_node::compare_shapes(const g_node &other) const {
    // Equal values give 1, so the result is never 0. A variable of 3 compared with one of 5 gives
    // 1, and the other way round -1.
    return !other.is_variable() || static_cast<const v_node &>(other).value() >= value() ? 1 : -1;
}

// ---- The value ----

bool v_node::current_is_identity() const {
    // Only lengths have the wider tolerance; angles and free variables are held to `epsilon`.
    return std::abs(scalar().current_delta()) <=
           (dimension() && !has_direction() ? zero_tolerance() : epsilon);
}

void v_node::reset_saved_transforms_and_level(solve_stage stage) {
    scalar().commit_deltas(stage == STAGE_FIRST);
    set_mode_word(LEVEL_EXACT);
}

void v_node::add_to_bounding_box(bounding_box &box) const {
    // A free variable may be an area, or anything else that is no length.
    const double extent = std::min(std::abs(value()), model_size());
    // A value of -3 gives the square from (-3, -3) to (3, 3), unless the model is smaller than
    // that.
    box.extend(vector2{extent, extent});
    box.extend(vector2{-extent, -extent});
}

void v_node::forget_solution() {
    scalar().set_base(known_value_.now());
    known_value_.forget_earlier();
}

void v_node::invert_current_transform() {
    scalar().invert_delta();
    // The undo comes before `now()` is read, so the value ends on the recorded number itself and
    // not on what the inverted delta yields.
    known_value_.undo(hand_over::undo_to_initial);
    set_value(known_value_.now());
}

void v_node::exchange_transforms() {
    scalar().exchange_deltas();
    known_value_.undo(hand_over::undo_to_previous);
    set_value(known_value_.now());
}

void v_node::refresh_identity_group(hand_over occasion) {
    // In an undo `known_value_` has already been stepped back, and recording the value again would
    // add a new entry to it. The application is told only if the value has moved.
    if (!is_undo(occasion))
        known_value_.tell(occasion, value());
    if (!current_is_identity())
        scalar().tell_application(known_value_.now());
}

// ---- Statuses ----

void v_node::mark_changed(changed_mode mode) {
    // Kept before the reset, which overwrites it, so that the report can compare old and new.
    const g_status_code known = public_status;
    reset_public_status(mode);
    scalar().report_status(known, public_status);
    // The equations are marked even through disabled terms, but the variable's own dimension is
    // passed over.
    for (const link_end *end : term_links.all())
        if (end != dimension_link_)
            end->connection()->mark_changed(mode);
}

void v_node::mark_not_changed(bool move_back) {
    g_node::mark_not_changed(move_back);
    if (connector *tied = dimension())
        tied->cap_state(NOT_CHANGED);
}

node_status v_node::mark_not_consistent(bool /*blame_dimensions*/, node_status failure) {
    if (failure == UNKNOWN)
        failure = NOT_CONSISTENT_DIMENSIONS;
    lower_status(failure);
    // A dimension whose link is disabled keeps its state.
    if (dimension_link_ && dimension_link_->is_enabled())
        dimension()->cap_state(failure);
    return failure;
}

void v_node::spread_status_to_links(node_status failure) {
    value_functor walker(failure);
    visit(walker);
}

void v_node::classify_definition(bool /*loosely*/) {
    // A value has mostly come through several equations, each of which magnifies the rounding.
    constexpr double most_magnification = 1e7;
    // The scope lasts only for the one reading, so the caller's evaluation mode is back before the
    // next.
    const auto value_in = [this](evaluation_mode mode) {
        const evaluation_mode_scope scope(mode);
        return value();
    };
    const double final_value = value_in(MODE_RESULT);
    double difference = final_value - value_in(MODE_TRIAL);
    // Angles that differ by whole turns are the same: a difference of one turn and 0.001 counts as
    // 0.001.
    if (has_direction())
        difference = std::remainder(difference, full_turn);
    const double rounding = has_direction() ? epsilon : zero_tolerance();
    // With a rounding and an `epsilon` of 1e-16 and a resolution of 1e-8, the first part is 1e-9.
    // The relative part takes over for values beyond 1e4, where rounding grows with the number.
    // The resolution limits only the first part.
    const double tolerance = std::max(std::min(most_magnification * rounding, linear_resolution()),
                                      1000.0 * epsilon * std::abs(final_value));
    set_solve_state(*this, std::abs(difference) <= tolerance ? WELL_DEF : UNDER_DEF);
}

void v_node::report_status(bool against_saved) {
    // The caller chooses the baseline: the saved status or the one last reported.
    scalar().report_status(against_saved ? saved_public_status : reported_public_status, public_status);
}

} // namespace sketch_solver
