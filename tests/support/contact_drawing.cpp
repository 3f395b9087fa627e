/*
 * Builds a random sketch whose solution is known beforehand, so that a solver's answer can be
 * compared with it. The constructor does all the work: it places one to three bodies, ties them
 * together as the setting asks, and then fits fixed partners to them until the freedoms are used
 * up or the attempts run out. A body keeps both its intended figure, from which the conditions are
 * computed, and its geometry in the drawing, which starts a little aside. Radii, angles, distances
 * and contacts must pass is_new, which records them as rows in known_. Sets, mirror images and
 * patterns need no rows, because their bodies share columns.
 */
#include "tests/support/contact_drawing.h"

#include "tests/support/measures.h"
#include "tests/support/sketch_curves.h"
#include "tests/support/sketch_patterns.h"
#include "tests/support/track.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace sketch_solver::test {
namespace {

constexpr double pi = std::numbers::pi;
/// By which a turn becomes a length.
constexpr double lever = 5.0;
// The width of every row. The largest case is a cluster of three ellipses, which takes 3 * 5 = 15
// columns; a further body or a kind with more freedoms would need more.
constexpr std::size_t most_freedoms = 16;

vector2 polar(double angle) { return {std::cos(angle), std::sin(angle)}; }
// Signed, from -pi to pi, and independent of the lengths of both vectors.
double angle_from(vector2 from, vector2 to) { return std::atan2(cross(from, to), dot(from, to)); }

// The counts must agree with the numbering in moved_along. A line has two, because sliding along
// itself changes nothing; a circle has its radius as third, where a free form has its turn.
int freedoms_of(const figure &shape) {
    switch (shape.kind) {
    case GRX_POINT:
    case GRX_LINE:
        return 2;
    case GRX_ELLIPSE:
        return 5;
    default:
        return 3;
    }
}

} // namespace

figure any_free_form(dice &random) {
    const double w = random.between(3.0, 6.0), h = random.between(3.0, 6.0), k = random.between(0.2, 0.6) * w;
    switch (random.below(3)) {
    case 0:
        return bezier_chain({{w, 0}, {k, h}, {-0.5 * w, h}, {-w, 0}});
    case 1:
        return bezier_chain({{w, 0}, {w, h}, {-w, h}, {-w, 0}, {-w, -h}, {w, -h}}, true);
    default:
        // With w = 5, k = 2 and h = 4 the upper piece arrives at (-5, 0) heading (-3, -4) and the
        // lower one leaves heading (3, -4), which makes the corner. In the oval both head straight
        // down there, so that joint is smooth.
        return bezier_chain({{w, 0}, {k, h}, {-k, h}, {-w, 0}, {-k, -h}, {k, -h}}, true);
    }
}

contact_drawing::contact_drawing(unsigned seed, contact_setting setting, double roughness)
    : random(seed), setting_(setting), roughness_(roughness) {
    switch (setting) {
    case contact_setting::alone:
        add_body(any_figure());
        hold_some_numbers();
        break;
    case contact_setting::in_set:
        place_in_set();
        break;
    case contact_setting::with_mirror_image:
        place_with_mirror_image();
        break;
    case contact_setting::in_pattern:
        place_in_pattern();
        break;
    case contact_setting::in_cluster:
        place_in_cluster();
        break;
    }
    // What the conditions so far leave open. An ellipse alone with both radii held has 5 - 2 = 3
    // freedoms left, and so room for three contacts.
    int left = freedoms_ - known_.rank();
    // One drawing in three stays loose by one freedom, but only where at least one contact remains
    // to be added.
    left -= left > 1 && random.one_in(3);
    // An attempt that is refused counts as 0. The limit ends the search when hardly any draw is
    // still independent, so a drawing may stay looser than planned.
    for (int attempts = 60; left > 0 && attempts > 0; --attempts)
        left -= add_contact();
}

std::vector<figure> contact_drawing::intended() const {
    std::vector<figure> all;
    std::ranges::transform(bodies_, std::back_inserter(all), &body::intended);
    return all;
}

// Read from the drawing at the time of the call and in the same order as intended(), so the two
// lists can be compared index by index.
std::vector<figure> contact_drawing::present() const {
    std::vector<figure> all;
    for (const body &each : bodies_)
        all.push_back(*each.drawn);
    return all;
}

// Takes the largest share over the columns of the first body. In a set these are the columns of
// the set as a whole. Every setting adds a body, so front() exists.
double contact_drawing::looseness_of_first() const {
    double looseness = 0.0;
    for (int freedom = 0; freedom < bodies_.front().freedoms; ++freedom)
        looseness = std::max(looseness, known_.share_in_null_space(bodies_.front().first_column + freedom));
    return looseness;
}

// ---- Figures ----

contact_drawing::site contact_drawing::site_at(const figure &shape, spot where) {
    // A point has no tangent of its own, so the spot supplies one; its normal is then the
    // direction in which a partner is set off.
    if (shape.kind == GRX_POINT)
        return {shape.position, polar(where.along)};
    if (shape.kind == GRX_LINE)
        return {shape.position + where.along * shape.direction,
                where.reversed ? -shape.direction : shape.direction};
    // The curvature is signed and does not depend on the speed of the parameter. A circle of
    // radius 4 that runs anticlockwise has 0.25.
    const track_point at = track_of(shape).at(where.along);
    return {at.point, at.tangent(), cross(at.first, at.second) / std::pow(at.first.length(), 3.0)};
}

figure contact_drawing::moved_along(const figure &shape, int freedom, double by) {
    figure moved = shape;
    // A line moves only across itself; its freedom 1 falls through to the turn at the end. For an
    // ellipse 2 is the turn, 3 and 4 are the radii.
    if (shape.kind == GRX_LINE && freedom == 0)
        return moved_figure(shape, by * shape.direction.perpendicular());
    if (freedom < 2 && shape.kind != GRX_LINE)
        return moved_figure(shape, freedom == 0 ? vector2{by, 0.0} : vector2{0.0, by});
    if (freedom == 2 && shape.kind == GRX_CIRCLE)
        moved.radius += by;
    else if (freedom == 3)
        moved.radius += by;
    else if (freedom == 4)
        moved.minor_radius += by;
    else
        return moved_figure(shape, {}, by / lever, shape.position);
    return moved;
}

figure contact_drawing::any_figure() {
    return any_figure(random.pick(std::array{GRX_POINT, GRX_LINE, GRX_CIRCLE, GRX_ELLIPSE, GRX_PARAMETRIC}));
}

// The figure is shaped about the origin first and moved afterwards. The minor radius is at most
// 0.8 of the other, so an ellipse does not come near a circle, whose turn would be undetermined.
figure contact_drawing::any_figure(geometry_type_code kind) {
    figure shape{kind, {}, {1.0, 0.0}};
    if (kind == GRX_CIRCLE || kind == GRX_ELLIPSE)
        shape.radius = random.between(2.0, 6.0);
    if (kind == GRX_ELLIPSE)
        shape.minor_radius = shape.radius * random.between(0.3, 0.8);
    if (kind == GRX_PARAMETRIC)
        shape = any_free_form(random);
    return moved_figure(shape, random.within(10.0), random.between(-pi, pi));
}

contact_drawing::spot contact_drawing::any_spot(const figure &shape) {
    if (shape.kind == GRX_POINT)
        return {random.between(-pi, pi)};
    // Keeps away from the position, about which the line turns. At 2 to 8 along, a unit of the
    // turning freedom moves the place by 0.4 to 1.6, whereas at 0 it would not move it at all.
    if (shape.kind == GRX_LINE)
        return {(random.one_in(2) ? 1.0 : -1.0) * random.between(2.0, 8.0), random.one_in(2)};
    const track path = track_of(shape);
    const double t = random.between(path.lower, path.upper);
    // Pieces meet at whole parameters, so a draw of 2.9 is replaced by one from 2.15 to 2.85, well
    // inside the same piece.
    const bool keeps_off_ends = shape.kind == GRX_PARAMETRIC && !path.special_parameters().empty();
    return {keeps_off_ends ? std::floor(t) + random.between(0.15, 0.85) : t};
}

/// With one of the tangents through which the curve sweeps there.
contact_drawing::site contact_drawing::corner_of(const figure &curve, spot &where) {
    // The chosen joint is written back through `where`, since add_contact later gives help at that
    // parameter.
    const track path = track_of(curve);
    where.along = random.pick(path.joints);
    // The piece that ends at the joint, counted round the closed curve: with two pieces, joint 0
    // gives (0 + 2 - 1) % 2 = 1 and joint 1 gives 0.
    const int below = (static_cast<int>(where.along) + piece_count(curve) - 1) % piece_count(curve);
    const vector2 before = bezier_piece(curve, below, 1.0).tangent();
    // The margins keep the tangent clearly between those of the two pieces, so that the corner
    // itself makes the contact and not one of its sides.
    const double turn = random.between(0.15, 0.85) * angle_from(before, path.at(where.along).tangent());
    return {path.at(where.along).point, std::cos(turn) * before - std::sin(turn) * before.perpendicular()};
}

figure contact_drawing::drawn_aside(const figure &shape) {
    // The offsets scale with the roughness: at 1.0 a radius of 5 is drawn as 4 to 6, and a radius
    // of 0 stays 0.
    const auto a_little = [this] { return roughness_ * random.between(-0.2, 0.2); };
    figure drawn = moved_figure(shape, random.within(roughness_), a_little(), shape.position);
    drawn.radius *= 1.0 + a_little();
    drawn.minor_radius *= 1.0 + a_little();
    return drawn;
}

// ---- The free geometry ----

contact_drawing::body &contact_drawing::add_body(const figure &shape) {
    // The count of freedoms so far becomes the first column, so it must be read before it grows
    // below. A circle followed by an ellipse takes columns 0 to 2 and 3 to 7. The body keeps the
    // address of its geometry, which has to stay valid while more is added.
    bodies_.push_back({&drawing.add(drawn_aside(shape), "S" + std::to_string(bodies_.size())), shape,
                       [shape](int freedom, double by) { return moved_along(shape, freedom, by); }, freedoms_,
                       freedoms_of(shape)});
    freedoms_ += freedoms_of(shape);
    return bodies_.back();
}

/// It has no freedoms of its own, but those of the first body.
void contact_drawing::add_companion(const std::function<figure(const figure &)> &image) {
    // The copy keeps the first column and the count of freedoms, so a contact on the companion
    // constrains the first body. The image is applied after the original has moved.
    body companion = bodies_.front();
    companion.intended = image(companion.intended);
    companion.moved = [original = companion.moved, image](int freedom, double by) {
        return image(original(freedom, by));
    };
    companion.drawn = &drawing.add(drawn_aside(companion.intended), "S1");
    bodies_.push_back(companion);
}

void contact_drawing::place_in_set() {
    // One shift and one turn serve all members. If each were drawn aside by itself, their places
    // relative to each other would no longer be the intended ones.
    const vector2 shift = random.within(roughness_);
    const double turn = random.between(-0.2, 0.2) * roughness_;
    std::vector<geometry *> members;
    for (std::size_t count = 2 + random.below(2); members.size() < count;) {
        const figure shape = any_figure();
        members.push_back(
            &drawing.add(moved_figure(shape, shift, turn), "S" + std::to_string(members.size())));
        bodies_.push_back({members.back(), shape,
                           [shape](int freedom, double by) {
                               // Here the turn is not about the member's own position, as it is in
                               // moved_along, because the members must turn together as one rigid
                               // body.
                               return freedom == 2 ? moved_figure(shape, {}, by / lever)
                                                   : moved_figure(shape, freedom == 0 ? vector2{by, 0.0}
                                                                                      : vector2{0.0, by});
                           },
                           0, 3});
    }
    // Counted once for the whole set, whose members all start at column 0.
    freedoms_ = 3;
    drawing.add_set(GRX_SET, members, "Set");
}

void contact_drawing::place_with_mirror_image() {
    const figure axis = any_figure(GRX_LINE);
    add_body(any_figure());
    // Must come before the companion is added, because it works on the last body.
    hold_some_numbers();
    add_companion([axis](const figure &shape) { return mirrored(shape, axis); });
    drawing.add(GRX_SYMMETRIC, {bodies_[0].drawn, bodies_[1].drawn, &fixed(axis)});
}

void contact_drawing::place_in_pattern() {
    const figure line = any_figure(GRX_LINE);
    const vector2 step = random.between(4.0, 15.0) * line.direction;
    geometry &pattern = drawing.add_pattern(fixed(line), "Row");
    const vector2 start = random.within(10.0);
    geometry &from = fixed({GRX_POINT, start});
    // Two fixed points one step apart settle the spacing of the pattern, so it adds no freedom of
    // its own.
    drawing.patterned(from, fixed({GRX_POINT, start + step}), pattern, 1);

    const int steps = 1 + static_cast<int>(random.below(3));
    add_body(any_figure());
    hold_some_numbers();
    // With a step of 6 and `steps` of 2 the companion lies 12 further along the line.
    add_companion([by = double(steps) * step](const figure &shape) { return moved_figure(shape, by); });
    drawing.patterned(*bodies_[0].drawn, *bodies_[1].drawn, pattern, steps);
}

/// A ring of three, so that none can be placed before the others.
void contact_drawing::place_in_cluster() {
    constexpr int count = 3;
    for (int i = 0; i < count; ++i)
        add_body(any_figure());
    // Only a point or a circle can be the round one, so both orders are tried. A pair that fails
    // in both stays unjoined, and contacts with fixed geometry take up its freedoms.
    for (int i = 0; i < count; ++i)
        if (!join(bodies_[i], bodies_[(i + 1) % count]))
            join(bodies_[(i + 1) % count], bodies_[i]);
}

void contact_drawing::hold_some_numbers() {
    const body &own = bodies_.back();
    const geometry_type_code kind = own.intended.kind;
    const auto hold = [&](dimension_type_code type, int freedom) {
        matrix_row row(most_freedoms);
        row[own.first_column + freedom] = 1.0;
        // The draw comes first, because is_new records the row as soon as it accepts it.
        if (!random.one_in(2) || !is_new(row))
            return;
        dimension held;
        held.type = type;
        held.ends = {own.drawn};
        if (type == GRX_ANGLE)
            held.ends.push_back(&fixed(any_figure(GRX_LINE)));
        // The value is measured on a stand-alone copy of the intended figure. Measured on the
        // drawn geometry it would include the roughness, and the contacts would then contradict
        // it.
        geometry as_intended;
        static_cast<figure &>(as_intended) = own.intended;
        dimension probe = held;
        probe.ends.front() = &as_intended;
        held.value = measure(probe);
        valued_.push_back(&drawing.add(std::move(held)));
    };
    if (kind == GRX_CIRCLE)
        hold(GRX_RADIUS, 2);
    if (kind == GRX_ELLIPSE) {
        hold(GRX_MAJOR_RADIUS, 3);
        hold(GRX_MINOR_RADIUS, 4);
    }
    if (kind == GRX_LINE || is_curve(own.intended))
        hold(GRX_ANGLE, kind == GRX_LINE ? 1 : 2);
}

/// By the distance that they have. `round` must be a point or a circle.
bool contact_drawing::join(const body &round, const body &other) {
    const figure &shape = other.intended;
    if (round.intended.kind != GRX_POINT && round.intended.kind != GRX_CIRCLE)
        return false;
    const vector2 centre = round.intended.position;
    std::vector<double> feet{0.0};
    // The foot of the perpendicular from the centre, as a distance along the line; this relies on
    // a direction of unit length.
    if (shape.kind == GRX_LINE)
        feet = {dot(centre - shape.position, shape.direction)};
    else if (shape.kind != GRX_POINT)
        feet = zeros_along(track_of(shape),
                           [&](const track_point &at) { return dot(at.point - centre, at.tangent()); });
    if (feet.empty())
        return false;
    const double foot =
        std::ranges::min(feet, {}, [&](double t) { return (site_at(shape, {t}).point - centre).length(); });
    const site there = site_at(shape, {foot});
    const vector2 away = there.point - centre;
    const double gap = std::abs(away.length() - round.intended.radius);
    // Next to a centre of curvature a foot may vanish.
    const bool is_clear = std::abs(1.0 + there.curvature * dot(there.tangent.perpendicular(), away)) > 0.2;
    if (gap < 0.2 || away.length() < 0.5 || (shape.kind != GRX_POINT && !is_clear))
        return false;

    // The checks above leave `away` at least 0.5 long, so it has a direction.
    const vector2 normal = unit_vector(away);
    matrix_row row =
        gradient(other, [&](const figure &moved) { return dot(normal, site_at(moved, {foot}).point); });
    // A point has radius 0, so one formula serves both kinds. The foot can stay at its parameter
    // in the row above, since sliding along the tangent does not change the distance to first
    // order.
    const matrix_row own =
        gradient(round, [&](const figure &moved) { return dot(normal, moved.position) + moved.radius; });
    // Only the difference of the two motions changes the distance. Its sign does not matter for
    // independence, so a centre whose foot lies inside the circle needs no case of its own.
    std::transform(row.begin(), row.end(), own.begin(), row.begin(), std::minus());
    if (!is_new(row))
        return false;
    dimension distance;
    distance.type = GRX_DISTANCE;
    distance.ends = {round.drawn, other.drawn};
    distance.value = gap;
    give_help(distance, *other.drawn, there.point, foot);
    // The point of the rim that faces the foot.
    if (round.intended.kind == GRX_CIRCLE)
        distance.help.push_back({round.drawn, centre + round.intended.radius * normal});
    valued_.push_back(&drawing.add(std::move(distance)));
    return true;
}

// ---- Contacts with fixed geometry ----

/// The partner lies outside the free geometry and bends away from it, or crosses it at a right angle.
bool contact_drawing::add_contact() {
    const body &own = random.pick(bodies_);
    const figure unplaced = any_figure();
    const bool has_point = unplaced.kind == GRX_POINT || own.intended.kind == GRX_POINT;
    const bool has_curve = is_curve(own.intended) || is_curve(unplaced);
    if ((own.intended.kind == GRX_LINE && unplaced.kind == GRX_LINE) ||
        (setting_ == contact_setting::alone && !has_curve))
        return false;
    dimension contact;
    contact.type = random.one_in(2) || own.intended.kind + unplaced.kind == GRX_POINT ? GRX_DISTANCE
                   : has_point                                                        ? GRX_COINCIDENT
                   : random.one_in(3)                                                 ? GRX_NORMAL
                                                                                      : GRX_TANGENT;
    contact.value = contact.type == GRX_DISTANCE ? random.between(0.5, 2.0) : 0.0;

    const spot here = any_spot(own.intended);
    spot there = any_spot(unplaced);
    const site at = site_at(own.intended, here);
    const bool has_corners = unplaced.kind == GRX_PARAMETRIC && !track_of(unplaced).joints.empty();
    const bool in_corner =
        has_corners && random.one_in(2) && (contact.type == GRX_DISTANCE || contact.type == GRX_TANGENT);
    const site partner = in_corner ? corner_of(unplaced, there) : site_at(unplaced, there);

    const vector2 normal = at.tangent.perpendicular();
    // Opposite tangents put the two figures on opposite sides of the contact, as each lies to the
    // left of its own. For a right angle the partner runs along the normal instead.
    const vector2 heading = contact.type == GRX_NORMAL ? normal : -at.tangent;
    const auto miss = [&](const figure &moved) {
        const site now = site_at(moved, here);
        const vector2 shift = now.point - at.point;
        if (contact.type != GRX_NORMAL)
            return dot(shift, normal);
        // Besides its own turn, a shift moves the crossing along both curves, and each tangent
        // changes by its curvature times that way. A circle of radius 4 pushed 0.1 along its
        // tangent against a straight line gives 5 * (0 - 0 - 0.25 * 0.1) = -0.125.
        const double turn = cross(at.tangent, now.tangent);
        return lever *
               (turn - partner.curvature * dot(heading, shift) - at.curvature * dot(at.tangent, shift));
    };
    // The row is recorded here, so the contact must be added from here on. Draws refused earlier
    // leave the drawing untouched.
    if (!is_new(gradient(own, miss)))
        return false;

    // Measured along the normal only, the distance does not notice how far the partner lies to the
    // side, so it may be moved by up to 3 along the tangent.
    const bool is_directed = contact.type == GRX_DISTANCE && own.intended.kind != GRX_LINE &&
                             unplaced.kind != GRX_LINE && random.one_in(3);
    const vector2 place =
        at.point + contact.value * normal + (is_directed ? random.between(-3.0, 3.0) : 0.0) * at.tangent;
    // Turned about its own contact point, the partner keeps that point in place until the shift
    // brings it to `place`.
    geometry &fitted = fixed(
        moved_figure(unplaced, place - partner.point, angle_from(partner.tangent, heading), partner.point));
    contact.ends = {own.drawn, &fitted};
    if (random.one_in(2))
        std::swap(contact.ends[0], contact.ends[1]);
    // Must precede the help, which depends on whether the distance has a direction.
    if (is_directed)
        measure_in_a_direction(contact, at);
    give_help(contact, *own.drawn, at.point, here.along);
    give_help(contact, fitted, place, there.along);
    dimension &added = drawing.add(std::move(contact));
    // The contact has been moved from, so its type is read from the one in the drawing.
    if (added.type == GRX_DISTANCE)
        valued_.push_back(&added);
    return true;
}

void contact_drawing::measure_in_a_direction(dimension &distance, const site &own) {
    const vector2 normal = own.tangent.perpendicular();
    // All three choices describe the same direction, the normal: given outright with either sign,
    // parallel to a line along it, or perpendicular to a line along the tangent.
    distance.direction_kind =
        random.pick(std::array{GRX_FIXED_DIRECTION, GRX_PARALLEL_TO_LINE, GRX_PERPENDICULAR_TO_LINE});
    if (distance.direction_kind == GRX_FIXED_DIRECTION)
        distance.direction = random.one_in(2) ? normal : -normal;
    else
        distance.direction_line =
            &fixed({GRX_LINE, random.within(10.0),
                    distance.direction_kind == GRX_PARALLEL_TO_LINE ? normal : own.tangent});
}

void contact_drawing::give_help(dimension &contact, const geometry &on, vector2 point, double parameter) {
    const bool needs_help =
        setting_ == contact_setting::in_cluster || contact.direction_kind != GRX_NOT_DIRECTED;
    // The help is slightly off, so it can select a solution but does not give it away. Points and
    // lines, having no radius, get none.
    if (takes_help_parameter(on))
        set_help_parameter(contact, on, parameter + random.between(-0.03, 0.03));
    else if (on.radius > 0.0 && (needs_help || random.one_in(2)))
        contact.help.push_back({&on, point + random.within(0.1)});
}

// ---- Independence ----

matrix_row contact_drawing::gradient(const body &own,
                                     const std::function<double(const figure &)> &value) const {
    // Central differences, in which the second order cancels. Columns of other bodies stay 0, and
    // a companion writes into those of the first body.
    constexpr double h = 1e-5;
    matrix_row row(most_freedoms);
    for (int freedom = 0; freedom < own.freedoms; ++freedom)
        row[own.first_column + freedom] =
            (value(own.moved(freedom, h)) - value(own.moved(freedom, -h))) / (2.0 * h);
    return row;
}

/// Whether it says something that the earlier conditions leave well open. Then it is one of them.
bool contact_drawing::is_new(matrix_row row) {
    const auto length_of = [](const matrix_row &vector) {
        return std::sqrt(std::inner_product(vector.begin(), vector.end(), vector.begin(), 0.0));
    };
    // A row of length 1 with only 0.3 outside the known ones is refused, as it would leave the
    // drawing badly determined. A row of zeros is refused too, since 0 is not greater than 0.
    // Acceptance changes known_, so ask only when the condition will be added.
    return length_of(known_.part_in_null_space(row)) > 0.4 * length_of(row) && known_.add(std::move(row));
}

} // namespace sketch_solver::test
