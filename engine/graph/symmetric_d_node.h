#pragma once

#include "engine/graph/three_end_d_node.h"

#include <array>

namespace sketch_solver {

class symmetric_hub_node;

/// SYMMETRIC: the two ends are mirror images of each other in a line, the axis.
class symmetric_d_node final : public three_geometry_d_node {
public:
    symmetric_d_node(std::unique_ptr<dimension_item> record, g_node &first, g_node &second, g_node &axis,
                     node_list *owner, void *application = nullptr);

    /// Made by `prepare` and owned by the partition; null between evaluations.
    symmetric_hub_node *hub = nullptr;

    /// Makes the hub, and for round geometry the connections that keep the radii equal.
    void prepare() override;
    /// For a symmetry that repeats another one, which keeps the radii equal already.
    void drop_radius_connections();

    void restore_ends() override;

    /// The status is that of the hub and of the radius connections as well.
    d_status_code merge_d_status(d_status_code status) override;

private:
    void equate_radii(node_list &internal_connections);

    std::array<d_node *, 2> radius_connections_{};
};

// not handled yet: PATTERNED, with its hub and spokes

} // namespace sketch_solver
