/*
 * Adds variables and equations to the engine, answers its callbacks about them and checks its
 * results. An equation is a constant plus products of variables, and perhaps an extra term. The
 * add functions give the engine the address of the stored object, which comes back to the
 * callbacks as a void pointer. The callbacks store the values and statuses they are told, and
 * breach_of_equations and untold_equation_status later compare those with what the engine reports.
 */
#include "tests/support/sketch_equations.h"

#include "tests/support/measures.h"
#include "tests/support/sketch.h"
#include "tests/support/sketch_dependences.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace sketch_solver::test {
namespace {

/// The product without its factor at `left_out`.
double value_of(const summand &term, const dimension_system &engine, std::ptrdiff_t left_out = -1) {
    // With factor 3 and values 2 and 5 this gives 30, and 15 when the first is left out. An erased
    // variable makes the product zero even if it is the one left out.
    double value = term.factor;
    for (std::ptrdiff_t i = 0; i < std::ssize(term.variables); ++i)
        if (const sketch_variable &variable = *term.variables[i]; variable.erased)
            return 0.0;
        else if (i != left_out)
            value *= engine.value(variable.handle);
    return value;
}

} // namespace

equation_type sketch_equation::type() const {
    // Exactly one variable: a product such as x * x lists x twice and is not linear, and a term
    // without variables is not either. An extra term rules out linearity as well, since its form
    // is not known here.
    const auto is_linear = [](const summand &term) { return term.variables.size() == 1; };
    if (is_inequality)
        return GRX_INEQUALITY;
    return !extra_term && std::ranges::all_of(terms, is_linear) ? GRX_LINEAR_EQUATION
                                                                : GRX_NON_LINEAR_EQUATION;
}

double sketch_equation::residual(const dimension_system &engine) const {
    // An extra term that has no value makes the residual NaN, which passes no comparison with a
    // tolerance.
    double sum = constant + (extra_term ? extra_term().value_or(NAN) : 0.0);
    for (const summand &term : terms)
        sum += value_of(term, engine);
    // An inequality gives how far the sum is outside its bounds: with 2 and 5, a sum of 7 gives 2,
    // a sum of 1 gives 1 and a sum of 3 gives 0. An equation keeps its sign.
    return is_inequality ? std::max({sum - maximum, minimum - sum, 0.0}) : sum;
}

// Follows the product rule by leaving out one occurrence at a time: 2 * x * x at x = 3 gives 6 + 6
// = 12. The extra term has no share in it.
double sketch_equation::derivative(const dimension_system &engine, const sketch_variable &by) const {
    double sum = 0.0;
    for (const summand &term : terms)
        for (std::ptrdiff_t i = 0; i < std::ssize(term.variables); ++i)
            if (term.variables[i] == &by)
                sum += value_of(term, engine, i);
    return sum;
}

d_node *add_equal_parameter(dimension &described, dimension_system &engine) {
    const auto parameter_of = [&](dimension *meeting) {
        return engine.parameter_node(meeting, described.ends[0]->handle, meeting->handle);
    };
    // The first node is made in a statement of its own, as the order in which arguments are
    // evaluated is not fixed.
    p_node *first = parameter_of(described.meeting[0]);
    return engine.add_dp(&described, first, parameter_of(described.meeting[1]));
}

double equal_parameter_miss(const dimension &equality) {
    const geometry *curve = equality.ends[0];
    double missed = 0.0;
    std::vector<vector2> places;
    for (const dimension *meeting : equality.meeting) {
        const auto help = std::ranges::find(meeting->help, curve, &help_point::on);
        // Without help on the shared curve there is nothing to compare, and NaN keeps that from
        // passing as a match.
        if (help == meeting->help.end())
            return NAN;
        // A place that rounding leaves open cannot be compared, so the equality counts as met.
        if (!tells_its_place(*help))
            return 0.0;
        places.push_back(place_of(*help));
        if (has_foot_on_its_ends(*meeting))
            missed = std::max(missed, miss_at(*help, *meeting->ends[meeting->ends[0] == curve ? 1 : 0]));
    }
    // Places are compared, not parameters, so on a closed curve both ends of the range count as
    // equal.
    return std::max(missed, (places[0] - places[1]).length());
}

// The table takes plain functions, which carry no sketch, so the running one is found through the
// application pointer. That must name this sketch whenever the engine calls back. Being nested
// gives the callbacks access to the sketch's private members.
struct sketch::equation_frustum {
    static sketch &caller() { return *static_cast<sketch *>(current_application_pointer()); }

    template <class Object>
    static Object &live(void *application) {
        // An erased object is noted as a breach but still returned, so the call goes on; erased
        // objects therefore have to stay in storage.
        auto &object = *static_cast<Object *>(application);
        if (object.erased)
            caller().note_breach("a callback names " + object.name + ", which is erased");
        return object;
    }
    static sketch_variable &variable(void *v) { return live<sketch_variable>(v); }
    static sketch_equation &stated(void *e) { return live<sketch_equation>(e); }

    static void record(const char *entry, const sketch_object &object, std::vector<double> numbers) {
        if (caller().records_calls)
            caller().calls.push_back({entry, &object, std::move(numbers)});
    }

    static void new_value(double value, void *v) {
        if (!std::isfinite(value))
            caller().note_breach(variable(v).name + " is handed a number that is not finite");
        // The number is stored even when it is not finite, after the breach has been noted.
        variable(v).value = value;
        record("variable_new_value", variable(v), {value});
    }

    static equation_result residual(void *e, double *out) {
        // The extra term is tried first, so a missing value is reported as a failure and not
        // handed over as NaN; `out` is then left untouched.
        if (stated(e).extra_term && !stated(e).extra_term())
            return GRX_EQUATION_FAIL;
        *out = stated(e).residual(*caller().engine_);
        return GRX_EQUATION_OK;
    }

    static equation_result derivative(void *e, void *v, void *, double *out) {
        // derivative() sums only the products, so its result would be incomplete for an equation
        // with an extra term.
        if (!stated(e).gives_derivatives || stated(e).extra_term)
            return GRX_EQUATION_FAIL;
        *out = stated(e).derivative(*caller().engine_, variable(v));
        return GRX_EQUATION_OK;
    }
};

void sketch::serve_equations(frustum_functions &table) {
    using host = equation_frustum;
    table.variable_start_value = [](void *v) { return host::variable(v).value; };
    table.variable_dist_start_sign = [](void *v) { return host::variable(v).start_sign; };
    table.variable_new_value = host::new_value;
    table.equation_type = [](void *e) { return host::stated(e).type(); };
    table.equation_constant_value = [](void *e) { return host::stated(e).constant; };
    // In a linear equation the derivative does not depend on the values, so it is the coefficient:
    // 3x + 2x gives 5.
    table.equation_coefficient_value = [](void *e, void *v, void *) {
        return host::stated(e).derivative(*host::caller().engine_, host::variable(v));
    };
    table.equation_residual = host::residual;
    table.equation_derivative_value = host::derivative;
    // Returns zero when the bound is infinite, which means there is none; the output is written
    // either way.
    table.inequality_minimum = [](double *out, void *e) -> int {
        return (*out = host::stated(e).minimum) != -std::numeric_limits<double>::infinity();
    };
    table.inequality_maximum = [](double *out, void *e) -> int {
        return (*out = host::stated(e).maximum) != std::numeric_limits<double>::infinity();
    };
    table.v_status = [](g_status_code from, g_status_code to, void *v) {
        host::variable(v).told_status = to;
        host::record("v_status", host::variable(v), {double(from), double(to)});
    };
    table.e_status = [](d_status_code from, d_status_code to, void *e) {
        host::stated(e).told_status = to;
        host::record("e_status", host::stated(e), {double(from), double(to)});
    };
}

sketch_variable &sketch::add(sketch_variable described) {
    // Stored first, because the engine is given the address of the stored object. Later additions
    // must not move it.
    sketch_variable &added = variables_.emplace_back(std::move(described));
    // A dimension that already has a variable gets no second one. The new variable then stays
    // without a handle and is returned marked as erased, as it is when the engine refuses it, so
    // callers have to look at that flag.
    if (!added.tied)
        added.handle = engine_->add_v(&added);
    else if (!variable_of(*added.tied))
        added.handle = added.tied->radius_handle ? engine_->add_vr(&added, added.tied->radius_handle)
                                                 : engine_->add_vd(&added, added.tied->handle);
    added.erased = !added.handle;
    return added;
}

sketch_equation &sketch::add(sketch_equation described) {
    sketch_equation &added = equations_.emplace_back(std::move(described));
    added.handle = engine_->add_e(&added);
    added.erased = !added.handle;
    // A variable may stand in several terms but is handed to the engine once: x * y + x makes two
    // calls, not three.
    std::set<const sketch_variable *> named;
    for (const summand &term : added.terms)
        for (sketch_variable *variable : term.variables)
            if (named.insert(variable).second && !engine_->add_v_to_e(&added, added.handle, variable->handle))
                erase(added);
    return added;
}

sketch_variable &sketch::variable(double start) {
    sketch_variable described;
    described.value = start;
    return add(std::move(described));
}

sketch_variable &sketch::variable(dimension &tied) {
    sketch_variable described;
    described.tied = &tied;
    return add(std::move(described));
}

sketch_equation &sketch::equation(double constant, std::vector<summand> terms) {
    sketch_equation described;
    described.constant = constant;
    described.terms = std::move(terms);
    return add(std::move(described));
}

const sketch_variable *sketch::variable_of(const dimension &d) const {
    void *found = nullptr;
    // Null is returned without asking the engine while the sketch has no variables. A dimension
    // with a radius handle is looked up by that handle.
    if (!variables_.empty())
        d.radius_handle ? engine_->get_v_of_r(d.radius_handle, nullptr, &found)
                        : engine_->get_v_of_d(d.handle, nullptr, &found);
    return static_cast<const sketch_variable *>(found);
}

double sketch::violation_of(const dimension &d) const {
    const sketch_variable *tied = variable_of(d);
    if (!tied)
        return violation(d);
    // A tied dimension is measured against the present value of its variable, on a copy so that
    // the sketch stays unchanged. An angle keeps its sign; for other types -3 counts as 3.
    dimension with_value = d;
    with_value.value = d.type == GRX_ANGLE ? value(*tied) : std::abs(value(*tied));
    return violation(with_value);
}

std::string sketch::breach_of_equations() const {
    // Huge terms round differently when they are added in another order.
    const auto rounding = [this](const sketch_equation &e) {
        // Two terms of 1e9 and -1e9 cancel in the sum but add up to 2e9 here, which allows 2e-6
        // beyond the tolerance.
        double magnitude = 0.0;
        for (const summand &term : e.terms)
            magnitude += std::abs(value_of(term, *engine_));
        return 1e-15 * magnitude;
    };
    // The comparison is negated so that a NaN residual of a solved equation is reported too.
    for (const sketch_equation &e : equations_)
        if (!e.erased && status(e) == D_SOLVED &&
            !(std::abs(e.residual(*engine_)) <= tolerance_ + rounding(e)))
            return e.name + " is reported solved and is missed by " + std::to_string(e.residual(*engine_));
    // The stored value is the start value or the last one told through variable_new_value, so a
    // difference means that the engine changed it without a call.
    for (const sketch_variable &v : variables_)
        if (!v.erased && !v.tied && std::abs(value(v) - v.value) > tolerance_)
            return "the new value of " + v.name + " was never told";
    return {};
}

// Relies on v_status and e_status having stored each status they were told. The first difference
// is returned, and an empty string when there is none.
std::string sketch::untold_equation_status() const {
    for (const sketch_variable &v : variables_)
        if (!v.erased && status(v) != v.told_status)
            return "the status of " + v.name + " was never told";
    for (const sketch_equation &e : equations_)
        if (!e.erased && status(e) != e.told_status)
            return "the status of " + e.name + " was never told";
    return {};
}

} // namespace sketch_solver::test
