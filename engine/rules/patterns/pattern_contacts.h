#pragma once

namespace sketch_solver {

class graph_contents;
class node_list;
class pattern_map;

/// Of contacts that are images of each other, one stays. Answers whether there were any, in which case
/// relations may have given up parts.
bool prune_repeated_contacts(graph_contents &graph, const node_list &fixed_incidences,
                             const pattern_map &patterns);

} // namespace sketch_solver
