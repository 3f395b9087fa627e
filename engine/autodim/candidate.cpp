#include "engine/autodim/candidate.h"

#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>
#include <compare>

namespace sketch_solver {

namespace {

/// `less` means that the first candidate ranks below the second.
using ranking = std::weak_ordering;

ranking compare_roughly(double a, double b) {
    if (!(std::abs(a - b) > angular_resolution()))
        return ranking::equivalent;
    return a < b ? ranking::less : ranking::greater;
}

/// Radii first, then the distances of offset curves, then angles, then all other distances.
int rank_of_dimension(const candidate &entry) {
    switch (entry.item.type) {
    case GRX_RADIUS:
        return 6;
    case GRX_MAJOR_RADIUS:
        return 5;
    case GRX_MINOR_RADIUS:
        return 4;
    case GRX_ANGLE:
        return 1;
    default:
        const g_node &first = *entry.ends[0], &second = *entry.ends[1];
        if (!same_offset_base(*first.shape, *second.shape))
            return 0;
        return first.is_offset_of(second) || second.is_offset_of(first) ? 3 : 2;
    }
}

int line_count(const candidate &entry) {
    return entry.ends[0]->is_line() + (entry.ends[1] && entry.ends[1]->is_line());
}

/// The first two ends, the one that sorts first in front.
std::array<const g_node *, 2> sorted_pair(const candidate &entry) {
    const auto [first, second] = std::pair(entry.ends[0], entry.ends[1]);
    return second && first->compare_shapes(*second) < 0 ? std::array<const g_node *, 2>{second, first}
                                                        : std::array<const g_node *, 2>{first, second};
}

/// Lines make better references than other geometry, and fixed geometry better than free. Beyond that the
/// order of the shapes decides, so that the choice does not hang on the order of drawing.
ranking compare_geometries(const candidate &a, const candidate &b) {
    if (const ranking lines = line_count(a) <=> line_count(b); lines != 0)
        return lines;
    const std::size_t ends = a.ends[1] && b.ends[1] ? 2 : 1;
    for (std::size_t i = 0; i < ends; ++i)
        if (const ranking fixed = a.ends[i]->is_plainly_fixed() <=> b.ends[i]->is_plainly_fixed(); fixed != 0)
            return fixed;

    const std::array of_a = sorted_pair(a), of_b = sorted_pair(b);
    for (std::size_t i = 0; i < ends; ++i)
        if (of_a[i] != of_b[i] && !of_a[i]->same_set(*of_b[i]))
            if (const ranking shapes = of_a[i]->compare_shapes(*of_b[i]) <=> 0; shapes != 0)
                return shapes;
    return ranking::equivalent;
}

/// The older geometry ranks higher, and then the candidate that was found first.
ranking compare_identities(const candidate &a, const candidate &b) {
    const auto ages = [](const candidate &entry) {
        const auto [first, second] = sorted_pair(entry);
        return std::array{first->sort_key(), second ? second->sort_key() : 0, entry.serial};
    };
    return ages(b) <=> ages(a);
}

/// How far the drawing is from the constraint; NaN, which decides nothing, where that has no measure.
double miss_of(const candidate &entry) {
    const solve_geometry &first = *entry.ends[0]->shape, &second = *entry.ends[1]->shape;
    return can_measure_dimension(first, second, entry.item.type)
               ? measure_dimension(first, second, entry.item.type)
               : std::nan("");
}

} // namespace

candidate candidate_at(dimension_item item, g_node &first, g_node &second, const point_pair &places) {
    if (!first.is_kind(GRX_POINT, GRX_LINE))
        item.set_first_help(std::make_unique<curve_handle>(places.on_first), *first.shape);
    if (!second.is_kind(GRX_POINT, GRX_LINE))
        item.set_second_help(std::make_unique<curve_handle>(places.on_second), *second.shape);
    return {std::move(item), {&first, &second}};
}

bool autodim_candidate_order(const candidate &a, const candidate &b) {
    ranking order = compare_roughly(a.weight, b.weight);
    if (order == 0)
        order = rank_of_dimension(a) <=> rank_of_dimension(b);
    if (order == 0)
        order = compare_geometries(a, b);
    if (order == 0)
        order = compare_roughly(b.item.value, a.item.value);
    return (order == 0 ? compare_identities(a, b) : order) < 0;
}

bool constraint_candidate_order(const candidate &a, const candidate &b) {
    ranking order = compare_roughly(a.weight, b.weight);
    if (order == 0)
        order = compare_roughly(miss_of(b), miss_of(a));
    if (order == 0)
        order = compare_geometries(a, b);
    return (order == 0 ? compare_identities(a, b) : order) < 0;
}

void candidate_heap::push(candidate entry) {
    entry.serial = ++pushed_;
    entries_.push_back(std::make_unique<candidate>(std::move(entry)));
    std::ranges::push_heap(entries_, ranks_below_, &std::unique_ptr<candidate>::operator*);
}

candidate candidate_heap::pop_candidate() {
    std::ranges::pop_heap(entries_, ranks_below_, &std::unique_ptr<candidate>::operator*);
    const std::unique_ptr<candidate> best = std::move(entries_.back());
    entries_.pop_back();
    return std::move(*best);
}

} // namespace sketch_solver
