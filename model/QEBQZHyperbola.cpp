/*
 * Keeps one branch of a hyperbola as a centre, a direction and two radii, and evaluates it with
 * cosh and sinh. Changes made through its setters are stored first and announced by ModifyAfter
 * afterwards. The evaluator, the search for the nearest point and the reported extents share one
 * parameter limit, and the host curves built here use the same parameter, so values pass between
 * them without conversion.
 */
#include "model/QEBQZHyperbola.h"

#include "host/curve_measures.h"
#include "model/conic_extrema.h"
#include "model/curve_arithmetic.h"
#include "model/host_curves.h"

using namespace sketch_solver;

namespace {

// The largest parameter on either side. cosh(9) is about 4052, so the branch ends some four
// thousand radii from its centre. Evaluation, search and extents must agree on it, or a parameter
// found by one would be clamped by another.
constexpr double hyperbola_reach = 9;

} // namespace

QEBQZHyperbola::QEBQZHyperbola(const QEBQZObjectH &work_set) : QEBQZConic(work_set) {}

QEBQZHyperbola::~QEBQZHyperbola() = default;

const QEBQZType &QEBQZHyperbola::Type() const { return QEBQZHyperbola_Type; }

// ==== Data ====

HRESULT QEBQZHyperbola::Create(const QEBQZMathPoint &center, double radius, double imaginary_radius,
                               const QEBQZMathDirection &direction) {
    // Both radii are tested before the first assignment, so a bad second one cannot leave a
    // half-changed shape.
    if (!is_usual_radius(radius) || !is_usual_radius(imaginary_radius))
        return E_INVALIDARG;
    _center = center;
    _direction = direction;
    _radius = radius;
    _imaginary_radius = imaginary_radius;
    ModifyAfter();
    return S_OK;
}

HRESULT QEBQZHyperbola::SetRadius(double radius) {
    if (!is_usual_radius(radius))
        return E_INVALIDARG;
    _radius = radius;
    ModifyAfter();
    return S_OK;
}

HRESULT QEBQZHyperbola::SetImagRadius(double radius) {
    if (!is_usual_radius(radius))
        return E_INVALIDARG;
    _imaginary_radius = radius;
    ModifyAfter();
    return S_OK;
}

double QEBQZHyperbola::GetRadius() const { return _radius; }

double QEBQZHyperbola::GetImagRadius() const { return _imaginary_radius; }

HRESULT QEBQZHyperbola::GetHyperbolaData(double center[2], double direction[2], double *radius,
                                         double *imaginary_radius) const {
    if (!center || !direction || !radius || !imaginary_radius)
        return E_INVALIDARG;
    _center.GetCoord(center);
    _direction.GetCoord(direction);
    *radius = _radius;
    *imaginary_radius = _imaginary_radius;
    return S_OK;
}

HRESULT QEBQZHyperbola::SetHyperbolaData(const double center[2], const double direction[2], double radius,
                                         double imaginary_radius) {
    if (!center || !direction)
        return E_INVALIDARG;
    _center.SetCoord(center);
    _direction.SetCoord(direction);
    _radius = radius;
    _imaginary_radius = imaginary_radius;
    ModifyAfter();
    return S_OK;
}

// The square root of 1 + (imaginary / real)^2. Radii 3 and 4 give hypot(4/3, 1) = 5/3.
HRESULT QEBQZHyperbola::GetExcentricity(double *excentricity) const {
    if (!excentricity)
        return E_INVALIDARG;
    *excentricity = std::hypot(_imaginary_radius / _radius, 1.0);
    return S_OK;
}

void QEBQZHyperbola::ApplyTransfo(QEBQZMathTransformation &transformation) {
    // The radii are passed by address so that they can change together with the placement.
    _Transform(transformation, {&_radius, &_imaginary_radius});
}

int QEBQZHyperbola::GetSizeOfData() const { return _PlacementSize + 2; }

// The radii must be listed in the same order as in PutData, and GetSizeOfData must count them;
// otherwise saved data would come back with the radii exchanged.
void QEBQZHyperbola::GetData(double *data) const { _GetData(data, {_radius, _imaginary_radius}); }

void QEBQZHyperbola::PutData(const double *data) { _PutData(data, {&_radius, &_imaginary_radius}); }

HRESULT QEBQZHyperbola::GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry, double from,
                                          double to) const {
    // The host gets the direction as an angle from QEBQZMathI. The limits go through unchanged.
    return make_result_geometry(plane, geometry, [&](QEBGeoFactory &factory) {
        return factory.CreatePHyperbola(plane, to_host(_center), QEBQZMathI.AngleTo(_direction), _radius,
                                        _imaginary_radius, from, to);
    });
}

// ==== As a curve ====

void QEBQZHyperbola::ParametricEvaluator(const double &param, double *point, double *first, double *second,
                                         double *third) const {
    // A parameter of 12 is evaluated as 9. The derivatives are then those of the end point and do
    // not drop to zero.
    const double w = std::clamp(param, -hyperbola_reach, hyperbola_reach);
    const QEBQZMathVector real = _radius * _direction, imaginary = _imaginary_radius * _direction.Normal();
    // Differentiating swaps cosh and sinh, so the second derivative is the ray again and the third
    // is the velocity. At w = 0 the ray is the real radius along the direction, and the velocity
    // is the imaginary radius along the normal.
    const QEBQZMathVector ray = std::cosh(w) * real + std::sinh(w) * imaginary;
    const QEBQZMathVector velocity = std::sinh(w) * real + std::cosh(w) * imaginary;
    write_optional(point, _center + ray);
    write_optional(first, velocity);
    write_optional(second, ray);
    write_optional(third, velocity);
}

// The feet are the roots of a quartic, but its closed form loses them along the asymptotes.
double QEBQZHyperbola::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    QEBPointCurveDistance nearest;
    std::ignore = in_host_context([&] {
        const QEBPHyperbola branch(to_host(_center), QEBQZMathI.AngleTo(_direction), _radius,
                                   _imaginary_radius, {-hyperbola_reach, hyperbola_reach});
        nearest = QEBNearestOnCurve(branch, to_host(point));
    });
    param = nearest.parameter;
    // Measured again with this class's own evaluator, so the distance returned belongs to exactly
    // the parameter handed back.
    return distance_from_square(point.SquareDistanceTo(PointAt(param)));
}

QEBQZMathBox QEBQZHyperbola::GetBoundingBox_par(const double &from, const double &to) const {
    const auto [low, high] = std::minmax(from, to);
    const double dx = _direction.GetX(), dy = _direction.GetY();
    // Each coordinate is a cosh(w) + b sinh(w), with the pair a, b passed per axis. For direction
    // (1, 0) and radii 2 and 3 the offsets are 2 cosh(w) and 3 sinh(w). From -1 to 1 the first is
    // smallest at w = 0, inside the range, so the two end points alone would not give the box.
    return box_about(_center, EvalExtremaH(_radius * dx, -_imaginary_radius * dy, low, high),
                     EvalExtremaH(_radius * dy, _imaginary_radius * dx, low, high));
}

HRESULT QEBQZHyperbola::GetParamExtents(double *low, double *high) const {
    if (!low || !high)
        return E_INVALIDARG;
    *low = -hyperbola_reach;
    *high = hyperbola_reach;
    return S_OK;
}
