#pragma once

#include "host/plane_curves.h"
#include "model/QEBQZCurveBd.h"
#include "model/QEBQZMathTransformation.h"

// The parents of a procedural curve where the engine has put them. It asks for the curve while it solves,
// long before it moves anything in the model. Without an engine, a parent is where it stands.

namespace sketch_solver {

/// What the running evaluation has done to a geometry.
struct parent_move {
    QEBQZMathTransformation motion;
    double major_growth = 0;
    double minor_growth = 0;
};

parent_move last_move(const QEBQZGeometryH &parent, dimension_system *engine);

QEBQZMathPoint moved_point(const QEBQZCartesianPointH &point, dimension_system *engine);
/// That of the line's support, whatever its sense.
QEBQZMathDirection moved_direction(const QEBQZLineBdH &line, dimension_system *engine);

/// The sense that the curve will have once its ends have followed the points that limit it.
int moved_sense(const QEBQZCurveBdH &curve, dimension_system *engine);

/// The whole support of a bounded curve, moved and with its new radii.
class moved_curve {
public:
    moved_curve(const QEBQZCurveBdH &curve, dimension_system *engine);

    QEBCrvEvaluation at(double param) const;
    /// That of the place nearest to `point`; empty when there is none.
    std::optional<double> foot_of(const QEBQZMathPoint &point) const;
    /// At the foot; empty when there is no tangent there either.
    std::optional<QEBCrvEvaluation> at_foot_of(const QEBQZMathPoint &point) const;
    /// Whether it is a circle with the angle as its parameter, drawn as one or the parallel of one.
    bool is_circle() const;
    /// A new wire body on `plane`; null when the host makes none.
    QEBTemporary<QEBBody> body_on(QEBPlane &plane) const;

    const QEBMathTransformation2D &map() const { return map_; }

private:
    struct radii {
        double major;
        double minor;
    };

    const QEBQZEllipse &ellipse() const;

    QEBQZCurveBdH curve_;
    QEBQZMathTransformation motion_;
    QEBMathTransformation2D map_;
    /// Only for a circle or an ellipse that changes its size.
    std::optional<radii> resized_;
};

} // namespace sketch_solver
