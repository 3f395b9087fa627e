/*
 * Prints a sketch instance as text records, opening each under a tag by which later records can
 * refer to it. xmit_write_all fixes the order: header, display list, geometries with free
 * variables, dimensions, radii, equations. The tag map, the bounding box and the position and
 * picking counters grow as records go out, so the order of calls shapes the output. Coordinates
 * and values are read through shape_of and value_of, which choose between the engine's own data
 * and a fresh read from the application.
 */
#include "engine/interface/journal/xmit_writer.h"

#include "engine/base/callback_dispatch.h"
#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/node_graph.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/nodes/shapes/solve_parametric.h"
#include "engine/placement/geometry/geometry_extent.h"

#include <algorithm>
#include <ranges>

namespace sketch_solver {

bool write_transmit_file(dimension_system_impl &instance, const char *file_name, int samples,
                         xmit_source source) {
    xmit_printer out(file_name);
    if (out.is_open())
        xmit_writer(instance, out, samples, source).xmit_write_all();
    return out.is_open();
}

// A negative sample count becomes 0. The census is gathered once, here, so all loops of the file
// run over the same lists.
xmit_writer::xmit_writer(dimension_system_impl &instance, xmit_printer &out, int samples, xmit_source source)
    : instance_(instance), out_(out), census_(instance), samples_(std::max(samples, 0)), source_(source) {}

xmit_writer::~xmit_writer() = default;

void xmit_writer::xmit_write_all() {
    write_header();
    write_display_list();
    // The names that formulas use must exist before the first group is written.
    name_unknowns();

    for (g_node *geometry : geometry_order()) {
        const partition_frame frame(partition_of(*geometry));
        if (v_node *variable = geometry->as_v_node()) {
            write_variable_group(*variable);
            continue;
        }
        // The box grows with the loop: a geometry's group sees the extents up to and including its
        // own, and the groups after the loop see them all. Variables have no shape to add.
        add_to_bounding_box(shape_of(*geometry), box_);
        write_geometry_group(*geometry);
    }
    // Two passes over one list: the first skips the GRX_EQUAL_PARAMETER dimensions, the second
    // writes only those. A list of distance, equal parameter, angle thus goes out as distance,
    // angle, equal parameter.
    for (const bool equal_parameters : {false, true}) {
        for (d_node *dimension : census_.dimensions) {
            const partition_frame frame(partition_of(*dimension));
            if ((dimension->type == GRX_EQUAL_PARAMETER) == equal_parameters)
                write_constraint_group(*dimension);
        }
    }
    for (r_node *radius : census_.radii) {
        const partition_frame frame(partition_of(*radius));
        write_radius_group(*radius);
    }
    for (const e_node *equation : census_.equations) {
        const partition_frame frame(partition_of(*equation));
        write_equation_group(*equation);
    }
    out_.line("# end of data");
}

void xmit_writer::write_header() {
    out_.line("# Transmit file: a sketch as its constraint engine holds it");
    // std::stoi stops at the first character that is no digit, so a version text of "12.3.4" would
    // give 12 here and appear in full as sub_version. It throws when the text does not start with
    // a number.
    out_.line("# GRX version " + std::to_string(std::stoi(engine_version)) + " res_linear " +
              out_.text_of(linear_resolution()) + " res_size " + out_.text_of(model_size()) +
              " sub_version " + engine_version);
    out_.line(build_time_comment());
    out_.field("# Number of partitions", instance_.partitions.count());
    if (instance_.context.journal && journal_sequence_number >= 1)
        out_.text_field("# Journal file command number", std::to_string(journal_sequence_number));
}

void xmit_writer::write_display_list() {
    const option_record &options = current_options();
    out_.separator();
    // Tag 0 cannot collide with a later record, because next_tag_ starts at 1.
    out_.field("CLASS DISPLAY_LIST", 0);
    out_.text_field("GRX_VERSION", engine_version);
    out_.field("RES_LINEAR", linear_resolution());
    out_.field("RES_SIZE", model_size());
    out_.field("FCACHEING", options.cache_frustum);
    out_.field("FANALYSE_UNSOLVED", options.analyse_unsolved);
    out_.field("FANALYSE_OVERDEFINED", options.analyse_overdefined);
    out_.field("FSOLVE_NON_ALGEBRAIC", options.solve_non_algebraic);
    out_.field("FPARTITION_MODEL", instance_.partitioned);
    out_.text_field("FVERSION_NUMBER", option_name(options.status_version));
    out_.field("FSOLVE_LIKE_433C", options.solve_like_433c);
    out_.separator();
}

/// A record names only those before it.
std::vector<g_node *> xmit_writer::geometry_order() const {
    // Free geometries come first, then free variables, set members, splines and last the sets and
    // patterns. Splines and holders are collected in census order but appended in reverse. A
    // census of set S1, set S2, point P, member M of S1 and variable v gives P, v, M, S2, S1. A
    // member of a temporary set counts as free.
    std::vector<g_node *> order, members, splines, holders;
    for (g_node *geometry : census_.geometries) {
        if (geometry->is_set_node() || geometry->is_pattern_node())
            holders.push_back(geometry);
        else if (geometry->kind() == GRX_SPLINE)
            splines.push_back(geometry);
        else
            (geometry->owning_set() && !geometry->owning_set()->is_temporary() ? members : order)
                .push_back(geometry);
    }
    // The variable of a dimension is left out, since it is named by a record written with that
    // dimension.
    for (v_node *variable : census_.variables)
        if (!variable->dimension())
            order.push_back(variable);
    order.insert(order.end(), members.begin(), members.end());
    order.insert(order.end(), splines.rbegin(), splines.rend());
    order.insert(order.end(), holders.rbegin(), holders.rend());
    return order;
}

int xmit_writer::begin_record(std::string_view class_name) {
    out_.field(std::string("CLASS ").append(class_name), next_tag_);
    return next_tag_++;
}

int xmit_writer::begin_record(std::string_view class_name, const void *subject) {
    // The tag is entered as soon as the record opens, so its own fields can already refer to the
    // subject. A second record for the same subject takes the name over from the first.
    return tags_[subject] = begin_record(class_name);
}

int xmit_writer::write_point(vector2 place) {
    const int tag = begin_record("POINT");
    out_.field("FVALUE", place);
    out_.separator();
    return tag;
}

void xmit_writer::write_display_fields(bool is_visible) {
    out_.field("POSITION", next_position_++);
    out_.field("VISIBLE", is_visible ? 2 : 0);
    out_.field("FVIS", 1);
    out_.field("PICKING_TAG", next_picking_tag_++);
}

void xmit_writer::write_status(const char *public_name, const char *inner_name) {
    out_.text_field("STATUS", std::string(public_name) + " (" + inner_name + ')');
}

void xmit_writer::write_status(const g_node &geometry) {
    write_status(g_status_name(in_status_version(geometry.public_status), true),
                 node_status_name(geometry.status, true));
}

/// Of what older versions fold together, the file folds only the kinds of inconsistency.
void xmit_writer::write_status(const connector &connection) {
    d_status_code status = connection.public_status;
    // The folded code is kept only when it comes out as D_NOT_CONSISTENT. Any other folding is
    // dropped and the status goes out as stored, whereas the status of a geometry is written
    // folded.
    if (in_status_version(status) == D_NOT_CONSISTENT)
        status = D_NOT_CONSISTENT;
    write_status(d_status_name(status), node_status_name(connection.state, true));
}

void xmit_writer::write_labels(const void *application, const void *subject) {
    if (application)
        out_.pointer_field("USER_LABEL", application);
    // The handle, by which the journal names the node too.
    out_.pointer_field("GRX_LABEL", instance_.context.handles.handle_of(subject));
}

void xmit_writer::write_partition_of(const node &member) {
    out_.field("FPARTITION", census_.number_of(member.top_owner()));
}

int xmit_writer::tag_of(const void *subject) const {
    const auto found = tags_.find(subject);
    return found == tags_.end() ? 0 : found->second;
}

int xmit_writer::geometry_tag(g_node *geometry) const {
    // Geometries that share a representative get the same tag. A null geometry gives 0, like one
    // without a record.
    return geometry ? tag_of(geometry->representative()) : 0;
}

// The node's own shape serves for the engine source, for nodes without application geometry, and
// for kinds that are neither basic nor parametric. Otherwise the answer is a separate shape, so
// that reading the application leaves the node unchanged.
const solve_geometry &xmit_writer::shape_of(const g_node &geometry) {
    void *application = geometry.application_geometry();
    const bool is_curve = geometry.kind() == GRX_PARAMETRIC;
    if (source_ == xmit_source::engine || !application || !(geometry.is_basic_kind() || is_curve))
        return *geometry.shape;
    std::unique_ptr<solve_geometry> &live = live_shapes_[&geometry];
    if (!live && is_curve)
        live = std::make_unique<solve_parametric>(application);
    else if (!live)
        live = std::make_unique<solve_geometry>(application, geometry.kind(), false);
    // The live shape is built once per node but read again on each call, so a reference from an
    // earlier call shows the newest coordinates too.
    live->read_from_application();
    return *live;
}

// A variable wins over both sources: its scalar times its sign is written even when the
// application's values were asked for. A scalar of 5 with sign -1 gives -5.
double xmit_writer::value_of(const connector &connection) const {
    if (const v_node *variable = variable_of(connection))
        return variable->sign() * variable->scalar().value(false);
    const dimension_value_access &access = *connection.access;
    if (source_ == xmit_source::engine || !(access.flags & ACCESS_HAS_VALUE))
        return access.value();
    const double value = frustum::dimension_value(access.application);
    // The sign is dropped only for values flagged as absolute: -3 from the application is then
    // written as 3.
    return access.flags & ACCESS_ABSOLUTE ? std::abs(value) : value;
}

} // namespace sketch_solver
