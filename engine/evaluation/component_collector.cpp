/*
 * Walks outward from one node over all that is connected with it, and sorts what it meets into
 * geometries, connections and lines at which it stops. `collect` asks the gathered nodes in turn
 * through `collect_component`, and these hand their neighbours back to `reach`. The marks are the
 * shared state: a node is marked as it is queued, so a cycle in the graph cannot queue it twice.
 */
#include "engine/evaluation/component_collector.h"

#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/patterns/pattern_node.h"

namespace sketch_solver {

bool is_free_standing_line(const g_node &geometry) {
    return geometry.is_line() && geometry.is_plainly_fixed() && !geometry.owning_set() &&
           geometry.term_links.empty() && geometry.references.dependants.empty();
}

// A start that is already marked leaves all three lists empty. If the start is itself a line at
// which the policy stops, it becomes the one boundary line, and `size` is 1.
void component_collector::collect(g_node &start) {
    geometries_.clear();
    connections_.clear();
    boundary_lines_.clear();
    reach(&start);

    // Both vectors are their own queues: they grow while their members are asked.
    std::size_t next_geometry = 0, next_connection = 0;
    // Places are kept as indices, because `reach` appends during the calls and may move the
    // storage. A connection can bring in new geometry, so neither queue is finished before both
    // are.
    while (next_geometry < geometries_.size() || next_connection < connections_.size()) {
        if (next_geometry < geometries_.size())
            geometries_[next_geometry++]->collect_component(*this);
        else
            connections_[next_connection++]->collect_component(*this);
    }

    // One line can border several components, so a later walk with the same mark must be able to
    // list it again. Until here the mark kept it from being listed twice.
    for (g_node *line : boundary_lines_)
        mark_.clear(*line);
}

void component_collector::reach(g_node *geometry) {
    if (!geometry || mark_.is_on(*geometry))
        return;
    mark_.set(*geometry);
    // A line that stops the walk is never asked for its neighbours, so nothing is reached through
    // it.
    const bool stops = policy_ == STOP_AT_FREE_STANDING_LINES && is_free_standing_line(*geometry);
    (stops ? boundary_lines_ : geometries_).push_back(geometry);
}

void component_collector::reach(connector *connection) {
    if (!connection || mark_.is_on(*connection))
        return;
    mark_.set(*connection);
    connections_.push_back(connection);
}

void g_node::collect_component(component_collector &collector) {
    collector.reach(owning_set());
    collector.reach(offset_parent());
    for (g_node *offset : offsets)
        collector.reach(offset);
    for (connector *connection : references.connections.entries())
        collector.reach(connection);
    for (g_node *dependant : references.dependants.entries())
        collector.reach(dependant);
    for (link_end *end : term_links.all())
        collector.reach(end->connection());
    // The relations found between fixed geometry are no references, and join their ends all the same.
    for (link_end *end : links.all())
        if (end->dimension()->is_internal() && !end->far_node()->is_temporary())
            collector.reach(end->far_node());
}

void pattern_node::collect_component(component_collector &collector) {
    g_node::collect_component(collector);
    collector.reach(defining_node);
}

void d_node::collect_component(component_collector &collector) {
    for (g_node *geometry : {end_node_1, end_node_2, third_geometry(), pair_2_first(), pair_2_second(),
                             distance_direction().line, value_node_object()})
        collector.reach(geometry);
    // Connections that use the same parameter belong together, even if they have no geometry in
    // common.
    for (const p_node *parameter : parameter_nodes)
        if (parameter)
            for (connector *user : parameter->users)
                collector.reach(user);
}

void r_node::collect_component(component_collector &collector) {
    collector.reach(geometry);
    collector.reach(value_node_object());
}

void e_node::collect_component(component_collector &collector) {
    for (const term_link *term : terms())
        collector.reach(term->owner_node());
    for (const parameter_term &term : parameter_terms())
        collector.reach(&term.parameter->dimension);
}

} // namespace sketch_solver
