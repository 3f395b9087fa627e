// The engine alone: a sheet of paper keeps its proportions by an equation while its corner is dragged.

#include "engine/interface/dimension_system.h"

#include <cstdio>

using namespace sketch_solver;

namespace {

/// A point, or a line through `place`.
struct shape {
    geometry_type_code kind;
    vector2 place;
    vector2 direction{};
};

shape &shape_of(void *g) { return *static_cast<shape *>(g); }
double &number_of(void *application) { return *static_cast<double *>(application); }

frustum_functions shapes_and_distances() {
    frustum_functions table;
    table.g_identify = [](void *g) { return shape_of(g).kind; };
    table.point_point = [](vector2 *place, void *g) { *place = shape_of(g).place; };
    table.line_point = [](vector2 *place, void *g) { *place = shape_of(g).place; };
    table.line_direction = [](vector2 *direction, void *g) { *direction = shape_of(g).direction; };
    table.transform = [](const double *m, void *g) {
        vector2 &p = shape_of(g).place;
        p = {m[0] * p.x + m[1] * p.y + m[2], m[3] * p.x + m[4] * p.y + m[5]};
    };
    table.dimension_type = [](void *) { return GRX_DISTANCE; };
    table.dimension_value = [](void *d) { return number_of(d); };
    table.variable_start_value = [](void *v) { return number_of(v); };
    table.variable_new_value = [](double value, void *v) { number_of(v) = value; };
    return table;
}

} // namespace

int main() {
    shape bottom{GRX_LINE, {0, 0}, {1, 0}}, left{GRX_LINE, {0, 0}, {0, 1}}, corner{GRX_POINT, {40, 25}};
    double width = 40, height = 25;

    dimension_system engine(1e-6, 1e4);
    const frustum_functions callbacks = shapes_and_distances();
    engine.register_frustum_functions(&callbacks);
    g_node *node_bottom = engine.add_g(&bottom), *node_left = engine.add_g(&left);
    g_node *node_corner = engine.add_g(&corner);
    engine.fix(node_bottom);
    engine.fix(node_left);

    // Both distances become unknowns, and the equation is 0 + 3 width - 4 height = 0.
    v_node *free_width = engine.add_vd(&width, engine.add_d(&width, node_left, node_corner));
    v_node *free_height = engine.add_vd(&height, engine.add_d(&height, node_bottom, node_corner));
    e_node *proportion = engine.add_e_value(0);
    engine.add_v_to_e_value(3, proportion, free_width);
    engine.add_v_to_e_value(-4, proportion, free_height);
    engine.evaluate();
    std::printf("solved   %.1f x %.1f\n", width, height);

    // Each step gives the whole way of the mouse since the drag began. The corner comes as near as it can.
    for (int step = 1; step <= 4; ++step) {
        const double motion[9] = {1, 0, 5.0 * step, 0, 1, 0, 0, 0, 1};
        const double *const motions[] = {motion};
        const int type = GRX_DT_GENERAL;
        engine.dynamic_evaluate(1, &node_corner, motions, nullptr, &type, nullptr, GRX_DRAG_POSSIBLE,
                                GRX_STANDARD_SOLVE);
        std::printf("dragged  %.1f x %.1f\n", width, height);
    }

    engine.undo_evaluation(GRX_UNDO_TO_INITIAL);
    std::printf("undone   %.1f x %.1f\n", width, height);
    return engine.status_e(proportion) == D_SOLVED ? 0 : 1;
}
