#pragma once

#include "engine/graph/d_node.h"

namespace sketch_solver {

class e_node;

/// EQUAL_PARAMETER: two dimensions meet one curve at the same place. Each pair is that curve and the other
/// geometry of one dimension. It is solved as an equation of the engine's own between the two parameters.
class equal_parameter_d_node final : public d_node {
public:
    /// The parameters must lie on one curve, and their dimensions be at rest on their own geometry.
    equal_parameter_d_node(p_node &first, p_node &second, node_list &owner, void *application);
    void remove() override;

    const std::array<p_node *, 2> parameters;

    g_node *pair_2_first() const override { return end_node_1; }
    g_node *pair_2_second() const override { return second_geometry_; }

    /// Whether the two parameters, measured on the present geometry, are the same place of the curve.
    bool parameters_agree() const;
    /// Makes the equation that takes over from this constraint.
    void prepare_equation(graph_contents &graph);
    /// After the rules: one geometry that meets the curve twice in the same way needs no equation.
    void retire_equation_if_implied();

    void prepare() override;
    void place() override {}
    fixedness fixedness_class() const override;
    void refresh_after_change(const g_node *old_node, g_node *new_node) override;
    void restore_ends() override;
    d_status_code merge_d_status(d_status_code status) override;

private:
    g_node *second_geometry_;
    e_node *equation_ = nullptr;
};

} // namespace sketch_solver
