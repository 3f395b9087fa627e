#pragma once

#include "engine/numeric/curves/curve_parameter.h"
#include "engine/numeric/curves/row_request.h"
#include "engine/numeric/equations/contact_point_equation.h"

#include <array>

namespace sketch_solver {

/// The point at which an ellipse or a curve touches another geometry. It is tied to the feet of the
/// tangency: those that the tangency's own equation moves, or fixed ones where the two already touch for
/// good.
///
/// With one row it takes the place of one coincidence. Between two curves it can take the place of both,
/// with two rows.
class curve_contact_point_equation final : public with_row_requests<contact_equation> {
public:
    curve_contact_point_equation(int row, const contact_triangle &contact, equation_list &list, int rows);

    equation_kind kind() const override {
        return row_count == 1 ? equation_kind::curve_contact_point : equation_kind::curve_pair_contact_point;
    }
    bool knows_control_points() const override { return true; }
    bool link_partners() override;
    bool is_satisfied(const dense_vector &residuals, double linear_tolerance,
                      double angular_tolerance) const override;
    void commit() override;

private:
    void write_row(int row, const row_request &request) const override;

    /// On the first and the second geometry; null where that is no curve.
    std::array<const curve_parameter *, 2> feet{};
    std::array<std::optional<curve_parameter>, 2> fixed_feet;
};

/// Whether the drawing shows the point near the place where the two geometries touch. A curve may well be
/// crossed elsewhere by what touches it, and a point there is no contact point.
bool check_contact_triangle(const numeric_cluster &cluster, const contact_triangle &triangle);

} // namespace sketch_solver
