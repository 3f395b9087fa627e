/*
 * Uses the symmetry of two splines both to add and to retire. While adding, it pairs their control
 * points by index. While pruning, it goes through groups of mirrored splines for duplicate end
 * conditions, and through the contacts of each mirrored pair for symmetries and contacts that
 * follow from the rest. The contact pruning rests on the two splines sharing parameters, so that
 * contacts fixed at equal parameters lie at mirrored places.
 */
#include "engine/rules/symmetry/mirrored_splines.h"

#include "engine/base/solving_context.h"
#include "engine/graph/p_node.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/symmetry/mirror_searches.h"

#include <cmath>

namespace sketch_solver {
namespace {

/// Whether each parameter names a place of the one and its image on the other.
bool share_parameters(const symmetry &splines) {
    const solve_geometry &first = *splines.first.shape, &second = *splines.second.shape;
    return splines.first.is_spline() && first.same_spline(second) &&
           have_like_control_points(splines.first, splines.second);
}

/// The parameter at which `link` holds its connection on the spline; empty when that can slide.
std::optional<double> held_parameter(const g_node &spline, const link_end &link) {
    // A connection without a parameter node gives empty as well, just like one whose parameter is
    // not fixed.
    const p_node *parameter = find_p_node(spline, *link.dimension());
    return parameter && parameter->is_fixed() ? std::optional(parameter->parameter()) : std::nullopt;
}

// Only connections to this very spline node with a fixed parameter count. With a tolerance of
// 0.001 and `t` at 0.5, one held at 0.5004 matches and one at 0.502 does not.
bool is_held_at(g_node &geometry, const g_node &spline, dimension_type_code type, double t) {
    for (const auto [far, link] : neighbours(geometry, type))
        if (const std::optional<double> held = &far == &spline ? held_parameter(spline, link) : std::nullopt)
            if (std::abs(*held - t) <= spline.shape->parameter_tolerance())
                return true;
    return false;
}

/// For a connection at each of two splines that are images: whether they meet these at images of one place.
bool meet_at_images(const link_end &one, const link_end &other) {
    const g_node &spline = *one.owner_node();
    const std::optional<double> t = held_parameter(spline, one),
                                image_t = held_parameter(*other.owner_node(), other);
    // Fixed parameters decide alone. If either contact can slide, a coincidence matches at once
    // and a tangency has to pass the window test.
    if (t && image_t)
        return std::abs(*t - *image_t) <= spline.shape->parameter_tolerance();
    return one.type() == GRX_COINCIDENT ||
           contact_within_window(get_connection_key(other), get_connection_key(one));
}

/// Of a contact and its image, retires the one that says less.
void prune_image_of_contact(const mirror_map &mirrors, const symmetry &splines, link_end &contact) {
    const dimension_type_code type = contact.type();
    g_node &geometry = *contact.far_node();
    if ((type != GRX_COINCIDENT && type != GRX_TANGENT) || contact.dimension()->is_identity_link() ||
        splines.first.as_spline()->has_defining_node(geometry, true))
        return;
    const mirror_image image = mirrors.image_of(geometry, splines.axis);
    if (!image)
        return;
    // The links found here start at the mirrored geometry, so the partner end is taken:
    // `meet_at_images` expects the spline to be the owner of both ends.
    for (const auto [curve, link] : neighbours(*image.node, type)) {
        link_end &other = *link.partner_end();
        if (!curve.same_set(splines.second) || !meet_at_images(contact, other))
            continue;
        // The contact on the second spline is the one to go, unless it alone has parameter nodes;
        // then the contact on the first goes. When both or neither have them, the second spline's
        // goes.
        const bool only_other_is_held = other.dimension()->has_flag(D_PARAMETER_NODES) &&
                                        !contact.dimension()->has_flag(D_PARAMETER_NODES);
        retire_if_implied(only_other_is_held ? contact : other,
                          {splines, image, only_other_is_held ? other : contact});
    }
}

void prune_symmetries_of(const neighbours &touching, const mirror_map &mirrors, const symmetry &splines) {
    for (const auto [geometry, link] : touching) {
        const std::optional<double> t = held_parameter(splines.first, link);
        // A geometry that defines the spline is passed over: the spline depends on it, so its
        // symmetry cannot be taken to follow from that of the splines.
        if (!t || splines.first.as_spline()->has_defining_node(geometry, true))
            continue;
        // If a point is held at 0.3 on one spline and its image at 0.3 on the other, by the same
        // type of connection, the symmetry of the splines already makes them images.
        for (const symmetry &pair : mirrors.of(geometry))
            if (pair.axis.same_set(splines.axis) && is_held_at(pair.second, splines.second, link.type(), *t))
                pair.hub.retire_connections(PRUNED);
    }
}

} // namespace

bool have_like_control_points(g_node &first, g_node &second) {
    // A geometry that is no spline gives a null pointer here and so answers false, before the
    // shapes are compared.
    const auto follows = [](const spline_g_node *spline) {
        return spline && spline->follows_control_points();
    };
    return follows(first.as_spline()) && follows(second.as_spline()) &&
           first.shape->same_spline(*second.shape);
}

bool symmetric_spline_points(mirror_map &mirrors, const symmetry &splines) {
    if (!have_like_control_points(splines.first, splines.second))
        return false;
    const std::vector<g_node *> &points = splines.first.as_spline()->control_point_nodes();
    const std::vector<g_node *> &images = splines.second.as_spline()->control_point_nodes();
    bool changed = false;
    // Indexing both lists by `i` relies on the test above for equal lengths. A point the two
    // splines share has itself as image, so it is put on the axis instead: with four points each
    // and the first shared, one goes on the axis and three get a symmetry.
    for (std::size_t i = 0; i < points.size(); ++i)
        changed |= points[i]->same_set(*images[i])
                       ? mirrors.put_centre_on(*points[i], splines.axis)
                       : mirrors.add_symmetry(*points[i], *images[i], splines.axis);
    return changed;
}

void prune_mirrored_splines(mirror_map &mirrors) {
    if (current_solving_context().spline_count < 2)
        return;
    // From the first spline that is met to all its images, which may be images of images.
    visited_set<g_node> reached;
    mirrors.for_each([&](const symmetry &start) {
        spline_g_node *original = start.first.as_spline();
        // `reached` lasts over all starts, so a spline that was met as an image does not become an
        // original again.
        if (!original || !reached.insert(original))
            return false;
        // Begins at the entry just inserted and reads the size anew each time, as the list grows
        // inside. With three splines from earlier groups the original is at index 3, and its
        // images at 4 and 5 are searched in turn.
        for (int next = reached.size() - 1; next < reached.size(); ++next)
            for (const symmetry &pair : mirrors.of(*reached[next]))
                if (have_like_control_points(pair.first, pair.second) && reached.insert(&pair.second))
                    original->retire_duplicate_deriv2_parts(*pair.second.as_spline());
        return false;
    });
}

void prune_mirrored_spline_contacts(mirror_map &mirrors) {
    if (current_solving_context().spline_count < 2)
        return;
    mirrors.for_each([&](const symmetry &splines) {
        if (share_parameters(splines)) {
            // Symmetries go before contacts: they are retired on the strength of held contacts at
            // both splines, and the contact pruning below may retire one of those two.
            prune_symmetries_of(points_on(splines.first), mirrors, splines);
            prune_symmetries_of(tangent_lines(splines.first), mirrors, splines);
            for (link_end *contact : outside_links(splines.first))
                prune_image_of_contact(mirrors, splines, *contact);
        }
        return false;
    });
}

} // namespace sketch_solver
