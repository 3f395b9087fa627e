#pragma once

#include "engine/numeric/cluster/numeric_cluster.h"

namespace sketch_solver {

/// `iterate` for a cluster that changes as little as a drag can. An iteration finds the least change only
/// among the solutions around its start. So it goes on from the last step, but starts again where the drag
/// began as soon as that leads to a clearly smaller change: what has been dragged out and back is as it was.
iteration_result iterate_to_least_change(numeric_cluster &cluster, iteration_options options);

} // namespace sketch_solver
