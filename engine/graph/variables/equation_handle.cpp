/*
 * Answers questions about an equation from values stored at its creation or by calling the
 * application through frustum. The static makers fix which source a handle has, and the queries
 * branch on that. Output variables start as NaN, so an answer that is claimed but not written does
 * not pass for a real number.
 */
#include "engine/graph/variables/equation_handle.h"

#include "engine/base/callback_dispatch.h"

#include <cmath>
#include <limits>

namespace sketch_solver {
namespace {

/// What an output holds if the application claims success and writes nothing.
constexpr double unanswered = std::numeric_limits<double>::quiet_NaN();

std::optional<double> if_usable(bool answered, double value) {
    return answered && std::isfinite(value) ? std::optional(value) : std::nullopt;
}

} // namespace

// has_application_ stays false, so report_status does nothing for such a handle.
equation_handle equation_handle::of_value(double constant) {
    equation_handle handle;
    handle.constant_ = constant;
    return handle;
}

equation_handle equation_handle::of_application(void *application) {
    equation_handle handle;
    handle.application = application;
    handle.has_application_ = true;
    handle.type = frustum::equation_type(application);
    return handle;
}

// The application is not asked for the type, which keeps its linear default.
equation_handle equation_handle::of_both(void *application, double constant) {
    equation_handle handle = of_value(constant);
    handle.application = application;
    handle.has_application_ = true;
    return handle;
}

equation_handle equation_handle::of_the_engine() {
    equation_handle handle;
    handle.type = GRX_NON_LINEAR_EQUATION;
    return handle;
}

double equation_handle::constant_value(bool live) const {
    // With a stored 5, a handle from of_both returns 5 but asks the application when live is set;
    // one from of_value returns 5 either way, having no application to ask.
    return constant_ && !(live && has_application_) ? *constant_
                                                    : frustum::equation_constant_value(application);
}

std::optional<double> equation_handle::residual() const {
    double value = unanswered;
    // Any code but GRX_EQUATION_FAIL counts as an answer here, while the derivatives below accept
    // GRX_EQUATION_OK alone.
    const bool answered = frustum::equation_residual(application, &value) != GRX_EQUATION_FAIL;
    return if_usable(answered, value);
}

std::optional<double> equation_handle::minimum() const {
    double bound = unanswered;
    // This does not go through if_usable, so an infinite or unwritten bound is returned as it is.
    return frustum::inequality_minimum(&bound, application) != 0 ? std::optional(bound) : std::nullopt;
}

std::optional<double> equation_handle::maximum() const {
    double bound = unanswered;
    return frustum::inequality_maximum(&bound, application) != 0 ? std::optional(bound) : std::nullopt;
}

void equation_handle::report_status(d_status_code old_status, d_status_code new_status) const {
    if (has_application_ && old_status != new_status)
        frustum::e_status(old_status, new_status, application);
}

double equation_term::coefficient(const equation_handle &equation, void *variable) const {
    // The term's own pointer decides, not the handle's: the engine's equal-parameter equation sets
    // none on its terms and so gets stored_coefficient.
    return application ? frustum::equation_coefficient_value(equation.application, variable, application)
                       : stored_coefficient;
}

std::optional<double> equation_term::derivative(const equation_handle &equation, void *variable) const {
    double value = unanswered;
    const bool answered = frustum::equation_derivative_value(equation.application, variable, application,
                                                             &value) == GRX_EQUATION_OK;
    return if_usable(answered, value);
}

std::optional<double> equation_term::parameter_derivative(const equation_handle &equation,
                                                          void *parameter) const {
    double value = unanswered;
    const bool answered = frustum::equation_p_node_derivative_value(equation.application, parameter,
                                                                    application, &value) == GRX_EQUATION_OK;
    return if_usable(answered, value);
}

} // namespace sketch_solver
