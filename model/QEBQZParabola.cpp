/*
 * Holds a parabola as a centre, an axis direction and one focal parameter, and works out points,
 * distances, boxes and the host's curve from these on demand, with nothing cached in this class.
 * Create and SetParabolaData store the three values and then call ModifyAfter, so a notice finds
 * them already consistent. The distance query solves a cubic for its candidates and measures them
 * with the evaluator. The data calls and the transformation go through the base, which is handed
 * the focal parameter along with them.
 */
#include "model/QEBQZParabola.h"

#include "model/QEBQZMathEquation.h"
#include "model/conic_extrema.h"
#include "model/curve_arithmetic.h"
#include "model/host_curves.h"

using namespace sketch_solver;

QEBQZParabola::QEBQZParabola(const QEBQZObjectH &work_set) : QEBQZConic(work_set) {}

QEBQZParabola::~QEBQZParabola() = default;

const QEBQZType &QEBQZParabola::Type() const { return QEBQZParabola_Type; }

// ==== Data ====

HRESULT QEBQZParabola::Create(const QEBQZMathPoint &center, double focal,
                              const QEBQZMathDirection &direction) {
    // Written as a negation so that NaN, which fails every comparison, is refused as well as zero
    // and negative values. The test stands before the first assignment, so a refused call changes
    // nothing.
    if (!(focal > 0) || std::isinf(focal))
        return E_INVALIDARG;
    _center = center;
    _direction = direction;
    _focal = focal;
    ModifyAfter();
    return S_OK;
}

// The stored centre and direction are passed back in, so the check and the notice of Create apply
// here too.
HRESULT QEBQZParabola::SetFocal(double focal) { return Create(_center, focal, _direction); }

double QEBQZParabola::GetFocal() const { return _focal; }

HRESULT QEBQZParabola::GetParabolaData(double center[2], double direction[2], double *focal) const {
    if (!center || !direction || !focal)
        return E_INVALIDARG;
    _center.GetCoord(center);
    _direction.GetCoord(direction);
    *focal = _focal;
    return S_OK;
}

HRESULT QEBQZParabola::SetParabolaData(const double center[2], const double direction[2], double focal) {
    if (!center || !direction)
        return E_INVALIDARG;
    _center.SetCoord(center);
    _direction.SetCoord(direction);
    _focal = focal;
    ModifyAfter();
    return S_OK;
}

HRESULT QEBQZParabola::GetExcentricity(double *excentricity) const {
    if (!excentricity)
        return E_INVALIDARG;
    *excentricity = 1;
    return S_OK;
}

// The focal parameter goes by address, so the base can write it together with the placement.
void QEBQZParabola::ApplyTransfo(QEBQZMathTransformation &transformation) {
    _Transform(transformation, {&_focal});
}

// The one value after the placement is the focal parameter; this count must agree with the lists
// in GetData and PutData.
int QEBQZParabola::GetSizeOfData() const { return _PlacementSize + 1; }

void QEBQZParabola::GetData(double *data) const { _GetData(data, {_focal}); }

void QEBQZParabola::PutData(const double *data) { _PutData(data, {&_focal}); }

// The host's parameter is the distance from the axis, and its focal value half of ours.
HRESULT QEBQZParabola::GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry, double from,
                                         double to) const {
    // A point at w lies focal * w from the axis, so both limits are multiplied by the focal
    // parameter. With focal 2, limits -1 and 3 become -2 and 6, and the host's focal value is 1.
    return make_result_geometry(plane, geometry, [&](QEBGeoFactory &factory) {
        return factory.CreatePParabola(plane, to_host(_center), QEBQZMathI.AngleTo(_direction), _focal / 2,
                                       _focal * from, _focal * to);
    });
}

// ==== As a curve ====

void QEBQZParabola::ParametricEvaluator(const double &param, double *point, double *first, double *second,
                                        double *third) const {
    // Both vectors carry the factor focal, so the lines below are plain polynomials in the
    // parameter. With focal 2 and parameter 3 the point lies 18 along the axis and 6 across it,
    // and the first derivative is 12 along and 2 across.
    const QEBQZMathVector along = _focal * _direction, across = _focal * _direction.Normal();
    write_optional(point, _center + param * (param * along + across));
    write_optional(first, 2 * param * along + across);
    write_optional(second, 2 * along);
    write_optional(third, QEBQZMathO);
}

double QEBQZParabola::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    // The feet are the roots of w^3 + linear w + constant.
    const QEBQZMathVector offset = _center - point;
    // Setting the derivative of the squared distance to zero and dividing by 2 focal^2 gives this
    // cubic. For focal 1, the centre at the origin, the direction along x and the point (3, 0),
    // linear is -2.5 and constant 0, so the feet are 0 and about 1.58 and -1.58.
    const double linear = offset * _direction / _focal + 0.5, constant = (_direction ^ offset) / (2 * _focal);
    double feet[3];
    const int count = QEBQZMathEquation3(feet, 0, linear, constant);
    double least = QEBdoubleMax;
    param = 0;
    for (int i = 0; i < count; ++i) {
        // A foot may be a local maximum, so each one is measured. In the example above foot 0
        // gives 9 and the other two give 2.75. The strict comparison keeps the first of equal
        // feet.
        if (const double square = point.SquareDistanceTo(PointAt(feet[i])); square < least) {
            least = square;
            param = feet[i];
        }
    }
    return distance_from_square(least);
}

QEBQZMathBox QEBQZParabola::GetBoundingBox_par(const double &from, const double &to) const {
    // The limits may come in either order.
    const auto [low, high] = std::minmax(from, to);
    // The normal is (-dy, dx), so x changes by dx w^2 - dy w and y by dy w^2 + dx w. Each
    // coordinate is a quadratic of its own, whose extremes may lie inside the range and not just
    // at its ends.
    const double dx = _focal * _direction.GetX(), dy = _focal * _direction.GetY();
    return box_about(_center, EvalExtremaP(dx, -dy, low, high), EvalExtremaP(dy, dx, low, high));
}

// Solves focal w^2 = model size for w. A model size of 1000 and a focal parameter of 10 give -10
// and 10, where the curve is 1000 along its axis and 100 away from it.
HRESULT QEBQZParabola::GetParamExtents(double *low, double *high) const {
    if (!low || !high)
        return E_INVALIDARG;
    *high = std::sqrt(QEBQZTolerance::GetModelSize() / _focal);
    *low = -*high;
    return S_OK;
}
