/*
 * Keeps a conic arc as a host curve together with the sense in which it runs. CreateConic checks
 * the arguments, lets conic_defined_by find the arc and hands its curve to _TakeShape. The
 * orientation is noted beside it for QEBQZConicCurveBd, which orders its limits by it.
 */
#include "model/QEBQZConicCurve.h"

#include "model/conic_definitions.h"
#include "model/host_curves.h"

using namespace sketch_solver;

QEBQZConicCurve::QEBQZConicCurve(const QEBQZObjectH &work_set) : QEBQZPCurve(work_set) {}

QEBQZConicCurve::~QEBQZConicCurve() = default;

const QEBQZType &QEBQZConicCurve::Type() const { return QEBQZConicCurve_Type; }

HRESULT QEBQZConicCurve::CreateConic(int point_count, const QEBQZMathPoint *points, int tangent_count,
                                     const QEBQZMathVector *tangents, int tangent_index, int has_apex,
                                     const QEBQZMathPoint &apex, double shape, QEBPCurve **result) {
    if (!sketch_plane_of(*this))
        return E_INVALIDARG;
    if (point_count < 0 || !points || tangent_count < 0 || (tangent_count > 0 && !tangents))
        return E_FAIL;
    const HRESULT status = _TakeShape([&] {
        // tangent_index counts from 1, while the value passed on counts from 0. An index of 0
        // wraps to the largest std::size_t, which is no place in the list.
        conic_arc arc = conic_defined_by({points, static_cast<std::size_t>(point_count)},
                                         {tangents, static_cast<std::size_t>(tangent_count)},
                                         static_cast<std::size_t>(tangent_index) - 1,
                                         has_apex ? std::optional(apex) : std::nullopt, shape);
        SetOrientation(arc.orientation);
        return std::move(arc.curve);
    });
    if (SUCCEEDED(status) && result)
        *result = const_cast<QEBPCurve *>(GetHostCurve());
    return status;
}

int QEBQZConicCurve::GetOrientation() const { return _orientation; }

void QEBQZConicCurve::SetOrientation(int orientation) { _orientation = orientation; }
