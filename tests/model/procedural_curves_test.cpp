// Curves that are computed from their parents: their shapes, and what becomes of them when parents go.

#include "tests/model/curve_zoo.h"

#include "model/QEBQZGeometryFactory.h"

namespace sketch_solver::testing_host {
namespace {

// Adds measurements and shortcuts to the curve collection. Curves are judged by points on them and
// by brute_distance rather than by how they are stored, so the tests hold for whatever host curve
// supports the result.
class procedural_curves_test : public curve_zoo {
protected:
    static double distance_to(const QEBQZCurveH &curve, const QEBQZMathPoint &point) {
        return brute_distance(curve, point).distance;
    }
    static double param_of(const QEBQZCurveH &curve, const QEBQZMathPoint &point) {
        return brute_distance(curve, point).param;
    }

    // With deep at 0 this gives the direct parents, points before curves; with 1 it goes on to
    // their ancestors.
    static std::vector<QEBQZGeometryH> parents_of(const QEBQZGeometryH &curve, int deep = 0) {
        QEBListValQEBQZGeometryH parents;
        curve->GetParents(deep, parents);
        return {parents.begin(), parents.end()};
    }
    // Counts the dependences of the whole model, so other curves made in the same test add to it.
    std::size_t dependences() const { return members_of(model, QEBQZDependence_Type).size(); }

    // Both ends get the same continuity, and the remaining settings are 1 at each end.
    QEBQZConnectBdH connect(const QEBQZCartesianPointH &start, const QEBQZCurveBdH &from,
                            const QEBQZCartesianPointH &end, const QEBQZCurveBdH &to,
                            int continuity = MEET_CURVATURE) {
        const auto made = make<QEBQZConnectBd>();
        EXPECT_EQ(made->Create(1500, start, from, end, to, continuity, continuity, 1, 1, 1, 1), S_OK);
        return made;
    }
};

// ==== Conics ====

TEST_F(procedural_curves_test, the_shape_chooses_the_kind_of_conic_in_either_direction) {
    // The shape tells how far the arc rises from the chord towards the apex. Below 0.5 it is an
    // ellipse, above it a hyperbola, and 1e-7 away from 0.5 is already no parabola. The tangents
    // meet at a right angle here, so the circle has w = cos 45 degrees and the shape w / (1 + w),
    // which is the square root of 2 minus 1.
    const struct {
        double shape;
        const std::type_info &kind;
    } cases[] = {{0.5, typeid(QEBPParabola)},         {std::numbers::sqrt2 - 1, typeid(QEBPCircle)},
                 {0.3, typeid(QEBPEllipse)},          {0.7, typeid(QEBPHyperbola)},
                 {0.5 + 1e-7, typeid(QEBPHyperbola)}, {0.5 - 1e-7, typeid(QEBPEllipse)}};
    for (const auto &[shape, kind] : cases) {
        const QEBQZCartesianPointH left = point(0, 0), right = point(40, 0), apex = point(20, 20);
        const QEBQZConicCurveBdH there = conic(left, apex, right, shape),
                                 back = conic(right, apex, left, shape);
        for (const QEBQZConicCurveBdH &arc : {there, back}) {
            ASSERT_TRUE(arc->IsSolved());
            EXPECT_EQ(typeid(*QEBQZPCurveH(arc->GetSupport())->GetHostCurve()), kind) << shape;
            // The chord's middle is (20, 0) and the apex is 20 above it, so a shape of 0.5 puts
            // the top at (20, 10).
            EXPECT_TRUE(is_near(point_along(arc, 0.5), {20, 20 * shape})) << shape;
        }
        EXPECT_TRUE(is_near(there->GetBegin(), {0, 0}) && is_near(back->GetBegin(), {40, 0}));
        // The same conic is run through from the other end, so the sense must flip for the arc to
        // begin at its first point.
        EXPECT_EQ(there->GetSense(), -back->GetSense());
    }
}

TEST_F(procedural_curves_test, every_definition_of_a_conic_gives_back_the_arc_it_was_taken_from) {
    for (int round = 0; round < 30 && !HasFailure(); ++round) {
        // The rounds take the three kinds in turn, ten times each.
        const QEBQZCurveBdH original =
            draw(std::array{species::ellipse, species::hyperbola, species::parabola}[round % 3]);
        SCOPED_TRACE(name_of(original));
        const auto on = [&](double ratio) { return point_at(point_along(original, ratio)); };
        // In odd rounds the start is the original's far end, so the new arc runs the opposite way.
        const QEBQZCartesianPointH start = on(round % 2), end = on(1 - round % 2), third = on(0.5),
                                   fourth = on(0.2), fifth = on(0.7);
        const QEBQZCurveBdH none;
        // One arc is defined four times over, so each definition must also clear away what the one
        // before it left.
        const auto arc = make<QEBQZConicCurveBd>();
        const auto expect_original = [&](HRESULT status) {
            ASSERT_EQ(status, S_OK);
            EXPECT_TRUE(is_near(arc->GetBegin(), start->GetPoint()) &&
                        is_near(arc->GetEnd(), end->GetPoint()));
            for (const double ratio : {0.1, 0.45, 0.9})
                EXPECT_NEAR(distance_to(original, point_along(arc, ratio)), 0, 1e-6);
        };
        // The arc erases points that a new definition no longer uses. The third point is missing
        // from the third definition and comes back in the fourth, so it has to be protected.
        for (const QEBQZCartesianPointH &kept : {third, fourth, fifth})
            kept->SetProtection(PROTECTION_KEPT);
        // A conic needs five conditions. The two ends are given throughout; here two tangents and
        // one point are added. The original is in general no parabola, so the shape of 0.5 must
        // not count when the rest suffices.
        expect_original(arc->Create(start, original, end, original, third, none, {}, none, {}, {}, 0.5));
        // One end tangent and two passing points.
        expect_original(arc->Create(start, none, end, original, third, none, fourth, none, {}, {}, 0.5));
        // No tangent at the ends, but one at a passing point, and a further point.
        expect_original(arc->Create(start, none, end, none, {}, none, fourth, original, fifth, {}, 0.5));
        // Five points and no tangent.
        expect_original(arc->Create(start, none, end, none, third, none, fourth, none, fifth, {}, 0.5));
    }
}

TEST_F(procedural_curves_test, a_conic_between_two_lines_follows_its_end_and_a_passing_point) {
    const QEBQZCartesianPointH start = point(0, 0), end = point(40, 30);
    const auto arc = make<QEBQZConicCurveBd>();
    ASSERT_EQ(
        arc->Create(start, line({0, 0}, {9, 0}), end, line({40, 0}, {40, 9}), {}, {}, {}, {}, {}, {}, 0.5),
        S_OK);
    // The tangents meet at (40, 0) and the chord's middle is (20, 15). A shape of 0.5 puts the arc
    // halfway between them, at (30, 7.5).
    EXPECT_NEAR(distance_to(arc, {30, 7.5}), 0, 1e-6);
    // A passing point takes over from the shape: (30, 10) lies nearer to the chord than the
    // parabola, which makes the arc an ellipse.
    arc->SetPoint(3, point(30, 10));
    ASSERT_EQ(arc->Compute(), S_OK);
    // The cast to a reference throws if the host curve is of another kind.
    const auto &shape = dynamic_cast<const QEBPEllipse &>(*QEBQZPCurveH(arc->GetSupport())->GetHostCurve());
    EXPECT_TRUE(is_near({shape.GetCenter().u, shape.GetCenter().v}, {-1.739130, 31.304348}));
    EXPECT_NEAR(shape.GetMajorRadius(), 41.785453, 1e-6);
    EXPECT_NEAR(shape.GetMinorRadius(), 31.242489, 1e-6);
}

TEST_F(procedural_curves_test, a_conic_that_its_parents_do_not_define_keeps_its_shape) {
    const QEBQZCartesianPointH start = point(0, 0), apex = point(20, 20), end = point(40, 0);
    const QEBQZConicCurveBdH arc = conic(start, apex, end, 0.5);
    // A refused computation must leave no half-made objects in the host's factory, so the count is
    // compared after each one.
    const int objects = factory().GetNumberOfObjects();
    const auto expect_refused = [&] {
        EXPECT_EQ(arc->Compute(), E_FAIL);
        EXPECT_FALSE(arc->IsSolved());
        EXPECT_TRUE(is_near(point_along(arc, 0.5), {20, 10}));
        EXPECT_EQ(factory().GetNumberOfObjects(), objects);
    };
    // The shape has to lie strictly between 0, where the arc is the chord, and 1, where it runs
    // into the apex. NAN fails every ordered comparison, so a test for values outside the range
    // would let it through.
    for (const double shape : {0.0, 1.0, -2.0, double(NAN)}) {
        arc->SetParm(shape);
        expect_refused();
    }
    arc->SetParm(0.5);
    // The apex is on the chord, so both tangents fall into one line.
    apex->PutPoint({10, 0});
    expect_refused();
    apex->PutPoint({20, 20});
    // With both ends in one place there is no chord.
    end->PutPoint({0, 0});
    expect_refused();
    end->PutPoint({40, 0});
    // On the other branch of a hyperbola, on the chord, outside the tangents.
    for (const QEBQZMathPoint passing : {QEBQZMathPoint(20, 30), {20, 0}, {2, 10}}) {
        arc->SetPoint(3, point_at(passing));
        expect_refused();
    }
    // Takes the apex away. Two ends and one passing point are left, which is too little for a
    // conic.
    arc->SetPoint(6, {});
    expect_refused();
    // Now there are five points, but (0, 0), (2, 10) and (4, 20) are on one line, so the conic
    // through them falls apart into two lines.
    arc->SetPoint(4, point(4, 20));
    arc->SetPoint(5, point(30, 5));
    expect_refused();
}

TEST_F(procedural_curves_test, the_factory_makes_a_general_conic_of_its_own_kind) {
    const double origin[] = {0, 0}, top[] = {30, 30}, across[] = {1, 0}, up[] = {0, 1}, third[] = {20, 5};
    const struct {
        // The ratio is the square of w in the shape w / (1 + w): 0.5 gives 0.414, the circle for a
        // right angle, 1 gives 0.5, the parabola, and 4 gives 0.667, a hyperbola.
        double ratio;
        const QEBQZType &kind;
    } cases[] = {{0.5, QEBQZCircleBd_Type},
                 {0.2, QEBQZEllipseBd_Type},
                 {1, QEBQZParabolaBd_Type},
                 {4, QEBQZHyperbolaBd_Type}};
    QEBQZConicBdH made;
    for (const auto &[ratio, kind] : cases) {
        for (const bool forwards : {true, false}) {
            // The tangents change places together with the ends, so both directions describe the
            // same conic.
            ASSERT_EQ(QEBQZGeometryFactory::CreateConic(model, &ratio, forwards ? origin : top,
                                                        forwards ? top : origin, nullptr, nullptr, nullptr,
                                                        forwards ? across : up, forwards ? up : across, made),
                      S_OK);
            const double shape = std::sqrt(ratio) / (1 + std::sqrt(ratio));
            EXPECT_TRUE(made->IsA(kind));
            EXPECT_TRUE(is_near(made->GetBegin(), QEBQZMathPoint(forwards ? origin : top)));
            // The tangents meet at (30, 0) and the chord's middle is (15, 15); the shape is the
            // part of the way from the middle to that apex.
            EXPECT_TRUE(is_near(point_along(made, 0.5), {15 + 15 * shape, 15 - 15 * shape}));
        }
    }
    const double ratio = 1;
    // Parallel tangents have no apex, and a ratio means nothing without one.
    EXPECT_EQ(QEBQZGeometryFactory::CreateConic(model, &ratio, origin, top, nullptr, nullptr, nullptr, across,
                                                across, made),
              E_INVALIDARG);
    // Without a ratio, the two ends and the two further values make four conditions, one too few.
    EXPECT_EQ(QEBQZGeometryFactory::CreateConic(model, nullptr, origin, top, third, up, nullptr, nullptr,
                                                nullptr, made),
              E_INVALIDARG);
    // Parallel tangents are no obstacle when a passing point replaces the ratio: two ends, two
    // tangents and one point make five conditions.
    ASSERT_EQ(QEBQZGeometryFactory::CreateConic(model, nullptr, origin, top, third, nullptr, nullptr, across,
                                                across, made),
              S_OK);
    EXPECT_NEAR(distance_to(made, {20, 5}), 0, 1e-6);
}

// ==== Connecting curves ====

TEST_F(procedural_curves_test, a_connecting_curve_between_two_lines) {
    const QEBQZLineBdH to = line({70, -10}, {90, -10});
    const QEBQZConnectBdH curve = connect(point(30, -40), line({0, -40}, {30, -40}), point(70, -10), to);
    double length = 0;
    curve->GetLengthAtParam(extents(curve).low, extents(curve).high, &length);
    // Ends and tangents are unchanged by a half turn about the midpoint of (30, -40) and (70,
    // -10), so the curve has to pass through (50, -25).
    EXPECT_TRUE(is_near(point_along(curve, 0.5), {50, -25}));
    EXPECT_NEAR(length, 53.777108, 1e-6);

    // The end line gave the tangent there, not the position. Without it the curve can still be
    // computed and still reaches its end point.
    to.Erase();
    ASSERT_EQ(curve->Compute(), S_OK);
    EXPECT_TRUE(is_near(curve->GetEnd(), {70, -10}));
    EXPECT_TRUE(is_near(curve->EvalTangentBegin(), {1, 0}));
}

TEST_F(procedural_curves_test, a_connecting_curve_has_the_continuity_asked_for) {
    for (int round = 0; round < 60 && !HasFailure(); ++round) {
        // The first parent goes through the 14 species in turn, at least four times each, while
        // the second is drawn at random.
        const QEBQZCurveBdH parents[] = {draw(species(round % 14)), draw(species(random() % 14))};
        const int orientations[] = {round % 2 ? 1 : -1, round % 3 ? 1 : -1},
                  continuities[] = {1 + round % 2, 2};
        // The feet are inside the parents, away from their ends, so that tangent and curvature are
        // those of the parent itself.
        const double feet[] = {std::lerp(extents(parents[0]).low, extents(parents[0]).high, 0.3),
                               std::lerp(extents(parents[1]).low, extents(parents[1]).high, 0.6)};
        const auto curve = make<QEBQZConnectBd>();
        ASSERT_EQ(curve->Create(1500, point_at(parents[0]->PointAt(feet[0])), parents[0],
                                point_at(parents[1]->PointAt(feet[1])), parents[1], continuities[0],
                                continuities[1], orientations[0], orientations[1], 0.7, 2),
                  S_OK);
        for (const int end : {0, 1}) {
            SCOPED_TRACE(name_of(parents[end]));
            // An orientation of -1 or a reversed parent turns the expected tangent round. The
            // signed curvature changes its sign with it, hence the common factor.
            const double param = end ? extents(curve).high : extents(curve).low,
                         sense = orientations[end] * parents[end]->GetSense();
            EXPECT_TRUE(is_near(tangent_at(curve, param), sense * tangent_at(parents[end], feet[end])));
            // The first end asks for curvature in odd rounds only, so in even rounds just its
            // tangent is compared.
            if (continuities[end] == MEET_CURVATURE) {
                EXPECT_NEAR(curvature_at(curve, param), sense * curvature_at(parents[end], feet[end]), 1e-6);
            }
        }
    }
}

// ==== Splines ====

TEST_F(procedural_curves_test, a_spline_meets_its_points_tangents_and_curvatures) {
    for (int round = 0; round < 12; ++round) {
        const std::vector<QEBQZMathPoint> places = wave(6);
        // The rounds alternate between an open spline of degree 5, an open cubic and a closed
        // spline of degree 5.
        const bool is_cubic = round % 3 == 1, is_closed = round % 3 == 2;
        const QEBQZMathDirection direction = places[3] - places[1];
        // The bend is a vector across the tangent whose length is the curvature: a quarter of the
        // unit normal, pointed the other way, gives a signed curvature of -0.25.
        double bend[2];
        (-0.25 * direction.Normal()).GetCoord(bend);
        const auto curve = make<QEBQZSplineBd>();
        for (std::size_t i = 0; i < places.size(); ++i)
            curve->Append(point_at(places[i]),
                          i == 2 ? line(places[i], places[i] + direction) : QEBQZLineBdH(), round % 2 * 1.5,
                          bend);
        curve->SetDegree(is_cubic ? 3 : 5);
        curve->SetPeriodic(is_closed);
        ASSERT_EQ(curve->Compute(), S_OK);
        // S_FALSE says that nothing has changed since the last computation, so nothing was built
        // again.
        EXPECT_EQ(curve->Compute(), S_FALSE);
        EXPECT_EQ(curve->IsPeriodic(), is_closed);

        double param = 0;
        for (std::size_t i = 0; i < places.size(); ++i) {
            // The parameter of a point is the length of the polygon up to it: after (0, 0) and (3,
            // 4) the second point would be at 5.
            param += i > 0 ? places[i].DistanceTo(places[i - 1]) : 0;
            EXPECT_TRUE(is_near(curve->PointAt(param), places[i]));
            if (i == 2) {
                EXPECT_TRUE(is_near(tangent_at(curve, param), direction));
                // A cubic follows the tangent but not the curvature asked for at a point, so the
                // curvature is checked for degree 5 alone.
                EXPECT_TRUE(is_cubic || std::abs(curvature_at(curve, param) + 0.25) < 1e-6);
            } else if (is_closed || (i > 0 && i < 5)) {
                // Compares both sides of the point where two pieces meet. The first and last
                // points take part only when the spline is closed; the first, at 0, is then looked
                // at from across the seam.
                EXPECT_TRUE(is_near(tangent_at(curve, param - 1e-8), tangent_at(curve, param + 1e-8)));
                EXPECT_NEAR(curvature_at(curve, param - 1e-9), curvature_at(curve, param + 1e-9), 1e-5);
            }
        }
    }
}

TEST_F(procedural_curves_test, a_spline_through_points_on_a_circle_stays_near_it) {
    std::vector<QEBQZMathPoint> places;
    // 50 and 50.5 degrees are about 0.09 apart on this circle, next to gaps of 60 degrees.
    // Parameters that ignore the spacing would make the curve swing out there.
    for (const double degrees : {0.0, 50.0, 50.5, 110.0, 150.0, 215.0, 270.0, 320.0})
        places.emplace_back(10 * std::cos(degrees * QEBPI / 180), 10 * std::sin(degrees * QEBPI / 180));
    const QEBQZSplineBdH curve = spline(places);
    curve->SetPeriodic(1);
    ASSERT_EQ(curve->Compute(), S_OK);
    for (int i = 0; i < 100; ++i)
        EXPECT_NEAR(point_along(curve, i / 100.0).Norm(), 10, 0.15);
}

TEST_F(procedural_curves_test, a_second_spline_joins_a_circle_whatever_its_tension) {
    for (const double tension : {1.0, 2.0}) {
        const int order = MEET_CURVATURE;
        const QEBQZCircleBdH round = circle(0, 0, 10);
        // The circle gives the first point its tangent and curvature. The tension may change the
        // shape further on, but not these two: the direction (0, 1) at (10, 0) and the curvature 1
        // / 10.
        const auto curve = make<QEBQZSpline2Bd>();
        ASSERT_EQ(
            curve->Append(point(10, 0), round, {}, POINT_MEETS_CURVE, nullptr, &tension, &order, nullptr),
            S_OK);
        for (const QEBQZMathPoint place : {QEBQZMathPoint(30, 20), {60, 20}, {80, 0}})
            curve->Append(point_at(place), {}, {}, POINT_ON_TANGENT_LINE, nullptr, nullptr, nullptr, nullptr);
        ASSERT_EQ(curve->Compute(), S_OK);
        EXPECT_TRUE(is_near(curve->EvalTangentBegin(), {0, 1}));
        EXPECT_NEAR(curvature_at(curve, 0), 0.1, 1e-9);
        const QEBQZCurveBdH same = round;
        EXPECT_EQ(curve->SetCstPoint(1, &same), S_OK);

        // The circle is only referred to; a spline that loses it can still be solved.
        tension == 1 ? round.Erase() : curve->Remove(1);
        EXPECT_EQ(curve->Compute(), S_OK);
        curve.Erase();
        // Erasing the spline spares the circle, so it is gone only in the round where the test
        // itself erased it.
        EXPECT_EQ(round.Erased(), tension == 1);
    }
}

TEST_F(procedural_curves_test, a_curvature_without_line_bends_the_way_the_spline_does) {
    for (const double height : {5.0, -5.0}) {
        const double curvature = 0.2;
        const auto curve = make<QEBQZSpline2Bd>();
        for (const double x : {0, 10, 20})
            curve->Append(point(x, x == 10 ? height : 0),
                          x == 10 ? line({x, height}, {x + 1, height}) : QEBQZLineBdH(), {},
                          POINT_ON_TANGENT_LINE, nullptr, nullptr, nullptr, &curvature);
        ASSERT_EQ(curve->Compute(), S_OK);
        // The curvature is given as a plain 0.2 and its sign comes from the shape: through a
        // middle point at height 5 the spline turns clockwise, so -5 / 25 = -0.2 is expected, and
        // 0.2 below the axis.
        EXPECT_NEAR(curvature_at(curve, param_of(curve, {10, height})), -height / 25, 1e-6);
    }
}

TEST_F(procedural_curves_test, a_spline_owns_its_points_and_lines) {
    const QEBQZCartesianPointH points[] = {point(0, 0), point(10, 5), point(20, 0), point(30, 5)};
    const QEBQZLineBdH first = line({10, 5}, {11, 5}), second = line({10, 5}, {11, 6});
    const auto curve = make<QEBQZSplineBd>();
    curve->Append(points[0], {}, 0, nullptr);
    // A single point makes no curve.
    EXPECT_EQ(curve->Compute(), E_FAIL);
    curve->Append(points[2], {}, 0, nullptr);
    curve->Append(points[3], {}, 0, nullptr);
    // Places count from 1, so this puts the point between the first and the third.
    curve->InsertAfter(1, points[1], first, 0, nullptr);
    // There is no ninth place, and the call leaves the list as it is.
    curve->InsertAfter(9, point(1, 1), {}, 0, nullptr);
    ASSERT_EQ(parents_of(curve), std::vector<QEBQZGeometryH>(points, points + 4));

    // The spline owned the former line and nothing else uses it, so replacing it erases it.
    curve->SetControlVector(2, second, 2);
    EXPECT_TRUE(first.Erased());
    // Only the part along the line's normal counts. The normal of (1, 1) is (-0.707, 0.707), so
    // (0, 2.83) gives a curvature of 2. What is read back points to the centre instead, and its
    // length is the radius, 1 / 2.
    const double bend[] = {0, 2 * std::numbers::sqrt2};
    double to_centre[2];
    curve->SetControlCurvature(2, bend);
    curve->GetControlCurvature(2, to_centre);
    EXPECT_TRUE(is_near(QEBQZMathPoint(to_centre), 0.5 * second->GetDirection().Normal()));

    // An erased point takes its line with it, and the points behind it move up by one place.
    points[1].Erase();
    EXPECT_TRUE(second.Erased());
    EXPECT_EQ(curve->GetIndex(points[2]), 2);
    ASSERT_EQ(curve->Compute(), S_OK);

    // Two neighbours in one place leave the shape as it was.
    points[2]->PutPoint({30, 5});
    EXPECT_EQ(curve->Compute(), E_FAIL);
    EXPECT_NEAR(distance_to(curve, {20, 0}), 0, 1e-6);

    // Protection is what saves this point; the unprotected ones are erased with their spline.
    points[0]->SetProtection(PROTECTION_KEPT);
    curve.Erase();
    EXPECT_TRUE(!points[0].Erased() && points[2].Erased() && points[3].Erased());
}

TEST_F(procedural_curves_test, a_trimmed_end_stays_and_a_whole_one_follows) {
    // The start is trimmed to x = 4 and must stay there. The end was never trimmed, so it goes
    // along with its point from 20 to 30.
    const QEBQZSplineBdH curve = spline({{0, 0}, {10, 0}, {20, 0}});
    QEBQZCartesianPointH last;
    curve->GetControlPoint(3, last);
    last->PutPoint({30, 0});
    // Moving a limit must not pass for having followed the point.
    curve->SetBegin({4, 0});
    ASSERT_EQ(curve->Compute(), S_OK);
    EXPECT_TRUE(is_near(curve->GetBegin(), {4, 0}) && is_near(curve->GetEnd(), {30, 0}));
}

// ==== Offsets ====

TEST_F(procedural_curves_test, an_offset_keeps_its_distance_also_round_corners) {
    // An L with five outward corners and one inward corner, at (8, 8). On one side a corner has to
    // be bridged, on the other the neighbouring pieces have to be cut back.
    const std::vector<QEBQZMathPoint> ell = {{0, 0}, {20, 0}, {20, 8}, {8, 8}, {8, 20}, {0, 20}};
    std::vector<QEBQZCurveBdH> sources = {polyline(ell),
                                          polyline(ell, true),
                                          circle(1, 2, 6),
                                          ellipse({3, 1}, 9, 6, {1, 2}),
                                          spline(wave(5, 1.5)),
                                          composite_of(offset(polyline(ell, true), 3)),
                                          polyline({{0, 0}, {10, 0}, {0, 6}})};
    for (const QEBQZCurveBdH &source : sources) {
        for (const double value : {1.25, -1.25}) {
            SCOPED_TRACE(name_of(source) + " by " + std::to_string(value));
            const QEBQZOffsetCurveBdH curve = offset(source, value);
            ASSERT_TRUE(curve->IsSolved());
            EXPECT_EQ(curve->IsClosed(), source->IsClosed());
            // The distance is taken to the whole source. A piece that was left too long would come
            // nearer than the value to some other part of it and fail here.
            for (int i = 0; i <= 60; ++i) {
                const QEBQZMathPoint place = point_along(curve, i / 60.0);
                EXPECT_NEAR(distance_to(source, place), std::abs(value), 1e-6);
            }
        }
    }
    // The arc runs from 270 to 90 degrees through angle 0, so its range passes the full turn. Its
    // radius 10 grows to 13.
    EXPECT_NEAR(point_along(offset(circular_arc({0, 0}, 10, 270, 90), 3), 0.5).Norm(), 13, 1e-6);
}

TEST_F(procedural_curves_test, the_offsets_of_a_circle_are_circles_at_its_angles) {
    const QEBQZMathPoint centre(1, 2);
    const double start = 0.3;
    for (const double radius : {0.05, 6.0, 3000.0}) {
        // The offset of an arc is that of its whole circle.
        const auto arc = make<QEBQZCircleBd>();
        // The arc covers the parameters 1 to 4, and angles are counted from the direction at 0.3.
        arc->Create(centre, radius, 1, 4, {std::cos(start), std::sin(start)});
        double expected = radius;
        QEBQZCurveBdH last = arc;
        // Each value is applied to the offset before it, so a radius of 6 goes to 9, 3.6, 123.6
        // and again 123.6.
        for (const double value : {0.5 * radius, -0.9 * radius, 20 * radius, 0.0}) {
            last = offset(last, value);
            expected += value;
            ASSERT_TRUE(last->IsSolved() && last->IsClosed());
            EXPECT_EQ(extents(last).low, 0);
            EXPECT_NEAR(extents(last).high, QEB2PI, 1e-12);
            for (double angle = 0; angle < QEB2PI; angle += 0.01) {
                const QEBQZMathVector ray(std::cos(start + angle), std::sin(start + angle));
                // The bound is absolute, although the largest circle has a radius of 61800.
                // Sampling by angle also shows that the parameter still starts at the arc's own
                // direction.
                EXPECT_TRUE(is_near(last->PointAt(angle), centre + expected * ray, 2e-7)) << expected;
            }
        }
    }
}

TEST_F(procedural_curves_test, an_offset_follows_each_change_of_what_it_is_made_from_and_back) {
    const QEBQZCircleBdH round = circle(1, 2, 6);
    const QEBQZSplineBdH bent = spline(wave(5, 1.5));
    // The third point of the spline. The handle lets the test move a parent that spline made for
    // itself.
    const QEBQZCartesianPointH inner(parents_of(bent)[2]);
    const QEBQZMathPoint place = inner->GetPoint();
    const struct {
        QEBQZCurveBdH source;
        std::function<void(double)> change;
    } cases[] = {{round, [&](double by) { round->SetRadius(6 + by, 0); }},
                 {bent, [&](double by) {
                      const double moved[] = {place.GetX(), place.GetY() + by};
                      inner->SetPointData(moved);
                      // The offset reads the shape of its source, so the spline has to be computed
                      // before the offset is.
                      bent->Compute();
                  }}};
    for (const auto &[source, change] : cases) {
        const QEBQZOffsetCurveBdH curve = offset(source, 1);
        // Coming back to 0.0 and 0.5 shows that nothing from an earlier state is taken for the
        // present one.
        for (const double by : {0.0, 0.5, 0.0, -0.25, 0.5}) {
            change(by);
            // The sides change as well, and the last value equals the first.
            for (const double value : {1.0, -0.75, 0.5, 1.0}) {
                curve->SetValue(value);
                ASSERT_EQ(curve->Compute(), S_OK);
                for (int i = 0; i <= 10; ++i)
                    EXPECT_NEAR(distance_to(source, point_along(curve, i / 10.0)), std::abs(value), 1e-6);
            }
        }
    }

    const QEBQZOffsetCurveBdH frame = offset(polyline({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, true), 2);
    for (const int corner : {CORNER_SHARP, CORNER_TANGENT, CORNER_SHARP}) {
        frame->SetCornerType(corner);
        ASSERT_EQ(frame->Compute(), S_OK);
        // (12, 12) is the tip of the sharp corner. A rounded one passes at 10 + 1.41 = 11.41 in
        // both coordinates, about 0.83 away.
        EXPECT_EQ(distance_to(frame, {12, 12}) < 1e-6, corner == CORNER_SHARP);
    }
}

TEST_F(procedural_curves_test, a_sharp_offset_of_a_square_is_a_square) {
    const QEBQZOffsetCurveBdH curve =
        offset(polyline({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, true), 2, CORNER_SHARP);
    double length = 0;
    curve->GetLengthAtParam(extents(curve).low, extents(curve).high, &length);
    // Two units more on each side turn 10 into 14, and four times 14 is 56.
    EXPECT_NEAR(length, 56, 1e-9);
    EXPECT_NEAR(distance_to(curve, {12, 12}), 0, 1e-6);
}

TEST_F(procedural_curves_test, an_offset_that_cannot_be_made_keeps_its_shape) {
    // Each value asks for more than its source can give. The first circle would shrink to a point
    // and the second pass through its centre. The ellipse's tightest radius is 4 * 4 / 10 = 1.6,
    // less than 1.7. The square has 5 from side to middle, less than 6, and the neck is 1 wide
    // where 0.7 is taken from both sides.
    const struct {
        QEBQZCurveBdH source;
        double value;
    } cases[] = {{circle(0, 0, 5), -5},
                 {circle(0, 0, 5), -12},
                 {ellipse({0, 0}, 10, 4), -1.7},
                 {circle(0, 0, 5), NAN},
                 {offset(circle(0, 0, 5), 1), -6},
                 {polyline({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, true), -6},
                 // A neck that is too narrow.
                 {polyline({{0, 0}, {9, 0}, {10, 9}, {11, 0}, {20, 0}, {20, 10}, {0, 10}}, true), -0.7}};
    for (const auto &[source, value] : cases) {
        // A small offset that does work comes first, so that there is a shape to keep.
        const QEBQZOffsetCurveBdH curve = offset(source, -0.1);
        ASSERT_TRUE(curve->IsSolved());
        const QEBQZMathPoint before = point_along(curve, 0.3);
        const int objects = factory().GetNumberOfObjects();
        curve->SetValue(value);
        EXPECT_EQ(curve->Compute(), E_FAIL) << value;
        EXPECT_FALSE(curve->IsSolved());
        EXPECT_TRUE(is_near(point_along(curve, 0.3), before));
        // The failed attempt has taken back whatever it made in the host's factory.
        EXPECT_EQ(factory().GetNumberOfObjects(), objects);
    }
    EXPECT_FALSE(offset(polyline({{0, 0}, {10, 10}, {10, 0}, {0, 10}}), 0.5)->IsSolved())
        << "it crosses itself";
    EXPECT_FALSE(offset(circle(0, 0, 5), 1, 0)->IsSolved()) << "there is no such corner";
}

// ==== Parents ====

TEST_F(procedural_curves_test, erasing_a_curve_leaves_the_parents_that_it_does_not_own) {
    const QEBQZCircleBdH round = circle(0, 0, 10);
    const QEBQZCartesianPointH start = point(10, 0), end = point(0, 10), apex = point(10, 10);
    const auto arc = make<QEBQZArcBd>();
    ASSERT_EQ(arc->Create(round, start, end), S_OK);
    // One point is protected beforehand, to tell protection that was there already from any that
    // the curves put on.
    end->SetProtection(PROTECTION_FIXED);
    // The list is complete before the loop begins, so the four curves share their parents until
    // the first one is erased.
    for (const QEBQZCurveBdH &curve : std::vector<QEBQZCurveBdH>{
             arc, offset(round, 1), conic(start, apex, end, 0.4), connect(start, round, end, round)})
        curve.Erase();
    EXPECT_FALSE(round.Erased() || round->GetSupport().Erased() || start.Erased() || end.Erased() ||
                 apex.Erased());
    // Each point has the protection it had before the curves were made.
    EXPECT_EQ(start->GetProtection(), 0);
    EXPECT_EQ(end->GetProtection(), PROTECTION_FIXED);
    EXPECT_EQ(dependences(), 0U);
}

TEST_F(procedural_curves_test, one_parent_in_two_places_has_one_dependence) {
    const QEBQZCircleBdH round = circle(0, 0, 10), other = circle(0, 20, 10);
    const QEBQZCartesianPointH start = point(10, 0), end = point(0, 10);
    const QEBQZConnectBdH curve = connect(start, round, end, round);
    // Two points and one circle: the circle is used at both ends but counted once.
    EXPECT_EQ(dependences(), 3U);
    // S_FALSE says that this curve is in that place already.
    EXPECT_EQ(curve->SetCurve(2, round), S_FALSE);
    EXPECT_EQ(curve->SetCurve(2, other), S_OK);
    EXPECT_EQ(parents_of(curve), (std::vector<QEBQZGeometryH>{start, end, round, other}));
    // The first circle is still needed at the start, so its dependence stays and the new one is
    // added.
    EXPECT_EQ(dependences(), 4U);

    // The points change places, and neither is lost; one that nothing needs any longer is.
    ASSERT_EQ(curve->Create(1500, end, other, start, round, 1, 1, 1, 1, 1, 1), S_OK);
    EXPECT_EQ(curve->SetPoint(1, point(0, 30)), S_OK);
    EXPECT_TRUE(end.Erased() && !start.Erased());
}

TEST_F(procedural_curves_test, a_parent_whose_dependence_the_host_erases_at_once_is_none) {
    const QEBQZCircleBdH round = circle(0, 0, 10), other = circle(0, 20, 10);
    const QEBQZConnectBdH curve = connect(point(10, 0), round, point(0, 10), round);
    // The callback is shared by all models and has to be put back below. The circles are made
    // before this, because from here on each new element is erased at once.
    const auto former = std::exchange(QEBQZModel::CreateCallback,
                                      [](QEBQZEditor *, const QEBQZElementH &created) { created.Erase(); });
    curve->SetCurve(2, other);
    QEBQZModel::CreateCallback = former;
    // A parent without a living dependence must not stay in the list, or the curve would never
    // hear of its changes.
    EXPECT_EQ(parents_of(curve).size(), dependences());
}

TEST_F(procedural_curves_test, a_dependence_of_the_host_steps_in_for_a_lost_parent) {
    const QEBQZCircleBdH round = circle(0, 0, 10), larger = circle(0, 0, 20);
    const auto arc = make<QEBQZArcBd>();
    // Both points are 10 from the centre, at -60 and 30 degrees.
    arc->Create(round, point(5, -8.660254037844), point(8.660254037844, 5));
    EXPECT_FALSE(arc->IsSolved());
    // The circle cannot be exchanged while the arc has one. Once it is lost, a new one is
    // accepted, as the last line shows.
    EXPECT_EQ(arc->SetCurve(larger), E_NOTIMPL);
    const QEBQZOffsetCurveBdH parallel = offset(round, 1);
    // This second circle has no place in the arc yet; it waits as a further dependence until the
    // first one goes.
    relate(Dependence, arc, larger);
    relate(Dependence, parallel, larger);
    round.Erase();
    ASSERT_TRUE(arc->Compute() == S_OK && parallel->Compute() == S_OK);
    // The arc spans 90 degrees from -60, so two thirds of it end at angle 0, now at radius 20. The
    // points are no longer on the circle and give their angles alone.
    EXPECT_TRUE(is_near(point_along(arc, 2.0 / 3), {20, 0})) << "it passes the angle 0";
    EXPECT_NEAR(point_along(parallel, 0.2).Norm(), 21, 1e-6);

    // No dependence is left to step in, so both curves lose their shape.
    larger.Erase();
    EXPECT_FALSE(arc->IsSolved() || parallel->IsSolved());
    EXPECT_TRUE(arc->GetSupport().Erased());
    EXPECT_EQ(parallel->Compute(), E_FAIL);
    EXPECT_EQ(arc->SetCurve(circle(0, 0, 3)), S_OK);
}

TEST_F(procedural_curves_test, a_dependence_of_the_wrong_kind_is_reported_by_the_place_of_the_lost_parent) {
    // The handler captures nothing, so the list it fills has to be static, and it is cleared for
    // repeated runs.
    static std::vector<int> lines;
    lines.clear();
    const auto former =
        QEBSetFatalErrorHandler([](const char *, const char *, int line) { lines.push_back(line); });
    for (int place = 0; place < 3; ++place) {
        const QEBQZCircleBdH round = circle(0, 0, 10);
        const auto arc = make<QEBQZArcBd>();
        arc->Create(round, point(10, 0), point(0, 10));
        // The substitute is of the wrong kind for the place: a circle where a point is lost, and a
        // point where the circle is.
        relate(Dependence, arc, place < 2 ? QEBQZGeometryH(circle(0, 0, 20)) : QEBQZGeometryH(point(1, 1)));
        parents_of(arc)[static_cast<std::size_t>(place)].Erase();
    }
    QEBSetFatalErrorHandler(former);
    // The handler receives the line that reports the error, one for each place. These numbers have
    // to follow when the reports move.
    EXPECT_EQ(lines, (std::vector{231, 245, 259}));
}

TEST_F(procedural_curves_test, no_curve_can_be_its_own_ancestor) {
    const QEBQZOffsetCurveBdH first = offset(circle(0, 0, 5), 1), second = offset(first, 1);
    // The second curve is made from the first, so taking it as a parent would close a circle.
    // Create refuses it, and so does a dependence made by the host.
    EXPECT_EQ(first->Create(second, 1, CORNER_TANGENT), E_INVALIDARG);
    EXPECT_TRUE(relate(Dependence, first, second).IsNull());
    // The search for ancestors goes past the first offset to the circle.
    EXPECT_TRUE(parents_of(second, 1)[0]->IsA(QEBQZCircleBd_Type));
    // Both refusals left the chain as it was: 5 + 1 + 1 = 7.
    EXPECT_NEAR(point_along(second, 0.2).Norm(), 7, 1e-6);
}

} // namespace
} // namespace sketch_solver::testing_host
