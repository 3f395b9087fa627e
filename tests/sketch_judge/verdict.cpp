#include "tests/sketch_judge/verdict.h"

#include "tests/support/jacobian.h"
#include "tests/support/measures.h"
#include "tests/support/neighbourhood.h"
#include "tests/support/sketch_patterns.h"
#include "tests/support/sketch_runner.h"

#include <algorithm>
#include <sstream>

namespace sketch_solver::test {

namespace {

/// A figure is judged only if a solution lies this near to its drawing.
constexpr double near_move = 0.1;
/// No detail of a figure is much smaller, so what collapses or changes sides moves farther than this.
constexpr double far_move = 0.9;
/// How far a slightly changed value moves a figure from the top of a circle, or out of a row. Where more has
/// to move, a person would not wonder that it fails.
constexpr double near_solution = 1.5;
/// Figures are about 10 wide, and a turn counts by what it does at their edge.
constexpr double edge_of_figure = 5.0;

configuration configuration_of(sketch &drawing) {
    return {drawing.geometries().begin(), drawing.geometries().end()};
}

/// Several steps may suit a solution, and only with some of them can it move.
configuration solution_of(sketch &drawing) {
    configuration solved = configuration_of(drawing);
    for (std::size_t i = 0; i < solved.size(); ++i)
        if (const geometry &g = drawing.geometries()[i]; is_pattern(g))
            solved[i].radius = step_of(g) * (g.kind == GRX_LINEAR_PATTERN ? 1.0 : sketch_equations::lever);
    return solved;
}

bool is_blamed(d_status_code status) { return status >= D_OVER_DEFINED && status < D_NOT_SOLVED; }

const dimension *first_with(sketch &drawing, auto has_status) {
    const auto found = std::ranges::find_if(
        drawing.dimensions(), [&](const dimension &d) { return !d.erased && has_status(drawing.status(d)); });
    return found == drawing.dimensions().end() ? nullptr : &*found;
}

const dimension *first_with(sketch &drawing, d_status_code wanted) {
    return first_with(drawing, [wanted](d_status_code status) { return status == wanted; });
}

class trial {
public:
    explicit trial(const std::vector<std::string> &lines) : runner_(runner_for(lines)) {}

    verdict run() {
        if (runner_.run())
            return found_;
        const sketch_equations equations(drawing().geometries(), drawing().dimensions());
        const std::optional<configuration> nearest = equations.solution_near(equations.drawn());
        if (!equations.is_complete() || !nearest || largest_move(equations.drawn(), *nearest) > near_move)
            return found_;
        const configuration solution = equations.with_smaller_steps(*nearest);

        found_.actions = {"evaluate"};
        drawing().engine().evaluate();
        found_.result = first_with(drawing(), D_OVER_DEFINED) ? READS_OVER_DEFINED
                        : reads_solved()                      ? READS_SOLVED
                                                              : READS_UNSOLVED;
        if (!tells_the_truth())
            return found_;
        if (found_.result != READS_SOLVED)
            may_fail(equations, solution);
        else if (stays_near(equations, solution) && definedness_agrees(equations))
            follows_a_changed_value();
        return found_;
    }

private:
    static sketch_runner runner_for(const std::vector<std::string> &lines) {
        std::stringstream text;
        for (const std::string &line : lines)
            text << line << '\n';
        return sketch_runner(text);
    }

    sketch &drawing() { return runner_.drawing(); }

    bool reads_solved() {
        return !first_with(drawing(), [](d_status_code s) { return s != D_SOLVED && s != D_BETWEEN_FIXED; });
    }

    /// Answers false, for the checks to return.
    bool breach(std::string kind, std::string details) {
        found_.breach = std::move(kind);
        found_.details = std::move(details);
        return false;
    }

    /// What reads solved holds, and if anything else is missed, something is blamed.
    bool tells_the_truth() {
        if (std::string untrue = drawing().breach_after_solve(); !untrue.empty())
            return breach("untrue", std::move(untrue));
        if (!reads_solved() && !first_with(drawing(), is_blamed))
            return breach("unblamed", "it is not solved, and no dimension is blamed");
        return true;
    }

    /// A relation that a rule has lost or invented shows as a failure, since the engine measures its results.
    bool may_fail(const sketch_equations &equations, const configuration &solution) {
        const neighbourhood around(equations, solution);
        if (const dimension *surplus = first_with(drawing(), D_OVER_DEFINED))
            return !around.is_independent() ||
                   breach("surplus", surplus->name + " reads over-defined, and no equation repeats others");
        const dimension *blamed = first_with(drawing(), is_blamed);
        const std::string details = blamed->name + " has the status " +
                                    std::to_string(drawing().status(*blamed)) +
                                    ", and a plain solution is near";
        if (!some_geometry_has_failed())
            return !around.is_regular() || breach("missed", details);
        // A repetition that no rule has seen through may also read as not consistent.
        return !around.is_independent() || breach("failed", details);
    }

    /// When none has, all was placed, and only the engine's last check has found a dimension missed.
    bool some_geometry_has_failed() {
        return std::ranges::any_of(drawing().geometries(), [this](const geometry &g) {
            return drawing().status(g) >= G_OVER_DEFINED && drawing().status(g) < G_NOT_CHANGED;
        });
    }

    bool stays_near(const sketch_equations &equations, const configuration &solution) {
        const configuration solved = configuration_of(drawing());
        for (std::size_t i = 0; i < solved.size(); ++i)
            if (const double move = displacement(equations.drawn()[i], solved[i], edge_of_figure);
                move > far_move)
                return !neighbourhood(equations, solution).is_one_branch() ||
                       !could_stay_near(equations, solved) ||
                       breach("jump",
                              drawing().geometries()[i].name + " has moved by " + std::to_string(move));
        return true;
    }

    /// The standard mode moves no loose geometry to make room for another. With what it has left in place
    /// there, is there a solution near the drawing?
    bool could_stay_near(sketch_equations equations, const configuration &solved) {
        const configuration drawn = equations.drawn();
        for (std::size_t i = 0; i < solved.size(); ++i)
            if (drawing().status(drawing().geometries()[i]) == G_UNDER_DEFINED)
                equations = equations.with_kept(drawn, solved, i);
        const std::optional<configuration> nearest = equations.solution_near(drawn);
        // A free circle keeps its radius, which may leave it a place to one side only. What hangs on it then
        // has to move about so far as well, and is constructed rather than brought there by the shortest way.
        constexpr double most_detour = 2.0;
        return nearest && most_detour * largest_move(drawn, *nearest) < far_move;
    }

    bool definedness_agrees(const sketch_equations &equations) {
        const configuration solved = solution_of(drawing());
        const row_space span = equations.span_of_jacobian(solved);
        std::optional<neighbourhood> around;
        for (std::size_t i = 0; i < solved.size(); ++i) {
            const geometry &g = drawing().geometries()[i];
            const bool reads_loose = drawing().status(g) == G_UNDER_DEFINED;
            if (g.fixed_at || is_pattern(g) || reads_loose == (equations.looseness(span, i) > 1e-6))
                continue;
            if (!around)
                around.emplace(equations, solved);
            if (!reads_loose && around->is_one_branch() && around->is_loose(i))
                return breach("loose", g.name + " can move, and reads well defined");
            if (reads_loose && around->is_regular() && around->is_determined(i) &&
                neighbourhood(equations, equations.with_other_steps(solved)).is_determined(i))
                return breach("determined", g.name + " cannot move, and reads under-defined");
        }
        return true;
    }

    /// The plan that was made for the old value must tell the truth of another, and so must a new one.
    bool follows_a_changed_value() {
        std::vector<dimension *> lengths;
        for (dimension &d : drawing().dimensions())
            if (d.type == GRX_DISTANCE || d.is_radius())
                lengths.push_back(&d);
        if (lengths.empty())
            return true;
        dimension &changed = *lengths.back();
        for (const double change : {0.125, -0.25}) {
            const std::string value = std::to_string(changed.value + change);
            drawing().set_value(changed, std::stod(value));
            const sketch_equations equations(drawing().geometries(), drawing().dimensions());
            found_.actions.insert(found_.actions.end(),
                                  {"value " + changed.name + ' ' + value, "re-evaluate"});
            drawing().engine().re_evaluate(0, nullptr, true, GRX_STANDARD_SOLVE);
            if (!tells_the_truth())
                return false;
            found_.actions.emplace_back("evaluate");
            drawing().engine().evaluate();
            if (!tells_the_truth())
                return false;
            if (reads_solved())
                continue;
            // The editor does the same, so that loose geometry makes room for the rest.
            found_.actions.emplace_back("evaluate relaxation");
            drawing().engine().evaluate(0, nullptr, GRX_RELAXATION_SOLVE);
            if (!tells_the_truth() || (!reads_solved() && !may_stay_unsolved(equations)))
                return false;
        }
        return true;
    }

    /// It may where the value contradicts others that it repeats, or their accidents.
    bool may_stay_unsolved(const sketch_equations &equations) {
        const std::optional<configuration> solution = solution_beside(equations);
        return !solution || largest_move(equations.drawn(), *solution) > near_solution ||
               !neighbourhood(equations, *solution).is_independent() ||
               breach("stuck", "the changed value is not followed, though a plain solution is near");
    }

    sketch_runner runner_;
    verdict found_;
};

} // namespace

verdict judge(const std::vector<std::string> &drawing_lines) { return trial(drawing_lines).run(); }

} // namespace sketch_solver::test
