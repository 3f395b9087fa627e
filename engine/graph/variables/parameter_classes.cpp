/*
 * Groups parameters by union-find: each gets an index on first sight, joins link the roots, and
 * members() reads the classes off.
 */
#include "engine/graph/variables/parameter_classes.h"

#include "engine/graph/graph_contents.h"
#include "engine/graph/p_node.h"
#include "engine/graph/variables/equal_parameter_d_node.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

int parameter_classes::index_of(p_node &parameter) {
    const auto [found, is_new] = indices_.try_emplace(&parameter, static_cast<int>(parameters_.size()));
    if (is_new) {
        parameters_.push_back(&parameter);
        parents_.push_back(found->second);
    }
    return found->second;
}

int parameter_classes::root_of(int index) {
    while (parents_[index] != index)
        index = parents_[index] = parents_[parents_[index]];
    return index;
}

bool parameter_classes::join(p_node &first, p_node &second) {
    const int one = root_of(index_of(first)), other = root_of(index_of(second));
    // The smaller index becomes the root, so a class is led by its earliest member. members()
    // relies on this to open a class before its other members look it up.
    parents_[std::max(one, other)] = std::min(one, other);
    return one != other;
}

// Joins (a, b), (c, d) and (d, e) give the classes {a, b} and {c, d, e}.
std::vector<std::vector<p_node *>> parameter_classes::members() {
    std::vector<std::vector<p_node *>> classes;
    std::vector<int> class_of(parameters_.size());
    for (int i = 0; i < static_cast<int>(parameters_.size()); ++i) {
        const int root = root_of(i);
        if (root == i) {
            class_of[i] = static_cast<int>(classes.size());
            classes.emplace_back();
        }
        classes[class_of[root]].push_back(parameters_[i]);
    }
    return classes;
}

parameter_classes classes_of_equal_parameters(const graph_contents &graph) {
    parameter_classes classes;
    for_each_equal_parameter(graph, [&classes](const equal_parameter_d_node &equality) {
        if (equality.takes_part())
            classes.join(equality.parameters[0]->representative(), equality.parameters[1]->representative());
    });
    return classes;
}

} // namespace sketch_solver
