#pragma once

#include "engine/graph/node.h"

#include <unordered_map>
#include <vector>

namespace sketch_solver {

class node_graph;

/// Some or all members of a list, in its order. The loop body must leave them on the list.
template <class T>
class focused_range {
public:
    struct sentinel {};

    class iterator {
    public:
        iterator(const node_list &list, node *const *chosen)
            : list_(&list), chosen_(chosen), member_(chosen ? *chosen : list.first()) {}

        T *operator*() const { return static_cast<T *>(member_); }
        bool operator==(sentinel) const { return member_ == nullptr; }
        void operator++() { member_ = chosen_ ? *++chosen_ : list_->after(*member_); }

    private:
        const node_list *list_;
        node *const *chosen_;
        node *member_;
    };

    /// `chosen` ends with a null; without it, the range is the whole list.
    focused_range(const node_list &list, node *const *chosen) : first_(list, chosen) {}

    iterator begin() const { return first_; }
    sentinel end() const { return {}; }

private:
    iterator first_;
};

/// The part of a partition that the steps of a drag can change: the nodes that move and the connections on
/// them. Valid as long as the plan and the marks of its scan.
class drag_focus {
public:
    /// Expects the trial as the scan has left it.
    explicit drag_focus(const node_graph &partition);

    /// The members of one of the partition's lists that are in focus, ending with a null.
    node *const *members_of(const node_list &list) const;

private:
    std::unordered_map<const node_list *, std::vector<node *>> members_;
};

} // namespace sketch_solver
