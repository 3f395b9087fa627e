#pragma once

#include "engine/base/type_codes.h"

namespace sketch_solver {

class g_node;
class link_end;

/// The freedoms of one node, and what its enabled links take of them. Counting stops where it is clear that
/// the links take too much, so the counts of such a node are only lower bounds. Of an ellipse only the
/// freedoms are filled in.
struct link_census {
    explicit link_census(const g_node &geometry);

    int freedoms;
    int direction_freedoms;
    int size_values;
    int base_freedoms; ///< the rest

    int position_taken = 0;
    int point_taken = 0; ///< the part of `position_taken` that acts on a circle's centre
    int angular = 0;
    int radius_taken; ///< by radius nodes
    int equal_radius = 0;

    int value_linked = 0; ///< connections and radii whose value is a variable or shared
    int unresolvable = 0;

    bool own_dependence = false;
    int other_dependences = 0;

    /// Parameter links on this node as their curve, and on other curves.
    int own_parameter_links = 0;
    int far_parameter_links = 0;
    /// The kind at the other end of an own parameter link.
    geometry_type_code parameter_curve_kind = GRX_AUXILIARY;

private:
    // Each answers whether counting goes on.
    bool count_on_point(const link_end &end);
    bool count_on_line(const link_end &end);
    bool count_on_curve(const link_end &end);
    bool count_dependence(const link_end &end);

    /// Answers whether the link is an own one.
    bool count_parameter_link(const link_end &end);
};

} // namespace sketch_solver
