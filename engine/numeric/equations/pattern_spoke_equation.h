#pragma once

#include "engine/numeric/curves/row_request.h"
#include "engine/numeric/equations/symmetry_spoke_equation.h"

namespace sketch_solver {

/// All three spokes of a PATTERNED, with a row for each freedom that its hub still takes. The radii of the
/// instances have connections of their own.
class pattern_spoke_equation final : public with_row_requests<hub_equation> {
public:
    pattern_spoke_equation(int row, hub_node &relation, equation_list &list);

    equation_kind kind() const override { return equation_kind::pattern_spoke; }
    bool can_drop() const override { return true; }
    /// In the name of the first spoke.
    void drop(bool redundant) override;

private:
    enum class pattern_row {
        reach,   ///< as far along the row as the steps say, or equally far from the centre
        bearing, ///< joined along the row, or turned about the centre by the steps
        place_x, ///< in a ring: the two coordinates of an instance that has no bearing to speak of
        place_y,
        line_place, ///< a line passes where its partner is taken
        directions,
    };

    pattern_row case_of(int row) const;
    void write_row(int row, const row_request &request) const override;
    bool symmetry_row_is_angular(int row) const override;

    const bool is_at_centre; ///< an instance is drawn so near the centre of its ring
};

} // namespace sketch_solver
