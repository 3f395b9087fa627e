/*
 * Checks how a shape combines its raw values with the transforms laid over them. The evaluation
 * mode selects which transforms count, commit_transforms starts a new stage, and the current
 * transform collects the motions of that stage. In several tests a drawn_circle plays the
 * application: its address goes into the shape, the callbacks read it, and hand_over writes a
 * solution back. Ellipses and scalars are held to the same rules, and expected places are worked
 * out by hand from the raw values.
 */
#include "engine/base/angles.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/nodes/shapes/solve_ellipse.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/nodes/shapes/solve_scalar.h"
#include "tests/support/engine_test.h"

#include <limits>

namespace sketch_solver {
namespace {

// The tolerance is an absolute distance. If a coordinate is not a number the comparison is false,
// so such a point is reported as not near.
testing::AssertionResult is_near(vector2 actual, vector2 expected) {
    if ((actual - expected).length() < 1e-12)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "(" << actual.x << ", " << actual.y << ") instead of ("
                                       << expected.x << ", " << expected.y << ")";
}

/// The application's side of a point and of a circle.
struct drawn_circle {
    vector2 centre;
    double radius = 1.0;
};

class shapes : public engine_test {
protected:
    shapes() {
        // The lambdas capture nothing and so convert to plain function pointers. The object behind
        // `g` is the address that the shape was made with, which must be a drawn_circle for every
        // shape that reads through these callbacks.
        const auto centre = [](vector2 *out, void *g) { *out = static_cast<drawn_circle *>(g)->centre; };
        context.callbacks.point_point = centre;
        context.callbacks.circle_center = centre;
        context.callbacks.circle_radius = [](void *g) { return static_cast<drawn_circle *>(g)->radius; };
    }

    /// What the end of an evaluation does: the application takes the solution, and it is read back.
    static void hand_over(solve_geometry &shape, drawn_circle &drawn) {
        // Only the centre is written back; the drawn radius keeps its value.
        drawn.centre = shape.position();
        shape.read_from_application();
    }
};

TEST_F(shapes, each_mode_composes_its_transforms_in_order) {
    solve_point shape(vector2{1.0, 0.0});
    shape.rotate_current_by_angle(quarter_turn);
    shape.commit_transforms(false); // The clockwise quarter turn is now the way back.
    shape.translate_current({10.0, 0.0});
    set_evaluation_mode(MODE_TRIAL);
    shape.scale_current_by(2.0);

    // All cases start from the raw point (1, 0). The way back turns it to (0, -1), to which the
    // result adds 10 in x, giving (10, -1), while the trial doubles it to (0, -2). In the last
    // case the result is undone first, which gives (-9, 0), and the trial then doubles that to
    // (-18, 0).
    const std::pair<evaluation_mode, vector2> cases[] = {
        {MODE_DRAWN, {1.0, 0.0}},
        {MODE_RESULT, {11.0, 0.0}},
        {MODE_TRIAL, {2.0, 0.0}},
        {MODE_RESULT_FROM_START, {10.0, -1.0}},
        {MODE_TRIAL_FROM_START, {0.0, -2.0}},
        {MODE_TRIAL_AGAINST_RESULT, {-18.0, 0.0}},
    };
    for (const auto &[mode, expected] : cases) {
        set_evaluation_mode(mode);
        EXPECT_TRUE(is_near(shape.point(), expected)) << "mode " << mode;
        // Asking for the point without transforms must give the raw value in every mode.
        EXPECT_TRUE(is_near(shape.point(false), {1.0, 0.0}));
    }
}

TEST_F(shapes, an_absorbed_scale_gives_the_scaled_shape) {
    // The pair 0.6, 0.8 is a sine and a cosine, so the turn is exact and its squares add up to
    // one.
    transform motion = transform().set_rotation_about({2.0, 1.0}, 0.6, 0.8);
    motion.scale_about({-1.0, 4.0}, 3.0);

    solve_circle circle({1.0, 2.0}, 2.0);
    circle.translate_current({1.0, 0.0});
    circle.set_circle_radius(2.5);
    circle.apply_transform(motion);
    // The earlier shift puts the centre at (2, 2) before the motion is applied to it.
    EXPECT_TRUE(is_near(circle.circle_centre(), motion.apply_to_point({2.0, 2.0})));
    // The scale goes into the radius, 2.5 * 3 = 7.5, and the transform that remains must carry
    // none, or the size would be counted twice.
    EXPECT_NEAR(circle.circle_radius(), 7.5, 1e-12);
    EXPECT_TRUE(circle.selected_transform().is_unscaled());

    // As a target the motion is meant for the raw values.
    solve_ellipse ellipse({1.0, 2.0}, {0.0, 2.0}, 2.0, 1.0);
    ellipse.translate_current({5.0, 5.0});
    ellipse.move_current_to(motion);
    // An untouched twin supplies the raw points. The shift by (5, 5) must have dropped out of the
    // moved ellipse, since a target replaces what was there.
    const solve_ellipse drawn({1.0, 2.0}, {0.0, 2.0}, 2.0, 1.0);
    for (const double angle : {0.0, 1.0, 4.0})
        EXPECT_TRUE(
            is_near(ellipse.evaluate(angle).point, motion.apply_to_point(drawn.evaluate(angle).point)));
}

TEST_F(shapes, a_second_evaluation_starts_from_the_drawing_and_reports_only_the_difference) {
    drawn_circle drawn{{9.0, 1.0}};
    solve_point shape(&drawn);
    shape.read_from_application();
    set_evaluation_mode(MODE_RESULT_FROM_START);
    shape.translate_current({1.0, -1.0});
    hand_over(shape, drawn);

    set_evaluation_mode(MODE_TRIAL_FROM_START);
    // The commit makes the way back from the handed-over place (10, 0) to the drawing, which is
    // why the point is at (9, 1) again.
    shape.commit_transforms(true);
    EXPECT_TRUE(is_near(shape.point(), {9.0, 1.0}));
    shape.translate_current({0.5, 0.5});

    set_evaluation_mode(MODE_RESULT_FROM_START);
    shape.commit_transforms(false);
    EXPECT_TRUE(is_near(shape.point(), {9.0, 1.0}));
    // From the start (9, 1) this leads to (12, 0). The application already stands at (10, 0), so
    // the current transform must report only the remaining (2, 0).
    shape.translate_current({3.0, -1.0});
    EXPECT_TRUE(is_near(shape.current_transform().translation, {2.0, 0.0}));
    EXPECT_TRUE(is_near(shape.transform_at(TRIAL_MOTION).translation, {0.5, 0.5})) << "the trial is kept";

    // A failure leaves the application's geometry where it is.
    shape.reset_current_transform(true);
    EXPECT_TRUE(shape.current_transform().is_full_identity());
}

TEST_F(shapes, a_continuing_shape_starts_from_its_solution_less_the_recorded_steps) {
    drawn_circle drawn{{0.0, 0.0}};
    solve_point shape(&drawn);
    // Without the keep flag the next stage begins at the solution instead of the drawing.
    shape.set_keep_flag(false);
    set_evaluation_mode(MODE_RESULT_FROM_START);
    shape.translate_current({1.0, 0.0});
    // The second argument records a step. The two recorded steps add up to (0, 5), while the first
    // translation stays unrecorded.
    shape.translate_current({0.0, 2.0}, true);
    shape.translate_current({0.0, 3.0}, true);
    hand_over(shape, drawn);

    shape.commit_transforms(false);
    // The solution is (1, 5); taking back the recorded (0, 5) leaves (1, 0).
    EXPECT_TRUE(is_near(shape.point(), {1.0, 0.0}));

    const solve_point neighbour(vector2{});
    // The neighbour has recorded nothing, so the relative transform is the whole sum of the
    // recorded steps.
    EXPECT_TRUE(is_near(neighbour.relative_transform(shape).translation, {0.0, 5.0}));
}

TEST_F(shapes, a_target_becomes_the_current_transform_whatever_lies_underneath) {
    solve_line shape({1.0, 1.0}, {0.0, 2.0});
    shape.rotate_current_about({3.0, 0.0}, 0.6, 0.8);
    // The commit leaves a turned way back underneath, which the target set next has to make up
    // for.
    shape.commit_transforms(false);
    set_evaluation_mode(MODE_RESULT_FROM_START);
    shape.move_current_to(transform().set_translation({4.0, 0.0}), true);
    // The raw point (1, 1) plus the target (4, 0) gives (5, 1). The direction is the raw one at
    // unit length, with no trace of the earlier turn.
    EXPECT_TRUE(is_near(shape.line_point(), {5.0, 1.0}));
    EXPECT_TRUE(is_near(shape.line_direction(), {0.0, 1.0}));
}

TEST_F(shapes, exchanging_twice_redoes_what_was_undone) {
    solve_circle shape({1.0, 0.0}, 1.0);
    shape.rotate_current_by_angle(0.3);
    shape.commit_transforms(false);
    shape.translate_current({2.0, 0.0});
    shape.set_circle_radius(4.0);
    set_evaluation_mode(MODE_RESULT_FROM_START);
    const transform solved = shape.current_transform();

    shape.exchange_transforms();
    // After one exchange the current transform is the inverse of the solved one, so the product of
    // the two must cancel.
    EXPECT_TRUE((shape.current_transform() * solved).is_full_identity());
    shape.exchange_transforms();
    EXPECT_TRUE(is_near(shape.circle_centre(), solved.apply_to_point({1.0, 0.0})));
    // The radius takes part in the exchange too, and has to come back together with the place.
    EXPECT_DOUBLE_EQ(shape.circle_radius(), 4.0);
}

TEST_F(shapes, only_a_shape_without_values_follows_the_application_unasked) {
    drawn_circle drawn{{1.0, 2.0}, 3.0};
    // This shape holds no values and asks through the callbacks each time, whereas the circle
    // below keeps what it last read.
    const solve_geometry asking(&drawn, GRX_CIRCLE, false);
    solve_circle caching(&drawn);
    caching.read_from_application();
    drawn = {{4.0, 5.0}, 6.0};

    EXPECT_TRUE(is_near(asking.position(), {4.0, 5.0}));
    EXPECT_EQ(asking.circle_radius(), 6.0);
    EXPECT_TRUE(is_near(caching.position(), {1.0, 2.0}));
    EXPECT_EQ(caching.circle_radius(), 3.0);
    // This call goes past the kept values and asks the application directly.
    EXPECT_EQ(caching.application_circle_radius(), 6.0);
}

TEST_F(shapes, a_copy_moves_alone_and_outlives_the_copy_that_it_was_made_from) {
    solve_circle original({1.0, 0.0}, 2.0);
    original.translate_current({0.0, 1.0});
    auto first = std::make_unique<solve_geometry_copy>(original);
    first->set_circle_radius(5.0);
    // The cast selects the constructor that takes any shape, where a plain argument would select
    // the copy constructor.
    solve_geometry_copy second(static_cast<const solve_geometry &>(*first));
    // The middle copy is destroyed before the second is used, so the second must not depend on it
    // for its place or radius.
    first.reset();
    second.translate_current({2.0, 0.0});

    // The original stood at (1, 1) when it was copied, and the second copy added (2, 0) on its
    // own.
    EXPECT_TRUE(is_near(second.position(), {3.0, 1.0}));
    EXPECT_DOUBLE_EQ(second.circle_radius(), 5.0);
    EXPECT_TRUE(is_near(second.direction(), {}));
    EXPECT_TRUE(is_near(original.position(), {1.0, 1.0}));
    EXPECT_DOUBLE_EQ(original.circle_radius(), 2.0);
}

TEST_F(shapes, values_that_are_not_finite_are_noticed) {
    constexpr double infinite = std::numeric_limits<double>::infinity();
    constexpr double not_a_number = std::numeric_limits<double>::quiet_NaN();
    EXPECT_FALSE(solve_point(vector2{0.0, not_a_number}).is_finite());
    EXPECT_FALSE(solve_line({}, {infinite, 0.0}).is_finite());
    EXPECT_FALSE(solve_line({}, {not_a_number, 0.0}).is_finite());
    EXPECT_FALSE(solve_circle({}, infinite).is_finite());
    EXPECT_FALSE(solve_ellipse({}, {1.0, 0.0}, 2.0, not_a_number).is_finite());
    // A line of zero direction is degenerate but still finite, so this check must let it pass.
    EXPECT_TRUE(solve_line(vector2{}, vector2{}).is_finite());

    // The application has registered no callback for lines.
    drawn_circle drawn;
    solve_line unreadable(&drawn);
    unreadable.read_from_application();
    EXPECT_FALSE(unreadable.is_finite());
}

TEST_F(shapes, an_ellipse_has_consistent_points_derivatives_and_angles) {
    solve_ellipse ellipse({1.0, 2.0}, {3.0, 4.0}, 5.0, 2.0);
    ellipse.rotate_current_by_angle(0.7);
    ellipse.set_ellipse_minor_radius(1.0);
    // A radius of zero is ignored, and the major radius stays at 5.
    ellipse.set_ellipse_major_radius(0.0);
    EXPECT_DOUBLE_EQ(ellipse.ellipse_major_radius(), 5.0);
    // The axis vectors carry the radii as their lengths and stand at right angles, so their cross
    // product is 5 * 1. Its positive sign shows that the minor axis lies counterclockwise from the
    // major one.
    EXPECT_NEAR(cross(ellipse_major_axis(ellipse), ellipse_minor_axis(ellipse)), 5.0, 1e-12);

    constexpr double step = 1e-5;
    for (const double angle : {0.3, 2.0, 3.5, 6.0}) {
        const curve_values values = ellipse.evaluate(angle);
        const curve_values ahead = ellipse.evaluate(angle + step);
        const curve_values behind = ellipse.evaluate(angle - step);
        EXPECT_TRUE(is_near(values.point, ellipse_point_at(ellipse, angle)));
        // Central differences with a step of 1e-5 are off by roughly 1e-10, from truncation and
        // rounding alike, which leaves ample room below the bound of 1e-8.
        EXPECT_LT(((ahead.point - behind.point) / (2 * step) - values.first).length(), 1e-8);
        EXPECT_LT(((ahead.first - behind.first) / (2 * step) - values.second).length(), 1e-8);
        // The place is stretched threefold from the centre, off the curve, and must keep its
        // angle. The comparison is direct, so angles such as 6.0 must come back as positive values
        // below a full turn.
        EXPECT_NEAR(ellipse_angle_of(ellipse, 3.0 * (values.point - ellipse.position())), angle, 1e-12);
    }
}

TEST_F(shapes, a_point_on_a_flat_ellipse_has_the_parameter_of_its_place_along_it) {
    for (const auto &[major, minor] : {std::pair(2.0, 0.0), std::pair(0.0, 2.0), std::pair(1e-12, 2.0)}) {
        const solve_ellipse ellipse({1.0, 2.0}, {3.0, 4.0}, major, minor);
        for (const double angle : {0.0, 0.4, 1.5, quarter_turn, 2.5, half_turn, 4.0, 5.0}) {
            const vector2 place = ellipse_point_at(ellipse, angle);
            const double found = ellipse_angle_of(ellipse, place - ellipse.position());
            // Places are compared rather than angles, because on a flat ellipse two angles can
            // share one place: without a minor radius, 2.5 and a full turn less 2.5 coincide.
            EXPECT_TRUE(is_near(ellipse_point_at(ellipse, found), place)) << major << ' ' << angle;
        }
    }
}

// Each turn multiplies another sine and cosine into the transform, about a centre millions of
// units away. Rounding would add up over ten thousand products unless the pair were kept at unit
// length; 5e-16 allows only a few units in the last place.
TEST_F(shapes, many_small_turns_change_no_lengths) {
    solve_ellipse ellipse({3e6, 4e6}, {1.0, 0.0}, 2.0, 1.0);
    for (int turn = 0; turn < 10'000; ++turn)
        ellipse.rotate_current_about({1e6, -2e6}, std::sin(0.0007 * turn), std::cos(0.0007 * turn));
    const transform motion = ellipse.current_transform();
    EXPECT_NEAR((vector2{motion.cosine, motion.sine}).length(), 1.0, 5e-16);
}

TEST_F(shapes, a_scalar_goes_through_the_stages_like_a_radius) {
    solve_scalar scalar(nullptr, true);
    scalar.set_base(5.0);
    solve_circle circle({}, 5.0);
    const std::tuple<evaluation_mode, bool, double> stages[] = {
        {MODE_TRIAL_FROM_START, true, 7.0},
        {MODE_RESULT_FROM_START, false, 8.0},
        {MODE_TRIAL_FROM_START, true, 3.0},
        {MODE_RESULT_FROM_START, false, 2.0},
    };
    for (const auto &[mode, keep, target] : stages) {
        set_evaluation_mode(mode);
        scalar.commit_deltas(keep);
        circle.commit_transforms(keep);
        // Compared before the new target is set, this shows what the commit alone leaves behind,
        // both with and without keeping.
        EXPECT_DOUBLE_EQ(scalar.value(), circle.circle_radius());
        // The target is an absolute value, not an addition: the first stage goes from 5 to 7 by
        // setting 7.
        scalar.set_value(target);
        circle.set_circle_radius(target);
        EXPECT_DOUBLE_EQ(scalar.value(), target);
    }
    scalar.exchange_deltas();
    circle.exchange_transforms();
    EXPECT_DOUBLE_EQ(scalar.value(), circle.circle_radius());
}

} // namespace
} // namespace sketch_solver
