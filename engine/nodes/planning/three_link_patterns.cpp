/*
 * Sorts three links of a node by whether they act on its centre or its rim and whether they end on
 * a line, and names the combination if it is a special one.
 */
#include "engine/nodes/planning/three_link_patterns.h"

#include "engine/nodes/planning/local_solving.h"

#include <optional>

namespace sketch_solver {

namespace {

struct link_role {
    bool ends_on_line;
    bool acts_on_centre;
};

/// Nothing when the far geometry is neither a point, a circle nor a line.
std::optional<link_role> role_of(const link_end &end, const g_node &geometry) {
    // Must precede the test of the far node's kind, as these spokes are classed by their type
    // alone.
    if (has_type(end, GRX_MIDPOINT_SPOKE) || has_type(end, GRX_MIDPOINT_END_SPOKE))
        return link_role{has_type(end, GRX_MIDPOINT_SPOKE), geometry.is_circle_kind()};

    const geometry_type_code far_kind = end.far_node()->folded_kind();
    if (far_kind != GRX_POINT && far_kind != GRX_LINE)
        return std::nullopt;
    return link_role{far_kind == GRX_LINE, end.point_like_toward_circle(geometry)};
}

} // namespace

three_link_pattern three_link_test(g_node &geometry) {
    // Relies on `local_code`, so the node must have been classified before.
    if (geometry.local_code != LOCAL_GROUP && geometry.local_code != LOCAL_SYMMETRIC_PAIR)
        return NO_SPECIAL_PATTERN;
    link_stack ends = involved_links(geometry);
    if (ends.size() < 3)
        return NO_SPECIAL_PATTERN;

    int centre_links = 0, centre_links_to_lines = 0, rim_links_to_lines = 0;
    // With more than three links, only the three popped first are looked at.
    for (int i = 0; i < 3; ++i) {
        const std::optional<link_role> role = role_of(*ends.pop(), geometry);
        if (!role)
            return NO_SPECIAL_PATTERN;
        centre_links += role->acts_on_centre;
        (role->acts_on_centre ? centre_links_to_lines : rim_links_to_lines) += role->ends_on_line;
    }

    // The other two links now act on the rim, so `rim_links_to_lines` lies between 0 and 2. A
    // centre link to a line with one such rim link, for example, gives no pattern.
    if (centre_links != 1)
        return NO_SPECIAL_PATTERN;
    if (centre_links_to_lines == 0)
        return rim_links_to_lines == 1 ? ONE_RIM_LINK_TO_A_LINE : NO_SPECIAL_PATTERN;
    if (rim_links_to_lines == 0)
        return ONLY_CENTRE_LINK_TO_A_LINE;
    return rim_links_to_lines == 2 ? ALL_LINKS_TO_LINES : NO_SPECIAL_PATTERN;
}

} // namespace sketch_solver
