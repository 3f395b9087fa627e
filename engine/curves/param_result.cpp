#include "engine/curves/param_result.h"

namespace sketch_solver {

const searched_parameter *param_result::on(const solve_geometry &curve) const {
    // Two offsets of one base, or two copies of one shape, are told apart first.
    for (const searched_parameter *parameter : {&first, &second})
        if (parameter->curve == &curve)
            return parameter;
    for (const searched_parameter *parameter : {&first, &second})
        if (parameter->curve && (parameter->curve == &curve.source_geometry() ||
                                 parameter->curve == &curve.underlying_geometry()))
            return parameter;
    return nullptr;
}

std::optional<parameter_bound> param_result::match(const solve_geometry &curve) const {
    const searched_parameter *parameter = on(curve);
    return parameter ? parameter->corner : std::nullopt;
}

} // namespace sketch_solver
