/*
 * Finds the discs that resemble a given disc or touch a circle or line, without testing each one.
 * The constructor numbers the discs and `build` orders them into an implicit tree, in which the
 * root of a range carries the bounds of the whole range. A query hands `find` a test on such
 * bounds, and `search` drops a range once its bounds fail. The same test decides single discs, so
 * it must never refuse bounds that contain a match.
 */
#include "engine/rules/fixed_geometry/disc_tree.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

// A range across zero has zero as its least magnitude: -3 to 2 gives 0 to 3, while -5 to -2 gives
// 2 to 5.
disc_tree::interval disc_tree::interval::absolute() const {
    return {std::max({low, -high, 0.0}), std::max(-low, high)};
}

disc_tree::interval disc_tree::interval::times(double factor) const {
    return factor < 0.0 ? interval{high * factor, low * factor} : interval{low * factor, high * factor};
}

disc_tree::disc_tree(std::span<const disc> discs) {
    entries_.reserve(discs.size());
    for (const disc &shape : discs)
        entries_.push_back({shape, static_cast<int>(entries_.size()), {}});
    build(entries_);
}

disc_tree::extent disc_tree::extent_of(std::span<const entry> entries) {
    const auto range_of = [entries](auto coordinate) {
        interval range{coordinate(entries.front().shape), coordinate(entries.front().shape)};
        for (const entry &each : entries.subspan(1))
            range = {std::min(range.low, coordinate(each.shape)),
                     std::max(range.high, coordinate(each.shape))};
        return range;
    };
    return {range_of([](const disc &shape) { return shape.centre.x; }),
            range_of([](const disc &shape) { return shape.centre.y; }),
            range_of([](const disc &shape) { return shape.radius; })};
}

// Every level halves the range, so the recursion here and in `search` is at most 32 calls deep.
void disc_tree::build(std::span<entry> entries) {
    if (entries.empty())
        return;
    const extent whole = extent_of(entries);
    const double widest = std::max({whole.x.width(), whole.y.width(), whole.radius.width()});
    const auto widest_coordinate = [&](const entry &each) {
        if (whole.x.width() == widest)
            return each.shape.centre.x;
        return whole.y.width() == widest ? each.shape.centre.y : each.shape.radius;
    };
    // `search` must halve in the same way to find each root again. Of two entries the second is
    // the root, and its right half is empty.
    const std::size_t middle = entries.size() / 2;
    std::ranges::nth_element(entries, entries.begin() + static_cast<std::ptrdiff_t>(middle), {},
                             widest_coordinate);
    // Stored only after the partition, which moves entries about and would carry the bounds away
    // from the middle.
    entries[middle].subtree = whole;
    build(entries.first(middle));
    build(entries.subspan(middle + 1));
}

template <class Test>
void disc_tree::search(std::span<const entry> entries, const Test &may_hold_one, std::vector<int> &found) {
    const std::size_t middle = entries.size() / 2;
    if (entries.empty() || !may_hold_one(entries[middle].subtree))
        return;
    // The root by itself is a range of zero width, so the test now judges this one disc.
    if (may_hold_one(extent_of(entries.subspan(middle, 1))))
        found.push_back(entries[middle].index);
    search(entries.first(middle), may_hold_one, found);
    search(entries.subspan(middle + 1), may_hold_one, found);
}

template <class Test>
void disc_tree::find(const Test &may_hold_one, std::vector<int> &found) const {
    found.clear();
    search(entries_, may_hold_one, found);
    std::ranges::sort(found);
}

void disc_tree::find_alike(const disc &sought, double tolerance, std::vector<int> &found) const {
    const auto holds = [tolerance](interval range, double value) {
        return range.meets({value, value}, tolerance);
    };
    find(
        [&](const extent &range) {
            return holds(range.x, sought.centre.x) && holds(range.y, sought.centre.y) &&
                   holds(range.radius, sought.radius);
        },
        found);
}

void disc_tree::find_touching(const disc &circle, double tolerance, std::vector<int> &found) const {
    find(
        [&](const extent &range) {
            const interval across = range.x.minus(circle.centre.x).absolute();
            const interval up = range.y.minus(circle.centre.y).absolute();
            // From the nearest to the farthest corner of the box of centres: 3 to 6 across and 4
            // to 8 up give 5 to 10.
            const interval distance{vector2{across.low, up.low}.length(),
                                    vector2{across.high, up.high}.length()};
            // Contact from outside needs the sum of the radii, from inside their difference: radii
            // 5 and 2 touch at distance 7 or 3.
            return distance.meets(range.radius.minus(-circle.radius).absolute(), tolerance) ||
                   distance.meets(range.radius.minus(circle.radius).absolute(), tolerance);
        },
        found);
}

void disc_tree::find_touching(vector2 point, vector2 direction, double tolerance,
                              std::vector<int> &found) const {
    const vector2 normal = direction.perpendicular();
    find(
        [&](const extent &range) {
            // The two products add up to the signed distance from the line, which is a true length
            // only if `direction` has length one.
            const interval across = range.x.minus(point.x).times(normal.x);
            const interval up = range.y.minus(point.y).times(normal.y);
            const interval distance = interval{across.low + up.low, across.high + up.high}.absolute();
            return distance.meets(range.radius.absolute(), tolerance);
        },
        found);
}

} // namespace sketch_solver
