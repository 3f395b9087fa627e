#pragma once

#include "engine/base/transform.h"

#include <span>

namespace sketch_solver {

class g_node;

/// Picks from a stream of geometries the first one or two that fix a rigid motion of the plane, each with
/// the transform that it is to reach, and computes that motion. The nodes are not owned.
class rigid_frame_collector {
public:
    /// Ignored once the frame is complete, or when `geometry` adds nothing to the first. Without a `target`
    /// the geometry is to stay where it was drawn.
    void add(const g_node &geometry, const transform *target = nullptr);

    /// Looks the collected geometries up in `nodes` and takes their targets from the parallel `targets`.
    void take_transforms(std::span<g_node *const> nodes, std::span<const transform> targets);

    /// Composes onto `result` the motion that carries the geometries to their targets, and answers whether
    /// it carries both there. False, with `result` untouched, while nothing is collected.
    bool motion(transform &result, bool rotate) const;

    bool is_empty() const { return !first.node; }
    bool is_complete() const { return complete; }
    bool contains(const g_node &geometry) const {
        return &geometry == first.node || &geometry == second.node;
    }

private:
    struct anchor {
        const g_node *node = nullptr;
        transform target;

        void hold(const g_node &geometry, const transform *wanted);
    };

    anchor first;
    anchor second;
    bool complete = false;
};

/// The geometry cannot slide or turn within itself, so that it fixes a frame alone.
bool orientation_fixes_frame(const g_node &geometry);

} // namespace sketch_solver
