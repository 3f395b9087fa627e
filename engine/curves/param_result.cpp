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

curve_end_tag param_result::end_of(const solve_geometry &curve) const {
    const searched_parameter *parameter = on(curve);
    if (!parameter)
        return END_NONE;
    const parameter_range range = curve.parameter_limits();
    if (parameter->stopped_at != END_NONE || !range.bounded)
        return parameter->stopped_at;
    if (std::abs(parameter->value - range.lower) < curve.parameter_tolerance())
        return END_LOWER;
    return std::abs(parameter->value - range.upper) < curve.parameter_tolerance() ? END_UPPER : END_NONE;
}

} // namespace sketch_solver
