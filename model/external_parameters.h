#pragma once

#include "model/QEBQZCurve.h"
#include "model/curve_samples.h"

// Between the host's parameter of an external line or circle and that of `Base`, the plain line or circle
// whose data it has copied.
//
// The two classes override each query themselves, and alike: hosts link to every one of these members by its
// name.

namespace sketch_solver {

template <class Base>
void to_host_parameters(const Base &curve, unsigned long count, double *params) {
    for (unsigned long i = 0; params && i < count; ++i) {
        double point[2], param = 0;
        curve.Base::ParametricEvaluator(params[i], point, nullptr, nullptr, nullptr);
        if (SUCCEEDED(curve.GetParamAtPoint(1, point, nullptr, nullptr, &param, nullptr)))
            params[i] = param;
    }
}

template <class Base>
void to_own_parameters(const Base &curve, unsigned long count, double *params) {
    for (unsigned long i = 0; params && i < count; ++i)
        curve.Base::EvalDistance(curve.PointAt(params[i]), params[i]);
}

/// `GetParamAtPoint` where the host has no answer. The generic one would ask the external curve for its
/// distance, which asks this again.
template <class Base>
HRESULT own_feet(const Base &curve, unsigned long count, const double *points, const double *initial,
                 double *distances, double *params, unsigned long *flags) {
    if (initial || count == 0 || !points || !params)
        return curve.QEBQZCurve::GetParamAtPoint(count, points, initial, distances, params, flags);
    for (unsigned long i = 0; i < count; ++i) {
        const double distance = curve.Base::EvalDistance(QEBQZMathPoint(points + 2 * i), params[i]);
        if (distances)
            distances[i] = distance;
        if (flags)
            flags[i] = 0;
    }
    return S_OK;
}

/// `GetDiscretisation` over a range that is given in both parameters.
template <class Base>
HRESULT discretise_external(const Base &curve, const double (&own)[2], const double (&host)[2], double sag,
                            int *count, double **params, double **points) {
    if (!curve_samples::prepare_outputs(count, params, points))
        return E_INVALIDARG;
    int found = 0;
    double *sampled = nullptr;
    if (const HRESULT status = curve.Base::GetDiscretisation(own[0], own[1], sag, &found, &sampled, nullptr);
        FAILED(status))
        return status;
    const std::unique_ptr<double[]> owned(sampled);
    to_host_parameters(curve, static_cast<unsigned long>(found), sampled);
    // The two ends of a whole turn are one point, whose parameter cannot tell them apart.
    sampled[0] = host[0];
    sampled[found - 1] = host[1];
    curve_samples(curve, {sampled, static_cast<std::size_t>(found)}).hand_over(*count, params, points);
    return S_OK;
}

} // namespace sketch_solver
