// An application whose curve makes no sense: what rests on the curve is not solved, the rest is, and the
// engine comes back.

#include "tests/support/sketch.h"
#include "tests/support/track.h"

#include <gtest/gtest.h>

#include <limits>

namespace sketch_solver::test {
namespace {

// The bad_evaluator tests copy the ordinary callback table, spoil one entry and pass it to
// expect_unsolved. That builds a fresh sketch for each way of resting on the curve, once with the
// curve fixed and once with it free. One dimension rests on the curve and another lies apart from
// it: after evaluate the first must not be solved, the second must be, and a drag must then leave
// no breach. The closed_curve test asks the opposite, that a curve whose callback tells a period
// of 0 is solved all the same.
constexpr double not_a_number = std::numeric_limits<double>::quiet_NaN();

// An evaluator may be called with null for an output that is not wanted, as has_no_tangent itself
// does, so each output is tested before it is written.
void answer(vector2 *output, vector2 value) {
    if (output)
        *output = value;
}

/// One way of resting on the curve. Answers the dimension that names it.
using contact = dimension &(*)(sketch &, geometry &curve);

// The distance of 4 from the fixed point (0, 6) leaves the point a circle to move on, and the
// curve has to settle where on it.
dimension &point_on_it(sketch &drawing, geometry &curve) {
    geometry &point = drawing.point({1, 4});
    drawing.distance(point, drawing.fix(drawing.point({0, 6})), 4);
    return drawing.add(GRX_COINCIDENT, {&point, &curve});
}

// The line is held by the fixed point (9, 5) and can only turn about it, so its direction has to
// come from the tangency.
dimension &tangent_line(sketch &drawing, geometry &curve) {
    geometry &line = drawing.line({0, 4}, {1, 0});
    drawing.add(GRX_COINCIDENT, {&line, &drawing.fix(drawing.point({9, 5}))});
    return drawing.add(GRX_TANGENT, {&line, &curve});
}

dimension &normal_line(sketch &drawing, geometry &curve) {
    return drawing.add(GRX_NORMAL, {&drawing.line({1, 4}, {0, 1}), &curve});
}

dimension &touching_ellipse(sketch &drawing, geometry &curve) {
    return drawing.add(GRX_TANGENT, {&drawing.add({GRX_ELLIPSE, {0, 6}, {1, 0}, 3, 2}), &curve});
}

/// Only a numeric cluster solves this.
dimension &sliding_triangle(sketch &drawing, geometry &curve) {
    // Three points have six coordinates, and five distances and the incidence settle them. No
    // point has two distances from fixed points: b and c have one each and a has none, so they
    // cannot be placed one after another.
    geometry &a = drawing.point({0, 4}), &b = drawing.point({-2, 7}), &c = drawing.point({2, 7});
    drawing.distance(a, b, 4);
    drawing.distance(b, c, 4);
    drawing.distance(c, a, 4);
    drawing.distance(b, drawing.fix(drawing.point({-6, 7})), 4);
    drawing.distance(c, drawing.fix(drawing.point({3, 10})), 4);
    return drawing.add(GRX_COINCIDENT, {&a, &curve});
}

void expect_unsolved(const frustum_functions &table,
                     std::initializer_list<contact> contacts = {point_on_it, tangent_line, normal_line,
                                                                touching_ellipse, sliding_triangle}) {
    // Counts the runs, of which each contact has two, so half of it is the contact's index in the
    // list passed: runs 2 and 3 are both contact 1.
    int number = 0;
    for (const contact rest_on : contacts)
        for (const bool is_fixed : {true, false}) {
            SCOPED_TRACE(testing::Message()
                         << "contact " << number++ / 2 << (is_fixed ? ", fixed" : ", free"));
            sketch drawing;
            // Only the address of the table is handed over. The table belongs to the calling test
            // and outlives the drawing.
            drawing.engine().register_frustum_functions(&table);
            geometry &curve = drawing.add(bezier_chain({{4, 0}, {2, 4}, {-2, 4}, {-4, 0}}));
            if (is_fixed)
                drawing.fix(curve);
            const dimension &resting = rest_on(drawing, curve);
            // The points are drawn 3 apart and must come to be 4 apart, so this is solved only if
            // the engine still moves something after meeting the bad curve.
            const dimension &apart = drawing.distance(drawing.point({20, 0}), drawing.point({23, 0}), 4);

            drawing.engine().evaluate();
            EXPECT_NE(drawing.status(resting), D_SOLVED);
            EXPECT_EQ(drawing.status(apart), D_SOLVED);
            // The contacts put the resting geometry first among the ends and the curve last, so it
            // is never the curve that is pulled.
            drawing.drag(*resting.ends.front(), motion({0.5, 0.5}));
            EXPECT_EQ(drawing.breach(), "");
        }
}

TEST(bad_evaluator, answers_no_number) {
    frustum_functions table = sketch::callbacks();
    table.parametric_evaluator = [](vector2 *point, vector2 *first, vector2 *second, void *, double) {
        for (vector2 *output : {point, first, second})
            answer(output, {not_a_number, not_a_number});
    };
    expect_unsolved(table);
}

TEST(bad_evaluator, answers_no_number_but_at_the_ends) {
    frustum_functions table = sketch::callbacks();
    table.parametric_evaluator = [](vector2 *point, vector2 *first, vector2 *second, void *g, double t) {
        sketch::callbacks().parametric_evaluator(point, first, second, g, t);
        // The points at exactly 0 and 1 and the derivatives everywhere stay right, so looking at
        // the ends of the curve does not reveal the fault. Between them only x is no number.
        if (t > 0.0 && t < 1.0)
            answer(point, {not_a_number, 0.0});
    };
    expect_unsolved(table);
}

TEST(bad_evaluator, has_no_tangent) {
    frustum_functions table = sketch::callbacks();
    table.parametric_evaluator = [](vector2 *point, vector2 *first, vector2 *second, void *g, double t) {
        // With null for both derivatives the ordinary evaluator gives only the point. The zero
        // vectors written afterwards have no direction.
        sketch::callbacks().parametric_evaluator(point, nullptr, nullptr, g, t);
        answer(first, {0.0, 0.0});
        answer(second, {0.0, 0.0});
    };
    // The two contacts that only put a point on the curve are left out, since the points are still
    // right here.
    expect_unsolved(table, {tangent_line, normal_line, touching_ellipse});
}

TEST(bad_evaluator, has_an_empty_range) {
    frustum_functions table = sketch::callbacks();
    table.parametric_limits = [](double *upper, double *lower, void *) {
        *upper = *lower = 0.5;
        return 1;
    };
    expect_unsolved(table);
}

TEST(bad_evaluator, has_a_period_that_is_lost_in_rounding) {
    frustum_functions table = sketch::callbacks();
    // Doubles near 1e20 lie 16384 apart, so adding a period of 1 to this limit gives the same
    // number again.
    table.parametric_limits = [](double *, double *lower, void *) {
        *lower = 1e20;
        return 0;
    };
    expect_unsolved(table);
}

TEST(closed_curve, needs_to_tell_no_period_of_1) {
    frustum_functions table = sketch::callbacks();
    table.parametric_period = [](void *) { return 0.0; };
    sketch drawing;
    drawing.engine().register_frustum_functions(&table);
    point_on_it(drawing, drawing.fix(drawing.add(bezier_chain({{4, 0}, {2, 4}, {-2, 4}}, true))));
    drawing.engine().evaluate();
    EXPECT_TRUE(drawing.is_solved());
    EXPECT_EQ(drawing.breach(), "");
}

} // namespace
} // namespace sketch_solver::test
