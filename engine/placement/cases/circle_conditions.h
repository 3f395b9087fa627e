#pragma once

// The algebra behind a circle from three connections. The unknowns (x, y, r) span a space in which a distance
// from a line is a plane, a distance of the rim from a point a cone, and one of the centre from a point a
// cylinder. All cones have the same quadratic part, so that two of them meet in a plane: nearly every case
// comes down to the straight line in which two planes meet, and the two places where it pierces a cone.

#include "engine/base/vector2.h"

#include <array>
#include <cassert>
#include <optional>

namespace sketch_solver {

struct circle_value {
    vector2 centre;
    double radius = 0.0;
};

/// What one connection asks of a circle: that its centre be `reach(radius)` away from a point or a line.
struct circle_condition {
    bool to_line = false;
    bool on_rim = false;
    /// The known point, or a point of the known line.
    vector2 anchor;
    /// Of a line: the unit normal along which the reach is measured.
    vector2 normal;
    /// Of a point: the sign that the reach should have. The other sign is another kind of contact, such as
    /// enclosing a circle instead of lying inside it.
    int sense = 1;
    double offset = 0.0;

    double reach(double radius) const { return on_rim ? radius + offset : offset; }
    /// The signed length by which `circle` misses the condition, in whichever sense.
    double residual(const circle_value &circle) const;
    bool keeps_sense(const circle_value &circle) const;
};

using three_conditions = std::array<circle_condition, 3>;

/// All three hold within the linear resolution.
bool satisfies(const circle_value &circle, const three_conditions &conditions);

/// The Jacobian determinant of the conditions. Its sign tells neighbouring solutions apart, and stays the
/// same while a solution moves with its known geometry, until it merges with the other one.
double handedness(const circle_value &circle, const three_conditions &conditions);

struct circle_solutions {
    std::array<circle_value, 4> circles;
    int count = 0;
    /// From a double root or a nearly linear equation, and so good to the resolution only.
    bool approximate = false;

    void add(const circle_value &circle) {
        assert(count < static_cast<int>(circles.size()));
        circles[count++] = circle;
    }
    const circle_value *begin() const { return circles.data(); }
    const circle_value *end() const { return circles.data() + count; }
};

/// The circles, of any sign of radius, that meet the conditions. Nothing when the conditions depend on each
/// other, so that there is either no solution or a whole family. A centre condition on a point must not come
/// with a rim condition on a point: see `solve_centre_on_circle`.
std::optional<circle_solutions> solve_conditions(const three_conditions &conditions);

/// The same for a rim condition on a point, a second rim condition, and a centre condition on a point. Two
/// rim points must have equal offsets.
std::optional<circle_solutions> solve_centre_on_circle(const circle_condition &rim_point,
                                                       const circle_condition &other_rim,
                                                       const circle_condition &centre);

/// The condition that the centre lies on the line through `anchor` with the unit `normal`.
inline circle_condition centre_on_line(vector2 anchor, vector2 normal) {
    return {.to_line = true, .anchor = anchor, .normal = normal};
}

/// The condition that the radius is `radius`: a line without a normal.
inline circle_condition radius_equals(double radius) {
    return {.to_line = true, .on_rim = true, .anchor = {}, .normal = {}, .offset = -radius};
}

} // namespace sketch_solver
