/*
 * Draws simple figures close to their solved places and constrains them through a shared helper,
 * `row`. The helper fixes an origin and two axes, nudges new points by small repeatable amounts
 * and derives lines and circles from points already made. Rows measure the first figure from the
 * upright axis and later ones from the figure before, so the step returned carries the rest along;
 * nested rectangles share the origin instead. The dimension returned is made inside the loop, so
 * `repeats` has to be at least 1.
 */
#include "tests/support/repeated_figures.h"

#include <array>
#include <cmath>

namespace sketch_solver::test {

namespace {

constexpr double pitch = 1.0;

struct rectangle {
    std::array<geometry *, 4> corners, sides; ///< anticlockwise from the lower left corner and the lower side
};

class row {
public:
    // The initialisers use the parameter because `drawing_` is declared after these members and is
    // not bound yet.
    explicit row(sketch &drawing)
        : origin(drawing.fix(drawing.point({}))), level(drawing.fix(drawing.line({}, {1.0, 0.0}))),
          upright(drawing.fix(drawing.line({}, {0.0, 1.0}))), drawing_(drawing) {}

    geometry &point(vector2 place) {
        // Counting first gives each point its own nudge, at most 0.002 along either axis and the
        // same on each run.
        ++count_;
        return drawing_.point(place + 0.002 * vector2{std::sin(1.7 * count_), std::cos(2.3 * count_)});
    }

    geometry &point_on(geometry &curve, vector2 place) {
        geometry &made = point(place);
        relate(GRX_COINCIDENT, made, curve);
        return made;
    }

    geometry &line_through(geometry &from, geometry &to) {
        // Starts from the points as nudged, so both relations hold at once. The points must
        // differ, or there is no direction to take.
        geometry &line = drawing_.line(from.position, unit_vector(to.position - from.position));
        relate(GRX_COINCIDENT, from, line);
        relate(GRX_COINCIDENT, to, line);
        return line;
    }

    geometry &circle_about(geometry &centre, double radius) {
        geometry &circle = drawing_.circle(centre.position, radius);
        relate(GRX_CONCENTRIC, centre, circle);
        return circle;
    }

    void relate(dimension_type_code type, geometry &first, geometry &second) {
        drawing_.add(type, {&first, &second});
    }

    // Fixes directions and size but leaves the place to the caller: four points and four lines
    // have 16 unknowns, of which eight incidences, four parallels and two distances take 14.
    rectangle level_rectangle(vector2 centre, vector2 half) {
        rectangle made{{&point(centre - half), &point(centre + vector2{half.x, -half.y}),
                        &point(centre + half), &point(centre + vector2{-half.x, half.y})},
                       {}};
        for (std::size_t side = 0; side < 4; ++side) {
            made.sides[side] = &line_through(*made.corners[side], *made.corners[(side + 1) % 4]);
            relate(GRX_PARALLEL, *made.sides[side], side % 2 == 0 ? level : upright);
        }
        drawing_.distance(*made.corners[0], *made.corners[1], 2.0 * half.x);
        height = &drawing_.distance(*made.corners[1], *made.corners[2], 2.0 * half.y);
        return made;
    }

    void centre_on(const rectangle &frame, geometry &centre) {
        // Corners 0 and 2, then 1 and 3. The diagonals of a rectangle share their midpoint, so the
        // second round follows from the first.
        for (std::size_t corner = 0; corner < 2; ++corner) {
            geometry &from = *frame.corners[corner], &to = *frame.corners[corner + 2];
            relate(GRX_COINCIDENT, centre, line_through(from, to));
            drawing_.add(GRX_MIDPOINT, {&from, &to, &centre});
        }
    }

    /// Puts the geometry one pitch from the one before.
    void follow(geometry &next) {
        // The first geometry is measured from the upright axis, which agrees with place(0) at x =
        // 1.
        dimension &step = drawing_.distance(last_ ? *last_ : upright, next, pitch);
        first_step = last_ ? first_step : &step;
        last_ = &next;
    }

    static vector2 place(int repeat) { return {pitch * (repeat + 1), 0.0}; }

    geometry &origin, &level, &upright;
    dimension *first_step = nullptr;
    dimension *height = nullptr; ///< of the latest rectangle

private:
    sketch &drawing_;
    geometry *last_ = nullptr;
    int count_ = 0;
};

} // namespace

dimension &draw_row_of_rectangles(sketch &drawing, int repeats) {
    row figures(drawing);
    for (int repeat = 0; repeat < repeats; ++repeat) {
        // The offset brings the left side to the place itself and the lower side to 0.7 - 0.2 =
        // 0.5, the distance asked below.
        const rectangle frame = figures.level_rectangle(row::place(repeat) + vector2{0.3, 0.7}, {0.3, 0.2});
        drawing.distance(figures.level, *frame.sides[0], 0.5);
        figures.follow(*frame.sides[3]);
    }
    return *figures.first_step;
}

dimension &draw_row_of_centred_rectangles(sketch &drawing, int repeats) {
    row figures(drawing);
    for (int repeat = 0; repeat < repeats; ++repeat) {
        geometry &centre = figures.point_on(figures.level, row::place(repeat));
        figures.centre_on(figures.level_rectangle(row::place(repeat), {0.3, 0.2}), centre);
        figures.follow(centre);
    }
    return *figures.first_step;
}

dimension &draw_nested_rectangles(sketch &drawing, int repeats) {
    row figures(drawing);
    // Half sizes grow from 0.3 by 0.7 to 0.6 by 0.9 and so on, so the height returned is that of
    // the outermost rectangle.
    for (int repeat = 1; repeat <= repeats; ++repeat)
        figures.centre_on(figures.level_rectangle({}, {0.3 * repeat, 0.2 * repeat + 0.5}), figures.origin);
    return *figures.height;
}

dimension &draw_row_of_slots(sketch &drawing, int repeats) {
    constexpr double radius = 0.15, length = 0.4;
    row figures(drawing);
    for (int repeat = 0; repeat < repeats; ++repeat) {
        std::array<geometry *, 2> centres, arcs, tops, bottoms;
        for (std::size_t end = 0; end < 2; ++end) {
            // A slot reaches from 0.15 before its place to 0.55 after it, which leaves 0.3 of the
            // pitch free before the next.
            const vector2 place = row::place(repeat) + vector2{end == 0 ? 0.0 : length, 0.0};
            centres[end] = &figures.point_on(figures.level, place);
            arcs[end] = &figures.circle_about(*centres[end], radius);
            tops[end] = &figures.point_on(*arcs[end], place + vector2{0.0, radius});
            bottoms[end] = &figures.point_on(*arcs[end], place - vector2{0.0, radius});
        }
        for (const std::array<geometry *, 2> &contacts : {tops, bottoms}) {
            // The contacts lie on both flank and arcs, so tangency makes the flank touch the arcs
            // exactly there.
            geometry &flank = figures.line_through(*contacts[0], *contacts[1]);
            for (geometry *arc : arcs)
                figures.relate(GRX_TANGENT, flank, *arc);
        }
        figures.relate(GRX_EQUAL_RADIUS, *arcs[0], *arcs[1]);
        drawing.add(GRX_RADIUS, {arcs[0]}, radius);
        drawing.distance(*centres[0], *centres[1], length);
        figures.follow(*centres[0]);
    }
    return *figures.first_step;
}

dimension &draw_row_of_mirrored_holes(sketch &drawing, int repeats) {
    constexpr double radius = 0.2;
    row figures(drawing);
    geometry &rail = drawing.line({0.0, 1.0}, {1.0, 0.0});
    drawing.distance(figures.level, rail, 1.0);
    geometry *first = nullptr;
    for (int repeat = 0; repeat < repeats; ++repeat) {
        geometry &centre = figures.point_on(rail, row::place(repeat) + vector2{0.0, 1.0});
        geometry &hole = figures.circle_about(centre, radius);
        // The image centre is put on no rail; it is held through its circle, by the symmetry
        // below.
        geometry &image = figures.circle_about(figures.point(row::place(repeat) - vector2{0.0, 1.0}), radius);
        drawing.add(GRX_SYMMETRIC, {&hole, &image, &figures.level});
        // The first hole carries the radius, and later ones are tied straight to it rather than to
        // their neighbour.
        if (first)
            figures.relate(GRX_EQUAL_RADIUS, *first, hole);
        else
            drawing.add(GRX_RADIUS, {first = &hole}, radius);
        figures.follow(centre);
    }
    return *figures.first_step;
}

dimension &draw_outline_with_midpoints(sketch &drawing, int repeats) {
    row figures(drawing);
    geometry *from = &figures.origin;
    dimension *first = nullptr;
    for (int repeat = 0; repeat < repeats; ++repeat) {
        // Vertices alternate between heights 1 and 0, as in (1, 1), (2, 0), (3, 1), which puts the
        // middle of each edge at height 0.5.
        const vector2 place = row::place(repeat) + vector2{0.0, repeat % 2 == 0 ? 1.0 : 0.0};
        geometry &to = figures.point(place);
        geometry &middle = figures.point_on(figures.line_through(*from, to), {place.x - 0.5 * pitch, 0.5});
        drawing.add(GRX_MIDPOINT, {from, &to, &middle});
        drawing.distance(figures.level, to, place.y);
        // The height of the vertex is dimensioned apart, so a new length moves it sideways. The
        // first edge cannot be shorter than 1, the height it climbs.
        dimension &length = drawing.distance(*from, to, std::hypot(pitch, 1.0));
        first = first ? first : &length;
        from = &to;
    }
    return *first;
}

dimension &draw_row_of_mirrored_rectangles(sketch &drawing, int repeats) {
    row figures(drawing);
    for (int repeat = 0; repeat < repeats; ++repeat) {
        const rectangle frame = figures.level_rectangle(row::place(repeat) + vector2{0.3, 0.0}, {0.3, 0.2});
        // One mirrored pair already centres the rectangle on the axis; the second follows from its
        // right angles.
        drawing.add(GRX_SYMMETRIC, {frame.corners[0], frame.corners[3], &figures.level});
        drawing.add(GRX_SYMMETRIC, {frame.corners[1], frame.corners[2], &figures.level});
        figures.follow(*frame.sides[3]);
    }
    return *figures.first_step;
}

} // namespace sketch_solver::test
