#pragma once

namespace sketch_solver {

/// Process-wide settings for diagnosis and tests. The engine reads them and never writes them.
struct evaluation_switches {
    /// After each stage every solved connection checks itself and prints a warning when it does not hold.
    bool result_check = false;
    /// A fresh evaluation sorts its nodes, so that the result does not hang on the order in which they were
    /// added.
    bool list_sort = true;
    /// A weighted solve lets geometry follow its neighbours as a standard solve does.
    bool weighted_record = true;
    /// Nothing is placed in closed form: everything goes to numeric clusters.
    bool level_bypass = false;
    /// Independent pieces of a sketch are evaluated apart.
    bool partitioning = true;
    /// Small pieces share a partition up to this many geometries.
    int group_size_limit = 10;
};

inline evaluation_switches switches;

} // namespace sketch_solver
