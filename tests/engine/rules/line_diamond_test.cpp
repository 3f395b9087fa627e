// Two lines that both pass through two points are one line, or the points are one point. Where nothing in the
// sketch decides, the application does.

#include "tests/support/sketch.h"

#include "engine/base/callback_table.h"

#include <gtest/gtest.h>

namespace sketch_solver::test {
namespace {

// These stand outside the fixture because the callback becomes a plain function pointer and so
// cannot capture.
zero_diamond_choice answer, last_proposal;

class line_diamond : public testing::TestWithParam<zero_diamond_choice> {
protected:
    // The members below are already built when this body runs, so the lines and points can be
    // joined here.
    line_diamond() {
        frustum_functions table = sketch::callbacks();
        table.resolve_zero_diamond = [](void *, void *, void *, void *, zero_diamond_choice proposal) {
            last_proposal = proposal;
            return answer;
        };
        drawing.engine().register_frustum_functions(&table);
        for (geometry *line : {&x, &y})
            for (geometry *point : {&p, &q})
                drawing.add(GRX_COINCIDENT, {point, line});
    }

    double gap() const { return (q.position - p.position).length(); }
    double slant() const { return std::abs(cross(x.direction, y.direction)); }

    sketch drawing;
    geometry &p = drawing.fix(drawing.point({0.0, 0.0}));
    geometry &q = drawing.point({5.0, 0.2});
    geometry &x = drawing.line({0.0, 0.0}, {1.0, 0.0});
    geometry &y = drawing.line({0.0, 0.0}, {1.0, 0.1});
};

TEST_P(line_diamond, is_resolved_as_the_application_answers) {
    answer = GetParam();
    // The reset shows later that the callback was really called, since it must have left
    // GRX_ZD_LINES here whatever it answers.
    last_proposal = GRX_ZD_DEFAULT;
    drawing.engine().evaluate();
    EXPECT_EQ(drawing.breach_after_solve(), "");
    EXPECT_TRUE(drawing.is_solved());
    ASSERT_EQ(last_proposal, GRX_ZD_LINES);
    // Only the answer for the points closes the gap of about 5 and leaves the lines at a slant,
    // which starts near 0.1. The default ends as the lines do: they become one and q stays away.
    if (answer == GRX_ZD_POINTS) {
        EXPECT_LT(gap(), drawing.tolerance());
        EXPECT_GT(slant(), 0.05);
    } else {
        EXPECT_GT(gap(), 4.0);
        EXPECT_LT(slant(), 1e-9);
    }
}

INSTANTIATE_TEST_SUITE_P(answers, line_diamond, testing::Values(GRX_ZD_DEFAULT, GRX_ZD_LINES, GRX_ZD_POINTS));

// level is kept at (1, 0) by its parallel, and leaning at (0.8, 0.6) by p and (8, 6). q lies on
// both, so it can only be at p. The lines then share no more than a point, so loose may still turn
// and must not be tied to level.
TEST(lines_through_two_points, keep_their_turn_where_another_shows_the_points_to_be_one) {
    sketch drawing;
    geometry &p = drawing.fix(drawing.point({0.0, 0.0})), &q = drawing.point({0.001, 0.0});
    geometry &level = drawing.line({0.0, 0.0}, {1.0, 0.0}), &loose = drawing.line({0.0, 0.0}, {1.0, 0.0});
    geometry &leaning = drawing.line({0.0, 0.0}, {0.8, 0.6});
    for (geometry *line : {&level, &loose, &leaning})
        for (geometry *point : {&p, &q})
            drawing.add(GRX_COINCIDENT, {point, line});
    drawing.add(GRX_PARALLEL, {&level, &drawing.fix(drawing.line({0.0, -5.0}, {1.0, 0.0}))});
    drawing.add(GRX_COINCIDENT, {&drawing.fix(drawing.point({8.0, 6.0})), &leaning});

    drawing.engine().evaluate();
    EXPECT_EQ(drawing.breach_after_solve(), "");
    EXPECT_TRUE(drawing.is_solved());
    EXPECT_LT((q.position - p.position).length(), drawing.tolerance());
    EXPECT_EQ(drawing.status(level), G_WELL_DEFINED);
    EXPECT_EQ(drawing.status(loose), G_UNDER_DEFINED);
}

} // namespace
} // namespace sketch_solver::test
