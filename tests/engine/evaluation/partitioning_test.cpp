/*
 * Checks how repartition divides a graph into partitions and how it treats fixed lines that
 * several partitions need. The fixture answers the engine's callbacks from plain figures, and the
 * tests build chains of points, join or erase something, and read the partition sizes from
 * sizes(), which repartitions first. The expected lists depend on the order in which partitions
 * are made as well as on their sizes.
 */
#include "engine/evaluation/partitioning.h"

#include "engine/base/evaluation_switches.h"
#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/node_graph.h"
#include "engine/interface/dimension_system_impl.h"
#include "tests/support/sketch_objects.h"

#include <gtest/gtest.h>

#include <deque>

namespace sketch_solver {
namespace {

/// An instance that is never solved. All its dimensions are distances, and no two of its figures are related.
class partitioning : public testing::Test {
protected:
    partitioning() {
        // The callbacks cast each geometry handle to test::figure, so only figures from add may be
        // given to this instance.
        frustum_functions &table = instance.context.callbacks;
        table.g_identify = [](void *g) { return static_cast<test::figure *>(g)->kind; };
        table.point_point =
            table.line_point = [](vector2 *out, void *g) { *out = static_cast<test::figure *>(g)->position; };
        table.line_direction = [](vector2 *out, void *g) {
            *out = static_cast<test::figure *>(g)->direction;
        };
        table.dimension_type = [](void *) { return GRX_DISTANCE; };
        table.dimension_value = [](void *) { return 1.0; };
        table.debug_message = [](auto...) {};
    }

    g_node &add(geometry_type_code kind) {
        // Points lie on a parabola, so no three are in line. Figure 2, for example, is at (2, 4)
        // with direction (1, -3). Lines get falling slopes that all differ, while any two points
        // are joined by a rising one.
        const auto number = static_cast<double>(figures_.size());
        return *instance.add_g(
            &figures_.emplace_back(kind, vector2{number, number * number}, vector2{1.0, -1.0 - number}));
    }
    g_node &fixed_line() {
        g_node &line = add(GRX_LINE);
        instance.fix(line);
        return line;
    }
    // All dimensions share this one handle, which works because the type and value callbacks
    // ignore their argument.
    d_node &join(g_node &first, g_node &second) { return *instance.add_d(this, first, second); }

    /// Answers its last point.
    g_node &chain(int length) {
        g_node *last = &add(GRX_POINT);
        while (--length > 0) {
            // Adds the new point first and then swaps it in, so previous is the point that was
            // last until now. A length of 4 gives 4 points and 3 distances.
            g_node &previous = *std::exchange(last, &add(GRX_POINT));
            join(previous, *last);
        }
        return *last;
    }

    /// The number of geometry nodes in each partition but the main graph, after repartitioning.
    std::vector<int> sizes() {
        repartition(instance);
        std::vector<int> counts;
        for (const node_graph *partition : instance.partitions.members<node_graph>()) {
            if (partition != instance.main_graph)
                counts.push_back(partition->unknown_list.count());
            // Where a fixed line is split, a dimension must end at the copy in its own partition.
            // The main graph is included in this check, though not in the counts.
            for (const d_node *dimension : partition->application_d_list.members<d_node>())
                for (const g_node *end :
                     {dimension->end_node_1, dimension->end_node_2, dimension->first_end_node()})
                    EXPECT_EQ(end->top_owner(), partition);
        }
        return counts;
    }

private:
    // A deque, because adding at its end leaves earlier figures where they are and the nodes keep
    // using them. Declared before the instance so that it outlives it.
    std::deque<test::figure> figures_;

protected:
    dimension_system_impl instance{1e-6, 1e4, nullptr};

private:
    instance_scope scope_{instance.context};
};

TEST_F(partitioning, small_components_are_packed_and_the_newest_partition_is_filled_up) {
    EXPECT_FALSE(repartition(instance));
    for (int count = 0; count < 3; ++count)
        chain(4);
    // Two chains of 4 fill the first partition to 8, and the third starts another.
    EXPECT_EQ(sizes(), (std::vector{8, 4}));
    chain(6);
    // The partition of 4 still has room and takes the 6, while the one of 8 is left alone. The
    // chain of 12 below then gets its own.
    EXPECT_EQ(sizes(), (std::vector{8, 10}));
    chain(12);
    EXPECT_EQ(sizes(), (std::vector{8, 10, 12}));
    EXPECT_FALSE(repartition(instance));
}

TEST_F(partitioning, a_dimension_joins_partitions_until_it_is_erased) {
    g_node &first = chain(8), &second = chain(8);
    EXPECT_EQ(sizes(), (std::vector{8, 8}));
    d_node &bridge = join(first, second);
    EXPECT_EQ(sizes(), (std::vector{16}));
    instance.erase_d(bridge);
    EXPECT_EQ(sizes(), (std::vector{8, 8}));
}

TEST_F(partitioning, a_fixed_line_is_copied_for_each_partition_and_only_while_it_is_fixed) {
    g_node &line = fixed_line();
    g_node &first = chain(8), &second = chain(8), &third = chain(8);
    for (g_node *end : {&first, &second, &third})
        join(*end, line);
    // Each chain of 8 counts the line as a ninth node. The original serves one partition and two
    // copies serve the others.
    EXPECT_EQ(sizes(), (std::vector{9, 9, 9}));
    EXPECT_EQ(line.split_copy_count(), 2);

    // Calling fix again releases the line. A free line can be in one partition only, so it binds
    // all chains together: 3 · 8 + 1 = 25.
    instance.fix(line);
    EXPECT_EQ(sizes(), (std::vector{25}));
    EXPECT_EQ(line.split_copy_count(), 0);

    instance.fix(line);
    EXPECT_EQ(sizes(), (std::vector{9, 9, 9}));
    instance.erase_g(line);
    EXPECT_EQ(sizes(), (std::vector{8, 8, 8}));
}

TEST_F(partitioning, edits_beside_a_fixed_line_leave_no_copies_behind) {
    g_node &line = fixed_line(), &staying = chain(12), &edited = chain(12);
    join(staying, line);
    // Repeated because copies left over from earlier rounds would add up and exceed the limits
    // below.
    for (int edit = 0; edit < 20; ++edit) {
        d_node &added = join(edited, line);
        sizes();
        EXPECT_EQ(line.split_copy_count(), 1);
        instance.erase_d(added);
        EXPECT_LE(sizes().size(), 3u);
        EXPECT_LE(line.split_copy_count(), 1);
    }
}

TEST_F(partitioning, a_dimension_between_two_fixed_lines_has_both_in_its_partition) {
    g_node &first = fixed_line(), &second = fixed_line();
    join(first, second);
    join(chain(12), first);
    join(chain(12), second);
    // Each chain of 12 has a line of its own, and the third partition consists of the two lines
    // alone.
    EXPECT_EQ(sizes(), (std::vector{13, 13, 2}));
}

TEST_F(partitioning, switched_off_everything_goes_to_the_main_graph) {
    chain(8);
    chain(8);
    // Creates partitions first, so that switching off also has to bring their nodes back to the
    // main graph.
    sizes();
    const scoped_value off(switches.partitioning, false);
    EXPECT_EQ(sizes(), std::vector<int>());
    EXPECT_EQ(instance.main_graph->unknown_list.count(), 16);
}

TEST_F(partitioning, a_long_chain_needs_no_deep_stack) {
    // A search that called itself once per point would go 50000 calls deep here.
    chain(50000);
    EXPECT_EQ(sizes(), (std::vector{50000}));
}

} // namespace
} // namespace sketch_solver
