// The rows that only a whole sketch brings about: the cluster of a solved sketch is built once more, moved
// off its solution, and its Jacobian compared with differences.

#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/node_graph.h"
#include "engine/interface/api_call.h"
#include "engine/interface/debug_functions.h"
#include "engine/nodes/groups/group_node.h"
#include "engine/numeric/cluster/cluster_builder.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/curves/curve_parameter.h"
#include "tests/engine/numeric/exact_rows.h"
#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

#include <fstream>
#include <set>
#include <sstream>

namespace sketch_solver::test {
namespace {

// A curve for which the equation finds no parameter is skipped, and a foot shared by several
// equations gives its column once. The result is empty when no foot sits in a corner, which the
// corner test below uses as its condition.
std::set<int> columns_of_feet_in_corners(const numeric_cluster &cluster) {
    std::set<int> columns;
    for (equation *member : cluster.equations.members<equation>())
        for (const g_node *curve : member->measured_geometries())
            if (const curve_parameter *foot = member->find_parameter(*curve); foot && foot->at_corner())
                columns.insert(foot->column);
    return columns;
}

/// Runs the file up to its first solve. `is_wanted(stepper)` tells the clusters that the case is about.
template <class Test>
void expect_exact_rows_in(const std::string &file, Test is_wanted) {
    SCOPED_TRACE(file);
    // The path is relative, so the tests have to run from the directory that contains tests/.
    std::ifstream source("tests/sketches/" + file + ".sketch");
    std::string head;
    // Reading stops at the first line that starts with "evaluate". Later steps of the sketch file
    // are dropped, so the engine is left in the state of its first solve.
    for (std::string line; std::getline(source, line) && !line.starts_with("evaluate");)
        head += line + '\n';
    std::istringstream text(head + "evaluate\nexpect-solved\n");
    sketch_runner runner(text);
    // A failed ASSERT leaves only this function, not the test that called it. A test that loops
    // over several files therefore goes on with the next one.
    ASSERT_FALSE(runner.run());

    dimension_system &engine = runner.drawing().engine();
    // Many dimensions can share a partition; the set makes sure that its clusters are checked
    // once.
    std::set<node_graph *> partitions;
    for (const dimension &d : runner.drawing().dimensions())
        if (d.handle)
            partitions.insert(&partition_of(*debug_node(engine, d.handle)));

    const auto call = api_call::change(debug_instance(engine));
    int wanted = 0;
    for (node_graph *partition : partitions) {
        const partition_frame frame(*partition);
        // The application has the solution by now, and motions count from there.
        const evaluation_mode_scope solving(MODE_RESULT_FROM_START);
        // Transforms are cleared on every geometry, auxiliary ones included, but only the others
        // read their shape again. Without the reset, motions left from the solve would be added to
        // shapes that already stand at the solution.
        partition->for_each_geometry([](g_node &geometry) {
            geometry.reset_transforms();
            if (!geometry.is_auxiliary_node())
                geometry.shape->read_from_application();
        });
        for (g_node *geometry : partition->resolved_list.members<g_node>()) {
            const auto *group = dynamic_cast<solved_group_node *>(geometry);
            if (!group)
                continue;
            numeric_cluster &cluster = *group->cluster;
            ASSERT_TRUE(cluster_builder(cluster).build_stage_equations(false));
            cluster_stepper stepper(cluster);
            stepper.begin_iteration();
            // The condition is asked before the perturbation, while the cluster still stands at
            // its solution. It only counts: clusters that fail it have their rows compared as
            // well.
            wanted += is_wanted(stepper);
            stepper.perturb(5.0);
            // The corner columns are gathered after the perturbation, so they describe the same
            // state in which the rows are compared.
            exact_rows rows(stepper, columns_of_feet_in_corners(cluster));
            rows.expect_first_derivatives();
            // How a row changes by way of a curve that follows the unknowns is known in the first order only.
            const bool has_second = !cluster.dependences && cluster.dependent_curves.empty();
            for (equation *member : cluster.equations.members<equation>())
                if (has_second && member->has_rows())
                    rows.expect_second_derivatives(*member);
            // The equations and records were built here by hand, so they are given up again before
            // the next group is handled.
            cluster.clear_equations();
            cluster.release_records();
        }
    }
    // Without this check a sketch that stopped producing the rows in question would still pass,
    // having tested something else or nothing.
    EXPECT_GT(wanted, 0);
}

// The search ends at the first match, so a test that acts on the equation does not reach the ones
// after it.
template <class Test>
bool has_equation_that(const cluster_stepper &stepper, Test test) {
    for (equation *member : stepper.cluster.equations.members<equation>())
        if (test(*member))
            return true;
    return false;
}

TEST(the_rows, of_a_fixed_parameter_have_exact_derivatives) {
    expect_exact_rows_in("curve_clusters/held_places_of_an_ellipse_in_a_cluster",
                         [](cluster_stepper &stepper) {
                             return has_equation_that(stepper, [](equation &each) {
                                 return each.kind() == equation_kind::parameter_link;
                             });
                         });
}

TEST(the_rows, of_a_tangency_at_a_shared_point_have_exact_derivatives) {
    expect_exact_rows_in(
        "curve_clusters/curves_of_two_sets_touch_at_a_shared_point", [](cluster_stepper &stepper) {
            return has_equation_that(stepper, [](equation &each) { return each.snap_parameters(); });
        });
}

TEST(the_rows, of_a_foot_in_a_corner_have_exact_derivatives) {
    expect_exact_rows_in("curve_clusters/line_rests_on_a_corner", [](cluster_stepper &stepper) {
        return !columns_of_feet_in_corners(stepper.cluster).empty();
    });
}

// The condition accepts every cluster, so the sketch only has to contain one solved group.
TEST(the_rows, of_lines_that_are_not_parallel_yet_have_exact_derivatives) {
    expect_exact_rows_in("curves/set_rests_on_its_ellipse_and_carries_a_contact",
                         [](cluster_stepper &) { return true; });
}

// A cluster with dependences has its first derivatives compared, but not its second.
TEST(the_rows, on_a_dependent_curve_have_exact_derivatives) {
    expect_exact_rows_in("dependences/constraint_on_the_curve_moves_its_point",
                         [](cluster_stepper &stepper) { return stepper.cluster.dependences != nullptr; });
}

TEST(the_rows, on_a_spline_that_is_bent_have_exact_derivatives) {
    for (const char *file :
         {"splines/flexible_spline_of_places_meets_fixed_geometry",
          "splines/flexible_spline_of_points_meets_fixed_geometry",
          "splines/scalable_spline_of_places_meets_fixed_geometry",
          "splines/scalable_spline_of_points_meets_fixed_geometry",
          "splines/offset_of_a_flexible_spline_bends_it", "dependences/curve_derived_from_a_flexible_spline"})
        expect_exact_rows_in(file, [](cluster_stepper &stepper) {
            // An empty list of dependent curves gives false, so such a cluster does not count.
            return std::ranges::any_of(stepper.cluster.dependent_curves, &g_node::is_spline);
        });
}

TEST(the_rows, on_a_curve_that_grows_with_its_set_have_exact_derivatives) {
    expect_exact_rows_in("sets/bezier_sizes_its_set",
                         [](cluster_stepper &stepper) { return !stepper.cluster.dependent_curves.empty(); });
}

} // namespace
} // namespace sketch_solver::test
