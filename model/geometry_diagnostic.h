#pragma once

#include "engine/base/status_codes.h"
#include "host/sketch_interfaces.h"
#include "host/status_codes.h"

namespace sketch_solver {

/// What the host is told of a geometry that has this status in the engine.
constexpr QEB2DCstDiag diagnostic_of(g_status_code status) {
    switch (status) {
    case G_FIXED:
    case G_FROZEN:
    case G_WELL_DEFINED:
        return QEB2DCstDiag::WellDefined;
    case G_OVER_DEFINED:
    case G_NON_ALGEBRAIC:
        return QEB2DCstDiag::OverDefined;
    case G_NOT_CONSISTENT:
    case G_NOT_CONSISTENT_DIMENSIONS:
    case G_NOT_CONSISTENT_OTHER:
    case G_NOT_CONSISTENT_UNKNOWN:
        return QEB2DCstDiag::NotConsistent;
    case G_NOT_CHANGED:
        return QEB2DCstDiag::NotChanged;
    case G_UNDER_DEFINED:
        return QEB2DCstDiag::UnderDefined;
    case G_UNKNOWN:
        break;
    }
    return QEB2DCstDiag::NotSolved;
}

constexpr bool is_failure(QEB2DCstDiag diagnostic) {
    return diagnostic == QEB2DCstDiag::OverDefined || diagnostic == QEB2DCstDiag::NotConsistent;
}

/// `GetUnderDefinedStatus` of a geometry that keeps a mask of its freedoms: only loose geometry has any.
inline HRESULT answer_freedoms(QEB2DCstDiag diagnostic, unsigned long freedoms, unsigned long *status) {
    if (!status)
        return E_INVALIDARG;
    *status = diagnostic == QEB2DCstDiag::UnderDefined ? freedoms : 0;
    return *status != 0 ? S_OK : S_FALSE;
}

} // namespace sketch_solver
