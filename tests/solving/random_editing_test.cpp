// Sessions of random edits. Whatever came before, an instance must solve like a new one that is given the
// same drawing, and must have told the application every status that it answers.

#include "tests/support/measures.h"
#include "tests/support/random_construction.h"
#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

namespace sketch_solver::test {
namespace {

// Runs 40 sessions of up to 80 random edits on one solver instance and stops a session at its
// first fault. The plan holds a known solution; geometries_ and ties_ record which parts of it are
// drawn at present, so erased parts can be drawn again from the plan. A solve is compared with
// that of a fresh_copy made just before it, and after an edit the statuses that the application
// was told are compared with those the engine answers. Faults, history and the last starting
// sketch are gathered in the session and returned as one text.
constexpr unsigned seeds = 40;
constexpr int edits_per_session = 80;
constexpr double untidiness = 0.03;

// Erased objects stay in the deque with a mark, so pointers to them can still be read. The
// pointers found here stay good while further objects are added at the end, as a deque does not
// move its elements then.
template <class Object>
std::vector<Object *> living(std::deque<Object> &objects) {
    std::vector<Object *> found;
    for (Object &object : objects)
        if (!object.erased)
            found.push_back(&object);
    return found;
}

// Gives an empty text when the two agree, which note ignores, so that callers need no condition of
// their own.
std::string compared(const sketch_object &object, const char *what, int found, int wanted) {
    return found == wanted ? std::string()
                           : object.name + ": " + what + ' ' + std::to_string(found) + " in place of " +
                                 std::to_string(wanted);
}

/// A new instance with the same drawing.
struct fresh_copy {
    // Figures come first, because the dimensions are copied with pointers into the original and
    // each pointer is then exchanged through the map. The lookup throws when a living dimension
    // still refers to an erased figure. What is fixed or frozen is told by the status in the
    // original, and is applied to the copy in the same way.
    explicit fresh_copy(sketch &original) {
        for (const geometry *g : living(original.geometries())) {
            geometry &copy = *(geometries[g] = &drawing.add(*g, g->name));
            if (original.status(*g) == G_FIXED)
                drawing.fix(copy);
            else if (original.status(*g) == G_FROZEN)
                drawing.freeze(copy);
        }
        for (const dimension *d : living(original.dimensions())) {
            dimension copy = *d;
            // By reference, so that the exchanged pointer is written back into the copy; the
            // original dimension is left alone.
            for (geometry *&end : copy.ends)
                end = geometries.at(end);
            for (help_point &help : copy.help)
                help.on = geometries.at(help.on);
            if (copy.direction_line)
                copy.direction_line = geometries.at(copy.direction_line);
            dimensions[d] = &drawing.add(std::move(copy));
        }
    }

    sketch drawing;
    std::map<const geometry *, geometry *> geometries;
    std::map<const dimension *, dimension *> dimensions;
};

/// Edits a drawing that always is some part of one construction, so that it stays near a solution.
class session {
public:
    // The number of islands grows from 1 to 5 in blocks of eight seeds, and within a block the
    // four modes meet both cache settings. Seed 30, for example, has 1 + 3 = 4 islands, mode 2,
    // the cache off, and both help points and directed distances, since 30 is divisible by 3 and
    // by 5. The ties are listed undrawn, and complete then draws the whole plan, so a session
    // starts from a full sketch.
    explicit session(unsigned seed)
        : random_(seed), mode_(static_cast<solve_mode>(seed % 4)),
          plan_(random_, {.steps = 5,
                          .islands = 1 + static_cast<int>(seed / 8 % 5),
                          .help_points = seed % 3 == 0,
                          .directed_distances = seed % 5 == 0}),
          geometries_(plan_.steps.size()) {
        drawing_.engine().set_option(seed / 4 % 2 == 0 ? GRX_OP_CACHE_FRUSTUM_ON : GRX_OP_CACHE_FRUSTUM_OFF);
        for (std::size_t step = 0; step < plan_.steps.size(); ++step)
            for (std::size_t tie = 0; tie < plan_.steps[step].ties.size(); ++tie)
                ties_.push_back({step, tie, nullptr});
        complete();
    }

    /// The first thing that goes wrong, in words; empty when nothing does.
    std::string run() {
        using edit = void (session::*)();
        // An entry that stands here more than once is picked more often: of the twenty, two
        // evaluate and three re-evaluate. The other edits may thus pile up between solves.
        static constexpr edit edits[] = {&session::add_geometry,    &session::add_dimension,
                                         &session::complete,        &session::erase_geometry,
                                         &session::erase_dimension, &session::toggle_fixed,
                                         &session::toggle_frozen,   &session::free_all,
                                         &session::change_values,   &session::redirect,
                                         &session::redraw,          &session::reset,
                                         &session::count_freedoms,  &session::evaluate,
                                         &session::evaluate,        &session::re_evaluate,
                                         &session::re_evaluate,     &session::re_evaluate,
                                         &session::solve_and_undo,  &session::undo};
        for (int count = 0; count < edits_per_session && fault_.empty(); ++count) {
            (this->*random_.pick(edits))();
            note(drawing_.breach());
            check_told_statuses();
        }
        // Closing is checked as well, since a breach may show only when the instance is taken
        // down.
        drawing_.close();
        note(drawing_.breach());
        return fault_.empty() ? fault_ : fault_ + '\n' + last_start_ + "# after:" + history_ + '\n';
    }

private:
    struct drawn_tie {
        std::size_t step;
        std::size_t tie;
        dimension *drawn;
    };

    // A slot is null until its object is first drawn, and afterwards may point to an erased one;
    // both count as not drawn.
    static bool exists(const sketch_object *object) { return object && !object->erased; }
    const construction_tie &planned(const drawn_tie &tie) const {
        return plan_.steps[tie.step].ties[tie.tie];
    }
    bool is_held(const geometry &g) const { return g.fixed_at || drawing_.status(g) == G_FROZEN; }
    void log(const std::string &what) { history_ += ' ' + what + ';'; }

    // Keeps the first fault, as later ones are often mere consequences of it. An empty text
    // changes nothing.
    void note(const std::string &fault) {
        if (fault_.empty())
            fault_ = fault;
    }

    // ---- Edits ----

    void draw(std::size_t step) {
        // What is already drawn is left as it is, so draw can be called for anything that is
        // needed. An erased figure is replaced by a new object, which takes over its slot.
        if (exists(geometries_[step]))
            return;
        const construction_step &planned = plan_.steps[step];
        geometry &added = drawing_.add(planned.is_fixed ? planned.solution
                                                        : disturbed(planned.solution, untidiness, random_));
        geometries_[step] = planned.is_fixed ? &drawing_.fix(added) : &added;
    }

    void draw(drawn_tie &tie) {
        if (exists(tie.drawn))
            return;
        // The dimension will point to these figures, so the missing ones are drawn before it is
        // described. Adding one dimension can therefore bring back up to three figures.
        for (const std::size_t step : {tie.step, planned(tie).partner, planned(tie).direction_line})
            draw(step);
        tie.drawn = &drawing_.add(plan_.describe(tie.step, planned(tie), geometries_));
    }

    void add_geometry() {
        draw(random_.below(geometries_.size()));
        log("add geometry");
    }

    void add_dimension() {
        draw(random_.pick(ties_));
        log("add dimension");
    }

    void complete() {
        for (drawn_tie &tie : ties_)
            draw(tie);
        log("complete");
    }

    /// Null when the one that is chosen is not drawn. The frame, which the islands share, comes up often.
    geometry *some_geometry() {
        // One time in three the choice is among the first three steps alone, so the plan must have
        // at least three.
        geometry *chosen = geometries_[random_.below(random_.one_in(3) ? 3 : geometries_.size())];
        return exists(chosen) ? chosen : nullptr;
    }

    void erase_geometry() {
        if (geometry *chosen = some_geometry()) {
            log("erase " + chosen->name);
            drawing_.erase(*chosen);
        }
    }

    void erase_dimension() {
        if (dimension *chosen = random_.pick(ties_).drawn; exists(chosen)) {
            log("erase " + chosen->name);
            drawing_.erase(*chosen);
        }
    }

    void toggle_fixed() {
        // fix works as a switch: called on a fixed figure, it sets it free again. freeze does the
        // same for a frozen one, and free_all relies on both.
        if (geometry *chosen = some_geometry())
            log("fix " + drawing_.fix(*chosen).name);
    }

    void toggle_frozen() {
        if (geometry *chosen = some_geometry())
            log("freeze " + drawing_.freeze(*chosen).name);
    }

    /// Of what the construction does not fix; else most of a session would be spent over-defined.
    void free_all() {
        for (std::size_t step = 0; step < geometries_.size(); ++step) {
            geometry *g = geometries_[step];
            // Held figures are switched back by the means that hold them: fix when fixed_at is
            // set, freeze otherwise. Calling either on a figure that is not held would hold it
            // instead, hence the test of is_held.
            if (exists(g) && !plan_.steps[step].is_fixed && is_held(*g))
                g->fixed_at ? drawing_.fix(*g) : drawing_.freeze(*g);
        }
        log("free all");
    }

    // The plan varies as a whole, also where it is not drawn. A tie that is missing now gets its
    // new value when draw describes it later.
    void change_values() {
        plan_.vary(random_);
        for (const drawn_tie &tie : ties_)
            if (exists(tie.drawn) && tie.drawn->has_value())
                drawing_.set_value(*tie.drawn, planned(tie).value);
        log("values");
    }

    /// The directed distances of one geometry are measured along each other's directions. Before the next
    /// solve the engine could not know of a line that is erased.
    void redirect() {
        const std::size_t step = random_.pick(ties_).step;
        const auto is_drawn = [this](const construction_tie &tie) {
            return exists(geometries_[tie.direction_line]);
        };
        // The lines are checked first, because plan_.redirect changes the plan. Were it called
        // with a line missing, the plan would have moved on while the drawn dimensions kept their
        // old directions.
        if (!std::ranges::all_of(plan_.steps[step].ties, is_drawn) || !plan_.redirect(step))
            return;
        for (const drawn_tie &tie : ties_) {
            if (tie.step != step || !exists(tie.drawn))
                continue;
            // The drawn dimension is changed in place rather than replaced, so ties_ and the
            // engine keep referring to the same object. Its value goes through set_value, the way
            // that change_values takes too.
            const dimension described = plan_.describe(step, planned(tie), geometries_);
            tie.drawn->direction_kind = described.direction_kind;
            tie.drawn->direction = described.direction;
            tie.drawn->direction_line = described.direction_line;
            tie.drawn->help = described.help;
            drawing_.set_value(*tie.drawn, described.value);
        }
        log("redirect");
        re_evaluate();
    }

    void redraw() {
        geometry *chosen = some_geometry();
        if (!chosen)
            return;
        log("redraw " + chosen->name);
        drawing_.redraw(*chosen, disturbed(*chosen, untidiness, random_));
        // The application that reports a change knows that the status is gone.
        chosen->told_status = drawing_.status(*chosen);
    }

    void reset() {
        // With nothing chosen, or otherwise half of the time, the whole instance is reset in place
        // of one figure.
        if (const geometry *chosen = some_geometry(); chosen && random_.one_in(2))
            drawing_.engine().reset_g(chosen->handle);
        else
            drawing_.engine().reset(random_.one_in(2));
        log("reset");
    }

    void count_freedoms() {
        // The results are not asked for. The call is made for what it might disturb, which the
        // checks after the edit and later solves would show.
        drawing_.engine().constraint_balance(nullptr, nullptr, nullptr);
        log("balance");
    }

    void undo() {
        const bool to_previous = random_.one_in(2);
        log(to_previous ? "undo previous" : "undo initial");
        drawing_.engine().undo_evaluation(to_previous ? GRX_UNDO_TO_PREVIOUS : GRX_UNDO_TO_INITIAL);
        // Stays set through further undos, also those to the previous state, until solve clears
        // it.
        is_undone_to_initial_ = is_undone_to_initial_ || !to_previous;
        // What has been fixed since goes back with the rest.
        for (geometry *g : living(drawing_.geometries()))
            if (g->fixed_at)
                g->fixed_at = *g;
    }

    // ---- Solves ----

    void evaluate() { solve_beside_fresh_copy(true); }
    void re_evaluate() { solve_beside_fresh_copy(false); }

    void solve(bool afresh) {
        log(afresh ? "evaluate" : "re-evaluate");
        // Taken before the engine runs, so that the report shows the sketch from which the faulty
        // solve began.
        last_start_ = sketch_text(drawing_);
        if (afresh)
            drawing_.engine().evaluate(0, nullptr, mode_);
        else
            drawing_.engine().re_evaluate(0, nullptr, true, mode_);
        is_undone_to_initial_ = false;
        note(drawing_.breach_after_solve());
    }

    void solve_beside_fresh_copy(bool afresh) {
        // The copy must be made before the session solves, so that both start from the same
        // places. It is always evaluated afresh, also beside a re-evaluation: a plan that was kept
        // has to give the same statuses as one made anew.
        fresh_copy fresh(drawing_);
        fresh.drawing.engine().evaluate(0, nullptr, mode_);
        solve(afresh);

        for (const dimension *d : living(drawing_.dimensions()))
            note(compared(*d, "status", drawing_.status(*d), fresh.drawing.status(*fresh.dimensions.at(d))));
        for (const geometry *g : living(drawing_.geometries())) {
            const geometry &copy = *fresh.geometries.at(g);
            note(compared(*g, "status", drawing_.status(*g), fresh.drawing.status(copy)));
            // A plan that is kept spends what is left free from where it was made.
            if ((afresh || drawing_.status(*g) == G_WELL_DEFINED) &&
                !(difference(*g, copy) < drawing_.tolerance()))
                note(g->name + ": elsewhere by " + std::to_string(difference(*g, copy)));
        }
    }

    void solve_and_undo() {
        // The copies in before line up with all by index. They hold the places and told statuses
        // from before the solve, and the objects themselves are overwritten by it.
        const std::vector<geometry *> all = living(drawing_.geometries());
        std::vector<geometry> before;
        for (const geometry *g : all)
            before.push_back(*g);

        // For a plan that is kept, the previous solution would be the one that was undone.
        solve(is_undone_to_initial_ || random_.one_in(2));
        log("undo previous");
        drawing_.engine().undo_evaluation(GRX_UNDO_TO_PREVIOUS);
        for (std::size_t index = 0; index < all.size(); ++index) {
            if (!(difference(*all[index], before[index]) < drawing_.tolerance()))
                note(all[index]->name + ": not back in its place");
            // The told status can stand for the engine's own, since check_told_statuses found the
            // two equal after the previous edit.
            note(compared(*all[index], "undone status", drawing_.status(*all[index]),
                          before[index].told_status));
        }
    }

    void check_told_statuses() {
        // A told status that lags behind the answer means that a change was not reported. The mask
        // of freedoms is compared for under-defined figures alone.
        for (const geometry *g : living(drawing_.geometries())) {
            note(compared(*g, "told status", g->told_status, drawing_.status(*g)));
            if (drawing_.status(*g) == G_UNDER_DEFINED)
                note(compared(*g, "told freedoms", g->told_mask,
                              drawing_.engine().underdefined_status(g->handle)));
        }
        for (const dimension *d : living(drawing_.dimensions()))
            note(compared(*d, "told status", d->told_status, drawing_.status(*d)));
    }

    dice random_;
    solve_mode mode_;
    construction plan_;
    sketch drawing_;
    std::vector<geometry *> geometries_; ///< for each step
    std::vector<drawn_tie> ties_;
    bool is_undone_to_initial_ = false;

    std::string fault_;
    std::string history_;
    std::string last_start_;
};

TEST(RandomEditing, LeavesAnInstanceAsGoodAsNew) {
    // A new session for each seed, and an expectation that does not end the test, so one failure
    // does not hide those of later seeds.
    for (unsigned seed = 0; seed < seeds; ++seed) {
        const std::string fault = session(seed).run();
        EXPECT_TRUE(fault.empty()) << "seed " << seed << ", " << fault;
    }
}

} // namespace
} // namespace sketch_solver::test
