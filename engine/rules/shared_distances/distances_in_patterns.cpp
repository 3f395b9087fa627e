// Lengths that patterns repeat: a step and its copy, or the steps of two rows.

#include "engine/rules/patterns/pattern_map.h"
#include "engine/rules/shared_distances/shared_distance_figures.h"

namespace sketch_solver {

// Equates each stated distance with a key made from its image in the patterns of its connection,
// so that copies with the same key fall into one group. A pattern that yields no image adds no
// name.
void name_distances_in_patterns(equal_lengths &lengths, const pattern_map &patterns) {
    for (const stated_distance &distance : lengths.distances())
        for (const pattern_node *pattern : patterns.patterns_of(*distance.connection)) {
            const std::optional<step_key> image = patterns.image_key(*distance.connection, *pattern);
            if (!image)
                continue;
            const auto &[label, type, first_orbit, second_orbit, steps, unused] = *image;
            const g_node &instance = *distance.first;
            // A row shifts all points alike, so its steps need no orbit in the key. In a ring the
            // step grows with the distance from the centre, and between parallel lines it depends
            // on their direction.
            const bool is_step_of_row =
                first_orbit == second_orbit && !is_ring(*pattern) && !instance.is_line();
            const length_name name =
                is_step_of_row ? length_name{STEPS_OF_ROW, label, steps, instance.radius_label}
                               : length_name{IMAGE_IN_PATTERN, label, first_orbit, second_orbit, steps};
            lengths.equate(distance.measure.id, lengths.named(name));
        }
}

} // namespace sketch_solver
