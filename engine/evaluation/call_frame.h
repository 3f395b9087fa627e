#pragma once

#include "engine/base/current.h"
#include "engine/base/resolution_context.h"
#include "engine/base/solving_context.h"

namespace sketch_solver {

class connector;
class g_node;
class node_graph;

/// Makes an instance current for one operation. Operations nest when a callback calls an engine, and the
/// inner one neither sees nor disturbs the state of the outer.
class instance_scope {
public:
    explicit instance_scope(resolution_context &context);
    instance_scope(const instance_scope &) = delete;
    instance_scope &operator=(const instance_scope &) = delete;
    ~instance_scope();

private:
    process_state outer_;
    /// Current between two partition frames, so that there always is a zero tolerance.
    evaluation_mode_record idle_mode_;
};

/// Makes a partition current until the end of the scope. The partition may be deleted inside the frame.
class partition_frame {
public:
    explicit partition_frame(node_graph &partition);
    explicit partition_frame(solving_context &solving);
    partition_frame(const partition_frame &) = delete;
    partition_frame &operator=(const partition_frame &) = delete;
    ~partition_frame();

    /// Lets every open frame forget a solving context that is about to die.
    static void clear_frames_of(const solving_context &dying);

private:
    partition_frame *outer_;
    const solving_context *solving_;
    solving_context *outer_solving_;
    evaluation_mode_record *outer_mode_;
};

/// The partition that holds a node; the node must be on one.
node_graph &partition_of(const g_node &geometry);
node_graph &partition_of(const connector &connection);

} // namespace sketch_solver
