/*
 * Checks the rows that equations add to a numeric cluster: their count, their residuals and their
 * first and second derivatives. Most tests join geometry at places worked out by hand, so that the
 * drawing already satisfies the constraints, and then call `expect_exact_rows`. That call builds
 * the cluster, compares the derivatives with central differences at two places and clears the
 * sketch, so one test can go through several sketches. The helpers share the cluster, which each
 * of them moves, and `step_bounds`, which the first-derivative pass fills and the second
 * derivatives read. Tests that need a deliberately unsatisfied sketch build it themselves and read
 * the residuals directly.
 */
#include "engine/base/angles.h"
#include "engine/numeric/equations/general_equation.h"
#include "tests/engine/numeric/equation_fixture.h"

#include <cmath>
#include <limits>

namespace sketch_solver {
namespace {

class equation_rows : public equation_fixture {
protected:
    /// The sketch as drawn must satisfy all rows. There and at a place well away from it, the first and
    /// second derivatives must be those of the residuals.
    void expect_exact_rows(int rows) {
        // The build hands out rows and columns, so whatever a test changes in its records must be
        // set before this call.
        ASSERT_TRUE(build());
        ASSERT_EQ(cluster->rows, rows);
        EXPECT_LT(std::sqrt(residuals().squared_norm()), 1e-12);
        // The vector of zeros stands for the sketch as drawn, since unknowns count as
        // displacements from it.
        expect_derivatives_at(dense_vector(cluster->unknowns));
        expect_derivatives_at(disturbance());
        // Without this the next sketch of the same test would add its rows to these, and its
        // expected count would be wrong.
        clear();
    }

    // Gives each unknown a different, repeatable value within 0.4 of zero: about 0.34, -0.06 and
    // -0.25 for the first three. Unequal values keep terms from cancelling as they might in a
    // regular figure.
    dense_vector disturbance() const {
        dense_vector unknowns(cluster->unknowns);
        for (int i = 0; i < unknowns.length(); ++i)
            unknowns[i] = 0.4 * std::sin(1.0 + 2.3 * i);
        return unknowns;
    }

    // The first derivatives must come first: their check sizes and fills `step_bounds`, which
    // `add_second_derivatives` is given.
    void expect_derivatives_at(const dense_vector &place) {
        expect_first_derivatives_at(place);
        for (equation *each : cluster->equations.members<equation>())
            for (int row = 0; row < each->row_count; ++row)
                expect_second_derivatives_at(place, *each, row);
    }

    // Leaves the cluster at `place` and `step_bounds` filled anew, so callers that need another
    // place must move there themselves. Some callers want only the bounds and drop the matrix.
    sparse_matrix jacobian_at(const dense_vector &place) {
        move_to(place);
        sparse_matrix jacobian(cluster->rows, cluster->unknowns);
        step_bounds.resize(cluster->unknowns);
        // Starts from a large value at every call, so that no bound from an earlier place remains.
        step_bounds.fill(1e3);
        for (equation *each : cluster->equations.members<equation>())
            each->add_derivatives(jacobian, step_bounds);
        return jacobian;
    }

    dense_vector step_bounds;

private:
    // With central differences the truncation error goes with the square of this, about 1e-10, and
    // rounding adds about 1e-11 for values near one. Both stay well below the tolerance of 1e-7.
    static constexpr double step = 1e-5;

    // Takes the place by value, so the caller's vector keeps its entries for the next unknown.
    static dense_vector shifted(dense_vector place, int unknown, double shift) {
        place[unknown] += shift;
        return place;
    }

    dense_vector residuals_at(const dense_vector &place) {
        move_to(place);
        return residuals();
    }

    void expect_first_derivatives_at(const dense_vector &place) {
        // Taken before the loop, because every call of `residuals_at` moves the cluster away from
        // `place`.
        const sparse_matrix jacobian = jacobian_at(place);
        for (int unknown = 0; unknown < cluster->unknowns; ++unknown) {
            const dense_vector ahead = residuals_at(shifted(place, unknown, step));
            const dense_vector behind = residuals_at(shifted(place, unknown, -step));
            for (int row = 0; row < cluster->rows; ++row)
                EXPECT_NEAR(jacobian(row, unknown), (ahead[row] - behind[row]) / (2.0 * step), 1e-7)
                    << "row " << row << ", unknown " << unknown;
        }
    }

    // Compares one row's second derivatives with differences of its first derivatives. The weight
    // and the earlier sum show that the equation scales its contribution and adds it to what the
    // matrix holds: a second derivative of 0.5 on the diagonal must give 5 - 0.6 * 0.5 = 4.7.
    void expect_second_derivatives_at(const dense_vector &place, equation &source, int row) {
        constexpr double weight = -0.6;
        constexpr double earlier_sum = 5.0;
        // The first-derivative check, or the previous row's loop below, has left the cluster at a
        // shifted place.
        move_to(place);
        sparse_matrix hessian(cluster->unknowns, cluster->unknowns);
        for (int i = 0; i < cluster->unknowns; ++i)
            hessian(i, i) = earlier_sum;
        source.add_second_derivatives(hessian, step_bounds, row, weight);

        // `row` counts within the equation, while the Jacobian is indexed by rows of the whole
        // cluster.
        const int cluster_row = source.first_row + row;
        for (int i = 0; i < cluster->unknowns; ++i) {
            const sparse_matrix ahead = jacobian_at(shifted(place, i, step));
            const sparse_matrix behind = jacobian_at(shifted(place, i, -step));
            // Runs over all pairs, not just one triangle, so the equation must fill both halves of
            // the symmetric matrix.
            for (int j = 0; j < cluster->unknowns; ++j) {
                const double expected = (ahead(cluster_row, j) - behind(cluster_row, j)) / (2.0 * step);
                EXPECT_NEAR(hessian(i, j), weight * expected + (i == j ? earlier_sum : 0.0), 1e-7)
                    << "row " << cluster_row << ", unknowns " << i << " and " << j;
            }
        }
    }
};

// Of unit length, since 0.36 + 0.64 = 1, so the arguments of `direction` and `place` are true
// lengths.
constexpr vector2 slanted{0.6, 0.8};
constexpr vector2 to_the_right = slanted.perpendicular();
constexpr vector2 base{1.0, 2.0};

/// In the frame of the slanted line through `base`.
constexpr vector2 direction(double along, double right) { return along * slanted + right * to_the_right; }
// The second argument is the signed distance from the slanted line: `place(2, 3)` lies 3 away from
// it and `place(2, -3)` is its mirror image.
constexpr vector2 place(double along, double right) { return base + direction(along, right); }

// The centres (1, 2) and (4, 6) are 5 apart, and each value follows from that and the radii.
// Circles apart give 5 - 1 - 2 = 2, overlapping ones 4 + 3 - 5 = 2, one inside the other 9 - 5 - 1
// = 3, and one with only its centre inside 5 + 2 - 6 = 1. The directly encoded 8 is 5 + 1 + 2. In
// the last case code 0 leaves the radii out, so the value is the 5 between the centres.
TEST_F(equation_rows, distances_between_points_and_rims_with_table_and_direct_codes) {
    const struct {
        double first_radius;
        double second_radius;
        int code;
        double value;
    } cases[] = {
        {0, 0, 0, 5},
        {0, 2, CIRCLES_APART, 3},
        {7, 0, SECOND_CIRCLE_INSIDE, 2},
        {1, 2, CIRCLES_APART, 2},
        {4, 3, CIRCLES_OVERLAPPING, 2},
        {6, 2, SECOND_CENTRE_INSIDE, 1},
        {2, 6, FIRST_CENTRE_INSIDE, 1},
        {9, 1, SECOND_CIRCLE_INSIDE, 3},
        {1, 9, FIRST_CIRCLE_INSIDE, 3},
        {1, 2, encode_side_code(true, {1, -1, 1}), 8},
        {1, 9, encode_side_code(true, {-1, -1, -1}), 3},
        {1, 2, 0, 5},
    };
    // A radius of zero in the table asks for a point instead of a circle.
    const auto round = [this](vector2 centre, double size) -> g_node & {
        return size > 0.0 ? circle(centre, size) : point(centre.x, centre.y);
    };
    for (const auto &each : cases) {
        SCOPED_TRACE(&each - cases);
        join(round({1, 2}, each.first_radius), round({4, 6}, each.second_radius), GRX_DISTANCE, each.value,
             each.code);
        expect_exact_rows(1);
    }
}

// The centre lies 3 from the line, so a radius of 1 leaves 3 - 1 = 2, a radius of 3 touches, and a
// radius of 5 reaches 5 - 3 = 2 beyond the line. The same `side` is passed whichever end comes
// first, so its meaning must not depend on the order of the ends.
TEST_F(equation_rows, distances_from_a_line_on_both_sides_and_in_both_orders) {
    for (const int side : {SIDE_POSITIVE, SIDE_NEGATIVE}) {
        SCOPED_TRACE(side);
        const vector2 centre = place(2, side == SIDE_POSITIVE ? 3 : -3);
        join(point(centre.x, centre.y), line(base, slanted), GRX_DISTANCE, 3, 0, side);
        join(line(base, slanted), circle(centre, 1), GRX_DISTANCE, 2, CIRCLES_APART, side);
        join(circle(centre, 3), line(base, slanted), GRX_TANGENT, 0, CIRCLES_APART, side);
        join(circle(centre, 5), line(base, slanted), GRX_DISTANCE, 2, SECOND_CIRCLE_INSIDE, side);
        expect_exact_rows(4);
    }
}

TEST_F(equation_rows, angles) {
    join(line(base, slanted), line({0, 0}, -to_the_right), GRX_ANGLE, quarter_turn);
    // Three quarter turns and minus one quarter turn describe the same direction, so this join and
    // the next must both have a residual of zero.
    join(line(base, slanted), line({0, 0}, to_the_right), GRX_ANGLE, 3 * quarter_turn);
    join(line(base, slanted), line({0, 0}, to_the_right), GRX_ANGLE, -quarter_turn);
    join(line(base, slanted), line({0, 0}, to_the_right), GRX_PERPENDICULAR, 0, SAME_RIGHT);
    join(line(base, slanted), line({0, 0}, slanted), GRX_PARALLEL, 0, SAME_LEFT);
    join(line(base, slanted), line({0, 0}, -slanted), GRX_PARALLEL, 0, OPPOSED_LEFT);
    expect_exact_rows(6);
}

TEST_F(equation_rows, an_angle_goes_the_short_way_round) {
    join(line({0, 0}, {1, 0}), line({0, 0}, {std::cos(-0.01), std::sin(-0.01)}), GRX_ANGLE, 0.02);
    ASSERT_TRUE(build());
    EXPECT_NEAR(residuals()[0], -0.03 * solving.mode_record.angular_row_factor, 1e-14);
}

TEST_F(equation_rows, components_and_radii) {
    join(point(1, 2), point(1, 2), GRX_COINCIDENT);
    join(circle({1, 2}, 3), point(1, 2), GRX_CONCENTRIC);
    join(circle({1, 2}, 3), circle({1, 2}, 3), GRX_COINCIDENT);
    join(circle({1, 2}, 3), circle({5, 5}, 3), GRX_EQUAL_RADIUS);
    radius(circle({1, 2}, 3), 3);
    // In the order of the joins: x and y, x and y, x and y and radius, one difference of radii,
    // one radius.
    expect_exact_rows(2 + 2 + 3 + 1 + 1);
}

// Both lines turn with one unknown, so the distance between them stays defined away from the drawn
// place as well. The second line is tried with the same and with the opposite direction.
TEST_F(equation_rows, distance_of_lines_that_share_their_rotation) {
    for (const double sense : {1.0, -1.0}) {
        g_node &first = line(base, slanted);
        g_node &second = line(place(5, -2), sense * slanted);
        join(first, second, GRX_DISTANCE, 2, sense > 0 ? SAME_LEFT : OPPOSED_LEFT, SIDE_NEGATIVE);
        // The column and its scale go together: with one unknown but two scales, the lines would
        // turn by different angles and cease to be parallel.
        record(second).columns[COMPONENT_LINE_ANGLE] = record(first).columns[COMPONENT_LINE_ANGLE];
        record(second).vars.angular_scale = record(first).vars.angular_scale;
        expect_exact_rows(1);
    }
}

// The value is an unknown here, and the derivative checks run over all unknowns of the cluster, so
// they also cover the derivative by the value.
TEST_F(equation_rows, shared_distances_have_a_column_for_their_value) {
    shared_distance(point(1, 2), point(4, 6), 5);
    expect_exact_rows(1);

    shared_distance(circle({1, 2}, 1), circle({4, 6}, 9), 3, FIRST_CIRCLE_INSIDE);
    expect_exact_rows(1);

    // The point lies at -2 from the line, so the recorded side must be negative before the cluster
    // is built.
    shared_distance(line(base, slanted), point(place(1, -2).x, place(1, -2).y), 2).access->offset_side =
        SIDE_NEGATIVE;
    expect_exact_rows(1);
}

// Between equal centres there is no direction to differentiate along, so the distance has to come
// from the radii alone: 5 - 2 = 3 for two circles, and 5 for a centre and its rim.
TEST_F(equation_rows, shared_distances_about_one_centre_are_made_of_radii) {
    g_node &inner = circle(base, 2);
    g_node &outer = circle(base, 5);
    // Equal labels, not equal coordinates, tell that the centre is one and the same.
    outer.centre_label = inner.centre_label;
    shared_distance(inner, outer, 3, FIRST_CIRCLE_INSIDE);
    expect_exact_rows(1);

    g_node &centre = point(base.x, base.y);
    g_node &rim = circle(base, 5);
    rim.centre_label = centre.centre_label;
    shared_distance(centre, rim, 5);
    expect_exact_rows(1);
}

// With both points on one line, the second lies 4 ahead of the first or 4 behind it, while the
// dimension is 4 in both cases. The incidences are joined with the line second and then first, and
// the distance must be recognised as its own kind each time.
TEST_F(equation_rows, distance_along_a_common_line_in_both_orders) {
    for (const double ahead : {4.0, -4.0}) {
        g_node &first = point(base.x, base.y);
        g_node &second = point(place(ahead, 0).x, place(ahead, 0).y);
        g_node &carrier = line(base, slanted);
        join(first, carrier, GRX_COINCIDENT);
        join(carrier, second, GRX_COINCIDENT);
        const d_node &distance = join(first, second, GRX_DISTANCE, 4);
        // Built here only to look up the kind of the equation; `expect_exact_rows` builds again.
        ASSERT_TRUE(build());
        EXPECT_EQ(equation_of(distance)->kind(), equation_kind::point_distance);
        expect_exact_rows(3);
    }
}

// The contact lies at `base`, where both carriers touch. Of its two incidences the one joined
// first becomes a contact point equation, and the other stays general. With the tangency that
// makes three rows.
TEST_F(equation_rows, contact_points) {
    const auto add_contact = [this](g_node &first, g_node &second, int code) {
        g_node &contact = point(base.x, base.y);
        const auto rim_code = [](const g_node &carrier) {
            return carrier.is_line() ? 0 : int{CIRCLES_APART};
        };
        const d_node &replaced = join(contact, first, GRX_COINCIDENT, 0, rim_code(first));
        const d_node &kept = join(second, contact, GRX_COINCIDENT, 0, rim_code(second));
        join(first, second, GRX_TANGENT, 0, code);
        ASSERT_TRUE(build());
        EXPECT_EQ(equation_of(replaced)->kind(), equation_kind::contact_point);
        EXPECT_EQ(equation_of(kept)->kind(), equation_kind::general);
        expect_exact_rows(3);
    };
    add_contact(line(base, slanted), circle(place(0, 2), 2), CIRCLES_APART);
    add_contact(circle(place(0, 2), 2), line(base, slanted), CIRCLES_APART);
    // Centres at 2 and -3 are 5 apart, the sum of the radii. In the next call they are at 2 and 5,
    // so 3 apart, the difference of the radii.
    add_contact(circle(place(0, 2), 2), circle(place(0, -3), 3), CIRCLES_APART);
    add_contact(circle(place(0, 2), 2), circle(place(0, 5), 5), FIRST_CIRCLE_INSIDE);
}

TEST_F(equation_rows, symmetry) {
    symmetry(circle(place(2, 3), 1), circle(place(2, -3), 1), line(base, slanted));
    expect_exact_rows(2);
    symmetry(line(place(2, 3), direction(1, 2)), line(place(2, -3), direction(1, -2)), line(base, slanted));
    expect_exact_rows(2);
    // The mirror image of `direction(1, 2)` is `direction(1, -2)`; here the second line runs the
    // opposite way, which the negative side records.
    symmetry(line(place(2, 3), direction(1, 2)), line(place(2, -3), direction(-1, 2)), line(base, slanted),
             SIDE_NEGATIVE);
    expect_exact_rows(2);
}

// The circles lie 3 to either side of the axis but at 2 and 7 along it, so they are no mirror
// images. Only the row of the positions can hold, and it must be the one left after the release.
TEST_F(equation_rows, symmetry_without_its_directions_keeps_the_row_of_the_positions) {
    ASSERT_TRUE(
        symmetry(circle(place(2, 3), 1), circle(place(7, -3), 1), line(base, slanted)).release_directions());
    expect_exact_rows(1);
    ASSERT_TRUE(symmetry(line(place(0, 3), slanted), line(place(0, -3), slanted), line(base, slanted))
                    .release_directions());
    expect_exact_rows(1);
}

// The two points are 1e-14 apart, so the direction from one to the other is mere rounding and must
// not show up as an angular residual.
TEST_F(equation_rows, mirror_images_that_meet_on_the_axis_are_symmetric) {
    symmetry(point(base.x, base.y), point(base.x + 1e-14, base.y), line(base, slanted));
    ASSERT_TRUE(build());
    EXPECT_LT(residuals().squared_norm(), 1e-24);
}

TEST_F(equation_rows, midpoints) {
    // The middle is (2.5, 4), and the third point is moved from it by (4, -3), at right angles to
    // (3, 4). One row asks only for a place on the perpendicular bisector, not for the middle
    // itself.
    midpoint(point(1, 2), point(4, 6), point(2.5 + 4, 4 - 3));
    expect_exact_rows(1);
    const vector2 on_sum = place(3, 0);
    // Crossing lines have two bisectors. The sum of these directions runs along the slanted line
    // and the difference at right angles to it; the negative side picks the first, the default the
    // second.
    midpoint(line(base, direction(2, 1)), line(base, direction(2, -1)), point(on_sum.x, on_sum.y),
             SIDE_NEGATIVE);
    expect_exact_rows(1);
    const vector2 on_difference = place(0, 3);
    midpoint(line(base, direction(2, 1)), line(base, direction(2, -1)),
             point(on_difference.x, on_difference.y));
    expect_exact_rows(1);
    midpoint(line(place(0, 2), slanted), line(place(4, -2), -slanted), point(on_sum.x, on_sum.y));
    expect_exact_rows(1);
}

// The point lies 0.25 off the slanted line, which is the bisector in both cases. The residual must
// be that length itself, with either sign, not some multiple of it.
TEST_F(equation_rows, a_midpoint_row_is_the_distance_from_the_bisector) {
    const vector2 middle = place(3, 0.25);
    midpoint(line(base, direction(2, 1)), line(base, direction(2, -1)), point(middle.x, middle.y),
             SIDE_NEGATIVE);
    // Whichever side was recorded, parallel lines have only the line half way between them.
    midpoint(line(place(0, 2), slanted), line(place(0, -2), slanted), point(middle.x, middle.y),
             SIDE_POSITIVE);
    ASSERT_TRUE(build());
    for (double residual : residuals())
        EXPECT_NEAR(std::abs(residual), 0.25, 1e-14);
}

// One midpoint row, two of symmetry and one distance make four. The records are altered after the
// joins but before the build.
TEST_F(equation_rows, unknowns_may_be_fixed_shared_or_reversed) {
    g_node &first = line(base, direction(2, 1));
    g_node &second = line(base, direction(2, -1));
    g_node &axis = line(base, slanted);
    g_node &middle = point(place(3, 0).x, place(3, 0).y);
    g_node &other = point(place(3, 2).x, place(3, 2).y);
    midpoint(first, second, middle, SIDE_NEGATIVE);
    symmetry(first, second, axis);
    join(other, middle, GRX_DISTANCE, 2);
    record(first).reversed[COMPONENT_LINE_OFFSET] = true;
    record(axis).reversed[COMPONENT_LINE_OFFSET] = true;
    record(second).reversed[COMPONENT_LINE_ANGLE] = true;
    // One unknown now turns both the second line and the axis, so a row that depends on both must
    // sum their contributions in one entry.
    record(second).columns[COMPONENT_LINE_ANGLE] = record(axis).columns[COMPONENT_LINE_ANGLE];
    record(other).columns[COMPONENT_X] = record(middle).columns[COMPONENT_X];
    set_var_fixed(record(other), COMPONENT_Y, component_fix::anchored);
    expect_exact_rows(4);
}

// The objective is 3 * 3 + 4 * 4 = 25, without a square root. No `build` is called, so the
// equation is put in the cluster's list and the row count set by hand before the residuals and
// derivatives are asked for.
TEST_F(equation_rows, the_objective_of_a_drag_is_the_squared_distance) {
    d_node &pull = join(point(1, 2), point(4, 6), GRX_DISTANCE);
    record(*pull.end_node_1);
    equation &objective = *new general_equation(0, pull, cluster->objective, 1);
    EXPECT_DOUBLE_EQ(objective.measure(), 25.0);
    objective.move_to_list(&cluster->equations);
    cluster->rows = 1;
    EXPECT_DOUBLE_EQ(residuals()[0], 25.0);
    expect_derivatives_at(disturbance());
}

// The measured line takes part in both constraints, and the tighter bound of the distance, an
// eighth of a half turn, must win. The other line has only the angle and may make a full turn.
TEST_F(equation_rows, only_a_distance_limits_how_far_its_line_may_turn) {
    g_node &measured = line(base, slanted);
    g_node &turned = line(base, to_the_right);
    join(measured, point(9, 9), GRX_DISTANCE, 1);
    join(measured, turned, GRX_ANGLE, 1);
    ASSERT_TRUE(build());
    jacobian_at(dense_vector(cluster->unknowns));
    const auto turn_bound = [&](const g_node &geometry) {
        // Dividing by the scale turns a bound on the unknown into an angle.
        return step_bounds[var_column(record(geometry), COMPONENT_LINE_ANGLE)] /
               record(geometry).vars.angular_scale;
    };
    EXPECT_DOUBLE_EQ(turn_bound(measured), half_turn / 8.0);
    EXPECT_DOUBLE_EQ(turn_bound(turned), full_turn);
}

TEST_F(equation_rows, each_row_is_judged_by_its_own_tolerance_and_nan_never_passes) {
    join(point(0, 0), point(1, 0), GRX_DISTANCE, 1);
    join(line(base, slanted), line(base, slanted), GRX_ANGLE);
    radius(circle(base, 1), 1);
    symmetry(point(0, 1), point(0, -1), line({0, 0}, {1, 0}));
    ASSERT_TRUE(build());
    // In the order of the joins: distance, angle, radius, then the position and the direction of
    // the symmetry.
    const bool is_angular[] = {false, true, false, false, true};
    ASSERT_EQ(cluster->rows, 5);
    // Only the given row has a residual, and the others are zero. The linear tolerance is 1 and
    // the angular one 0.1, so 0.05 passes everywhere, -0.5 only in linear rows and 2 nowhere. NaN
    // fails only if the comparison asks for a residual within the tolerance rather than rejecting
    // one beyond it.
    const auto passes = [&](int row, double residual) {
        dense_vector values(cluster->rows);
        values[row] = residual;
        bool all = true;
        for (const equation *each : cluster->equations.members<equation>())
            all = all && each->is_satisfied(values, 1.0, 0.1);
        return all;
    };
    for (int row = 0; row < cluster->rows; ++row) {
        EXPECT_TRUE(passes(row, 0.05)) << row;
        EXPECT_EQ(passes(row, -0.5), !is_angular[row]) << row;
        EXPECT_FALSE(passes(row, 2.0)) << row;
        EXPECT_FALSE(passes(row, std::numeric_limits<double>::quiet_NaN())) << row;
    }
}

} // namespace
} // namespace sketch_solver
