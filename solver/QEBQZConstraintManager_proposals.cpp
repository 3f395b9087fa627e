// Asking the engine for constraints. What it proposes comes back through `QEBQZFrustumConstraint`.

#include "solver/QEBQZConstraintManager.h"

HRESULT QEBQZConstraintManager::DeduceConstraints(double, double, const QEBQZElementH &,
                                                  const QEBQZElementH &, const QEBQZElementH &) {
    // not handled yet: deduction, which the engine does not offer
    return IsOpen() ? E_NOTIMPL : E_INVALIDARG;
}

HRESULT QEBQZConstraintManager::AutodimensionLists(const QEBListValQEBQZGeometryH &,
                                                   const QEBListValQEBQZGeometryH &, bool) {
    // not handled yet: autodimensioning, which the engine does not offer
    return IsOpen() ? E_NOTIMPL : E_INVALIDARG;
}
