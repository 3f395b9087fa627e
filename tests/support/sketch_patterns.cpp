#include "tests/support/sketch_patterns.h"

#include "engine/interface/debug_functions.h"
#include "tests/support/sketch.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace sketch_solver::test {

figure moved_figure(figure shape, vector2 shift, double angle, vector2 centre) {
    const auto turn = [&](vector2 v) { return std::cos(angle) * v - std::sin(angle) * v.perpendicular(); };
    const auto move = [&](vector2 point) { return centre + turn(point - centre) + shift; };
    shape.position = move(shape.position);
    shape.direction = turn(shape.direction);
    for (vector2 &control : shape.control_points)
        control = move(control);
    return shape;
}

double step_of(const geometry &pattern) {
    return debug_shape_product(*debug_node(*pattern.step_source, pattern.handle));
}

double rounding_of_steps(const figure &original, const geometry &pattern, int steps) {
    const figure &defining = *pattern.defining;
    double lever = 1.0;
    if (pattern.kind == GRX_CIRCULAR_PATTERN)
        lever = std::max(1.0, (original.position - defining.position).length());
    // The way from one end of a curve to the other has the rounding of the ends, however short it is.
    else if (!defining.control_points.empty())
        lever += defining.control_points.front().length() /
                 (defining.control_points.back() - defining.control_points.front()).length();
    constexpr double several_roundings = 8.0 * std::numeric_limits<double>::epsilon();
    // Instances may run at an angle below the resolution, which shifts a line where its image is far away.
    constexpr double angular_resolution = 1e-10;
    const bool is_shifted_line = original.kind == GRX_LINE && pattern.kind == GRX_LINEAR_PATTERN;
    return std::abs(steps * step_of(pattern)) *
           (several_roundings * lever + (is_shifted_line ? angular_resolution : 0.0));
}

figure stepped(const figure &original, const geometry &pattern, int steps) {
    const double step = step_of(pattern);
    // The whole turns of a closed ring are left out, or a huge multiplier would magnify the rounding of its
    // step.
    const double period = 2.0 * std::numbers::pi / std::abs(step);
    const bool is_closed = pattern.kind == GRX_CIRCULAR_PATTERN && period > 0.5 &&
                           std::abs(period - std::round(period)) < 1e-15 * period;
    const double reach = (is_closed ? std::fmod(steps, std::round(period)) : steps) * step;
    const figure &defining = *pattern.defining;
    if (pattern.kind == GRX_CIRCULAR_PATTERN)
        return moved_figure(original, {}, reach, defining.position);
    const vector2 along = defining.control_points.empty()
                              ? defining.direction
                              : defining.control_points.back() - defining.control_points.front();
    return moved_figure(original, reach * unit_vector(along));
}

geometry &sketch::add_pattern(geometry &defining, std::string name) {
    geometry &added = geometries_.emplace_back();
    const bool is_ring = defining.kind == GRX_POINT || defining.kind == GRX_CIRCLE;
    added.kind = is_ring ? GRX_CIRCULAR_PATTERN : GRX_LINEAR_PATTERN;
    added.name = name.empty() ? "g" + std::to_string(geometries_.size()) : std::move(name);
    added.defining = &defining;
    added.step_source = engine_.get();
    added.handle = engine_->add_pattern(&added, defining.handle);
    added.erased = !added.handle;
    return added;
}

dimension &sketch::patterned(geometry &original, geometry &image, geometry &pattern, int multiplier) {
    dimension described;
    described.type = GRX_PATTERNED;
    described.ends = {&original, &image, &pattern};
    described.multiplier = multiplier;
    return add(std::move(described));
}

} // namespace sketch_solver::test
