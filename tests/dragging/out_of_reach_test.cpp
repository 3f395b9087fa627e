#include "tests/support/measures.h"
#include "tests/support/sketch.h"

#include <gtest/gtest.h>

#include <vector>

namespace sketch_solver::test {
namespace {

/// Two lines join two half ovals, of which the left one and the lower line stay level. The right one is
/// dragged aside with its ends, where all three could arrive together only if nothing of its width were left.
TEST(drag_out_of_reach, stays_short_rather_than_flatten_an_oval) {
    sketch drawing;
    const auto oval = [&drawing](vector2 centre) -> geometry & {
        return drawing.add({GRX_ELLIPSE, centre, {1, 0}, 30, 20});
    };
    geometry &level = drawing.fix(drawing.line({0, 0}, {1, 0}));
    geometry &left = oval({-40, 0}), &right = oval({40, 0});
    geometry &lower = drawing.line({0, -20}, {1, 0}), &upper = drawing.line({0, 20}, {-1, 0});
    drawing.add(GRX_CONCENTRIC, {&drawing.point({40, 0}), &right});
    std::vector<geometry *> dragged{&right};
    drawing.add(GRX_CONCENTRIC, {&drawing.fix(drawing.point({-40, 0})), &left});
    for (geometry *half : {&left, &right})
        for (geometry *side : {&lower, &upper}) {
            geometry &end = drawing.point({half->position.x, side->position.y});
            drawing.add(GRX_COINCIDENT, {&end, half});
            drawing.add(GRX_COINCIDENT, {&end, side});
            drawing.add(GRX_TANGENT, {side, half});
            if (half == &right)
                dragged.push_back(&end);
        }
    for (geometry *directed : {&left, &right, &lower})
        drawing.add(GRX_PARALLEL, {directed, &level});
    drawing.engine().evaluate();

    std::vector<g_node *> handles;
    for (const geometry *g : dragged)
        handles.push_back(g->handle);
    const std::vector<int> types(dragged.size(), GRX_DT_TRANSLATION);
    for (int step = 1; step <= 10; ++step) {
        const motion_matrix up = motion({0, 1.0 * step});
        const std::vector<const double *> matrices(dragged.size(), up.data());
        int result = -1;
        drawing.engine().dynamic_evaluate(3, handles.data(), matrices.data(), nullptr, types.data(), &result,
                                          GRX_DRAG_POSSIBLE, GRX_STANDARD_SOLVE);
        EXPECT_EQ(drawing.breach_after_solve(), "");
        EXPECT_NEAR(dragged.front()->position.y, step, 2.0);
        EXPECT_GT(right.radius, 15.0);
        EXPECT_GT(right.minor_radius, 15.0);
    }
}

/// A rod of given length on a slider, drawn as a set that may grow.
TEST(drag_out_of_reach, points_a_rod_of_known_size_at_its_target) {
    sketch drawing;
    geometry &rail = drawing.fix(drawing.line({0, 0}, {1, 0}));
    geometry &slider = drawing.point({0, 0}), &end = drawing.point({3, 4});
    drawing.add_set(GRX_SCALABLE_SET, {&slider, &end});
    drawing.add(GRX_COINCIDENT, {&slider, &rail});
    drawing.distance(slider, end, 5);
    drawing.drag(end, motion({10, 16}));
    EXPECT_LT((end.position - vector2{13, 5}).length(), 1e-6);
}

} // namespace
} // namespace sketch_solver::test
