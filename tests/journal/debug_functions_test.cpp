/*
 * Drives the engine's debug functions on the fixture's triangle: numbering and sorting the node
 * lists, shuffling them, and switching parts of the solver on and off. After each kind of
 * interference expect_solution solves the triangle again and demands the same position for C.
 * Geometry indices follow the drawing order, so 0 to 3 are A, L, B and C, and dimension 1 is AB.
 */
#include "tests/journal/journal_fixture.h"

#include "engine/base/evaluation_switches.h"
#include "engine/base/warning_stream.h"
#include "engine/evaluation/node_graph.h"
#include "engine/interface/dimension_system_impl.h"

namespace sketch_solver::test {
namespace {

class debug_functions : public journal_fixture {
protected:
    debug_functions() { draw_triangle(drawing); }
    ~debug_functions() override {
        // These settings are not part of the sketch and would carry over into later tests.
        debug_set_level_bypass_1(false);
        debug_set_level_bypass_2(false);
        debug_set_shape_reset(false);
        switches = {};
    }

    g_node &node_of(int index) { return *debug_node(drawing.engine(), drawing.geometries()[index].handle); }

    void expect_solution() {
        // Moves C away first, so that a repeated call cannot pass on the old position. The sides
        // 6, 8 and 10 put C at (6.4, 4.8), as 40.96 + 23.04 = 64, or at its mirror image below L;
        // starting at (3, 6) selects the upper one.
        drawing.redraw(drawing.geometries()[3], {GRX_POINT, {3, 6}});
        drawing.engine().evaluate();
        EXPECT_TRUE(drawing.is_solved());
        EXPECT_EQ(drawing.status(drawing.geometries()[3]), G_WELL_DEFINED);
        EXPECT_LT((drawing.geometries()[3].position - vector2{6.4, 4.8}).length(), 1e-6);
    }

    sketch drawing;
};

TEST_F(debug_functions, number_the_lists_and_sort_by_the_numbers) {
    g_node &a = node_of(0);
    d_node &ab = *debug_node(drawing.engine(), drawing.dimensions()[1].handle);
    debug_number_lists(a);
    for (int index = 0; index < 4; ++index)
        EXPECT_EQ(debug_number(node_of(index)), 4 - index);
    EXPECT_EQ(debug_first_link_number(ab), 2);

    // With C at 9, the order by rising number is B 2, L 3, A 4, C 9, and the link numbered 7 goes
    // to the end of B's list. Sorting also sets the numbers back to 0.
    debug_set_number(node_of(3), 9);
    debug_set_link_number(ab, node_of(2), 7);
    EXPECT_EQ(debug_link_number(ab, node_of(2)), 7);
    debug_sort_lists_by_number(a);
    EXPECT_EQ(debug_number(a), 0);
    EXPECT_EQ(node_of(2).links.last(), ab.second_end());
    auto &all = drawing.geometries();
    EXPECT_EQ(debug_list_application_geometries(a),
              (std::vector<void *>{&all[2], &all[1], &all[0], &all[3]}));

    debug_number_lists(a);
    debug_clear_numbers(a);
    EXPECT_EQ(debug_number(ab), 0);
    EXPECT_EQ(debug_shape_product(a), 0.0);
    EXPECT_TRUE(debug_all_unevaluated(a));
    expect_solution();
    EXPECT_FALSE(debug_all_unevaluated(a));
}

TEST_F(debug_functions, shuffled_lists_give_the_same_geometry) {
    debug_set_list_sort(false);
    for (int round = 0; round < 20; ++round) {
        debug_shuffle_lists(node_of(0));
        expect_solution();
    }
}

TEST_F(debug_functions, switch_how_a_sketch_is_solved) {
    // Returns the size that was set before, so the second call both confirms the 3 and restores
    // the 10.
    EXPECT_EQ(debug_set_group_size(3), 10);
    EXPECT_EQ(debug_set_group_size(10), 3);

    debug_check_results_on();
    debug_set_shape_reset(true);
    debug_set_weighted_record(false);
    debug_partitioning_off();
    expect_solution();
    // Without partitioning the whole sketch is one partition and C has no group; with it there are
    // two, and C is in a solved cluster.
    EXPECT_EQ(debug_instance(drawing.engine()).partitions.count(), 1);
    EXPECT_EQ(node_of(3).group_query(), GROUP_NONE);

    debug_partitioning_on();
    debug_set_level_bypass_2(true);
    debug_set_level_bypass_1(false);
    expect_solution();
    EXPECT_EQ(debug_instance(drawing.engine()).partitions.count(), 2);
    EXPECT_EQ(node_of(3).group_query(), GROUP_SOLVED_CLUSTER);

    debug_warnings_to_stdout(true);
    EXPECT_EQ(&warning_stream(), &std::cout);
    debug_warnings_to_stdout(false);
    EXPECT_EQ(&warning_stream(), &std::cerr);
}

} // namespace
} // namespace sketch_solver::test
