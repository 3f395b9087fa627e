#pragma once

#include "model/QEBQZCurve.h"
#include "model/QEBQZTolerance.h"

#include <memory>
#include <span>

namespace sketch_solver {

/// Both ends of `QEBQZCurve::GetDiscretisation`: owns the arrays that it hands out, or builds them.
class curve_samples {
public:
    curve_samples() = default;
    /// Room for `count` samples, to be filled with `set`.
    explicit curve_samples(int count)
        : count(count), params(std::make_unique<double[]>(count)),
          points(std::make_unique<double[]>(2 * count)) {}

    /// The points of `curve` at `places`.
    curve_samples(const QEBQZCurve &curve, std::span<const double> places)
        : curve_samples(static_cast<int>(places.size())) {
        for (int i = 0; i < count; ++i)
            set(i, places[i], curve.PointAt(places[i]));
    }

    /// Samples the whole of `curve`, just finely enough to find where searches should start.
    HRESULT take_coarse(const QEBQZCurve &curve) {
        double low = 0, high = 0;
        if (const HRESULT status = curve.GetParamExtents(&low, &high); status < 0)
            return status;
        return take(curve, low, high, 7 * QEBQZTolerance::GetArrow());
    }

    HRESULT take(const QEBQZCurve &curve, double from, double to, double sag) {
        double *new_params = nullptr, *new_points = nullptr;
        const HRESULT status = curve.GetDiscretisation(from, to, sag, &count, &new_params, &new_points);
        params.reset(new_params);
        points.reset(new_points);
        return status;
    }

    int size() const { return count; }
    double param(int index) const { return params[index]; }
    QEBQZMathPoint point(int index) const { return QEBQZMathPoint(&points[2 * index]); }

    void set(int index, double param, const QEBQZMathPoint &point) {
        params[index] = param;
        point.GetCoord(&points[2 * index]);
    }

    /// Empties the outputs of a `GetDiscretisation`, and answers whether they ask for anything.
    static bool prepare_outputs(int *count_out, double **params_out, double **points_out) {
        if (count_out)
            *count_out = 0;
        if (params_out)
            *params_out = nullptr;
        if (points_out)
            *points_out = nullptr;
        return count_out && (params_out || points_out);
    }

    /// Gives up the arrays that the caller of a `GetDiscretisation` asked for.
    void hand_over(int &count_out, double **params_out, double **points_out) && {
        count_out = count;
        if (params_out)
            *params_out = params.release();
        if (points_out)
            *points_out = points.release();
    }

private:
    int count = 0;
    std::unique_ptr<double[]> params;
    std::unique_ptr<double[]> points;
};

} // namespace sketch_solver
