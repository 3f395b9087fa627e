#pragma once

#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZModel.h"
#include "solver/element_queries.h"

#include <array>
#include <utility>
#include <vector>

namespace sketch_solver {

/// A geometry, and the motion that it is to take.
using moved_geometry = std::pair<QEBQZGeometryH, QEBQZMathTransformation>;

/// The curves between points, and what a solve makes of them. Where both ends of a side that turns stay as
/// near to their places as they can, it shrinks: at a right angle to a point.
class turned_sides {
public:
    /// To be made before the solve.
    explicit turned_sides(const QEBQZModelH &model);

    /// Whether the solve has turned any line or conic far.
    bool find();
    /// Whether one of them has lost length by that, or may have.
    bool have_suffered() const;
    /// To be called once all is back where it was drawn. Turns each of them as it was drawn.
    std::vector<moved_geometry> moves();

    /// Whether no set has turned far and, if a side has, none is less than half or more than twice as long as
    /// drawn. A set keeps its shape when it turns, but may slide away along what it is tied to.
    bool are_sound() const;
    /// Grows with the way that all has gone, and with each side that is shorter or longer than drawn.
    double distortion() const;

private:
    struct side {
        QEBQZGeometryH curve;
        std::array<QEBQZCartesianPointH, 2> ends;
        optional_direction drawn_direction;
        double drawn_length;

        double length() const;
    };
    struct turned_side : side {
        double angle;
        std::array<QEBQZMathPoint, 2> solved;
    };
    /// Of a point, or of a curve that moves as a whole.
    struct place {
        QEBQZGeometryH geometry;
        QEBQZMathPoint drawn;
        optional_direction drawn_direction;
    };

    std::vector<side> _sides;
    std::vector<turned_side> _turned;
    std::vector<place> _places;
};

} // namespace sketch_solver
