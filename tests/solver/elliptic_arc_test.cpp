/*
 * Checks how a constraint solver handles elliptic arcs, drawing through the helpers of
 * host_sketch. The fixture ties a roughly drawn quarter ellipse to two walls and leaves its major
 * radius free; one test then dimensions that radius and edits both values, the other drags an end
 * and lets the radius follow. The last test joins a circular arc to an elliptic one and tests the
 * tangency from the solved centres. Constraints are made first, then solve() runs, and edits or
 * drags start from that solution.
 */
#include "model/QEBQZEllipseBd.h"
#include "tests/solver/host_sketch.h"

namespace sketch_solver::testing_host {
namespace {

/// A quarter of an ellipse that rounds the corner between two sides on the axes, drawn roughly.
class elliptic_arc : public host_sketch {
protected:
    elliptic_arc() {
        rounding.Create(model);
        // Centre, direction and end points all start slightly off the solution, so the checks hold
        // only once solve() has moved them.
        rounding->Create({20.5, 9.6}, 20, 10, QEBQZMathDirection(1, 0.02));
        limited(rounding, on_wall, on_floor);
        const auto wall = side(point(0, 40), on_wall), floor = side(on_floor, point(50, 0));
        relate(Coincidence, wall, vertical());
        relate(Coincidence, floor, horizontal());
        relate(Tangency, rounding, wall);
        relate(Tangency, rounding, floor);
        relate(Concentricity, rounding, centre);
        relate(Parallelism, rounding, floor);
        depth = dimension(MinorRadius, 10, rounding);
    }

    void expect_radii(double major, double minor) {
        EXPECT_NEAR(rounding->GetMajorRadius(), major, 1e-6);
        EXPECT_NEAR(rounding->GetMinorRadius(), minor, 1e-6);
        // Tangency to both axes puts the centre one major radius from the wall and one minor
        // radius above the floor: radii 32 and 4 give centre (32, 4) and ends (0, 4) and (32, 0).
        EXPECT_TRUE(is_at(centre, major, minor));
        EXPECT_TRUE(is_at(on_wall, 0, minor));
        EXPECT_TRUE(is_at(on_floor, major, 0));
        expect_limits_on_their_points();
    }

    QEBQZEllipseBdH rounding;
    QEBQZCartesianPointH on_wall = point(0.4, 9.3), on_floor = point(20.8, -0.3), centre = point(20.5, 9.6);
    QEBQZConstraintH depth;
};

TEST_F(elliptic_arc, is_solved_and_follows_its_radii) {
    const auto width = dimension(MajorRadius, 20, rounding);
    ASSERT_EQ(solve(), S_OK);
    expect_radii(20, 10);
    EXPECT_EQ(rounding->GetDiagnostic(), WellDefined);

    ASSERT_EQ(change(width, 32), S_OK);
    expect_radii(32, 10);
    ASSERT_EQ(change(depth, 4), S_OK);
    expect_radii(32, 4);
}

TEST_F(elliptic_arc, stretches_when_its_end_is_dragged) {
    ASSERT_EQ(solve(), S_OK);
    // Nothing dimensions the major radius here, so the solved value is the base for the drags.
    const double width = rounding->GetMajorRadius();
    expect_radii(width, 10);

    ASSERT_EQ(editor().SetGroup({on_floor}, 0), S_OK);
    for (const double pull : {1.0, 3.0, 8.0, -4.0}) {
        // Pulls count from the start of the drag and do not add up: after 1 and 3 the width has
        // grown by 3, not 4.
        ASSERT_EQ(drag_by(pull, 0), S_OK);
        expect_radii(width + pull, 10);
    }
}

using smooth_joint = host_sketch;

TEST_F(smooth_joint, is_made_where_a_round_and_an_elliptic_arc_meet) {
    const auto begin = point(-34, 9), joint = point(0, 0), end = point(37, 16);
    relate(Reference, joint);
    const QEBQZCircleBdH round = arc({-12.7, 27.2}, begin, joint);
    dimension(Radius, 30, round);
    QEBQZEllipseBdH oval;
    oval.Create(model);
    oval->Create({0, 25}, 40, 25, QEBQZMathDirection(1, 0));
    limited(oval, joint, end);
    relate(Parallelism, oval, horizontal());
    dimension(MajorRadius, 40, oval);
    dimension(MinorRadius, 25, oval);

    relate(Tangency, round, oval);
    ASSERT_EQ(solve(), S_OK);
    expect_limits_on_their_points();
    // The centre of the round arc lies on the normal of the oval.
    const QEBQZMathPoint foot = oval->GetCenter(), centre = round->GetCenter();
    // With the joint at the origin and the oval's axes level, the normal there runs along (foot.x
    // / 40², foot.y / 25²). The centre of the round arc is parallel to it when their cross product
    // is zero.
    EXPECT_NEAR(centre.GetX() * foot.GetY() / (25 * 25), centre.GetY() * foot.GetX() / (40 * 40), 1e-6);
}

} // namespace
} // namespace sketch_solver::testing_host
