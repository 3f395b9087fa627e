#pragma once

// What the symmetries of a partition say, looked up without a walk over the links of an axis. Identical
// geometries count as one throughout.

#include "engine/base/small_array.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/auxiliary/hub_node.h"

#include <array>
#include <cstddef>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace sketch_solver {

/// A few labels or codes that together name a fact.
using label_key = std::array<int, 4>;

struct label_key_hash {
    std::size_t operator()(const label_key &key) const;
};

template <class Value>
using label_map = std::unordered_map<label_key, Value, label_key_hash>;
using label_set = std::unordered_set<label_key, label_key_hash>;

/// Two labels in either order, and two that have their place.
label_key unordered_key(int one, int other, int third = 0, int fourth = 0);

/// A SYMMETRIC, seen from one of its two members. Its *angle part* says that the directions of the members
/// are mirrored, its *position part* the rest: of two lines, that they meet on the axis.
struct symmetry {
    g_node &first;
    g_node &second;
    g_node &axis;
    hub_node &hub;

    static symmetry of(hub_node &hub);
    /// Seen from the geometry at this end of a spoke.
    static symmetry at(const link_end &spoke);

    symmetry reversed() const { return {second, first, axis, hub}; }
    std::array<symmetry, 2> both_ways() const { return {*this, reversed()}; }
    bool has(hub_code parts) const { return (hub.code & parts) == parts; }
    /// Only then may it serve as the reason for anything but a like part: it may have given up the other on
    /// the strength of what is to be retired.
    bool is_whole() const { return has(HUB_POSITIONS_AND_DIRECTIONS); }
};

/// Those that have not been retired.
std::vector<symmetry> enabled_symmetries(const graph_contents &graph);

/// Equal for all symmetries whose angle parts say the same: the direction classes of the members and of the
/// axis, and whether just one of the members is turned by a right angle against its class.
label_key direction_key(const g_node &first, const g_node &second, const g_node &axis);

/// At one place; a circle counts as its centre.
bool share_place(const g_node &one, const g_node &other);

/// The image of a geometry, and the spoke or the incidence with the axis that says so. A line across the axis
/// needs none.
struct mirror_image {
    g_node *node = nullptr;
    d_node *reason = nullptr;

    explicit operator bool() const { return node != nullptr; }
};

/// Knows the symmetries under the labels that their geometries had when they were entered. After labels have
/// been merged its answers are still true, but may be incomplete.
class mirror_map {
public:
    using symmetry_list = small_array<symmetry, 4>;

    /// No search fans out from a geometry that is mirrored in more axes than this.
    static constexpr int most_mirrors = 32;

    explicit mirror_map(graph_contents &graph);

    graph_contents &graph() const { return graph_; }

    /// Calls `rule` for each whole symmetry, the latest first and then those that are added meanwhile, and
    /// answers whether any call has answered true.
    template <class Rule>
    bool for_each(Rule &&rule) const {
        bool changed = false;
        for (std::size_t index = 0; index < symmetries_.size(); ++index)
            if (const symmetry each = symmetries_[index]; each.is_whole() && rule(each))
                changed = true;
        return changed;
    }

    /// The symmetries that have these parts and the geometry as their `first`.
    symmetry_list of(const g_node &geometry, hub_code parts = HUB_POSITIONS_AND_DIRECTIONS) const;
    /// The whole ones of all that shares its place.
    symmetry_list at_place_of(const g_node &geometry) const;
    bool is_mirrored(const g_node &geometry) const { return !by_member_.at(geometry.rigid_label).empty(); }
    bool is_axis(const g_node &line) const { return !by_axis_.at(line.rigid_label).empty(); }

    std::optional<symmetry> find(const g_node &first, const g_node &second, const g_node &axis,
                                 hub_code parts = HUB_POSITIONS_AND_DIRECTIONS) const;
    std::optional<symmetry> find_by_place(const g_node &first, const g_node &second, const g_node &axis,
                                          hub_code parts = HUB_POSITIONS_AND_DIRECTIONS) const;
    bool is_or_was_mirrored(const g_node &first, const g_node &second, const g_node &axis) const {
        return find(first, second, axis, HUB_RETIRED).has_value();
    }

    // `axis` must be that of a symmetry.

    /// The geometry itself, when an enabled incidence or the labels make it its own image.
    mirror_image own_image(g_node &geometry, const g_node &axis) const;
    bool is_or_was_own_image(const g_node &geometry, const g_node &axis) const;
    /// Itself, or else its partner in a whole symmetry.
    mirror_image image_of(g_node &geometry, const g_node &axis) const;

    /// A pruned incidence goes on making its point its own image while its grounds stand in its place. Those
    /// of a pruned symmetry, which is named by its first spoke, may be among them in turn.
    void note_grounds(const d_node &pruned, const ptr_stack<d_node> &grounds);
    /// What must stay when `reason` is used: itself, or its grounds. Empty when those are not known.
    small_array<d_node *, 8> grounds_of(d_node &reason) const;

    /// `add_implied_relation`, of which the map takes note.
    bool relate(g_node &first, dimension_type_code type, g_node &second);
    /// Puts the centre of a circle or ellipse, or a point, on the axis.
    bool put_centre_on(g_node &geometry, g_node &axis);
    /// Adds a SYMMETRIC unless it is or was there, or all three are held otherwise.
    bool add_symmetry(g_node &first, g_node &second, g_node &axis);
    /// The same for two that mirrored connections make images, unless other symmetries lead from one to the
    /// other. A ring of n symmetries would let only n - 1 images of those connections be retired.
    bool add_symmetry_for_ties(g_node &first, g_node &second, g_node &axis) {
        return orbit_of(first.rigid_label) != orbit_of(second.rigid_label) &&
               add_symmetry(first, second, axis);
    }
    /// Two geometries have been found to be one, so the labels should be made anew.
    bool has_merged() const { return has_merged_; }

private:
    /// Twice the index of a symmetry, and one more when it is seen from its second member.
    using entry_list = small_array<int, 2>;

    class entries_by_label {
    public:
        const entry_list &at(int label) const;
        void add(int label, int entry);

    private:
        std::vector<entry_list> lists_;
    };

    void enter(const symmetry &added);
    void enter_incidence(d_node &incidence, const g_node &point, const g_node &axis);
    d_node *incidence_of_centre(const g_node &geometry, const g_node &axis) const;
    int orbit_of(int label);
    symmetry seen_from(int entry) const;
    symmetry_list select(const entry_list &entries, hub_code parts) const;
    template <class Accepts>
    std::optional<symmetry> search(const entry_list &entries, const g_node &axis, hub_code parts,
                                   Accepts accepts) const;

    graph_contents &graph_;
    std::vector<symmetry> symmetries_; ///< the retired ones too
    entries_by_label by_member_;
    entries_by_label by_centre_; ///< of points and circles
    entries_by_label by_axis_;
    label_map<d_node *> centres_on_axes_;
    std::unordered_map<const d_node *, small_array<d_node *, 8>> grounds_;
    std::vector<int> orbits_; ///< by rigid label: one nearer to the root of its images, or 0
    bool has_merged_ = false;
};

/// Adds a relation that others imply, and answers whether it has. It does not when the relation is or was
/// there, when the labels say it or its opposite, or when the two cannot move against each other.
bool add_implied_relation(graph_contents &graph, g_node &first, dimension_type_code type, g_node &second);

} // namespace sketch_solver
