#pragma once

#include "engine/base/callback_codes.h"
#include "engine/base/status_codes.h"
#include "engine/base/type_codes.h"
#include "engine/base/vector2.h"

namespace sketch_solver {

class g_node;

/// The only way in which the engine reads and writes the application's sketch.
///
/// `g`, `d`, `e`, `v` and `p` are the pointers that the application gave when it added a geometry, dimension,
/// equation, variable or parameter. Angles are in radians; an `int` that answers a question is 0 for no.
/// `current_application_pointer` tells a callback which instance is calling.
///
/// Entries marked optional have a default. Any other entry may stay empty for as long as the sketch has no
/// use for it; if it is needed, `debug_message` is told, and what depends on its answer is not solved.
struct frustum_functions {
    // Reading geometry. The application answers with the geometry as it holds it.

    /// Asked once, when the geometry is added.
    geometry_type_code (*g_identify)(void *g) = nullptr;
    void (*point_point)(vector2 *position, void *g) = nullptr;
    /// Any point of the line.
    void (*line_point)(vector2 *point, void *g) = nullptr;
    /// Of any length; the zero vector counts as (1, 0).
    void (*line_direction)(vector2 *direction, void *g) = nullptr;
    void (*circle_center)(vector2 *centre, void *g) = nullptr;
    double (*circle_radius)(void *g) = nullptr;
    void (*ellipse_center)(vector2 *centre, void *g) = nullptr;
    /// Of the major axis.
    void (*ellipse_direction)(vector2 *direction, void *g) = nullptr;
    double (*ellipse_major_radius)(void *g) = nullptr;
    double (*ellipse_minor_radius)(void *g) = nullptr;

    // Reading dimensions.

    /// Asked once, when the dimension is added.
    dimension_type_code (*dimension_type)(void *d) = nullptr;
    /// The sign of a distance or a radius is ignored.
    double (*dimension_value)(void *d) = nullptr;
    /// Whether the dimension has a help point on a curved geometry, near the place where it touches.
    int (*dimension_point)(vector2 *help_point, void *d, void *g) = nullptr;
    /// The help point has moved.
    void (*dimension_point_update)(const vector2 *help_point, void *d, void *g) = nullptr;
    /// Along what a distance is measured: writes the fixed direction, or the `g_node` of the line. Optional.
    distance_direction (*directed_distance)(void *d, vector2 *direction, void **line) = nullptr;
    /// The number of pattern steps from `g1` to `g2`.
    int (*pattern_multiplier)(void *d, void *g1, void *g2) = nullptr;
    /// Optional.
    zero_diamond_choice (*resolve_zero_diamond)(void *g1, void *g2, void *g3, void *g4,
                                                zero_diamond_choice proposal) = nullptr;

    // Results, after an evaluation, for what has changed. A scale comes first, then the motion, then radii.

    /// The rigid motion to the solved place: a 3 x 3 matrix, row by row, applied to the column (x, y, 1).
    void (*transform)(const double *matrix, void *g) = nullptr;
    /// About the origin.
    void (*scale_transform)(double scale, void *g) = nullptr;
    void (*set_radius)(double radius, void *g) = nullptr;
    void (*set_major_radius)(double radius, void *g) = nullptr;
    void (*set_minor_radius)(double radius, void *g) = nullptr;
    /// Optional.
    void (*g_status)(g_status_code old_status, g_status_code new_status, void *g) = nullptr;
    /// Masks of `underdefined_bits`. Optional.
    void (*new_underdefined_status)(int old_mask, int new_mask, void *g) = nullptr;
    /// Optional.
    void (*d_status)(d_status_code old_status, d_status_code new_status, void *d) = nullptr;

    // Parametric curves. Outputs that the engine does not need are null.

    /// Whether the curve is bounded; otherwise it is periodic.
    int (*parametric_limits)(double *upper, double *lower, void *g) = nullptr;
    /// Where the answer is not above 0, the period is 1.
    double (*parametric_period)(void *g) = nullptr;
    void (*parametric_direction)(vector2 *direction, void *g) = nullptr;
    void (*parametric_evaluator)(vector2 *point, vector2 *first_derivative, vector2 *second_derivative,
                                 void *g, double parameter) = nullptr;
    /// Optional.
    int (*parametric_n_discons)(void *g) = nullptr;
    void (*parametric_discon_data)(double *parameter, vector2 *point, vector2 *first_derivative,
                                   vector2 *second_derivative, void *g, int index,
                                   discontinuity_side side) = nullptr;
    /// The geometry on which the curve depends has moved, or the curve is listed for a move without a matrix.
    void (*parametric_regenerate)(void *g) = nullptr;
    double (*dimension_parameter)(void *d, void *g) = nullptr;
    void (*dimension_parameter_update)(double parameter, void *d, void *g) = nullptr;
    /// Optional.
    void (*p_status)(g_status_code old_status, g_status_code new_status, void *p) = nullptr;

    // Splines and offset curves.

    /// A mask of `bs_data_mask`. Optional.
    void (*spline_update)(void *g, int changed_fields) = nullptr;
    /// Optional.
    void (*spline_changed)(void *g) = nullptr;
    /// Optional.
    void (*spline_status)(void *g) = nullptr;
    offset_side (*offset_orientation)(void *g, void *parent) = nullptr;
    double (*offset_distance)(void *g, void *parent) = nullptr;
    void (*update_offset_data)(void *g, void *parent, offset_side side, double distance,
                               int changes) = nullptr;

    // Variables and equations.

    double (*variable_start_value)(void *v) = nullptr;
    /// Optional.
    vdist_sign (*variable_dist_start_sign)(void *v) = nullptr;
    void (*variable_new_value)(double value, void *v) = nullptr;
    sketch_solver::equation_type (*equation_type)(void *e) = nullptr;
    double (*equation_constant_value)(void *e) = nullptr;
    double (*equation_coefficient_value)(void *e, void *v, void *term) = nullptr;
    equation_result (*equation_residual)(void *e, double *residual) = nullptr;
    /// Optional.
    equation_result (*equation_derivative_value)(void *e, void *v, void *term, double *derivative) = nullptr;
    /// Optional.
    equation_result (*equation_p_node_derivative_value)(void *e, void *p, void *term,
                                                        double *derivative) = nullptr;
    int (*inequality_minimum)(double *minimum, void *e) = nullptr;
    int (*inequality_maximum)(double *maximum, void *e) = nullptr;
    /// Optional.
    void (*v_status)(g_status_code old_status, g_status_code new_status, void *v) = nullptr;
    /// Optional.
    void (*e_status)(d_status_code old_status, d_status_code new_status, void *e) = nullptr;

    // Autodimensioning and deduction.

    /// A negative weight rejects the candidate; larger weights go first. Optional.
    double (*autodim_weight)(dimension_type_code type, double value, void *g1, void *g2,
                             const vector2 *help_1, const vector2 *help_2, double parameter_1,
                             double parameter_2) = nullptr;
    /// Optional.
    double (*autodim_dir_weight)(distance_direction kind, double value, void *g1, void *g2,
                                 const vector2 *direction, void *line, const vector2 *help_1,
                                 const vector2 *help_2, double parameter_1, double parameter_2) = nullptr;
    void (*automatic_dimension)(dimension_type_code type, double value, g_node *node_1, g_node *node_2,
                                void *g1, void *g2, const vector2 *help_1, const vector2 *help_2,
                                double parameter_1, double parameter_2) = nullptr;
    void (*automatic_dir_dimension)(distance_direction kind, double value, g_node *node_1, g_node *node_2,
                                    void *g1, void *g2, const vector2 *direction, g_node *line_node,
                                    void *line, const vector2 *help_1, const vector2 *help_2,
                                    double parameter_1, double parameter_2) = nullptr;
    void (*automatic_class)(dimension_type_code type, int count, g_node **nodes, void **geometries) = nullptr;
    void (*automatic_constraint)(dimension_type_code type, g_node *node_1, g_node *node_2, void *g1, void *g2,
                                 const vector2 *help_1, const vector2 *help_2, double parameter_1,
                                 double parameter_2) = nullptr;
    void (*automatic_constraint3)(dimension_type_code type, g_node *node_1, g_node *node_2, g_node *node_3,
                                  void *g1, void *g2, void *g3) = nullptr;
    void (*deduced_class)(dimension_type_code type, int count, g_node **nodes, void **geometries) = nullptr;
    void (*deduced_constraint)(dimension_type_code type, g_node *node_1, g_node *node_2, g_node *node_3,
                               void *g1, void *g2, void *g3, const vector2 *help_1, const vector2 *help_2,
                               double parameter_1, double parameter_2) = nullptr;
    void (*deduced_constraint4)(dimension_type_code type, g_node *node_1, g_node *node_2, g_node *node_3,
                                g_node *node_4, void *g1, void *g2, void *g3, void *g4) = nullptr;

    // Control.

    /// Whether the running operation should stop; asked only under GRX_OP_ABORT_ON. Optional.
    int (*abort)() = nullptr;
    /// The handle becomes invalid when the call returns. Optional.
    void (*erased_node)(node_type type, void *handle, void *application) = nullptr;
    /// The engine needed the empty entry `name`. The application may register it now. Optional.
    void (*debug_message)(debug_message_code code, const char *text, const char *name) = nullptr;
};

/// With `fill`, gives every empty optional entry its default; without, empties every entry that holds its
/// default. The application's own functions are never touched.
void set_default_frustum_functions(frustum_functions &table, bool fill);

} // namespace sketch_solver
