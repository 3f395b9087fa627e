#pragma once

#include <utility>

namespace sketch_solver {

struct evaluation_mode_record;
struct resolution_context;
struct solving_context;

/// What the operation at work reads everywhere instead of passing it down. One engine operation runs at a
/// time in the process, but a callback may start another: `instance_scope` and `partition_frame` switch
/// these values and put them back on every exit.
struct process_state {
    /// Of the instance at work; null outside every operation.
    resolution_context *context = nullptr;
    /// Of the partition at work; null outside every partition frame.
    solving_context *solving = nullptr;
    /// Of the partition at work; between two frames that of the instance.
    evaluation_mode_record *mode = nullptr;
    /// The bits held by live `visit_mark`s.
    unsigned visit_mark_mask = 0;
    /// The application has asked the running operation to stop (see `check_abort`).
    bool aborted = false;
};

extern constinit process_state current_state;

/// Gives a variable another value until the end of the scope.
template <class T>
class scoped_value {
public:
    scoped_value(T &variable, std::type_identity_t<T> value)
        : variable_(variable), saved_(std::exchange(variable, std::move(value))) {}
    scoped_value(const scoped_value &) = delete;
    scoped_value &operator=(const scoped_value &) = delete;
    ~scoped_value() { variable_ = std::move(saved_); }

private:
    T &variable_;
    T saved_;
};

} // namespace sketch_solver
