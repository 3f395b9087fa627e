#pragma once

#include "engine/base/evaluation_state.h"
#include "engine/base/operation_codes.h"
#include "engine/base/solving_context.h"
#include "engine/base/status_codes.h"
#include "engine/base/transform.h"
#include "engine/base/undo_memory.h"
#include "engine/evaluation/balance_record.h"
#include "engine/evaluation/drag_cache.h"
#include "engine/evaluation/drag_focus.h"
#include "engine/evaluation/drag_plan.h"
#include "engine/evaluation/evaluation_request.h"
#include "engine/evaluation/moved_component.h"
#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/list_traversals.h"

#include <array>
#include <span>
#include <vector>

namespace sketch_solver {

class dimension_system_impl;
class motion_history;
class r_node;
class solved_group_node;
struct member_record;
enum class plan_effort;

/// What `node_graph::reset_state` does besides dropping the solution.
enum reset_option : unsigned {
    RESET_KEEP_CHANGES = 1, ///< leave the evaluation kind and what a scan has found alone
    RESET_DROP_CHIRALITY_REQUESTS = 2,
    RESET_FORCE = 4,              ///< also when not evaluated: an evaluation has stopped half way
    RESET_CLEAR_CHANGE_MARKS = 8, ///< forget what the application has marked as changed
};

/// The answer of one drag call for one partition.
struct drag_outcome {
    bool incremental = false; ///< the plan of the last call was used again
    drag_result result = GRX_DRAG_FAILED;
};

/// A partition: a part of the sketch that is evaluated by itself. It owns its nodes, and every operation
/// expects its `partition_frame` to be open.
///
/// An evaluation first makes a plan. It takes away whatever can be placed from what remains and puts it at
/// the front of `resolved_list`. Solving then walks that list from the front, so that the neighbours of a
/// node stand when its turn comes. The plan is kept for repeated evaluations and for the steps of a drag
/// until something is edited.
class node_graph final : public graph_contents {
public:
    explicit node_graph(dimension_system_impl &instance);
    ~node_graph() override;

    dimension_system_impl &instance() const { return instance_; }
    solving_context &context() { return context_; }
    bool is_empty() const;

    // State

    evaluation_state state() const { return state_; }
    change_state changes() const { return changes_; }
    /// Evaluated twice in a row, with nothing changed then or since: solving again would give the same.
    bool is_at_rest() const;

    /// Drops the plan and the solution, as every edit must before it touches a list. `options` are
    /// `reset_option`s.
    void reset_state(unsigned options = 0);

    // Building. Each operation answers null or false when it refuses, and then changes nothing.

    g_node *add_g(void *application);
    g_node *add_offset_g(void *application, g_node &parent);
    d_node *add_d(void *application, g_node &first, g_node &second);
    r_node *add_r(void *application, g_node &geometry);

    /// Null when `defining` is of a kind that defines none.
    g_node *add_pattern(void *application, g_node &defining);

    /// SYMMETRIC about the line `third`, MIDPOINT with the middle `third`, or PATTERNED by the pattern
    /// `third`.
    d_node *add_d3(void *application, g_node &first, g_node &second, g_node &third);

    /// EQUAL_DISTANCE between the first two geometries and the last two.
    d_node *add_d4(void *application, g_node &first, g_node &second, g_node &third, g_node &fourth);

    /// Queues the wish for the other solution of `dimension`. `first` names a circle whose other side is
    /// wanted, or with `second` one pair of an EQUAL_DISTANCE; either may be null.
    chirality_result change_chirality(d_node &dimension, g_node *first, g_node *second);
    /// Moves `geometry` into `set`, or out of its set when that is null.
    bool move_to_set(g_node &geometry, g_node *set);
    void toggle_fix(g_node &geometry);
    void freeze(g_node &geometry);
    /// Erases every dimension that names the geometry, too.
    void erase_g(g_node &geometry);
    void erase_d(d_node &dimension);
    void erase_r(r_node &radius);

    // Partitioning

    /// Moves all nodes of this partition, which must be reset, to the end of the lists of `target`.
    void absorb(node_graph &target);
    /// Takes over one geometry. Two versions of one fixed line become one node: the line itself if it is
    /// among them.
    void take_geometry(g_node &geometry);
    /// True while the partition waits for repartitioning; kept by the instance.
    bool queued = false;
    /// Holds several small components that have nothing to do with each other.
    bool is_shared = false;
    bool has_usable_input();

    // Evaluation. A chain that is aborted leaves the partition without a solution and every status unknown. A
    // partition with a coordinate or value that is unusable is not solved, and its statuses say why.

    void evaluate(listed_geometries listed, solve_mode mode);
    /// Solves again, with the kept plan if there is one, and answers whether there was. `classify` asks for
    /// both stages, and so for telling well-defined from under-defined geometry.
    bool re_evaluate_entry(listed_geometries listed, bool classify, solve_mode mode);
    /// The same with a choice of the start: where the first evaluation started (`full`), or the present
    /// place.
    bool re_evaluate(listed_geometries listed, bool classify, solve_mode mode, bool full);
    m_and_e_result move_and_evaluate_core(listed_geometries listed, solve_mode mode);
    void abandon_evaluation();

    /// The matrices are the whole motion since the drag began.
    drag_outcome dynamic_evaluate(listed_geometries listed, drag_request request, solve_mode mode);
    /// The older entries: the matrices are the motion since the last call, and the drag types follow from
    /// what is given. The second moves all geometries by `matrix`.
    drag_outcome transform_and_evaluate(listed_geometries listed, drag_request request, solve_mode mode);
    drag_outcome transform_and_evaluate_mode(listed_geometries listed, const double *matrix,
                                             drag_request request, solve_mode mode);
    drag_outcome dynamic_evaluate_core(listed_geometries listed, const drag_settings &settings);

    /// When the step with these arguments is known to change only a part of the partition, narrows all
    /// passes over its nodes to that part, from reading the application's geometry to the last report. A
    /// failure or a changed value widens them again.
    void narrow_to_drag(listed_geometries listed, const drag_settings &settings);
    void widen() { is_narrowed_ = false; }

    /// A second undo in a row takes the first one back.
    void undo_partition(undo_mode mode);
    /// Counts freedoms and constraints unless that has been done since the last edit. Empty after an abort.
    balance_record balance_partition();
    bool is_balance_computed() const { return balance_computed_; }

    /// Makes sure that the disturbed solution which trials compare with exists.
    void perturb_solve();
    /// Clusters take the solution that changes the least since the drag began.
    bool changes_least_in_drag() const { return is_dragging() && changes_least(drag_plan_); }
    /// A drag leaves to an iteration what could only be constructed from neighbours that are loose
    /// themselves.
    bool iterates_loose_in_drag() const { return is_dragging() && drag_plan_ == drag_plan::held_nearby; }
    /// A drag solves all that is dragged in one system with the rest.
    bool pulls_in_drag() const { return is_dragging() && pulls(drag_plan_); }
    /// What the last step of a drag went through; the last entry stands.
    std::span<const drag_attempt> drag_attempts() const { return drag_attempts_; }
    /// The plan takes the dragged geometries for one rigid body, so that no trial can tell what ties them.
    bool drags_several_as_one() const;

    // Dimensions on trial (node_graph_proposals.cpp)

    /// Its last solve was an evaluation, and nothing has been edited since. An undo may have been taken back.
    bool autodimension_ready() const;
    /// Solves afresh. The geometry goes on reading as drawn; the statuses wait to be reported. What the
    /// nudges of one round happen to move alike, those of the next tell apart.
    void resolve_after_trial(evaluation_kind kind, int round);
    /// Whether that solution leaves all geometry where it is drawn.
    bool solution_is_drawing();
    /// Forgets that solution, and its statuses unless they were reported. With `keep_plan`, a solution that
    /// is the drawing stays as the result of an evaluation.
    void end_trials(bool keep_plan);

    // Change marks

    void changed_d(d_node &dimension, changed_mode mode);
    void changed_r(r_node &radius, changed_mode mode);
    void changed_e(e_node &equation, changed_mode mode);
    void mark_changed(g_node &geometry, changed_mode mode);

    // Exchange with the application, before and after the chains

    /// These two read all geometry and all values.
    void push_node_shapes();
    void update_connection_values_for(evaluation_operation operation);
    /// Curves stop keeping what their evaluators have answered since `push_node_shapes`.
    void end_parametric_pass();
    /// These four, in this order, tell the application what the last chain or undo has done, once.
    void finish_value_access();
    void send_solution();
    void report_geometry_statuses();
    void report_connection_statuses();

    // Enquiries

    /// What the last evaluation did to `geometry`, and what has been done to it since its initial place.
    transform enquire_transform(g_node &geometry);
    transform enquire_selected_transform(g_node &geometry);
    /// The application's nodes of this partition, appended to `found`.
    void list_geometries(std::vector<g_node *> &found);
    void list_dimensions(std::vector<d_node *> &found);
    void list_radii(std::vector<r_node *> &found);
    void list_equations(std::vector<e_node *> &found);
    void list_variables(std::vector<v_node *> &found);
    void list_parameters(std::vector<p_node *> &found);

    // Services for planning and solving

    /// A cluster has found that its constraints take `freedoms` fewer than were counted.
    void discount_redundant_freedoms(int freedoms);

    /// All dimensions, radii and equations, the application's before the engine's own of their kind.
    std::array<const node_list *, 6> connection_lists() const {
        return {&application_d_list, &internal_d_list,    &application_r_list,
                &internal_r_list,    &application_e_list, &internal_e_list};
    }

    /// Applies `operation` to every geometry node of the partition, members of sets included. It must leave
    /// the node on its list.
    template <class Operation>
    void for_each_geometry(Operation &&operation) {
        for (node_list *list : {&resolved_list, &unresolved_list, &unknown_list})
            for_each_in_focus(*list, operation);
    }

    /// The same in the order in which the nodes were made. In that order they also lie in memory, so in a
    /// large sketch this is much faster. For operations that may come in any order, which those that reorder
    /// links or hand something over may not.
    template <class Operation>
    void sweep_geometry(Operation &&operation) {
        sweep_planned(operation);
        for_each_in_focus(unresolved_list, operation);
        for_each_in_focus(unknown_list, operation);
    }

    /// The same for the application's dimensions, radii and equations.
    template <class Operation>
    void for_each_application_connection(Operation &&operation) {
        for (const node_list *list : {&application_d_list, &application_r_list, &application_e_list})
            for (connector *connection : in_focus<connector>(*list))
                operation(*connection);
    }

private:
    /// Which copy of the statuses the application knows, and so which the next report compares with.
    enum report_basis { REPORT_NOTHING, REPORT_AGAINST_SAVED, REPORT_AGAINST_OLDER };

    /// One walk over `resolved_list`.
    enum solving_pass {
        PASS_TRIAL,        ///< a failure is only noted
        PASS_FINAL,        ///< a failure is diagnosed, and takes its network back
        PASS_SCAN,         ///< as final; the nodes that move mark themselves
        PASS_CHANGED_ONLY, ///< as final, for the nodes that a scan has marked
    };

    enum verdict {
        VERDICT_SOLVED,
        VERDICT_PARTLY_SOLVED, ///< a connection is reported as not solved
        VERDICT_TAKEN_BACK,    ///< one seemed solved and was not, so geometry has gone back to where it was
    };

    /// The members of `list` that a pass has to visit: all, unless the partition is narrowed to a drag.
    template <class Member>
    focused_range<Member> in_focus(const node_list &list) const {
        if (is_narrowed_)
            return {list, drag_focus_->members_of(list)};
        return {list, &list == &resolved_list && !planned_.empty() ? planned_.data() : nullptr};
    }

    /// The same for `resolved_list`, whose members may then come in the order in which they were made.
    focused_range<g_node> planned_by_age() const {
        if (is_narrowed_ || planned_by_age_.empty())
            return in_focus<g_node>(resolved_list);
        return {resolved_list, planned_by_age_.data()};
    }

    template <class Operation>
    static void for_each_in(focused_range<g_node> geometries, Operation &&operation) {
        for (g_node *geometry : geometries) {
            operation(*geometry);
            if (const node_list *members = geometry->member_list())
                for_each_node(*members, operation);
        }
    }

    template <class Operation>
    void for_each_in_focus(const node_list &list, Operation &&operation) {
        for_each_in(in_focus<g_node>(list), operation);
    }

    template <class Operation>
    void for_each_planned(Operation &&operation) {
        for_each_in_focus(resolved_list, operation);
    }
    template <class Operation>
    void sweep_planned(Operation &&operation) {
        for_each_in(planned_by_age(), operation);
    }

    template <class Test>
    bool has_any_geometry(const Test &test) {
        bool found = false;
        sweep_geometry([&](const g_node &geometry) { found = found || test(geometry); });
        return found;
    }

    /// The dimensions of the application and of the evaluation.
    template <class Operation>
    void for_each_dimension(Operation &&operation) {
        for (const node_list *list : {&application_d_list, &internal_d_list})
            for (d_node *dimension : in_focus<d_node>(*list))
                operation(*dimension);
    }

    // State and exchange (node_graph.cpp)

    bool has_solution() const;
    bool has_motion_to_report() const;
    hand_over hand_over_occasion() const;

    // Chains (node_graph_evaluation.cpp). Here and below, a step that answers false has been aborted.

    bool holds_evaluation_plan() const;
    bool plan_premises_hold();
    bool prepare_fresh_evaluation();
    report_basis prepare_repeated_evaluation(bool full);
    void follow_shared_sides();
    void prepare_fresh(const motion_history *past = nullptr);
    void begin_connections();
    void measure_zero_tolerance();
    bool make_plan(listed_geometries listed);
    /// Whether the solve that begins may turn no loose circle over; its chirality requests still wait.
    bool keeps_sides() const;
    bool apply_chirality_requests();
    /// Ends the last solve. Its motion leads on in MODE_RESULT, of which the application has not heard, and
    /// back in MODE_RESULT_FROM_START.
    motion_history take_history(evaluation_mode last_mode);
    bool solve_again(bool classify, bool from_first_start, bool keeps_plan);
    void clear_evaluated();
    void clear_geometry_plans();
    void reset_transforms();
    void save_statuses();
    void swap_statuses(report_basis copy);
    void flag_parameters_changed();
    template <class Action>
    void for_each_parameter(Action action) {
        if (has_curves())
            for_each_geometry([&action](g_node &geometry) {
                for (p_node *parameter : geometry.p_nodes)
                    action(*parameter);
            });
    }
    /// Whether the evaluation has counted an ellipse or another curve.
    bool has_curves() const;

    // Curves that depend on other geometry

    /// Each after those that it depends on.
    std::vector<g_node *> dependent_curves();
    /// Has the application derive them from where the present mode shows the geometry.
    void regenerate_dependent_curves();
    /// They are as well defined as what they depend on.
    void regrade_dependent_curves();

    // Splines (node_graph_splines.cpp)

    std::vector<spline_g_node *> splines();
    void prepare_splines();
    /// Puts those that follow their control points where the present mode shows these.
    void sync_control_points();
    /// The connections that carry their conditions.
    std::vector<d_node *> spline_parts();
    void record_spline_statuses();
    void send_splines();

    // Stages (node_graph_stages.cpp)

    bool solve_first_stage(evaluation_mode mode);
    bool solve_last_stage(evaluation_mode mode, solve_stage stage);
    void prepare_lists(evaluation_mode mode, solve_stage stage);
    void reopen_plan();
    void note_planned();
    void forget_planned();
    void restart_geometry(solve_stage stage);
    void disable_links();
    void enable_links();
    /// `reach` is a share of how far a trial usually goes.
    void perturb_start(std::span<const member_record *const> isolated = {}, double reach = 1.0);
    bool reconcile_stages();
    using cluster_test = bool (solved_group_node::*)() const;
    std::vector<const solved_group_node *> clusters_where(cluster_test is_in_doubt) const;
    bool repeat_stages(std::span<const solved_group_node *const> in_doubt, double reach);
    /// Without `may_follow` no geometry takes over the motion of its neighbours before it is placed.
    bool run_node_step(solving_pass pass, bool may_follow = true);
    bool node_step(g_node &geometry, solving_pass pass, bool may_follow);
    void conclude_scan();
    bool step_changed_nodes();
    void set_changed_flags(bool changed);

    // Results (node_graph_results.cpp)

    void check_results(solve_stage stage);
    /// A dimension that a proxy has taken over is measured on the proxy. Whether the geometry that the
    /// application gets has stayed behind.
    static bool lags_behind_proxy(const d_node &dimension);
    void assign_statuses();
    verdict apply_results(report_basis basis, bool keeps_sides = false);
    void derive_public_statuses();
    d_status_code derive_connection_statuses();
    void derive_geometry_statuses();
    void spread_blame(d_status_code worst);
    bool has_finite_solution();
    bool refuse_unusable_input();
    void refuse_to_solve();

    // Changes (node_graph_changes.cpp)

    bool note_change(changed_mode before, changed_mode now);
    void refresh_change_state();
    void expire_re_evaluation_changes();
    void clear_changes(bool with_marks);
    void clear_change_marks(bool keep_until_evaluate);
    bool re_evaluate_changes(evaluation_mode mode);
    void nudge_changed_values(double size);

    // Listed geometry (node_graph_moves.cpp)

    /// `make_drag_step`, but what cannot turn as asked goes only as far as its middle would.
    drag_ending drag_as_far_as_it_turns(listed_geometries listed, const drag_settings &settings,
                                        bool continues, report_basis basis);
    bool move_listed(listed_geometries listed, std::span<const listed_move> moves, solve_mode mode);
    bool move_each(listed_geometries listed, std::span<const listed_move> moves, solve_mode mode);
    drag_ending drag_to_targets(listed_geometries listed, solve_mode mode);
    /// Before another attempt at the same move.
    void start_over();
    bool evaluate_from_result(listed_geometries listed, bool stays);
    bool has_flexible_spline();
    void prepare_listed_nodes(listed_geometries listed);
    bool listed_numbering_intact(listed_geometries listed) const;
    void settle_listed_nodes();
    void forget_moved_components();
    void apply_moves();
    void take_back_moves();

    // Undo (node_graph_undo.cpp)

    void count_from_initial();
    void undo_to_initial();
    void undo_to_previous();
    /// Of what is not kept in the transforms.
    void forget_earlier_solutions();

    // Planning (node_graph_levels.cpp). Both answer false after an abort.

    /// Runs the rules and makes the plan. In a drag the drag types are those of `listed`.
    bool distribute(listed_geometries listed);
    bool node_pass(listed_geometries listed);
    bool partition_levels(plan_effort effort);
    /// Places nothing in closed form.
    bool partition_as_one_system(bool analyse = false);

    // Rules (node_graph_rules.cpp)

    class rule_loop;
    void prepare_rules();
    /// `include_unlinked` also relates and labels set members that have no connection.
    void run_rule_loop(bool include_unlinked = false);

    // Counting (node_graph_balance.cpp)

    void count_balance();

    // Dragging (node_graph_drag.cpp)

    /// Moves the dragged geometry a little, so that the plan does not rest on a special position.
    void nudge_listed(listed_geometries listed);
    /// Loosens the dragged geometries, the last one first, until the plan is complete.
    void distribute_drag(listed_geometries listed);
    bool loosen(listed_geometries listed, plan_effort effort, bool is_first = false);
    /// A step that cannot be made is taken back.
    drag_ending make_drag_step(listed_geometries listed, bool continues, report_basis basis);
    bool continues_drag(listed_geometries listed, const drag_settings &settings) const;
    report_basis resume_drag();
    /// With `past` it is made where the drag began.
    bool plan_drag(listed_geometries listed, drag_plan plan, const motion_history *past = nullptr);
    bool change_plan(listed_geometries listed, report_basis basis, drag_plan plan);
    void show_motions_in_plan();
    drag_attempt solve_drag(listed_geometries listed);
    bool carry(listed_geometries listed);
    void take_step_back();
    void perturb_drag_targets();
    bool scan_drag(listed_geometries listed);
    void reset_for_drag(listed_geometries listed, evaluation_mode mode, solve_stage stage);

    // Which plans a step goes through (node_graph_drag_plans.cpp)

    std::optional<drag_plan> next_drag_plan(listed_geometries listed);
    drag_plan first_drag_plan(listed_geometries listed);
    drag_plan holding_plan(listed_geometries listed);
    drag_plan one_system_plan(listed_geometries listed);

    // What decides about them (node_graph_drag_questions.cpp)

    bool can_be_carried(listed_geometries listed);
    bool one_system_could_do_better(listed_geometries listed, drag_ending ending);
    bool is_worth_one_system(listed_geometries listed);
    bool can_change_least(listed_geometries listed, int freedoms_taken);
    int count_freedoms();
    bool is_small() const;

    // What a step has done (node_graph_drag_checks.cpp)

    drag_attempt judge_drag_step(listed_geometries listed);
    /// Whether the step has shrunk a circle to nothing that is not to have such a radius.
    bool has_collapsed_circle(listed_geometries listed);
    /// Whether the step has turned a tangency over.
    bool spoils_figure();
    bool throws_far(listed_geometries listed);
    bool is_impossible_step(listed_geometries listed);

    dimension_system_impl &instance_;
    solving_context context_;

    /// The members of `resolved_list` side by side, ending with a null. The list is in the order of solving
    /// and not in that of the memory: along it a pass waits for every node before it knows the next. Empty
    /// from each change of the list to the next stage.
    std::vector<node *> planned_;
    std::vector<node *> planned_by_age_;      ///< the same nodes in the order in which they were made
    std::vector<d_node *> helped_dimensions_; ///< those with help points, noted with the plan

    evaluation_kind fresh_kind_ = KIND_EVALUATE; ///< what the next fresh evaluation is for
    int trial_round_ = 0;                        ///< each nudges in steps of its own
    evaluation_state state_ = STATE_NOT_EVALUATED;
    evaluation_state saved_state_ = STATE_NOT_EVALUATED; ///< before the last chain or undo
    change_state changes_ = CHANGES_UNKNOWN;
    change_state saved_changes_ = CHANGES_UNKNOWN; ///< what the last repeated evaluation found
    bool is_trial_complete_ = true;                ///< the last trial has found a place for every node
    bool lacks_first_stage_ = true;                ///< no disturbed solution goes with the present one
    report_basis pending_report_ = REPORT_NOTHING;
    bool reports_undo_ = false;
    /// The application has redrawn loose geometry since the last `evaluate` or `re_evaluate`.
    bool is_redrawn_ = false;

    balance_record balance_;
    bool balance_computed_ = false;

    std::vector<moved_component> moved_components_;
    std::vector<g_node *> grouped_for_; ///< the listed geometry that these were found from

    drag_cache drag_cache_; ///< also tells whether the present drag moves everything by one matrix
    std::optional<drag_focus> drag_focus_; ///< of the last scan
    drag_plan drag_plan_ = drag_plan::held;
    std::vector<drag_attempt> drag_attempts_; ///< of the last step
    bool keeps_drag_plan_ = false;            ///< another one has done worse in this drag
    int quiet_drag_steps_ = 0;                ///< solved in a row, with nothing else done to the partition
    bool is_narrowed_ = false;
};

} // namespace sketch_solver
