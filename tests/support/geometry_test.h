/*
 * Creates points, segments and arcs in a model that is opened for each test and closed after it,
 * and offers slow numeric checks to compare exact results with. The random shapes all draw from
 * one engine with a fixed seed, so the order of the calls decides which shapes a test sees. The
 * free functions above the fixture scan a curve through its evaluated points and keep no state.
 */
#pragma once

// A fixture for tests of the model's geometry: an open model, seeded random numbers, and measures that use
// nothing but a curve's evaluator.

#include "host/math_values.h"
#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZEllipseBd.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZModel.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

// Compares the straight distance, not each coordinate. A coordinate that is not a number makes the
// comparison false and so counts as a failure.
inline testing::AssertionResult is_near(const QEBQZMathVector &actual, const QEBQZMathVector &expected,
                                        double tolerance = 1e-9) {
    if (std::hypot(actual.GetX() - expected.GetX(), actual.GetY() - expected.GetY()) <= tolerance)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "(" << actual.GetX() << ", " << actual.GetY() << ") is not ("
                                       << expected.GetX() << ", " << expected.GetY() << ")";
}

inline QEBQZMathDirection direction_at(double angle) { return {std::cos(angle), std::sin(angle)}; }

// Takes degrees and answers radians: 90 becomes QEBPI / 2.
constexpr double degrees(double angle) { return angle * QEBPI / 180; }

/// The least value of `function` over a range: a scan, then a ternary search around each dip.
template <class Function>
double least_value(Function function, double low, double high, int steps = 400) {
    // A dip narrower than one step can slip between the samples, so a function that varies quickly
    // needs more steps.
    const double step = (high - low) / steps;
    double least = std::min(function(low), function(high));
    double before = function(low), here = before;
    for (int i = 0; i <= steps; ++i) {
        const double after = function(low + std::min(i + 1, steps) * step);
        // The first and last samples are compared with themselves on their outer side, so a dip at
        // either end is searched too.
        if (here <= before && here <= after) {
            double left = low + std::max(i - 1, 0) * step, right = low + std::min(i + 1, steps) * step;
            // Each round keeps two thirds of the range, so 60 rounds shrink it by a factor of
            // about 3e-11. This relies on a single dip between the neighbouring samples.
            for (int round = 0; round < 60; ++round) {
                const double third = (right - left) / 3;
                if (function(left + third) < function(right - third))
                    right -= third;
                else
                    left += third;
            }
            least = std::min(least, function(left));
        }
        before = here;
        here = after;
    }
    return least;
}

inline double scanned_distance(const QEBQZCurveH &curve, const QEBQZMathPoint &point) {
    double low = 0, high = 0;
    curve->GetParamExtents(&low, &high);
    return least_value([&](double param) { return point.DistanceTo(curve->PointAt(param)); }, low, high);
}

/// The signed length of a fine polygon on the curve.
inline double polygon_length(const QEBQZCurveH &curve, double from, double to) {
    // Chords are never longer than their arcs, so the result errs on the short side. A full unit
    // circle in even steps comes out about 6.5e-7 short.
    constexpr int steps = 4000;
    double length = 0;
    for (int i = 0; i < steps; ++i)
        length += curve->PointAt(from + (to - from) * i / steps)
                      .DistanceTo(curve->PointAt(from + (to - from) * (i + 1) / steps));
    return std::copysign(length, to - from);
}

class geometry_test : public testing::Test {
protected:
    // Runs after the test body, when the handles local to the test are already gone.
    ~geometry_test() override { QEBQZCloseModel(model); }

    template <class Object>
    QEBQZHandle<Object> make() {
        QEBQZHandle<Object> handle;
        handle.Create(model);
        return handle;
    }

    QEBQZCartesianPointH point_at(const QEBQZMathPoint &position) {
        const auto point = make<QEBQZCartesianPoint>();
        point->PutPoint(position);
        return point;
    }

    QEBQZLineBdH segment(const QEBQZMathPoint &begin, const QEBQZMathPoint &end) {
        const auto line = make<QEBQZLineBd>();
        line->SetEndPoints(begin, end);
        return line;
    }

    QEBQZCircleBdH arc(const QEBQZMathPoint &center, double radius, double start = 0, double end = QEB2PI,
                       const QEBQZMathDirection &axis = QEBQZMathI) {
        const auto circle = make<QEBQZCircleBd>();
        // A failed expectation marks the test as failed but does not stop it, so the handle is
        // still returned.
        EXPECT_EQ(circle->Create(center, radius, start, end, axis), S_OK);
        return circle;
    }

    QEBQZEllipseBdH elliptic_arc(const QEBQZMathPoint &center, double major, double minor, double start = 0,
                                 double end = QEB2PI, const QEBQZMathDirection &axis = QEBQZMathI) {
        const auto ellipse = make<QEBQZEllipseBd>();
        EXPECT_EQ(ellipse->Create(center, major, minor, start, end, axis), S_OK);
        return ellipse;
    }

    /// The same numbers with every standard library, which the distributions do not promise.
    double uniform(double low, double high) { return low + (high - low) * (random() / 4294967296.0); }
    double any_angle() { return uniform(0, QEB2PI); }
    QEBQZMathDirection any_direction() { return direction_at(any_angle()); }
    QEBQZMathPoint any_point(double reach = 10) { return {uniform(-reach, reach), uniform(-reach, reach)}; }

    /// Either radius may be the larger one, and the arc may run either way.
    QEBQZEllipseBdH any_elliptic_arc() {
        const QEBQZMathPoint center = any_point(5);
        // Each number is drawn in its own initialiser, which fixes the order. The two angles are
        // independent, so the end may be smaller than the start.
        const double major = uniform(0.3, 8), minor = uniform(0.3, 8), start = any_angle(), end = any_angle();
        const QEBQZEllipseBdH ellipse = elliptic_arc(center, major, minor, start, end, any_direction());
        ellipse->SetSense(uniform(-1, 1) < 0 ? -1 : 1);
        return ellipse;
    }

    QEBQZCircleBdH any_arc() {
        const QEBQZMathPoint center = any_point(5);
        const double radius = uniform(0.3, 8), start = any_angle(), end = any_angle();
        const QEBQZCircleBdH circle = arc(center, radius, start, end, any_direction());
        circle->SetSense(uniform(-1, 1) < 0 ? -1 : 1);
        return circle;
    }

    QEBQZLineBdH any_segment() {
        // Drawn before the call because the order in which arguments are evaluated is not
        // specified; with two draws in the call, compilers could swap the ends.
        const QEBQZMathPoint begin = any_point();
        return segment(begin, any_point());
    }

    /// A segment, a circular arc or an elliptic arc, in turn.
    QEBQZCurveBdH any_curve(int turn) {
        if (turn % 3 == 0)
            return any_segment();
        // Both branches are converted because the two handle types differ and the conditional
        // needs a common one.
        return turn % 3 == 1 ? QEBQZCurveBdH(any_arc()) : QEBQZCurveBdH(any_elliptic_arc());
    }

    QEBQZModelH model = QEBQZOpenModel(1500, 1500, nullptr);
    // Each test has a fixture of its own, so its numbers start afresh and do not depend on which
    // tests ran before.
    std::mt19937 random{20};
};
