#pragma once

#include "engine/base/callback_table.h"

/// The callbacks through which the engine reads and moves geometry; `frustum_functions` has their contracts.
/// The application pointers are the elements, of the kind that `g_identify` answered. A null one is a fatal
/// error, except to `g_identify` and the writers of radii.
struct QEBQZFrustumGeometry {
    using vector2 = sketch_solver::vector2;

    static sketch_solver::geometry_type_code g_identify(void *geometry);

    static void point_point(vector2 *position, void *point);
    static void line_point(vector2 *origin, void *line);
    static void line_direction(vector2 *direction, void *line);
    static void circle_center(vector2 *centre, void *circle);
    static double circle_radius(void *circle);
    static void ellipse_center(vector2 *centre, void *ellipse);
    static void ellipse_direction(vector2 *direction, void *ellipse);
    static double ellipse_major_radius(void *ellipse);
    static double ellipse_minor_radius(void *ellipse);

    /// The only way in which a solved position reaches the model.
    static void transform(const double *matrix, void *geometry);
    static void scale_transform(double scale, void *set);
    /// A radius that the curve does not take makes the manager undo the evaluation.
    static void set_radius(double radius, void *circle);
    static void set_major_radius(double radius, void *ellipse);
    static void set_minor_radius(double radius, void *ellipse);

    /// The extents of the support: the engine is not held to the limits of a bounded curve.
    static int parametric_limits(double *upper, double *lower, void *curve);
    static double parametric_period(void *curve);
    static void parametric_direction(vector2 *direction, void *curve);
    static void parametric_evaluator(vector2 *point, vector2 *first, vector2 *second, void *curve,
                                     double param);
    static int parametric_n_discons(void *curve);
    static void parametric_discon_data(double *param, vector2 *point, vector2 *first, vector2 *second,
                                       void *curve, int index, sketch_solver::discontinuity_side side);
    static void parametric_regenerate(void *curve);
};
