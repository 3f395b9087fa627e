#include "engine/placement/drivers/lines_at_circular_patterns.h"

#include "engine/base/solving_context.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/geometry/geometry_moves.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// Where the point of a line lies, seen from a centre.
struct line_stance {
    double along;
    double across; ///< the signed distance of the centre from the line
};

line_stance stance_of(const solve_geometry &line, vector2 centre) {
    return {dot(line.line_point() - centre, line.line_direction()), offset_from_line(centre, line)};
}

/// The trial solve must not make a free line look determined, so it takes the centre as a little off.
line_stance drawn_stance(const solve_geometry &line, const solve_geometry &pattern) {
    const double share = static_cast<double>(line.serial % 97) / 97.0;
    const vector2 nudge =
        writes_trial(current_evaluation_mode()) ? nudge_transform(share, 1.0).motion.translation : vector2{};
    const evaluation_mode_scope as_drawn(MODE_DRAWN);
    return stance_of(line, pattern.pattern_centre() - nudge);
}

/// The first circular pattern of the line that stands where it will stay.
const pattern_node *placed_ring_of(const g_node &line) {
    for (const link_end *end : line.links.all())
        if (end->type() == GRX_PATTERN_SPOKE && !end->dimension()->is_settled())
            if (pattern_node &pattern = pattern_of(*end->dimension());
                pattern.as_circular_pattern() && pattern.status_is_done())
                return &pattern;
    return nullptr;
}

bool line_position_is_free(const g_node &line) {
    for (const link_end *end : line.links.enabled())
        if (!end->dimension()->is_angular_type())
            return false;
    return true;
}

} // namespace

void restore_line_at_pattern(g_node &line) {
    if (current_solving_context().patterned_count == 0 || line.record_code() != DRAG_RECORD_NONE)
        return;
    const pattern_node *ring = placed_ring_of(line);
    if (!ring)
        return;
    solve_geometry &shape = *line.shape;
    const line_stance drawn = drawn_stance(shape, *ring->shape);
    const line_stance present = stance_of(shape, ring->shape->pattern_centre());
    const double across = line_position_is_free(line) ? drawn.across : present.across;
    // The point keeps its distance from the centre, on the same side of the foot.
    const double along_squared =
        drawn.along * drawn.along + (drawn.across - across) * (drawn.across + across);
    const double along = std::copysign(std::sqrt(std::max(along_squared, 0.0)), drawn.along);
    const vector2 heading = shape.line_direction();
    const vector2 shift =
        (along - present.along) * heading - (across - present.across) * heading.perpendicular();
    // What stands right stays untouched, so that it is not reported as moved.
    if (shift.length() >= linear_resolution())
        shape.translate_current(shift);
}

} // namespace sketch_solver
