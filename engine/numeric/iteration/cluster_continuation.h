#pragma once

#include "engine/numeric/cluster/numeric_cluster.h"

namespace sketch_solver {

/// `iterate` for a cluster that hangs on dragged geometry. From far away an iteration may end in any of the
/// solutions, so after a long step of the drag the referred geometry is brought over in short ones. Only
/// where that way is blocked may the cluster end on another branch.
iteration_result iterate_continuously(numeric_cluster &cluster, iteration_options options);

} // namespace sketch_solver
