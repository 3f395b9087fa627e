// Random mechanisms, judged by their known solution and by a Jacobian of the test's own.

#include "tests/support/measures.h"
#include "tests/support/mechanism.h"
#include "tests/support/random_linkage.h"
#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

namespace sketch_solver::test {
namespace {

/// A construction leaves loose geometry where it is, even if it would have to give way. Like its hosts do,
/// the sketch then asks for a relaxation.
void solve(sketch &drawing, bool is_loose) {
    drawing.engine().evaluate();
    if (!is_loose || drawing.is_solved())
        return;
    // The failed attempt is taken back first, so that the relaxation does not start from what it
    // left behind. A sketch that is not loose gets no second try.
    drawing.undo(GRX_UNDO_TO_PREVIOUS);
    drawing.engine().re_evaluate(0, nullptr, true, GRX_RELAXATION_SOLVE);
}

/// LINKAGE_SEEDS asks for more.
template <class Check>
void for_each_linkage(linkage_options options, Check check) {
    const char *asked = std::getenv("LINKAGE_SEEDS");
    const unsigned seeds = asked ? static_cast<unsigned>(std::atoi(asked)) : 150;
    for (unsigned seed = 1; seed <= seeds; ++seed) {
        // One generator serves the options, the drawing and the check in turn. A seed repeats its
        // case just as long as the order of the draws stays the same, so a new draw in between
        // changes all that follow.
        dice random(seed);
        options.bodies = 1 + static_cast<int>(random.below(5));
        // The options are a copy, so setting them for each seed leaves the caller's untouched.
        // Seeds divisible by three are the ones with scalable odds.
        options.scalable_odds = seed % 3 == 0 ? 2 : 0;
        sketch drawing;
        const linkage made = draw_linkage(drawing, options, random);
        for (std::size_t index = 0; index < drawing.geometries().size(); ++index)
            drawing.geometries()[index].name = std::string("g").append(std::to_string(index));
        for (std::size_t index = 0; index < drawing.dimensions().size(); ++index)
            drawing.dimensions()[index].name = std::string("d").append(std::to_string(index));
        // The text is written after the naming and before the solve. The message of a failure thus
        // shows the sketch as it started, and the names in the fault can be found in it.
        const std::string text = sketch_text(drawing);

        solve(drawing, options.freedoms > 0);
        // The check returns an empty string when all is well, and is not called for an unsolved
        // sketch, whose places would mean nothing.
        std::string fault = drawing.is_solved() ? check(drawing, made, random) : "it is not solved";
        // This looks at the sketch as the check leaves it, so a check that drags or undoes has its
        // final state tested for breaches too.
        if (fault.empty())
            fault = drawing.breach_after_solve();
        EXPECT_EQ(fault, "") << "seed " << seed << '\n' << text;
    }
}

// The figures are copies, so they keep the places of this moment while the geometries move on.
std::vector<figure> figures_of(sketch &drawing) {
    return {drawing.geometries().begin(), drawing.geometries().end()};
}

bool is_as_it_was(sketch &drawing, const std::vector<figure> &before) {
    return std::ranges::equal(drawing.geometries(), before, [](const figure &now, const figure &then) {
        return difference(now, then) < 1e-9;
    });
}

// The set of a body must be well defined exactly when the body is determined. Members are judged
// in determined bodies alone, and the status of a member in a loose body is left open. An empty
// string means that nothing is misjudged.
std::string misjudged_body(sketch &drawing, const linkage &made) {
    for (const linkage::body &body : made.bodies) {
        if (drawing.status(*body.set) != (body.is_determined ? G_WELL_DEFINED : G_UNDER_DEFINED))
            return body.set->name + " has the status " + std::to_string(drawing.status(*body.set));
        for (const geometry *member : body.members)
            if (body.is_determined && drawing.status(*member) != G_WELL_DEFINED)
                return member->name + " has the status " + std::to_string(drawing.status(*member));
    }
    return {};
}

TEST(random_linkages, a_determined_one_finds_its_solution_from_a_disturbed_start) {
    for_each_linkage({.slip = 0.01}, [](sketch &drawing, const linkage &made, dice &) {
        for (const auto &[member, solved] : made.solution)
            if (difference(*member, solved) > 1e-5)
                return member->name + " is not where it belongs";
        return misjudged_body(drawing, made);
    });
}

TEST(random_linkages, a_loose_one_is_solved_and_tells_which_bodies_can_move) {
    // Places are not compared here, since a mechanism with freedom left may settle away from the
    // solution it was drawn from. What counts is which bodies are reported as movable.
    for (const int freedoms : {1, 2})
        for_each_linkage(
            {.freedoms = freedoms, .slip = 0.003},
            [](sketch &drawing, const linkage &made, dice &) { return misjudged_body(drawing, made); });
}

TEST(random_linkages, one_with_ellipses_finds_its_solution) {
    for (const int freedoms : {0, 1})
        for_each_linkage({.freedoms = freedoms, .with_ellipses = true, .slip = 0.003},
                         [freedoms](sketch &drawing, const linkage &made, dice &) {
                             // Just the linkage without freedoms has to return to its known
                             // places. With one freedom the statuses alone are checked.
                             for (const auto &[member, solved] : made.solution)
                                 if (freedoms == 0 && difference(*member, solved) > 1e-4)
                                     return member->name + " is not where it belongs";
                             return misjudged_body(drawing, made);
                         });
}

TEST(random_linkages, it_follows_a_changed_value_and_the_undo) {
    for_each_linkage({.slip = 0.01}, [](sketch &drawing, const linkage &, dice &random) -> std::string {
        const std::vector<figure> before = figures_of(drawing);
        dimension &changed = random.pick(drawing.dimensions());
        // Small steps of a thousandth keep the solution close to the last one, and each must be
        // solved without a breach before the next. A dimension without a value takes no step.
        for (int step = 0; step < 3 && changed.has_value(); ++step) {
            drawing.set_value(changed, changed.value * 1.001, CHANGED_UNTIL_EVALUATE);
            drawing.engine().re_evaluate(0, nullptr, false);
            if (!drawing.is_solved() || !drawing.breach_after_solve().empty())
                return "it does not follow " + changed.name + drawing.breach_after_solve();
        }
        drawing.engine().evaluate();
        // These are the places that the undo at the end must bring back. They belong to the
        // changed value, so they differ from the ones in before.
        const std::vector<figure> between = figures_of(drawing);
        // The division takes back three steps at once: 10 has grown to about 10.03003 and returns
        // to 10 but for rounding.
        drawing.set_value(changed, changed.value / (1.001 * 1.001 * 1.001));
        drawing.engine().re_evaluate();
        if (!std::ranges::equal(drawing.geometries(), before, [](const figure &now, const figure &then) {
                return difference(now, then) < 1e-5;
            }))
            return "it does not come back with " + changed.name;
        drawing.undo(GRX_UNDO_TO_PREVIOUS);
        // The undo is held to 1e-9, as it restores stored places, whereas the solve back to the
        // old value above may differ by up to 1e-5.
        return is_as_it_was(drawing, between) ? "" : "the undo is incomplete";
    });
}

/// Of a set, a line shows best where it is and how it is turned.
const geometry &shown_by(const linkage &made, const geometry &dragged) {
    for (const linkage::body &body : made.bodies)
        if (body.set == &dragged)
            return **std::ranges::find(body.members, GRX_LINE, &geometry::kind);
    return dragged;
}

// The matrix is read by rows, with the shift in elements 2 and 5. Directions are turned but not
// shifted. A quarter turn with a shift of (1, 0) takes the position (2, 0) to (1, 2) and the
// direction (1, 0) to (0, 1).
figure moved(figure shape, const motion_matrix &by) {
    const auto turned = [&by](vector2 v) {
        return vector2{by[0] * v.x + by[1] * v.y, by[3] * v.x + by[4] * v.y};
    };
    shape.position = turned(shape.position) + vector2{by[2], by[5]};
    shape.direction = turned(shape.direction);
    return shape;
}

/// Whether a drag that has stopped could have gone on, by a model that shares nothing with the engine. What
/// has a direction may stop where it cannot turn as it should.
bool could_go_on(sketch &drawing, const geometry &pulled, const figure &target, drag_type type) {
    constexpr double size = 5.0;
    // The model is asked for no more than the drag demands. A point or circle is to reach its
    // position, a translated line its offset with its direction as a further aim, and a line under
    // another drag just its direction.
    pull asked{&pulled, target, {aim::position}};
    if (pulled.kind == GRX_LINE && type == GRX_DT_TRANSLATION)
        asked = {&pulled, target, {aim::offset}, {aim::direction}};
    else if (pulled.kind == GRX_LINE)
        asked = {&pulled, target, {aim::direction}};
    mechanism model(drawing, asked, size);
    // A model that is not valid counts as able to go on, so the stopped drag is reported and not
    // quietly excused.
    return !model.is_valid() || model.can_follow(true);
}

/// Drags the geometry in small steps and takes it all back.
std::string drag_fault(sketch &drawing, const linkage &made, geometry &dragged, drag_type type, vector2 shift,
                       double angle) {
    const std::vector<figure> before = figures_of(drawing);
    const geometry &pulled = shown_by(made, dragged);
    // Start and centre are copies from before the first step, while pulled is a reference that
    // moves with the drag. Targets worked out from pulled would add up the motion twice.
    const figure start = pulled;
    const vector2 centre = dragged.position;
    for (int step = 1; step <= 6; ++step) {
        // The motion is the whole way from the start and not the way from the last step, so step 3
        // asks for three shifts and three angles about the old centre.
        const motion_matrix whole_motion = motion(step * shift, step * angle, centre);
        drawing.drag(dragged, whole_motion, type);
        if (drawing.last_drag_result() != GRX_DRAG_SUCCEEDED || !drawing.is_solved()) {
            // A drag may stop early where the mechanism allows no more. It is a fault if the
            // independent model could still follow. Otherwise the loop ends and the undo is tested
            // from there.
            if (could_go_on(drawing, pulled, moved(start, whole_motion), type))
                return "step " + std::to_string(step) + " of the drag of " + dragged.name +
                       " fails with type " + std::to_string(type);
            break;
        }
        if (const std::string breach = drawing.breach_after_solve(); !breach.empty())
            return breach;
    }
    // One undo must take back all the steps together, also when the last of them failed.
    drawing.undo(GRX_UNDO_TO_INITIAL);
    return is_as_it_was(drawing, before) ? "" : "the undo of the drag of " + dragged.name + " is incomplete";
}

TEST(random_linkages, members_and_sets_are_dragged_and_undone) {
    for_each_linkage({.freedoms = 1, .slip = 0.0}, [](sketch &drawing, const linkage &made, dice &random) {
        const linkage::body &body = random.pick(made.bodies);
        // One drag in four takes hold of the whole set, the others of a single member.
        geometry &dragged = random.one_in(4) ? *body.set : *random.pick(body.members);
        const drag_type type = random.one_in(2) ? GRX_DT_GENERAL : GRX_DT_TRANSLATION;
        return drag_fault(drawing, made, dragged, type, random.within(0.002), random.between(-1e-4, 1e-4));
    });
}

TEST(random_linkages, a_dragged_point_reaches_a_place_that_the_mechanism_allows) {
    for_each_linkage({.freedoms = 1, .slip = 0.003},
                     [](sketch &drawing, const linkage &made, dice &random) -> std::string {
                         const auto &[point, place] = random.pick(made.solution);
                         // Picks of another kind pass without a drag, so a seed tests something
                         // here just when it hits a point.
                         if (point->kind != GRX_POINT)
                             return {};
                         // The target comes from the known solution, so the mechanism can surely
                         // reach it. The shift is measured from where the solve has left the
                         // point, which with a freedom may be some way off.
                         drawing.drag(*point, motion(place.position - point->position), GRX_DT_TRANSLATION);
                         return difference(*point, place) < 1e-4 ? "" : point->name + " stays behind";
                     });
}

} // namespace
} // namespace sketch_solver::test
