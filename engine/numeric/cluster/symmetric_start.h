#pragma once

namespace sketch_solver {

class numeric_cluster;

/// Improves the start of a cluster with symmetries: free mirror images go to where their originals say, and
/// free points of an axis onto it. What shares unknowns with them moves along. Changes no equation. Needs the
/// components shared and the columns not yet numbered.
void place_symmetric_images(numeric_cluster &cluster);

} // namespace sketch_solver
