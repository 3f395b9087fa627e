/*
 * Ties one radius dimension to its geometry through a single link end and carries it through an
 * evaluation. `geometry` stays the dimensioned node, while `first_end` may be moved to another
 * node during solving and is brought back by `restore_ends`. The link's enabled state tells
 * whether the dimension still counts: `begin_evaluation` enables it, and settling or detaching
 * disables it. Measurements on `geometry` and on the link's present owner can therefore differ.
 */
#include "engine/graph/r_node.h"

#include "engine/base/callback_dispatch.h"
#include "engine/base/warning_stream.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/link_end.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/placement/geometry/dimension_measures.h"

#include <cmath>
#include <utility>

namespace sketch_solver {

namespace {

bool has_rigid_radius(const g_node &geometry) {
    return geometry.owning_set() || geometry.kind() == GRX_CIRCLE_IN_SET;
}

} // namespace

r_node::r_node(std::unique_ptr<dimension_item> record, g_node &dimensioned, node_list *owner,
               dimension_type_code dimension_type, void *application)
    : connector(owner, dimension_type), geometry(&dimensioned) {
    access = std::make_unique<dimension_value_access>(application, std::move(record), dimension_type);
    access->init_flags();
    first_end = new link_end(this, dimensioned.radius_links);
}

void r_node::remove() {
    // Read before the teardown starts, because the answer depends on the list and partition that
    // the node is still in.
    const bool of_application = !is_internal();
    erase_variable();
    // The geometry of a radius that was made for one evaluation may be gone already, and never listed it.
    if (of_application)
        geometry->remove_reference(*this);

    first_end->remove();
    // The application is told while `access` and this node still exist, ahead of the base class
    // removal.
    if (of_application)
        frustum::erased_node(GRX_R_NODE, this, access->application);
    connector::remove();
}

bool r_node::is_internal() const {
    const graph_contents *graph = owner_node();
    // A node without a partition counts as internal, so `remove` neither unlists it from its
    // geometry nor notifies the application.
    return !graph || owner() != &graph->application_r_list;
}

int r_node::compare_to(const node &other) const {
    return geometry->compare_to(*static_cast<const r_node &>(other).geometry);
}

// ---- Values ----

double r_node::value() const { return stated_value(); }

std::optional<double> r_node::current_value() const { return radius_value_of(type, *geometry->shape); }

double r_node::residual() const {
    // Measured where the link end is now, unlike `current_value`, which measures `geometry`. A
    // present radius of 5 against a required 3 gives 2.
    const std::optional<double> radius = radius_value_of(type, *first_end->owner_node()->shape);
    return radius ? *radius - value() : 0.0;
}

bool r_node::set_recorded_value(double radius) {
    // A variable value or a missing record leaves nothing to write, and the stored value stays
    // untouched.
    if (value_end || !access->record)
        return false;
    access->set_value(radius);
    return true;
}

bool r_node::value_link_determined() const {
    // A variable radius is determined once its geometry fixes it, by being plainly fixed or by
    // having a rigid radius. Frozen geometry does not count here, though it does in
    // `ends_cannot_move`.
    return !value_end || geometry->is_plainly_fixed() || has_rigid_radius(*geometry);
}

bool r_node::ends_cannot_move() const {
    return geometry->is_plainly_fixed_or_frozen() || has_rigid_radius(*geometry);
}

bool r_node::check_satisfied(check_stage /*stage*/, check_level level) const {
    const std::optional<double> radius = current_value();
    // The sign of the required value is ignored, so -5 is met by a radius of 5. Geometry without
    // such a radius, or out of range, fails whatever the value.
    if (radius && geometry->shape->is_in_range() &&
        std::abs(std::abs(value()) - *radius) < linear_resolution())
        return true;
    if (level == CHECK_AND_WARN)
        warning_stream() << "*** WARNING - Internal r_node not satisfied ***\n";
    return false;
}

// ---- One evaluation ----

bool r_node::is_active() const { return first_end->is_enabled(); }

void r_node::begin_evaluation() {
    incremental = false;
    first_end->enable_link();
    connector::begin_evaluation();
}

void r_node::restore_ends() {
    if (first_end->owner_node() != geometry)
        first_end->move_to_radius_list(*geometry);
}

bool r_node::retire(node_status /*final_state*/) {
    settle_resolved();
    return true;
}

void r_node::prune() { settle_resolved(); }

void r_node::settle_resolved() {
    set_state(RESOLVED);
    first_end->disable_link();
}

void r_node::settle_value_resolved() {
    set_state(RESOLVED);
    // Only the link to the variable is cut; `first_end` stays enabled, so the radius still takes
    // part when its geometry is solved.
    if (value_end)
        value_end->disable_link();
}

void r_node::refile_ends(node_list &waiting) { refile_node(geometry->rigid_body(), waiting); }

void r_node::detach_outside(const numeric_cluster &cluster) {
    // Membership is tested on the node or its set, so a radius whose set belongs to the cluster
    // keeps its link.
    if (!cluster.has_member(first_end->node_or_set()))
        first_end->disable_link();
}

void r_node::refile_outside(const numeric_cluster &cluster, node_list &waiting) {
    if (!cluster.has_member(first_end->node_or_set()))
        refile_node(first_end->node_or_set(), waiting);
}

void r_node::visit_ends(node_functor &functor) { geometry->visit(functor); }

// ---- Trial dimensions ----

bool r_node::matches_radius(const dimension_value_access &other, const g_node *dimensioned) const {
    // The geometry is compared by identity first, so values are compared only for the same node.
    return dimensioned == geometry && access->same_value(other);
}

std::vector<g_node *> r_node::g_of_r() const {
    if (geometry->is_temporary() || geometry->is_auxiliary_node())
        return {};
    return {geometry};
}

} // namespace sketch_solver
