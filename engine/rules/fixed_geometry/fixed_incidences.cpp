/*
 * Records which points lie on curves and which curves touch, among geometry that keeps its
 * relative place. `relate_fixed_incidences` splits the geometry into rigid groups, and each group
 * is reduced to one partner per set of identical geometries. `find_contacts` then proposes pairs
 * from a disc tree with a generous tolerance, and `relate_contacts` applies the exact test and
 * adds a relation for what passes. Points on free-form curves take a separate path, which starts
 * from the tangents of the curve instead of the tree.
 */
#include "engine/rules/fixed_geometry/fixed_geometry_rules.h"

#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/placement/geometry/geometry_intersections.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/geometry/point_pairs.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/fixed_geometry/disc_tree.h"
#include "engine/rules/fixed_geometry/rigid_groups.h"

#include <algorithm>
#include <functional>
#include <span>

namespace sketch_solver {
namespace {

/// One fixed geometry that speaks for all that are identical to it.
struct contact_partner {
    // The first of the identical ones in the order of the group; the relations are attached to
    // this one.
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
        if ((!geometry->is_basic_kind() && !geometry->is_circle_kind()) || represented.is_on(*geometry))
            continue;
        // What is marked from here on belongs to this geometry alone, so the test below does not
        // look at the links of earlier partners.
        const int known = marked.size();
        mark_identity_group(*geometry, represented, marked);
        partners.push_back({geometry, !std::all_of(marked.begin() + known, marked.end(),
                                                   std::mem_fn(&g_node::all_links_take_no_freedoms))});
    }
    // The marks sit on the geometries themselves, so they are taken off again before `represented`
    // goes out of use.
    for (g_node *geometry : marked)
        represented.clear(*geometry);
    return partners;
}

/// An ellipse lies in a band about a circle.
struct band {
    disc middle;
    double half_width = 0.0;
};

band band_of(const solve_geometry &shape) {
    if (shape.kind != GRX_ELLIPSE)
        return {{shape.position(), radius_or_zero(shape)}};
    // Radii 5 and 3 give a circle of radius 4 and a half width of 1, since the whole ellipse runs
    // between 3 and 5 from its centre.
    const double major = shape.ellipse_major_radius(), minor = shape.ellipse_minor_radius();
    return {{shape.position(), 0.5 * (major + minor)}, 0.5 * std::abs(major - minor)};
}

/// Pairs each geometry that `is_wanted`, which is no line, with the curves that pass close enough to touch
/// it.
std::vector<contact> find_contacts(std::span<const contact_partner> partners, kind_test is_wanted) {
    // The tree numbers only the wanted geometries, so this leads from an index in the tree back to
    // a place in `partners`.
    std::vector<std::size_t> places;
    std::vector<disc> discs;
    double widest = 0.0;
    for (std::size_t place = 0; place < partners.size(); ++place) {
        if (const g_node &geometry = *partners[place].geometry; (geometry.*is_wanted)()) {
            const band around = band_of(*geometry.shape);
            places.push_back(place);
            discs.push_back(around.middle);
            widest = std::max(widest, around.half_width);
        }
    }
    if (discs.empty())
        return {};
    const disc_tree tree(discs);

    // One tolerance serves the whole tree, so it has to allow for the widest band in it. Narrower
    // shapes get surplus candidates, which the exact tests must refuse later.
    const double tolerance = 2.0 * linear_resolution() + widest;
    std::vector<contact> contacts;
    std::vector<int> touching;
    for (std::size_t curve = 0; curve < partners.size(); ++curve) {
        const solve_geometry &shape = *partners[curve].geometry->shape;
        if (shape.kind == GRX_POINT)
            continue;
        if (shape.kind == GRX_LINE)
            tree.find_touching(shape.line_point(), shape.line_direction(), tolerance, touching);
        else
            tree.find_touching(band_of(shape).middle, tolerance + band_of(shape).half_width, touching);
        // A circle in the tree finds itself, as its distance of zero equals the difference of its
        // radii. Two different circles find each other twice, once from either side.
        for (const int index : touching)
            if (const std::size_t place = places[static_cast<std::size_t>(index)]; place != curve)
                contacts.emplace_back(place, curve);
    }
    return contacts;
}

/// On a curve it needs help, to say where it is meant. False when the two meet nowhere.
bool add_flagged_contact(g_node &first, g_node &second, dimension_type_code type, node_list &relations) {
    // Without an ellipse-like geometry the record stays null, and nothing is measured here: the
    // relation is made in any case.
    std::unique_ptr<dimension_item> record;
    if (first.is_ellipse_like() || second.is_ellipse_like()) {
        point_pair touch{curve_handle(*first.shape), curve_handle(*second.shape)};
        if (!closest_extremal_pair(*first.shape, *second.shape, curve_relation::nearest, touch.on_first,
                                   touch.on_second) ||
            !(touch.gap() < linear_resolution()))
            return false;
        record = std::make_unique<dimension_item>(type);
        record->set_first_help(std::make_unique<curve_handle>(touch.on_first), *first.shape);
        record->set_second_help(std::make_unique<curve_handle>(touch.on_second), *second.shape);
    }
    d_node &relation = *new d_node(std::move(record), first, second, &relations, type);
    relation.begin_evaluation();
    relation.flags |= D_OUT_OF_PLAY;
    return true;
}

/// Relates the pairs that pass `holds`. Once a geometry has one relation, all its others are of interest too.
template <class Test>
void relate_contacts(std::span<const contact_partner> partners, std::vector<contact> contacts, Test holds,
                     dimension_type_code type, node_list &relations) {
    // Sorting brings equal pairs together for `unique`, and also all pairs of one first geometry,
    // on which the use of `related` below rests.
    std::ranges::sort(contacts);
    contacts.erase(std::unique(contacts.begin(), contacts.end()), contacts.end());
    const contact_partner *related = nullptr;
    for (const auto &[first_place, second_place] : contacts) {
        const contact_partner &first = partners[first_place], &second = partners[second_place];
        // The cheap test comes first and the call that adds a relation last. Once the pair (2, 5)
        // is related, (2, 7) is tried too, even if neither 2 nor 7 is constrained.
        if ((first.is_constrained || second.is_constrained || related == &first) &&
            holds(*first.geometry, *second.geometry) &&
            add_flagged_contact(*first.geometry, *second.geometry, type, relations))
            related = &first;
    }
}

void relate_points_on_curves(const std::vector<contact_partner> &partners, node_list &relations) {
    const auto lies_on = [](g_node &point, g_node &curve) {
        return are_incident(*point.shape, *curve.shape) &&
               coincident_fixed_lines_agree(point, curve, *curve.shape);
    };
    // The pairs keep the point in first place, as `lies_on` expects; they must not be swapped as
    // those for tangency are.
    relate_contacts(partners, find_contacts(partners, &g_node::is_point), lies_on, GRX_COINCIDENT, relations);
}

/// Within the resolution of each other a circle and a line or circle can still cross, in places that are far
/// apart. What lies on both is in one of those, and not where they would touch.
bool cross_apart(const solve_geometry &first, const solve_geometry &second) {
    // The circle is the first argument of the intersection with a line, hence the exchange when
    // `first` is the line.
    const crossing_points places =
        first.kind == GRX_LINE    ? circle_line_intersections(second, first, zero_tolerance())
        : second.kind == GRX_LINE ? circle_line_intersections(first, second, zero_tolerance())
                                  : circle_circle_intersections(first, second, zero_tolerance());
    // A line that enters a circle of radius 1 by only 0.000001 crosses it in two points about
    // 0.0028 apart, so a small depth does not make a tangency. Two crossings within the resolution
    // still count as one touch.
    return places.count == 2 && (places.points[0] - places.points[1]).length() > linear_resolution();
}

void relate_tangencies_in_group(const std::vector<contact_partner> &partners, node_list &relations) {
    std::vector<contact> contacts = find_contacts(partners, &g_node::is_circle_kind);
    std::ranges::copy(find_contacts(partners, &g_node::is_ellipse_like), std::back_inserter(contacts));
    // A pair may come from both searches or from both of its sides. With the earlier place first,
    // (7, 2) and (2, 7) become equal, and `relate_contacts` drops one.
    for (auto &[earlier, later] : contacts)
        if (later < earlier)
            std::swap(earlier, later);
    // Pairs with an ellipse pass untested, because `add_flagged_contact` measures their gap itself
    // and refuses those that do not meet.
    const auto touch = [](g_node &first, g_node &second) {
        return first.is_ellipse_like() || second.is_ellipse_like() ||
               (geometries_meet(*first.shape, *second.shape) && !cross_apart(*first.shape, *second.shape));
    };
    relate_contacts(partners, std::move(contacts), touch, GRX_TANGENT, relations);
}

/// Searching a free-form curve is dear, so only the points are tried through which a free tangent of it
/// passes.
void relate_points_on_free_form_curves(const geometry_group &group, node_list &relations) {
    if (std::ranges::none_of(group, &g_node::is_parametric_or_spline))
        return;
    // A fixed point found through a tangent may belong to another group, which can move against
    // this curve, so membership is checked before relating them.
    visited_set<g_node> in_group;
    for (g_node *geometry : group)
        in_group.insert(geometry);
    for (g_node *curve : group) {
        if (!curve->is_parametric_or_spline())
            continue;
        for (const auto [tangent, touch] : neighbours(*curve, GRX_TANGENT)) {
            if (tangent.is_plainly_fixed())
                continue;
            for (const auto [point, on_tangent] : few_points_on(tangent))
                if (g_node *fixed = point.fixed_member_of_group();
                    fixed && in_group.contains(fixed) && !find_link_into_set(*fixed, *curve, GRX_COINCIDENT))
                    add_flagged_contact(*fixed, *curve, GRX_COINCIDENT, relations);
        }
    }
}

void relate_contacts_in_group(const geometry_group &group, node_list &relations) {
    if (group.size() < 2)
        return;
    const std::vector<contact_partner> partners = partners_of(group);
    // The first relation of a geometry needs a constrained partner, so without any such partner
    // the searches could yield nothing.
    if (std::ranges::none_of(partners, &contact_partner::is_constrained))
        return;
    relate_points_on_curves(partners, relations);
    relate_tangencies_in_group(partners, relations);
}

} // namespace

void relate_fixed_incidences(const node_list &geometries, node_list &relations) {
    rigid_groups groups(geometries);
    // `rigid_groups` also counts the staying members of sets among `staying`. They are taken out
    // here, so that they are related within their own set only and not a second time.
    std::erase_if(groups.staying,
                  [](const g_node *geometry) { return geometry->containing_set() != nullptr; });
    for (const geometry_group *group : {&groups.staying, &groups.moved_as_one}) {
        relate_contacts_in_group(*group, relations);
        relate_points_on_free_form_curves(*group, relations);
    }
    for (const geometry_group &members : groups.sets)
        relate_contacts_in_group(members, relations);
}

} // namespace sketch_solver
