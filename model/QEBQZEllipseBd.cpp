/*
 * Models an arc on an ellipse support by two limits and a sense. A change goes to the support
 * first; limits are stored and the notice is sent only if that succeeded. GetParamExtents then
 * turns limits and sense into one counter-clockwise range, on which the angles and distances rest.
 * The support must exist and be a QEBQZEllipse before a forwarding method runs, because _Ellipse
 * reaches it by a static cast.
 */
#include "model/QEBQZEllipseBd.h"

#include "model/curve_arithmetic.h"
#include "model/ellipse_feet.h"

using namespace sketch_solver;

QEBQZEllipseBd::QEBQZEllipseBd(const QEBQZObjectH &work_set, int without_support) : QEBQZConicBd(work_set) {
    _end = QEB2PI;
    _freedoms |= FREE_MAJOR_RADIUS | FREE_MINOR_RADIUS;
    if (!without_support)
        _CreateSupport<QEBQZEllipse>(work_set);
}

QEBQZEllipseBd::~QEBQZEllipseBd() = default;

const QEBQZType &QEBQZEllipseBd::Type() const { return QEBQZEllipseBd_Type; }

// ==== Data ====

HRESULT QEBQZEllipseBd::Create(const QEBQZMathPoint &center, double major, double minor, double start,
                               double end, const QEBQZMathDirection &direction) {
    const HRESULT status = _Ellipse().Create(center, major, minor, direction);
    if (SUCCEEDED(status)) {
        // Stored before _SupportChanged sends the notice, so that listeners see the new limits. An
        // end of 2 pi becomes 0 here, which together with a start of 0 still means the whole
        // ellipse.
        _start = within_turn(start);
        _end = within_turn(end);
    }
    return _SupportChanged(status);
}

HRESULT QEBQZEllipseBd::Create(const QEBQZMathPoint &center, double major, double minor,
                               const QEBQZMathDirection &direction) {
    const double start = 0, end = QEB2PI;
    return _SupportChanged(_Ellipse().Create(center, major, minor, direction), &start, &end);
}

double QEBQZEllipseBd::GetMajorRadius() const { return _Ellipse().GetMajorRadius(); }

double QEBQZEllipseBd::GetMinorRadius() const { return _Ellipse().GetMinorRadius(); }

// S_FALSE, for a radius stored although out of range, counts as success: the notice goes out and
// the caller still gets S_FALSE.
HRESULT QEBQZEllipseBd::SetMajorRadius(double radius, int strict) {
    return _SupportChanged(_Ellipse().SetMajorRadius(radius, strict));
}

HRESULT QEBQZEllipseBd::SetMinorRadius(double radius, int strict) {
    return _SupportChanged(_Ellipse().SetMinorRadius(radius, strict));
}

HRESULT QEBQZEllipseBd::GetEllipseData(double center[2], double axis[2], double *ratio) const {
    return _Ellipse().GetEllipseData(center, axis, ratio);
}

HRESULT QEBQZEllipseBd::SetEllipseData(const double center[2], const double axis[2], double ratio,
                                       const double *start, const double *end) {
    return _SupportChanged(_Ellipse().SetEllipseData(center, axis, ratio), start, end);
}

HRESULT QEBQZEllipseBd::_SupportChanged(HRESULT status, const double *start, const double *end) {
    if (FAILED(status))
        return status;
    if (start)
        _start = within_turn(*start);
    if (end) {
        // Reducing 2 pi gives 0, which is put back to 2 pi so that a full turn from 0 keeps
        // distinct limits. An end of -pi/2 is stored as 3 pi/2.
        const double reduced = within_turn(*end);
        _end = reduced == 0 ? QEB2PI : reduced;
    }
    ModifyAfter();
    return status;
}

// Calls the version of QEBQZCurve directly and so bypasses QEBQZConicBd, since the sense here is
// data and must survive a change of the limits.
void QEBQZEllipseBd::ModifyAfter() { QEBQZCurve::ModifyAfter(); }

// A reflection negates parameters and reverses the running direction. The arc from 0 to pi/2 with
// sense +1 becomes 0 to 3 pi/2 with sense -1, which is the quarter from 3 pi/2 to 2 pi.
void QEBQZEllipseBd::_ReflectLimits() {
    _start = within_turn(-_start);
    _end = within_turn(-_end);
    _sense = -_sense;
}

// ==== Extent ====

HRESULT QEBQZEllipseBd::GetParamExtents(double *low, double *high) const {
    if (!low || !high)
        return E_INVALIDARG;
    // A clockwise arc covers the same points as the counter-clockwise one from its end to its
    // start, hence the swap. Limits 3 pi/2 and pi/2 give 3 pi/2 to 5 pi/2 for +1, but pi/2 to 3
    // pi/2 for -1.
    PeriodicCurve(_sense < 0 ? _end : _start, _sense < 0 ? _start : _end, QEB2PI, *low, *high);
    return S_OK;
}

HRESULT QEBQZEllipseBd::GetStartAngle(double *angle) const {
    if (!angle)
        return E_INVALIDARG;
    double low = 0, high = 0;
    GetParamExtents(&low, &high);
    *angle = QEBQZMathI.AngleTo(GetDirection()) + low;
    // At most one turn is taken off, and a sum of exactly 2 pi stays.
    if (*angle > QEB2PI)
        *angle -= QEB2PI;
    return S_OK;
}

// Adds the sweep to the start angle without reducing it again, so the result is not below the
// start and may pass 2 pi: a start of 3 pi/2 and a sweep of pi give 5 pi/2.
HRESULT QEBQZEllipseBd::GetEndAngle(double *angle) const {
    if (const HRESULT status = GetStartAngle(angle); FAILED(status))
        return status;
    double low = 0, high = 0;
    GetParamExtents(&low, &high);
    *angle += high - low;
    return S_OK;
}

// ==== Distance ====

double QEBQZEllipseBd::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    // The nearer end is the first candidate, so there is an answer even when no foot lies on the
    // arc.
    double distance = _DistanceToArcEnds(point, param);
    const auto try_foot = [&](double foot) {
        if (!_BringOntoArc(foot))
            return;
        // A tie goes to the foot, and the later of two equal feet wins.
        if (const double to_foot = distance_from_square(point.SquareDistanceTo(PointAt(foot)));
            to_foot <= distance) {
            distance = to_foot;
            param = foot;
        }
    };
    const ellipse_feet feet = feet_on_ellipse(_Ellipse(), point);
    // The other foot matters when the nearest one lies off the arc: it can still be closer than
    // both ends.
    if (feet.across)
        try_foot(*feet.across);
    try_foot(feet.nearest);
    return distance;
}

bool QEBQZEllipseBd::_BringOntoArc(double &param) const {
    double low = 0, high = 0;
    GetParamExtents(&low, &high);
    // One turn is enough, as both param and low lie in [0, 2 pi). With extents 3 pi/2 to 5 pi/2,
    // pi/4 becomes 9 pi/4 and is accepted, while pi becomes 3 pi and is refused, leaving param as
    // it was.
    const double from_low = param < low ? param + QEB2PI : param;
    if (from_low > high)
        return false;
    param = from_low;
    return true;
}

double QEBQZEllipseBd::_DistanceToArcEnds(const QEBQZMathPoint &point, double &param) const {
    double low = 0, high = 0;
    GetParamExtents(&low, &high);
    // Passes the ends in running order, start before end, whichever is the lower parameter.
    return _sense < 0 ? _DistanceToEnds(point, high, low, param) : _DistanceToEnds(point, low, high, param);
}

// Inherited behaviour under names of this class, which hosts link against.

void QEBQZEllipseBd::ApplyTransfo(QEBQZMathTransformation &transformation) {
    QEBQZConicBd::ApplyTransfo(transformation);
}
