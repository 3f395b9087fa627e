/*
 * Solves for a frame, scale factors with an optional shear, that gives two dimensions their values
 * at once, then maps the drawn points and lines through it and measures the images. The fixture
 * holds the drawn shapes and the one frame that each solve overwrites, so measurements belong to
 * the latest successful solve. Cases without an answer are told apart as unsolvable or degenerate.
 */
#include "engine/curves/construction_frame.h"

#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "tests/support/engine_test.h"

namespace sketch_solver {
namespace {

using enum construction_pair;
using enum construction_result;

class construction_frame_test : public engine_test {
protected:
    // Equals the distance from `origin` only while the frame keeps (0, 0) in place.
    double mapped_length(const solve_point &end) const {
        return construction_map_point(frame, end.position()).length();
    }

    // Signed, positive when `to` lies counter-clockwise of `from`.
    double mapped_angle(const solve_line &from, const solve_line &to) const {
        const vector2 a = construction_map_point(frame, from.line_direction());
        const vector2 b = construction_map_point(frame, to.line_direction());
        return std::atan2(cross(a, b), dot(a, b));
    }

    const solve_point origin{{0, 0}}, east{{4, 1}}, north{{1, 3}};
    const solve_line across{{0, 0}, {1, 0}}, upright{{0, 0}, {0, 1}};
    // The arc cosine of zero is a right angle, so this asks for axes that stay perpendicular.
    const construction_shear square{&across, &upright, std::acos(0.0)};
    construction_frame frame;
};

TEST_F(construction_frame_test, two_lengths_get_their_values_with_or_without_a_shear) {
    const construction_shear slant{&across, &upright, 1.3};
    // The cast is needed because a braced list must have elements of a single type.
    for (const construction_shear *shear :
         {&square, &slant, static_cast<const construction_shear *>(nullptr)}) {
        ASSERT_EQ(solve_construction_case(frame, {two_points, &origin, &east, 5},
                                          {two_points, &origin, &north, 4}, shear),
                  found);
        EXPECT_NEAR(mapped_length(east), 5, 1e-9);
        EXPECT_NEAR(mapped_length(north), 4, 1e-9);
        EXPECT_FALSE(frame.is_identity());
    }
}

TEST_F(construction_frame_test, distances_from_lines_along_the_axes_give_the_factors) {
    const construction_distance height{point_and_line, &across, &north, 6, true};
    ASSERT_EQ(solve_construction_case(frame, height, {point_and_line, &east, &upright, 2}, &square), found);
    // `east` goes from 4 to 2 away from the upright line and `north` from 3 to 6 above the other,
    // hence 0.5 and 2.
    EXPECT_LT((frame.scale - vector2{0.5, 2}).length(), 1e-9);

    ASSERT_EQ(solve_construction_case(frame, height, {two_points, &origin, &east, 7}, &square), found);
    EXPECT_NEAR(frame.scale.y, 2, 1e-9);
    EXPECT_NEAR(mapped_length(east), 7, 1e-9);

    // The height alone puts `east` at y = 2, so a length of 1 is out of reach, whereas 7 leaves
    // the root of 45 for x.
    EXPECT_EQ(solve_construction_case(frame, height, {two_points, &origin, &east, 1}, &square), no_solution);
    // Both distances ask for the factor 2 in y, and nothing determines x.
    EXPECT_EQ(solve_construction_case(frame, height, {point_and_line, &across, &east, 2, true}, &square),
              degenerate);
}

TEST_F(construction_frame_test, a_line_through_the_two_points_turns_with_them) {
    const solve_line base(origin.position(), unit_vector(east.position()));
    ASSERT_EQ(solve_construction_case(frame, {two_points, &origin, &east, 5},
                                      {point_and_line, &base, &north, 3, true}, &square,
                                      construction_line::through_the_points),
              found);
    const vector2 image = construction_map_point(frame, east.position());
    EXPECT_NEAR(image.length(), 5, 1e-9);
    // The line's image runs along `image`, which has length 5, so the cross product over 5 is the
    // distance from it.
    EXPECT_NEAR(cross(image, construction_map_point(frame, north.position())) / 5, 3, 1e-9);
}

TEST_F(construction_frame_test, an_angle_is_reached_by_a_shear_or_by_shrinking_one_axis) {
    ASSERT_EQ(frame_from_shear(frame, {&across, &upright, 1.0}), found);
    EXPECT_NEAR(mapped_angle(across, upright), 1.0, 1e-12);
    // A line makes the angle zero with itself under any shear.
    EXPECT_EQ(frame_from_shear(frame, {&across, &across, 1.0}), degenerate);

    const solve_line rising({0, 0}, unit_vector({4, 3})), falling({0, 0}, unit_vector({4, -3}));
    // The drawn angle is about 1.29, so 0.5 shrinks y and 2.0 shrinks x while the larger factor
    // stays 1.
    for (const double angle : {0.5, 2.0}) {
        ASSERT_EQ(frame_from_angle(frame, square, falling, rising, angle), found);
        EXPECT_NEAR(mapped_angle(falling, rising), angle, 1e-9);
        EXPECT_EQ(std::max(frame.scale.x, frame.scale.y), 1.0);
    }
    // A negative angle would need the two lines to change sides, which positive factors cannot do.
    EXPECT_EQ(frame_from_angle(frame, square, falling, rising, -0.5), no_solution);
}

} // namespace
} // namespace sketch_solver
