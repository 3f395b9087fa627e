#pragma once

#include "engine/base/callback_table.h"
#include "engine/base/operation_codes.h"
#include "engine/base/spline_data.h"
#include "engine/base/status_codes.h"
#include "engine/base/type_codes.h"
#include "engine/base/vector2.h"
#include "host/export.h"

#include <cstdio>
#include <memory>

namespace sketch_solver {

class dimension_system_impl;

// Handles of a geometry, a dimension, a radius dimension, a variable and an equation. An application compares
// them and hands them back; it never looks behind them.
class g_node;
class d_node;
class e_node;
class p_node;
class r_node;
class v_node;

/// The application pointer of the instance whose operation is running; null outside every operation.
SKETCH_SOLVER_EXPORT void *current_application_pointer();

/// One instance of the constraint engine. It holds the graph of a sketch; the geometry and the values stay
/// with the application and are read and written through `frustum_functions`.
///
/// An operation is *refused* when it is given a handle that is null, erased or of another instance, or a code
/// or a number that means nothing. It then changes nothing and answers null, 0, the UNKNOWN status or
/// GRX_NOT_EVAL. A callback may make enquiries (`erased_node` only those for statuses and application
/// pointers), replace application pointers, register callbacks and use other instances, and one that reports
/// a proposal may add dimensions; whatever else it asks of the calling instance is refused, and it must not
/// destroy that instance.
///
/// An exception from a callback ends the operation like an abort and then reaches its caller.
///
/// One thread at a time may use the engine, however many instances there are.
class SKETCH_SOLVER_EXPORT dimension_system {
public:
    /// Lengths are resolved to `linear_resolution` (1e-20 to 1e20) and angles to `linear_resolution` /
    /// `model_size` (1e-10 to 1e10); if either is out of range, to 1e-8 and 1e-11. Without an application
    /// pointer the instance stands for itself.
    dimension_system(double linear_resolution, double model_size, void *application = nullptr);
    explicit dimension_system(void *application = nullptr);
    dimension_system(const dimension_system &) = delete;
    dimension_system &operator=(const dimension_system &) = delete;
    /// Erases every node, and reports each through `erased_node`.
    ~dimension_system();

    // Callbacks and options

    /// Replaces all entries by a copy of `table`.
    bool register_frustum_functions(const frustum_functions *table);
    /// The entries that the application has registered; those that hold a default read null.
    void enquire_frustum_functions(frustum_functions *table) const;
    /// An option that changes how sketches are solved also discards what is kept of earlier evaluations.
    void set_option(option_code code);
    void set_non_algebraic(bool on);

    // Building. `application` is what the callbacks will be given for the new node.

    /// Adds a geometry of the kind that `g_identify` answers. Without an application pointer it has no shape,
    /// and takes no dimension.
    g_node *add_g(void *application);
    /// Adds a curve at a constant distance from `parent`, which is an ellipse, a parametric curve, a spline
    /// or an offset, and in no set; else null. The offset is erased with its parent, and neither can join a
    /// set.
    g_node *add_offset_g(void *application, g_node *parent);
    /// Adds a dimension of the type that `dimension_type` answers; null when it cannot join such geometries.
    /// A distance to a circle counts to its rim, and an angle anticlockwise from the direction of `g1` to
    /// that of `g2`.
    d_node *add_d(void *application, g_node *g1, g_node *g2);
    /// The same for a GRX_DEPENDENCE of the curve `g1` on a variable: `g2` is the `v_node *` of `add_v`, cast
    /// to this type.
    d_node *add_dv(void *application, g_node *g1, g_node *g2);
    /// Adds a pattern along a line or curve, or about a point or circle; null for other kinds. Its step is an
    /// unknown: other dimensions on the instances determine it, or else it is the one that the drawing shows.
    /// The pattern is erased with `defining`.
    g_node *add_pattern(void *application, g_node *defining);
    /// Adds a symmetry of `g1` and `g2` about the line `g3`, or makes `g2` an instance of `g1` in the pattern
    /// `g3`. A GRX_MIDPOINT holds `g3` equally far from two points or lines, and not also between them.
    d_node *add_d3(void *application, g_node *g1, g_node *g2, g_node *g3);
    /// Makes the distance between `g1` and `g2` equal to that between `g3` and `g4`.
    d_node *add_d4(void *application, g_node *g1, g_node *g2, g_node *g3, g_node *g4);
    r_node *add_r(void *application, g_node *g);
    /// The parameter at which `d` meets the ellipse or curve `g`; the same node at every call. Null unless
    /// `d` has a help point or a help parameter on `g`. It is erased with `d`.
    p_node *parameter_node(void *application, g_node *g, d_node *d);
    /// Holds the parameter where the help says, or lets go of one that is held.
    void fix_p(p_node *p);
    /// Adds an EQUAL_PARAMETER between two parameters on one curve. It is erased with either.
    d_node *add_dp(void *application, p_node *p1, p_node *p2);

    /// Erases the geometry and all dimensions on it.
    void erase_g(g_node *g);
    void erase_d(d_node *d);
    void erase_r(r_node *r);
    void erase_p(p_node *p);

    /// Makes the geometry a member of `set`, or with null of no set. False for what cannot be a member, as a
    /// set cannot. Members are moved by their own `transform`, never by that of their set, and outlive it.
    bool move_to_set(g_node *g, g_node *set);

    /// Fixes the geometry, or frees it if it is fixed.
    void fix(g_node *g);
    /// Freezes the geometry, which only a drag or a move can then shift, or frees it if it is frozen.
    void freeze(g_node *g);

    // Splines. The engine holds their curves: it moves a rigid one by `transform` and has then moved its own
    // copy, and it announces any other change by `spline_changed`. A spline is erased with any of its points.

    /// Needs rigidity, periodicity and degree, and with them either control points (their number, places,
    /// rationality and knots) or conditions (their number, places and parameters). Places are nodes or
    /// vectors; of the conditions, only those of type GRX_BS_ITYPE_G_COI follow their nodes.
    ///
    /// `status` may be null and receives a `bs_status`. Only bad data makes no spline: one whose conditions
    /// cannot be met is added with its control points unfitted.
    g_node *add_spline_g(void *application, spline_data *data, int *status);
    /// Takes the fields that `data` names, which may be null, and fits the curve to where its points are now.
    /// Bad data changes nothing. From the spline's own `spline_update` it takes only the fields named there.
    bs_status update_spline(g_node *g, spline_data *data);
    /// Applies a 3 x 3 matrix to the control points, but not to points of the application or to conditions.
    bs_status transform_spline(g_node *g, const double *matrix);
    /// Fills the fields that `data` names, or none of them if the spline lacks one.
    bs_status enquire_spline(g_node *g, spline_data *data) const;
    bs_status spline_parameter_limits(g_node *g, double *start, double *end) const;
    /// Writes x and y of the point and of its derivatives, which may be as many as the degree.
    bs_status spline_evaluator(g_node *g, double t, int derivatives, discontinuity_side side,
                               double *values) const;
    /// The knots at which derivative `level`, from 1 to below the degree, may jump. Outputs may be null.
    bs_status spline_discontinuities(g_node *g, int level, int *count, double *parameters) const;

    // Variables and equations. Angles are in radians.

    /// A free variable, which starts every evaluation at `variable_start_value`.
    v_node *add_v(void *application);
    /// Makes the value of a distance, an angle or a radius an unknown; `dimension_value` is not asked for it
    /// any more. The same variable at every call. It is erased with its dimension.
    v_node *add_vd(void *application, d_node *d);
    v_node *add_vr(void *application, r_node *r);

    /// An equation or an inequality, as `equation_type` answers, without terms.
    e_node *add_e(void *application);
    /// The linear equation `value` + terms = 0. Only the second form has its statuses reported.
    e_node *add_e_value(double value);
    e_node *add_e_pointer_value(void *application, double value);

    // Each of these answers whether it has added a term. One that the equation has already is taken out.

    /// An inequality takes one variable, and a linear equation not both angles and lengths.
    bool add_v_to_e(void *application, e_node *e, v_node *v);
    /// For a linear equation, with the coefficient `value`.
    bool add_v_to_e_value(double value, e_node *e, v_node *v);
    /// For a non-linear equation, whose residual may then follow the geometry by `enquire_transform`.
    bool add_g_to_e(void *application, e_node *e, g_node *g);

    /// The residual of a non-linear equation may then follow the parameter by `help_parameter`. Of a linear
    /// equation it is a term like any variable, and an inequality takes one variable or parameter. On a
    /// closed curve a linear equation holds at any turn, unless it also names a length.
    bool add_p_to_e(void *application, e_node *e, p_node *p);

    /// Its equations stay, without their terms of it.
    void erase_v(v_node *v);
    void erase_e(e_node *e);

    /// During an evaluation, the value that is being tried.
    double value(v_node *v) const;

    // Whether an evaluated sketch could take one more dimension. Geometries that it does not need are null.

    check_result check_dimension(d_node *d, g_node *g1, g_node *g2, g_node *g3 = nullptr,
                                 g_node *g4 = nullptr);
    check_result check_type(dimension_type_code type, g_node *g1, g_node *g2 = nullptr, g_node *g3 = nullptr,
                            g_node *g4 = nullptr);
    /// For a distance measured along `direction`, which points to x and y.
    check_result check_directed(g_node *g1, g_node *g2, const double *direction);

    // Solving. Of what nothing ties to fixed geometry, the `count` listed geometries stay and the others come
    // to them. In GRX_MINIMUM_MOVE_SOLVE it is the listed ones that move.

    /// Analyses the whole sketch afresh and solves it. The statuses tell what has come of it.
    evaluation_type evaluate(int count = 0, g_node *const *nodes = nullptr,
                             solve_mode mode = GRX_STANDARD_SOLVE);
    /// Solves again after values have changed, with the analysis of the last evaluation where it still holds.
    evaluation_type re_evaluate(int count = 0, g_node *const *nodes = nullptr, bool incremental = true,
                                solve_mode mode = GRX_STANDARD_SOLVE);
    /// One step of a drag, which lasts for as long as the same geometries are dragged in the same way. Any
    /// other solve, an edit or `reset` ends it. All that is not fixed reads under-defined until another solve
    /// tells.
    ///
    /// For each geometry: its `drag_type`, its whole motion since the drag began as a 3 x 3 matrix, and a
    /// value where the type changes a radius. `result` may be null and receives a `drag_result`. A circle may
    /// be listed twice, as GRX_DT_GENERAL and as GRX_DT_RADIUS; of any other repetition only the first
    /// counts.
    evaluation_type dynamic_evaluate(int count, g_node *const *nodes, const double *const *matrices,
                                     const double *values, const int *drag_types, int *result,
                                     drag_request request, solve_mode mode);
    /// Moves each geometry by its matrix, gives it the radii in `values_1` and `values_2`, and solves from
    /// there. A curve that depends on other geometry is moved by that, unless some of it is held.
    m_and_e_result move_and_evaluate(int count, g_node *const *nodes, const double *const *matrices,
                                     const double *values_1, const double *values_2, solve_mode mode);
    /// Puts geometry and statuses back to before the last solve; or, with GRX_UNDO_TO_INITIAL, to before the
    /// last `evaluate` or the first step of the last drag, but not to before loose geometry was redrawn. Done
    /// twice, it brings the solution back. The values of the dimensions are the application's, which restores
    /// them itself.
    void undo_evaluation(undo_mode mode);

    // Earlier forms of re-evaluating and dragging. They answer whether all was solved incrementally.

    bool old_re_evaluate(int count, g_node *const *nodes, bool incremental, solve_mode mode);
    bool old_transform_and_evaluate_mode(int count, g_node *const *nodes, const double *matrix,
                                         const double *values, drag_request request, int *result,
                                         solve_mode mode);
    bool old_transform_and_evaluate2(int count, g_node *const *nodes, const double *const *matrices,
                                     const double *values, drag_request request, int *result,
                                     solve_mode mode);
    bool old_transform_and_evaluate3(int count, g_node *const *nodes, const double *const *matrices,
                                     const double *values, const int *drag_types, drag_request request,
                                     int *result, solve_mode mode);

    // Telling the engine that the application has changed a geometry or a value.

    /// To be called each time that it is redrawn, also while an earlier mark lasts.
    void changed_g(g_node *g, changed_mode mode);
    void changed_d(d_node *d, changed_mode mode);
    void changed_r(r_node *r, changed_mode mode);
    void changed_e(e_node *e, changed_mode mode);

    /// Discards what is kept of earlier evaluations: everywhere, or in the part that holds one node.
    void reset(bool drop_internal);
    void reset_g(g_node *g);
    void reset_d(d_node *d);
    void reset_r(r_node *r);
    void reset_e(e_node *e);
    void reset_v(v_node *v);
    void reset_p(p_node *p);

    /// Asks the next evaluation for the other solution of `d`, on the side of `g1` and `g2` where they are
    /// given.
    chirality_result change_chirality(d_node *d, g_node *g1, g_node *g2);
    /// Counts the freedoms of the geometry that is not fixed, those that the dimensions take, and those that
    /// the sketch has as one rigid body. Each output may be null; the last is also the answer.
    int constraint_balance(int *geometry_freedoms, int *constrained_freedoms, int *rigid_freedoms);

    // Proposals. The application takes one by adding the dimension inside the callback that reports it: the
    // same type, value, direction and help on the same geometries in the same order. No geometry moves.

    /// Proposes dimensions, at their drawn values and in the order of their weights, until the evaluated
    /// sketch has no freedom left but those of a rigid motion.
    autodim_result autodimension();
    /// With masks, the next `autodimension` considers only what they admit. `first`, and for
    /// GRX_ADM_BETWEEN_PAIRS `second`, hold the `count` geometries of the method. A directed distance takes
    /// either `direction`, which points to x and y, or `line`.
    void add_autodimension_mask(autodim_geometry first_kind, autodim_geometry second_kind,
                                autodim_dimension dimensions, autodim_method method, int count = 0,
                                g_node *const *first = nullptr, g_node *const *second = nullptr,
                                const double *direction = nullptr, g_node *line = nullptr);

    // These report the relations of `type` that the drawing satisfies, whether or not the sketch could take
    // them, and answer the number of reports: in the whole sketch, or those in which the given geometries
    // take part. An axis or a middle is given first. After a search through the sketch it is no longer
    // evaluated.

    int deduce_constraints0(double tolerance, double angular_tolerance, dimension_type_code type);
    int deduce_constraints1(double tolerance, double angular_tolerance, dimension_type_code type, g_node *g);
    int deduce_constraints2(double tolerance, double angular_tolerance, dimension_type_code type, g_node *g1,
                            g_node *g2);
    int deduce_constraints3(double tolerance, double angular_tolerance, dimension_type_code type, g_node *g1,
                            g_node *g2, g_node *g3);
    int deduce_constraints4(double tolerance, double angular_tolerance, dimension_type_code type, g_node *g1,
                            g_node *g2, g_node *g3, g_node *g4);

    /// Proposes the constraints of `types`, a mask of `autoconstrain_types`, that the drawing nearly
    /// satisfies and that over-define nothing. The statuses are then those that the next `evaluate` will make
    /// true.
    ///
    /// Each list may be empty. Every constraint takes one geometry from `focus` and the others from
    /// `considered`; `preferred` geometry is constrained first and leads its class. Symmetries are sought
    /// about `axes`; equal distances among `pairs`, or from `reference_pairs` to those, two entries for each
    /// pair.
    void autoconstrain(double tolerance, double angular_tolerance, int types, g_node *const *focus = nullptr,
                       int focus_count = 0, g_node *const *considered = nullptr, int considered_count = 0,
                       g_node *const *preferred = nullptr, int preferred_count = 0,
                       g_node *const *axes = nullptr, int axis_count = 0,
                       g_node *const *reference_pairs = nullptr, int reference_count = 0,
                       g_node *const *pairs = nullptr, int pair_count = 0);

    // Enquiries

    g_status_code status_g(g_node *g) const;
    d_status_code status_d(d_node *d) const;
    d_status_code status_r(r_node *r) const;
    d_status_code status_e(e_node *e) const;
    g_status_code status_v(v_node *v) const;
    g_status_code status_p(p_node *p) const;
    /// A mask of `underdefined_bits`; -1 for a geometry that no evaluation has classified.
    int underdefined_status(g_node *g) const;

    evaluation_type last_evaluation_type() const;
    /// The same as it concerned one node; a null node asks about the whole instance.
    evaluation_type last_evaluation_type_g(g_node *g) const;
    evaluation_type last_evaluation_type_d(d_node *d) const;
    evaluation_type last_evaluation_type_r(r_node *r) const;
    evaluation_type last_evaluation_type_e(e_node *e) const;
    evaluation_type last_evaluation_type_v(v_node *v) const;
    evaluation_type last_evaluation_type_p(p_node *p) const;

    /// What the last evaluation did to the geometry, as a 3 x 3 matrix, changes of its radii and a scale.
    /// Outputs may be null. Answers a mask of `transform_part_bits`.
    int enquire_transform(g_node *g, double *matrix, double *offset_1, double *offset_2, double *scale) const;
    /// The same, counted from where the geometry stood before the last full evaluation.
    int enquire_transform_from_initial(g_node *g, double *matrix, double *offset_1, double *offset_2,
                                       double *scale) const;
    /// Writes x and y of the place where `d` meets `g`, if there is one.
    void help_point(g_node *g, d_node *d, double *point) const;
    /// The curve parameter of that place.
    double help_parameter(g_node *g, d_node *d) const;

    // Each of these answers how many nodes there are, and writes at most `size` of them, with their
    // application pointers, into the arrays that are not null.

    int list_g_nodes(int size, g_node **nodes, void **applications) const;
    int list_d_nodes(int size, d_node **nodes, v_node **variables, void **applications) const;
    int list_r_nodes(int size, r_node **nodes, v_node **variables, void **applications) const;
    int list_p_nodes(int size, p_node **nodes, void **applications) const;
    int list_e_nodes(int size, e_node **nodes, void **applications) const;
    int list_v_nodes(int size, v_node **nodes, void **applications) const;
    /// The geometries that share a dimension with `g`, and those that are made from it or that it is made
    /// from: offsets and their parent, patterns and what defines them, splines and their points. Of a set,
    /// also the members.
    int get_g_of_g(g_node *g, int size, g_node **nodes, void **applications) const;
    int get_d_of_g(g_node *g, int size, d_node **nodes, void **applications) const;
    int get_r_of_g(g_node *g, int size, r_node **nodes, void **applications) const;
    int get_g_of_d(d_node *d, int size, g_node **nodes, void **applications) const;
    int get_g_of_r(r_node *r, g_node **node, void **application) const;
    /// The set of which `g` is a member.
    int get_s_of_g(g_node *g, g_node **node, void **application) const;
    int get_p_of_g(g_node *g, int size, p_node **nodes, void **applications) const;
    int get_p_of_d(d_node *d, int size, p_node **nodes, void **applications) const;
    int get_d_of_p(p_node *p, int size, d_node **nodes, void **applications) const;
    int get_g_of_p(p_node *p, g_node **node, void **application) const;
    int get_e_of_g(g_node *g, int size, e_node **nodes, void **applications) const;
    int get_e_of_p(p_node *p, int size, e_node **nodes, void **applications) const;
    int get_p_of_e(e_node *e, int size, p_node **nodes, void **applications) const;
    int get_e_of_v(v_node *v, int size, e_node **nodes, void **applications) const;
    int get_v_of_d(d_node *d, v_node **node, void **application) const;
    int get_v_of_r(r_node *r, v_node **node, void **application) const;
    int get_g_of_e(e_node *e, int size, g_node **nodes, void **applications) const;
    int get_v_of_e(e_node *e, int size, v_node **nodes, void **applications) const;
    int get_d_of_v(v_node *v, int size, d_node **nodes, void **applications) const;
    int get_r_of_v(v_node *v, r_node **node, void **application) const;

    void *application_pointer_g(g_node *g) const;
    void *application_pointer_d(d_node *d) const;
    void *application_pointer_r(r_node *r) const;
    void *application_pointer_e(e_node *e) const;
    void *application_pointer_v(v_node *v) const;
    void *application_pointer_p(p_node *p) const;
    void change_g_pointer(g_node *g, void *application);
    void change_d_pointer(d_node *d, void *application);
    void change_r_pointer(r_node *r, void *application);
    void change_e_pointer(e_node *e, void *application);
    void change_v_pointer(v_node *v, void *application);
    void change_p_pointer(p_node *p, void *application);

    // The journal: a text file with two lines for every operation and every callback. The first of these
    // three operations that a process calls shuts out the other two. Each answers whether the instance now
    // journals.

    /// Starts, changes or stops by `flags`, a mask of `journal_flags`; a null name stops. All instances write
    /// into the file that the first of them has opened. Snapshots take `samples` as `debug_xmit` does.
    int journal_by_name(const char *file_name, int flags, int samples);
    /// The same into a file of this instance's own, which must stay open until the journal stops.
    int journal_by_ptr(std::FILE *file, int flags, int samples);
    /// Starts a journal without snapshots, or stops the one that runs.
    int journal(const char *file_name);

    /// Writes the whole sketch, as the application now holds it, into a transmit file; a parametric curve in
    /// `samples` steps. False when the file cannot be opened.
    bool debug_xmit(const char *file_name, int samples) const;

private:
    /// The debug functions look at the graph behind the handles.
    friend dimension_system_impl &debug_instance(dimension_system &instance);

    std::unique_ptr<dimension_system_impl> impl_;
};

} // namespace sketch_solver
