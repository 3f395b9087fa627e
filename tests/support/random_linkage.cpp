/*
 * Designs a random mechanism in its solved position and then draws it slightly displaced, so that
 * the answer is known beforehand. The constructor places the bodies and keeps trying joints
 * between figures that already fit each other. A joint stays when its numerically derived
 * equations raise the rank of a shared row space clearly, and not beyond the number wanted.
 * Drawing then gives the sketch the figures, moved body by body, followed by the joints with
 * values measured on the unmoved figures.
 */
#include "tests/support/random_linkage.h"

#include "tests/support/jacobian.h"
#include "tests/support/measures.h"

#include <cmath>
#include <numbers>
#include <numeric>

namespace sketch_solver::test {
namespace {

constexpr int ground = -1;
constexpr double body_size = 5.0;
/// A shift in x and in y, a turn and a growth, the last two as they act at the size of a body.
constexpr int body_unknowns = 4;
using body_motion = std::array<double, body_unknowns>;

vector2 heading(double angle) { return {std::cos(angle), std::sin(angle)}; }

// Turns and grows the shape about `centre`, then shifts it. Dividing turn and growth by the body
// size makes a unit of either move a point 5 away from the centre by about one unit, as a shift
// does: 0.5 in both gives a turn of 0.1 rad and a growth of 1.1.
figure moved(figure shape, vector2 centre, const body_motion &by) {
    const vector2 turn = heading(by[2] / body_size);
    const auto turned = [turn](vector2 v) { return turn.x * v + turn.y * v.perpendicular(); };
    const double growth = 1.0 + by[3] / body_size;
    shape.position = centre + growth * turned(shape.position - centre) + vector2{by[0], by[1]};
    shape.direction = turned(shape.direction);
    shape.radius *= growth;
    shape.minor_radius *= growth;
    return shape;
}

/// Half the width of an ellipse across a line.
double reach_across(const figure &ellipse, vector2 line_direction) {
    const vector2 normal = line_direction.perpendicular();
    return std::hypot(ellipse.radius * dot(normal, ellipse.direction),
                      ellipse.minor_radius * cross(normal, ellipse.direction));
}

/// How far a point that is nearly on the ellipse lies off it.
double gap_to(const figure &ellipse, vector2 point) {
    const vector2 apart = point - ellipse.position;
    const vector2 scaled{dot(apart, ellipse.direction) / ellipse.radius,
                         cross(ellipse.direction, apart) / ellipse.minor_radius};
    // The ellipse equation over the length of its gradient, a first-order distance that fits only
    // close to the curve. With radii 4 and 2, a point 4.1 out on the major axis gives 0.050625 /
    // 0.5125, about 0.099 for a true 0.1.
    return (scaled.length_squared() - 1.0) /
           (2.0 * std::hypot(scaled.x / ellipse.radius, scaled.y / ellipse.minor_radius));
}

struct piece {
    int body;
    figure shape;
    geometry *drawn = nullptr;
};

struct joint {
    dimension_type_code type;
    // Indices into the pieces, since pointers would dangle when that vector grows.
    std::size_t first, second;
};

/// The quantities that a joint holds, up to a constant.
std::vector<double> held_by(dimension_type_code type, const figure &a, const figure &b) {
    const vector2 apart = b.position - a.position;
    // Rounding can carry the cross product of two unit vectors just past 1, where asin gives no
    // number. The result is unambiguous only within a quarter turn, which the angles of 0.4 to 1.2
    // from partner_for keep to.
    const double turn = body_size * std::asin(std::clamp(cross(a.direction, b.direction), -1.0, 1.0));
    if (type == GRX_RADIUS)
        return {a.radius};
    if (type == GRX_EQUAL_RADIUS)
        return {a.radius - b.radius};
    // The dot product passes through zero at a right angle with a steady slope, whereas asin has
    // no finite derivative there.
    if (type == GRX_PERPENDICULAR)
        return {body_size * dot(a.direction, b.direction)};
    if (type == GRX_ANGLE || type == GRX_PARALLEL)
        return {turn};
    // Has to precede the cases below, which would treat the ellipse as a circle of its larger
    // radius.
    if (a.kind == GRX_ELLIPSE)
        return {b.kind == GRX_LINE ? std::abs(cross(b.direction, apart)) - reach_across(a, b.direction)
                                   : gap_to(a, b.position)};
    if (a.kind == GRX_LINE && b.kind == GRX_LINE)
        return {turn, cross(a.direction, apart)};
    if (type == GRX_CONCENTRIC || (type == GRX_COINCIDENT && a.kind == b.kind))
        return {apart.x, apart.y};
    // One formula serves distances and tangencies: touching circles of radii 1 and 2 have centres
    // 3 apart and give 0.
    return {(a.kind == GRX_LINE ? cross(a.direction, apart) : apart.length()) - a.radius - b.radius};
}

class linkage_designer {
public:
    linkage_designer(const linkage_options &options, dice &random) : options_(options), random_(random) {
        for (int body = 0; body < options.bodies; ++body) {
            centres_.push_back(vector2{body_size * body, 0.0} + random.within(body_size));
            is_scalable_.push_back(options.scalable_odds > 0 && random.one_in(options.scalable_odds));
            // The growth of a rigid body counts as settled from the start, so a joint that would
            // merely fix its size adds nothing new.
            if (!is_scalable_.back())
                span_.add(unit_row(body * body_unknowns + 3));
        }
        // The rows of rigid bodies count towards this rank. Three rigid bodies without freedoms
        // need 12 and start at 3, which leaves 9 for the joints.
        const int wanted = options.bodies * body_unknowns - options.freedoms;
        while (span_.rank() < wanted)
            try_joint(wanted);
        // Some members only ride along.
        for (int body = 0; body < options.bodies; ++body)
            for (const geometry_type_code kind :
                 {GRX_POINT, GRX_POINT, GRX_LINE, options.with_ellipses ? GRX_ELLIPSE : GRX_CIRCLE})
                pieces_.push_back({body, any_figure(kind, body)});
    }

    linkage draw(sketch &drawing) {
        linkage made;
        for (int body = 0; body < options_.bodies; ++body) {
            double looseness = 0.0;
            // The shares add up to zero when no remaining motion touches the body; the limit below
            // absorbs rounding.
            for (int unknown = 0; unknown < body_unknowns; ++unknown)
                looseness += span_.share_in_null_space(body * body_unknowns + unknown);
            made.bodies.push_back({nullptr, {}, looseness < 1e-7});
        }
        // Fills in the `drawn` pointers that the joints below use, and indexes the bodies pushed
        // above.
        draw_pieces(drawing, made);
        for (const joint &each : joints_) {
            std::vector<geometry *> ends{pieces_[each.first].drawn, pieces_[each.second].drawn};
            // A radius joint was designed with a point as its second piece, which is drawn but
            // takes no part in the constraint.
            ends.resize(each.type == GRX_RADIUS ? 1 : 2);
            drawing.add(each.type, ends, value_of(each));
        }
        return made;
    }

private:
    matrix_row unit_row(int column) const {
        matrix_row row(static_cast<std::size_t>(options_.bodies * body_unknowns));
        row[column] = 1.0;
        return row;
    }

    figure any_figure(geometry_type_code kind, int body) {
        figure shape{kind, centres_[body] + random_.within(body_size),
                     heading(random_.between(0.0, 2.0 * std::numbers::pi)),
                     kind == GRX_CIRCLE ? random_.between(1.0, 3.0) : 0.0};
        if (kind == GRX_ELLIPSE) {
            shape.radius = random_.between(2.0, 4.0);
            shape.minor_radius = shape.radius * random_.between(0.5, 0.8);
        }
        return shape;
    }

    /// Often one that is there already, so that a member carries several joints.
    std::size_t piece_on(int body, geometry_type_code kind) {
        for (std::size_t index = 0; index < pieces_.size(); ++index)
            if (pieces_[index].body == body && pieces_[index].shape.kind == kind && random_.one_in(2))
                return index;
        pieces_.push_back({body, any_figure(kind, body)});
        return pieces_.size() - 1;
    }

    /// A figure that stands to `first` as the type asks; distances keep well away from zero.
    figure partner_for(dimension_type_code type, const figure &first, geometry_type_code kind) {
        figure second = any_figure(kind, 0);
        if (first.kind == GRX_ELLIPSE) {
            const vector2 turn = heading(random_.between(0.0, 2.0 * std::numbers::pi));
            const vector2 minor_axis = -first.direction.perpendicular();
            second.position = first.position + first.radius * turn.x * first.direction +
                              first.minor_radius * turn.y * minor_axis;
            // The derivative of the position by the angle, hence the tangent: a line through the
            // point along it touches the ellipse.
            second.direction = unit_vector(-first.radius * turn.y * first.direction +
                                           first.minor_radius * turn.x * minor_axis);
            return second;
        }
        const double gap = type == GRX_DISTANCE ? random_.between(3.0, 8.0) : 0.0;
        const vector2 outwards = first.kind == GRX_LINE ? -first.direction.perpendicular() : second.direction;
        second.position = first.position + (first.radius + second.radius + gap) * outwards;
        if (first.kind == GRX_LINE)
            second.position += random_.between(-body_size, body_size) * first.direction;
        if (type == GRX_CONCENTRIC)
            second.position = first.position;
        if (type == GRX_EQUAL_RADIUS)
            second.radius = first.radius;
        if (kind == GRX_LINE) {
            const double turn = type == GRX_ANGLE           ? random_.between(0.4, 1.2)
                                : type == GRX_PERPENDICULAR ? 0.5 * std::numbers::pi
                                                            : 0.0;
            second.direction =
                std::cos(turn) * first.direction - std::sin(turn) * first.direction.perpendicular();
        }
        return second;
    }

    void try_joint(int wanted) {
        struct sort {
            dimension_type_code type;
            geometry_type_code first, second;
        };
        static constexpr sort sorts[] = {
            {GRX_COINCIDENT, GRX_POINT, GRX_POINT},  {GRX_COINCIDENT, GRX_POINT, GRX_POINT},
            {GRX_COINCIDENT, GRX_POINT, GRX_POINT},  {GRX_CONCENTRIC, GRX_CIRCLE, GRX_CIRCLE},
            {GRX_COINCIDENT, GRX_LINE, GRX_POINT},   {GRX_COINCIDENT, GRX_LINE, GRX_LINE},
            {GRX_COINCIDENT, GRX_CIRCLE, GRX_POINT}, {GRX_TANGENT, GRX_LINE, GRX_CIRCLE},
            {GRX_TANGENT, GRX_CIRCLE, GRX_CIRCLE},   {GRX_DISTANCE, GRX_POINT, GRX_POINT},
            {GRX_DISTANCE, GRX_POINT, GRX_POINT},    {GRX_DISTANCE, GRX_LINE, GRX_POINT},
            {GRX_DISTANCE, GRX_LINE, GRX_LINE},      {GRX_ANGLE, GRX_LINE, GRX_LINE},
            {GRX_PARALLEL, GRX_LINE, GRX_LINE},      {GRX_PERPENDICULAR, GRX_LINE, GRX_LINE},
            {GRX_RADIUS, GRX_CIRCLE, GRX_POINT},     {GRX_EQUAL_RADIUS, GRX_CIRCLE, GRX_CIRCLE}};
        static constexpr sort on_ellipses[] = {{GRX_COINCIDENT, GRX_ELLIPSE, GRX_POINT},
                                               {GRX_TANGENT, GRX_ELLIPSE, GRX_LINE}};
        const sort chosen =
            options_.with_ellipses && random_.one_in(3) ? random_.pick(on_ellipses) : random_.pick(sorts);
        // Taken before piece_on, which may append a piece of its own, so that a rejected try
        // removes both ends.
        const std::size_t known_pieces = pieces_.size();
        const int body = static_cast<int>(random_.below(centres_.size()));
        // Up to two places away, and possibly the body itself. A joint within one body can settle
        // the size of a scalable one; on a rigid one it adds no rank and is dropped.
        const int neighbour = body + static_cast<int>(random_.below(5)) - 2;
        const int other =
            neighbour < 0 || neighbour >= options_.bodies || random_.one_in(4) ? ground : neighbour;

        const std::size_t first = piece_on(body, chosen.first);
        pieces_.push_back({other, partner_for(chosen.type, pieces_[first].shape, chosen.second)});
        const joint made{chosen.type, first, pieces_.size() - 1};
        const int known_rank = span_.rank();
        // A joint with two equations can overshoot: at rank 11 of 12 a pin reaches 13 and is
        // refused. A failed joint may have added its first equation already, so the rank has to go
        // back too.
        if (adds_firmly(made) && span_.rank() <= wanted) {
            joints_.push_back(made);
        } else {
            span_.shrink_to(known_rank);
            pieces_.resize(known_pieces);
        }
    }

    /// Whether each equation of the joint is far from following from the earlier ones.
    bool adds_firmly(const joint &made) {
        constexpr double step = 1e-5;
        const piece &first = pieces_[made.first], &second = pieces_[made.second];
        const auto held_after = [&](int body, int unknown, double change) {
            body_motion by{};
            by[unknown] = change;
            const auto place = [&](const piece &end) {
                return end.body == body ? moved(end.shape, centres_[body], by) : end.shape;
            };
            return held_by(made.type, place(first), place(second));
        };
        for (std::size_t equation = 0; equation < held_by(made.type, first.shape, second.shape).size();
             ++equation) {
            matrix_row row(static_cast<std::size_t>(options_.bodies * body_unknowns));
            // With both ends on one body the second pass writes the same numbers again. Ground is
            // skipped, as it has no columns.
            for (const int body : {first.body, second.body})
                for (int unknown = 0; unknown < body_unknowns && body != ground; ++unknown)
                    row[body * body_unknowns + unknown] = (held_after(body, unknown, step)[equation] -
                                                           held_after(body, unknown, -step)[equation]) /
                                                          (2.0 * step);
            // What the earlier rows, including earlier equations of this joint, do not explain. A
            // radius of 2 on a scalable body gives a growth entry of 2 / 5, whose square 0.16 is
            // too weak; a radius of 3 gives 0.36 and passes if no earlier row touches that growth.
            const matrix_row news = span_.part_in_null_space(row);
            if (std::inner_product(news.begin(), news.end(), news.begin(), 0.0) < 0.2 || !span_.add(row))
                return false;
        }
        return true;
    }

    double value_of(const joint &each) const {
        const figure &first = pieces_[each.first].shape, &second = pieces_[each.second].shape;
        const std::vector<double> held = held_by(each.type, first, second);
        // Angles are held as arc lengths at the size of a body, so the division gives radians. For
        // two parallel lines the offset comes last, after the turn.
        return each.type == GRX_ANGLE ? held[0] / body_size : held.back();
    }

    void draw_pieces(sketch &drawing, linkage &made) {
        // One motion per body keeps its members in place relative to each other. With a slip of
        // 0.03, shifts stay within 0.15 and turns within 0.03 rad; the growth of a rigid body
        // stays 0.
        std::vector<body_motion> slips(centres_.size());
        for (std::size_t body = 0; body < slips.size(); ++body)
            for (int unknown = 0; unknown < (is_scalable_[body] ? 4 : 3); ++unknown)
                slips[body][unknown] = options_.slip * random_.between(-body_size, body_size);
        for (piece &each : pieces_) {
            if (each.body == ground) {
                each.drawn = &drawing.fix(drawing.add(each.shape));
                continue;
            }
            each.drawn = &drawing.add(moved(each.shape, centres_[each.body], slips[each.body]));
            made.bodies[each.body].members.push_back(each.drawn);
            made.solution.emplace_back(each.drawn, each.shape);
        }
        // The sets come last, once their member lists are complete.
        for (std::size_t body = 0; body < made.bodies.size(); ++body)
            made.bodies[body].set =
                &drawing.add_set(is_scalable_[body] ? GRX_SCALABLE_SET : GRX_SET, made.bodies[body].members);
    }

    const linkage_options &options_;
    dice &random_;
    std::vector<vector2> centres_;
    std::vector<bool> is_scalable_;
    std::vector<piece> pieces_;
    std::vector<joint> joints_;
    // Holds the growth rows of rigid bodies and the rows of accepted joints; its rank decides when
    // the design is finished.
    row_space span_;
};

} // namespace

linkage draw_linkage(sketch &drawing, const linkage_options &options, dice &random) {
    return linkage_designer(options, random).draw(drawing);
}

} // namespace sketch_solver::test
