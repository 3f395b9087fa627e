#pragma once

#include "engine/base/one_byte.h"
#include "engine/base/operation_codes.h"
#include "engine/base/placement_level.h"
#include "engine/base/pooled.h"
#include "engine/base/status_codes.h"
#include "engine/base/type_codes.h"
#include "engine/graph/node.h"

#include <memory>
#include <optional>

namespace sketch_solver {

class component_collector;
class d_node;
class dimension_value_access;
class e_node;
class g_node;
class link_end;
class node_functor;
class graph_contents;
class numeric_cluster;
class r_node;
struct constraint_record;

/// The public status that stands for an internal one.
d_status_code d_status_of(node_status state);

/// Rank of a public status: the lower, the worse. D_UNKNOWN ranks last, so it never hides anything.
int d_status_severity(d_status_code status);

/// The worse of two public statuses; `second` when they are equally bad.
d_status_code more_severe_d_status(d_status_code first, d_status_code second);

/// What a shared value that is not solved yet counts as in `check_satisfied`.
enum check_stage : int {
    CHECK_USE_STORED_VALUE, ///< the value last stored with the connection
    CHECK_IN_CLUSTER,       ///< what the cluster that is being analysed takes it to be at the moment
};

/// Whether `check_satisfied` writes a line to the warning stream when the connection does not hold.
enum check_level : int { CHECK_QUIETLY, CHECK_AND_WARN };

/// Base of every node that carries a constraint: dimensions (`d_node`), radii (`r_node`) and equations
/// (`e_node`).
///
/// A connector lives on a list of a partition, which owns it; it owns its value access and its link ends.
/// It is destroyed by `remove`, never by `delete`. Operations that take `waiting` put geometry that may have
/// become solvable onto that list of nodes still to solve.
class connector : public node, public pooled<connector> {
public:
    ~connector() override;

    // First what nearly every pass over the connections reads: with the links of the list it fills one cache
    // line.
    one_byte<node_status> state = UNKNOWN; ///< the internal status
    one_byte<dimension_type_code> type;

    /// Public status; `older_public_status` is what the application was told last.
    one_byte<d_status_code> public_status = D_UNKNOWN;
    one_byte<d_status_code> saved_public_status = D_UNKNOWN;
    one_byte<d_status_code> older_public_status = D_UNKNOWN;

    /// The copies that undo exchanges `state` with.
    one_byte<node_status> saved_state = UNKNOWN;
    one_byte<node_status> older_state = UNKNOWN;

    one_byte<changed_mode> change_mode = UNCHANGED;

    /// The link end on the first geometry; a dimension's second end is its partner.
    link_end *first_end = nullptr;

    /// Where the required value and the help points come from. Never null.
    std::unique_ptr<dimension_value_access> access;

    /// The link end on the application's variable that holds the value, when the value is an unknown. A value
    /// that connections share hangs on their `value_node_link` instead.
    link_end *value_end = nullptr;

    /// Rises in order of creation within one engine instance; 0 for a connector made on no list.
    int serial = 0;

    /// The value is bounded, which no closed-form placement can respect. Cleared by `begin_evaluation`.
    bool needs_numeric_solving = false;

    // --- Identity ---

    int sort_key() const override { return serial; }

    virtual d_node *as_d_node() { return nullptr; }
    virtual r_node *as_r_node() { return nullptr; }
    virtual e_node *as_e_node() { return nullptr; }
    const e_node *as_e_node() const { return const_cast<connector *>(this)->as_e_node(); }
    const d_node *as_d_node() const { return const_cast<connector *>(this)->as_d_node(); }
    const r_node *as_r_node() const { return const_cast<connector *>(this)->as_r_node(); }
    bool is_d_node() const { return as_d_node() != nullptr; }
    bool is_r_node() const { return as_r_node() != nullptr; }
    bool is_angular_d_node() const;

    /// The partition whose list holds the connector; null when it is on no list.
    graph_contents *owner_node() const;

    /// Made by the engine for one evaluation, as opposed to added by the application.
    virtual bool is_internal() const = 0;

    /// Among the application's connections: one that is being proposed to it, and that it does not know yet.
    bool is_on_trial() const;

    // --- Statuses ---

    void set_state(node_status new_state) { state = new_state; }

    /// Lowers the state to `limit` when it is higher.
    void cap_state(node_status limit);

    d_status_code d_status() const { return d_status_of(state); }

    /// Keeps the worse of `public_status` and `status`, and answers it.
    virtual d_status_code merge_d_status(d_status_code status);

    /// Tells the application when `public_status` differs from the saved one (`against_saved`) or the older.
    void report_d_status(bool against_saved);

    /// Saves both statuses, and whether the help points have moved.
    void keep_state();

    /// Exchange the statuses with their saved, respectively older, copies.
    void restore_saved();
    void restore_older_state();

    /// Turns a failure of the last solve back into RESOLVED, and forgets the public status in any case.
    void clear_failure();

    /// No evaluation has given the connection a status since it was made or changed.
    bool statuses_clear() const;

    /// Records that the application changed the value; its status becomes D_UNKNOWN, which is reported.
    void mark_changed(changed_mode mode);

    /// Ends the change mark; after a re-evaluation only a mark that was to last until then.
    void expire_change(bool re_evaluation_only);

    // --- Values ---

    dimension_value_access *value_access() const { return access.get(); }

    /// Reads the value and the help anew; `with_direction` also the direction of a directed distance.
    virtual void update_value_access(bool with_direction);

    /// Changes the value of a connection that the engine made with a value record.
    void set_value(double value);

    /// The value measured on the present geometry; none when it cannot be measured.
    virtual std::optional<double> current_value() const = 0;

    /// The connection takes its value from the geometry at another place, not from the application.
    virtual bool computes_value() const { return false; }

    /// The value is no fixed length, so scaling the geometry does not contradict it.
    virtual bool has_no_fixed_value() const = 0;

    /// The value is no unknown, or it is one that fixed or rigidly joined ends determine.
    virtual bool value_link_determined() const = 0;

    /// The node that holds the value of the variable at `value_end`; null without one.
    g_node *value_node_object() const;

    /// The placement level (0 to 2) at which the value is known.
    virtual placement_level solve_level() const;

    /// Whether the constraint holds on the present geometry, within the resolutions. What cannot be measured,
    /// or measures as NaN, does not hold. Changes nothing.
    virtual bool check_satisfied(check_stage stage = CHECK_USE_STORED_VALUE,
                                 check_level level = CHECK_QUIETLY) const = 0;

    /// The public status is one that the application can live with; with `check`, a solved connection must
    /// also pass `check_satisfied`.
    bool result_acceptable(bool check) const;

    // --- One evaluation ---

    /// Saves the statuses and makes the connection UNRESOLVED.
    virtual void begin_evaluation();

    /// Moves the link ends back to the geometry that they were made on.
    virtual void restore_ends() = 0;

    /// Takes the connection out of solving with a final state. False when it was out already.
    virtual bool retire(node_status final_state) = 0;

    /// Retires a connection that others imply; it counts as RESOLVED.
    virtual void prune() = 0;

    /// Records on which side of each other the ends lie now.
    virtual void place() {}

    /// Gives the state that a cluster ended with, and releases a value that is shared.
    virtual void settle(node_status final_state) { set_state(final_state); }

    /// The connection has placed a geometry: it no longer ties the node that holds its value.
    virtual void settle_value_link() {}

    /// Enables the ends of a connection that gives its value to others, before its geometry is solved.
    virtual void reenable_links() {}

    /// Forgets `end` when it is the value link; answers whether it was.
    bool drop_value_link(const link_end *end);

    virtual void refile_ends(node_list &waiting) = 0;

    /// After the connection has placed a geometry, respectively been taken into a cluster: lets the node that
    /// holds its value react.
    virtual void refile_value_node(node_list &waiting);
    virtual void refile_value_node_if_free(node_list & /*waiting*/) {}

    // --- Numeric clusters ---

    /// The record under which a numeric cluster holds the connection (or its representative), else null.
    /// The cluster owns the record. Cleared by `begin_evaluation`.
    virtual constraint_record *cluster_record() const { return cluster_record_; }
    void set_cluster_record(constraint_record *record) { cluster_record_ = record; }

    /// Disables the link end whose geometry lies outside the cluster.
    virtual void detach_outside(const numeric_cluster &) {}

    /// Refiles the geometry that lies outside the cluster.
    virtual void refile_outside(const numeric_cluster &, node_list & /*waiting*/) {}

    // --- Walks ---

    /// Starts the functor's walk at each geometry of the connection.
    virtual void visit_ends(node_functor &functor) = 0;

    /// Adds the connection and all that it joins to the component being collected.
    virtual void collect_component(component_collector &collector) = 0;

protected:
    /// Joins the front of `owner`, which may be null. The derived constructor supplies `access`.
    connector(node_list *owner, dimension_type_code dimension_type);

    /// The value that the application, the value record or the variable asks for.
    double stated_value() const;

    /// Erases the variable that is tied to this very connection.
    void erase_variable();

    /// Tells the application, if the two differ.
    virtual void report_status(d_status_code old_status, d_status_code new_status) const;

    /// What the connection measures is decided by fixed, frozen or rigidly joined geometry.
    virtual bool ends_cannot_move() const = 0;

private:
    constraint_record *cluster_record_ = nullptr;
};

} // namespace sketch_solver
