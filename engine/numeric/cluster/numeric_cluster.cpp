/*
 * Collects the geometries and connections of a cluster, keeps the books on them and sorts each
 * connection into the equation list it belongs to. A walk from the origin, or a handful of given
 * link ends, fills the records; filtering then removes values that are decided elsewhere and
 * promotes computed connections that really constrain. Each record vector has a set beside it that
 * holds the same nodes, and the two must change together. What is asked about drags, bounds or
 * redundancy is read from the constraint records, so it is meaningful only after gathering and
 * filtering.
 */
#include "engine/numeric/cluster/numeric_cluster.h"

#include "engine/base/evaluation_mode.h"
#include "engine/base/resolution_context.h"
#include "engine/graph/d_node.h"
#include "engine/graph/searching_functors.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/drag/drag_record.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/curves/dependence_equation.h"
#include "engine/numeric/iteration/iteration_storage.h"
#include "engine/numeric/variables/term_equations.h"

#include <cassert>
#include <numbers>

namespace sketch_solver {
namespace {

bool is_drag_constraint(const constraint_record &record) {
    const d_node *dimension = record.connection->as_d_node();
    return dimension && dimension->always_satisfied();
}

// The direction matters: the dragged geometry has to be at the first end and its handle at the
// second.
bool ties_to_drag_handle(const d_node &dimension) {
    const drag_record *drag = dimension.first_end_node()->drag.get();
    return drag && drag->code != DRAG_RECORD_NONE && drag->position_handle == dimension.second_end_node();
}

// Equations go to the solver without further question, dimensions by type or by what they touch.
// As the record's state counts too, the answer can turn to true once a constraint has been marked
// redundant.
bool needs_numeric_solver(const constraint_record &record) {
    const d_node *dimension = record.connection->as_d_node();
    if (!dimension)
        return record.connection->as_e_node() != nullptr;
    switch (dimension->type) {
    case GRX_SYMMETRIC_SPOKE:
    case GRX_SYMMETRY_AXIS_SPOKE:
    case GRX_PATTERN_SPOKE:
    case GRX_MIDPOINT_SPOKE:
        return true;
    default:
        return record.state == constraint_state::redundant || dimension->is_shared_distance() ||
               dimension->always_satisfied() || dimension->first_end_node()->is_ellipse_like() ||
               dimension->second_end_node()->is_ellipse_like() || ties_to_drag_handle(*dimension);
    }
}

bool has_end_in_set(const d_node &dimension) {
    return dimension.first_end_node()->containing_set() || dimension.second_end_node()->containing_set();
}

/// What the last small cluster has left for the next. A sketch may have thousands of them, and these would
/// gain little more by each keeping its own.
std::unique_ptr<iteration_storage> spare_storage;

} // namespace

numeric_cluster::numeric_cluster(g_node *start, cluster_pass effort)
    : origin(start), pass(effort), equations(*this), inactive(*this), inequalities(*this), objective(*this) {
    // The scales need a value before the angular factor is derived from them. With a model size of
    // 1000 both become 360, and the factor 360 / 2π, about 57.3, since the reach of lines is still
    // 0.
    scale = scale_with_origin = default_scale();
    use_angular_factor();
}

numeric_cluster::~numeric_cluster() { clear_equations(); }

void numeric_cluster::clear_equations() {
    // Whatever was noted about the old equations carries the old number and is thereby recognised
    // as stale.
    ++generation;
    dependences.reset();
    for (equation_list *list : {&equations, &inactive, &inequalities, &objective})
        list->remove_all();
    // The records outlive the equations, so their pointers would dangle.
    for (constraint_record &record : constraints)
        record.equation = nullptr;
}

iteration_storage &numeric_cluster::storage() {
    // Taking the spare leaves it null, so two clusters never work in the same storage.
    if (!kept_storage)
        kept_storage = spare_storage ? std::move(spare_storage) : std::make_unique<iteration_storage>();
    return *kept_storage;
}

// From 100 unknowns on a cluster keeps its storage. A smaller one passes it on, and a spare that
// is already waiting is freed in exchange. References obtained from storage() must not be used
// after this call.
void numeric_cluster::trim_storage() {
    constexpr int least_unknowns_to_keep = 100;
    if (!kept_storage || unknowns >= least_unknowns_to_keep)
        return;
    kept_storage->forget_pivots();
    spare_storage = std::move(kept_storage);
}

double numeric_cluster::default_scale() {
    constexpr double share_of_model_size = 0.36;
    return share_of_model_size * model_size();
}

/// A full turn weighs as much as a move across the cluster. What turns is seen farther out than a small one
/// extends, and must not swing there to spare a point a slight move. So would a long ray with its pivot and
/// one more point close together.
void numeric_cluster::use_angular_factor() const {
    // The result goes to the current mode record, not into the cluster, so it has to be set again
    // when another cluster takes over. A scale of 100 gives about 15.9; a reach of 40 would then
    // win.
    current_mode_record().angular_row_factor = std::max(scale / (2.0 * std::numbers::pi), reach_of_lines);
}

void numeric_cluster::add_member(g_node *geometry) {
    if (!member_nodes.insert(geometry).second)
        return;
    members.emplace_back(geometry);
    near_circular_ellipse |= geometry->is_near_circular_ellipse();
}

void numeric_cluster::add_referred(g_node *geometry) {
    if (referred_nodes.insert(geometry).second)
        referred.emplace_back(geometry);
}

// Repeated connections are ignored, so one reached from both ends still gets a single record. The
// curve flag is only ever raised here.
void numeric_cluster::add_constraint(connector *connection) {
    if (!constraint_nodes.insert(connection).second)
        return;
    constraints.emplace_back(connection);
    if (const d_node *dimension = connection->as_d_node())
        has_curves |=
            dimension->first_end_node()->is_ellipse_like() || dimension->second_end_node()->is_ellipse_like();
}

void numeric_cluster::gather() {
    // Gathering appends, so the records must start out empty.
    assert(members.empty() && constraints.empty());
    cluster_collect_functor collector(pass == cluster_pass::thorough);
    origin->visit(collector);
    origin->end_network_walk(collector);

    members.reserve(collector.free_nodes.size());
    referred.reserve(collector.held_nodes.size());
    for (g_node *geometry : collector.free_nodes.top_down())
        add_member(geometry);
    for (g_node *geometry : collector.held_nodes.top_down())
        add_referred(geometry);
    for (connector *connection : collector.connections.top_down())
        add_constraint(connection);
    // These stay apart from the constraints until filter_members decides which of them restrict
    // anything.
    for (connector *connection : collector.computed_connections.top_down())
        computed.push_back(connection);
}

// Nothing is walked: the far ends count as known, whatever their state. Two connections to the
// same neighbour give two constraints but one referred record.
void numeric_cluster::gather_local(g_node *geometry, link_end *first, link_end *second, link_end *third) {
    add_member(geometry);
    for (const link_end *end : {first, second, third}) {
        if (end) {
            add_constraint(end->connection());
            add_referred(end->far_node());
        }
    }
}

void numeric_cluster::filter_members() {
    // This comes first, so that shared values are judged before any computed connection has become
    // a constraint.
    drop_outreaching_values();
    if (!computed.empty())
        file_computed_connections();
}

/// A shared value is no unknown here while a connection outside the cluster can still give it.
void numeric_cluster::drop_outreaching_values() {
    std::erase_if(members, [&](const member_record &record) {
        const value_node *shared = record.node->as_value_node();
        const bool reaches_out = shared && shared->outside_connection(*this);
        // The set has to lose the node together with the vector, or has_member would still claim
        // it.
        if (reaches_out)
            member_nodes.erase(record.node);
        return reaches_out;
    });
}

void numeric_cluster::file_computed_connections() {
    visited_set<connector> gathered;
    for (connector *connection : computed)
        gathered.insert(connection);

    // A connection that takes its value from its partner says nothing new when both ends of the partner
    // are solved here too, or never move.
    const auto only_measures = [&](const connector *connection) {
        const d_node &own = *connection->as_d_node();
        // A connection without a partner stands for itself. It is then among the gathered ones,
        // and only the test for sets decides.
        const d_node &partner = own.ring_next() ? *own.ring_next() : own;
        if (gathered.contains(&partner))
            return !has_end_in_set(own) && !has_end_in_set(partner);
        // With the partner outside the cluster, the connection merely measures only in the
        // thorough pass and between fixed ends; otherwise it constrains.
        return pass == cluster_pass::thorough && partner.first_end_node()->is_plainly_fixed() &&
               partner.second_end_node()->is_plainly_fixed();
    };
    const auto constraining = std::stable_partition(computed.begin(), computed.end(), only_measures);
    // Measuring connections now stand in front. If a and c of a, b, c, d only measure, the order
    // is a, c, b, d: d and then b become constraints, and a and c remain in computed.
    for (auto connection = computed.end(); connection != constraining;)
        add_constraint(*--connection);
    computed.erase(constraining, computed.end());
}

bool numeric_cluster::requires_numeric() const {
    return std::ranges::any_of(constraints, needs_numeric_solver);
}

// With 1 implied freedom, a redundant symmetric spoke and a redundant dimension that takes 2, the
// sum is 1 + 1 + 2 = 4. Redundant equations add nothing here.
int numeric_cluster::redundant_freedoms() const {
    int freedoms = implied_freedoms;
    for (const constraint_record &record : constraints)
        if (record.state == constraint_state::redundant && record.connection->is_d_node())
            // Of a symmetry each aspect goes in the name of a spoke of its own.
            freedoms += record.connection->type == GRX_SYMMETRIC_SPOKE
                            ? 1
                            : record.connection->as_d_node()->freedoms_taken;
    return freedoms;
}

// Filtering can still add constraints, so this has to run after it.
void numeric_cluster::detect_drag() { drag = std::ranges::any_of(constraints, is_drag_constraint); }

int numeric_cluster::bound_count() const {
    return static_cast<int>(std::ranges::count_if(constraints, [](const constraint_record &record) {
        const e_node *equation = record.connection->as_e_node();
        return equation && equation->is_inequality();
    }));
}

equation_list *numeric_cluster::equation_list_for(const connector *connection) {
    // During a pull, connections that only serve a bound are not set aside but join the lists like
    // others.
    const bool is_pull = drag || gives_way_to_bounds;
    // Bounds take no freedoms, so the analysis sees neither them nor what is only there for them.
    if (const e_node *stated = connection->as_e_node(); stated && stated->is_inequality())
        return analysing                      ? nullptr
               : bounds_come_and_go           ? &inequalities
               : held_bounds.contains(stated) ? &equations
                                              : nullptr;
    // Such a connection returns to the system as soon as the bound it serves is held.
    if (!is_pull && only_serves_a_bound(*connection) && !serves_held_bound(*this, *connection))
        return analysing ? nullptr : &inactive;
    const d_node *dimension = connection->as_d_node();
    // A drag constraint must not add rows to the system, as it may remain unfulfilled.
    return dimension && dimension->always_satisfied() ? &objective : &equations;
}

void numeric_cluster::regenerate_curves() const {
    // The order of the list matters: a curve is derived only after those it depends on. Before the
    // first build the list is empty and nothing happens.
    for (g_node *curve : dependent_curves)
        curve->propagate_dependence_change();
}

void numeric_cluster::begin_stage_members() {
    for (const member_record &record : members)
        record.node->value_hook();
}

} // namespace sketch_solver
