// What every curve promises, asked of every class.

#include "tests/model/curve_zoo.h"

namespace sketch_solver::testing_host {
namespace {

// The parameter is the number of a species in the zoo, so each test below runs once per species.
// Tests pass their checks to for_some as a lambda, and a return inside it ends the check of one
// curve, not the test.
class every_curve : public curve_zoo, public ::testing::WithParamInterface<int> {
protected:
    /// Runs `check` on a few random curves of the class.
    template <class Check>
    void for_some(Check check) {
        // An ASSERT inside a check only leaves that check, so the loop itself has to stop after a
        // failure. Arcs get 25 rounds instead of 4, as they can lie on many kinds of support.
        for (int round = 0; round < (kind() == species::arc ? 25 : 4) && !HasFailure(); ++round) {
            const QEBQZCurveH curve = draw(kind());
            SCOPED_TRACE(name_of(curve) + " on " + name_of(curve->GetSupport()));
            const auto [low, high] = extents(curve);
            // The checks divide by this range or place points within it, so an empty one ends the
            // test.
            ASSERT_LT(low, high);
            check(curve, low, high);
        }
    }

    species kind() const { return static_cast<species>(GetParam()); }
    // Relies on the order of the enumeration: the external species must stay together at its end,
    // from external_line on.
    bool is_external() const { return kind() >= species::external_line; }

    // Looks two supports down. Curves on a polyline are exempt from the length test and partly
    // from the box test.
    static bool lies_on_polyline(const QEBQZCurveH &curve) {
        return curve->GetSupport()->GetSupport()->IsA(QEBQZPolyline_Type);
    }
};

TEST_P(every_curve, has_the_derivatives_of_its_points) {
    for_some([&](const QEBQZCurveH &curve, double low, double high) {
        for (const double ratio : {0.0731, 0.4113, 0.8297}) {
            // The step is a millionth of the range, so the samples on both sides of t stay within
            // it.
            const double t = std::lerp(low, high, ratio), step = 1e-6 * (high - low);
            double values[3][4][2];
            for (const int i : {0, 1, 2})
                curve->ParametricEvaluator(t + (i - 1) * step, values[i][0], values[i][1], values[i][2],
                                           values[i][3]);
            for (const int order : {1, 2, 3}) {
                // Central difference of the next lower derivative: 0.5 / step is one over the
                // distance between the outer samples. For order 1 it takes the points themselves.
                // The tolerance grows with the size of the derivative.
                const QEBQZMathVector difference = (0.5 / step) * (QEBQZMathVector(values[2][order - 1]) -
                                                                   QEBQZMathVector(values[0][order - 1]));
                EXPECT_TRUE(
                    is_near(QEBQZMathPoint(values[1][order]), difference, 1e-5 * (1 + difference.Norm())))
                    << order;
            }
        }
    });
}

TEST_P(every_curve, finds_the_parameter_of_a_point_and_the_nearest_one) {
    for_some([&](const QEBQZCurveH &curve, double low, double high) {
        // The distance starts at 1, so a call that leaves it untouched fails the check for 0.
        // Points are compared rather than parameters, as a curve may pass one place twice.
        double own[2], param = 0, distance = 1;
        curve->PointAt(std::lerp(low, high, 0.37)).GetCoord(own);
        ASSERT_EQ(curve->GetParamAtPoint(1, own, nullptr, &distance, &param, nullptr), S_OK);
        EXPECT_TRUE(is_near(curve->PointAt(param), QEBQZMathPoint(own)));
        EXPECT_NEAR(distance, 0, 1e-6);

        // An external line or circle measures to all of its line or circle.
        for (int i = 0; i < 10 && kind() != species::external_line; ++i) {
            const QEBQZMathPoint point = somewhere(12);
            distance = curve->EvalDistance(point, param);
            EXPECT_NEAR(distance, brute_distance(curve, point).distance, 1e-6);
            // The scan proves the distance to be the least one; this proves that the parameter
            // returned belongs to it.
            EXPECT_NEAR(distance, point.DistanceTo(curve->PointAt(param)), 1e-6);
        }
    });
}

TEST_P(every_curve, measures_lengths_both_ways) {
    for_some([&](const QEBQZCurveH &curve, double low, double high) {
        const double from = std::lerp(low, high, 0.1), to = std::lerp(low, high, 0.8);
        double length = 0, back = 0, param = 0, chords = 0;
        if (lies_on_polyline(curve)) {
            EXPECT_EQ(curve->GetLengthAtParam(from, to, &length), E_NOTIMPL);
            return;
        }
        // The sum of 4000 chords falls slightly short of the true length, hence a tolerance
        // relative to it.
        for (int i = 0; i < 4000; ++i)
            chords += curve->PointAt(std::lerp(from, to, i / 4000.0))
                          .DistanceTo(curve->PointAt(std::lerp(from, to, (i + 1) / 4000.0)));
        ASSERT_EQ(curve->GetLengthAtParam(from, to, &length), S_OK);
        ASSERT_EQ(curve->GetLengthAtParam(to, from, &back), S_OK);
        EXPECT_NEAR(length, chords, 1e-4 * chords);
        // Lengths carry a sign: against the parameter they are negative. The same sign leads
        // GetParamAtLength back from the upper end to the lower one.
        EXPECT_NEAR(back, -length, 1e-9);
        ASSERT_EQ(curve->GetParamAtLength(from, length, &param), S_OK);
        EXPECT_TRUE(is_near(curve->PointAt(param), curve->PointAt(to)));
        ASSERT_EQ(curve->GetParamAtLength(to, back, &param), S_OK);
        EXPECT_TRUE(is_near(curve->PointAt(param), curve->PointAt(from)));
    });
}

TEST_P(every_curve, lies_within_its_box_and_reaches_it) {
    for_some([&](const QEBQZCurveH &curve, double low, double high) {
        QEBQZMathBox sampled(curve->PointAt(low), curve->PointAt(low));
        for (int i = 1; i <= 4000; ++i)
            sampled.AddInside(curve->PointAt(std::lerp(low, high, i / 4000.0)));
        const QEBQZMathBox box = curve->GetBoundingBox_par(low, high);
        const QEBQZMathVector rounding(1e-9, 1e-9);
        // Containment is strict up to rounding. The reverse check below is looser, at 1e-2,
        // because samples can miss the outermost point of the curve slightly.
        const QEBQZMathBox wider(box.GetLow() - rounding, box.GetHigh() + rounding);
        EXPECT_TRUE(wider.IsInside(sampled.GetLow()) && wider.IsInside(sampled.GetHigh()));
        // That of a polyline also holds the vertex before the range.
        if (kind() != species::arc || !lies_on_polyline(curve)) {
            EXPECT_TRUE(is_near(box.GetLow(), sampled.GetLow(), 1e-2));
            EXPECT_TRUE(is_near(box.GetHigh(), sampled.GetHigh(), 1e-2));
        }
    });
}

TEST_P(every_curve, runs_from_its_begin_to_its_end_in_its_sense) {
    for_some([&](const QEBQZCurveBdH &curve, double low, double high) {
        if (is_external()) {
            EXPECT_EQ(QEBQZElementH(curve)->GetNode(), nullptr);
            return;
        }
        // With a negative sense the curve begins at its high parameter. The ratio given to
        // point_along follows the parameter and not the sense, so a place just after the begin is
        // then at 1 - 1e-4.
        const bool rises = curve->GetSense() > 0;
        EXPECT_TRUE(is_near(curve->GetBegin(), curve->PointAt(rises ? low : high)));
        EXPECT_TRUE(is_near(curve->GetEnd(), curve->PointAt(rises ? high : low)));
        // The product of two directions is the cosine between them; above 0.999 the tangent is
        // within about 2.6 degrees of the first short chord.
        EXPECT_GT(curve->EvalTangentBegin() *
                      QEBQZMathDirection(point_along(curve, rises ? 1e-4 : 1 - 1e-4) - curve->GetBegin()),
                  0.999);

        const QEBQZMathPoint inside = point_along(curve, 0.3), end = curve->GetEnd();
        // These two species get their ends from their parents and refuse a new begin. In both
        // cases the end must stay where it was.
        const bool follows_parents = kind() == species::conic || kind() == species::connect;
        ASSERT_EQ(curve->SetBegin(inside), follows_parents ? E_FAIL : S_OK);
        EXPECT_TRUE(follows_parents || is_near(curve->GetBegin(), inside));
        EXPECT_TRUE(is_near(curve->GetEnd(), end));
    });
}

TEST_P(every_curve, is_discretised_within_the_sag) {
    for_some([&](const QEBQZCurveH &curve, double low, double high) {
        constexpr double sag = 0.02;
        int count = 0;
        double *params = nullptr, *points = nullptr;
        ASSERT_EQ(curve->GetDiscretisation(low, high, sag, &count, &params, &points), S_OK);
        // Both arrays come from the call and belong to the caller, who frees them with delete[].
        // Taking them over at once keeps them from leaking when a later assertion leaves the
        // lambda.
        const std::unique_ptr<double[]> owned_params(params), owned_points(points);
        EXPECT_NEAR(params[0], low, 1e-9);
        EXPECT_NEAR(params[count - 1], high, 1e-9);
        for (int i = 1; i < count; ++i) {
            const QEBQZMathPoint from(points + 2 * i - 2), to(points + 2 * i);
            ASSERT_LE(params[i - 1], params[i]);
            EXPECT_TRUE(is_near(to, curve->PointAt(params[i])));
            // The cross product with the unit direction of the chord is the distance of a curve
            // point from it. Three places between neighbouring parameters are tried, with a
            // thousandth of the sag allowed for rounding.
            for (const double ratio : {0.25, 0.5, 0.75})
                EXPECT_LE(std::abs(QEBQZMathDirection(to - from) ^
                                   (curve->PointAt(std::lerp(params[i - 1], params[i], ratio)) - from)),
                          sag * 1.001);
        }
    });
}

TEST_P(every_curve, is_carried_along_by_a_similarity) {
    for_some([&](const QEBQZCurveBdH &curve, double, double) {
        if (is_external() || kind() == species::arc)
            return;
        const double mirror = between(-1, 1) < 0 ? -1 : 1;
        // The first four numbers scale by sqrt(1.2² + 0.9²) = 1.5 and turn; the last two shift.
        // With mirror at -1 the determinant changes from 2.25 to -2.25, so the map also reflects.
        const double coefficients[6] = {1.2, 0.9, -0.9 * mirror, 1.2 * mirror, 3, -2};
        QEBQZMathTransformation map;
        map.SetCoef(coefficients);
        // The places are taken and mapped before the curve itself moves, as they could not be had
        // afterwards. The begin must stay the begin even under a reflection, while the third place
        // only has to lie on the curve, at whatever parameter.
        QEBQZMathPoint places[] = {curve->GetBegin(), curve->GetEnd(), point_along(curve, 0.4)};
        for (QEBQZMathPoint &place : places)
            map.ApplyTransfo(place);
        curve->ApplyTransfo(map);
        EXPECT_TRUE(is_near(curve->GetBegin(), places[0]));
        EXPECT_TRUE(is_near(curve->GetEnd(), places[1]));
        EXPECT_NEAR(brute_distance(curve, places[2]).distance, 0, 1e-6);
    });
}

TEST_P(every_curve, gives_the_host_its_shape_and_leaves_nothing_behind) {
    for_some([&](const QEBQZCurveH &curve, double, double) {
        // Counted before any conversion; everything the calls hand out has to be removed before
        // the count at the end, which then also shows helper objects left behind.
        const int objects = factory().GetNumberOfObjects();
        QEBBody *body = nullptr;
        if (kind() == species::external_curve) {
            EXPECT_EQ(curve->GetResultBody(plane(), body, 1), E_FAIL);
            return;
        }
        if (is_external())
            return;
        const auto expect_on_curve = [&](const QEBPCurve &part) {
            for (const double ratio : {0.0, 0.37, 1.0}) {
                const QEBSurParam place =
                    part.Eval(std::lerp(part.GetLimits().low, part.GetLimits().high, ratio)).point;
                EXPECT_NEAR(brute_distance(curve, {place.u, place.v}).distance, 0, 1e-6);
            }
        };

        QEBGeometry *geometry = nullptr;
        // Chains and polylines have no single host curve, so they give only a body, whose wire can
        // hold several.
        const bool is_chain = curve->IsKindOf(QEBQZCCVBd_Type) || curve->IsA(QEBQZPolylineBd_Type);
        ASSERT_EQ(curve->GetResultGeometry(plane(), geometry), is_chain ? E_NOTIMPL : S_OK);
        if (!is_chain)
            expect_on_curve(dynamic_cast<const QEBPCurve &>(*geometry));
        factory().Remove(geometry);

        ASSERT_EQ(curve->GetResultBody(plane(), body, 1), S_OK);
        // A cast to a reference throws if the body holds something other than a wire. Each range
        // of the wire is then checked at its ends and once between them.
        const auto &wire = dynamic_cast<const QEBWire &>(*body->GetDomain(1));
        for (const QEBCurveRange &range : wire.GetRanges())
            expect_on_curve(*range.curve);
        double start[2], end[2];
        QEBQZTopoServices::GetEndPoints(const_cast<QEBWire *>(&wire), plane(), start, end);
        // The wire runs from low to high parameter, whatever the sense of the curve.
        EXPECT_TRUE(is_near(QEBQZMathPoint(start), point_along(curve, 0)));
        EXPECT_TRUE(is_near(QEBQZMathPoint(end), point_along(curve, 1)));
        factory().Remove(body);
        EXPECT_EQ(factory().GetNumberOfObjects(), objects);
    });
}

TEST_P(every_curve, takes_its_data_back_and_frees_its_host_curves_when_erased) {
    for_some([&](const QEBQZCurveH &curve, double, double) {
        std::vector<double> data(static_cast<std::size_t>(curve->GetSizeOfData()));
        const QEBQZMathPoint before = point_along(curve, 0.6);
        curve->GetData(data.data());
        // Putting the data back unchanged must not move the curve; the vector is sized by the
        // curve itself, so both calls agree on the length.
        curve->PutData(data.data());
        EXPECT_TRUE(is_near(point_along(curve, 0.6), before));
    });
    // Goes through the model, so curves that the zoo drew as parents or supports are erased too.
    for (const QEBQZElementH &curve : members_of(model, QEBQZCurve_Type))
        curve.Erase();
    EXPECT_EQ(factory().GetNumberOfObjects(), 1) << "only the plane stays";
}

// Range leaves out its upper bound, so the species must be numbered from 0 without gaps.
INSTANTIATE_TEST_SUITE_P(of_the_zoo, every_curve, ::testing::Range(0, number_of_species));

} // namespace
} // namespace sketch_solver::testing_host
