// One dimension that reaches many geometries through relations.

#include "tests/support/large_relations.h"
#include "tests/support/measures.h"

#include <gtest/gtest.h>

#include <cmath>

namespace sketch_solver::test {
namespace {

void expect_solved(const sketch &drawing) {
    EXPECT_TRUE(drawing.is_solved());
    EXPECT_EQ(drawing.breach_after_solve(), "");
}

// The geometry is passed by reference and read after the solve. Its place and its status are both
// checked, because a geometry can lie right by its start alone while the engine still holds it to
// be free.
void expect_at(const sketch &drawing, const geometry &solved, const figure &wanted) {
    EXPECT_LT(difference(solved, wanted), drawing.tolerance());
    EXPECT_EQ(drawing.status(solved), G_WELL_DEFINED);
}

/// Solves with the value that the dimension has, and again with one and a half times that.
template <class Check>
void solve_and_change(sketch &drawing, dimension &driving, Check check) {
    drawing.engine().evaluate();
    expect_solved(drawing);
    // The same check runs before and after the change, so it must work out what it expects from
    // the dimension's present value. A number stored beforehand would be wrong the second time.
    check();
    drawing.set_value(driving, 1.5 * driving.value);
    drawing.engine().re_evaluate();
    expect_solved(drawing);
    check();
}

TEST(relation_chains, one_radius_sizes_a_row_of_circles) {
    constexpr int count = 300;
    for (const equal_to pattern : {equal_to::previous, equal_to::first}) {
        sketch drawing;
        dimension &radius = draw_equal_circles(drawing, count, pattern);
        solve_and_change(drawing, radius, [&] {
            const double size = radius.value;
            // Circle i is expected at (2i + 1) radii along the row, one radius up. The last of 300
            // has i = 299, hence 599 radii: at radius 1 its centre would be at (599, 1), and at
            // 1.5 at (898.5, 1.5). If it is right, the size has come through the whole row.
            expect_at(drawing, drawing.geometries().back(),
                      {GRX_CIRCLE, {(2 * count - 1) * size, size}, {1.0, 0.0}, size});
        });
    }
}

TEST(relation_chains, equal_radii_may_repeat_each_other_and_the_radius_stand_anywhere) {
    constexpr int count = 48;
    sketch drawing;
    std::vector<geometry *> circles;
    // The starting radii run from 1.0 to 3.35, so no two agree and the relations have real work to
    // do.
    for (int i = 0; i < count; ++i)
        circles.push_back(&drawing.circle({10.0 * i, 0.0}, 1.0 + 0.05 * i));
    // The remainder closes both patterns into rings, as circle 47 is made equal to circle 0 and to
    // circle 6. That gives 96 relations where 47 would do, and the surplus must not count as a
    // contradiction.
    for (int i = 0; i < count; ++i)
        for (const int stride : {1, 7})
            drawing.add(GRX_EQUAL_RADIUS, {circles[i], circles[(i + stride) % count]});
    dimension &radius = drawing.add(GRX_RADIUS, {circles[count / 3]}, 2.0);
    solve_and_change(drawing, radius, [&] {
        // Nothing here dimensions the centres, so expect_at with its demand for a well-defined
        // status does not fit. The centres must still stay where they were drawn while the radii
        // change.
        for (int i = 0; i < count; ++i)
            EXPECT_LT(difference(*circles[i], {GRX_CIRCLE, {10.0 * i, 0.0}, {1.0, 0.0}, radius.value}), 1e-9);
    });
}

TEST(relation_chains, one_step_spaces_a_row_of_points) {
    constexpr int count = 300;
    for (const equal_to pattern : {equal_to::previous, equal_to::first}) {
        sketch drawing;
        dimension &step = draw_equal_steps(drawing, count, pattern);
        solve_and_change(drawing, step, [&] {
            expect_at(drawing, drawing.geometries().back(), {GRX_POINT, {(count - 1) * step.value, 0.0}});
        });
    }
}

TEST(relation_chains, the_whole_length_is_shared_out_among_equal_steps) {
    constexpr int count = 40;
    sketch drawing;
    // Without the step's own value just the equalities are left, and the step has to follow from
    // the total length.
    drawing.erase(draw_equal_steps(drawing, count, equal_to::previous));
    // The rail is geometry 0, so the points have the indices 1 to count, and points[count] is the
    // last one and not past the end.
    auto &points = drawing.geometries(); // after the rail
    dimension &length = drawing.distance(points[1], points[count], 20.0);
    solve_and_change(drawing, length, [&] {
        // 40 points have 39 steps between them. A length of 20 makes each step 20/39, about 0.513,
        // and the changed length of 30 makes it about 0.769.
        for (int i = 1; i < count; ++i)
            expect_at(drawing, points[1 + i], {GRX_POINT, {i * length.value / (count - 1), 0.0}});
    });
}

TEST(relation_chains, midpoints_of_midpoints_divide_a_line_whichever_piece_is_dimensioned) {
    constexpr int pieces = 32;
    // The dimension spans the whole line, half of it, the first piece, or 11 pieces. Point 11 is a
    // midpoint of the last and finest round, so its distance reaches the others through several
    // relations.
    for (const int dimensioned : {pieces, pieces / 2, 1, 11}) {
        SCOPED_TRACE(dimensioned);
        sketch drawing;
        geometry &rail = drawing.fix(drawing.line({}, {1.0, 0.0}));
        std::vector<geometry *> points{&drawing.fix(drawing.point({}))};
        for (int i = 1; i <= pieces; ++i) {
            points.push_back(&drawing.point({i + 0.2 * std::sin(i), 0.2 * std::cos(i)}));
            drawing.add(GRX_COINCIDENT, {points[i], &rail});
        }
        // Halving the distance names each inner point as a midpoint once: first 16 between 0 and
        // 32, then 8 and 24, and at last the odd ones. With 32 pieces that makes 31 relations, and
        // it needs a power of two.
        for (int half = pieces / 2; half > 0; half /= 2)
            for (int middle = half; middle < pieces; middle += 2 * half)
                drawing.add(GRX_MIDPOINT, {points[middle - half], points[middle + half], points[middle]});
        dimension &length = drawing.distance(*points[0], *points[dimensioned], dimensioned);
        solve_and_change(drawing, length, [&] {
            for (int i = 1; i <= pieces; ++i)
                expect_at(drawing, *points[i], {GRX_POINT, {i * length.value / dimensioned, 0.0}});
        });
    }
}

TEST(relation_chains, midpoints_of_the_sides_nest_triangles_in_a_triangle) {
    sketch drawing;
    std::array corners{&drawing.fix(drawing.point({})), &drawing.fix(drawing.point({64.0, 0.0})),
                       &drawing.point({1.0, 47.0})};
    geometry &apex = *corners[2];
    drawing.add(GRX_COINCIDENT, {&apex, &drawing.fix(drawing.line({}, {0.0, 1.0}))});
    dimension &height = drawing.distance(*corners[0], apex, 48.0);
    for (int depth = 0; depth < 4; ++depth) {
        // The corners are replaced one by one below, while the later sides still need the old
        // ones, so the round works from a copy.
        const std::array outer = corners;
        for (int i = 0; i < 3; ++i) {
            geometry &from = *outer[(i + 1) % 3], &to = *outer[(i + 2) % 3];
            geometry &side = drawing.line(from.position, unit_vector(to.position - from.position));
            // The new corner starts on its side but a little off the middle, so that the midpoint
            // relation has to move it.
            corners[i] = &drawing.point(0.52 * from.position + 0.48 * to.position);
            for (geometry *point : {&from, &to, corners[i]})
                drawing.add(GRX_COINCIDENT, {point, &side});
            drawing.add(GRX_MIDPOINT, {&from, &to, corners[i]});
        }
    }
    solve_and_change(drawing, height, [&] {
        // Each round turns the triangle about its centroid and halves it.
        const vector2 centroid{64.0 / 3.0, height.value / 3.0};
        // A round multiplies the way from the centroid by -1/2, so four rounds give 1/16 with the
        // direction kept. At height 48 the centroid is (21.33, 16) and the apex (0, 48), which
        // puts this corner at (20, 18).
        expect_at(drawing, *corners[2], {GRX_POINT, centroid + (1.0 / 16.0) * (apex.position - centroid)});
    });
}

TEST(relation_chains, mirrored_points_turn_with_their_axis) {
    sketch drawing;
    dimension &angle = draw_mirrored_points(drawing, 400);
    drawing.engine().evaluate();
    expect_solved(drawing);
    expect_at(drawing, drawing.geometries().back(), {GRX_POINT, {99.5, -3.0}});
    // After the turn the place is not compared again. The sketch just has to be solved without a
    // breach at the new angle.
    drawing.set_value(angle, angle.value + 0.1);
    drawing.engine().re_evaluate();
    expect_solved(drawing);
}

} // namespace
} // namespace sketch_solver::test
