#pragma once

// Names what is to blame when the rows of a cluster depend on each other.

#include <vector>

namespace sketch_solver {

class numeric_cluster;

/// Marks every equation and active inequality as over-defined that has a row whose flag is false.
void mark_dependent_rows(numeric_cluster &cluster, const std::vector<bool> &row_flags);

/// Constraints that only share a position or a direction have no rows of their own, but take part in the
/// over-definition all the same: marks those that lie between two over-defined geometries. Needs the records
/// prepared.
void spread_over_defined(numeric_cluster &cluster);

} // namespace sketch_solver
