#pragma once

#include "engine/base/evaluation_state.h"
#include "engine/base/operation_codes.h"
#include "engine/base/transform.h"
#include "engine/graph/node.h"

#include <span>
#include <vector>

namespace sketch_solver {

/// The last serial numbers that an instance has given. They decide every order that geometry leaves open.
struct serial_counters {
    int connection = 0;
    int shape = 0;
};

/// Where an evaluation is to leave a geometry that it lists. A change of radius is in the offsets.
struct listed_move {
    g_node *geometry;
    transform motion;
};

/// What nodes and rules know of the partition that holds them: its lists, its counters, and what it is busy
/// with. The phases of an evaluation belong to the one derived class, `node_graph`.
class graph_contents : public node {
public:
    // The lists. A node is on exactly one of them, or on the member list of a set.

    node_list unknown_list{this};      ///< geometry not yet planned; all of it while there is no plan
    node_list level_1_list{this};      ///< waits in the level heap
    node_list resolved_list{this};     ///< planned, in the order of solving
    node_list unresolved_list{this};   ///< could not be planned
    node_list unresolvable_list{this}; ///< members of refused clusters, while planning

    node_list application_d_list{this}; ///< the application's dimensions
    node_list application_r_list{this}; ///< its radii
    node_list application_e_list{this}; ///< its equations
    node_list internal_d_list{this};    ///< dimensions that an evaluation makes; they go with its plan
    node_list internal_r_list{this};    ///< radii, likewise
    node_list internal_e_list{this};    ///< equations, likewise
    node_list chirality_requests{this}; ///< applied by the next evaluation

    evaluation_kind kind() const { return kind_; }
    solve_mode solving_mode() const { return solve_mode_; }
    bool is_dragging() const { return kind_ == KIND_DRAG || kind_ == KIND_FULL_DRAG; }
    /// Whether the plan lets all geometry give way together, and so iterates what others construct.
    bool gives_way_together() const { return is_dragging() || solve_mode_ == GRX_RELAXATION_SOLVE; }
    /// Of the move that is running; empty outside one.
    std::span<const listed_move> moves() const { return moves_; }

    /// Numbers that no node of the instance has yet.
    int next_connection_serial() { return ++serials_.connection; }
    int next_shape_serial() { return ++serials_.shape; }

    /// Labels and numbers that no node of this plan has yet. Directions and centres share one range.
    int new_rigid_label() { return ++label_count_; }
    int new_class_label() { return ++class_count_; }
    int new_radius_label() { return ++radius_class_count_; }
    int new_value_node_serial() { return value_node_counter_++; }
    /// Whether connections of this plan share a value.
    bool has_shared_values() const { return value_node_counter_ > 1; }
    int new_cluster_number() { return cluster_counter_++; }

    /// Told during a scan: it cannot be known which nodes the change moves, so all are to be solved every
    /// time.
    void set_step_again() { step_state_ = STEP_AGAIN; }
    /// Told during a pass by a node that is left unsolved although it reports no failure.
    void note_unsolved_node() { all_done_ = false; }

    /// While a residual is computed, enquiries about a geometry are answered by the node that stands in for
    /// it.
    void push_extra(g_node &stand_in) { stand_ins_.push_back(&stand_in); }
    void free_extra() { stand_ins_.clear(); }
    g_node &find_extra_for(g_node &geometry) const;

protected:
    explicit graph_contents(serial_counters &serials) : serials_(serials) {}

    evaluation_kind kind_ = KIND_NONE;
    solve_mode solve_mode_ = GRX_STANDARD_SOLVE;
    step_state step_state_ = STEP_NONE;
    bool all_done_ = true; ///< no node failed in the last pass over `resolved_list`
    std::span<const listed_move> moves_;

    int label_count_ = 0;
    int class_count_ = 0;
    int radius_class_count_ = 0;
    int value_node_counter_ = 1;
    int cluster_counter_ = 1;

private:
    serial_counters &serials_;
    std::vector<g_node *> stand_ins_;
};

} // namespace sketch_solver
