// What the application does to a spline, and reads of it.

#include "engine/nodes/curves/spline_g_node.h"

#include "engine/base/status_version.h"
#include "engine/nodes/curves/spline_data_checks.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

// Answers the application's enquiries about a spline and takes its changes. enquire fills a record
// from the definition and the present shape, after checking that every requested field can be
// given. transform_by_matrix works on a copy and refresh_from checks its input first, so a refusal
// leaves the spline as it was. Accepted changes reach the definition, the shape and then the
// shape's copies. While a plan stands, redefine also moves the engine's own points, and
// refresh_from also updates the condition parts.
constexpr int fields_of_every_spline = GRX_BS_RIGIDITY | GRX_BS_PERIODICITY | GRX_BS_RATIONALITY |
                                       GRX_BS_DEGREE | GRX_BS_KNOT_VECTOR | GRX_BS_CP_N | GRX_BS_CP_VECTORS |
                                       GRX_BS_CP_WEIGHTS | GRX_BS_CP_FREEDOMS | GRX_BS_INTERP_N |
                                       GRX_BS_INTERP_CON_BAL;
// These are added only when there are conditions. Fields in neither mask, such as
// GRX_BS_CP_G_NODES and GRX_BS_INTERP_PARAMETERS, can be given only if the definition's own mask
// has them.
constexpr int fields_of_conditions = GRX_BS_INTERP_G_NODES | GRX_BS_INTERP_VECTORS | GRX_BS_INTERP_TYPES |
                                     GRX_BS_INTERP_WEIGHTS | GRX_BS_INTERP_DURATIONS |
                                     GRX_BS_INTERP_STATUSES | GRX_BS_INTERP_D_STATUSES;

/// Writes the fields of a record that its mask asks for, and no others.
struct record_filler {
    spline_data &record;

    void put(int field, int &place, int value) const {
        if (mask_has(field, record.data_mask))
            place = value;
    }
    // Element is deduced from the array alone, and the value converts to it. The array is not
    // touched unless its field was asked for.
    template <class Element>
    void put(int field, Element *array, std::size_t index, std::type_identity_t<Element> value) const {
        if (mask_has(field, record.data_mask))
            array[index] = value;
    }
    // Vectors lie as x, y pairs, so the one at index 3 fills places 6 and 7.
    void put(int field, double *array, std::size_t index, vector2 value) const {
        put(field, array, 2 * index, value.x);
        put(field, array, 2 * index + 1, value.y);
    }
    void put_node(int field, g_node **array, std::size_t index, g_node *node) const {
        put(field, array, index, current_context().handles.issue(node));
    }

    void put_curve(const spline_definition &defined, const bspline_curve &curve) const {
        put(GRX_BS_RIGIDITY, record.rigidity, defined.rigidity);
        put(GRX_BS_PERIODICITY, record.periodicity,
            defined.periodic ? GRX_BS_PERIODICITY_PER : GRX_BS_PERIODICITY_NON_PER);
        put(GRX_BS_RATIONALITY, record.rationality,
            curve.is_rational() ? GRX_BS_RATIONALITY_RAT : GRX_BS_RATIONALITY_NON_RAT);
        put(GRX_BS_DEGREE, record.degree, curve.degree);
        put(GRX_BS_CP_N, record.cp_n, curve.function_count());
        for (std::size_t i = 0; i < curve.knots.size(); ++i)
            put(GRX_BS_KNOT_VECTOR, record.knot_vector, i, curve.knots[i]);
        for (std::size_t i = 0; i < curve.points.size(); ++i) {
            put_node(GRX_BS_CP_G_NODES, record.cp_g_nodes, i, defined.control_nodes[i]);
            put(GRX_BS_CP_VECTORS, record.cp_vectors, i, curve.points[i]);
            put(GRX_BS_CP_WEIGHTS, record.cp_weights, i, curve.weight(static_cast<int>(i)));
            put(GRX_BS_CP_FREEDOMS, record.cp_freedoms, i, defined.freedoms[i]);
        }
    }

    void put_conditions(const spline_definition &defined) const {
        const spline_conditions &conditions = defined.conditions;
        put(GRX_BS_INTERP_N, record.interp_n, static_cast<int>(conditions.size()));
        for (std::size_t i = 0; i < conditions.size(); ++i) {
            const spline_condition &condition = conditions[i];
            put_node(GRX_BS_INTERP_G_NODES, record.interp_g_nodes, i, condition.node);
            // The mask is tested here as well so that vector_of runs only when its result is
            // wanted.
            if (mask_has(GRX_BS_INTERP_VECTORS, record.data_mask))
                put(GRX_BS_INTERP_VECTORS, record.interp_vectors, i, condition.vector_of());
            put(GRX_BS_INTERP_PARAMETERS, record.interp_parameters, i, condition.parameter);
            put(GRX_BS_INTERP_TYPES, record.interp_types, i, condition.type);
            put(GRX_BS_INTERP_WEIGHTS, record.interp_weights, i, condition.weight);
            put(GRX_BS_INTERP_DURATIONS, record.interp_durations, i, condition.duration);
            put(GRX_BS_INTERP_STATUSES, record.interp_statuses, i, condition.status);
            put(GRX_BS_INTERP_D_STATUSES, record.interp_d_statuses, i, in_status_version(condition.d_status));
        }
        // A periodic spline has one parameter more than it has conditions: with five conditions,
        // places 0 to 4 hold theirs and place 5 the closing one, so the array needs six places.
        if (defined.periodic && !conditions.empty())
            put(GRX_BS_INTERP_PARAMETERS, record.interp_parameters, conditions.size(),
                conditions.closing_parameter);
        if (mask_has(GRX_BS_INTERP_CON_BAL, record.data_mask))
            record.interp_con_bal = defined.fit_balance();
    }
};

} // namespace

void spline_g_node::redefine(spline_definition defined) {
    // The ties to the old points must be undone while the definition still lists them, for after
    // the move they can no longer be found from here.
    for (g_node *point : definition_.defining_points()) {
        point->remove_dependant(*this);
        remove_dependant(*point);
    }
    definition_ = std::move(defined);
    for (g_node *point : definition_.defining_points()) {
        point->add_dependant(*this);
        add_dependant(*point);
    }
    // hand_over_shape reads earlier points by the index of the present control points, and the new
    // definition may have a different number.
    forget_earlier_shapes();
    spline_shape().set_from_data(definition_.curve, definition_.periodic);
    place_own_points();
    push_shape_to_copies();
}

void spline_g_node::place_own_points() {
    // A planned node where the definition has none was made by make_control_points, which also
    // fills joined_. Testing that first keeps joined_ from being read when it is empty, as for a
    // spline that does not follow.
    for (std::size_t i = 0; i < planned_nodes_.size(); ++i)
        if (planned_nodes_[i] && !definition_.control_nodes[i] && joined_[i] == static_cast<int>(i))
            planned_nodes_[i]->shape->take_values_from(solve_point(definition_.curve.points[i]));
}

void spline_g_node::restore_shape() {
    // The comparison is exact, so even a slight difference left by a trial is undone, while an
    // unchanged shape costs its copies nothing. It looks at the points alone.
    if (spline_shape().curve().points == definition_.curve.points)
        return;
    spline_shape().set_from_data(definition_.curve, definition_.periodic);
    push_shape_to_copies();
}

int spline_g_node::enquire(spline_data &record) const {
    if (const int missing = missing_arrays(record))
        return missing;
    const int known =
        definition_.mask | fields_of_every_spline | (conditions().empty() ? 0 : fields_of_conditions);
    // Asking for GRX_BS_INTERP_TYPES of a spline without conditions returns that bit, unless the
    // definition's mask has it, and the record stays unwritten.
    if (const int unknown = record.data_mask & ~known)
        return unknown;
    const record_filler filler{record};
    // The curve comes from the shape, so an enquiry during a solve sees its present points, while
    // nodes and freedoms come from the definition.
    filler.put_curve(definition_, spline_shape().curve());
    filler.put_conditions(definition_);
    return 0;
}

bool spline_g_node::transform_by_matrix(const double *matrix) {
    spline_definition moved = definition_;
    if (!moved.curve.transform_points(matrix))
        return false;
    redefine(std::move(moved));
    return true;
}

int spline_g_node::refresh_from(const spline_data &record) {
    constexpr int refreshable = GRX_BS_CP_WEIGHTS | GRX_BS_INTERP_VECTORS;
    if (const int missing = missing_arrays(record) & refreshable)
        return missing;

    std::vector<double> weights = definition_.curve.weights;
    // The stored weights set the count: where there are none, nothing is copied and the check
    // below passes.
    if (mask_has(GRX_BS_CP_WEIGHTS, record.data_mask))
        std::copy_n(record.cp_weights, weights.size(), weights.begin());
    if (!std::ranges::all_of(weights, [](double weight) { return std::isfinite(weight) && weight > 0.0; }))
        return GRX_BS_CP_WEIGHTS;
    spline_conditions refreshed = conditions();
    for (std::size_t i = 0; mask_has(GRX_BS_INTERP_VECTORS, record.data_mask) && i < refreshed.size(); ++i) {
        // A condition on a node keeps its place in the array though its vector is ignored: if
        // condition 0 has a node, the vector of condition 1 is still read from places 2 and 3.
        if (refreshed[i].node)
            continue;
        refreshed[i].target = {record.interp_vectors[2 * i], record.interp_vectors[2 * i + 1]};
        if (!refreshed[i].admits(refreshed[i].target))
            return GRX_BS_INTERP_VECTORS;
    }

    // Nothing of the spline has changed up to here, so the returns above need no undoing.
    for (int i = 0; i < std::ssize(weights); ++i)
        shape->set_control_point_weight(i, weights[i]);
    definition_.curve.weights = std::move(weights);
    // The copies carry their part pointers with them. refresh_parts reads the targets from the
    // definition, so it has to follow this.
    std::ranges::copy(refreshed, definition_.conditions.begin());
    refresh_parts();
    push_shape_to_copies();
    mark_scale_dependent();
    return 0;
}

} // namespace sketch_solver
