// The curves that have no closed forms, solved and dragged through the editor.

#include "tests/model/curve_zoo.h"

#include "model/QEBQZSet.h"
#include "model/procedural_parents.h"
#include "solver/QEBQZConstraintIterator.h"

namespace sketch_solver::testing_host {
namespace {

// A closed outline of two sides and two arcs, drawn about 1 off. Tangent joints, a horizontal
// bottom and a fixed corner at (0, 0) bring it to corners at (60, 0), (60, 20) and (0, 20), with
// arc centres at (60, 10) and (0, 10).
class rounded_slot : public curve_zoo {
protected:
    // The members below are already initialised when this body runs. They are made in the order of
    // their declaration, so the points must stay before the sides and arcs that end in them.
    rounded_slot() {
        relate(Tangency, bottom, right);
        relate(Tangency, right, top);
        relate(Tangency, top, left);
        relate(Tangency, left, bottom);
        // The left arc has a radius of its own, so a change of the right one tilts the top side
        // instead of lifting it evenly.
        dimension(Radius, 10, left);
        relate(Parallelism, bottom, horizontal());
        relate(Reference, p1);
    }

    QEBQZCartesianPointH p1 = point(0, 0), p2 = point(58, 1), p3 = point(57, 19), p4 = point(1, 21);
    QEBQZLineBdH bottom = side(p1, p2), top = side(p3, p4);
    QEBQZCircleBdH right = arc({58, 10}, p2, p3), left = arc({1, 10}, p4, p1);
    QEBQZConstraintH length = dimension(Length, 60, bottom), radius = dimension(Radius, 10, right);
};

// Stacks an arc and an offset on an arc of the slot, changes a length, a chord and a radius in
// turn, and then erases from the top of the stack downwards.
TEST_F(rounded_slot, carries_an_arc_and_an_offset_through_changes) {
    ASSERT_EQ(solve(), S_OK);
    const QEBQZCartesianPointH q1 = point(68, 5), q2 = point(68, 15);
    relate(Coincidence, q1, right);
    relate(Coincidence, q2, right);
    // On a radius of 10 a chord of 10 spans 60 degrees, which puts this point at (60 + 10 sin 60,
    // 10 - 10 cos 60) = (68.66, 5).
    dimension(Distance, 10, q1, p2);
    const QEBQZConstraintH chord = dimension(Distance, 10, q2, p3);
    const auto part = make<QEBQZArcBd>();
    ASSERT_EQ(part->Create(right, q1, q2), S_OK);
    const QEBQZOffsetCurveBdH rim = offset(right, 3);

    // The offset has to follow along its whole length, so it is sampled at eleven places; its
    // radius is that of the arc plus 3.
    const auto expect_state = [&](const QEBQZMathPoint &centre, double rim_radius,
                                  const QEBQZMathPoint &start, const QEBQZMathPoint &end) {
        EXPECT_TRUE(is_near(right->GetCenter(), centre));
        EXPECT_TRUE(part->IsSolved() && rim->IsSolved());
        EXPECT_TRUE(is_near(part->GetBegin(), start, 1e-5));
        EXPECT_TRUE(is_near(part->GetEnd(), end, 1e-5));
        for (int i = 0; i <= 10; ++i)
            EXPECT_NEAR(point_along(rim, i / 10.0).DistanceTo(centre), rim_radius, 1e-4);
        expect_all_well_defined();
        expect_limits_on_their_points();
    };
    ASSERT_EQ(solve(), S_OK);
    expect_state({60, 10}, 13, {68.660254, 5}, {68.660254, 15});
    ASSERT_EQ(change(length, 80), S_OK);
    expect_state({80, 10}, 13, {88.660254, 5}, {88.660254, 15});
    // This chord is 2 * 10 * sin 15 degrees and spans 30 degrees, so only the upper end of the
    // partial arc moves, to (80 + 5, 10 + 8.66).
    ASSERT_EQ(change(chord, 5.176380902), S_OK);
    expect_state({80, 10}, 13, {88.660254, 5}, {85, 18.660254});
    ASSERT_EQ(change(radius, 12), S_OK);
    expect_state({80, 12}, 15, {89.090593, 4.166667}, {84.504396, 23.122519});
    // The arc centres are now at heights 10 and 12, so the line between them rises by atan(2 / 80)
    // and the top side by twice that, about 0.05. The joint lies 12 from (80, 12) along the normal
    // of the top side.
    EXPECT_TRUE(is_near(p3->GetPoint(), {79.400375, 23.985009}, 1e-5));

    part.Erase();
    EXPECT_FALSE(right.Erased());
    // The point limits the bottom and the right arc, and both go with it. The other corners each
    // still limit a side or an arc, and so they stay.
    p2.Erase();
    EXPECT_TRUE(bottom.Erased() && right.Erased());
    EXPECT_FALSE(top.Erased() || left.Erased() || p1.Erased() || p3.Erased() || p4.Erased());
    EXPECT_EQ(solve(), S_OK);
}

TEST_F(rounded_slot, is_solved_beside_a_spline_of_one_point) {
    // A curve of no extent; the solve must still succeed and bring the slot to its usual shape.
    spline({{5, 5}});
    EXPECT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_at(p3, 60, 20));
}

TEST_F(rounded_slot, holds_a_line_against_the_offset_of_a_growing_arc) {
    ASSERT_EQ(solve(), S_OK);
    // Drawn 1 outside the offset, whose rightmost place is at 60 + 10 + 3 = 73. With a radius of
    // 12 it is at 75, since the bottom keeps the centre at x = 60.
    const QEBQZLineBdH wall = line({74, 0}, {74, 20});
    relate(Parallelism, wall, vertical());
    relate(Tangency, wall, offset(right, 3));
    ASSERT_EQ(solve(), S_OK);
    EXPECT_NEAR(wall->GetOrigin().GetX(), 73, 1e-4);
    ASSERT_EQ(change(radius, 12), S_OK);
    EXPECT_NEAR(wall->GetOrigin().GetX(), 75, 1e-4);
}

TEST_F(rounded_slot, reports_no_tangency_to_an_offset_whose_source_the_solver_does_not_know) {
    const QEBQZOffsetCurveBdH rim = offset(right, 3);
    const QEBQZLineBdH wall = line({84, 0}, {84, 20});
    relate(Reference, wall);
    ASSERT_EQ(solve(), S_OK);
    // The offset stays in the engine, but its tie to the arc does not, so the engine cannot tell
    // how the curve depends on its source.
    ASSERT_EQ(editor().Remove(QEBQZConstraintIterator::Find(rim, Dependence)), S_OK);
    const QEBQZConstraintH contact = relate(Tangency, wall, rim);
    EXPECT_EQ(solve(), S_FALSE);
    // The offset reaches x = 73 and the fixed wall stands at 84, so a contact that is reported as
    // kept would be false.
    EXPECT_NE(contact->GetDiagnostic(), QEB2DCstDiag::WellDefined);
}

/// The curves that the host owns take no constraints.
constexpr int number_of_bounded_species = static_cast<int>(species::external_line);

class solved_curves : public curve_zoo {
protected:
    // Moves the group in three steps. Each call gives the whole way from the start and not an
    // addition: the callers expect to end at (x, y), where a sum of the steps would give 1.75
    // times that. A failed assertion leaves this function only, and the calling test goes on.
    void drag(const QEBListValQEBQZGeometryH &group, double x, double y) {
        ASSERT_EQ(editor().SetGroup(group, 0), S_OK);
        for (const double ratio : {0.25, 0.5, 1.0})
            ASSERT_EQ(drag_by(ratio * x, ratio * y), S_OK);
        editor().ResetGroup();
    }

    /// The points that shape a procedural curve, also through other curves.
    static std::vector<QEBQZCartesianPointH> points_behind(const QEBQZGeometryH &curve) {
        // Points come in the order of the parents, with other curves replaced by the points behind
        // them. Tests take the front and back of a spline for its ends, so the order matters. The
        // result is empty when no parent leads to a point.
        std::vector<QEBQZCartesianPointH> points;
        for (const QEBQZGeometryH &parent : tied_parents(*curve.Get()))
            if (is_kind(parent, QEBQZCartesianPoint_Type))
                points.push_back(parent);
            else
                std::ranges::copy(points_behind(parent), std::back_inserter(points));
        return points;
    }

    static std::vector<QEBQZMathPoint> outline(const QEBQZCurveH &curve) {
        std::vector<QEBQZMathPoint> places;
        for (int i = 0; i <= 8; ++i)
            places.push_back(point_along(curve, i / 8.0));
        return places;
    }
    static void expect_outline(const QEBQZCurveH &curve, const std::vector<QEBQZMathPoint> &expected,
                               const QEBQZMathVector &shift = {0, 0}) {
        // Places are compared at equal ratios of the parameter range, so a curve of the right
        // shape that runs the other way or has other ends fails too.
        const std::vector<QEBQZMathPoint> found = outline(curve);
        for (std::size_t i = 0; i < found.size(); ++i)
            EXPECT_TRUE(is_near(found[i], expected[i] + shift, 1e-4)) << i;
    }

    /// Where the curve bends most, away from its ends.
    static double bend_of(const QEBQZCurveH &curve) {
        const auto [low, high] = extents(curve);
        // The start at 0.43 wins unless a sample bends over 1 percent more. So a circle or a
        // straight curve keeps this place, and rounding errors do not choose the contact.
        double best = std::lerp(low, high, 0.43);
        for (double ratio = 0.21; ratio < 0.8; ratio += 0.03)
            if (const double param = std::lerp(low, high, ratio);
                std::abs(curvature_at(curve, param)) > 1.01 * std::abs(curvature_at(curve, best)) + 1e-9)
                best = param;
        return best;
    }
    static QEBQZMathVector outwards_at(const QEBQZCurveH &curve, double param) {
        // The sign makes the vector point to the convex side, where a tangent line or a small
        // circle can touch without cutting the curve nearby.
        return (curvature_at(curve, param) > 0 ? -1.0 : 1.0) * tangent_at(curve, param).Normal();
    }

    /// These two are drawn a little off the curve.
    QEBQZLineBdH line_against(const QEBQZCurveH &curve) {
        // The line is 10 long, runs along the tangent and is drawn 0.2 off. The parameter goes to
        // the constraint as help, to say which of several possible contacts is meant.
        double param = bend_of(curve);
        const QEBQZMathPoint place = curve->PointAt(param) + 0.2 * outwards_at(curve, param);
        const QEBQZLineBdH made =
            line(place - 5 * tangent_at(curve, param), place + 5 * tangent_at(curve, param));
        EXPECT_FALSE(
            QEBQZConstraintFactory::Create(model, curve, made, {}, Tangency, nullptr, &param).IsNull());
        return made;
    }
    QEBQZCircleBdH circle_against(const QEBQZCurveH &curve) {
        double param = bend_of(curve);
        // The centre is 0.7 away and the radius 0.5, which leaves the same gap of 0.2. The radius
        // is dimensioned, so that the circle has to move to the curve and cannot simply grow until
        // it touches.
        const QEBQZMathPoint centre = curve->PointAt(param) + 0.7 * outwards_at(curve, param);
        const QEBQZCircleBdH made = circle(centre.GetX(), centre.GetY(), 0.5);
        dimension(Radius, 0.5, made);
        EXPECT_FALSE(
            QEBQZConstraintFactory::Create(model, curve, made, {}, Tangency, nullptr, &param).IsNull());
        return made;
    }

    static void expect_touches(const QEBQZCurveH &curve, const QEBQZCircleBdH &round) {
        EXPECT_NEAR(brute_distance(curve, round->GetCenter()).distance, round->GetRadius(), 1e-4);
    }
    /// The height of the curve above the line has an extreme of 0.
    static void expect_touches(const QEBQZCurveH &curve, const QEBQZLineBdH &straight) {
        // The cross product with the unit direction is the signed distance from the endless line,
        // so a contact beyond the ends of the edge counts as well.
        const auto height = [&](int i) {
            return straight->GetDirection() ^ (point_along(curve, i / 1000.0) - straight->GetOrigin());
        };
        // Stays huge when the height has no extreme between the ends, so a line that merely
        // crosses the curve, or meets it at an end, is not taken for a tangent.
        double least = HUGE_VAL;
        for (int i = 1; i < 1000; ++i)
            if ((height(i) - height(i - 1)) * (height(i + 1) - height(i)) <= 0)
                least = std::min(least, std::abs(height(i)));
        EXPECT_LT(least, 1e-3);
    }
};

// The end tangents meet at (40, 0). With the parameter 0.5 the conic is a parabola whose middle is
// (start + 2 * corner + end) / 4, here (120 / 4, 30 / 4) = (30, 7.5). A width of 50 moves it to
// (150 / 4, 7.5) = (37.5, 7.5).
TEST_F(solved_curves, a_conic_follows_its_end_along_a_tangent) {
    const QEBQZCartesianPointH start = point(0, 0), end = point(40, 30);
    const QEBQZLineBdH floor = line({-10, 0}, {0, 0}), wall = line({40, 30}, {40, 40});
    relate(Reference, start);
    relate(Reference, floor);
    relate(Coincidence, end, wall);
    // The wall may shift but not turn, so the width moves the end and its tangent together.
    relate(Perpendicularity, floor, wall);
    dimension(Distance, 30, end, floor);
    const QEBQZConstraintH width = dimension(Distance, 40, start, wall);
    const auto curve = make<QEBQZConicCurveBd>();
    ASSERT_EQ(curve->Create(start, floor, end, wall, {}, {}, {}, {}, {}, {}, 0.5), S_OK);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_LT(brute_distance(curve, {30, 7.5}).distance, 1e-6);
    ASSERT_EQ(change(width, 50), S_OK);
    EXPECT_LT(brute_distance(curve, {37.5, 7.5}).distance, 1e-6);
    EXPECT_EQ(curve->GetDiagnostic(), WellDefined);
}

TEST_F(solved_curves, a_connecting_curve_follows_a_dragged_line) {
    const QEBQZCartesianPointH from = point(30, -40), to = point(70, -10), beyond = point(100, -10);
    const QEBQZLineBdH first = side(point(0, -40), from), second = side(to, beyond);
    const auto curve = make<QEBQZConnectBd>();
    ASSERT_EQ(curve->Create(1500, from, first, to, second, 2, 2, 1, 1, 1, 1), S_OK);
    ASSERT_EQ(solve(), S_OK);
    // Both lines are horizontal and the curve is symmetric about its middle, which is therefore
    // halfway between the two points; when one point moves by 10, the middle moves by 5.
    EXPECT_TRUE(is_near(point_along(curve, 0.5), {50, -25}));
    drag({second, to, beyond}, 10, 0);
    EXPECT_TRUE(is_near(point_along(curve, 0.5), {55, -25}));

    // Only the far end is dragged, so the line turns, and the curve must take over the new
    // direction and not just the end point.
    drag({beyond}, 0, 10);
    EXPECT_TRUE(is_near(curve->GetEnd(), to->GetPoint()));
    EXPECT_TRUE(is_near(tangent_at(curve, extents(curve).high), second->GetDirection()));
    // The curve outlives the line that gave its direction, and still ends at the point.
    second.Erase();
    EXPECT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_near(curve->GetEnd(), to->GetPoint()));
}

// One short line gives the direction at both ends of the curve, in opposite senses. It is only
// about 0.13 long and held at one end, so a small move of its free end past the pivot would
// reverse it, and the curve with it.
TEST_F(solved_curves, a_connecting_curve_stays_in_touch_while_the_end_of_its_line_could_pass_the_other) {
    const QEBQZCartesianPointH from = point(-16.8, 7.7), to = point(-12.7, 17.3), pivot = point(0, 0);
    const QEBQZLineBdH stub = line({-0.1, 0.085}, {0, 0});
    relate(Reference, pivot);
    relate(RelimitEnd, stub, pivot);
    const auto curve = make<QEBQZConnectBd>();
    ASSERT_EQ(curve->Create(1500, from, stub, to, stub, 1, 1, 1, -1, 1, 1), S_OK);
    const QEBQZCircleBdH wheel = circle(-2.34, 13.9, 9.1);
    dimension(Radius, 9.1, wheel);
    relate(Tangency, stub, wheel);
    // Asks for the contact well inside the curve, at 0.65 of its highest parameter.
    double param = 0.65 * extents(curve).high;
    const QEBQZConstraintH contact =
        QEBQZConstraintFactory::Create(model, curve, wheel, {}, Tangency, nullptr, &param);
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SetGroup({curve}, 0), S_OK);
    for (int step = 1; step <= 3; ++step) {
        // The move and the turn both grow with the step, and the contact must hold after each of
        // them, not just at the end.
        QEBQZMathTransformation motion(step * QEBQZMathVector(0.38, -0.28), 0.1 * step);
        ASSERT_EQ(editor().Transform(motion, Standard, nullptr), S_OK);
        EXPECT_LT(miss_of(contact), 1e-4) << step;
    }
}

TEST_F(solved_curves, a_spline_stays_joined_to_a_circle_that_grows) {
    const QEBQZCircleBdH round = circle(0, 0, 10);
    const QEBQZCartesianPointH centre = point(0, 0), joint = point(10, 0);
    relate(Reference, centre);
    // The fixed centre and the joint on the horizontal axis leave one place for the joint, at x =
    // radius.
    relate(Concentricity, round, centre);
    relate(Coincidence, joint, round);
    relate(Coincidence, joint, horizontal());
    const QEBQZConstraintH radius = dimension(Radius, 10, round);
    const auto curve = make<QEBQZSpline2Bd>();
    // Asks the spline to share the curvature of the circle and not only its direction; after the
    // change it must therefore start with 1 / 16.
    const int order = MEET_CURVATURE;
    curve->Append(joint, round, {}, POINT_MEETS_CURVE, nullptr, nullptr, &order, nullptr);
    for (const QEBQZMathPoint &place : {QEBQZMathPoint(30, 20), {60, 20}, {80, 0}})
        curve->Append(point_at(place), {}, {}, POINT_ON_TANGENT_LINE, nullptr, nullptr, nullptr, nullptr);
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(change(radius, 16), S_OK);
    EXPECT_TRUE(is_near(curve->GetBegin(), {16, 0}));
    EXPECT_TRUE(is_near(tangent_at(curve, extents(curve).low), {0, 1}));
    EXPECT_NEAR(curvature_at(curve, extents(curve).low), 1.0 / 16, 1e-6);
}

TEST_F(solved_curves, a_spline_bends_to_reach_a_fixed_point) {
    const QEBQZSplineBdH curve = spline({{0, 0}, {10, 5}, {20, 0}});
    const std::vector<QEBQZCartesianPointH> points = points_behind(curve);
    const QEBQZCartesianPointH target = point(5, 5);
    // Both ends and the target are held, so only the middle point of the spline can give way. The
    // curve must then pass through the target and still through its own moved point.
    for (const QEBQZCartesianPointH &held : {points.front(), points.back(), target})
        relate(Reference, held);
    relate(Coincidence, target, curve);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_LT(brute_distance(curve, {5, 5}).distance, 1e-4);
    EXPECT_LT(brute_distance(curve, points[1]->GetPoint()).distance, 1e-6);
}

TEST_F(solved_curves, splines_run_on_smoothly_from_each_other_and_from_a_line) {
    const QEBQZSplineBdH first = spline({{-40, 8}, {-20, 3}, {0, 0}});
    const QEBQZSplineBdH second = spline({{0, 0}, {20, 3}, {40, 20}, {60, 30}});
    const QEBQZLineBdH straight = side(points_behind(second).back(), point(90, 30));
    relate(Coincidence, points_behind(first).back(), points_behind(second).front());
    for (const QEBQZGeometryH &held : std::initializer_list<QEBQZGeometryH>{
             points_behind(first).front(), points_behind(second).front(), straight})
        relate(Reference, held);

    // Solved one at a time: the second tangency has to be reached without losing the first, which
    // is why both are checked at the end.
    relate(Tangency, first, second);
    ASSERT_EQ(solve(), S_OK);
    relate(Tangency, second, straight);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_NEAR(first->EvalTangentEnd() ^ second->EvalTangentBegin(), 0, 1e-6);
    EXPECT_NEAR(second->EvalTangentEnd() ^ straight->GetDirection(), 0, 1e-6);
}

// The point lies at a height of 12 and the shapes reach only to 10, so no horizontal line through
// it meets them. The distance counts from their rightmost place, at x = 10 for all three: 30 - 10
// = 20.
TEST_F(solved_curves, a_horizontal_dimension_gets_what_is_drawn_and_moves_nothing) {
    const QEBQZCurveBdH diamond = polyline({{-10, 0}, {0, -10}, {10, 0}, {0, 10}}, true);
    const QEBQZCurveBdH ring = composite_of(circle(0, 0, 10)), rim = offset(circle(0, 0, 8), 2);
    for (const QEBQZCurveBdH &curve : {diamond, ring, rim}) {
        const QEBQZCartesianPointH aside = point(30, 12);
        const QEBQZConstraintH width = relate(Distance, aside, curve, horizontal());
        EXPECT_NEAR(width->GetValue(), 20, 1e-6);
        ASSERT_EQ(solve(), S_OK);
        EXPECT_TRUE(is_at(aside, 30, 12));
    }
}

TEST_F(solved_curves, lines_and_circles_are_made_tangent_to_every_class) {
    for (int kind = 0; kind < number_of_bounded_species; ++kind) {
        const QEBQZCurveH curve = draw(species(kind));
        SCOPED_TRACE(name_of(curve));
        // A curve that is computed from others is held through the points behind it; the rest are
        // fixed themselves. Either way the line and the circle have to do the moving.
        if (!curve->IsProcedural())
            relate(Reference, curve);
        for (const QEBQZCartesianPointH &held : points_behind(curve))
            relate(Reference, held);
        // A curve without a bend gets no tangent line, since no single place of contact would
        // stand out; the handle then stays null, and only the circle is tested.
        const bool bends = std::abs(curvature_at(curve, bend_of(curve))) > 1e-6;
        const QEBQZLineBdH straight = bends ? line_against(curve) : QEBQZLineBdH();
        const QEBQZCircleBdH round = circle_against(curve);
        ASSERT_EQ(solve(), S_OK);
        expect_touches(curve, round);
        if (bends)
            expect_touches(curve, straight);
    }
}

TEST_F(solved_curves, an_edge_touches_a_wave_where_it_is_drawn) {
    const QEBQZSplineBdH wave = spline({{-10, 0}, {-5, 5}, {0, 0}, {5, -5}, {10, 0}});
    // Control points are counted from 1. All five are held, so the wave stays and each edge has to
    // come to it.
    for (int i = 1; i <= 5; ++i) {
        QEBQZCartesianPointH control;
        wave->GetControlPoint(i, control);
        relate(Reference, control);
    }
    const QEBQZMathPoint edges[][2] = {
        {{2.5, -3.7}, {5, -5.4}},  // crosses the crest, if it is made longer
        {{6, 5.1}, {16, 5.1}},     // past the trough; only its line touches the crest
        {{7.5, -9.7}, {-9, 11.1}}, // crosses the wave on both sides of the contact
    };
    bool wave_is_first = true;
    for (const auto &[begin, end] : edges) {
        const QEBQZCartesianPointH from = point_at(begin), to = point_at(end);
        const QEBQZLineBdH edge = side(from, to);
        // Takes turns in the order of the elements, so that the contact does not depend on which
        // of them is named first.
        wave_is_first ? relate(Tangency, wave, edge) : relate(Tangency, edge, wave);
        wave_is_first = !wave_is_first;
        ASSERT_EQ(solve(), S_OK);
        // The wave offers several contacts, so being tangent is not enough: both ends must stay
        // close to where they were drawn.
        EXPECT_TRUE(is_near(from->GetPoint(), begin, 0.2));
        EXPECT_TRUE(is_near(to->GetPoint(), end, 0.2));
    }
}

/// Its points need not be members, and the curve that an arc lies on may be one.
TEST_F(solved_curves, every_class_moves_as_one_with_its_set) {
    for (int kind = 0; kind < number_of_bounded_species; ++kind) {
        const QEBQZCurveBdH curve = draw(species(kind));
        SCOPED_TRACE(name_of(curve));
        const auto body = make<QEBQZSet>();
        // Drawn at the origin, so that the later position of the mark is also the shift of the
        // whole set.
        const QEBQZCartesianPointH mark = point(0, 0), place = point(0, 0);
        body->AddGeometry(mark);
        body->AddGeometry(curve);
        // A curve that carries the drawn one joins the set as well; points are left out on
        // purpose.
        for (const QEBQZGeometryH &parent : tied_parents(*curve.Get()))
            if (!is_kind(parent, QEBQZCartesianPoint_Type))
                body->AddGeometry(parent);
        ASSERT_EQ(solve(), S_OK);
        const std::vector<QEBQZMathPoint> drawn = outline(curve);
        QEBListValQEBQZGeometryH dragged;
        dragged.Append(mark);
        drag(dragged, 15, 10);
        expect_outline(curve, drawn, {15, 10});

        // First the set was dragged, now a constraint pulls it. The mark goes to (12, 14), so the
        // outline is expected at that shift from the first drawing and not from the place where
        // the drag ended.
        place->PutPoint({12, 14});
        relate(Reference, place);
        relate(Coincidence, mark, place);
        ASSERT_EQ(solve(), S_OK);
        expect_outline(curve, drawn, {12, 14});
    }
}

TEST_F(solved_curves, no_class_counts_as_solved_when_its_shape_is_erased) {
    for (int kind = 0; kind < number_of_bounded_species; ++kind) {
        const QEBQZCurveBdH curve = draw(species(kind));
        SCOPED_TRACE(name_of(curve));
        const QEBQZConstraintH limit = relate(RelimitBegin, curve, point(30, 20));
        if (limit.IsNull()) // It ends in points of its own.
            continue;
        ASSERT_EQ(solve(), S_OK);
        // Takes away the geometry that carries the shape while the bounded curve and its limit
        // remain.
        curve->GetSupport().Erase();
        // Both outcomes are accepted, a reported failure or a limit that is really met; success
        // with the point off the curve is not.
        EXPECT_TRUE(solve() == S_FALSE || miss_of(limit) < 1e-4);
        // Cleared away, so that a curve that can no longer be solved does not spoil the round of
        // the next class.
        curve.Erase();
    }
}

TEST_F(solved_curves, an_arc_gives_up_a_curve_when_the_host_erases_the_new_tie_to_it) {
    const QEBQZLineBdH bar = line({0, 0}, {10, 0});
    const auto part = make<QEBQZArcBd>();
    // Erases whatever the call below creates, here the tie between the arc and its curve, before
    // the arc can rely on it.
    const auto former = std::exchange(QEBQZModel::CreateCallback,
                                      [](QEBQZEditor *, const QEBQZElementH &created) { created.Erase(); });
    part->SetCurve(bar);
    QEBQZModel::CreateCallback = former;
    QEBListValQEBQZGeometryH parents;
    part->GetParents(0, parents);
    EXPECT_EQ(parents.Size(), 0);
    // With the former callback back in place the same call must work, so the first attempt has
    // left nothing behind that blocks it.
    EXPECT_EQ(part->SetCurve(bar), S_OK);
    part->GetParents(0, parents);
    EXPECT_EQ(parents.Size(), 1);
}

TEST_F(solved_curves, an_arc_still_ends_at_its_points_after_the_curve_below_its_own_has_slid) {
    const QEBQZLineBdH bar = line({0, 0}, {10, 0});
    const QEBQZCircleBdH ring = circle(0, 20, 5);
    // Each slide maps the curve onto itself, the line along its direction and the circle about its
    // centre, but shifts the parameters. An arc that kept its old parameters would begin at (3, 0)
    // instead of (2, 0).
    const std::tuple<QEBQZCurveBdH, QEBQZCartesianPointH, QEBQZCartesianPointH, QEBQZMathTransformation>
        cases[] = {{bar, point(2, 0), point(6, 0), QEBQZMathTransformation(QEBQZMathVector(1, 0))},
                   {ring, point(5, 20), point(0, 25), QEBQZMathTransformation(QEBQZMathPoint(0, 20), 1.0)}};
    for (auto [curve, start, end, slide] : cases) {
        const auto part = make<QEBQZArcBd>();
        ASSERT_EQ(part->Create(curve, start, end), S_OK);
        ASSERT_EQ(solve(), S_OK);
        // Done behind the back of the engine, so only the next solve can bring the ends of the arc
        // back to their points.
        curve->GetSupport()->ApplyTransfo(slide);
        EXPECT_EQ(solve(), S_OK);
        EXPECT_TRUE(is_near(part->GetBegin(), start->GetPoint()));
        EXPECT_TRUE(is_near(part->GetEnd(), end->GetPoint()));
    }
}

TEST_F(solved_curves, an_arc_is_touched_beyond_the_ends_of_its_curve_wherever_these_go) {
    const auto bowl = make<QEBQZParabolaBd>();
    bowl->Create({0, 0}, 1, -1, 1, {0, 1});
    const QEBQZCartesianPointH left = point(-2, 1), right = point(2, 1);
    limited(bowl, left, right);
    const auto part = make<QEBQZArcBd>();
    ASSERT_EQ(part->Create(bowl, left, right), S_OK);

    const QEBQZCircleBdH round = circle(3, 3, 0.5);
    // This parameter lies past the right end of the arc, so the contact is on the continuation of
    // the curve.
    double beyond = 3;
    const QEBQZConstraintH contact =
        QEBQZConstraintFactory::Create(model, part, round, {}, Tangency, nullptr, &beyond);
    const QEBQZConstraintH width = dimension(Distance, 4, left, right);
    // The limits first keep their distance, then close in and then move far out; the contact
    // belongs to the curve and must survive wherever they are.
    for (const double value : {4, 3, 6}) {
        change(width, value);
        ASSERT_EQ(solve(), S_OK) << value;
        EXPECT_LT(miss_of(contact), 1e-4) << value;
    }
}

// Without its ties the engine takes the curve for an independent one that is fixed, and sees no
// harm in moving a point behind it. The result has to be checked against the curve as computed
// from its points.
TEST_F(solved_curves, a_curve_without_its_ties_does_not_pass_for_touched_when_its_parents_have_moved) {
    const QEBQZCartesianPointH start = point(0, 0), end = point(40, 0);
    const QEBQZCurveBdH curve = conic(start, point(20, 30), end, 0.5);
    circle_against(curve);
    // With this end held, a width of 50 could only move the start, to (-10, 0); since the change
    // fails, the start must be back at (0, 0).
    relate(Reference, end);
    const QEBQZConstraintH width = dimension(Distance, 40, start, end);
    ASSERT_EQ(solve(), S_OK);
    for (const QEBQZElementH &tie : members_of(model, QEBQZDependence_Type))
        editor().Remove(tie);
    curve->SetProtection(PROTECTION_FIXED);
    EXPECT_EQ(change(width, 50), S_FALSE);
    EXPECT_TRUE(is_at(start, 0, 0));
}

TEST_F(solved_curves, every_class_is_dragged_with_what_lies_on_it) {
    for (int kind = 0; kind < number_of_bounded_species; ++kind) {
        const QEBQZCurveH curve = draw(species(kind));
        SCOPED_TRACE(name_of(curve));
        // The rider is not part of the dragged group and has to follow through its coincidence
        // alone.
        const QEBQZCartesianPointH rider = point_at(point_along(curve, 0.4));
        relate(Coincidence, rider, curve);
        ASSERT_EQ(solve(), S_OK);
        const std::vector<QEBQZMathPoint> before = outline(curve);
        drag({curve}, 0.6, -0.4);
        expect_outline(curve, before, {0.6, -0.4});
        EXPECT_LT(brute_distance(curve, rider->GetPoint()).distance, 1e-4);
    }
}

TEST_F(solved_curves, procedural_curves_follow_a_solve_and_a_drag_and_survive_a_failure) {
    for (const species kind : {species::offset, species::conic, species::connect, species::spline,
                               species::spline2, species::arc}) {
        const QEBQZCurveH curve = draw(kind);
        SCOPED_TRACE(name_of(curve));
        const QEBQZCircleBdH round = circle_against(curve);
        const QEBQZLineBdH straight =
            std::abs(curvature_at(curve, bend_of(curve))) > 1e-6 ? line_against(curve) : QEBQZLineBdH();
        // The offset (3, 4) makes the anchor exactly 5 away, so the dimension below agrees with
        // the drawing at first.
        const QEBQZCartesianPointH moved = points_behind(curve).front(),
                                   anchor = point_at(moved->GetPoint() + QEBQZMathVector(3, 4));
        relate(Reference, anchor);
        const QEBQZConstraintH reach = dimension(Distance, 5, anchor, moved);
        // Compares the curve as the solve has left it with the same curve computed again from its
        // points; a difference means that the engine and the geometry have drifted apart.
        const auto expect_in_step = [&] {
            EXPECT_TRUE(curve->IsSolved());
            const std::vector<QEBQZMathPoint> shown = outline(curve);
            // Has everything computed anew from the points.
            moved->PutPoint(moved->GetPoint() + QEBQZMathVector(1e-9, 0));
            // Parents come before the curve, which is computed from them. The nudge of 1e-9 is far
            // below the tolerance of the comparison.
            for (const QEBQZGeometryH &parent : tied_parents(*curve.Get()))
                parent->Compute();
            curve->Compute();
            expect_outline(curve, shown);
            expect_touches(curve, round);
            if (!straight.IsNull())
                expect_touches(curve, straight);
        };
        ASSERT_EQ(solve(), S_OK);
        expect_in_step();
        ASSERT_EQ(change(reach, 5.5), S_OK);
        EXPECT_NEAR(moved->GetPoint().DistanceTo(anchor->GetPoint()), 5.5, 1e-6);
        expect_in_step();

        // A driving distance would hold the point back during the drag; measured, it takes on the
        // new value, which it imposes from 948 onwards.
        reach->SetCstMode(Measured);
        const QEBQZMathPoint from = moved->GetPoint();
        drag({moved}, 0.5, 0.3);
        EXPECT_TRUE(is_near(moved->GetPoint(), from + QEBQZMathVector(0.5, 0.3), 1e-4));
        expect_in_step();

        // The point can be placed, and the curve with it; what hangs on the point cannot.
        reach->SetCstMode(Driving);
        const QEBQZCartesianPointH knee = point_at(anchor->GetPoint() + QEBQZMathVector(2, 0));
        // The legs allow the point at most 2 plus the length of the second leg from the anchor.
        // That is about 10 here, so the 30 asked for below is out of reach.
        const QEBQZConstraintH legs[] = {dimension(Distance, 2, anchor, knee), relate(Distance, knee, moved)};
        ASSERT_EQ(solve(), S_OK);
        const std::vector<QEBQZMathPoint> before = outline(curve);
        EXPECT_NE(change(reach, 30), S_OK);
        expect_outline(curve, before);
        EXPECT_TRUE(curve->IsSolved());
        // Removes the impossible linkage and the dimension, so that the next kind of curve starts
        // without them.
        for (const QEBQZConstraintH &leg : legs)
            leg.Erase();
        reach.Erase();
    }
}

// Nothing but the angle ties the two lines, so the solver could satisfy it with a turn about a far
// centre. The begins were drawn about 134 and 104 from the origin, so 200 leaves room for a modest
// move only.
TEST_F(solved_curves, loose_lines_stay_in_the_drawing_beside_the_offset_of_a_line) {
    const auto first = line({-120, -60}, {-105, -90}), second = line({100, -27}, {90, 3});
    offset(line({60, -7}, {27, -27}), 7);
    const auto angle = dimension(Angle, 0.3, first, second);
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(change(angle, 0.8), S_OK);
    for (const QEBQZLineBdH &loose : {first, second})
        EXPECT_LT(loose->GetBegin().Norm(), 200);
}

/// Arcs of a parabola and a hyperbola, whose curves reach thousands beyond the drawing.
class open_conics : public solved_curves {
protected:
    static constexpr std::array kinds{species::parabola, species::hyperbola};

    /// About 10 large, with its middle at `apex`.
    QEBQZConicBdH bow(species kind, const QEBQZMathPoint &apex, double angle) {
        const QEBQZMathDirection axis(std::cos(angle), std::sin(angle));
        if (kind == species::parabola) {
            const auto made = make<QEBQZParabolaBd>();
            made->Create(apex, 5, -1, 1, axis);
            return made;
        }
        const auto made = make<QEBQZHyperbolaBd>();
        // The centre lies behind the apex by the first radius of 5, which puts the vertex of the
        // hyperbola at the apex, as with the parabola.
        made->Create(apex - 5 * QEBQZMathVector(axis), 5, 4, -1, 1, axis);
        return made;
    }

    /// Its own size and that of the drawing are tens, the reach of the whole curve is thousands.
    static void expect_in_the_drawing(const QEBQZCurveBdH &arc, const QEBQZMathPoint &around) {
        EXPECT_TRUE(is_near(arc->GetBegin(), around, 100));
        EXPECT_TRUE(is_near(arc->GetEnd(), around, 100));
    }
};

TEST_F(open_conics, stay_in_the_drawing_when_they_turn) {
    for (const species kind : kinds) {
        // One has to turn back by 0.4 and the other on by about 0.87 to be upright. With curves
        // that reach so far, turning about a distant place would satisfy the constraint too and
        // carry the arc away.
        const QEBQZConicBdH level = bow(kind, {10, 10}, 0.4), upright = bow(kind, {30, 10}, 0.7);
        relate(Parallelism, level, horizontal());
        relate(Perpendicularity, upright, horizontal());
        ASSERT_EQ(solve(), S_OK);
        expect_in_the_drawing(level, {10, 10});
        expect_in_the_drawing(upright, {30, 10});
    }
}

TEST_F(open_conics, keep_their_ends_apart_when_they_turn_far) {
    for (const species kind : kinds)
        for (const double angle : {0.0, 0.4, 0.9}) {
            const QEBQZConicBdH arc = bow(kind, {10, 10}, angle);
            // The limit points are made exactly at the ends of the arc, so before the turn nothing
            // but the direction is wrong.
            const QEBQZCartesianPointH begin = point(arc->GetBegin().GetX(), arc->GetBegin().GetY()),
                                       end = point(arc->GetEnd().GetX(), arc->GetEnd().GetY());
            limited(arc, begin, end);
            const double width = begin->GetPoint().DistanceTo(end->GetPoint());
            relate(Parallelism, arc, vertical());
            // An angle of 0 asks for a quarter turn. The ends are bound only to the curve and
            // could slide along it, so their distance has to be compared as well.
            ASSERT_EQ(editor().Evaluate({}, 0, MinimumMove), S_OK);
            EXPECT_NEAR(arc->GetDirection().GetX(), 0, 1e-6);
            EXPECT_NEAR(begin->GetPoint().DistanceTo(end->GetPoint()), width, 1e-3);
        }
}

TEST_F(open_conics, keep_a_distance_in_the_drawing) {
    for (const species kind : kinds) {
        // Nowhere in the drawing do they run along the line.
        const QEBQZConicBdH beside_line = bow(kind, {0, 30}, 0.001), beside_spline = bow(kind, {0, 80}, 0.5);
        const QEBQZSplineBdH wave = spline({{-20, 100}, {0, 90}, {20, 100}, {40, 95}});
        // Along its axis the parabola is y^2 = 5 x with a slope of 5 / (2 y), which falls to 0.001
        // only at y = 2500. A distance taken where line and curve are parallel would drag the arc
        // there.
        dimension(Distance, 25, horizontal(), beside_line);
        dimension(Distance, 5, wave, beside_spline);
        ASSERT_EQ(solve(), S_OK);
        expect_in_the_drawing(beside_line, {0, 30});
        expect_in_the_drawing(beside_spline, {0, 80});
    }
}

TEST_F(open_conics, stay_upright_on_a_house_that_is_widened_and_turned) {
    for (const species kind : kinds)
        for (const double factor : {0.9, 1.1, 1.2}) {
            // The axis points down from the apex at (0, 30), so the two ends are the feet of the
            // roof.
            const QEBQZConicBdH roof = bow(kind, {0, 30}, -std::numbers::pi / 2);
            const QEBQZMathPoint begin = roof->GetBegin(), end = roof->GetEnd();
            const QEBQZCartesianPointH left = point(begin.GetX(), begin.GetY()),
                                       right = point(end.GetX(), end.GetY());
            const QEBQZCartesianPointH ridge = point(0, 30);
            relate(Coincidence, ridge, roof);
            limited(roof, left, right);
            dimension(Distance, begin.DistanceTo({0, 30}), left, ridge);
            relate(Reference, left);
            const QEBQZLineBdH eaves = side(left, right);
            // Taken from the drawn lines, as the eaves may run either way; the dimension then
            // starts with the value that is already there.
            const double level = horizontal()->GetDirection().AngleTo(eaves->GetDirection());
            const QEBQZConstraintH slope = dimension(Angle, level, horizontal(), eaves);
            const double width = begin.DistanceTo(end);
            const QEBQZConstraintH span = dimension(Distance, width, left, right);
            ASSERT_EQ(solve(), S_OK);
            const auto expect_upright_after = [&](const QEBQZConstraintH &changed, double value) {
                ASSERT_EQ(change(changed, value, 1), S_OK);
                // No constraint names the axis of the roof, so nothing but the choice of solution
                // keeps it at right angles to the eaves.
                EXPECT_NEAR(roof->GetDirection() * eaves->GetDirection(), 0, 1e-6);
            };
            expect_upright_after(span, factor * width);
            expect_upright_after(slope, level + 0.2);
            // Goes back to the first width while the house is still tilted; the last turn is again
            // counted from the level, so it adds 0.8 to the 0.2.
            expect_upright_after(span, width);
            expect_upright_after(slope, level + 1);
        }
}

TEST_F(open_conics, lean_to_run_smoothly_into_a_ceiling) {
    for (const species kind : kinds) {
        const QEBQZConicBdH wall = bow(kind, {40, 10}, std::numbers::pi);
        const QEBQZMathPoint upper = wall->GetBegin(), lower = wall->GetEnd();
        // The arc opens to the left, and the points below take its begin for the top; if the
        // parameters ran the other way the drawing would be upside down.
        ASSERT_GT(upper.GetY(), lower.GetY());
        const QEBQZCartesianPointH top = point(upper.GetX(), upper.GetY()),
                                   foot = point(lower.GetX(), lower.GetY()), corner = point(0, lower.GetY()),
                                   above = point(0, upper.GetY());
        limited(wall, top, foot);
        relate(Reference, corner);
        relate(Parallelism, side(corner, foot), horizontal());
        // The arc still slants where it meets the ceiling, so the two can become tangent only if
        // they turn towards each other.
        relate(Tangency, wall, side(top, above));
        dimension(Distance, upper.GetY() - lower.GetY(), corner, above);
        const QEBQZConstraintH width = dimension(Distance, lower.GetX(), corner, foot);
        ASSERT_EQ(solve(), S_OK);
        EXPECT_EQ(change(width, 1.1 * lower.GetX(), 1), S_OK);
    }
}

TEST_F(open_conics, are_met_far_beyond_the_ends_of_an_arc) {
    const QEBQZConicBdH arc = bow(species::parabola, {0, 0}, 0);
    relate(Reference, arc);
    // On the curve y^2 = 5 x a height of 30 belongs to x = 180, so the point is drawn 1 off, and
    // far beyond the ends of the arc.
    const QEBQZCartesianPointH on_curve = point(181, 30);
    relate(Coincidence, on_curve, arc);
    // Drawn with a slope of -0.1 and a height of -12 at x = 0, whose product is 1.2 and so nearly
    // right. A line of that slope would touch near (125, -25).
    const QEBQZLineBdH tangent = line({100, -22}, {150, -27});
    relate(Tangency, tangent, arc);
    ASSERT_EQ(solve(), S_OK);

    // On y^2 = 5 x, which a line y = slope x + height touches where slope * height = 5 / 4.
    const QEBQZMathPoint place = on_curve->GetPoint();
    EXPECT_TRUE(is_near(place, {180, 30}, 2));
    EXPECT_NEAR(place.GetY() * place.GetY(), 5 * place.GetX(), 1e-4);
    const QEBQZMathPoint begin = tangent->GetBegin(), end = tangent->GetEnd();
    const double slope = (end.GetY() - begin.GetY()) / (end.GetX() - begin.GetX());
    EXPECT_TRUE(is_near(begin, {100, -22}, 2));
    EXPECT_NEAR(slope * (begin.GetY() - slope * begin.GetX()), 1.25, 1e-5);
}

// The inner circle has a radius of 10 - 6 = 4. A radius of 5 would leave less than nothing for it,
// so the change has to fail and give back both the 10 and the 4.
TEST_F(solved_curves, an_offset_that_a_change_would_destroy_fails_the_change) {
    const QEBQZCircleBdH round = circle(0, 0, 10);
    const QEBQZConstraintH radius = dimension(Radius, 10, round);
    const QEBQZOffsetCurveBdH inner = offset(round, -6);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_NE(change(radius, 5), S_OK);
    EXPECT_NEAR(round->GetRadius(), 10, 1e-9);
    EXPECT_NEAR(point_along(inner, 0.3).DistanceTo(round->GetCenter()), 4, 1e-4);
    EXPECT_TRUE(inner->IsSolved());
}

TEST_F(solved_curves, rings_about_a_circle_keep_their_distances_while_it_grows_and_moves) {
    const QEBQZCartesianPointH centre = point(0, 0), rider = point(16, 1);
    const QEBQZCircleBdH round = circle(0, 0, 10);
    relate(Concentricity, centre, round);
    const QEBQZConstraintH radius = dimension(Radius, 10, round);
    // An offset of an offset: its radius is that of the circle plus 2 + 3, and it must follow
    // through the ring between them. The rider starts at about 16 from the centre and has to come
    // in to 15.
    const QEBQZOffsetCurveBdH ring = offset(round, 2), outer = offset(ring, 3);
    relate(Coincidence, rider, outer);
    const auto expect_rings = [&](double expected) {
        EXPECT_NEAR(round->GetRadius(), expected, 1e-9);
        EXPECT_NEAR(rider->GetPoint().DistanceTo(centre->GetPoint()), expected + 5, 1e-4);
        for (int i = 0; i <= 10; ++i) {
            EXPECT_NEAR(point_along(ring, i / 10.0).DistanceTo(centre->GetPoint()), expected + 2, 1e-6);
            EXPECT_NEAR(point_along(outer, i / 10.0).DistanceTo(centre->GetPoint()), expected + 5, 1e-6);
        }
    };
    ASSERT_EQ(solve(), S_OK);
    expect_rings(10);
    ASSERT_EQ(change(radius, 7), S_OK);
    expect_rings(7);
    // Only the centre is dragged; the circle, both rings and the rider must follow it without a
    // change of size.
    drag({centre}, 20, -8);
    EXPECT_TRUE(is_near(centre->GetPoint(), {20, -8}, 1e-6));
    expect_rings(7);
}

TEST_F(solved_curves, an_offset_that_would_run_into_its_source_fails_the_change) {
    const QEBQZCartesianPointH left = point(-4, 20), right = point(4, 20);
    const auto keyhole = make<QEBQZSplineBd>();
    // The curve runs from one side of the mouth round the bottom to the other side, so its inside
    // is to the left and the negative offset leads inwards.
    for (const QEBQZCartesianPointH &next : {left, point(-12, 0), point(0, -12), point(12, 0), right})
        keyhole->Append(next, {}, 0, nullptr);
    keyhole->Compute();
    const QEBQZConstraintH mouth = dimension(Distance, 8, left, right);
    const QEBQZOffsetCurveBdH inner = offset(keyhole, -3);
    ASSERT_TRUE(inner->IsSolved());
    ASSERT_EQ(change(mouth, 7), S_OK);
    // From a mouth of 7 the offset of 3 stays between the two sides; with 2 it would reach past
    // the opposite one. The failure must restore the 7 of the last good change and not the 8 of
    // the drawing.
    EXPECT_EQ(change(mouth, 2), S_FALSE);
    EXPECT_NEAR(left->GetPoint().DistanceTo(right->GetPoint()), 7, 1e-6);
    EXPECT_TRUE(inner->IsSolved());
}

/// Can be computed, but not from the places that the engine has.
class offset_without_trials : public QEBQZOffsetCurveBd {
public:
    using QEBQZOffsetCurveBd::QEBQZOffsetCurveBd;
    HRESULT Regenerate(dimension_system *engine, int mode) override {
        return fails ? E_FAIL : QEBQZOffsetCurveBd::Regenerate(engine, mode);
    }
    bool fails = false;
};

TEST_F(solved_curves, a_change_fails_when_a_point_was_placed_on_an_outdated_curve) {
    const QEBQZCircleBdH round = circle(0, 0, 10);
    const QEBQZConstraintH radius = dimension(Radius, 10, round);
    const auto rim = make<offset_without_trials>();
    rim->Create(round, 2, CORNER_TANGENT);
    const QEBQZCartesianPointH rider = point(8, 9);
    relate(Coincidence, rider, rim);
    ASSERT_EQ(solve(), S_OK);

    // From here on the engine finds the rider a place only on the old rim, at 12, while a circle
    // of 15 would have its rim at 17. The change must not count as done, and the rider must sit 2
    // outside whatever radius the circle is left with.
    rim->fails = true;
    EXPECT_NE(change(radius, 15), S_OK);
    EXPECT_NEAR(rider->GetPoint().DistanceTo(round->GetCenter()), round->GetRadius() + 2, 1e-3);
}

TEST_F(solved_curves, a_loose_line_turns_to_the_end_of_a_curve_that_gets_shorter) {
    const QEBQZCartesianPointH start = point(0, 0), end = point(90, 0);
    const auto middle = make<QEBQZSplineBd>();
    for (const QEBQZCartesianPointH &place : {start, point(50, 10), end})
        middle->Append(place, {}, 0, nullptr);
    middle->Compute();
    relate(Reference, start);
    relate(Coincidence, end, horizontal());
    const QEBQZConstraintH length = dimension(Distance, 90, start, end);
    const QEBQZOffsetCurveBdH face = offset(middle, 5);
    const QEBQZCartesianPointH corner = point_at(face->GetEnd());
    relate(RelimitEnd, face, corner);
    // Joins the end of the spline to the end of its offset. It has no direction or length of its
    // own, so it must turn and stretch as the two ends move.
    const QEBQZLineBdH closing = side(end, corner);
    ASSERT_EQ(solve(), S_OK);

    const auto expect_closed = [&] {
        expect_limits_on_their_points();
        EXPECT_LT(brute_distance(face, corner->GetPoint()).distance, 1e-4);
        // Nothing asks for the 5 directly; it follows from the offset as long as the corner is
        // still at its end, hence the looser tolerance.
        EXPECT_NEAR(corner->GetPoint().DistanceTo(end->GetPoint()), 5, 0.1);
    };
    for (const double value : {89, 80, 95}) {
        SCOPED_TRACE(value);
        ASSERT_EQ(change(length, value), S_OK);
        expect_closed();
    }
    // Frees the end for the drag; it was left at 95 by the last change, so the move of -10 takes
    // it to 85.
    length->SetCstMode(Measured);
    drag({end}, -10, 0);
    EXPECT_TRUE(is_near(end->GetPoint(), {85, 0}, 1e-4));
    expect_closed();
}

TEST_F(solved_curves, an_offset_follows_both_radii_of_an_ellipse) {
    const QEBQZEllipseBdH oval = ellipse({0, 0}, 10, 6);
    const QEBQZConstraintH major = dimension(MajorRadius, 10, oval), minor = dimension(MinorRadius, 6, oval);
    const QEBQZCartesianPointH rider = point(8, 6);
    relate(Coincidence, rider, offset(oval, 2));
    // The second change finds the ellipse at 12 by 6 and leaves it at 12 by 5. The distance is
    // measured from the rider to the ellipse itself, so an offset that missed a radius would show.
    for (const auto &[changed, value] : {std::pair(major, 12.0), std::pair(minor, 5.0)}) {
        ASSERT_EQ(change(changed, value), S_OK);
        EXPECT_NEAR(brute_distance(oval, rider->GetPoint()).distance, 2, 2e-4);
    }
}

} // namespace
} // namespace sketch_solver::testing_host
