/*
 * Tests the intrusive list that nodes live in, and the marks that walks leave on nodes. A
 * keyed_node links itself into a list when it is made, and keyed_list reads the keys back in
 * order, so most checks compare sequences of numbers. Moves, sorting and removal work on the nodes
 * in place without making new ones.
 */
#include "engine/graph/node.h"
#include "engine/graph/visit_mark.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <vector>

namespace sketch_solver {
namespace {

struct keyed_node : node {
    keyed_node(node_list &list, int key) : key(key) { append_to(list); }

    int sort_key() const override { return key; }
    /// Odd keys stand ahead of even ones.
    int compare_to(const node &other) const override { return key % 2 - other.sort_key() % 2; }

    int key;
};

struct keyed_list : node_list {
    explicit keyed_list(const std::vector<int> &keys = {}) {
        // The bare new is enough, because the constructor links the node into this list.
        for (const int key : keys)
            new keyed_node(*this, key);
    }
    ~keyed_list() { remove_all(); }

    std::vector<int> keys() const {
        std::vector<int> found;
        for (const keyed_node *member : members<keyed_node>())
            found.push_back(member->key);
        return found;
    }
};

using keys = std::vector<int>;

TEST(node_list, moves_keep_both_rings_and_counts_right) {
    keyed_list source({1, 2, 3}), target({4});
    // Moving the last member to the end of its own list must leave the order and the count as they
    // were.
    source.last()->move_to_list(&source);
    EXPECT_EQ(source.keys(), (keys{1, 2, 3}));
    // The second argument names the member to follow, so 3 lands right after 4.
    source.last()->move_to_list(&target, target.first());
    EXPECT_EQ(target.keys(), (keys{4, 3}));
    source.append_all_to(target);
    EXPECT_EQ(target.keys(), (keys{4, 3, 1, 2}));
    // Unlike append_all_to, this turns the order round: 4, 3, 1, 2 arrives as 2, 1, 3, 4.
    target.move_all_to(source);
    EXPECT_EQ(source.keys(), (keys{2, 1, 3, 4}));
    EXPECT_EQ(target.first(), nullptr);
}

TEST(node_list, a_detached_node_can_return_or_be_removed) {
    keyed_list list({1, 2, 3});
    node *returning = list.last(), *leaving = list.first();
    returning->move_to_list(nullptr);
    leaving->move_to_list(nullptr);
    // Returns to the end, which is why 3 now stands behind 2 removed from the front; 1 is then
    // removed while it is in no list.
    returning->move_to_list(&list);
    leaving->remove();
    EXPECT_EQ(list.keys(), (keys{3, 2}));
}

TEST(node_list, a_loop_may_move_or_remove_the_member_in_hand) {
    keyed_list list({1, 2, 3, 4, 5});
    keys seen;
    for (keyed_node *member : list.members<keyed_node>()) {
        seen.push_back(member->key);
        // Members sent to the back are not met a second time, so the loop ends after five turns
        // although the list changes under it.
        member->key % 2 == 0 ? member->remove() : member->move_to_back();
    }
    EXPECT_EQ(seen, (keys{1, 2, 3, 4, 5}));
    EXPECT_EQ(list.keys(), (keys{1, 3, 5}));
}

TEST(node_list, sorts_by_comparison_then_by_descending_key) {
    for (const int count : {5, 200}) {
        keys expected(count);
        // Filled from the back, so the keys run downwards: 5, 4, 3, 2, 1 for a count of five.
        std::iota(expected.rbegin(), expected.rend(), 1);
        keyed_list list(expected);

        list.shuffle();
        set_sort_keys_only(true);
        list.sort();
        // The switch is not part of the list, so it is turned back before the sort that needs
        // compare_to.
        set_sort_keys_only(false);
        EXPECT_EQ(list.keys(), expected);

        list.sort();
        // Odd keys go first and each half keeps its downward order: 5, 3, 1, 4, 2.
        std::ranges::stable_partition(expected, [](int key) { return key % 2 == 1; });
        EXPECT_EQ(list.keys(), expected);
    }
}

TEST(node_list, sort_by_number_ranks_the_first_of_each_positive_number) {
    keyed_list list({1, 2, 3, 4, 5});
    // Indexed by key - 1. Key 3 has number 1 and leads, key 1 has number 3 and follows; key 4
    // repeats the 3, so it stays with 2 and 5 in their old order.
    const keys numbers{3, 0, 1, 3, -2};
    for (keyed_node *member : list.members<keyed_node>())
        member->number = numbers[member->key - 1];
    list.sort_by_number();
    EXPECT_EQ(list.keys(), (keys{3, 1, 2, 4, 5}));
    // Sorting uses the numbers up, so a later sort does not meet old ones.
    for (const node *member : list.members())
        EXPECT_EQ(member->number, 0);
}

TEST(visit_mark, walks_do_not_see_each_other_and_leave_nothing_behind) {
    keyed_list list({1});
    node *member = list.first();
    {
        visit_mark released;
        visited_set<node> outer;
        EXPECT_TRUE(outer.insert(member));
        // Gives its mark back while outer still holds one, so that inner may take the freed mark
        // without disturbing outer.
        released.release();

        visited_set<node> inner;
        EXPECT_TRUE(inner.insert(member));
        EXPECT_FALSE(inner.insert(member));
        inner.clear();
        // Clearing inner must take away its own mark and no other.
        EXPECT_TRUE(outer.contains(member));
    }
    EXPECT_EQ(member->marks, 0u);
    EXPECT_EQ(current_state.visit_mark_mask, 0u);
}

} // namespace
} // namespace sketch_solver
