#pragma once

#include "engine/base/small_array.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

enum class link_scope { enabled, all };

/// What a walk does at one link end.
enum class link_step {
    pass,   ///< go on with the next end of the same node
    follow, ///< first walk the links of the far node
    stop,   ///< end the whole walk
};

/// Hands out the ends of one list in order.
class link_cursor {
public:
    link_cursor() = default;
    link_cursor(const link_list &list, link_scope scope)
        : next_(list.first()), remaining_(scope == link_scope::enabled ? list.active() : list.total()) {}

    /// Null when there is none left.
    link_end *take() {
        if (remaining_ == 0)
            return nullptr;
        --remaining_;
        return std::exchange(next_, next_->next_end());
    }

private:
    link_end *next_ = nullptr;
    int remaining_ = 0;
};

/// Where a walk starts from and what it keeps.
struct link_walk_options {
    link_scope scope = link_scope::enabled;
    /// An end of the start node that is not offered.
    const link_end *skip = nullptr;
    /// Receives the ends from the start to the one at which the walk is stopped; else it stays as it was.
    ptr_stack<link_end> *path = nullptr;
};

/// Offers link ends to `choose` in the order of a recursive depth-first search, never the way back. `choose`
/// must not follow into a node twice, nor reorder a list. Answers the end at which it stopped the walk, or
/// null.
template <class Choose>
link_end *walk_links(const g_node &start, const link_walk_options &options, Choose &&choose) {
    struct frame {
        link_cursor cursor;
        const link_end *way_back;
    };
    small_array<frame, 16> frames;
    frames.push_back({{start.links, options.scope}, options.skip});

    while (!frames.empty()) {
        link_end *end = frames.back().cursor.take();
        if (!end) {
            frames.pop_back();
            if (options.path && !frames.empty())
                options.path->pop();
            continue;
        }
        const link_step step = end == frames.back().way_back ? link_step::pass : choose(*end);
        if (step == link_step::pass)
            continue;
        if (options.path)
            options.path->push(end);
        if (step == link_step::stop)
            return end;
        frames.push_back({{end->far_node()->links, options.scope}, end->partner_end()});
    }
    return nullptr;
}

/// Follows `end` unless its far node has been entered already.
inline link_step follow_once(const link_end &end, visited_set<g_node> &entered) {
    return entered.insert(end.far_node()) ? link_step::follow : link_step::pass;
}

/// Adds to `reached`, in depth-first order, `start` and all that the ends accepted by `crosses` lead to.
template <class Crosses>
void spread_over_links(g_node &start, link_scope scope, visited_set<g_node> &reached, Crosses &&crosses) {
    if (reached.insert(&start))
        walk_links(start, {.scope = scope},
                   [&](link_end &end) { return crosses(end) ? follow_once(end, reached) : link_step::pass; });
}

inline bool is_identity_link(const link_end &end) {
    return end.type() == GRX_COINCIDENT && end.dimension()->is_identity_link();
}

/// Like `same_set`, but a node without a label is still in its own group.
inline bool in_one_rigid_group(const g_node &first, const g_node &second) {
    return &first == &second || first.same_set(second);
}

} // namespace sketch_solver
