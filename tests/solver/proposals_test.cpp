// The model's answers to what an engine proposes.

#include "solver/QEBQZConstraintManager.h"
#include "solver/QEBQZFrustumConstraint.h"
#include "tests/solver/host_sketch.h"

namespace sketch_solver::testing_host {
namespace {

using callbacks = QEBQZFrustumConstraint;

// Calls the engine's callbacks directly while an engine operation is under way. inside_engine()
// swaps one entry of the callback table and adds a geometry, which makes the engine run the test's
// lambda.
class proposal : public host_sketch {
protected:
    /// Runs `proposals` where the engine would make them: inside one of its operations.
    void inside_engine(std::function<void()> proposals) {
        // The table entry is a lambda without captures, so it cannot carry the proposals itself
        // and finds them in this static.
        static std::function<void()> pending;
        pending = std::move(proposals);
        editor();
        dimension_system &engine = *model->GetConstraintManager()->GetEngine();
        frustum_functions table;
        // The present table is read first, so that g_identify alone changes and the other entries
        // stay as they were.
        engine.enquire_frustum_functions(&table);
        table.g_identify = [](void *) { return pending(), GRX_HUB; };
        engine.register_frustum_functions(&table);
        ASSERT_EQ(engine.add_g(this), nullptr);
    }
    static double weight(dimension_type_code type, double value, const QEBQZElementH &first,
                         const QEBQZElementH &second) {
        return callbacks::autodim_weight(type, value, first.Get(), second.Get(), nullptr, nullptr, 0, 0);
    }
};

TEST_F(proposal, of_parallel_lines_ties_them_to_the_axis_that_one_is_tied_to) {
    const QEBQZLineBdH lines[] = {line({0, 1}, {1, 1}), line({0, 2}, {1, 2}), line({0, 3}, {1, 3})};
    // Only the middle line is tied to an axis. All three must end up parallel to the other axis,
    // which makes three constraints and leaves none between the lines themselves.
    relate(Perpendicularity, lines[1], vertical());
    void *members[] = {lines[0].Get(), lines[1].Get(), lines[2].Get()};
    inside_engine([&] { callbacks::deduced_class(GRX_PARALLEL, 3, nullptr, members); });
    for (const QEBQZLineBdH &member : lines)
        EXPECT_FALSE(QEBQZConstraintIterator::Find(horizontal(), member, Parallelism).IsNull());
    EXPECT_EQ(members_of(model, QEBQZParallel_Type).size(), 3U);
}

TEST_F(proposal, of_a_class_skips_what_is_implied) {
    const QEBQZCartesianPointH points[] = {point(1, 1), point(1, 1), point(1, 1)};
    // Points 1 and 2 already coincide, so tying point 0 to point 1 implies the tie to point 2,
    // which must not be made.
    relate(Coincidence, points[1], points[2]);
    void *members[] = {points[0].Get(), points[1].Get(), points[2].Get()};
    inside_engine([&] { callbacks::deduced_class(GRX_IDENTICAL, 3, nullptr, members); });
    EXPECT_TRUE(QEBQZConstraintIterator::AreConstrained(points[0], points[1]));
    EXPECT_FALSE(QEBQZConstraintIterator::AreConstrained(points[0], points[2]));
}

TEST_F(proposal, of_a_distance_brings_its_value_and_its_help_point) {
    const auto ring = circle(0, 0, 2);
    const auto beside = point(9, 0);
    const vector2 far_side{-2, 0};
    inside_engine([&] {
        // From the far side at x = -2 to the point at x = 9 is 11; from the near side it would be
        // 7.
        callbacks::automatic_dimension(GRX_DISTANCE, 11, nullptr, nullptr, ring.Get(), beside.Get(),
                                       &far_side, nullptr, 0, 0);
    });
    const QEBQZConstraintH made = QEBQZConstraintIterator::Find(ring, beside, Distance);
    ASSERT_FALSE(made.IsNull());
    EXPECT_EQ(made->GetValue(), 11);
    double help[2];
    ASSERT_EQ(made->GetHelpPoint(ring, help), S_OK);
    EXPECT_EQ(help[0], -2);
}

TEST_F(proposal, weights_prefer_what_a_designer_would_dimension) {
    const auto start = point(0, 0), end = point(10, 0), over_middle = point(5, 3), over_end = point(10, 3);
    // The side from (10, 0) to (5, 3) points at about 2.6 radians, the angle weighed below. The
    // line apart has the same slope but shares no end point with the base.
    const auto base = side(start, end), joined = side(end, over_middle), apart = line({0, 9}, {5, 6});
    EXPECT_LT(weight(GRX_RADIUS, 1, base, {}), 0) << "no engine is asking";
    inside_engine([&] {
        EXPECT_DOUBLE_EQ(weight(GRX_DISTANCE, 10, start, end),
                         20 * weight(GRX_DISTANCE, 10, start, over_end));
        // The point above the middle has its foot inside the base, the other one above the very
        // end.
        EXPECT_NEAR(weight(GRX_DISTANCE, 3, over_middle, base), 21 * weight(GRX_DISTANCE, 3, base, over_end),
                    1e-9);
        EXPECT_DOUBLE_EQ(weight(GRX_ANGLE, 2.6, base, joined), 2 * weight(GRX_ANGLE, 2.6, base, apart));
        // Angles that mean parallel or perpendicular must not earn a positive weight as
        // dimensions.
        for (const double square : {0.0, QEBPIBY2, QEBPI})
            EXPECT_LE(weight(GRX_ANGLE, square, base, apart), 0);
    });
}

} // namespace
} // namespace sketch_solver::testing_host
