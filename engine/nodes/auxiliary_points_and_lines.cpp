/*
 * Makes frozen points and lines on a caller's list, and gives centre points a hook that copies the
 * followed position.
 */
#include "engine/nodes/auxiliary_points_and_lines.h"

#include "engine/nodes/g_node.h"
#include "engine/nodes/point_line_circle_shapes.h"
#include "engine/nodes/shape_follower.h"

namespace sketch_solver {
namespace {

class centre_follower final : public shape_follower {
public:
    explicit centre_follower(const g_node &followed) : followed_(followed) {}

    void apply(solve_geometry &shape) override {
        // The position is read at each call, so movement of the followed node since the last one
        // is picked up.
        shape.take_values_from(solve_point(followed_.shape->position()));
    }

private:
    const g_node &followed_;
};

g_node *make_frozen_node(std::unique_ptr<solve_geometry> shape, int drag_level, node_list &list) {
    auto *made = new g_node(std::move(shape), list);
    made->fix_state = FIX_FROZEN;
    made->reset_solution();
    made->drag_level = drag_level;
    return made;
}

} // namespace

g_node *make_centre_point_node(g_node &followed, int drag_level, node_list &list) {
    g_node *centre =
        make_frozen_node(std::make_unique<solve_point>(followed.shape->position()), drag_level, list);
    // Without the hook the point would stay where the followed shape was when the node was made.
    centre->shape_hook = std::make_unique<centre_follower>(followed);
    return centre;
}

g_node *make_auxiliary_line(vector2 direction, vector2 point, int drag_level, node_list &list) {
    return make_frozen_node(std::make_unique<solve_line>(point, direction), drag_level, list);
}

} // namespace sketch_solver
