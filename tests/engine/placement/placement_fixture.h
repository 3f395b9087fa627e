/*
 * Lets a test build nodes from random shapes, join them by dimensions, and check the outcome with
 * plain vector arithmetic. The shape helpers put their nodes into one list and join() puts
 * connections into another, and clear() empties both so that one test can draw many figures. All
 * random values come from one generator, so the figures depend on the order in which a test draws
 * them. The static measures read positions, directions and radii from the shapes and do the rest
 * themselves.
 */
#pragma once

#include "engine/base/angles.h"
#include "engine/graph/d_node.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "tests/support/engine_test.h"

#include <random>

namespace sketch_solver {

/// A few nodes without a partition, seeded random geometry, and measures that owe nothing to the engine.
class placement_fixture : public engine_test {
protected:
    static constexpr int trials = 200;
    static constexpr double tolerance = 1e-7;

    // Clears while both lists are still alive, before member destruction begins.
    ~placement_fixture() override { clear(); }

    void clear() {
        // Connections go first, because each was built on references to the geometries it joins.
        connections.remove_all();
        geometries.remove_all();
    }

    g_node &point(vector2 place) { return add(std::make_unique<solve_point>(place)); }
    g_node &line(vector2 through, vector2 along) { return add(std::make_unique<solve_line>(through, along)); }
    g_node &circle(vector2 centre, double radius) {
        return add(std::make_unique<solve_circle>(centre, radius));
    }

    /// Joins the two as they are drawn now, and answers the link end at `own`.
    link_end &join(g_node &own, g_node &known, dimension_type_code type, double value = 0.0,
                   bool own_first = true) {
        // own_first decides which node becomes the first end, and so the sense of an angle. The
        // returned end is the one at `own` either way.
        auto *connection = new d_node(std::make_unique<dimension_item>(type, value), own_first ? own : known,
                                      own_first ? known : own, &connections, type);
        connection->begin_evaluation();
        connection->access->refresh(false);
        return own_first ? *connection->first_end : *connection->second_end();
    }

    // The engine's raw output is the same everywhere; the standard's distributions are not.
    double uniform(double low, double high) {
        // The generator gives 32 bits, and 0x1p-32 scales them to a fraction from 0 to just under
        // 1. A raw value of 0x80000000 becomes 0.5, so uniform(-20, 20) gives 0.
        return std::lerp(low, high, static_cast<double>(random()) * 0x1p-32);
    }
    bool coin() { return uniform(0.0, 1.0) < 0.5; }
    // The braces fix the order of the two draws, x before y.
    vector2 any_place() { return {uniform(-20.0, 20.0), uniform(-20.0, 20.0)}; }
    vector2 any_direction() { return heading(uniform(0.0, full_turn)); }
    transform any_motion() {
        // The turn stays below a half turn either way, as pi is about 3.14.
        return transform().set_translation(any_place()) * transform().set_rotation_angle(uniform(-3.0, 3.0));
    }

    static vector2 heading(double angle) { return {std::cos(angle), std::sin(angle)}; }
    static double radius_of(const solve_geometry &shape) {
        // Points and lines count as having radius zero, which lets gap() and coincide() treat
        // points and circles alike.
        return shape.kind == GRX_CIRCLE ? shape.circle_radius() : 0.0;
    }
    static double right_of(vector2 place, const solve_geometry &line) {
        // A signed distance, positive to the right when looking along the line. It is a true
        // length only because the line direction is a unit vector.
        return cross(place - line.line_point(), line.line_direction());
    }
    static double angle_between(const solve_geometry &from, const solve_geometry &to) {
        // The result lies within one full turn and is never negative: from 90 degrees to 0 gives
        // 270.
        return reduce_to_full_turn(angle_of_vector(to.direction()) - angle_of_vector(from.direction()));
    }
    static vector2 reflected(vector2 place, const solve_geometry &axis) {
        // Steps back across the axis by twice the offset. This relies on perpendicular() pointing
        // to the side where right_of() is positive.
        return place - 2.0 * right_of(place, axis) * axis.line_direction().perpendicular();
    }

    /// The shortest way from one geometry to the other; negative when they cross.
    static double gap(const solve_geometry &one, const solve_geometry &other) {
        // Takes one point of the other shape, so two lines must be parallel for the result to mean
        // anything. A circle of radius 5 whose centre is 3 from the line gives -2.
        if (one.kind == GRX_LINE)
            return std::abs(right_of(other.position(), one)) - radius_of(other);
        if (other.kind == GRX_LINE)
            return gap(other, one);
        // The larger of two clearances, outside and nested. Radii 5 and 2 give 3 with centres 10
        // apart, 2 with centres 1 apart because one lies inside the other, and -1 with centres 4
        // apart, where the rims cross.
        const double distance = (one.position() - other.position()).length();
        return std::max(distance - radius_of(one) - radius_of(other),
                        std::abs(radius_of(one) - radius_of(other)) - distance);
    }

    /// The same points, and for a line the same sense.
    static testing::AssertionResult coincide(const solve_geometry &actual, const solve_geometry &expected,
                                             double within = tolerance) {
        // For a line, only the offset and the direction count, so a shift along itself is no
        // error. A reversed line is off by 2 and fails.
        const double error = actual.kind == GRX_LINE
                                 ? std::abs(right_of(expected.position(), actual)) +
                                       (actual.direction() - expected.direction()).length()
                                 : (actual.position() - expected.position()).length() +
                                       std::abs(radius_of(actual) - radius_of(expected));
        return error < within ? testing::AssertionSuccess()
                              : testing::AssertionFailure() << "off by " << error;
    }

    node_list geometries;
    node_list connections;

private:
    g_node &add(std::unique_ptr<solve_geometry> shape) {
        auto *geometry = new g_node(std::move(shape), geometries);
        // The label is the count after the node joined the list, so nodes of one figure get
        // different labels and none of them pass as already placed together.
        geometry->rigid_label = geometry->centre_label = geometry->direction_label = geometries.count();
        // A circle can move in two directions and change its radius. A point has two coordinates,
        // and a line an offset and a direction.
        geometry->freedoms = geometry->shape->kind == GRX_CIRCLE ? 3 : 2;
        return *geometry;
    }

    // The seed is fixed, and the test framework makes a new fixture for each test, so a failing
    // trial fails again in the same place.
    std::mt19937 random{20240};
};

} // namespace sketch_solver
