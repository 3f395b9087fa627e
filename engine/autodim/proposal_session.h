#pragma once

#include "engine/autodim/candidate.h"
#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/node_graph.h"

namespace sketch_solver {

/// Merges the whole sketch into one partition, which it answers, without a plan and as the application now
/// holds it.
node_graph &gather_sketch(dimension_system_impl &instance);

/// The points and curves of the application, members of sets included, in the order of their shapes.
std::vector<g_node *> drawn_geometries(node_graph &partition);

/// Tries candidates out on the whole sketch, and offers them to the application.
///
/// A candidate on trial is a dimension like the application's, but with a record in place of an application
/// pointer. The solutions are never handed over: outside `solve` all geometry reads as it is drawn. The
/// application hears of statuses only in `report_statuses`, and then from those that it was told last.
class proposal_session {
public:
    proposal_session(dimension_system_impl &instance, evaluation_kind kind);
    proposal_session(const proposal_session &) = delete;
    proposal_session &operator=(const proposal_session &) = delete;
    /// Removes what is still on trial.
    ~proposal_session();

    dimension_system_impl &instance() const { return instance_; }
    node_graph &partition() const { return partition_; }

    /// The solves of each round nudge in steps of their own.
    void begin_round(int round);
    /// Solves, unless nothing has changed since the last time. False after an abort.
    bool solve();
    void report_statuses();
    /// Takes back the last solve, so that the graph can be edited.
    void drop_solution();

    connector &make_node(const candidate &entry);
    void remove_node(connector &made);
    /// Proposes a node that is on trial, and answers whether the application has taken it. Once it has, it
    /// may add more, which is solved by the next `solve`.
    bool offer(connector &made, const candidate &entry);
    bool has_refusals() const { return has_refusals_; }

    // These two read the last solve.

    /// How many dimensions are not solved; without `with_trials` only of the application's.
    int problem_count(bool with_trials = true) const;
    /// No freedom is left but those of a rigid motion.
    bool is_fully_defined() const;

private:
    dimension_system_impl &instance_;
    node_graph &partition_;
    const partition_frame frame_;
    const evaluation_kind kind_;
    int round_ = 0;
    bool is_solved_ = false;
    bool has_refusals_ = false;
    /// They are meant for the next solve that the application gets.
    node_list chirality_requests_;
};

/// The application adds a dimension while `pending` is offered to it. If that is the same dimension, on the
/// same geometries in the same order, it becomes the application's; false otherwise.
bool adopt_proposal(connector &pending, void *application, const candidate_ends &ends);

} // namespace sketch_solver
