#include "engine/graph/values/dimension_item.h"

#include "engine/base/callback_dispatch.h"
#include "engine/curves/curve_handle.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/solve_geometry.h"

#include <optional>

namespace sketch_solver {
namespace {

void *application_of(const g_node *geometry) {
    return geometry ? geometry->shape->application_geometry : nullptr;
}

const vector2 *fixed_direction_of(const measuring_direction &direction) {
    return direction.line ? nullptr : &direction.vector;
}

} // namespace

/// The help of one end as the callbacks take it: a point on what is round, a parameter on other curves. It is
/// a copy, since the record may be gone before the callback returns.
class dimension_item::reported_help {
public:
    explicit reported_help(const end_help &help) {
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

void dimension_item::set_first_help(std::unique_ptr<curve_handle> handle, const solve_geometry &shape) {
    first_help_ = {std::move(handle), &shape};
}

void dimension_item::set_second_help(std::unique_ptr<curve_handle> handle, const solve_geometry &shape) {
    second_help_ = {std::move(handle), &shape};
}

int dimension_item::help_count() const {
    return (first_help_.handle ? 1 : 0) + (second_help_.handle ? 1 : 0);
}

curve_handle *dimension_item::help_for(const solve_geometry &shape) const {
    if (first_help_.shape == &shape)
        return first_help_.handle.get();
    return second_help_.shape == &shape ? second_help_.handle.get() : nullptr;
}

bool dimension_item::give_help(curve_handle *handle, const solve_geometry &shape) const {
    const curve_handle *help = help_for(shape);
    if (help && handle)
        handle->set_from_adaptor(*help);
    return help != nullptr;
}

bool dimension_item::take_help(const curve_handle &handle, const solve_geometry &shape) {
    curve_handle *help = help_for(shape);
    if (help)
        help->move_to_adaptor(handle);
    return help != nullptr;
}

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
    const measuring_direction along = direction_;
    if (along.kind == GRX_NOT_DIRECTED)
        frustum::automatic_dimension(type, value, &first, second, application_of(&first),
                                     application_of(second), at_first.point(), at_second.point(),
                                     at_first.parameter(), at_second.parameter());
    else
        frustum::automatic_dir_dimension(along.kind, value, &first, second, application_of(&first),
                                         application_of(second), fixed_direction_of(along), along.line,
                                         application_of(along.line), at_first.point(), at_second.point(),
                                         at_first.parameter(), at_second.parameter());
}

void dimension_item::report_constraint(g_node &first, g_node &second) const {
    const reported_help at_first(first_help_), at_second(second_help_);
    frustum::automatic_constraint(type, &first, &second, application_of(&first), application_of(&second),
                                  at_first.point(), at_second.point(), at_first.parameter(),
                                  at_second.parameter());
}

void dimension_item::report_constraint3(g_node &first, g_node &second, g_node &third) const {
    frustum::automatic_constraint3(type, &first, &second, &third, application_of(&first),
                                   application_of(&second), application_of(&third));
}

} // namespace sketch_solver
