#pragma once

// The test sketch as an application that answers the engine's proposals.

#include "tests/support/sketch_objects.h"

#include <functional>

namespace sketch_solver::test {

struct proposal_policy {
    /// Whether to add the dimension, which it may also change. Unless it is set, all are added.
    std::function<bool(dimension &)> accepts;
    /// 1 for all unless it is set. The second geometry is null for a radius.
    std::function<double(dimension_type_code, const geometry *, const geometry *)> weight;
    /// What the engine has taken, under the names auto1, auto2, ...
    std::vector<dimension *> added;
};

/// A class becomes a dimension from its first member, or pair, to each other one.
void serve_proposals(frustum_functions &table);

} // namespace sketch_solver::test
