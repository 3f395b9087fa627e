#pragma once

#include "engine/graph/d_node.h"

namespace sketch_solver {

class graph_contents;

/// Two geometries cross at a right angle. No solver knows this: for each evaluation it is restated with a
/// point and a tangent line on each curved end, the two points coincident and the two lines perpendicular. A
/// line is its own tangent. The dimension then reports the worst status of that construction.
class normal_d_node final : public d_node {
public:
    normal_d_node(std::unique_ptr<dimension_item> record, g_node &first, g_node &second, node_list *owner,
                  void *application);

    /// Makes the construction, which `graph` owns, and steps aside for it.
    void normal_step(graph_contents &graph);
    /// Another NORMAL says the same and has the construction, whose status is then also this one's.
    void share_construction_of(const normal_d_node &other) { shared_with_ = &other; }

    void begin_evaluation() override;
    void restore_ends() override;
    d_status_code merge_d_status(d_status_code status) override;
    void update_help_points() override;

private:
    class builder;

    /// Whose construction this one goes by.
    const normal_d_node &constructed() const;
    void forget_construction();

    /// Empty while there is none.
    std::vector<const d_node *> construction_;
    /// Where the two meet; null without a construction.
    const g_node *crossing_ = nullptr;
    const normal_d_node *shared_with_ = nullptr;
};

} // namespace sketch_solver
