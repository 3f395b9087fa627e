#pragma once

#include "engine/base/callback_table.h"

/// The callbacks through which the engine reads constraints and proposes new ones; `frustum_functions` has
/// their contracts. The application pointers are the elements.
struct QEBQZFrustumConstraint {
    using vector2 = sketch_solver::vector2;
    using g_node = sketch_solver::g_node;
    using dimension_type_code = sketch_solver::dimension_type_code;

    static dimension_type_code dimension_type(void *constraint);
    static double dimension_value(void *constraint);
    static sketch_solver::distance_direction directed_distance(void *constraint, vector2 *direction,
                                                               void **line);

    /// Only circles and ellipses have help points.
    static int dimension_point(vector2 *point, void *constraint, void *geometry);
    static void dimension_point_update(const vector2 *point, void *constraint, void *geometry);
    /// Without a help parameter, that of the place where the two elements come nearest.
    static double dimension_parameter(void *constraint, void *geometry);
    static void dimension_parameter_update(double param, void *constraint, void *geometry);

    /// Points that stand in one place are the same, whatever the engine proposes.
    static sketch_solver::zero_diamond_choice
    resolve_zero_diamond(void *line1, void *line2, void *point1, void *point2,
                         sketch_solver::zero_diamond_choice proposal);

    // Proposals. Each becomes a constraint of the current manager's model, unless the factory refuses it.

    /// Prefers short distances, near the middle of lines, between like elements and to what is held; and
    /// angles far from parallel and from perpendicular.
    static double autodim_weight(dimension_type_code type, double value, void *first, void *second,
                                 const vector2 *help1, const vector2 *help2, double param1, double param2);
    static void automatic_dimension(dimension_type_code type, double value, g_node *node1, g_node *node2,
                                    void *first, void *second, const vector2 *help1, const vector2 *help2,
                                    double param1, double param2);
    static void deduced_constraint(dimension_type_code type, g_node *node1, g_node *node2, g_node *node3,
                                   void *first, void *second, void *third, const vector2 *help1,
                                   const vector2 *help2, double param1, double param2);
    /// Ties the members to the first of them where that is not implied yet; parallel lines to a line of the
    /// absolute axis, if one of them is tied to the axis.
    static void deduced_class(dimension_type_code type, int count, g_node **nodes, void **members);
};
