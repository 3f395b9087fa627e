#include "model/ellipse_feet.h"

#include "host/math_values.h"
#include "model/QEBQZEllipse.h"
#include "model/curve_arithmetic.h"

#include <utility>

namespace sketch_solver {
namespace {

/// A point (along, aside), along >= 0, seen from the quadrant of an ellipse that runs from the end of its
/// longer axis (angle 0) to the end of its shorter one (pi / 2). A negative `aside` lies across the longer
/// axis.
struct quadrant_problem {
    double longer;
    double shorter;
    double along;
    double aside;

    /// The derivative of half the squared distance. It is never negative at pi / 2.
    double slope(double angle) const {
        const double sine = std::sin(angle), cosine = std::cos(angle);
        return longer * along * sine - shorter * aside * cosine -
               (longer - shorter) * (longer + shorter) * sine * cosine;
    }

    /// The minimum beyond `low`, where the distance must be falling. Bisection, because the quartic and
    /// Newton's method both break down near the axes and near the centres of curvature.
    double minimum_beyond(double low) const {
        constexpr int halvings = 56;
        double high = QEBPIBY2;
        for (int i = 0; i < halvings; ++i) {
            const double middle = (low + high) / 2;
            (slope(middle) <= 0 ? low : high) = middle;
        }
        return low;
    }
};

} // namespace

ellipse_feet feet_on_ellipse(const QEBQZEllipse &ellipse, const QEBQZMathPoint &point) {
    return feet_on_ellipse(ellipse, ellipse.GetMajorRadius(), ellipse.GetMinorRadius(), point);
}

ellipse_feet feet_on_ellipse(const QEBQZEllipse &ellipse, double major, double minor,
                             const QEBQZMathPoint &point) {
    const QEBQZMathVector offset = point - ellipse.GetCenter();
    double longer = major, along = ellipse.GetDirection() * offset;
    double shorter = minor, aside = ellipse.GetDirection() ^ offset;
    const bool is_upright = longer < shorter;
    if (is_upright) {
        std::swap(longer, shorter);
        std::swap(along, aside);
    }

    // Mirror the point into the first quadrant, and its feet back. Rounding must not choose the side.
    const bool is_behind = along < -QEBEpsg, is_below = aside < -QEBEpsg;
    const auto magnitude = [](double coordinate) {
        return std::abs(coordinate) <= QEBEpsg ? 0 : std::abs(coordinate);
    };
    const auto param_of = [&](double angle) {
        if (is_behind)
            angle = QEBPI - angle;
        if (is_below)
            angle = -angle;
        return within_turn(is_upright ? QEBPIBY2 - angle : angle);
    };
    quadrant_problem problem{longer, shorter, magnitude(along), magnitude(aside)};
    ellipse_feet feet{param_of(problem.minimum_beyond(0)), std::nullopt};

    // Across the longer axis, slope / (sin cos) is convex: if the distance falls anywhere, it does at the
    // angle where that quotient is least.
    const double steepest = std::atan2(std::cbrt(shorter * problem.aside), std::cbrt(longer * problem.along));
    problem.aside = -problem.aside;
    const bool falls = problem.along == 0 ? shorter * -problem.aside < (longer - shorter) * (longer + shorter)
                                          : problem.slope(steepest) <= 0;
    if (falls)
        feet.across = param_of(-problem.minimum_beyond(steepest));
    return feet;
}

} // namespace sketch_solver
