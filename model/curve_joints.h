#pragma once

#include "model/QEBQZSpline.h"
#include "model/curve_arithmetic.h"
#include "model/moved_parents.h"

#include <vector>

namespace sketch_solver {

/// The arguments of `tensioned_spline`, gathered point by point.
struct curve_joints {
    std::vector<QEBQZMathPoint> points;
    std::vector<QEBQZMathVector> tangents;
    std::vector<double> tensions;
    std::vector<QEBQZMathVector> sides;
    std::vector<double> curvatures;
    std::vector<int> continuities;

    int size() const { return static_cast<int>(points.size()); }

    /// A point where the curve is free.
    void add(const QEBQZMathPoint &point, double tension) {
        points.push_back(point);
        tangents.emplace_back(0, 0);
        tensions.push_back(tension);
        sides.emplace_back(0, 0);
        curvatures.push_back(0);
        continuities.push_back(MEET_POSITION);
    }

    /// Has the last point meet `curve` at its foot there, backwards for a negative `sense`. False when the
    /// continuity needs a curve or a foot that is not there.
    bool meet(const QEBQZCurveBdH &curve, int continuity, int sense, dimension_system *engine) {
        if (continuity < MEET_TANGENT)
            return true;
        const auto foot =
            curve.Erased() ? std::nullopt : moved_curve(curve, engine).at_foot_of(points.back());
        if (!foot)
            return false;
        tangents.back() = from_host(foot->first * (sense < 0 ? -1.0 : 1.0));
        sides.back() = from_host(foot->second);
        curvatures.back() = std::abs(foot->first.Cross(foot->second)) / std::pow(foot->first.Norm(), 3);
        continuities.back() = continuity;
        return true;
    }
};

} // namespace sketch_solver
