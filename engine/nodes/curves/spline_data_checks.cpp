/*
 * Judges a spline record by its mask, its counts and its null pointers. check_new serves a record
 * that makes a spline, check_update one that changes a present definition, and both stop at the
 * first check that answers a field. Null arrays are ruled out first, because missing_targets reads
 * the types. The rules on fields are tables of objections, in which the first match decides what
 * gets the blame.
 */
#include "engine/nodes/curves/spline_data_checks.h"

#include "engine/base/spline_data.h"
#include "engine/nodes/curves/spline_definition.h"

#include <algorithm>
#include <limits>

namespace sketch_solver {
namespace {

constexpr int control_point_places = GRX_BS_CP_G_NODES | GRX_BS_CP_VECTORS;
constexpr int condition_targets = GRX_BS_INTERP_G_NODES | GRX_BS_INTERP_VECTORS;

/// A reason to refuse a record, and the fields that it blames.
struct objection {
    bool applies;
    int fields;
};

// The whole list has been evaluated before the search starts, so a condition in it must be
// harmless to work out even when an earlier one applies. Order matters: the first match hides the
// rest.
int first_objection(std::initializer_list<objection> objections) {
    const auto found = std::ranges::find_if(objections, &objection::applies);
    return found == objections.end() ? 0 : found->fields;
}

/// The fields that are single numbers.
int check_numbers(const spline_data &record) {
    // Sums of counts must not overflow.
    constexpr int most = std::numeric_limits<int>::max() / 8;
    const auto outside = [&record](int field, int value, int lowest, int highest) {
        return objection{mask_has(field, record.data_mask) && (value < lowest || value > highest), field};
    };
    // With both at their highest, count + degree + 1 is still about a quarter of the range of int.
    // A count of 0 passes: it empties the conditions, while for control points take_basis refuses
    // it.
    return first_objection({
        outside(GRX_BS_RIGIDITY, record.rigidity, GRX_BS_RIGIDITY_RIGID, GRX_BS_RIGIDITY_FLEXIBLE),
        outside(GRX_BS_PERIODICITY, record.periodicity, GRX_BS_PERIODICITY_NON_PER, GRX_BS_PERIODICITY_PER),
        outside(GRX_BS_RATIONALITY, record.rationality, GRX_BS_RATIONALITY_NON_RAT, GRX_BS_RATIONALITY_RAT),
        outside(GRX_BS_DEGREE, record.degree, 1, most),
        outside(GRX_BS_CP_N, record.cp_n, 0, most),
        outside(GRX_BS_INTERP_N, record.interp_n, 0, most),
    });
}

/// The field that a condition of a new list takes its target from, and that the record lacks.
int missing_targets(const spline_data &record) {
    if (!mask_has(GRX_BS_INTERP_N | GRX_BS_INTERP_TYPES, record.data_mask))
        return 0;
    // New conditions have no earlier target to fall back on. A list that mixes GRX_BS_ITYPE_G_COI
    // with another type therefore needs both handles and vectors.
    for (int i = 0; i < record.interp_n; ++i) {
        const int field =
            record.interp_types[i] == GRX_BS_ITYPE_G_COI ? GRX_BS_INTERP_G_NODES : GRX_BS_INTERP_VECTORS;
        if (!mask_has(field, record.data_mask))
            return field;
    }
    return 0;
}

int check_fields_of_new(const spline_data &record) {
    const auto any = [&record](int bits) { return (record.data_mask & bits) != 0; };
    // A count of control points means that the application supplies the basis itself, with its
    // knots and weights. Without one the knots can be derived from the conditions.
    const bool has_count = any(GRX_BS_CP_N);
    // The fields that any new spline needs are asked for first. Targets and parameters have to
    // come together. A counted spline may leave out the places of its control points if it has
    // targets, from which take_control_points then starts.
    return first_objection({
        {!any(GRX_BS_RIGIDITY), GRX_BS_RIGIDITY},
        {!any(GRX_BS_PERIODICITY), GRX_BS_PERIODICITY},
        {!any(GRX_BS_DEGREE), GRX_BS_DEGREE},
        {!any(GRX_BS_CP_N | GRX_BS_INTERP_N), GRX_BS_CP_N | GRX_BS_INTERP_N},
        {!any(control_point_places | condition_targets),
         has_count ? control_point_places : condition_targets},
        {has_count && !any(GRX_BS_RATIONALITY), GRX_BS_RATIONALITY},
        {has_count && !any(GRX_BS_KNOT_VECTOR), GRX_BS_KNOT_VECTOR},
        {has_count && record.rationality == GRX_BS_RATIONALITY_RAT && !any(GRX_BS_CP_WEIGHTS),
         GRX_BS_CP_WEIGHTS},
        {any(condition_targets) != any(GRX_BS_INTERP_PARAMETERS), GRX_BS_INTERP_PARAMETERS | GRX_BS_INTERP_N},
        {any(condition_targets) && !any(GRX_BS_INTERP_N), GRX_BS_INTERP_N},
        {any(GRX_BS_INTERP_N) && record.interp_n > 0 && !any(condition_targets), condition_targets},
        {any(control_point_places) && !has_count, GRX_BS_CP_N},
    });
}

int check_fields_of_update(const spline_definition &present, const spline_data &record) {
    const auto any = [&record](int bits) { return (record.data_mask & bits) != 0; };
    // These values describe the spline as it would be after the record: the record's own field
    // where the mask names it, otherwise the present one.
    const bool by_points = any(control_point_places) || (present.mask & control_point_places) != 0;
    const bool periodic =
        any(GRX_BS_PERIODICITY) ? record.periodicity == GRX_BS_PERIODICITY_PER : present.periodic;
    const bool rational =
        any(GRX_BS_RATIONALITY) ? record.rationality == GRX_BS_RATIONALITY_RAT : present.curve.is_rational();
    const int degree = any(GRX_BS_DEGREE) ? record.degree : present.curve.degree;
    const int count = any(GRX_BS_CP_N) ? record.cp_n : present.curve.function_count();
    // A cubic with 5 control points has 5 + 3 + 1 = 9 knots. Raising the degree to 4 asks for 10,
    // so the old vector no longer fits.
    const bool knots_misfit =
        by_points && !any(GRX_BS_KNOT_VECTOR) && count + degree + 1 != std::ssize(present.curve.knots);
    const bool keeps_conditions = !present.conditions.empty() && !any(GRX_BS_INTERP_N);
    const bool has_new_conditions = any(GRX_BS_INTERP_N) && record.interp_n > 0;
    // Without new parameters nothing says where the period ends.
    const bool lacks_period = periodic != present.periodic && keeps_conditions &&
                              !any(GRX_BS_INTERP_PARAMETERS) &&
                              (periodic || std::ranges::any_of(present.conditions, &spline_condition::node));
    constexpr int weighting = GRX_BS_RATIONALITY | GRX_BS_CP_WEIGHTS;
    // Naming the rationality ties it to the weights both ways: a rational curve has to bring them,
    // another must not. A new count of control points needs new places, and new knots unless the
    // old ones still fit in number.
    return first_objection({
        {lacks_period, GRX_BS_PERIODICITY | GRX_BS_INTERP_PARAMETERS},
        {any(GRX_BS_RATIONALITY) && !by_points, GRX_BS_RATIONALITY},
        {any(GRX_BS_RATIONALITY) && rational != any(GRX_BS_CP_WEIGHTS), weighting},
        {knots_misfit && !any(GRX_BS_CP_N | GRX_BS_INTERP_N), GRX_BS_DEGREE | GRX_BS_KNOT_VECTOR},
        {any(GRX_BS_CP_N) && by_points && !any(control_point_places), GRX_BS_CP_N | control_point_places},
        {any(GRX_BS_CP_N) && by_points && rational && !any(GRX_BS_CP_WEIGHTS), weighting},
        {any(GRX_BS_CP_N) && knots_misfit, GRX_BS_KNOT_VECTOR | GRX_BS_CP_N},
        {has_new_conditions && !any(condition_targets), GRX_BS_INTERP_N | condition_targets},
        {has_new_conditions && !any(GRX_BS_INTERP_PARAMETERS), GRX_BS_INTERP_N | GRX_BS_INTERP_PARAMETERS},
        {any(GRX_BS_CP_G_NODES) && !mask_has(GRX_BS_CP_G_NODES, present.mask), GRX_BS_CP_G_NODES},
        {any(GRX_BS_CP_WEIGHTS) && !rational, weighting},
    });
}

} // namespace

int missing_arrays(const spline_data &record) {
    const std::pair<int, const void *> arrays[] = {
        {GRX_BS_KNOT_VECTOR, record.knot_vector},
        {GRX_BS_CP_G_NODES, record.cp_g_nodes},
        {GRX_BS_CP_VECTORS, record.cp_vectors},
        {GRX_BS_CP_WEIGHTS, record.cp_weights},
        {GRX_BS_CP_FREEDOMS, record.cp_freedoms},
        {GRX_BS_INTERP_G_NODES, record.interp_g_nodes},
        {GRX_BS_INTERP_VECTORS, record.interp_vectors},
        {GRX_BS_INTERP_PARAMETERS, record.interp_parameters},
        {GRX_BS_INTERP_TYPES, record.interp_types},
        {GRX_BS_INTERP_WEIGHTS, record.interp_weights},
        {GRX_BS_INTERP_DURATIONS, record.interp_durations},
        {GRX_BS_INTERP_STATUSES, record.interp_statuses},
        {GRX_BS_INTERP_D_STATUSES, record.interp_d_statuses},
    };
    // Gathers the bits of all null arrays and then keeps those that the mask names. A null pointer
    // for a field not in use is fine, and several missing arrays are answered together.
    int missing = 0;
    for (const auto &[field, array] : arrays)
        missing |= array ? 0 : field;
    return missing & record.data_mask;
}

int check_new(const spline_data &record) {
    // missing_targets comes last, since it loops over a count and an array that the checks before
    // it have passed.
    for (const auto check : {missing_arrays, check_fields_of_new, check_numbers, missing_targets})
        if (const int wrong = check(record))
            return wrong;
    return 0;
}

int check_update(const spline_definition &present, const spline_data &record) {
    // The numbers are checked before the fields here, because check_fields_of_update adds count
    // and degree, which could overflow if they were out of range.
    for (const auto check : {missing_arrays, check_numbers})
        if (const int wrong = check(record))
            return wrong;
    const int wrong = check_fields_of_update(present, record);
    return wrong ? wrong : missing_targets(record);
}

} // namespace sketch_solver
