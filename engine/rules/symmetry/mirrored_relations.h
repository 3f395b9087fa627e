#pragma once

// What symmetries carry over: a relation to the images of its geometries, and a symmetry to the images of its
// members. In the loop the images that are missing are added; after it those that are there are retired.

#include "engine/graph/visit_mark.h"
#include "engine/rules/connections/link_searches.h"
#include "engine/rules/symmetry/mirror_map.h"

namespace sketch_solver {

/// Walks from relations to their images, and to the images of those. However often it is asked, it comes to
/// each pair of geometries once for each type.
class relation_images {
public:
    relation_images(mirror_map &mirrors, rule_mode mode) : mirrors_(mirrors), mode_(mode) {}

    /// Answers whether it has added or retired anything.
    bool propagate_relation_through_symmetry(d_node &relation);

private:
    struct image_pair {
        g_node *first;
        g_node *second;
        const d_node *stated = nullptr; ///< the relation, or the image of it, that joins the two
    };

    bool step(d_node &relation, const image_pair &from, const g_node &axis);
    bool add_image(const d_node &relation, const image_pair &from, const image_pair &to, const g_node &axis);
    bool retire_image(d_node &relation, const image_pair &from, image_pair &to, const g_node &axis);
    bool reach(const d_node &relation, const image_pair &pair);

    mirror_map &mirrors_;
    rule_mode mode_;
    label_set visited_;
    std::vector<image_pair> waiting_;
    visited_set<d_node> kept_; ///< the reasons of the running walk
    /// Shared distances go at the end of the walk: the last but one of a value takes the last along.
    ptr_stack<d_node> equal_images_;
};

/// Adds the missing images of incidences and tangencies.
bool propagate_relations_through_symmetries(mirror_map &mirrors);

/// Mirrored once more, two images are images in the image of their axis; and so they are in the same axis
/// when they are mirrored in two axes that are images. Of the four symmetries between the corners of a
/// rectangle, for one, any three imply the fourth. Answers whether it has added anything.
bool derive_symmetry_consequences(mirror_map &mirrors, const symmetry &given);
/// Retires the symmetries that follow from others in these ways.
void prune_symmetry_consequences(mirror_map &mirrors);

} // namespace sketch_solver
