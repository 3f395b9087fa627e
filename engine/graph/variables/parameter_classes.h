#pragma once

#include <unordered_map>
#include <vector>

namespace sketch_solver {

class graph_contents;
class p_node;

/// Parameters of curves that have been found equal.
class parameter_classes {
public:
    /// False when the two were in one class already.
    bool join(p_node &first, p_node &second);
    /// The classes, and in each its members, in the order in which they came.
    std::vector<std::vector<p_node *>> members();

private:
    int index_of(p_node &parameter);
    int root_of(int index);

    std::unordered_map<const p_node *, int> indices_;
    std::vector<p_node *> parameters_;
    std::vector<int> parents_; ///< its own index for the root of a class
};

/// What the EQUAL_PARAMETERs of this evaluation say. Of parameters that follow others, only these appear.
parameter_classes classes_of_equal_parameters(const graph_contents &graph);

} // namespace sketch_solver
