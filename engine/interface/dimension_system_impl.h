#pragma once

#include "engine/autodim/autodimension_masks.h"
#include "engine/base/evaluation_state.h"
#include "engine/base/operation_codes.h"
#include "engine/base/ptr_stack.h"
#include "engine/base/resolution_context.h"
#include "engine/evaluation/balance_record.h"
#include "engine/evaluation/evaluation_request.h"
#include "engine/graph/graph_contents.h"
#include "engine/interface/journal/snapshots.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

namespace sketch_solver {

class connector;
class d_node;
class dimension_system;
class g_node;
class node_graph;
class r_node;
struct trial_request;

using geometry_list = std::span<g_node *const>;

/// One step of a drag. The arrays run parallel to `listed` and may be null.
struct drag_call {
    /// The earlier forms give the motion since the last step, and are never counted as repeated calls.
    enum form_code { whole_motion, old_one_matrix, old_untyped, old_typed };

    form_code form;
    geometry_list listed;
    const double *const *matrices; ///< a single one in the form `old_one_matrix`
    const double *values;
    const drag_type *types;
    drag_request request;
    solve_mode mode;
};

struct drag_report {
    evaluation_type type = GRX_EVAL_ABORTED;
    drag_result result = GRX_DRAG_FAILED;
};

/// The state of one engine instance: its partitions and what they share. Every operation expects the
/// instance to be current (`instance_scope`) and its nodes to be live nodes of this instance, which
/// `dimension_system` sees to.
class dimension_system_impl {
public:
    dimension_system_impl(double linear_resolution, double size, void *application,
                          const dimension_system *instance = nullptr);
    dimension_system_impl(const dimension_system_impl &) = delete;
    dimension_system_impl &operator=(const dimension_system_impl &) = delete;
    ~dimension_system_impl();

    /// Deletes every partition with all its nodes. Only the destructor may follow.
    void erase_all();

    resolution_context context;

    /// What the instance is in the middle of, which decides what a callback may ask of it.
    enum class activity { idle, working, proposing, erasing };
    activity doing = activity::idle;
    evaluation_type last_evaluation_type = GRX_NOT_EVAL;

    /// The instance as its application knows it.
    const dimension_system *const owner;
    /// As it was given, unless it was out of range.
    const double model_size;
    /// The `journal_flags` and the sample count that the journal was last given.
    int journal_flags = 0;
    int journal_samples = 0;

    /// The dimension that is being offered to the application, until it takes that; null when none is.
    connector *pending_trial = nullptr;
    /// For the next `autodimension`.
    std::vector<autodim_mask> autodimension_masks;

    void set_option(option_code code);

    // Building (dimension_system_impl_building.cpp). A new node is null when it is refused.

    g_node *add_g(void *application);
    g_node *add_offset_g(void *application, g_node &parent);
    d_node *add_d(void *application, g_node &g1, g_node &g2);
    g_node *add_pattern(void *application, g_node &defining);
    d_node *add_d3(void *application, g_node &g1, g_node &g2, g_node &g3);
    d_node *add_d4(void *application, g_node &g1, g_node &g2, g_node &g3, g_node &g4);
    r_node *add_r(void *application, g_node &g);
    void erase_g(g_node &g);
    void erase_d(d_node &d);
    void erase_r(r_node &r);
    bool move_to_set(g_node &g, g_node *set);
    void fix(g_node &g);
    void freeze(g_node &g);

    /// Whether the dimension could be added. Only the first geometry must not be null.
    check_result check(const trial_request &request, std::array<g_node *, 4> geometries);

    // Solving (dimension_system_impl_evaluation.cpp)

    evaluation_type evaluate(geometry_list listed, solve_mode mode);
    evaluation_type re_evaluate(geometry_list listed, bool incremental, solve_mode mode);
    evaluation_type old_re_evaluate(geometry_list listed, bool incremental, solve_mode mode);
    m_and_e_result move_and_evaluate(geometry_list listed, const double *const *matrices,
                                     const double *values_1, const double *values_2, solve_mode mode);
    drag_report drag(const drag_call &call);
    void undo_evaluation(undo_mode mode);
    /// Of the whole sketch; empty when the operation is aborted before it counts.
    std::optional<balance_record> constraint_balance();
    chirality_result change_chirality(d_node &d, g_node *g1, g_node *g2);
    void changed_g(g_node &g, changed_mode mode);
    /// Resets every partition with these `reset_option`s.
    void reset(unsigned options);

    /// Whatever changes the sketch calls this, so that the next solve does not count as a repeated one.
    void drop_evaluation_caches();

    // Partitions

    /// Owns every `node_graph`, the main graph among them.
    node_list partitions;
    /// Where new geometry starts; lives as long as the instance.
    node_graph *main_graph = nullptr;
    /// Independent parts of the sketch are dealt out to partitions of their own.
    bool partitioned = true;
    /// Partitions that may have fallen apart; each at most once, never the main graph.
    std::vector<node_graph *> pending_partitions;

    /// Takes the partition off the queue and deletes it with all that it still holds.
    void delete_partition(node_graph *partition);
    bool needs_repartition() const;
    /// Has the partition dealt out anew before the next evaluation.
    void queue_partition(node_graph *partition);
    /// An empty partition; the main graph while partitioning is off.
    node_graph *new_partition();
    /// Answers the partition that holds all given ones, which may repeat each other or be null; the others
    /// are deleted.
    node_graph *merge_partitions(node_graph *first, node_graph *second, node_graph *third = nullptr,
                                 node_graph *fourth = nullptr);
    /// A fixed line that is about to be moved must move, or stay, for all that hangs on it. So it gives up
    /// its copies, until the next repartitioning of what they were part of.
    void unite_with_copies(std::span<g_node *const> geometries);
    /// Into the main graph, which it answers.
    node_graph *merge_all_partitions();

    // Shared by the partitions

    /// Serial numbers rise in the order of creation and are compared across partitions.
    serial_counters serials;

    /// Off while an operation runs that lists geometry: a minimum move then follows that list instead of
    /// weighing the ends of unsatisfied connections.
    bool end_weighting = true;

private:
    using partition_order = std::vector<node_graph *>;

    /// Merges the partitions of the geometries and puts the versions that lie in the result in their place.
    node_graph &bring_together(std::array<g_node *, 4> &geometries);
    /// While a dimension is offered, the application can add no other.
    connector *adopt_pending(void *application, const std::array<g_node *, 4> &ends);
    void queue_partitions_of(g_node &g);

    partition_order list_partitions() const;
    bool begin_evaluation();
    void prepare_partitions(const partition_order &order, evaluation_operation operation);
    void finish_partitions(const partition_order &order);
    evaluation_type abandon(const partition_order &solved);
    bool queue_spoilt_partitions(const partition_order &order);
    bool queue_parted_directions(const partition_order &order);
    template <class Core>
    evaluation_type solve_partitions(const partition_order &order, evaluation_operation operation,
                                     snapshot_occasion occasion, bool any_listed, Core solve,
                                     int skipped = 0);

    std::optional<re_evaluate_cache> re_evaluate_cache_;
    std::optional<dynamic_evaluate_cache> dynamic_evaluate_cache_;
};

} // namespace sketch_solver
