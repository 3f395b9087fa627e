#pragma once

#include "engine/base/solving_context.h"
#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"

namespace sketch_solver {

class e_node;

/// EQUAL_PARAMETER: two dimensions meet one curve at the same place. Each pair is that curve and the other
/// geometry of one dimension. What the rules do not restate as a relation of the two other geometries is
/// solved as an equation of the engine's own between the two parameters.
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
    /// Between `prepare_links` and the end of the evaluation.
    bool takes_part() const { return takes_part_; }
    /// Marks both dimensions as sharing a parameter. From here on the constraint itself is out of the graph.
    void prepare_links();
    /// Once the rules have run: takes those marks back. An equation sets them again where it is needed.
    void release_parameters();
    /// Makes the equation that takes over from this constraint.
    void prepare_equation(graph_contents &graph);

    void prepare() override;
    void place() override {}
    fixedness fixedness_class() const override;
    void refresh_after_change(const g_node *old_node, g_node *new_node) override;
    void restore_ends() override;
    d_status_code merge_d_status(d_status_code status) override;

private:
    g_node *second_geometry_;
    e_node *equation_ = nullptr;
    bool takes_part_ = false;
};

template <class Action>
void for_each_equal_parameter(const graph_contents &graph, Action action) {
    if (current_solving_context().equal_parameter_count > 0)
        for (d_node *dimension : graph.application_d_list.members<d_node>())
            if (dimension->type == GRX_EQUAL_PARAMETER)
                action(static_cast<equal_parameter_d_node &>(*dimension));
}

} // namespace sketch_solver
