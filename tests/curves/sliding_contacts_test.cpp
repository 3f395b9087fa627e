// What rests on a curve is led along all of it in short steps, by drags and by changes of an angle: over
// seams and corners, and up to the ends. It must keep up with where it is led.

#include "tests/support/contact_drawing.h"
#include "tests/support/sketch_curves.h"
#include "tests/support/sketch_patterns.h"
#include "tests/support/sketch_runner.h"
#include "tests/support/track.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <sstream>

namespace sketch_solver::test {
namespace {

// Leads geometry along a random curve in two ways and checks after each step that it is solved,
// has no breach and is where it should be. A slider holds a point or a circle at or beside a fixed
// curve and drags it along; its constructor draws, logs and evaluates, and the drags start from
// that state. fault_while_turned instead turns a line by changing its angle, with the line
// touching the curve or carrying a point on it. Both log what they do for a failing seed.
constexpr double pi = std::numbers::pi;

figure any_curve(dice &random) {
    const double radius = random.between(4.0, 7.0);
    return random.one_in(4) ? figure{GRX_ELLIPSE, {}, {1.0, 0.0}, radius, radius * random.between(0.3, 0.95)}
                            : any_free_form(random);
}

/// Pulled across such a corner, a point stays on its own side of it.
bool has_acute_corner(const figure &curve) {
    // A joint is the whole parameter where a piece begins, so the end of the piece before it is
    // compared with its start. The remainder makes the last piece the one before piece 0. A
    // negative product means that the direction turns by more than 90 degrees.
    return std::ranges::any_of(track_of(curve).joints, [&](double joint) {
        const int piece = static_cast<int>(joint), pieces = piece_count(curve);
        return dot(bezier_piece(curve, (piece + pieces - 1) % pieces, 1.0).first,
                   bezier_piece(curve, piece, 0.0).first) < 0.0;
    });
}

/// A point or a circle, at or beside a fixed curve.
class slider {
public:
    // A curve with an acute corner leaves the drawing empty and `led` null, so is_empty() has to
    // be asked before any drag.
    explicit slider(unsigned seed) : random(seed), shape_(any_curve(random)) {
        if (has_acute_corner(shape_))
            return;
        shape_ = moved_figure(shape_, random.within(10.0), random.between(-pi, pi));
        const track path = track_of(shape_);
        start_ = std::lerp(path.lower, path.upper, random.between(0.2, 0.8));

        const double radius = random.one_in(2) ? random.between(0.5, 1.5) : 0.0;
        const double gap = random.one_in(2) ? random.between(0.3, 1.5) : 0.0;
        // The distance from the curve to the centre of what is led; for a point it is just the
        // gap.
        reach_ = radius + gap;
        geometry &curve = drawing.fix(drawing.add(shape_, "K"));
        led = &drawing.add({radius > 0.0 ? GRX_CIRCLE : GRX_POINT, goal_at(start_), {1.0, 0.0}, radius}, "S");
        dimension contact;
        // A gap decides first, so a circle beside the curve gets a distance and only one that
        // touches it a tangency.
        contact.type = gap > 0.0 ? GRX_DISTANCE : radius > 0.0 ? GRX_TANGENT : GRX_COINCIDENT;
        contact.value = gap;
        contact.ends = {led, &curve};
        // The help is a little off the place where the geometry is drawn. Not every curve takes
        // one.
        if (takes_help_parameter(curve))
            set_help_parameter(contact, curve, start_ + random.between(-0.02, 0.02));
        if (radius > 0.0) {
            drawing.add(GRX_RADIUS, {led}, radius);
            // The point of the circle nearest the curve: with radius 1 and gap 0.5 the centre is
            // 1.5 out and this point 0.5.
            contact.help.push_back({led, goal_at(start_) - radius * outwards_at(start_)});
        }
        drawing.add(std::move(contact));
        text.precision(17);
        text << sketch_text(drawing) << "evaluate\n";
        drawing.engine().evaluate();
    }

    bool is_empty() const { return !led; }

    /// A quarter more than the whole curve. Behind an end the way goes straight on.
    std::string fault_while_dragged() {
        const track path = track_of(shape_);
        // Between 60 and 179 steps make up the whole curve, and the loop below goes on for a
        // quarter more: 60 steps become 75.
        const int steps = 60 + static_cast<int>(random.below(120));
        const double step = (random.one_in(2) ? 1.0 : -1.0) * (path.upper - path.lower) / steps;
        // Each drag is measured from this position, so it must not be brought up to date within
        // the loop.
        const vector2 origin = led->position;
        for (int i = 1; i <= steps * 5 / 4; ++i) {
            const double t = start_ + i * step;
            // On a closed curve the parameter simply runs on over the seam; on an open one it
            // stops at the end.
            const double on_curve = path.closed ? t : std::clamp(t, path.lower, path.upper);
            // The last term is zero on the curve. Behind an end it moves the goal along the
            // tangent, by 0.5 for a parameter 0.1 too far.
            const vector2 goal = goal_at(on_curve) + 5.0 * (t - on_curve) * path.at(on_curve).tangent();
            text << "drag S " << (goal - origin).x << ' ' << (goal - origin).y << '\n';
            drawing.drag(*led, motion(goal - origin));
            if (!drawing.is_solved())
                return "not solved";
            if (const std::string breach = drawing.breach_after_solve(); !breach.empty())
                return breach;
            // Compared with the place on the curve and not with the goal, because behind an end
            // the geometry must wait at the end while the goal goes on.
            if (!((led->position - goal_at(on_curve)).length() < 0.05))
                return "left behind";
        }
        return {};
    }

    // Must stay declared ahead of the shape, which is drawn from it in the initialiser list.
    dice random;
    sketch drawing;
    geometry *led = nullptr;
    std::ostringstream text;

private:
    vector2 outwards_at(double t) const { return track_of(shape_).at(t).tangent().perpendicular(); }
    vector2 goal_at(double t) const { return track_of(shape_).at(t).point + reach_ * outwards_at(t); }

    figure shape_;
    double start_ = 0.0, reach_ = 0.0;
};

TEST(sliding_contacts, keep_up_with_a_drag) {
    for (unsigned seed = 1; seed <= 100; ++seed) {
        slider slides(seed);
        if (slides.is_empty())
            continue;
        const std::string fault = slides.fault_while_dragged();
        EXPECT_TRUE(fault.empty()) << "# seed " << seed << ": " << fault << '\n' << slides.text.str();
    }
}

/// A line turns through more than a round: as a ray with a point on the curve, or touching the curve.
std::string fault_while_turned(unsigned seed, std::ostringstream &text) {
    // The text is the caller's, so that it can still be printed after a failure has returned
    // early.
    dice random(seed);
    figure shape = any_curve(random);
    const track path = track_of(shape);
    // A line could not be turned all the way round on an open curve, so such seeds pass without a
    // trial.
    if (!path.closed)
        return {};
    // At a corner a curve has no single tangent, so a curve with joints gets the point on a ray
    // instead.
    const bool touches = path.joints.empty() && random.one_in(2);
    const double t = std::lerp(path.lower, path.upper, random.between(0.1, 0.9));
    const vector2 contact = path.at(t).point;
    // The shape is left about the origin, so the ray from there through the contact is a line that
    // also meets the curve.
    const vector2 heading = touches ? path.at(t).tangent() : unit_vector(contact);

    sketch drawing;
    geometry &curve = drawing.fix(drawing.add(shape, "K"));
    geometry &line = drawing.add({GRX_LINE, contact, heading}, "L");
    const double start = std::atan2(heading.y, heading.x);
    // The fixed line runs along the x axis, so the value is the heading of the turned line itself.
    dimension &angle = drawing.add(GRX_ANGLE, {&drawing.fix(drawing.line({0, -30}, {1, 0})), &line}, start);
    dimension on_curve;
    on_curve.type = touches ? GRX_TANGENT : GRX_COINCIDENT;
    geometry *point = nullptr;
    if (!touches) {
        point = &drawing.add({GRX_POINT, contact}, "P");
        drawing.add(GRX_COINCIDENT, {&line, &drawing.fix(drawing.point({0, 0}))});
        drawing.add(GRX_COINCIDENT, {&line, point});
    }
    on_curve.ends = {point ? point : &line, &curve};
    if (takes_help_parameter(curve))
        set_help_parameter(on_curve, curve, t);
    drawing.add(std::move(on_curve));
    text.precision(17);
    text << sketch_text(drawing) << "evaluate\n";
    drawing.engine().evaluate();

    const double step = (random.one_in(2) ? 1.0 : -1.0) * random.between(0.02, 0.15);
    // Ends just short of 7 radians, where a full round is about 6.28.
    for (int i = 1; i * std::abs(step) < 7.0; ++i) {
        // Brings the angle back to between -pi and pi: 3.2 becomes about -3.08. The text gives it
        // in degrees, while the engine is given radians.
        const double turned = std::remainder(start + i * step, 2.0 * pi);
        text << "value " << angle.name << ' ' << turned * 180.0 / pi << "\nre-evaluate\n";
        drawing.set_value(angle, turned);
        drawing.engine().re_evaluate();
        if (!drawing.is_solved())
            return "not solved";
        if (const std::string breach = drawing.breach_after_solve(); !breach.empty())
            return breach;
        // The curve runs anticlockwise about the origin.
        const vector2 now{std::cos(turned), std::sin(turned)};
        // A line half a round further looks the same, so the side is checked as well. The ray's
        // point must lie ahead of the origin. A touching line must keep the origin on its left:
        // heading (1, 0) it touches below, say at (0, -4), where the product is -4, while above it
        // would be positive.
        if (touches ? cross(now, line.position) > -0.5 : dot(now, point->position) < 0.5)
            return "on the other side";
    }
    return {};
}

TEST(sliding_contacts, keep_up_with_an_angle) {
    for (unsigned seed = 1; seed <= 150; ++seed) {
        std::ostringstream text;
        const std::string fault = fault_while_turned(seed, text);
        EXPECT_TRUE(fault.empty()) << "# seed " << seed << ": " << fault << '\n' << text.str();
    }
}

} // namespace
} // namespace sketch_solver::test
