#pragma once

#include "engine/base/told_number.h"
#include "engine/graph/patterned_d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/pattern_geometry.h"

namespace sketch_solver {

/// The common step of a family of instances, which PATTERNED constraints relate. The step is an unknown like
/// any other. Direction or centre are those of the defining geometry, to which every evaluation ties the
/// pattern by an internal PARALLEL or CONCENTRIC.
class pattern_node : public g_node {
public:
    /// Never null: the pattern is erased with it.
    g_node *defining_node;
    /// All instances are one geometry, and the step is zero.
    bool collapsed = false;

    pattern_geometry &pattern_shape() const { return static_cast<pattern_geometry &>(*shape); }

    /// The enabled spokes that leave the pattern, one for each relation.
    std::vector<d_node *> spokes() const;

    /// `to - from`; for a ring of known period in [0, period).
    virtual step_count step_difference(step_count to, step_count from) const { return to - from; }
    /// Whether two counts name the same instance.
    bool same_step(step_count first, step_count second) const { return step_difference(first, second) == 0; }
    /// The step is no unknown.
    virtual bool pattern_determined() const { return collapsed || pattern_shape().has_reference_geometry(); }

    /// By how much the instances of the application follow each other, against the clock in a ring.
    double known_step() const { return known_step_.now(); }
    /// The application has heard of no motion, so there is none to undo.
    void forget_earlier_steps() { known_step_.forget_earlier(); }

    /// Whether it has the direction or the centre of its defining geometry now.
    bool agrees_with_defining_node() const;

    /// Starts an evaluation, once the relations have their spokes.
    void prepare_evaluation();
    /// Takes the step that the drawing shows, or that is determined, as the raw one.
    void solve_pattern();
    /// For this evaluation `heir`, which describes the same motion, takes over all relations.
    void transfer_spokes(pattern_node &heir);
    /// Makes the two instances of every relation identical, and retires the relations.
    void collapse_pattern_spokes(node_list &internal_connections);

    pattern_node *as_pattern() final { return this; }
    void remove() final;
    void forget(g_node &erased) final;
    void replace_defining_node(g_node &old_node, g_node &new_node) final;
    std::vector<g_node *> enquire_dependants() final;
    void collect_component(component_collector &collector) final;
    void reset() final;
    void refresh_identity_group(hand_over occasion) final;
    bool nudge(cyclic_counter &counter, double scale) final;
    local_solve_code classify_local_solve(g_node **out_node, ptr_stack<link_end> *links_out,
                                          bool allow_centre_split) final;
    local_readiness local_solve(g_node **out_node, bool allow_centre_split) final;

protected:
    pattern_node(std::unique_ptr<pattern_geometry> own_shape, g_node &defining, node_list &owner);

    /// Forgets what the last evaluation has found out, and ties the pattern to its defining geometry.
    virtual void start_from_defining_node();
    /// Whether a closed form places the pattern from its enabled links, of which there are at most two.
    virtual bool links_leave_it_placeable() const = 0;
    /// The step that is determined, or else drawn.
    virtual double find_step() = 0;

private:
    told_number known_step_;
};

class linear_pattern_node final : public pattern_node {
public:
    linear_pattern_node(void *application, g_node &defining, node_list &owner);

    linear_pattern_node *as_linear_pattern() override { return this; }

private:
    double find_step() override;
    void start_from_defining_node() override;
    bool links_leave_it_placeable() const override;
};

class circular_pattern_node final : public pattern_node {
public:
    circular_pattern_node(void *application, g_node &defining, node_list &owner);

    /// The period: so many steps make a full turn. 0 while it is unknown.
    step_count divisor = 0;
    /// It has more instances than places, and those that share a place have been made identical.
    bool is_wound = false;

    /// The pattern closes after `steps`, too: the period becomes what divides both.
    void merge_multiplier(step_count steps);
    /// Finds the period where lines come back parallel or perpendicular sooner than chains of relations
    /// close, and folds those chains onto it. Answers whether it did. Needs labels.
    bool resolve();

    /// Whether two instances lie at the centre, or are lines through it, so that no bearing and no side tells
    /// how the ring turns. What is not stated is told from the drawing, for the size of the ring.
    bool are_at_centre(const g_node &first, const g_node &second) const;
    bool is_at_centre(const d_node &spoke) const {
        return are_at_centre(*spoke.hub_first_geometry(), *spoke.hub_second_geometry());
    }

    circular_pattern_node *as_circular_pattern() override { return this; }
    step_count step_difference(step_count to, step_count from) const override;
    bool pattern_determined() const override { return divisor != 0 || pattern_node::pattern_determined(); }

private:
    double find_step() override;
    circular_pattern_geometry &ring() const { return static_cast<circular_pattern_geometry &>(*shape); }
    void start_from_defining_node() override;
    bool links_leave_it_placeable() const override;
    void set_divisor(step_count period);
    void find_orientation();
    void find_extent();
    std::optional<bool> is_stated_at_centre(const g_node &instance) const;

    double extent_ = 0.0; ///< how far from the centre the instances reach
};

/// A linear pattern along a line or curve, a circular one about a point or circle; null for other kinds.
pattern_node *make_pattern_node(void *application, g_node &defining, node_list &owner);

/// The greatest common divisor; 1 when either is below 2.
step_count common_divisor(step_count first, step_count second);

} // namespace sketch_solver
