/*
 * Decides from the links of an ellipse or other curve whether it can be placed by itself in closed
 * form. Both classifiers weigh how many freedoms are taken and which part of the curve they hold,
 * since the same total may or may not have a construction. classify_ellipse gathers its own
 * census, radii before links, while classify_curve is handed one. LOCAL_NONE rules a local
 * solution out, whereas an empty answer leaves the verdict open.
 */
#include "engine/nodes/planning/curve_classification.h"

#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/planning/link_census.h"
#include "engine/nodes/planning/local_solving.h"

namespace sketch_solver {
namespace {

// Two for the centre, one for the direction and one for each radius, which is how the census below
// counts them.
constexpr int ellipse_freedoms = 5;
constexpr int centre_freedoms = 2;

/// What the radii and links of an ellipse take, sorted by the part of the ellipse that they hold.
struct ellipse_census {
    int taken = 0;
    int major_radius = 0;
    int minor_radius = 0;
    int angular = 0;
    int centre = 0;
    int rim = 0;
    bool rim_on_curve = false;
    int own_parameter_links = 0;
    int far_parameter_links = 0;
    bool parameter_partner_is_line = false;

    int radii() const { return major_radius + minor_radius; }
    int parameter_links() const { return own_parameter_links + far_parameter_links; }

    // A total within bounds does not suffice: two angular links take only 2 of 5 freedoms, yet
    // compete for the one direction.
    bool takes_too_much() const {
        return taken > ellipse_freedoms || centre > centre_freedoms || angular > 1 || major_radius > 1 ||
               minor_radius > 1;
    }

    void count_radius(dimension_type_code type) {
        major_radius += type == GRX_MAJOR_RADIUS;
        minor_radius += type == GRX_MINOR_RADIUS;
        // This assigns rather than adds, so all radii must be counted before the first link; a
        // later call would drop what links have taken.
        taken = radii();
    }

    void count_link(const link_end &end) {
        const d_node &connection = *end.dimension();
        switch (connection.type) {
        case GRX_DISTANCE:
        case GRX_TANGENT:
        case GRX_COINCIDENT:
            ++rim;
            // Only the latest partner is remembered. That is enough because classify_ellipse gives
            // up at a second rim link.
            rim_on_curve = end.far_node()->is_ellipse_like();
            ++taken;
            break;
        case GRX_ANGLE:
        case GRX_PARALLEL:
        case GRX_PERPENDICULAR:
            ++angular;
            ++taken;
            break;
        case GRX_CONCENTRIC:
            centre += centre_freedoms;
            taken += centre_freedoms;
            break;
        case GRX_SYMMETRIC_SPOKE:
        case GRX_PATTERN_SPOKE:
            // A spoke is entered under the parts it tests, but taken grows by its own figure. The
            // two can differ, which the comparison at the end of classify_ellipse takes into
            // account.
            centre += connection.needs_position_test() ? centre_freedoms : 0;
            angular += connection.needs_direction_test();
            taken += connection.freedoms_taken;
            break;
        case GRX_EQUAL_MAJOR_RADIUS:
            ++major_radius;
            ++taken;
            break;
        case GRX_EQUAL_MINOR_RADIUS:
            ++minor_radius;
            ++taken;
            break;
        case GRX_PARAMETER_LINK:
            count_parameter_link(end);
            break;
        default:
            break;
        }
    }

    void count_parameter_link(const link_end &end) {
        ++taken;
        // The end that comes first in the connection marks the link as the ellipse's own, and only
        // then is the partner's kind noted.
        if (end.connection()->first_end == &end) {
            ++own_parameter_links;
            parameter_partner_is_line = end.far_node()->is_line();
        } else {
            ++far_parameter_links;
        }
    }
};

/// Whether a closed form exists for an ellipse that touches one geometry.
bool rim_link_is_placeable(const ellipse_census &census) {
    // The 1 is the rim link itself, so everything else must be radii or direction. Two radii, an
    // angle and a tangent take 4, and 2 + 1 equals 4 - 1; a parameter link would raise taken to 5
    // and fail.
    if (census.centre == 0 && census.radii() + census.angular == census.taken - 1)
        return true;
    if (census.radii() > 0 || (census.centre > 0 && (census.rim_on_curve || census.parameter_links() > 0)))
        return false;
    if (census.angular == 0)
        return census.parameter_links() < 2;
    // The construction would let it slide along another curve, away from the place where it is held.
    return census.parameter_links() == 0 || (!census.rim_on_curve && !census.parameter_partner_is_line);
}

} // namespace

std::optional<local_solve_code> classify_ellipse(const g_node &ellipse) {
    ellipse_census census;
    for (const link_end *end : ellipse.radius_links.enabled())
        census.count_radius(end->type());
    if (census.takes_too_much())
        return LOCAL_NONE;

    for (const link_end *end : ellipse.links.enabled()) {
        // An identity link settles the whole ellipse, so it is direct only when no radius is held
        // and no other link is active.
        if (end->dimension()->is_identity_link())
            return census.taken == 0 && ellipse.links.active() == 1 ? LOCAL_DIRECT : LOCAL_NONE;
        if (has_type(*end, GRX_PARAMETER_LINK) && census.own_parameter_links > 0)
            return std::nullopt;
        census.count_link(*end);
        // Tested before the limits, so a second rim link leaves the verdict open even where it
        // also takes too much.
        if (census.rim > 1)
            return std::nullopt;
        if (census.takes_too_much())
            return LOCAL_NONE;
    }

    if (census.rim == 1)
        return rim_link_is_placeable(census) ? std::optional(LOCAL_DIRECT) : std::nullopt;
    // Concentric plus an angle gives 1 + 2 = 3 taken, so each part is placed on its own. A
    // parameter link makes that 4 taken against 3, and the answer is LOCAL_NONE.
    const bool parts_are_independent = census.radii() + census.angular + census.centre == census.taken;
    return parts_are_independent || census.parameter_links() == 0 ? LOCAL_DIRECT : LOCAL_NONE;
}

std::optional<local_solve_code> classify_curve(const g_node &curve, const link_census &census) {
    if (census.other_dependences > 0) {
        // A dependence determines the curve as a whole, so it is followed only if no link holds
        // direction or position besides.
        const bool only_follows = census.angular == 0 && census.position_taken == 0 &&
                                  node_reaches_dependence(const_cast<g_node &>(curve));
        return only_follows ? LOCAL_DEPENDENCE : LOCAL_NONE;
    }
    if (census.own_parameter_links > 1 || census.far_parameter_links > 1)
        return LOCAL_NONE;

    const bool has_one_position_link = census.position_taken == 1;
    const bool parameter_fixes_direction = census.parameter_curve_kind == GRX_LINE;
    // The fallback where no closed form applies: open if values are linked, otherwise a firm
    // LOCAL_NONE.
    const auto only_numerically = census.value_linked > 0 ? std::nullopt : std::optional(LOCAL_NONE);

    // One angular link too many can be split off, provided a single position link remains and the
    // curve's parameter is not tied to a line.
    if (census.angular > census.direction_freedoms)
        return has_one_position_link && !parameter_fixes_direction ? LOCAL_SPLIT_PROXY : only_numerically;
    if (census.own_parameter_links == 1 && census.far_parameter_links == 1)
        return has_one_position_link && census.angular == 0 ? LOCAL_DIRECT : only_numerically;
    if (census.own_parameter_links == 1 && has_one_position_link)
        return census.angular == 0 || !parameter_fixes_direction ? LOCAL_DIRECT : only_numerically;

    // A single link that takes all freedoms places the curve whole, although position_taken is
    // then usually 2 or more. Two separate links that take 2 together get an empty answer instead.
    const bool is_copy_of_another = census.position_taken == census.freedoms && curve.links.active() == 1 &&
                                    !curve.curve_has_dependence();
    return census.position_taken < 2 || is_copy_of_another ? std::optional(LOCAL_DIRECT) : std::nullopt;
}

} // namespace sketch_solver
