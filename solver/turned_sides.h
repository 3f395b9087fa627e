#pragma once

#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZModel.h"

#include <array>
#include <utility>
#include <vector>

namespace sketch_solver {

/// A geometry, and the motion that it is to take.
using moved_geometry = std::pair<QEBQZGeometryH, QEBQZMathTransformation>;

/// The lines and conics between points that a solve turns far. Where both ends stay as near to their places
/// as they can, such a side shrinks: at a right angle to a point.
class turned_sides {
public:
    /// To be called before the solve.
    void note_directions(const QEBQZModelH &model);
    /// Whether the solve has turned any.
    bool find();
    /// To be called once all is back where it was drawn. Turns each side as it was drawn.
    std::vector<moved_geometry> moves();
    /// Whether one has lost most of its length after all.
    bool have_shrunk() const;

private:
    struct side {
        QEBQZGeometryH curve;
        double angle;
        double drawn_length;
        std::array<QEBQZCartesianPointH, 2> ends;
        std::array<QEBQZMathPoint, 2> solved;
    };

    std::vector<std::pair<QEBQZGeometryH, QEBQZMathVector>> _drawn;
    std::vector<side> _sides;
};

} // namespace sketch_solver
