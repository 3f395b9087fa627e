/*
 * Keeps an unbounded line as an origin and a direction, with the parameter counted as signed
 * length from the origin. That makes lengths, distances and samples simple sums and products.
 * Create, SetLineData and PutData all end in CreateInfinite, which stores both values and then
 * calls ModifyAfter. Create also decides where parameter 0 lies, which affects the parameters that
 * the other methods take and return.
 */
#include "model/QEBQZLine.h"

#include "host/environment.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZTolerance.h"
#include "model/curve_arithmetic.h"
#include "model/curve_samples.h"
#include "model/host_curves.h"

using namespace sketch_solver;

// Read once, when the program's statics are initialised, so a later change of the variable has no
// effect. Create tests the pointer and not the text, so even a value of 0 counts as set.
const char *const QEBQZLine::_OLD_PARAMETRAGE = QEBGetEnv("OLD_LINE_PARAM");

QEBQZLine::QEBQZLine(const QEBQZObjectH &work_set) : QEBQZCurve(work_set) {}

QEBQZLine::~QEBQZLine() = default;

const QEBQZType &QEBQZLine::Type() const { return QEBQZLine_Type; }

void QEBQZLine::Create(const QEBQZMathPoint &first, const QEBQZMathPoint &second) {
    const QEBQZMathDirection direction = second - first;
    // Puts parameter 0 at the foot of the perpendicular from the coordinate origin. From (3, 4) to
    // (6, 4) the direction is (1, 0), first_param is 3 and the origin becomes (0, 4), so the two
    // points have parameters 3 and 6. With the variable set, the origin is (3, 4) and they have 0
    // and 3.
    const double first_param = _OLD_PARAMETRAGE ? 0 : first * direction;
    CreateInfinite(first - first_param * direction, direction);
}

void QEBQZLine::CreateInfinite(const QEBQZMathPoint &origin, const QEBQZMathDirection &direction) {
    _origin = origin;
    _direction = direction;
    ModifyAfter();
}

const QEBQZMathPoint &QEBQZLine::GetOrigin() const { return _origin; }

const QEBQZMathDirection &QEBQZLine::GetDirection() const { return _direction; }

HRESULT QEBQZLine::GetLineData(double origin[2], double direction[2]) const {
    if (!origin || !direction)
        return E_INVALIDARG;
    _origin.GetCoord(origin);
    _direction.GetCoord(direction);
    return S_OK;
}

HRESULT QEBQZLine::SetLineData(const double origin[2], const double direction[2]) {
    if (!origin || !direction)
        return E_INVALIDARG;
    CreateInfinite(QEBQZMathPoint(origin), QEBQZMathDirection(direction));
    return S_OK;
}

void QEBQZLine::ApplyTransfo(QEBQZMathTransformation &transformation) {
    // Returns before ModifyAfter, so a fixed line announces no change.
    if (!Autorization(PROTECTION_FIXED))
        return;
    transformation.ApplyTransfo(_origin);
    transformation.ApplyTransfo(_direction);
    ModifyAfter();
}

// Two numbers for the origin, then two for the direction, which is why GetData and PutData split
// the array at data + 2.
int QEBQZLine::GetSizeOfData() const { return 4; }

void QEBQZLine::GetData(double *data) const {
    if (data)
        GetLineData(data, data + 2);
}

void QEBQZLine::PutData(const double *data) {
    if (data)
        SetLineData(data, data + 2);
}

HRESULT QEBQZLine::GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const {
    // The host makes a line from two points; far apart, they give its direction accurately.
    constexpr double base_length = 100;
    return make_result_geometry(plane, geometry, [&](QEBGeoFactory &factory) {
        QEBPLine *line =
            factory.CreatePLine(plane, to_host(_origin), to_host(_origin + base_length * _direction));
        // The two points serve to place the line; the limits are then opened as far as the host
        // allows.
        line->SetLimits(line->GetMaxLimits());
        return line;
    });
}

void QEBQZLine::ParametricEvaluator(const double &param, double *point, double *first, double *second,
                                    double *third) const {
    write_optional(point, _origin + param * _direction);
    write_optional(first, _direction);
    write_optional(second, QEBQZMathO);
    write_optional(third, QEBQZMathO);
}

double QEBQZLine::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    // The cross product stays exact far along the line, where |offset|^2 - param^2 cancels.
    const QEBQZMathVector offset = point - _origin;
    // The sign tells the side and is lost in the square. For origin (0, 4), direction (1, 0) and
    // point (3, 9) the offset is (3, 5), aside is -5, the parameter is 3 and the distance is 5.
    const double aside = offset ^ _direction;
    param = offset * _direction;
    return distance_from_square(aside * aside);
}

QEBQZMathBox QEBQZLine::GetBoundingBox() const {
    // A coordinate that does not vary along the line stays at the origin's value, and the other
    // runs to the infinite bound on both sides. A horizontal line at y = 4 gets a flat box at that
    // height. The slope's sign plays no part, so corner(-1) is the lower corner in either
    // direction of travel.
    const auto bound = [](double origin, double slope, double side) {
        return std::abs(slope) < QEBEpsilon ? origin : side * QEBQZTolerance::GetInfinite();
    };
    const auto corner = [&](double side) {
        return QEBQZMathPoint(bound(_origin.GetX(), _direction.GetX(), side),
                              bound(_origin.GetY(), _direction.GetY(), side));
    };
    return {corner(-1), corner(1)};
}

QEBQZMathBox QEBQZLine::GetBoundingBox_par(const double &from, const double &to) const {
    // The box begins as one point and grows to hold the other, so from may be greater than to.
    const QEBQZMathPoint start = PointAt(from);
    QEBQZMathBox box(start, start);
    box.AddInside(PointAt(to));
    return box;
}

// The parameter is itself a length, so a negative length steps backwards.
HRESULT QEBQZLine::GetParamAtLength(double from, double length, double *param) const {
    if (!param)
        return E_INVALIDARG;
    *param = from + length;
    return S_OK;
}

// The result is signed: from 5 to 2 it is -3.
HRESULT QEBQZLine::GetLengthAtParam(double from, double to, double *length) const {
    if (!length)
        return E_INVALIDARG;
    *length = to - from;
    return S_OK;
}

HRESULT QEBQZLine::GetDiscretisation(const double &from, const double &to, const double &, int *count,
                                     double **params, double **points) const {
    // A range shorter than QEBEpsilon is refused, since its two samples would practically
    // coincide. The unnamed tolerance is not needed, because two points describe a straight piece
    // exactly.
    if (!curve_samples::prepare_outputs(count, params, points) || std::abs(to - from) < QEBEpsilon)
        return E_INVALIDARG;
    curve_samples ends(2);
    ends.set(0, from, PointAt(from));
    ends.set(1, to, PointAt(to));
    // The samples are given up to the caller's pointers here, so ends must not be used afterwards.
    std::move(ends).hand_over(*count, params, points);
    return S_OK;
}

int SpecialAngle(const QEBQZLineH &first, const QEBQZLineH &second, const double &tolerance) {
    if (first.IsNull() || second.IsNull())
        return RELATION_NONE;
    // Just the directions are compared, so parallel lines that lie apart give the same answer as
    // coincident ones.
    return SpecialAngle(first->GetDirection(), second->GetDirection(), tolerance);
}
