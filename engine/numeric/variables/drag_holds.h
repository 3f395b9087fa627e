#pragma once

#include <vector>

namespace sketch_solver {

class connector;
class g_node;
class numeric_cluster;
struct constraint_record;

/// Whether the sketch around the cluster is being dragged; the cluster itself need not be pulled.
bool is_in_drag(const numeric_cluster &cluster);

/// The connection keeps a dragged place, direction or radius at its target.
bool is_drag_hold(const connector &connection);
/// The shifted geometry whose direction the connection holds; null when it is no such hold.
g_node *kept_from_turning(const connector &connection);
/// The steps of the drag can change what this hold asks for. A shift turns nothing.
bool is_moving_drag_hold(const connector &connection);

/// All of them in a cluster that has inequalities; none in any other. At a bound they can be let go for as
/// long as this lives.
class drag_holds {
public:
    explicit drag_holds(numeric_cluster &cluster);
    drag_holds(const drag_holds &) = delete;
    drag_holds &operator=(const drag_holds &) = delete;
    ~drag_holds();

    bool empty() const { return holds_.empty(); }
    void let_go();

private:
    struct hold {
        constraint_record *record;
        g_node *handle; ///< null for a radius
        int direction_label, rigid_label;
    };
    std::vector<hold> holds_;
};

} // namespace sketch_solver
