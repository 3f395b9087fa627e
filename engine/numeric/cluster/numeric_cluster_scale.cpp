#include "engine/base/bounding_box.h"
#include "engine/base/resolution_context.h"
#include "engine/curves/curve_handle.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_extent.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>

namespace sketch_solver {
namespace {

/// What the cluster refers to and what it moves, members of sets included.
std::vector<const g_node *> geometries_of(const numeric_cluster &cluster) {
    std::vector<const g_node *> geometries;
    geometries.reserve(cluster.referred.size() + cluster.members.size());
    const auto add = [&geometries](g_node &geometry) {
        geometries.push_back(&geometry);
        if (const node_list *inside = geometry.member_list())
            for (g_node *member : inside->members<g_node>())
                geometries.push_back(member);
    };
    for (const member_record &record : std::views::reverse(cluster.referred))
        add(*record.node);
    for (const member_record &record : cluster.members)
        add(*record.node);
    return geometries;
}

/// Answers whether they are more than one place. Points that are one have no extent, however roughly they are
/// drawn.
bool add_positions(const std::vector<const g_node *> &geometries, bounding_box &box) {
    const g_node *last = nullptr;
    bool has_extent = false;
    for (const g_node *geometry : geometries)
        if (geometry->has_position_kind() || geometry->kind() == GRX_OFFSET_OF_ELLIPSE) {
            add_to_bounding_box(*geometry->shape, box);
            has_extent |= last && !geometry->same_position_label(*last);
            last = geometry;
        }
    return has_extent;
}

/// Where points are to become one, the cluster is as wide as its lines lie apart there. Their own points may
/// lie anywhere. So it is with the two diagonals of a plate that are mirrored in its centre lines.
void add_feet_on_lines(const std::vector<const g_node *> &geometries, bounding_box &box) {
    const vector2 place = box.centre();
    for (const g_node *geometry : geometries)
        if (geometry->is_line())
            box.extend(project_point_on_line(place, *geometry->shape));
}

/// Where there is nothing else to go by, the points and the crossings of some lines have to do.
void add_lines(const std::vector<const g_node *> &geometries, bounding_box &box) {
    // Lines that are meant to be parallel cross far away, and would make the cluster turn about a point
    // there.
    constexpr double least_crossing_sine = 0.1;
    const g_node *previous = nullptr;
    for (const g_node *geometry : geometries) {
        if (geometry->is_line()) {
            add_to_bounding_box(*geometry->shape, box);
            if (previous && previous->is_line() &&
                std::abs(cross(previous->shape->line_direction(), geometry->shape->line_direction())) >
                    least_crossing_sine)
                if (const auto crossing = line_intersection(*previous->shape, *geometry->shape))
                    box.extend(*crossing);
        }
        previous = geometry;
    }
}

/// The radius by which a geometry could give the cluster its size; none when only its centre takes part.
std::optional<double> sizing_radius(const g_node &geometry) {
    if (geometry.kind() == GRX_ELLIPSE)
        return geometry.shape->ellipse_major_radius();
    if (geometry.is_circle_kind())
        for (const link_end *end : geometry.links.enabled())
            if (!end->treats_node_as_point())
                return geometry.shape->circle_radius();
    return std::nullopt;
}

/// Moves the member with the smallest `measure` to `place`, unless it stands there or ahead of it. Of two
/// that differ by less than `margin` the earlier wins.
template <class Measure>
void bring_forward(std::vector<member_record> &members, std::size_t place, double margin, Measure measure) {
    double smallest = model_size();
    std::size_t found = 0;
    for (std::size_t i = 0; i < members.size(); ++i) {
        if (const std::optional<double> value = measure(*members[i].node); value && *value < smallest) {
            smallest = *value - margin;
            found = i;
        }
    }
    if (found > place)
        std::swap(members[place].node, members[found].node);
}

} // namespace

void numeric_cluster::set_scale() {
    const std::vector<const g_node *> geometries = geometries_of(*this);
    has_real_geometry |= !std::ranges::all_of(geometries, &g_node::is_auxiliary_node);

    bounding_box box;
    const bool has_extent = add_positions(geometries, box);
    // A curve may run on far beyond the part of it that matters.
    for (const auto [curve, help] : help_on_curves())
        if (curve->shape->underlying_geometry().kind != GRX_ELLIPSE)
            box.extend(help->point());
    if (!has_extent)
        add_lines(geometries, box);
    else if (box.largest_side() < least_reach_of_lines())
        add_feet_on_lines(geometries, box);
    if (!box.count_above_one())
        for (const g_node *geometry : geometries)
            if (geometry->is_variable() && !geometry->has_direction())
                geometry->add_to_bounding_box(box);

    scale = scale_with_origin = default_scale();
    centre = {};
    if (box.count_above_one()) {
        centre = box.centre();
        if (box.largest_side() > linear_resolution())
            scale = box.largest_side();
        box.extend({});
        if (box.largest_side() > linear_resolution())
            scale_with_origin = box.largest_side();
    }
    if (std::ranges::any_of(members, [](const member_record &record) { return record.node->is_line(); })) {
        scale = std::max(scale, least_reach_of_lines());
        scale_with_origin = std::max(scale_with_origin, scale);
    }
    // Lines alone tell no size: where they are to run through one place, only errors set them apart.
    reach_of_lines = has_extent ? seen_reach_of_lines() : least_reach_of_lines();
    use_angular_factor();
}

// The anchors take the first position, direction and radius that they find. A cluster moves least when it is
// held in its middle, and keeps a line level that was drawn so.
void numeric_cluster::order_members() {
    using measure = std::optional<double>;
    if (referred.empty() && members.size() > 1) {
        bring_forward(members, 0, 0.0, [&](g_node &geometry) {
            if (const set_node *set = as_set(&geometry))
                return measure((set->centre() - centre).length());
            return geometry.has_position_kind() ? measure(distance_to_geometry(centre, *geometry.shape))
                                                : std::nullopt;
        });
        bring_forward(members, 1, epsilon, [](const g_node &geometry) -> measure {
            if (!geometry.has_direction_kind())
                return std::nullopt;
            const vector2 direction = geometry.shape->direction();
            return std::abs(std::atan2(direction.y, direction.x));
        });
    }
    if (referred.size() <= 1)
        bring_forward(members, 2, 0.0, sizing_radius);
}

} // namespace sketch_solver
