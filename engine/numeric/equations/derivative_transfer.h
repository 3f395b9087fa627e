#pragma once

// The way from a kernel to the cluster's matrices. A kernel differentiates with respect to the components
// of a geometry as they are (lengths and radians); here they become derivatives with respect to the
// unknowns, which are scaled, may run against the component, and may be shared with other geometries.

#include "engine/curves/geometry_vars.h"

#include <array>
#include <cstddef>

namespace sketch_solver {

class d_node;
class dense_vector;
class g_node;
class numeric_cluster;
class sparse_matrix;
struct member_record;

/// One geometry of the row in hand. The variables are a copy of the record's, without derivatives at
/// first, so a geometry may stand in one row more than once.
struct row_geometry : geometry_vars {
    /// The cluster must have a record for the node.
    row_geometry(numeric_cluster &cluster, const g_node &node);

    /// The record that holds the geometry's columns.
    const member_record &record;
    /// The column of the unknown that COMPONENT_PARAMETER stands for in this row; negative without one.
    int parameter_column = -1;
};

/// Second derivatives of one row: [i][j] for component i of one geometry and component j of another, or of
/// the same one.
using derivative_block =
    std::array<std::array<double, geometry_vars::max_derivatives>, geometry_vars::max_derivatives>;

/// The block by the coordinates of two points whose entries are `entry(i, j)`.
template <class Entry>
derivative_block position_block(Entry entry) {
    derivative_block block{};
    for (std::size_t i = COMPONENT_X; i <= COMPONENT_Y; ++i)
        for (std::size_t j = COMPONENT_X; j <= COMPONENT_Y; ++j)
            block[i][j] = entry(i, j);
    return block;
}

/// Adds the geometry's derivatives to a row of the Jacobian, and lowers the step bounds of the columns
/// on which the row depends noticeably. Fixed components are passed over.
void add_record_row(sparse_matrix &jacobian, dense_vector &step_bounds, int row,
                    const row_geometry &geometry);

/// Adds the derivative with respect to the value of the connection, if that is shared or a variable.
void add_shared_distance_column(numeric_cluster &cluster, const d_node &connection, sparse_matrix &jacobian,
                                int row);

/// Adds the second derivatives of one row, times a weight, to a symmetric matrix.
struct curvature_sum {
    /// A symmetric block of one geometry with itself.
    void add_record_block(const row_geometry &geometry, const derivative_block &block);
    /// A block of two geometries, together with its mirror image.
    void add_record_block(const row_geometry &first, const row_geometry &second,
                          const derivative_block &block);

    /// What the turn of a set adds for a member, which must carry the first derivatives of the row. Does
    /// nothing for other geometry.
    void add_arc(const row_geometry &member);

    /// For a row that depends on two geometries through the differences of their components alone:
    /// `block` is that of either with itself.
    void add_difference_block(const row_geometry &first, const row_geometry &second,
                              const derivative_block &block);
    /// The derivatives by the angle of a line and the two coordinates of a point.
    void add_angle_and_position(const row_geometry &line, const row_geometry &point, vector2 derivatives);
    /// The second derivative by the angle of a line.
    void add_angle(const row_geometry &line, double derivative);

    sparse_matrix &hessian;
    dense_vector &step_bounds;
    double weight;
};

} // namespace sketch_solver
