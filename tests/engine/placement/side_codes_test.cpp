/*
 * Checks the codes that record on which sides of two circles, or of a circle and a line or point,
 * a distance runs. The usual path is to set a value, let help_side_code() read a code from the
 * drawing, and feed that code to the functions that compute target values, measures and offsets.
 * They must agree with each other and with the drawing. Help points, kept in the shared access,
 * influence the choice of code and are moved along after a solve.
 */
#include "engine/placement/sides/side_codes.h"

#include "engine/curves/curve_handle.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/sides/help_points.h"
#include "tests/support/engine_test.h"

namespace sketch_solver {
namespace {

class side_codes_test : public engine_test {
protected:
    side_codes_test() {
        // The record is created before its flags are initialised. The access has no ends, so the
        // shapes are passed to each call instead.
        access.ensure_record();
        access.init_flags();
    }

    void give_help(const solve_geometry &shape, vector2 place) {
        // Adds help only once per shape, so a later call in a loop moves the existing point
        // instead of piling up a second one.
        if (!access.has_help(shape))
            access.add_help(shape);
        access.help_handle(shape)->set_point(place);
    }

    dimension_value_access access{nullptr, nullptr, GRX_DISTANCE};
};

TEST_F(side_codes_test, flips_stay_within_their_family) {
    EXPECT_EQ(decode_side_code(0), (side_signs{0, 0, 1}));
    EXPECT_EQ(decode_side_code(72), (side_signs{-1, -1, -1}));
    // Some flips lead from one named arrangement to another, so the result has to be a valid code
    // again and not merely a changed sign.
    EXPECT_EQ(flip_side_code(CIRCLES_APART, side_sign::all), CIRCLES_OVERLAPPING);
    EXPECT_EQ(flip_side_code(FIRST_CENTRE_INSIDE, side_sign::third), SECOND_CIRCLE_INSIDE);
    EXPECT_EQ(flip_side_code(70, side_sign::first), 71);
}

// Whatever the code of a drawing is, the distance that the drawing shows must lead back to that drawing.
TEST_F(side_codes_test, every_pair_of_circles_is_reproduced_from_its_code) {
    struct drawing {
        double first_radius, second_radius, centres, gap;
        circle_pair code;
    };
    for (const drawing &each :
         {drawing{2, 3, 10, 5, CIRCLES_APART}, drawing{8, 3, 10, 1, CIRCLES_OVERLAPPING},
          drawing{8, 3, 6, 1, SECOND_CENTRE_INSIDE}, drawing{3, 8, 6, 1, FIRST_CENTRE_INSIDE},
          drawing{8, 3, 1, 4, SECOND_CIRCLE_INSIDE}, drawing{3, 8, 1, 4, FIRST_CIRCLE_INSIDE}}) {
        SCOPED_TRACE(each.code);
        const solve_circle first({0, 0}, each.first_radius), second({0, each.centres}, each.second_radius);
        // The value has to be set before the code is read, as both come from the same access.
        access.set_value(each.gap);
        const int code = help_side_code(first, second, access);
        EXPECT_EQ(code, each.code);

        const target_value target = dimension_target_value(code, first, second, access);
        EXPECT_TRUE(target.attainable);
        // Runs the dimension backwards: from the gap and the code to the distance between centres.
        EXPECT_DOUBLE_EQ(target.value, each.centres);
        EXPECT_DOUBLE_EQ(*measure_with_help(first, second, access, code, std::nullopt), each.gap);

        // Each circle takes its turn as the unknown. For the first row, 10 - 3 - 5 gives back the
        // radius 2, and 10 - 3 - 2 gives back the gap 5.
        for (const bool is_first : {true, false}) {
            const solve_circle &own = is_first ? first : second, &known = is_first ? second : first;
            EXPECT_TRUE(tangency_satisfied(own, known, access, code, is_first));
            EXPECT_DOUBLE_EQ(signed_circle_gap(own, known, code, is_first),
                             signed_rim_offset(known, each.gap, is_first, code));
            EXPECT_DOUBLE_EQ(signed_offset_of(code, is_first, each.centres, known.circle_radius(), each.gap),
                             own.circle_radius());
            EXPECT_DOUBLE_EQ(signed_circle_offset(own, code, is_first, each.centres, known.circle_radius()),
                             each.gap);
        }
    }
}

TEST_F(side_codes_test, a_distance_larger_than_the_overlap_allows_is_not_attainable) {
    // Overlapping by 5 with radii 2 and 3 would bring the centres together, 2 + 3 - 5 = 0, and
    // then the smaller circle would lie inside the larger one.
    access.set_value(5);
    const solve_circle first({0, 0}, 2), second({4, 0}, 3);
    EXPECT_FALSE(dimension_target_value(CIRCLES_OVERLAPPING, first, second, access).attainable);
}

TEST_F(side_codes_test, help_points_choose_the_sides_between_which_a_distance_runs) {
    const solve_circle first({0, 0}, 2), second({10, 0}, 3);
    for (const double first_x : {2.0, -2.0}) {
        for (const double second_x : {7.0, 13.0}) {
            // The help points lie a little off the rims, so it is their side that counts and not
            // their exact place.
            give_help(first, {first_x, 0.5});
            give_help(second, {second_x, -1});
            // The distances are 5, 11, 9 and 15, yet each must lead to centres 10 apart.
            access.set_value(second_x - first_x);
            const int code = help_side_code(first, second, access);
            EXPECT_DOUBLE_EQ(dimension_target_value(code, first, second, access).value, 10.0);
            EXPECT_DOUBLE_EQ(*measure_with_help(first, second, access, code, std::nullopt),
                             second_x - first_x);
            // Only the sides that face each other, at 2 and 7, give a code that is consistent with
            // the drawing.
            EXPECT_EQ(side_code_consistent(first, second, code, access), first_x == 2.0 && second_x == 7.0);
        }
    }
}

TEST_F(side_codes_test, without_help_the_far_side_does_not_satisfy_a_distance) {
    const solve_circle circle({0, 0}, 2);
    const solve_point point(vector2{1, 0});
    const int code = help_side_code(circle, point, access);
    // The point is 1 from the near side of the rim and 3 from the far side. Passing 3.0 must not
    // tempt the measure into taking the far side.
    EXPECT_DOUBLE_EQ(*measure_with_help(circle, point, access, code, 3.0), 1.0);
}

TEST_F(side_codes_test, help_points_move_to_the_contact_after_a_solve) {
    solve_circle circle({6, 2.5}, 2);
    const solve_line line({0, 0}, {1, 0});
    // Help at the bottom of the circle, the side that faces the line.
    give_help(circle, {6, 0.5});
    const int code = help_side_code(circle, line, access);
    EXPECT_EQ(code, 86);

    circle.rotate_current_about({6, 2.5}, 0.0, -1.0); // The help point travels to the top.
    // The centre moves to (3, 2), which makes the circle of radius 2 touch the line at (3, 0).
    circle.translate_current({-3, -0.5});
    // The code was taken before the motion and still describes the contact, although the help
    // point is now on the side away from the line.
    EXPECT_TRUE(tangency_satisfied(circle, line, access, code, true));
    update_help_points(circle, line, access, code, 0.0);
    // The turned help point would be at (3, 4); the update has to bring it down to the contact.
    EXPECT_LT((access.help_point(circle) - vector2{3, 0}).length(), 1e-12);
}

} // namespace
} // namespace sketch_solver
