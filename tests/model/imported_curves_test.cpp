// Curves that come from the host: copied, switched, or only followed.

#include "tests/model/curve_zoo.h"

#include "model/QEBQZGeometryFactory.h"
#include "model/analytic_intersections.h"

namespace sketch_solver::testing_host {
namespace {

using imported_curves = curve_zoo;
using importer = QEBQZGeometryFactory;

// Checks one kind of curve against one factory method. A failing ASSERT leaves only this helper,
// so the calling test goes on with the next kind.
template <class Source, class Element>
void expect_imported(const QEBQZModelH &model, Source source,
                     HRESULT (*create)(const QEBQZModelH &, const Source *, QEBQZHandle<Element> &)) {
    // The same element is filled again, from a curve that runs the other way round.
    QEBQZHandle<Element> made;
    // The source keeps each transformation, so they add up: a radius of 3 becomes 6, 12 and 24.
    // The second pass reverses the orientation and the third restores it.
    for (const double mirror : {1, -1, -1}) {
        source.Transform({{0.6 * 2, 0.8 * 2}, {-0.8 * 2 * mirror, 0.6 * 2 * mirror}, {1, 2}});
        ASSERT_EQ(create(model, &source, made), S_OK);
        const auto at = [&](double ratio) {
            const QEBSurParam place =
                source.Eval(std::lerp(source.GetLimits().low, source.GetLimits().high, ratio)).point;
            return QEBQZMathPoint(place.u, place.v);
        };
        // Begin and end are compared in order, so a mirrored source must not come out with its
        // ends swapped.
        EXPECT_TRUE(is_near(made->GetBegin(), at(0)) && is_near(made->GetEnd(), at(1))) << name_of(made);
        // Two arcs of one circle can share both ends. A place inside the range shows that the
        // right one was taken.
        EXPECT_NEAR(brute_distance(made, at(0.4)).distance, 0, 1e-6) << name_of(made);
    }
}

TEST_F(imported_curves, the_factory_copies_the_curves_of_the_host_also_when_mirrored) {
    expect_imported(model, QEBPLine({1, 2}, {4, 6}), importer::CreateLine);
    expect_imported(model, QEBPCircle({1, 2}, 3, 5, 7), importer::CreateCircle);
    expect_imported(model, QEBPEllipse({1, 2}, 0.5, 5, 3, -1, 3), importer::CreateEllipse);
    expect_imported(model, QEBPParabola({1, 2}, 0.5, 2, {-3, 8}), importer::CreateParabola);
    expect_imported(model, QEBPHyperbola({1, 2}, 0.5, 2, 3, {-1, 2}), importer::CreateHyperbola);
}

// A refused curve must leave the handle null and the model without a new member, both for a radius
// that is too large and for a missing source.
TEST_F(imported_curves, the_factory_leaves_nothing_of_what_it_refuses) {
    const QEBPCircle huge({0, 0}, 1e9, 0, 1);
    const std::size_t members = members_of(model).size();
    QEBQZCircleBdH made;
    EXPECT_EQ(importer::CreateCircle(model, &huge, made), E_INVALIDARG);
    EXPECT_EQ(importer::CreateCircle(model, nullptr, made), E_INVALIDARG);
    EXPECT_TRUE(made.IsNull());
    EXPECT_EQ(members_of(model).size(), members);

    model->SetUpToDate();
    const double place[] = {3, 4};
    QEBQZCartesianPointH fresh;
    // Without a model the call can only refill a point that exists: it fails while fresh is null
    // and succeeds once the next call has made the point. The time stamp is nonzero after the
    // making and zero after the refilling, so the order of these calls matters.
    EXPECT_EQ(importer::CreatePoint({}, place, fresh), E_INVALIDARG);
    ASSERT_EQ(importer::CreatePoint(model, place, fresh), S_OK);
    EXPECT_NE(model->GetTimeStamp(), 0U);
    ASSERT_EQ(importer::CreatePoint({}, place, fresh), S_OK);
    EXPECT_EQ(model->GetTimeStamp(), 0U);
}

TEST_F(imported_curves, a_datum_curve_switches_between_two_supports) {
    QEBPLine old_shape({0, 0}, {10, 0}), new_shape({0, 5}, {10, 5});
    const auto datum = make<QEBQZDatumCurveBd>();
    ASSERT_EQ(datum->Create(&old_shape), S_OK);
    // There is no second support yet, so there is nothing to drop.
    EXPECT_EQ(datum->Regenerate(nullptr, DROP_SPARE), E_FAIL);
    const int objects = factory().GetNumberOfObjects();

    const double start = 1, end = 7;
    // With 1 as second argument, the new shape is only prepared: the end stays at (10, 0) until
    // Regenerate switches over. Until then there is no previous support to return to either.
    ASSERT_EQ(datum->Create(&new_shape, 1, &start, &end), S_OK);
    EXPECT_EQ(datum->Regenerate(nullptr, USE_PREVIOUS), E_FAIL);
    EXPECT_TRUE(is_near(datum->GetEnd(), {10, 0}));
    // Each switch keeps the other support as the spare, so the two can be exchanged repeatedly.
    // The limits 1 and 7 come along with the prepared line, whose end is (7, 5).
    for (const support_switch mode : {USE_PREPARED, USE_PREVIOUS, USE_PREPARED}) {
        ASSERT_EQ(datum->Regenerate(nullptr, mode), S_OK);
        EXPECT_TRUE(
            is_near(datum->GetEnd(), mode == USE_PREPARED ? QEBQZMathPoint(7, 5) : QEBQZMathPoint(10, 0)));
    }
    EXPECT_EQ(datum->Regenerate(nullptr, DROP_SPARE), S_OK);
    // Dropping the spare brings the count back to that of a single support.
    EXPECT_EQ(factory().GetNumberOfObjects(), objects);

    datum->Create(&old_shape, 1);
    // Erasing takes the spare along with the current support, hence one object less than with a
    // single support.
    datum.Erase();
    EXPECT_EQ(factory().GetNumberOfObjects(), objects - 1);
}

TEST_F(imported_curves, a_closed_composite_curve_runs_across_its_seam) {
    const QEBQZCCVBdH square = composite_of(polyline({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, true));
    // Begin lies on the closing side and end on the first one, so the curve runs 4 down to the
    // corner (0, 0) and then 6 to the right, 10 in all. At length 7 it is 3 past the corner.
    ASSERT_EQ(square->SetBegin({0, 4}), S_OK);
    ASSERT_EQ(square->SetEnd({6, 0}), S_OK);
    const auto [low, high] = extents(square);
    double length = 0, param = 0;
    square->GetLengthAtParam(low, high, &length);
    square->GetParamAtLength(low, 7, &param);
    EXPECT_NEAR(length, 10, 1e-9);
    EXPECT_TRUE(is_near(square->PointAt(param), {3, 0}));
    EXPECT_TRUE(is_near(square->GetBoundingBox().GetHigh(), {6, 4}));

    QEBListPtrQEBGeometry curves;
    QEBRawCollint orientations;
    ASSERT_EQ(square->GetResultGeometry(plane(), curves, orientations), S_OK);
    // The part on each side of the seam becomes a curve of its own. The list counts from 1, so
    // curves[2] is the second part, from the corner to the end.
    ASSERT_EQ(curves.Size(), 2);
    double start[2], end[2];
    QEBQZTopoServices::GetEndPoints(static_cast<QEBPCurve *>(curves[2]), start, end);
    EXPECT_TRUE(is_near(QEBQZMathPoint(start), {0, 0}) && is_near(QEBQZMathPoint(end), {6, 0}));
}

TEST_F(imported_curves, a_polyline_counts_its_vertices) {
    const QEBQZPolylineBdH square = polyline({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, true);
    double param = 0;
    // The parameter is the index of the vertex plus the ratio along the side. Above the middle of
    // the third side that gives 2.5, and beside the closing side, which runs from 3 to 4, it gives
    // 3.5.
    EXPECT_NEAR(square->EvalDistance({5, 13}, param), 3, 1e-9);
    EXPECT_NEAR(param, 2.5, 1e-9);
    EXPECT_NEAR(square->GetSupport()->EvalDistance({-3, 5}, param), 3, 1e-9);
    EXPECT_NEAR(param, 3.5, 1e-9);
    // A parameter below the range is held at the begin. Wrapped by the period 4, -7 would be 1,
    // which is (10, 0).
    EXPECT_TRUE(is_near(square->PointAt(-7), {0, 0}));

    int count = 0;
    double *params = nullptr;
    // The range may run downwards; the vertices between its ends are listed in the same order. The
    // array belongs to the caller, who frees it with delete[].
    ASSERT_EQ(square->GetDiscretisation(2.5, 0.5, 1, &count, &params, nullptr), S_OK);
    EXPECT_EQ(std::vector(params, params + count), (std::vector{2.5, 2.0, 1.0, 0.5}));
    delete[] params;

    const double one[] = {1, 1};
    // One vertex does not make a polyline.
    EXPECT_EQ(square->SetPolylineData(1, one, 0), E_INVALIDARG);
    const int objects = factory().GetNumberOfObjects();
    QEBBody *body = nullptr;
    // The repeated vertex gives a side without length. The body fails as a whole, and the sides
    // that could be built must not remain in the factory.
    EXPECT_EQ(polyline({{0, 0}, {1, 0}, {1, 0}})->GetResultBody(plane(), body, 1), E_FAIL);
    EXPECT_EQ(factory().GetNumberOfObjects(), objects);
}

TEST_F(imported_curves, a_hyperbola_meets_a_line) {
    const auto branch = make<QEBQZHyperbola>();
    branch->Create({0, 0}, 2, 1, QEBQZMathI);
    int count = 0;
    double on_branch[2], on_line[2];
    // On x = 4 the equation x^2 / 4 - y^2 = 1 gives y^2 = 3. The line counts from (4, 0), so its
    // parameters are y itself.
    ASSERT_EQ(
        IntersectionHyperbolaLine(branch, line({4, 0}, {4, 1})->GetSupport(), count, on_branch, on_line),
        S_OK);
    ASSERT_EQ(count, 2);
    EXPECT_NEAR(std::abs(on_line[0]), std::sqrt(3), 1e-9);
    EXPECT_TRUE(is_near(branch->PointAt(on_branch[1]), {4, on_line[1]}));
    // The slope 1/2 is that of the asymptote, so the squares cancel and a linear equation remains:
    // x = 2y + 1 gives y = 0.75 and x = 2.5.
    EXPECT_EQ(
        IntersectionHyperbolaLine(branch, line({1, 0}, {3, 1})->GetSupport(), count, on_branch, on_line),
        S_OK);
    EXPECT_EQ(count, 1) << "parallel to an asymptote";
    // This line meets only the other branch, which is not part of the curve.
    EXPECT_EQ(
        IntersectionHyperbolaLine(branch, line({-4, 0}, {-4, 1})->GetSupport(), count, on_branch, on_line),
        S_FALSE);
}

TEST_F(imported_curves, external_geometry_without_a_host_is_plain) {
    const auto straight = make<QEBQZExternalLine>();
    double param = 0;
    // After the failed Create the line acts as the x axis: (3, 4) is 4 away, at parameter 3. It
    // takes no relation and gets no node, yet solving still succeeds.
    EXPECT_EQ(straight->Create(nullptr), E_FAIL);
    EXPECT_EQ(straight->EvalDistance({3, 4}, param), 4);
    EXPECT_EQ(param, 3);
    EXPECT_TRUE(relate(Coincidence, point(1, 1), straight).IsNull());
    EXPECT_EQ(solve(), S_OK);
    EXPECT_EQ(straight->GetNode(), nullptr);
    EXPECT_EQ(make<QEBQZExternalCurve>()->GetParamExtents(&param, &param), E_NOTIMPL);
}

TEST_F(imported_curves, external_geometry_survives_a_host_that_fails) {
    auto *owned = new owned_circle(QEBPCircle({1, 2}, 5, 1, 4));
    // Release gives back the reference that came with new, so held has to keep the object alive
    // while the test sets its flags through the raw pointer.
    const QEBBaseUnknown_var held(owned);
    owned->Release();
    const auto round = make<QEBQZExternalCircle>();
    const auto bare = make<QEBQZExternalCurve>();
    ASSERT_EQ(round->Create(owned), S_OK);
    ASSERT_EQ(bare->Create(owned), S_OK);

    // The host's arc ends before the second crossing.
    int count = 0;
    double on_circle[2], on_line[2], low = 0, high = 0;
    IntersectionCirLine(round, line({-9, 2}, {9, 2})->GetSupport(), count, on_circle, on_line, nullptr);
    // The line meets the full circle at the angles pi and 0. Only pi lies within the host's range
    // from 1 to 4.
    ASSERT_EQ(count, 1);
    EXPECT_TRUE(is_near(round->PointAt(on_circle[0]), {-4, 2}));

    // From here the host throws. Queries that need it return E_FAIL, while the distance still
    // comes from the data kept by the circle: 7 - 5 = 2. A failed Create must leave that data as
    // it was.
    owned->raises = true;
    EXPECT_EQ(round->GetParamExtents(&low, &high), E_FAIL);
    EXPECT_EQ(bare->GetLengthAtParam(0, 1, &low), E_FAIL);
    EXPECT_NEAR(round->EvalDistance({1, 9}, low), 2, 1e-9);
    EXPECT_EQ(round->Create(owned), E_FAIL);
    EXPECT_EQ(round->GetRadius(), 5);

    // Even with the host unusable, PointAt still answers from the kept circle, whereas the curve
    // without such data has nothing to fall back on.
    owned->is_unusable = true;
    EXPECT_EQ(bare->GetParamExtents(&low, &high), E_NOTIMPL);
    EXPECT_EQ(round->GetCircleData(on_circle, &low), E_FAIL);
    EXPECT_TRUE(is_near(round->PointAt(QEBPI), {-4, 2}));
}

} // namespace
} // namespace sketch_solver::testing_host
