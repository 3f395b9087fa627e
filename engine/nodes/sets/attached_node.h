#pragma once

#include "engine/graph/r_node.h"
#include "engine/nodes/g_node/g_node.h"

#include <vector>

namespace sketch_solver {

class attachment_r_node;

/// One radius that a circle or an ellipse shares with its images. Each of them is tied to it by an
/// attachment, which counts as a radius dimension for as long as another geometry is left to determine the
/// value.
///
/// There is nothing to solve in the node itself, so it is planned from the start.
class attached_node final : public g_node {
public:
    attached_node(node_list &resolved, dimension_type_code dimension_type);

    const dimension_type_code dimension_type;
    /// Kept by the attachments.
    std::vector<attachment_r_node *> attachments;

    void remove() override;
    bool finish_solution(const finish_options &options) override;
};

/// Ties a radius of a geometry to an attached node. It is *open* until the geometry has been planned to take
/// the radius from it; the last open attachment is retired, and the radius is measured on its geometry.
class attachment_r_node final : public r_node {
public:
    attachment_r_node(g_node &attached_geometry, attached_node &shared, node_list &owner);

    attached_node &attached;

    void remove() override;
    /// Removes the attached node too, unless it still ties two geometries.
    void erase_with_attachment();

    bool computes_value() const override { return true; }
    double value() const override;
    placement_level solve_level() const override;
    bool check_satisfied(check_stage, check_level) const override { return true; }

    void settle(node_status final_state) override;
    void settle_value_resolved() override { settle(RESOLVED); }
    void refile_value_node(node_list &waiting) override;
    void refile_value_node_if_free(node_list &waiting) override { refile_value_node(waiting); }

private:
    /// Another open attachment, or this one when there is none.
    const attachment_r_node &giver() const;
    attachment_r_node *last_open() const;

    bool open_ = true;
};

/// The node to which that radius of `geometry` is attached, made when there is none. Null for a circle of a
/// rigid set, whose radius is no freedom.
attached_node *attached_node_for(g_node &geometry, dimension_type_code type);

/// Makes `image` share the radii that `source` has as freedoms.
void attach_radii(g_node &image, g_node &source);

} // namespace sketch_solver
