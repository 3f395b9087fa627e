/*
 * Answers for a host curve through `ask`, which tests `is_usable` before each query, so a dead
 * curve or a host error comes out as false or empty.
 */
#include "model/external_queries.h"

namespace sketch_solver {

bool external_queries::is_usable() const {
    int state = 0;
    return curve_ && in_host_context([&] { state = curve_->IsUnusable(); }) && state == 0;
}

bool external_queries::evaluate(double param, double *point, double *first, double *second,
                                double *third) const {
    if (point && FAILED(ask(&IPQCurve2D::GetPointAtParam, 1UL, &param, point)))
        return false;
    // With no derivative wanted this is true, even for a null `point` and no usable curve.
    return !(first || second || third) ||
           SUCCEEDED(ask(&IPQCurve2D::GetDerivatives, 1UL, &param, first, second, third));
}

std::optional<QEBQZMathBox> external_queries::box() const {
    double low[2] = {}, high[2] = {};
    if (FAILED(ask(&IPQCurve2D::GetRangeBox, +low, +high)))
        return std::nullopt;
    return QEBQZMathBox(QEBQZMathPoint(low), QEBQZMathPoint(high));
}

} // namespace sketch_solver
