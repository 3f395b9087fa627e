#pragma once

#include "engine/base/journal_call.h"
#include "engine/evaluation/call_frame.h"
#include "engine/interface/dimension_system_impl.h"

namespace sketch_solver {

/// The frame of one operation of `dimension_system`: makes the instance current, notes what it is doing, and
/// turns the caller's handles into nodes. An operation that is not admitted finds no node.
class api_call {
    using activity = dimension_system_impl::activity;

public:
    /// For an operation that changes the instance. Admitted only when no other of its operations is running.
    static api_call change(dimension_system_impl &impl) {
        return {impl, impl.doing == activity::idle, activity::working};
    }
    /// For adding a dimension, which a callback may also do in answer to a proposal.
    static api_call dimensioning(dimension_system_impl &impl) {
        return {impl, impl.doing == activity::idle || impl.doing == activity::proposing, activity::working};
    }
    static api_call erasure(dimension_system_impl &impl) {
        return {impl, impl.doing == activity::idle, activity::erasing};
    }
    /// For an enquiry that follows links, which an erasure leaves dangling for a while.
    static api_call enquiry(dimension_system_impl &impl) {
        return {impl, impl.doing != activity::erasing, activity::working};
    }
    /// For an operation that reads one field of a node, or replaces its application pointer. Always admitted.
    static api_call lookup(dimension_system_impl &impl) { return {impl, true, impl.doing}; }

    /// Passes on what a callback has thrown.
    ~api_call() noexcept(false) {
        if (const std::exception_ptr thrown = std::exchange(current_context().thrown, nullptr))
            std::rethrow_exception(thrown);
    }

    bool admitted() const { return admitted_; }

    template <class Node>
    Node *node_of(Node *handle) const {
        return admitted_ ? handles_.node_of(handle) : nullptr;
    }
    /// For an argument that may be null: false when a handle is given that names no node.
    template <class Node>
    bool resolve_optional(Node *&handle) const {
        return !handle || (handle = node_of(handle)) != nullptr;
    }
    template <class Node>
    Node *handle_of(Node *node) const {
        return handles_.issue(node);
    }

private:
    api_call(dimension_system_impl &impl, bool admitted, activity doing)
        : scope_(impl.context), doing_(impl.doing, admitted ? doing : impl.doing),
          handles_(impl.context.handles), admitted_(admitted) {}

    instance_scope scope_;
    scoped_value<activity> doing_;
    handle_table &handles_;
    bool admitted_;
};

/// The journal record of an operation of `dimension_system`, whose body is given to `run`.
template <class... Arguments>
journalled<Arguments...> operation(const dimension_system_impl &impl, const char *label,
                                   Arguments... arguments) {
    return {impl.context, impl.owner, label, arguments...};
}

} // namespace sketch_solver
