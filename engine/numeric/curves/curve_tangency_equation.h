#pragma once

#include "engine/numeric/curves/curve_distance_equation.h"

namespace sketch_solver {

class link_end;

/// A tangency between curves of two sets. Where the sets also hold a point each on their curves, and these
/// points coincide at the contact, the distance row would only repeat that. Once the iteration has come near
/// such a place, the first two rows tie the feet to the points instead.
class curve_tangency_equation final : public curve_distance_equation {
public:
    static bool serves(const d_node &dimension);

    using curve_distance_equation::curve_distance_equation;

    equation_kind kind() const override { return equation_kind::curve_tangency; }
    void save_unknowns(saved_values &saved) override;
    bool snap_parameters() override;

private:
    void write_row(int row, const row_request &request) const override;
    bool snap_to(const link_end &at_first_point);

    /// The end, at the point of the first set, of the coincidence that lies at the contact; null until found.
    const link_end *contact_link = nullptr;
};

} // namespace sketch_solver
