#pragma once

#include "engine/numeric/linear/dense_matrix.h"

#include <map>
#include <vector>

namespace sketch_solver {

class equation;
class equation_list;
class g_node;
class numeric_cluster;
class sparse_matrix;
struct member_record;

/// What all the DEPENDENCE connections of a cluster add to its system. They have no rows, but a row that
/// measures a dependent curve also changes with the geometry that the curve is derived from. Only the
/// application knows how, so these derivatives are taken by differences: the geometry is moved a little, and
/// the curve is regenerated. Most rows know for themselves how a spline follows its control points.
class dependence_equation {
public:
    /// The cluster's columns must be numbered.
    explicit dependence_equation(numeric_cluster &built_cluster);

    /// Adds to the rows of those equations of `list` that have any. Leaves all geometry as it was.
    void add_derivatives(const equation_list &list, sparse_matrix &jacobian);

private:
    struct moved_component {
        member_record *record;
        int component;
    };
    /// What follows one unknown.
    struct column_effect {
        std::vector<moved_component> components;
        std::vector<int> curves; ///< indices into the cluster's dependent curves, rising
        std::vector<equation *> entries;
        /// Those that know the splines, but not other curves that they measure too.
        std::vector<equation *> entries_without_splines;
    };

    void find_columns_of_curves();
    void find_entries();
    static void shift(const column_effect &effect, double step);
    bool residuals_after(const column_effect &effect, double step, const equation_list &list,
                         dense_vector &residuals);
    bool measure(const std::vector<equation *> &entries, const equation_list &list, dense_vector &residuals);
    bool rebuild_dependent(int curve);
    void rebuild_stale(const std::vector<int> &but);

    numeric_cluster &cluster;
    std::map<int, column_effect> effects; ///< by column
    /// The curves that were last regenerated from displaced geometry.
    std::vector<int> stale;
    dense_vector ahead;
    dense_vector behind;
};

} // namespace sketch_solver
