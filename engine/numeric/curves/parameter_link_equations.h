#pragma once

#include "engine/numeric/curves/row_request.h"
#include "engine/numeric/equations/dimension_equation.h"

namespace sketch_solver {

struct curve_parameter;

/// The link of a fixed parameter: keeps the foot, which is an unknown of the dimension's own equation, where
/// the help point is.
class parameter_link_equation_plain final : public with_row_requests<dimension_equation> {
public:
    parameter_link_equation_plain(int row, d_node &link, equation_list &list)
        : with_row_requests(row, link, list, 1) {}

    equation_kind kind() const override { return equation_kind::parameter_link; }
    /// The row compares parameters, wherever the curve lies.
    ptr_stack<g_node> measured_geometries() const override { return {}; }
    bool link_partners() override;
    bool counts_in_mode(trial_pass pass) const override { return pass != trial_pass::alignments; }

private:
    void write_row(int row, const row_request &request) const override;

    const curve_parameter *foot = nullptr;
};

} // namespace sketch_solver
