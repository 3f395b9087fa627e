/*
 * Checks the set against a plain vector after every random operation, comparing size, content and
 * order of insertion.
 */
#include "engine/nodes/g_node/reference_record.h"

#include <gtest/gtest.h>

#include <random>

namespace sketch_solver {
namespace {

TEST(reference_set, behaves_like_a_list_without_duplicates_while_it_grows_and_shrinks) {
    std::vector<int> objects(200);
    reference_set<int> set;
    std::vector<int *> expected;
    std::mt19937 random(1);

    for (int round = 0; round < 12000; ++round) {
        int *object = &objects[random() % objects.size()];
        const bool is_growing = round / 2000 % 2 == 0;
        // One operation in twenty goes against the trend: rounds 0 to 1999 mostly add, 2000 to
        // 3999 mostly remove, and so on through three such pairs.
        if ((random() % 20 != 0) == is_growing) {
            set.add(object);
            if (std::ranges::count(expected, object) == 0)
                expected.push_back(object);
        } else {
            set.remove(object);
            std::erase(expected, object);
        }
        // A null pointer must leave the set unchanged, whether added or removed.
        set.add(nullptr);
        set.remove(nullptr);
        ASSERT_EQ(set.size(), std::ssize(expected));
        ASSERT_EQ(set.snapshot(), expected);
        ASSERT_TRUE(std::ranges::equal(set.entries(), expected));
    }
}

} // namespace
} // namespace sketch_solver
