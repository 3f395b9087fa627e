// Rings of tangent circles and lines that are drawn twice, one at an offset from the other: the wall of a
// rounded outline, or balls between two races with their centres on a pitch circle.
//
// A *place* holds concentric points and circles, or parallel lines. A tangency or incidence between two
// places says that two lengths add up to the distance of the places: at each end a radius with a sign,
// nothing for a point, or the offset of a line. Two links between the same two places therefore say that the
// *gap* between their lengths at one place is minus the gap at the other. A pair of links that relates two
// gaps which are so related already says nothing new.

#include "engine/graph/duplicate_connections.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/connections/link_searches.h"
#include "engine/rules/tangency/tangency_rules.h"

#include <algorithm>
#include <map>
#include <tuple>

namespace sketch_solver {

namespace {

/// What one end adds to the distance of the places.
struct length_term {
    int geometry = 0; ///< a rigid label; 0 for a point
    int sign = 0;

    auto operator<=>(const length_term &) const = default;
};

struct place_link {
    std::pair<int, int> places;
    double drawn_length; ///< at the first place
    std::array<length_term, 2> terms;
    d_node *connection;
};

/// Directions and centres share one range of labels.
int place_of(const g_node &geometry) { return geometry.defining_label(); }

class place_links {
public:
    explicit place_links(const graph_contents &graph) {
        for (const dimension_type_code type : {GRX_TANGENT, GRX_COINCIDENT})
            for (d_node *connection : enabled_connections(graph, type))
                add(*connection);
        std::ranges::stable_sort(
            links, {}, [](const place_link &link) { return std::tie(link.places, link.drawn_length); });
    }

    /// Those between two places stand together, in the order of their points of contact.
    std::vector<place_link> links;

private:
    void add(d_node &connection) {
        const g_node *first = connection.first_end_node(), *second = connection.second_end_node();
        if (connection.is_identity_link() || place_of(*first) == 0 || place_of(*second) == 0 ||
            place_of(*first) == place_of(*second) || (first->is_line() && second->is_line()))
            return;
        if (first->is_line() || (!second->is_line() && place_of(*first) > place_of(*second)))
            std::swap(first, second);

        int first_sign = 1, second_sign = 1;
        const double radius = radius_or_zero(*first->shape);
        if (second->is_line()) {
            const vector2 along =
                directions_.try_emplace(place_of(*second), second->shape->direction()).first->second;
            const vector2 own = second->shape->direction();
            if (cross(own, first->shape->position() - second->shape->position()) * dot(own, along) < 0.0)
                first_sign = -1;
        } else if (connection.type == GRX_TANGENT && !touch_from_outside(*first->shape, *second->shape)) {
            (radius < radius_or_zero(*second->shape) ? first_sign : second_sign) = -1;
        }
        links.push_back({{place_of(*first), place_of(*second)},
                         first_sign * radius,
                         {term_of(*first, first_sign), term_of(*second, second_sign)},
                         &connection});
    }

    static length_term term_of(const g_node &geometry, int sign) {
        return geometry.is_point() ? length_term{} : length_term{geometry.rigid_label, sign};
    }

    std::map<int, vector2> directions_; ///< the sense in which the offsets of parallel lines are counted
};

/// The classes of gaps that are equal but for their signs.
class gap_classes {
public:
    struct signed_class {
        int index;
        int sign;
    };

    /// The class of `to` minus `from`, which differ.
    signed_class of(length_term from, length_term to) {
        from.sign = -from.sign;
        const auto [low, high] = std::minmax(from, to);
        const int sign = high.sign;
        const auto [entry, is_new] = indices_.try_emplace({low.geometry, high.geometry, low.sign * sign},
                                                          static_cast<int>(parents_.size()));
        if (is_new)
            parents_.push_back({entry->second, 1});
        const signed_class root = find(entry->second);
        return {root.index, root.sign * sign};
    }

    void make_opposite(signed_class first, signed_class second) {
        parent(first.index) = {second.index, -first.sign * second.sign};
    }

private:
    signed_class &parent(int index) { return parents_[static_cast<std::size_t>(index)]; }

    signed_class find(int index) {
        int sign = 1;
        while (parent(index).index != index) {
            signed_class &up = parent(index);
            up = {parent(up.index).index, up.sign * parent(up.index).sign};
            sign *= up.sign;
            index = up.index;
        }
        return {index, sign};
    }

    std::map<std::array<int, 3>, int> indices_;
    std::vector<signed_class> parents_;
};

} // namespace

void prune_parallel_tangent_rings(graph_contents &graph) {
    const std::vector<place_link> links = place_links(graph).links;
    gap_classes gaps;
    visited_set<d_node> reasons;
    for (std::size_t index = 1; index < links.size(); ++index) {
        const place_link &earlier = links[index - 1], &later = links[index];
        if (earlier.places != later.places || earlier.terms[0] == later.terms[0] ||
            earlier.terms[1] == later.terms[1] ||
            (earlier.connection->type != GRX_TANGENT && later.connection->type != GRX_TANGENT) ||
            !later.connection->is_fully_enabled() ||
            !(earlier.connection->is_fully_enabled() || reasons.contains(earlier.connection)))
            continue;
        reasons.insert(earlier.connection);
        reasons.insert(later.connection);
        const auto here = gaps.of(earlier.terms[0], later.terms[0]),
                   there = gaps.of(earlier.terms[1], later.terms[1]);
        // No earlier step has used the later link, so all that made the classes holds without it.
        if (here.index != there.index)
            gaps.make_opposite(here, there);
        else if (here.sign != there.sign && later.connection->retire(PRUNED))
            mark_all_duplicate_d_nodes(*later.connection, reasons.mark());
    }
}

} // namespace sketch_solver
