/*
 * Drags profiles that leave much freedom and checks that the solver picks the figure closest to
 * the one drawn. The first two tests take a corner out and back again in equal steps and compare
 * every geometry with a copy made before the drag. The third moves a whole side of a triangle and
 * watches a rounding that has no given radius. Motions are totals since the start of the drag, so
 * a factor that falls back to zero asks for the original place.
 */
#include "tests/support/measures.h"
#include "tests/support/sketch.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace sketch_solver::test {
namespace {

/// A rectangle with round corners, drawn exactly on a grid, its sides level and upright, without a dimension.
/// The ends of its sides, in their order around it.
std::vector<geometry *> draw_rounded_rectangle(sketch &s) {
    // Places 2 * i and 2 * i + 1 are the two ends of side i, and the pair after it starts the next
    // side. Centre i belongs to the rounding between side i and side i + 1.
    constexpr std::array<vector2, 8> places{
        {{10, 0}, {90, 0}, {100, 10}, {100, 50}, {90, 60}, {10, 60}, {0, 50}, {0, 10}}};
    constexpr std::array<vector2, 4> centres{{{90, 10}, {90, 50}, {10, 50}, {10, 10}}};
    geometry &level = s.fix(s.line({0, 0}, {1, 0})), &upright = s.fix(s.line({0, 0}, {0, 1}));
    std::vector<geometry *> ends, sides;
    for (const vector2 place : places)
        ends.push_back(&s.point(place));
    for (int i = 0; i < 4; ++i) {
        geometry &side = s.line(places[2 * i], places[2 * i + 1] - places[2 * i]);
        s.add(GRX_COINCIDENT, {ends[2 * i], &side});
        s.add(GRX_COINCIDENT, {ends[2 * i + 1], &side});
        // Sides 0 and 2 run along x, sides 1 and 3 along y. Only the directions are held; lengths
        // and radii stay free.
        s.add(GRX_PARALLEL, {&side, i % 2 == 0 ? &level : &upright});
        sides.push_back(&side);
    }
    for (int i = 0; i < 4; ++i) {
        geometry &corner = s.circle(centres[i], 10);
        s.add(GRX_COINCIDENT, {ends[2 * i + 1], &corner});
        // The remainder closes the ring: the last rounding, i = 3, joins end 7 to end 8 % 8 = 0,
        // and likewise side 3 to side 0.
        s.add(GRX_COINCIDENT, {ends[(2 * i + 2) % 8], &corner});
        s.add(GRX_TANGENT, {sides[i], &corner});
        s.add(GRX_TANGENT, {&corner, sides[(i + 1) % 4]});
    }
    return ends;
}

/// As the mouse goes, by whole pixels: out and back.
TEST(drag_before_there_are_dimensions, keeps_roundings_and_comes_back) {
    // Steps out, followed by as many back. The limit on the way of a point is a multiple of the
    // mouse's own step: for the pixel (1, 2) that is 4 * 2.24, about 8.9.
    constexpr int steps = 15;
    constexpr double most_per_pixel = 4.0;
    for (const solve_mode mode : {GRX_STANDARD_SOLVE, GRX_MINIMUM_MOVE_SOLVE})
        for (const vector2 pixel :
             {vector2{-2, -1}, vector2{1, 2}, vector2{2, 0}, vector2{0, -1}, vector2{-5, -3}})
            for (const int dragged : {1, 4, 6}) {
                SCOPED_TRACE(testing::Message() << "end " << dragged << " by " << pixel.x << ' ' << pixel.y);
                sketch drawing;
                const std::vector<geometry *> ends = draw_rounded_rectangle(drawing);
                drawing.engine().evaluate();
                // A copy of all figures in the order of the geometries. The drag changes the
                // geometries in place, so without it there would be nothing left to compare with.
                const std::vector<figure> start(drawing.geometries().begin(), drawing.geometries().end());
                std::vector<figure> last = start;
                for (int step = 1; step <= 2 * steps; ++step) {
                    // The factor rises to 15 at step 15 and falls again: 14 at step 16, 0 at step
                    // 30.
                    const vector2 way = std::min(step, 2 * steps - step) * pixel;
                    drawing.drag(*ends[dragged], motion(way), GRX_DT_TRANSLATION, mode);
                    ASSERT_EQ(drawing.breach_after_solve(), "");
                    std::size_t i = 0;
                    for (const geometry &now : drawing.geometries()) {
                        if (now.kind == GRX_CIRCLE) {
                            // The roundings are drawn with radius 10 and nothing holds them to it,
                            // so a solver could satisfy every constraint by letting one shrink or
                            // grow.
                            ASSERT_GT(now.radius, 9.0);
                            ASSERT_LT(now.radius, 11.0);
                        }
                        if (now.kind == GRX_POINT) {
                            ASSERT_LT((now.position - last[i].position).length(),
                                      most_per_pixel * pixel.length());
                        }
                        // Overwritten only after the checks, so that they compare with the step
                        // before. The index moves on for each kind of geometry, including those
                        // without a check.
                        last[i++] = now;
                    }
                }
                for (std::size_t i = 0; i < start.size(); ++i)
                    EXPECT_LT(difference(last[i], start[i]), 1e-4);
            }
}

/// A washer seen from the side. Where the dragged corner passes the next one, the short edge between them
/// turns over, and only the start of the drag tells that it should turn back.
TEST(drag_before_there_are_dimensions, turns_a_short_edge_back) {
    // The dragged corner is (54, 11), and its neighbour (48, 0) is the one it passes. After 6
    // steps both have the same x, after 11 the dragged one has y = 0, and at step 18 it is asked
    // to be at (36, -7).
    constexpr std::array<vector2, 6> corners{{{48, 0}, {54, 11}, {54, 109}, {48, 120}, {60, 120}, {60, 0}}};
    constexpr vector2 pixel{-1, -1};
    constexpr int steps = 18;
    sketch drawing;
    geometry &level = drawing.fix(drawing.line({0, 0}, {1, 0}));
    geometry &upright = drawing.fix(drawing.line({0, 0}, {0, 1}));
    std::vector<geometry *> ends;
    for (const vector2 corner : corners)
        ends.push_back(&drawing.point(corner));
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const std::size_t next = (i + 1) % corners.size();
        const vector2 way = corners[next] - corners[i];
        geometry &side = drawing.line(corners[i], way);
        drawing.add(GRX_COINCIDENT, {ends[i], &side});
        drawing.add(GRX_COINCIDENT, {ends[next], &side});
        // Comparing with zero is exact here, because the corners are whole numbers. Four sides are
        // level or upright; the two slanted ones, such as (6, 11), get no direction.
        if (way.x == 0.0 || way.y == 0.0)
            drawing.add(GRX_PARALLEL, {&side, way.y == 0.0 ? &level : &upright});
    }
    drawing.engine().evaluate();
    const std::vector<figure> start(drawing.geometries().begin(), drawing.geometries().end());
    for (int step = 1; step <= 2 * steps; ++step) {
        drawing.drag(*ends[1], motion(std::min(step, 2 * steps - step) * pixel), GRX_DT_TRANSLATION);
        ASSERT_EQ(drawing.breach_after_solve(), "");
    }
    // Not only the dragged corner but each geometry must be back, with its direction. A short edge
    // that is left turned over would show here.
    std::size_t i = 0;
    for (const geometry &now : drawing.geometries())
        EXPECT_LT(difference(now, start[i++]), 1e-4);
}

/// An equal-sided triangle with a rounding in one corner. With a side dragged as a whole, one of the equal
/// sides follows from the others, but only as long as that side keeps its length.
TEST(drag_before_there_are_dimensions, keeps_a_rounding_beside_a_dragged_side) {
    sketch drawing;
    // The height of a triangle with sides of 100. From (0, 50) to (86.6, 0) it is the root of 7500
    // + 2500, so both equal distances hold as drawn.
    const double height = 50 * std::sqrt(3.0);
    constexpr double radius = 10.0;
    geometry &upright = drawing.fix(drawing.line({0, 0}, {0, 1}));
    geometry &tip = drawing.point({0, 50}), &low = drawing.point({height, 0});
    geometry &high = drawing.point({height, 100});
    // Draws the line through two points and ties both to it, which gives a direction but no
    // length.
    const auto side = [&](geometry &from, geometry &to) -> geometry & {
        geometry &line = drawing.line(from.position, to.position - from.position);
        drawing.add(GRX_COINCIDENT, {&from, &line});
        drawing.add(GRX_COINCIDENT, {&to, &line});
        return line;
    };
    geometry &below = side(tip, low), &above = side(high, tip);
    drawing.add(GRX_PARALLEL, {&side(low, high), &upright});
    drawing.add(GRX_EQUAL_DISTANCE, {&tip, &low, &high, &tip});
    drawing.add(GRX_EQUAL_DISTANCE, {&tip, &low, &low, &high});
    // Each side leaves the tip at 30 degrees to the axis. A centre 20 from the tip is therefore 20
    // * 0.5 = 10 from both sides, which is just the radius.
    geometry &rounding = drawing.circle({2 * radius, 50}, radius);
    for (const auto &[whole, corner] : {std::pair{&below, &low}, {&above, &high}}) {
        // The foot of the perpendicular from the centre to the side: (20, 50) + 0.1 * (-50, -86.6)
        // = (15, 41.34) on the lower one and (15, 58.66) on the upper one.
        geometry &joint = drawing.point(
            rounding.position + radius / 100 * vector2{-50, corner->position.y > 50 ? height : -height});
        // A second line on top of the whole side, from the joint to the corner. The circle is made
        // tangent to this one and touches the whole side only through the joint.
        geometry &rest = side(joint, *corner);
        drawing.add(GRX_COINCIDENT, {&joint, whole});
        drawing.add(GRX_COINCIDENT, {&joint, &rounding});
        drawing.add(GRX_TANGENT, {&rounding, &rest});
    }
    drawing.engine().evaluate();

    // The line and both its ends go by one motion, so the side keeps its length and direction
    // while the third corner has to follow.
    g_node *const dragged[] = {below.handle, tip.handle, low.handle};
    const int types[] = {GRX_DT_TRANSLATION, GRX_DT_TRANSLATION, GRX_DT_TRANSLATION};
    for (int step = 1; step <= 15; ++step) {
        const motion_matrix aslant = motion({-0.2 * step, 1.0 * step});
        const double *matrices[] = {aslant.data(), aslant.data(), aslant.data()};
        int result = -1;
        drawing.engine().dynamic_evaluate(3, dragged, matrices, nullptr, types, &result, GRX_DRAG_POSSIBLE,
                                          GRX_STANDARD_SOLVE);
        ASSERT_EQ(drawing.breach_after_solve(), "");
        ASSERT_NEAR(tip.position.y, 50 + step, 1e-6);
        // No constraint gives the radius, so this tells whether the solver has resized the
        // rounding instead of moving it.
        ASSERT_NEAR(rounding.radius, radius, 0.01);
    }
}

} // namespace
} // namespace sketch_solver::test
