/*
 * Finishes groups of geometry that the plan treats as single nodes. A group with one distance or
 * radius is scaled: the status reached by its start geometry is read, a factor is formed from
 * required and measured value, and a walk from the start node applies it. A numeric cluster is
 * iterated instead, and the outcome decides its status, whether a scan needs another step, and
 * whether a trial and a final solution are compared. A cluster with dependent dimensions hands its
 * members over on construction and later just updates its marks.
 */
#include "engine/nodes/groups/group_node.h"

#include "engine/base/cyclic_counter.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/r_node.h"
#include "engine/graph/spreading_functors.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/cluster_continuation.h"
#include "engine/numeric/iteration/least_change.h"
#include "engine/placement/drivers/side_recording.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/geometry/geometry_changes.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

// Relies on the order of the enumeration: a status inserted between the two bounds counts as a
// failure here.
bool is_failure(node_status status) { return status >= NOT_CONSISTENT_DIMENSIONS && status <= NOT_CHANGED; }

/// In a loose cluster a motion dies out on its way. What a scan has hardly moved may still creep in a long
/// drag, and what is built on it must then follow.
bool may_hide_a_motion(const numeric_cluster &cluster) {
    // With as many rows as unknowns nothing is loose and the answer is false. Otherwise, as with 5
    // rows for 6 unknowns, a single member that moved by less than the resolution is enough.
    return cluster.rows < cluster.unknowns &&
           std::ranges::any_of(cluster.members, [](const member_record &record) {
               if (const v_node *variable = record.node->as_v_node())
                   return std::abs(variable->scalar().current_delta()) < linear_resolution();
               const solve_geometry &shape = *record.node->shape;
               return record.node->has_position_kind() &&
                      (shape.position() - shape.raw_position()).length() < linear_resolution();
           });
}

/// The radii that no constraint of the cluster has acted on, as that of a dimensioned hole in a row. Another
/// node solves them.
unsigned sizes_left_alone(const member_record &record) {
    // The component is tested for existence first, because a member without that role has no entry
    // in `fixed` to look up.
    const auto is_inactive = [&record](int component) {
        return record.has_component(component) && record.fixed[component] == component_fix::inactive;
    };
    // The one size component stands for both the radius and the major radius flag; the minor
    // radius has a component of its own.
    unsigned sizes = 0;
    if (is_inactive(record.roles.size))
        sizes |= GRX_RADIUS_UNDERDEFINED | GRX_MAJOR_RADIUS_UNDERDEFINED;
    if (is_inactive(record.roles.minor_radius))
        sizes |= GRX_MINOR_RADIUS_UNDERDEFINED;
    return sizes;
}

} // namespace

// ---- Groups that are scaled ----

group_node::group_node(g_node &start, node_list &owner)
    : g_node(nullptr, owner, GRX_AUXILIARY), start_node(&start) {
    group_assign_functor walker(*this);
    start.visit(walker);
    status = RESOLVED;
}

// True also covers the cases with nothing to scale: a group no longer RESOLVED, and members that
// failed or are NON_ALGEBRAIC. False is left for members that were not placed and for a scale that
// cannot be formed or is out of range.
bool group_node::finish_solution(const finish_options &options) {
    if (status != RESOLVED) {
        mark_under_defined();
        return true;
    }
    // Read before mark_under_defined enables the links and notifies the connections, so the
    // decision below rests on what the members had reached by themselves.
    const node_status members = start_status(options.report);
    mark_under_defined();

    if (members == NON_ALGEBRAIC) {
        if (connector *anchor = scale_anchor_connection(); anchor && options.report)
            anchor->set_state(NON_ALGEBRAIC);
        return true;
    }
    if (is_failure(members)) {
        if (options.report)
            mark_not_changed(true);
        return true;
    }
    // Members that are still RESOLVED could not be placed.
    return members != RESOLVED && scale_members(options.refresh);
}

// Zero, negative and tiny factors fail the lower bound, and huge ones the upper. The condition is
// written as a negated range so that a NaN, for which both comparisons are false, is turned down
// as well.
bool group_node::scale_members(bool refresh) {
    const std::optional<scaling_about_point> scaling = compute_scale();
    if (!scaling || !(scaling->factor >= angular_resolution() && scaling->factor <= model_size()))
        return false;
    // The size is already right, so the members are neither walked nor marked as dependent on the
    // scale.
    if (std::abs(scaling->factor - 1.0) < epsilon)
        return true;

    if (refresh)
        mark_scale_dependent();
    scale_functor walker(*scaling, scale_anchor_connection());
    start_node->visit(walker);
    return true;
}

void group_node::mark_under_defined() {
    enable_links();
    notify_connections();
    g_node::mark_under_defined();
}

// A group without a dimension of its own has no factor, which makes scale_members answer false.
std::optional<scaling_about_point> group_node::compute_scale() const { return std::nullopt; }

node_status group_node::start_status(bool) { return start_node->status; }

// ---- Scaled to a distance ----

connection_group_node::connection_group_node(node_list &owner, d_node &distance, g_node &start)
    : group_node(start, owner), connection(&distance) {
    record_connection_side(*distance.first_end);
}

// For ends at (0, 0) and (40, 0) and a required 60, the factor is 60 / 40 = 1.5 about the midpoint
// (20, 0), which puts the ends at (-10, 0) and (50, 0). A length near zero on either side gives no
// usable ratio. Opposite signs, as -40 measured and 60 required, would need a negative factor and
// are refused too.
std::optional<scaling_about_point> connection_group_node::compute_scale() const {
    const std::optional<double> measured = connection->current_value();
    const double required = connection->value();
    if (!measured || std::abs(*measured) < linear_resolution() || std::abs(required) < linear_resolution() ||
        required * *measured < 0.0)
        return std::nullopt;
    const vector2 first = connection->first_end_node()->shape->position();
    const vector2 second = connection->second_end_node()->shape->position();
    return scaling_about_point{required / *measured, interpolate(first, second, 0.5)};
}

// Smaller statuses are the worse ones, so the minimum speaks for both ends. If one end has failed,
// NOT_CHANGED is passed on to the connection and to both ends; any other status below RESOLVED is
// passed on as it is. The value returned is the one found before this lowering, so the caller
// still sees the real failure.
node_status connection_group_node::start_status(bool report) {
    g_node &first = *connection->first_end_node();
    g_node &second = *connection->second_end_node();
    const node_status worse = std::min(first.status, second.status);
    if (report && worse < RESOLVED) {
        const node_status passed_on = is_failure(worse) ? NOT_CHANGED : worse;
        if (passed_on == NOT_CHANGED)
            connection->set_state(NOT_CHANGED);
        // Only lowered: the end that failed has to keep its diagnosis.
        first.lower_status(passed_on);
        second.lower_status(passed_on);
    }
    return worse;
}

connector *connection_group_node::scale_anchor_connection() const { return connection; }

void connection_group_node::mark_not_changed(bool move_back) {
    connection->cap_state(NOT_CHANGED);
    group_node::mark_not_changed(move_back);
}

// One walk with two starting points, so that the part of the group at the second end is covered
// along with that at the first.
void connection_group_node::walk_not_changed(const not_changed_options &options) {
    not_changed_options from_both_ends = options;
    from_both_ends.second_start = connection->second_end_node();
    connection->first_end_node()->walk_not_changed(from_both_ends);
}

void connection_group_node::walk_clear_mask(const visit_mark &mask) {
    mask_clear_functor walker(mask);
    connection->visit_ends(walker);
}

void connection_group_node::spread_status_to_links(node_status failure) {
    connection->cap_state(failure);
    connection->first_end_node()->status_pair_walk(connection->second_end_node(), failure);
}

void connection_group_node::notify_connections() { connection->reenable_links(); }

// Ends and hook are switched as a pair, and enable_links has to undo both.
void connection_group_node::disable_links() {
    connection->disable_ends();
    connection->disable_hook();
}

void connection_group_node::enable_links() {
    connection->enable_ends();
    connection->enable_hook();
}

// ---- Scaled to a radius ----

radius_group_node::radius_group_node(node_list &owner, r_node &dimension, g_node &start)
    : group_node(start, owner), radius(&dimension) {}

g_node &radius_group_node::geometry() const { return *radius->first_end->owner_node(); }

// A radius of 8 that should be 12 gives 12 / 8 = 1.5. Scaling about the position of the geometry
// itself leaves its centre in place while the rest of the group moves. The required radius must
// reach the resolution with its sign, unlike a distance, where the magnitude is tested.
std::optional<scaling_about_point> radius_group_node::compute_scale() const {
    const std::optional<double> measured = radius_value_of(radius->type, *geometry().shape);
    const double required = radius->value();
    if (!measured || std::abs(*measured) < linear_resolution() || !at_least_resolution(required))
        return std::nullopt;
    return scaling_about_point{required / *measured, geometry().shape->position()};
}

// A failure of the geometry is reported on the radius alone; the geometry keeps its own status.
node_status radius_group_node::start_status(bool report) {
    if (report && is_failure(geometry().status))
        radius->set_state(NOT_CHANGED);
    return geometry().status;
}

connector *radius_group_node::scale_anchor_connection() const { return radius; }

void radius_group_node::mark_not_changed(bool move_back) {
    geometry().lower_status(NOT_CHANGED);
    radius->set_state(NOT_CHANGED);
    group_node::mark_not_changed(move_back);
}

void radius_group_node::walk_not_changed(const not_changed_options &options) {
    geometry().walk_not_changed(options);
}

void radius_group_node::walk_clear_mask(const visit_mark &mask) { geometry().walk_clear_mask(mask); }

void radius_group_node::spread_status_to_links(node_status failure) {
    radius->cap_state(failure);
    geometry().lower_status(failure);
}

// ---- A cluster that can be solved ----

solved_group_node::solved_group_node(std::unique_ptr<numeric_cluster> accepted, node_list &owner)
    : g_node(nullptr, owner, GRX_AUXILIARY), cluster(std::move(accepted)) {
    status = RESOLVED;
    // An iteration converges best from its last solution, so no stage starts from the drawing again.
    for (const member_record &member : cluster->members) {
        member.node->group = this;
        member.node->set_shape_flag(false);
    }
    for (const constraint_record &constraint : cluster->constraints)
        constraint.connection->access->set_help_mode(false);
}

// Defined here, where numeric_cluster is a complete type, because the unique_ptr has to delete it.
solved_group_node::~solved_group_node() = default;

bool solved_group_node::finish_solution(const finish_options &options) {
    if (status != RESOLVED)
        return true;

    // A cluster that is pulled itself keeps to its branch anyway.
    const bool follows_drag = top_owner()->is_dragging() && !cluster->drag && !options.refresh;
    const iteration_options wanted{.allow_partial = options.report,
                                   .pre_move = options.follow,
                                   .use = use_of_solution(options.report),
                                   .reach = reach_};
    // There are three ways to iterate. Outside a drag, in a refresh, or when the cluster is itself
    // pulled, the plain iteration is used. Otherwise the cluster follows the drag, either by the
    // least change or step by step along its branch.
    const iteration_result result = !follows_drag            ? cluster->iterate(wanted)
                                    : cluster->changes_least ? iterate_to_least_change(*cluster, wanted)
                                                             : iterate_continuously(*cluster, wanted);
    // Leaves before mark_under_defined, so the status stays RESOLVED, but the connections still
    // have to be notified here. The answer is true because the node counts as finished, with the
    // graph told that it was not solved.
    if (result == iteration_result::rank_deficient) {
        // The members stay where they are, and the final check judges their dimensions.
        notify_connections();
        graph_contents &graph = *top_owner();
        graph.note_unsolved_node();
        if (options.refresh)
            graph.set_step_again();
        return true;
    }
    // Comes before the test for failure, so a failed cluster is also marked and its connections
    // are notified.
    mark_under_defined();
    // Written in trial runs only; a reporting run leaves the verdict of the last trial standing.
    if (!options.report)
        has_trial_failed_ = result == iteration_result::failed;
    if (result == iteration_result::failed) {
        return false;
    }
    // A scan cannot tell what a non-linear equation or a bound will pass on elsewhere.
    const auto is_non_linear = [](const constraint_record &record) {
        return record.connection->as_e_node() && !record.connection->as_e_node()->is_linear();
    };
    if (options.refresh && std::ranges::any_of(cluster->constraints, is_non_linear))
        top_owner()->set_step_again();
    // Without a motion there is nothing to pass on, so neither the scale marks nor a further step
    // are needed.
    if (options.refresh && cluster->moved) {
        mark_scale_dependent();
        if (may_hide_a_motion(*cluster))
            top_owner()->set_step_again();
    }
    return true;
}

bool solved_group_node::nudge(cyclic_counter &, double scale) {
    // Takes effect in the next finish_solution, which passes it to the iteration as its reach.
    // Nothing moves here, and the counter is not touched.
    reach_ = scale;
    return false;
}

/// A point that lies where a circle barely crosses its line has another place beside it, but no freedom. So
/// the two solutions are compared from one start, though not in a scan or a drag.
solution_use solved_group_node::use_of_solution(bool is_result) {
    if (top_owner()->is_dragging()) {
        // The older entries count from the last step, and do not know where the drag began.
        const bool knows_start = counts_from_start(current_evaluation_mode());
        return knows_start && !cluster->drag ? solution_use::is_step_of_drag : solution_use::none;
    }
    if (!is_result) {
        is_compared_ = true;
        return solution_use::shows_freedoms;
    }
    // The exchange uses the flag up. A trial followed by two reporting runs thus gives
    // shows_freedoms, notes_freedoms and then none, so a solution is compared at most once with
    // the trial before it.
    return std::exchange(is_compared_, false) ? solution_use::notes_freedoms : solution_use::none;
}

// Answers in two steps. First come slight differences that contradict the freedom found for a
// member, which count only when the geometry outside has stayed put, since its motion would
// explain them. Then come gross differences, which count whatever the freedom, unless the whole
// cluster has moved as one.
bool solved_group_node::stages_disagree() const {
    const auto differs = [this](const member_record &record, double tolerance) {
        // A variable counts only in a cluster with as many rows as unknowns, since in a looser one
        // it may legitimately settle elsewhere.
        if (record.node->is_variable())
            return !record.node->has_direction() && cluster->rows == cluster->unknowns &&
                   !record.node->shape->radii_unchanged();
        // Dividing by the scale makes the second tolerance relative to the size of the cluster.
        // For the gross test, 0.05 * scale / scale is 0.05 for a cluster of whatever size. Radii
        // that the cluster did not act on are masked out, because their changes come from another
        // node.
        return !record.node->is_auxiliary_node() &&
               (change_mask(*record.node->shape, tolerance, tolerance / cluster->scale) &
                ~sizes_left_alone(record)) != 0;
    };
    const double slight = 10.0 * linear_resolution();
    const auto differs_slightly = [&](const member_record &record) { return differs(record, slight); };
    // Two contradictions are looked for: a member said to have some freedom that came out the same
    // in both stages, and a determined one that came out differently. With as many rows as
    // unknowns, a member not marked as having some freedom counts as determined.
    const auto belies_freedom = [&](const member_record &record) {
        if (record.freedom == member_freedom::some)
            return !record.node->is_auxiliary_node() && !differs_slightly(record);
        const bool is_determined =
            record.freedom == member_freedom::none || cluster->rows == cluster->unknowns;
        return is_determined && differs_slightly(record);
    };
    if (!cluster->referred.empty() && std::ranges::none_of(cluster->referred, differs_slightly) &&
        std::ranges::any_of(cluster->members, belies_freedom))
        return true;

    // What is loose shows as a difference too, but never of such a size.
    constexpr double gross_share = 0.05;
    // A cluster of scale 200 needs a difference beyond 0.05 * 200 = 10 here.
    return std::ranges::any_of(
               cluster->members,
               [&](const member_record &record) { return differs(record, gross_share * cluster->scale); }) &&
           !is_moved_as_one();
}

// All or nothing: one member whose freedom is its own brings in the whole cluster, and without
// such a member the list is empty.
std::vector<const member_record *> solved_group_node::isolated_members() const {
    std::vector<const member_record *> isolated;
    if (std::ranges::any_of(cluster->members, [](const member_record &record) {
            return record.freedom != member_freedom::not_theirs;
        }))
        for (const member_record &record : cluster->members)
            isolated.push_back(&record);
    return isolated;
}

/// The members float, as an outline that nobody has placed, and the stages have only left them in different
/// places.
bool solved_group_node::is_moved_as_one() const {
    ptr_stack<g_node> geometries;
    for (const member_record &member : cluster->members)
        if (!member.node->is_auxiliary_node())
            geometries.push(member.node);
    // Geometry referred to outside the cluster would hold the members in place, so a cluster that
    // has some is not taken to float.
    return cluster->referred.empty() && is_rigid_motion(geometries);
}

void solved_group_node::mark_under_defined() {
    cluster->set_status(UNDER_DEF);
    status = UNDER_DEF;
    notify_connections();
}

// Gives the walks below their starting point. A cluster made up of value nodes alone yields null,
// and those walks then do nothing.
g_node *solved_group_node::first_geometry_member() const {
    for (const member_record &member : cluster->members)
        if (!member.node->is_any_value_node())
            return member.node;
    return nullptr;
}

void solved_group_node::walk_not_changed(const not_changed_options &options) {
    if (g_node *member = first_geometry_member())
        member->walk_not_changed(options);
}

void solved_group_node::walk_clear_mask(const visit_mark &mask) {
    if (g_node *member = first_geometry_member())
        member->walk_clear_mask(mask);
}

void solved_group_node::spread_status_to_links(node_status failure) {
    cluster->set_status(failure);
    ptr_stack<link_end> leaving;
    for (const constraint_record &constraint : cluster->constraints) {
        const d_node *dimension = constraint.connection->as_d_node();
        if (!dimension)
            continue;
        // A link leaves the cluster when exactly one of its ends is a member, and it is entered by
        // that inner end. Links with both ends inside, or neither, are passed over, as are
        // constraints that are not dimensions between two ends.
        const bool first_is_inside = cluster->has_member(dimension->first_end_node());
        if (first_is_inside != cluster->has_member(dimension->second_end_node()))
            leaving.push(first_is_inside ? dimension->first_end : dimension->second_end());
    }
    spread_link_status(leaving, failure);
}

void solved_group_node::notify_connections() {
    for (const constraint_record &constraint : cluster->constraints)
        constraint.connection->reenable_links();
}

void solved_group_node::discard_solution() {
    // Shared values are measured anew. A variable has kept its own, and what is placed from it still stands
    // at the target of the drag.
    for (const member_record &member : cluster->members)
        if (!member.node->is_variable())
            member.node->value_hook();
}

bool solved_group_node::collect_fixed_frontier_marked(ptr_stack<g_node> &frontier,
                                                      ptr_stack<link_end> *path) {
    // Shared by all the calls, so that geometry reached from several references is entered once.
    // The first reference that cannot be followed ends the search with false, and `frontier` may
    // by then hold what earlier ones added. With no references the answer is true.
    visited_set<g_node> entered;
    for (const member_record &known : cluster->referred)
        if (!known.node->collect_fixed_frontier(frontier, entered, false, path))
            return false;
    return true;
}

// ---- A cluster with dependent dimensions ----

partial_group_node::partial_group_node(std::unique_ptr<numeric_cluster> analysed, node_list &owner,
                                       node_list &member_destination)
    : g_node(nullptr, owner, GRX_AUXILIARY), cluster(std::move(analysed)) {
    cluster->hand_over_partial(member_destination);
    for (const member_record &member : cluster->members)
        member.node->group = this;
}

partial_group_node::~partial_group_node() = default;

// Nothing is iterated, so this cannot fail. In a refresh the scale marks are set without asking
// whether anything moved, unlike in a solved cluster.
bool partial_group_node::finish_solution(const finish_options &options) {
    mark_under_defined();
    if (options.refresh)
        mark_scale_dependent();
    return true;
}

void partial_group_node::mark_under_defined() {
    cluster->mark_partial(false);
    g_node::mark_under_defined();
}

} // namespace sketch_solver
