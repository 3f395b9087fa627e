/*
 * Checks how a dimension_item keeps help for its two ends and how it hands itself to the
 * application. The fixture supplies a circle and a point in a node list of its own, plus curve
 * handles set to chosen places. One test stores help and reads it back through a second handle;
 * the other sends a record through the automatic_dir_dimension callback, which destroys the record
 * in the middle of the report.
 */
#include "engine/graph/values/dimension_item.h"

#include "engine/curves/curve_handle.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "tests/support/engine_test.h"

namespace sketch_solver {
namespace {

class dimension_item_test : public engine_test {
protected:
    // The fixture keeps bare references to nodes made with new, so emptying the list is its one
    // step of clean-up.
    ~dimension_item_test() override { geometries_.remove_all(); }

    std::unique_ptr<curve_handle> handle_at(vector2 place) const {
        auto handle = std::make_unique<curve_handle>(*circle.shape);
        handle->set_point(place);
        return handle;
    }

private:
    // Stands ahead of circle and point because their initialisers pass it on, and members are
    // initialised in order of declaration.
    node_list geometries_;

protected:
    g_node &circle = *new g_node(std::make_unique<solve_circle>(vector2{0.0, 0.0}, 2.0), geometries_);
    g_node &point = *new g_node(std::make_unique<solve_point>(vector2{5.0, 0.0}), geometries_);
};

TEST_F(dimension_item_test, help_belongs_to_its_own_end) {
    dimension_item item(GRX_TANGENT);
    item.set_second_help(handle_at({2.0, 0.0}), *circle.shape);
    curve_handle given;
    // The item has help for the circle, so asking on behalf of the point must yield nothing.
    EXPECT_FALSE(item.give_help(&given, *point.shape));
    // Replaces the place (2, 0) stored above: the handle read back next stands at (0, 2).
    EXPECT_TRUE(item.take_help(*handle_at({0.0, 2.0}), *circle.shape));
    EXPECT_TRUE(item.give_help(&given, *circle.shape));
    EXPECT_EQ(given.point(), (vector2{0.0, 2.0}));
}

// Lives outside the test because the callback captures nothing and still has to reach it.
std::unique_ptr<dimension_item> proposal;

TEST_F(dimension_item_test, a_report_stays_readable_when_the_application_adopts_the_record) {
    proposal = std::make_unique<dimension_item>(measuring_direction{GRX_FIXED_DIRECTION, {0.0, 1.0}}, 3.0);
    proposal->set_first_help(handle_at({2.0, 0.0}), *circle.shape);
    context.callbacks.automatic_dir_dimension =
        [](distance_direction, double, g_node *, g_node *, void *, void *, const vector2 *direction, g_node *,
           void *, const vector2 *first_help, const vector2 *second_help, double, double) {
            // Ends the record while report_dimension is still running on it. The pointers read
            // below must therefore lead to values that do not live inside the record.
            proposal.reset();
            EXPECT_EQ(*direction, (vector2{0.0, 1.0}));
            EXPECT_EQ(*first_help, (vector2{2.0, 0.0}));
            // Just the first end was given help, so the second arrives as null.
            EXPECT_EQ(second_help, nullptr);
        };
    proposal->report_dimension(circle, &point);
    EXPECT_EQ(proposal, nullptr);
}

} // namespace
} // namespace sketch_solver
