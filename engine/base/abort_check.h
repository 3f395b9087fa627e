#pragma once

namespace sketch_solver {

/// Whether the application wants the running operation to stop. The `abort` callback is asked only under
/// GRX_OP_ABORT_ON; once it has said yes, so does every poll until one is made with `reset`.
bool check_abort(bool reset = false);

} // namespace sketch_solver
