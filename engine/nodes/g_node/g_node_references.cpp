/*
 * Keeps track of what refers to a geometry node and answers enquiries about it. Set membership is
 * held at both ends: the member points to its set and the set lists the member as a dependant, so
 * joining and leaving change both. The enquiries about connections read `references.connections`
 * rather than the link lists, and leave out whatever is on trial.
 */
#include "engine/nodes/g_node/g_node.h"

#include "engine/graph/d_node.h"
#include "engine/graph/r_node.h"
#include "engine/nodes/curves/offset_family.h"

namespace sketch_solver {

void g_node::add_dependant(g_node &dependant) { references.dependants.add(&dependant); }

void g_node::remove_dependant(g_node &dependant) { references.dependants.remove(&dependant); }

void g_node::join_set(g_node &set) {
    references.set = &set;
    set.add_dependant(*this);
}

void g_node::leave_set() {
    // Harmless for a node in no set, so erasing can call it unconditionally.
    if (references.set)
        references.set->remove_dependant(*this);
    references.set = nullptr;
}

bool g_node::has_no_references() const {
    return !references.set && references.connections.empty() && references.dependants.empty() &&
           links.empty() && radius_links.empty() && term_links.empty() && split_copies.empty() &&
           !is_in_offset_family(*this);
}

std::vector<g_node *> g_node::enquire_dependants() {
    // A node found in several ways, say as an offset and through a dimension, is listed once.
    visited_set<g_node> found;
    if (is_offset())
        found.insert(offset_parent());
    for (g_node *offset : offsets)
        found.insert(offset);
    for (g_node *dependant : references.dependants.entries())
        found.insert(dependant);
    for (const d_node *dimension : enquire_d_nodes())
        for (g_node *geometry : dimension->g_of_d())
            if (geometry->representative() != representative())
                found.insert(geometry);
    return {found.begin(), found.end()};
}

// The application does not know yet what is being proposed to it.

std::vector<d_node *> g_node::enquire_d_nodes() const {
    std::vector<d_node *> found;
    for (connector *connection : references.connections.entries())
        if (d_node *dimension = connection->as_d_node(); dimension && !dimension->is_on_trial())
            found.push_back(dimension);
    return found;
}

std::vector<r_node *> g_node::enquire_r_nodes() const {
    std::vector<r_node *> found;
    for (connector *connection : references.connections.entries())
        if (r_node *radius = connection->as_r_node(); radius && !radius->is_on_trial())
            found.push_back(radius);
    return found;
}

} // namespace sketch_solver
