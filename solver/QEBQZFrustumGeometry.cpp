/*
 * Answers the engine's questions about points, lines, conics and other curves, and carries its
 * solved motions and radii back into the model. The kind that `g_identify` reports decides which
 * readers suit an element. Each callback turns the application pointer back into its element and
 * copies coordinates between the vectors of the model and those of the engine. Writers do not
 * return a refusal to the engine: they leave an undo request with the current constraint manager.
 * General curves are described by the curve that carries them where limits and chords are
 * concerned, but are evaluated through the element itself.
 */
#include "solver/QEBQZFrustumGeometry.h"

#include "host/math_values.h"
#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZSet.h"
#include "model/host_view.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/QEBQZConstraintManager.h"
#include "solver/QEBQZDependence.h"
#include "solver/engine_nodes.h"
#include "solver/procedural_curves.h"

#include <cstring>

using namespace sketch_solver;

namespace {

/// From this version of a curve on, its direction is the chord of its first half, which a closed curve has
/// too.
constexpr int half_chord_version = 1100;
/// A radius beyond the usual range is stored all the same, and reported.
constexpr int not_strict = 0;

vector2 to_engine(const QEBQZMathVector &vector) { return {vector.GetX(), vector.GetY()}; }

/// Lends the model two doubles in place of a vector of the engine that may be null, and copies them back.
class optional_output {
public:
    explicit optional_output(vector2 *target) : _target(target) {}
    // A copy would have a destructor of its own and write its coordinates over the target a second
    // time.
    optional_output(const optional_output &) = delete;
    optional_output &operator=(const optional_output &) = delete;
    ~optional_output() {
        // As a temporary in an argument list, the object lives until the whole call expression
        // ends, so this runs after the model has filled the coordinates. If the model writes
        // nothing, the engine's vector becomes zero.
        if (_target)
            *_target = {_coordinates[0], _coordinates[1]};
    }
    // Null is handed on as null, so the model sees which results are not wanted.
    double *get() { return _target ? _coordinates : nullptr; }

private:
    vector2 *_target;
    double _coordinates[2] = {};
};

void undo_unless_taken(void *geometry, HRESULT status) {
    // Anything but `S_OK` counts as a refusal, including success codes such as `S_FALSE`.
    if (QEBQZConstraintManager *manager = QEBQZConstraintManager::Current(); manager && status != S_OK)
        manager->SetUndoRequest(element_of(geometry));
}

/// Amid what is drawn of the line. The engine judges there on which side of another line it lies: far along
/// its support, where the origin may be, a slight turn of either would decide that.
double drawn_param(const QEBQZLineBd &line) {
    double low, high;
    line.GetParamExtents(&low, &high);
    // A limit beyond the drawing range counts as open. With one open end the limited end is used,
    // since the mean would lie far outside the drawing; otherwise the mean is. Limits 10 and 30
    // give 20; 10 and an open end give 10.
    const bool has_low_end = low > -beyond_drawings(), has_high_end = high < beyond_drawings();
    if (has_low_end != has_high_end)
        return has_low_end ? low : high;
    return (low + high) / 2;
}

// The result always has length 1: where the extents or points cannot be had, or the chord is too
// short to divide by, the fixed upward direction stands in.
vector2 chord_direction(const QEBQZCurveBd &curve) {
    constexpr vector2 fallback{0.0, 1.0};
    const QEBQZCurveH support = curve.GetSupport();
    double params[2], points[4];
    if (FAILED(support->GetParamExtents(&params[0], &params[1])))
        return fallback;
    // On a closed curve with parameters 0 to 8, both ends are the same place and the chord
    // vanishes; halving the range measures from 0 to 4 instead.
    if (curve.GetVersion() >= half_chord_version)
        params[1] = (params[0] + params[1]) / 2;
    if (FAILED(support->GetPointAtParam(2, params, points)))
        return fallback;
    // The points arrive as x, y of the first followed by x, y of the second.
    const vector2 chord{points[2] - points[0], points[3] - points[1]};
    return chord.length_squared() > QEBSquareEpsilon ? chord / chord.length() : fallback;
}

} // namespace

geometry_type_code QEBQZFrustumGeometry::g_identify(void *geometry) {
    const QEBQZElement *element = element_of(geometry);
    // A null pointer is a legitimate question here, so it is answered as a set and does not go
    // through `required_element`.
    if (!element)
        return GRX_SET;
    const QEBQZType &type = element->Type();
    // These are exact matches, not tests for a base type. A curve that is none of the four named
    // kinds falls through to the parametric answer, and whatever is not a curve becomes a set.
    if (type == QEBQZCartesianPoint_Type)
        return GRX_POINT;
    if (type == QEBQZLineBd_Type)
        return GRX_LINE;
    if (type == QEBQZCircleBd_Type)
        return GRX_CIRCLE;
    if (type == QEBQZEllipseBd_Type)
        return GRX_ELLIPSE;
    // The model's sets are never scalable.
    return type.SubtypeOf(QEBQZCurveBd_Type) ? GRX_PARAMETRIC : GRX_SET;
}

void QEBQZFrustumGeometry::point_point(vector2 *position, void *point) {
    if (const auto *element = required_element<QEBQZCartesianPoint>(point))
        *position = to_engine(element->GetPoint());
}

void QEBQZFrustumGeometry::line_point(vector2 *origin, void *line) {
    // The engine gets a place within the drawn part, not the stored origin. A line from the origin
    // along x with limits 10 and 30 answers (20, 0).
    if (const auto *element = required_element<QEBQZLineBd>(line))
        *origin = to_engine(element->GetOrigin() + drawn_param(*element) * element->GetDirection());
}

void QEBQZFrustumGeometry::line_direction(vector2 *direction, void *line) {
    if (const auto *element = required_element<QEBQZLineBd>(line))
        *direction = to_engine(element->GetDirection());
}

// The centre of a circle is read through the ellipse type, so both kinds share one reader.
void QEBQZFrustumGeometry::circle_center(vector2 *centre, void *circle) { ellipse_center(centre, circle); }

double QEBQZFrustumGeometry::circle_radius(void *circle) {
    const auto *element = required_element<QEBQZCircleBd>(circle);
    return element ? element->GetRadius() : 0.0;
}

void QEBQZFrustumGeometry::ellipse_center(vector2 *centre, void *ellipse) {
    if (const auto *element = required_element<QEBQZEllipseBd>(ellipse))
        *centre = to_engine(element->GetCenter());
}

void QEBQZFrustumGeometry::ellipse_direction(vector2 *direction, void *ellipse) {
    if (const auto *element = required_element<QEBQZEllipseBd>(ellipse))
        *direction = to_engine(element->GetDirection());
}

double QEBQZFrustumGeometry::ellipse_major_radius(void *ellipse) {
    const auto *element = required_element<QEBQZEllipseBd>(ellipse);
    return element ? element->GetMajorRadius() : 0.0;
}

double QEBQZFrustumGeometry::ellipse_minor_radius(void *ellipse) {
    const auto *element = required_element<QEBQZEllipseBd>(ellipse);
    return element ? element->GetMinorRadius() : 0.0;
}

void QEBQZFrustumGeometry::transform(const double *matrix, void *geometry) {
    auto *element = required_element<QEBQZGeometry>(geometry);
    if (!element)
        return;
    // Both tests come before anything is moved, so a refused element keeps its place while the
    // manager is asked to undo.
    if (!takes_motion(*element) || would_leave_constraints(*element))
        return undo_unless_taken(geometry, E_FAIL);
    double rows[3][3];
    // `matrix` must hold nine doubles in a row, which fill the array row by row.
    std::memcpy(rows, matrix, sizeof rows);
    QEBQZMathTransformation motion;
    motion.SetTransfoH(rows);
    apply_own_motion(*element, motion);
}

void QEBQZFrustumGeometry::scale_transform(double factor, void *set) {
    if (auto *element = required_element<QEBQZSet>(set))
        element->ApplyScale(factor);
}

void QEBQZFrustumGeometry::set_radius(double radius, void *circle) {
    // A null circle is skipped without an error. As the radius is stored even when it is out of
    // range, the reported status is what gets it undone.
    if (circle)
        undo_unless_taken(circle, element_of<QEBQZCircleBd>(circle)->SetRadius(radius, not_strict));
}

void QEBQZFrustumGeometry::set_major_radius(double radius, void *ellipse) {
    if (ellipse)
        undo_unless_taken(ellipse, element_of<QEBQZEllipseBd>(ellipse)->SetMajorRadius(radius, not_strict));
}

void QEBQZFrustumGeometry::set_minor_radius(double radius, void *ellipse) {
    if (ellipse)
        undo_unless_taken(ellipse, element_of<QEBQZEllipseBd>(ellipse)->SetMinorRadius(radius, not_strict));
}

// Note the order of the outputs: upper comes before lower, and either may be null. The answer is
// nonzero only for an existing curve that is not periodic.
int QEBQZFrustumGeometry::parametric_limits(double *upper, double *lower, void *curve) {
    const auto *element = required_element<QEBQZCurveBd>(curve);
    double low = 0.0, high = 0.0;
    // An arc may lie on a curve with ends of its own. Those move with the solution, so they bound it no more
    // than they bound that curve.
    if (element && FAILED(carrier_of(*element).GetParamExtents(&low, &high)))
        low = high = 0.0;
    if (upper)
        *upper = high;
    if (lower)
        *lower = low;
    return element && !element->IsPeriodic();
}

double QEBQZFrustumGeometry::parametric_period(void *curve) {
    const auto *element = required_element<QEBQZCurveBd>(curve);
    return element ? element->GetPeriod() : 0.0;
}

void QEBQZFrustumGeometry::parametric_direction(vector2 *direction, void *curve) {
    // Conics have a direction of their own; other curves have none to read, so theirs is derived
    // from a chord. The kind is tested first because the cast is unchecked.
    if (const auto *element = required_element<QEBQZCurveBd>(curve))
        *direction = element->IsKindOf(QEBQZConicBd_Type)
                         ? to_engine(static_cast<const QEBQZConicBd *>(element)->GetDirection())
                         : chord_direction(*element);
}

void QEBQZFrustumGeometry::parametric_evaluator(vector2 *point, vector2 *first, vector2 *second, void *curve,
                                                double param) {
    // The three wrappers live until the evaluation has returned and then copy the position and the
    // two derivatives back. Each is independent, so the engine may ask for any of them alone.
    if (const auto *element = required_element<QEBQZCurveBd>(curve))
        element->ParametricEvaluator(param, optional_output(point).get(), optional_output(first).get(),
                                     optional_output(second).get(), nullptr);
}

int QEBQZFrustumGeometry::parametric_n_discons(void *curve) {
    unsigned long count = 0;
    // The count starts at zero, so without an element the engine is told of no discontinuities.
    if (const auto *element = required_element<QEBQZCurveBd>(curve))
        element->GetNumberOfDiscontinuities(&count);
    return static_cast<int>(count);
}

void QEBQZFrustumGeometry::parametric_discon_data(double *param, vector2 *point, vector2 *first,
                                                  vector2 *second, void *curve, int index,
                                                  discontinuity_side side) {
    // The parameter is written by the model directly, while the vectors pass through the wrappers.
    if (const auto *element = required_element<QEBQZCurveBd>(curve))
        element->GetDiscontinuityData(static_cast<unsigned long>(index), side, param,
                                      optional_output(point).get(), optional_output(first).get(),
                                      optional_output(second).get());
}

void QEBQZFrustumGeometry::parametric_regenerate(void *curve) {
    QEBQZConstraintManager *manager = QEBQZConstraintManager::Current();
    // The element is looked up before the manager is tested, so a null curve is noticed even when
    // no manager is current. Without a manager nothing is regenerated.
    if (auto *element = required_element<QEBQZGeometry>(curve); element && manager)
        manager->Regenerate(*element);
}
