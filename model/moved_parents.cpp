/*
 * Works out where the parents of a procedural curve stand while the engine is solving. Everything
 * rests on last_move, which asks the engine for the transform and the radius growth of a parent's
 * node. Points and directions are copied from the model and moved by it. moved_curve keeps the
 * unmoved support together with that motion: it evaluates the unmoved shape and maps the result,
 * and it brings a given point back by the inverse before it looks for a foot.
 */
#include "model/moved_parents.h"

#include "host/topology.h"
#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZEllipse.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZOffsetCurveBd.h"
#include "model/curve_arithmetic.h"
#include "model/ellipse_feet.h"
#include "model/host_curves.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/engine_nodes.h"

#include <cstring>

namespace sketch_solver {

parent_move last_move(const QEBQZGeometryH &parent, dimension_system *engine) {
    parent_move move;
    g_node *node = engine ? node_of<g_node>(*parent.Get()) : nullptr;
    if (!node)
        return move;
    // A curve with parents of its own has just been regenerated, where it belongs.
    QEBListValQEBQZGeometryH ancestors;
    parent->GetParents(0, ancestors);
    if (ancestors.Size() > 0)
        return move;

    double matrix[9], rows[3][3];
    // The growths go straight into the result, outside the flag test, so a new radius counts even
    // when the transform is the identity and the motion keeps its default.
    if (engine->enquire_transform(node, matrix, &move.major_growth, &move.minor_growth, nullptr) &
        GRX_NON_IDENTITY_TRANSFORM_MATRIX) {
        std::memcpy(rows, matrix, sizeof rows);
        move.motion.SetTransfoH(rows);
    }
    return move;
}

QEBQZMathPoint moved_point(const QEBQZCartesianPointH &point, dimension_system *engine) {
    QEBQZMathPoint place = point->GetPoint();
    last_move(point, engine).motion.ApplyTransfo(place);
    return place;
}

QEBQZMathDirection moved_direction(const QEBQZLineBdH &line, dimension_system *engine) {
    QEBQZMathDirection direction = line->GetDirection();
    last_move(line, engine).motion.ApplyTransfo(direction);
    return direction;
}

// Takes both ends as parameters in the direction of travel, replaces each by the foot of the moved
// point that limits it, and compares them. With sense 1, extents 2 to 5 and a begin point whose
// foot is now 7, the ends are 7 and 5 and the sense becomes -1. Equal ends give 1.
int moved_sense(const QEBQZCurveBdH &curve, dimension_system *engine) {
    const int present = curve->GetSense();
    // Round a closed curve the ends may pass each other.
    if (!engine || curve->IsPeriodic())
        return present;
    double begin = 0, end = 0;
    curve->GetParamExtents(present > 0 ? &begin : &end, present > 0 ? &end : &begin);
    const moved_curve moved(curve, engine);
    const auto follow = [&](double &limit, QEB2DCstType type) {
        // An end without a limiting point, or whose point has no foot, keeps its old parameter.
        if (const QEBQZConstraintH tie = QEBQZConstraintIterator::Find(curve, type); !tie.IsNull())
            limit = moved.foot_of(moved_point(tie->GetElem2(), engine)).value_or(limit);
    };
    follow(begin, QEB2DCstType::RelimitBegin);
    follow(end, QEB2DCstType::RelimitEnd);
    return begin <= end ? 1 : -1;
}

moved_curve::moved_curve(const QEBQZCurveBdH &curve, dimension_system *engine) : curve_(curve) {
    // An arc has the shape of the curve that it lies on.
    while (is_bounded_curve(curve_->GetSupport()))
        curve_ = curve_->GetSupport();
    // Comes after the loop, since the motion and growth wanted are those of the curve that carries
    // the shape, not of the arc on it.
    const parent_move move = last_move(curve_, engine);
    motion_ = move.motion;
    map_ = to_host(motion_);
    if (is_bounded_ellipse(curve_) && (move.major_growth != 0 || move.minor_growth != 0)) {
        // A circle has one radius, so its major growth serves for both: radius 10 with growth 2
        // gives 12 and 12.
        const double minor_growth = is_a(curve_, QEBQZCircleBd_Type) ? move.major_growth : move.minor_growth;
        resized_ = {ellipse().GetMajorRadius() + move.major_growth,
                    ellipse().GetMinorRadius() + minor_growth};
    }
}

const QEBQZEllipse &moved_curve::ellipse() const { return as<QEBQZEllipse>(curve_->GetSupport()); }

QEBCrvEvaluation moved_curve::at(double param) const {
    QEBCrvEvaluation own;
    // The host's curve still has the old radii, so the derivatives are written out here. The
    // second is the negated ray and the third the negated velocity. At parameter 0 the point is
    // the centre plus the major axis, and the velocity is the minor axis.
    if (resized_) {
        const QEBMathVector2D axis = to_host(ellipse().GetDirection());
        const QEBMathVector2D major = axis * resized_->major, minor = axis.Left() * resized_->minor;
        const QEBMathVector2D ray = major * std::cos(param) + minor * std::sin(param);
        const QEBMathVector2D velocity = minor * std::cos(param) - major * std::sin(param);
        own = {to_host(ellipse().GetCenter()) + ray, velocity, ray * -1.0, velocity * -1.0};
    } else {
        double point[2] = {}, first[2] = {}, second[2] = {}, third[2] = {};
        curve_->ParametricEvaluator(param, point, first, second, third);
        own = {{point[0], point[1]}, {first[0], first[1]}, {second[0], second[1]}, {third[0], third[1]}};
    }
    return {map_.MapPoint(own.point), map_.MapVector(own.first), map_.MapVector(own.second),
            map_.MapVector(own.third)};
}

// Moves the point back instead of the curve forward. The parameter found holds for `at` too, since
// that evaluates the unmoved curve before it maps.
std::optional<double> moved_curve::foot_of(const QEBQZMathPoint &point) const {
    QEBQZMathPoint unmoved = point;
    motion_.Inverse().ApplyTransfo(unmoved);
    double coordinates[2], param = 0;
    unmoved.GetCoord(coordinates);
    if (resized_)
        param = feet_on_ellipse(ellipse(), resized_->major, resized_->minor, unmoved).nearest;
    else if (FAILED(curve_->GetParamAtPoint(1, coordinates, nullptr, nullptr, &param, nullptr)))
        return std::nullopt;
    return param;
}

std::optional<QEBCrvEvaluation> moved_curve::at_foot_of(const QEBQZMathPoint &point) const {
    const std::optional<double> param = foot_of(point);
    const std::optional<QEBCrvEvaluation> foot = param ? std::optional(at(*param)) : std::nullopt;
    return foot && foot->first.Norm() > QEBEpsilon ? foot : std::nullopt;
}

bool moved_curve::is_circle() const {
    if (is_a(curve_, QEBQZOffsetCurveBd_Type))
        return as<QEBQZOffsetCurveBd>(curve_).IsCircle();
    // A circle of the host has a parameter of its own.
    return curve_->GetSupport()->IsA(QEBQZCircle_Type);
}

// The body is made at the unmoved place, with the new radii if there are some, and then carried
// over by the map. If that last step fails the body is dropped, so that none is returned at the
// old place.
QEBTemporary<QEBBody> moved_curve::body_on(QEBPlane &plane) const {
    QEBBody *made = nullptr;
    if (resized_) {
        QEBGeometry *whole = nullptr;
        const HRESULT status = make_result_geometry(&plane, whole, [&](QEBGeoFactory &factory) {
            return factory.CreatePEllipse(&plane, to_host(ellipse().GetCenter()),
                                          QEBQZMathI.AngleTo(ellipse().GetDirection()), resized_->major,
                                          resized_->minor, 0, QEB2PI);
        });
        if (SUCCEEDED(status))
            wire_of_temporaries(plane, {whole}, true, made, 1);
    } else {
        curve_->GetSupport()->GetResultBody(&plane, made, 1);
    }
    QEBTemporary<QEBBody> body(made);
    if (body && !in_host_context([&] { body->Transform(map_); }))
        body.reset();
    return body;
}

} // namespace sketch_solver
