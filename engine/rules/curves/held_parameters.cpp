// What is held at one place of a curve is together, and where two curves are held in contact, so are the
// points that each of them carries there.

#include "engine/graph/p_node.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/rules/connections/connection_pruning.h"
#include "engine/rules/connections/link_searches.h"
#include "engine/rules/curves/curve_rules.h"

#include <unordered_map>

namespace sketch_solver {
namespace {

bool are_at_one_place(const p_node &first, const p_node &second) {
    const solve_geometry &curve = *first.curve.shape;
    const double one = first.parameter(), other = second.parameter();
    // A fixed curve may also pass through one place twice.
    return std::abs(one - other) <= curve.parameter_tolerance() ||
           (first.curve.is_plainly_fixed() && curve.same_point_at(one, other));
}

/// A contact that cannot slide along the curve.
bool is_held_contact(const p_node &parameter) {
    const d_node &dimension = parameter.dimension;
    return parameter.is_fixed() && (dimension.type == GRX_COINCIDENT || dimension.type == GRX_TANGENT) &&
           parameter.fixed_link && parameter.fixed_link->is_fully_enabled() && dimension.is_fully_enabled();
}

/// The incidence also holds a place of the other curve, along which the contact can slide.
bool holds_more_than(const d_node &incidence, const p_node &contact) {
    const auto is_held = [&contact](const d_node &connection) {
        const p_node *parameter = find_p_node(contact.other_geometry(), connection);
        return parameter && parameter->is_fixed();
    };
    return is_held(incidence) && !is_held(contact.dimension);
}

/// All contacts that are held on one curve.
class held_contacts {
public:
    explicit held_contacts(const g_node &curve) : curve_(curve) {
        for (p_node *parameter : curve.p_nodes)
            if (is_held_contact(*parameter))
                by_other_geometry_[parameter->other_geometry().rigid_label].push_back(parameter);
    }

    void prune_implied_incidences() {
        for (p_node *parameter : curve_.p_nodes) {
            if (!is_held_contact(*parameter))
                continue;
            g_node &other = parameter->other_geometry();
            if (const p_node *twin = find_beside(*parameter, other)) {
                prune_with_duplicates(parameter->dimension, {&twin->dimension});
                continue;
            }
            for (const auto [far, incidence] : neighbours(other, GRX_COINCIDENT))
                if (const p_node *beside = find_beside(*parameter, far);
                    beside && !holds_more_than(*incidence.dimension(), *parameter) &&
                    !holds_more_than(*incidence.dimension(), *beside))
                    prune_with_duplicates(*incidence.dimension(),
                                          {&parameter->dimension, &beside->dimension});
        }
    }

private:
    /// A contact of `geometry`, or of what is identical to it, at the place of another one.
    const p_node *find_beside(const p_node &parameter, const g_node &geometry) const {
        const auto found = by_other_geometry_.find(geometry.rigid_label);
        if (found == by_other_geometry_.end())
            return nullptr;
        for (const p_node *each : found->second)
            if (each != &parameter && is_held_contact(*each) && are_at_one_place(*each, parameter) &&
                !(depends_on(curve_, parameter.other_geometry()) && depends_on(curve_, geometry)))
                return each;
        return nullptr;
    }

    const g_node &curve_;
    std::unordered_map<int, std::vector<const p_node *>> by_other_geometry_;
};

/// The points that the curve carries where `contact` is held. Where it is derived from a point, the incidence
/// of that point may have been retired for it.
std::vector<g_node *> points_at(const p_node &contact) {
    std::vector<g_node *> points;
    for (const p_node *each : contact.curve.p_nodes)
        if (g_node &other = each->other_geometry();
            each->is_fixed() && other.is_point() && each->dimension.type == GRX_COINCIDENT &&
            are_at_one_place(*each, contact) &&
            (each->dimension.is_fully_enabled() || depends_on(contact.curve, other)))
            points.push_back(&other);
    return points;
}

/// The points at which two curves are held in contact need nothing else to be one.
void prune_identities_at(const p_node &first, const p_node &second) {
    const std::vector<g_node *> others = points_at(second);
    for (g_node *point : points_at(first))
        for (const g_node *other : others) {
            ptr_stack<d_node> path;
            if (point != other && point->same_set(*other) &&
                find_cluster_path(*point, *other, ASPECT_IDENTITY, path) && !path.empty())
                prune_with_duplicates(*path.get(0), {&first.dimension});
        }
}

} // namespace

void prune_contacts_at_held_parameters(graph_contents &graph) {
    for_each_node(graph.unknown_list, [](const g_node &geometry) {
        if (!geometry.p_nodes.empty())
            held_contacts(geometry).prune_implied_incidences();
    });
}

void prune_identities_at_held_tangencies(graph_contents &graph) {
    for_each_node(graph.unknown_list, [](const g_node &geometry) {
        for (const p_node *parameter : geometry.p_nodes) {
            const d_node &tangency = parameter->dimension;
            const p_node *opposite = find_p_node(parameter->other_geometry(), tangency);
            // Seen from one of the two curves.
            if (tangency.type == GRX_TANGENT && tangency.end_node_1 == &geometry && opposite &&
                is_held_contact(*parameter) && is_held_contact(*opposite))
                prune_identities_at(*parameter, *opposite);
        }
    });
}

} // namespace sketch_solver
