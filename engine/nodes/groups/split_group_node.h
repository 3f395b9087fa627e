#pragma once

#include "engine/curves/construction_frame.h"
#include "engine/nodes/g_node/g_node.h"

#include <vector>

namespace sketch_solver {

/// The dimensions that choose one among the shapes into which a network of points and lines can be stretched
/// and sheared without breaking its incidences and parallels.
struct stretching_dimensions {
    /// Two or none.
    small_array<d_node *, 2> distances;
    /// Its lines are the axes of the stretch; null when these are taken from the distances, and keep their
    /// angle.
    d_node *axes = nullptr;
    /// The network has this angle already, and is only stretched along the axes.
    bool keeps_axes = false;
    /// Reached by a stretch along the axes when there are no distances; null when there are.
    d_node *angle = nullptr;
    construction_line line = construction_line::along_an_axis;

    /// All but what the network has already.
    small_array<d_node *, 3> left_out() const;
    /// The stretch under which all hold.
    construction_result find_frame(construction_frame &frame) const;
    /// As the network lies now, a slight change of a value asks for a slight stretch.
    bool are_independent() const;
};

/// Members that are solved without these dimensions, and then stretched until they hold. It is temporary and
/// puts itself at the front of `owner`.
class split_group_node final : public g_node {
public:
    split_group_node(node_list &owner, const stretching_dimensions &dimensions,
                     std::vector<g_node *> members);

    bool is_temporary() const override { return true; }
    group_kind group_query() const override { return GROUP_SPLIT; }
    bool finish_solution(const finish_options &options) override;
    void mark_under_defined() override;
    void mark_not_changed(bool move_back) override;
    void walk_not_changed(const not_changed_options &options) override;
    void walk_clear_mask(const visit_mark &mask) override;
    void spread_status_to_links(node_status failure) override;
    void notify_connections() override;
    void disable_links() override;
    void enable_links() override;

private:
    node_status worst_end_status() const;
    void give_up_members();
    bool stretch_members(bool refresh);
    vector2 middle_of_ends() const;

    const stretching_dimensions dimensions_;
    const std::vector<g_node *> members_;
};

} // namespace sketch_solver
