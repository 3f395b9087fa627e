#pragma once

#include "engine/base/journal_call.h"
#include "engine/base/resolution_context.h"
#include "engine/base/status_version.h"

#include <limits>
#include <type_traits>

/// The engine's calls to the application: `frustum::circle_radius (g)` calls that entry of the table of the
/// instance at work, with the arguments and the result that `frustum_functions` declares.
namespace sketch_solver::frustum {

/// Tells the application that the entry with this label is needed and empty.
void unregistered_frustum_function(const char *label);

/// What stands in for the answer of an entry that is empty or throws: no valid code, no number and no yes.
/// Whatever is built on it is refused or ends unsolved.
template <class Result>
constexpr Result missing_answer() {
    if constexpr (std::is_enum_v<Result>)
        return static_cast<Result>(-1);
    else if constexpr (std::is_floating_point_v<Result>)
        return std::numeric_limits<Result>::quiet_NaN();
    else
        return Result();
}

template <class Output>
void mark_missing(Output) {}
inline void mark_missing(vector2 *output) {
    if (output)
        *output = {missing_answer<double>(), missing_answer<double>()};
}

/// A callback that answers no, or fails, has not filled its outputs.
struct on_success {
    bool operator()(no_answer) const { return true; }
    bool operator()(int answer) const { return answer != 0; }
    bool operator()(equation_result answer) const { return answer == GRX_EQUATION_OK; }
};

/// How the journal shows an argument of a callback, by its type.
template <class Argument>
auto journal_item(Argument argument) {
    if constexpr (std::is_same_v<Argument, vector2 *> || std::is_same_v<Argument, double *>)
        return output(argument, on_success());
    else if constexpr (std::is_same_v<Argument, const double *>)
        return matrix_item{argument};
    else
        return argument;
}

template <class Result, class... Arguments>
struct dispatcher {
    /// An `int` is a count when the callback is given only objects, and else a yes or no.
    static constexpr bool answers_yes_or_no =
        std::is_same_v<Result, int> &&
        (sizeof...(Arguments) == 0 || !(std::is_same_v<Arguments, void *> && ...));

    Result (*frustum_functions::*entry)(Arguments...);
    const char *label;

    /// Whether the entry can be called. An empty one is reported, and the application may register it in
    /// answer.
    bool is_available() const {
        const resolution_context &context = current_context();
        if (!(context.callbacks.*entry))
            unregistered_frustum_function(label);
        return context.callbacks.*entry && !context.thrown;
    }

    Result operator()(Arguments... arguments) const { return call(arguments..., journal_item(arguments)...); }

    /// For the few entries whose `items` in the journal do not follow from the types of their arguments.
    template <class... Items>
    Result call(Arguments... arguments, Items... items) const {
        resolution_context &context = current_context();
        const auto function = is_available() ? context.callbacks.*entry : nullptr;
        const auto without_answer = [&] {
            (mark_missing(arguments), ...);
            return missing_answer<Result>();
        };
        if (context.thrown)
            return without_answer();

        try {
            return journalled(context, nullptr, label, items...)
                .template run<std::conditional_t<answers_yes_or_no, int_as_bool, void>>(
                    [&] { return function ? function(arguments...) : without_answer(); });
        } catch (...) {
            context.thrown = std::current_exception();
            return without_answer();
        }
    }
};

template <class Result, class... Arguments>
dispatcher(Result (*frustum_functions::*)(Arguments...), const char *) -> dispatcher<Result, Arguments...>;

/// Reports a change of status in the terms of the status version that the application has asked for.
template <class Status>
struct status_dispatcher {
    dispatcher<void, Status, Status, void *> report;

    void operator()(Status old_status, Status new_status, void *application) const {
        report(in_status_version(old_status), in_status_version(new_status), application);
    }
};

/// Reports geometries that are alike.
struct class_dispatcher {
    dispatcher<void, dimension_type_code, int, g_node **, void **> report;

    void operator()(dimension_type_code type, int count, g_node **nodes, void **geometries) const {
        report.call(type, count, nodes, geometries, type, count, array_of(nodes, count),
                    array_of(geometries, count));
    }
};

#define SKETCH_SOLVER_ENTRY(name)                                                                            \
    { &frustum_functions::name, "GRX_" #name }
#define SKETCH_SOLVER_DISPATCHER(name) inline constexpr dispatcher name SKETCH_SOLVER_ENTRY(name)
#define SKETCH_SOLVER_STATUS_DISPATCHER(name, status)                                                        \
    inline constexpr status_dispatcher<status> name { SKETCH_SOLVER_ENTRY(name) }

SKETCH_SOLVER_DISPATCHER(g_identify);
SKETCH_SOLVER_DISPATCHER(point_point);
SKETCH_SOLVER_DISPATCHER(line_point);
SKETCH_SOLVER_DISPATCHER(line_direction);
SKETCH_SOLVER_DISPATCHER(circle_center);
SKETCH_SOLVER_DISPATCHER(circle_radius);
SKETCH_SOLVER_DISPATCHER(ellipse_center);
SKETCH_SOLVER_DISPATCHER(ellipse_direction);
SKETCH_SOLVER_DISPATCHER(ellipse_major_radius);
SKETCH_SOLVER_DISPATCHER(ellipse_minor_radius);
SKETCH_SOLVER_DISPATCHER(dimension_type);
SKETCH_SOLVER_DISPATCHER(dimension_value);
SKETCH_SOLVER_DISPATCHER(dimension_point);
SKETCH_SOLVER_DISPATCHER(dimension_point_update);
SKETCH_SOLVER_DISPATCHER(pattern_multiplier);
SKETCH_SOLVER_DISPATCHER(resolve_zero_diamond);
SKETCH_SOLVER_DISPATCHER(transform);
SKETCH_SOLVER_DISPATCHER(scale_transform);
SKETCH_SOLVER_DISPATCHER(set_radius);
SKETCH_SOLVER_DISPATCHER(set_major_radius);
SKETCH_SOLVER_DISPATCHER(set_minor_radius);
SKETCH_SOLVER_STATUS_DISPATCHER(g_status, g_status_code);
SKETCH_SOLVER_DISPATCHER(new_underdefined_status);
SKETCH_SOLVER_STATUS_DISPATCHER(d_status, d_status_code);
SKETCH_SOLVER_DISPATCHER(parametric_limits);
SKETCH_SOLVER_DISPATCHER(parametric_period);
SKETCH_SOLVER_DISPATCHER(parametric_direction);
SKETCH_SOLVER_DISPATCHER(parametric_evaluator);
SKETCH_SOLVER_DISPATCHER(parametric_n_discons);
SKETCH_SOLVER_DISPATCHER(parametric_discon_data);
SKETCH_SOLVER_DISPATCHER(parametric_regenerate);
SKETCH_SOLVER_DISPATCHER(dimension_parameter);
SKETCH_SOLVER_DISPATCHER(dimension_parameter_update);
SKETCH_SOLVER_STATUS_DISPATCHER(p_status, g_status_code);
SKETCH_SOLVER_DISPATCHER(spline_changed);
SKETCH_SOLVER_DISPATCHER(spline_status);
SKETCH_SOLVER_DISPATCHER(offset_orientation);
SKETCH_SOLVER_DISPATCHER(offset_distance);
SKETCH_SOLVER_DISPATCHER(update_offset_data);
SKETCH_SOLVER_DISPATCHER(variable_start_value);
SKETCH_SOLVER_DISPATCHER(variable_dist_start_sign);
SKETCH_SOLVER_DISPATCHER(variable_new_value);
SKETCH_SOLVER_DISPATCHER(equation_type);
SKETCH_SOLVER_DISPATCHER(equation_constant_value);
SKETCH_SOLVER_DISPATCHER(equation_coefficient_value);
SKETCH_SOLVER_DISPATCHER(equation_residual);
SKETCH_SOLVER_DISPATCHER(equation_derivative_value);
SKETCH_SOLVER_DISPATCHER(equation_p_node_derivative_value);
SKETCH_SOLVER_DISPATCHER(inequality_minimum);
SKETCH_SOLVER_DISPATCHER(inequality_maximum);
SKETCH_SOLVER_STATUS_DISPATCHER(v_status, g_status_code);
SKETCH_SOLVER_STATUS_DISPATCHER(e_status, d_status_code);
SKETCH_SOLVER_DISPATCHER(autodim_weight);
SKETCH_SOLVER_DISPATCHER(autodim_dir_weight);
SKETCH_SOLVER_DISPATCHER(automatic_dimension);
SKETCH_SOLVER_DISPATCHER(automatic_dir_dimension);
inline constexpr class_dispatcher automatic_class{SKETCH_SOLVER_ENTRY(automatic_class)};
SKETCH_SOLVER_DISPATCHER(automatic_constraint);
SKETCH_SOLVER_DISPATCHER(automatic_constraint3);
inline constexpr class_dispatcher deduced_class{SKETCH_SOLVER_ENTRY(deduced_class)};
SKETCH_SOLVER_DISPATCHER(deduced_constraint);
SKETCH_SOLVER_DISPATCHER(deduced_constraint4);
SKETCH_SOLVER_DISPATCHER(abort);
SKETCH_SOLVER_DISPATCHER(debug_message);

#undef SKETCH_SOLVER_STATUS_DISPATCHER
#undef SKETCH_SOLVER_DISPATCHER
#undef SKETCH_SOLVER_ENTRY

/// `changed_fields` is a mask of `bs_data_mask`.
void spline_update(void *g, int changed_fields);

// These two translate between the engine's nodes and the application's handles.

/// `line` receives the `g_node`, or null when the application names no live geometry of this instance.
distance_direction directed_distance(void *d, vector2 *direction, void **line);
/// Withdraws the handle of the node once the application has been told. Silent for a node that has none.
void erased_node(node_type type, const void *erased, void *application);

} // namespace sketch_solver::frustum
