#pragma once

namespace sketch_solver {

class numeric_cluster;

/// For a built cluster that nothing holds in place: whether it has more rows than its shape has freedoms,
/// which are its unknowns less those of a rigid motion.
bool slack_test(const numeric_cluster &cluster);

} // namespace sketch_solver
