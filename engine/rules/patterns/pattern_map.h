#pragma once

// What the patterns of a partition say, looked up without a walk along a family. Identical geometries count
// as one throughout. After labels have been merged the answers are still true, but may be incomplete.

#include "engine/base/small_array.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/rules/patterns/step_classes.h"

#include <array>
#include <span>
#include <unordered_set>

namespace sketch_solver {

/// A few labels and step counts that together name a fact.
using step_key = std::array<step_count, 6>;

struct step_key_hash {
    std::size_t operator()(const step_key &key) const;
};

template <class Value>
using step_map = std::unordered_map<step_key, Value, step_key_hash>;

/// In [0, modulus); as it is for a modulus of 0.
step_count reduced(step_count steps, step_count modulus);

/// Of a ring that has one; else 0.
step_count period_of(const pattern_node &pattern);

inline bool is_ring(const g_node &pattern) { return pattern.kind() == GRX_CIRCULAR_PATTERN; }

/// A PATTERNED: `second` is `first` moved by `steps`, which is never 0.
struct pattern_relation {
    g_node *first;
    g_node *second;
    pattern_node *pattern;
    int steps;
    hub_node *hub;

    bool is_enabled() const { return hub->spokes[2]->first_end->is_enabled(); }
    /// Of points, circles or ellipses.
    bool moves_centres() const { return first->centre_label != 0 && second->centre_label != 0; }
    bool moves_directions() const {
        return first->has_direction_kind(true) && first->direction_label != 0 && second->direction_label != 0;
    }
};

/// The enabled ones, in the order in which they were stated.
std::vector<pattern_relation> enabled_pattern_relations(const graph_contents &graph);

/// The enabled incidences and tangencies.
std::vector<d_node *> enabled_contacts(const graph_contents &graph);
bool is_contact(const d_node &connection);

/// Where a geometry stands among its images under one pattern, which are its *orbit*.
struct orbit_place {
    int orbit; ///< equal for no two orbits of one pattern
    step_count step;
    /// After so many steps it is back; 0 when it never is, 1 when the pattern maps it onto itself.
    step_count modulus;

    bool is_invariant() const { return modulus == 1; }
};

/// The orbits of geometries and of centres. A point goes by its centre, so it has images where a circle about
/// it has.
class pattern_map {
public:
    /// No search fans out from a geometry that more patterns move than this.
    static constexpr int most_patterns = 16;

    explicit pattern_map(const graph_contents &graph);

    const std::vector<pattern_relation> &relations() const { return relations_; }

    /// The label that a geometry goes by, and that of the centre of one that has a position.
    static int label_of(const g_node &geometry);
    static int label_of_centre(const g_node &geometry) { return -geometry.centre_label; }

    std::span<pattern_node *const> patterns_of(const g_node &geometry) const {
        return patterns_at(label_of(geometry));
    }
    std::span<pattern_node *const> patterns_at(int label) const;
    /// Those that move at least one of the two ends.
    small_array<pattern_node *, 4> patterns_of(const d_node &connection) const;

    /// None when the pattern neither moves the geometry nor maps it onto itself.
    std::optional<orbit_place> place_of(const g_node &geometry, const pattern_node &pattern) const;
    std::optional<orbit_place> place_at(int label, const pattern_node &pattern) const;

    /// Equal for connections of one type that are images of each other; none when the connection has no
    /// images.
    std::optional<step_key> image_key(const d_node &connection, const pattern_node &pattern) const {
        return image_key(connection.type, *connection.first_end_node(), *connection.second_end_node(),
                         pattern);
    }
    /// The key that a connection of this type between the two would have.
    std::optional<step_key> image_key(dimension_type_code type, const g_node &first_end,
                                      const g_node &second_end, const pattern_node &pattern) const;

private:
    void enter(int label, pattern_node &pattern);

    std::vector<pattern_relation> relations_;
    step_classes<step_count> orbits_;
    std::vector<step_count> closing_steps_; ///< by orbit
    std::unordered_map<int, small_array<pattern_node *, 2>> patterns_;
};

/// The orbits of lines of which an enabled incidence leads one through the centre of their ring.
std::unordered_set<int> radial_orbits(const pattern_map &patterns,
                                      std::span<const pattern_relation> relations);

/// An angle between lines: steps of one ring, and right angles.
struct turn {
    step_count steps = 0;
    bool has_quarter = false;

    turn operator+(const turn &other) const {
        return {steps + other.steps, has_quarter != other.has_quarter};
    }
    turn operator-(const turn &other) const {
        return {steps - other.steps, has_quarter != other.has_quarter};
    }

    /// Equal for turns that are the same but for half turns, in a ring of that period, which may be 0.
    step_count phase(step_count period) const {
        return period == 0 ? 2 * steps + has_quarter
                           : reduced(4 * steps + (has_quarter ? period : 0), 2 * period);
    }
};

/// The direction classes that rings turn into each other. Directions are given as signed labels.
class direction_orbits {
public:
    using place = step_classes<turn>::place;

    direction_orbits() = default;
    explicit direction_orbits(std::span<const pattern_relation> relations);

    /// As `step_classes::join`.
    std::optional<turn> join(const pattern_relation &relation, int first_direction, int second_direction);
    std::optional<place> place_of(int direction, const pattern_node &ring) const;

private:
    step_classes<turn> classes_;
};

} // namespace sketch_solver
