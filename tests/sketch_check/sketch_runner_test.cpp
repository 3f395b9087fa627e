/*
 * Feeds short sketch texts to the runner and compares the failure that it returns, or the text
 * that it prints, with what is expected. An empty result from the runner means that the whole text
 * passed. The later tests do without a text: one moves points of a solved sketch by hand to see
 * that the check after a solve notices it, the other measures single dimensions between figures
 * whose gaps can be worked out on paper.
 */
#include "tests/support/measures.h"
#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

#include <sstream>

namespace sketch_solver::test {
namespace {

const std::string two_points = "point A 0 0 fixed\npoint B 9 0\n";

TEST(sketch_runner, names_the_line_and_the_reason_of_a_failure) {
    const struct {
        std::string lines;
        int line;
        // Only a part of the reason, since it is searched for and not compared whole.
        std::string reason;
    } cases[] = {
        {"\n# comment\nwobble A", 5, "unknown statement wobble"},
        {"distance A C 1", 3, "unknown name C"},
        {"distance A B", 3, "needs more arguments"},
        {"distance A B ten", 3, "ten is not a number"},
        {"point C 1 2 3", 3, "no use for 3"},
        {"point A 1 2", 3, "is taken"},
        {"parallel A B", 3, "was refused"},
        {"refused distance A B 1", 3, "was not refused"},
        {"value A 1", 3, "not a dimension"},
        {"resolution 1e-3 1", 3, "first statement"},
        {"ab:", 3, "unknown statement"},
        {"distance A B 10\nevaluate\nexpect B 11 0", 5, "B is 10 0, expected 11 0"},
        {"evaluate\nexpect B nan 0", 4, "expected nan"},
        {"evaluate\nexpect-status B 10", 4, "is 11, expected 10"},
        {"evaluate\nexpect-call none", 4, "the next callback is g_status B"},
    };
    for (const auto &[lines, line, reason] : cases) {
        std::istringstream text(two_points + lines);
        const std::optional<sketch_failure> failure = sketch_runner(text).run_and_close();
        ASSERT_TRUE(failure) << lines;
        EXPECT_EQ(failure->line, line) << lines;
        EXPECT_NE(failure->reason.find(reason), std::string::npos) << failure->reason;
    }
}

TEST(sketch_runner, prints_everything_in_the_order_of_the_file) {
    std::istringstream text(two_points +
                            "line L 0 0 1 0 fixed\ncoincident B L\nab: distance A B 10\nevaluate");
    std::ostringstream printed;
    EXPECT_FALSE(sketch_runner(text, &printed).run_and_close());
    EXPECT_EQ(printed.str(), "A point 0 0 status 1 free 0\n"
                             "B point 10 0 status 10 free 0\n"
                             "L line 0 0 1 0 status 1 free 0\n"
                             "d1 coincident 0 status 11\n"
                             "ab distance 10 status 11\n"
                             "# placed by construction: B\n");
}

TEST(sketch_runner, prints_the_plans_of_each_step_of_a_drag) {
    std::istringstream text("point A 0 0 fixed\npoint B 10 0\ndistance A B 10\nevaluate\n"
                            "drag B 5 0\ndrag B -10 10");
    std::ostringstream printed;
    EXPECT_FALSE(sketch_runner(text, &printed).run_and_close());
    // The shift of 5 asks for (15, 0), which is 5 beyond the circle of radius 10 around A on which
    // the distance holds B. Shifting (10, 0) by (-10, 10) gives (0, 10), which is on that circle
    // and so is reached.
    EXPECT_NE(printed.str().find("# B begins a drag: held missed by 5"), std::string::npos);
    EXPECT_NE(printed.str().find("# B goes on: held reached\n"), std::string::npos);
}

TEST(sketch_watch, notices_a_solved_dimension_that_does_not_hold_and_fixed_geometry_that_moved) {
    sketch drawing;
    geometry &a = drawing.fix(drawing.point({0, 0})), &b = drawing.point({9, 0});
    drawing.distance(a, b, 10);
    drawing.engine().evaluate();
    EXPECT_EQ(drawing.breach_after_solve(), "");

    // Written behind the engine's back and without a new solve: the distance is now 10.0001.
    b.position.x += 1e-4;
    EXPECT_NE(drawing.breach_after_solve().find("is missed by"), std::string::npos);
    // With both points shifted alike the distance is 10 again, so only the moved fixed point is
    // left to notice.
    a.position.x += 1e-4;
    EXPECT_NE(drawing.breach_after_solve().find("has moved"), std::string::npos);
}

TEST(measures, miss_by_what_the_drawing_shows) {
    const auto drawn = [](figure shape) { return geometry{{}, shape, nullptr, std::nullopt}; };
    geometry origin = drawn({GRX_POINT}), point = drawn({GRX_POINT, {3, 4}});
    // The direction has length 2 and runs backwards: lengths must not count, but the sign of an
    // angle must. From (-2, 0) to (0, 1) is a quarter turn clockwise, hence the negative angle in
    // the last case.
    geometry axis = drawn({GRX_LINE, {9, 0}, {-2, 0}}), upright = drawn({GRX_LINE, {1, 0}, {0, 1}});
    // The circle comes down to y = 3 and the ellipse, whose long axis is upright, to 7 - 3 = 4;
    // these are their gaps to the axis.
    geometry circle = drawn({GRX_CIRCLE, {3, 4}, {}, 1}),
             ellipse = drawn({GRX_ELLIPSE, {0, 7}, {0, 1}, 3, 2});
    const struct {
        dimension_type_code type;
        std::vector<geometry *> ends;
        double value;
        // For perpendicular lines that should be parallel it is 1. The symmetric case mirrors (3,
        // 4) to (3, -4), which is 8 away from the point itself; the midpoint case compares the
        // distances 4 and 2 to the two lines.
        double missed;
    } cases[] = {
        {GRX_DISTANCE, {&origin, &point}, 4, 1},         {GRX_DISTANCE, {&point, &axis}, 1, 3},
        {GRX_DISTANCE, {&axis, &upright}, 0, 1},         {GRX_DISTANCE, {&origin, &circle}, 5, 1},
        {GRX_COINCIDENT, {&point, &circle}, 0, 1},       {GRX_TANGENT, {&circle, &axis}, 0, 3},
        {GRX_TANGENT, {&axis, &ellipse}, 0, 4},          {GRX_COINCIDENT, {&origin, &ellipse}, 0, 4},
        {GRX_PARALLEL, {&axis, &upright}, 0, 1},         {GRX_SYMMETRIC, {&point, &point, &axis}, 0, 8},
        {GRX_MIDPOINT, {&axis, &upright, &point}, 0, 2}, {GRX_ANGLE, {&axis, &upright}, -1.5707963267949, 0},
    };
    for (const auto &[type, ends, value, missed] : cases) {
        dimension measured;
        measured.type = type;
        measured.ends = ends;
        measured.value = value;
        EXPECT_NEAR(violation(measured), missed, 1e-9) << "type " << type;
    }
}

} // namespace
} // namespace sketch_solver::test
