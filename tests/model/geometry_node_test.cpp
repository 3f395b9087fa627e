/*
 * Follows the node of a sketch point in the solver engine, from request through creation and
 * solving to removal. The fixture registers callbacks through which the engine asks for an
 * element's kind and position. A node must first be marked as wanted, then UpdateNode creates it,
 * and after evaluate UpdateDiagnostic brings the engine's verdict back to the point.
 */
#include "engine/interface/dimension_system.h"
#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZModel.h"

#include <gtest/gtest.h>

namespace {

using namespace sketch_solver;

/// Points of a model in an engine of the test's own, without an editor.
class geometry_node : public testing::Test {
protected:
    geometry_node() {
        frustum_functions callbacks{};
        callbacks.g_identify = [](void *) { return GRX_POINT; };
        callbacks.point_point = [](vector2 *place, void *element) {
            // Goes through QEBQZElement because a void pointer has to be cast back to the type it
            // was made from; only then is the step down adjusted correctly.
            const auto *asked = static_cast<QEBQZCartesianPoint *>(static_cast<QEBQZElement *>(element));
            asked->GetPoint().GetCoord(place->x, place->y);
        };
        engine.register_frustum_functions(&callbacks);
        point.Create(model);
    }
    // Runs before the members are destroyed, so the point and the engine still exist when the
    // model closes.
    ~geometry_node() override { QEBQZCloseModel(model); }

    int count_nodes() const { return engine.list_g_nodes(0, nullptr, nullptr); }

    QEBQZModelH model = QEBQZOpenModel(1500, 1500, nullptr);
    QEBQZCartesianPointH point;
    dimension_system engine{1e-4, 1e5};
};

TEST_F(geometry_node, is_made_once_and_only_when_wanted) {
    EXPECT_EQ(point->UpdateNode(&engine), nullptr);
    point->SetNode(NODE_WANTED);
    void *node = point->UpdateNode(&engine);
    EXPECT_TRUE(point->HasNode());
    EXPECT_EQ(point->UpdateNode(&engine), node);
    EXPECT_EQ(count_nodes(), 1);

    point->RemoveNode(&engine);
    EXPECT_EQ(point->GetNode(), nullptr);
    EXPECT_EQ(count_nodes(), 0);
}

TEST_F(geometry_node, that_is_only_wanted_never_reaches_the_engine) {
    // Leaves a mark in place of a real node, which the calls below must not hand to the engine.
    point->SetNode(NODE_WANTED);
    point->UpdateDiagnostic(&engine);
    EXPECT_EQ(point->GetDiagnostic(), QEB2DCstDiag::UnderDefined);
    point->RemoveNode(&engine);
    EXPECT_EQ(point->GetNode(), nullptr);
}

TEST_F(geometry_node, is_fixed_for_a_fixed_element_and_gives_the_diagnostic) {
    QEBQZCartesianPointH fixed;
    fixed.Create(model);
    fixed->SetProtection(PROTECTION_FIXED);
    // Cleared so that the freedom found at the end can only come from UpdateDiagnostic.
    point->SetUnderDefinedStatus(0);
    for (const QEBQZCartesianPointH &each : {point, fixed}) {
        each->SetNode(NODE_WANTED);
        each->UpdateNode(&engine);
    }
    point->UpdateDiagnostic(&engine);
    EXPECT_EQ(point->GetDiagnostic(), QEB2DCstDiag::NotSolved);

    engine.evaluate();
    point->UpdateDiagnostic(&engine);
    unsigned long freedoms = 0;
    EXPECT_EQ(point->GetUnderDefinedStatus(&freedoms), S_OK);
    EXPECT_EQ(freedoms, FREE_POSITION);
    EXPECT_EQ(engine.status_g(static_cast<g_node *>(fixed->GetNode())), G_FIXED);
}

} // namespace
