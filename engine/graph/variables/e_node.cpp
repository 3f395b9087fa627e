/*
 * Keeps an equation of the graph and tells how far it is from holding. A linear one adds up its
 * constant, its variable terms and its parameter terms here, while another asks its handle and
 * finds a variable's value by a root search. The residual first brings the help points behind the
 * parameters up to date, because the summands read them. For an evaluation, link_parameters adds
 * carrier terms that tie in geometry without adding to the sum, and restore_ends takes them off
 * again. An inequality measures instead how far its variable lies outside the bounds.
 */
#include "engine/graph/variables/e_node.h"

#include "engine/base/callback_dispatch.h"
#include "engine/base/evaluation_mode.h"
#include "engine/base/warning_stream.h"
#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/p_node.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/graph/variables/v_node.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace sketch_solver {
namespace {

/// An equation is none of the types of dimension.
constexpr auto no_dimension_type = static_cast<dimension_type_code>(-1);

/// Newton's method on the variable of one term, with each step cut down until it gains. Leaves the variable
/// where the search has ended.
std::optional<double> find_root(const term_link &term) {
    constexpr int most_steps = 100;
    constexpr int most_halvings = 40;
    constexpr double steps_off_an_extremum = 100.0;
    const e_node &equation = term.equation();
    v_node &variable = *term.variable();

    // An equation that cannot be evaluated at the start skips the loop and gives no root.
    std::optional<double> residual = equation.residual();
    for (int steps = 0; residual && *residual != 0.0 && steps < most_steps; ++steps) {
        const double start = variable.value();
        const double slope = term.derivative().value_or(0.0);
        // At a zero slope Newton's method has no step to offer, so the variable is pushed 100 of
        // the term's own steps away, where the slope may be of use again.
        double step = slope != 0.0 ? -*residual / slope : steps_off_an_extremum * term.step();
        // A small slope would otherwise throw a direction round by many turns; a quarter turn is
        // the most for one step.
        if (variable.has_direction())
            step = std::clamp(step, -std::numbers::pi / 2.0, std::numbers::pi / 2.0);

        // Tries the step from the same start each time, so halving 8 tries start + 8, then + 4,
        // then + 2. Success stores the new residual as the mark to beat; failure leaves the
        // variable at the tried value.
        const auto gains = [&] {
            variable.set_value(start + step);
            const std::optional<double> reached = equation.residual();
            return reached && std::abs(*reached) < std::abs(*residual) && (residual = reached);
        };
        // Once the equation holds, only a whole step can still improve on it.
        int tries = !std::isfinite(step) ? 0 : std::abs(*residual) < equation.tolerance() ? 1 : most_halvings;
        // A gain ends the loop with `tries` still above 0, even on the last try, so 0 means that
        // none gained. With 40 tries the smallest step is the first one divided by 2 to the 39th.
        for (; tries > 0 && !gains(); --tries)
            step /= 2.0;
        if (tries == 0) {
            // The last failed try has moved the variable, while the residual still belongs to the
            // start.
            variable.set_value(start);
            break;
        }
    }
    return residual && std::abs(*residual) < equation.tolerance() ? std::optional(variable.value())
                                                                  : std::nullopt;
}

} // namespace

e_node::e_node(node_list &owner, equation_handle described)
    : connector(&owner, no_dimension_type), handle(described) {
    // This access has neither application nor record. The equation uses its `offset`, which the
    // constant and the residual take in.
    access = std::make_unique<dimension_value_access>(nullptr, nullptr, no_dimension_type);
}

void e_node::remove() {
    // The member is emptied first, so the loop runs over a list of its own whatever a term's
    // removal does to terms_.
    for (term_link *term : std::exchange(terms_, {}))
        term->remove();
    // remove_parameter erases every term of that parameter, the last one included, so the list
    // shrinks on each pass even if a parameter occurs twice.
    while (!parameter_terms_.empty())
        remove_parameter(*parameter_terms_.back().parameter);
    frustum::erased_node(GRX_E_NODE, this, handle.application);
    connector::remove();
}

bool e_node::is_internal() const { return owner() != &owner_node()->application_e_list; }

void e_node::report_status(d_status_code old_status, d_status_code new_status) const {
    handle.report_status(old_status, new_status);
}

// ---- Terms ----

term_link *e_node::term_of(const g_node &unknown) const {
    // Walks the shorter list: for an unknown with 2 links in an equation of 50 terms, it looks at
    // 2 ends. An end whose connection is this equation is one of its terms, which makes the cast
    // valid.
    if (unknown.term_links.total() < std::ssize(terms_)) {
        for (link_end *end : unknown.term_links.all())
            if (end->connection() == this)
                return static_cast<term_link *>(end);
        return nullptr;
    }
    const auto found = std::ranges::find(terms_, &unknown, &term_link::owner_node);
    return found == terms_.end() ? nullptr : *found;
}

bool e_node::accepts_variable(g_node &unknown) const {
    const v_node *variable = unknown.as_v_node();
    // Geometry can be an unknown only of an equation that is not linear, and then only if it is of
    // a simple kind and no offset.
    if (!variable)
        return !is_linear() && unknown.is_simple_kind() && !unknown.is_offset();
    if (!is_linear() || !variable->dimension())
        return true;
    // Variables tied to dimensions must be all directions or all lengths within one linear
    // equation. Comparing with the first one found is enough as long as the others have passed
    // this test.
    const auto tied =
        std::ranges::find_if(terms_, [](const term_link *term) { return term->variable()->dimension(); });
    return tied == terms_.end() || (*tied)->variable()->has_direction() == variable->has_direction();
}

void e_node::add_term(g_node &unknown, equation_term described) {
    terms_.push_back(new term_link(*this, unknown, described));
}

void e_node::remove_term(term_link &term) {
    std::erase(terms_, &term);
    term.remove();
}

// The link is kept on both sides, here and in the parameter's `users`; remove_parameter has to
// undo both.
void e_node::add_parameter(p_node &parameter, equation_term described) {
    parameter_terms_.push_back({&parameter, described});
    parameter.users.push_back(this);
}

bool e_node::remove_parameter(p_node &parameter) {
    std::erase(parameter.users, this);
    return std::erase_if(parameter_terms_,
                         [&](const parameter_term &term) { return term.parameter == &parameter; }) > 0;
}

void e_node::reserve_parameters() {
    for (const parameter_term &term : parameter_terms_)
        for (d_node *dimension : {&term.parameter->dimension, &term.parameter->acting_dimension()})
            dimension->flags |= D_PARAMETER_NODES | D_PARAMETER_LINKS | D_HELP_UNKNOWN;
}

void e_node::link_parameters() {
    for (const parameter_term &term : parameter_terms_) {
        for (g_node *geometry : {&term.parameter->curve, &term.parameter->acting_geometry()}) {
            // Geometry shared by several terms, or already a term, gets no second link.
            if (!term_of(*geometry))
                add_carrier(*geometry);
        }
    }
}

// Carriers must come after the real terms, because restore_ends removes them from the back and
// stops at the first real one.
void e_node::add_carrier(g_node &unknown) {
    add_term(unknown, {});
    terms_.back()->is_carrier = true;
}

void e_node::restore_ends() {
    while (!terms_.empty() && terms_.back()->is_carrier)
        remove_term(*terms_.back());
}

// Moves help points although it is const. It stops at the first parameter that cannot be measured,
// so those after it keep their former places.
bool e_node::update_parameters() const {
    return std::ranges::all_of(parameter_terms_, [](const parameter_term &term) {
        const p_node &parameter = *term.parameter;
        // Such a dimension counts as up to date without being measured.
        if (parameter.acting_dimension().cluster_record())
            return true;
        const std::optional<double> measured = parameter.measured_parameter();
        // Between solves the help point is where the application has it, and keeps the way back for an undo.
        if (measured && current_evaluation_mode() != MODE_DRAWN)
            parameter.dimension.access->move_help_parameter(*parameter.curve.shape, *measured);
        return measured.has_value();
    });
}

// ---- What it says ----

bool e_node::has_angular_term() const {
    // Carriers may have no variable, hence the null test. An equation that is neither linear nor
    // an inequality answers false even with a direction among its unknowns, and tolerance() then
    // uses the linear resolution.
    return (is_linear() || is_inequality()) && std::ranges::any_of(terms_, [](const term_link *term) {
               return term->variable() && term->variable()->has_direction();
           });
}

double e_node::constant() const { return handle.constant_value() + access->offset; }

// Needs a variable in each term that is no carrier, so it serves linear equations only. `left_out`
// applies to the variable terms; parameter terms are always counted.
template <class Action>
void e_node::for_each_summand(Action action, const term_link *left_out) const {
    for (const term_link *term : terms_)
        if (term != left_out && !term->is_carrier)
            action(term->coefficient() * term->variable()->value());
    for (const parameter_term &term : parameter_terms_)
        action(term.coefficient(*this) * term.parameter->parameter());
}

std::optional<double> e_node::residual() const {
    // Has to come before the sum, which reads the parameters from the help points moved here.
    if (!update_parameters())
        return std::nullopt;
    if (!is_linear()) {
        const std::optional<double> answered = handle.residual();
        return answered ? std::optional(*answered + access->offset) : std::nullopt;
    }
    double sum = constant();
    for_each_summand([&sum](double summand) { sum += summand; });
    // A whole turn of a closed curve changes nothing, so the sum is brought within half a turn of
    // zero: with a turn of 1, a sum of 0.9 becomes -0.1.
    if (const double turn = turn_of_parameters(); turn > 0.0)
        sum = std::remainder(sum, turn);
    return std::isfinite(sum) ? std::optional(sum) : std::nullopt;
}

// Finds the amount by which the sum may jump when a parameter goes once round its curve, or 0 if
// it must be taken as it is. Turns of 1 and 2 give 1, since both are multiples of it; turns of 2
// and 3 give 0.
double e_node::turn_of_parameters() const {
    std::vector<double> turns;
    for (const parameter_term &term : parameter_terms_)
        if (const solve_geometry &curve = *term.parameter->curve.shape; !curve.is_bounded())
            turns.push_back(std::abs(term.coefficient(*this) * curve.period()));
    const auto is_length = [](const term_link *term) {
        const v_node *variable = term->variable();
        return variable && variable->dimension() && !variable->has_direction();
    };
    // With a length among the terms the sum is a real distance, and dropping whole turns from it
    // would hide an error.
    if (turns.empty() || std::ranges::any_of(terms_, is_length))
        return 0.0;
    const double shortest = std::ranges::min(turns);
    const auto is_multiple = [shortest](double turn) {
        return std::abs(std::remainder(turn, shortest)) < angular_resolution();
    };
    return std::ranges::all_of(turns, is_multiple) ? shortest : 0.0;
}

double e_node::largest_term_magnitude() const {
    double largest = std::abs(constant());
    for_each_summand([&largest](double summand) { largest = std::max(largest, std::abs(summand)); });
    return largest;
}

double e_node::tolerance() const {
    if (!has_angular_term())
        return linear_resolution();
    // Rounding errors grow with the summands, so large terms widen the tolerance; a fixed one
    // might never be met.
    return std::max(angular_resolution(), is_linear() ? 10.0 * epsilon * largest_term_magnitude() : 0.0);
}

double e_node::magnitude_scale() const {
    constexpr double of_unknown_terms = 10.0;
    if (!is_linear())
        return of_unknown_terms;
    // Each part counts for at least 1, so the result is never below 1. With a constant of 0 and
    // summands of 3 and 5 it is the root of 9, which is 3.
    double sum = std::max(1.0, std::abs(constant()));
    for_each_summand([&sum](double summand) { sum += std::max(1.0, std::abs(summand)); });
    return std::sqrt(sum);
}

std::optional<double> e_node::implied_value(const term_link &term) const {
    if (!is_linear()) {
        const double start = term.variable()->value();
        const std::optional<double> root = find_root(term);
        // The search leaves the variable where it ended, so it is put back on success and on
        // failure alike.
        term.variable()->set_value(start);
        return root;
    }
    if (!update_parameters())
        return std::nullopt;
    // Solves coefficient * x + others = 0. With a constant of -10, another summand of 4 and a
    // coefficient of 2, others is -6 and x is 3. A coefficient close to 0 determines nothing and
    // gives no value.
    double others = constant();
    for_each_summand([&others](double summand) { others += summand; }, &term);
    const double coefficient = term.coefficient();
    const bool determines = std::isfinite(coefficient) && std::abs(coefficient) >= angular_resolution();
    return determines && std::isfinite(others / coefficient) ? std::optional(-others / coefficient)
                                                             : std::nullopt;
}

// A constant within the resolution of 0, as in x - y = 0, sets no size. With a direction among the
// terms the constant does not matter.
bool e_node::has_no_fixed_value() const {
    return is_linear() && (has_angular_term() || std::abs(constant()) <= linear_resolution());
}

bool e_node::check_satisfied(check_stage /*stage*/, check_level level) const {
    // A residual that cannot be found counts as not satisfied.
    if (const std::optional<double> missed = residual(); missed && std::abs(*missed) < tolerance())
        return true;
    if (level == CHECK_AND_WARN && !is_inequality())
        warning_stream() << "*** WARNING - Internal e_node not satisfied ***\n";
    return false;
}

// ---- One evaluation ----

void e_node::begin_evaluation() {
    incremental = false;
    // Undoes what retire and detach_outside disabled in an earlier evaluation.
    for (term_link *term : terms_)
        term->enable_link();
    connector::begin_evaluation();
}

// Ends as RESOLVED whatever final state is asked for.
bool e_node::retire(node_status /*final_state*/) {
    for (term_link *term : terms_)
        term->disable_link();
    set_state(RESOLVED);
    return true;
}

void e_node::refile_ends(node_list &waiting) {
    for (const term_link *term : terms_)
        if (term->node_or_set()->status != RESOLVED)
            refile_node(term->node_or_set(), waiting);
}

// Links to members of the cluster stay enabled, so that the equation goes on acting inside it.
void e_node::detach_outside(const numeric_cluster &cluster) {
    for (term_link *term : terms_)
        if (!cluster.has_member(term->node_or_set()))
            term->disable_link();
}

void e_node::refile_outside(const numeric_cluster &, node_list &waiting) { refile_ends(waiting); }

void e_node::visit_ends(node_functor &functor) {
    for (const term_link *term : terms_)
        term->owner_node()->visit(functor);
}

// ---- Inequalities ----

bool inequality_node::accepts_variable(g_node &unknown) const {
    return unknown.is_variable() && accepts_parameter();
}

/// A bound acts on a variable. A parameter gets one that an equation keeps equal to it.
void inequality_node::link_parameters() {
    if (parameter_terms().empty())
        return;
    p_node &parameter = *parameter_terms().front().parameter;
    graph_contents &graph = *parameter.curve.top_owner();
    // Starts at the parameter's present value p, so the equality below holds from the outset: -p +
    // p = 0.
    auto *bounded = new v_node(parameter.parameter(), graph.unknown_list);
    auto *equality = new e_node(graph.internal_e_list, equation_handle::of_value(0.0));
    equality->add_term(*bounded, {.stored_coefficient = -1.0});
    equality->add_parameter(parameter, {.stored_coefficient = 1.0});
    // This enables the link of the new equation, which was made just now.
    equality->begin_evaluation();
    // As a carrier the variable is taken off again by restore_ends.
    add_carrier(*bounded);
}

std::optional<double> inequality_node::residual() const {
    const double value = variable() ? variable()->value() : 0.0;
    // A missing bound is replaced by the value itself and so contributes 0. With bounds 2 and 5, a
    // value of 7 gives 2 above and -5 below, hence 2; a value of 3 is negative on both sides and
    // gives 0.
    const double above = value - handle.maximum().value_or(value);
    const double below = handle.minimum().value_or(value) - value;
    // Tested before std::max, whose comparisons can pass over a NaN without a trace.
    if (std::isnan(above) || std::isnan(below))
        return std::nullopt;
    const double outside = std::max({above, below, 0.0});
    return std::isfinite(outside) ? std::optional(outside) : std::nullopt;
}

std::optional<double> inequality_node::nearest_bound() const {
    const std::optional<double> minimum = handle.minimum(), maximum = handle.maximum();
    // With a single bound the variable is not looked at; with none the result is empty.
    if (!minimum || !maximum)
        return minimum ? minimum : maximum;
    // Compares the signed excess over both bounds. Between 2 and 5, a value of 4 gives -1 against
    // -2 and picks 5, while 3 picks 2. A tie at 3.5 goes to the minimum.
    return variable()->value() - *maximum > *minimum - variable()->value() ? maximum : minimum;
}

} // namespace sketch_solver
