/*
 * Represents a line limited by two parameters on an infinite support line. Origin and direction
 * live in the support, while `_start` and `_end` are signed distances along it, so a change of the
 * support also changes what the limits mean. The setters therefore write the support first and the
 * limits after it, and end with `ModifyAfter`. Distance queries start from the support and fall
 * back to the ends when the nearest point lies outside the limits.
 */
#include "model/QEBQZLineBd.h"

#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZTolerance.h"
#include "model/curve_arithmetic.h"
#include "model/host_curves.h"

using namespace sketch_solver;

QEBQZLineBd::QEBQZLineBd(const QEBQZObjectH &work_set) : QEBQZCurveBd(work_set) {
    // `_Line()` casts the support without a check, so it has to be a QEBQZLine from the start.
    _CreateSupport<QEBQZLine>(work_set);
}

QEBQZLineBd::~QEBQZLineBd() = default;

const QEBQZType &QEBQZLineBd::Type() const { return QEBQZLineBd_Type; }

void QEBQZLineBd::SetEndPoints(const QEBQZMathPoint &begin, const QEBQZMathPoint &end) {
    // Either may be this line's own origin, which is about to change.
    const QEBQZMathPoint first = begin, second = end;
    _Line().Create(first, second);
    // The limits are measured on the new support, because its origin need not be `first`. From (3,
    // 4) to (6, 4) the origin is (0, 4), which gives the limits 3 and 6; with OLD_LINE_PARAM set
    // they are 0 and 3.
    _support->EvalDistance(first, _start);
    _support->EvalDistance(second, _end);
    ModifyAfter();
}

void QEBQZLineBd::SetInfinite(const QEBQZMathPoint &origin, const QEBQZMathDirection &direction) {
    _Line().CreateInfinite(origin, direction);
    _end = QEBQZTolerance::GetInfinite();
    _start = -_end;
    ModifyAfter();
}

const QEBQZMathPoint &QEBQZLineBd::GetOrigin() const { return _Line().GetOrigin(); }

const QEBQZMathDirection &QEBQZLineBd::GetDirection() const { return _Line().GetDirection(); }

HRESULT QEBQZLineBd::GetLineData(double origin[2], double direction[2]) const {
    return _Line().GetLineData(origin, direction);
}

HRESULT QEBQZLineBd::SetLineData(const double origin[2], const double direction[2], const double *start,
                                 const double *end) {
    // On failure the limits stay as they were and `ModifyAfter` is not called.
    if (const HRESULT status = _Line().SetLineData(origin, direction); FAILED(status))
        return status;
    // A limit that is kept retains its number, which now counts from the new origin along the new
    // direction.
    if (start)
        _start = *start;
    if (end)
        _end = *end;
    ModifyAfter();
    return S_OK;
}

void QEBQZLineBd::_TransformLimits(const QEBQZMathTransformation &transformation) {
    // Limits are lengths, so they grow with the scale of the map. A negative ratio only marks
    // reversed orientation and must not swap the limits' signs: with ratio -2, limits 1 and 3
    // become 2 and 6. A map that does not keep angles leaves them alone.
    if (double ratio = 1; transformation.IsSimilitude(ratio)) {
        _start *= std::abs(ratio);
        _end *= std::abs(ratio);
    }
}

HRESULT QEBQZLineBd::GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const {
    // The host's line runs the way of the support, whatever the sense.
    const QEBQZMathPoint low = _sense > 0 ? GetBegin() : GetEnd();
    const QEBQZMathPoint high = _sense > 0 ? GetEnd() : GetBegin();
    return make_result_geometry(plane, geometry, [&](QEBGeoFactory &factory) {
        return factory.CreatePLine(plane, to_host(low), to_host(high));
    });
}

double QEBQZLineBd::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    const double distance = _support->EvalDistance(point, param);
    // The limits may stand in falling order, hence min and max. With limits 5 and 2, a point whose
    // parameter on the support is 7 is measured to the ends instead.
    const bool is_within = std::min(_start, _end) <= param && param <= std::max(_start, _end);
    return is_within ? distance : _DistanceToEnds(point, _start, _end, param);
}

int SpecialAngle(const QEBQZLineBdH &first, const QEBQZLineBdH &second, const double &tolerance) {
    if (first.IsNull() || second.IsNull())
        return RELATION_NONE;
    // Neither the limits nor the sense of the lines plays a part here.
    return SpecialAngle(first->GetDirection(), second->GetDirection(), tolerance);
}

// Inherited behaviour under names of this class, which hosts link against.

void QEBQZLineBd::ApplyTransfo(QEBQZMathTransformation &transformation) {
    QEBQZCurveBd::ApplyTransfo(transformation);
}

void QEBQZLineBd::ModifyAfter() { QEBQZCurveBd::ModifyAfter(); }
