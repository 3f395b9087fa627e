#pragma once

#include "engine/base/vector2.h"
#include "model/QEBQZElement.h"

#include <array>
#include <optional>

namespace sketch_solver {

/// A point, a line by two of its points, or a circle by its centre and radius.
struct simple_shape {
    enum class form { other, point, line, circle };

    form kind = form::other;
    vector2 a, b; ///< both the same unless it is a line
    double radius = 0;

    static simple_shape of(const QEBQZElementH &element);
    bool is_line() const { return kind == form::line; }
    vector2 direction() const { return unit_vector(b - a); }
    vector2 middle() const { return 0.5 * (a + b); }
};

/// How far two or three shapes are from a relation: up to three lengths, the others 0. For a dimension they
/// tell its value instead. An angle counts as the length that it spans at the end of `lever`. Nothing for a
/// relation that is not known between such shapes.
std::optional<std::array<double, 3>> gaps_of(QEB2DCstType type, const simple_shape &first,
                                             const simple_shape &second, const simple_shape &third,
                                             double lever);

} // namespace sketch_solver
