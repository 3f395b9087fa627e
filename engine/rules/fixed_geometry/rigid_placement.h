#pragma once

// A trial construction outwards from a frame: the fixed geometry, or one set. Only constraints without a
// value take part, so what it finds holds for all values. A connection that was not needed to place its
// geometries, and holds between them, is implied.

#include "engine/base/transform.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/g_node/link_walk.h"

#include <deque>
#include <limits>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace sketch_solver {

/// Bits of a node's `number` while a placement runs.
enum known_aspect : int {
    KNOWN_IDENTITY = 1, ///< all of it
    KNOWN_POSITION = 2,
    KNOWN_DIRECTION = 4,
    KNOWN_RADIUS = 8,
    KNOWN_MAJOR_RADIUS = 16,
    KNOWN_MINOR_RADIUS = 32,
    KNOWN_OFFSET = 64, ///< of a line, across its direction; of a set, its translation
    KNOWN_STEP_OR_VALUE = 128,
    CONTRADICTED = 256, ///< its connections disagree; nothing is known of it, and it is not tried again
};

inline bool knows(const g_node &geometry, known_aspect aspect) {
    return (geometry.number & (aspect | KNOWN_IDENTITY)) != 0;
}

bool is_fully_known(const g_node &geometry);

/// All that the position part of a symmetry or a pattern relation is about.
inline bool knows_place(const g_node &geometry) {
    return geometry.is_line() ? is_fully_known(geometry) : knows(geometry, KNOWN_POSITION);
}

/// A part that a hub has given up may have gone on the strength of what would be pruned with its help.
inline bool has_unused(const hub_node &hub, hub_code part) { return (hub.code & part & ~hub.number) == part; }

/// Moves the real shapes, and puts them back when it ends. It costs what it gets to know: a geometry is
/// looked at only after a neighbour has become known.
class rigid_placement {
public:
    rigid_placement() = default;
    rigid_placement(const rigid_placement &) = delete;
    rigid_placement &operator=(const rigid_placement &) = delete;
    ~rigid_placement();

    void place_from_fixed(const node_list &geometries);
    /// Fixed geometry counts as free here.
    void place_from_set(g_node &set);

private:
    using link_ends = small_array<link_end *, 16>;

    /// What is pruned once all connections of a geometry have turned out to agree.
    struct findings {
        struct symmetry_part {
            hub_node *hub;
            hub_code part;
        };
        small_array<d_node *, 8> implied;
        small_array<symmetry_part, 8> implied_parts;
        bool contradicted = false;

        void note(d_node &connection, bool holds);
        void note(hub_node &hub, hub_code part, bool holds);
    };

    // The work list: rigid_placement.cpp
    void touch(g_node &geometry);
    void wake(g_node &geometry);
    void wake_neighbours(const g_node &geometry);
    void run();
    void spread_all_aspects(g_node &start);
    bool pass_aspects(const link_end &end);
    void place_node(g_node &geometry);
    void gather_body(g_node &geometry);
    link_ends links_to_known_geometry() const;
    void apply_to_body(g_node &moved, const transform &motion, int learnt);
    void apply(const findings &found);

    // What connections say: rigid_placement_by_connection.cpp
    void place_by_connection(link_end &end);
    void place_by_contact(link_end &end);
    void place_ellipse_by_contact(link_end &end);
    void place_by_symmetry(link_end &spoke);
    void place_axis(link_end &spoke);
    void place_by_several(const link_ends &links, findings &found);
    bool place_from(std::span<link_end *const> links);
    void test_connection(link_end &end, findings &found);
    void test_symmetry(hub_node &hub, findings &found) const;
    void test_ellipse_contact(link_end &end, findings &found);
    void settle_value_node(d_node &distance);
    bool is_open_contact(const link_end &end) const;
    void use_part(hub_node &hub, hub_code part);

    // Patterns: rigid_placement_of_patterns.cpp
    void place_pattern(pattern_node &pattern);
    void wake_instances(const hub_node &relation);
    bool may_look_at_instances(const pattern_node &pattern);
    void settle_linear_pattern(pattern_node &row);
    void settle_circular_pattern(pattern_node &ring);
    void place_by_pattern(link_end &spoke);
    void test_pattern_relation(hub_node &hub, findings &found) const;

    // Sets: rigid_placement_of_sets.cpp
    g_node *binding_set(const g_node &geometry);
    void place_set(g_node &set);
    void set_frame_from_members(g_node &set);
    void place_set_member_link(g_node &set, link_end &end);

    struct saved_place {
        g_node *geometry;
        transform motion;
    };
    struct saved_value {
        value_node *shared;
        node_status status;
        double value;
    };

    visited_set<g_node> touched_; ///< those with a `number`; a hub's holds the parts that have been used
    std::vector<saved_place> saved_places_;
    std::vector<saved_value> saved_values_;
    std::vector<std::pair<dimension_value_access *, int>> saved_sides_;

    visited_set<d_node> used_;
    visit_mark is_waiting_;
    std::deque<g_node *> waiting_;
    visited_set<g_node> body_; ///< the identical geometries that are being placed
    /// The link ends that may still be looked at. Each of a thousand sets would otherwise walk all the
    /// sketch.
    int budget_ = std::numeric_limits<int>::max();

    std::unordered_set<const hub_node *> relations_giving_steps_; ///< may place instances, but have to stay
    std::unordered_map<const g_node *, int> looks_at_patterns_;
    std::unordered_map<const g_node *, bool> binds_members_;
    std::unordered_map<const g_node *, vector2> set_anchors_; ///< the known place of each set that has one
};

} // namespace sketch_solver
