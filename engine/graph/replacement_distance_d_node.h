#pragma once

#include "engine/graph/d_node.h"

#include <array>

namespace sketch_solver {

/// The plain distance between two measuring lines that is solved in place of a directed distance. It reads
/// the value of the dimension that it replaces, and gives that dimension its status.
///
/// Each line is *tied* to one end of the replaced dimension by an internal connection of the same list.
class replacement_distance_d_node final : public d_node {
public:
    /// Takes `replaced` out of the evaluation. Lines and ties are in the order of its ends; the
    /// lines take their direction from `reference`.
    replacement_distance_d_node(d_node &replaced, const std::array<g_node *, 2> &lines,
                                const std::array<d_node *, 2> &ties, const g_node &reference,
                                node_list &owner);

    d_status_code merge_d_status(d_status_code status) override;
    void update_help_points() override;
    bool premise_holds() const override;

    /// The tie of that end of the replaced dimension.
    d_node &tie_of(const g_node &end) const;

private:
    d_node &replaced_;
    std::array<d_node *, 2> ties_;
    const g_node &reference_;
};

} // namespace sketch_solver
