#pragma once

#include "engine/graph/image_d_node.h"

namespace sketch_solver {

class symmetric_hub_node;

/// SYMMETRIC: the two ends are mirror images of each other in a line, the axis.
class symmetric_d_node final : public image_d_node {
public:
    symmetric_d_node(std::unique_ptr<dimension_item> record, g_node &first, g_node &second, g_node &axis,
                     node_list *owner, void *application = nullptr);

    /// Made by `prepare` and owned by the partition; null between evaluations.
    symmetric_hub_node *hub = nullptr;

    /// Makes the hub, and for round geometry the connections that keep the radii equal.
    void prepare() override;
    void restore_ends() override;
    d_status_code merge_d_status(d_status_code status) override;
};

} // namespace sketch_solver
