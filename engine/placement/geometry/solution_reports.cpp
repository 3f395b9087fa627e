/*
 * Passes the outcome of a solve to the application through the `frustum` callbacks, one geometry
 * at a time. `report_solved_geometry` reads the current transform, works out what changed, and
 * sends scale, motion and radii in that order, while offset curves take a path of their own.
 * `can_report_solved_geometry` walks through similar conditions but sends nothing, asking instead
 * whether the callbacks are there. The notices compare an old value with a new one, or choose
 * between two ways to regenerate a curve.
 */
#include "engine/placement/geometry/solution_reports.h"

#include "engine/base/callback_dispatch.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>
#include <array>
#include <optional>

namespace sketch_solver {

namespace {

using size_report = std::optional<double>;

// An empty result stands for "unchanged" and later suppresses the callback, so a real radius of
// 0.0 is still reported. A size of -1e-17 goes out as 0.0.
size_report size_if(bool changed, const solve_geometry &shape, double (solve_geometry::*size)(bool) const) {
    // A size of zero may have been rounded to less.
    return changed ? size_report(std::max((shape.*size)(true), 0.0)) : std::nullopt;
}

} // namespace

void report_solved_geometry(const solve_geometry &shape, bool dependants_moved) {
    void *const application = shape.application_geometry;
    if (!application)
        return;
    // Offsets leave before the transform is read, so they are sent no motion and no radius from
    // here.
    if (is_offset_kind(shape)) {
        shape.offset_change(dependants_moved);
        return;
    }

    // Everything is read first: a shape that caches nothing would see the application's answer to one report
    // while it computes the next.
    const transform motion = shape.current_transform();
    const bool is_ellipse = shape.kind == GRX_ELLIPSE;
    // Offset 1 is the change of the radius for a circular kind and of the major radius for an
    // ellipse; offset 2 matters to the minor radius alone.
    const bool first_changed = !motion.offset_1_is_zero();
    const size_report radius =
        size_if(first_changed && is_circular_kind(shape), shape, &solve_geometry::circle_radius);
    const size_report major_radius =
        size_if(first_changed && is_ellipse, shape, &solve_geometry::ellipse_major_radius);
    const size_report minor_radius =
        size_if(!motion.offset_2_is_zero() && is_ellipse, shape, &solve_geometry::ellipse_minor_radius);

    if (shape.kind == GRX_SCALABLE_SET && !motion.is_unscaled())
        frustum::scale_transform(shape.current_scale(), application);
    // Even motions below the resolution go out: left behind, they add up to gaps between neighbours.
    if (!motion.is_identity(precision::strict)) {
        // The nine matrix entries are all that is wanted here; the null pointers stand for the
        // other parts of the transform.
        std::array<double, 9> matrix;
        motion.get_parts(matrix.data(), nullptr, nullptr, nullptr);
        frustum::transform(matrix.data(), application);
    }
    if (radius)
        frustum::set_radius(*radius, application);
    if (major_radius)
        frustum::set_major_radius(*major_radius, application);
    if (minor_radius)
        frustum::set_minor_radius(*minor_radius, application);
}

bool can_report_solved_geometry(const solve_geometry &shape) {
    if (!shape.application_geometry)
        return true;
    const transform motion = shape.current_transform();
    // Both kinds keep their first radius in offset 1, so one test below serves them once the
    // matching callback is chosen.
    const auto &set_first_radius =
        shape.kind == GRX_ELLIPSE ? frustum::set_major_radius : frustum::set_radius;
    const bool has_radius = shape.kind == GRX_ELLIPSE || is_circular_kind(shape);
    // Each clause holds if nothing changed or the callback exists. The first clause that fails
    // ends the test, so later callbacks are not asked about.
    return (motion.is_identity() || frustum::transform.is_available()) &&
           (!has_radius || motion.offset_1_is_zero() || set_first_radius.is_available()) &&
           (shape.kind != GRX_ELLIPSE || motion.offset_2_is_zero() ||
            frustum::set_minor_radius.is_available());
}

void notify_g_status(g_status_code old_status, g_status_code new_status, const solve_geometry &shape) {
    if (old_status != new_status && shape.application_geometry)
        frustum::g_status(old_status, new_status, shape.application_geometry);
}

void notify_p_status(g_status_code old_status, g_status_code new_status, void *application) {
    if (old_status != new_status)
        frustum::p_status(old_status, new_status, application);
}

// The raw words are compared before negatives are raised to 0, so going from -1 to 0 still sends a
// notice, with 0 for both.
void notify_underdefined_status(int old_bits, int new_bits, const solve_geometry &shape) {
    if (old_bits != new_bits && shape.application_geometry)
        frustum::new_underdefined_status(std::max(old_bits, 0), std::max(new_bits, 0),
                                         shape.application_geometry);
}

void notify_curve_changed(const solve_geometry &shape) {
    if (!shape.application_geometry)
        return;
    if (shape.kind == GRX_SPLINE)
        frustum::spline_changed(shape.application_geometry);
    else
        frustum::parametric_regenerate(shape.application_geometry);
}

} // namespace sketch_solver
