/*
 * Reads the position, direction and radii of the application's geometry and puts wanted values
 * back. Restoring first sends the current transform with a fresh translation, then corrects
 * direction and position in small motions, reading the geometry again before each one, and lastly
 * sets the radii that differ. Working from what is read back lets it take account of the
 * application's own rounding. `leads_to` is a separate check that sends nothing.
 */
#include "engine/placement/geometry/application_place.h"

#include "engine/base/callback_dispatch.h"
#include "engine/nodes/shapes/solve_geometry.h"

#include <array>
#include <limits>

namespace sketch_solver {

namespace {

constexpr int most_corrections = 3;

void send(const transform &motion, const solve_geometry &shape) {
    std::array<double, 9> matrix;
    motion.get_parts(matrix.data(), nullptr, nullptr, nullptr);
    frustum::transform(matrix.data(), shape.application_geometry);
}

/// Of the rotations that differ from the right one by rounding, the one whose own rounding comes nearest.
transform turn_onto(vector2 from, vector2 to) {
    constexpr double last_place = std::numeric_limits<double>::epsilon() / 2.0;
    constexpr int tries_each_way = 4;
    const vector2 gap = (to - from) / from.length_squared();

    transform best;
    const auto miss_of = [&](const transform &turn) { return (turn.rotate_direction(from) - to).length(); };
    for (int stretch = -tries_each_way; stretch <= tries_each_way; ++stretch) {
        for (int twist = -tries_each_way; twist <= tries_each_way; ++twist) {
            transform turn;
            // `last_place` is 2^-53, and both parts are varied by up to two of it in half steps,
            // which makes 9 x 9 = 81 candidates. For `from` = (1, 0) the middle cosine is 1 +
            // (to.x - 1), close to to.x. `from` must not be zero, because `gap` is divided by its
            // squared length.
            turn.cosine = 1.0 + (dot(gap, from) + 0.5 * stretch * last_place);
            turn.sine = cross(gap, from) + 0.5 * twist * last_place;
            if (miss_of(turn) < miss_of(best))
                best = turn;
        }
    }
    return best;
}

/// Applies `correction(present)` to the part of the geometry until that is as wanted, or comes no nearer.
template <class Correction>
void correct(const solve_geometry &shape, vector2 application_place::*part, const application_place &wanted,
             Correction correction) {
    for (int attempt = 0; attempt < most_corrections; ++attempt) {
        const vector2 present = read_application_place(shape).*part;
        // The negated comparison also stops on NaN. A miss of the linear resolution or more is
        // left alone, since this loop mends rounding and not real displacement.
        if (present == wanted.*part || !((present - wanted.*part).length() < linear_resolution()))
            return;
        const transform motion = correction(present);
        // A motion that rounds away to nothing would be repeated without effect until the attempts
        // ran out.
        if (motion.apply_to_point(present) == present)
            return;
        send(motion, shape);
    }
}

} // namespace

application_place read_application_place(const solve_geometry &shape) {
    void *const application = shape.application_geometry;
    application_place place;
    switch (shape.kind) {
    case GRX_POINT:
        frustum::point_point(&place.position, application);
        break;
    case GRX_LINE:
        frustum::line_point(&place.position, application);
        frustum::line_direction(&place.direction, application);
        break;
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        frustum::circle_center(&place.position, application);
        place.radius = frustum::circle_radius(application);
        break;
    case GRX_ELLIPSE:
        frustum::ellipse_center(&place.position, application);
        frustum::ellipse_direction(&place.direction, application);
        place.radius = frustum::ellipse_major_radius(application);
        place.minor_radius = frustum::ellipse_minor_radius(application);
        break;
    default:
        break;
    }
    return place;
}

bool leads_to(const transform &motion, const application_place &from, const application_place &to) {
    const auto is_small = [](vector2 miss) { return miss.length() < linear_resolution(); };
    const auto radius_miss = [](double before, double change, double after) {
        // A kind without this radius has zero on both sides, and the motion's offset must not
        // count against it: 0, 0.5, 0 gives 0. Otherwise 2, 0.5, 2.5 gives 0 as well.
        return before == 0.0 && after == 0.0 ? 0.0 : before + change - after;
    };
    return is_small(motion.apply_to_point(from.position) - to.position) &&
           is_small(motion.rotate_direction(from.direction) - to.direction) &&
           is_small({radius_miss(from.radius, motion.offset_1, to.radius),
                     radius_miss(from.minor_radius, motion.offset_2, to.minor_radius)});
}

void restore_application_place(const solve_geometry &shape, const application_place &wanted) {
    const application_place present = read_application_place(shape);
    if (transform motion = shape.current_transform(); !motion.is_identity()) {
        // The rotation is kept but the translation is worked out anew, so that the present
        // position, once rotated, lands on the wanted one.
        motion.translation = wanted.position - motion.rotate_direction(present.position);
        send(motion, shape);
    }
    // A turn moves the position too, so it comes first.
    correct(shape, &application_place::direction, wanted,
            [&](vector2 direction) { return turn_onto(direction, wanted.direction); });
    correct(shape, &application_place::position, wanted,
            [&](vector2 position) { return transform().set_translation(wanted.position - position); });

    // The comparison is exact, so a radius that already agrees bit for bit is not written again.
    if (present.radius != wanted.radius)
        (shape.kind == GRX_ELLIPSE ? frustum::set_major_radius
                                   : frustum::set_radius)(wanted.radius, shape.application_geometry);
    if (present.minor_radius != wanted.minor_radius)
        frustum::set_minor_radius(wanted.minor_radius, shape.application_geometry);
}

} // namespace sketch_solver
