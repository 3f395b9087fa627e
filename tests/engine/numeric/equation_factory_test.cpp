/*
 * Checks which equations the factory picks for hand-built clusters: how many rows they take, of
 * which kind they are and whether they may be dropped. A test joins geometries with the fixture,
 * edits labels or columns to state what is already known, and then builds. Since build() discards
 * the earlier equations, one cluster can be built several times and the results compared. The
 * coordinates need not satisfy the constraints, because nothing is solved here.
 */
#include "tests/engine/numeric/equation_fixture.h"

namespace sketch_solver {
namespace {

class equation_choice : public equation_fixture {
protected:
    int rows_in(equation_walk walk) {
        EXPECT_TRUE(build(walk));
        return cluster->rows;
    }

    // Finds the first pass in which the equation no longer counts by asking the passes in order.
    // One that counts in all the earlier passes gives shared_values, where the search stops. The
    // passes must therefore be numbered upwards from zero without gaps.
    static trial_pass first_pass_of(const connector &connection) {
        int pass = 0;
        while (pass < static_cast<int>(trial_pass::shared_values) &&
               equation_of(connection)->counts_in_mode(static_cast<trial_pass>(pass)))
            ++pass;
        return static_cast<trial_pass>(pass);
    }
};

// The same three constraints take 3, 1 and 0 rows as the walk changes. A row that a walk leaves
// out has to be covered by unknowns that the geometries share.
TEST_F(equation_choice, alignments_are_left_to_shared_unknowns_as_far_as_the_walk_says) {
    join(line({0, 0}, {1, 0}), line({0, 1}, {1, 0}), GRX_PARALLEL);
    join(line({0, 0}, {1, 0}), line({0, 1}, {1, 1}), GRX_PERPENDICULAR);
    join(circle({0, 0}, 1), circle({5, 0}, 2), GRX_EQUAL_RADIUS);
    EXPECT_EQ(rows_in(equation_walk::cluster), 3);
    EXPECT_EQ(rows_in(equation_walk::local), 1);
    EXPECT_EQ(rows_in(equation_walk::stage), 0);
}

TEST_F(equation_choice, a_coincidence_gets_no_rows_for_shared_components) {
    g_node &first = point(0, 0);
    g_node &second = point(0, 0);
    join(first, second, GRX_COINCIDENT);
    EXPECT_EQ(rows_in(equation_walk::stage), 2);
    // Equal columns mean one shared unknown, so the two y values cannot differ and their row would
    // be empty. The columns are edited after the first build because numbering them again would
    // undo the change. The cluster walk at the end still makes both rows.
    record(second).columns[COMPONENT_Y] = record(first).columns[COMPONENT_Y];
    EXPECT_EQ(rows_in(equation_walk::stage), 1);
    record(second).columns[COMPONENT_X] = record(first).columns[COMPONENT_X];
    EXPECT_EQ(rows_in(equation_walk::stage), 0);
    EXPECT_EQ(rows_in(equation_walk::cluster), 2);
}

TEST_F(equation_choice, a_constraint_without_an_equation_refuses_the_cluster) {
    d_node &distance = join(point(0, 0), point(3, 4), GRX_DISTANCE, 3);
    // With a fixed direction the factory has no equation for the distance, and it must refuse the
    // build instead of leaving the constraint out.
    distance.access->set_direction({GRX_FIXED_DIRECTION, {1, 0}, nullptr});
    EXPECT_FALSE(build());
}

TEST_F(equation_choice, a_radius_through_the_contact_makes_its_equation_needless) {
    g_node &tangent = line({0, 0}, {1, 0});
    g_node &round = circle({0, 2}, 2);
    g_node &contact = point(0, 0);
    g_node &centre = point(0, 2);
    g_node &normal = line({0, 0}, {0, 1});
    // Sharing the label states that the point is the circle's centre, so `normal`, which runs
    // through the contact and the centre, lies along a radius.
    centre.centre_label = round.centre_label;
    const d_node &on_tangent = join(contact, tangent, GRX_COINCIDENT);
    join(contact, round, GRX_COINCIDENT, 0, CIRCLES_APART);
    join(tangent, round, GRX_TANGENT, 0, CIRCLES_APART);
    join(contact, normal, GRX_COINCIDENT);
    join(centre, normal, GRX_COINCIDENT);
    ASSERT_TRUE(build());
    EXPECT_EQ(equation_of(on_tangent)->kind(), equation_kind::contact_point);

    // A negated label stands for the perpendicular direction. Now the radius is known to meet the
    // tangent at a right angle, which already puts the contact at its foot, and the plain
    // incidence is enough.
    normal.direction_label = -tangent.direction_label;
    ASSERT_TRUE(build());
    EXPECT_EQ(equation_of(on_tangent)->kind(), equation_kind::general);
}

// The circle and the tangency exist on the right side only, while the mirrored side has just an
// incidence. One contact equation is expected for both sides together, starting at row 0. The four
// joins and two symmetries take eight rows in all.
TEST_F(equation_choice, a_contact_is_found_through_a_symmetry) {
    solving.symmetric_count = 2;
    g_node &axis = line({0, 0}, {0, 1});
    g_node &tangent = line({3, 0}, {0, 1});
    g_node &contact = point(3, 0);
    g_node &round = circle({5, 0}, 2);
    g_node &mirrored_tangent = line({-3, 0}, {0, 1});
    g_node &mirrored_contact = point(-3, 0);
    join(mirrored_contact, mirrored_tangent, GRX_COINCIDENT);
    join(contact, tangent, GRX_COINCIDENT);
    join(contact, round, GRX_COINCIDENT, 0, CIRCLES_APART);
    join(tangent, round, GRX_TANGENT, 0, CIRCLES_APART);
    symmetry(contact, mirrored_contact, axis);
    symmetry(tangent, mirrored_tangent, axis);
    ASSERT_TRUE(build());

    std::vector<int> contact_rows;
    for (const equation *each : cluster->equations.members<equation>())
        if (each->kind() == equation_kind::contact_point)
            contact_rows.push_back(each->first_row);
    EXPECT_EQ(contact_rows, std::vector<int>{0});
    EXPECT_EQ(cluster->rows, 8);
}

TEST_F(equation_choice, only_constraints_without_a_value_may_be_found_redundant) {
    const d_node &distance = join(point(0, 0), point(3, 4), GRX_DISTANCE, 5);
    const d_node &parallel = join(line({0, 0}, {1, 0}), line({0, 1}, {1, 0}), GRX_PARALLEL);
    const d_node &perpendicular = join(line({0, 0}, {1, 0}), line({0, 1}, {0, 1}), GRX_PERPENDICULAR);
    const d_node &incidence = join(point(0, 0), line({0, 0}, {1, 0}), GRX_COINCIDENT);
    const d_node &tangency = join(circle({0, 1}, 1), line({0, 0}, {1, 0}), GRX_TANGENT);
    const d_node &shared = shared_distance(point(0, 0), point(3, 4), 5);
    ASSERT_TRUE(build());

    EXPECT_FALSE(equation_of(distance)->is_redundancy_candidate());
    EXPECT_FALSE(equation_of(distance)->can_drop());
    EXPECT_TRUE(equation_of(parallel)->is_redundancy_candidate());
    EXPECT_FALSE(equation_of(parallel)->can_drop());
    EXPECT_TRUE(equation_of(shared)->can_drop());

    EXPECT_EQ(first_pass_of(parallel), trial_pass::alignments);
    EXPECT_EQ(first_pass_of(perpendicular), trial_pass::perpendicular_or_several_freedoms);
    EXPECT_EQ(first_pass_of(incidence), trial_pass::plain_dimensions);
    EXPECT_EQ(first_pass_of(tangency), trial_pass::tangencies);
    EXPECT_EQ(first_pass_of(shared), trial_pass::shared_values);

    // The drop has to outlast the equation: the next build makes new equations for the six
    // constraints but counts 5 rows, one fewer than one for each.
    equation_of(incidence)->drop(true);
    EXPECT_EQ(equation_of(incidence)->first_row, ROWS_DROPPED);
    EXPECT_EQ(rows_in(equation_walk::cluster), 5);
}

TEST_F(equation_choice, an_over_defined_hub_names_all_three_geometries) {
    const hub_node &hub = midpoint(point(0, 0), point(2, 0), point(1, 1));
    ASSERT_TRUE(build());
    ASSERT_EQ(cluster->equations.count(), 1);
    // The hub has a single equation for its three spokes. Marking it must reach each spoke and,
    // through the spoke's first end, the geometry there; the second end is the hub.
    cluster->equations.members<equation>().front()->mark_over_defined();
    for (const d_node *spoke : hub.spokes) {
        EXPECT_EQ(spoke->state, OVER_DEF);
        EXPECT_EQ(spoke->first_end_node()->status, OVER_DEF);
    }
}

} // namespace
} // namespace sketch_solver
