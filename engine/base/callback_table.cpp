/*
 * Fills the empty optional entries of a callback table with functions that give a fixed answer,
 * and can take them out again. The defaults note their use in the journal, if the instance at work
 * has one. Both directions go through set_default, so the list of entries below decides what
 * counts as optional.
 */
#include "engine/base/callback_table.h"

#include "engine/base/journal_writer.h"
#include "engine/base/resolution_context.h"

namespace sketch_solver {

namespace {

void default_frustum_function() {
    if (const std::shared_ptr<journal_writer> &journal = current_context().journal)
        journal_comment(*journal, "No function registered - using default.");
}

/// A default does nothing but give its fixed answer, if its entry has one.
template <auto... Answer, class Result, class... Arguments>
void set_default(Result (*&entry)(Arguments...), bool fill) {
    // The lambda captures nothing and so converts to a plain function pointer. Its address depends
    // on the template arguments, which lets a later call with fill false recognise it.
    constexpr Result (*fallback)(Arguments...) = [](Arguments...) {
        default_frustum_function();
        return Result(Answer...);
    };
    if (fill && !entry)
        entry = fallback;
    else if (!fill && entry == fallback)
        entry = nullptr;
}

} // namespace

void set_default_frustum_functions(frustum_functions &table, bool fill) {
    set_default<GRX_NOT_DIRECTED>(table.directed_distance, fill);
    set_default<GRX_ZD_DEFAULT>(table.resolve_zero_diamond, fill);
    // Without a listed answer, Result() applies: nothing for void, 0 for a count, a no or a
    // weight.
    set_default(table.g_status, fill);
    set_default(table.new_underdefined_status, fill);
    set_default(table.d_status, fill);
    set_default(table.parametric_n_discons, fill);
    set_default(table.p_status, fill);
    set_default(table.spline_update, fill);
    set_default(table.spline_changed, fill);
    set_default(table.spline_status, fill);
    set_default<GRX_VDIST_KEEP>(table.variable_dist_start_sign, fill);
    set_default<GRX_EQUATION_FAIL>(table.equation_derivative_value, fill);
    set_default<GRX_EQUATION_FAIL>(table.equation_p_node_derivative_value, fill);
    set_default(table.v_status, fill);
    set_default(table.e_status, fill);
    set_default(table.autodim_weight, fill);
    set_default(table.autodim_dir_weight, fill);
    set_default(table.abort, fill);
    set_default(table.erased_node, fill);
    set_default(table.debug_message, fill);
}

} // namespace sketch_solver
