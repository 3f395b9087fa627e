/*
 * Builds one `mirror_map` of the graph and hands it to three passes in turn, which retire what
 * mirrored figures already imply.
 */
#include "engine/rules/symmetry/symmetry_rules.h"

#include "engine/rules/symmetry/mirror_figures.h"
#include "engine/rules/symmetry/mirror_map.h"
#include "engine/rules/symmetry/mirrored_splines.h"

namespace sketch_solver {

void prune_mirrored_figures(graph_contents &graph) {
    mirror_map mirrors(graph);
    prune_axis_spoke_configurations(mirrors);
    prune_symmetric_connections(mirrors);
    prune_mirrored_splines(mirrors);
}

} // namespace sketch_solver
