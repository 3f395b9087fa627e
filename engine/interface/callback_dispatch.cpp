/*
 * Passes between the engine's nodes and the application's handles around callbacks: a line that
 * the application answers becomes a node, and an erased node is reported by its handle. Both
 * conversions use the handle table of the current context.
 */
#include "engine/interface/callback_dispatch.h"

namespace sketch_solver::frustum {

void unregistered_frustum_function(const char *label) {
    debug_message(GRX_DEBUG_MESSAGE_UNREGISTERED_FRUSTUM_FUNCTION, "unregistered frustum function", label);
}

distance_direction directed_distance(void *d, vector2 *direction, void **line) {
    void *handle = nullptr;
    const distance_direction kind = current_context().callbacks.directed_distance(d, direction, &handle);
    *line = current_context().handles.node_of(static_cast<g_node *>(handle));
    return kind;
}

void erased_node(node_type type, const void *erased, void *application) {
    resolution_context &context = current_context();
    if (void *handle = context.handles.handle_of(erased)) {
        context.callbacks.erased_node(type, handle, application);
        // Comes after the callback, which may still look up the handle.
        context.handles.withdraw(erased);
    }
}

} // namespace sketch_solver::frustum
