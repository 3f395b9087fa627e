/*
 * Checks that a circle held by three known geometries is placed on the solution that was drawn,
 * even after those geometries have moved. The helper class first records side codes and an
 * orientation from the drawn positions, then computes a motion from these records and applies it
 * to the circle, so recording has to come before placing. A randomized sweep runs this over many
 * combinations of points, lines and circles. The fixed cases after it cover double roots, rows,
 * parallel lines and drawings that cannot be recorded, with results that can be worked out by
 * hand.
 */
#include "engine/placement/cases/circle_from_three.h"

#include "engine/base/angles.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/sides/help_points.h"
#include "tests/support/engine_test.h"

#include <memory>
#include <random>
#include <string>

namespace sketch_solver {
namespace {

/// A known geometry and the distance that the circle is to have from it.
struct known_geometry {
    // Held by pointer so that the shape keeps its address when this struct is moved; the
    // connection records point straight at it.
    std::unique_ptr<solve_geometry> shape;
    double value = 0.0;
    // Decides the order in which the circle and this geometry are passed on as the two ends of the
    // dimension.
    bool circle_is_first = true;
};

// With the value left at 0 the rim passes through the point. For a last point that holds the
// centre, the value is the distance from the centre instead.
known_geometry point(vector2 place, double value = 0.0) {
    return {std::make_unique<solve_point>(place), value};
}
known_geometry line(vector2 place, vector2 heading, double value = 0.0) {
    return {std::make_unique<solve_line>(place, heading), value};
}
known_geometry circle(vector2 centre, double radius, double value = 0.0) {
    return {std::make_unique<solve_circle>(centre, radius), value};
}

/// Records sides and orientation from a drawing as the engine does, and places the circle later.
class construction {
public:
    construction(vector2 centre, double radius, known_geometry first, known_geometry second,
                 known_geometry third, bool last_holds_centre)
        : placed(centre, radius), known{std::move(first), std::move(second), std::move(third)} {
        connections.last_holds_centre = last_holds_centre;
    }

    // Reads the sides from where the shapes stand now, so any later movement does not change them.
    // The records keep raw pointers to the circle, the shapes and the access objects, so this
    // object must stay where it is from here until placing is done.
    int record() {
        for (int index = 0; index < 3; ++index) {
            const known_geometry &end = known[index];
            access[index] = std::make_unique<dimension_value_access>(nullptr, nullptr, GRX_DISTANCE);
            // The order of the arguments follows the same flag that is stored in the record, so
            // that side code and record agree on which end is the circle.
            const int code = end.circle_is_first ? help_side_code(placed, *end.shape, *access[index])
                                                 : help_side_code(*end.shape, placed, *access[index]);
            connections.records[index] = {&placed, end.shape.get(), access[index].get(), end.circle_is_first,
                                          code,    end.value};
            // Lines need this further step, which works on the record and so comes after it is
            // filled.
            if (end.shape->kind == GRX_LINE)
                side_case_point_line(connections.records[index]);
        }
        // The orientation is both kept for place() and returned, so that a test can look for
        // NOT_RECORDABLE.
        return orientation = record_circle_from_three(connections);
    }

    placement_level place() {
        transform motion;
        const placement_level level = place_circle_from_three(connections, orientation, motion);
        // A failed placement has to leave the motion at identity. The next line applies it in any
        // case, and a test may move the geometry and place again from the same circle.
        EXPECT_TRUE(level != LEVEL_NOT_PLACED || motion.is_full_identity());
        placed.transform_by_current(motion);
        return level;
    }

    placement_level solve() {
        EXPECT_NE(record(), NOT_RECORDABLE);
        return place();
    }

    // Centre and radius are compared separately, each with the absolute tolerance. On failure the
    // message shows the circle found and the one expected.
    testing::AssertionResult lies_at(vector2 centre, double radius, double tolerance = 1e-9) const {
        const vector2 found = placed.circle_centre();
        if ((found - centre).length() < tolerance && std::abs(placed.circle_radius() - radius) < tolerance)
            return testing::AssertionSuccess();
        return testing::AssertionFailure()
               << "(" << found.x << ", " << found.y << ") r " << placed.circle_radius() << ", not ("
               << centre.x << ", " << centre.y << ") r " << radius;
    }

    solve_circle placed;
    std::array<known_geometry, 3> known;

private:
    std::array<std::unique_ptr<dimension_value_access>, 3> access;
    three_connections connections;
    int orientation = NO_ORIENTATION;
};

/// The kinds of the three known geometries: p, c, l for the rim; P, L for a last one that holds the centre.
class random_circle_test : public engine_test, public testing::WithParamInterface<std::string> {
protected:
    // The generator yields whole numbers below 2^32, so the division gives a fraction from 0 up to
    // but not including 1.
    double between(double low, double high) { return low + (high - low) * (random() / 4294967296.0); }
    bool coin() { return random() % 2 == 0; }

    /// Geometry that a circle about the origin meets in the direction `heading`.
    known_geometry make_known(char kind, vector2 heading, double radius, bool with_distances) {
        // About half of the geometries get no gap even where distances are allowed, so contacts
        // and distances are mixed within one problem.
        const double gap = with_distances && coin() ? between(0.1, 0.4) * radius : 0.0;
        // The random sign turns the line's direction around, so that its direction gives no hint
        // of the side on which the circle lies.
        const vector2 along = (coin() ? 1.0 : -1.0) * heading.perpendicular();
        const double size = between(0.1, 0.4) * radius;
        const double centre_distance = between(0.3, 3.0) * radius;
        switch (kind) {
        case 'p':
            // The point is off the rim by the gap, outward or inward: radius 5 and gap 1 put it 6
            // or 4 from the origin.
            return point((radius + (coin() ? gap : -gap)) * heading, gap);
        case 'l':
            // Sliding the base point along the line leaves its distance from the origin at radius
            // + gap.
            return line((radius + gap) * heading + between(-9, 9) * along, along, gap);
        case 'P':
            return point(centre_distance * heading, centre_distance);
        case 'L':
            // Either the line keeps its distance from the centre, or it runs through the centre
            // with value 0.
            return coin() ? line(centre_distance * heading + between(-9, 9) * along, along, centre_distance)
                          : line(between(-9, 9) * along, along);
        default:
            break;
        }
        // The three cases leave the same gap between the rims. With radius 10, gap 2 and size 3,
        // the outside circle has centre 21 and radius 9, so it begins at 12. The inside one has
        // centre 5 and radius 3 and ends at 8. The one around has centre -15 and radius 27 and
        // passes at 12.
        switch (random() % 3) {
        case 0: // outside
            return circle((radius + gap + 3.0 * size) * heading, 3.0 * size, gap);
        case 1: // inside
            return circle((radius - gap - size) * heading, size, gap);
        default: // around
            return circle(-5.0 * size * heading, radius + gap + 5.0 * size, gap);
        }
    }

    // The fixed seed repeats the same problems in each run, so the round printed by a failure can
    // be found again.
    std::mt19937 random{2024};
};

// The circle is drawn a little off, among geometry that is itself a little off and afterwards goes to quite
// another place. Each of the other solutions would meet the same distances.
TEST_P(random_circle_test, finds_the_drawn_solution_wherever_the_known_geometry_goes) {
    const std::string kinds = GetParam();
    const bool holds_centre = kinds[2] == 'P' || kinds[2] == 'L';
    // Here the two rim points get no gap; the last point still has its distance from the centre.
    const bool with_distances = kinds != "ppP";
    int tried = 0;
    for (int round = 0; round < 3000; ++round) {
        const double radius = between(1.0, 10.0);
        std::array<vector2, 3> headings;
        std::array<known_geometry, 3> known;
        for (int index = 0; index < 3; ++index) {
            const double angle = between(0.0, full_turn);
            headings[index] = {std::cos(angle), std::sin(angle)};
            known[index] = make_known(kinds[index], headings[index], radius, with_distances);
            known[index].circle_is_first = coin();
        }
        // Near a double root a drawing does not tell the two solutions apart.
        const vector2 chord = headings[1] - headings[0];
        // For three rim contacts this is twice the area of the triangle of headings. Headings at
        // 0, 90 and 180 degrees give 2 and are kept; 0, 90 and 5 degrees give about 0.08 and are
        // skipped. With a held centre, it is small when the last heading runs nearly parallel to
        // the chord.
        if (std::abs(cross(chord, holds_centre ? headings[2] : headings[2] - headings[0])) < 0.2)
            continue;
        ++tried;

        const auto blur = [&] { return 0.002 * radius * vector2{between(-1, 1), between(-1, 1)}; };
        construction problem(blur(), radius + blur().x, std::move(known[0]), std::move(known[1]),
                             std::move(known[2]), holds_centre);
        // Only the shapes are shifted; the distances keep their exact values, so the drawing no
        // longer quite satisfies them.
        for (known_geometry &end : problem.known)
            end.shape->translate_current(blur());
        ASSERT_NE(problem.record(), NOT_RECORDABLE) << round;

        // A parabola can meet a circle four times, which two bits do not tell apart: there nearness decides.
        transform journey;
        if (kinds != "plP" && kinds != "lpP") {
            journey.rotate_by_angle(between(0.0, full_turn));
            journey.translate({between(-50, 50), between(-50, 50)});
        }
        // This replaces the blur, so the known geometry stands exactly where it was made, moved by
        // the journey. The solution is then the origin carried along, which is the journey's
        // translation, with the unblurred radius.
        for (known_geometry &end : problem.known)
            end.shape->set_current_transform(journey);
        ASSERT_NE(problem.place(), LEVEL_NOT_PLACED) << round;
        ASSERT_TRUE(problem.lies_at(journey.translation, radius)) << round;
    }
    // Makes sure that skipping near double roots still leaves more than half of the rounds.
    EXPECT_GT(tried, 1500);
}

INSTANTIATE_TEST_SUITE_P(kinds, random_circle_test,
                         testing::Values("ppp", "ppl", "lpp", "ppc", "pll", "lpl", "plc", "clp", "pcc", "lll",
                                         "llc", "lcc", "clc", "ccc", "ppP", "plP", "lpP", "llP", "ppL", "pcL",
                                         "ccL", "plL", "lpL", "clL", "llL"));

using circle_from_three_test = engine_test;

// The lines bound the triangle (0, 0), (4, 0), (0, 3) with area 6 and half perimeter 6. The
// incircle has radius 6 / 6 = 1, the excircles 6 / (6 - 5) = 6, 6 / (6 - 3) = 2 and 6 / (6 - 4) =
// 3. The drawn radius of 0.7 fits none of them; the side of each line on which the drawn centre
// lies decides.
TEST_F(circle_from_three_test, three_lines_give_the_incircle_or_an_excircle_as_drawn) {
    struct region {
        vector2 drawn, centre;
        double radius;
    };
    for (const region &start : {region{{0.5, 2}, {1, 1}, 1}, region{{9, 4}, {6, 6}, 6},
                                region{{-1, 1}, {-2, 2}, 2}, region{{2, -1}, {3, -3}, 3}}) {
        construction problem(start.drawn, 0.7, line({0, 0}, {1, 0}), line({0, 0}, {0, 1}),
                             line({4, 0}, {-4, 3}), false);
        EXPECT_EQ(problem.solve(), LEVEL_EXACT);
        EXPECT_TRUE(problem.lies_at(start.centre, start.radius));
    }
}

TEST_F(circle_from_three_test, three_points_may_pass_through_a_row) {
    construction problem({0, 0}, 1, point({-1, 0}), point({1, 0}), point({0, 1}), false);
    problem.record();
    // The third point goes to (0, 0), in a row with the others, where no circle exists. The next
    // shift adds to this one and takes it to (0, -2), on the other side of the row, where the
    // recorded orientation still has to give a circle.
    problem.known[2].shape->translate_current({0, -1});
    EXPECT_EQ(problem.place(), LEVEL_NOT_PLACED);
    problem.known[2].shape->translate_current({0, -2});
    EXPECT_EQ(problem.place(), LEVEL_EXACT);
    EXPECT_TRUE(problem.lies_at({0, -0.75}, 1.25));
}

// Unlike points, circles in a row can have a solution on either side: from (0, 4) it is 5 = 3 + 2
// to the outer centres and 4 = 3 + 1 to the middle one. The mirrored circle fits equally well, so
// the drawn side has to decide.
TEST_F(circle_from_three_test, circles_that_come_to_lie_in_a_row_still_have_two_sides) {
    for (const double side : {1.0, -1.0}) {
        construction problem({0, 4 * side}, 3, circle({-3, 0}, 2), circle({3, 0}, 2), circle({0, 0.1}, 1),
                             false);
        problem.record();
        problem.known[2].shape->translate_current({0, -0.1});
        EXPECT_EQ(problem.place(), LEVEL_EXACT);
        EXPECT_TRUE(problem.lies_at({0, 4 * side}, 3));
    }
}

// The point lies on the first line, so the two roots coincide. A rounding error of 1e-16 under a
// square root would grow to 1e-8, hence the tolerance far below the default.
TEST_F(circle_from_three_test, a_double_root_keeps_its_digits) {
    construction inside({4, 1}, 1, point({3, 0}), line({0, 0}, {1, 0}), line({0, 0}, {0.6, 0.8}), false);
    EXPECT_EQ(inside.solve(), LEVEL_APPROXIMATE);
    EXPECT_TRUE(inside.lies_at({3, 1.5}, 1.5, 1e-13));
}

// With the centre at (0, c) and radius c, 9 + (c - 1)^2 = c^2 loses its square term and leaves c =
// 5 as the only root.
TEST_F(circle_from_three_test, points_level_with_the_line_have_one_circle) {
    construction problem({0.3, 2}, 2, point({-3, 1}), point({3, 1}), line({0, 0}, {1, 0}), false);
    EXPECT_NE(problem.solve(), LEVEL_NOT_PLACED);
    EXPECT_TRUE(problem.lies_at({0, 5}, 5));
}

// The centre lies on x = 1, which is 3 away from (4, 5). Distance 5 allows 4 up or down, so y is 9
// or 1; distance 3 leaves only y = 5, and 2.9 cannot reach the line at all.
TEST_F(circle_from_three_test, a_centre_at_a_distance_from_a_point_has_two_one_or_no_solution) {
    const auto problem_with = [](vector2 drawn, double distance) {
        return std::make_unique<construction>(drawn, 2, point({0, 0}), point({2, 0}), point({4, 5}, distance),
                                              true);
    };
    const auto upper = problem_with({1, 7}, 5), lower = problem_with({1, 3}, 5),
               single = problem_with({1, 3}, 3);
    EXPECT_EQ(upper->solve(), LEVEL_EXACT);
    EXPECT_TRUE(upper->lies_at({1, 9}, std::sqrt(82.0)));
    EXPECT_EQ(lower->solve(), LEVEL_EXACT);
    EXPECT_TRUE(lower->lies_at({1, 1}, std::sqrt(2.0)));
    EXPECT_EQ(single->solve(), LEVEL_APPROXIMATE);
    EXPECT_TRUE(single->lies_at({1, 5}, std::sqrt(26.0)));
    EXPECT_EQ(problem_with({1, 3}, 2.9)->solve(), LEVEL_NOT_PLACED);
}

TEST_F(circle_from_three_test, touching_a_line_in_a_point_keeps_its_side_of_the_known_centre) {
    // Touching the line at the origin puts the centre at (0, h), and 9 + (h - 10)^2 = 25 gives h =
    // 6 or 14.
    for (const double height : {6.0, 14.0}) {
        construction problem({0.5, height + 1}, height, point({0, 0}), line({7, 0}, {-1, 0}),
                             point({3, 10}, 5), true);
        problem.record();
        // For height 6 the circle goes from y = 7 to 15, close to 14; for height 14 it goes from
        // 15 to 7, close to 6.
        problem.placed.translate_current({0, 20 - 2 * height}); // Nearness would now choose the other one.
        EXPECT_EQ(problem.place(), LEVEL_APPROXIMATE);
        EXPECT_TRUE(problem.lies_at({0, height}, height));
    }
}

TEST_F(circle_from_three_test, a_centre_line_that_adds_nothing_leaves_the_circle_near_its_place) {
    // The centre line is the bisector of the two points, so one freedom is left. The drawn radius
    // 5 is kept, which puts the centre 4 from the chord, and the drawing below it chooses y = -4.
    construction on_bisector({0.2, -3}, 5, point({-3, 0}), point({3, 0}), line({0, 9}, {0, 1}), true);
    EXPECT_EQ(on_bisector.solve(), LEVEL_APPROXIMATE);
    EXPECT_TRUE(on_bisector.lies_at({0, -4}, 5));

    // No circle of radius 2 reaches two points that are 6 apart, so the smallest possible one,
    // with radius 3, is expected.
    construction too_small({0.2, -3}, 2, point({-3, 0}), point({3, 0}), line({0, 9}, {0, 1}), true);
    EXPECT_EQ(too_small.solve(), LEVEL_APPROXIMATE);
    EXPECT_TRUE(too_small.lies_at({0, 0}, 3));

    // The slot fixes the radius at 2 and the centre at y = 2, where the centre line already runs.
    // Only x is free, and it stays at 7.
    construction in_slot({7, 1.5}, 1, line({0, 0}, {1, 0}), line({0, 4}, {1, 0}), line({0, 2}, {1, 0}), true);
    EXPECT_EQ(in_slot.solve(), LEVEL_APPROXIMATE);
    EXPECT_TRUE(in_slot.lies_at({7, 2}, 2));

    // The slot asks for y = 2 and the centre line for y = 3, so nothing fits.
    construction off_middle({7, 1.5}, 1, line({0, 0}, {1, 0}), line({0, 4}, {1, 0}), line({0, 3}, {1, 0}),
                            true);
    EXPECT_EQ(off_middle.solve(), LEVEL_NOT_PLACED);
}

TEST_F(circle_from_three_test, degenerate_drawings_are_not_recorded) {
    const auto recorded = [](known_geometry first, known_geometry second, known_geometry third) {
        return construction({1, 5}, 1, std::move(first), std::move(second), std::move(third), false).record();
    };
    // Three points in a row have no circle through them.
    EXPECT_EQ(recorded(point({0, 0}), point({1, 1}), point({3, 3})), NOT_RECORDABLE);
    // A circle drawn between the two concentric ones stays within 8 of the origin and cannot reach
    // the line at y = 9.
    EXPECT_EQ(recorded(circle({0, 0}, 1), line({0, 9}, {1, 0}), circle({0, 0}, 8)), NOT_RECORDABLE);
    // The drawn centre is above both parallel lines, and no circle touches both from the same
    // side. In the next case it lies between them, which gives radius 4.5 and a usable
    // orientation.
    EXPECT_EQ(recorded(point({0, 4}), line({0, 0}, {1, 0}), line({0, 1}, {-1, 0})), NOT_RECORDABLE);
    EXPECT_GT(recorded(point({0, 4}), line({0, 0}, {1, 0}), line({0, 9}, {-1, 0})), NO_ORIENTATION);
}

} // namespace
} // namespace sketch_solver
