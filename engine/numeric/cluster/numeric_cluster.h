#pragma once

#include "engine/base/status_codes.h"
#include "engine/base/vector2.h"
#include "engine/numeric/cluster/cluster_records.h"
#include "engine/numeric/equations/equation.h"

#include <algorithm>
#include <forward_list>
#include <memory>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

namespace sketch_solver {

class curve_handle;
class dependence_equation;
class link_end;
class node_list;
struct iteration_storage;

/// How hard the analysis tries. Every cluster gets the quick pass first; the thorough one is for what is
/// left when nothing else helps.
enum class cluster_pass {
    thorough = 0, ///< gathers through split copies and drops logical constraints that others imply
    quick = 1     ///< stays inside one split part and refuses any redundancy
};

enum class analysis_result {
    refused = 0,
    accepted = 1, ///< well posed, or redundant in a way that cannot contradict
    partial = 2   ///< over-defined, but only in a part that can be named
};

enum class iteration_result {
    failed = 0,
    rank_deficient = 1,
    within_resolution = 2, ///< within the resolutions, but not as far as the arithmetic allows
    converged = 3
};

/// What an analysis accepts besides independent rows and logical constraints that others imply.
enum class leniency {
    none,
    repetition,          ///< what repeats others and holds together with them is set aside, also with a value
    dependent_relations, ///< all hold together next to the drawing, and no value follows from the rest
    dependent_rows       ///< it is enough that all hold together next to the drawing
};

struct analysis_options {
    /// A partial result needs both this and `analyse_overdefined`.
    bool allow_partial = false;
    /// More rows than unknowns are looked at, as some may be implied. A partial result allows that as well.
    bool tries_surplus = false;
    /// Without it only a cluster that `requires_numeric` is looked at.
    bool analyse_unsolved = true;
    bool analyse_overdefined = false;
    leniency accepts = leniency::none;
};

/// What a solution is for. Two are compared to tell what is free.
enum class solution_use {
    none,
    is_step_of_drag, ///< what is free goes back to where the drag began, as far as it can
    notes_freedoms,  ///< it is the result: the members' records tell what can move from there
    shows_freedoms   ///< it is there to be compared with the result, from which it starts: all that can moves
};

struct iteration_options {
    /// Dependent rows are marked over-defined instead of just failing.
    bool allow_partial = false;
    /// The members are first carried along with the referred geometry.
    bool pre_move = false;
    /// After a failure the members go back to where they stood at the call.
    bool restore = false;
    solution_use use = solution_use::none;
    /// How far the members go to show their freedoms, as a share of how far they usually do.
    double reach = 1.0;
};

inline bool has_converged(iteration_result result) {
    return result == iteration_result::converged || result == iteration_result::within_resolution;
}

/// Geometries and constraints that no construction can place, to be solved as one system of equations.
///
/// A cluster is analysed once (`solve`) and, when accepted, iterated at every evaluation (`iterate`) by the
/// group node that owns it from then on. The class holds the records and the system; the work is done by
/// `cluster_builder`, `redundancy_analysis`, `newton_driver` and `drag_driver`, to which its fields are open.
/// It owns no geometry and no connection. While its equations are built or solved these point to their
/// records, so only one cluster can be at work at a time.
class numeric_cluster {
public:
    numeric_cluster(g_node *start, cluster_pass effort);
    numeric_cluster(const numeric_cluster &) = delete;
    numeric_cluster &operator=(const numeric_cluster &) = delete;
    virtual ~numeric_cluster();

    // Gathering

    /// Collects all that is unsolved and hangs together with the origin.
    virtual void gather();
    /// Makes the cluster of one geometry and up to three of its connections; null ends are left out.
    void gather_local(g_node *geometry, link_end *first, link_end *second, link_end *third = nullptr);
    /// After gathering: drops shared values that reach outside the cluster, and turns the computed
    /// connections that constrain it into constraints.
    void filter_members();
    virtual bool is_local() const { return false; }

    // Analysis and iteration

    /// Whether `solve` has looked for rows to blame, and found a constraint with a value among them.
    bool blames_values();

    /// Gathers the cluster and decides whether it can be solved; moves nothing. `ratio`, when given,
    /// receives the smallest singular value of an accepted system over the largest.
    analysis_result solve(double *ratio, analysis_options options);
    /// Moves the members until the constraints hold; after a failure their trial moves are dropped.
    iteration_result iterate(iteration_options options);
    /// Measures `scale` and `centre`, which `iterate` needs.
    void set_scale();
    /// Brings the geometries that are best suited to anchor a free cluster to the front.
    void order_members();

    /// Whether a constraint is among those that only numeric solving can handle.
    bool requires_numeric() const;
    /// The freedoms of the dimensions that the analysis dropped as redundant.
    int redundant_freedoms() const;
    void detect_drag();

    // Statuses and hand-over

    /// Gives the status to members and constraints, to the latter at most RESOLVED; then moves the nodes
    /// to `list` when one is given.
    void set_status(node_status status, node_list *list = nullptr);
    static void set_member_status(g_node &member, node_status status);
    /// Moves the members, and the referred geometries that are not held.
    void move_nodes_to(node_list &list);
    /// Gives the cluster up as NON_ALGEBRAIC; what can be solved without it goes to `work_list`.
    void release(node_list &list, node_list &work_list);
    /// Files the members as solved by this cluster; their neighbours go to `work_list` to be looked at again.
    void mark_resolved(node_list &resolved_list, node_list &work_list);
    void hand_over_partial(node_list &list);
    /// Marks what takes part in a dependent row as OVER_DEF and the rest as NOT_CHANGED. `spread` extends
    /// OVER_DEF along coincidences and parallels and needs the records linked.
    void mark_partial(bool spread);
    /// After a solution: marks what takes part in a dependent row as OVER_DEF, and leaves the rest solved.
    void mark_repetition();

    // Membership: valid from gathering on, in constant time

    bool has_member(const g_node *geometry) const { return member_nodes.contains(geometry); }
    bool has_constraint(const connector *connection) const { return constraint_nodes.contains(connection); }

    // Records: valid between `prepare_records` and `release_records`

    /// Links geometries and connections to their records and starts these afresh.
    void prepare_records();
    void release_records();
    /// The record that holds the geometry's unknowns, through its set and its alias; null when it has none.
    member_record *record_of(const g_node *geometry);
    g_node *record_node_of(const g_node *geometry);
    /// The record with this `own_code`; null for 0.
    member_record *record_by_code(int own_code);
    /// The record with this `sharing_code`.
    member_record &record_by_sharing_code(int code) {
        return code >= 0 ? members[code] : referred[-code - 1];
    }
    /// The geometry that an alias stands for; any other geometry answers itself.
    g_node *representative(g_node *geometry);
    /// Those with the position label of `geometry`: the referred ones, last first, and then the members.
    std::span<const g_node *const> geometries_at(const g_node &geometry) const;
    /// The other members that share the components of `geometry`: what is identical to it, and its offsets.
    std::vector<g_node *> members_alike(g_node &geometry) const;
    static geometry_vars *vars_of(const g_node *geometry);
    static int own_code_of(const g_node *geometry);

    // The system of equations

    /// The list that the equation of a connection joins; null when it gets none.
    equation_list *equation_list_for(const connector *connection);
    /// How many inequalities bound its values.
    int bound_count() const;
    bool is_bounded() const { return bound_count() > 0; }
    /// The side of the square matrices that hold the system.
    int work_size() const { return std::max(rows, unknowns); }
    /// Gives an equation the next rows.
    void append_rows(equation &member) {
        member.first_row = rows;
        rows += member.row_count;
    }
    /// Visits the members of `equations` in the order in which they were made; `action` must not move them.
    template <class Action>
    void for_each_equation(Action action) {
        node *member = equations.last();
        for (int left = equations.count(); left > 0; --left, member = member->previous())
            action(*static_cast<equation *>(member));
    }
    /// Deletes the equations of all lists.
    void clear_equations();
    /// Lets the members that carry a shared value take their starting value.
    void begin_stage_members();
    /// Has the dependent curves derived anew from where the members stand.
    void regenerate_curves() const;
    /// Made when first asked for. A large cluster keeps it from one `iterate` to the next.
    iteration_storage &storage();

    g_node *const origin;
    const cluster_pass pass;

    std::vector<member_record> members;         ///< the geometries that are solved
    std::vector<member_record> referred;        ///< the known geometries that constraints lead to
    std::vector<constraint_record> constraints; ///< in the order of their rows
    std::vector<connector *> computed;          ///< connections that only measure the solved members

    equation_list equations;    ///< those whose rows make the system
    equation_list inactive;     ///< set aside while the inequalities on their values hold
    equation_list inequalities; ///< one `inequality_entry` each
    equation_list objective;    ///< the drag constraint: to be made small, not zero

    /// The members that depend on other geometry, each after those that it depends on; known from the first
    /// build on.
    std::vector<g_node *> dependent_curves;
    /// Completes the derivatives of the rows that measure them; null when there are none.
    std::unique_ptr<dependence_equation> dependences;

    /// The inequalities that a solution has exceeded during one `iterate`, with the value at which each now
    /// holds its variable. The equations know no others, unless the bounds come and go.
    std::unordered_map<const connector *, double> held_bounds;
    /// Each step decides anew which inequalities count as equations.
    bool bounds_come_and_go = false;
    /// A dragged radius or direction, which is held at its target, has run into a bound: it is pulled there
    /// without any, and then let go for the one that it has run into.
    bool gives_way_to_bounds = false;

    /// How often the equations have been deleted: what was noted about them holds while this stays.
    int generation = 0;
    int unknowns = 0;
    int rows = 0;
    int regular_rows = 0;       ///< the rows without those of active inequalities
    int fixed_code_count = 0;   ///< fixed quantities that the analysis met
    int fixed_radius_count = 0; ///< the circle radii among them
    /// Per row, from the last rank test: false when the row takes part in a dependency.
    std::vector<bool> row_flags;

    double scale = 0.0;             ///< the larger side of the box around the cluster
    double scale_with_origin = 0.0; ///< the same with (0, 0) in the box: bounds the rounding errors
    double reach_of_lines = 0.0;    ///< how far out what turns is seen, however small the cluster
    vector2 centre{};

    bool has_dependent_rows = false; ///< they depend on each other, and the analysis has solved them all
    bool analysing = false;          ///< the equations are those of the analysis
    /// The derivatives are for a step. The rank is judged as if the lines that are to be parallel were so.
    bool stepping = false;
    /// Of the solutions of a step it takes the one that changes the least since the drag began. So nothing
    /// else needs to hold what is loose.
    bool changes_least = false;
    bool moved = false;                 ///< the last iteration has moved a member
    bool drag = false;                  ///< the drag constraint is among the constraints
    bool has_real_geometry = false;     ///< not only values and hubs
    bool has_curves = false;            ///< a constraint ends on an ellipse or a curve
    bool has_contact_equations = false; ///< since the last iteration began
    /// A point where two geometries touch gets its two coincidences, and no equation for the contact.
    bool takes_contacts_as_stated = false;
    bool near_circular_ellipse = false; ///< a member's rotation is badly determined

protected:
    void add_member(g_node *geometry);
    void add_referred(g_node *geometry);
    void add_constraint(connector *connection);

private:
    void drop_outreaching_values();
    void file_computed_connections();
    struct curve_help {
        const g_node *curve;
        const curve_handle *help;
    };
    /// The help points that the constraints have on ellipses and curves.
    std::vector<curve_help> help_on_curves() const;
    void set_parameter_scales();
    void find_dependent_curves();
    void prepare_image_records(const connector &connection);
    /// The scale of a cluster that has no extent to measure.
    static double default_scale();
    void use_angular_factor() const;
    void trim_storage();

    /// What the equations of the analysis found to be taken twice.
    int implied_freedoms = 0;
    std::unique_ptr<iteration_storage> kept_storage;
    /// Of the members of sets that constraints lead to.
    std::forward_list<member_record> images;
    /// Something that only members which share components have in common.
    using kinship = std::pair<int, const g_node *>;

    // Sorted when first needed after `prepare_records`
    mutable std::vector<const g_node *> by_position_label;
    mutable std::vector<std::pair<kinship, g_node *>> by_kinship;

    // The nodes of the records once more, since they are asked for while the records are not linked.
    std::unordered_set<const g_node *> member_nodes;
    std::unordered_set<const g_node *> referred_nodes;
    std::unordered_set<const connector *> constraint_nodes;
};

} // namespace sketch_solver
