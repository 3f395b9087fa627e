/*
 * Keeps a node's kind, freedoms and shape in step, and works out where the node stands from the
 * list that holds it. Set membership is not a flag: containing_set reads it off the holder of the
 * owning list, and the free-node tests, rigid_body and move_to_graph_list build on that answer, so
 * moving a node between lists changes them all. Owned nodes and split copies are kept as plain
 * pointers in opposite orders, newest first and oldest first.
 */
#include "engine/nodes/g_node/g_node.h"

#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/nodes/auxiliary/shape_follower.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/drag/drag_record.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>

namespace sketch_solver {

namespace {

g_node *entry_or_null(const std::vector<g_node *> &nodes, int index) {
    return index >= 0 && index < std::ssize(nodes) ? nodes[static_cast<std::size_t>(index)] : nullptr;
}

// A placeholder passes the first test whatever its fix_state, because is_plainly_fixed_or_frozen
// is false for it.
bool is_free_and_alone(const g_node &geometry) {
    return !geometry.is_plainly_fixed_or_frozen() && geometry.status != NOT_RESOLVABLE &&
           !geometry.containing_set();
}

} // namespace

// The initialisers read the member shape, which is declared before them; own_shape is already null
// by then.
g_node::g_node(std::unique_ptr<solve_geometry> own_shape, node_list &owner)
    : node(&owner), shape(std::move(own_shape)), is_detached_(shape->is_detached()), kind_(shape->kind) {
    init_freedom_count();
    number_shape();
}

g_node::~g_node() = default;

// The kind is stored in both node and shape, so both change together. The freedoms start again
// from the new kind, dropping any earlier adjustment.
void g_node::change_kind(geometry_type_code new_kind) {
    kind_ = shape->kind = new_kind;
    init_freedom_count();
}

int g_node::init_freedom_count() { return freedoms = kind_freedoms(kind()); }

// ---- Kind ----

bool g_node::has_direction_kind(bool independent_only) const {
    return is_directed_kind(kind()) && !(independent_only && curve_has_dependence());
}

bool g_node::has_direction() const { return is_directed_kind(kind()) || is_set_node(); }

int g_node::size_value_count() const {
    if (kind() == GRX_ELLIPSE)
        return 2;
    // A GRX_CIRCLE_IN_SET falls through to 0, unlike a plain circle.
    return is_kind(GRX_CIRCLE, GRX_SCALABLE_SET) || is_pattern_node() ? 1 : 0;
}

bool g_node::is_free_simple_node() const {
    return is_free_and_alone(*this) && (is_basic_kind() || is_auxiliary_node() || is_pattern_node() ||
                                        is_kind(GRX_SCALABLE_SET, GRX_OFFSET_OF_ELLIPSE));
}

bool g_node::is_free_point_line_node() const {
    return is_free_and_alone(*this) &&
           (is_pattern_node() || is_kind(GRX_POINT, GRX_LINE, GRX_VALUE, GRX_AUXILIARY));
}

bool g_node::curve_has_dependence() const {
    if (!is_parametric_or_spline())
        return false;
    return is_dependence_end(*this) || grows_with_set(*this);
}

// ---- Owned nodes and split copies ----

void g_node::add_owned_node(g_node &owned) { owned_nodes.insert(owned_nodes.begin(), &owned); }

void g_node::remove_owned_node(g_node &owned) { std::erase(owned_nodes, &owned); }

g_node *g_node::owned_node(int index) const { return entry_or_null(owned_nodes, index); }

void g_node::add_split_copy(g_node &copy) { split_copies.push_back(&copy); }

void g_node::remove_split_copy(g_node &copy) {
    // From the back, where a line with thousands of copies loses them.
    const auto found = std::find(split_copies.rbegin(), split_copies.rend(), &copy);
    // The base of a reverse iterator lies one past its element, hence the step: with copies A, B,
    // C and B found, base() is C and next(found).base() is B.
    if (found != split_copies.rend())
        split_copies.erase(std::next(found).base());
}

// ---- Where a node lies ----

graph_contents *node::top_owner() const {
    node *holder = owner() ? owner()->holder() : nullptr;
    while (holder && holder->is_g_node())
        holder = holder->owner() ? holder->owner()->holder() : nullptr;
    // The climb ends at the first holder that is no g_node, which is taken to be the graph; a node
    // on no list yields null.
    return static_cast<graph_contents *>(holder);
}

g_node *g_node::containing_set(bool exclude_scalable) const {
    node *holder = owner() ? owner()->holder() : nullptr;
    if (!holder || !holder->is_g_node())
        return nullptr;
    auto *set = static_cast<g_node *>(holder);
    return exclude_scalable && set->kind() == GRX_SCALABLE_SET ? nullptr : set;
}

bool g_node::in_scalable_set() const {
    const g_node *set = containing_set();
    return set && set->kind() == GRX_SCALABLE_SET;
}

g_node *g_node::rigid_body() {
    g_node *set = containing_set();
    return set ? set : this;
}

void g_node::move_to_graph_list(node_list &list) {
    if (!containing_set())
        move_to_list(&list);
}

} // namespace sketch_solver
