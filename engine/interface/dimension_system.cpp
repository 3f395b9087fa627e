// The entries that make, configure and edit an instance.

#include "engine/interface/dimension_system.h"

#include "engine/base/callback_dispatch.h"
#include "engine/evaluation/trial_dimensions.h"
#include "engine/graph/d_node.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/graph/variables/v_node.h"
#include "engine/interface/api_call.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// The geometries of a check are given from the first on, and null behind the last.
check_result run_check(dimension_system_impl &impl, const api_call &call, const trial_request &request,
                       std::array<g_node *, 4> geometries) {
    // The geometries must fill the array from the front: g1, g2, null, null passes, but g1, null,
    // g3, null does not. Four nulls also count as partitioned, hence the separate test of the
    // first.
    const bool has_no_gap = std::ranges::is_partitioned(geometries, [](g_node *g) { return g != nullptr; });
    if (!geometries[0] || !has_no_gap)
        return GRX_CHECK_UNKNOWN;
    // Replaces the handles by nodes in this function's own copy of the array. A call that is not
    // admitted ends here too: the first handle is known not to be null, and `node_of` then finds
    // nothing for it.
    for (g_node *&geometry : geometries)
        if (!call.resolve_optional(geometry))
            return GRX_CHECK_UNKNOWN;
    // A range test, which rests on the order of the enumerators. The type may be the application's
    // own answer to `dimension_type`, so it need not be a valid code.
    if (request.type < GRX_DISTANCE || request.type > GRX_NORMAL)
        return GRX_CHECK_UNKNOWN;
    return impl.check(request, geometries);
}

d_node *add_pair_dimension(dimension_system_impl &impl, const char *label, void *application, g_node *g1,
                           g_node *g2) {
    return operation(impl, label, application, g1, g2).run([&] {
        // Stands inside the body, so that its destructor runs when the body ends: an exception
        // that a callback has thrown is raised there and takes the place of the result.
        const auto call = api_call::dimensioning(impl);
        g_node *first = call.node_of(g1), *second = call.node_of(g2);
        // A curve may be derived from a variable, which is a geometry node of another class.
        if (!second)
            second = call.node_of(reinterpret_cast<v_node *>(g2));
        return first && second ? call.handle_of(impl.add_d(application, *first, *second)) : nullptr;
    });
}

} // namespace

void *current_application_pointer() {
    // The test comes first because outside an operation there is no context to ask.
    return current_state.context ? current_context().application : nullptr;
}

dimension_system::dimension_system(double linear_resolution, double model_size, void *application)
    : impl_(std::make_unique<dimension_system_impl>(linear_resolution, model_size,
                                                    application ? application : this, this)) {}

// Resolves lengths to 1e-8 and angles to 1e-8 / 1000 = 1e-11, the same values that stand in for
// arguments out of range.
dimension_system::dimension_system(void *application) : dimension_system(1e-8, 1000.0, application) {}

dimension_system::~dimension_system() {
    // While `impl_` still stands, since `erased_node` may make enquiries.
    operation(*impl_, "GRX_delete_dimension_system").run([this] { impl_->erase_all(); });
}

bool dimension_system::register_frustum_functions(const frustum_functions *table) {
    // Makes no `api_call`, so a callback may register others in the middle of an operation. The
    // table is copied and need not outlive the call.
    return operation(*impl_, "GRX_register_frustum_functions", table).run([&] {
        if (!table)
            return false;
        impl_->context.callbacks = *table;
        // Gives the entries that the application has left null their defaults. The dispatch
        // functions call through the table without testing an entry, so this must follow every
        // copy into it.
        set_default_frustum_functions(impl_->context.callbacks, true);
        return true;
    });
}

void dimension_system::enquire_frustum_functions(frustum_functions *table) const {
    operation(*impl_, "GRX_enquire_frustum_functions", output(table)).run([&] {
        if (!table)
            return;
        *table = impl_->context.callbacks;
        // The counterpart of the step in `register_frustum_functions`: it blanks the defaults, and
        // does so in the caller's copy only, so the instance keeps its own.
        set_default_frustum_functions(*table, false);
    });
}

void dimension_system::set_option(option_code code) {
    operation(*impl_, "GRX_set_option", code).run([&] {
        // `call` lives until the end of the if statement, so the instance stays current and marked
        // as working for as long as the option is being set.
        if (const auto call = api_call::change(*impl_); call.admitted())
            impl_->set_option(code);
    });
}

void dimension_system::set_non_algebraic(bool on) {
    operation(*impl_, "GRX_set_non_algebraic", on).run([&] {
        if (const auto call = api_call::change(*impl_); call.admitted())
            impl_->set_option(on ? GRX_OP_SOLVE_NON_ALGEBRAIC_ON : GRX_OP_SOLVE_NON_ALGEBRAIC_OFF);
    });
}

g_node *dimension_system::add_g(void *application) {
    return operation(*impl_, "GRX_add_g", application).run([&] {
        const auto call = api_call::change(*impl_);
        // There is no handle to resolve here, so admission has to be asked for. Where a handle is
        // given, `node_of` answers null for a call that is not admitted, and the test of the node
        // covers both.
        return call.admitted() ? call.handle_of(impl_->add_g(application)) : nullptr;
    });
}

g_node *dimension_system::add_offset_g(void *application, g_node *parent) {
    return operation(*impl_, "GRX_add_offset_g", application, parent).run([&] {
        const auto call = api_call::change(*impl_);
        g_node *curve = call.node_of(parent);
        return curve ? call.handle_of(impl_->add_offset_g(application, *curve)) : nullptr;
    });
}

d_node *dimension_system::add_d(void *application, g_node *g1, g_node *g2) {
    return add_pair_dimension(*impl_, "GRX_add_d", application, g1, g2);
}

d_node *dimension_system::add_dv(void *application, g_node *g1, g_node *g2) {
    return add_pair_dimension(*impl_, "GRX_add_dv", application, g1, g2);
}

g_node *dimension_system::add_pattern(void *application, g_node *defining) {
    return operation(*impl_, "GRX_add_pattern", application, defining).run([&] {
        // Admitted as a change and not as `dimensioning`: a callback that reports a proposal can
        // add a dimension but no pattern.
        const auto call = api_call::change(*impl_);
        g_node *geometry = call.node_of(defining);
        return geometry ? call.handle_of(impl_->add_pattern(application, *geometry)) : nullptr;
    });
}

d_node *dimension_system::add_d3(void *application, g_node *g1, g_node *g2, g_node *g3) {
    // The return type is written out because the body returns both `nullptr` and a `d_node *`,
    // from which none could be deduced.
    return operation(*impl_, "GRX_add_d3", application, g1, g2, g3).run([&]() -> d_node * {
        const auto call = api_call::dimensioning(*impl_);
        g_node *first = call.node_of(g1), *second = call.node_of(g2), *third = call.node_of(g3);
        if (!first || !second || !third)
            return nullptr;
        return call.handle_of(impl_->add_d3(application, *first, *second, *third));
    });
}

d_node *dimension_system::add_d4(void *application, g_node *g1, g_node *g2, g_node *g3, g_node *g4) {
    return operation(*impl_, "GRX_add_d4", application, g1, g2, g3, g4).run([&]() -> d_node * {
        const auto call = api_call::dimensioning(*impl_);
        g_node *first = call.node_of(g1), *second = call.node_of(g2);
        g_node *third = call.node_of(g3), *fourth = call.node_of(g4);
        // All four are needed, so a single bad handle refuses the whole dimension before the graph
        // is touched.
        if (!first || !second || !third || !fourth)
            return nullptr;
        return call.handle_of(impl_->add_d4(application, *first, *second, *third, *fourth));
    });
}

r_node *dimension_system::add_r(void *application, g_node *g) {
    return operation(*impl_, "GRX_add_r", application, g).run([&] {
        // A radius dimension may also answer a proposal, like the dimensions between geometries.
        const auto call = api_call::dimensioning(*impl_);
        g_node *geometry = call.node_of(g);
        return geometry ? call.handle_of(impl_->add_r(application, *geometry)) : nullptr;
    });
}

void dimension_system::erase_g(g_node *g) {
    operation(*impl_, "GRX_erase_g", g).run([&] {
        // While this lasts the instance is marked as erasing. An `erased_node` callback that tries
        // to erase more, or makes an enquiry that follows links, then finds no node; only a
        // `lookup` is still admitted.
        const auto call = api_call::erasure(*impl_);
        if (g_node *geometry = call.node_of(g))
            impl_->erase_g(*geometry);
    });
}

void dimension_system::erase_d(d_node *d) {
    operation(*impl_, "GRX_erase_d", d).run([&] {
        const auto call = api_call::erasure(*impl_);
        if (d_node *dimension = call.node_of(d))
            impl_->erase_d(*dimension);
    });
}

void dimension_system::erase_r(r_node *r) {
    operation(*impl_, "GRX_erase_r", r).run([&] {
        const auto call = api_call::erasure(*impl_);
        if (r_node *radius = call.node_of(r))
            impl_->erase_r(*radius);
    });
}

bool dimension_system::move_to_set(g_node *g, g_node *set) {
    return operation(*impl_, "GRX_move_to_set", g, set).run([&] {
        const auto call = api_call::change(*impl_);
        g_node *geometry = call.node_of(g), *target = call.node_of(set);
        // Tells a null `set`, which takes the geometry out of its set, from a handle that names no
        // node, which is refused. Both leave `target` null, so the handle itself has to be tested
        // as well.
        return geometry && (target || !set) && impl_->move_to_set(*geometry, target);
    });
}

void dimension_system::fix(g_node *g) {
    operation(*impl_, "GRX_fix", g).run([&] {
        const auto call = api_call::change(*impl_);
        if (g_node *geometry = call.node_of(g))
            impl_->fix(*geometry);
    });
}

void dimension_system::freeze(g_node *g) {
    operation(*impl_, "GRX_freeze", g).run([&] {
        const auto call = api_call::change(*impl_);
        if (g_node *geometry = call.node_of(g))
            impl_->freeze(*geometry);
    });
}

check_result dimension_system::check_dimension(d_node *d, g_node *g1, g_node *g2, g_node *g3, g_node *g4) {
    return operation(*impl_, "GRX_check_dimension", d, g1, g2, g3, g4).run([&] {
        // Taken as a change although it only asks a question, so it is refused to a callback while
        // another operation of this instance runs.
        const auto call = api_call::change(*impl_);
        const d_node *dimension = call.node_of(d);
        if (!dimension)
            return GRX_CHECK_UNKNOWN;
        // The type is asked of the application by this pointer and not read from the node. The
        // request carries the pointer and no item, whereas `check_type` and `check_directed` pass
        // an item and no pointer.
        void *application = dimension->access->application;
        return run_check(*impl_, call, {frustum::dimension_type(application), application, nullptr},
                         {g1, g2, g3, g4});
    });
}

check_result dimension_system::check_type(dimension_type_code type, g_node *g1, g_node *g2, g_node *g3,
                                          g_node *g4) {
    return operation(*impl_, "GRX_check_type", type, g1, g2, g3, g4).run([&] {
        const auto call = api_call::change(*impl_);
        // The request holds only the address of this item, which must therefore outlive
        // `run_check`.
        const dimension_item item(type);
        return run_check(*impl_, call, {type, nullptr, &item}, {g1, g2, g3, g4});
    });
}

check_result dimension_system::check_directed(g_node *g1, g_node *g2, const double *direction) {
    return operation(*impl_, "GRX_check_directed", g1, g2, vector_item{direction}).run([&] {
        const auto call = api_call::change(*impl_);
        // `run_check` would accept a missing second geometry, as a check may concern a single one,
        // so it is refused here. The components are read only after the null test, and an infinite
        // one or a NaN is turned away before the unit vector is formed.
        if (!g2 || !direction || !vector2{direction[0], direction[1]}.is_finite())
            return GRX_CHECK_UNKNOWN;
        const dimension_item item({GRX_FIXED_DIRECTION, unit_vector({direction[0], direction[1]}), nullptr});
        // The two geometries that are not listed become null, which `run_check` takes for the end
        // of the list.
        return run_check(*impl_, call, {GRX_DISTANCE, nullptr, &item}, {g1, g2});
    });
}

} // namespace sketch_solver
