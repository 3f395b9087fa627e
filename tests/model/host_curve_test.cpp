/*
 * Checks how a model curve behaves when its shape comes from a parametric curve of the host, both
 * whole and cut by limits. The fixture opens a model, takes its geometry factory and plane, and
 * adds an empty curve that the tests fill through Create. Tests that need limits get a bounded
 * curve from a helper, which fills the support first and puts the limits afterwards. Object counts
 * of the factory show which copies exist.
 */
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZModel.h"
#include "model/QEBQZPCurve.h"
#include "model/QEBQZPCurveBd.h"
#include "model/host_curves.h"

#include <gtest/gtest.h>

namespace {

/// A quintic arc that runs straight, at constant speed.
QEBQuinticArc straight(QEBSurParam from, QEBSurParam to) {
    // The entries lie at 0/5 to 5/5 of the way, so on a knot interval of length 1 the derivative
    // is simply to - from.
    QEBQuinticArc arc;
    for (std::size_t i = 0; i < arc.size(); ++i)
        arc[i] = from + (to - from) * (static_cast<double>(i) / 5);
    return arc;
}

/// Three sides that cross themselves at (5, 0), at the parameters 0.5 and 2.5.
QEBPSpline crossing_path() {
    // Knots one apart make a parameter the side's index plus the ratio along it: 2.5 is halfway
    // from (5, 5) to (5, -5).
    return {{0, 1, 2, 3}, {straight({0, 0}, {10, 0}), straight({10, 0}, {5, 5}), straight({5, 5}, {5, -5})}};
}

// Makes its support in the constructor, so that a shape can be put into it through GetSupport()
// right after creation.
class bounded_host_curve : public QEBQZPCurveBd {
public:
    explicit bounded_host_curve(const QEBQZObjectH &work_set) : QEBQZPCurveBd(work_set) {
        QEBQZPCurveH support;
        support.Create(work_set);
        _support = support;
    }
    const QEBQZType &Type() const override { return QEBQZPCurveBd_Type; }
};

class host_curve : public testing::Test {
protected:
    host_curve() { curve.Create(model); }
    // One test closes the model itself, so this call also has to bear a model that is already
    // closed.
    ~host_curve() override { QEBQZCloseModel(model); }

    QEBQZHandle<bounded_host_curve> bounded(QEBPCurve &&shape, double start, double end) {
        QEBQZHandle<bounded_host_curve> result;
        result.Create(model);
        // The shape is usually a temporary of the caller and dies before the curve does, so the
        // support must work from a copy.
        EXPECT_EQ(QEBQZPCurveH(result->GetSupport())->Create(&shape), S_OK);
        const double limits[3] = {start, end, 1};
        result->PutData(limits);
        return result;
    }

    QEBQZModelH model = QEBQZOpenModel(1500, 1500, nullptr);
    // Must stay above factory: declared below it, its own initialiser would run after
    // GetGeoFactory and reset it to null.
    QEBPlane *plane = nullptr;
    QEBGeoFactory *factory = model->GetGeoFactory(plane);
    QEBQZPCurveH curve;
};

TEST_F(host_curve, without_a_shape_is_the_origin_and_fails) {
    // The 1 in high makes sure that the zero expected below was written by the failing call.
    double low = 1, high = 1;
    unsigned long joints = 1;
    QEBGeometry *geometry = nullptr;
    EXPECT_EQ(curve->Create(nullptr), E_FAIL);
    EXPECT_EQ(curve->PointAt(3).Norm(), 0.0);
    EXPECT_EQ(curve->GetParamExtents(&low, &high), E_FAIL);
    EXPECT_EQ(high, 0.0);
    EXPECT_EQ(curve->GetLengthAtParam(0, 1, &low), E_FAIL);
    EXPECT_EQ(curve->GetNumberOfDiscontinuities(&joints), E_FAIL);
    EXPECT_EQ(curve->GetResultGeometry(plane, geometry), E_FAIL);
    EXPECT_EQ(curve->GetBoundingBox_par(0, 1).GetHigh().Norm(), 0.0);
    EXPECT_EQ(curve->GetGeomType(), HOST_CURVE_OTHER);
}

TEST_F(host_curve, keeps_one_copy_of_the_whole_curve_until_it_is_erased) {
    QEBPCircle arc({1, 2}, 3, 0, 1);
    ASSERT_EQ(curve->Create(&arc), S_OK);
    ASSERT_EQ(curve->Create(&arc), S_OK);
    // A second Create replaces the first copy instead of adding one. The curve is closed although
    // the arc ends at 1, because the whole circle is kept.
    EXPECT_EQ(factory->GetNumberOfObjects(), 2);
    EXPECT_TRUE(curve->IsClosed());

    QEBQZMathTransformation shift(QEBQZMathVector(10, 0));
    curve->ApplyTransfo(shift);
    curve->SetProtection(PROTECTION_FIXED);
    // Protection makes this second shift void, so the centre is at (11, 2), not (21, 2). From (11,
    // -6) it is 8 away, less the radius 3 gives 5.
    curve->ApplyTransfo(shift);
    double param = 0;
    EXPECT_NEAR(curve->EvalDistance({11, -6}, param), 5, 1e-12);
    EXPECT_NEAR(curve->PointAt(param).DistanceTo({11, -1}), 0, 1e-7);
    EXPECT_NEAR(curve->GetBoundingBox().GetLow().DistanceTo({8, -1}), 0, 1e-12);
    EXPECT_EQ(arc.GetCenter().u, 1.0);

    curve.Erase();
    EXPECT_EQ(curve->Create(&arc), E_FAIL);
    EXPECT_EQ(factory->GetNumberOfObjects(), 1);
}

TEST_F(host_curve, only_the_versions_of_the_nine_hundreds_keep_limits) {
    struct trimmed_line : QEBPLine {
        using QEBPLine::QEBPLine;
        bool KeepsLimits() const override { return true; }
    } line({0, 0}, {4, 0});
    // The versions lie on both sides of each bound. Inside, the period is the trimmed 4 - 0;
    // outside, it is the 2e6 of the whole line.
    for (const auto &[version, width] : {std::pair{899, 2e6}, {900, 4.0}, {999, 4.0}, {1000, 2e6}}) {
        model->SetSketchVersion(version);
        ASSERT_EQ(curve->Create(&line), S_OK);
        EXPECT_EQ(curve->GetPeriod(), width) << version;
    }
}

TEST_F(host_curve, a_corner_has_two_sides) {
    QEBPSpline path = crossing_path();
    ASSERT_EQ(curve->Create(&path), S_OK);
    EXPECT_EQ(curve->GetGeomType(), HOST_CURVE_SPLINE);
    unsigned long joints = 0;
    EXPECT_EQ(curve->GetNumberOfDiscontinuities(&joints), S_OK);
    EXPECT_EQ(joints, 2U);

    // Side 0 is the arriving side and side 1 the leaving one. Index 3 is the end of the path,
    // whose leaving side wraps to parameter 0. Indices start at 1, so 0 is refused.
    const struct {
        unsigned long index;
        int side;
        double param;
        QEBQZMathVector derivative;
    } cases[] = {
        {1, 0, 1, {10, 0}}, {1, 1, 1, {-5, 5}}, {2, 0, 2, {-5, 5}}, {3, 0, 3, {0, -10}}, {3, 1, 0, {10, 0}}};
    for (const auto &expected : cases) {
        double param = -1, first[2];
        ASSERT_EQ(curve->GetDiscontinuityData(expected.index, expected.side, &param, nullptr, first, nullptr),
                  S_OK);
        EXPECT_EQ(param, expected.param);
        EXPECT_NEAR((QEBQZMathVector(first) - expected.derivative).Norm(), 0, 1e-12);
    }
    EXPECT_EQ(curve->GetDiscontinuityData(0, 0, nullptr, nullptr, nullptr, nullptr), E_INVALIDARG);
}

TEST_F(host_curve, a_limit_stays_with_its_own_passage_through_a_crossing) {
    const auto path = bounded(crossing_path(), 0.4, 2.6);
    double limits[3];
    // Both passages are equally near to (5, 0), so the current limit decides: 0.4 goes to 0.5, and
    // 2.6 goes to 2.5.
    EXPECT_EQ(path->SetBegin({5, 0}), S_OK);
    EXPECT_EQ(path->SetEnd({5, 0}), S_OK);
    path->GetData(limits);
    EXPECT_NEAR(limits[0], 0.5, 1e-6);
    EXPECT_NEAR(limits[1], 2.5, 1e-6);
    EXPECT_TRUE(path->IsPeriodic());

    // A point off the curve still moves the limit, to the nearest place (1, 0); S_FALSE tells the
    // caller that the point was not met.
    EXPECT_EQ(path->SetBegin({1, -2}), S_FALSE);
    EXPECT_NEAR(path->GetBegin().DistanceTo({1, 0}), 0, 1e-6);
    EXPECT_FALSE(path->IsPeriodic());
}

TEST_F(host_curve, result_geometry_is_a_limited_copy_on_the_given_plane) {
    QEBGeoFactory document;
    QEBPlane *wall = document.CreatePlane({{7, 0, 0}, {0, 1, 0}, {0, 0, 1}});
    QEBGeometry *geometry = nullptr;
    ASSERT_EQ(bounded(crossing_path(), 0.8, 0.2)->GetResultGeometry(wall, geometry), S_OK);
    // A limit that is not a number fails without adding an object, and geometry keeps the earlier
    // result.
    EXPECT_EQ(bounded(crossing_path(), 0, std::nan(""))->GetResultGeometry(wall, geometry), E_FAIL);
    EXPECT_EQ(document.GetNumberOfObjects(), 2);
    // The result belongs to the other factory, so it must outlive the model.
    QEBQZCloseModel(model);

    double distance = 0, param = 0;
    // The wall maps (u, v) to (7, u, v). The point is 3 off the wall and 4 beyond u = 8, where the
    // limit 0.8 ends the first side, hence the distance 5.
    ASSERT_EQ(MinDistancePointCurve({10, 12, 0}, dynamic_cast<QEBPCurve *>(geometry), &distance, &param),
              S_OK);
    EXPECT_NEAR(distance, 5, 1e-12);
    EXPECT_NEAR(param, 0.8, 1e-12);
}

} // namespace
