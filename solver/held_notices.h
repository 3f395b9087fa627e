#pragma once

#include "solver/QEBQZConstraintManager.h"

namespace sketch_solver {

/// Runs `operation` on the manager while the host's notices are held back.
template <class Operation>
HRESULT with_notices_held(const std::shared_ptr<QEBQZConstraintManager> manager, Operation operation) {
    constexpr int hold = 0, release = 1;
    if (!manager->IsOpen())
        return operation(*manager);

    const QEBQZModelH &model = manager->GetWorkSet();
    model->SetClientSynchrone(hold);
    HRESULT status;
    try {
        status = operation(*manager);
    } catch (...) {
        model->SetClientSynchrone(release);
        throw;
    }
    model->SetClientSynchrone(release);
    return status;
}

} // namespace sketch_solver
