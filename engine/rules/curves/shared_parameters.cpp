// Contacts that share a place of a curve meet there. An equation between their parameters says so too, but it
// has to be solved by iteration, and no other rule sees through it.

#include "engine/graph/p_node.h"
#include "engine/graph/variables/parameter_classes.h"
#include "engine/rules/curves/curve_rules.h"
#include "engine/rules/symmetry/mirror_map.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// Whether the other geometry of the parameter's dimension is at the curve itself, and is to stay there.
bool is_contact(const p_node &parameter) {
    const d_node &dimension = parameter.dimension;
    if (dimension.type != GRX_COINCIDENT && dimension.type != GRX_TANGENT)
        return false;
    return dimension.state == BETWEEN_FIXED ? dimension.check_satisfied() : dimension.is_fully_enabled();
}

bool is_point_contact(const p_node *parameter) {
    return parameter->other_geometry().is_point() && is_contact(*parameter);
}

bool is_line_contact(const p_node *parameter) {
    return parameter->other_geometry().is_line() && is_contact(*parameter);
}

/// Geometries that meet a curve at one place.
class shared_place {
public:
    shared_place(graph_contents &graph, const std::vector<p_node *> &parameters)
        : graph_(graph), parameters_(parameters) {}

    bool relate() const {
        return identify(is_line_contact) | identify(is_point_contact) | put_point_on_curves();
    }

    /// A point, or a tangent, that is one with the first needs no contact of its own.
    void settle_repeated_contacts() const {
        for (const auto is_wanted : {is_line_contact, is_point_contact}) {
            const auto first = std::ranges::find_if(parameters_, is_wanted);
            if (first == parameters_.end())
                continue;
            for (p_node *other : parameters_) {
                if (other == *first || other->dimension.type != (*first)->dimension.type ||
                    !other->other_geometry().same_set((*first)->other_geometry()))
                    continue;
                other->dimension.retire(PRUNED);
                other->follows = *first;
            }
        }
    }

    /// Of a point that is on a tangent, and the tangency of both to the curve, one thing is surplus.
    void settle_incidences() const {
        const auto point = std::ranges::find_if(parameters_, is_point_contact);
        if (point == parameters_.end())
            return;
        for (p_node *parameter : parameters_) {
            g_node &other = parameter->other_geometry();
            if (other.is_point() || !is_contact(*parameter))
                continue;
            link_end *incidence = find_link_into_set((*point)->other_geometry(), other, GRX_COINCIDENT);
            if (!incidence)
                continue;
            // A line can meet an ellipse that it touches nowhere else.
            if (other.is_line() && parameter->curve.kind() == GRX_ELLIPSE)
                parameter->follows = *point;
            else
                incidence->dimension()->retire(PRUNED);
        }
    }

private:
    template <class Predicate>
    bool identify(Predicate is_wanted) const {
        const auto first = std::ranges::find_if(parameters_, is_wanted);
        bool changed = false;
        for (auto next = first; next != parameters_.end(); ++next)
            if (next != first && is_wanted(*next))
                changed |= add_implied_relation(graph_, (*first)->other_geometry(), GRX_IDENTICAL,
                                                (*next)->other_geometry());
        return changed;
    }

    bool put_point_on_curves() const {
        const auto point = std::ranges::find_if(parameters_, is_point_contact);
        bool changed = false;
        if (point != parameters_.end())
            for (const p_node *parameter : parameters_)
                if (g_node &other = parameter->other_geometry();
                    (other.is_line() || other.is_circle_kind() || other.kind() == GRX_ELLIPSE) &&
                    is_contact(*parameter))
                    changed |=
                        add_implied_relation(graph_, (*point)->other_geometry(), GRX_COINCIDENT, other);
        return changed;
    }

    graph_contents &graph_;
    const std::vector<p_node *> &parameters_;
};

} // namespace

bool rule_equal_parameters(graph_contents &graph) {
    bool changed = false;
    for (const std::vector<p_node *> &parameters : classes_of_equal_parameters(graph).members())
        changed |= shared_place(graph, parameters).relate();
    return changed;
}

void settle_equal_parameters(graph_contents &graph) {
    for (const std::vector<p_node *> &parameters : classes_of_equal_parameters(graph).members()) {
        const shared_place place(graph, parameters);
        place.settle_repeated_contacts();
        place.settle_incidences();
    }
}

} // namespace sketch_solver
