#pragma once

// Searches between two identity groups that cost what the group with fewer links costs. An axis or the origin
// may have thousands of links, and each of its neighbours asks about it.

#include "engine/nodes/g_node/link_walk.h"

#include <optional>

namespace sketch_solver {

/// Offers `accepts` the ends of the identity group of `start` but its identity links, and answers the first
/// that it accepts, or null. None when that would take a look at more than `budget` ends.
template <class Accepts>
std::optional<link_end *> find_group_link(g_node &start, link_scope scope, int budget, Accepts &&accepts) {
    visited_set<g_node> members;
    members.insert(&start);
    for (int index = 0; index < members.size(); ++index) {
        const link_list &links = members[index]->links;
        budget -= scope == link_scope::enabled ? links.active() : links.total();
        if (budget < 0)
            return std::nullopt;
        for (link_end *end : scope == link_scope::enabled ? links.enabled() : links.all()) {
            if (!is_identity_link(*end)) {
                if (accepts(*end))
                    return end;
            } else if (end->is_enabled()) {
                members.insert(end->far_node());
            }
        }
    }
    return nullptr;
}

inline constexpr int FIRST_LINK_BUDGET = 32;

/// The end at the group of `near` of a connection to the group of `far` that `accepts`; null when there is
/// none.
template <class Accepts>
link_end *find_link_between_groups(g_node &near, g_node &far, link_scope scope, Accepts accepts) {
    const auto towards = [&accepts](const g_node &target) {
        return [&](const link_end &end) {
            return in_one_rigid_group(*end.far_node(), target) && accepts(*end.dimension());
        };
    };
    for (int budget = FIRST_LINK_BUDGET;; budget *= 4) {
        if (const auto found = find_group_link(near, scope, budget, towards(far)))
            return *found;
        if (const auto found = find_group_link(far, scope, budget, towards(near)))
            return *found ? (*found)->partner_end() : nullptr;
    }
}

/// Whether the identity group of `geometry` has more enabled links than `limit`.
inline bool has_more_links_than(g_node &geometry, int limit) {
    return !find_group_link(geometry, link_scope::enabled, limit, [](const link_end &) { return false; });
}

/// Whether a search is much cheaper from the group of `other`.
inline bool is_more_crowded(g_node &one, g_node &other) {
    for (int budget = FIRST_LINK_BUDGET;; budget *= 4) {
        if (!has_more_links_than(one, budget))
            return false;
        if (!has_more_links_than(other, budget))
            return true;
    }
}

} // namespace sketch_solver
