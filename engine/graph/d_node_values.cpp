// What a dimension asks for: its value, its direction, its chirality and its help points.

#include "engine/base/resolution_context.h"
#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/dimension_kinds.h"
#include "engine/placement/geometry/directed_distance.h"
#include "engine/placement/sides/help_points.h"
#include "engine/placement/sides/side_codes.h"

#include <limits>

namespace sketch_solver {

// For the two line kinds the direction is read from the line's current shape at each call, so it
// turns with the line, and `line` must not be null. The other kinds use the stored vector, whose
// length does not matter.
vector2 measuring_direction::unit() const {
    switch (kind) {
    case GRX_PERPENDICULAR_TO_LINE:
        return line->shape->line_direction().perpendicular();
    case GRX_PARALLEL_TO_LINE:
        return line->shape->line_direction();
    default:
        return unit_vector(vector);
    }
}

// Lines are compared by identity and vectors after scaling to unit length, so (2, 0) agrees with
// (5, 0). Opposite senses disagree: (1, 0) and (-1, 0) differ by a length of 2.
bool measuring_direction::agrees_with(const measuring_direction &other) const {
    return kind == other.kind && line == other.line &&
           (unit_vector(vector) - unit_vector(other.vector)).length() < angular_resolution();
}

// A computed target replaces the stated value altogether. If the ends cannot attain it the result
// is NaN, which fails ordinary comparisons, so callers have to test for it.
double d_node::value() const {
    double required = stated_value();
    if (computes_value()) {
        const std::optional<placement_target> target = placement_value();
        required = target ? target->value : std::numeric_limits<double>::quiet_NaN();
    }
    // Offsets carry their side in the sign: a required 5 comes back as -5 when the offset side is
    // not SIDE_POSITIVE.
    return has_flag(D_OFFSET_FAMILY) && access->offset_side != SIDE_POSITIVE ? -required : required;
}

std::optional<placement_target> d_node::placement_value() const {
    const target_value target =
        dimension_target_value(chirality_, *first_end_node()->shape, *second_end_node()->shape, *access);
    if (!target.attainable)
        return std::nullopt;
    return placement_target{measure_type(), target.value};
}

vector2 d_node::target_vector(bool /*reversed*/) const { return {}; }

measuring_direction d_node::distance_direction() const {
    measuring_direction direction = access->directed_data();
    // Neither of these depends on a line, so there is nothing to translate into this partition.
    if (!direction.is_directed() || direction.kind == GRX_FIXED_DIRECTION)
        return direction;
    if (!direction.line || !direction.line->is_line())
        return {};
    // A fixed line has a copy in each partition that uses it.
    if (g_node *local = direction.line->version_in(owner_node()))
        direction.line = local;
    return direction;
}

// Refreshing the access can change the line that the direction refers to, so the old line has to
// be read first. The references are then moved from the old line to the new one. Both come from
// distance_direction(), so the counting is done on this partition's copy where there is one.
void d_node::update_value_access(bool with_direction) {
    g_node *old_line = distance_direction().line;
    access->refresh(with_direction);
    g_node *new_line = distance_direction().line;
    if (new_line == old_line || !is_referenced())
        return;
    if (old_line)
        old_line->remove_reference(*this);
    if (new_line)
        new_line->add_reference(*this);
}

bool d_node::has_no_fixed_value() const {
    return value_end || !is_dimension_like() || is_angular_type() || value_node_link();
}

// Without a value end there is nothing to determine. Otherwise the ends of the representative
// decide, not those of this node: they must lie in one set or both be plainly fixed.
bool d_node::value_link_determined() const {
    const d_node *acting = representative();
    return !value_end || acting->ends_in_one_set() ||
           (acting->first_end_node()->is_plainly_fixed() && acting->second_end_node()->is_plainly_fixed());
}

// ---- Chirality ----

void d_node::record_chirality() {
    // Cleared first, so that offsets and the pairs that match no branch below end with 0 and not
    // with a code from an earlier call.
    chirality_ = 0;
    if (has_flag(D_OFFSET_FAMILY))
        return;
    const solve_geometry &first = *first_end_node()->shape;
    const solve_geometry &second = *second_end_node()->shape;
    const bool between_lines = first.kind == GRX_LINE && second.kind == GRX_LINE;

    // A point on a circle needs a code like any other contact: without one it would be sent to the centre.
    const bool is_contact =
        type == GRX_DISTANCE || type == GRX_TANGENT || (type == GRX_COINCIDENT && !is_identity_link());
    // This test comes before the contact test because two lines at a distance pass both, and they
    // need the code of their directions.
    if (has_aspect(ASPECT_DIRECTION) || (between_lines && measure_type() == GRX_DISTANCE))
        chirality_ = direction_pair_code(first, second);
    else if (is_contact && !computes_value())
        chirality_ = help_side_code(first, second, *access);
}

bool d_node::chirality_flag() const { return is_direct_side_code(chirality_); }

// The code and the bits in the access are changed together to keep them in step. With a code of 2,
// toggling bit 0 gives 3 and flips CHIRALITY_FIRST_END; another bit number flips
// CHIRALITY_SECOND_END.
void d_node::toggle_chirality_bit(int bit) {
    chirality_ ^= 1 << bit;
    access->chirality_bits ^= bit == 0 ? CHIRALITY_FIRST_END : CHIRALITY_SECOND_END;
}

void d_node::flip_chirality_at(const g_node *end) {
    side_sign flipped = side_sign::all;
    if (end == first_end_node() || end == end_node_1) {
        access->chirality_bits ^= CHIRALITY_FIRST_END;
        flipped = side_sign::first;
    } else if (end == second_end_node() || end == end_node_2) {
        access->chirality_bits ^= CHIRALITY_SECOND_END;
        flipped = side_sign::second;
    }
    chirality_ = flip_side_code(chirality_, flipped);
}

// ---- Help points ----

help_choice_code d_node::help_case() const {
    const g_node &first = *first_end_node();
    const g_node &second = *second_end_node();
    const auto has_two_sides = [](const g_node &curve, const g_node &other) {
        if (curve.is_circle_kind())
            return other.is_point() || other.is_line();
        return curve.kind() == GRX_ELLIPSE && other.is_line();
    };
    switch (access->help_kind()) {
    case 0:
        return HELP_CHOICE_NONE;
    case 1:
        // The order of the ends does not matter. One help on a circle and a line gives ONE_SIDE,
        // while one help on two circles gives GENERAL.
        return has_two_sides(first, second) || has_two_sides(second, first) ? HELP_CHOICE_ONE_SIDE
                                                                            : HELP_CHOICE_GENERAL;
    default:
        return first.is_circle_kind() && second.is_circle_kind() ? HELP_CHOICE_TWO_SIDES
                                                                 : HELP_CHOICE_GENERAL;
    }
}

void d_node::choose_help() {
    // Help points that lie at the closest points of the two ends say nothing new.
    help_choice_ = help_case();
    // The test reads chirality_, so the code has to be current before this runs. help_case() goes
    // on reporting the case before this reduction, and same_help_choice() uses that difference.
    if (help_choice_ != HELP_CHOICE_NONE &&
        side_code_consistent(*first_end_node()->shape, *second_end_node()->shape, chirality_, *access))
        help_choice_ = HELP_CHOICE_NONE;
}

void d_node::update_help_points() {
    if (is_spoke(type) || access->help_kind() == 0 || distance_direction().is_directed())
        return;
    // The value is passed on only for a solved dimension; otherwise the ends need not stand at
    // that distance.
    const std::optional<double> reached = public_status == D_SOLVED ? std::optional(value()) : std::nullopt;
    // The qualification is needed: inside the class the plain name finds this member, which takes
    // no arguments.
    sketch_solver::update_help_points(*first_end_node()->shape, *second_end_node()->shape, *access,
                                      chirality_, reached);
}

// A stored help point wins. Without one the place is worked out from the present position of both
// ends, and the result is empty if there is no other end or no closest pair.
std::optional<vector2> d_node::help_point_on(const g_node &end) const {
    if (const std::optional<vector2> help = access->help_point_if_any(*end.shape))
        return help;
    const g_node *other = other_end_node(&end);
    if (!other)
        return std::nullopt;

    // `end` is passed first in both calls, so on_first lies on the geometry asked about, whichever
    // end of the dimension that is.
    const measuring_direction direction = distance_direction();
    const std::optional<closest_pair> pair =
        direction.is_directed() ? nearest_points_along(*end.shape, *other->shape, *access, direction.unit())
                                : closest_points(*end.shape, *other->shape);
    return pair ? std::optional(pair->on_first) : std::nullopt;
}

} // namespace sketch_solver
