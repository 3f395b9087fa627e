#pragma once

// What an evaluation does for variables and equations before it plans.

#include <vector>

namespace sketch_solver {

class d_node;
class graph_contents;

/// Once the dimensions have recorded their sides: tied variables take their start values.
void measure_tied_variables(graph_contents &graph);

/// Takes each EQUAL_PARAMETER that takes part in the evaluation out of the graph, and marks the dimensions
/// whose parameters are unknowns.
void set_up_parameters(graph_contents &graph);

/// Hides the dimensions whose value is a variable for as long as it lives. The rules take every dimension
/// for a known value, and would find contradictions and repetitions where there are none.
class unknown_values_hidden {
public:
    explicit unknown_values_hidden(graph_contents &graph);
    unknown_values_hidden(const unknown_values_hidden &) = delete;
    unknown_values_hidden &operator=(const unknown_values_hidden &) = delete;
    ~unknown_values_hidden();

private:
    std::vector<d_node *> hidden_;
};

/// After the rules: links the equations to the geometry of their parameters, and makes equations of the
/// EQUAL_PARAMETERs that the rules have left, but for those that others imply.
void link_parameters_to_equations(graph_contents &graph);

/// After that: marks the connections that no closed form may use. They are all that equations relate to
/// a bounded variable, and all on a geometry that an equation names.
void reserve_for_numeric_solving(graph_contents &graph);

} // namespace sketch_solver
