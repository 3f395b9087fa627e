/*
 * Solves whole sketches whose geometries cannot be placed one after another, and drags linkages of
 * the same kind. Most of the tests build on add_six_points, change or add a dimension, call solve,
 * and then look at statuses and places, including cases that must fail without moving anything.
 * The dragging tests evaluate the drawing once and then pull a point, checking both that it comes
 * near its target and that the linkage keeps its orientation.
 */
#include "engine/base/current.h"
#include "engine/base/evaluation_switches.h"
#include "engine/base/transform.h"
#include "tests/support/measures.h"
#include "tests/support/sketch.h"

#include <gtest/gtest.h>

#include <array>

namespace sketch_solver::test {
namespace {

double gap(const geometry &first, const geometry &second) {
    return (first.position - second.position).length();
}

class cluster_solving : public testing::Test {
protected:
    // The absence of a breach is demanded even where the sketch has no solution; whether it was
    // solved is left to the calling test.
    void solve(solve_mode mode = GRX_STANDARD_SOLVE) {
        drawing.engine().evaluate(0, nullptr, mode);
        EXPECT_EQ(drawing.breach_after_solve(), "");
    }

    /// Three points tied to three others: rigid, and none of them can be placed from two distances.
    void add_six_points(double stretch, vector2 shift = {}) {
        for (std::size_t i = 0; i < points.size(); ++i)
            points[i] = &drawing.point(drawn[i] + shift);
        // Three even points times three odd ones give nine distances, just what six points need to
        // be rigid: 12 coordinates less 3 for place and turn. The order matters to the tests,
        // which take front() for the distance from 0 to 1 and back() for the one from 4 to 5.
        for (const int even : {0, 2, 4})
            for (const int odd : {1, 3, 5})
                drawing.distance(*points[even], *points[odd], stretch * gap(*points[even], *points[odd]));
    }

    // The direction is divided by the gap to reach unit length, so the two points must not
    // coincide.
    geometry &line_through(geometry &first, geometry &second) {
        geometry &line =
            drawing.line(first.position, (second.position - first.position) * (1.0 / gap(first, second)));
        drawing.add(GRX_COINCIDENT, {&first, &line});
        drawing.add(GRX_COINCIDENT, {&second, &line});
        return line;
    }

    const std::array<vector2, 6> drawn{{{0, 0}, {10, 1}, {12, 9}, {5, 13}, {-2, 8}, {5, 5}}};
    std::array<geometry *, 6> points{};
    sketch drawing;
};

TEST_F(cluster_solving, a_free_cluster_is_held_at_its_middle_and_does_not_turn) {
    add_six_points(1.01);
    solve();
    ASSERT_TRUE(drawing.is_solved());
    for (std::size_t i = 0; i < points.size(); ++i) {
        // The last drawn point, (5, 5), is the one nearest to the middle. It stays where it is and
        // the others move straight away from it by one percent, so any turn would show up here.
        EXPECT_LT((points[i]->position - (drawn[5] + 1.01 * (drawn[i] - drawn[5]))).length(), 1e-9);
        // All distances hold, yet the group as a whole is free to move, so its points are not
        // fully defined.
        EXPECT_EQ(drawing.status(*points[i]), G_UNDER_DEFINED);
    }
}

TEST_F(cluster_solving, many_clusters_hang_on_one_fixed_point) {
    geometry &hub = drawing.fix(drawing.point({-20, -20}));
    for (int i = 0; i < 20; ++i) {
        add_six_points(1.05, {15.0 * i, 3.0 * i});
        // The two distances to the hub leave each group one freedom, a turn about the hub. Their
        // values are also changed by 1.0, so each group must move as well as grow.
        drawing.distance(hub, *points[0], gap(hub, *points[0]) + 1.0);
        drawing.distance(hub, *points[3], gap(hub, *points[3]) + 1.0);
    }
    solve();
    EXPECT_TRUE(drawing.is_solved());
}

// Seen from this far, the probing perturbation happens to put the six points in a singular position.
TEST_F(cluster_solving, a_singular_place_met_by_chance_is_no_over_definition) {
    geometry &hub = drawing.fix(drawing.point({-20, -20}));
    add_six_points(1.01, {165, 360});
    for (const int tied : {0, 3})
        drawing.distance(*points[tied], hub, gap(*points[tied], hub));
    solve();
    EXPECT_TRUE(drawing.is_solved());
}

TEST_F(cluster_solving, a_loose_cluster_stays_near_the_drawing) {
    // The drawing already satisfies these distances, so everything that moves does so because of
    // the changes below.
    add_six_points(1.0);
    // Without its ninth distance the group can change its shape, and the solution is no longer
    // determined by the dimensions alone.
    drawing.erase(drawing.dimensions().back());
    dimension &changed = drawing.dimensions().front();
    drawing.set_value(changed, changed.value + 0.1);
    solve(GRX_RELAXATION_SOLVE);
    EXPECT_LT(violation(changed), 1e-9);
    for (std::size_t i = 0; i < points.size(); ++i)
        EXPECT_LT((points[i]->position - drawn[i]).length(), 0.15);
}

TEST_F(cluster_solving, a_surplus_distance_across_the_cluster_blames_all_of_it) {
    add_six_points(1.01);
    // Points 0 and 2 are both even and have no distance of their own. Their gap already follows
    // from the other nine together, so the tenth overdefines them all, although its value fits.
    drawing.distance(*points[0], *points[2], 1.01 * gap(*points[0], *points[2]));
    solve();
    for (const dimension &each : drawing.dimensions())
        EXPECT_EQ(drawing.status(each), D_OVER_DEFINED);
    EXPECT_LT(violation(drawing.dimensions().back()), 1e-6) << "it agrees with the others";
}

TEST_F(cluster_solving, a_repeated_distance_blames_only_the_twins) {
    add_six_points(1.01);
    // The first distance already ties these points at 1.01 times their gap, about 10.15, so 11.0
    // contradicts it.
    const dimension &twin = drawing.distance(*points[0], *points[1], 11.0);
    solve();
    for (const dimension &each : drawing.dimensions()) {
        const bool is_twin = &each == &twin || &each == &drawing.dimensions().front();
        EXPECT_EQ(drawing.status(each), is_twin ? D_OVER_DEFINED : D_NOT_SOLVED);
    }
    for (std::size_t i = 0; i < points.size(); ++i) {
        // Points 0 and 1 are the ends of the repeated distance; the others are left unsolved and
        // unchanged.
        EXPECT_EQ(drawing.status(*points[i]), i < 2 ? G_OVER_DEFINED : G_NOT_CHANGED);
        EXPECT_EQ(points[i]->position, drawn[i]);
    }
}

TEST_F(cluster_solving, impossible_values_are_not_consistent_and_move_nothing) {
    add_six_points(1.0);
    // Points 0 and 1 are also joined by way of 3 and 2, over lengths of about 14, 8 and 8. They
    // can never be more than some 30 apart, let alone 100.
    drawing.set_value(drawing.dimensions().front(), 100.0);
    solve();
    for (const dimension &each : drawing.dimensions())
        EXPECT_EQ(drawing.status(each), D_NOT_CONSISTENT_UNKNOWN);
    for (std::size_t i = 0; i < points.size(); ++i)
        EXPECT_EQ(points[i]->position, drawn[i]);
}

// The three altitudes of a triangle meet in one point, so one of the coincidences there says nothing new.
TEST_F(cluster_solving, a_logical_constraint_that_others_imply_is_no_over_definition) {
    const std::array corners{&drawing.point({0, 0}), &drawing.point({10, 0}), &drawing.point({4, 6})};
    // This is exactly where the altitudes of the drawn triangle meet.
    geometry &crossing = drawing.point({4, 4});
    for (int i = 0; i < 3; ++i) {
        geometry &from = *corners[i];
        geometry &to = *corners[(i + 1) % 3];
        // The sides grow by 0, 0.3 and 0.6, so the triangle changes its shape and the meeting
        // point has to move with it.
        drawing.distance(from, to, gap(from, to) + 0.3 * i);
        drawing.add(GRX_PERPENDICULAR,
                    {&line_through(from, to), &line_through(*corners[(i + 2) % 3], crossing)});
    }
    solve(GRX_RELAXATION_SOLVE);
    EXPECT_TRUE(drawing.is_solved());
}

TEST_F(cluster_solving, relations_hold_inside_a_cluster) {
    for (const solve_mode mode : {GRX_STANDARD_SOLVE, GRX_RELAXATION_SOLVE}) {
        for (const dimension_type_code relation : {GRX_SYMMETRIC, GRX_MIDPOINT, GRX_EQUAL_DISTANCE}) {
            SCOPED_TRACE(testing::Message() << "mode " << mode << ", relation " << relation);
            add_six_points(1.02);
            // The relation takes the place of one of the nine distances.
            drawing.erase(drawing.dimensions().back());
            if (relation == GRX_SYMMETRIC) {
                // The axis brings two unknowns of its own. Symmetry sets two conditions and the
                // coincidence with point 5 a third, so one condition is left over to replace the
                // erased distance.
                geometry &axis = drawing.line({5, 0}, {0, 1});
                drawing.add(relation, {points[2], points[4], &axis});
                drawing.add(GRX_COINCIDENT, {points[5], &axis});
            } else if (relation == GRX_MIDPOINT) {
                drawing.add(relation, {points[2], points[4], points[5]});
            } else {
                drawing.add(relation, {points[4], points[5], points[2], points[5]});
            }
            solve(mode);
            // The drawing is not emptied between passes, so this also checks the groups of earlier
            // passes again. Erased dimensions stay in the list and have to be passed over.
            for (const dimension &each : drawing.dimensions())
                EXPECT_TRUE(each.erased || drawing.status(each) == D_SOLVED);
        }
    }
}

TEST_F(cluster_solving, parallels_and_equal_radii_share_their_unknowns) {
    geometry &floor = drawing.fix(drawing.line({0, 0}, {1, 0}));
    // The ceiling points to the left and is tilted by almost six degrees, so it must turn to
    // become parallel, and the wall turns with it.
    geometry &ceiling = drawing.line({0, 8}, {-0.995, 0.0998749});
    geometry &wall = drawing.line({0, 0}, {0.0998749, 0.995});
    geometry &low = drawing.circle({2.2, 2.1}, 2.0);
    geometry &high = drawing.circle({5, 5.5}, 2.4);
    drawing.add(GRX_PARALLEL, {&floor, &ceiling});
    drawing.add(GRX_PERPENDICULAR, {&wall, &ceiling});
    drawing.add(GRX_EQUAL_RADIUS, {&low, &high});
    drawing.add(GRX_TANGENT, {&low, &high});
    drawing.add(GRX_TANGENT, {&low, &floor});
    drawing.add(GRX_TANGENT, {&low, &wall});
    drawing.add(GRX_TANGENT, {&high, &ceiling});
    drawing.distance(floor, ceiling, 8.5);
    drawing.distance(high, wall, 3.0);
    solve(GRX_RELAXATION_SOLVE);
    EXPECT_TRUE(drawing.is_solved());
    // Parallel lines may point in opposite ways. The ceiling has to keep its leftward sense
    // instead of flipping to that of the floor, and the wall must still point up.
    EXPECT_LT(ceiling.direction.x, 0.0);
    EXPECT_GT(wall.direction.y, 0.0);
}

/// A four-bar linkage that is pulled by a point of its coupler, which no construction can follow.
class cluster_dragging : public testing::Test {
protected:
    cluster_dragging() {
        // The triangle of b, c and `pulled` is the rigid coupler. Three free points have six
        // coordinates, and the five distances leave the linkage one freedom for the drag.
        for (const auto &[first, second] :
             {std::pair(&a, &b), {&b, &c}, {&c, &d}, {&b, &pulled}, {&c, &pulled}})
            drawing.distance(*first, *second, gap(*first, *second));
        drawing.engine().evaluate();
    }

    // The sign of the cross product tells on which side of the line from b to c the pulled point
    // lies. It is drawn with 8 * 4 - 1 * 4 = 28, and a negative value would mean a mirrored
    // coupler.
    void pull_by(vector2 shift) {
        drawing.drag(pulled, motion(shift), GRX_DT_TRANSLATION);
        EXPECT_EQ(drawing.last_drag_result(), GRX_DRAG_SUCCEEDED);
        EXPECT_EQ(drawing.breach_after_solve(), "");
        // The coupler is rigid: no motion leads to its mirror image.
        EXPECT_GT(cross(c.position - b.position, pulled.position - b.position), 0.0);
    }

    // Declared before the geometries, whose initialisers call it; members are initialised in the
    // order of their declaration.
    sketch drawing;
    geometry &a = drawing.fix(drawing.point({0, 0}));
    geometry &b = drawing.point({1, 4});
    geometry &c = drawing.point({9, 5});
    geometry &d = drawing.fix(drawing.point({10, 0}));
    geometry &pulled = drawing.point({5, 8});
};

TEST_F(cluster_dragging, the_point_comes_as_near_to_its_target_as_the_linkage_allows) {
    pull_by({1, 0});
    // The target is (6, 8), which the linkage cannot reach, so the nearest place on the path of
    // the point is expected.
    EXPECT_LT((pulled.position - vector2{5.885391, 7.780122}).length(), 2e-6);
    EXPECT_LT((b.position - vector2{2.206191, 3.483205}).length(), 2e-6);
    pull_by({20, 0});
    EXPECT_LT((pulled.position - vector2{6.474996, 7.003286}).length(), 2e-6);
}

TEST_F(cluster_dragging, wild_jumps_of_the_target_never_mirror_the_coupler) {
    for (int i = 0; i < 60; ++i) {
        SCOPED_TRACE(i);
        // Every third target lies 300 away, far out of reach, since the point can never be 10 from
        // the fixed a. The others lie between 2 and 12 away, and the direction jumps by 2.4
        // radians each time.
        const double reach = i % 3 == 0 ? 300.0 : 2.0 + i % 11;
        pull_by({reach * std::cos(2.4 * i), reach * std::sin(2.4 * i)});
    }
}

// Concentric geometries share their unknowns, so nothing is left to solve but the pull.
TEST(cluster_dragging_without_equations, the_point_goes_to_its_target) {
    const scoped_value only_clusters(switches.level_bypass, true);
    sketch drawing;
    geometry &centre = drawing.point({1, 2});
    geometry &circle = drawing.circle({1, 2}, 3);
    drawing.add(GRX_CONCENTRIC, {&centre, &circle});
    drawing.engine().evaluate();

    drawing.drag(centre, motion({40, -5}), GRX_DT_TRANSLATION);
    EXPECT_EQ(drawing.last_drag_result(), GRX_DRAG_SUCCEEDED);
    // The start (1, 2) plus the shift (40, -5) gives (41, -3), and the circle has to follow its
    // centre there.
    EXPECT_LT((centre.position - vector2{41, -3}).length(), 1e-6);
    EXPECT_LT((circle.position - vector2{41, -3}).length(), 1e-6);
}

// The crank can turn all the way round, so the rocker never has to pass to the other side of the coupler,
// although the two nearly fold once in every turn.
TEST(cluster_dragging_a_crank_rocker, full_turns_in_long_steps_stay_on_their_branch) {
    sketch drawing;
    geometry &a = drawing.fix(drawing.point({0, 0}));
    // The crank from a to b is 3 long and the fixed points are 10 apart. Their sum, 13, is just
    // below the coupler and rocker together, 7.34 + 6.00. That lets the crank go all the way round
    // and explains the near fold when b is farthest from d.
    geometry &b = drawing.point({0, 3});
    geometry &c = drawing.point({7, 5.2});
    geometry &d = drawing.fix(drawing.point({10, 0}));
    geometry &pulled = drawing.point({0.5, 4});
    for (const auto &[first, second] : {std::pair(&a, &b), {&b, &c}, {&c, &d}, {&b, &pulled}, {&c, &pulled}})
        drawing.distance(*first, *second, gap(*first, *second));
    drawing.engine().evaluate();

    const vector2 start = pulled.position;
    for (int step = 1; step <= 10; ++step) {
        // Each step adds 72 degrees, so ten steps make two full turns. The shift is worked out
        // from the starting place, not from the previous step, and vanishes at steps 5 and 10.
        const transform turn = transform().set_rotation_angle(0.4 * std::numbers::pi * step);
        drawing.drag(pulled, motion(turn.displacement_of(start)), GRX_DT_TRANSLATION);
        EXPECT_EQ(drawing.last_drag_result(), GRX_DRAG_SUCCEEDED);
        EXPECT_GT(cross(d.position - b.position, c.position - b.position), 0.0) << "step " << step;
    }
    // After two whole turns the rocker must be back where it was drawn, which it would not be on
    // the other branch.
    EXPECT_LT((c.position - vector2{7, 5.2}).length(), 1e-6);
}

} // namespace
} // namespace sketch_solver::test
