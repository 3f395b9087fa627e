/*
 * Sorts the parallel arrays of a call into entries per partition, and keeps the arguments of a
 * drag so that a repeated call can be recognised. Each request constructor gives add_all a
 * callback that completes one entry from its index; add_all then files the entry and its split
 * copies through add_to_slice. The caches work apart from this: they hold identities in call order
 * and compare them one by one with those of the next call.
 */
#include "engine/evaluation/evaluation_request.h"

#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/drag_cache.h"
#include "engine/evaluation/node_graph.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

std::optional<double> value_at(const double *values, int index) {
    return values ? std::optional(values[index]) : std::nullopt;
}

bool has_radius(const g_node &geometry) { return geometry.is_circle_kind() || geometry.is_kind(GRX_ELLIPSE); }

// No array and a null matrix in it mean the same: no motion is asked.
std::optional<transform> motion_at(const double *const *matrices, int index) {
    return matrices && matrices[index] ? std::optional(transform::from_matrix(matrices[index]))
                                       : std::nullopt;
}

drag_type type_at(const drag_type *types, int index) { return types ? types[index] : GRX_DT_GENERAL; }

/// The geometries that are listed with this type, each with the first index at which it is.
std::unordered_map<const g_node *, int> first_listed_as(drag_type type, int count, g_node *const *nodes,
                                                        const drag_type *types) {
    std::unordered_map<const g_node *, int> indices;
    // emplace keeps the index that is already there, so a geometry listed with this type at 1 and
    // 4 stays at 1. A null node may become a key, but add_all never looks one up.
    for (int index = 0; nodes && index < count; ++index)
        if (type_at(types, index) == type)
            indices.emplace(nodes[index], index);
    return indices;
}

} // namespace

transform listed_geometry::motion() const {
    const transform whole = asked.value_or(transform());
    return type == GRX_DT_TRANSLATION ? transform().set_translation(whole.translation) : whole;
}

bool listed_geometry::is_usable() const {
    const transform wanted = motion();
    // A size that is not asked for is tested as zero.
    return wanted.is_finite() && is_in_range(wanted.translation) && is_in_range(value.value_or(0.0)) &&
           is_in_range(second_value.value_or(0.0));
}

evaluation_request::evaluation_request(int count, g_node *const *nodes) {
    add_all(count, nodes, [](listed_geometry &, int) {});
}

template <class Describe>
void evaluation_request::add_all(int count, g_node *const *nodes, Describe describe) {
    visited_set<g_node> seen;
    for (int index = 0; nodes && index < count; ++index) {
        // Nodes A, null, A, B give entries from the indices 0 and 3 only, so what a repetition
        // asks is not read here.
        if (!nodes[index] || !seen.insert(nodes[index]))
            continue;
        listed_geometry entry;
        entry.geometry = nodes[index];
        describe(entry, index);
        add_to_slice(entry);
        // Copies are not described again; they take over motion, sizes and type from the entry of
        // their source.
        for (g_node *copy : nodes[index]->split_copies) {
            entry.geometry = copy;
            add_to_slice(entry);
        }
    }
}

void evaluation_request::add_to_slice(const listed_geometry &entry) {
    // The lookup creates the slice, and an empty one shows that the partition is new. So each
    // partition is noted once, at its first entry.
    node_graph *partition = &partition_of(*entry.geometry);
    std::vector<listed_geometry> &slice = slices_[partition];
    if (slice.empty())
        partitions_.push_back(partition);
    slice.push_back(entry);
}

listed_geometries evaluation_request::slice(const node_graph &partition) const {
    // The result is a view into the stored slice, so it must not outlive the request.
    const auto found = slices_.find(&partition);
    return found == slices_.end() ? listed_geometries() : found->second;
}

// The application need not fill in values that do not apply, so those are never read.

move_request::move_request(int count, g_node *const *nodes, const double *const *matrices,
                           const double *values, const double *second_values) {
    add_all(count, nodes, [&](listed_geometry &entry, int index) {
        entry.asked = motion_at(matrices, index);
        if (has_radius(*entry.geometry))
            entry.value = value_at(values, index);
        if (entry.geometry->is_kind(GRX_ELLIPSE))
            entry.second_value = value_at(second_values, index);
    });
}

dynamic_request::dynamic_request(int count, g_node *const *nodes, const double *const *matrices,
                                 const double *values, const drag_type *types) {
    const auto describe = [&](listed_geometry &entry, int index) {
        entry.type = type_at(types, index);
        if (moves_by_transform(entry.type))
            entry.asked = motion_at(matrices, index);
        // Without types every entry is general, and a radius is still read wherever a value is
        // given.
        if (has_radius(*entry.geometry) && (!types || changes_radius(entry.type)))
            entry.value = value_at(values, index);
    };
    const auto resized = first_listed_as(GRX_DT_RADIUS, count, nodes, types);
    const auto moved = resized.empty() ? resized : first_listed_as(GRX_DT_GENERAL, count, nodes, types);
    add_all(count, nodes, [&](listed_geometry &entry, int index) {
        const g_node *geometry = entry.geometry;
        // Only a general and a radius listing are joined. A circle listed for anything else and
        // for its radius keeps just its first listing.
        if (!geometry->is_circle_kind() || !resized.contains(geometry) || !moved.contains(geometry))
            return describe(entry, index);
        // For a circle listed as general at 0 and for its radius at 2, the motion comes from 0 and
        // the radius from 2. The second call overwrites the type, so the joint type has to be set
        // last.
        describe(entry, moved.at(geometry));
        describe(entry, resized.at(geometry));
        entry.type = GRX_DT_GENERAL_AND_RADIUS;
    });
}

dragged_identity::dragged_identity(const g_node *geometry, drag_type type)
    : geometry(geometry), serial(geometry ? geometry->sort_key() : 0), type(type) {}

dynamic_evaluate_cache::dynamic_evaluate_cache(int count, g_node *const *nodes, const drag_type *types,
                                               drag_request request, solve_mode mode)
    : request_(request), mode_(mode) {
    // Nulls and repetitions are kept here, unlike in a request, so that positions match the
    // caller's array.
    for (int index = 0; nodes && index < count; ++index)
        dragged_.emplace_back(nodes[index], type_at(types, index));
}

bool dynamic_evaluate_cache::same_arguments(int count, g_node *const *nodes, const drag_type *types,
                                            drag_request request, solve_mode mode) const {
    // A null array or a negative count has stored nothing, hence the zero. The sizes must agree
    // before the loop, which indexes the caller's nodes by what is stored.
    if (request != request_ || mode != mode_ || std::ssize(dragged_) != (nodes ? std::max(count, 0) : 0))
        return false;
    int index = 0;
    for (const dragged_identity &dragged : dragged_) {
        if (dragged != dragged_identity(nodes[index], type_at(types, index)))
            return false;
        ++index;
    }
    return true;
}

void drag_cache::store(listed_geometries listed, const drag_settings &settings) {
    settings_ = settings;
    dragged_.clear();
    // Only geometry and type are kept, so a drag to another motion or radius still counts as the
    // same.
    for (const listed_geometry &entry : listed)
        dragged_.emplace_back(entry.geometry, entry.type);
}

bool drag_cache::same_arguments(listed_geometries listed, const drag_settings &settings) const {
    const auto identity_of = [](const listed_geometry &entry) {
        return dragged_identity(entry.geometry, entry.type);
    };
    // Both sides are compared as identities, in order; lists of different length are never equal.
    return settings == settings_ && std::ranges::equal(listed, dragged_, {}, identity_of);
}

} // namespace sketch_solver
