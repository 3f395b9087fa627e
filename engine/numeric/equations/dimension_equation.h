#pragma once

#include "engine/base/type_codes.h"
#include "engine/numeric/equations/equation.h"

namespace sketch_solver {

class d_node;
class dimension_value_access;
struct side_signs;

/// An equation that stands for one connection: what becomes of that connection in the redundancy
/// analysis and after a solve, whatever the rows measure.
class dimension_equation : public equation {
public:
    ptr_stack<g_node> measured_geometries() const override;
    void commit() override;
    void mark_over_defined() override;
    bool counts_in_mode(trial_pass pass) const override;
    bool is_redundancy_candidate() const override;
    bool can_drop() const override;
    void drop(bool redundant) override;
    prepass_role role_in_prepass() const override;

protected:
    dimension_equation(int row, d_node &dimension, equation_list &list, int rows);

    /// The distance that the connection asks for, from rim to rim; for a shared distance the present value
    /// of its unknown.
    double required_distance() const;
    /// With these signs a distance from rim to rim is
    /// `centres * distance of the centres + first * first radius - second * second radius`.
    side_signs rim_signs() const;

    d_node &connection;
};

/// Whether a connection without a value of its own joins the trial solves in this pass.
bool joins_trial_in(const d_node &connection, trial_pass pass);

/// Gives a connection and the geometries at its ends the status OVER_DEF.
void mark_connection_over_defined(d_node &connection);

/// The same for every connection of the type that is enabled at `from` and leads to `to` or to a geometry
/// identical to it.
void mark_links_over_defined(const g_node &from, dimension_type_code type, const g_node &to);

/// -1 if the side that was recorded for a connection is the negative one, else 1.
double recorded_sign(const dimension_value_access &access);

} // namespace sketch_solver
