#pragma once

// Transmit files that are copied into the journal.

namespace sketch_solver {

class dimension_system_impl;

enum class snapshot_occasion { evaluate, re_evaluate, move, drag, journal_start };

/// Does nothing without a journal, or when the temporary file cannot be written.
void write_start_snapshot(dimension_system_impl &instance, snapshot_occasion occasion);

/// The snapshots around one solve, where the journal's flags ask for them. A solve that is aborted has only
/// the first.
class snapshot_pair {
public:
    snapshot_pair(dimension_system_impl &instance, snapshot_occasion occasion);
    void write_end() const;

private:
    dimension_system_impl &instance_;
    snapshot_occasion occasion_;
    int number_ = 0; ///< 0 when there is no start snapshot
};

} // namespace sketch_solver
