/*
 * Sets how far a step may go before the derivatives of an equation row stop being trusted, and
 * gives the period of a curve parameter. The bounds are in units of the scaled unknowns, so a new
 * angular_scale takes effect at the next init_var_scales. That call also wipes what
 * set_linear_angle_derivative wrote, so it has to come first.
 */
#include "engine/curves/geometry_vars.h"

#include "engine/base/angles.h"
#include "engine/base/resolution_context.h"
#include "engine/nodes/shapes/solve_geometry.h"

namespace sketch_solver {

namespace {

/// Up to this turn in one step the sine of an angle is still near the angle.
constexpr double largest_turn = half_turn / 8.0;

} // namespace

geometry_vars::geometry_vars(solve_geometry *shape) : geometry(shape) { init_var_scales(); }

void geometry_vars::init_var_scales() {
    derivative.fill(0.0);
    step_bound.fill(model_size());

    const double turn_bound = angular_scale * largest_turn;
    // Kinds share slots: slot 2 is COMPONENT_ROTATION for a spline but also COMPONENT_RADIUS, and
    // a radius must keep the bound of a length. With angular_scale 10 the turn bound is 10 * pi /
    // 8, about 3.9.
    switch (geometry_kind()) {
    case GRX_LINE:
    case GRX_LINEAR_PATTERN:
        step_bound[COMPONENT_LINE_ANGLE] = turn_bound;
        break;
    case GRX_SCALABLE_SET:
        step_bound[COMPONENT_SET_SCALE] = turn_bound;
        [[fallthrough]];
    case GRX_ELLIPSE:
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_SET:
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE:
        step_bound[COMPONENT_ROTATION] = turn_bound;
        break;
    default:
        break;
    }
}

void geometry_vars::set_linear_angle_derivative(double value) {
    derivative[COMPONENT_LINE_ANGLE] = value;
    // Sixteen times the bound of init_var_scales, as a linear row has no sine to stray from.
    step_bound[COMPONENT_LINE_ANGLE] = angular_scale * full_turn;
}

geometry_type_code geometry_vars::geometry_kind() const { return geometry ? geometry->kind : GRX_AUXILIARY; }

double geometry_vars::parameter_period() const {
    switch (geometry_kind()) {
    case GRX_ELLIPSE:
    case GRX_OFFSET_OF_ELLIPSE:
        return full_turn;
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_OFFSET_OF_CURVE: {
        const parameter_range range = geometry->parameter_limits();
        // Limits of 2 and 5 give 3; without limits the curve's own period counts.
        return range.bounded ? range.upper - range.lower : geometry->period();
    }
    default:
        return 1.0;
    }
}

} // namespace sketch_solver
