// Parts as a designer draws them: built roughly, solved, changed and dragged.

#include "tests/solver/host_sketch.h"

namespace sketch_solver::testing_host {
namespace {

using drawing = host_sketch;

// The sweep is the difference between the two parameter extents. It is an angle in radians: the
// callers expect QEBPI for a half circle and QEBPIBY2 for a quarter.
double sweep_of(const QEBQZCircleBdH &arc) {
    double low = 0, high = 0;
    arc->GetParamExtents(&low, &high);
    return high - low;
}

// The points are drawn up to two units off, so a solve has real work to do: p2 goes from (58, 1)
// to (60, 0). With p1 fixed, the bottom level and both radii 10, the top must come out level at
// height 20.
TEST_F(drawing, slot) {
    const auto p1 = point(0, 0), p2 = point(58, 1), p3 = point(57, 19), p4 = point(1, 21);
    const auto bottom = side(p1, p2);
    const auto right = arc({58, 10}, p2, p3);
    const auto top = side(p3, p4);
    const auto left = arc({1, 10}, p4, p1);
    for (const auto &straight : {bottom, top})
        for (const auto &round : {right, left})
            relate(Tangency, straight, round);
    const auto right_radius = dimension(Radius, 10, right);
    dimension(Radius, 10, left);
    const auto length = dimension(Length, 60, bottom);
    relate(Parallelism, bottom, horizontal());
    relate(Reference, p1);

    ASSERT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_at(p2, 60, 0));
    EXPECT_TRUE(is_at(p3, 60, 20));
    EXPECT_TRUE(is_at(p4, 0, 20));
    EXPECT_NEAR(sweep_of(right), QEBPI, 1e-6);
    expect_all_well_defined();
    expect_limits_on_their_points();

    // Unequal radii tilt the top. The centres (0, 10) and (80, 12) lie on a line that rises by
    // 0.025 radians, and the top tangent rises by twice that, so p3 sits at 80 - 12 * 0.04997 =
    // 79.4004 instead of right above its centre.
    ASSERT_EQ(change(length, 80), S_OK);
    ASSERT_EQ(change(right_radius, 12, 1), S_OK);
    EXPECT_TRUE(is_near(right->GetCenter(), {80, 12}));
    EXPECT_TRUE(is_at(p3, 79.400375, 23.985009));
    EXPECT_TRUE(is_at(p4, -0.499688, 19.987508));
    expect_limits_on_their_points();

    // As a measured dimension the length stops holding p2 and just reports. The shifts count from
    // the start of the group, not from the last step, so the readings are 85, 90 and 50.
    length->SetCstMode(Measured);
    ASSERT_EQ(editor().SetGroup({p2}, 0), S_OK);
    for (const double way : {5.0, 10.0, -30.0}) {
        ASSERT_EQ(drag_by(way, 0), S_OK);
        EXPECT_NEAR(length->GetValue(), 80 + way, 1e-5);
        expect_limits_on_their_points();
    }
    editor().ResetGroup();

    // Erasing a point takes along the curves that end on it and the dimension on such a curve. The
    // top and the left arc do not use p2 and must survive, and what is left must still solve.
    p2.Erase();
    EXPECT_TRUE(bottom.Erased() && right.Erased() && length.Erased());
    EXPECT_FALSE(top.Erased() || left.Erased() || p1.Erased() || p3.Erased());
    EXPECT_EQ(solve(), S_OK);
}

TEST_F(drawing, slot_keeps_its_shape_through_big_changes_and_a_long_drag) {
    const auto p1 = point(0, 0), p2 = point(58, 1), p3 = point(57, 19), p4 = point(1, 21);
    const auto [bottom, top, right, left] = slot_between(p1, p2, p3, p4);
    // The direction of the bottom is left free here, so the checks below compare lengths and
    // tangents instead of coordinates.
    relate(Parallelism, bottom, top);
    relate(Reference, p1);
    const auto radius = dimension(Radius, 10, right), length = dimension(Length, 60, bottom);
    const auto expect_slot = [&](double expected_length, double expected_radius) {
        expect_limits_on_their_points();
        EXPECT_NEAR(top->GetBegin().DistanceTo(top->GetEnd()), expected_length, 1e-4);
        EXPECT_NEAR(p1->GetPoint().DistanceTo(p4->GetPoint()), 2 * expected_radius, 1e-4);
        // Both arcs bulge outwards.
        EXPECT_GT(bottom->EvalTangentEnd() * right->EvalTangentBegin(), 0.999);
        EXPECT_GT(top->EvalTangentEnd() * left->EvalTangentBegin(), 0.999);
    };

    ASSERT_EQ(solve(), S_OK);
    int again = 0;
    // The sizes jump between very long and thin (5000 by 0.5) and very short and round (2 by 400).
    // The last pair restores 60 by 10, which the drag below expects, and the flag handed to both
    // changes alternates from turn to turn.
    for (const auto &[new_length, new_radius] :
         {std::pair{5000.0, 0.5}, {2.0, 400.0}, {0.1, 0.1}, {60.0, 10.0}}) {
        SCOPED_TRACE(new_length);
        ASSERT_EQ(change(length, new_length, again), S_OK);
        ASSERT_EQ(change(radius, new_radius, again), S_OK);
        expect_slot(new_length, new_radius);
        again = !again;
    }

    // Twice around the fixed corner.
    const QEBQZMathPoint start = p2->GetPoint();
    ASSERT_EQ(editor().SetGroup({p2}, 0), S_OK);
    // One turn takes 100 steps, so 200 steps go round twice. Each target is the start point turned
    // about the origin, and the shift is taken from that start. The loop stops at the first
    // failure to avoid hundreds of repeated messages.
    for (int step = 1; step <= 200 && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        QEBQZMathPoint target = start;
        QEBQZMathTransformation(QEBQZMathO, step * QEB2PI / 100).ApplyTransfo(target);
        ASSERT_EQ(drag_by((target - start).GetX(), (target - start).GetY()), S_OK);
        EXPECT_TRUE(is_near(p2->GetPoint(), target, 1e-4));
        expect_slot(60, 10);
    }
}

TEST_F(drawing, plate_with_mirrored_holes) {
    const auto low_left = point(-48, 1), low_right = point(52, -1);
    const auto high_right = point(49, 41), high_left = point(-51, 38);
    side(low_left, low_right);
    const auto right = side(low_right, high_right);
    const auto top = side(high_right, high_left);
    side(high_left, low_left);
    relate(Symmetry, low_left, low_right, vertical());
    relate(Symmetry, high_left, high_right, vertical());
    relate(Coincidence, low_right, horizontal());
    const auto half_width = dimension(Distance, 50, right, vertical());
    dimension(Length, 40, right);

    const auto hole = circle(33, 22, 4), mirrored = circle(-30, 19, 6);
    const auto centre = point(33, 22);
    relate(Concentricity, hole, centre);
    // Only the left-hand hole's partner carries a radius. The mirrored circle is drawn with radius
    // 6 at (-30, 19) and must take both size and place from the symmetry: the hole lands at (50 -
    // 15, 40 - 20), its image at (-35, 20).
    relate(Symmetry, hole, mirrored, vertical());
    const auto radius = dimension(Radius, 5, hole);
    dimension(Distance, 15, centre, right);
    const auto from_top = dimension(Distance, 20, centre, top);

    ASSERT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_near(mirrored->GetCenter(), {-35, 20}));
    EXPECT_NEAR(mirrored->GetRadius(), 5, 1e-9);
    expect_all_well_defined();

    ASSERT_EQ(change(half_width, 70), S_OK);
    ASSERT_EQ(change(radius, 8, 1), S_OK);
    EXPECT_TRUE(is_at(high_left, -70, 40));
    EXPECT_TRUE(is_near(mirrored->GetCenter(), {-55, 20}));
    EXPECT_NEAR(mirrored->GetRadius(), 8, 1e-9);
    expect_limits_on_their_points();

    // Without the distance to the top the centre can move up and down, while the 15 to the right
    // side still holds it at x = 55.
    from_top.Erase();
    ASSERT_EQ(editor().SetGroup({centre}, 0), S_OK);
    for (const double way : {3.0, 9.0}) {
        ASSERT_EQ(drag_by(0, way), S_OK);
        EXPECT_TRUE(is_near(mirrored->GetCenter(), {-55, 20 + way}));
    }
}

/// Drawn a little askew, the sides of a bar cross each other where they are prolonged to near the origin.
TEST_F(drawing, far_from_the_origin_a_width_keeps_its_side) {
    for (const bool is_ray : {false, true}) {
        // The top rises 0.2 over 20 units. Prolonged back to x = 0 it lies at 2980, below the
        // bottom's 3000, so a side judged there would be the wrong one and the line would land at
        // 2990.
        const auto bottom = line({3000, 3000}, {3020, 3000}), top = line({3020, 3010.2}, {3000, 3010});
        if (is_ray)
            top->SuppressEnd();
        relate(Reference, bottom);
        relate(Parallelism, bottom, top);
        dimension(Distance, 10, bottom, top);

        ASSERT_EQ(solve(), S_OK);
        EXPECT_NEAR(top->GetBegin().GetY(), 3010, 0.3) << is_ray;
    }
}

TEST_F(drawing, rectangle_with_rounded_corners) {
    const QEBQZCartesianPointH p[8] = {point(9, 1),   point(91, -1), point(101, 9), point(99, 51),
                                       point(89, 61), point(11, 59), point(1, 49),  point(-1, 11)};
    const QEBQZMathPoint centres[4] = {{90, 10}, {90, 50}, {10, 50}, {10, 10}};
    QEBQZLineBdH sides[4];
    QEBQZCircleBdH corners[4];
    QEBQZConstraintH radii[4];
    // Side i runs from p[2i] to p[2i + 1], and corner i goes on to the next side's first point.
    // For i = 3 the index 8 % 8 = 0 closes the outline.
    for (int i = 0; i < 4; ++i) {
        sides[i] = side(p[2 * i], p[2 * i + 1]);
        corners[i] = arc(centres[i], p[2 * i + 1], p[(2 * i + 2) % 8]);
    }
    for (int i = 0; i < 4; ++i) {
        relate(Tangency, sides[i], corners[i]);
        relate(Tangency, corners[i], sides[(i + 1) % 4]);
        radii[i] = dimension(Radius, 10, corners[i]);
    }
    relate(Coincidence, sides[0], horizontal());
    relate(Coincidence, sides[3], vertical());
    const auto width = dimension(Distance, 100, sides[3], sides[1]);
    const auto height = dimension(Distance, 60, sides[0], sides[2]);
    const auto expect_smooth_outline = [&] {
        expect_limits_on_their_points();
        for (const QEBQZCircleBdH &corner : corners)
            EXPECT_NEAR(sweep_of(corner), QEBPIBY2, 1e-5);
    };

    ASSERT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_at(p[3], 100, 50));
    expect_all_well_defined();
    expect_smooth_outline();

    ASSERT_EQ(change(width, 150), S_OK);
    // Corner 1 joins the right side and the top. With radius 25 its centre is (150 - 25, 60 - 25),
    // so p[3] lies at (150, 35) and p[4] at (125, 60).
    ASSERT_EQ(change(radii[1], 25), S_OK);
    EXPECT_TRUE(is_at(p[3], 150, 35));
    EXPECT_TRUE(is_at(p[4], 125, 60));
    expect_smooth_outline();

    height.Erase();
    // The erased height had also kept the top level; the parallelism takes over that part, so the
    // drag changes the height alone.
    relate(Parallelism, sides[0], sides[2]);
    ASSERT_EQ(editor().SetGroup({sides[2]}, 1), S_OK);
    for (const double way : {4.0, 12.0, 30.0}) {
        ASSERT_EQ(drag_by(0, way), S_OK);
        EXPECT_TRUE(is_at(p[4], 125, 60 + way));
        expect_smooth_outline();
    }
}

} // namespace
} // namespace sketch_solver::testing_host
