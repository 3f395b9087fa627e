#pragma once

namespace sketch_solver {

class dimension_system_impl;

/// Gathers the queued partitions in the main graph and deals its connected components out to partitions,
/// small ones packed together. Returns false when nothing had changed. After an abort all that was gathered
/// stays in the main graph. Runs before every operation that walks the partitions.
bool repartition(dimension_system_impl &instance);

} // namespace sketch_solver
