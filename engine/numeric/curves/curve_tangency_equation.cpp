/*
 * Handles a tangency between two curves that belong to sets, at first with the rows of the general
 * curve distance. Once a pair of linked points, one from each set, is found on the curves near the
 * feet, the feet move there and the first two rows tie each foot to its own point. The third row
 * remains that of the base class. The link that was found is what switches between the two forms.
 */
#include "engine/numeric/curves/curve_tangency_equation.h"

#include "engine/graph/d_node.h"
#include "engine/numeric/curves/differentiated_row.h"
#include "engine/numeric/iteration/saved_values.h"
#include "engine/placement/geometry/closest_points.h"

namespace sketch_solver {
namespace {

/// The parameter of `point` on the curve, if it lies on the curve and near the foot.
std::optional<double> snap_curve_parameter(const curve_parameter &foot, const solve_geometry &point) {
    constexpr double share_of_model_size = 0.005;
    const solve_geometry &curve = foot.geometry();
    // Keeps a foot from jumping to a distant part of the curve: in a model of size 1000, the point
    // must be within 5 of it.
    if ((point.position() - curve.evaluate(foot.value).point).length() > share_of_model_size * model_size())
        return std::nullopt;
    curve_handle on_curve(curve);
    curve_handle at_point(point);
    // The search starts from the present foot, and its result comes back in the same handles.
    on_curve.set_parameter(foot.value);
    if (!nearest_points(curve, on_curve, point, at_point, on_curve, at_point) ||
        (on_curve.point() - point.position()).length() > linear_resolution())
        return std::nullopt;
    return on_curve.parameter();
}

} // namespace

// Both ends need a containing set, because `snap_parameters` looks for the contact among the
// members of the two sets.
bool curve_tangency_equation::serves(const d_node &dimension) {
    const auto is_curve_of_set = [](const g_node *end) {
        return end->is_ellipse_like() && end->containing_set();
    };
    return dimension.type == GRX_TANGENT && is_curve_of_set(dimension.first_end_node()) &&
           is_curve_of_set(dimension.second_end_node());
}

void curve_tangency_equation::save_unknowns(saved_values &saved) {
    curve_distance_equation::save_unknowns(saved);
    // Kept along with the parameters, since the link decides what the rows measure.
    saved.keep(contact_link);
}

bool curve_tangency_equation::snap_parameters() {
    // A link once found is kept, and with a single row there are no foot rows to replace.
    if (contact_link || row_count == 1)
        return false;
    const g_node *first_set = feet[0]->curve->containing_set();
    const g_node *second_set = feet[1]->curve->containing_set();
    for (const g_node *member : first_set->references.dependants.entries()) {
        // Dependants of the set can include nodes that aren't its members.
        if (!member->is_point() || member->containing_set() != first_set)
            continue;
        for (const link_end *end : member->links.all())
            if (end->dimension()->is_identity_link() && end->connection()->cluster_record() &&
                end->far_node()->containing_set() == second_set && snap_to(*end))
                return true;
    }
    return false;
}

// Both points must fit before anything is changed, so a failed try leaves the feet and the link as
// they were.
bool curve_tangency_equation::snap_to(const link_end &at_first_point) {
    const std::array snapped{snap_curve_parameter(*feet[0], *at_first_point.owner_node()->shape),
                             snap_curve_parameter(*feet[1], *at_first_point.far_node()->shape)};
    if (!snapped[0] || !snapped[1])
        return false;
    for (const int end : {0, 1})
        if (!feet[end]->fixed)
            feet[end]->value = *snapped[end];
    // Only the address is stored, so the link end must outlive its use here.
    contact_link = &at_first_point;
    return true;
}

void curve_tangency_equation::write_row(int row, const row_request &request) const {
    if (!contact_link || row == 2) {
        curve_distance_equation::write_row(row, request);
        return;
    }
    const row_end point{row == 0 ? contact_link->owner_node() : contact_link->far_node()};
    // Zero when the point lies on the normal at the foot. With the foot at the origin and tangent
    // (1, 0), a point at (0.2, 0) gives 0.2 and one at (0, 0.2) gives 0.
    differentiate_row(request, {end_of_row(row), point}, [](const auto &curve, const auto &snapped) {
        const auto foot = curve.place();
        return dot(snapped.position() - foot.point, foot.tangent);
    });
}

} // namespace sketch_solver
