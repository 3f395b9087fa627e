#pragma once

#include "engine/base/status_codes.h"

namespace sketch_solver {

/// 400, 410 or 420: the set of statuses that the application of the instance at work understands.
int status_version();

/// A status as that application is told it. Version 400 knows one kind of inconsistency only, and before
/// 420 every dimension that was left alone reads D_NOT_CHANGED.
g_status_code in_status_version(g_status_code status);
d_status_code in_status_version(d_status_code status);

} // namespace sketch_solver
