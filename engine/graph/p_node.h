#pragma once

#include "engine/base/status_codes.h"
#include "engine/nodes/g_node/fix_state.h"

#include <optional>
#include <vector>

namespace sketch_solver {

class connector;
class curve_handle;
class d_node;
class g_node;

/// Bits of `p_node::flags`.
enum p_node_flag : unsigned {
    P_OF_APPLICATION = 1, ///< asked for through `parameter_node`: its statuses and its end are reported
    P_INCREMENTAL = 2,    ///< took part in the last incremental evaluation
};

/// The parameter at which a dimension meets an ellipse or a curve, as an object that can be fixed and asked
/// for its status. Its value stays in the help point of the dimension.
///
/// There is at most one for each end of a dimension. The dimension owns it, and the curve lists it.
class p_node {
public:
    /// See `make_p_node`.
    p_node(g_node &on_curve, d_node &of_dimension);
    p_node(const p_node &) = delete;
    p_node &operator=(const p_node &) = delete;
    /// Frees the help point, tells the application, and deletes the node.
    void remove();

    g_node &curve;
    d_node &dimension;
    /// While the parameter is fixed and an evaluation stands: the connection of type GRX_PARAMETER_LINK, from
    /// the curve to the other geometry, that takes the freedom of sliding along the curve.
    d_node *fixed_link = nullptr;

    /// While an evaluation stands: the connection that meets the curve on behalf of a right angle or a
    /// directed distance. Null when the dimension does so itself.
    d_node *tie = nullptr;
    /// While an evaluation stands: a parameter with which the connections keep this one equal, without any
    /// equation. Null when there is none.
    p_node *follows = nullptr;

    /// The equations and the EQUAL_PARAMETERs that use it.
    std::vector<connector *> users;

    void *application = nullptr;
    unsigned flags = 0; ///< `p_node_flag` bits
    fix_state_code fix_state = FIX_FREE;
    node_status status = UNKNOWN;
    // "Saved" is the result before the last, "reported" the one that the application knows.
    g_status_code public_status = G_UNKNOWN;
    g_status_code saved_public_status = G_UNKNOWN;
    g_status_code reported_public_status = G_UNKNOWN;

    bool is_fixed() const { return fix_state == FIX_FIXED; }
    bool is_of_application() const { return (flags & P_OF_APPLICATION) != 0; }
    /// The geometry at the other end of the dimension.
    g_node &other_geometry() const;
    d_node &acting_dimension() const { return tie ? *tie : dimension; }
    /// The same at the other end of the acting dimension.
    g_node &acting_geometry() const;
    curve_handle &help_handle() const;
    double parameter() const;
    /// The one that it follows in the end; itself when it follows none.
    p_node &representative();
    /// Where the dimension meets the curve as the geometry lies now, wherever the help point has been left.
    /// None when neither it nor a tie does, or there is no such place.
    std::optional<double> measured_parameter() const;

    /// Toggles between fixed and free, and tells the application at once.
    void fix();

    // ---- One evaluation ----

    /// After the dimension has begun its evaluation: a fixed parameter holds its help point and gets its
    /// link.
    void make_parameter_unknown();
    /// Takes that back.
    void reset_links();
    /// Whether the other geometry has its foot, or touches the curve, at the parameter.
    bool is_met() const { return is_met_at(parameter()); }
    bool is_met_at(double place) const;
    /// Takes the help point to where the parameter has been solved, if anything else uses it.
    void catch_up();
    /// WELL_DEF when trial and final solve agree on the parameter, else UNDER_DEF.
    void well_defined_status();
    /// Derives the public status; that of a free parameter follows a failure of its dimension.
    void update_status();

    // ---- The copies of the status, as those of a geometry node ----

    void report_status(bool against_saved) const;
    void reset_solution();
    void save_state() { saved_public_status = public_status; }
    void swap_saved_state();
    void swap_reported_state();
    bool has_no_public_status() const;

private:
    ~p_node() = default;
    g_status_code g_status() const;
    std::optional<double> solved_parameter() const;
};

/// The parameter node of `dimension` on `curve`, or on the node of which `curve` is an image; for a fixed
/// link, the one that it holds. Null when there is none.
p_node *find_p_node(const g_node &curve, const d_node &dimension);
/// The same, made if need be. Null unless the dimension is a distance or a contact with help on the curve.
p_node *make_p_node(g_node &curve, d_node &dimension);
/// Those of both ends.
std::vector<p_node *> p_nodes_of(const d_node &dimension);

/// Keeps the help point at `end`, or with null those of both ends, where it is from stage to stage.
void set_help_used(const d_node &dimension, const g_node *end = nullptr);
void clear_help_used(const d_node &dimension, const g_node *end = nullptr);

} // namespace sketch_solver
