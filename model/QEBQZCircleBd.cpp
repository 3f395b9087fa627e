/*
 * Puts limits and a sense on a QEBQZCircle support. The creators first give the support its new
 * circle and only then set the limits, because for arcs through points the limits are parameters
 * measured on that circle. `_LimitTo` does this for the three-point and tangent arcs, while the
 * other setters pass their status and limits to `_SupportChanged`.
 */
#include "model/QEBQZCircleBd.h"

#include "model/curve_arithmetic.h"

using namespace sketch_solver;

// The base is told not to make its own support, since `_Circle` casts the support to QEBQZCircle
// without a check.
QEBQZCircleBd::QEBQZCircleBd(const QEBQZObjectH &work_set) : QEBQZEllipseBd(work_set, /*without_support=*/1) {
    _freedoms = FREE_POSITION | FREE_RADIUS;
    _CreateSupport<QEBQZCircle>(work_set);
}

QEBQZCircleBd::~QEBQZCircleBd() = default;

const QEBQZType &QEBQZCircleBd::Type() const { return QEBQZCircleBd_Type; }

HRESULT QEBQZCircleBd::Create(const QEBQZMathPoint &center, double radius, double start, double end,
                              const QEBQZMathDirection &direction) {
    const HRESULT status = _Circle().Create(center, radius, direction);
    // Angles are given counter-clockwise, so an earlier clockwise sense must go, but only once the
    // circle has been accepted.
    if (SUCCEEDED(status))
        _sense = 1;
    return _SupportChanged(status, &start, &end);
}

HRESULT QEBQZCircleBd::Create(const QEBQZMathPoint &center, double radius) {
    return Create(center, radius, 0, QEB2PI, QEBQZMathI);
}

HRESULT QEBQZCircleBd::Set3PointsArc(const QEBQZMathPoint &begin, const QEBQZMathPoint &middle,
                                     const QEBQZMathPoint &end, int arc) {
    // Copies, since one of the points may be this circle's own centre.
    const QEBQZMathPoint first = begin, last = end;
    // Taken before the support changes, for the reason above. For (0, 0), (1, 1), (2, 0) the cross
    // product is -2, so the arc runs clockwise. `middle` needs no copy: `Create` has finished with
    // it before it writes the centre.
    const bool turns_left = ((middle - begin) ^ (end - middle)) > 0;
    if (const HRESULT status = _Circle().Create(first, middle, last); FAILED(status))
        return status;
    _LimitTo(first, last, turns_left, arc);
    return S_OK;
}

HRESULT QEBQZCircleBd::SetTangentArc(const QEBQZMathPoint &begin, const QEBQZMathDirection &tangent,
                                     const QEBQZMathPoint &end, int arc) {
    const QEBQZMathPoint first = begin, last = end;
    const QEBQZMathVector chord = last - first;
    const double to_the_left = tangent ^ chord;
    // Written as a negation so that a NaN fails too.
    if (!(std::abs(to_the_left) >= _GetTolAngle()))
        return E_FAIL;
    // So flat an arc has a radius beyond every bound.
    if (std::abs(to_the_left) <= QEBEpsg * chord.Norm())
        return E_INVALIDARG;

    // The centre lies on the normal at the begin, as far from the end as from the begin.
    const double signed_radius = chord.SquareNorm() / (2 * to_the_left);
    // For a begin at (0, 0), tangent (1, 0) and end (2, 2), the squared chord is 8 and the offset
    // 2, so the signed radius is 2 and the centre (0, 2). An end on the right gives a negative
    // value, which puts the centre on that side.
    double center[2];
    (first + signed_radius * tangent.Normal()).GetCoord(center);
    _Circle().SetCircleData(center, std::abs(signed_radius));
    // A centre to the left of the tangent means counter-clockwise travel.
    _LimitTo(first, last, to_the_left > 0, arc);
    return S_OK;
}

double QEBQZCircleBd::GetRadius() const { return _Circle().GetRadius(); }

void QEBQZCircleBd::_LimitTo(const QEBQZMathPoint &begin, const QEBQZMathPoint &end, bool counter_clockwise,
                             int arc) {
    if (arc == 1) {
        // Called for the parameters alone; the returned distances are not used. The support must
        // already carry the new circle.
        _support->EvalDistance(begin, _start);
        _support->EvalDistance(end, _end);
        _sense = counter_clockwise ? 1 : -1;
    } else {
        // A whole circle keeps the sense it had.
        _start = 0;
        _end = QEB2PI;
    }
    ModifyAfter();
}

HRESULT QEBQZCircleBd::SetRadius(double radius, int strict) {
    return _SupportChanged(_Circle().SetRadius(radius, strict));
}

HRESULT QEBQZCircleBd::GetCircleData(double center[2], double *radius) const {
    return _Circle().GetCircleData(center, radius);
}

HRESULT QEBQZCircleBd::SetCircleData(const double center[2], double radius, const double *start,
                                     const double *end) {
    return _SupportChanged(_Circle().SetCircleData(center, radius), start, end);
}

double QEBQZCircleBd::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    // Must come first, as it fills in `param`. Its distance is to the full circle and counts only
    // if the parameter can be brought onto the arc; otherwise the ends of the arc decide.
    const double distance = _support->EvalDistance(point, param);
    return _BringOntoArc(param) ? distance : _DistanceToArcEnds(point, param);
}
