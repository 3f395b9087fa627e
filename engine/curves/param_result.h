#pragma once

#include "engine/curves/curve_handle.h"
#include "engine/curves/parameter_bound.h"

#include <optional>

namespace sketch_solver {

/// How a search along one or two curves ended.
enum class root_status {
    not_started, ///< no search ran, or its domain is invalid
    iterating,
    // A root was found:
    converged,
    start_accepted, ///< the iteration did not converge, but its start is good to the resolutions
    last_accepted,  ///< so is its last value
    on_break,       ///< it lies on a break of a curve
    // None was:
    at_limit, ///< the root lies beyond a limit of the domain
    out_of_iterations,
    no_descent,
    evaluation_failed, ///< also: a singular Jacobian
};

/// Where a search left one parameter.
struct searched_parameter {
    const solve_geometry *curve = nullptr;
    double value = 0.0;
    /// The limit against which the search stopped.
    curve_end_tag stopped_at = END_NONE;
    /// The corner that is the solution.
    std::optional<parameter_bound> corner{};
};

struct param_result {
    root_status status = root_status::not_started;
    searched_parameter first{};
    /// Without a curve after a search in one parameter.
    searched_parameter second{};

    /// A root that was found without a search.
    static param_result at(const solve_geometry &curve, double t) {
        return {root_status::converged, {&curve, t}};
    }

    bool found() const { return status >= root_status::converged && status <= root_status::on_break; }

    /// A root, or the limit beyond which it lies.
    bool has_end() const { return found() || status == root_status::at_limit; }

    /// The parameter on `curve`, on a copy of it or on an offset's base; null when there is none.
    const searched_parameter *on(const solve_geometry &curve) const;
    /// The corner of `curve` that is the solution. Nothing here calls it.
    std::optional<parameter_bound> match(const solve_geometry &curve) const;
};

} // namespace sketch_solver
