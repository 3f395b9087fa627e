/*
 * Holds unknowns of a cluster that its constraints leave open: the place and turn of the whole
 * figure, its scale, and the radii, direction and offset distances of a lone curve. Each of these
 * functions marks components of member records as anchored, and later steps read the marks back
 * through `var_fixed`, so the order of calls counts: `centre_of_scaling` takes a member whose x is
 * already fixed as the place that stays. Where `anchor_scale` finds no radius to hold it answers
 * false, and `find_gauge` can then name two position unknowns for a gauge row; it changes nothing
 * itself.
 */
#include "engine/numeric/cluster/anchoring.h"

#include "engine/graph/spline_part_d_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/chord_hold.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <utility>

namespace sketch_solver {
namespace {

void anchor(member_record &record, int component) {
    set_var_fixed(record, component, component_fix::anchored);
}

/// Two lines that cross, or that are one, leave a scaling about a point of theirs open.
bool referred_geometry_gives_size(const numeric_cluster &cluster) {
    const std::vector<member_record> &referred = cluster.referred;
    if (referred.size() == 1)
        return !referred.front().node->is_free_simple_node();
    // Here there are none, or three and more. Nothing referred gives no size; three or more count
    // as giving one without a closer look.
    if (referred.size() != 2)
        return !referred.empty();
    const g_node &first = *referred.front().node;
    const g_node &second = *referred.back().node;
    // Two parallel lines that are not one and the same have a given gap, and scaling would change
    // it.
    return !first.is_line() || !second.is_line() ||
           (first.same_direction_label(second) && !first.same_set(second));
}

/// False when a constraint prescribes a length, and also when none has to do with lengths at all.
bool constraints_leave_size_open(const numeric_cluster &cluster) {
    const auto is_scale_free = [&cluster](const constraint_record &record) {
        // A length that comes from a variable can scale along only if the variable is a member
        // too. One from outside the cluster acts like a prescribed number.
        const g_node *variable = record.connection->value_node_object();
        if (variable && !variable->has_direction())
            return cluster.has_member(variable);
        return record.connection->has_no_fixed_value();
    };
    const auto is_angular = [](const constraint_record &record) {
        const e_node *stated = record.connection->as_e_node();
        return stated ? stated->has_angular_term() : record.connection->is_angular_d_node();
    };
    // Without any constraint both tests hold for the empty list, so the answer is false and the
    // size does not count as open.
    return std::ranges::all_of(cluster.constraints, is_scale_free) &&
           !std::ranges::all_of(cluster.constraints, is_angular);
}

/// Whether scaling would change anything: there is a radius or a length, two distinct points, or parallel
/// lines. Of a ring only the centre counts.
bool members_have_size(const numeric_cluster &cluster) {
    const g_node *first_point = nullptr;
    for (auto member = cluster.members.begin(); member != cluster.members.end(); ++member) {
        const g_node &geometry = *member->node;
        const auto is_parallel = [&](const member_record &other) {
            return other.node->same_direction_label(geometry);
        };
        if (geometry.is_point() || geometry.kind() == GRX_CIRCULAR_PATTERN) {
            // Comparing with the first point is enough: if all the others coincide with it, they
            // also coincide with each other.
            if (first_point && !first_point->same_set(geometry) &&
                !first_point->same_position_label(geometry))
                return true;
            first_point = first_point ? first_point : &geometry;
        } else if (geometry.is_line()) {
            // Only later members are searched, because an earlier line has already been compared
            // with this one. The referred geometries are not walked by the outer loop and so are
            // searched for each line.
            if (std::ranges::any_of(cluster.referred, is_parallel) ||
                std::any_of(member + 1, cluster.members.end(), is_parallel))
                return true;
        } else if (geometry.kind() != GRX_HUB && !(geometry.is_variable() && geometry.has_direction())) {
            return true;
        }
    }
    return false;
}

// Holds the first free radius or set scale in member order and stops there, since one held length
// settles the scale of the whole figure. A component that is already fixed does not count, and the
// walk goes on to the next.
bool anchor_radius(numeric_cluster &cluster) {
    const auto anchor_if_free = [](member_record &record, int component) {
        const bool was_free = !var_fixed(record, component);
        if (was_free)
            anchor(record, component);
        return was_free;
    };
    for (member_record &record : cluster.members) {
        const g_node &geometry = *record.node;
        // A circle qualifies only while it still has all the freedoms of its kind; once something
        // has taken one, its radius is passed over.
        if (geometry.is_circle_kind() && geometry.freedoms_left() == kind_freedoms(GRX_CIRCLE) &&
            anchor_if_free(record, COMPONENT_RADIUS))
            return true;
        if (geometry.kind() == GRX_SCALABLE_SET && anchor_if_free(record, COMPONENT_SET_SCALE))
            return true;
        if (geometry.kind() == GRX_ELLIPSE && (anchor_if_free(record, COMPONENT_MAJOR_RADIUS) ||
                                               anchor_if_free(record, COMPONENT_MINOR_RADIUS)))
            return true;
    }
    return false;
}

/// What the constraints of a lone curve determine.
struct curve_census {
    // Freedoms used up so far, by held components and by constraints. `fix_lone_ellipse_or_curve`
    // goes on counting here as it anchors more.
    int taken = 0;
    /// The components that are held, or that have a constraint of their own.
    std::array<bool, max_components> covered{};
    // Both ends of each offset dimension, whichever of them is the offset. These members get no
    // anchor, as they have a distance already.
    visited_set<g_node> dimensioned_offsets;

    curve_census(const numeric_cluster &cluster, const member_record &curve) {
        for (const int component : {COMPONENT_ROTATION, COMPONENT_MAJOR_RADIUS, COMPONENT_MINOR_RADIUS}) {
            // A component that the curve lacks is covered, so that nobody tries to anchor it, but
            // it does not count as taken.
            covered.at(component) = var_fixed(curve, component) || !curve.has_component(component);
            taken += var_fixed(curve, component);
        }
        for (const constraint_record &record : cluster.constraints)
            count(*record.connection);
    }

    void count(const connector &connection) {
        const d_node *dimension = connection.as_d_node();
        // A connector that is no dimension, such as an equation, counts as one freedom.
        taken += dimension ? dimension->freedoms_taken : 1;
        if (connection.is_r_node()) {
            covered[connection.type == GRX_MAJOR_RADIUS ? COMPONENT_MAJOR_RADIUS : COMPONENT_MINOR_RADIUS] =
                true;
        } else if (connection.is_angular_d_node()) {
            covered[COMPONENT_ROTATION] = true;
        } else if (dimension && dimension->has_flag(D_OFFSET_FAMILY)) {
            dimensioned_offsets.insert(dimension->first_end_node());
            dimensioned_offsets.insert(dimension->second_end_node());
        }
    }
};

// Spends the freedoms that the constraints leave over in a fixed order: first the turn, then the
// radii, then the offsets without a dimension. Each step adds to `census.taken`, and the next one
// judges by the new sum.
bool fix_lone_ellipse_or_curve(numeric_cluster &cluster, member_record &curve) {
    curve_census census(cluster, curve);
    // The curve's own components plus one distance for each further member. A curve with five
    // components and two offsets gives 5 + 3 - 1 = 7.
    const int total = curve.roles.count + static_cast<int>(cluster.members.size()) - 1;
    if (census.taken >= total)
        return false;

    // The turn is counted as taken even where a curve between points keeps it from being anchored,
    // so the radii below get no more than what is left after it.
    const bool can_turn = census.taken < curve.roles.count && !census.covered[COMPONENT_ROTATION];
    census.taken += can_turn;
    bool restricted = can_turn && !has_curve_between_points(cluster);
    if (restricted)
        anchor(curve, COMPONENT_ROTATION);
    const int open_radii = !census.covered[COMPONENT_MAJOR_RADIUS] + !census.covered[COMPONENT_MINOR_RADIUS];
    // The open radii are held together or not at all. With five components and both radii open, 3
    // taken gives 3 + 2 = 5 and both are held; 4 taken gives 6 and neither is.
    if (census.taken + open_radii <= curve.roles.count) {
        for (const int radius : {COMPONENT_MAJOR_RADIUS, COMPONENT_MINOR_RADIUS})
            if (!census.covered.at(radius))
                anchor(curve, radius);
        census.taken += open_radii;
        restricted = true;
    }
    for (member_record &offset : cluster.members) {
        // Offsets are held in member order until the total is reached. With a total of 7 and 5
        // taken, two offsets without a dimension are both anchored.
        if (&offset == &curve || census.taken >= total || census.dimensioned_offsets.contains(offset.node))
            continue;
        anchor(offset, offset.roles.size);
        ++census.taken;
        restricted = true;
    }
    return restricted;
}

/// The place that stays when the whole figure is scaled. Where that is open, it is near the middle.
vector2 centre_of_scaling(const numeric_cluster &cluster) {
    if (!cluster.referred.empty()) {
        const solve_geometry &first = *cluster.referred.front().node->shape;
        const solve_geometry &last = *cluster.referred.back().node->shape;
        if (first.kind != GRX_LINE)
            return first.position();
        const auto crossing = last.kind == GRX_LINE ? line_intersection(first, last) : std::nullopt;
        // Any point of a line will do as centre, because scaling about it leaves the line where it
        // is. The one nearest to the middle of the cluster is taken.
        return crossing.value_or(project_point_on_line(cluster.centre, first));
    }
    const auto anchored = std::ranges::find_if(cluster.members, [](const member_record &record) {
        return record.roles.positions == 2 && var_fixed(record, COMPONENT_X);
    });
    return anchored != cluster.members.end() ? anchored->node->shape->position() : cluster.centre;
}

/// The position unknown of the geometry that changes fastest when the figure is scaled.
unknown_rate fastest_position(const member_record &record, vector2 centre) {
    const vector2 way = record.node->shape->position() - centre;
    unknown_rate fastest;
    for (int component = 0; component < record.roles.positions; ++component) {
        if (var_fixed(record, component))
            continue;
        // Scaling moves a place along its way from the centre, in proportion to its distance. For
        // a line only the part across it counts: with direction (1, 0) and way (3, 2) the change
        // is 2, and the 3 along the line does not matter.
        const double change = record.node->is_line()     ? cross(record.node->shape->direction(), way)
                              : component == COMPONENT_X ? way.x
                                                         : way.y;
        if (std::abs(change) > std::abs(fastest.rate))
            fastest = {record.columns[component], change * record.rate(component)};
    }
    return fastest;
}

} // namespace

bool equations_name_geometry(const numeric_cluster &cluster) {
    // A term on a variable does not depend on where the figure lies, and carriers are passed over
    // as well.
    const auto names_geometry = [](const term_link *term) { return !term->variable() && !term->is_carrier; };
    return std::ranges::any_of(cluster.constraints, [&](const constraint_record &record) {
        const e_node *stated = record.connection->as_e_node();
        return stated && std::ranges::any_of(stated->terms(), names_geometry);
    });
}

bool constraints_keep_from_turning(const numeric_cluster &cluster) {
    return std::ranges::any_of(cluster.constraints, [](const constraint_record &record) {
        const d_node *dimension = record.connection->as_d_node();
        return dimension &&
               (dimension->type == GRX_DISPLACEMENT || is_directed_spline_part(dimension->type) ||
                dimension->distance_direction().kind == GRX_FIXED_DIRECTION);
    });
}

void anchor_rigid_motion(numeric_cluster &cluster) {
    // Known geometry, or an equation that names a member, may already settle where the figure
    // lies, and an anchor on top of that could contradict it.
    if (!cluster.referred.empty() || equations_name_geometry(cluster) || cluster.is_local())
        return;
    const auto placed = std::ranges::find_if(cluster.members, [](const member_record &record) {
        return record.node->has_position_kind() || record.node->is_set_node();
    });
    if (placed != cluster.members.end()) {
        anchor(*placed, COMPONENT_X);
        anchor(*placed, COMPONENT_Y);
    }
    // This comes after the position is held: a direction given in the plane settles the turn, but
    // still lets the figure shift.
    if (constraints_keep_from_turning(cluster))
        return;
    const auto directed = std::ranges::find_if(cluster.members, [](const member_record &record) {
        return record.roles.rotation != no_component && !record.node->is_offset();
    });
    if (directed != cluster.members.end())
        anchor(*directed, directed->roles.rotation);
}

void anchor_turn_of_cut_piece(numeric_cluster &cluster) {
    const auto is_point = [](const member_record &record) { return record.node->is_point(); };
    const auto is_image = [](const member_record &record) {
        return record.node->companion_node() != nullptr;
    };
    // An empty cluster also leaves here, as `none_of` holds for it, so `front()` below has a
    // member to return.
    if (!cluster.referred.empty() || !std::ranges::all_of(cluster.members, is_point) ||
        std::ranges::none_of(cluster.members, is_image) || constraints_keep_from_turning(cluster))
        return;
    const member_record &anchored = cluster.members.front();
    const auto from_anchor = [&anchored](const member_record &record) {
        return record.node->shape->position() - anchored.node->shape->position();
    };
    // The farthest point moves most when the piece turns, and so holds the turn best.
    member_record &far = *std::ranges::max_element(cluster.members, {}, [&](const member_record &record) {
        return from_anchor(record).length_squared();
    });
    const vector2 way = from_anchor(far);
    // The coordinate across the way is held, as it changes most in a turn. For a way of (10, 2)
    // that is y: a small turn by t moves the point by about (-2t, 10t). If all points lie in one
    // place there is no turn to hold.
    if (&far != &anchored && way.length() > linear_resolution())
        anchor(far, std::abs(way.x) > std::abs(way.y) ? COMPONENT_Y : COMPONENT_X);
}

bool anchor_scale(numeric_cluster &cluster) {
    const auto can_scale = [](const member_record &record) { return record.node->is_free_simple_node(); };
    const bool is_open = cluster.has_real_geometry && !referred_geometry_gives_size(cluster) &&
                         constraints_leave_size_open(cluster) &&
                         std::ranges::all_of(cluster.members, can_scale) && members_have_size(cluster);
    // True also when the size is not open; `anchor_radius` runs, and changes the cluster, only
    // when it is.
    return !is_open || anchor_radius(cluster);
}

std::optional<gauge> find_gauge(const numeric_cluster &cluster) {
    const vector2 centre = centre_of_scaling(cluster);
    gauge held{};
    for (const member_record &record : cluster.members)
        if (const unknown_rate fastest = fastest_position(record, centre);
            std::abs(fastest.rate) > std::abs(held.second.rate)) {
            // `first` keeps the largest rate and `second` the next. Rates of 3, 5 and 4 in turn
            // leave 5 and 4. Each member offers one unknown, so the two belong to different
            // members.
            held.second = fastest;
            if (std::abs(held.second.rate) > std::abs(held.first.rate))
                std::swap(held.first, held.second);
        }
    // What lies at the centre may be drawn slightly beside it.
    constexpr double least_share = 0.05;
    // Only the larger rate is tested. With a cluster scale of 100 it must exceed 5.
    return std::abs(held.first.rate) > least_share * cluster.scale ? std::optional(held) : std::nullopt;
}

bool is_lone_curve(const numeric_cluster &cluster) {
    const auto is_offset = [](const member_record &record) { return record.node->is_offset(); };
    // This also turns away an empty cluster, before `front()` is used.
    if (std::ranges::all_of(cluster.members, is_offset))
        return false;
    const g_node &curve = *cluster.members.front().node->offset_base();
    return (curve.is_circle_kind() || curve.is_ellipse_like()) &&
           std::ranges::all_of(cluster.members, [&curve](const member_record &record) {
               return record.node->offset_base() == &curve;
           });
}

bool fix_lone_curve(numeric_cluster &cluster) {
    assert(is_lone_curve(cluster));
    // The first member may be an offset, so the curve is reached through its base.
    member_record &record = *cluster.members.front().node->offset_base()->cluster_record;
    const g_node &curve = *record.node;
    if (curve.is_ellipse_like())
        return fix_lone_ellipse_or_curve(cluster, record);
    // A circle's radius is held only if no radius constraint acts on it and its links take fewer
    // freedoms than a circle has; otherwise they already determine it.
    if (curve.kind() != GRX_CIRCLE || curve.radius_freedoms_taken() > 0 ||
        curve.freedoms_taken_by_links() >= kind_freedoms(GRX_CIRCLE))
        return false;
    anchor(record, COMPONENT_RADIUS);
    return true;
}

} // namespace sketch_solver
