#pragma once

#include <span>
#include <unordered_map>
#include <vector>

namespace sketch_solver {

class g_node;

/// The parts that constraints hold together. Each is found when it is first asked for, and then stays as it
/// was.
class sketch_parts {
public:
    /// All that is tied to fixed geometry counts as one part.
    static constexpr int fixed_part = 0;

    int part_of(g_node &geometry);

    /// In how many ways the parts of `geometries` can move without changing in themselves.
    int count_rigid_motions(std::span<g_node *const> geometries);

private:
    std::unordered_map<const g_node *, int> parts_;
    int last_part_ = fixed_part;
};

} // namespace sketch_solver
