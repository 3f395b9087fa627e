/*
 * Records a chain of connections while walking from geometry to geometry, then uses that chain to
 * justify retiring another connection. Steps that find a link pass it through `use`, so `reasons_`
 * grows in the order of the walk and a null step adds nothing. `prune` first asks whether all
 * those reasons are still enabled, then hands them to `prune_with_duplicates`, which spares them.
 * The free searches give up at crowded geometries, so finding nothing does not prove that nothing
 * is there.
 */
#include "engine/rules/connections/figure.h"

#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/connections/connection_pruning.h"

#include <algorithm>

namespace sketch_solver {

neighbours few_neighbours(g_node &geometry, dimension_type_code type, kind_test is_wanted) {
    return {geometry, type, is_wanted, CROWDED_LINK_COUNT};
}

// An empty `found` means that the curve has too many links to look through, and only then is the
// search made from the centre point. A null inside it is a finished search without a match, and is
// returned as it is.
link_end *find_link_to_centre(g_node &curve, g_node &round) {
    const auto found =
        find_group_link(curve, link_scope::enabled, CROWDED_LINK_COUNT, [&](const link_end &end) {
            return end.type() == GRX_COINCIDENT && end.far_node()->is_point() &&
                   end.far_node()->same_position_label(round);
        });
    if (found)
        return *found;
    g_node *centre = find_centre_point(round);
    return centre ? find_link_into_set(curve, *centre, GRX_COINCIDENT) : nullptr;
}

bool lie_apart(const g_node &first, const g_node &second) {
    return !first.same_position_label(second) && !same_position(*first.shape, *second.shape);
}

// Each entry is compared with those before it, which have passed the null test by then and can be
// dereferenced.
bool are_distinct(std::initializer_list<const g_node *> geometries) {
    for (auto one = geometries.begin(); one != geometries.end(); ++one)
        if (!*one ||
            std::any_of(geometries.begin(), one, [&](const g_node *other) { return other->same_set(**one); }))
            return false;
    return true;
}

figure::figure(std::initializer_list<const link_end *> reasons) {
    for (const link_end *reason : reasons)
        reasons_.push_back(reason->dimension());
}

link_end *figure::use(link_end *reason) {
    if (reason)
        reasons_.push_back(reason->dimension());
    return reason;
}

void figure::use(const figure &part) {
    for (d_node *reason : part.reasons_)
        reasons_.push_back(reason);
}

link_end *figure::link(g_node *first, g_node *second, dimension_type_code type) {
    return first && second ? use(find_link_into_set(*first, *second, type)) : nullptr;
}

link_end *figure::through_centre(g_node *curve, g_node *round) {
    return curve && round ? use(find_link_to_centre(*curve, *round)) : nullptr;
}

g_node *figure::line_through(g_node *first, g_node *second) {
    const auto common = are_distinct({first, second}) ? common_line_of(*first, *second) : std::nullopt;
    if (!common)
        return nullptr;
    use(common->first);
    use(common->second);
    return common->node;
}

// Walks the points of the less crowded curve and asks for each whether it lies on the other.
// `incidence` notes its link only on success, so rejected candidates leave no reasons behind.
g_node *figure::crossing(g_node *first, g_node *second, const g_node *known) {
    if (!are_distinct({first, second}) || are_both_too_crowded(*first, *second))
        return nullptr;
    if (is_more_crowded(*first, *second))
        std::swap(first, second);
    for (const auto [point, on_first] : points_on(*first)) {
        if ((!known || lie_apart(point, *known)) && !are_both_too_crowded(point, *second) &&
            incidence(&point, second)) {
            use(&on_first);
            return &point;
        }
    }
    return nullptr;
}

// A perpendicular direction carries the negated label: for a model with 7, parallels have 7 and
// perpendiculars -7. Zero means no known direction and must be refused, or unlabelled lines would
// match one another. `except` must not be null.
g_node *figure::line_with_label(g_node *point, int direction_label, const g_node *except) {
    if (!point || direction_label == 0)
        return nullptr;
    const auto found =
        find_group_link(*point, link_scope::enabled, CROWDED_LINK_COUNT, [&](const link_end &end) {
            const g_node &line = *end.far_node();
            return line.direction_label == direction_label && end.type() == GRX_COINCIDENT &&
                   line.is_line() && !line.same_set(*except);
        });
    return use(found.value_or(nullptr)) ? (*found)->far_node() : nullptr;
}

g_node *figure::parallel_through(g_node *point, const g_node *model) {
    return model ? line_with_label(point, model->direction_label, model) : nullptr;
}

g_node *figure::perpendicular_through(g_node *point, const g_node *model) {
    return model ? line_with_label(point, -model->direction_label, model) : nullptr;
}

bool figure::stands() const { return std::ranges::all_of(reasons_, &d_node::is_fully_enabled); }

// An earlier prune may have retired one of the reasons, and a connection must not go on the
// strength of one that no longer holds.
bool figure::prune(link_end *implied) const {
    return implied && stands() &&
           prune_with_duplicates(*implied->dimension(), std::span(reasons_.begin(), reasons_.end()));
}

} // namespace sketch_solver
