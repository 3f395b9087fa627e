/*
 * Holds the callbacks that the generic dispatcher cannot serve by itself. Some need journal items
 * that argument types do not imply; others translate between application handles and engine nodes.
 * They call through a local dispatcher, which reports an empty entry and catches exceptions.
 */
#include "engine/base/callback_dispatch.h"

namespace sketch_solver::frustum {

void unregistered_frustum_function(const char *label) {
    debug_message(GRX_DEBUG_MESSAGE_UNREGISTERED_FRUSTUM_FUNCTION, "unregistered frustum function", label);
}

void spline_update(void *g, int changed_fields) {
    constexpr dispatcher tell{&frustum_functions::spline_update, "GRX_spline_update"};
    tell.call(g, changed_fields, g, spline_mask_item{changed_fields});
}

distance_direction directed_distance(void *d, vector2 *direction, void **line) {
    void *handle = nullptr;
    constexpr dispatcher ask{&frustum_functions::directed_distance, "GRX_directed_distance"};
    const auto is_fixed = [](distance_direction kind) { return kind == GRX_FIXED_DIRECTION; };
    const auto names_line = [](distance_direction kind) {
        return kind != GRX_NOT_DIRECTED && kind != GRX_FIXED_DIRECTION;
    };
    const distance_direction kind =
        ask.call(d, direction, &handle, d, output(direction, is_fixed), output(&handle, names_line));
    *line = current_context().handles.node_of(static_cast<g_node *>(handle));
    // Turns a code outside the valid range into GRX_NOT_DIRECTED, including the -1 that stands in
    // for a missing answer.
    return kind >= GRX_NOT_DIRECTED && kind <= GRX_PARALLEL_TO_LINE ? kind : GRX_NOT_DIRECTED;
}

void erased_node(node_type type, const void *erased, void *application) {
    constexpr dispatcher tell{&frustum_functions::erased_node, "GRX_erased_node"};
    resolution_context &context = current_context();
    if (void *handle = context.handles.handle_of(erased)) {
        // The dispatcher catches what the callback throws, so the handle is withdrawn even then.
        tell(type, handle, application);
        context.handles.withdraw(erased);
    }
}

} // namespace sketch_solver::frustum
