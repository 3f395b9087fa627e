/*
 * Checks circles and ellipses: setting their radii and axes, finding nearest points, measuring
 * lengths and building arcs from points or a tangent. Expected values come from closed formulas
 * where the case is special, and from slow scans or polygons where curves are random. Several
 * tests reuse one object after a failed call, to show that the failure has left it as it was. Many
 * go through GetSupport, which gives the whole curve under a bounded arc.
 */
#include "host/geometry_factory.h"
#include "tests/support/geometry_test.h"

#include <limits>

namespace {

using conics = geometry_test;

TEST_F(conics, radii_outside_the_usual_range) {
    const struct {
        double radius;
        int strict;
        HRESULT status;
    } cases[] = {{0, 1, S_OK},           {7, 0, S_OK},
                 {-1, 0, E_INVALIDARG},  {1e9, 0, S_FALSE},
                 {1e9, 1, E_INVALIDARG}, {std::numeric_limits<double>::quiet_NaN(), 0, E_INVALIDARG}};
    // A fresh circle and ellipse in each round keep one case from touching the next; both start
    // with the value 2, which a refused radius must leave in place.
    for (const auto &[radius, strict, status] : cases) {
        const QEBQZCircleBdH circle = arc({0, 0}, 2);
        const QEBQZEllipseBdH ellipse = elliptic_arc({0, 0}, 3, 2);
        EXPECT_EQ(circle->SetRadius(radius, strict), status);
        EXPECT_EQ(ellipse->SetMinorRadius(radius, strict), status);
        // S_FALSE counts as success, so 1e9 without strictness is stored in spite of the warning,
        // while with strictness it is refused.
        const double stored = FAILED(status) ? 2 : radius;
        // With the centre at the origin, y at a quarter turn is the radius itself.
        EXPECT_EQ(circle->PointAt(QEBPIBY2).GetY(), stored);
        EXPECT_EQ(ellipse->GetMinorRadius(), stored);
        // The minor radius may pass the major one, as 7 does, without the two being exchanged.
        EXPECT_EQ(ellipse->GetMajorRadius(), 3);
    }
    const QEBQZCircleBdH circle = arc({0, 0}, 2, 1, 2);
    EXPECT_EQ(circle->Create({5, 5}, -1), E_INVALIDARG);
    // The refused Create has taken neither the radius -1 nor the valid centre {5, 5}.
    EXPECT_TRUE(is_near(circle->GetBegin(), 2 * direction_at(1)));
}

TEST_F(conics, an_ellipse_is_set_from_its_axis_and_ratio) {
    const auto ellipse = make<QEBQZEllipseBd>();
    const double center[2] = {1, 1}, axis[2] = {0, 5}, start = -QEBPIBY2, end = 0;
    // The axis gives direction and major radius 5, the ratio a minor radius of 3. At -90 degrees
    // the point is 3 to the right of the centre, {4, 1}; at 0 it is 5 up the axis, {1, 6}. The
    // excentricity is sqrt(1 - 0.36) = 0.8.
    EXPECT_EQ(ellipse->SetEllipseData(center, axis, 0.6, &start, &end), S_OK);
    EXPECT_TRUE(is_near(ellipse->GetBegin(), {4, 1}));
    EXPECT_TRUE(is_near(ellipse->GetEnd(), {1, 6}));

    double excentricity = 0, start_angle = 0, end_angle = 0;
    ellipse->GetExcentricity(&excentricity);
    ellipse->GetStartAngle(&start_angle);
    ellipse->GetEndAngle(&end_angle);
    EXPECT_NEAR(excentricity, 0.8, 1e-12);
    // Returned angles count from the x axis, not from the major axis: -90 degrees on an axis that
    // points up gives 0. Comparing directions allows for a full turn more or less.
    EXPECT_TRUE(is_near(direction_at(start_angle), {1, 0}));
    EXPECT_NEAR(end_angle - start_angle, QEBPIBY2, 1e-12);
}

TEST_F(conics, feet_of_special_points_on_an_ellipse) {
    // From the centre two feet are equally near, and the one with the smaller parameter is
    // expected. On the major axis the foot is a vertex only beyond (a² - b²) / a: 2.5 exceeds 5 /
    // 3, but for radii 3 and 1 the point 0.5 is within 8 / 3, so the foot leaves the axis at cos t
    // = 3 * 0.5 / 8. With a minor radius of 0 the ellipse is a segment, and {1.5, 2} falls on x =
    // 1.5, where cos t = 0.5.
    const struct {
        double major, minor;
        QEBQZMathPoint point;
        double distance, param;
    } cases[] = {{3, 2, {0, 0}, 2, QEBPIBY2},
                 {2, 3, {0, 0}, 2, 0},
                 {2, 2, {0, 0}, 2, QEBPIBY2},
                 {3, 2, {0, -5}, 3, QEB3PIBY2},
                 {3, 2, {7, 0}, 4, 0},
                 {3, 2, {-2.5, 0}, 0.5, QEBPI},
                 {3, 1, {0.5, 0}, std::sqrt(1 - 0.25 / 8), std::acos(1.5 / 8)},
                 {3, 0, {1.5, 2}, 2, QEBPI / 3}};
    for (const auto &test : cases) {
        SCOPED_TRACE(&test - cases);
        double param = 0;
        EXPECT_NEAR(
            elliptic_arc({0, 0}, test.major, test.minor)->GetSupport()->EvalDistance(test.point, param),
            test.distance, 1e-12);
        EXPECT_NEAR(param, test.param, 1e-12);
    }
}

TEST_F(conics, distances_to_elliptic_arcs_from_points_on_and_beside_the_axes) {
    for (int i = 0; i < 600; ++i) {
        const QEBQZEllipseBdH ellipse = any_elliptic_arc();
        // Each seventh point has no offset along the axis and each third lies exactly on it, so
        // every 21st is the centre. The other sideways offsets spread evenly over the powers of
        // ten from 1e-12 to 1e-2, where a point is almost but not quite on the axis.
        const double along = i % 7 == 0 ? 0 : uniform(-6, 6);
        const double beside = i % 3 == 0 ? 0 : std::pow(10, uniform(-12, -2));
        const QEBQZMathDirection axis =
            i % 2 == 0 ? ellipse->GetDirection() : ellipse->GetDirection().Normal();
        const QEBQZMathPoint point = ellipse->GetCenter() + along * axis + beside * axis.Normal();
        for (const QEBQZCurveH &curve : {QEBQZCurveH(ellipse), ellipse->GetSupport()}) {
            double param = 0;
            ASSERT_NEAR(curve->EvalDistance(point, param), scanned_distance(curve, point), 1e-8) << i;
        }
    }
}

TEST_F(conics, a_search_from_a_parameter_passes_the_seam) {
    // The foot lies just below the major axis, at a parameter a little under 2 pi. A search from
    // 0.2 has to go down through 0 and must still report the value near 2 pi, not a small negative
    // one.
    const double point[2] = {9, -0.5}, initial = 0.2;
    const QEBQZCurveH ellipse = elliptic_arc({0, 0}, 3, 2)->GetSupport();
    double searched = 0, nearest = 0;
    EXPECT_EQ(ellipse->GetParamAtPoint(1, point, &initial, nullptr, &searched, nullptr), S_OK);
    EXPECT_EQ(ellipse->GetParamAtPoint(1, point, nullptr, nullptr, &nearest, nullptr), S_OK);
    EXPECT_GT(nearest, 6);
    EXPECT_NEAR(searched, nearest, 1e-9);
}

TEST_F(conics, lengths_through_the_host_leave_nothing_in_its_factory) {
    const QEBQZConicH ellipse = elliptic_arc({4, 1}, 5, 3, 0, QEB2PI, direction_at(1))->GetSupport();
    QEBPlane *plane = nullptr;
    const QEBGeoFactory *factory = model->GetGeoFactory(plane);
    const int objects = factory->GetNumberOfObjects();

    // The way of every conic that has no better one.
    double length = 0, reached = 0;
    // The qualified name calls the version of QEBQZConic itself, whatever the ellipse overrides.
    // Going from 4 down to 1 also tests the sign, which the way back from length to parameter has
    // to understand.
    EXPECT_EQ(ellipse->QEBQZConic::GetLengthAtParam(4, 1, &length), S_OK);
    EXPECT_NEAR(length, polygon_length(ellipse, 4, 1), 1e-5);
    EXPECT_EQ(ellipse->QEBQZConic::GetParamAtLength(4, length, &reached), S_OK);
    EXPECT_NEAR(reached, 1, 1e-6);
    EXPECT_EQ(factory->GetNumberOfObjects(), objects);

    // This way of measuring needs the host's factory, so it fails once the model is closed. It has
    // to be the last step, as nothing can be measured like this afterwards.
    QEBQZCloseModel(model);
    EXPECT_EQ(ellipse->QEBQZConic::GetLengthAtParam(4, 1, &length), E_FAIL);
}

TEST_F(conics, an_arc_through_three_points_passes_the_middle_one) {
    const auto circle = make<QEBQZCircleBd>();
    for (int i = 0; i < 300; ++i) {
        const QEBQZMathPoint begin = any_point(), middle = any_point(), end = any_point();
        // The circle is reused with a random direction, so the arc must not depend on where its
        // parameters start.
        circle->SetDirection(any_direction());
        ASSERT_EQ(circle->Set3PointsArc(begin, middle, end, 1), S_OK);
        double param = 0;
        EXPECT_TRUE(is_near(circle->GetBegin(), begin, 1e-7));
        EXPECT_TRUE(is_near(circle->GetEnd(), end, 1e-7));
        // The distance is that to the arc, so an arc running the other way round between the same
        // ends would fail.
        EXPECT_NEAR(circle->EvalDistance(middle, param), 0, 1e-7);
    }
    // A last argument of 0 asks for the full circle. It has centre {1, 0}, which the final check
    // finds again after four failures: points on one line, two pairs of equal points, and a
    // coordinate whose square overflows.
    EXPECT_EQ(circle->Set3PointsArc({0, 0}, {1, 1}, {2, 0}, 0), S_OK);
    EXPECT_TRUE(circle->IsClosed());

    EXPECT_EQ(circle->Set3PointsArc({0, 0}, {1, 1}, {3, 3}, 1), E_FAIL);
    EXPECT_EQ(circle->Set3PointsArc({0, 0}, {0, 0}, {3, 3}, 1), E_FAIL);
    EXPECT_EQ(circle->Set3PointsArc({0, 0}, {3, 3}, {0, 0}, 1), E_FAIL);
    EXPECT_EQ(circle->Set3PointsArc({1e300, 0}, {0, 1}, {5, 0}, 1), E_FAIL);
    EXPECT_TRUE(is_near(circle->GetCenter(), {1, 0}));
}

TEST_F(conics, a_tangent_arc_leaves_along_its_tangent) {
    const auto circle = make<QEBQZCircleBd>();
    // Sweeps of 1 and 359 degrees have the same short chord, 10 * sin(0.5°) = 0.087, and only the
    // side to which the tangent points tells them apart. At 180 the chord is a diameter.
    for (const double sweep : {1.0, 45.0, 179.0, 180.0, 181.0, 300.0, 359.0}) {
        for (const int sense : {1, -1}) {
            const QEBQZMathPoint center = any_point(1e3);
            const double start = any_angle();
            const QEBQZMathPoint begin = center + 5 * direction_at(start);
            const QEBQZMathPoint end = center + 5 * direction_at(start + sense * degrees(sweep));
            // Normal turns the direction by a quarter, so the sense makes the tangent point the
            // way the arc runs. The parameter range is the sweep in both senses.
            const QEBQZMathDirection tangent = sense * direction_at(start).Normal();
            ASSERT_EQ(circle->SetTangentArc(begin, tangent, end, 1), S_OK);
            double low = 0, high = 0;
            circle->GetParamExtents(&low, &high);
            EXPECT_TRUE(is_near(circle->GetCenter(), center, 1e-8));
            EXPECT_TRUE(is_near(circle->GetBegin(), begin));
            EXPECT_TRUE(is_near(circle->EvalTangentBegin(), tangent));
            EXPECT_NEAR(high - low, degrees(sweep), 1e-9);
        }
    }
    // The end lies straight ahead on the tangent, so no circle fits.
    EXPECT_EQ(circle->SetTangentArc({0, 0}, {1, 1}, {4, 4}, 1), E_FAIL);
}

} // namespace
