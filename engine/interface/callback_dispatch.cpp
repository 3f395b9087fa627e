#include "engine/interface/callback_dispatch.h"

namespace sketch_solver::frustum {

void unregistered_frustum_function(const char *label) {
    debug_message(GRX_DEBUG_MESSAGE_UNREGISTERED_FRUSTUM_FUNCTION, "unregistered frustum function", label);
}

} // namespace sketch_solver::frustum
