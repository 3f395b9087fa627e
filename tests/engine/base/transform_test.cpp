/*
 * Checks how transforms turn, compose, invert, average and hand out their parts, then how the
 * plane helpers treat extreme vectors and angles at the ends of their ranges. One fixed similarity
 * with rotation, scale and offset serves several of the tests.
 */
#include "engine/base/angles.h"
#include "engine/base/transform.h"
#include "tests/support/engine_test.h"

namespace sketch_solver {
namespace {

using transform_test = engine_test;

transform some_similarity() {
    transform result = transform().set_rotation_about({2, -1}, 3, 4);
    result.scale_about({1, 5}, 2.5);
    result.add_offset_1(0.5);
    return result;
}

TEST_F(transform_test, positive_angles_turn_clockwise_about_the_centre) {
    EXPECT_TRUE(transform().set_rotation_angle(quarter_turn).apply_to_point({1, 0}).equals({0, -1}));
    // The last two arguments act as sine and cosine of any common length: 7 and 0 make a quarter
    // turn, while 1e-9 and 0 are too short to count as a rotation.
    EXPECT_TRUE(transform().set_rotation_about({5, 5}, 7, 0).apply_to_point({6, 5}).equals({5, 4}));
    EXPECT_TRUE(transform().set_rotation_about({5, 5}, 1e-9, 0).is_identity());
}

TEST_F(transform_test, composes_right_to_left_and_inverts) {
    const transform outer = some_similarity(), inner = transform().set_rotation_about({-3, 1}, 1, -2);
    const vector2 point{0.3, 7};
    EXPECT_TRUE(
        (outer * inner).apply_to_point(point).equals(outer.apply_to_point(inner.apply_to_point(point))));
    EXPECT_TRUE((*outer.inverse() * outer).is_identity(precision::loose));

    // A zero scale cannot be undone, so the inverse comes back empty.
    transform flat;
    flat.scale = 0;
    EXPECT_FALSE(flat.inverse());
}

TEST_F(transform_test, opposite_rotations_have_a_quarter_turn_between_them) {
    const transform half_way = transform().set_average(transform().set_translation({2, 0}),
                                                       transform().set_rotation_angle(half_turn));
    // Plus and minus a quarter turn are equally half way; the negative one is expected.
    EXPECT_NEAR(half_way.angle(), -quarter_turn, 1e-12);
    EXPECT_TRUE(half_way.translation.equals({1, 0}));
}

TEST_F(transform_test, parts_are_flagged_only_when_asked_for_except_the_matrix) {
    double matrix[9], offset_1 = 0, offset_2 = 0, scale = 0;
    EXPECT_EQ(some_similarity().get_parts(nullptr, nullptr, nullptr, nullptr),
              GRX_NON_IDENTITY_TRANSFORM_MATRIX);
    EXPECT_EQ(some_similarity().get_parts(matrix, &offset_1, &offset_2, &scale),
              GRX_NON_IDENTITY_TRANSFORM_MATRIX | GRX_NON_ZERO_RADIUS_OFFSET1 | GRX_NON_UNIT_SCALE);
    // The offset is handed out divided by the scale, so only the product gives back the 0.5 that
    // was added.
    EXPECT_DOUBLE_EQ(offset_1 * scale, 0.5);
    EXPECT_NEAR(transform::from_matrix(matrix).angle(), some_similarity().angle(), 1e-15);
}

TEST(plane_arithmetic, extreme_vectors_keep_their_direction) {
    // Zero has no direction and falls back to the x axis. Squaring 1e-300 underflows and squaring
    // 1e300 overflows, so a plain root of squares would fail on the next two.
    EXPECT_EQ(unit_vector({0, 0}), (vector2{1, 0}));
    EXPECT_EQ(unit_vector({0, 1e-300}), (vector2{0, 1}));
    EXPECT_EQ(unit_vector({-1e300, 0}), (vector2{-1, 0}));
}

TEST(plane_arithmetic, angles_stay_inside_their_half_open_ranges) {
    // Adding a full turn to so small a negative angle would round to the full turn itself, which
    // lies outside the range.
    EXPECT_EQ(angle_of(-1e-300, 1), 0.0);
    EXPECT_EQ(angle_of(-0.0, -1), half_turn);
    // This range includes the positive half turn, the next one the negative.
    EXPECT_EQ(normalise_angle(-half_turn), half_turn);
    EXPECT_EQ(wrap_angle(half_turn), -half_turn);
    EXPECT_EQ(wrap_periodic(-1e-16, full_turn, 0), -1e-16);
    EXPECT_DOUBLE_EQ(wrap_periodic(-1, full_turn, 0), full_turn - 1);
}

} // namespace
} // namespace sketch_solver
