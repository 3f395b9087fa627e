// The statements that solve and ask.

#include "tests/support/sketch_runner.h"

#include "engine/interface/debug_functions.h"
#include "tests/support/measures.h"
#include "tests/support/sketch_arguments.h"
#include "tests/support/sketch_patterns.h"
#include "tests/support/sketch_sets.h"
#include "tests/support/sketch_splines.h"
#include "tests/support/sketch_words.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <ostream>
#include <set>
#include <utility>

namespace sketch_solver::test {

namespace {

// Statements here have the engine evaluate, drag, move, undo or answer a question, and most keep
// its answer in last_answer_ for expect_result. Evaluations and drags pass through solved, which
// stops at GRX_NOT_EVAL and otherwise lets after_solve print the sketch and check it. A full
// evaluation is also compared with a copy of the figures made beforehand, to see that what could
// not be solved stayed in place. Successive drags share dragged_ and drag_centre_. The mode is an
// optional word before the geometries, so it is peeked at and taken only if known.
solve_mode take_mode(statement &next) {
    const auto *mode = find_word(mode_words, next.peek());
    if (!mode)
        return GRX_STANDARD_SOLVE;
    next.word();
    return mode->code;
}

motion_matrix take_motion(statement &next, vector2 centre) {
    // The shift is required; the angle, in degrees, is 0 if nothing is left to read.
    const vector2 shift = take_vector(next);
    return motion(shift, next.has_more() ? next.number() * degree : 0.0, centre);
}

/// All that hangs on something over-defined, through whatever is not held.
std::set<const sketch_object *> tied_to_surplus(sketch &drawing) {
    // Every dimension, equation and geometry contributes a tie, the group of objects it connects.
    // What is over-defined is the start, and reaching one member of a tie reaches them all.
    std::set<const sketch_object *> reached;
    std::vector<std::vector<const sketch_object *>> ties;
    for (const dimension &d : drawing.dimensions()) {
        if (d.erased)
            continue;
        if (drawing.status(d) == D_OVER_DEFINED)
            reached.insert(&d);
        std::vector<const sketch_object *> &tie = ties.emplace_back();
        // Parts that a dimension lacks are null here, which the search below allows for.
        tie = {&d, drawing.variable_of(d), d.height, d.direction_line, d.meeting[0], d.meeting[1]};
        tie.insert(tie.end(), d.ends.begin(), d.ends.end());
    }
    for (const sketch_equation &e : drawing.equations()) {
        if (e.erased)
            continue;
        if (drawing.status(e) == D_OVER_DEFINED)
            reached.insert(&e);
        std::vector<const sketch_object *> &tie = ties.emplace_back();
        tie.push_back(&e);
        for (const summand &term : e.terms)
            tie.insert(tie.end(), term.variables.begin(), term.variables.end());
    }
    // Null counts as held. Otherwise the first tie reached with a missing part would lead to every
    // other tie with one.
    std::set<const sketch_object *> held{nullptr};
    for (const geometry &g : drawing.geometries()) {
        // A frozen member of a set goes with it.
        if (const g_status_code status = drawing.status(g);
            status == G_FIXED || (status == G_FROZEN && !g.set))
            held.insert(&g);
        ties.push_back({&g, g.set, g.parent, g.defining});
        ties.back().insert(ties.back().end(), g.recipe.points.begin(), g.recipe.points.end());
    }

    // A held object can be put among those reached along with its tie, but it passes nothing on.
    const auto is_reached = [&](const sketch_object *object) {
        return !held.contains(object) && reached.contains(object);
    };
    // Passes are repeated until one adds nothing, because a tie may be reached only through a
    // later one. From A with the ties {B, C} and {A, B}, the first pass adds B, the second C, and
    // the third ends the search. With nothing over-defined, no pass is made.
    for (std::size_t known = 0; known != reached.size();) {
        known = reached.size();
        for (const std::vector<const sketch_object *> &tie : ties)
            if (std::ranges::any_of(tie, is_reached))
                reached.insert(tie.begin(), tie.end());
    }
    return reached;
}

double rounding_of_curve(const figure &curve) {
    const auto rounded = [](vector2 control) { return rounding_of(control); };
    // The largest rounding among the control points is the one that counts. There must be at least
    // one point, as the maximum of an empty range is undefined; the caller checks this first.
    return rounded(std::ranges::max(curve.control_points, {}, rounded));
}

/// What is frozen, has failed or hangs on a failure is left where it is drawn. But position, direction and
/// radius may be solved apart: an impossible radius, or an over-defined direction or radius, leaves the
/// others to be solved.
void expect_failures_unmoved(sketch &drawing, const std::vector<figure> &drawn) {
    const std::set<const sketch_object *> beside_surplus = tied_to_surplus(drawing);
    // Steps through the copies alongside the geometries, so both must have the same order and
    // number.
    auto before = drawn.begin();
    for (const geometry &g : drawing.geometries()) {
        const g_status_code status = drawing.status(g);
        // Tests a range of codes, and so depends on the order in which the statuses are numbered.
        const bool has_failed = status >= G_NOT_CONSISTENT && status <= G_NOT_CONSISTENT_UNKNOWN;
        // Three cases must stay: what is frozen outside a set, what is reported unchanged with no
        // tie to anything over-defined, and points and lines that have failed.
        const bool must_stay = (status == G_FROZEN && !g.set) ||
                               (status == G_NOT_CHANGED && !beside_surplus.contains(&g)) ||
                               (has_failed && (g.kind == GRX_POINT || g.kind == GRX_LINE));
        // The distance from a parent that is an offset itself changes with that one's.
        const bool counts_from_offset = g.parent && g.parent->parent;
        // Its points may have been drawn elsewhere since it was.
        const bool follows_points = !g.recipe.points.empty();
        // The runner itself regenerates a curve in its set, which rounds.
        const bool has_moved =
            g.control_points.empty() || !g.set
                ? g != *before
                : difference(g, *before) > 1e-6 * drawing.tolerance() + rounding_of_curve(g);
        // Advanced for every geometry, before anything is judged, so that later ones are still
        // compared with their own copies.
        ++before;
        if (has_moved && g.is_finite() && must_stay && g.dependences.empty() && !counts_from_offset &&
            !follows_points)
            throw sketch_error(g.name + " has moved, with the status " + std::to_string(status));
    }
}

} // namespace

bool sketch_runner::evaluate(statement &next) {
    // A statement that says "evaluate" never looks for "unclassified". In the others that word
    // comes before the mode.
    const bool classifies = next.keyword == "evaluate" || !next.take("unclassified");
    const solve_mode mode = take_mode(next);
    const std::vector<g_node *> listed = take_handles(next);
    const int count = static_cast<int>(listed.size());
    dimension_system &engine = drawing().engine();
    if (next.keyword != "evaluate")
        return solved(engine.re_evaluate(count, listed.data(), classifies, mode));

    // Copied before the engine runs, since evaluation changes the geometries themselves.
    const std::vector<figure> drawn(drawing().geometries().begin(), drawing().geometries().end());
    // Printing and the general check happen inside solved, before the unmoved figures are looked
    // at. If nothing was evaluated, there is nothing to compare.
    if (!solved(engine.evaluate(count, listed.data(), mode)))
        return false;
    expect_failures_unmoved(drawing(), drawn);
    return true;
}

bool sketch_runner::drag(statement &next) {
    const solve_mode mode = take_mode(next);
    geometry &dragged = take_geometry(next);
    // The centre is taken only when another geometry is dragged. If A starts at (0, 0) and the
    // first drag brings it to (3, 0), a second drag of A still uses (0, 0).
    if (std::exchange(dragged_, &dragged) != &dragged)
        drag_centre_ = dragged.position;
    // A point is only ever shifted, whichever keyword is used.
    const bool only_shifts = dragged.kind == GRX_POINT || next.keyword == "drag-shift";
    const drag_type type = only_shifts ? GRX_DT_TRANSLATION : GRX_DT_GENERAL;
    const motion_matrix whole_motion = take_motion(next, drag_centre_);
    return has_dragged(dragged, drawing().drag(dragged, whole_motion, type, mode));
}

bool sketch_runner::drag_radius(statement &next) {
    const solve_mode mode = take_mode(next);
    geometry &dragged = take_geometry(next);
    // For an ellipse the number applies to the major radius. The motion passed along is one
    // without a shift, and the centre kept for ordinary drags is not touched.
    const drag_type type = dragged.kind == GRX_ELLIPSE ? GRX_DT_MAJOR_RADIUS : GRX_DT_RADIUS;
    return has_dragged(dragged, drawing().drag(dragged, motion({}), type, mode, next.number()));
}

bool sketch_runner::has_dragged(const geometry &dragged, evaluation_type answer) {
    // Written before solved is called, so the plan is in the output even if the check after the
    // solve throws.
    if (print_ && answer != GRX_NOT_EVAL)
        *print_ << "# " << dragged.name << (answer == GRX_FULL_EVAL ? " begins a drag: " : " goes on: ")
                << debug_drag_plans(*debug_node(drawing().engine(), dragged.handle)) << '\n';
    return solved(answer);
}

bool sketch_runner::move(statement &next) {
    const solve_mode mode = take_mode(next);
    geometry &moved = take_geometry(next);
    // The centre is the present position each time, unlike in a drag, which keeps its first one.
    const motion_matrix by = take_motion(next, moved.position);
    // Kept before the tests below, so the answer can be expected even when the move counts as
    // refused.
    last_answer_ = drawing().move(moved, by, mode);
    // At this length the relative rounding of a double comes to a thousandth of the tolerance. A
    // tolerance of 1e-8 gives about 45,000. The test is negated, so a motion that is not a number
    // is refused as well.
    const double largest_length = drawing().tolerance() / (1000.0 * std::numeric_limits<double>::epsilon());
    // The engine gives no sign that tells a refusal from a failure.
    if (moved.erased || !(std::abs(by[2]) + std::abs(by[5]) < largest_length))
        return false;
    after_solve();
    return true;
}

bool sketch_runner::undo(statement &next) {
    const bool to_initial = next.take("initial");
    if (!to_initial && !next.take("previous"))
        throw sketch_error("undo needs previous or initial");
    // With the drag forgotten, the next one takes its centre afresh, even for the same geometry.
    if (to_initial)
        dragged_ = nullptr;
    drawing().undo(to_initial ? GRX_UNDO_TO_INITIAL : GRX_UNDO_TO_PREVIOUS);
    // The sketch is printed, but the check that follows a solve is not made.
    print_all();
    return true;
}

bool sketch_runner::check(statement &next) {
    const std::string word = next.word();
    const dimension_word *type = find_word(dimension_words, word);
    if (!type)
        throw sketch_error("unknown dimension " + word);
    // All four entries are used below, so four are asked for. The statement succeeds whatever the
    // engine answers; expect_result tests the answer.
    const std::vector<g_node *> ends = take_handles(next, 4);
    last_answer_ = drawing().engine().check_type(type->code, ends[0], ends[1], ends[2], ends[3]);
    return true;
}

bool sketch_runner::count_balance(statement &) {
    // Only the answer is wanted, so null is passed for the three counts that expect_balance reads.
    last_answer_ = drawing().engine().constraint_balance(nullptr, nullptr, nullptr);
    return true;
}

bool sketch_runner::solved(evaluation_type answer) {
    // Stored before the test, so that GRX_NOT_EVAL can be expected too.
    last_answer_ = answer;
    if (answer == GRX_NOT_EVAL)
        return false;
    after_solve();
    return true;
}

void sketch_runner::after_solve() {
    // Printing comes first, so the state is in the output when the check throws.
    print_all();
    throw_if_any(drawing().breach_after_solve());
}

void sketch_runner::print_all() {
    if (!print_)
        return;
    for (const named_object &object : in_file_order_) {
        // All kinds of object convert to the common base, so one lambda can tell whether any of
        // them is erased.
        if (std::visit([](const sketch_object *any) { return any->erased; }, object))
            continue;
        if (std::holds_alternative<sketch_variable *>(object)) {
            print_one(*std::get<sketch_variable *>(object));
        } else if (std::holds_alternative<sketch_equation *>(object)) {
            print_one(*std::get<sketch_equation *>(object));
        } else if (std::holds_alternative<geometry *>(object)) {
            // A pattern is asked for before a set, so a geometry that is both is printed as a
            // pattern.
            const geometry &g = *std::get<geometry *>(object);
            *print_ << g.name << ' '
                    << (is_pattern(g) ? "pattern"
                        : is_set(g)   ? set_word(g)
                                      : word_for(geometry_words, g.kind))
                    << text_of(g.kind == GRX_SPLINE ? printed_spline_numbers(g) : g.numbers()) << " status "
                    << drawing().status(g) << " free " << drawing().engine().underdefined_status(g.handle)
                    << '\n';
        } else {
            // The number comes from measure, not from the value asked for, and is turned back into
            // the file's units.
            const dimension &d = *std::get<dimension *>(object);
            *print_ << d.name << ' '
                    << (d.type == GRX_EQUAL_PARAMETER ? "equal_parameter" : word_for(dimension_words, d.type))
                    << text_of({measure(d) / unit_of(d)}) << " status " << drawing().status(d) << '\n';
        }
    }
    print_placers();
}

void sketch_runner::print_placers() {
    // The map brings together the geometries with the same placer and sorts the lines by its name;
    // within a line they keep the order of the file. Geometries without a placer are left out.
    std::map<std::string, std::string> placed;
    for (const named_object &object : in_file_order_)
        if (const auto *const *g = std::get_if<geometry *>(&object); g && !(*g)->erased)
            if (const char *placer = debug_placer(*debug_node(drawing().engine(), (*g)->handle)))
                placed[placer] += ' ' + (*g)->name;
    for (const auto &[placer, names] : placed)
        *print_ << "# placed by " << placer << ':' << names << '\n';
}

} // namespace sketch_solver::test
