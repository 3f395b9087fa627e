#pragma once

#include "engine/graph/connector.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/graph/values/dimension_value_access.h"

#include <memory>
#include <optional>
#include <vector>

namespace sketch_solver {

/// A dimension of one geometry: the RADIUS of a circle, the MAJOR_RADIUS or MINOR_RADIUS of an ellipse.
/// Its only link end, `first_end`, is on the geometry's radius links and has no partner.
class r_node : public connector {
public:
    /// Joins the front of `owner`. `record` holds the value of a radius that the engine makes; `application`
    /// is the application's dimension. Both may be null.
    r_node(std::unique_ptr<dimension_item> record, g_node &dimensioned, node_list *owner,
           dimension_type_code dimension_type, void *application = nullptr);

    /// Erases the dimension, and tells the application when it is one of its own.
    void remove() override;

    /// The geometry that the radius belongs to, wherever solving has moved the link end.
    g_node *geometry;

    /// Takes part in the running incremental evaluation. Cleared by `begin_evaluation`.
    bool incremental = false;

    using connector::as_r_node;
    r_node *as_r_node() final { return this; }
    bool is_internal() const final;
    int compare_to(const node &other) const override;

    // --- Values ---

    /// The required radius.
    virtual double value() const;

    std::optional<double> current_value() const override;

    /// The present radius minus the required one; 0 when the geometry has no radius of this type.
    double residual() const;

    /// Changes the value of a radius that the engine made; false for any other.
    bool set_recorded_value(double radius);

    bool has_no_fixed_value() const override { return value_end != nullptr; }
    bool value_link_determined() const override;
    bool check_satisfied(check_stage stage = CHECK_USE_STORED_VALUE,
                         check_level level = CHECK_QUIETLY) const override;

    // --- One evaluation ---

    /// It still takes a freedom of its geometry. Nothing here calls it.
    bool is_active() const;

    void begin_evaluation() override;
    void restore_ends() override;

    /// A retired radius is RESOLVED, whatever `final_state` says.
    bool retire(node_status final_state) override;
    void prune() override;

    /// RESOLVED with its link disabled: the geometry has the radius without this dimension.
    void settle_resolved();

    /// RESOLVED with its link left enabled: the geometry will be given the radius when it is solved.
    virtual void settle_value_resolved();

    void refile_ends(node_list &waiting) override;
    void detach_outside(const numeric_cluster &cluster) override;
    void refile_outside(const numeric_cluster &cluster, node_list &waiting) override;
    void visit_ends(node_functor &functor) override;
    void collect_component(component_collector &collector) override;

    // --- Trial dimensions ---

    /// Dimensions this geometry with the value of `other`.
    bool matches_radius(const dimension_value_access &other, const g_node *dimensioned) const;

    // --- Enquiries ---

    /// Its geometry, unless that is one of the engine's own.
    std::vector<g_node *> g_of_r() const;

private:
    bool ends_cannot_move() const override;
};

} // namespace sketch_solver
