/*
 * Lets a test put a numeric cluster together by hand, without the engine's own steps. Geometries
 * come from add() and its shorthands, constraints from join(), radius(), shared_distance(),
 * symmetry() and midpoint(). The first call of record() or build() then prepares the records and
 * numbers the unknowns, so all members have to be there by then. After a build, move_to() places
 * the geometry for given unknowns and residuals() reads the equations. clear() throws everything
 * but the origin away and allows a new start.
 */
#pragma once

#include "engine/graph/midpoint_d_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/symmetric_d_node.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/equations/equation_factory.h"
#include "engine/numeric/linear/dense_matrix.h"
#include "engine/numeric/linear/sparse_matrix.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/side_codes.h"
#include "tests/support/engine_test.h"

#include <map>
#include <vector>

namespace sketch_solver {

/// A cluster that is put together by hand. Every component of every geometry is an unknown of its own
/// unless a test makes two share a column.
class equation_fixture : public engine_test {
protected:
    // Makes the two functions public so that tests can fill the cluster themselves.
    struct open_cluster : numeric_cluster {
        explicit open_cluster(g_node &origin) : numeric_cluster(&origin, cluster_pass::quick) {}
        using numeric_cluster::add_constraint;
        using numeric_cluster::add_member;
    };

    // With a factor other than 1, a row that forgets it gives a visibly different number.
    equation_fixture() { solving.mode_record.angular_row_factor = 1.7; }
    ~equation_fixture() override {
        // Runs before the members are destroyed: the node lists are declared after the cluster and
        // would otherwise go first, while its records still refer to their nodes.
        clear();
        origins.remove_all();
    }

    void clear() {
        // Takes things down in the order of their references: the cluster knows connections and
        // geometries, and connections know the geometries at their ends. The new cluster is not
        // prepared, so its unknowns are numbered afresh.
        cluster.reset();
        connections.remove_all();
        geometries.remove_all();
        cluster.emplace(origin);
        prepared = false;
    }

    g_node &add(std::unique_ptr<solve_geometry> shape) {
        auto *geometry = new g_node(std::move(shape), geometries);
        // Each geometry gets labels of its own, so nothing counts as aligned or concentric until a
        // test copies a label. They start above zero, which leaves the negated value free to mean
        // perpendicular.
        geometry->rigid_label = geometry->centre_label = geometry->direction_label = geometries.count();
        cluster->add_member(geometry);
        return *geometry;
    }

    g_node &point(double x, double y) { return add(std::make_unique<solve_point>(vector2{x, y})); }
    g_node &line(vector2 through, vector2 along) { return add(std::make_unique<solve_line>(through, along)); }
    g_node &circle(vector2 centre, double radius) {
        return add(std::make_unique<solve_circle>(centre, radius));
    }

    d_node &join(g_node &first, g_node &second, dimension_type_code type, double value = 0.0,
                 int chirality = 0, int side = SIDE_NONE) {
        d_node &connection =
            *new d_node(std::make_unique<dimension_item>(type, value), first, second, &connections, type);
        start(connection);
        // Set after start(), so that its init_flags() and refresh() cannot undo them.
        connection.set_chirality(chirality);
        connection.access->offset_side = side;
        return connection;
    }

    r_node &radius(g_node &geometry, double value) {
        r_node &connection = *new r_node(std::make_unique<dimension_item>(GRX_RADIUS, value), geometry,
                                         &connections, GRX_RADIUS);
        connection.access->init_flags();
        connection.access->refresh(false);
        cluster->add_constraint(&connection);
        return connection;
    }

    d_node &shared_distance(g_node &first, g_node &second, double value, int chirality = 0) {
        // The value is a cluster member like the geometries and so becomes an unknown too. Use one
        // per cluster if move_to() is called, because a single drawn value is remembered.
        auto &shared = *new d4_value_node(geometries, 1);
        shared.value = value;
        cluster->add_member(&shared);
        d_node &connection = *new shared_distance_d_node(first, second, shared, connections);
        start(connection);
        connection.set_chirality(chirality);
        return connection;
    }

    hub_node &symmetry(g_node &first, g_node &second, g_node &axis, int side = SIDE_POSITIVE) {
        auto *constraint = new symmetric_d_node(nullptr, first, second, axis, &connections);
        return add_spokes<symmetric_spoke_d_node>(*new symmetric_hub_node(*constraint, geometries),
                                                  GRX_SYMMETRIC_SPOKE, GRX_SYMMETRY_AXIS_SPOKE, side);
    }

    hub_node &midpoint(g_node &first, g_node &second, g_node &middle, int side = SIDE_POSITIVE) {
        auto *constraint = new midpoint_d_node(nullptr, first, second, middle, &connections);
        return add_spokes<midpoint_spoke_d_node>(*new midpoint_hub_node(*constraint, geometries),
                                                 GRX_MIDPOINT_END_SPOKE, GRX_MIDPOINT_SPOKE, side);
    }

    /// Valid once all geometries and constraints are there.
    member_record &record(const g_node &geometry) {
        prepare();
        return *geometry.cluster_record;
    }

    // May be called again with another walk: records and columns stay, while equations and rows
    // start from nothing. The columns are replaced just for the choice of equations and are back
    // once this returns.
    bool build(equation_walk walk = equation_walk::cluster) {
        prepare();
        cluster->clear_equations();
        cluster->rows = 0;
        const columns_not_numbered_yet scope(cluster->members);
        return equation_factory(*cluster, walk).make_equations();
    }

    static equation *equation_of(const connector &connection) {
        // Ask again after each build(), which begins by clearing the equations.
        return connection.cluster_record()->equation;
    }

    /// Puts the geometry where the unknowns have these values, counted from the drawing.
    void move_to(const dense_vector &unknowns) {
        for (member_record &member : cluster->members) {
            std::vector<double> increments;
            // A fixed component has no unknown to look up, so it is given a zero to keep the
            // places of the others.
            for (int component = 0; component < member.roles.count; ++component)
                increments.push_back(var_fixed(member, component) ? 0.0
                                                                  : unknowns[var_column(member, component)]);
            if (value_node *shared = member.node->as_value_node()) {
                shared->value = drawn_shared_value + increments[0];
            } else if (!increments.empty()) {
                // A reversed component runs against its column, so an unknown of 0.2 moves it by
                // -0.2.
                for (std::size_t component = 0; component < increments.size(); ++component)
                    increments[component] *= member.reversed[component] ? -1.0 : 1.0;
                // Drops the previous move first. Calls therefore do not add up, and the same
                // unknowns give the same place each time.
                member.node->shape->reset_transforms();
                shift_freedom(*member.node->shape, member.vars.reference_point, member.vars.angular_scale,
                              increments);
            }
        }
    }

    dense_vector residuals() {
        // Sized by the last build, so one has to come first; each equation adds into its own rows.
        dense_vector values(cluster->rows);
        for (equation *each : cluster->equations.members<equation>())
            each->add_residuals(values);
        return values;
    }

    node_list origins;
    // Kept in a list of its own so that clear() leaves it alone, and declared before the cluster,
    // whose initialiser needs it.
    g_node &origin = *new g_node(std::make_unique<solve_point>(vector2{}), origins);
    std::optional<open_cluster> cluster{std::in_place, origin};

private:
    /// While equations are chosen, a component still tells which member it follows instead of its column.
    class columns_not_numbered_yet {
    public:
        // Replaces each column by the sharing code of the first member that uses it. If the second
        // point shares column 1 with the first, both components end up with the first point's
        // code, which is how the factory sees that they are one unknown. The member list must not
        // change its size while this object lives, since the destructor restores by index.
        explicit columns_not_numbered_yet(std::vector<member_record> &members) : members_(members) {
            std::map<int, int> owners;
            for (member_record &member : members_) {
                numbered_.push_back(member.columns);
                for (int component = 0; component < member.roles.count; ++component) {
                    int &column = member.columns[static_cast<std::size_t>(component)];
                    column = owners.try_emplace(column, member.sharing_code()).first->second;
                }
            }
        }
        // A second copy would write the saved columns back at a time of its own.
        columns_not_numbered_yet(const columns_not_numbered_yet &) = delete;
        columns_not_numbered_yet &operator=(const columns_not_numbered_yet &) = delete;
        ~columns_not_numbered_yet() {
            for (std::size_t i = 0; i < members_.size(); ++i)
                members_[i].columns = numbered_[i];
        }

    private:
        std::vector<member_record> &members_;
        std::vector<decltype(member_record::columns)> numbered_;
    };

    void start(d_node &connection) {
        connection.access->init_flags();
        connection.access->refresh(false);
        connection.prepare_freedoms();
        cluster->add_constraint(&connection);
    }

    // Turns one constraint between three geometries into a hub with three spokes. The constraint
    // itself never enters the cluster: its ends are disabled, and the hub and the spokes are added
    // in its place. The side is set on the constraint, not on the spokes.
    template <class Spoke>
    hub_node &add_spokes(hub_node &hub, dimension_type_code end_type, dimension_type_code third_type,
                         int side) {
        d_node &constraint = *hub.owner_d_node();
        constraint.access->offset_side = side;
        constraint.disable_ends();
        hub.set_connections(new Spoke(end_type, *constraint.end_node_1, hub, connections),
                            new Spoke(end_type, *constraint.end_node_2, hub, connections),
                            new Spoke(third_type, *constraint.third_geometry(), hub, connections));
        cluster->add_member(&hub);
        for (d_node *spoke : hub.spokes)
            start(*spoke);
        return hub;
    }

    // Works once until clear() resets the flag. Later calls must not number again, because tests
    // edit the columns to share unknowns.
    void prepare() {
        if (std::exchange(prepared, true))
            return;
        // Away from the origin, so that a term which leaves the centre out does not vanish by
        // chance.
        cluster->centre = {0.7, -0.4};
        cluster->analysing = true;
        cluster->prepare_records();
        for (member_record &member : cluster->members) {
            // Different scales show a derivative that is divided by the wrong one.
            member.vars.angular_scale = 1.3 + 0.4 * member.own_code;
            // Numbers the components through all members in turn, without gaps: two points joined
            // by one shared value take columns 0 to 4 when the numbering starts at zero.
            for (int component = 0; component < member.roles.count; ++component)
                member.columns[static_cast<std::size_t>(component)] = cluster->unknowns++;
            // Remembered as the base for move_to(), which overwrites the node's value.
            if (const value_node *shared = member.node->as_value_node())
                drawn_shared_value = shared->value;
        }
    }

    node_list geometries;
    node_list connections;
    double drawn_shared_value = 0.0;
    bool prepared = false;
};

} // namespace sketch_solver
