#include "engine/rules/symmetry/symmetry_rules.h"

#include "engine/graph/graph_contents.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/rules/symmetry/mirror_map.h"

namespace sketch_solver {

namespace {

bool is_anchored(const g_node &geometry) {
    return geometry.is_held() || geometry.record_code() != DRAG_RECORD_NONE;
}

bool is_dimensioned(const g_node &geometry) {
    for (const link_end *end : geometry.links.enabled())
        if (end->dimension()->is_dimension_like())
            return true;
    return geometry.radius_links.active() > 0;
}

/// Of each relation and its images one is kept. Those that are kept must lie on one half, or a point of
/// contact would be parted from its tangency and no construction would be left; so the choice spreads from
/// neighbour to neighbour, and starts on the half that the other is to follow.
class mirrored_relation_pruning {
public:
    explicit mirrored_relation_pruning(const graph_contents &graph) : graph_(graph), mirrors_(graph) {}

    void run() {
        for (const auto leads : {is_anchored, is_dimensioned, +[](const g_node &) { return true; }})
            for (g_node *geometry : mirrored_geometries())
                if (leads(*geometry))
                    keep_half_of(*geometry);
    }

private:
    std::vector<g_node *> mirrored_geometries() const {
        std::vector<g_node *> mirrored;
        for (g_node *geometry : graph_.unknown_list.members<g_node>())
            if (!mirrors_.reflections_of(*geometry).empty())
                mirrored.push_back(geometry);
        return mirrored;
    }

    void keep_half_of(g_node &start) {
        int next = reached_.size();
        if (reach(start))
            for (; next < reached_.size(); ++next)
                keep_relations_at(*reached_[next]);
    }

    bool reach(g_node &geometry) {
        if (mirrors_.reflections_of(geometry).empty() || !reached_labels_.insert(geometry.rigid_label).second)
            return false;
        reached_.push(&geometry);
        return true;
    }

    void keep_relations_at(const g_node &geometry) {
        for (const plain_relation *relation : mirrors_.relations_at(geometry)) {
            if (!relation->connection->is_fully_enabled())
                continue;
            if (is_bisected_by_axis(*relation)) {
                relation->connection->retire(PRUNED);
                continue;
            }
            // The labels rest on it; the symmetries give way instead.
            if (relation->connection->type != GRX_CONCENTRIC && !settled_.contains(relation->connection))
                prune_images_of(*relation);
            reach(relation->other_end(geometry));
        }
    }

    /// A MIDPOINT of two images whose middle is on their axis.
    bool is_bisected_by_axis(const plain_relation &relation) const {
        if (relation.middle)
            for (const auto &[axis, image] : mirrors_.reflections_of(*relation.first))
                if (image->same_set(*relation.second) && mirrors_.is_own_image(*relation.middle, *axis))
                    return true;
        return false;
    }

    /// With several axes, the images of the images go too.
    void prune_images_of(const plain_relation &kept) {
        small_array<const plain_relation *, 4> orbit;
        const auto take = [&](const plain_relation *relation) {
            if (!relation->connection->is_fully_enabled() || !settled_.insert(relation->connection))
                return false;
            orbit.push_back(relation);
            return true;
        };
        take(&kept);
        for (int index = 0; index < orbit.size(); ++index)
            for (const g_node *end : {orbit[index]->first, orbit[index]->second})
                for (const mirror_map::reflection &reflection : mirrors_.reflections_of(*end))
                    for (const plain_relation *image : images_of(*orbit[index], *reflection.axis))
                        if (take(image))
                            retire_image(*image->connection, *kept.connection);
    }

    std::span<const plain_relation *const> images_of(const plain_relation &relation,
                                                     const g_node &axis) const {
        const g_node *first = mirrors_.image_of(*relation.first, axis);
        const g_node *second = mirrors_.image_of(*relation.second, axis);
        const g_node *middle = relation.middle ? mirrors_.image_of(*relation.middle, axis) : nullptr;
        if (!first || !second || (relation.middle && !middle))
            return {};
        return mirrors_.relations_between(relation.connection->type, *first, *second, middle);
    }

    static void retire_image(d_node &image, const d_node &kept) {
        // Whatever is as long as the image is as long as the original.
        if (image.is_shared_distance())
            merge_value_nodes(*image.value_node(), *kept.value_node());
        image.retire(PRUNED);
    }

    const graph_contents &graph_;
    mirror_map mirrors_;
    ptr_stack<g_node> reached_; ///< one of each rigid class, in the order in which their relations are kept
    std::unordered_set<int> reached_labels_;
    visited_set<d_node> settled_; ///< kept or retired
};

} // namespace

void prune_mirrored_relations(graph_contents &graph) { mirrored_relation_pruning(graph).run(); }

} // namespace sketch_solver
