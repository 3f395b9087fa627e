/*
 * Checks three containers against standard ones that go through the same steps: a vector for the
 * array and the pointer stack, a multiset for the heap.
 */
#include "engine/base/priority_heap.h"
#include "engine/base/ptr_stack.h"
#include "engine/base/small_array.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <set>

namespace sketch_solver {
namespace {

TEST(small_array, keeps_its_elements_through_growth_copies_and_moves) {
    // Empty, exactly the template argument, one past it, and far beyond.
    for (const int count : {0, 4, 5, 100}) {
        small_array<int, 4> original;
        std::vector<int> expected;
        for (int i = 0; i < count; ++i) {
            original.push_back(i);
            expected.push_back(i);
        }
        // The copy must be taken before the original is moved from.
        small_array<int, 4> copy = original, assigned(50);
        assigned = std::move(original);
        const small_array<int, 4> moved = std::move(copy);
        EXPECT_TRUE(std::ranges::equal(assigned, expected)) << count;
        EXPECT_TRUE(std::ranges::equal(moved, expected)) << count;
    }
}

TEST(small_array, growing_again_does_not_bring_old_elements_back) {
    small_array<int> values{1, 2, 3};
    values.resize(1);
    // The slots that held 2 and 3 must come back as zeros.
    values.resize(3);
    EXPECT_TRUE(std::ranges::equal(values, std::vector{1, 0, 0}));
}

TEST(ptr_stack, reads_from_the_top_beyond_its_inline_storage) {
    std::vector<int> items(300);
    ptr_stack<int> stack;
    for (int &item : items)
        stack.push(&item);
    // Index 0 is the top, so among 300 items the first one pushed is at 299; indices outside give
    // null.
    EXPECT_EQ(stack.get(299), &items.front());
    EXPECT_EQ(stack.get(300), nullptr);
    EXPECT_EQ(stack.get(-1), nullptr);
    EXPECT_EQ(*stack.top_down().begin(), &items.back());
    for (auto item = items.rbegin(); item != items.rend(); ++item)
        ASSERT_EQ(stack.pop(), &*item);
    EXPECT_EQ(stack.pop(), nullptr);
}

TEST(priority_heap, pops_the_least_of_what_it_holds) {
    std::minstd_rand random(7);
    priority_heap<unsigned, std::greater<>> heap;
    std::multiset<unsigned> expected;
    for (int step = 0; step < 2000; ++step) {
        // Three inserts to two pops on average let the heap grow, and drawing from only 50 values
        // makes duplicates common.
        if (expected.empty() || random() % 5 < 3)
            heap.insert(*expected.insert(random() % 50));
        else
            ASSERT_EQ(heap.pop(), expected.extract(expected.begin()).value());
    }
}

} // namespace
} // namespace sketch_solver
