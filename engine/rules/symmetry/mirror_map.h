#pragma once

#include "engine/base/small_array.h"
#include "engine/base/type_codes.h"

#include <array>
#include <cstddef>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace sketch_solver {

class d_node;
class g_node;
class hub_node;
class graph_contents;

/// A few labels or codes that together name a fact.
using label_key = std::array<int, 4>;

struct label_key_hash {
    std::size_t operator()(const label_key &key) const;
};

template <class Value>
using label_map = std::unordered_map<label_key, Value, label_key_hash>;
using label_set = std::unordered_set<label_key, label_key_hash>;

/// The hubs of the symmetries that are in force.
std::vector<hub_node *> enabled_symmetries(const graph_contents &graph);

/// A relation without a value of its own, which a reflection carries over to the images of its geometries.
struct plain_relation {
    d_node *connection; ///< of a MIDPOINT, the spoke from the middle
    g_node *first;
    g_node *second;
    g_node *middle = nullptr; ///< of a MIDPOINT

    g_node &other_end(const g_node &end) const;
};

/// What the symmetries of a partition do to its geometry and to its plain relations, as they stood when the
/// map was made. Identical geometries count as one throughout.
class mirror_map {
public:
    struct reflection {
        g_node *axis;
        g_node *image;
    };

    explicit mirror_map(const graph_contents &graph);

    void add_images(g_node &first, g_node &second, g_node &axis);
    /// Notes that the point, and all that is concentric with it, lies on the line.
    void add_incidence(const g_node &point, const g_node &line);

    /// The images of the geometry other than itself.
    std::span<const reflection> reflections_of(const g_node &geometry) const;
    /// Its partner in a symmetry, or else itself if it is its own image; null when neither is known.
    g_node *image_of(g_node &geometry, const g_node &axis) const;
    bool is_own_image(const g_node &geometry, const g_node &axis) const;

    std::span<const plain_relation *const> relations_at(const g_node &geometry) const;
    /// The relations of that type between these geometries; a shared distance has the type GRX_DISTANCE.
    std::span<const plain_relation *const> relations_between(dimension_type_code type, const g_node &first,
                                                             const g_node &second,
                                                             const g_node *middle = nullptr) const;

private:
    using relation_list = small_array<const plain_relation *, 2>;

    struct rigid_class {
        small_array<reflection, 2> reflections;
        relation_list relations;
    };

    void collect_relations(const graph_contents &graph);
    const rigid_class *class_of(const g_node &geometry) const;
    rigid_class &make_class_of(const g_node &geometry);

    std::vector<plain_relation> relations_;
    std::vector<rigid_class> classes_; ///< by rigid label
    label_map<relation_list> relations_by_key_;
    label_map<g_node *> partners_;
    label_set centres_on_lines_;
};

} // namespace sketch_solver
