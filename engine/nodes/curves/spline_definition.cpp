/*
 * Merges records into the definition of a spline and fits its curve to the conditions.
 * apply_record takes the conditions first, then the basis, and then the weights, freedoms and
 * control points, whose lists are sized by that basis. Until all of these have passed, mask
 * describes the earlier records alone, and the steps depend on that. Later, fit and fit_balance
 * combine the roles of the control points with a copy of the conditions.
 */
#include "engine/nodes/curves/spline_definition.h"

#include "engine/nodes/g_node/g_node.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <unordered_map>

namespace sketch_solver {
namespace {

/// Spaces the control points without a node evenly between their neighbours with one, and carries the nearest
/// step on beyond the first and the last of those.
void fill_missing_control_points(std::vector<vector2> &points, const std::vector<g_node *> &nodes) {
    const int count = static_cast<int>(points.size());
    int first = -1, last = -1;
    for (int i = 0; i < count; ++i) {
        if (!nodes[i])
            continue;
        // A stretch is filled once its far end is found: with nodes at 0 and 3, points 1 and 2 get
        // the fractions 1/3 and 2/3.
        for (int between = last + 1; last >= 0 && between < i; ++between)
            points[between] = interpolate(points[last], points[i], double(between - last) / (i - last));
        first = first < 0 ? i : first;
        last = i;
    }
    if (first < 0)
        return;
    // A single node gives zero steps, so the other points all fall on it. Nodes at indices 1 and 3
    // with x = 0 and x = 4 put point 2 at x = 2, and the same step puts point 0 at x = -2.
    const vector2 first_step = first < last ? points[first + 1] - points[first] : vector2{};
    const vector2 last_step = first < last ? points[last] - points[last - 1] : vector2{};
    for (int i = 0; i < first; ++i)
        points[i] = points[first] - double(first - i) * first_step;
    for (int i = last + 1; i < count; ++i)
        points[i] = points[last] + double(i - last) * last_step;
}

void join_coincident_points(const std::vector<vector2> &points, std::vector<int> &classes) {
    // `classes` must arrive as 0, 1, 2 and so on, because its copy serves as the indices to sort.
    // Sorting by x lets the inner loop stop early instead of comparing all pairs.
    std::vector<int> by_x = classes;
    std::ranges::stable_sort(by_x, {}, [&points](int i) { return points[i].x; });
    for (auto own = by_x.begin(); own != by_x.end(); ++own)
        for (auto other = own + 1;
             other != by_x.end() && points[*other].x - points[*own].x < linear_resolution(); ++other)
            if ((points[*other] - points[*own]).length() < linear_resolution())
                classes[std::max(*own, *other)] = std::min({classes[std::max(*own, *other)], *own, *other});
    // An entry names itself or a lower index, and lower entries are settled first, so one pass
    // follows a chain: 0, 0, 1 becomes 0, 0, 0.
    for (int &first : classes)
        first = classes[first];
}

} // namespace

int spline_definition::apply_record(const spline_data &record) {
    const bool was_periodic = periodic;
    if (mask_has(GRX_BS_RIGIDITY, record.data_mask))
        rigidity = static_cast<bs_rigidity>(record.rigidity);
    if (mask_has(GRX_BS_PERIODICITY, record.data_mask))
        periodic = record.periodicity == GRX_BS_PERIODICITY_PER;
    // The conditions have to be current before take_basis derives knots from them.
    if (const int wrong = conditions.import(record, periodic, mask_has(GRX_BS_INTERP_TYPES, mask)))
        return wrong;
    // Knots that were derived for the other sort of curve are of no use.
    if (periodic != was_periodic && !mask_has(GRX_BS_CP_N, mask))
        curve = {{curve.degree, {}}, {}, {}};

    for (const auto step : {&spline_definition::take_basis, &spline_definition::take_weights,
                            &spline_definition::take_freedoms, &spline_definition::take_control_points})
        if (const int wrong = (this->*step)(record))
            return wrong;
    // Added last, because take_control_points reads a mask of 0 as the sign that the spline is
    // being made.
    mask |= record.data_mask;
    return 0;
}

int spline_definition::take_basis(const spline_data &record) {
    const auto has = [&record](int bits) { return mask_has(bits, record.data_mask); };
    const int degree = has(GRX_BS_DEGREE) ? record.degree : curve.degree;
    // Once a count of control points has been given, the conditions no longer shape the basis.
    const bool is_counted = has(GRX_BS_CP_N) || mask_has(GRX_BS_CP_N, mask);
    const bspline_basis derived =
        is_counted ? bspline_basis{} : conditions.knots_from_parameters(degree, periodic);
    const int count = has(GRX_BS_CP_N) ? record.cp_n
                      : is_counted     ? curve.function_count()
                                       : derived.function_count();
    // With a given count, degree 3 takes at least 4 control points for an open curve and 7 for a
    // periodic one. A derived basis has had its sites counted by knots_from_parameters.
    if (count <= (periodic && is_counted ? 2 * degree : degree))
        return is_counted ? GRX_BS_CP_N : GRX_BS_INTERP_N;

    // Compared before curve.degree is overwritten, since the test needs the old degree.
    const bool knots_fit = degree == curve.degree && count == curve.function_count();
    curve.degree = degree;
    // Derived knots are replaced only for new parameters or a changed size, so an update of
    // targets alone leaves the basis as it is.
    if (has(GRX_BS_KNOT_VECTOR))
        curve.knots.assign(record.knot_vector, record.knot_vector + count + degree + 1);
    else if (!is_counted && (has(GRX_BS_INTERP_PARAMETERS) || !knots_fit))
        curve.knots = derived.knots;
    if (curve.function_count() != count || !curve.is_valid())
        return is_counted || has(GRX_BS_KNOT_VECTOR) ? GRX_BS_KNOT_VECTOR : GRX_BS_INTERP_PARAMETERS;

    // The parameters are in order, so the first and the last stand for all. The margin lets a
    // condition at an end of the curve miss it by rounding.
    const double margin = epsilon * (std::abs(curve.start_parameter()) + std::abs(curve.end_parameter()));
    const bool are_on_curve =
        conditions.empty() || (conditions.front().parameter >= curve.start_parameter() - margin &&
                               conditions.back().parameter <= curve.end_parameter() + margin);
    return are_on_curve ? 0 : GRX_BS_INTERP_PARAMETERS;
}

int spline_definition::take_weights(const spline_data &record) {
    const bool rational = mask_has(GRX_BS_RATIONALITY, record.data_mask)
                              ? record.rationality == GRX_BS_RATIONALITY_RAT
                              : curve.is_rational();
    // Control points new to a rational curve start with weight 1. A curve that is not rational
    // drops its weights, and the copy below then takes nothing.
    curve.weights.resize(rational ? curve.function_count() : 0, 1.0);
    if (mask_has(GRX_BS_CP_WEIGHTS, record.data_mask))
        std::copy_n(record.cp_weights, curve.weights.size(), curve.weights.begin());
    const auto is_weight = [](double weight) { return std::isfinite(weight) && weight > 0.0; };
    return std::ranges::all_of(curve.weights, is_weight) ? 0 : GRX_BS_CP_WEIGHTS;
}

int spline_definition::take_freedoms(const spline_data &record) {
    freedoms.resize(curve.function_count(), GRX_BS_CP_FREEDOM_FREE);
    for (std::size_t i = 0; mask_has(GRX_BS_CP_FREEDOMS, record.data_mask) && i < freedoms.size(); ++i) {
        const int freedom = record.cp_freedoms[i];
        if (freedom != GRX_BS_CP_FREEDOM_FREE && freedom != GRX_BS_CP_FREEDOM_FIXED)
            return GRX_BS_CP_FREEDOMS;
        freedoms[i] = static_cast<bs_cp_freedom>(freedom);
    }
    return 0;
}

int spline_definition::take_control_points(const spline_data &record) {
    const int count = curve.function_count();
    const bool has_nodes = mask_has(GRX_BS_CP_G_NODES, record.data_mask);
    const bool has_vectors = !has_nodes && mask_has(GRX_BS_CP_VECTORS, record.data_mask);
    // Without places in the record and with the same count, the present points stay, so a later
    // fit starts from where the last one ended.
    if (!has_nodes && !has_vectors && std::ssize(curve.points) != count)
        curve.points = conditions.initial_control_points(curve, periodic);
    curve.points.resize(count);
    control_nodes.resize(count);

    for (int i = 0; i < count; ++i) {
        if (has_nodes) {
            control_nodes[i] = point_of_handle(record.cp_g_nodes[i]);
            // Only the record that makes a spline may leave a point out.
            if (!control_nodes[i] && (record.cp_g_nodes[i] || mask != 0))
                return GRX_BS_CP_G_NODES;
        }
        // Nodes are read again even if the record names no control points, so an update without
        // vectors also catches up with points that have moved.
        if (has_vectors)
            curve.points[i] = {record.cp_vectors[2 * i], record.cp_vectors[2 * i + 1]};
        else if (control_nodes[i])
            curve.points[i] = control_nodes[i]->shape->application_point(false);
        if (!curve.points[i].is_finite())
            return has_vectors ? GRX_BS_CP_VECTORS : GRX_BS_CP_G_NODES;
    }
    if (has_nodes)
        fill_missing_control_points(curve.points, control_nodes);
    return 0;
}

std::vector<int> spline_definition::control_point_classes() const {
    const int count = curve.function_count();
    std::vector<int> classes(count);
    std::iota(classes.begin(), classes.end(), 0);
    // The last control points of a derived periodic basis repeat the first: of 8 with degree 3,
    // numbers 5, 6 and 7 are the same as 0, 1 and 2.
    if (periodic && !mask_has(GRX_BS_CP_N, mask)) {
        for (int i = count - curve.degree; i < count; ++i)
            classes[i] = classes[i - (count - curve.degree)];
    } else if (mask_has(GRX_BS_CP_G_NODES, mask)) {
        // try_emplace keeps the index of the first use, so repeated uses of a node share it. A
        // point without a node stays on its own.
        std::unordered_map<const g_node *, int> first_use;
        for (int i = 0; i < count; ++i)
            if (control_nodes[i])
                classes[i] = first_use.try_emplace(control_nodes[i], i).first->second;
    } else if (mask_has(GRX_BS_CP_N | GRX_BS_CP_VECTORS, mask)) {
        join_coincident_points(curve.points, classes);
    }
    return classes;
}

bool spline_definition::control_point_fixed(int index) const {
    return freedoms[index] == GRX_BS_CP_FREEDOM_FIXED ||
           (control_nodes[index] && control_nodes[index]->is_plainly_fixed_or_frozen());
}

std::vector<control_point_role> spline_definition::control_point_roles() const {
    std::vector<control_point_role> roles;
    // The size is read before the push, so it is the index of the control point that `identity`
    // belongs to.
    for (const int identity : control_point_classes())
        roles.push_back({control_point_fixed(static_cast<int>(roles.size())), identity});
    return roles;
}

bs_status spline_definition::fit() {
    if (conditions.empty())
        return GRX_BS_STATUS_OK;
    const std::vector<control_point_role> roles = control_point_roles();
    // The fit works on plain copies, whose statuses are carried back by index whatever the result.
    // A negative balance is answered without calling fit_spline, which leaves the curve untouched,
    // while a balance of 0 still goes ahead.
    std::vector<interpolation_condition> asked(conditions.begin(), conditions.end());
    const bs_status result = interpolation_balance(roles, asked) < 0 ? GRX_BS_STATUS_OVER_DEFINED
                                                                     : fit_spline(curve, roles, asked);
    for (std::size_t i = 0; i < asked.size(); ++i)
        conditions[i].status = asked[i].status;
    return result;
}

int spline_definition::fit_balance() const {
    // Asking on a copy leaves the statuses in the conditions as the last fit set them.
    std::vector<interpolation_condition> asked(conditions.begin(), conditions.end());
    return interpolation_balance(control_point_roles(), asked);
}

// Control points come before conditions. Nulls, from control points without a node and conditions
// of other types, are dropped, so a position here is not the index of a control point.
std::vector<g_node *> spline_definition::defining_points() const {
    std::vector<g_node *> points = control_nodes;
    std::ranges::transform(conditions, std::back_inserter(points), &spline_condition::node);
    std::erase(points, nullptr);
    return points;
}

} // namespace sketch_solver
