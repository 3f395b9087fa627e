/*
 * Checks a search tree over discs against a plain scan of the same discs. Each test queries the
 * tree with places taken from the discs themselves, and a predicate given to all_that yields the
 * expected indices. The lists are compared whole, so the tree has to answer in ascending order and
 * without repeats. One result vector serves the queries of a test, so a search must replace what
 * the last one left.
 */
#include "engine/rules/fixed_geometry/disc_tree.h"

#include <gtest/gtest.h>

#include <random>

namespace sketch_solver {
namespace {

constexpr double tolerance = 1e-6;

/// On a small grid of whole numbers many discs are alike or touch.
class disc_tree_test : public testing::Test {
protected:
    static std::vector<disc> grid_discs() {
        // The seed is fixed and the raw numbers are used, since the standard lays down the output
        // of mt19937 but not that of the library's distributions.
        std::mt19937 random(1);
        const auto whole = [&random](unsigned limit) { return static_cast<double>(random() % limit); };
        std::vector<disc> made;
        for (int count = 0; count < 400; ++count)
            made.push_back({{whole(12) - 6.0, whole(12)}, whole(5)});
        return made;
    }

    template <class Test>
    std::vector<int> all_that(Test test) const {
        std::vector<int> indices;
        for (std::size_t index = 0; index < discs.size(); ++index)
            if (test(discs[index]))
                indices.push_back(static_cast<int>(index));
        return indices;
    }

    const std::vector<disc> discs = grid_discs();
    // Members are built in the order of declaration, so the discs must stay above the tree.
    const disc_tree tree{discs};
    std::vector<int> found;
};

TEST_F(disc_tree_test, finds_the_discs_that_are_alike) {
    for (const disc &sought : discs) {
        tree.find_alike({sought.centre + vector2{5e-7, -5e-7}, sought.radius}, tolerance, found);
        EXPECT_EQ(found, all_that([&](const disc &each) {
                      return each.centre == sought.centre && each.radius == sought.radius;
                  }));
    }
}

TEST_F(disc_tree_test, finds_the_discs_that_touch_a_circle) {
    for (const disc &circle : discs) {
        tree.find_touching(circle, tolerance, found);
        EXPECT_EQ(found, all_that([&](const disc &each) {
                      const double distance = (each.centre - circle.centre).length();
                      // Radii 3 and 1 touch from outside at distance 4 and from inside at 2. Equal
                      // circles at distance 0 count too, so each circle finds itself.
                      return std::abs(distance - each.radius - circle.radius) < tolerance ||
                             std::abs(distance - std::abs(each.radius - circle.radius)) < tolerance;
                  }));
    }
}

TEST_F(disc_tree_test, finds_the_discs_that_touch_a_line) {
    for (const vector2 direction :
         {vector2{1.0, 0.0}, vector2{0.0, -1.0}, vector2{-0.6, 0.8}, vector2{0.8, 0.6}}) {
        for (const disc &through : discs) {
            tree.find_touching(through.centre, direction, tolerance, found);
            EXPECT_EQ(found, all_that([&](const disc &each) {
                          return std::abs(std::abs(cross(direction, each.centre - through.centre)) -
                                          each.radius) < tolerance;
                      }));
        }
    }
}

} // namespace
} // namespace sketch_solver
