/*
 * Holds the type, value, direction and help positions of a dimension, and passes them to the
 * application as a weight query or as a report. Help is stored with the address of the shape it
 * belongs to, and that address is how it is found again. The reporting methods first turn the help
 * into plain points and parameters, replace each geometry by its handle and application object,
 * and then choose the callback by direction or by number of geometries.
 */
#include "engine/graph/values/dimension_item.h"

#include "engine/base/callback_dispatch.h"
#include "engine/curves/curve_handle.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/solve_geometry.h"

#include <algorithm>
#include <optional>

namespace sketch_solver {
namespace {

// Null is let through because a radius has no second geometry and a deduced constraint may have
// fewer than four.
void *application_of(const g_node *geometry) {
    return geometry ? geometry->shape->application_geometry : nullptr;
}

// The result points into `direction`, which must therefore outlive the callback. It is null when a
// line gives the direction, and the line is then passed separately.
const vector2 *fixed_direction_of(const measuring_direction &direction) {
    return direction.line ? nullptr : &direction.vector;
}

} // namespace

/// The help of one end as the callbacks take it: a point on what is round, a parameter on other curves. It is
/// a copy, since the record may be gone before the callback returns.
class dimension_item::reported_help {
public:
    explicit reported_help(const end_help &help) {
        // Without help the callback gets a null point and the parameter 0.0.
        if (!help.handle)
            return;
        switch (help.shape->kind) {
        case GRX_CIRCLE:
        case GRX_CIRCLE_IN_SET:
        case GRX_ELLIPSE:
        case GRX_OFFSET_OF_ELLIPSE:
            point_ = help.handle->point();
            break;
        case GRX_PARAMETRIC:
        case GRX_SPLINE:
        case GRX_OFFSET_OF_CURVE:
            parameter_ = help.handle->parameter();
            break;
        // Other kinds, such as lines, give neither point nor parameter even when a handle is
        // stored.
        default:
            break;
        }
    }

    const vector2 *point() const { return point_ ? &*point_ : nullptr; }
    double parameter() const { return parameter_; }

private:
    std::optional<vector2> point_;
    double parameter_ = 0.0;
};

dimension_item::dimension_item(dimension_type_code type, double value) : type(type), value(value) {}

dimension_item::dimension_item(const measuring_direction &direction, double value)
    : type(GRX_DISTANCE), value(value), direction_(direction) {}

dimension_item::~dimension_item() = default;

// The handle's content is copied into the record, and the object passed in ends with the call. The
// shape is kept by address only, so the record does not own it and a replaced shape no longer
// finds its help.
void dimension_item::set_first_help(std::unique_ptr<curve_handle> handle, const solve_geometry &shape) {
    first_help_ = {*handle, &shape};
}

void dimension_item::set_second_help(std::unique_ptr<curve_handle> handle, const solve_geometry &shape) {
    second_help_ = {*handle, &shape};
}

int dimension_item::help_count() const {
    return (first_help_.handle ? 1 : 0) + (second_help_.handle ? 1 : 0);
}

// Matches by address. An end without help has a null shape, which equals no reference, so the
// handle is present whenever an end matches. If both ends lie on the same shape, the first one
// answers.
const curve_handle *dimension_item::help_for(const solve_geometry &shape) const {
    if (first_help_.shape == &shape)
        return &*first_help_.handle;
    return second_help_.shape == &shape ? &*second_help_.handle : nullptr;
}

// With a null handle this only asks whether there is help; the result is the same either way.
bool dimension_item::give_help(curve_handle *handle, const solve_geometry &shape) const {
    const curve_handle *help = help_for(shape);
    if (help && handle)
        handle->set_from_adaptor(*help);
    return help != nullptr;
}

bool dimension_item::take_help(const curve_handle &handle, const solve_geometry &shape) {
    // The cast only takes off the const that help_for adds, since the record itself is not const
    // in this method.
    auto *help = const_cast<curve_handle *>(help_for(shape));
    if (help)
        help->move_to_adaptor(handle);
    return help != nullptr;
}

// An undirected dimension is weighed by its type; a directed one by the kind of its direction,
// together with a fixed vector or a line.
double dimension_item::weight(const g_node &first, const g_node *second) const {
    const reported_help at_first(first_help_), at_second(second_help_);
    if (direction_.kind == GRX_NOT_DIRECTED)
        return frustum::autodim_weight(type, value, application_of(&first), application_of(second),
                                       at_first.point(), at_second.point(), at_first.parameter(),
                                       at_second.parameter());
    return frustum::autodim_dir_weight(direction_.kind, value, application_of(&first), application_of(second),
                                       fixed_direction_of(direction_), application_of(direction_.line),
                                       at_first.point(), at_second.point(), at_first.parameter(),
                                       at_second.parameter());
}

void dimension_item::report_dimension(g_node &first, g_node *second) const {
    const reported_help at_first(first_help_), at_second(second_help_);
    // A copy, because fixed_direction_of yields a pointer into it and the record may go away
    // during the callback.
    const measuring_direction along = direction_;
    if (along.kind == GRX_NOT_DIRECTED)
        frustum::automatic_dimension(type, value, handle_of_geometry(&first), handle_of_geometry(second),
                                     application_of(&first), application_of(second), at_first.point(),
                                     at_second.point(), at_first.parameter(), at_second.parameter());
    else
        frustum::automatic_dir_dimension(
            along.kind, value, handle_of_geometry(&first), handle_of_geometry(second), application_of(&first),
            application_of(second), fixed_direction_of(along), handle_of_geometry(along.line),
            application_of(along.line), at_first.point(), at_second.point(), at_first.parameter(),
            at_second.parameter());
}

void dimension_item::report_constraint(g_node &first, g_node &second) const {
    const reported_help at_first(first_help_), at_second(second_help_);
    frustum::automatic_constraint(type, handle_of_geometry(&first), handle_of_geometry(&second),
                                  application_of(&first), application_of(&second), at_first.point(),
                                  at_second.point(), at_first.parameter(), at_second.parameter());
}

// This callback takes no help positions, so any that the record holds are left out.
void dimension_item::report_constraint3(g_node &first, g_node &second, g_node &third) const {
    frustum::automatic_constraint3(type, handle_of_geometry(&first), handle_of_geometry(&second),
                                   handle_of_geometry(&third), application_of(&first),
                                   application_of(&second), application_of(&third));
}

// The fourth entry decides: if it is set, the callback for four geometries is used, which takes no
// help. Otherwise the other callback gets three places, the third of them null when only two
// geometries are given.
void dimension_item::report_deduced(const std::array<g_node *, 4> &ends) const {
    std::array<g_node *, 4> handles;
    std::array<void *, 4> objects;
    std::ranges::transform(ends, handles.begin(), handle_of_geometry);
    std::ranges::transform(ends, objects.begin(), application_of);
    if (ends[3])
        return frustum::deduced_constraint4(type, handles[0], handles[1], handles[2], handles[3], objects[0],
                                            objects[1], objects[2], objects[3]);
    const reported_help at_first(first_help_), at_second(second_help_);
    frustum::deduced_constraint(type, handles[0], handles[1], handles[2], objects[0], objects[1], objects[2],
                                at_first.point(), at_second.point(), at_first.parameter(),
                                at_second.parameter());
}

// The lookup goes through the representative, so geometries that share one are reported under the
// same handle.
g_node *handle_of_geometry(g_node *geometry) {
    return geometry ? static_cast<g_node *>(current_context().handles.handle_of(geometry->representative()))
                    : nullptr;
}

} // namespace sketch_solver
