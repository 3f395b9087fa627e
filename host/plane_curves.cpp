/*
 * Evaluates, maps and copies the plane curves: lines, conics and chains of quintic Bézier arcs.
 * `Eval` takes an arc number from `GetArcAfter` and passes it to `EvalOnArc`; the base class
 * answers such questions for a curve of one arc, and the spline overrides them. A conic is
 * computed in its normal form and then carried to its place by `_placement`, so a transformation
 * changes nothing else in it. `Transform` leaves the parameter and the limits alone, and checks
 * the map before it changes anything.
 */
#include "host/plane_curves.h"

#include "host/errors.h"

#include <algorithm>
#include <functional>

namespace {

/// How far the open curves reach at most; for the hyperbola that is some 4,000 times its radii.
constexpr double LINE_REACH = 1e6;
constexpr double PARABOLA_REACH = 1e6;
constexpr double HYPERBOLA_REACH = 9.0;

/// The pieces of an arc whose shape is not known, and how far one may turn where it is.
constexpr int PIECES_OF_ANY_ARC = 16;
constexpr double TURN_OF_A_PIECE = 0.15;

// Hands the size back so that constructors can check it within their initialiser lists. NaN fails
// the test for finiteness.
double checked_size(double size) {
    host_require(std::isfinite(size) && size > QEBEpsilon, "a curve has no extent");
    return size;
}

/// From -`reach` to `reach`, and further where the limits already go further.
QEBCrvLimits at_least(QEBCrvLimits limits, double reach) {
    return {std::min(limits.low, -reach), std::max(limits.high, reach)};
}

// The spline's constructor calls this while its base is initialised, before the knots are moved
// into `_knots`. The count is tested first because an empty vector has no `front` or `back`.
QEBCrvLimits span_of(const std::vector<double> &knots) {
    host_require(knots.size() >= 2, "a spline has no arc");
    return {knots.front(), knots.back()};
}

} // namespace

// Every curve

QEBPCurve::QEBPCurve(QEBCrvLimits limits) { SetLimits(limits); }

void QEBPCurve::SetLimits(QEBCrvLimits limits) {
    // Testing the difference refuses NaN and infinite limits together. Equal limits pass, and
    // after a refusal the old ones still stand.
    host_require(std::isfinite(limits.high - limits.low) && limits.low <= limits.high, "limits must rise");
    _limits = limits;
}

QEBMathPoint QEBPCurve::EvalInSpace(double t) const { return _Lift(Eval(t).point); }

bool QEBPCurve::KeepsLimits() const { return false; }

double QEBPCurve::GetPeriod() const { return 0.0; }

int QEBPCurve::GetArcAfter(double) const { return 1; }

int QEBPCurve::GetArcBefore(double) const { return 1; }

// A single arc spans all that there is of the curve, not just its current limits.
QEBCrvLimits QEBPCurve::GetArcLimits(int) const { return GetMaxLimits(); }

int QEBPCurve::GetLeastPieces(int) const { return PIECES_OF_ANY_ARC; }

std::optional<QEBSurLimits> QEBPCurve::GetArcHull(int) const { return std::nullopt; }

QEBIForeignPCurve::~QEBIForeignPCurve() = default;

// Line

QEBPLine::QEBPLine(QEBSurParam start, QEBSurParam end)
    : QEBPCurve({0.0, checked_size((end - start).Norm())}), _origin(start),
      _velocity((end - start) * (1.0 / GetLimits().high)) {}

// The velocity has unit length when the line is made: from (0, 0) to (3, 4) the limits are 0 to 5
// and the velocity is (0.6, 0.8), so t = 2.5 gives (1.5, 2).
QEBCrvEvaluation QEBPLine::EvalOnArc(int, double t) const {
    return {_origin + _velocity * t, _velocity, {}, {}};
}

QEBCrvLimits QEBPLine::GetMaxLimits() const { return at_least(GetLimits(), LINE_REACH); }

int QEBPLine::GetLeastPieces(int) const { return 1; }

void QEBPLine::Transform(const QEBMathTransformation2D &map) {
    host_require(map.IsRegular(), "the map is singular");
    _origin = map.MapPoint(_origin);
    // Not brought back to unit length, so that every point keeps its parameter: after doubling,
    // the line runs two units per unit of t.
    _velocity = map.MapVector(_velocity);
}

std::unique_ptr<QEBPCurve> QEBPLine::Clone() const { return std::make_unique<QEBPLine>(*this); }

// Conics

QEBPConic::QEBPConic(QEBSurParam centre, double axis_angle, QEBCrvLimits limits)
    : QEBPCurve(limits), _placement(QEBMathTransformation2D::Placement(centre, axis_angle)) {
    host_require(_placement.IsRegular(), "the place of a conic is not finite");
}

QEBCrvEvaluation QEBPConic::EvalOnArc(int, double t) const {
    const QEBCrvEvaluation normal = _EvalNormalForm(t);
    return {_placement.MapPoint(normal.point), _placement.MapVector(normal.first),
            _placement.MapVector(normal.second), _placement.MapVector(normal.third)};
}

void QEBPConic::Transform(const QEBMathTransformation2D &map) {
    // `_GetScale` reads one axis of the placement and applies it to every radius, which holds only
    // while both axes are stretched alike.
    host_require(map.IsSimilarity(), "a conic takes only similarities");
    _placement = map * _placement;
}

QEBPEllipse::QEBPEllipse(QEBSurParam centre, double axis_angle, double major_radius, double minor_radius,
                         double start_angle, double end_angle)
    : QEBPConic(centre, axis_angle,
                {0.0, std::hypot(major_radius, minor_radius) * (end_angle - start_angle)}),
      _major_radius(checked_size(major_radius)), _minor_radius(checked_size(minor_radius)),
      _start_angle(start_angle), _parameter_per_angle(std::hypot(major_radius, minor_radius)) {}

// The point is measured from the centre, so differentiating twice just multiplies by -rate². With
// radii 4 and 3 the rate is 1/5, and at angle 0 the second derivative is (-0.16, 0).
QEBCrvEvaluation QEBPEllipse::_EvalNormalForm(double t) const {
    const double cosine = std::cos(GetAngle(t));
    const double sine = std::sin(GetAngle(t));
    const double rate = 1.0 / _parameter_per_angle;
    const QEBMathVector2D point{_major_radius * cosine, _minor_radius * sine};
    const QEBMathVector2D first{-_major_radius * sine * rate, _minor_radius * cosine * rate};
    return {point, first, point * (-rate * rate), first * (-rate * rate)};
}

QEBCrvLimits QEBPEllipse::GetMaxLimits() const { return {0.0, GetPeriod()}; }

// Transformations do not change this: radii 4 and 3 give 10π, however much the ellipse is scaled
// later.
double QEBPEllipse::GetPeriod() const { return QEB2PI * _parameter_per_angle; }

std::unique_ptr<QEBPCurve> QEBPEllipse::Clone() const { return std::make_unique<QEBPEllipse>(*this); }

QEBPCircle::QEBPCircle(QEBSurParam centre, double radius, double start_angle, double end_angle)
    : QEBPEllipse(centre, 0.0, radius, radius, start_angle, end_angle) {}

// The inherited `Clone` would return a plain `QEBPEllipse`, and the copy would no longer be a
// circle.
std::unique_ptr<QEBPCurve> QEBPCircle::Clone() const { return std::make_unique<QEBPCircle>(*this); }

QEBPHyperbola::QEBPHyperbola(QEBSurParam centre, double axis_angle, double radius, double imaginary_radius,
                             QEBCrvLimits limits)
    : QEBPConic(centre, axis_angle, limits), _radius(checked_size(radius)),
      _imaginary_radius(checked_size(imaginary_radius)) {}

// Cosh and sinh are each other's derivatives, so the second derivative equals the point and the
// third equals the first.
QEBCrvEvaluation QEBPHyperbola::_EvalNormalForm(double t) const {
    const QEBMathVector2D point{_radius * std::cosh(t), _imaginary_radius * std::sinh(t)};
    const QEBMathVector2D first{_radius * std::sinh(t), _imaginary_radius * std::cosh(t)};
    return {point, first, point, first};
}

QEBCrvLimits QEBPHyperbola::GetMaxLimits() const { return at_least(GetLimits(), HYPERBOLA_REACH); }

std::unique_ptr<QEBPCurve> QEBPHyperbola::Clone() const { return std::make_unique<QEBPHyperbola>(*this); }

QEBPParabola::QEBPParabola(QEBSurParam apex, double axis_angle, double focal, QEBCrvLimits limits)
    : QEBPConic(apex, axis_angle, limits), _focal(checked_size(focal)) {}

// With a focal of 2, t = 4 gives the point (4, 4), the first derivative (2, 1) and the second
// (0.5, 0).
QEBCrvEvaluation QEBPParabola::_EvalNormalForm(double t) const {
    return {{t * t / (2.0 * _focal), t}, {t / _focal, 1.0}, {1.0 / _focal, 0.0}, {}};
}

QEBCrvLimits QEBPParabola::GetMaxLimits() const { return at_least(GetLimits(), PARABOLA_REACH); }

std::unique_ptr<QEBPCurve> QEBPParabola::Clone() const { return std::make_unique<QEBPParabola>(*this); }

// Spline

QEBPSpline::QEBPSpline(std::vector<double> knots, std::vector<QEBQuinticArc> arcs)
    : QEBPCurve(span_of(knots)), _knots(std::move(knots)), _arcs(std::move(arcs)) {
    // Must come before the loop, which reads the knot after each arc. With at least two knots
    // ensured by `span_of`, it also means that there is an arc.
    host_require(_knots.size() == _arcs.size() + 1, "a spline has one knot more than arcs");
    for (std::size_t arc = 0; arc < _arcs.size(); ++arc) {
        // Equal knots are refused too, because `EvalOnArc` divides by the length of the arc's
        // range.
        host_require(_knots[arc] < _knots[arc + 1], "knots must rise");
        host_require(std::ranges::all_of(_arcs[arc], std::mem_fn(&QEBSurParam::IsFinite)),
                     "a control point is not finite");
        // Only the points must meet; the derivatives may jump at a joint, which is why the arcs
        // before and after it are told apart.
        host_require(arc == 0 || (_arcs[arc].front() - _arcs[arc - 1].back()).Norm() <= QEBSqrtEpsg,
                     "the arcs of a spline must meet");
    }
}

QEBCrvEvaluation QEBPSpline::EvalOnArc(int arc, double t) const {
    // Also checks the arc number, so it has to come before `_arcs` is indexed.
    const auto [low, high] = GetArcLimits(arc);
    // Not clamped to 0 to 1: outside its knots the arc's polynomial simply continues, as the first
    // and last arcs need.
    const double fraction = (t - low) / (high - low);

    // De Casteljau's triangle ends in the point. The differences within the rows before it give the
    // derivatives.
    QEBQuinticArc row = _arcs[static_cast<std::size_t>(arc - 1)];
    // Works in place. The index must rise, since each entry still needs the old value of the next
    // one.
    const auto shorten_to = [&](std::size_t count) {
        for (std::size_t i = 0; i < count; ++i)
            row[i] = row[i] * (1.0 - fraction) + row[i + 1] * fraction;
    };
    const double rate = 1.0 / (high - low);
    QEBCrvEvaluation result;
    shorten_to(5);
    shorten_to(4);
    // Four points are left here, and 60 is 5 · 4 · 3 for degree five. Each derivative must be
    // taken before the next shortening overwrites its row. Control values 0, 1, 2, 3, 4, 5 over a
    // range of 2 give a first derivative of 1 · 5 · 0.5 = 2.5.
    result.third = (row[3] - row[0] + (row[1] - row[2]) * 3.0) * (60.0 * rate * rate * rate);
    shorten_to(3);
    result.second = (row[2] - row[1] - (row[1] - row[0])) * (20.0 * rate * rate);
    shorten_to(2);
    result.first = (row[1] - row[0]) * (5.0 * rate);
    shorten_to(1);
    result.point = row[0];
    return result;
}

QEBCrvLimits QEBPSpline::GetMaxLimits() const { return span_of(_knots); }

// Only inner knots are searched, so parameters outside fall to the first or last arc. With knots
// 0, 1, 3, t = 1 gives arc 2, t = -4 arc 1 and t = 9 arc 2.
int QEBPSpline::GetArcAfter(double t) const {
    return static_cast<int>(std::upper_bound(_knots.begin() + 1, _knots.end() - 1, t) - _knots.begin());
}

// Differs from `GetArcAfter` only exactly on an inner knot: with knots 0, 1, 3, t = 1 gives arc 1.
int QEBPSpline::GetArcBefore(double t) const {
    return static_cast<int>(std::lower_bound(_knots.begin() + 1, _knots.end() - 1, t) - _knots.begin());
}

QEBCrvLimits QEBPSpline::GetArcLimits(int arc) const {
    host_require(arc >= 1 && arc <= GetNumberOfArcs(), "no such arc");
    const auto end = static_cast<std::size_t>(arc);
    return {_knots[end - 1], _knots[end]};
}

// An arc turns no more than its control polygon.
int QEBPSpline::GetLeastPieces(int arc) const {
    const QEBQuinticArc &points = _arcs[static_cast<std::size_t>(arc - 1)];
    double turn = 0.0;
    for (std::size_t i = 2; i < points.size(); ++i) {
        const QEBMathVector2D before = points[i - 1] - points[i - 2], after = points[i] - points[i - 1];
        // A corner of a right angle or more, or a leg of no length, has no usable tangent, and the
        // division below would fail.
        if (before.Dot(after) <= 0.0)
            return PIECES_OF_ANY_ARC;
        // Adds tangents of the corner angles. A tangent is never less than its angle here, so the
        // turn is overestimated rather than missed.
        turn += std::abs(before.Cross(after)) / before.Dot(after);
    }
    // The comparison comes before the cast, so that a huge turn cannot overflow the int. A turn of
    // 0.4 gives 1 + 2 = 3 pieces; from 2.25 on it is 16.
    return turn < (PIECES_OF_ANY_ARC - 1) * TURN_OF_A_PIECE ? 1 + static_cast<int>(turn / TURN_OF_A_PIECE)
                                                            : PIECES_OF_ANY_ARC;
}

// Between its knots a Bézier arc stays within the hull of its control points, so the box encloses
// it but may be too large: v values 0, 0, 1, 1, 0, 0 give a top of 1, while the arc rises to
// 0.625.
std::optional<QEBSurLimits> QEBPSpline::GetArcHull(int arc) const {
    const QEBQuinticArc &points = _arcs[static_cast<std::size_t>(arc - 1)];
    const auto [left, right] = std::ranges::minmax(points, {}, &QEBSurParam::u);
    const auto [bottom, top] = std::ranges::minmax(points, {}, &QEBSurParam::v);
    return QEBSurLimits{{left.u, bottom.v}, {right.u, top.v}};
}

void QEBPSpline::Transform(const QEBMathTransformation2D &map) {
    host_require(map.IsRegular(), "the map is singular");
    for (QEBQuinticArc &arc : _arcs) {
        for (QEBSurParam &point : arc)
            point = map.MapPoint(point);
    }
}

std::unique_ptr<QEBPCurve> QEBPSpline::Clone() const { return std::make_unique<QEBPSpline>(*this); }

std::unique_ptr<QEBPCurve> QEBPNurbs::Clone() const { return std::make_unique<QEBPNurbs>(*this); }

// Solves the end formulas of `EvalOnArc` for the control points: its factors 5 and 20 return as
// divisors. The third derivatives are not used. For a duration of 10, a start at 0 with first
// derivative 1 and second 0 gives 0, 2, 4.
QEBQuinticArc QEBHermiteArc(const QEBCrvEvaluation &start, const QEBCrvEvaluation &end, double duration) {
    const double step = duration / 5, bend = duration * duration / 20;
    return {start.point,
            start.point + start.first * step,
            start.point + start.first * (2 * step) + start.second * bend,
            end.point - end.first * (2 * step) + end.second * bend,
            end.point - end.first * step,
            end.point};
}
