#pragma once

#include "engine/graph/link_end.h"
#include "engine/graph/variables/equation_handle.h"

#include <functional>
#include <optional>

namespace sketch_solver {

class d_node;
class e_node;
class p_node;
class solve_geometry;
class v_node;

/// Where an equation meets a variable or a geometry. It stands on the `term_links` of that node, and the
/// equation owns it. A geometry has one for all its freedoms.
class term_link final : public link_end {
public:
    term_link(e_node &owner, g_node &unknown, equation_term described);

    const equation_term record;
    /// Made for one evaluation, on a geometry that decides a parameter of the equation, or on the variable
    /// that stands in for one in an inequality. The residual does not read the geometry itself.
    bool is_carrier = false;

    e_node &equation() const;
    /// Null for a geometry.
    v_node *variable() const;

    // The rest is for variables only.

    /// In a linear equation.
    double coefficient() const;
    /// Of the residual: the application's if it has one, else by differences.
    std::optional<double> derivative() const;
    /// Large enough for a difference to rise above the rounding of the residual.
    double step() const;
};

/// Whether an equation names the geometry itself. Its residual may follow the place.
bool is_named_by_equation(const g_node &geometry);

/// Where an equation uses the parameter at which a dimension meets a curve.
struct parameter_term {
    p_node *parameter;
    equation_term record;

    /// In a linear equation.
    double coefficient(const e_node &equation) const;
    /// Of the residual by the parameter.
    std::optional<double> derivative(const e_node &equation) const;
};

/// The slope of the residual along the parameter at which a dimension meets the curve.
std::optional<double> help_parameter_slope(const e_node &equation, const d_node &dimension,
                                           const solve_geometry &curve);

/// The slope of the residual along an unknown that `displace` puts at a given offset from its present value;
/// it is put back. One-sided where the residual ends, 0 at an extremum, none where nothing can be evaluated.
std::optional<double> residual_slope(const e_node &equation, double step,
                                     const std::function<void(double)> &displace);

} // namespace sketch_solver
