/*
 * Writes a spline record as an argument of a journal line: its masks, then the values of the
 * fields that are set in the data mask. The values carry no names, so a reader needs the mask and
 * the fixed order of writing to tell them apart. Array lengths come from the record, else from the
 * spline being operated on, else for control points from the conditions.
 */
#include "engine/interface/journal/spline_record_item.h"

#include "engine/nodes/curves/spline_definition.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// How many control points the engine will fit to the conditions of `record`.
int derived_control_point_count(const spline_data &record) {
    // The caller has made sure that interp_parameters is not null; types are optional, and without
    // them the conditions keep their default type.
    const bool has_types = mask_has(GRX_BS_INTERP_TYPES, record.data_mask) && record.interp_types;
    spline_conditions conditions;
    // A negative count is taken as none, since it would otherwise turn into a huge size.
    conditions.resize(std::max(record.interp_n, 0));
    for (std::size_t i = 0; i < conditions.size(); ++i) {
        conditions[i].parameter = record.interp_parameters[i];
        if (has_types)
            conditions[i].type = static_cast<bs_interp_type>(record.interp_types[i]);
    }
    // One control point is counted for each knot site.
    return static_cast<int>(conditions.knot_sites().size());
}

/// The entries of conditions that take no point may be anything.
void write_condition_nodes(journal_line &line, const spline_data &record, int count) {
    // Without types there is no telling which entries are meant, so they are written as given.
    // With types, an entry that is not GRX_BS_ITYPE_G_COI shows as null, whatever pointer the
    // caller left in it.
    if (!record.interp_g_nodes || !record.interp_types || !mask_has(GRX_BS_INTERP_TYPES, record.data_mask)) {
        line << array_as<const void *>(record.interp_g_nodes, count);
        return;
    }
    line.write_item("[");
    for (int i = 0; i < count; ++i)
        line << static_cast<const void *>(
            record.interp_types[i] == GRX_BS_ITYPE_G_COI ? record.interp_g_nodes[i] : nullptr);
    line.write_item("]");
}

void write_spline_fields(journal_line &line, const spline_record_item &item) {
    const spline_data &record = *item.record;
    const auto has = [&record](int bits) { return mask_has(bits, record.data_mask); };
    // A field in the record wins over the present spline, as it is the value that the caller's
    // arrays were sized for.
    const int degree = has(GRX_BS_DEGREE) ? record.degree : item.degree;
    const bool periodic =
        has(GRX_BS_PERIODICITY) ? record.periodicity == GRX_BS_PERIODICITY_PER : item.periodic;
    const int conditions = has(GRX_BS_INTERP_N) ? record.interp_n : item.condition_count;
    // Remains -1 when neither the record nor a present spline gives a count. It is then derived
    // from the conditions, with `degree` more for a periodic curve: 6 sites and degree 3 give 9.
    int points = has(GRX_BS_CP_N) ? record.cp_n : item.control_point_count;
    if (!has(GRX_BS_CP_N) && points < 0 && has(GRX_BS_INTERP_N | GRX_BS_INTERP_PARAMETERS) &&
        record.interp_parameters)
        points = derived_control_point_count(record) + (periodic ? degree : 0);

    // The value is built before the mask is tested, so the arguments below must be harmless for
    // fields that are not set.
    const auto write = [&](int field, const auto &value) {
        if (has(field))
            line << value;
    };
    write(GRX_BS_RIGIDITY, static_cast<bs_rigidity>(record.rigidity));
    write(GRX_BS_PERIODICITY, static_cast<bs_periodicity>(record.periodicity));
    write(GRX_BS_RATIONALITY, static_cast<bs_rationality>(record.rationality));
    write(GRX_BS_DEGREE, degree);
    // There are degree + points + 1 knots, so 11 for degree 3 and 7 points. An unknown count needs
    // its own case, because -1 would give a length of 3 here.
    write(GRX_BS_KNOT_VECTOR, array_of(record.knot_vector, points < 0 ? 0 : degree + points + 1));
    write(GRX_BS_CP_N, points);
    write(GRX_BS_CP_G_NODES, array_as<const void *>(record.cp_g_nodes, points));
    write(GRX_BS_CP_VECTORS, array_of(record.cp_vectors, 2 * points));
    write(GRX_BS_CP_WEIGHTS, array_of(record.cp_weights, points));
    write(GRX_BS_CP_FREEDOMS, array_as<bs_cp_freedom>(record.cp_freedoms, points));
    write(GRX_BS_INTERP_N, conditions);
    if (has(GRX_BS_INTERP_G_NODES))
        write_condition_nodes(line, record, conditions);
    write(GRX_BS_INTERP_VECTORS, array_of(record.interp_vectors, 2 * conditions));
    // A periodic spline has one more parameter than conditions, the one that closes the period: 5
    // conditions give 6.
    write(GRX_BS_INTERP_PARAMETERS,
          array_of(record.interp_parameters, conditions + (periodic && conditions > 0 ? 1 : 0)));
    write(GRX_BS_INTERP_TYPES, array_as<bs_interp_type>(record.interp_types, conditions));
    write(GRX_BS_INTERP_WEIGHTS, array_of(record.interp_weights, conditions));
    write(GRX_BS_INTERP_DURATIONS, array_as<bs_interp_duration>(record.interp_durations, conditions));
    write(GRX_BS_INTERP_STATUSES, array_as<bs_interp_status>(record.interp_statuses, conditions));
    write(GRX_BS_INTERP_CON_BAL, record.interp_con_bal);
    write(GRX_BS_INTERP_D_STATUSES, array_as<d_status_code>(record.interp_d_statuses, conditions));
}

} // namespace

// Without a present spline the counts stay at -1, which marks them as unknown.
spline_record_item::spline_record_item(const spline_data *given, const spline_definition *present,
                                       bool enquires)
    : record(given), is_enquiry(enquires) {
    if (!present)
        return;
    degree = present->curve.degree;
    periodic = present->periodic;
    control_point_count = present->curve.function_count();
    condition_count = static_cast<int>(present->conditions.size());
}

// An enquiry shows its mask alone, because the fields are still to be filled. A missing record
// shows as mask 0.
journal_line &operator<<(journal_line &line, const spline_record_item &item) {
    line.write_item("&(") << spline_mask_item{item.record ? item.record->data_mask : 0};
    if (item.record && !item.is_enquiry)
        write_spline_fields(line, item);
    return line.write_item(")");
}

// Serves for the state after the call, so the error mask follows the data mask.
void write_spline_data(journal_line &line, const spline_record_item &item, bool has_fields) {
    line.write_item("&(") << spline_mask_item{item.record ? item.record->data_mask : 0}
                          << spline_mask_item{item.record ? item.record->error_mask : 0};
    if (item.record && has_fields)
        write_spline_fields(line, item);
    line.write_item(")");
}

} // namespace sketch_solver
