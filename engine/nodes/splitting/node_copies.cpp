/*
 * Creates and unlists split copies, and picks versions of several nodes that share a graph. The
 * search tries the graph of the first node itself, then the graphs of its copies, and stops at the
 * first one that holds a version of every node given.
 */
#include "engine/nodes/splitting/node_version_set.h"
#include "engine/nodes/splitting/split_copy_node.h"

namespace sketch_solver {

split_copy_node::split_copy_node(g_node &source, node_list &owner)
    : g_node(source.application_geometry(), owner, source.kind()), source_(&source) {
    rigid_label = source.rigid_label;
    shape->read_from_application();
}

split_copy_node::~split_copy_node() {
    if (source_)
        source_->remove_split_copy(*this);
}

g_node *g_node::version_in(const graph_contents *graph) {
    if (top_owner() == graph)
        return this;
    for (g_node *copy : split_copies)
        if (copy->top_owner() == graph)
            return copy;
    return nullptr;
}

// `first` must not be null, while the others may be. The versions begin as the keys, which is what
// remains if no graph fits.
node_version_set::node_version_set(g_node *first, g_node *second, g_node *third, g_node *fourth)
    : keys{first, second, third, fourth}, versions(keys) {
    if (choose_beside(*first))
        return;
    for (g_node *copy : first->split_copies)
        if (choose_beside(*copy))
            return;
}

bool node_version_set::choose_beside(g_node &first_version) {
    const graph_contents *graph = first_version.top_owner();
    // Collected aside and stored only when complete, so a failed attempt leaves `versions`
    // untouched.
    std::array<g_node *, 4> chosen{&first_version};
    for (std::size_t index = 1; index < keys.size(); ++index) {
        if (!keys[index])
            continue;
        chosen[index] = keys[index]->version_in(graph);
        if (!chosen[index])
            return false;
    }
    versions = chosen;
    return true;
}

g_node *node_version_set::version_of(const g_node *key) const {
    for (std::size_t index = 0; index < keys.size(); ++index)
        if (keys[index] == key)
            return versions[index];
    return nullptr;
}

} // namespace sketch_solver
