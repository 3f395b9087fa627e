/*
 * Evaluates an ellipse as its center plus cos(t) times the major radius along the direction plus
 * sin(t) times the minor radius along the normal. Either radius may be the longer one, so code
 * that needs the longer one compares them first. Points, boxes and samples follow from this
 * formula, while arc lengths are measured on a temporary host ellipse and the nearest point comes
 * from feet_on_ellipse. Create, _SetRadii and SetEllipseData store their values and end in
 * ModifyAfter.
 */
#include "model/QEBQZEllipse.h"

#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZTolerance.h"
#include "model/conic_extrema.h"
#include "model/curve_arithmetic.h"
#include "model/curve_samples.h"
#include "model/ellipse_feet.h"
#include "model/host_curves.h"

#include <algorithm>

using namespace sketch_solver;

namespace {

/// Answers `measure(curve, scale)` of a host ellipse of these radii, whose parameter is `scale` times the
/// angle.
template <class Measure>
HRESULT on_host_ellipse(double major, double minor, Measure measure) {
    HRESULT status = E_FAIL;
    const bool is_measured = in_host_context([&] {
        const QEBPEllipse ellipse({}, 0, major, minor, 0, QEB2PI);
        // Radii 3 and 4 give a scale of 5, so a quarter turn, 1.571, is 7.854 in the host's
        // parameter.
        status = measure(&ellipse, std::hypot(major, minor));
    });
    return is_measured ? status : E_FAIL;
}

/// How many equal steps over `span` keep the chords of a circle within `sag`. An ellipse is a circle of its
/// larger radius, flattened, and flattening only brings chords and arcs closer.
int steps_within_sag(double radius, double span, double sag) {
    constexpr int least = 16, most = 249;
    if (radius < QEBEpsilon)
        return 1;
    if (sag >= radius)
        return least;
    // A step of angle a has a sag of radius times (1 - cos(a / 2)), solved here for a. Radius 10
    // and sag 0.1 give 0.283 per step, so a full turn needs 23 steps; a sag of 1 needs 7 and gets
    // the least, 16. A sag of 0 or below, or one so small that acos yields 0, ends at the most.
    const double needed = sag > 0 ? std::ceil(span / (2 * std::acos(1 - sag / radius))) : most;
    return needed < most ? std::max(static_cast<int>(needed), least) : most;
}

} // namespace

QEBQZEllipse::QEBQZEllipse(const QEBQZObjectH &work_set) : QEBQZConic(work_set) {}

QEBQZEllipse::~QEBQZEllipse() = default;

const QEBQZType &QEBQZEllipse::Type() const { return QEBQZEllipse_Type; }

// ==== Data ====

HRESULT QEBQZEllipse::Create(const QEBQZMathPoint &center, double major, double minor,
                             const QEBQZMathDirection &direction) {
    if (!is_usual_radius(major) || !is_usual_radius(minor))
        return E_INVALIDARG;
    _center = center;
    _direction = direction;
    _major = major;
    _minor = minor;
    ModifyAfter();
    return S_OK;
}

double QEBQZEllipse::GetMajorRadius() const { return _major; }

double QEBQZEllipse::GetMinorRadius() const { return _minor; }

HRESULT QEBQZEllipse::SetMajorRadius(double radius, int strict) {
    return _SetRadii({&_major}, radius, strict);
}

HRESULT QEBQZEllipse::SetMinorRadius(double radius, int strict) {
    return _SetRadii({&_minor}, radius, strict);
}

HRESULT QEBQZEllipse::_SetRadii(std::initializer_list<double *> radii, double radius, int strict) {
    const bool is_usual = is_usual_radius(radius);
    // An unusual radius is refused when strict, negative or not finite, before anything is stored;
    // otherwise it is stored and S_FALSE tells the caller.
    if (!is_usual && (strict || radius < 0 || !std::isfinite(radius)))
        return E_INVALIDARG;
    for (double *stored : radii)
        *stored = radius;
    ModifyAfter();
    return is_usual ? S_OK : S_FALSE;
}

HRESULT QEBQZEllipse::GetEllipseData(double center[2], double axis[2], double *ratio) const {
    if (!center || !axis || !ratio)
        return E_INVALIDARG;
    // The axis carries both direction and major radius: radii 5 and 3 give a length of 5 and a
    // ratio of 0.6. Equal radii are answered with 1 directly, which avoids 0 / 0 when both are 0.
    _center.GetCoord(center);
    (_major * _direction).GetCoord(axis);
    *ratio = _minor == _major ? 1 : _minor / _major;
    return S_OK;
}

HRESULT QEBQZEllipse::SetEllipseData(const double center[2], const double axis[2], double ratio) {
    if (!center || !axis)
        return E_INVALIDARG;
    _center.SetCoord(center);
    _direction.SetCoord(axis);
    _major = QEBQZMathVector(axis).Norm();
    _minor = _major * ratio;
    ModifyAfter();
    return S_OK;
}

HRESULT QEBQZEllipse::GetExcentricity(double *excentricity) const {
    if (!excentricity)
        return E_INVALIDARG;
    // Equal radii, both 0 included, give 0 without a division. The factored difference of squares
    // loses fewer digits when the radii are close; 5 and 3 give sqrt(2 x 8) / 5 = 0.8.
    const auto [shorter, longer] = std::minmax(_major, _minor);
    *excentricity = shorter == longer ? 0 : std::sqrt((longer - shorter) * (longer + shorter)) / longer;
    return S_OK;
}

void QEBQZEllipse::ApplyTransfo(QEBQZMathTransformation &transformation) {
    _Transform(transformation, {&_major, &_minor});
}

int QEBQZEllipse::GetSizeOfData() const { return _PlacementSize + 2; }

void QEBQZEllipse::GetData(double *data) const { _GetData(data, {_major, _minor}); }

void QEBQZEllipse::PutData(const double *data) { _PutData(data, {&_major, &_minor}); }

HRESULT QEBQZEllipse::_ConvertParamToAngle(double param, double *angle) const {
    if (!angle)
        return E_INVALIDARG;
    *angle = QEBQZMathI.AngleTo(_direction) + param;
    return S_OK;
}

HRESULT QEBQZEllipse::GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry, double from,
                                        double to) const {
    // The main axis of the host's ellipse is always the longer one.
    const double turn = _major < _minor ? QEBPIBY2 : 0;
    // When the minor radius is the longer, the host's axis lies a quarter turn ahead of the
    // direction, so its parameters are a quarter turn smaller.
    const double axis_angle = within_turn(QEBQZMathI.AngleTo(_direction) + turn);
    // With radii 2 and 5, a start at a quarter turn becomes 0, the tip of the longer axis. The end
    // is the start plus the unchanged span, because reducing it as well could collapse a full turn
    // to nothing.
    const double start = within_turn(from - turn);
    return make_result_geometry(plane, geometry, [&](QEBGeoFactory &factory) {
        return factory.CreatePEllipse(plane, to_host(_center), axis_angle, std::max(_major, _minor),
                                      std::min(_major, _minor), start, start + (to - from));
    });
}

// ==== As a curve ====

void QEBQZEllipse::ParametricEvaluator(const double &param, double *point, double *first, double *second,
                                       double *third) const {
    const QEBQZMathVector major_axis = _major * _direction, minor_axis = _minor * _direction.Normal();
    const double cosine = std::cos(param), sine = std::sin(param);
    // Differentiating cosine and sine twice only flips their sign, so ray and velocity serve for
    // all four outputs.
    const QEBQZMathVector ray = cosine * major_axis + sine * minor_axis;
    const QEBQZMathVector velocity = cosine * minor_axis - sine * major_axis;
    write_optional(point, _center + ray);
    write_optional(first, velocity);
    write_optional(second, -ray);
    write_optional(third, -velocity);
}

double QEBQZEllipse::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    param = feet_on_ellipse(*this, point).nearest;
    return distance_from_square(point.SquareDistanceTo(PointAt(param)));
}

HRESULT QEBQZEllipse::GetParamExtents(double *low, double *high) const {
    if (!low || !high)
        return E_INVALIDARG;
    *low = 0;
    *high = QEB2PI;
    return S_OK;
}

double QEBQZEllipse::GetPeriod() const { return QEB2PI; }

QEBQZMathBox QEBQZEllipse::GetBoundingBox() const {
    const double dx = _direction.GetX(), dy = _direction.GetY();
    // Each coordinate varies as A cos(t) + B sin(t), whose peak is hypot(A, B). Radii 5 and 3
    // along (0.6, 0.8) reach hypot(3, 2.4) = 3.84 in x and hypot(4, 1.8) = 4.39 in y.
    const QEBQZMathVector half(std::hypot(_major * dx, _minor * dy), std::hypot(_major * dy, _minor * dx));
    return {_center - half, _center + half};
}

QEBQZMathBox QEBQZEllipse::GetBoundingBox_par(const double &from, const double &to) const {
    const auto [low, high] = std::minmax(from, to);
    const double dx = _direction.GetX(), dy = _direction.GetY();
    return box_about(_center, EvalExtremaE(_major * dx, -_minor * dy, low, high),
                     EvalExtremaE(_major * dy, _minor * dx, low, high));
}

int QEBQZEllipse::IsPeriodic() const { return 1; }

HRESULT QEBQZEllipse::GetParamAtLength(double from, double length, double *param) const {
    if (!param)
        return E_INVALIDARG;
    return on_host_ellipse(_major, _minor, [&](const QEBPCurve *host, double scale) {
        double perimeter = 0, reached = 0;
        HRESULT status = host_length(host, 0, scale * QEB2PI, &perimeter);
        // The remainder drops whole turns and keeps the sign: for a perimeter of 20, a length of
        // 45 becomes 5 and -45 becomes -5.
        if (SUCCEEDED(status))
            status = host_param_at_length(host, scale * from, std::fmod(length, perimeter), &reached);
        if (SUCCEEDED(status))
            *param = within_turn(reached / scale);
        return status;
    });
}

HRESULT QEBQZEllipse::GetLengthAtParam(double from, double to, double *length) const {
    if (!length)
        return E_INVALIDARG;
    return on_host_ellipse(_major, _minor, [&](const QEBPCurve *host, double scale) {
        return host_length(host, scale * from, scale * to, length);
    });
}

HRESULT QEBQZEllipse::GetDiscretisation(const double &from, const double &to, const double &sag, int *count,
                                        double **params, double **points) const {
    const double span = to - from;
    // The negated comparison also refuses a span that is not a number.
    if (!curve_samples::prepare_outputs(count, params, points) || !(std::abs(span) >= QEBEpsilon))
        return E_INVALIDARG;
    const int steps = steps_within_sag(std::max(_major, _minor), std::abs(span), sag);
    curve_samples samples(steps + 1);
    for (int i = 0; i <= steps; ++i) {
        // The last sample takes the end parameter itself, free of rounding; a negative span runs
        // downwards.
        const double param = i == steps ? to : from + span * i / steps;
        samples.set(i, param, PointAt(param));
    }
    std::move(samples).hand_over(*count, params, points);
    return S_OK;
}

// Inherited behaviour under names of this class, which hosts link against.

void QEBQZEllipse::ModifyAfter() { QEBQZConic::ModifyAfter(); }
