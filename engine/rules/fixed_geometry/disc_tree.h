#pragma once

#include "engine/base/vector2.h"

#include <span>
#include <vector>

namespace sketch_solver {

/// A circle; with radius zero, a point.
struct disc {
    vector2 centre;
    double radius = 0.0;
};

/// A search tree over the centres and radii of finite discs, which spares the passes over fixed geometry a
/// test of every pair. Each search replaces the contents of `found` by ascending indices into the discs that
/// it was built from.
class disc_tree {
public:
    explicit disc_tree(std::span<const disc> discs);

    /// The discs whose centre and radius are both within `tolerance` of those of `sought`.
    void find_alike(const disc &sought, double tolerance, std::vector<int> &found) const;
    /// The discs that touch `circle`, from inside or outside.
    void find_touching(const disc &circle, double tolerance, std::vector<int> &found) const;
    /// The discs that touch the line through `point` along the unit vector `direction`.
    void find_touching(vector2 point, vector2 direction, double tolerance, std::vector<int> &found) const;

private:
    struct interval {
        double low, high;

        double width() const { return high - low; }
        bool meets(interval other, double tolerance) const {
            return low <= other.high + tolerance && other.low <= high + tolerance;
        }
        interval absolute() const;
        interval minus(double value) const { return {low - value, high - value}; }
        interval times(double factor) const;
    };

    struct extent {
        interval x, y, radius;
    };

    /// The entries of a range form a subtree whose root is the middle one.
    struct entry {
        disc shape;
        int index;
        extent subtree;
    };

    static extent extent_of(std::span<const entry> entries);
    static void build(std::span<entry> entries);
    template <class Test>
    static void search(std::span<const entry> entries, const Test &may_hold_one, std::vector<int> &found);
    template <class Test>
    void find(const Test &may_hold_one, std::vector<int> &found) const;

    std::vector<entry> entries_;
};

} // namespace sketch_solver
