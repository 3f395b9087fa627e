/*
 * Draws rows in which one size spreads through equal lengths, equal radii, tangencies and mirror
 * images, many of which follow from others. `row_drawer` supplies a fixed origin and level line,
 * small repeatable displacements, and a chain that ties a pair of points to the pair before it.
 * The functions add further relations and return the dimension that drives the shared size. Where
 * that dimension or its circle comes out of the loop, `count` has to be at least 1.
 */
#include "tests/support/repeated_statements.h"

#include <cmath>
#include <numbers>

namespace sketch_solver::test {

namespace {

constexpr vector2 east{1.0, 0.0}, north{0.0, 1.0};

/// Draws a little off, and has the fixed origin and level that every row starts from.
class row_drawer {
public:
    explicit row_drawer(sketch &into)
        : drawing(into), origin(into.fix(into.point({}))), level(into.fix(into.line({}, east))) {}

    geometry &point_on(vector2 place, std::initializer_list<geometry *> curves) {
        // An empty list leaves the point free, for relations that the caller adds.
        geometry &point = drawing.point(place + slip());
        for (geometry *curve : curves)
            drawing.add(GRX_COINCIDENT, {&point, curve});
        return point;
    }

    geometry &line(vector2 through, vector2 along) { return drawing.line(through + slip(), along); }

    /// Level or upright.
    geometry &square_line(vector2 through, vector2 along) {
        geometry &drawn = line(through, along);
        // Whatever is not exactly `east` is made perpendicular to the level, so callers pass
        // `east` or `north` and nothing between.
        drawing.add(along == east ? GRX_PARALLEL : GRX_PERPENDICULAR, {&drawn, &level});
        return drawn;
    }

    geometry &circle_about(geometry &centre, double radius) {
        // Takes the centre as drawn, so the circle starts out concentric and only its radius is
        // off.
        geometry &circle = drawing.circle(centre.position, radius + slip().x);
        drawing.add(GRX_CONCENTRIC, {&centre, &circle});
        return circle;
    }

    /// Makes the pair equal to the one before it in `chain`.
    void equal_to_previous(std::vector<geometry *> &chain, geometry &from, geometry &to) {
        // The first pair is merely recorded, and the caller has to settle its length. Later pairs
        // are tied to their direct predecessor, so n pairs get n - 1 equalities.
        if (!chain.empty())
            drawing.add(GRX_EQUAL_DISTANCE, {chain[0], chain[1], &from, &to});
        chain = {&from, &to};
    }

    geometry &fixed_upright() { return drawing.fix(drawing.line({}, north)); }

    sketch &drawing;
    geometry &origin, &level;

private:
    vector2 slip() {
        // The counter gives each call its own offsets, at most 0.01 along either axis, that repeat
        // from run to run.
        ++slips_;
        return {0.01 * std::sin(1.7 * slips_), 0.01 * std::cos(2.3 * slips_)};
    }

    int slips_ = 0;
};

} // namespace

dimension &draw_holes_in_a_strip(sketch &drawing, int count) {
    row_drawer row(drawing);
    // The edges get a direction but no distance. Their heights come from the tangent holes, so the
    // radius returned also sets the width of the strip.
    geometry &top = row.square_line(north, east), &bottom = row.square_line(-north, east);
    geometry *centre = &row.origin, *hole = nullptr;
    dimension *radius = nullptr;
    std::vector<geometry *> pitches;
    for (int i = 1; i <= count; ++i) {
        geometry &next = row.point_on(3.0 * i * east, {&row.level}), &next_hole = row.circle_about(next, 1.0);
        for (geometry *edge : {&top, &bottom})
            drawing.add(GRX_TANGENT, {&next_hole, edge});
        // The first pair runs from the origin to the first centre and gets its length of 3 below.
        row.equal_to_previous(pitches, *centre, next);
        if (hole) {
            drawing.add(GRX_EQUAL_RADIUS, {hole, &next_hole});
        } else {
            radius = &drawing.add(GRX_RADIUS, {&next_hole}, 1.0);
            drawing.distance(*centre, next, 3.0);
        }
        centre = &next;
        hole = &next_hole;
    }
    return *radius;
}

dimension &draw_equal_slots(sketch &drawing, int count) {
    row_drawer row(drawing);
    geometry *model = nullptr;
    dimension *radius = nullptr;
    std::vector<geometry *> lengths;
    for (int i = 0; i < count; ++i) {
        // A slot reaches from x - 1 to x + 3, so the first covers 0 to 4 and the second 5 to 9.
        const double x = 1.0 + 5.0 * i;
        geometry &left = row.point_on(x * east, {&row.level}),
                 &right = row.point_on((x + 2.0) * east, {&row.level});
        geometry &left_arc = row.circle_about(left, 1.0), &right_arc = row.circle_about(right, 1.0);
        drawing.distance(row.origin, left, x);
        drawing.add(GRX_EQUAL_RADIUS, {&left_arc, &right_arc});
        // Three pairs per slot enter the chain: the centres, then the contacts of the lower and of
        // the upper flank. As `lengths` outlives the loop body, the next slot goes on from the
        // upper flank.
        row.equal_to_previous(lengths, left, right);
        for (const double y : {-1.0, 1.0}) {
            geometry &flank = row.line({x, y}, east);
            drawing.add(GRX_TANGENT, {&flank, &left_arc});
            drawing.add(GRX_TANGENT, {&flank, &right_arc});
            geometry &start = row.point_on({x, y}, {&flank, &left_arc});
            row.equal_to_previous(lengths, start, row.point_on({x + 2.0, y}, {&flank, &right_arc}));
        }
        if (model) {
            drawing.add(GRX_EQUAL_RADIUS, {model, &left_arc});
        } else {
            radius = &drawing.add(GRX_RADIUS, {&left_arc}, 1.0);
            drawing.distance(left, right, 2.0);
        }
        // Moves on with the loop, so the radii are tied slot to slot and not all to the first.
        model = &left_arc;
    }
    return *radius;
}

dimension &draw_equal_squares(sketch &drawing, int count) {
    row_drawer row(drawing);
    dimension *side = nullptr;
    std::vector<geometry *> sides;
    for (int i = 0; i < count; ++i) {
        const double x = 1.0 + 3.0 * i;
        // The level line itself serves as the lower side, so a square needs just three lines of
        // its own.
        geometry &left = row.square_line(x * east, north), &right = row.square_line((x + 2.0) * east, north);
        geometry &top = row.square_line({x, 2.0}, east);
        const std::array corners{
            &row.point_on({x, 0.0}, {&row.level, &left}), &row.point_on({x + 2.0, 0.0}, {&row.level, &right}),
            &row.point_on({x + 2.0, 2.0}, {&top, &right}), &row.point_on({x, 2.0}, {&top, &left})};
        drawing.distance(row.origin, left, x);
        // Goes round from the lower side back to the first corner. Two squares make 8 pairs and 7
        // equalities, and the one length below sizes both.
        for (std::size_t k = 0; k < corners.size(); ++k)
            row.equal_to_previous(sides, *corners[k], *corners[(k + 1) % corners.size()]);
        // The distance is added only while `side` is null, so later squares get no length of their
        // own.
        side = side ? side : &drawing.distance(*corners[0], *corners[1], 2.0);
    }
    return *side;
}

dimension &draw_collinear_segments(sketch &drawing, int count) {
    row_drawer row(drawing);
    geometry *last_end = &row.origin;
    dimension *length = nullptr;
    std::vector<geometry *> lengths;
    for (int i = 0; i < count; ++i) {
        geometry &line = row.square_line(i * east, east);
        // The start lies on the level line and `line` is parallel to it, so the segments fall on
        // one straight line although each has its own.
        geometry &start = row.point_on(i * east, {&line, &row.level}),
                 &end = row.point_on((i + 1.0) * east, {&line});
        // Ties the first start to the fixed origin and later ones to the end before.
        drawing.add(GRX_COINCIDENT, {last_end, &start});
        row.equal_to_previous(lengths, start, end);
        length = length ? length : &drawing.distance(start, end, 1.0);
        last_end = &end;
    }
    return *length;
}

dimension &draw_equal_spokes(sketch &drawing, int count) {
    row_drawer row(drawing);
    geometry &rim = row.circle_about(row.origin, 1000.0);
    std::vector<geometry *> lengths;
    for (int i = 0; i < count; ++i) {
        // The half step keeps the spokes off the level line: four of them stand at 22.5, 67.5,
        // 112.5 and 157.5 degrees.
        const double angle = std::numbers::pi * (i + 0.5) / count;
        const vector2 along{std::cos(angle), std::sin(angle)};
        geometry &spoke = row.line({}, along);
        drawing.add(GRX_COINCIDENT, {&row.origin, &spoke});
        drawing.add(GRX_ANGLE, {&row.level, &spoke}, angle);
        // The rim about the origin already makes the spokes equally long, so these equalities
        // follow from it.
        row.equal_to_previous(lengths, row.origin, row.point_on(1000.0 * along, {&spoke, &rim}));
    }
    return drawing.add(GRX_RADIUS, {&rim}, 1000.0);
}

dimension &draw_mirrored_holes(sketch &drawing, int count) {
    row_drawer row(drawing);
    geometry &axis = row.fixed_upright();
    geometry &right = row.square_line(5.0 * east, north), &left = row.square_line(-5.0 * east, north);
    drawing.add(GRX_SYMMETRIC, {&right, &left, &axis});
    drawing.distance(axis, right, 5.0);
    geometry *model = nullptr;
    for (int i = 1; i <= count; ++i) {
        geometry &centre = row.point_on({5.0, 3.0 * i}, {&right}),
                 &other = row.point_on({-5.0, 3.0 * i}, {&left});
        geometry &hole = row.circle_about(centre, 1.0), &image = row.circle_about(other, 1.0);
        drawing.add(GRX_SYMMETRIC, {&centre, &other, &axis});
        drawing.add(GRX_SYMMETRIC, {&hole, &image, &axis});
        drawing.distance(row.level, centre, 3.0 * i);
        // The first image, on the left, becomes the model and stays it. The test below keeps it
        // from being tied to itself.
        model = model ? model : &image;
        for (geometry *each : {&hole, &image})
            if (each != model)
                drawing.add(GRX_EQUAL_RADIUS, {model, each});
    }
    return drawing.add(GRX_RADIUS, {model}, 1.0);
}

dimension &draw_points_about_two_axes(sketch &drawing, int count) {
    row_drawer row(drawing);
    geometry &upright = row.fixed_upright(), &rail = row.square_line(2.0 * north, east);
    for (int i = 1; i <= count; ++i) {
        const double x = i;
        const std::array corners{&row.point_on({x, 2.0}, {&rail}), &row.point_on({-x, 2.0}, {&rail}),
                                 &row.point_on({-x, -2.0}, {}), &row.point_on({x, -2.0}, {})};
        // Goes round the four corners, mirroring in the upright and the level axis by turns. The
        // first three relations settle the other corners from corner 0, and the fourth closes the
        // ring.
        for (std::size_t k = 0; k < corners.size(); ++k)
            drawing.add(GRX_SYMMETRIC,
                        {corners[k], corners[(k + 1) % corners.size()], k % 2 == 0 ? &upright : &row.level});
        drawing.distance(upright, *corners[0], x);
    }
    return drawing.distance(row.level, rail, 2.0);
}

dimension &draw_mirrored_ladder(sketch &drawing, int count) {
    row_drawer row(drawing);
    geometry &axis = row.fixed_upright();
    geometry &right = row.square_line(5.0 * east, north), &left = row.square_line(-5.0 * east, north);
    drawing.add(GRX_SYMMETRIC, {&right, &left, &axis});
    for (int i = 1; i <= count; ++i) {
        const double y = i;
        geometry &rung = row.square_line(y * north, east);
        geometry &end = row.point_on({5.0, y}, {&rung, &right}),
                 &other = row.point_on({-5.0, y}, {&rung, &left});
        // The mirrored rails already put the middle of a level rung on the axis, so this relation
        // follows from the others.
        drawing.add(GRX_MIDPOINT, {&end, &other, &row.point_on({0.0, y}, {&rung, &axis})});
        drawing.distance(row.level, rung, y);
    }
    return drawing.distance(axis, right, 5.0);
}

dimension &draw_mirrored_fan(sketch &drawing, int count) {
    row_drawer row(drawing);
    geometry &axis = row.fixed_upright(), &rim = row.circle_about(row.origin, 1000.0);
    for (int i = 0; i < count; ++i) {
        // Runs from 0.1 to below 1.4 rad, short of the right angle at about 1.57, so a spoke does
        // not fall on its own image.
        const double angle = 0.1 + 1.3 * i / count;
        std::vector<geometry *> ends;
        for (const double side : {1.0, -1.0}) {
            const vector2 along{side * std::cos(angle), std::sin(angle)};
            geometry &spoke = row.line({}, along);
            drawing.add(GRX_COINCIDENT, {&row.origin, &spoke});
            ends.push_back(&row.point_on(1000.0 * along, {&spoke, &rim}));
            // The left spoke gets no angle; the symmetry of the two ends settles it.
            if (side > 0.0)
                drawing.add(GRX_ANGLE, {&row.level, &spoke}, angle);
        }
        drawing.add(GRX_SYMMETRIC, {ends[0], ends[1], &axis});
    }
    return drawing.add(GRX_RADIUS, {&rim}, 1000.0);
}

} // namespace sketch_solver::test
