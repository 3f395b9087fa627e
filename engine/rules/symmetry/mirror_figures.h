#pragma once

// Classic figures around a symmetry in which one incidence or tangency follows from the rest.

namespace sketch_solver {

class mirror_map;

/// Adds the parallels and right angles that figures of bisected chords imply, and answers whether it has.
bool relate_point_symmetries(mirror_map &mirrors);

/// The figures of mirrored points, among them those that `relate_point_symmetries` has completed.
void prune_symmetric_connections(mirror_map &mirrors);
/// The figures of mirrored lines.
void prune_axis_spoke_configurations(const mirror_map &mirrors);

} // namespace sketch_solver
