/*
 * Tallies what the enabled links of one geometry node take of its freedoms, so that a classifier
 * can compare the two without walking the links again. The constructor does all the work: it
 * splits the freedoms, then hands each link to the counter for the node's folded kind. A counter
 * that answers false ends the tally of freedoms, but not that of open values and unresolvable
 * connections.
 */
#include "engine/nodes/planning/link_census.h"

#include "engine/nodes/planning/local_solving.h"

namespace sketch_solver {

// `base_freedoms` is computed from three other members, so it must stay declared after them: 3
// freedoms with 1 size value and no direction leave 2.
link_census::link_census(const g_node &geometry)
    : freedoms(geometry.freedoms), direction_freedoms(geometry.has_direction() ? 1 : 0),
      size_values(geometry.size_value_count()), base_freedoms(freedoms - size_values - direction_freedoms),
      radius_taken(geometry.radius_freedoms()) {
    if (geometry.kind() == GRX_ELLIPSE) {
        // It has a census of its own, but like all geometry it is solved before the curves that follow it.
        for (const link_end *end : geometry.links.enabled())
            if (end->type() == GRX_DEPENDENCE)
                count_dependence(*end);
        return;
    }

    for (const link_end *end : geometry.radius_links.enabled())
        value_linked += end->connection()->value_end != nullptr;

    const geometry_type_code kind = geometry.folded_kind();
    bool counting = kind == GRX_POINT || kind == GRX_LINE || kind == GRX_ELLIPSE;
    for (const link_end *end : geometry.links.enabled()) {
        const d_node &connection = *end->dimension();
        value_linked += has_unknown_value(connection);
        unresolvable += connection.state == NOT_RESOLVABLE;
        // No break here, because the two counts above must cover every link.
        if (!counting)
            continue;
        if (connection.type == GRX_DEPENDENCE)
            counting = count_dependence(*end);
        else if (kind == GRX_POINT)
            counting = count_on_point(*end);
        else if (kind == GRX_LINE)
            counting = count_on_line(*end);
        else
            counting = count_on_curve(*end);
    }
}

bool link_census::count_on_point(const link_end &end) {
    const d_node &connection = *end.dimension();
    // Kept out of `position_taken`, since it is weighed against the size values together with the
    // radius nodes.
    if (connection.type == GRX_EQUAL_RADIUS) {
        ++equal_radius;
        return true;
    }
    const bool is_parameter_link = connection.type == GRX_PARAMETER_LINK;
    if (is_parameter_link && count_parameter_link(end))
        return false;

    const int taken = is_parameter_link ? 1 : connection.freedoms_taken;
    position_taken += taken;
    if (end.treats_node_as_point())
        point_taken += taken;
    // An excess does not stop the count, because a point whose links take exactly 4 may still be
    // placed from shared distances.
    return true;
}

bool link_census::count_on_line(const link_end &end) {
    const d_node &connection = *end.dimension();
    if (connection.is_angular_type()) {
        ++angular;
    } else if (connection.type == GRX_PARAMETER_LINK) {
        if (count_parameter_link(end))
            return false;
        ++position_taken;
    } else if (connection.needs_direction_test()) {
        // A spoke of a whole symmetry takes the direction and the position at once.
        ++angular;
        position_taken += connection.freedoms_taken - 1;
    } else {
        position_taken += connection.freedoms_taken;
    }
    // An angular link uses up one of a line's two freedoms. One distance and one angle give 1 <= 1
    // and go on; a second distance gives 2 > 1 and stops.
    return position_taken <= (angular > 0 ? 1 : 2);
}

bool link_census::count_on_curve(const link_end &end) {
    const d_node &connection = *end.dimension();
    if (connection.is_angular_type())
        ++angular;
    else if (connection.type == GRX_PARAMETER_LINK)
        count_parameter_link(end);
    else
        position_taken += connection.freedoms_taken;
    return position_taken <= (angular > 0 ? freedoms - 1 : freedoms);
}

// The second end of a dependence owns it, whereas a parameter link belongs to its first end.
bool link_census::count_dependence(const link_end &end) {
    if (end.connection()->first_end == &end)
        ++other_dependences;
    else
        own_dependence = true;
    return !own_dependence;
}

bool link_census::count_parameter_link(const link_end &end) {
    if (end.connection()->first_end == &end) {
        ++own_parameter_links;
        parameter_curve_kind = end.far_node()->kind();
        return true;
    }
    ++far_parameter_links;
    return false;
}

} // namespace sketch_solver
