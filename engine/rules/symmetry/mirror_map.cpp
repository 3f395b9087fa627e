#include "engine/rules/symmetry/mirror_map.h"

#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/nodes/auxiliary/hub_node.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace sketch_solver {

namespace {

label_key key_of(dimension_type_code type, const g_node &first, const g_node &second, const g_node *middle) {
    const auto [low, high] = std::minmax(first.rigid_label, second.rigid_label);
    return {type, low, high, middle ? middle->rigid_label : 0};
}

std::optional<plain_relation> as_plain_relation(d_node &connection) {
    g_node *first = connection.first_end_node();
    g_node *second = connection.second_end_node();
    switch (connection.type) {
    case GRX_MIDPOINT_SPOKE:
        return plain_relation{&connection, connection.hub_first_geometry(), connection.hub_second_geometry(),
                              first};
    case GRX_DISTANCE:
        // From a circle there is more than one distance.
        if (!connection.is_shared_distance() || !first->is_kind(GRX_POINT, GRX_LINE) ||
            !second->is_kind(GRX_POINT, GRX_LINE))
            return std::nullopt;
        [[fallthrough]];
    case GRX_COINCIDENT:
    case GRX_TANGENT:
    case GRX_CONCENTRIC:
        // The rigid labels rest on the connections within a class, so those must stay.
        if (first->same_set(*second) || !first->is_basic_kind() || !second->is_basic_kind())
            return std::nullopt;
        return plain_relation{&connection, first, second};
    default:
        return std::nullopt;
    }
}

} // namespace

std::size_t label_key_hash::operator()(const label_key &key) const {
    constexpr std::size_t multiplier = 1000003;
    std::size_t hash = 0;
    for (const int part : key)
        hash = hash * multiplier + static_cast<std::size_t>(part);
    return hash;
}

std::vector<hub_node *> enabled_symmetries(const graph_contents &graph) {
    std::vector<hub_node *> hubs;
    for (const d_node *spoke : graph.internal_d_list.members<d_node>())
        if (spoke->type == GRX_SYMMETRY_AXIS_SPOKE && spoke->is_fully_enabled())
            hubs.push_back(spoke->hub_of());
    return hubs;
}

g_node &plain_relation::other_end(const g_node &end) const { return first->same_set(end) ? *second : *first; }

mirror_map::mirror_map(const graph_contents &graph) {
    for (const hub_node *hub : enabled_symmetries(graph))
        add_images(*hub->end_1_geometry(), *hub->end_2_geometry(), *hub->third_geometry());

    collect_relations(graph);
    relations_by_key_.reserve(relations_.size());
    for (const plain_relation &relation : relations_) {
        const g_node &first = *relation.first, &second = *relation.second;
        const dimension_type_code type = relation.connection->type;
        relations_by_key_[key_of(type, first, second, relation.middle)].push_back(&relation);
        make_class_of(first).relations.push_back(&relation);
        make_class_of(second).relations.push_back(&relation);
        if (type == GRX_COINCIDENT && first.is_point() && second.is_line())
            add_incidence(first, second);
        else if (type == GRX_COINCIDENT && first.is_line() && second.is_point())
            add_incidence(second, first);
    }
}

/// Goes by the link ends, since what fixed geometry happens to satisfy is on none of the partition's lists
/// yet.
void mirror_map::collect_relations(const graph_contents &graph) {
    for (const g_node *geometry : graph.unknown_list.members<g_node>())
        for (const link_end *end : geometry->links.enabled())
            if (d_node &connection = *end->dimension(); connection.first_end == end)
                if (const std::optional<plain_relation> relation = as_plain_relation(connection))
                    relations_.push_back(*relation);
}

void mirror_map::add_images(g_node &first, g_node &second, g_node &axis) {
    if (first.same_set(second))
        return;
    for (const auto &[original, image] : {std::pair(&first, &second), std::pair(&second, &first)})
        if (partners_.try_emplace({original->rigid_label, axis.rigid_label}, image).second)
            make_class_of(*original).reflections.push_back({&axis, image});
}

void mirror_map::add_incidence(const g_node &point, const g_node &line) {
    centres_on_lines_.insert({point.centre_label, line.rigid_label});
}

std::span<const mirror_map::reflection> mirror_map::reflections_of(const g_node &geometry) const {
    const rigid_class *found = class_of(geometry);
    return found ? std::span<const reflection>(found->reflections) : std::span<const reflection>();
}

g_node *mirror_map::image_of(g_node &geometry, const g_node &axis) const {
    if (const auto partner = partners_.find({geometry.rigid_label, axis.rigid_label});
        partner != partners_.end())
        return partner->second;
    return is_own_image(geometry, axis) ? &geometry : nullptr;
}

bool mirror_map::is_own_image(const g_node &geometry, const g_node &axis) const {
    if (geometry.is_line())
        return geometry.same_set(axis) || geometry.opposite_direction_label(axis);
    const bool is_upright = geometry.kind() != GRX_ELLIPSE ||
                            std::abs(geometry.direction_label) == std::abs(axis.direction_label);
    return geometry.is_basic_kind() && is_upright &&
           centres_on_lines_.contains({geometry.centre_label, axis.rigid_label});
}

std::span<const plain_relation *const> mirror_map::relations_at(const g_node &geometry) const {
    if (const rigid_class *found = class_of(geometry))
        return found->relations;
    return {};
}

std::span<const plain_relation *const> mirror_map::relations_between(dimension_type_code type,
                                                                     const g_node &first,
                                                                     const g_node &second,
                                                                     const g_node *middle) const {
    if (const auto found = relations_by_key_.find(key_of(type, first, second, middle));
        found != relations_by_key_.end())
        return found->second;
    return {};
}

const mirror_map::rigid_class *mirror_map::class_of(const g_node &geometry) const {
    const int label = geometry.rigid_label;
    return label > 0 && label < std::ssize(classes_) ? &classes_[label] : nullptr;
}

mirror_map::rigid_class &mirror_map::make_class_of(const g_node &geometry) {
    assert(geometry.rigid_label > 0);
    if (geometry.rigid_label >= std::ssize(classes_))
        classes_.resize(geometry.rigid_label + 1);
    return classes_[geometry.rigid_label];
}

} // namespace sketch_solver
