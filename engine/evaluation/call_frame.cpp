/*
 * Switches the process-wide current state for the length of a C++ scope and puts it back
 * afterwards. An instance scope saves and replaces the whole state, while a partition frame
 * exchanges just the solving context and its mode record. Open frames form a chain from the
 * innermost outwards, so they must close in reverse order of opening. The chain also lets a dying
 * context be removed from what the frames will restore.
 */
#include "engine/evaluation/call_frame.h"

#include "engine/evaluation/node_graph.h"
#include "engine/graph/connector.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

namespace {

partition_frame *innermost_frame = nullptr;

} // namespace

instance_scope::instance_scope(resolution_context &context) : outer_(current_state) {
    // The current state points to this member, so the scope must stay in place while it is open.
    idle_mode_.zero_tolerance = context.initial_zero_tolerance();
    // The marks of the walks that the outer operation has under way stay taken.
    current_state = {.context = &context, .mode = &idle_mode_, .visit_mark_mask = outer_.visit_mark_mask};
}

instance_scope::~instance_scope() { current_state = outer_; }

partition_frame::partition_frame(node_graph &partition) : partition_frame(partition.context()) {}

partition_frame::partition_frame(solving_context &solving)
    : outer_(std::exchange(innermost_frame, this)), solving_(&solving),
      outer_solving_(std::exchange(current_state.solving, &solving)),
      outer_mode_(std::exchange(current_state.mode, &solving.mode_record)) {}

partition_frame::~partition_frame() {
    innermost_frame = outer_;
    current_state.solving = outer_solving_;
    current_state.mode = outer_mode_;
}

void partition_frame::clear_frames_of(const solving_context &dying) {
    // What would return to the dying partition returns instead to what was current outside all its frames.
    const partition_frame *outermost = nullptr;
    // The walk runs outwards, so the last match is the outermost frame.
    for (const partition_frame *frame = innermost_frame; frame; frame = frame->outer_)
        if (frame->solving_ == &dying)
            outermost = frame;
    if (!outermost)
        return;

    // Context and mode change together, because the mode record is part of the context. With
    // frames for A, X, B and X open and X dying, the current state and the frame of B are
    // redirected to A.
    const auto redirect = [&](solving_context *&solving, evaluation_mode_record *&mode) {
        if (solving == &dying) {
            solving = outermost->outer_solving_;
            mode = outermost->outer_mode_;
        }
    };
    redirect(current_state.solving, current_state.mode);
    for (partition_frame *frame = innermost_frame; frame != outermost; frame = frame->outer_)
        redirect(frame->outer_solving_, frame->outer_mode_);
}

node_graph &partition_of(const g_node &geometry) { return static_cast<node_graph &>(*geometry.top_owner()); }

node_graph &partition_of(const connector &connection) {
    return static_cast<node_graph &>(*connection.owner_node());
}

} // namespace sketch_solver
