#pragma once

#include "engine/rules/connections/link_searches.h"

#include <vector>

namespace sketch_solver {

/// Two curves X and Y that both meet P and Q, which are two points or two circles. The link ends are those at
/// P and Q.
struct diamond {
    link_end *p_x, *p_y, *q_x, *q_y;

    g_node &x() const { return *p_x->far_node(); }
    g_node &y() const { return *p_y->far_node(); }
    g_node &p() const { return *p_x->owner_node(); }
    g_node &q() const { return *q_x->owner_node(); }

    /// No rule has retired one of its links or united two of its corners since it was found.
    bool is_open() const;
};

struct diamond_shape {
    kind_test curves;
    dimension_type_code contact_type;
    kind_test met_geometry;
};

/// Costs little more than the contacts are many, however they crowd on some geometries. Of the many diamonds
/// that two geometries with many common neighbours make, it answers enough to connect them all.
std::vector<diamond> find_diamonds(const graph_contents &graph, diamond_shape shape);

/// The link joins two fixed geometries or two members of one set.
bool link_between_fixed_or_in_set(const link_end &link);

} // namespace sketch_solver
