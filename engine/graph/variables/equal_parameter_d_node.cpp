/*
 * Keeps two parameters of one curve equal throughout an evaluation. The constraint first steps
 * aside with its dimensions marked as sharing a parameter, and those marks are later released.
 * Where an equation has to take over, prepare_equation builds one whose residual is the parameter
 * difference scaled to a length. takes_part_ and equation_ record the stage reached:
 * merge_d_status reads them to find whose status applies, and restore_ends clears both for the
 * next evaluation.
 */
#include "engine/graph/variables/equal_parameter_d_node.h"

#include "engine/graph/p_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/closest_points.h"

#include <algorithm>
#include <cassert>
#include <cmath>

namespace sketch_solver {
namespace {

/// The shorter way round a closed curve.
double parameter_difference(const solve_geometry &curve, double first, double second) {
    // The remainder lands within half a period either way: with period 10, parameters 9.5 and 0.5
    // differ by -1, not 9.
    return curve.is_bounded() ? first - second : std::remainder(first - second, curve.period());
}

/// What makes a difference of the two parameters a length. A curve may stand still at a cusp.
double length_per_parameter(const std::array<p_node *, 2> &parameters) {
    // The larger of the two speeds counts, but never less than 1: speeds 0 and 0.5 give 1. So the
    // equation does not vanish where the curve stands still.
    double speed = 1.0;
    for (const p_node *each : parameters)
        speed = std::max(speed, each->curve.shape->evaluate(each->parameter()).first.length());
    return speed;
}

void mark_as_shared(const p_node &parameter) {
    for (d_node *dimension : {&parameter.dimension, &parameter.acting_dimension()})
        dimension->flags |= D_PARAMETER_LINKS;
}

/// How far the place lies from a point, line or circle that is to be there.
double distance_from(const solve_geometry &other, vector2 place) {
    const vector2 gap = place - other.position();
    switch (other.kind) {
    case GRX_LINE:
        return std::abs(offset_from_line(place, other));
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        // Inside and outside count alike: with radius 5, places 3 and 7 from the centre are both 2
        // away.
        return std::abs(gap.length() - other.circle_radius());
    default:
        return gap.length();
    }
}

/// A contact must be there as well: on the far side of an ellipse is another foot of the same geometry.
/// Between two curves the dimension itself says whether they touch.
bool is_met_at(const p_node &parameter, double place) {
    const dimension_type_code type = parameter.acting_dimension().type;
    const g_node &other = parameter.acting_geometry();
    return other.is_ellipse_like() ||
           (parameter.is_met_at(place) &&
            ((type != GRX_COINCIDENT && type != GRX_TANGENT) ||
             distance_from(*other.shape, parameter.curve.shape->evaluate(place).point) <
                 linear_resolution()));
}

class equal_parameter_equation final : public e_node {
public:
    equal_parameter_equation(node_list &owner, const std::array<p_node *, 2> &parameters)
        : e_node(owner, equation_handle::of_the_engine()), scale_(length_per_parameter(parameters)) {
        // The residual is scale_ times first minus second, so these coefficients are its
        // derivatives and must change together with it. The order matters too, because residual()
        // reads terms 0 and 1 by position.
        add_parameter(*parameters[0], {.stored_coefficient = scale_});
        add_parameter(*parameters[1], {.stored_coefficient = -scale_});
    }

    std::optional<double> residual() const override {
        if (!update_parameters())
            return std::nullopt;
        const p_node &first = *parameter_terms()[0].parameter, &second = *parameter_terms()[1].parameter;
        return scale_ * parameter_difference(*first.curve.shape, first.parameter(), second.parameter());
    }

private:
    const double scale_;
};

} // namespace

equal_parameter_d_node::equal_parameter_d_node(p_node &first, p_node &second, node_list &owner,
                                               void *application)
    : d_node(nullptr, first.curve, first.other_geometry(), &owner, GRX_EQUAL_PARAMETER, application),
      parameters{&first, &second}, second_geometry_(&second.other_geometry()) {
    assert(&first.curve == &second.curve);
    for (g_node *geometry : {end_node_1, end_node_2, second_geometry_})
        geometry->add_reference(*this);
    for (p_node *parameter : parameters)
        parameter->users.push_back(this);
}

void equal_parameter_d_node::remove() {
    for (p_node *parameter : parameters)
        std::erase(parameter->users, this);
    d_node::remove();
}

bool equal_parameter_d_node::parameters_agree() const {
    const std::optional<double> first = parameters[0]->measured_parameter();
    const std::optional<double> second = parameters[1]->measured_parameter();
    const solve_geometry &curve = *end_node_1->shape;
    // Both values are tested before they are dereferenced. The parameter difference and the point
    // distance are both needed: a curve that crosses itself has one point at two parameters, and
    // at a cusp the speed is 0, so the product there says nothing.
    return first && second && is_met_at(*parameters[0], *first) && is_met_at(*parameters[1], *second) &&
           std::abs(parameter_difference(curve, *first, *second)) * curve.evaluate(*first).first.length() <
               linear_resolution() &&
           (curve.evaluate(*first).point - curve.evaluate(*second).point).length() < linear_resolution();
}

void equal_parameter_d_node::prepare() {
    reactivate();
    current_solving_context().count_special_dimension(type);
    flags &= ~D_OUT_OF_PLAY;
}

void equal_parameter_d_node::prepare_links() {
    mark_as_shared(*parameters[0]);
    mark_as_shared(*parameters[1]);
    // From here on merge_d_status follows the two other geometries, and
    // classes_of_equal_parameters includes this pair.
    takes_part_ = true;
    step_aside();
}

// Constraints may share a dimension, so releasing one after another's prepare_equation could wipe
// marks that the equation needs. A dimension with D_HELP_UNKNOWN keeps its mark.
void equal_parameter_d_node::release_parameters() {
    for (const p_node *parameter : parameters)
        for (d_node *dimension : {&parameter->dimension, &parameter->acting_dimension()})
            if (!dimension->has_flag(D_HELP_UNKNOWN))
                dimension->flags &= ~D_PARAMETER_LINKS;
}

void equal_parameter_d_node::prepare_equation(graph_contents &graph) {
    // The equation ties the representatives, which need not be the parameters marked in
    // prepare_links, so they get marks of their own.
    p_node &first = parameters[0]->representative(), &second = parameters[1]->representative();
    mark_as_shared(first);
    mark_as_shared(second);
    equation_ = new equal_parameter_equation(graph.internal_e_list, {&first, &second});
    equation_->link_parameters();
    equation_->begin_evaluation();
}

fixedness equal_parameter_d_node::fixedness_class() const {
    return fixedness_of({end_node_1, end_node_2, second_geometry_});
}

void equal_parameter_d_node::refresh_after_change(const g_node *old_node, g_node *new_node) {
    // The base constructor was not given this geometry, so it is replaced here. The base call
    // still follows, since the same node may also be an end.
    if (second_geometry_ == old_node)
        second_geometry_ = new_node;
    d_node::refresh_after_change(old_node, new_node);
}

void equal_parameter_d_node::restore_ends() {
    // Only the pointer is dropped here; the equation itself was made in the graph's
    // internal_e_list.
    equation_ = nullptr;
    takes_part_ = false;
    d_node::restore_ends();
}

d_status_code equal_parameter_d_node::merge_d_status(d_status_code status) {
    // Without an equation it holds because what meets the curve there is one, and so it fails with that.
    if (equation_)
        status = more_severe_d_status(equation_->d_status(), status);
    else if (takes_part_)
        status = more_severe_d_status(
            d_status_of(std::min(parameters[0]->other_geometry().status, second_geometry_->status)), status);
    return d_node::merge_d_status(status);
}

} // namespace sketch_solver
