/*
 * Turns the application's masks into dimension candidates. Radii are searched first, then
 * distances and angles for one pair of geometry kinds after another, with the masks in the
 * innermost loop. For each step a mask must admit the kinds and the dimension type; its method
 * then decides which geometries or pairs are offered, and its direction how a distance is
 * measured. The results gather in the caller's candidate collection, and an abort between steps
 * ends the search.
 */
#include "engine/autodim/autodimension_masks.h"

#include "engine/autodim/dimension_candidates.h"
#include "engine/base/abort_check.h"
#include "engine/evaluation/node_graph.h"

#include <algorithm>

namespace sketch_solver {

namespace {

using geometry_pairs = std::vector<std::pair<g_node *, g_node *>>;

/// The geometry codes of a mask count as the kinds do, up to this one.
constexpr int last_masked_kind = GRX_SPLINE;

/// The two kinds between which candidates are sought, the smaller first.
struct kind_pair {
    int first;
    int second;

    // The order of the two geometries does not matter. A null fits nothing, so handles that no
    // longer lead to a node can be passed without a test.
    bool fits(const g_node *a, const g_node *b) const {
        return a && b && std::minmax<int>({a->kind(), b->kind()}) == std::pair(first, second);
    }
};

bool admits(autodim_geometry code, int kind) { return code == GRX_ADG_ALL || code == kind; }

// A mask's two kinds may be given in either order, whereas `kinds` has the smaller first, so both
// assignments are tried.
bool admits(const autodim_mask &mask, kind_pair kinds) {
    return (admits(mask.first_kind, kinds.first) && admits(mask.second_kind, kinds.second)) ||
           (admits(mask.first_kind, kinds.second) && admits(mask.second_kind, kinds.first));
}

// `type` must be one of the three radius types; whatever is neither of the first two counts as the
// minor radius.
bool admits_radius(autodim_dimension code, dimension_type_code type) {
    const autodim_dimension own = type == GRX_RADIUS         ? GRX_ADD_RADIUS
                                  : type == GRX_MAJOR_RADIUS ? GRX_ADD_MAJOR_RADIUS
                                                             : GRX_ADD_MINOR_RADIUS;
    return code == own || code == GRX_ADD_RADII || code == GRX_ADD_ALL;
}

g_node *node_of(g_node *handle) { return current_context().handles.node_of(handle); }

/// Those that have not been erased.
std::vector<g_node *> nodes_of(std::vector<g_node *> handles) {
    // Works on its own copy of the list. Erasing the nulls shifts positions, so lists that are
    // matched index by index must not go through here.
    std::ranges::transform(handles, handles.begin(), node_of);
    std::erase(handles, nullptr);
    return handles;
}

/// How the mask measures this type between these kinds; nothing when it does not.
std::optional<measuring_direction> measure_of(const autodim_mask &mask, dimension_type_code type,
                                              kind_pair kinds) {
    if (mask.dimensions == GRX_ADD_ALL ||
        mask.dimensions == (type == GRX_ANGLE ? GRX_ADD_ANGLE : GRX_ADD_DISTANCE))
        return measuring_direction();

    // A directed mask applies only to distances between kinds other than lines, and not from
    // symmetry axes. It must have either a vector or a line: with both or neither, the two sides
    // of the last comparison are equal and the mask measures nothing.
    const bool is_parallel = mask.dimensions == GRX_ADD_DIRECTED_PARALLEL;
    if (type != GRX_DISTANCE || (!is_parallel && mask.dimensions != GRX_ADD_DIRECTED_PERPENDICULAR) ||
        kinds.first == GRX_LINE || kinds.second == GRX_LINE || mask.method == GRX_ADM_FROM_SYMMETRY_AXES ||
        mask.direction.has_value() == (mask.line != nullptr))
        return std::nullopt;
    // A vector gives the direction of the extension lines, across which the distance is measured.
    if (mask.direction)
        return measuring_direction{
            // For the vector (1, 0), the perpendicular mode measures along (1, 0) itself and the
            // parallel mode along the y axis.
            GRX_FIXED_DIRECTION,
            unit_vector(is_parallel ? mask.direction->perpendicular() : *mask.direction)};
    // An erased line, or a handle to something else, makes the mask yield nothing.
    g_node *line = node_of(mask.line);
    if (!line || !line->is_line())
        return std::nullopt;
    return measuring_direction{is_parallel ? GRX_PARALLEL_TO_LINE : GRX_PERPENDICULAR_TO_LINE, {}, line};
}

// Serves all masks of one call. It holds references to the partition and to the collection it
// fills, so both must outlive it.
class mask_search {
public:
    mask_search(const node_graph &partition, std::span<g_node *const> geometries, dimension_candidates &found)
        : partition_(partition), geometries_(geometries.begin(), geometries.end()), found_(found) {}

    void find_radii(const autodim_mask &mask, dimension_type_code type) const {
        const geometry_type_code kind = type == GRX_RADIUS ? GRX_CIRCLE : GRX_ELLIPSE;
        // These two methods take the radii of the mask's own list, and the general one those of
        // all given geometries. The remaining methods concern pairs and give no radii.
        const bool lists_its_own = mask.method == GRX_ADM_FROM_G || mask.method == GRX_ADM_INTER_G;
        if (!admits_radius(mask.dimensions, type) || !admits(mask.first_kind, kind) ||
            (!lists_its_own && mask.method != GRX_ADM_ALL))
            return;
        // Geometries that are not under-defined are passed over.
        for (g_node *geometry : lists_its_own ? nodes_of(mask.first) : geometries_)
            if (geometry->kind() == kind && geometry->status == UNDER_DEF)
                found_.radius_candidates(type, *geometry);
    }

    void find_pairs(const autodim_mask &mask, dimension_type_code type, kind_pair kinds) const {
        if (!admits(mask, kinds))
            return;
        // The kinds and the measure are checked before the pairs are built, so a mask that does
        // not apply costs little.
        if (const std::optional<measuring_direction> direction = measure_of(mask, type, kinds))
            for (const auto &[a, b] : pairs_of(mask, kinds))
                found_.pair_candidates(type, *a, *b, *direction);
    }

private:
    geometry_pairs pairs_of(const autodim_mask &mask, kind_pair kinds) const {
        geometry_pairs pairs;
        const auto offer = [&](g_node *a, g_node *b) {
            if (kinds.fits(a, b))
                pairs.emplace_back(a, b);
        };
        // Only the general method starts from all geometries; for the others this is the mask's
        // first list without erased entries.
        const std::vector<g_node *> listed = mask.method == GRX_ADM_ALL ? geometries_ : nodes_of(mask.first);
        switch (mask.method) {
        case GRX_ADM_ALL:
        case GRX_ADM_INTER_G:
            // Takes each pair of positions once: four geometries give six pairs before the kinds
            // are checked.
            for (auto a = listed.begin(); a != listed.end(); ++a)
                std::for_each(a + 1, listed.end(), [&](g_node *b) { offer(*a, b); });
            break;
        case GRX_ADM_FROM_G:
            // Three geometries and two origins make six offers, grouped by geometry.
            for (g_node *geometry : geometries_)
                for (g_node *origin : listed)
                    offer(geometry, origin);
            break;
        case GRX_ADM_BETWEEN_PAIRS:
            // The two lists are matched by index, so the raw handles are used and an erased one
            // spoils just its own pair. The first list must be at least as long as the second,
            // which sets the count.
            for (std::size_t i = 0; i < mask.second.size(); ++i)
                offer(node_of(mask.first[i]), node_of(mask.second[i]));
            break;
        case GRX_ADM_SYMMETRIC_PAIRS:
            for (const d_node *symmetry : symmetries())
                offer(symmetry->end_node_1, symmetry->end_node_2);
            break;
        case GRX_ADM_FROM_SYMMETRY_AXES:
            // An empty list in the mask stands for all axes. The test looks at the mask's list and
            // not at `listed`, so a mask whose axes have all been erased matches none. Each
            // accepted axis is paired with both images of its symmetry.
            for (const d_node *symmetry : symmetries())
                if (g_node *axis = symmetry->third_geometry();
                    mask.first.empty() || std::ranges::count(listed, axis))
                    for (g_node *image : {symmetry->end_node_1, symmetry->end_node_2})
                        offer(axis, image);
            break;
        }
        return pairs;
    }

    std::vector<const d_node *> symmetries() const {
        std::vector<const d_node *> found;
        // Considers the application's dimensions in the partition, so a symmetry counts only if it
        // is in that list.
        for (const d_node *dimension : partition_.application_d_list.members<d_node>())
            if (dimension->type == GRX_SYMMETRIC)
                found.push_back(dimension);
        return found;
    }

    const node_graph &partition_;
    const std::vector<g_node *> geometries_;
    dimension_candidates &found_;
};

} // namespace

bool autodimension_by_masks(std::span<const autodim_mask> masks, const node_graph &partition,
                            std::span<g_node *const> geometries, dimension_candidates &found) {
    const mask_search search(partition, geometries, found);
    for (const dimension_type_code type : {GRX_RADIUS, GRX_MAJOR_RADIUS, GRX_MINOR_RADIUS})
        for (const autodim_mask &mask : masks)
            search.find_radii(mask, type);

    // Starting `second` at `first` visits each combination once with the smaller kind first, as
    // kind_pair requires: kinds 0 to 2 would give 0-0, 0-1, 0-2, 1-1, 1-2, 2-2.
    for (int first = 0; first <= last_masked_kind; ++first)
        for (int second = first; second <= last_masked_kind; ++second)
            for (const dimension_type_code type : {GRX_DISTANCE, GRX_ANGLE}) {
                for (const autodim_mask &mask : masks)
                    search.find_pairs(mask, type, {first, second});
                // After an abort, the candidates found so far remain in `found`.
                if (check_abort())
                    return false;
            }
    return true;
}

} // namespace sketch_solver
