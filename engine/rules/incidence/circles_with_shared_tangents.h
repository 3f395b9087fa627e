#pragma once

// The figures of `prune_circle_line_redundancies` that start from a circle or a line.

#include "engine/rules/connections/figure_searches.h"

#include <unordered_set>

namespace sketch_solver {

/// What the pass has retired so far. Some of its figures still count these as present, which is safe for them
/// alone: none of them can retire what such a connection followed from.
using just_pruned = std::unordered_set<const d_node *>;

/// Two circles touch a line, and the line of their centres is perpendicular to it: they touch each other.
void prune_common_tangent_circles(g_node &circle, const concentric_classes &centres,
                                  const just_pruned &earlier, just_pruned &pruned);

/// Equal circles that touch this one alike have their centres on one concentric circle.
void prune_equal_circles_about_circle(g_node &circle, const concentric_classes &centres,
                                      const just_pruned &earlier);

/// Of equal circles that are centred on a parallel of the line, all touch it when one does.
void prune_equal_circles_along_line(g_node &line, const concentric_classes &centres,
                                    const just_pruned &earlier);

/// A circle about the point where this one touches a line, through its centre, touches the parallel there.
void prune_circle_through_centre(g_node &circle, const concentric_classes &centres);

/// Four circles in a ring whose centres make a rhombus.
void prune_tangent_circle_ring(g_node &circle, const concentric_classes &centres);

/// A circle on an axis touches the image of its tangent.
void prune_mirrored_tangency(g_node &circle, const concentric_classes &centres);

} // namespace sketch_solver
