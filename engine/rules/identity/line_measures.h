#pragma once

#include "engine/graph/graph_contents.h"
#include "engine/nodes/g_node/g_node.h"

#include <optional>
#include <unordered_map>
#include <vector>

namespace sketch_solver {

/// The angles and distances between lines that chains of dimensions, symmetries and fixed geometry settle,
/// with the values added up. A chain alone proves nothing: 8 and 3 + 5 from one line may be the same place.
class line_measures {
public:
    explicit line_measures(const graph_contents &graph);

    /// The turn from the first to the second, up to half turns; none when nothing settles it.
    std::optional<double> angle_between(const g_node &first, const g_node &second);
    /// Whether the two are parallel at a settled distance other than zero.
    bool are_offset(const g_node &first, const g_node &second);

private:
    /// Lines with numbers whose differences are known within each group.
    class differences {
    public:
        /// False when it was known already.
        bool state(const g_node &from, const g_node &to, double difference);
        std::optional<double> between(const g_node &from, const g_node &to);

    private:
        struct entry {
            int parent;
            double over_parent;
        };
        /// The root of the line's group, and by how much the line's number exceeds the root's.
        entry root_of(const g_node &line);

        std::unordered_map<const g_node *, int> index_;
        std::vector<entry> entries_;
    };

    void add_up_angles(const graph_contents &graph, const std::vector<g_node *> &lines);
    bool carry_through(const d_node &axis_spoke);
    void add_up_offsets(const std::vector<g_node *> &lines);

    differences angles_, offsets_;
};

} // namespace sketch_solver
