#pragma once

#include "engine/nodes/sets/set_node.h"

namespace sketch_solver {

/// The freedoms of a similarity that move a group of geometries.
struct similarity_counts {
    int scale = 0;
    int rotation = 0;
    int translation = 0;

    int total() const { return scale + rotation + translation; }
    similarity_counts operator-(const similarity_counts &other) const {
        return {scale - other.scale, rotation - other.rotation, translation - other.translation};
    }
    bool operator==(const similarity_counts &) const = default;
};

similarity_counts similarity_freedoms(const ptr_stack<g_node> &geometries);

/// A set that may also be scaled. Only its own transform keeps the scale; each member absorbs it into its
/// position and its radii.
///
/// Split at two anchors, it prefers the size that it has. Where the sketch cannot be planned or placed like
/// that, the distance between the anchors is released and the set is scaled to fit them.
class scalable_set_node final : public set_node {
public:
    scalable_set_node(void *application, node_list &owner) : set_node(application, owner, GRX_SCALABLE_SET) {}
    scalable_set_node(std::unique_ptr<solve_geometry> own_shape, node_list &owner)
        : set_node(std::move(own_shape), owner) {}

    struct freedom_parts {
        similarity_counts taken; ///< by fixing
        similarity_counts free;
    };
    freedom_parts freedom_split() const;

    freedom_counts freedoms_of() const override;
    /// What fixes its scale from inside: the radii of members and the distances between them.
    int radius_freedoms() const override;
    local_solve_code classify_local_solve(g_node **out_node, ptr_stack<link_end> *links_out,
                                          bool allow_centre_split) override;
    void transform_by_current(const transform &motion, bool record = false) override;

private:
    void place_as_it_stands(node_list &resolved, node_list &candidates, node_list &connections) override;
    void replace_fixed_members(node_list &candidates, node_list &connections);
    placement_level solve_from_links(const finish_options &options) override;
    bool scale_to_satisfy(const link_end &length);
    transform nudge_motion(double step, double scale) const override;
};

/// A scalable set that touches each of two fixed lines twice by connections of `type` cannot be solved. Marks
/// those of the list, and answers whether there are any.
bool scalable_sets_touch_twice(const node_list &geometries, dimension_type_code type);

inline bool scalable_sets_tangent_twice(const node_list &geometries) {
    return scalable_sets_touch_twice(geometries, GRX_TANGENT);
}
inline bool scalable_sets_coincident_twice(const node_list &geometries) {
    return scalable_sets_touch_twice(geometries, GRX_COINCIDENT);
}

} // namespace sketch_solver
