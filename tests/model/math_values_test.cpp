/*
 * Checks plane geometry values: unit directions, angles between vectors, boxes and affine maps.
 * Expected results are worked out by hand or derived from the random input itself. Maps are built
 * by map_of from six coefficients and tried through image, so the coefficient order fixed there
 * underlies the later tests.
 */
#include "model/QEBQZMathBox.h"
#include "model/QEBQZMathTransformation.h"
#include "tests/support/geometry_test.h"

#include <array>

namespace {

using math_values = geometry_test;

// The first pair is the image of the x axis, the second that of the y axis and the third the
// shift: {3, 0, 0, 4, 9, 9} takes the point (1, 1) to (12, 13).
QEBQZMathTransformation map_of(const std::array<double, 6> &coefficients) {
    QEBQZMathTransformation map;
    map.SetCoef(coefficients.data());
    return map;
}

// ApplyTransfo changes its argument in place, so the value is taken by copy and the caller's own
// stays as it was.
template <class Value>
Value image(const QEBQZMathTransformation &map, Value value) {
    map.ApplyTransfo(value);
    return value;
}

TEST_F(math_values, a_direction_stays_a_unit_vector) {
    EXPECT_TRUE(is_near(QEBQZMathDirection(3, -4), {0.6, -0.8}));
    // The square of 3e200 overflows a double, so the length cannot come from a plain sum of
    // squares.
    EXPECT_TRUE(is_near(QEBQZMathDirection(-3e200, 4e200), {-0.6, 0.8}));
    // A length of 1e-13 counts as zero, and a direction without length falls back to (1, 0).
    EXPECT_TRUE(is_near(QEBQZMathDirection(0, 1e-13), {1, 0}));
    QEBQZMathDirection direction = QEBQZMathJ;
    // (0, 1) + (4, 2) gives (4, 3), which is brought back to length 1.
    direction += QEBQZMathVector(4, 2);
    EXPECT_TRUE(is_near(direction, {0.8, 0.6}));
    EXPECT_TRUE(is_near(-direction, {-0.8, -0.6}));
    direction -= direction;
    EXPECT_TRUE(is_near(direction, {1, 0}));
}

TEST_F(math_values, angles_run_counter_clockwise_within_one_turn) {
    for (int i = 0; i < 100; ++i) {
        const double from = any_angle(), turn = any_angle();
        EXPECT_NEAR((3 * direction_at(from)).AngleTo(0.1 * direction_at(from + turn)), turn, 1e-12);
    }
    // For a negative zero in y, plain atan2 gives minus pi; the result has to be plus pi all the
    // same.
    EXPECT_EQ(QEBQZMathI.AngleTo({-1, -0.0}), QEBPI);
    EXPECT_EQ(QEBQZMathI.AngleTo({-0.0, -0.0}), 0);
    // The angle of -1e-20 plus a full turn rounds to exactly one turn, which lies outside the
    // half-open range.
    EXPECT_LT(QEBQZMathI.AngleTo({1, -1e-20}), QEB2PI);
}

TEST_F(math_values, special_angles_hold_within_the_tolerance) {
    const struct {
        double angle;
        int relation;
    } cases[] = {{0.009, RELATION_PARALLEL},
                 {0.011, RELATION_NONE},
                 {QEBPI - 0.009, RELATION_PARALLEL},
                 {-QEBPIBY2 + 0.009, RELATION_PERPENDICULAR},
                 {QEBPIBY2 + 0.011, RELATION_NONE}};
    for (const auto &[angle, relation] : cases) {
        const QEBQZMathDirection first = direction_at(1), second = direction_at(1 + angle);
        EXPECT_EQ(SpecialAngle(first, second, 0.01), relation) << angle;
        EXPECT_EQ(SpecialAngle(50 * first, 0.1 * second, 0.01), relation) << angle;
        EXPECT_EQ(SpecialAngle(segment({0, 0}, first), segment({0, 0}, second), 0.01), relation) << angle;
    }
    // A tolerance of 0 still accepts an exact right angle, so the bound itself counts as inside.
    EXPECT_EQ(SpecialAngle(QEBQZMathI, QEBQZMathJ, 0), RELATION_PERPENDICULAR);
    EXPECT_EQ(SpecialAngle(QEBQZMathVector(0, 0), QEBQZMathVector(1, 0), 0.01), RELATION_NONE);
}

TEST_F(math_values, a_box_includes_its_border) {
    QEBQZMathBox box;
    box.AddInside({2, -1});
    // A new box already reaches y = 0: after (2, -1) is added, y runs from -1 to 0.
    EXPECT_TRUE(box.IsInside({2, 0}));
    EXPECT_FALSE(box.IsInside({1, 0.001}));
    EXPECT_TRUE(box.IsIntersecting(QEBQZMathBox(2, 3, -5, 5)));
    EXPECT_FALSE(box.IsIntersecting(QEBQZMathBox(-5, 5, -3, -1.001)));
}

TEST_F(math_values, transformations_are_classified) {
    const double cosine = std::cos(0.7), sine = std::sin(0.7);
    // The ratio is negative for maps that mirror, as in {0, 2, 2, 0}, whose determinant is -4 and
    // ratio -2. The last three rows stretch unequally, shear and flatten the plane, so they have
    // no ratio.
    const struct {
        std::array<double, 6> coefficients;
        bool is_translation;
        bool is_symmetry;
        double ratio; ///< 0 when it is no similitude
    } cases[] = {{{1, 0, 0, 1, 3, 4}, true, false, 1},
                 {{cosine, sine, -sine, cosine, 3, 4}, false, false, 1},
                 {{1, 1e-7, -1e-7, 1, 0, 0}, false, false, 1},
                 {{cosine, sine, sine, -cosine, 3, 4}, false, true, -1},
                 {{0, 2, 2, 0, 0, 0}, false, false, -2},
                 {{5e3 * cosine, 5e3 * sine, -5e3 * sine, 5e3 * cosine, 0, 0}, false, false, 5e3},
                 {{2, 0, 0, 0.5, 0, 0}, false, false, 0},
                 {{1, 0, 1, 1, 0, 0}, false, false, 0},
                 {{1, 2, 2, 4, 0, 0}, false, false, 0}};
    for (const auto &test : cases) {
        SCOPED_TRACE(&test - cases);
        const QEBQZMathTransformation map = map_of(test.coefficients);
        double ratio = 0;
        EXPECT_EQ(map.IsSimilitude(ratio), test.ratio != 0);
        EXPECT_NEAR(ratio, test.ratio, 1e-9);
        EXPECT_EQ(map.IsTranslation(), test.is_translation);
        EXPECT_EQ(map.IsSymmetry(), test.is_symmetry);
        const auto &c = test.coefficients;
        EXPECT_TRUE(is_near(image(map, QEBQZMathPoint(1e3, 2)),
                            {1e3 * c[0] + 2 * c[2] + c[4], 1e3 * c[1] + 2 * c[3] + c[5]}, 1e-8));
    }
}

TEST_F(math_values, a_rotation_turns_points_vectors_and_directions) {
    const QEBQZMathTransformation turn(QEBQZMathPoint(2, 1), QEBPIBY2);
    // (5, 1) lies 3 to the right of the centre (2, 1), so a quarter turn puts it 3 above.
    EXPECT_TRUE(is_near(image(turn, QEBQZMathPoint(5, 1)), {2, 4}));
    EXPECT_TRUE(is_near(image(turn, QEBQZMathVector(5, 1)), {-1, 5}));
    EXPECT_TRUE(is_near(image(map_of({3, 0, 0, 4, 9, 9}), QEBQZMathDirection(1, 1)), {0.6, 0.8}));

    double matrix[3][3];
    turn.GetTransfoH(matrix);
    EXPECT_NEAR(matrix[0][1], -1, 1e-12);
    // The last column holds the shift: the centre (2, 1) turns to (-1, 2), and 2 - (-1) = 3 brings
    // it back.
    EXPECT_NEAR(matrix[0][2], 3, 1e-12);
    QEBQZMathTransformation copy;
    copy.SetTransfoH(matrix);
    EXPECT_TRUE(is_near(image(copy, QEBQZMathPoint(5, 1)), {2, 4}));
}

TEST_F(math_values, products_and_inverses_agree_with_applying_in_turn) {
    const auto any_map = [&](bool is_shift) {
        if (is_shift)
            return QEBQZMathTransformation(any_point());
        // These ranges keep the determinant at 1 or more, because the product of the second and
        // third coefficients is not positive. The map can therefore be inverted.
        return map_of(
            {uniform(1, 2), uniform(-2, 0), uniform(0, 2), uniform(1, 2), uniform(-9, 9), uniform(-9, 9)});
    };
    for (int i = 0; i < 40; ++i) {
        // Four successive rounds give the four pairings of shift and general map.
        const QEBQZMathTransformation first = any_map(i % 2 == 0), second = any_map(i % 4 < 2);
        const QEBQZMathPoint point = any_point();
        EXPECT_TRUE(is_near(image(second * first, point), image(second, image(first, point))));
        EXPECT_TRUE(is_near(image(first.Inverse(), image(first, point)), point));
    }
    // The determinant 1 * 4 - 2 * 2 is 0; the inverse of such a map leaves points where they are.
    EXPECT_TRUE(is_near(image(map_of({1, 2, 2, 4, 5, 6}).Inverse(), QEBQZMathPoint(7, 8)), {7, 8}));
}

} // namespace
