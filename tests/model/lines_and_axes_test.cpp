/*
 * Checks how points, lines and the axis system keep their position, parameters, sense and
 * protection. Segments are tested together with their unbounded supports, because the support
 * fixes how parameters count while the limits fix ends and sense.
 */
#include "host/plane_curves.h"
#include "model/QEBQZAxis.h"
#include "model/QEBQZMathTransformation.h"
#include "tests/support/geometry_test.h"

namespace {

using lines_and_axes = geometry_test;

TEST_F(lines_and_axes, a_fixed_point_moves_only_when_it_is_put) {
    const QEBQZCartesianPointH point = point_at({1, 2});
    QEBQZMathTransformation shift(QEBQZMathVector(10, 0));
    point->ApplyTransfo(shift);
    // Only the first shift counts, so x is 11 and not 21. PutPoint, in contrast, overrides the
    // protection.
    point->SetProtection(PROTECTION_FIXED);
    point->ApplyTransfo(shift);
    EXPECT_TRUE(is_near(point->GetPoint(), {11, 2}));
    point->PutPoint({3, 4});
    EXPECT_TRUE(is_near(point->GetPoint(), {3, 4}));
    EXPECT_EQ(point->SetPointData(nullptr), E_INVALIDARG);
}

TEST_F(lines_and_axes, a_line_counts_from_its_point_nearest_to_the_origin) {
    const QEBQZLineBdH line = segment({3, 4}, {3, 9});
    double low = 0, high = 0;
    line->GetParamExtents(&low, &high);
    EXPECT_TRUE(is_near(line->GetOrigin(), {3, 0}));
    // The origin of the line is (3, 0), the foot of the perpendicular from (0, 0), so the ends at
    // y = 4 and y = 9 have the parameters 4 and 9.
    EXPECT_TRUE(is_near({low, high}, {4, 9}));

    const QEBQZMathBox box = line->GetSupport()->GetBoundingBox();
    EXPECT_TRUE(is_near(box.GetLow(), {3, -1e6}));
    EXPECT_TRUE(is_near(box.GetHigh(), {3, 1e6}));
    // Without its end, the segment runs to the bound of its support at 1e6.
    line->SuppressEnd();
    EXPECT_TRUE(is_near(line->GetEnd(), {3, 1e6}));
}

TEST_F(lines_and_axes, the_order_of_the_limits_decides_the_sense) {
    const QEBQZLineBdH line = segment({0, 0}, {10, 0});
    line->SetSense(-1);
    EXPECT_EQ(line->GetSense(), 1);

    // The begin moves past the end at 10, which turns the sense round; the extents stay in rising
    // order. The nearest place to (17, 4) is then the begin, 3 and 4 away, at parameter 14.
    EXPECT_EQ(line->SetBegin({14, 0}), S_OK);
    double low = 0, high = 0, param = 0;
    line->GetParamExtents(&low, &high);
    EXPECT_EQ(line->GetSense(), -1);
    EXPECT_TRUE(is_near({low, high}, {10, 14}));
    EXPECT_TRUE(is_near(line->EvalTangentBegin(), {-1, 0}));
    EXPECT_NEAR(line->EvalDistance({17, 4}, param), 5, 1e-12);
    EXPECT_EQ(param, 14);
}

TEST_F(lines_and_axes, a_point_far_along_a_line_lies_on_it) {
    for (int i = 0; i < 1000; ++i) {
        const QEBQZLineBdH line = any_segment();
        // S_OK means that the point was met. Rounding errors grow with the coordinates and must
        // not turn this into a miss.
        ASSERT_EQ(line->SetEnd(line->PointAt(uniform(1e4, 1e5))), S_OK);
    }
}

TEST_F(lines_and_axes, a_segment_without_length_says_so) {
    const QEBQZLineBdH line = segment({2, 3}, {2, 3});
    double anomaly[2];
    unsigned char limits_coincide = 0;
    EXPECT_EQ(line->GetParamAnomaly(anomaly, &limits_coincide), S_OK);
    EXPECT_TRUE(limits_coincide);
    EXPECT_TRUE(is_near(line->GetEnd(), {2, 3}));

    QEBPlane *plane = nullptr;
    model->GetGeoFactory(plane);
    QEBGeometry *geometry = nullptr;
    EXPECT_EQ(line->GetResultGeometry(plane, geometry), E_FAIL);
    // The support has no limits, so it still yields a line where the segment fails.
    ASSERT_EQ(line->GetSupport()->GetResultGeometry(plane, geometry), S_OK);
    EXPECT_LE(dynamic_cast<const QEBPLine &>(*geometry).GetLimits().low, -1e6);
}

TEST_F(lines_and_axes, an_axis_moves_and_erases_its_protected_parts) {
    const auto axis = make<QEBQZAxis>();
    const QEBQZGeometryH parts[] = {axis->GetOrigin(), axis->GetHorizontal(), axis->GetVertical()};
    EXPECT_TRUE(is_near(axis->GetVertical()->GetEnd(), {0, 1e6}));

    // The third argument comes from the horizontal line that this call redirects. Its old
    // direction must still count, so the vertical ends up along x.
    axis->Create({2, 3}, QEBQZMathJ, axis->GetHorizontal()->GetDirection());
    QEBQZMathTransformation shift(QEBQZMathVector(10, 10));
    for (const QEBQZGeometryH &part : parts) {
        part->ApplyTransfo(shift);
        EXPECT_EQ(part->GetDiagnostic(), QEB2DCstDiag::WellDefined);
        EXPECT_EQ(part->GetProtection(), PROTECTION_FIXED | PROTECTION_KEPT);
    }
    EXPECT_TRUE(is_near(axis->GetOrigin()->GetPoint(), {2, 3}));
    EXPECT_TRUE(is_near(axis->GetHorizontal()->PointAt(1), {2, 4}));
    EXPECT_TRUE(is_near(axis->GetVertical()->PointAt(1), {3, 3}));

    axis.Erase();
    for (const QEBQZGeometryH &part : parts)
        EXPECT_TRUE(part.Erased());
    // An erased axis stays empty: Create makes no new parts.
    axis->Create(QEBQZMathO, QEBQZMathI, QEBQZMathJ);
    EXPECT_TRUE(axis->GetOrigin().IsNull());
}

} // namespace
