// The entries that read statuses, transforms and the structure of the sketch.

#include "engine/base/status_version.h"
#include "engine/evaluation/node_graph.h"
#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/equal_parameter_d_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/graph/visit_mark.h"
#include "engine/interface/api_call.h"
#include "engine/interface/dimension_system.h"
#include "engine/nodes/g_node/g_node.h"

#include <algorithm>

namespace sketch_solver {

namespace {

// The overload is picked by the static type of the node. Dimensions and radii have no version of
// their own and go through connector, whose pointer lives in the access object, while an equation
// takes the closer e_node match because its pointer is kept in the handle. The change_*_pointer
// entries must write the same places that are read here.
void *application_of(const g_node &geometry) { return geometry.application_geometry(); }
void *application_of(const connector &connection) { return connection.access->application; }
void *application_of(const e_node &equation) { return equation.handle.application; }
void *application_of(const p_node &parameter) { return parameter.application; }

// Equations, like dimensions and radii, are served by the connector version, and variables by the
// g_node one. last_evaluation_type_of relies on this set to reject nodes that carry no result.
bool has_no_status(const g_node &geometry) { return geometry.has_no_public_status(); }
bool has_no_status(const connector &connection) { return connection.statuses_clear(); }
bool has_no_status(const p_node &parameter) { return parameter.has_no_public_status(); }

// There is no overload for connector here, since dimensions, radii and equations keep the mark in
// different places. A new kind of connector needs its own line before last_evaluation_type_of
// compiles for it.
bool was_solved_incrementally(const g_node &geometry) { return (geometry.state_flags & G_INCREMENTAL) != 0; }
bool was_solved_incrementally(const d_node &dimension) { return dimension.has_flag(D_INCREMENTAL); }
bool was_solved_incrementally(const r_node &radius) { return radius.incremental; }
bool was_solved_incrementally(const e_node &equation) { return equation.incremental; }
bool was_solved_incrementally(const p_node &parameter) { return (parameter.flags & P_INCREMENTAL) != 0; }

// The list is taken by value, so the erasing works on a copy. get_p_of_g passes the geometry's own
// p_nodes, which must stay complete.
std::vector<p_node *> known_to_application(std::vector<p_node *> parameters) {
    std::erase_if(parameters, [](const p_node *parameter) { return !parameter->is_of_application(); });
    return parameters;
}

// The return type follows from the node's public_status, so one template answers for geometries,
// dimensions, radii, parameters, equations and variables, although their status codes are of
// different types.
template <class Node>
auto status_of(dimension_system_impl &impl, Node *handle) {
    const auto call = api_call::lookup(impl);
    // The member is null when the handle does not resolve. The decltype below is still harmless in
    // that case, because its operand is never evaluated.
    const Node *member = call.node_of(handle);
    using status_code = decltype(in_status_version(member->public_status));
    // in_status_version converts the stored status before it leaves the engine. An unresolved
    // handle gets the value-initialised code, which is the zero value of that status type.
    return member ? in_status_version(member->public_status) : status_code{};
}

// The shared body of the application_pointer entries. An unresolved handle gives null, which the
// caller cannot tell from a node whose application pointer is itself null.
template <class Node>
void *application_pointer_of(dimension_system_impl &impl, Node *handle) {
    const Node *member = api_call::lookup(impl).node_of(handle);
    return member ? application_of(*member) : nullptr;
}

// Combines the result kept for the whole system with the marks on a single node. The order of the
// tests matters: null handle first, then nodes without a result, then the system-wide answer, and
// the node's own mark last.
template <class Node>
evaluation_type last_evaluation_type_of(dimension_system_impl &impl, Node *handle) {
    // A null handle asks about the system as a whole, so it must be caught before the lookup,
    // where it would count as an unresolved node and give GRX_NOT_EVAL.
    if (!handle)
        return impl.last_evaluation_type;
    const Node *member = api_call::lookup(impl).node_of(handle);
    // A node without a status took no part in the result, so the system-wide type must not be
    // reported for it, whatever that type is.
    if (!member || has_no_status(*member))
        return GRX_NOT_EVAL;
    // Unless the last evaluation was a mixture, its type holds for the node too and the mark on
    // the node is not consulted.
    if (impl.last_evaluation_type != GRX_PARTIALLY_INCREMENTAL_EVAL)
        return impl.last_evaluation_type;
    // In a mixed evaluation the mark decides. With GRX_PARTIALLY_INCREMENTAL_EVAL on the system, a
    // marked geometry reports GRX_FULLY_INCREMENTAL_EVAL and an unmarked one GRX_FULL_EVAL, so the
    // partial value itself is not returned for a node that has a status.
    return was_solved_incrementally(*member) ? GRX_FULLY_INCREMENTAL_EVAL : GRX_FULL_EVAL;
}

// The writer captures the pointer and not the numbers, so the journal shows what the matrix holds
// at the moment the line is written. The integer answer of the entry is of no use to it and stays
// unnamed.
auto matrix_output(const double *matrix) {
    return custom_output{matrix, [=](journal_line &line, int) { line << matrix_item{matrix}; }};
}

/// The identity when the call is refused.
int transform_parts(dimension_system_impl &impl, g_node *handle, transform (node_graph::*enquire)(g_node &),
                    double *matrix, double *offset_1, double *offset_2, double *scale) {
    // The call object is kept in a named variable so that it lasts through the whole enquiry,
    // including the reading of the transform.
    const auto call = api_call::enquiry(impl);
    g_node *geometry = call.node_of(handle);
    // The outputs are filled on this path as well, from a default transform, so the caller does
    // not find stale numbers in them.
    if (!geometry)
        return transform().get_parts(matrix, offset_1, offset_2, scale);
    node_graph &partition = partition_of(*geometry);
    // The frame must be set up before the enquiry and stay alive until get_parts has written its
    // output. It is a named local for that reason: an unnamed temporary would end at its own
    // semicolon.
    const partition_frame frame(partition);
    // The member pointer selects which transform is read, and everything around it is common to
    // both transform entries.
    return (partition.*enquire)(*geometry).get_parts(matrix, offset_1, offset_2, scale);
}

/// Runs `read (dimension, end)` for the version of the geometry that lies in the dimension's partition.
template <class Read>
void read_help(dimension_system_impl &impl, g_node *g, d_node *d, Read read) {
    // Both handles are resolved through the same call. If either fails, read is not run and the
    // caller's preset answer stands.
    const auto call = api_call::enquiry(impl);
    g_node *geometry = call.node_of(g);
    const d_node *dimension = call.node_of(d);
    if (!geometry || !dimension)
        return;
    // The partition is taken from the dimension and not from the geometry, because a geometry can
    // have copies in several partitions while the answer must come from the one where the
    // dimension is solved.
    node_graph &partition = partition_of(*dimension);
    const partition_frame frame(partition);
    // The geometry may have no version in that partition, for instance when the dimension has
    // nothing to do with it. Then read is skipped, just as for an unresolved handle.
    if (const g_node *end = geometry->version_in(&partition))
        read(*dimension, *end);
}

/// The caller's room for the answer of a listing enquiry.
template <class Node>
struct node_output {
    // The room in entries, applying to both arrays below. Zero is valid and turns the enquiry into
    // a pure count.
    int size;
    // May be null if the caller does not want the handles.
    Node **nodes;
    // May be null if the caller does not want the pointers. Otherwise entry i belongs to the same
    // node as nodes[i].
    void **applications;

    // Returns how many nodes were found, not how many were written. With size 2 and five nodes
    // found, two entries are written and 5 is returned, so a caller can notice that its arrays
    // were too small and ask again with more room.
    int fill(const api_call &call, const std::vector<Node *> &found) const {
        const int count = static_cast<int>(found.size());
        // The smaller of the two counts bounds the writing. A negative size makes the bound
        // negative, so the loop body does not run and the arrays are left alone.
        for (int i = 0; i < std::min(size, count); ++i) {
            Node *member = found[static_cast<std::size_t>(i)];
            // The application works with handles, not with the engine's members, so each member is
            // translated back before it is handed out.
            if (nodes)
                nodes[i] = call.handle_of(member);
            if (applications)
                applications[i] = application_of(*member);
        }
        return count;
    }
};

// Gathers one kind of node from all partitions. The member pointer names the listing function, and
// `variables` is an extra parallel array for dimensions and radii. It is marked as possibly unused
// because the code that reads it is dropped for nodes that are not connectors.
template <class Node>
int list_nodes(dimension_system_impl &impl, void (node_graph::*list)(std::vector<Node *> &),
               node_output<Node> output, [[maybe_unused]] v_node **variables = nullptr) {
    const auto call = api_call::enquiry(impl);
    // There is no handle whose lookup could fail here, so admission has to be tested explicitly. A
    // refused call returns 0 and leaves the arrays untouched.
    if (!call.admitted())
        return 0;
    std::vector<Node *> found;
    // One vector is passed to each partition in turn, so a listing function has to append to it.
    // Replacing the contents would lose the partitions visited before.
    for (node_graph *partition : impl.partitions.members<node_graph>())
        (partition->*list)(found);

    const int count = output.fill(call, found);
    // variable_of takes a connector, so this must be a compile-time test: an ordinary if would
    // still have to compile for geometries and parameters. Equations pass the test too, but
    // list_e_nodes gives no array and the loop stops at once.
    if constexpr (std::is_base_of_v<connector, Node>)
        for (int i = 0; variables && i < std::min(output.size, count); ++i)
            variables[i] = call.handle_of(variable_of(*found[static_cast<std::size_t>(i)]));
    return count;
}

/// Lists what `enquire` finds on a node.
template <class Subject, class Node, class Enquire>
int list_tied(dimension_system_impl &impl, Subject *handle, node_output<Node> output, Enquire enquire) {
    // The subject is resolved, `enquire` builds the list and fill copies it out, all within one
    // call. An unresolved handle gives 0 and no output. `enquire` may be a lambda or a plain
    // function. The functions passed by name must stay without overloads, or the template argument
    // could not be deduced.
    const auto call = api_call::enquiry(impl);
    Subject *subject = call.node_of(handle);
    return subject ? output.fill(call, enquire(*subject)) : 0;
}

/// What `enquire` finds on a geometry and on its copies in other partitions.
template <class Enquire>
auto on_all_versions(g_node &geometry, Enquire enquire) {
    // The geometry's own findings come first, then those of its split copies in their stored
    // order. Repeats are kept, so a caller that may meet the same node through several versions
    // has to remove them itself.
    auto found = (geometry.*enquire)();
    for (g_node *copy : geometry.split_copies)
        std::ranges::copy((copy->*enquire)(), std::back_inserter(found));
    return found;
}

template <class Node>
std::vector<Node *> unless_null(Node *found) {
    // This is the count-and-value constructor: a null pointer gives a count of 0 and an empty
    // list, anything else a list with one entry. Without the test, fill would dereference the
    // null.
    return std::vector<Node *>(found ? 1 : 0, found);
}

// Taking a connector lets get_v_of_d and get_v_of_r share this function. The list has at most one
// entry.
std::vector<v_node *> variables_of(const connector &dimension) { return unless_null(variable_of(dimension)); }

std::vector<d_node *> dimensions_of(const v_node &variable) {
    // The dimension whose value the variable stands for comes first, if there is one and it is a
    // d_node. If it is a radius instead, it is left for radii_of.
    std::vector<d_node *> found =
        unless_null(variable.dimension() ? variable.dimension()->as_d_node() : nullptr);
    // Then follow the dimensions that act on the variable in the way dimensions act on any
    // geometry.
    std::ranges::copy(variable.enquire_d_nodes(), std::back_inserter(found));
    return found;
}

// The counterpart of the first step in dimensions_of: the variable's own connector is reported
// here only when it is a radius, so the list has at most one entry.
std::vector<r_node *> radii_of(const v_node &variable) {
    return unless_null(variable.dimension() ? variable.dimension()->as_r_node() : nullptr);
}

// Accepts any g_node, so it serves both get_e_of_g and get_e_of_v. Only the links of this node are
// walked, not those of its split copies, and carrier links are left out. An entry is added per
// link, so two ordinary links to one equation list it twice.
std::vector<e_node *> equations_of(const g_node &unknown) {
    std::vector<e_node *> found;
    for (const link_end *end : unknown.term_links.all())
        if (e_node *equation = end->connection()->as_e_node();
            equation && !static_cast<const term_link *>(end)->is_carrier)
            found.push_back(equation);
    return found;
}

std::vector<e_node *> equations_using(const p_node &parameter) {
    std::vector<e_node *> found;
    // The users of a parameter are connectors of mixed kinds. Those that are not equations are
    // passed over here, and so are internal equations, which the application did not create.
    for (connector *user : parameter.users)
        if (user->as_e_node() && !user->is_internal())
            found.push_back(user->as_e_node());
    return found;
}

std::vector<d_node *> dimensions_using(const p_node &parameter) {
    // The dimension that the parameter belongs to is held by reference and not listed among the
    // users, so it is entered first and the result is not empty. A parameter used by one further
    // dimension and one equation gives two entries: its own dimension and the other one.
    std::vector<d_node *> found{&parameter.dimension};
    for (connector *user : parameter.users)
        if (user->is_d_node())
            found.push_back(user->as_d_node());
    return found;
}

std::vector<p_node *> parameters_of(const d_node &dimension) {
    // An ordinary dimension finds its parameters through its geometry, and some of these may be
    // internal to the engine, so the list is filtered.
    if (dimension.type != GRX_EQUAL_PARAMETER)
        return known_to_application(p_nodes_of(dimension));
    // An equal-parameter dimension stores its parameters itself. The type code tested above is
    // what makes this cast valid, so the two must be kept in step.
    const auto &shared = static_cast<const equal_parameter_d_node &>(dimension).parameters;
    return {shared.begin(), shared.end()};
}

std::vector<p_node *> parameters_in(const e_node &equation) {
    std::vector<p_node *> found;
    // One entry per term in the order of the terms, so a parameter that occurs in two terms
    // appears twice.
    for (const parameter_term &term : equation.parameter_terms())
        found.push_back(term.parameter);
    return found;
}

std::vector<v_node *> variables_in(const e_node &equation) {
    std::vector<v_node *> found;
    // Terms on a variable go here and the remaining ones to geometries_in. Both skip carriers, so
    // a non-carrier term is reported by exactly one of the two.
    for (const term_link *term : equation.terms())
        if (term->variable() && !term->is_carrier)
            found.push_back(term->variable());
    return found;
}

std::vector<g_node *> geometries_in(const e_node &equation) {
    std::vector<g_node *> found;
    // The complement of variables_in: a term without a variable refers to a geometry, which is
    // reached as the owner of the link.
    for (const term_link *term : equation.terms())
        if (!term->variable() && !term->is_carrier)
            found.push_back(term->owner_node());
    return found;
}

/// The application knows a fixed line, not its copies.
std::vector<g_node *> representatives(std::vector<g_node *> geometries) {
    // The loop takes references to the pointers, so each entry is replaced in place. Length and
    // order are kept, which means that two copies of one line become two equal entries.
    for (g_node *&geometry : geometries)
        geometry = geometry->representative();
    return geometries;
}

std::vector<g_node *> without_repeats(std::vector<g_node *> geometries) {
    // The set is captured by reference because the algorithm may copy the predicate, and the
    // copies must share what has been seen. Inserting fails for a repeat, which is then erased, so
    // the first occurrence survives.
    visited_set<g_node> seen;
    std::erase_if(geometries, [&seen](g_node *geometry) { return !seen.insert(geometry); });
    return geometries;
}

} // namespace

g_status_code dimension_system::status_g(g_node *g) const {
    // The pattern shared by the entries below: operation receives the name and arguments of the
    // call, run executes the body, and the body's result is what the entry returns.
    return operation(*impl_, "GRX_status_g", g).run([&] { return status_of(*impl_, g); });
}
d_status_code dimension_system::status_d(d_node *d) const {
    return operation(*impl_, "GRX_status_d", d).run([&] { return status_of(*impl_, d); });
}
d_status_code dimension_system::status_r(r_node *r) const {
    return operation(*impl_, "GRX_status_r", r).run([&] { return status_of(*impl_, r); });
}
// Parameters report a g_status_code like geometries, not the d_status_code used for dimensions and
// radii.
g_status_code dimension_system::status_p(p_node *p) const {
    return operation(*impl_, "GRX_status_p", p).run([&] { return status_of(*impl_, p); });
}

int dimension_system::underdefined_status(g_node *g) const {
    return operation(*impl_, "GRX_underdefined_status", g).run([&] {
        // The word is returned as it is stored, without the version conversion that status_g
        // applies. An unresolved geometry gives 0.
        const g_node *geometry = api_call::lookup(*impl_).node_of(g);
        return geometry ? geometry->underdefined_word : 0;
    });
}

evaluation_type dimension_system::last_evaluation_type() const {
    // The same value that the entries for single nodes return for a null handle.
    return operation(*impl_, "GRX_last_evaluation_type").run([&] { return impl_->last_evaluation_type; });
}
evaluation_type dimension_system::last_evaluation_type_g(g_node *g) const {
    return operation(*impl_, "GRX_last_evaluation_type_g", g).run([&] {
        return last_evaluation_type_of(*impl_, g);
    });
}
evaluation_type dimension_system::last_evaluation_type_d(d_node *d) const {
    return operation(*impl_, "GRX_last_evaluation_type_d", d).run([&] {
        return last_evaluation_type_of(*impl_, d);
    });
}
evaluation_type dimension_system::last_evaluation_type_r(r_node *r) const {
    return operation(*impl_, "GRX_last_evaluation_type_r", r).run([&] {
        return last_evaluation_type_of(*impl_, r);
    });
}
evaluation_type dimension_system::last_evaluation_type_p(p_node *p) const {
    return operation(*impl_, "GRX_last_evaluation_type_p", p).run([&] {
        return last_evaluation_type_of(*impl_, p);
    });
}

int dimension_system::enquire_transform(g_node *g, double *matrix, double *offset_1, double *offset_2,
                                        double *scale) const {
    return operation(*impl_, "GRX_enquire_transform", g, matrix_output(matrix), output(offset_1),
                     output(offset_2))
        .run([&] {
            // Differs from enquire_transform_from_initial only in the enquiry passed on. An
            // unresolved geometry gets the identity.
            return transform_parts(*impl_, g, &node_graph::enquire_transform, matrix, offset_1, offset_2,
                                   scale);
        });
}

int dimension_system::enquire_transform_from_initial(g_node *g, double *matrix, double *offset_1,
                                                     double *offset_2, double *scale) const {
    return operation(*impl_, "GRX_enquire_transform_from_initial", g, matrix_output(matrix), output(offset_1),
                     output(offset_2))
        .run([&] {
            // Reads the selected transform of the partition instead of the current enquiry used by
            // enquire_transform. Refusal and output work in the same way.
            return transform_parts(*impl_, g, &node_graph::enquire_selected_transform, matrix, offset_1,
                                   offset_2, scale);
        });
}

void dimension_system::help_point(g_node *g, d_node *d, double *point) const {
    // Declared outside the body because the journal writer and the body both refer to it. Being
    // optional, it separates an answer of (0, 0) from no answer at all.
    std::optional<vector2> found;
    // Shows the coordinates if a point was found and otherwise just the pointer that was passed,
    // since the memory behind it then holds nothing written by this call.
    const custom_output shown{
        point, [&](journal_line &line, no_answer) { found ? line << &*found : line << point; }};
    operation(*impl_, "GRX_help_point", g, d, shown).run([&] {
        read_help(*impl_, g, d,
                  [&](const d_node &dimension, const g_node &end) { found = dimension.help_point_on(end); });
        // The caller's array is left as it was if nothing was found. A null array is accepted too,
        // and the point is then still available to the journal.
        if (found && point) {
            point[0] = found->x;
            point[1] = found->y;
        }
    });
}

double dimension_system::help_parameter(g_node *g, d_node *d) const {
    return operation(*impl_, "GRX_help_parameter", g, d).run([&] {
        // This stays the answer when either handle is unresolved or the geometry has no version in
        // the dimension's partition, so 0.0 alone does not prove that a parameter was found.
        double parameter = 0.0;
        read_help(*impl_, g, d, [&parameter](const d_node &dimension, const g_node &end) {
            parameter = dimension.access->help_parameter(*end.shape);
        });
        return parameter;
    });
}

int dimension_system::list_g_nodes(int size, g_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_list_g_nodes", size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            return list_nodes<g_node>(*impl_, &node_graph::list_geometries, {size, nodes, applications});
        });
}

int dimension_system::list_d_nodes(int size, d_node **nodes, v_node **variables, void **applications) const {
    return operation(*impl_, "GRX_list_d_nodes", size, list_output(nodes, size), list_output(variables, size),
                     list_output(applications, size))
        .run([&] {
            // The variables array runs parallel to nodes and is bounded by the same size. Entry i
            // holds the variable of dimension i.
            return list_nodes<d_node>(*impl_, &node_graph::list_dimensions, {size, nodes, applications},
                                      variables);
        });
}

int dimension_system::list_r_nodes(int size, r_node **nodes, v_node **variables, void **applications) const {
    return operation(*impl_, "GRX_list_r_nodes", size, list_output(nodes, size), list_output(variables, size),
                     list_output(applications, size))
        .run([&] {
            return list_nodes<r_node>(*impl_, &node_graph::list_radii, {size, nodes, applications},
                                      variables);
        });
}

int dimension_system::list_p_nodes(int size, p_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_list_p_nodes", size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            return list_nodes<p_node>(*impl_, &node_graph::list_parameters, {size, nodes, applications});
        });
}

int dimension_system::get_g_of_g(g_node *g, int size, g_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_g_of_g", g, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            return list_tied(*impl_, g, node_output<g_node>{size, nodes, applications}, [](g_node &geometry) {
                // The steps have to run from the inside out. If A1 and A2 are copies of A, the
                // list A1, B, A2 becomes A, B, A and then A, B. Removing repeats before the
                // mapping would see three different nodes and leave A in twice.
                return without_repeats(
                    representatives(on_all_versions(geometry, &g_node::enquire_dependants)));
            });
        });
}

int dimension_system::get_d_of_g(g_node *g, int size, d_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_d_of_g", g, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            return list_tied(*impl_, g, node_output<d_node>{size, nodes, applications}, [](g_node &geometry) {
                // Dimensions are attached to the version of the geometry in their own partition,
                // so asking one version alone would miss those in the others.
                return on_all_versions(geometry, &g_node::enquire_d_nodes);
            });
        });
}

int dimension_system::get_r_of_g(g_node *g, int size, r_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_r_of_g", g, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            // Unlike dimensions, radii are asked of the resolved geometry alone, without a visit
            // to its split copies.
            return list_tied(*impl_, g, node_output<r_node>{size, nodes, applications},
                             [](g_node &geometry) { return geometry.enquire_r_nodes(); });
        });
}

int dimension_system::get_g_of_d(d_node *d, int size, g_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_g_of_d", d, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            return list_tied(*impl_, d, node_output<g_node>{size, nodes, applications},
                             [](d_node &dimension) { return representatives(dimension.g_of_d()); });
        });
}

int dimension_system::get_g_of_r(r_node *r, g_node **node, void **application) const {
    return operation(*impl_, "GRX_get_g_of_r", r, found_output(node), found_output(application)).run([&] {
        // The caller's room is a single entry, so the shared listing code is used with size 1 and
        // the return value is again the number found.
        return list_tied(*impl_, r, node_output<g_node>{1, node, application},
                         [](r_node &radius) { return radius.g_of_r(); });
    });
}

int dimension_system::get_s_of_g(g_node *g, g_node **node, void **application) const {
    return operation(*impl_, "GRX_get_s_of_g", g, found_output(node), found_output(application)).run([&] {
        return list_tied(*impl_, g, node_output<g_node>{1, node, application}, [](g_node &member) {
            g_node *own = member.enquire_set();
            // A geometry without a set, or in a set the engine made temporarily, gives an empty
            // list: the entry returns 0 and both outputs stay unwritten.
            return std::vector<g_node *>(own && !own->is_temporary() ? 1 : 0, own);
        });
    });
}

int dimension_system::get_p_of_g(g_node *g, int size, p_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_p_of_g", g, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            return list_tied(*impl_, g, node_output<p_node>{size, nodes, applications},
                             [](g_node &geometry) { return known_to_application(geometry.p_nodes); });
        });
}

int dimension_system::get_p_of_d(d_node *d, int size, p_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_p_of_d", d, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            return list_tied(*impl_, d, node_output<p_node>{size, nodes, applications}, parameters_of);
        });
}

int dimension_system::get_d_of_p(p_node *p, int size, d_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_d_of_p", p, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            // The parameter's own dimension comes first, so with room for one entry that is the
            // one received.
            return list_tied(*impl_, p, node_output<d_node>{size, nodes, applications}, dimensions_using);
        });
}

int dimension_system::get_g_of_p(p_node *p, g_node **node, void **application) const {
    return operation(*impl_, "GRX_get_g_of_p", p, found_output(node), found_output(application)).run([&] {
        // A parameter holds its curve by reference, so a resolved parameter gives exactly one
        // geometry and 0 means that the handle was not resolved.
        return list_tied(*impl_, p, node_output<g_node>{1, node, application},
                         [](p_node &parameter) { return std::vector{&parameter.curve}; });
    });
}

void *dimension_system::application_pointer_g(g_node *g) const {
    return operation(*impl_, "GRX_application_pointer_g", g).run([&] {
        return application_pointer_of(*impl_, g);
    });
}
void *dimension_system::application_pointer_d(d_node *d) const {
    return operation(*impl_, "GRX_application_pointer_d", d).run([&] {
        return application_pointer_of(*impl_, d);
    });
}
void *dimension_system::application_pointer_r(r_node *r) const {
    return operation(*impl_, "GRX_application_pointer_r", r).run([&] {
        return application_pointer_of(*impl_, r);
    });
}
void *dimension_system::application_pointer_p(p_node *p) const {
    return operation(*impl_, "GRX_application_pointer_p", p).run([&] {
        return application_pointer_of(*impl_, p);
    });
}

void dimension_system::change_g_pointer(g_node *g, void *application) {
    operation(*impl_, "GRX_change_g_pointer", g, application).run([&] {
        g_node *geometry = api_call::lookup(*impl_).node_of(g);
        if (!geometry)
            return;
        // The pointer is kept in the shape, and the split copies are reached through shapes of
        // their own. All of them are written, since an enquiry that reads a copy would otherwise
        // hand out the former pointer.
        geometry->shape->application_geometry = application;
        for (g_node *copy : geometry->split_copies)
            copy->shape->application_geometry = application;
    });
}

void dimension_system::change_d_pointer(d_node *d, void *application) {
    operation(*impl_, "GRX_change_d_pointer", d, application).run([&] {
        // Writes the field that application_of reads for connectors, so application_pointer_d
        // returns the new value from the next call on. An unresolved handle changes nothing.
        if (d_node *dimension = api_call::lookup(*impl_).node_of(d))
            dimension->access->application = application;
    });
}

void dimension_system::change_r_pointer(r_node *r, void *application) {
    operation(*impl_, "GRX_change_r_pointer", r, application).run([&] {
        if (r_node *radius = api_call::lookup(*impl_).node_of(r))
            radius->access->application = application;
    });
}

void dimension_system::change_p_pointer(p_node *p, void *application) {
    operation(*impl_, "GRX_change_p_pointer", p, application).run([&] {
        if (p_node *parameter = api_call::lookup(*impl_).node_of(p))
            parameter->application = application;
    });
}

// ---- Variables and equations ----

d_status_code dimension_system::status_e(e_node *e) const {
    return operation(*impl_, "GRX_status_e", e).run([&] { return status_of(*impl_, e); });
}

evaluation_type dimension_system::last_evaluation_type_e(e_node *e) const {
    return operation(*impl_, "GRX_last_evaluation_type_e", e).run([&] {
        return last_evaluation_type_of(*impl_, e);
    });
}

int dimension_system::list_e_nodes(int size, e_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_list_e_nodes", size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            // No variables array is given, so the default null pointer switches off that part of
            // list_nodes although an equation is a connector.
            return list_nodes<e_node>(*impl_, &node_graph::list_equations, {size, nodes, applications});
        });
}

void *dimension_system::application_pointer_e(e_node *e) const {
    return operation(*impl_, "GRX_application_pointer_e", e).run([&] {
        return application_pointer_of(*impl_, e);
    });
}

void dimension_system::change_e_pointer(e_node *e, void *application) {
    operation(*impl_, "GRX_change_e_pointer", e, application).run([&] {
        // The pointer of an equation sits in its handle and not in an access object as for
        // dimensions, matching the e_node overload of application_of.
        if (e_node *equation = api_call::lookup(*impl_).node_of(e))
            equation->handle.application = application;
    });
}

g_status_code dimension_system::status_v(v_node *v) const {
    return operation(*impl_, "GRX_status_v", v).run([&] { return status_of(*impl_, v); });
}

evaluation_type dimension_system::last_evaluation_type_v(v_node *v) const {
    return operation(*impl_, "GRX_last_evaluation_type_v", v).run([&] {
        return last_evaluation_type_of(*impl_, v);
    });
}

int dimension_system::list_v_nodes(int size, v_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_list_v_nodes", size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            return list_nodes<v_node>(*impl_, &node_graph::list_variables, {size, nodes, applications});
        });
}

void *dimension_system::application_pointer_v(v_node *v) const {
    return operation(*impl_, "GRX_application_pointer_v", v).run([&] {
        return application_pointer_of(*impl_, v);
    });
}

void dimension_system::change_v_pointer(v_node *v, void *application) {
    operation(*impl_, "GRX_change_v_pointer", v, application).run([&] {
        // A variable stores its pointer in its shape as a geometry does, but no copies are updated
        // here, unlike in change_g_pointer.
        if (v_node *variable = api_call::lookup(*impl_).node_of(v))
            variable->shape->application_geometry = application;
    });
}

int dimension_system::get_e_of_g(g_node *g, int size, e_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_e_of_g", g, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            return list_tied(*impl_, g, node_output<e_node>{size, nodes, applications}, equations_of);
        });
}

int dimension_system::get_e_of_p(p_node *p, int size, e_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_e_of_p", p, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            return list_tied(*impl_, p, node_output<e_node>{size, nodes, applications}, equations_using);
        });
}

int dimension_system::get_p_of_e(e_node *e, int size, p_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_p_of_e", e, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            return list_tied(*impl_, e, node_output<p_node>{size, nodes, applications}, parameters_in);
        });
}

int dimension_system::get_e_of_v(v_node *v, int size, e_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_e_of_v", v, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            // A variable is accepted where equations_of asks for a g_node, so the rules on
            // carriers and repeats are the same as in get_e_of_g.
            return list_tied(*impl_, v, node_output<e_node>{size, nodes, applications}, equations_of);
        });
}

int dimension_system::get_v_of_d(d_node *d, v_node **node, void **application) const {
    return operation(*impl_, "GRX_get_v_of_d", d, found_output(node), found_output(application)).run([&] {
        // Returns 1 if the dimension has a variable and 0 if it has none, in which case the
        // outputs are not written.
        return list_tied(*impl_, d, node_output<v_node>{1, node, application}, variables_of);
    });
}

int dimension_system::get_v_of_r(r_node *r, v_node **node, void **application) const {
    return operation(*impl_, "GRX_get_v_of_r", r, found_output(node), found_output(application)).run([&] {
        return list_tied(*impl_, r, node_output<v_node>{1, node, application}, variables_of);
    });
}

int dimension_system::get_g_of_e(e_node *e, int size, g_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_g_of_e", e, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            // Terms on variables are not reported here but by get_v_of_e. The nodes are the term
            // owners themselves, with no mapping to representatives as in get_g_of_d.
            return list_tied(*impl_, e, node_output<g_node>{size, nodes, applications}, geometries_in);
        });
}

int dimension_system::get_v_of_e(e_node *e, int size, v_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_v_of_e", e, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            return list_tied(*impl_, e, node_output<v_node>{size, nodes, applications}, variables_in);
        });
}

int dimension_system::get_d_of_v(v_node *v, int size, d_node **nodes, void **applications) const {
    return operation(*impl_, "GRX_get_d_of_v", v, size, list_output(nodes, size),
                     list_output(applications, size))
        .run([&] {
            // Mixes two relations in one list: the dimension whose value the variable is, if any,
            // and after it the dimensions applied to the variable.
            return list_tied(*impl_, v, node_output<d_node>{size, nodes, applications}, dimensions_of);
        });
}

int dimension_system::get_r_of_v(v_node *v, r_node **node, void **application) const {
    return operation(*impl_, "GRX_get_r_of_v", v, found_output(node), found_output(application)).run([&] {
        // Returns 1 only if the variable stands for the value of a radius. For a free variable or
        // one that belongs to a d_node it returns 0.
        return list_tied(*impl_, v, node_output<r_node>{1, node, application}, radii_of);
    });
}

} // namespace sketch_solver
