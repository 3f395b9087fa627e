#pragma once

#include "engine/graph/three_end_d_node.h"

namespace sketch_solver {

class midpoint_hub_node;

/// MIDPOINT: a point, the middle, is equally far from the two ends, which are two points or two lines. It
/// takes one freedom: the middle may slide along their bisector.
class midpoint_d_node final : public three_geometry_d_node {
public:
    midpoint_d_node(std::unique_ptr<dimension_item> record, g_node &first, g_node &second, g_node &middle,
                    node_list *owner, void *application = nullptr);

    /// Owned by the partition; null before `make_hub` and once the hub has been released.
    midpoint_hub_node *hub = nullptr;

    void make_hub(node_list &geometries, node_list &spokes);

    /// Replaces the hub by a SYMMETRIC of the two ends about a line through the middle. Nothing without a
    /// hub.
    void convert_to_symmetric();

    void restore_ends() override;
    d_status_code merge_d_status(d_status_code status) override;

private:
    g_node &bisector_line(graph_contents &graph);

    d_node *replacement_ = nullptr;
};

/// Gives each MIDPOINT of the application that takes part in the evaluation its hub; answers whether any
/// does.
bool set_up_midpoint_hubs(graph_contents &graph);

} // namespace sketch_solver
