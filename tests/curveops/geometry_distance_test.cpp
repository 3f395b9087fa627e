/*
 * Checks the distance that EvalDistance reports between points and curves, freely or along a
 * direction, against hand-worked values and scans. ask makes one call and keeps all that comes
 * back, while measured also compares the distance with the reported places and with the call for
 * the swapped pair. Tests that expect a failure or read the parameters go through ask. Places
 * beyond the ends of a curve can count, and a help parameter picks a side of a curve instead of
 * its nearest place.
 */
#include "curveops/geometry_distance.h"
#include "host/plane_curves.h"
#include "model/QEBQZAxis.h"
#include "model/QEBQZHyperbolaBd.h"
#include "model/QEBQZPCurve.h"
#include "model/QEBQZParabolaBd.h"
#include "tests/support/geometry_test.h"

#include <array>
#include <optional>
#include <vector>

namespace {

// The helps are parameters near which a place on the first and the second geometry is wanted. The
// direction is not copied, so the caller's two numbers must last until the call is over.
struct request {
    std::optional<double> help1{};
    std::optional<double> help2{};
    const double *direction = nullptr;
};

struct answer {
    // Begins as a failure with a distance that nothing can have, so that outputs the call never
    // writes do not pass for an answer.
    HRESULT status = E_UNEXPECTED;
    double distance = -1;
    double param1 = -1;
    double param2 = -1;
};

QEBQZMathPoint place_on(const QEBQZGeometryH &geometry, double param) {
    return geometry->IsKindOf(QEBQZCurve_Type) ? QEBQZCurveH(geometry)->PointAt(param)
                                               : QEBQZCartesianPointH(geometry)->GetPoint();
}

answer ask(const QEBQZGeometryH &first, const QEBQZGeometryH &second, const request &how = {}) {
    answer result;
    result.status =
        EvalDistance(first, second, how.direction, how.help1 ? &*how.help1 : nullptr,
                     how.help2 ? &*how.help2 : nullptr, result.distance, result.param1, result.param2);
    return result;
}

/// The distance, after checking that it is the one between the two reported places, in either order of
/// asking.
double measured(const QEBQZGeometryH &first, const QEBQZGeometryH &second, const request &how = {}) {
    const answer result = ask(first, second, how);
    // EXPECT, as ASSERT cannot be used in a function that returns a value. After a failure the
    // distance still goes back to the caller.
    EXPECT_EQ(result.status, S_OK);
    const QEBQZMathVector gap = place_on(second, result.param2) - place_on(first, result.param1);
    EXPECT_NEAR(result.distance,
                how.direction ? std::abs(gap * QEBQZMathDirection(how.direction)) : gap.Norm(), 1e-6);
    EXPECT_NEAR(result.distance, ask(second, first, {how.help2, how.help1, how.direction}).distance, 1e-6);
    return result.distance;
}

class geometry_distance : public geometry_test {
protected:
    /// An ellipse that the model knows only as a curve of the host.
    QEBQZCurveH as_host_curve(const QEBQZEllipseBdH &ellipse) {
        QEBPlane *plane = nullptr;
        model->GetGeoFactory(plane);
        QEBGeometry *geometry = nullptr;
        EXPECT_EQ(ellipse->GetSupport()->GetResultGeometry(plane, geometry), S_OK);
        const auto curve = make<QEBQZPCurve>();
        EXPECT_EQ(curve->Create(dynamic_cast<QEBPCurve *>(geometry)), S_OK);
        return curve;
    }
};

TEST_F(geometry_distance, every_pair_of_kinds_is_measured_on_the_supports) {
    const auto axis = make<QEBQZLineBd>();
    axis->SetInfinite(QEBQZMathO, QEBQZMathI);
    const QEBQZGeometryH all[] = {point_at({3, 4}),
                                  axis,
                                  segment({0, 6}, {4, 6}),
                                  segment({8, 1}, {8, 5}),
                                  arc({0, 10}, 2),
                                  arc({12, 10}, 3, 0, QEBPIBY2),
                                  elliptic_arc({-10, 5}, 3, 2)};
    // Row i begins with the pair (i, i + 1), hence the index j - i - 1. The values hold for the
    // supports: the x axis and the segment from (8, 1) to (8, 5) give 0, though the segment ends 1
    // above the axis.
    const std::vector<double> to_later_ones[] = {{4, 2, 5, 4.708204, 7.816654, 10.044027},
                                                 {6, 0, 8, 7, 3},
                                                 {0, 2, 1, 0},
                                                 {6, 1, 15},
                                                 {7, 6.376950},
                                                 {16.605417}};
    for (int i = 0; i < 6; ++i)
        for (int j = i + 1; j < 7; ++j)
            EXPECT_NEAR(measured(all[i], all[j]), to_later_ones[i][j - i - 1], 1e-6) << i << ' ' << j;
    EXPECT_NEAR(measured(all[0], point_at({0, 0})), 5, 1e-12);

    const answer parallels = ask(all[1], all[2]), curves = ask(all[4], all[6]);
    EXPECT_TRUE(is_near({parallels.param1, parallels.param2}, {1, 1}));
    EXPECT_TRUE(is_near({curves.param1, curves.param2}, {3.675919, 0.375752}, 1e-6));
}

TEST_F(geometry_distance, two_circles_are_measured_along_the_line_of_centres) {
    // With radii 5 and 2 and a spacing d the answer is the smaller of abs(d - 7) and abs(d - 3).
    // Circles that cross still have a distance: a spacing of 6 gives 1, not 0.
    const struct {
        double spacing, distance;
    } cases[] = {{8, 1}, {7, 0}, {6, 1}, {4, 1}, {3.00001, 0.00001}, {3, 0}, {2, 1}, {0, 3}};
    for (const auto &test : cases) {
        const QEBQZCurveH large = arc({1, 1}, 5, 0, 1, any_direction());
        const QEBQZMathPoint center = QEBQZMathPoint(1, 1) + test.spacing * any_direction();
        EXPECT_NEAR(measured(large, arc(center, 2, 0, 1, any_direction())), test.distance, 1e-9)
            << test.spacing;
    }
}

TEST_F(geometry_distance, help_chooses_the_side_of_a_circle) {
    const QEBQZGeometryH circle = arc({0, 0}, 5), other = arc({10, 0}, 2), point = point_at({10, 0});
    const QEBQZGeometryH line = segment({10, 3}, {10, 4}), secant = segment({3, 0}, {3, 1});
    // All four lie on the right half of the circle, 7.0 after more than a full turn, and half a
    // turn more leads to the left half.
    for (const double near_side : {0.0, 1.5, 4.8, 7.0}) {
        const double far_side = near_side + QEBPI;
        EXPECT_NEAR(measured(circle, point, {near_side}), 5, 1e-9);
        EXPECT_NEAR(measured(circle, point, {far_side}), 15, 1e-9);
        EXPECT_NEAR(measured(circle, line, {near_side}), 5, 1e-9);
        EXPECT_NEAR(measured(circle, line, {far_side, 99}), 15, 1e-9);
        EXPECT_NEAR(measured(circle, secant, {near_side}), 2, 1e-9);
        // From x = -5 the nearest side of the other circle is at 8, and the one that its own help
        // names below is at 12: 13 and 17.
        EXPECT_NEAR(measured(circle, other, {far_side}), 13, 1e-9);
        EXPECT_NEAR(measured(circle, other, {far_side, near_side}), 17, 1e-9);
        EXPECT_NEAR(measured(circle, other, {near_side, near_side}), 7, 1e-9);
    }
    EXPECT_EQ(measured(circle, secant), 0);
}

TEST_F(geometry_distance, concentric_circles_are_measured_where_the_help_is) {
    const QEBQZGeometryH outer = arc({1, 1}, 5), inner = arc({1, 1}, 2);
    // Concentric circles are equally near in every direction, so the helps decide. An odd number
    // of half turns puts the places opposite each other, 5 + 2 = 7 apart, and the parameters come
    // back unreduced.
    const answer across = ask(outer, inner, {1, 1 + 3 * QEBPI});
    EXPECT_NEAR(across.distance, 7, 1e-9);
    EXPECT_EQ(across.param1, 1);
    EXPECT_EQ(across.param2, 1 + 3 * QEBPI);
    EXPECT_NEAR(ask(outer, inner, {std::nullopt, 4}).param1, 4, 1e-9);
}

TEST_F(geometry_distance, help_reaches_the_far_side_of_an_ellipse) {
    const QEBQZGeometryH ellipse = elliptic_arc({0, 0}, 3, 2);
    EXPECT_NEAR(measured(ellipse, point_at({10, 0}), {3}), 13, 1e-9);
    EXPECT_NEAR(measured(ellipse, segment({10, 0}, {10, 1}), {3}), 13, 1e-9);
    EXPECT_NEAR(measured(ellipse, arc({10, 0}, 1), {3, 0.1}), 14, 1e-9);
}

TEST_F(geometry_distance, searches_find_the_least_distance_to_an_ellipse) {
    for (int i = 0; i < 240; ++i) {
        const QEBQZCurveH ellipse = any_elliptic_arc()->GetSupport(), other = any_curve(i)->GetSupport();
        const auto to_other = [&](double param) {
            double foot = 0;
            return other->EvalDistance(ellipse->PointAt(param), foot);
        };
        // A scan can only err upwards, and `measured` has checked that the answer is a true distance.
        ASSERT_LE(measured(ellipse, other), least_value(to_other, 0, QEB2PI) + 1e-6) << i;
    }
}

TEST_F(geometry_distance, curves_that_cut_off_a_vertex_meet) {
    // Each curve overlaps a vertex by just 0.01, such as the circle whose top is at 2.01, above
    // the vertex at 2. The crossings lie close together, and the distance must be 0, not the 0.01
    // between the extremes.
    const QEBQZGeometryH ellipse = elliptic_arc({0, 0}, 3, 2);
    EXPECT_NEAR(measured(ellipse, segment({0, 1.99}, {1, 1.99})), 0, 1e-9);
    EXPECT_NEAR(measured(ellipse, elliptic_arc({5.99, 0}, 3, 1)), 0, 1e-9);
    EXPECT_NEAR(measured(ellipse, arc({0, 1.01}, 1)), 0, 1e-9);
}

TEST_F(geometry_distance, along_a_direction_the_nearest_extremes_count) {
    for (int i = 0; i < 60; ++i) {
        const QEBQZMathDirection along = any_direction();
        // Three times a unit vector, as the length of the direction must not matter.
        const double direction[2] = {3 * along.GetX(), 3 * along.GetY()};
        const auto extremes = [&](const QEBQZGeometryH &geometry) {
            const auto height = [&](double param) { return place_on(geometry, param) * along; };
            // The greatest height is the negated least of the negated heights. For a point both
            // are the same, since place_on ignores the parameter.
            return std::array{least_value(height, 0, QEB2PI, 40),
                              -least_value([&](double param) { return -height(param); }, 0, QEB2PI, 40)};
        };
        const QEBQZEllipseBdH ellipse = any_elliptic_arc();
        const QEBQZGeometryH other =
            i % 3 == 0 ? QEBQZGeometryH(point_at(any_point())) : QEBQZGeometryH(any_curve(i));
        double least = QEBdoubleMax;
        for (const double first : extremes(ellipse))
            for (const double second : extremes(other))
                least = std::min(least, std::abs(first - second));
        EXPECT_NEAR(measured(ellipse, other, {.direction = direction}), least, 1e-8) << i;
        EXPECT_NEAR(measured(as_host_curve(ellipse), other, {.direction = direction}), least, 1e-8) << i;
    }

    const double across[2] = {2, 0};
    EXPECT_NEAR(measured(point_at({1, 1}), point_at({4, 5}), {.direction = across}), 3, 1e-12);
    // The help picks x = -1 on the first circle. The second turns back at 8 and 12, and the nearer
    // of these gives 9.
    EXPECT_NEAR(measured(arc({0, 0}, 1), arc({10, 4}, 2), {3, std::nullopt, across}), 9, 1e-12);
    // A slanting line has no extreme along the direction.
    EXPECT_EQ(ask(point_at({3, 4}), segment({0, 0}, {1, 1}), {.direction = across}).status, E_INVALIDARG);
}

TEST_F(geometry_distance, along_a_direction_no_place_far_beyond_an_arc_counts) {
    // Both apexes lie at the origin, the bow's because its centre is at -5 and its half axis is 5.
    // The point is then 7 away along the axis, and its height of 3 does not count.
    const auto dish = make<QEBQZParabolaBd>();
    dish->Create({0, 0}, 5, -1, 1, {1, 0});
    const auto bow = make<QEBQZHyperbolaBd>();
    bow->Create({-5, 0}, 5, 4, -1, 1, {1, 0});
    const QEBQZGeometryH point = point_at({-7, 3});
    // Along their axes they turn back at the apex, and across them never.
    const double axis[2] = {1, 0}, across[2] = {0, 1};
    for (const QEBQZGeometryH &arc : {QEBQZGeometryH(dish), QEBQZGeometryH(bow)}) {
        EXPECT_NEAR(measured(point, arc, {.direction = axis}), 7, 1e-6);
        EXPECT_EQ(ask(point, arc, {.direction = across}).status, E_FAIL);
    }
    // It does so where it is 500 away.
    const double nearly_across[2] = {0.05, 1};
    EXPECT_EQ(ask(point, dish, {.direction = nearly_across}).status, E_FAIL);
}

TEST_F(geometry_distance, help_may_share_its_variable_with_the_answer) {
    double distance = 0, param1 = 3, param2 = 0.2;
    // The results are written to the variables that hold the helps, so those must be read before
    // any result is stored. The 3 picks x = -5 and the 0.2 picks x = 12, which are 17 apart.
    EXPECT_EQ(
        EvalDistance(arc({0, 0}, 5), arc({10, 0}, 2), nullptr, &param1, &param2, distance, param1, param2),
        S_OK);
    EXPECT_NEAR(distance, 17, 1e-9);
}

TEST_F(geometry_distance, only_live_points_and_curves_are_measured) {
    const QEBQZGeometryH point = point_at({0, 0}), erased = segment({0, 1}, {1, 1});
    erased.Erase();
    // A null handle, an erased curve and an axis system, each tried in either position.
    for (const QEBQZGeometryH &other : {QEBQZGeometryH(), erased, QEBQZGeometryH(model->GetAbsoluteAxis())}) {
        EXPECT_EQ(ask(point, other).status, E_INVALIDARG);
        EXPECT_EQ(ask(other, point).status, E_INVALIDARG);
    }
}

} // namespace
