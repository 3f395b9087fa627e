#pragma once

#include "engine/graph/d_node.h"
#include "engine/graph/visit_mark.h"
#include "engine/numeric/equations/set_alignments.h"

namespace sketch_solver {

class equation;
class equation_list;

/// Which constraints a system leaves to the unknowns that its geometries share.
enum class equation_walk {
    cluster, ///< none: every component has a column of its own
    local,   ///< concentricities, identities and equal radii, and the directions that are aligned already
    stage,   ///< those, and all parallels and perpendiculars
};

/// Decides which equation each constraint of a cluster gets, and makes it. Serves for one build.
class equation_factory {
public:
    /// The records must be prepared and share their components; the columns are not numbered yet.
    equation_factory(numeric_cluster &target, equation_walk variant);

    /// Makes the equations in the order of the constraints. Each gets `cluster.rows` as its provisional
    /// first row, and those of the active list add their rows to it. False if there is a constraint that
    /// no equation can express: the cluster must then not be solved.
    bool make_equations();

private:
    // Each answers whether the constraint is provided for.
    bool serve(const constraint_record &record);
    bool serve_radius(r_node &radius, equation_list &list);
    bool serve_hub(d_node &spoke, equation_list &list);

    bool is_left_to_shared_unknowns(const d_node &connection);
    bool ends_on_set(const d_node &connection) const;
    bool curves_share_unknowns(const d_node &connection) const;
    int rows_of(const d_node &connection) const;
    equation *create_equation(d_node &connection, equation_list &list);
    void make_symmetry_equations(hub_node &hub, equation_list &list);
    equation *create_hub_equation(hub_node &hub, equation_list &list) const;
    void count_rows(const equation *made);

    numeric_cluster &cluster;
    const equation_walk walk;
    const bool has_lines;
    visited_set<node> served_hubs;
    set_alignments alignments{cluster};
    /// The coincidences of the contact points that have their equation.
    visited_set<d_node> contact_coincidences;
};

} // namespace sketch_solver
