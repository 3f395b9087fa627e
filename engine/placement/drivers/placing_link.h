#pragma once

#include "engine/graph/d_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/pair_move.h"
#include "engine/placement/cases/placement_request.h"
#include "engine/placement/drivers/connection_queries.h"

#include <optional>

namespace sketch_solver {

/// Translates a link end into the `pair_move` that the cases work on, and owns the stand-ins that it needs.
///
/// What the geometry is placed against depends on the connection:
///
///     connection            second               extra             value object
///     plain                 the far geometry                       its own
///     symmetric spoke       the mirror partner   the axis          that of the symmetry
///     spoke of an axis      the first partner    the second        that of the symmetry
///     spoke of an instance  its partner          the pattern       that of the relation
///     spoke of a pattern    the first instance   the second        that of the relation
///     midpoint end spoke    the middle                             its own
///     midpoint spoke        the bisector                           none
///
/// With a context, both geometries are carried into the frame of the geometry that is placed. A side code
/// that this flips is put back by the destructor.
class placing_link {
public:
    /// For recording: the value stays 0.
    placing_link(link_end &own_end, const recording_request &request);
    /// For placing: the value is the one between centres and lines.
    placing_link(link_end &own_end, const placement_request &request);
    placing_link(const placing_link &) = delete;
    placing_link &operator=(const placing_link &) = delete;
    ~placing_link();

    link_end &end;
    d_node &connection;
    pair_move move;
    /// False when the value is not known yet, or cannot be met with the present radii.
    bool has_value = true;

    /// The level at which the value is known.
    placement_level level() const { return connection.solve_level(); }
    pair_class link_class() const { return connection_pair_class(end); }

    /// Lets the moving geometry start from `motion`; the geometry itself stays.
    void follow(const transform &motion);

    /// Whether the connection holds the rim of the free `circle`, and not its centre.
    bool holds_rim_of(const g_node &circle) const;
    /// The connection as a condition on the rim of `circle`: with the dimension's own value.
    pair_move rim_move(const solve_geometry &circle) const;
    /// Whether that value is known; unlike `has_value` this does not depend on the radii.
    bool has_rim_value() const;

    /// Whether the connection holds once `circle` has had `motion`; true unless it is on the rim. The cases
    /// solve equations in which radii and distances have signs, and not every root is a circle that touches.
    bool rim_holds_after(const transform &motion, const g_node &circle) const;

private:
    placing_link(link_end &own_end, dimension_value_access *own_access, const cluster_node *frame);
    void take_copies();

    const cluster_node *context;
    std::optional<solve_geometry_copy> near_copy;
    std::optional<solve_geometry_copy> far_copy;
    std::optional<solve_line> bisector;
    bool side_flipped = false;
};

/// Whether `end` holds the rim of the free `circle` or of a circle identical to it.
bool link_holds_rim(const link_end &end, const g_node &circle);

/// Lets both links start from the mean motion of their far geometries, which is composed onto `motion`. Does
/// nothing unless the request asks for it, nor where a symmetry decides instead.
void follow_far_geometries(placing_link &first, placing_link &second, const placement_request &request,
                           transform &motion);

/// Orders two links by their classes, so that a table of cases needs each pair once.
struct sorted_links {
    sorted_links(const placing_link &one, const placing_link &other);

    const placing_link &first;
    const placing_link &second;
    /// The `class_pair` of the two.
    int classes;
};

/// The three links of an ellipse that is placed by changing its size.
struct mixed_ends {
    link_end *distance = nullptr;
    link_end *angle = nullptr;
    link_end *concentric = nullptr;
};

/// Empty unless there is one of each.
std::optional<mixed_ends> sort_mixed_ends(link_end &first, link_end &second, link_end &third);

} // namespace sketch_solver
