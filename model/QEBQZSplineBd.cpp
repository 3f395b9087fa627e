/*
 * Keeps a spline through control points, each of which may have a line for its tangent, a length
 * for that tangent and a curvature. _controls runs parallel to _points, and both change together.
 * Edits to points, lines and curvatures mark the shape as outdated; Compute or a solve then has
 * _Rebuild turn the controls into arrays and flags for the support.
 */
#include "model/QEBQZSplineBd.h"

#include "model/QEBQZLineBd.h"
#include "model/curve_arithmetic.h"
#include "model/moved_parents.h"
#include "model/procedural_parents.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/element_queries.h"

using namespace sketch_solver;

namespace {

// Reduces a curvature vector to one signed number, its part across the line. Without a line there
// is no direction to measure against, so the curvature stays free.
std::optional<double> curvature_across(const QEBQZLineBdH &line, const double *curvature) {
    if (line.IsNull() || !curvature)
        return std::nullopt;
    return line->GetDirection() ^ QEBQZMathVector(curvature);
}

} // namespace

QEBQZSplineBd::QEBQZSplineBd(const QEBQZObjectH &work_set) : QEBQZProceduralCurveBd(work_set) {
    _CreateSupport<QEBQZSpline>(work_set);
}

QEBQZSplineBd::~QEBQZSplineBd() = default;

const QEBQZType &QEBQZSplineBd::Type() const { return QEBQZSplineBd_Type; }

// ==== Points ====

void QEBQZSplineBd::InsertAfter(int position, const QEBQZCartesianPointH &point, const QEBQZLineBdH &line,
                                double norm, const double *curvature) {
    if (!_CanInsertAfter(position, point) || !_CanControl(line))
        return;
    // Copies, since a notice may make the host drop its own handles.
    const QEBQZGeometryH self(this), new_point = point, new_line = line;
    {
        const out_of_solver changing(*this);
        if (!_CanInsertAfter(position, new_point))
            return;
        // The stored parameters match the former points and the new one has none, so the parameter
        // follows the chord lengths until SetParameters is called again.
        _has_parameters = false;
        _controls.InsertAt(position + 1, {new_line, norm, curvature_across(new_line, curvature)});
        _InsertAfter(position, new_point);
        _TieLine(new_point, new_line);
    }
    _Outdate();
}

void QEBQZSplineBd::Append(const QEBQZCartesianPointH &point, const QEBQZLineBdH &line, double norm,
                           const double *curvature) {
    InsertAfter(_points.Size(), point, line, norm, curvature);
}

void QEBQZSplineBd::Remove(int position) {
    if (!_HasPosition(position))
        return;
    const QEBQZGeometryH self(this), line = _controls[position].line;
    // The control goes before its line is erased, so a RemoveDependence for that line no longer
    // finds it here. Its parameter goes with it, and the other points keep theirs.
    _controls.RemovePosition(position);
    _Remove(position);
    line.Erase();
    _Outdate();
}

void QEBQZSplineBd::RemoveDependence(const QEBQZElementH &parent) {
    QEBQZProceduralCurveBd::RemoveDependence(parent);
    // One line may serve several points. Each pass clears the first control that names it, so the
    // search moves on and ends at 0.
    while (is_bounded_line(parent) && GetIndexTangent(parent) > 0)
        SetControlVector(GetIndexTangent(parent), {}, 0);
}

// ==== Lines and curvatures ====

bool QEBQZSplineBd::_CanControl(const QEBQZLineBdH &line) const {
    return line.IsNull() || (is_bounded_line(line) && may_depend_on(*this, line));
}

void QEBQZSplineBd::_TieLine(const QEBQZCartesianPointH &point, const QEBQZLineBdH &line) {
    if (line.IsNull())
        return;
    // The dependence makes the line a parent of the spline; the coincidence has the solver keep it
    // on the point.
    tie_parent(*this, line);
    QEBQZConstraintFactory::Create(GetWorkSet(), point, line, NULL_element, QEB2DCstType::Coincidence);
}

void QEBQZSplineBd::GetControlVector(int position, QEBQZLineBdH &line, double &norm) const {
    // A position that does not exist yields the values of a default Control instead of an error.
    const Control control = _HasPosition(position) ? _controls[position] : Control();
    line = control.line;
    norm = control.norm;
}

void QEBQZSplineBd::SetControlVector(int position, const QEBQZLineBdH &line, double norm) {
    if (!_HasPosition(position) || !_CanControl(line))
        return;
    Control &control = _controls[position];
    // A length that differs by no more than QEBEpsg counts as the same, so the shape stays valid.
    if (control.line == line && std::abs(control.norm - norm) <= QEBEpsg)
        return;
    const QEBQZGeometryH self(this), point = _points[position], new_line = line;
    // The new line is in the list before the former one is erased; otherwise a RemoveDependence
    // for the former would find this control and clear it.
    const QEBQZGeometryH former = std::exchange(control.line, new_line);
    control.norm = norm;
    // The curvature was measured across the line and means nothing without one. When another line
    // takes its place, the number is kept.
    if (new_line.IsNull())
        control.curvature.reset();
    if (former != new_line) {
        former.Erase();
        _TieLine(point, new_line);
    }
    _Outdate();
}

int QEBQZSplineBd::GetIndexTangent(const QEBQZLineBdH &line) const {
    const auto found = std::ranges::find(_controls, line, &Control::line);
    return found == _controls.end() ? 0 : static_cast<int>(found - _controls.begin()) + 1;
}

// Gives the vector from the point to the centre of curvature, whose length is the radius: a
// curvature of 0.5 gives length 2, and -0.5 the same length to the other side. A nearly straight
// passage has no usable centre and gives (0, 0), which also avoids the division. The line can be
// used unchecked, since a curvature is stored only with a line and is dropped with it.
void QEBQZSplineBd::GetControlCurvature(int position, double *to_centre) const {
    const double curvature = _HasPosition(position) ? _controls[position].curvature.value_or(0) : 0;
    write_optional(to_centre, std::abs(curvature) < QEBEpsg
                                  ? QEBQZMathVector(0, 0)
                                  : (1 / curvature) * _controls[position].line->GetDirection().Normal());
}

void QEBQZSplineBd::SetControlCurvature(int position, const double *curvature) {
    if (!_HasPosition(position))
        return;
    const std::optional<double> wanted = curvature_across(_controls[position].line, curvature);
    // Two empty values compare equal, so freeing a curvature that is already free does not outdate
    // the shape.
    if (std::exchange(_controls[position].curvature, wanted) != wanted)
        _Outdate();
}

// ==== The whole curve ====

void QEBQZSplineBd::SetParameters(const double *parameters) {
    // Null returns to chord lengths. Otherwise the array needs one entry for each control, the
    // first for position 1.
    _has_parameters = parameters != nullptr;
    for (int position = 1; parameters && position <= _controls.Size(); ++position)
        _controls[position].parameter = parameters[position - 1];
}

void QEBQZSplineBd::SetDegree(int degree) {
    if (degree == 3 || degree == 5)
        _degree = degree;
}

void QEBQZSplineBd::SetPeriodic(int periodic) {
    _is_periodic = periodic != 0;
    _Outdate();
}

int QEBQZSplineBd::IsSynchronized() const {
    return QEBQZProceduralCurveBd::IsSynchronized() &&
           std::ranges::none_of(_controls, [&](const Control &control) { return _IsNewer(control.line); });
}

// The check for changes is made here and not in Regenerate, which rebuilds each time it is called.
HRESULT QEBQZSplineBd::Compute() { return IsSynchronized() ? S_FALSE : Regenerate(nullptr, 1); }

HRESULT QEBQZSplineBd::Regenerate(dimension_system *engine, int) {
    if (_points.Size() < 2)
        return _Regenerated(E_FAIL, engine);
    return _Regenerated(_FollowSupport(engine ? Trial : Final, [&] { return _Rebuild(engine); }), engine);
}

HRESULT QEBQZSplineBd::_Rebuild(dimension_system *engine) {
    std::vector<QEBQZMathPoint> points;
    std::vector<QEBQZMathVector> tangents;
    std::vector<double> parameters, curvatures;
    std::vector<int> flags;
    for (int position = 1; position <= _points.Size(); ++position) {
        const auto &[line, norm, curvature, parameter] = _controls[position];
        // A length of 0 means that only the direction counts. With a line, a curvature and length
        // 3, the tangent is scaled by 3 under TANGENT_VECTOR_CURVATURE; with length 0 the factor
        // is 1 under TANGENT_DIRECTION_CURVATURE.
        const bool has_length = norm > QEBEpsg;
        points.push_back(moved_point(_points[position], engine));
        parameters.push_back(parameter);
        curvatures.push_back(curvature.value_or(0));
        tangents.push_back(line.IsNull() ? QEBQZMathVector(0, 0)
                                         : (has_length ? norm : 1) * moved_direction(line, engine));
        if (line.IsNull())
            flags.push_back(TANGENT_FREE);
        else if (curvature)
            flags.push_back(has_length ? TANGENT_VECTOR_CURVATURE : TANGENT_DIRECTION_CURVATURE);
        else
            flags.push_back(has_length ? TANGENT_VECTOR : TANGENT_DIRECTION);
    }

    const QEBQZSplineH support = _support;
    const double *given = _has_parameters ? parameters.data() : nullptr;
    // The cubic only asks whether a flag is positive, so even TANGENT_DIRECTION imposes the length
    // that the tangent has here. Curvatures and closing are not passed to it.
    if (_degree == 3)
        return support->CreateCubic(_points.Size(), points.data(), given, tangents.data(), flags.data());
    return support->CreateQuintic(_points.Size(), points.data(), given, tangents.data(), curvatures.data(),
                                  flags.data(), _is_periodic);
}

void QEBQZSplineBd::_UpdateDiagnostic(dimension_system *engine) { _UpdateProceduralDiagnostic(engine); }
