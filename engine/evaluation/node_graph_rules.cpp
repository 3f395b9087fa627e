/*
 * Readies a graph's connections for solving and reduces the graph by rules. prepare_rules first
 * sets aside what lies between held geometry, then sets up distances, parameters and hubs and
 * gives the first rigid labels. run_rule_loop follows with rule_loop, which labels the geometry,
 * tries the rules, and begins again after each change until a cycle finds nothing more. Relations
 * found between fixed geometry wait in two lists of the loop's own, and join the internal
 * dimensions only when pruning completes.
 */
#include "engine/evaluation/node_graph.h"

#include "engine/base/abort_check.h"
#include "engine/evaluation/rule_sequence.h"
#include "engine/evaluation/variable_preparation.h"
#include "engine/graph/d_node.h"
#include "engine/graph/midpoint_d_node.h"
#include "engine/graph/node_labels.h"
#include "engine/graph/r_node.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/connections/connection_rules.h"
#include "engine/rules/curves/normal_dimension_passes.h"
#include "engine/rules/fixed_geometry/fixed_geometry_rules.h"

namespace sketch_solver {
namespace {

// Connections that solving can do nothing about

void retire_as(d_node &dimension, node_status state) {
    // Such an internal dimension is left untouched, neither pruned nor given a state.
    if (dimension.is_equal_radius_like() && dimension.is_internal())
        return;
    // A spoke is pruned itself, but the state goes to the dimension that owns its hub.
    dimension.retire(PRUNED);
    // A spoke of an axis or of a pattern speaks for its constraint.
    const bool is_spoke = dimension.type == GRX_SYMMETRY_AXIS_SPOKE || dimension.type == GRX_PATTERN_SPOKE;
    (is_spoke ? *dimension.hub_of()->owner_d_node() : dimension).set_state(state);
}

/// Between frozen geometry a relation that holds is kept as a fact for the rules. What it implies goes to
/// `implied`, unless that is null.
void classify_frozen_connection(d_node &dimension, node_list *implied) {
    g_node &first = *dimension.first_end_node(), &second = *dimension.second_end_node();
    // Added before the distance is judged and whether or not it holds, so the parallel remains
    // when the distance is retired below.
    if (implied && dimension.is_line_pair_distance() && are_parallel(*first.shape, *second.shape))
        first.add_internal_d(second, GRX_PARALLEL, *implied);
    // A pure relation that is not satisfied is retired like any dimension that is no pure
    // relation.
    if (dimension.is_pure_relation() && dimension.check_satisfied()) {
        dimension.flags |= D_OUT_OF_PLAY;
        dimension.set_state(BETWEEN_FIXED);
    } else {
        retire_as(dimension, BETWEEN_FIXED);
    }
}

// The list walked must not be the one that `implied` names, or it would grow under the walk. That
// is why the internal dimensions are classified with null.
void classify_fixed_connections(const node_list &dimensions, node_list *implied) {
    for (d_node *dimension : dimensions.members<d_node>()) {
        // What already has its ends disabled keeps the state it has, which matters when prune
        // classifies the internal dimensions a second time.
        if (dimension->first_end->is_disabled())
            continue;
        switch (dimension->fixedness_class()) {
        case FIXEDNESS_ONE_SET:
            retire_as(*dimension, BETWEEN_SET_MEMBERS);
            break;
        case FIXEDNESS_FIXED:
            retire_as(*dimension, BETWEEN_FIXED);
            break;
        case FIXEDNESS_FROZEN:
            classify_frozen_connection(*dimension, implied);
            break;
        case FIXEDNESS_FREE:
            break;
        }
    }
}

void classify_fixed_radii(const node_list &radii) {
    for (r_node *radius : radii.members<r_node>()) {
        const g_node &geometry = *radius->geometry;
        // Membership of a rigid set is enough, even where the geometry itself is free to move.
        const bool is_given = geometry.in_rigid_set() || geometry.effective_fix_state() != FIX_FREE;
        // A radius with a value end stays in the graph even when its geometry is held.
        if (!is_given || radius->first_end->is_disabled() || radius->value_end)
            continue;
        radius->retire(PRUNED);
        // The set takes precedence: geometry that is both fixed and in a set reports
        // BETWEEN_SET_MEMBERS.
        radius->set_state(geometry.in_rigid_set() ? BETWEEN_SET_MEMBERS : BETWEEN_FIXED);
    }
}

/// Contacts between held geometry were of use to the rules only.
void retire_satisfied_fixed_links(const node_list &dimensions) {
    for (d_node *dimension : dimensions.members<d_node>()) {
        // A coincidence that is an identity link does not count as a contact and stays linked.
        const bool is_contact = dimension->type == GRX_TANGENT ||
                                (dimension->type == GRX_COINCIDENT && !dimension->is_identity_link());
        if (is_contact && dimension->is_out_of_play() && dimension->first_end->is_enabled())
            dimension->disable_ends();
    }
}

// Labels. Held geometry is walked first over its known relations, which retires those that repeat each other.

bool has_held_geometry() {
    return current_solving_context().fixed_count > 0 || current_solving_context().frozen_count > 0;
}

void clear_rigid_labels(const node_list &geometries) {
    for_each_node(geometries, [](g_node &geometry) { geometry.rigid_label = 0; });
}

void clear_class_labels(const node_list &geometries) {
    for_each_node(geometries, [](g_node &geometry) { geometry.clear_shape_labels(); });
}

/// Answers the next free label.
int label_rigid_groups(const node_list &geometries) {
    clear_rigid_labels(geometries);
    if (has_held_geometry()) {
        int label = 1;
        for (g_node *geometry : geometries.members<g_node>())
            if (geometry->is_plainly_fixed_or_frozen())
                label = assign_rigid_labels(*geometry, label, LABEL_OUT_OF_PLAY);
        // Of the first walk only the retirements are to last. Its labels go, and the numbering
        // below starts from 1 again.
        clear_rigid_labels(geometries);
    }

    int label = 1;
    std::vector<g_node *> curves;
    for (g_node *geometry : geometries.members<g_node>()) {
        // Parametric curves and splines wait until the other geometry is labelled, and are then
        // numbered on from the label reached.
        if (geometry->is_parametric_or_spline())
            curves.push_back(geometry);
        else
            label = assign_rigid_labels(*geometry, label, LABEL_IN_PLAY);
    }
    return label_rigid_groups_with_dependences(std::move(curves), label);
}

struct class_counts {
    int classes = 0; ///< of one direction or one centre
    int perpendicular_classes = 0;
    int radius_classes = 0;
};

class_counts number_label_classes(const node_list &geometries, bool include_unlinked) {
    clear_class_labels(geometries);
    // Emptied once, ahead of both walks, so what is noted while walking held geometry is still
    // there after the second.
    current_solving_context().conflicts.clear();
    if (has_held_geometry()) {
        label_counters counters;
        for (g_node *geometry : geometries.members<g_node>())
            if (geometry->is_plainly_fixed_or_frozen())
                assign_labels(*geometry, counters, LABEL_OUT_OF_PLAY, include_unlinked);
        clear_class_labels(geometries);
    }

    label_counters counters;
    int perpendicular_classes = 0;
    for (g_node *geometry : geometries.members<g_node>()) {
        assign_labels(*geometry, counters, LABEL_IN_PLAY, include_unlinked);
        // Reading the flag also resets it, so each starting geometry adds at most one and does not
        // count for the next.
        perpendicular_classes += std::exchange(counters.met_perpendicular, false) ? 1 : 0;
    }
    // The counters hold the next number to give out: with next_class at 4, three classes were
    // found.
    return {counters.next_class - 1, perpendicular_classes, counters.next_radius - 1};
}

} // namespace

/// Tries the rules in a fixed order and starts again, with fresh labels, after each one that changes the
/// graph. When none does, what the solvers must not see twice is pruned.
///
/// In a move the rules that compare positions see the geometry moved, and those that record sides see it as
/// drawn.
class node_graph::rule_loop {
public:
    rule_loop(node_graph &graph, bool include_unlinked)
        : graph_(graph), geometries_(graph.unknown_list), include_unlinked_(include_unlinked) {}

    // Also serves the ways out that skip pruning. After an abort, or without label classes, moves
    // may still be applied and the two lists still filled; after a full prune the lists are
    // already empty.
    ~rule_loop() {
        graph_.take_back_moves();
        fixed_incidence_list_.remove_all();
        fixed_relation_list_.remove_all();
    }

    void run() {
        clear_rigid_labels(geometries_);
        graph_.apply_moves();
        relate_coincident_fixed_geometry(geometries_, fixed_relation_list_);
        while (!check_abort() && run_cycle()) {
        }
        // An aborted cycle answers false just like one that found nothing to change, so the abort
        // has to be asked for again.
        if (!check_abort() && has_label_classes_)
            prune();
    }

private:
    /// Whether the graph has changed.
    bool run_cycle() {
        // The previous cycle may have taken the moves back to record sides as drawn.
        graph_.apply_moves();
        label_identical_geometry();
        if (rules_.reduce_before_labels())
            return true;
        // Reached only when the rules before it changed nothing, as any change sends the loop back
        // to fresh rigid labels.
        label_classes();
        if (check_abort())
            return false;
        // Done at most once in a loop. If it adds a parallel, the labels just made do not know of
        // it and a new cycle is due.
        if (!std::exchange(has_implied_parallels_, true) && add_implied_parallels())
            return true;
        if (rules_.reduce_moved_geometry())
            return true;
        record_sides_as_drawn();
        return rules_.reduce_drawn_geometry();
    }

    void label_identical_geometry() {
        graph_.label_count_ = label_rigid_groups(geometries_);
        const bool is_first_cycle = std::exchange(is_first_cycle_, false);
        retire_self_related_connections(graph_);
        // Once is enough, since the list outlives the cycle.
        if (is_first_cycle)
            relate_fixed_incidences(geometries_, fixed_incidence_list_);
        prune_repeated_statements(graph_);
    }

    void label_classes() {
        if (!std::exchange(has_fixed_directions_, true))
            relate_fixed_directions_and_centres(geometries_, fixed_relation_list_, include_unlinked_);
        const class_counts counts = number_label_classes(geometries_, include_unlinked_);
        has_label_classes_ = counts.classes > 0;
        // With 3 classes and 1 perpendicular class this becomes 4, while has_label_classes_ goes
        // by the 3 alone.
        graph_.class_count_ = counts.classes + counts.perpendicular_classes;
        graph_.radius_class_count_ = counts.radius_classes;
    }

    /// Lines at a distance from each other are parallel.
    bool add_implied_parallels() {
        // Goes on after the first addition, so that a single restart covers all parallels.
        bool added = false;
        for (node_list *list : {&graph_.application_d_list, &graph_.internal_d_list})
            for (d_node *dimension : list->members<d_node>())
                if (dimension->first_end->is_enabled() &&
                    dimension->add_parallel_for_lines(graph_.internal_d_list, false))
                    added = true;
        return added;
    }

    void record_sides_as_drawn() {
        if (graph_.kind_ != KIND_MOVE)
            return;
        // The moves stay off for the rules on drawn geometry that come next. Each dimension is
        // placed anew before its side is recorded, since its last placing may stem from moved
        // geometry.
        graph_.take_back_moves();
        for (d_node *dimension : graph_.internal_d_list.members<d_node>()) {
            dimension->place();
            dimension->record_chirality();
        }
    }

    void prune() {
        graph_.apply_moves();
        rules_.prune_moved_geometry();
        graph_.take_back_moves();
        rules_.prune_drawn_geometry();
        // Leaves the two lists to the destructor, which empties them.
        if (check_abort())
            return;

        retire_satisfied_fixed_links(graph_.application_d_list);
        retire_satisfied_fixed_links(graph_.internal_d_list);
        classify_fixed_connections(graph_.internal_d_list, nullptr);

        // Joined only after the classification above, which would otherwise judge these relations
        // too. They keep their links, whereas the incidences go in with their ends disabled.
        fixed_relation_list_.move_all_to(graph_.internal_d_list);
        for (d_node *incidence : fixed_incidence_list_.members<d_node>())
            incidence->disable_ends();
        fixed_incidence_list_.move_all_to(graph_.internal_d_list);
    }

    node_graph &graph_;
    const node_list &geometries_;
    bool include_unlinked_;
    bool is_first_cycle_ = true;
    bool has_fixed_directions_ = false;
    bool has_implied_parallels_ = false;
    // Holds the outcome of the latest labelling and decides whether run prunes.
    bool has_label_classes_ = false;

    // What the fixed geometry happens to satisfy. It joins the internal dimensions when the loop has run
    // through.
    node_list fixed_relation_list_{&graph_};
    node_list fixed_incidence_list_{&graph_};
    // Built from the graph and the incidence list, so it has to be declared after both: members
    // are initialised in the order of their declaration.
    rule_sequence rules_{graph_, fixed_incidence_list_};
};

void node_graph::prepare_rules() {
    prepare_splines();
    // The application's dimensions come first, because the parallels that they imply land in the
    // internal list and are classified there by the next call.
    classify_fixed_connections(application_d_list, &internal_d_list);
    classify_fixed_connections(internal_d_list, nullptr);
    classify_fixed_radii(application_r_list);
    classify_fixed_radii(internal_r_list);

    prepare_directed_distances(*this);
    value_node_counter_ = 1;
    set_up_parameters(*this);
    set_up_equal_distances(*this);
    set_up_midpoint_hubs(*this);
    label_rigid_groups(unknown_list);
    // An answer of true calls for new labels. The label count is dropped both times, as the loop
    // labels again and stores its own.
    if (prepare_normal_dimensions(*this))
        label_rigid_groups(unknown_list);
}

void node_graph::run_rule_loop(bool include_unlinked) {
    {
        // The loop is a temporary and is destroyed while the values are still hidden. They return
        // at the end of this block, before parameters are linked to equations.
        const unknown_values_hidden hidden(*this);
        rule_loop(*this, include_unlinked).run();
    }
    link_parameters_to_equations(*this);
    reserve_for_numeric_solving(*this);
}

} // namespace sketch_solver
