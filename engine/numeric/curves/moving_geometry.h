#pragma once

#include "engine/base/resolution_context.h"
#include "engine/curves/curve_frame.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/curves/curve_parameter.h"
#include "engine/numeric/linear/jet.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/kind_freedoms.h"

namespace sketch_solver {

/// One geometry of a row; of a curve also where on it the row measures.
struct row_end {
    const g_node *node;
    const curve_parameter *parameter = nullptr;
};

/// What varies in a row.
enum class row_variation {
    motion, ///< the components of its geometries, in the order of `geometry_vars::derivative`
    bending ///< a curve's point and first derivative at the parameter, while all else stands still
};
constexpr std::size_t bending_variables = 4;

/// A geometry as a function of its components and of its curve parameter, about where it stands. It moves
/// just as `shift_freedom` moves it. Its variables are those of `Number` from `first_variable` on.
template <class Number, int Order, row_variation Varied = row_variation::motion>
class moving_geometry {
public:
    using vector = jet_vector<Number>;

    struct curve_place {
        vector point;
        vector tangent; ///< a unit vector; no number where the curve has none
    };

    moving_geometry(const row_end &end, std::size_t first_variable)
        : shape(*end.node->shape), parameter(end.parameter), pivot(pivot_of(*end.node)),
          first(first_variable) {}

    const solve_geometry &shape;
    const curve_parameter *const parameter;

    bool is_line() const { return shape.kind == GRX_LINE; }
    bool is_curve() const { return shape.is_ellipse_like(); }

    /// The point or the centre; of other curves the start.
    vector position() const { return is_curve() ? carried(shape.position()) : shifted(shape.position()); }
    /// Zero for all but a circle.
    Number radius() const {
        return is_circular_kind(shape) ? shape.circle_radius() + change(COMPONENT_RADIUS) : Number();
    }
    Number major_radius() const { return shape.ellipse_major_radius() + change(COMPONENT_MAJOR_RADIUS); }
    Number minor_radius() const { return shape.ellipse_minor_radius() + change(COMPONENT_MINOR_RADIUS); }

    /// By how much a line or a curve has turned anticlockwise.
    Number turn() const {
        return is_line() || shape.kind == GRX_LINEAR_PATTERN ? change(COMPONENT_LINE_ANGLE)
                                                             : -change(COMPONENT_ROTATION);
    }
    vector direction() const { return turned(shape.direction()); }
    /// Of a free-form curve: by how much it has grown with its set.
    Number growth() const { return change(COMPONENT_SET_SCALE); }

    /// Of a pattern: by how much its step has grown.
    Number step_change() const {
        return change(shape.kind == GRX_LINEAR_PATTERN ? COMPONENT_STEP : COMPONENT_STEP_ANGLE);
    }

    /// Of a line: the distance of `place`, positive on its right.
    Number distance_of(const vector &place) const {
        return cross(place - pivot, direction()) + change(COMPONENT_LINE_OFFSET) +
               offset_from_line(pivot, shape);
    }

    /// Of a curve: its point and its tangent at the parameter.
    curve_place place() const {
        const solve_geometry &base = shape.underlying_geometry();
        const double t = parameter->present();
        const curve_values at = base.evaluate(t);
        const Number slide = change(COMPONENT_PARAMETER);
        const Number bend = 0.5 * (slide * slide);
        vector point = vector(slide, at.first) + vector(bend, at.second) + at.point;
        vector heading = vector(slide, at.second) + at.first;
        if constexpr (Varied == row_variation::bending) {
            point = point + vector(Number::variable(first), Number::variable(first + 1));
            heading = heading + vector(Number::variable(first + 2), Number::variable(first + 3));
        }
        if constexpr (Order >= 2)
            heading = heading + vector(bend, third_derivative(base, t));
        if (base.kind == GRX_ELLIPSE) {
            point = point + stretch(base, point - base.ellipse_centre());
            heading = heading + stretch(base, heading);
        }
        if (!(at.first.length() > epsilon))
            heading = vector2{NAN, NAN};

        curve_place found{point, heading.unit(0.0)};
        if (is_offset_kind(shape))
            move_to_offset(found, base);
        return {carried(found.point), turned(found.tangent)};
    }

private:
    /// An offset turns with its base, whose pivot travels with every step.
    static vector2 pivot_of(const g_node &geometry) {
        const g_node *base = geometry.is_offset() ? carrier_of(geometry) : &geometry;
        return numeric_cluster::vars_of(base->cluster_record ? base : &geometry)->reference_point;
    }

    Number change(int component) const {
        if constexpr (Varied == row_variation::bending)
            return Number();
        else
            return Number::variable(first + static_cast<std::size_t>(component));
    }

    vector shifted(const vector &place) const {
        return place + vector(change(COMPONENT_X), change(COMPONENT_Y));
    }
    vector turned(const vector &heading) const {
        if constexpr (Order == 0)
            return heading;
        const Number angle = turn();
        return heading - angle * (heading.perpendicular() + (0.5 * angle) * heading);
    }
    vector carried(const vector &place) const {
        if constexpr (Order == 0)
            return place;
        vector arm = place - pivot;
        // A free-form curve has no size of its own, but that of a scalable set may reach it.
        if (shape.kind == GRX_PARAMETRIC || shape.kind == GRX_SPLINE)
            arm = arm + growth() * arm;
        return shifted(turned(arm) + pivot);
    }

    /// What the changes of the radii add to a vector that is drawn on an ellipse.
    vector stretch(const solve_geometry &ellipse, const vector &drawn) const {
        const auto along = [&](vector2 axis, double length, int component) {
            return vector(change(component) * dot(drawn, axis / length), axis);
        };
        const vector2 major = ellipse.ellipse_direction();
        return along(major, ellipse.ellipse_major_radius(), COMPONENT_MAJOR_RADIUS) +
               along(major.perpendicular(), ellipse.ellipse_minor_radius(), COMPONENT_MINOR_RADIUS);
    }

    void move_to_offset(curve_place &on_base, const solve_geometry &base) const {
        const curve_values at = shape.evaluate(parameter->present());
        const Number distance = shape.offset_distance() + change(kind_freedoms(base));
        on_base.point = on_base.point + distance * on_base.tangent.perpendicular();
        // Beyond the centre of curvature an offset runs against its base.
        if (dot(at.first, on_base.tangent.value()) < 0.0)
            on_base.tangent = -1.0 * on_base.tangent;
    }

    vector2 pivot;
    std::size_t first;
};

} // namespace sketch_solver
