#pragma once

#include "engine/base/vector2.h"
#include "engine/nodes/drag/drag_record.h"
#include "engine/nodes/g_node/fix_state.h"

#include <memory>

namespace sketch_solver {

class d_node;
class graph_contents;
class solve_geometry;

/// The position of the geometry. For a line that is shifted or pivots, one unit along it from there; for
/// a free-form curve, a point well inside it.
vector2 point_handle_place(const solve_geometry &dragged, drag_type type);

/// Fixes a geometry for the drag, or frees it again. Its set counts its fixed members.
void set_fix_state_for_drag(g_node &dragged, fix_state_code state);

/// Which connections lead from one direction to the next: all that relate directions, or only those by which
/// the one is sure to give the other.
enum class direction_links { any, certain };

/// Makes and finds the handles of one dragged geometry, and the connections that tie it to them. The
/// partition owns all that is made here and erases it with its plan.
class drag_ties {
public:
    explicit drag_ties(g_node &dragged);

    g_node &geometry;
    drag_record &record;
    graph_contents &graph;

    /// What the position handle holds: the geometry, or for a set a point of it that is made for the purpose,
    /// where a line lies that is dragged with it.
    g_node &position_source();

    /// Makes the position handle a point.
    g_node &make_point_handle();
    void tie_to_point_handle();
    /// For a line: a position handle that is a line itself, and holds place and direction.
    void tie_to_line_handle();
    /// `with_labels` once the rules have labelled the geometry.
    void tie_to_direction_handle(bool with_labels);
    /// Gives the radius that the drag changes a dimension, whose value every step sets.
    void make_drag_radius();

    /// In place of all other ties: the geometry comes as near to its target as the rest allows.
    void pull();
    /// Lets `pulled`, a point, come as near to the position handle as it can.
    void add_drag_constraint(g_node &pulled);

    /// A connection of the position handle that nothing has been placed from yet; null when there is none.
    d_node *handle_link_of_type(dimension_type_code type) const;
    /// The same for the PARALLEL of the direction handle.
    d_node *direction_handle_link() const;

    /// Whether connections tie the centre, or the direction, to fixed geometry of the application.
    bool centre_fixed_by_links() const;
    bool direction_fixed_by_links(direction_links kind = direction_links::any) const;
    /// Whether a hold on the direction would only be in the way of the place. It may take a whole plan to
    /// see.
    bool has_given_direction() const {
        return record.role == DRAG_TIE_IN_VAIN || direction_fixed_by_links(direction_links::certain);
    }

private:
    g_node &make_handle(std::unique_ptr<solve_geometry> shape);
    g_node &make_line_handle();
    g_node &make_member(std::unique_ptr<solve_geometry> shape);
    g_node &direction_source();
    d_node &tie(g_node &handle, dimension_type_code type);
    void tie_at_handle_parameter(g_node &handle);
};

/// Makes the ties of a drag that only pulls. Lines and free-form curves have none: their ends are pulled.
void prepare_pull(g_node &dragged);
/// Whether the plan leaves it to a pull how near the geometry comes to its target.
bool is_pulled(const g_node &dragged);
/// Whether the plan has given up its place for a direction that the sketch gives anyway.
bool is_held_in_vain(const g_node &dragged);

} // namespace sketch_solver
