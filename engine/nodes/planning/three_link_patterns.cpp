#include "engine/nodes/planning/local_solving.h"

#include <array>
#include <optional>

namespace sketch_solver {

namespace {

constexpr int no_special_pattern = 1;

/// One bit for each of the three links that ends on a line, and one for each that holds a circle by a point.
struct link_weights {
    int line;
    int point;
};
constexpr std::array<link_weights, 3> weights{{{4, 8}, {2, 16}, {1, 32}}};

/// Nothing when the far geometry is neither a point, a circle nor a line.
std::optional<int> score_of(const link_end &end, const g_node &geometry, link_weights weight) {
    const int on_centre = geometry.is_circle_kind() ? weight.point : 0;
    if (has_type(end, GRX_MIDPOINT_SPOKE))
        return weight.line + on_centre;
    if (has_type(end, GRX_MIDPOINT_END_SPOKE))
        return on_centre;

    const geometry_type_code far_kind = end.far_node()->folded_kind();
    if (far_kind != GRX_POINT && far_kind != GRX_LINE)
        return std::nullopt;
    return (far_kind == GRX_LINE ? weight.line : 0) +
           (end.point_like_toward_circle(geometry) ? weight.point : 0);
}

} // namespace

int g_node::three_link_test() {
    if (local_code != LOCAL_GROUP && local_code != LOCAL_SYMMETRIC_PAIR)
        return no_special_pattern;
    link_stack ends = involved_links(*this);
    if (ends.size() < std::ssize(weights))
        return no_special_pattern;

    int total = 0;
    for (const link_weights weight : weights) {
        const std::optional<int> score = score_of(*ends.pop(), *this, weight);
        if (!score)
            return no_special_pattern;
        total += *score;
    }

    // In all of these one link acts on the centre and the other two on the rim.
    switch (total) {
    case 9: // one of the rim links ends on a line, and no other link does
    case 10:
    case 17:
    case 20:
    case 34:
    case 36:
        return -5;
    case 12: // only the centre link ends on a line
    case 18:
    case 33:
        return 0;
    case 15: // all three end on lines
    case 23:
    case 39:
        return -3;
    default:
        return no_special_pattern;
    }
}

} // namespace sketch_solver
