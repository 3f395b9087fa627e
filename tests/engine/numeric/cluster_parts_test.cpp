/*
 * Tests pieces of the numeric solver one at a time: the scale of a cluster, the stepper, the
 * inequalities, and the classification of a single geometry. A test places geometries and joins
 * them through the fixture, then calls build_stage, and only after that creates a stepper, whose
 * step is either written by hand or computed by the driver. Tests that loop over examples call
 * clear first, so that each example starts from an empty cluster.
 */
#include "engine/numeric/cluster/cluster_builder.h"
#include "engine/numeric/cluster/local_cluster.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/inequality_entry.h"
#include "engine/numeric/iteration/newton_driver.h"
#include "engine/numeric/linear/sparse_matrix.h"
#include "tests/engine/numeric/equation_fixture.h"

namespace sketch_solver {
namespace {

class cluster_parts : public equation_fixture {
protected:
    void build_stage() {
        cluster->set_scale();
        ASSERT_TRUE(cluster_builder(*cluster).build_stage_equations(false));
    }
};

/// Keeps the x of a point at or below a limit.
class upper_bound final : public inequality_entry {
public:
    upper_bound(equation_list &list, const g_node &point, double most)
        : inequality_entry(list), bounded(point), limit(most) {}

    equation_kind kind() const override { return equation_kind::general; }
    // The two thresholds form a band around the limit: an inactive entry exceeds it only above
    // 1e-9, an active one until it falls to -1e-9. Rounding at the limit therefore cannot switch
    // the entry on and off.
    bool exceeds_bound() const override { return excess() > (is_active() ? -1e-9 : 1e-9); }
    equation *bounded_equation() const override { return nullptr; }
    void measure_variable() override {}
    void add_residuals(dense_vector &residuals) override { residuals[first_row] = excess(); }
    void add_derivatives(sparse_matrix &jacobian, dense_vector &) override {
        // The residual is x less a constant, so its derivative by x is 1, and no other column is
        // touched.
        jacobian(first_row, var_column(*bounded.cluster_record, COMPONENT_X)) += 1.0;
    }
    bool is_satisfied(const dense_vector &, double, double) const override { return excess() < 1e-9; }

private:
    double excess() const { return bounded.shape->point().x - limit; }

    const g_node &bounded;
    double limit;
};

TEST_F(cluster_parts, the_scale_is_that_of_the_box_around_points_and_rims) {
    point(13, 14);
    circle({10, 10}, 1);
    line({500, 500}, {1, 0});
    cluster->set_scale();
    // The box runs from 9 to 13 in x, the rim reaching down to 9, and from 9 to 14 in y. Its
    // longer side is 5; with the origin included it grows to 14. The line at (500, 500) has no
    // extent to measure and does not count.
    EXPECT_DOUBLE_EQ(cluster->scale, 5.0);
    EXPECT_DOUBLE_EQ(cluster->scale_with_origin, 14.0);
    EXPECT_EQ(cluster->centre, (vector2{11, 11.5}));
}

TEST_F(cluster_parts, no_step_collapses_a_radius) {
    context.linear_resolution = 0.01;
    // The step of -2 is taken whole from 3.0 to 1.0. From 1.0 it would pass zero, so it is cut
    // short at 0.28. From 0.05 the radius stops at 0.02, twice the resolution, and its variable is
    // fixed there.
    for (const auto &[drawn, reached] : {std::pair(3.0, 1.0), {1.0, 0.28}, {0.05, 0.02}}) {
        clear();
        g_node &shrinking = circle({0, 0}, drawn);
        radius(shrinking, 1.0);
        build_stage();
        cluster_stepper stepper(*cluster);
        stepper.step[var_column(*shrinking.cluster_record, COMPONENT_RADIUS)] = -2.0;
        ASSERT_EQ(stepper.take_whole_step({.bounded = false}), step_outcome::taken);
        EXPECT_NEAR(shrinking.shape->circle_radius(), reached, 1e-12);
        EXPECT_EQ(var_fixed(*shrinking.cluster_record, COMPONENT_RADIUS), reached < 0.022);
    }
}

TEST_F(cluster_parts, an_inequality_counts_only_once_it_is_violated) {
    // Growing from length 5 to 10 along its own direction takes the point from (3, 4) to (6, 8). A
    // limit of 7 does not interfere; a limit of 5 holds x at 5 and lets y make up the length.
    for (const auto &[limit, reached_x] : {std::pair(7.0, 6.0), {5.0, 5.0}}) {
        clear();
        g_node &anchor = point(0, 0);
        g_node &moving = point(3, 4);
        join(anchor, moving, GRX_DISTANCE, 10.0);
        build_stage();
        new upper_bound(cluster->inequalities, moving, limit);
        cluster_stepper stepper(*cluster);
        EXPECT_TRUE(has_converged(newton_driver(stepper, {}).run()));
        EXPECT_NEAR(moving.shape->point().x, reached_x, 1e-9);
        EXPECT_NEAR(moving.shape->point().length(), 10.0, 1e-9);
    }
}

TEST_F(cluster_parts, an_inequality_oscillates_from_its_eleventh_switch_in_a_row) {
    auto &entry = *new upper_bound(cluster->inequalities, point(0, 0), 1.0);
    for (int switches = 1; switches <= 11; ++switches) {
        entry.note_state(switches % 2 == 1);
        EXPECT_EQ(entry.is_oscillating(), switches == 11);
    }
    // The eleventh state was also true, so this call is no switch, and it ends the row.
    entry.note_state(true);
    EXPECT_FALSE(entry.is_oscillating());
}

TEST_F(cluster_parts, a_local_cluster_classifies_a_geometry_by_its_ties_to_known_ones) {
    struct example {
        bool is_line;
        int angles;
        int distances;
        local_cluster_class expected;
    };
    // A line has two freedoms, one for its direction and one for its offset. A surplus angle can
    // be left aside, but a surplus distance cannot, and neither can a third distance to a point.
    for (const example &each : {example{true, 1, 1, local_cluster_class::solvable},
                                {true, 2, 1, local_cluster_class::solvable_with_first_angle},
                                {true, 1, 2, local_cluster_class::unsolvable},
                                {false, 0, 2, local_cluster_class::solvable},
                                {false, 0, 3, local_cluster_class::unsolvable}}) {
        clear();
        g_node &start = each.is_line ? line({0, 0}, {1, 0}) : point(0, 0);
        start.init_freedom_count();
        for (int i = 1; i <= each.angles; ++i)
            join(start, line({0, 0}, {0.6, 0.8}), GRX_ANGLE, i);
        // The known points differ in x, so that no two distances are measured from the same place.
        for (int i = 1; i <= each.distances; ++i)
            join(start, point(i, 2), GRX_DISTANCE, 2.0);
        EXPECT_EQ(local_cluster(&start).classify(), each.expected);
    }
}

} // namespace
} // namespace sketch_solver
