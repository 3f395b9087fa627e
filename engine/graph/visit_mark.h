#pragma once

#include "engine/base/current.h"
#include "engine/base/ptr_stack.h"
#include "engine/graph/node.h"

#include <cassert>

namespace sketch_solver {

/// One bit of `node::marks`, held by a walk for as long as it runs, so that up to 32 walks can be nested
/// without a table of visited nodes. The walk takes the mark off every node before the mark dies.
class visit_mark {
public:
    visit_mark() : bit_(~current_state.visit_mark_mask & (current_state.visit_mark_mask + 1)) {
        assert(bit_ != 0 && "more than 32 walks at once");
        current_state.visit_mark_mask |= bit_;
    }
    visit_mark(const visit_mark &) = delete;
    visit_mark &operator=(const visit_mark &) = delete;
    ~visit_mark() { release(); }

    /// Gives the bit back early.
    void release() {
        current_state.visit_mark_mask &= ~bit_;
        bit_ = 0;
    }

    unsigned bit() const { return bit_; }
    bool is_on(const node &member) const { return (member.marks & bit_) != 0; }
    void set(node &member) const { member.marks |= bit_; }
    void clear(node &member) const { member.marks &= ~bit_; }

private:
    unsigned bit_;
};

/// A set of nodes with a mark of its own: constant-time membership, the order of insertion, and no mark
/// left behind on any exit. Its members must outlive it.
template <class T>
class visited_set {
public:
    visited_set() = default;
    ~visited_set() { clear(); }

    /// Adds the node; false when it is a member already.
    bool insert(T *member) {
        if (mark_.is_on(*member))
            return false;
        mark_.set(*member);
        members_.push(member);
        return true;
    }
    bool contains(const T *member) const { return mark_.is_on(*member); }
    void clear() {
        while (T *member = members_.pop())
            mark_.clear(*member);
    }

    int size() const { return members_.size(); }
    bool empty() const { return members_.empty(); }
    /// By index the set serves as the queue of a breadth-first walk.
    T *operator[](int index) const { return members_[index]; }
    auto begin() const { return members_.begin(); }
    auto end() const { return members_.end(); }
    const ptr_stack<T> &members() const { return members_; }
    const visit_mark &mark() const { return mark_; }

private:
    visit_mark mark_;
    ptr_stack<T> members_;
};

} // namespace sketch_solver
