#pragma once

#include "engine/base/operation_codes.h"
#include "engine/base/vector2.h"

#include <optional>
#include <span>
#include <vector>

namespace sketch_solver {

class dimension_candidates;
class g_node;
class node_graph;

/// One call of `dimension_system::add_autodimension_mask`. It holds the application's handles, not nodes,
/// since geometry may be erased before the mask is used.
struct autodim_mask {
    autodim_geometry first_kind;
    autodim_geometry second_kind;
    autodim_dimension dimensions;
    autodim_method method;
    std::vector<g_node *> first;
    std::vector<g_node *> second; ///< as many, for GRX_ADM_BETWEEN_PAIRS
    std::optional<vector2> direction;
    g_node *line = nullptr;
};

/// Finds the candidates that `masks` admit among `geometries`: radii first, then pairs in the order of their
/// kinds. False after an abort.
bool autodimension_by_masks(std::span<const autodim_mask> masks, const node_graph &partition,
                            std::span<g_node *const> geometries, dimension_candidates &found);

} // namespace sketch_solver
