#pragma once

#include "engine/base/callback_codes.h"
#include "engine/base/status_codes.h"

#include <optional>

namespace sketch_solver {

/// What an equation says: given by value when it was made, or asked of the application every time. An answer
/// that is an error, or no finite number, reads as none.
class equation_handle {
public:
    /// Linear, and unknown to the callbacks.
    static equation_handle of_value(double constant);
    /// Asks the application for the type.
    static equation_handle of_application(void *application);
    /// Linear, and its statuses are reported.
    static equation_handle of_both(void *application, double constant);

    /// Non-linear, for a class that computes the residual itself.
    static equation_handle of_the_engine();

    void *application = nullptr;
    equation_type type = GRX_LINEAR_EQUATION;

    bool has_constant() const { return constant_.has_value(); }
    bool has_application() const { return has_application_; }
    /// With `live` the application is asked even for a constant that it has given by value.
    double constant_value(bool live = false) const;
    std::optional<double> residual() const;
    /// None when there is no such bound. NaN is passed on: no value lies within such a bound.
    std::optional<double> minimum() const;
    std::optional<double> maximum() const;
    void report_status(d_status_code old_status, d_status_code new_status) const;

private:
    std::optional<double> constant_;
    bool has_application_ = false;
};

/// What an equation knows of one of its terms.
struct equation_term {
    double stored_coefficient = 0.0;
    /// The application's term; null when the coefficient was given by value.
    void *application = nullptr;

    double coefficient(const equation_handle &equation, void *variable) const;
    std::optional<double> derivative(const equation_handle &equation, void *variable) const;
    std::optional<double> parameter_derivative(const equation_handle &equation, void *parameter) const;
};

} // namespace sketch_solver
