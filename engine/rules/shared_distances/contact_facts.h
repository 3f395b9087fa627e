#pragma once

#include "engine/rules/connections/figure_searches.h"

#include <unordered_set>

namespace sketch_solver {

using connection_set = std::unordered_set<const d_node *>;

/// What lies on what, touches what and mirrors what, as it was when this was made. A PRUNED contact counts,
/// since it still holds; so a fact may only be a reason to retire what no contact was pruned for, namely a
/// shared distance. All geometries answered stand for their rigid groups.
class contact_facts {
public:
    using geometry_list = small_array<g_node *, 8>;

    struct mirroring {
        g_node *axis, *image;
    };

    /// `doubtful` are the contacts that were pruned on the strength of shared distances.
    explicit contact_facts(const graph_contents &graph, const connection_set &doubtful = {});

    const concentric_classes &centres() const { return centres_; }

    /// The one geometry by which this answers the group.
    g_node &standing_for(const g_node &geometry) const { return *group(geometry).geometry; }
    bool is_fixed(const g_node &geometry) const { return group(geometry).is_fixed; }

    /// One lies on the other, or they touch.
    bool meet(const g_node &first, const g_node &second) const;
    /// Those of a kind that meet the geometry; none when it is crowded.
    geometry_list meeting(const g_node &geometry, kind_test is_wanted) const;
    /// Those of a kind that meet both; none when both are crowded.
    geometry_list meeting_both(const g_node &first, const g_node &second, kind_test is_wanted) const;
    bool has_fewer_contacts(const g_node &first, const g_node &second) const {
        return group(first).count < group(second).count;
    }

    // These answer null when there is none, however crowded the geometry is.

    g_node *line_through(const g_node &point, int direction_label) const;
    g_node *circle_through(const g_node &point, const g_node &centre) const;

    /// Null when there is none, or when both points are crowded.
    g_node *line_of(const g_node &first, const g_node &second) const;

    /// By symmetries that still hold whole.
    std::span<const mirroring> mirrorings(const g_node &geometry) const;
    /// Possibly the geometry itself.
    g_node *image_of(const g_node &geometry, const g_node &axis) const;
    /// The geometries that MIDPOINTs make as far from `middle` as `end` is.
    geometry_list balanced_with(const g_node &end, const g_node &middle) const;

private:
    /// Ordered so that the lines of one direction, and the circles of one centre, stand together.
    struct contact {
        int own_group, class_label, far_group;
        auto operator<=>(const contact &) const = default;
    };
    struct group_record {
        g_node *geometry = nullptr;
        int first = 0, count = 0;
        int class_label = 0;
        bool is_fixed = false;
    };

    void note_links(g_node &geometry, const connection_set &doubtful);
    const group_record &group(const g_node &geometry) const { return groups_[geometry.rigid_label]; }
    std::span<const contact> contacts_of(const g_node &geometry) const;
    g_node *find_by_class(const g_node &geometry, int class_label, kind_test is_wanted) const;

    concentric_classes centres_;
    std::vector<group_record> groups_;
    std::vector<contact> contacts_;
    std::unordered_map<int, small_array<mirroring, 2>> mirrorings_;
    /// From an end of a MIDPOINT: the middle, and the other end.
    std::unordered_map<int, small_array<mirroring, 2>> balances_;
};

} // namespace sketch_solver
