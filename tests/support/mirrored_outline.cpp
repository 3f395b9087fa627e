/*
 * Draws a random closed outline as two mirror halves joined at the axis, and states the relations
 * and dimensions that hold it. The corners of one half are chosen in a local frame, then a walk
 * from corner to corner draws the edges, joins them and dimensions the lengths between the joints.
 * Parts travel as pairs of pointers, one per half; a pair holding the same pointer twice is its
 * own image, so the same helpers serve both cases. Values are measured on what was drawn. The axis
 * must be drawn first, since the other steps refer to it.
 */
#include "tests/support/mirrored_outline.h"

#include "tests/support/measures.h"

#include <cmath>
#include <numbers>

namespace sketch_solver::test {

namespace {

constexpr double pi = std::numbers::pi;

using twins = std::array<geometry *, 2>;

vector2 heading(double angle) { return {std::cos(angle), std::sin(angle)}; }
vector2 left_of(vector2 direction) { return {-direction.y, direction.x}; }

/// Works in a frame in which the axis is the y axis and the first half lies to its right.
class outline_drawer {
public:
    // Members are initialised in the order of their declaration, so the dice are thrown for
    // origin_ first and across_ second; swapping the two members would change the drawing that a
    // series of throws yields.
    outline_drawer(sketch &drawing, const outline_options &options, dice &random)
        : drawing_(drawing), options_(options), random_(random), origin_(random.within(20.0)),
          across_(heading(random.between(0.0, 2.0 * pi))) {}

    mirrored_outline draw() {
        draw_axis();
        choose_corners();
        twins edge = draw_edge(0);
        twins start = open_outline(edge);
        for (int corner = 1; corner < options_.edges; ++corner) {
            const twins next_edge = draw_edge(corner);
            const auto [end, next_start] = draw_corner(corner, edge, next_edge);
            // With a fillet, start and end are contacts with the arcs, so this is the length of
            // the straight part. The last edge gets its length in close_outline.
            dimension_one(GRX_DISTANCE, start, end);
            start = next_start;
            edge = next_edge;
        }
        close_outline(start, edge);
        return std::move(outline_);
    }

private:
    // The shape

    /// The outline climbs along the axis, and turns at every corner.
    void choose_corners() {
        corners_.push_back({random_.one_in(2) ? 0.0 : random_.between(6.0, 12.0), 5.0});
        const bool ends_on_axis = random_.one_in(2);
        double last_angle = 0.0;
        // A candidate that fails is dropped and the same corner is thrown again. Angles count from
        // the direction away from the axis: 0 leads outwards, half of pi along the axis, and pi
        // back towards it.
        while (std::ssize(corners_) <= options_.edges) {
            const bool is_square = options_.square_edges && !random_.one_in(3);
            const double angle = is_square ? 0.5 * pi * static_cast<double>(random_.below(3))
                                           : random_.between(0.3, 1.2) + (random_.one_in(2) ? 0.0 : 0.5 * pi);
            vector2 corner = corners_.back() + random_.between(8.0, 14.0) * heading(angle);
            // As last_angle starts at 0, the first edge is judged as if it followed one leading
            // outwards: of the square angles only half of pi passes, since 0 does not turn and pi
            // turns by 3.14.
            const double turn = std::abs(angle - last_angle);
            const bool is_last = std::ssize(corners_) == options_.edges;
            // An edge across the axis must not go on in the line that joins the two halves.
            const bool prolongs_crossing = (is_last || corners_.size() == 1) && std::sin(angle) < 0.1;
            // The closing edge then ignores the throw and runs to the axis, for example from (10,
            // 20) to (0, 27), at an angle of about 2.53. After a last_angle between 0.1 and 1.7 it
            // turns by 0.83 to 2.43, so it neither goes straight on nor folds back. After other
            // angles the outline ends off the axis, whatever ends_on_axis says.
            if (ends_on_axis && is_last && last_angle > 0.1 && last_angle < 1.7)
                corner = {0.0, corners_.back().y + 0.7 * corners_.back().x};
            else if (corner.x < 6.0 || corner.x > 40.0 || turn < 0.4 || turn > 2.0 || prolongs_crossing)
                continue;
            corners_.push_back(corner);
            last_angle = angle;
        }
    }

    vector2 edge_direction(int edge) const { return unit_vector(corners_[edge + 1] - corners_[edge]); }

    // Its parts

    void draw_axis() {
        outline_.axis = &add({GRX_LINE, {}, {0.0, 1.0}});
        datum_ = &add({GRX_POINT, {0.0, -100.0}});
        if (options_.axis == axis_hold::fixed) {
            drawing_.fix(*outline_.axis);
            drawing_.fix(*datum_);
            return;
        }
        // When the datum is not fixed, this tie is what keeps it on the axis.
        drawing_.add(GRX_COINCIDENT, {datum_, outline_.axis});
        if (options_.axis == axis_hold::free)
            return;
        // The angle holds the direction of the axis, and distances from two lines at right angles
        // hold the datum in the plane. The datum lies 10 cos 0.4 = 9.2 from the base and 50 cos
        // 0.4 = 46.1 from the side, so neither distance is zero.
        geometry &base = drawing_.fix(add({GRX_LINE, {0.0, -110.0}, heading(0.4)}));
        geometry &side = drawing_.fix(add({GRX_LINE, {-50.0, -100.0}, heading(0.4 + 0.5 * pi)}));
        // Stated directly and not through dimension_one, so that under_defined cannot drop them.
        add_measured(GRX_ANGLE, {&base, outline_.axis});
        add_measured(GRX_DISTANCE, {datum_, &base});
        add_measured(GRX_DISTANCE, {datum_, &side});
    }

    twins open_outline(const twins &edge) {
        const twins start = draw_end_point(corners_.front());
        put_on(start, edge);
        const twins held = start[0] == start[1] ? start : draw_crossing(0, start, edge);
        dimension_one(GRX_DISTANCE, {datum_, datum_}, held);
        // Off the axis the width is still open. It is given between the two halves, for which the
        // pair is swapped so that a point meets its image, or from one half to the axis.
        if (start[0] != start[1])
            dimension_one(GRX_DISTANCE, start, random_.one_in(2) ? twins{start[1], start[0]} : axis());
        return start;
    }

    void close_outline(const twins &start, const twins &edge) {
        const twins end = draw_end_point(corners_.back());
        put_on(end, edge);
        // On the axis, the angle of the edge and the incidences with edge and axis already
        // determine the point, so a length would be one dimension too many.
        if (end[0] == end[1])
            return;
        dimension_one(GRX_DISTANCE, start, end);
        draw_crossing(options_.edges, end, edge);
    }

    twins draw_end_point(vector2 place) {
        // The exact comparison works because corners on the axis are given a literal 0.0 and the
        // others lie at 6 or beyond.
        return place.x == 0.0 ? draw_point_on_axis(place) : draw_twins({GRX_POINT, place});
    }

    twins draw_point_on_axis(vector2 place) {
        const twins point = draw_own_image({GRX_POINT, place});
        relate(GRX_COINCIDENT, point, axis());
        return point;
    }

    /// A line or an arc from one half to the other. Answers the line, or the centre of the arc.
    twins draw_crossing(int corner, const twins &ends, const twins &edge) {
        // Mirrored ends imply it, which users do not always see.
        const bool says_it_is_centred = options_.mirrored == mirrored_parts::curves || random_.one_in(2);
        if (options_.fillets && random_.one_in(2))
            return draw_crossing_arc(corner, ends, edge, says_it_is_centred);
        const twins line = draw_own_image({GRX_LINE, corners_[corner]});
        put_on(ends, line);
        if (says_it_is_centred)
            relate(GRX_PERPENDICULAR, line, axis());
        return line;
    }

    /// It touches the edges, or else crosses them at a good angle.
    twins draw_crossing_arc(int corner, const twins &ends, const twins &edge, bool says_it_is_centred) {
        const vector2 end = corners_[corner], along = edge_direction(corner == 0 ? 0 : corner - 1);
        // From this centre the radius to the end is at right angles to the edge. For an end at (8,
        // 5) and an edge along (0.6, 0.8) its height is 5 + 8 * 0.6 / 0.8 = 11, and the radius is
        // 10. The division holds because choose_corners rejects a first or last edge that runs
        // across the axis.
        const vector2 touching_centre{0.0, end.y + end.x * along.x / along.y};
        const bool touches = touching_centre.y > 3.0 && along.y > 0.5 && random_.one_in(2);
        // This goes to the other side from the touching centre. In the same example the centre is
        // (0, -7) and the radius (8, 12) runs almost along the edge, so the arc meets the edge
        // nearly at a right angle.
        const double height = along.x * along.y > 0.0 ? -1.5 * end.x : 1.5 * end.x;
        const vector2 centre = touches ? touching_centre : vector2{0.0, end.y + height};

        const twins arc = draw_own_image({GRX_CIRCLE, centre, {1.0, 0.0}, (end - centre).length()});
        put_on(ends, arc);
        // The ends and the tangency determine an arc centred on the axis, so a radius is given
        // only without the tangency.
        if (touches)
            relate(GRX_TANGENT, edge, arc);
        else
            dimension_one(GRX_RADIUS, arc);
        const twins middle =
            says_it_is_centred ? draw_point_on_axis(centre) : draw_own_image({GRX_POINT, centre});
        relate(GRX_CONCENTRIC, middle, arc);
        return middle;
    }

    void put_on(const twins &point, const twins &curve) {
        if (!options_.own_end_points) {
            relate(GRX_COINCIDENT, point, curve);
            return;
        }
        // Corner and curve are then tied only through this extra point. A corner on the axis gets
        // two of them in one place, one for each half. The place is read back in local terms
        // because draw_twins expects those.
        const twins own = draw_twins({GRX_POINT, local_place(*point[0])});
        relate(GRX_COINCIDENT, own, point);
        relate(GRX_COINCIDENT, own, curve);
    }

    twins draw_edge(int index) {
        const vector2 direction = edge_direction(index);
        const twins edge = draw_twins({GRX_LINE, corners_[index], direction});
        // The tolerance is needed since the computed cosine of half of pi is not exactly 0. These
        // relations stand on both halves and survive under_defined, whereas the angle is stated
        // once and may be left out.
        if (std::abs(direction.x) < 1e-9)
            relate(GRX_PARALLEL, edge, axis());
        else if (std::abs(direction.y) < 1e-9)
            relate(GRX_PERPENDICULAR, edge, axis());
        else
            dimension_one(GRX_ANGLE, axis(), edge);
        return edge;
    }

    /// Answers the end of the edge before the corner and the start of the one after it.
    std::array<twins, 2> draw_corner(int index, const twins &before, const twins &after) {
        const vector2 corner = corners_[index];
        if (!options_.fillets || random_.one_in(3)) {
            const twins point = draw_twins({GRX_POINT, corner});
            put_on(point, before);
            put_on(point, after);
            return {point, point};
        }
        const vector2 in = edge_direction(index - 1), out = edge_direction(index);
        // The distance from the corner to both contacts. An edge between two filleted corners is
        // at least 8 long, so two cuts of at most 2.5 leave a straight part.
        const double cut = random_.between(1.5, 2.5);
        // The factor is the cotangent of half the turn, signed by its side. From (1, 0) to (0, 1)
        // with a cut of 2 it gives 2 * (1 + 0) / 1 = 2 and a centre at (-2, 2) from the corner, 2
        // away from both contacts. A right turn gives a negative value, which puts the centre on
        // the other side. The limits on the turn keep the divisor from zero.
        const double signed_radius = cut * (1.0 + dot(in, out)) / cross(in, out);
        const vector2 centre = corner - cut * in + signed_radius * left_of(in);
        const twins arc = draw_twins({GRX_CIRCLE, centre, {1.0, 0.0}, std::abs(signed_radius)});
        relate(GRX_CONCENTRIC, draw_twins({GRX_POINT, centre}), arc);
        dimension_one(GRX_RADIUS, arc);
        return {draw_contact(corner - cut * in, before, arc), draw_contact(corner + cut * out, after, arc)};
    }

    twins draw_contact(vector2 place, const twins &edge, const twins &arc) {
        const twins point = draw_twins({GRX_POINT, place});
        relate(GRX_TANGENT, edge, arc);
        put_on(point, edge);
        put_on(point, arc);
        return point;
    }

    // Geometry and dimensions on two halves

    twins axis() const { return {outline_.axis, outline_.axis}; }

    vector2 local_place(const figure &shape) const {
        // Undoes the placing in add: the cross product with across_ is the part along
        // left_of(across_).
        return {dot(across_, shape.position - origin_), cross(across_, shape.position - origin_)};
    }

    geometry &add(figure shape) {
        const auto turned = [this](vector2 v) { return v.x * across_ + v.y * left_of(across_); };
        shape.position = origin_ + turned(shape.position);
        // The sense of a line is thrown, so the two lines of a pair need not point in mirrored
        // senses.
        if (shape.kind == GRX_LINE)
            shape.direction = random_.one_in(2) ? turned(shape.direction) : -turned(shape.direction);
        return drawing_.add(shape);
    }

    twins draw_own_image(const figure &shape) {
        geometry &drawn = add(shape);
        return outline_.pairs.emplace_back(twins{&drawn, &drawn});
    }

    twins draw_twins(const figure &shape) {
        const twins pair{&add(shape), &add(mirrored(shape, {GRX_LINE, {}, {0.0, 1.0}}))};
        const mirrored_parts part = shape.kind == GRX_POINT ? mirrored_parts::points : mirrored_parts::curves;
        if (options_.mirrored == mirrored_parts::everything || options_.mirrored == part) {
            const std::size_t first = random_.below(2);
            drawing_.add(GRX_SYMMETRIC, {pair[first], pair[1 - first], outline_.axis});
        }
        return outline_.pairs.emplace_back(pair);
    }

    void relate(dimension_type_code type, const twins &one, const twins &other) {
        // Which half comes first is thrown. When both pairs are their own images a second
        // statement would repeat the first; when only one is, as with the axis, both are needed.
        const std::size_t first = random_.below(2);
        drawing_.add(type, {one[first], other[first]});
        if (one[0] != one[1] || other[0] != other[1])
            drawing_.add(type, {one[1 - first], other[1 - first]});
    }

    void dimension_one(dimension_type_code type, const twins &one, const twins &other = {}) {
        if (options_.under_defined && random_.one_in(2))
            return;
        const std::size_t half = options_.half == dimensioned_half::either  ? random_.below(2)
                                 : options_.half == dimensioned_half::first ? 0
                                                                            : 1;
        std::vector<geometry *> ends{one[half]};
        // A pair left at its default holds null pointers, so a radius gets a single end.
        if (other[half])
            ends.push_back(other[half]);
        outline_.dimensions.push_back(&add_measured(type, ends));
    }

    dimension &add_measured(dimension_type_code type, const std::vector<geometry *> &ends) {
        dimension probe;
        probe.type = type;
        probe.ends = ends;
        probe.value = type == GRX_ANGLE ? pi : 0.0;
        // The value is read from the geometry as it stands, so the ends must already be in their
        // final place.
        return drawing_.add(type, ends, measure(probe));
    }

    sketch &drawing_;
    const outline_options &options_;
    dice &random_;
    vector2 origin_;
    vector2 across_;
    // Corners of the first half in the local frame, one more than there are edges: edge i runs
    // from corner i to corner i + 1.
    std::vector<vector2> corners_;
    geometry *datum_ = nullptr; ///< the point of the axis from which the outline is dimensioned
    mirrored_outline outline_;
};

} // namespace

mirrored_outline draw_mirrored_outline(sketch &drawing, const outline_options &options, dice &random) {
    return outline_drawer(drawing, options, random).draw();
}

} // namespace sketch_solver::test
