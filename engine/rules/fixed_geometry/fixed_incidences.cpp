#include "engine/rules/fixed_geometry/fixed_geometry_rules.h"

#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/rules/fixed_geometry/disc_tree.h"

#include <algorithm>
#include <functional>
#include <span>

namespace sketch_solver {
namespace {

/// One fixed geometry that speaks for all that are identical to it.
struct contact_partner {
    g_node *geometry;
    bool is_constrained; ///< one of them has a dimension that is still to be solved
};

/// Two partners that may touch, by their places in the group.
using contact = std::pair<std::size_t, std::size_t>;

std::vector<contact_partner> partners_of(const std::vector<g_node *> &group) {
    const visit_mark represented;
    ptr_stack<g_node> marked;
    std::vector<contact_partner> partners;
    for (g_node *geometry : group) {
        // not handled yet: ellipses, parametric curves and splines
        const bool is_elementary = geometry->is_point() || geometry->is_line() || geometry->is_circle_kind();
        if (!is_elementary || represented.is_on(*geometry))
            continue;
        const int known = marked.size();
        mark_identity_group_once(*geometry, represented, &marked);
        partners.push_back({geometry, !std::all_of(marked.begin() + known, marked.end(),
                                                   std::mem_fn(&g_node::all_links_take_no_freedoms))});
    }
    for (g_node *geometry : marked)
        represented.clear(*geometry);
    return partners;
}

/// Pairs each point or circle that `is_wanted` with the lines and circles that pass close enough to touch it.
std::vector<contact> find_contacts(std::span<const contact_partner> partners,
                                   bool (g_node::*is_wanted)() const) {
    std::vector<std::size_t> places;
    std::vector<disc> discs;
    for (std::size_t place = 0; place < partners.size(); ++place) {
        if (const g_node &geometry = *partners[place].geometry; (geometry.*is_wanted)()) {
            places.push_back(place);
            discs.push_back({geometry.shape->position(), radius_or_zero(*geometry.shape)});
        }
    }
    const disc_tree tree(discs);

    const double tolerance = 2.0 * linear_resolution();
    std::vector<contact> contacts;
    std::vector<int> touching;
    for (std::size_t curve = 0; curve < partners.size(); ++curve) {
        const solve_geometry &shape = *partners[curve].geometry->shape;
        if (shape.kind == GRX_POINT)
            continue;
        if (shape.kind == GRX_LINE)
            tree.find_touching(shape.line_point(), shape.line_direction(), tolerance, touching);
        else
            tree.find_touching({shape.circle_centre(), shape.circle_radius()}, tolerance, touching);
        for (const int index : touching)
            if (const std::size_t place = places[static_cast<std::size_t>(index)]; place != curve)
                contacts.emplace_back(place, curve);
    }
    return contacts;
}

/// Relates the pairs that pass `holds`. Once a geometry has one relation, all its others are of interest too.
template <class Test>
void relate_contacts(std::span<const contact_partner> partners, std::vector<contact> contacts, Test holds,
                     dimension_type_code type, node_list &relations) {
    std::ranges::sort(contacts);
    contacts.erase(std::unique(contacts.begin(), contacts.end()), contacts.end());
    const contact_partner *related = nullptr;
    for (const auto &[first_place, second_place] : contacts) {
        const contact_partner &first = partners[first_place], &second = partners[second_place];
        if ((first.is_constrained || second.is_constrained || related == &first) &&
            holds(*first.geometry, *second.geometry)) {
            add_flagged_internal_d(*first.geometry, *second.geometry, type, relations);
            related = &first;
        }
    }
}

void relate_points_on_curves(const std::vector<contact_partner> &partners, node_list &relations) {
    const auto lies_on = [](g_node &point, g_node &curve) {
        return are_incident(*point.shape, *curve.shape) &&
               coincident_fixed_lines_agree(point, curve, *curve.shape);
    };
    relate_contacts(partners, find_contacts(partners, &g_node::is_point), lies_on, GRX_COINCIDENT, relations);
}

void relate_tangencies_in_group(const std::vector<contact_partner> &partners, node_list &relations) {
    std::vector<contact> contacts = find_contacts(partners, &g_node::is_circle_kind);
    for (auto &[earlier, later] : contacts)
        if (later < earlier)
            std::swap(earlier, later);
    const auto touch = [](g_node &first, g_node &second) {
        return geometries_meet(*first.shape, *second.shape);
    };
    relate_contacts(partners, std::move(contacts), touch, GRX_TANGENT, relations);
}

} // namespace

void relate_fixed_incidences(const node_list &geometries, node_list &relations) {
    for (const std::vector<g_node *> &group : fixed_groups(geometries)) {
        if (group.size() < 2)
            continue;
        const std::vector<contact_partner> partners = partners_of(group);
        if (std::ranges::none_of(partners, &contact_partner::is_constrained))
            continue;
        relate_points_on_curves(partners, relations);
        relate_tangencies_in_group(partners, relations);
    }
}

} // namespace sketch_solver
