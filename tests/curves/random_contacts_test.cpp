// One free geometry, of any kind, is tied to partners that are made to fit it at random places. Drawn a
// little aside, it must come back; and small changes of a value, and small drags, must move it little.

#include "tests/support/measures.h"
#include "tests/support/random_construction.h"
#include "tests/support/sketch_curves.h"
#include "tests/support/sketch_runner.h"
#include "tests/support/sketch_words.h"
#include "tests/support/track.h"

#include <gtest/gtest.h>

#include <numbers>
#include <sstream>

namespace sketch_solver::test {
namespace {

constexpr double pi = std::numbers::pi;
constexpr std::array all_kinds{GRX_POINT, GRX_LINE, GRX_CIRCLE, GRX_ELLIPSE, GRX_PARAMETRIC};

vector2 polar(double angle) { return {std::cos(angle), std::sin(angle)}; }

figure moved(figure shape, vector2 shift, double angle = 0.0, vector2 pivot = {}) {
    const auto turned = [=](vector2 v) { return std::cos(angle) * v - std::sin(angle) * v.perpendicular(); };
    shape.position = pivot + shift + turned(shape.position - pivot);
    shape.direction = turned(shape.direction);
    for (vector2 &control : shape.control_points)
        control = pivot + shift + turned(control - pivot);
    return shape;
}

/// A place on a figure, with the unit tangent there; a convex figure lies to its left.
struct site {
    vector2 point;
    vector2 tangent;
    double parameter = 0.0;
    double curvature = 0.0;
};

class contact_sketch {
public:
    explicit contact_sketch(unsigned seed) : random_(seed), intended_(any_figure(random_.pick(all_kinds))) {
        figure drawn = moved(intended_, random_.within(roughness), random_.between(-0.2, 0.2) * roughness,
                             intended_.position);
        drawn.radius *= 1.0 + random_.between(-0.2, 0.2) * roughness;
        subject_ = &drawing.add(drawn, "S");

        constexpr std::array freedoms{2, 2, 3, 5, 3};
        int left = freedoms[intended_.kind] - hold_some_of_the_subject();
        left -= left > 1 && random_.one_in(3);
        for (int count = 0; count < std::min(left, 3); ++count)
            add_contact(count == 0);
        text << sketch_text(drawing);
    }

    /// In words; empty when all is well.
    std::string fault() {
        text << "evaluate\n";
        drawing.engine().evaluate();
        std::string found = fault_since(intended_, "solving");
        for (int step = 0; step < 3 && found.empty(); ++step)
            found = change_a_value();
        vector2 shift;
        for (int step = 0; step < 3 && found.empty(); ++step)
            found = drag_by(shift += random_.within(roughness));
        return found;
    }

    sketch drawing;
    std::ostringstream text;

private:
    static constexpr double roughness = 0.002;
    /// Some contacts are bound to be nearly dependent, and magnify what disturbs them.
    static constexpr double no_jump = 0.5;

    figure any_figure(geometry_type_code kind) {
        figure shape{kind, {}, {1.0, 0.0}};
        if (kind == GRX_CIRCLE || kind == GRX_ELLIPSE)
            shape.radius = random_.between(2.0, 6.0);
        if (kind == GRX_ELLIPSE)
            shape.minor_radius = shape.radius * random_.between(0.3, 0.8);
        if (kind == GRX_PARAMETRIC) {
            const double w = random_.between(3.0, 6.0), h = random_.between(3.0, 6.0),
                         k = random_.between(0.2, 0.6) * w;
            switch (random_.below(3)) {
            case 0:
                shape = bezier_chain({{w, 0}, {k, h}, {-0.5 * w, h}, {-w, 0}});
                break;
            case 1: // an oval
                shape = bezier_chain({{w, 0}, {w, h}, {-w, h}, {-w, 0}, {-w, -h}, {w, -h}}, true);
                break;
            default: // a lens, with two corners
                shape = bezier_chain({{w, 0}, {k, h}, {-k, h}, {-w, 0}, {-k, -h}, {k, -h}}, true);
            }
        }
        return moved(shape, random_.within(10.0), random_.between(-pi, pi));
    }

    site any_site(const figure &shape) {
        if (shape.kind == GRX_POINT)
            return {shape.position, polar(random_.between(-pi, pi))};
        if (shape.kind == GRX_LINE) {
            reach_ = -std::copysign(random_.between(3.0, 8.0), reach_);
            return {shape.position + reach_ * shape.direction,
                    random_.one_in(2) ? shape.direction : -shape.direction};
        }
        const track path = track_of(shape);
        double t = random_.between(path.lower, path.upper);
        if (shape.kind == GRX_PARAMETRIC && (!path.closed || !path.joints.empty()))
            t = std::floor(t) + random_.between(0.15, 0.85);
        const track_point at = path.at(t);
        return {at.point, at.tangent(), t, cross(at.first, at.second) / std::pow(at.first.length(), 3.0)};
    }

    geometry &fixed(const figure &shape) { return drawing.fix(drawing.add(shape)); }

    void add_measured(dimension_type_code type, std::vector<geometry *> ends) {
        geometry as_intended;
        static_cast<figure &>(as_intended) = intended_;
        dimension probe;
        probe.type = type;
        probe.ends = ends;
        probe.ends.front() = &as_intended;
        valued_.push_back(&drawing.add(type, std::move(ends), measure(probe)));
    }

    /// Answers how many freedoms that takes.
    int hold_some_of_the_subject() {
        const geometry_type_code kind = intended_.kind;
        int taken = 0;
        const auto maybe = [&](bool applies, int freedoms) {
            const bool chosen = applies && random_.one_in(2);
            taken += chosen ? freedoms : 0;
            return chosen;
        };
        if (maybe(kind == GRX_CIRCLE, 1))
            add_measured(GRX_RADIUS, {subject_});
        if (maybe(kind == GRX_ELLIPSE, 1))
            add_measured(GRX_MAJOR_RADIUS, {subject_});
        if (maybe(kind == GRX_LINE || is_curve(intended_), 1))
            add_measured(GRX_ANGLE, {subject_, &fixed(any_figure(GRX_LINE))});
        if (maybe(kind == GRX_ELLIPSE || (kind == GRX_CIRCLE && taken == 0), 2))
            drawing.add(GRX_CONCENTRIC, {subject_, &fixed({GRX_POINT, intended_.position})});
        if (maybe(kind == GRX_ELLIPSE && taken < 4, 1))
            add_measured(GRX_MINOR_RADIUS, {subject_});
        return taken;
    }

    /// The partner lies outside the subject and bends away from it, or crosses it at a right angle.
    void add_contact(bool needs_curve) {
        geometry_type_code kind = random_.pick(all_kinds);
        while (!is_curve(intended_) &&
               ((needs_curve && kind < GRX_ELLIPSE) || (kind == GRX_LINE && intended_.kind == kind)))
            kind = random_.pick(all_kinds);
        const bool has_point = kind == GRX_POINT || intended_.kind == GRX_POINT;
        dimension contact;
        contact.type = random_.one_in(2) || (kind == GRX_POINT && kind == intended_.kind) ? GRX_DISTANCE
                       : has_point                                                        ? GRX_COINCIDENT
                       : random_.one_in(3)                                                ? GRX_NORMAL
                                                                                          : GRX_TANGENT;
        contact.value = contact.type == GRX_DISTANCE ? random_.between(0.5, 2.0) : 0.0;

        site own = any_site(intended_);
        const auto is_like_own = [&](const site &earlier) { return are_alike(own, earlier); };
        for (int attempts = 20; std::ranges::any_of(sites_, is_like_own) || normals_meet(own);
             own = any_site(intended_))
            if (--attempts == 0)
                return;
        sites_.push_back(own);
        const figure unplaced = any_figure(kind);
        const site other = any_site(unplaced);
        const vector2 heading = contact.type == GRX_NORMAL ? own.tangent.perpendicular() : -own.tangent;
        const vector2 place = own.point + contact.value * own.tangent.perpendicular();
        const double turn = std::atan2(cross(other.tangent, heading), dot(other.tangent, heading));
        geometry &partner = fixed(moved(unplaced, place - other.point, turn, other.point));

        contact.ends = {subject_, &partner};
        if (random_.one_in(2))
            std::swap(contact.ends[0], contact.ends[1]);
        give_help(contact, *subject_, own.point, own.parameter);
        give_help(contact, partner, place, other.parameter);
        dimension &added = drawing.add(std::move(contact));
        if (added.type == GRX_DISTANCE)
            valued_.push_back(&added);
    }

    bool are_alike(const site &one, const site &other) const {
        return intended_.kind != GRX_LINE && std::abs(cross(one.tangent, other.tangent)) < 0.5;
    }

    /// Three contacts whose normals pass through one point do not keep a body from turning about it.
    bool normals_meet(const site &third) const {
        if (sites_.size() < 2 || !is_curve(intended_))
            return false;
        const auto moment = [&](const site &at) { return dot(at.tangent, at.point - third.point); };
        return std::abs(moment(sites_[0]) * cross(sites_[1].tangent, third.tangent) -
                        moment(sites_[1]) * cross(sites_[0].tangent, third.tangent)) < 0.3;
    }

    void give_help(dimension &contact, const geometry &on, vector2 point, double parameter) {
        if (takes_help_parameter(on))
            set_help_parameter(contact, on, parameter + random_.between(-0.03, 0.03));
        else if (on.radius > 0.0 && random_.one_in(2))
            contact.help.push_back({&on, point + random_.within(0.1)});
    }

    std::string fault_since(const figure &before, const std::string &doing) {
        if (!drawing.is_solved())
            return "not solved after " + doing;
        if (difference(*subject_, before) > no_jump)
            return "jump in " + doing;
        return drawing.breach_after_solve();
    }

    std::string change_a_value() {
        if (valued_.empty())
            return {};
        const figure before = *subject_;
        dimension &changed = *random_.pick(valued_);
        drawing.set_value(changed, changed.value + 0.1 * random_.between(-roughness, roughness));
        text.precision(17);
        text << "value " << changed.name << ' ' << changed.value / (changed.type == GRX_ANGLE ? degree : 1.0)
             << "\nre-evaluate\n";
        drawing.engine().re_evaluate();
        return fault_since(before, "changing a value");
    }

    std::string drag_by(vector2 shift) {
        const figure before = *subject_;
        const drag_type type = subject_->kind == GRX_POINT || shifts_ ? GRX_DT_TRANSLATION : GRX_DT_GENERAL;
        text << (type == GRX_DT_GENERAL ? "drag S " : "drag-shift S ") << shift.x << ' ' << shift.y << '\n';
        drawing.drag(*subject_, motion(shift), type);
        return fault_since(before, "dragging");
    }

    dice random_;
    figure intended_;
    geometry *subject_ = nullptr;
    std::vector<site> sites_;
    std::vector<dimension *> valued_;
    double reach_ = 1.0;
    bool shifts_ = random_.one_in(2);
};

TEST(random_contacts, hold_and_move_without_a_jump) {
    for (unsigned seed = 1; seed <= 300; ++seed) {
        contact_sketch contacts(seed);
        const std::string fault = contacts.fault();
        EXPECT_TRUE(fault.empty()) << "# seed " << seed << ": " << fault << '\n' << contacts.text.str();
    }
}

} // namespace
} // namespace sketch_solver::test
