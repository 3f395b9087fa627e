// A curve that is derived from points is regenerated while one of them is dragged. What hangs on it must come
// along, and all must be back after an undo.

#include "tests/support/contact_drawing.h"
#include "tests/support/measures.h"
#include "tests/support/sketch_curves.h"
#include "tests/support/sketch_patterns.h"
#include "tests/support/sketch_runner.h"
#include "tests/support/track.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <sstream>

namespace sketch_solver::test {
namespace {

// Ties a random free-form curve to points, hangs geometry on it, and checks that all of it follows
// when a point is dragged and returns when the drags are undone. The constructor builds the
// drawing and writes it to the text; fault() then evaluates, drags the first point in five steps
// and undoes twice, comparing copies of all figures. It logs the evaluation and the drags as it
// goes, so a failing seed prints what led to the failure. The second test instead runs a fixed
// script through the sketch runner.
class hung_on_a_curve {
public:
    // All choices are drawn from one generator, so a seed stands for one drawing only as long as
    // the order and number of the draws stay the same.
    explicit hung_on_a_curve(unsigned seed) : random_(seed) {
        const figure shape =
            moved_figure(any_free_form(random_), random_.within(10.0), random_.between(-3, 3));
        geometry &curve = drawing.add(shape, "K");
        for (std::size_t i = 0; i < shape.control_points.size(); ++i) {
            // Each control point gets a point of its own, bound to it by its index. The first is
            // the one to be dragged and so is never fixed; each of the others is fixed on a chance
            // of one in two.
            geometry &point = drawing.point(shape.control_points[i]);
            if (!pulled_)
                pulled_ = &point;
            else if (random_.one_in(2))
                drawing.fix(point);
            dimension dependence;
            dependence.type = GRX_DEPENDENCE;
            dependence.ends = {&curve, &point};
            dependence.control_point = static_cast<int>(i);
            drawing.add(std::move(dependence));
        }
        for (std::size_t left = 1 + random_.below(3); left > 0; --left)
            hang_on(curve);
        // Seventeen digits are enough to read every double back exactly, so the printed sketch is
        // the one that failed.
        text.precision(17);
        text << sketch_text(drawing);
    }

    /// In words; empty when all is well.
    std::string fault() {
        text << "evaluate\n";
        drawing.engine().evaluate();
        if (const std::string found = fault_now(); !found.empty())
            return "solving: " + found;
        // Taken after solving, not as drawn, because this is the state that the undo to the
        // initial one must lead back to.
        const std::vector<figure> first = present();
        std::vector<figure> before, now = first;
        vector2 shift;
        for (int step = 0; step < 5; ++step) {
            // The steps add up, and each drag is given the whole shift so far, not just the last
            // step.
            shift += random_.within(0.1);
            text << "drag " << pulled_->name << ' ' << shift.x << ' ' << shift.y << '\n';
            drawing.drag(*pulled_, motion(shift));
            if (const std::string found = fault_now(); !found.empty())
                return "dragging: " + found;
            // Keeps the state ahead of this drag. When the loop ends, `before` is the state after
            // the fourth drag, which the undo to the previous state must restore.
            before = std::exchange(now, present());
            // Written as a negation so that a difference that is no number counts as a jump.
            if (!(largest_difference(before, now) < 1.5))
                return "jump in dragging";
        }
        for (const auto &[mode, wanted] :
             {std::pair(GRX_UNDO_TO_PREVIOUS, before), std::pair(GRX_UNDO_TO_INITIAL, first)}) {
            drawing.undo(mode);
            if (const std::string breach = drawing.breach_after_solve(); !breach.empty())
                return "undoing: " + breach;
            if (!(largest_difference(present(), wanted) < 1e-6))
                return "an undo leads elsewhere";
        }
        return {};
    }

    sketch drawing;
    std::ostringstream text;

private:
    void hang_on(geometry &curve) {
        const track path = track_of(curve);
        // The floor picks a piece of the curve and the fraction a place well inside it, since
        // pieces meet at whole parameters. From 2.7 and 0.4 comes 2.4, never within 0.15 of a
        // joint.
        const double t = std::floor(random_.between(path.lower, path.upper)) + random_.between(0.15, 0.85);
        const track_point at = path.at(t);
        const vector2 outwards = at.tangent().perpendicular();
        // A circle, a line and a point are equally likely, and one line in three crosses the
        // curve. The tests stop early, so the number of draws differs from kind to kind.
        const bool is_round = random_.one_in(3), is_line = !is_round && random_.one_in(2),
                   crosses = is_line && random_.one_in(3);
        // A crossing line gets no gap, since it is held by a normal relation, which has no
        // distance to carry.
        const double gap = !crosses && random_.one_in(2) ? random_.between(0.3, 1.5) : 0.0;
        const double radius = is_round ? random_.between(0.5, 1.5) : 0.0;

        // The centre of a circle lies its radius beyond the gap: with gap 0.5 and radius 1 it is
        // 1.5 from the curve, and the near side of the circle is 0.5 from it.
        geometry &hung =
            drawing.add({is_round  ? GRX_CIRCLE
                         : is_line ? GRX_LINE
                                   : GRX_POINT,
                         at.point + (gap + radius) * outwards, crosses ? outwards : at.tangent(), radius});
        dimension contact;
        // The order matters. A circle or a line with a gap must become a distance before the
        // tangency is considered, and a crossing line comes before both.
        contact.type = crosses               ? GRX_NORMAL
                       : gap > 0.0           ? GRX_DISTANCE
                       : is_round || is_line ? GRX_TANGENT
                                             : GRX_COINCIDENT;
        contact.value = gap;
        contact.ends = {&hung, &curve};
        set_help_parameter(contact, curve, t);
        if (is_round) {
            drawing.add(GRX_RADIUS, {&hung}, radius);
            // The help for the circle is its point nearest the curve, which is one radius back
            // from the centre.
            contact.help.push_back({&hung, at.point + gap * outwards});
        }
        drawing.add(std::move(contact));
    }

    std::string fault_now() const {
        return drawing.is_solved() ? drawing.breach_after_solve() : "not solved";
    }

    // Copies the figures, so a list taken earlier does not change with later drags or undos.
    std::vector<figure> present() { return {drawing.geometries().begin(), drawing.geometries().end()}; }

    // Figures are compared by index, so both lists must come from the same drawing with nothing
    // added in between.
    static double largest_difference(const std::vector<figure> &from, const std::vector<figure> &to) {
        double largest = 0.0;
        for (std::size_t i = 0; i < from.size(); ++i)
            if (const double moved = difference(from[i], to[i]); !(moved <= largest))
                largest = moved;
        return largest;
    }

    dice random_;
    geometry *pulled_ = nullptr;
};

TEST(dependent_curves, keep_what_hangs_on_them) {
    for (unsigned seed = 1; seed <= 200; ++seed) {
        hung_on_a_curve hung(seed);
        const std::string fault = hung.fault();
        EXPECT_TRUE(fault.empty()) << "# seed " << seed << ": " << fault << '\n' << hung.text.str();
    }
}

/// The first curve comes to cross the second at a right angle beside its corner, far from where the help was
/// drawn. It is no sketch file, since the curves could be given another normal elsewhere.
TEST(dependent_curves, have_the_crossing_named_that_their_normals_constructed) {
    std::istringstream text(R"(
        point P 2 4
        bezier A 0 4 3 0 3 4 3 1 2 1 0 3 3 0 4 2 0 1 4 3
        bezier B 3 2 0 0 4 0 3 1
        normal A B
        normal A B
        dependence B P 3
        evaluate
        expect-solved
    )");
    // The failure is read only where the assertion fails, which is just when there is one.
    const std::optional<sketch_failure> failure = sketch_runner(text).run_and_close();
    EXPECT_FALSE(failure) << "line " << failure->line << ": " << failure->reason;
}

} // namespace
} // namespace sketch_solver::test
