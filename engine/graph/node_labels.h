#pragma once

// Labels say in constant time what the constraints already imply about two geometries: that they are
// identical (rigid label), parallel or perpendicular (direction label, and its negation), concentric (centre
// label), of one radius (radius label), or parallel lines at a known distance (extra label). Zero is "not
// labelled".
//
// The walks that spread a label also retire the connections that it shows to be redundant.

#include <array>
#include <map>
#include <optional>
#include <unordered_map>
#include <vector>

namespace sketch_solver {

class d_node;
class g_node;

/// The rigid label of a node that is no geometry, and so is identical to nothing.
inline constexpr int AUXILIARY_LABEL = -1;

/// Which connections a label walk follows.
enum label_pass : int {
    LABEL_IN_PLAY,     ///< those that are to be solved, after a look at what held geometry implies
    LABEL_OUT_OF_PLAY, ///< only those that the engine found between held geometry
};

/// The next free labels, and what the walks have met.
struct label_counters {
    int next_class = 1;  ///< for directions and centres
    int next_radius = 1; ///< for radii and extra labels
    bool met_perpendicular = false;

    /// Kept by the walks, so that no geometry that is fixed or in a set has to search all others for those
    /// that are like it. Make new counters whenever the labels have been cleared.
    struct index {
        std::array<std::optional<std::multimap<double, g_node *>>, 3> unlabelled_by_size;
        std::unordered_map<int, std::vector<g_node *>> lines_by_direction;
    };
    std::unordered_map<const g_node *, index> alike; ///< by set; under null, the fixed geometry
};

/// Gives `geometry` and all that is identical to it the rigid label `label`, unless it has one; each member
/// of a set gets its own. Answers the next free label.
int assign_rigid_labels(g_node &geometry, int label, label_pass pass);

/// Spreads a rigid label over identity links; false when `geometry` keeps its label. Arriving `via` a
/// connection it overwrites any other label, and so merges two groups.
bool label_rigid_group(g_node &geometry, int label, label_pass pass, const d_node *via = nullptr);

/// Rigid labels in an order in which a curve is labelled after the geometry that it depends on. Takes the
/// geometries from the back. Answers the next free label.
int label_rigid_groups_with_dependences(std::vector<g_node *> geometries, int label);

/// Gives `geometry` the other labels that its kind has, unless it has them, and spreads them. Members of a
/// set that are neither connected nor fixed are labelled only with `include_unlinked`. A direction that would
/// need two labels makes its geometry NOT_RESOLVABLE and is noted in the conflicts of the solving context.
void assign_labels(g_node &geometry, label_counters &counters, label_pass pass, bool include_unlinked);

} // namespace sketch_solver
