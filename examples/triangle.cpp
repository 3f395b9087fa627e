// The engine on its own: the application keeps the geometry and the values, and serves them through
// callbacks.

#include "engine/base/enumeration_names.h"
#include "engine/interface/dimension_system.h"

#include <cstdio>

using namespace sketch_solver;

namespace {

// Finds c from its distances to two fixed points. The addresses given to add_g and add_d come back
// here untyped, so they must point to a vector2 and a double respectively. Solved positions reach
// c through the transform callback.
frustum_functions points_and_distances() {
    frustum_functions table;
    table.g_identify = [](void *) { return GRX_POINT; };
    table.point_point = [](vector2 *position, void *g) { *position = *static_cast<vector2 *>(g); };
    table.dimension_type = [](void *) { return GRX_DISTANCE; };
    table.dimension_value = [](void *d) { return *static_cast<double *>(d); };
    table.transform = [](const double *m, void *g) {
        vector2 &p = *static_cast<vector2 *>(g);
        p = {m[0] * p.x + m[1] * p.y + m[2], m[3] * p.x + m[4] * p.y + m[5]};
    };
    return table;
}

} // namespace

int main() {
    vector2 a{0, 0}, b{10, 0}, c{3, 6};
    double ac = 8, bc = 6;

    dimension_system engine(1e-6, 1e4);
    const frustum_functions callbacks = points_and_distances();
    engine.register_frustum_functions(&callbacks);

    g_node *node_a = engine.add_g(&a), *node_b = engine.add_g(&b), *node_c = engine.add_g(&c);
    engine.fix(node_a);
    engine.fix(node_b);
    d_node *node_ac = engine.add_d(&ac, node_a, node_c);
    engine.add_d(&bc, node_b, node_c);

    // The distances allow (6.4, 4.8) and (6.4, -4.8); c starts at (3, 6), on the side of the
    // first.
    engine.evaluate();
    std::printf("c = (%g, %g), %s\n", c.x, c.y, g_status_name(engine.status_g(node_c)));

    ac = 7;
    // The engine has to be told that ac changed before it re-evaluates. The new x is (49 - 36 +
    // 100) / 20 = 5.65.
    engine.changed_d(node_ac, CHANGED_UNTIL_RE_EVALUATE);
    engine.re_evaluate();
    std::printf("c = (%g, %g), %s\n", c.x, c.y, g_status_name(engine.status_g(node_c)));
    return engine.status_d(node_ac) == D_SOLVED ? 0 : 1;
}
