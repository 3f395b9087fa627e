#pragma once

#include "engine/graph/connector.h"
#include "engine/graph/variables/term_link.h"

#include <vector>

namespace sketch_solver {

/// An equation of the application among variables, geometries and parameters. It has no ends of its own:
/// `first_end` is null, and it reaches its unknowns through its terms.
///
/// An equation that gives a variable its value keeps only that term enabled.
class e_node : public connector {
public:
    e_node(node_list &owner, equation_handle described);
    /// Takes the terms off their nodes, and tells the application.
    void remove() override;

    equation_handle handle;
    /// Took part in the last incremental evaluation.
    bool incremental = false;

    // --- Terms ---

    /// Oldest first; no node has two.
    const std::vector<term_link *> &terms() const { return terms_; }
    /// Null when the node is no unknown of the equation.
    term_link *term_of(const g_node &unknown) const;
    /// Only a non-linear equation takes geometry, and a linear one does not add angles to lengths.
    virtual bool accepts_variable(g_node &unknown) const;
    void add_term(g_node &unknown, equation_term described);
    void remove_term(term_link &term);

    /// Oldest first.
    const std::vector<parameter_term> &parameter_terms() const { return parameter_terms_; }
    virtual bool accepts_parameter() const { return true; }
    void add_parameter(p_node &parameter, equation_term described);
    /// False when the equation has no such term.
    bool remove_parameter(p_node &parameter);
    /// Before the rules: has the parameters treated as unknowns.
    void reserve_parameters();
    /// After them: links the equation to the geometry that decides its parameters, until `restore_ends`.
    virtual void link_parameters();

    // --- What it says ---

    bool is_linear() const { return handle.type == GRX_LINEAR_EQUATION; }
    bool is_inequality() const { return handle.type == GRX_INEQUALITY; }
    /// A linear equation or an inequality on the value of an angle.
    bool has_angular_term() const;
    /// On the present values; none when it cannot be evaluated.
    virtual std::optional<double> residual() const;
    /// The largest residual with which the equation counts as solved.
    double tolerance() const;
    /// By how much the residual rounds more coarsely than one length does.
    double magnitude_scale() const;
    /// The value that the variable of `term` must have; of several the one next to its present value.
    std::optional<double> implied_value(const term_link &term) const;

    // --- As a connection ---

    using connector::as_e_node;
    e_node *as_e_node() final { return this; }
    bool is_internal() const final;
    std::optional<double> current_value() const final { return residual(); }
    bool has_no_fixed_value() const final;
    bool value_link_determined() const final { return true; }
    bool check_satisfied(check_stage stage = CHECK_USE_STORED_VALUE,
                         check_level level = CHECK_QUIETLY) const final;
    void begin_evaluation() final;
    void restore_ends() final;
    bool retire(node_status final_state) final;
    void prune() final { retire(RESOLVED); }
    void refile_ends(node_list &waiting) final;
    void detach_outside(const numeric_cluster &cluster) final;
    void refile_outside(const numeric_cluster &cluster, node_list &waiting) final;
    void visit_ends(node_functor &functor) final;
    void collect_component(component_collector &collector) final;

protected:
    /// A term that goes with the evaluation.
    void add_carrier(g_node &unknown);
    /// Brings the parameters that no cluster is iterating to where the geometry has them. False when one
    /// cannot be measured.
    bool update_parameters() const;

private:
    void report_status(d_status_code old_status, d_status_code new_status) const final;
    bool ends_cannot_move() const final { return false; }
    double constant() const;
    /// Of a linear equation: runs `action` on what each unknown but `left_out` adds to it.
    template <class Action>
    void for_each_summand(Action action, const term_link *left_out = nullptr) const;
    double largest_term_magnitude() const;
    /// Of a linear equation: by what its sum may differ while every place stays what it is, since a closed
    /// curve has no first turn. 0 when a length tells the turns apart, or they do not fit into each other.
    double turn_of_parameters() const;

    std::vector<term_link *> terms_;
    std::vector<parameter_term> parameter_terms_;
};

/// A minimum, a maximum or both for one variable or parameter. The application is asked for them at every
/// use.
class inequality_node final : public e_node {
public:
    using e_node::e_node;

    /// Null while it has no term. For a parameter it is the engine's own, and there while an evaluation
    /// stands.
    v_node *variable() const { return terms().empty() ? nullptr : terms().front()->variable(); }
    /// The bound that the value has crossed, else the nearer one; none when there is no bound.
    std::optional<double> nearest_bound() const;

    bool accepts_variable(g_node &unknown) const override;
    bool accepts_parameter() const override { return terms().empty() && parameter_terms().empty(); }
    void link_parameters() override;
    /// By how much the value lies outside the bounds.
    std::optional<double> residual() const override;
};

} // namespace sketch_solver
