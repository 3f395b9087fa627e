// Tangencies that equal radii imply.

#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/tangency/tangency_rules.h"

#include <algorithm>
#include <array>
#include <map>

namespace sketch_solver {

namespace {

/// Radii, each added or subtracted, as their radius labels with a sign. Equal sums have equal arrays.
class sum_of_radii {
public:
    /// A term of 0 is none.
    sum_of_radii(int a, int b, int c = 0, int d = 0) : terms_{a, b, c, d} {
        for (int &term : terms_)
            if (const auto negated = std::ranges::find(terms_, -term); term != 0 && negated != terms_.end())
                term = *negated = 0;
        std::ranges::sort(terms_);
    }

    auto operator<=>(const sum_of_radii &) const = default;

private:
    std::array<int, 4> terms_;
};

/// Circles that run between *rails*: parallel lines, or concentric circles. A circle that touches a rail, or
/// is centred on it, says how far its centre is from the rail. So two such contacts about one centre *bridge*
/// two rails, and say how far these are apart, as a sum of radii. A second bridge that says the same is one
/// contact too many; one that says otherwise is an equation between radii, and those may repeat each other in
/// turn.
class rail_bridges {
public:
    rail_bridges(const graph_contents &graph, const concentric_classes &centres) {
        for (g_node *circle : distinct_geometries(graph, &g_node::is_circle_kind))
            if (const auto concentric = centres.circles_about(*circle);
                !concentric.empty() && concentric[0] == circle)
                collect_bridges(concentric, centres.centre_of(*circle));
        // What fixed geometry satisfies cannot be retired, so it has to be the first to say a thing.
        std::ranges::stable_sort(bridges_, {},
                                 [](const bridge &b) { return std::pair(b.rails(), -b.given_count()); });
    }

    void prune() {
        for (auto first = bridges_.begin(), last = first; first != bridges_.end(); first = last) {
            last = std::find_if(first, bridges_.end(),
                                [&](const bridge &b) { return b.rails() != first->rails(); });
            if (last - first > 1)
                prune_between_two_rails({first, last});
        }
    }

private:
    struct contact {
        int rail_class;
        /// The rigid label; negated for a circle that lies inside the one that touches it.
        int rail;
        /// The radius by which the centre lies beyond the rail.
        int term;
        link_end *link;
    };

    struct bridge {
        contact near, far;

        std::pair<int, int> rails() const { return {near.rail, far.rail}; }
        int given_count() const {
            return near.link->dimension()->is_out_of_play() + far.link->dimension()->is_out_of_play();
        }
        bool stands() const { return near.link->is_enabled() && far.link->is_enabled(); }
    };

    /// `link` is at a circle that touches the rail, or at a centre that lies on it.
    std::optional<contact> contact_of(link_end &link) {
        const g_node &near = *link.owner_node(), &rail = *link.far_node();
        const int radius = near.is_point() ? 0 : near.radius_label;
        if (near.is_circle_kind() && radius == 0)
            return std::nullopt;
        if (rail.is_line() && rail.direction_label != 0) {
            const vector2 beyond =
                normals_.try_emplace(rail.direction_label, rail.shape->line_direction().perpendicular())
                    .first->second;
            const bool lies_beyond = radius == 0 || dot(contact_direction(link), beyond) < 0.0;
            return contact{rail.direction_label, rail.rigid_label, lies_beyond ? radius : -radius, &link};
        }
        if (!rail.is_circle_kind() || rail.centre_label == 0 || rail.same_position_label(near))
            return std::nullopt;
        const touching_way way = radius == 0 ? TOUCHES_OUTSIDE : way_of_touching(near, rail);
        return contact{rail.centre_label, way == ENCLOSES ? -rail.rigid_label : rail.rigid_label,
                       way == TOUCHES_INSIDE ? -radius : radius, &link};
    }

    void collect_bridges(std::span<g_node *const> concentric, g_node *centre) {
        small_array<contact, 8> contacts;
        const auto collect = [&](g_node &geometry, dimension_type_code type) {
            for (const auto [rail, link] : neighbours(geometry, type))
                if (const std::optional<contact> found = contact_of(link))
                    contacts.push_back(*found);
        };
        for (g_node *circle : concentric)
            collect(*circle, GRX_TANGENT);
        if (centre && !contacts.empty())
            collect(*centre, GRX_COINCIDENT);
        std::ranges::stable_sort(contacts, {},
                                 [](const contact &c) { return std::pair(c.rail_class, c.rail); });

        constexpr int most_partners = 6;
        for (int i = 0; i < contacts.size(); ++i)
            for (int j = i + 1; j < contacts.size() && j <= i + most_partners; ++j)
                if (contacts[i].rail_class == contacts[j].rail_class && contacts[i].rail != contacts[j].rail)
                    bridges_.push_back({contacts[i], contacts[j]});
    }

    /// Retires a tangency of `implied`; a centre stays on its rail.
    static bool prune_bridge(const bridge &implied, std::initializer_list<const bridge *> reasons) {
        small_array<const link_end *, 8> links{nullptr};
        for (const bridge *reason : reasons) {
            links.push_back(reason->near.link);
            links.push_back(reason->far.link);
        }
        for (const auto &[going, staying] :
             {std::pair(implied.far, implied.near), {implied.near, implied.far}}) {
            links[0] = staying.link;
            if (going.term != 0 && prune_given(going.link, std::span(links.begin(), links.end())))
                return true;
        }
        return false;
    }

    void prune_between_two_rails(std::span<const bridge> bridges) {
        std::map<sum_of_radii, const bridge *> by_gap;
        const bridge *first = nullptr;
        for (const bridge &next : bridges) {
            if (!next.stands())
                continue;
            const auto [alike, is_new] = by_gap.try_emplace({next.near.term, -next.far.term}, &next);
            if (!is_new)
                prune_bridge(next, {alike->second});
            else if (first)
                prune_repeated_quadruple(*first, next);
            else
                first = &next;
        }
    }

    void prune_repeated_quadruple(const bridge &one, const bridge &other) {
        const sum_of_radii zero(one.near.term, -one.far.term, -other.near.term, other.far.term);
        const sum_of_radii negated(-one.near.term, one.far.term, other.near.term, -other.far.term);
        const auto [known, is_new] = equations_.try_emplace(std::min(zero, negated), &one, &other);
        if (!is_new)
            prune_bridge(other, {&one, known->second.first, known->second.second});
    }

    /// One for each direction label: which side of a line is beyond it.
    std::unordered_map<int, vector2> normals_;
    std::vector<bridge> bridges_;
    std::map<sum_of_radii, std::pair<const bridge *, const bridge *>> equations_;
};

bool runs_between(const common_neighbour &tangent) {
    return dot(contact_direction(*tangent.first), contact_direction(*tangent.second)) < 0.0;
}

/// Two equal circles that touch each other, and the lines that touch both.
struct touching_twins {
    g_node &first, &second;
    link_end &touch;
    common_neighbour_list tangents;
};

/// A third circle that touches both alike is centred on the tangent between them.
void prune_tangency_at_centred_circle(const touching_twins &twins, const concentric_classes &centres) {
    constexpr double least_cosine = 0.99;
    const vector2 onwards = unit_vector(place_of(twins.second) - place_of(twins.first));
    for (const common_neighbour &tangent : twins.tangents) {
        if (!runs_between(tangent) || dot(contact_direction(*tangent.first), onwards) < least_cosine)
            continue;
        for (const auto [third, to_first, to_second] : common_neighbours(
                 {twins.first, GRX_TANGENT}, {twins.second, GRX_TANGENT}, &g_node::is_circle_kind))
            if (g_node *centre = centres.centre_of(*third);
                centre && way_of_touching(*third, twins.first) == way_of_touching(*third, twins.second))
                prune_given(tangent.second, {tangent.first, &twins.touch, to_first, to_second,
                                             incidence_of(*centre, *tangent.node)});
    }
}

/// In neighbouring quadrants of two perpendicular lines they lie one diameter apart.
void prune_corner_circles_tangency(const touching_twins &twins) {
    for (const common_neighbour &between : twins.tangents)
        for (const common_neighbour &beside : twins.tangents)
            if (between.node->opposite_direction_label(*beside.node) && runs_between(between) &&
                !runs_between(beside))
                prune_given(&twins.touch, {between.first, between.second, beside.first, beside.second});
}

/// Of two equal circles, each passes through the centre of the other when one does.
void prune_centre_on_equal_circle(g_node &circle, g_node &centre, const concentric_classes &centres) {
    for (const auto [other, link] : circles_through(centre))
        if (g_node *other_centre = centres.centre_of(other); other_centre && other.same_radius_label(circle))
            prune_given(incidence_of(*other_centre, circle), {&link});
}

/// `middle` is centred halfway between two equal circles. The half turn about it takes a common tangent with
/// one of them to a common tangent with the other.
void prune_half_turned_tangent(g_node &circle, g_node &image, g_node &middle,
                               std::array<const link_end *, 4> halfway) {
    const auto are_opposed = [](const link_end *one, const link_end *other) {
        return dot(contact_direction(*one), contact_direction(*other)) < 0.0;
    };
    for (const common_neighbour &one :
         common_neighbours({circle, GRX_TANGENT}, {middle, GRX_TANGENT}, &g_node::is_line))
        for (const common_neighbour &other :
             common_neighbours({image, GRX_TANGENT}, {middle, GRX_TANGENT}, &g_node::is_line))
            if (one.node->same_direction_label(*other.node) && are_opposed(one.first, other.first) &&
                are_opposed(one.second, other.second))
                prune_given(other.second, {one.first, one.second, other.first, halfway[0], halfway[1],
                                           halfway[2], halfway[3]});
}

void prune_mirrored_tangent(g_node &circle, g_node &centre, const concentric_classes &centres) {
    for (const auto [hub, spoke] : neighbours(centre, GRX_SYMMETRIC_SPOKE)) {
        g_node &axis = *spoke.dimension()->third_geometry(), &mirrored = *spoke.other_node();
        for (const auto [across, on_across] : lines_through(centre)) {
            const auto foot =
                across.opposite_direction_label(axis) ? common_point_of(across, axis) : std::nullopt;
            if (!foot || centres.circles_about(*foot->node).size() > CROWDED_LINK_COUNT)
                continue;
            for (g_node *image : centres.circles_about(mirrored))
                if (image->same_radius_label(circle) && !image->same_set(circle))
                    for (g_node *middle : centres.circles_about(*foot->node))
                        prune_half_turned_tangent(circle, *image, *middle,
                                                  {&spoke, &on_across, foot->first, foot->second});
        }
    }
}

} // namespace

void prune_tangent_circles(graph_contents &graph) {
    const concentric_classes centres(graph);
    rail_bridges(graph, centres).prune();

    for (g_node *circle : distinct_geometries(graph, &g_node::is_circle_kind)) {
        for (const auto [other, touch] : tangent_circles(*circle)) {
            if (!other.same_radius_label(*circle) || way_of_touching(*circle, other) != TOUCHES_OUTSIDE)
                continue;
            const touching_twins twins{
                *circle, other, touch,
                common_neighbours({*circle, GRX_TANGENT}, {other, GRX_TANGENT}, &g_node::is_line)};
            prune_tangency_at_centred_circle(twins, centres);
            prune_corner_circles_tangency(twins);
        }
        if (g_node *centre = centres.centre_of(*circle); centre && !is_crowded(*centre)) {
            prune_centre_on_equal_circle(*circle, *centre, centres);
            prune_mirrored_tangent(*circle, *centre, centres);
        }
    }
}

} // namespace sketch_solver
