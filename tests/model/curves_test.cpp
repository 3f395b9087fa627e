// What holds for every curve, tried on segments, circular and elliptic arcs, and on a curve that has nothing
// but the defaults.

#include "host/plane_curves.h"
#include "model/QEBQZMathTransformation.h"
#include "tests/support/geometry_test.h"

#include <array>
#include <memory>
#include <vector>

namespace {

using curves = geometry_test;

/// The graph of |3 sin t| from -2 to 5, with corners at 0 and pi.
class arches : public QEBQZCurve {
public:
    explicit arches(const QEBQZObjectH &work_set) : QEBQZCurve(work_set) {}
    const QEBQZType &Type() const override { return QEBQZCurve_Type; }
    void ApplyTransfo(QEBQZMathTransformation &) override {}
    int GetSizeOfData() const override { return 0; }
    void GetData(double *) const override {}
    void PutData(const double *) override {}
    // Holds the curve but is not tight: from 1 to 2 the lowest point is 3 sin 1, about 2.52, yet
    // the box starts at 0. It expects from to be no greater than to.
    QEBQZMathBox GetBoundingBox_par(const double &from, const double &to) const override {
        return {from, to, 0, 3};
    }

    void ParametricEvaluator(const double &t, double *point, double *first, double *second,
                             double *) const override {
        // Carries the sign of the sine, so that height * sin t is 3 |sin t| and the derivatives
        // follow without a case of their own. At t = -1 the height is -3, the point lies at about
        // 2.52 and the slope is -3 cos 1, about -1.62. The third derivative is not written.
        const double height = std::copysign(3, std::sin(t));
        if (point)
            QEBQZMathVector(t, height * std::sin(t)).GetCoord(point);
        if (first)
            QEBQZMathVector(1, height * std::cos(t)).GetCoord(first);
        if (second)
            QEBQZMathVector(0, -height * std::sin(t)).GetCoord(second);
    }
    // Within these limits the sine changes sign only at 0 and pi, which are the two breaks
    // reported below. Wider limits would need more of them, the next being at -pi and 2 pi.
    HRESULT GetParamExtents(double *low, double *high) const override {
        *low = -2;
        *high = 5;
        return S_OK;
    }
    // Measured numerically, so it follows the evaluator across the corners.
    HRESULT GetLengthAtParam(double from, double to, double *length) const override {
        *length = polygon_length(this, from, to);
        return S_OK;
    }
    HRESULT GetNumberOfDiscontinuities(unsigned long *count) const override {
        *count = 2;
        return S_OK;
    }
    // Indices count from 1, and any index other than 1 gives pi. Only the parameter is written;
    // the requested order and the one-sided derivatives are ignored.
    HRESULT GetDiscontinuityData(unsigned long index, int, double *t, double *, double *,
                                 double *) const override {
        *t = index == 1 ? 0 : QEBPI;
        return S_OK;
    }
};

std::array<double, 2> extents(const QEBQZCurveH &curve) {
    std::array<double, 2> range{};
    EXPECT_EQ(curve->GetParamExtents(&range[0], &range[1]), S_OK);
    return range;
}

// Halfway by parameter, not by length.
QEBQZMathPoint halfway(const QEBQZCurveH &curve) {
    const auto [low, high] = extents(curve);
    return curve->PointAt((low + high) / 2);
}

/// Checks the samples from `from` to `to`, and answers their parameters.
std::vector<double> checked_samples(const QEBQZCurveH &curve, double from, double to, double sag) {
    // Start out empty, so that a refused call leaves nothing wrong to read or free below.
    int count = 0;
    double *params = nullptr, *points = nullptr;
    EXPECT_EQ(curve->GetDiscretisation(from, to, sag, &count, &params, &points), S_OK);
    // The arrays become the caller's, so they are owned before any check can leave the function.
    const std::unique_ptr<double[]> own_params(params), own_points(points);
    // Fewer than two samples make no chord, and params[0] might not exist. The empty result also
    // lets a comparison in the caller fail.
    if (count < 2)
        return {};
    EXPECT_EQ(params[0], from);
    EXPECT_EQ(params[count - 1], to);
    for (int i = 1; i < count; ++i) {
        const QEBQZMathPoint start(points + 2 * i - 2), end(points + 2 * i);
        EXPECT_TRUE(is_near(end, curve->PointAt(params[i])));
        // Strictly monotonic in the direction asked for: from 4 to -1 the steps are negative, and
        // so is to - from, which makes the product positive. A repeated parameter fails.
        EXPECT_GT((params[i] - params[i - 1]) * (to - from), 0);
        for (const double ratio : {0.25, 0.5, 0.75}) {
            const QEBQZMathPoint between = curve->PointAt(std::lerp(params[i - 1], params[i], ratio));
            // The cross product with the unit chord is the distance from the chord's line. The
            // small factor leaves room for rounding when a sample just meets the sag.
            EXPECT_LE(std::abs(QEBQZMathDirection(end - start) ^ (between - start)), 1.001 * sag);
        }
    }
    // Copied before the owners above free the arrays.
    return {params, params + count};
}

TEST_F(curves, derivatives_tangents_and_curvatures_agree_with_differences) {
    constexpr double step = 1e-5;
    for (int i = 0; i < 30; ++i) {
        const QEBQZCurveBdH curve = any_curve(i);
        // Three evenly spaced parameters, so the middle one can be compared with a difference of
        // its neighbours. The arrays hold two doubles per parameter, hence the offset of 2 for the
        // middle pair and 4 for the last.
        const double param = any_angle(), params[3] = {param - step, param, param + step};
        double values[4][6], tangents[6], normals[6], curvatures[3];
        ASSERT_EQ(curve->GetPointAtParam(3, params, values[0]), S_OK);
        ASSERT_EQ(curve->GetDerivatives(3, params, values[1], values[2], values[3]), S_OK);
        ASSERT_EQ(curve->GetTangent(3, params, tangents), S_OK);
        ASSERT_EQ(curve->GetCurvature(3, params, normals, curvatures), S_OK);
        // The central difference (f(t + h) - f(t - h)) / 2h, whose error shrinks with the square
        // of h.
        const auto slope = [](const double *pairs) {
            return (0.5 / step) * (QEBQZMathVector(pairs + 4) - QEBQZMathVector(pairs));
        };
        // Each derivative is checked against differences of the order below it, and the first
        // against the points.
        for (int order = 1; order <= 3; ++order)
            EXPECT_TRUE(is_near(QEBQZMathVector(values[order] + 2), slope(values[order - 1]), 1e-7));
        // Turns a rate per parameter into one per length, reversed when the sense is negative.
        const double per_length = curve->GetSense() / slope(values[0]).Norm();
        EXPECT_TRUE(is_near(QEBQZMathVector(tangents + 2), per_length * slope(values[0]), 1e-7));
        // The tangents already carry the sense, so it cancels here and the curvature vector is the
        // same either way round. Only the product is checked; curvature and normal may change sign
        // together.
        EXPECT_TRUE(
            is_near(curvatures[1] * QEBQZMathVector(normals + 2), per_length * slope(tangents), 1e-5));
    }
}

// Where the nearest point of the support lies outside the limits, the answer has to be an end of
// the curve. The returned parameter must both stay inside the limits and reproduce the returned
// distance.
TEST_F(curves, the_distance_is_the_least_to_any_point_between_the_limits) {
    for (int i = 0; i < 900; ++i) {
        const QEBQZCurveH curve = any_curve(i);
        const QEBQZMathPoint point = any_point(6);
        double param = 0;
        const double distance = curve->EvalDistance(point, param);
        ASSERT_NEAR(distance, scanned_distance(curve, point), 1e-7) << i;
        EXPECT_NEAR(distance, point.DistanceTo(curve->PointAt(param)), 1e-9) << i;
        EXPECT_TRUE(extents(curve)[0] <= param && param <= extents(curve)[1]) << i;
    }
}

TEST_F(curves, boxes_are_tight) {
    for (int i = 0; i < 90; ++i) {
        const QEBQZCurveH bounded = any_curve(i);
        // Even rounds take the support of a periodic curve, so whole closed curves are tried as
        // well as arcs.
        const QEBQZCurveH curve = i % 2 == 0 && bounded->IsPeriodic() ? bounded->GetSupport() : bounded;
        // The least coordinate along a direction. The greatest is found by negating both the
        // direction and the result: for x from 2 to 5, the least of -x is -5, which gives 5.
        const auto reach = [&](const QEBQZMathVector &along) {
            return least_value([&](double t) { return curve->PointAt(t) * along; }, extents(curve)[0],
                               extents(curve)[1]);
        };
        double low[2], high[2];
        ASSERT_EQ(curve->GetRangeBox(low, high), S_OK);
        EXPECT_TRUE(is_near(QEBQZMathPoint(low), {reach({1, 0}), reach({0, 1})}));
        EXPECT_TRUE(is_near(QEBQZMathPoint(high), {-reach({-1, 0}), -reach({0, -1})}));
    }
}

TEST_F(curves, lengths_are_signed_and_may_pass_the_seam_or_go_round) {
    for (int i = 0; i < 45; ++i) {
        const QEBQZCurveH curve = any_curve(i);
        // The range may run backwards, for a negative length, and a span of up to 9 can exceed the
        // 2 pi of a full turn.
        const double from = uniform(0, 9), to = from + uniform(-9, 9);
        double length = 0, reached = 0;
        ASSERT_EQ(curve->GetLengthAtParam(from, to, &length), S_OK);
        EXPECT_NEAR(length, polygon_length(curve, from, to), 1e-6 * std::abs(length));
        ASSERT_EQ(curve->GetParamAtLength(from, length, &reached), S_OK);
        // Compares points rather than parameters, so a parameter that is a whole turn away would
        // also do.
        EXPECT_TRUE(is_near(curve->PointAt(reached), curve->PointAt(to), 1e-7));
    }
}

TEST_F(curves, chords_of_samples_stay_within_the_sag) {
    for (int i = 0; i < 90; ++i) {
        const QEBQZCurveH curve = any_curve(i);
        // Not put in order, so samples are also asked for backwards.
        const double from = any_angle(), to = any_angle();
        checked_samples(curve, from, to, uniform(0.001, 0.05));
    }
    // Seventeen samples make 16 steps of pi / 16, with a sag of 1 - cos(pi / 32), about 0.005.
    // Seven steps would already meet 0.03, so this pins the density of the sampling, not only its
    // accuracy.
    EXPECT_EQ(checked_samples(arc({0, 0}, 1), 0, QEBPI, 0.03).size(), 17u);
}

// The curve here does not override GetDiscretisation, so the base class is at work. The corners
// must appear once and exactly, as the comparison has no tolerance, and the way back must give the
// same parameters reversed.
TEST_F(curves, the_default_samples_keep_the_corners) {
    const QEBQZCurveH curve = make<arches>();
    const std::vector<double> forwards = checked_samples(curve, -1, 4, 0.01);
    EXPECT_EQ(std::ranges::count(forwards, 0.0), 1);
    EXPECT_EQ(std::ranges::count(forwards, QEBPI), 1);
    EXPECT_EQ(checked_samples(curve, 4, -1, 0.01), std::vector(forwards.rbegin(), forwards.rend()));
    // A range with no corner inside.
    checked_samples(curve, 1, 2, 0.01);
}

TEST_F(curves, the_default_distance_finds_the_foot) {
    const QEBQZCurveH curve = make<arches>();
    for (int i = 0; i < 20; ++i) {
        // Above the middle arch, whose top is 3 at pi / 2, and to the side of neither corner, so
        // the foot falls on the smooth part between 0 and pi.
        const QEBQZMathPoint point(uniform(0.5, 2.6), uniform(3, 5));
        double param = 0;
        EXPECT_NEAR(curve->EvalDistance(point, param), scanned_distance(curve, point), 1e-7);
    }
}

TEST_F(curves, refused_samples_leave_nothing_to_free) {
    const QEBQZCurveH all[] = {any_curve(0), any_curve(1), any_curve(2), make<arches>()};
    for (const QEBQZCurveH &curve : all) {
        int count = 7;
        // Deliberately stale values: the call must reset them, or a caller would free a pointer
        // that it was never given.
        double stale = 0, *params = &stale;
        EXPECT_EQ(curve->GetDiscretisation(1, 1, 0.1, &count, &params, nullptr), E_INVALIDARG);
        EXPECT_EQ(count, 0);
        EXPECT_EQ(params, nullptr);
        // Refused when neither array is asked for, and below when there is nowhere to put the
        // count.
        EXPECT_EQ(curve->GetDiscretisation(0, 1, 0.1, &count, nullptr, nullptr), E_INVALIDARG);
        EXPECT_EQ(curve->GetDiscretisation(0, 1, 0.1, nullptr, &params, nullptr), E_INVALIDARG);
    }
}

TEST_F(curves, a_similitude_carries_begin_end_and_the_way_between) {
    for (int i = 0; i < 120; ++i) {
        const QEBQZCurveBdH curve = any_curve(i);
        // Four rounds cover both scales with and without mirroring: 0 keeps the size, 1 enlarges,
        // 2 mirrors and 3 does both. The images of the axes stay perpendicular and equally long,
        // so circles remain circles.
        const QEBQZMathVector x_image = (i % 2 == 0 ? 1 : 2.5) * any_direction();
        const QEBQZMathVector y_image = (i % 4 < 2 ? 1 : -1) * x_image.Normal();
        const double coefficients[6] = {
            x_image.GetX(), x_image.GetY(), y_image.GetX(), y_image.GetY(), 3, -4};
        QEBQZMathTransformation map;
        map.SetCoef(coefficients);
        // Taken before the curve moves and mapped separately, as the expected result. Begin must
        // stay begin even when the map mirrors the plane.
        QEBQZMathPoint places[3] = {curve->GetBegin(), halfway(curve), curve->GetEnd()};
        QEBQZMathDirection tangent = curve->EvalTangentEnd();
        for (QEBQZMathPoint &place : places)
            map.ApplyTransfo(place);
        map.ApplyTransfo(tangent);

        curve->ApplyTransfo(map);
        EXPECT_TRUE(is_near(curve->GetBegin(), places[0])) << i;
        EXPECT_TRUE(is_near(halfway(curve), places[1])) << i;
        EXPECT_TRUE(is_near(curve->GetEnd(), places[2])) << i;
        EXPECT_TRUE(is_near(curve->EvalTangentEnd(), tangent)) << i;

        // A fixed curve ignores the map, so it still lies where the first application put it.
        curve->SetProtection(PROTECTION_FIXED);
        curve->ApplyTransfo(map);
        EXPECT_TRUE(is_near(curve->GetBegin(), places[0])) << i;
    }
}

TEST_F(curves, data_restore_a_curve) {
    for (int i = 0; i < 30; ++i) {
        // Two separate draws with the same index. PutData is given no size, so both curves have to
        // lay out their data alike.
        const QEBQZCurveBdH saved = any_curve(i), restored = any_curve(i);
        std::vector<double> data(saved->GetSizeOfData());
        saved->GetData(data.data());
        restored->PutData(data.data());
        EXPECT_TRUE(is_near(restored->GetBegin(), saved->GetBegin()));
        EXPECT_TRUE(is_near(halfway(restored), halfway(saved)));
        EXPECT_TRUE(is_near(restored->GetEnd(), saved->GetEnd()));
    }
}

TEST_F(curves, a_limit_moves_to_the_foot_of_a_point) {
    for (int i = 0; i < 30; ++i) {
        const QEBQZCurveBdH curve = any_curve(i);
        // The parameter is not kept within the limits, so this point may lie on the part of the
        // support that the curve leaves out.
        const QEBQZMathPoint end = curve->GetEnd(), on_support = curve->PointAt(any_angle());
        const unsigned long stamp = curve->GetTimeStamp();
        point_at({0, 0}); // Stamps only rise when something else has changed since.
        // A shift of 5e-7 counts as no change: the call succeeds without raising the time stamp.
        EXPECT_EQ(curve->SetEnd(end + QEBQZMathVector(5e-7, 0)), S_OK);
        EXPECT_EQ(curve->GetTimeStamp(), stamp);

        EXPECT_EQ(curve->SetBegin(on_support), S_OK);
        EXPECT_TRUE(is_near(curve->GetBegin(), on_support));
        EXPECT_TRUE(is_near(curve->GetEnd(), end));
        EXPECT_GT(curve->GetTimeStamp(), stamp);

        // The begin now lies on on_support, so its normal leads straight off the curve there and
        // the foot is on_support itself. The limit still moves to that foot, and S_FALSE tells
        // that the point was off the curve.
        EXPECT_EQ(curve->SetEnd(on_support + 0.001 * curve->EvalTangentBegin().Normal()), S_FALSE);
        EXPECT_TRUE(is_near(curve->GetEnd(), on_support));
    }
}

TEST_F(curves, the_host_curve_covers_the_same_points) {
    QEBPlane *plane = nullptr;
    ASSERT_NE(model->GetGeoFactory(plane), nullptr);
    for (int i = 0; i < 60; ++i) {
        const QEBQZCurveH curve = any_curve(i);
        QEBGeometry *geometry = nullptr;
        // Without a plane there is nowhere to create the geometry.
        EXPECT_EQ(curve->GetResultGeometry(nullptr, geometry), E_FAIL);
        ASSERT_EQ(curve->GetResultGeometry(plane, geometry), S_OK);
        const auto &host = dynamic_cast<const QEBPCurve &>(*geometry);
        // Equal ratios must meet equal points, so the host's parameter has to run the same way and
        // in proportion, though its limits may differ.
        for (const double ratio : {0.0, 0.3, 1.0}) {
            const QEBSurParam place =
                host.Eval(std::lerp(host.GetLimits().low, host.GetLimits().high, ratio)).point;
            EXPECT_TRUE(is_near({place.u, place.v},
                                curve->PointAt(std::lerp(extents(curve)[0], extents(curve)[1], ratio))));
        }
    }
}

TEST_F(curves, an_erased_curve_takes_its_support_along_and_still_answers) {
    for (int i = 0; i < 3; ++i) {
        const QEBQZCurveBdH curve = any_curve(i);
        const QEBQZMathPoint begin = curve->GetBegin();
        // Protection does not keep the support from being erased with its curve.
        curve->GetSupport()->SetProtection(PROTECTION_FIXED | PROTECTION_KEPT);
        curve.Erase();
        EXPECT_TRUE(curve->GetSupport().Erased());
        // The handle keeps the erased object usable, for reading and for moving its limits.
        EXPECT_TRUE(is_near(curve->GetBegin(), begin));
        EXPECT_EQ(curve->SetBegin(curve->GetEnd()), S_OK);
    }
}

TEST_F(curves, freedoms_are_told_only_while_under_defined) {
    const struct {
        QEBQZGeometryH geometry;
        unsigned long freedoms;
    } cases[] = {{point_at({0, 0}), FREE_POSITION},
                 {any_segment(), FREE_POSITION | FREE_ANGLE},
                 {any_arc(), FREE_POSITION | FREE_RADIUS},
                 {any_elliptic_arc(), FREE_POSITION | FREE_ANGLE | FREE_MAJOR_RADIUS | FREE_MINOR_RADIUS}};
    for (const auto &[geometry, freedoms] : cases) {
        unsigned long status = 0;
        EXPECT_EQ(geometry->GetUnderDefinedStatus(&status), S_OK);
        EXPECT_EQ(status, freedoms);
        geometry->SetDiagnostic(QEB2DCstDiag::WellDefined);
        EXPECT_EQ(geometry->GetUnderDefinedStatus(&status), S_FALSE);
        // The variable still held the freedoms from the first call, so this shows that zero is
        // written even with S_FALSE.
        EXPECT_EQ(status, 0u);
        EXPECT_EQ(geometry->GetUnderDefinedStatus(nullptr), E_INVALIDARG);
    }
}

TEST_F(curves, ranges_on_a_periodic_curve_rise) {
    const struct {
        double start, end, low, high;
        int are_distinct;
    } cases[] = {{1, 3, 1, 3, 1},   {3, 1, 3, 11, 1},        {-1, 21, 9, 11, 1},
                 {0, 10, 0, 10, 0}, {4, 4 - 1e-9, 4, 14, 0}, {-1e-18, 2, 0, 2, 1}};
    for (const auto &test : cases) {
        double low = 0, high = 0;
        EXPECT_EQ(QEBQZCurve::PeriodicCurve(test.start, test.end, 10, low, high), test.are_distinct);
        EXPECT_TRUE(is_near({low, high}, {test.low, test.high}));
    }
}

} // namespace
