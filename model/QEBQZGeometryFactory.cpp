/*
 * Turns host geometry into sketch elements along one path: fill_or_create takes the caller's
 * element or makes one, a lambda fills it, and the caller's handle changes on success. The lambdas
 * translate the host's limits into the sketch's parameters, which differ in origin, scale or
 * direction of travel. CreateConic works the other way at first: it has a host conic built from
 * points and tangents, sends it to the creator for its kind, and then reverses the arc if it runs
 * against the requested direction.
 */
#include "model/QEBQZGeometryFactory.h"

#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZDatumCurveBd.h"
#include "model/QEBQZHyperbolaBd.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZModel.h"
#include "model/QEBQZParabolaBd.h"
#include "model/conic_definitions.h"
#include "model/curve_arithmetic.h"
#include "model/host_curves.h"

using namespace sketch_solver;

namespace {

// Works on a copy of the handle, so a failed creation leaves the caller's handle null. An element
// that existed before is never erased here, even when its filling fails.
template <class Element, class Fill>
HRESULT fill_or_create(const QEBQZModelH &model, bool has_source, QEBQZHandle<Element> &element, Fill fill) {
    const bool is_new = element.IsNull();
    // The model matters just when an element has to be made; an existing one can be refilled
    // whatever state the model is in.
    if (!has_source || (is_new && model.Erased()))
        return E_INVALIDARG;
    QEBQZHandle<Element> filled = element;
    if (is_new)
        filled.Create(model);
    const HRESULT status = filled.IsNull() ? E_OUTOFMEMORY : fill(*filled.Get());
    if (SUCCEEDED(status))
        element = filled;
    else if (is_new)
        filled.Erase();
    return status;
}

/// The same arc from its end to its start.
void turn_round(QEBQZConicBd &arc) {
    std::vector<double> data(static_cast<std::size_t>(arc.GetSizeOfData()));
    arc.GetData(data.data());
    // The last three numbers of an arc's data are its two limits and its sense. Limits 0.2 and 1.5
    // with sense 1 become 1.5 and 0.2 with sense -1, which is the same set of points travelled
    // backwards.
    const std::span<double> limits = std::span(data).last(3);
    std::swap(limits[0], limits[1]);
    limits[2] = -limits[2];
    arc.PutData(data.data());
}

/// Has `create` take the angles of a host ellipse, counted from `axis_angle`. A mirrored one runs clockwise.
template <class Create>
HRESULT with_angles(const QEBPEllipse &source, double axis_angle, QEBQZEllipseBd &arc, Create create) {
    const double start = source.GetAngle(source.GetLimits().low),
                 end = source.GetAngle(source.GetLimits().high);
    // Mirroring negates the angles, which also swaps their order. With an axis angle of 0, host
    // angles 0.5 to 2 become -2 to -0.5, and turn_round below then makes the arc start at -0.5 and
    // end at -2, as the host's does.
    const HRESULT status = source.IsMirrored() ? create(axis_angle - end, axis_angle - start)
                                               : create(axis_angle + start, axis_angle + end);
    if (FAILED(status))
        return status;
    // A refilled arc may still carry a negative sense. turn_round negates the sense, so it must
    // start from 1 for a mirrored arc to end at -1.
    if (arc.GetSense() < 0)
        arc.SetSense(1);
    if (source.IsMirrored())
        turn_round(arc);
    return status;
}

// The creators take a handle of their exact type, hence the local one. It starts null, so a new
// element is made whatever conic held, and a failure leaves conic null. The static_cast relies on
// the caller having established the kind.
template <class Source, class Element>
HRESULT create_as(const QEBQZModelH &model, const QEBPConic &source, QEBQZConicBdH &conic,
                  HRESULT (*create)(const QEBQZModelH &, const Source *, QEBQZHandle<Element> &)) {
    QEBQZHandle<Element> made;
    const HRESULT status = create(model, static_cast<const Source *>(&source), made);
    conic = made;
    return status;
}

// The circle must be tested first: a host circle is also a QEBPEllipse, as its use in with_angles
// shows, and would otherwise become an ellipse. What passes none of the tests is taken for a
// hyperbola without a check.
HRESULT create_of_its_kind(const QEBQZModelH &model, const QEBPConic &source, QEBQZConicBdH &conic) {
    if (dynamic_cast<const QEBPCircle *>(&source))
        return create_as(model, source, conic, QEBQZGeometryFactory::CreateCircle);
    if (dynamic_cast<const QEBPEllipse *>(&source))
        return create_as(model, source, conic, QEBQZGeometryFactory::CreateEllipse);
    if (dynamic_cast<const QEBPParabola *>(&source))
        return create_as(model, source, conic, QEBQZGeometryFactory::CreateParabola);
    return create_as(model, source, conic, QEBQZGeometryFactory::CreateHyperbola);
}

} // namespace

HRESULT QEBQZGeometryFactory::CreatePoint(const QEBQZModelH &model, const double coordinates[2],
                                          QEBQZCartesianPointH &point) {
    // Noted before the creation, while the time stamp still tells of the model's earlier state.
    // For an existing point this stays null, so moving a point does not mark the model up to date.
    const QEBQZModelH solved_model =
        point.IsNull() && !model.IsNull() && model->GetTimeStamp() != 0 ? model : QEBQZModelH();
    const HRESULT status = fill_or_create(
        model, coordinates, point, [&](QEBQZCartesianPoint &made) { return made.SetPointData(coordinates); });
    if (SUCCEEDED(status) && !solved_model.IsNull())
        solved_model->SetUpToDate();
    return status;
}

HRESULT QEBQZGeometryFactory::CreatePoint(const QEBQZModelH &model, const QEBPointOnSurface *source,
                                          QEBQZCartesianPointH &point) {
    if (!source)
        return E_INVALIDARG;
    // The surface parameters serve directly as sketch coordinates: u = 3 and v = 4 give the point
    // (3, 4).
    const double coordinates[2] = {source->GetParam().u, source->GetParam().v};
    return CreatePoint(model, coordinates, point);
}

HRESULT QEBQZGeometryFactory::CreateLine(const QEBQZModelH &model, const QEBPLine *source,
                                         QEBQZLineBdH &line) {
    if (!source)
        return E_FAIL;
    return fill_or_create(model, true, line, [&](QEBQZLineBd &made) {
        const auto [low, high] = source->GetLimits();
        // Just the end points are carried over; the sketch line gets a parametrisation of its own.
        made.SetEndPoints(from_host(source->Eval(low).point), from_host(source->Eval(high).point));
        return S_OK;
    });
}

HRESULT QEBQZGeometryFactory::CreateCircle(const QEBQZModelH &model, const QEBPCircle *source,
                                           QEBQZCircleBdH &circle) {
    return fill_or_create(model, source, circle, [&](QEBQZCircleBd &made) {
        // The circle is created with QEBQZMathI as its direction, while the host counts angles
        // from its own axis. The turn between the two is therefore added: an axis at pi/2 with
        // host angles 0 to pi/4 gives pi/2 to 3pi/4.
        return with_angles(*source, QEBQZMathI.AngleTo(from_host(source->GetAxis())), made,
                           [&](double start, double end) {
                               return made.Create(from_host(source->GetCenter()), source->GetRadius(), start,
                                                  end, QEBQZMathI);
                           });
    });
}

HRESULT QEBQZGeometryFactory::CreateEllipse(const QEBQZModelH &model, const QEBPEllipse *source,
                                            QEBQZEllipseBdH &ellipse) {
    return fill_or_create(model, source, ellipse, [&](QEBQZEllipseBd &made) {
        // The ellipse takes over the host's axis as its direction, so its angles need no offset.
        return with_angles(*source, 0, made, [&](double start, double end) {
            return made.Create(from_host(source->GetCenter()), source->GetMajorRadius(),
                               source->GetMinorRadius(), start, end, from_host(source->GetAxis()));
        });
    });
}

HRESULT QEBQZGeometryFactory::CreateParabola(const QEBQZModelH &model, const QEBPParabola *source,
                                             QEBQZParabolaBdH &parabola) {
    return fill_or_create(model, source, parabola, [&](QEBQZParabolaBd &made) {
        // A parameter here is the offset across the axis divided by twice the host's focal length.
        // With GetFocal 1.5 the divisor is 3, and a point 6 to the positive side of the axis gets
        // parameter 2. Because it is measured from the evaluated points, a parabola that runs the
        // other way gets falling limits without a case of its own.
        const double focal = 2 * source->GetFocal();
        const auto param_at = [&](double t) {
            return source->GetAxis().Cross(source->Eval(t).point - source->GetCenter()) / focal;
        };
        return made.Create(from_host(source->GetCenter()), focal, param_at(source->GetLimits().low),
                           param_at(source->GetLimits().high), from_host(source->GetAxis()));
    });
}

HRESULT QEBQZGeometryFactory::CreateHyperbola(const QEBQZModelH &model, const QEBPHyperbola *source,
                                              QEBQZHyperbolaBdH &hyperbola) {
    return fill_or_create(model, source, hyperbola, [&](QEBQZHyperbolaBd &made) {
        // cosh is even and sinh is odd, so negating the parameter reflects the point across the
        // axis. Mirrored limits 0.5 and 2 become -0.5 and -2, still in the order of travel.
        const double sense = source->IsMirrored() ? -1 : 1;
        return made.Create(from_host(source->GetCenter()), source->GetRadius(), source->GetImagRadius(),
                           sense * source->GetLimits().low, sense * source->GetLimits().high,
                           from_host(source->GetAxis()));
    });
}

HRESULT QEBQZGeometryFactory::CreateCurve(const QEBQZModelH &model, QEBPCurve *source,
                                          QEBQZDatumCurveBdH &curve) {
    return fill_or_create(model, source, curve, [&](QEBQZDatumCurveBd &made) { return made.Create(source); });
}

HRESULT QEBQZGeometryFactory::CreateConic(const QEBQZModelH &model, const double *ratio, const double *start,
                                          const double *end, const double *third, const double *fourth,
                                          const double *fifth, const double *start_tangent,
                                          const double *end_tangent, QEBQZConicBdH &conic) {
    std::vector<QEBQZMathPoint> points;
    // The first null ends the list, so a fourth point given without a third is not counted.
    for (const double *point : {start, end, third, fourth, fifth}) {
        if (!point)
            break;
        points.emplace_back(point);
    }
    // Nulls are skipped here, so a single tangent lands at index 0 whichever end it belongs to.
    // The call to conic_defined_by passes 0 or 1 to tell the ends apart.
    std::vector<QEBQZMathVector> tangents;
    for (const double *tangent : {start_tangent, end_tangent})
        if (tangent)
            tangents.emplace_back(tangent);

    const bool has_ratio = ratio && *ratio > 0;
    // Two points need both tangents, a positive ratio and an apex; the sizes are tested first
    // because apex_of is given the second tangent. Otherwise five conditions are needed, such as
    // three points with two tangents or four with one. Five points are enough whatever tangents
    // come with them.
    const bool is_defined =
        points.size() == 2
            ? tangents.size() == 2 && has_ratio && apex_of(points[0], tangents[0], points[1], tangents[1])
            : points.size() == 5 || (points.size() > 2 && points.size() + tangents.size() == 5);
    if (!is_defined || model.Erased())
        return E_INVALIDARG;

    // Maps the ratio to a fraction between 0 and 1: 0.25 gives weight 0.5 and fraction 1/3, and 4
    // gives weight 2 and fraction 2/3. A ratio of 1 gives one half, and so does an absent one.
    const double weight = has_ratio ? std::sqrt(*ratio) : 1;
    conic_arc arc;
    if (!in_host_context([&] {
            arc = conic_defined_by(points, tangents, start_tangent ? 0 : 1, std::nullopt,
                                   weight / (1 + weight));
        }))
        return E_FAIL;
    const HRESULT status = create_of_its_kind(model, *arc.curve, conic);
    // A negative orientation means that the host curve runs from the requested end to the start.
    // The handle is dereferenced after the success test because a failed creation leaves it null.
    if (SUCCEEDED(status) && arc.orientation < 0)
        turn_round(*conic.Get());
    return status;
}
