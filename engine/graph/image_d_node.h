#pragma once

#include "engine/graph/three_end_d_node.h"

#include <array>

namespace sketch_solver {

/// A constraint that makes its second end an image of the first: SYMMETRIC or PATTERNED. Its spokes relate
/// positions and directions; round geometry gets further connections that keep the radii equal.
class image_d_node : public three_geometry_d_node {
public:
    /// For a constraint that repeats another one, which keeps the radii equal already.
    void drop_radius_connections();
    void restore_ends() override;

protected:
    using three_geometry_d_node::three_geometry_d_node;

    void equate_radii(node_list &internal_connections);
    /// The status is that of the hub, which may be null, and of the radius connections as well.
    d_status_code merge_with_parts(d_status_code status, const hub_node *hub);

private:
    std::array<d_node *, 2> radius_connections_{};
};

} // namespace sketch_solver
