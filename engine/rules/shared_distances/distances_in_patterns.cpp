// Lengths that patterns repeat.

#include "engine/rules/patterns/pattern_map.h"
#include "engine/rules/shared_distances/shared_distance_figures.h"

#include <cstdlib>
#include <limits>

namespace sketch_solver {

namespace {

bool fits_name(step_count steps) { return std::abs(steps) < std::numeric_limits<int>::max(); }

/// How many steps of a row lie between two points, or the centres of two equal circles.
std::optional<step_count> steps_between(const g_node &first, const g_node &second, const pattern_node &row,
                                        const pattern_map &patterns) {
    const auto from = patterns.place_of(first, row), to = patterns.place_of(second, row);
    if (is_ring(row) || first.is_line() || !first.same_kind(second) || from->orbit != to->orbit)
        return std::nullopt;
    return std::abs(to->step - from->step);
}

} // namespace

void name_distances_in_patterns(equal_lengths &lengths, const graph_contents &graph) {
    const pattern_map patterns(graph);
    for (const stated_distance &distance : lengths.distances()) {
        const auto equate = [&](const length_name &name) {
            lengths.equate(distance.measure.id, lengths.named(name));
        };
        for (const pattern_node *pattern : patterns.patterns_of(*distance.connection)) {
            const std::optional<step_key> image = patterns.image_key(*distance.connection, *pattern);
            if (!image || !fits_name((*image)[4]))
                continue;
            length_name name{IMAGE_IN_PATTERN};
            std::ranges::transform(*image, name.begin() + 1,
                                   [](step_count part) { return static_cast<int>(part); });
            equate(name);
            const g_node &first = *distance.first, &second = *distance.second;
            if (const auto apart = steps_between(first, second, *pattern, patterns);
                apart && fits_name(*apart))
                equate({STEPS_OF_ROW, pattern->rigid_label, static_cast<int>(*apart),
                        first.is_point() ? 0 : first.radius_label});
        }
    }
}

} // namespace sketch_solver
