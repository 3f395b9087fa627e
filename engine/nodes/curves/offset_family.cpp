#include "engine/nodes/curves/offset_family.h"

#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/geometry/solution_reports.h"

#include <algorithm>

namespace sketch_solver {
namespace {

template <class Test>
bool any_offset_below(const g_node &geometry, Test test) {
    return !geometry.offsets.empty() &&
           std::ranges::any_of(collect_with_offsets(geometry),
                               [&](const g_node *member) { return member != &geometry && test(*member); });
}

/// A dependent curve keeps no motion of its own: it has moved when anything that it is derived from has.
bool dependants_moved(const g_node &curve) {
    visited_set<g_node> sources;
    sources.insert(const_cast<g_node *>(&curve));
    for (int next = 0; next < sources.size(); ++next) {
        g_node &source = *sources[next];
        if (!source.current_transform().is_full_identity())
            return true;
        sources.insert(source.offset_base());
        for (g_node *defining : defining_nodes_of(source))
            sources.insert(defining);
    }
    return false;
}

} // namespace

ptr_stack<g_node> collect_with_offsets(const g_node &geometry) {
    ptr_stack<g_node> family;
    family.push(const_cast<g_node *>(&geometry));
    for (int next = 0; next < family.size(); ++next)
        for (g_node *offset : family[next]->offsets)
            family.push(offset);
    return family;
}

bool is_in_offset_family(const g_node &geometry) { return !geometry.offsets.empty() || geometry.is_offset(); }

bool same_offset_base(const g_node &first, const g_node &second) {
    return (first.is_offset() || second.is_offset()) && same_offset_base(*first.shape, *second.shape);
}

bool has_unresolved_offset(const g_node &geometry) {
    return any_offset_below(geometry, [](const g_node &offset) { return offset.status != RESOLVED; });
}

bool has_held_offset(const g_node &geometry) {
    return any_offset_below(geometry,
                            [](const g_node &offset) { return offset.is_plainly_fixed_or_frozen(); });
}

void report_solved_offsets(const g_node &base) {
    const bool moved = dependants_moved(base);
    for (const g_node *member : collect_with_offsets(base))
        if (member != &base)
            report_solved_geometry(*member->shape, moved);
}

} // namespace sketch_solver
