// The entries that propose dimensions and constraints.

#include "engine/autodim/autoconstrain.h"
#include "engine/autodim/autodimension.h"
#include "engine/autodim/constraint_deduction.h"
#include "engine/interface/api_call.h"
#include "engine/interface/dimension_system.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// Without an array, or with a count below 1, the list is empty.
std::vector<g_node *> list_of(g_node *const *handles, int count) {
    return handles && count > 0 ? std::vector(handles, handles + count) : std::vector<g_node *>();
}

/// Puts nodes in the place of handles; false when one of them names none.
bool resolve_all(const api_call &call, std::span<g_node *> handles) {
    return std::ranges::all_of(
        handles, [&call](g_node *&handle) { return (handle = call.node_of(handle)) != nullptr; });
}

template <class... Handles>
int deduce(dimension_system_impl &impl, const char *label, double tolerance, double angular_tolerance,
           dimension_type_code type, Handles... handles) {
    return operation(impl, label, tolerance, angular_tolerance, type, handles...).run([&] {
        const auto call = api_call::change(impl);
        std::array<g_node *, sizeof...(handles)> given{handles...};
        if (!call.admitted() || !resolve_all(call, given))
            return 0;
        return deduce_constraints(impl, {tolerance, angular_tolerance}, type, given);
    });
}

} // namespace

autodim_result dimension_system::autodimension() {
    return operation(*impl_, "GRX_autodimension").run([&] {
        const auto call = api_call::change(*impl_);
        return call.admitted() ? sketch_solver::autodimension(*impl_) : GRX_AUTODIM_NOT_EVALUATED;
    });
}

void dimension_system::add_autodimension_mask(autodim_geometry first_kind, autodim_geometry second_kind,
                                              autodim_dimension dimensions, autodim_method method, int count,
                                              g_node *const *first, g_node *const *second,
                                              const double *direction, g_node *line) {
    // The other methods do not read the second array.
    g_node *const *partners = method == GRX_ADM_BETWEEN_PAIRS && first ? second : nullptr;
    operation(*impl_, "GRX_add_autodimension_mask", first_kind, second_kind, dimensions, method, count,
              array_of(first, first ? count : 0), array_of(partners, partners ? count : 0),
              vector_item{direction}, line)
        .run([&] {
            autodim_mask mask{
                first_kind, second_kind, dimensions, method, list_of(first, count), list_of(partners, count),
                {},         line};
            if (direction)
                mask.direction = {direction[0], direction[1]};
            if (api_call::change(*impl_).admitted() && mask.direction.value_or(vector2()).is_finite())
                impl_->autodimension_masks.push_back(std::move(mask));
        });
}

int dimension_system::deduce_constraints0(double tolerance, double angular_tolerance,
                                          dimension_type_code type) {
    return deduce(*impl_, "GRX_deduce_constraints0", tolerance, angular_tolerance, type);
}

int dimension_system::deduce_constraints1(double tolerance, double angular_tolerance,
                                          dimension_type_code type, g_node *g) {
    return deduce(*impl_, "GRX_deduce_constraints1", tolerance, angular_tolerance, type, g);
}

int dimension_system::deduce_constraints2(double tolerance, double angular_tolerance,
                                          dimension_type_code type, g_node *g1, g_node *g2) {
    return deduce(*impl_, "GRX_deduce_constraints2", tolerance, angular_tolerance, type, g1, g2);
}

int dimension_system::deduce_constraints3(double tolerance, double angular_tolerance,
                                          dimension_type_code type, g_node *g1, g_node *g2, g_node *g3) {
    return deduce(*impl_, "GRX_deduce_constraints3", tolerance, angular_tolerance, type, g1, g2, g3);
}

int dimension_system::deduce_constraints4(double tolerance, double angular_tolerance,
                                          dimension_type_code type, g_node *g1, g_node *g2, g_node *g3,
                                          g_node *g4) {
    return deduce(*impl_, "GRX_deduce_constraints4", tolerance, angular_tolerance, type, g1, g2, g3, g4);
}

void dimension_system::autoconstrain(double tolerance, double angular_tolerance, int types,
                                     g_node *const *focus, int focus_count, g_node *const *considered,
                                     int considered_count, g_node *const *preferred, int preferred_count,
                                     g_node *const *axes, int axis_count, g_node *const *reference_pairs,
                                     int reference_count, g_node *const *pairs, int pair_count) {
    operation(*impl_, "GRX_autoconstrain", tolerance, angular_tolerance, types, array_of(focus, focus_count),
              focus_count, array_of(considered, considered_count), considered_count,
              array_of(preferred, preferred_count), preferred_count, array_of(axes, axis_count), axis_count,
              array_of(reference_pairs, reference_count), reference_count, array_of(pairs, pair_count),
              pair_count)
        .run([&] {
            const auto call = api_call::change(*impl_);
            autoconstrain_request request{{tolerance, angular_tolerance},
                                          types,
                                          list_of(focus, focus_count),
                                          list_of(considered, considered_count),
                                          list_of(preferred, preferred_count),
                                          list_of(axes, axis_count),
                                          list_of(reference_pairs, reference_count),
                                          list_of(pairs, pair_count)};
            std::erase(request.axes, nullptr);
            const std::array lists{&request.focus, &request.considered,      &request.preferred,
                                   &request.axes,  &request.reference_pairs, &request.pairs};
            if (call.admitted() &&
                std::ranges::all_of(lists, [&call](auto *list) { return resolve_all(call, *list); }))
                sketch_solver::autoconstrain(*impl_, request);
        });
}

} // namespace sketch_solver
