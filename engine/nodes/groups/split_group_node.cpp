/*
 * Solves a group of members without some of its dimensions, then stretches and shears the members
 * until those dimensions hold. The node starts as RESOLVED, which lets the first finish_solution
 * do the work; that call enables the left-out dimensions, looks at the worst status among their
 * ends, and gives up, marks as not changed or stretches. For a stretch, find_frame turns the
 * dimension values into one linear map, and a functor applies it to member after member about a
 * common centre. The order in which left_out lists the dimensions ties their values to the
 * solver's arguments.
 */
#include "engine/nodes/groups/split_group_node.h"

#include "engine/graph/d_node.h"
#include "engine/graph/node_functor.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

/// What the dimensions are to measure: the distances, or the angle alone.
using wanted_values = std::array<double, 2>;

// The number of lines among the two ends selects the pair: none, one or two. The shapes keep the
// order of the ends, so with one line either shape may be the line.
construction_distance as_construction(const d_node &distance, double value) {
    const g_node &first = *distance.first_end_node(), &second = *distance.second_end_node();
    const int lines = first.is_line() + second.is_line();
    return {lines == 0   ? construction_pair::two_points
            : lines == 1 ? construction_pair::point_and_line
                         : construction_pair::two_lines,
            first.shape.get(), second.shape.get(), value, distance.access->offset_side == SIDE_NEGATIVE};
}

construction_shear as_shear(const d_node &axes, double angle) {
    return {axes.first_end_node()->shape.get(), axes.second_end_node()->shape.get(), angle};
}

double drawn_angle(const d_node &angle) {
    return direction_angle(*angle.first_end_node()->shape, *angle.second_end_node()->shape);
}

double drawn_distance(const d_node &distance) {
    return measure_separation(GRX_DISTANCE, *distance.first_end_node()->shape,
                              *distance.second_end_node()->shape)
        .value_or(0.0);
}

// Distances take both wanted values, an angle takes the first alone, and with neither the axes
// angle decides by itself. The last two cases read the lines of the shear, so they need `axes`;
// the distances can do without and then get a null shear.
construction_result find_frame_for(const stretching_dimensions &dimensions, const wanted_values &wanted,
                                   double axes_angle, construction_frame &frame) {
    const construction_shear shear =
        dimensions.axes ? as_shear(*dimensions.axes, axes_angle) : construction_shear();
    if (!dimensions.distances.empty())
        return solve_construction_case(frame, as_construction(*dimensions.distances[0], wanted[0]),
                                       as_construction(*dimensions.distances[1], wanted[1]),
                                       dimensions.axes ? &shear : nullptr, dimensions.line);
    if (dimensions.angle)
        return frame_from_angle(frame, shear, *dimensions.angle->first_end_node()->shape,
                                *dimensions.angle->second_end_node()->shape, wanted[0]);
    return frame_from_shear(frame, shear);
}

/// Maps what it is started from, and the images of it.
class stretch_functor final : public node_functor {
public:
    stretch_functor(const construction_frame &frame, vector2 centre) : frame_(frame), centre_(centre) {}

    bool visit_node(g_node &geometry) override {
        // Resolved geometry keeps its place, whatever the map says.
        if (geometry.status == RESOLVED)
            return false;
        solve_geometry &shape = *geometry.shape;
        const vector2 place = geometry.is_line() ? shape.line_point() : shape.position();
        if (geometry.is_line()) {
            // A direction is a difference of points, so it is mapped without the centre. Its image
            // may have another length, hence the unit vector before the sine and cosine are taken.
            const vector2 direction = shape.line_direction();
            const vector2 image = unit_vector(construction_map_point(frame_, direction));
            shape.rotate_current_about(place, cross(image, direction), dot(direction, image));
        }
        // The turn above was about `place`, so that point has not moved and the shift can be
        // reckoned from it. With centre (1, 1), a map that doubles x and a place at (3, 4), the
        // offset (2, 3) becomes (4, 3), and the shift is (2, 0).
        shape.translate_current(centre_ + construction_map_point(frame_, place - centre_) - place);
        return true;
    }
    // Members are visited one by one, so following links would lead to them again or out of the
    // group.
    bool cross_link(link_end &) override { return false; }
    bool enter_image_source(g_node &image) override { return image.image_query(); }
    bool enter_owned_node(g_node &owned) override { return owned.image_query(); }

private:
    const construction_frame &frame_;
    const vector2 centre_;
};

} // namespace

// ---- The dimensions ----

small_array<d_node *, 3> stretching_dimensions::left_out() const {
    // Distances come first and the angle last, and find_frame numbers the values in this order.
    small_array<d_node *, 3> dimensions;
    for (d_node *distance : distances)
        dimensions.push_back(distance);
    if (axes && !keeps_axes)
        dimensions.push_back(axes);
    if (angle)
        dimensions.push_back(angle);
    return dimensions;
}

construction_result stretching_dimensions::find_frame(construction_frame &frame) const {
    wanted_values wanted{};
    for (int index = 0; const d_node *dimension : left_out()) {
        const std::optional<placement_target> target = dimension->placement_value();
        if (!target)
            return construction_result::no_solution;
        // The axes take no slot, so distances of 30 and 50 with axes between them and an angle
        // still give {30, 50} or the angle in slot 0.
        if (dimension != axes)
            wanted[index++] = target->value;
    }
    // Axes that are not kept were among the dimensions checked in the loop, so their value is
    // known to exist here.
    return find_frame_for(*this, wanted,
                          !axes        ? 0.0
                          : keeps_axes ? drawn_angle(*axes)
                                       : axes->placement_value()->value,
                          frame);
}

bool stretching_dimensions::are_independent() const {
    constexpr double slight_change = 0.01, slight_stretch = 0.2, least_sine = 0.05;
    // Axes within about 3 degrees of parallel hardly span the plane.
    if (axes && std::abs(std::sin(drawn_angle(*axes))) < least_sine)
        return false;
    wanted_values drawn{};
    std::ranges::transform(distances, drawn.begin(),
                           [](const d_node *each) { return drawn_distance(*each); });
    if (angle)
        drawn[0] = drawn_angle(*angle);

    // The scale may differ from (1, 1) by less than 0.2 in length: (1.1, 1.1) is off by 0.14 and
    // passes, (1.15, 1.15) by 0.21 and fails.
    const auto stretches_slightly = [&](const wanted_values &wanted) {
        construction_frame frame;
        return find_frame_for(*this, wanted, axes ? drawn_angle(*axes) : 0.0, frame) ==
                   construction_result::found &&
               (frame.scale - vector2{1.0, 1.0}).length() < slight_stretch;
    };
    // The unchanged values are tried first, then each is raised by one percent alone. With an
    // angle the second value is unused, so the last trial repeats the first.
    const double factor = 1.0 + slight_change;
    return stretches_slightly(drawn) && stretches_slightly({drawn[0] * factor, drawn[1]}) &&
           stretches_slightly({drawn[0], drawn[1] * factor});
}

// ---- The group ----

split_group_node::split_group_node(node_list &owner, const stretching_dimensions &dimensions,
                                   std::vector<g_node *> members)
    : g_node(nullptr, owner, GRX_AUXILIARY), dimensions_(dimensions), members_(std::move(members)) {
    for (g_node *member : members_)
        member->group = this;
    status = RESOLVED;
}

bool split_group_node::finish_solution(const finish_options &options) {
    // Both are read before mark_under_defined, which may change the status they depend on.
    const node_status members = status == RESOLVED ? worst_end_status() : UNKNOWN;
    const bool is_first_time = status == RESOLVED;
    mark_under_defined();
    if (!is_first_time)
        return true;

    if (members == NON_ALGEBRAIC) {
        if (options.report)
            for (d_node *dimension : dimensions_.left_out())
                dimension->set_state(NON_ALGEBRAIC);
        return true;
    }
    // Lower statuses are worse, so the tests run from the worst upwards, and NON_ALGEBRAIC has to
    // be picked out before this range.
    if (members < NOT_CONSISTENT_DIMENSIONS) {
        if (options.report)
            give_up_members();
        return true;
    }
    if (members <= NOT_CHANGED) {
        mark_not_changed(true);
        return true;
    }
    // When the worst end is RESOLVED this fails without trying, as the functor would leave such
    // ends unmoved.
    return members != RESOLVED && stretch_members(options.refresh);
}

node_status split_group_node::worst_end_status() const {
    node_status worst = UNKNOWN;
    for (const d_node *dimension : dimensions_.left_out())
        worst = std::min<node_status>(
            {worst, dimension->first_end_node()->status, dimension->second_end_node()->status});
    return worst;
}

void split_group_node::give_up_members() {
    for (g_node *member : members_) {
        // Resolved members keep status and transform, but the links below are capped for them too.
        if (member->status != RESOLVED && member->lower_status(UNRESOLVED))
            member->reset_current_transform(true);
        for (const link_end *end : member->links.enabled())
            end->connection()->cap_state(UNRESOLVED);
    }
}

bool split_group_node::stretch_members(bool refresh) {
    construction_frame frame;
    if (dimensions_.find_frame(frame) != construction_result::found)
        return false;
    if (frame.is_identity())
        return true;
    if (refresh)
        mark_scale_dependent();
    // The centre is worked out once, before a member moves, so all are mapped about the same
    // point.
    stretch_functor walker(frame, middle_of_ends());
    for (g_node *member : members_)
        member->visit(walker);
    return true;
}

/// Nothing else says where the members lie, and they should not be thrown far.
vector2 split_group_node::middle_of_ends() const {
    // An end shared by two dimensions counts twice: ends (0, 0), (4, 0) and (0, 0), (0, 8) give
    // (1, 2). There must be at least one dimension, as the count divides.
    vector2 sum;
    int count = 0;
    for (const d_node *dimension : dimensions_.left_out()) {
        sum +=
            dimension->first_end_node()->shape->position() + dimension->second_end_node()->shape->position();
        count += 2;
    }
    return sum / count;
}

void split_group_node::mark_under_defined() {
    enable_links();
    notify_connections();
    g_node::mark_under_defined();
}

void split_group_node::mark_not_changed(bool move_back) {
    for (d_node *dimension : dimensions_.left_out())
        dimension->cap_state(NOT_CHANGED);
    g_node::mark_not_changed(move_back);
}

void split_group_node::walk_not_changed(const not_changed_options &options) {
    // The walk is handed to the first member alone, so the group must not be empty.
    members_.front()->walk_not_changed(options);
}

void split_group_node::walk_clear_mask(const visit_mark &mask) { members_.front()->walk_clear_mask(mask); }

// Only the ends of the left-out dimensions are lowered here, not the other members.
void split_group_node::spread_status_to_links(node_status failure) {
    for (d_node *dimension : dimensions_.left_out()) {
        dimension->cap_state(failure);
        dimension->first_end_node()->lower_status(failure);
        dimension->second_end_node()->lower_status(failure);
    }
}

void split_group_node::notify_connections() {
    for (d_node *dimension : dimensions_.left_out())
        dimension->reenable_links();
}

void split_group_node::disable_links() {
    for (d_node *dimension : dimensions_.left_out()) {
        dimension->disable_ends();
        dimension->disable_hook();
    }
}

void split_group_node::enable_links() {
    for (d_node *dimension : dimensions_.left_out()) {
        dimension->enable_ends();
        dimension->enable_hook();
    }
}

} // namespace sketch_solver
