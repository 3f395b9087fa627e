#include "engine/numeric/cluster/shared_unknowns.h"

#include "engine/base/evaluation_mode.h"
#include "engine/base/resolution_context.h"
#include "engine/base/small_array.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/numeric/cluster/aspect_paths.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/geometry/move_to_transforms.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

namespace sketch_solver {
namespace {

void bring_onto(g_node &copy, const g_node &original) {
    if (set_node *set = as_set(&copy))
        set->place_at(original.current_transform());
    else
        make_identical(*copy.shape, *original.shape, SAME_LEFT);
}

void make_alias(member_record &copy, const member_record &original) {
    bring_onto(*copy.node, *original.node);
    copy.alias = original.own_code;
    copy.columns.fill(original.sharing_code());
}

bool can_be_repeated(const constraint_record &record) {
    const d_node *dimension = record.connection->as_d_node();
    return dimension && record.alias == 0 &&
           (dimension->type == GRX_CONCENTRIC || dimension->type == GRX_PARALLEL ||
            dimension->is_identity_link());
}

/// Whether `later` is `earlier` once more, between other copies of the same two geometries.
bool repeats(numeric_cluster &cluster, const d_node &later, const d_node &earlier) {
    const auto are_copies = [&](const g_node *first, const g_node *second) {
        return first != second && cluster.record_of(first) == cluster.record_of(second);
    };
    const g_node *first = earlier.first_end_node();
    const g_node *second = earlier.second_end_node();
    return later.type == earlier.type &&
           ((are_copies(first, later.first_end_node()) && are_copies(second, later.second_end_node())) ||
            (are_copies(first, later.second_end_node()) && are_copies(second, later.first_end_node())));
}

void identify_repeated_constraints(numeric_cluster &cluster) {
    std::vector<constraint_record> &constraints = cluster.constraints;
    for (std::size_t i = 0; i < constraints.size(); ++i) {
        if (!can_be_repeated(constraints[i]))
            continue;
        for (constraint_record &later : std::span(constraints).subspan(i + 1))
            if (later.alias == 0 && later.connection->is_d_node() &&
                repeats(cluster, *later.connection->as_d_node(), *constraints[i].connection->as_d_node()))
                later.alias = static_cast<int>(i) + 1;
    }
}

/// One radius that geometries of a kind can have in common.
struct radius_role {
    geometry_type_code kind;
    int component;
    int g_node::*label;
    connection_aspect aspect;
    void (*make_equal)(solve_geometry &, const solve_geometry &);
};

constexpr radius_role radius_roles[] = {
    {GRX_CIRCLE, COMPONENT_RADIUS, &g_node::radius_label, ASPECT_RADIUS, make_equal_radius},
    {GRX_ELLIPSE, COMPONENT_MAJOR_RADIUS, &g_node::radius_label, ASPECT_MAJOR_RADIUS,
     make_equal_major_radius},
    {GRX_ELLIPSE, COMPONENT_MINOR_RADIUS, &g_node::extra_label, ASPECT_MINOR_RADIUS, make_equal_minor_radius},
};

/// Hands the components of a source record on to a receiver, where the labels say that they are the same.
///
/// Labels also reflect constraints outside the cluster, so a member must be tied to the source by the
/// cluster's own. A referred receiver needs no such path and is not moved: its codes only say which
/// quantities are one.
class label_sharing {
public:
    explicit label_sharing(numeric_cluster &shared_cluster) : cluster(shared_cluster), paths(cluster) {}

    /// Takes the records in order: each receives from those before it, and is then a source itself.
    void add(member_record &record) {
        if (record.node->is_auxiliary_node() || record.node->is_set_node())
            return;
        const std::array<shared_label, label_kinds> labels = labels_of(record);
        small_array<const member_record *> related;
        for (std::size_t i = 0; i < labels.size(); ++i)
            if (const auto found = owners[i].find(labels[i].label); found != owners[i].end())
                std::ranges::copy(found->second, std::back_inserter(related));
        std::ranges::sort(related, {}, [](const member_record *source) {
            return std::pair(source->is_member(), std::abs(source->own_code));
        });
        const auto [repeated, end] = std::ranges::unique(related);

        for (const member_record *source : std::span(related.begin(), repeated))
            if (!owns_any(record) || share_by_labels(*source, record))
                return;
        for (std::size_t i = 0; i < labels.size(); ++i)
            if (labels[i].label != 0 && (i == 0 || record.owns(labels[i].component)))
                owners[i][labels[i].label].push_back(&record);
    }

private:
    static constexpr std::size_t label_kinds = 5;

    struct shared_label {
        int label; ///< 0 for none
        int component;
    };

    /// That of the whole geometry first.
    static std::array<shared_label, label_kinds> labels_of(const member_record &record) {
        const g_node &geometry = *record.node;
        return {{{std::max(geometry.rigid_label, 0), no_component},
                 {std::abs(geometry.direction_label), record.roles.rotation},
                 {geometry.centre_label, COMPONENT_X},
                 {geometry.radius_label, record.roles.size},
                 {geometry.extra_label, record.roles.minor_radius}}};
    }

    /// Answers whether the receiver has become the same geometry as the source.
    bool share_by_labels(const member_record &source, member_record &receiver) {
        if (share_identity(source, receiver))
            return true;
        share_direction(source, receiver);
        share_position(source, receiver);
        for (const radius_role &role : radius_roles)
            share_radius(source, receiver, role);
        return false;
    }

    static bool owns_any(const member_record &record) {
        for (int component = 0; component < record.roles.count; ++component)
            if (record.owns(component))
                return true;
        return false;
    }

    bool is_tied(const member_record &source, const member_record &receiver, connection_aspect aspect) {
        return !receiver.is_member() || paths.has_aspect_path(*source.node, *receiver.node, aspect);
    }

    solve_geometry &shape_of(const member_record &record) {
        return *cluster.representative(record.node)->shape;
    }

    /// Applies `move` to a receiver that is a member.
    void bring_to(const member_record &source, const member_record &receiver,
                  void (*move)(solve_geometry &, const solve_geometry &)) {
        if (!receiver.is_member())
            return;
        move(shape_of(receiver), shape_of(source));
        cluster.moved = true;
    }

    bool share_identity(const member_record &source, member_record &receiver) {
        if (!source.node->same_set(*receiver.node) || !is_tied(source, receiver, ASPECT_IDENTITY) ||
            (source.node->has_position_kind() && !may_jump_to(source, receiver)))
            return false;
        if (receiver.node->has_direction_kind())
            align(source, receiver, false);
        bring_to(source, receiver, make_identical_nearest);
        std::copy_n(source.columns.begin(), std::min(source.roles.count, receiver.roles.count),
                    receiver.columns.begin());
        return true;
    }

    void share_direction(const member_record &source, member_record &receiver) {
        const int given = source.roles.rotation;
        const int taken = receiver.roles.rotation;
        if (given == no_component || !receiver.owns(taken))
            return;
        const bool perpendicular = receiver.node->opposite_direction_label(*source.node);
        if (!perpendicular && !receiver.node->same_direction_label(*source.node))
            return;
        const bool is_known = source.columns[given] < 0;
        if (!is_known && !is_tied(source, receiver, ASPECT_DIRECTION))
            return;
        align(source, receiver, perpendicular);
        receiver.columns[taken] = source.columns[given];
    }

    void share_position(const member_record &source, member_record &receiver) {
        if (!receiver.node->has_position_kind() || !receiver.owns(COMPONENT_X) ||
            !receiver.node->same_position_label(*source.node) ||
            !is_tied(source, receiver, ASPECT_POSITION) || !may_jump_to(source, receiver))
            return;
        bring_to(source, receiver, make_same_position);
        receiver.columns[COMPONENT_X] = source.columns[COMPONENT_X];
        receiver.columns[COMPONENT_Y] = source.columns[COMPONENT_Y];
    }

    void share_radius(const member_record &source, member_record &receiver, const radius_role &role) {
        const int label = source.node->*role.label;
        if (source.node->kind() != role.kind || receiver.node->kind() != role.kind || label == 0 ||
            receiver.node->*role.label != label || !receiver.owns(role.component))
            return;
        // Fixed geometries of one size share the label, with no connection between them.
        const bool is_known = source.columns[role.component] < 0;
        if (!is_known && !is_tied(source, receiver, role.aspect))
            return;
        bring_to(source, receiver, role.make_equal);
        receiver.columns[role.component] = source.columns[role.component];
    }

    /// Turns a member parallel or perpendicular to the source, in the sense that the constraints record.
    void align(const member_record &source, const member_record &receiver, bool perpendicular) {
        if (!receiver.is_member())
            return;
        solve_geometry &moving = shape_of(receiver);
        const solve_geometry &known = shape_of(source);
        transform turn;
        const std::optional<direction_pair> code =
            chains.try_emplace(source.node, *source.node).first->second.code_from(*receiver.node);
        if (code && perpendicular)
            move_to_perpendicular(moving, known, *code, true, turn);
        else if (code)
            move_to_parallel(moving, known, *code, turn);
        else if (perpendicular)
            move_to_perpendicular_nearest(moving, known, turn);
        else
            move_to_parallel_nearest(moving, known, turn);
        cluster.moved |= !turn.is_identity();
        apply_current_transform(turn, moving);
    }

    /// Points that are drawn far apart are brought together by equations, which take their neighbours along.
    /// A jump would leave those behind and could land the cluster in another solution.
    bool may_jump_to(const member_record &source, const member_record &receiver) {
        return !receiver.is_member() || cluster.members.size() == 1 || position_label_agrees(*source.node);
    }

    bool position_label_agrees(const g_node &geometry) {
        const auto [entry, is_new] = agreeing_labels.try_emplace(geometry.centre_label, true);
        if (is_new) {
            const double tolerance = 2.25 * nudge_length();
            const vector2 position = geometry.shape->position();
            entry->second = std::ranges::none_of(cluster.geometries_at(geometry), [&](const g_node *other) {
                return (other->shape->position() - position).length() > tolerance;
            });
        }
        return entry->second;
    }

    numeric_cluster &cluster;
    aspect_paths paths;
    std::unordered_map<const g_node *, direction_chains> chains; ///< by their targets
    /// For each kind of label, the records so far that still own what it stands for. One that follows another
    /// has nothing to give that the other has not.
    std::array<std::unordered_map<int, small_array<const member_record *, 2>>, label_kinds> owners;
    /// Per position label, as it was before anything with that label moved.
    std::unordered_map<int, bool> agreeing_labels;
};

} // namespace

void identify_duplicates(numeric_cluster &cluster) {
    std::unordered_map<const g_node *, const member_record *> originals;
    for (const member_record &record : cluster.referred)
        originals[record.node->source_node()] = &record;

    bool has_aliases = false;
    for (member_record &record : cluster.members) {
        if (record.node->is_auxiliary_node())
            continue;
        const auto [original, is_first] = originals.try_emplace(record.node->source_node(), &record);
        if (!is_first) {
            make_alias(record, *original->second);
            has_aliases = true;
        }
    }
    if (has_aliases)
        identify_repeated_constraints(cluster);
}

void share_components(numeric_cluster &cluster) {
    label_sharing sharing(cluster);
    for (member_record &record : cluster.referred)
        sharing.add(record);
    for (member_record &record : cluster.members)
        sharing.add(record);
}

void sync_aliases(numeric_cluster &cluster) {
    for (const member_record &record : cluster.members)
        if (record.alias != 0)
            bring_onto(*record.node, *cluster.record_by_code(record.alias)->node);
}

} // namespace sketch_solver
