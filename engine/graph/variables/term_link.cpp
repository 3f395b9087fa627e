/*
 * Supplies the slope of an equation's residual along an unknown, be it a variable or the parameter
 * at which a dimension meets a curve. A linear equation answers with its coefficient. Otherwise
 * the application is asked first, and where it gives nothing, `residual_slope` shifts the unknown
 * and reads the residual again. These shifts move live state, so the unknown has to be back at its
 * start when the slope is returned.
 */
#include "engine/graph/variables/term_link.h"

#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/v_node.h"

#include <cmath>

namespace sketch_solver {

term_link::term_link(e_node &owner, g_node &unknown, equation_term described)
    : link_end(&owner, unknown.term_links), record(described) {}

e_node &term_link::equation() const { return *connection()->as_e_node(); }

bool is_named_by_equation(const g_node &geometry) {
    // The test has to precede the cast: a tied variable also keeps the plain link end of its
    // dimension in this list. Disabled terms count too.
    if (!geometry.is_variable())
        for (const link_end *end : geometry.term_links.all())
            if (!static_cast<const term_link *>(end)->is_carrier)
                return true;
    return false;
}

v_node *term_link::variable() const { return owner_node()->as_v_node(); }

double term_link::coefficient() const {
    return record.coefficient(equation().handle, owner_node()->application_geometry());
}

double term_link::step() const {
    const v_node &unknown = *variable();
    // A free variable has no dimension, so it takes the angular resolution, as an angle does.
    const bool is_length = unknown.dimension() && !unknown.has_direction();
    // With a resolution of 1e-8 and a value of 50 the step is 1e-4 * 50 = 0.005. The floor of 1
    // keeps it above zero at a value of 0.
    return std::sqrt(is_length ? linear_resolution() : angular_resolution()) *
           std::max(std::abs(unknown.value()), 1.0);
}

std::optional<double> term_link::derivative() const {
    if (equation().is_linear()) {
        const double slope = coefficient();
        return std::isfinite(slope) ? std::optional(slope) : std::nullopt;
    }
    v_node &unknown = *variable();
    if (const std::optional<double> given =
            record.derivative(equation().handle, unknown.application_geometry()))
        return given;
    // The offsets count from the captured start, not from the last value, so they do not add up.
    return residual_slope(equation(), step(),
                          [&unknown, start = unknown.value()](double by) { unknown.set_value(start + by); });
}

double parameter_term::coefficient(const e_node &equation) const {
    return record.coefficient(equation.handle, parameter->application);
}

std::optional<double> parameter_term::derivative(const e_node &equation) const {
    if (equation.is_linear() || equation.is_internal())
        return coefficient(equation);
    const solve_geometry &curve = *parameter->curve.shape;
    // The parameter of an ellipse is the engine's, not the application's.
    if (curve.underlying_geometry().kind != GRX_ELLIPSE)
        if (const auto given = record.parameter_derivative(equation.handle, parameter->application))
            return given;
    return help_parameter_slope(equation, parameter->dimension, curve);
}

std::optional<double> help_parameter_slope(const e_node &equation, const d_node &dimension,
                                           const solve_geometry &curve) {
    // Near an end of the range the difference is taken a little further in.
    dimension_value_access &access = *dimension.access;
    const double start = access.help_handle(curve)->parameter();
    const double step = std::sqrt(angular_resolution()) * std::max(std::abs(start), 1.0);
    const parameter_range range = curve.parameter_limits();
    // For a range of 0 to 1, a step of 0.001 and a start at 1, the middle is 0.999, and the
    // residual is read at 0.998 and 1.
    const double middle =
        range.bounded ? std::max(std::min(start, range.upper - step), range.lower + step) : start;
    const std::optional<double> slope =
        residual_slope(equation, step, [&](double by) { access.move_help_parameter(curve, middle + by); });
    // The differences end at the middle, which need not be the start.
    access.move_help_parameter(curve, start);
    return slope;
}

std::optional<double> residual_slope(const e_node &equation, double step,
                                     const std::function<void(double)> &displace) {
    const auto residual_at = [&](double offset) {
        displace(offset);
        return equation.residual();
    };
    const std::optional<double> ahead = residual_at(step);
    const std::optional<double> behind = residual_at(-step);
    // Read last, because the offset of zero also puts the unknown back.
    const std::optional<double> here = residual_at(0.0);

    if (ahead && behind) {
        // Residuals of 5, 3 and 4 from behind to ahead give (4 - 3) * (3 - 5) = -2, hence a slope
        // of 0. One flat side is enough for that as well.
        const bool is_extremum = here && (*ahead - *here) * (*here - *behind) <= 0.0;
        return is_extremum ? 0.0 : (*ahead - *behind) / (2.0 * step);
    }
    if (!here || !(ahead || behind))
        return std::nullopt;
    return (ahead ? *ahead - *here : *here - *behind) / step;
}

} // namespace sketch_solver
