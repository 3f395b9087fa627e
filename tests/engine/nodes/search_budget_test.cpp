// A search that is too long to be repeated is put off, but the closed form behind it must not be lost.

#include "engine/nodes/planning/search_budget.h"

#include "tests/support/sketch.h"

#include <gtest/gtest.h>

namespace sketch_solver::test {
namespace {

// Twice the limit, so that the row and the crowd of relations below are both clearly longer than
// it.
constexpr int many = 2 * local_search_limit;

class search_budget_test : public testing::Test {
protected:
    search_budget_test() { drawing.engine().set_option(GRX_OP_SOLVE_NON_ALGEBRAIC_OFF); }

    void expect_solved_in_closed_form() {
        drawing.engine().evaluate();
        EXPECT_TRUE(drawing.is_solved());
        EXPECT_EQ(drawing.breach_after_solve(), "");
    }

    sketch drawing;
};

TEST_F(search_budget_test, a_long_row_of_lines_that_is_held_at_both_ends_is_placed_as_a_group) {
    const vector2 heading = unit_vector({1.0, 1.1});
    geometry *line = &drawing.line({0.0, 0.0}, heading);
    drawing.add(GRX_COINCIDENT, {&drawing.fix(drawing.point({0.0, 0.0})), line});
    for (int index = 1; index <= many; ++index) {
        geometry &next = drawing.line({0.0, 1.0 * index}, heading);
        // The lines are drawn 1.0 apart along y but must end 0.6 apart, so the whole row has to
        // turn as well as close up.
        drawing.distance(*line, next, 0.6);
        line = &next;
    }
    drawing.add(GRX_COINCIDENT, {&drawing.fix(drawing.point({0.0, 1.0 * many})), line});

    expect_solved_in_closed_form();
    // The outer lines pass through points that are `many` apart on the y axis and must be 0.6 *
    // `many` apart themselves. The x of their unit direction is therefore 0.6, which leaves 0.8
    // for y.
    EXPECT_NEAR(cross(line->direction, {0.6, 0.8}), 0.0, 1e-9);
}

TEST_F(search_budget_test, a_crowded_circle_hands_its_radius_to_those_that_it_is_placed_from) {
    geometry &floor = drawing.fix(drawing.line({0.0, 0.0}, {1.0, 0.0}));
    geometry *before = &drawing.fix(drawing.line({0.0, 0.0}, {0.0, 1.0}));
    std::vector<geometry *> circles;
    for (int index = 0; index <= many; ++index) {
        geometry &circle = drawing.circle({1.0 + 2.0 * index, 1.0}, 1.0);
        drawing.add(GRX_TANGENT, {&circle, &floor});
        drawing.add(GRX_TANGENT, {&circle, before});
        circles.push_back(before = &circle);
    }
    geometry &last = *circles.back();
    // The last circle is taken out so that the loop below does not make it equal to itself.
    circles.pop_back();
    drawing.add(GRX_RADIUS, {&last}, 1.5);
    for (geometry *circle : circles)
        drawing.add(GRX_EQUAL_RADIUS, {circle, &last});

    expect_solved_in_closed_form();
    // With every radius at 1.5 the first centre is 1.5 from the wall, and each of the `many`
    // circles after it adds a diameter of 3.0.
    EXPECT_NEAR(last.position.x, 1.5 + 3.0 * many, 1e-6);
}

} // namespace
} // namespace sketch_solver::test
