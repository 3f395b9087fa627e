/*
 * Lets an application add, redefine, transform and read splines through handles. A handle is
 * resolved by with_spline, or for queries by read_spline, and the real work is passed in as a
 * callable that answers a status. Adding and changing follow one path: check the record, apply and
 * fit it on a separate definition, merge the partitions of its defining points, and then hand the
 * definition to the node. Because the sketch is touched last, a record refused with
 * GRX_STATUS_BS_BAD_DATA on that path leaves the spline and the partitions as they were.
 */
#include "engine/interface/dimension_system.h"

#include "engine/evaluation/node_graph.h"
#include "engine/interface/api_call.h"
#include "engine/interface/journal/spline_record_item.h"
#include "engine/nodes/curves/spline_data_checks.h"
#include "engine/nodes/curves/spline_g_node.h"

#include <cmath>

namespace sketch_solver {
namespace {

// The mask goes back into the caller's record on success too, so a 0 wipes out what an earlier
// call left there.
bs_status verdict_on(spline_data &record, int wrong_fields) {
    record.error_mask = wrong_fields;
    return wrong_fields == 0 ? GRX_BS_STATUS_OK : GRX_STATUS_BS_BAD_DATA;
}

/// For the journal; null unless the handle names a spline.
const spline_definition *definition_behind(const dimension_system_impl &impl, g_node *handle) {
    // Without a journal the handle is not looked up at all, and the answer is null even for a
    // spline.
    g_node *geometry = impl.context.journal ? impl.context.handles.node_of(handle) : nullptr;
    return geometry && geometry->is_spline() ? &geometry->as_spline()->definition() : nullptr;
}

// Keeps two failures apart: a handle that yields no node is bad data, while a node of another kind
// is GRX_BS_STATUS_NOT_A_SPLINE. Callers pass a null handle in place of the real one when another
// required argument is missing.
template <class Body>
bs_status with_spline(const api_call &call, g_node *handle, Body body) {
    g_node *geometry = call.node_of(handle);
    if (!geometry)
        return GRX_STATUS_BS_BAD_DATA;
    return geometry->is_spline() ? body(*geometry->as_spline()) : GRX_BS_STATUS_NOT_A_SPLINE;
}

/// Inside a callback the curve is read as the solve has it just now; outside, as it was handed over.
template <class Body>
bs_status read_spline(dimension_system_impl &impl, g_node *handle, Body body) {
    // Read before the api_call exists, so that it tells the state in which the application called,
    // whatever the call object does to `doing`.
    const bool is_idle = impl.doing == dimension_system_impl::activity::idle;
    const auto call = api_call::enquiry(impl);
    return with_spline(call, handle, [&](spline_g_node &spline) {
        // The frame covers the restoring alone and is gone again when `body` runs.
        if (is_idle) {
            const partition_frame frame(partition_of(spline));
            spline.restore_shape();
        }
        return body(spline);
    });
}

/// Applies a record that has passed its check, and fits the curve. `partition` gives the scale of the sketch.
bs_status define(spline_definition &defined, spline_data &record, node_graph &partition) {
    const partition_frame frame(partition);
    // The mask from apply_record replaces the one from the earlier check, and a record it refuses
    // is not fitted. The status of the fit is passed on as it is; callers treat
    // GRX_STATUS_BS_BAD_DATA alone as a refusal.
    const bs_status verdict = verdict_on(record, defined.apply_record(record));
    return verdict == GRX_BS_STATUS_OK ? defined.fit() : verdict;
}

/// Answers the partition that holds the defining points and all of `start`, which may be null.
node_graph &gather_defining_points(dimension_system_impl &impl, const spline_definition &defined,
                                   node_graph *start) {
    // The partition of a point is looked up afresh in each round, because the merge before it may
    // have changed where the point belongs. With `start` null and points in partitions A and B,
    // the first round merges null with A and the second merges that result with B.
    for (const g_node *point : defined.defining_points())
        start = impl.merge_partitions(start, &partition_of(*point));
    // Reached without a partition when there are no defining points and no `start`, as for a new
    // spline made of plain vectors; such a spline goes to the main graph.
    return start ? *start : *impl.main_graph;
}

// Null means that nothing was added. A node can come back together with a status other than
// GRX_BS_STATUS_OK, when the fit ends with a status that is not bad data.
spline_g_node *add_spline(dimension_system_impl &impl, void *application, spline_data &record,
                          bs_status &status) {
    spline_definition defined;
    status = verdict_on(record, check_new(record));
    // The new spline has no partition yet, so the main graph gives the scale.
    if (status == GRX_BS_STATUS_OK)
        status = define(defined, record, *impl.main_graph);
    if (status == GRX_STATUS_BS_BAD_DATA)
        return nullptr;

    // From here on the sketch is changed, so every refusal has to come before this line.
    impl.drop_evaluation_caches();
    node_graph &partition = gather_defining_points(impl, defined, nullptr);
    const partition_frame frame(partition);
    partition.reset_state();
    // The definition is moved from here, which is why its defining points were gathered earlier.
    return new spline_g_node(application, std::move(defined), partition.unknown_list);
}

/// A record without fields only fits the spline again, which spoils no plan.
bs_status change_spline(dimension_system_impl &impl, spline_g_node &spline, spline_data &record) {
    if (verdict_on(record, check_update(spline.definition(), record)) != GRX_BS_STATUS_OK)
        return GRX_STATUS_BS_BAD_DATA;
    // Work goes on in a copy, so that a record which fails in apply_record or in the fit leaves
    // the present definition untouched.
    spline_definition defined = spline.definition();
    const bs_status status = define(defined, record, partition_of(spline));
    if (status == GRX_STATUS_BS_BAD_DATA)
        return status;

    impl.drop_evaluation_caches();
    // Starting from the spline's own partition keeps the spline in the merged result even if none
    // of its new points lie there.
    node_graph &partition = gather_defining_points(impl, defined, &partition_of(spline));
    const partition_frame frame(partition);
    if (record.data_mask != 0) {
        partition.reset_state();
        // The copy still carries the `part` pointers of the old definition's conditions; they are
        // cleared whenever the record has a field.
        for (spline_condition &condition : defined.conditions)
            condition.part = nullptr;
        // Has to be compared before redefine() replaces the old definition. Changed weights or
        // vectors alone leave the points equal, and the partition is then not queued.
        if (defined.defining_points() != spline.definition().defining_points())
            impl.queue_partition(&partition);
    }
    spline.redefine(std::move(defined));
    // May be other than GRX_BS_STATUS_OK although the spline has been redefined.
    return status;
}

} // namespace

g_node *dimension_system::add_spline_g(void *application, spline_data *data, int *status) {
    // Keeps the pointer and reads the status through it when the journal asks for it, as the
    // status is not yet set at this point.
    const custom_output shown_status{status, [status](journal_line &line, const g_node *) {
                                         line.write_item("&").no_separator()
                                             << static_cast<bs_status>(*status);
                                     }};
    return operation(*impl_, "GRX_add_spline_g", application, spline_record_item(data, nullptr, false),
                     shown_status)
        .run([&]() -> g_node * {
            const auto call = api_call::change(*impl_);
            // Stands as the answer when the call is not admitted or there is no record, since
            // add_spline is then skipped.
            bs_status verdict = GRX_STATUS_BS_BAD_DATA;
            g_node *added =
                call.admitted() && data ? add_spline(*impl_, application, *data, verdict) : nullptr;
            if (status)
                *status = verdict;
            return call.handle_of(added);
        });
}

bs_status dimension_system::update_spline(g_node *g, spline_data *data) {
    // Made before the change, so arrays whose counts the record leaves out are sized by the old
    // definition. The item copies these counts and holds no reference to the definition that
    // redefine() replaces.
    const spline_record_item shown(data, definition_behind(*impl_, g), false);
    return operation(*impl_, "GRX_update_spline", g, shown).run([&] {
        const bool is_idle = impl_->doing == dimension_system_impl::activity::idle;
        const auto call = api_call::enquiry(*impl_);
        spline_data no_fields;
        // A null record counts as one without fields, and its error mask then goes to the local
        // one.
        spline_data &record = data ? *data : no_fields;
        return with_spline(call, g, [&](spline_g_node &spline) {
            // There are three cases: a spline in its own callback is refreshed from the record, an
            // idle instance gets the full change, and a call during other activity is refused
            // without touching the error mask.
            if (spline.is_in_callback())
                return verdict_on(record, spline.refresh_from(record));
            return is_idle ? change_spline(*impl_, spline, record) : GRX_STATUS_BS_BAD_DATA;
        });
    });
}

bs_status dimension_system::transform_spline(g_node *g, const double *matrix) {
    const auto call = api_call::change(*impl_);
    return with_spline(call, matrix ? g : nullptr, [matrix](spline_g_node &spline) {
        const partition_frame frame(partition_of(spline));
        return spline.transform_by_matrix(matrix) ? GRX_BS_STATUS_OK : GRX_STATUS_BS_BAD_DATA;
    });
}

bs_status dimension_system::enquire_spline(g_node *g, spline_data *data) const {
    // Marked as an enquiry, so the journal shows the mask but not the fields, which the caller has
    // not had filled yet.
    const spline_record_item shown(data, definition_behind(*impl_, g), true);
    return operation(*impl_, "GRX_enquire_spline", g, shown).run([&] {
        // Cleared before the handle is resolved, so that no old mask remains when the handle turns
        // out not to be a spline.
        if (data)
            data->error_mask = 0;
        return read_spline(*impl_, data ? g : nullptr, [data](const spline_g_node &spline) {
            return verdict_on(*data, spline.enquire(*data));
        });
    });
}

bs_status dimension_system::spline_parameter_limits(g_node *g, double *start, double *end) const {
    // Start and end are written on success alone, and this tells the journal when they hold an
    // answer.
    const auto succeeded = [](bs_status answer) { return answer == GRX_BS_STATUS_OK; };
    return operation(*impl_, "GRX_spline_parameter_limits", g, output(start, succeeded),
                     output(end, succeeded))
        .run([&] {
            return read_spline(*impl_, g, [=](const spline_g_node &spline) {
                const parameter_range range = spline.shape->parameter_limits();
                if (start)
                    *start = range.lower;
                if (end)
                    *end = range.upper;
                return GRX_BS_STATUS_OK;
            });
        });
}

// Writes the point and its derivatives as x, y pairs in rising order, so `values` needs room for 2
// * derivatives + 2 numbers. With derivatives = 2 that is six: the point in 0 and 1, the first
// derivative in 2 and 3, the second in 4 and 5.
bs_status dimension_system::spline_evaluator(g_node *g, double t, int derivatives, discontinuity_side side,
                                             double *values) const {
    const custom_output shown{values, [=](journal_line &line, bs_status answer) {
                                  line << array_of(values,
                                                   answer == GRX_BS_STATUS_OK ? 2 * derivatives + 2 : 0);
                              }};
    return operation(*impl_, "GRX_spline_evaluator", g, t, derivatives, side, shown).run([&] {
        return read_spline(*impl_, g, [=](const spline_g_node &spline) {
            // A negative count has to be refused before it sizes the vector below. For a spline of
            // order 4 the count may be 0 to 3.
            if (!values || !std::isfinite(t) || derivatives < 0 ||
                derivatives >= spline.shape->spline_order())
                return GRX_STATUS_BS_BAD_DATA;
            std::vector<vector2> found(derivatives + 1);
            spline.spline_shape().derivatives_at(t, side, found);
            for (std::size_t order = 0; order < found.size(); ++order) {
                values[2 * order] = found[order].x;
                values[2 * order + 1] = found[order].y;
            }
            return GRX_BS_STATUS_OK;
        });
    });
}

bs_status dimension_system::spline_discontinuities(g_node *g, int level, int *count,
                                                   double *parameters) const {
    // Lives outside the run because the journal takes the length of the array from it; it stays
    // empty when the call is refused.
    std::vector<double> knots;
    const auto succeeded = [](bs_status answer) { return answer == GRX_BS_STATUS_OK; };
    const custom_output shown{parameters, [&](journal_line &line, bs_status) {
                                  line << array_of(parameters, static_cast<int>(knots.size()));
                              }};
    return operation(*impl_, "GRX_spline_discontinuities", g, level, output(count, succeeded), shown)
        .run([&] {
            return read_spline(*impl_, g, [&](const spline_g_node &spline) {
                const bspline_curve &curve = spline.definition().curve;
                // Level is the order of the derivative that may jump. A knot of multiplicity m
                // leaves a curve of degree p with p - m continuous derivatives, so level L needs m
                // = p - L + 1. For a cubic, level 1 looks for multiplicity 3 and level 2 for
                // multiplicity 2; level 3 would mean simple knots and is refused.
                if (level < 1 || level >= curve.degree)
                    return GRX_STATUS_BS_BAD_DATA;
                knots = curve.knots_with_multiplicity(curve.degree - level + 1);
                if (count)
                    *count = static_cast<int>(knots.size());
                // The length of the caller's array is not known here. A first call with null
                // `parameters` gives the count that it must have room for.
                if (parameters)
                    std::ranges::copy(knots, parameters);
                return GRX_BS_STATUS_OK;
            });
        });
}

} // namespace sketch_solver
