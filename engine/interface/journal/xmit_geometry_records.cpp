/*
 * Writes the records of points, lines, curves, sets and patterns. Most geometries become two
 * records, first the bare shape and then a node that refers to the shape by tag;
 * `write_node_record` makes that step and leaves the node record open for further fields.
 * `write_geometry_group` chooses the writer by kind and then has the offsets of the geometry
 * written, each parent before its own offsets. The order matters because later records look up
 * tags in `tags_` that earlier ones have stored.
 */
#include "engine/interface/journal/xmit_writer.h"

#include "engine/curves/offset_shape.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/patterns/pattern_node.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// In ascending order; -1 for a contact that has none.
std::vector<double> help_parameters_on(const g_node &curve) {
    std::vector<double> parameters;
    for (const link_end *end : curve.links.all()) {
        const d_node &connection = *end->dimension();
        // Only distance dimensions contribute. Two with the same help parameter give two entries,
        // so the count matches the number of distances found on the curve.
        if (connection.measure_type() == GRX_DISTANCE)
            parameters.push_back(connection.access->has_help(*curve.shape)
                                     ? connection.access->help_parameter(*curve.shape)
                                     : -1.0);
    }
    std::ranges::sort(parameters);
    return parameters;
}

// Gives one value more than `steps`: a range from 0 to 10 in 4 steps yields 0, 2.5, 5, 7.5 and 10.
std::vector<double> evenly_spaced(const parameter_range &range, int steps) {
    std::vector<double> parameters;
    for (int i = 0; i < steps; ++i)
        parameters.push_back(range.lower + i * (range.upper - range.lower) / steps);
    // The upper end is added as it stands rather than computed, so rounding cannot move it. With
    // zero steps the loop never divides and this is the sole value.
    parameters.push_back(range.upper);
    return parameters;
}

void write_sample(xmit_printer &out, double parameter, const curve_values &values) {
    // Makes the parameter open a new line. The point follows on that same line and ends it, and
    // the two other vectors get a line each.
    out.break_list();
    out.item(parameter);
    for (const vector2 vector : {values.point, values.first, values.second})
        out.item(vector);
    out.end_list();
}

} // namespace

// Each writer called here leaves its last record open, so that the fields after the switch can
// still be added before the closing separator.
void xmit_writer::write_geometry_group(g_node &geometry) {
    const solve_geometry &shape = shape_of(geometry);
    switch (geometry.kind()) {
    case GRX_POINT: {
        const int tag = begin_record("POINT");
        out_.field("FVALUE", shape.point());
        write_node_record(geometry, "VERTEX", "FMY_POINT TAG", tag);
        break;
    }
    case GRX_LINE: {
        const int tag = begin_record("LINE");
        out_.field("FBASE_POINT", shape.line_point());
        out_.field("FDIRECTION", shape.line_direction());
        write_node_record(geometry, "BOUNDED_LINE", "FMY_LINE TAG", tag);
        break;
    }
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET: {
        const int tag = begin_record("CIRCLE");
        out_.field("FCENTRE", shape.circle_centre());
        out_.field("FDIRECTION", vector2{1.0, 0.0});
        out_.field("FRADIUS", shape.circle_radius());
        write_node_record(geometry, "ARC", "FCIRCLE TAG", tag);
        break;
    }
    case GRX_ELLIPSE:
        write_ellipse(geometry);
        break;
    case GRX_PARAMETRIC:
        write_parametric(geometry);
        break;
    case GRX_SPLINE:
        write_spline(*geometry.as_spline());
        break;
    case GRX_SET:
    case GRX_SCALABLE_SET:
        write_set(geometry);
        break;
    case GRX_LINEAR_PATTERN:
    case GRX_CIRCULAR_PATTERN:
        write_pattern(geometry);
        break;
    // A kind not listed above leaves no trace in the file: the return skips the offsets, the
    // number and the separator as well.
    default:
        return;
    }
    if (geometry.is_spline())
        out_.separator();
    write_offsets_of(geometry);
    if (geometry.is_spline())
        out_.separator();
    out_.field("FDEBUG_INT", census_.number_of(&geometry));
    write_partition_of(geometry);
    out_.separator();
}

// Expects the shape record to be still open and closes it with the separator. The returned tag is
// that of the node, while `shape_tag` belongs to the record just closed.
int xmit_writer::write_node_record(g_node &geometry, std::string_view class_name,
                                   std::string_view shape_field, int shape_tag) {
    out_.separator();
    // Stored under the shape's address for `write_offset`, which looks up the parent's shape this
    // way. An offset written before its parent would find no such entry.
    tags_[geometry.shape.get()] = shape_tag;
    const int tag = begin_record(class_name, &geometry);
    write_geometry_fields(geometry);
    out_.field(shape_field, shape_tag);
    return tag;
}

void xmit_writer::write_geometry_fields(const g_node &geometry) {
    write_display_fields();
    write_status(geometry);
    // The more precise word is written only for an under-defined geometry, and FROZEN below only
    // when it holds, whereas FIXED is given either way.
    if (geometry.public_status == G_UNDER_DEFINED)
        out_.field("UNDERDEFINED STATUS", geometry.underdefined_word);
    out_.field("FIXED", geometry.is_plainly_fixed());
    if (geometry.is_plainly_frozen())
        out_.field("FROZEN", 1);
    write_labels(geometry.application_geometry(), &geometry);
}

void xmit_writer::write_ellipse(g_node &ellipse) {
    const solve_geometry &shape = shape_of(ellipse);
    const int tag = begin_record("ELLIPSE");
    out_.field("FCENTRE", shape.ellipse_centre());
    out_.field("FDIRECTION", shape.ellipse_direction());
    out_.field("FMAJOR_RADIUS", shape.ellipse_major_radius());
    out_.field("FMINOR_RADIUS", shape.ellipse_minor_radius());
    write_node_record(ellipse, "BOUNDED_ELLIPSE", "FELLIPSE TAG", tag);
}

/// Depth first, so that each follows its parent.
void xmit_writer::write_offsets_of(const g_node &base) {
    // The vector serves as a stack, so offsets go in reversed to come out in their own order. If a
    // base has offsets A and B, and A has C, the order written is A, C, B.
    std::vector<g_node *> waiting(base.offsets.rbegin(), base.offsets.rend());
    while (!waiting.empty()) {
        g_node &offset = *waiting.back();
        // The entry must be removed before the children are added at the same end. `offset` refers
        // to the node itself, not to the vector's element, so it stays valid.
        waiting.pop_back();
        write_offset(offset);
        waiting.insert(waiting.end(), offset.offsets.rbegin(), offset.offsets.rend());
    }
}

// Needs a node whose shape really is an `offset_shape`, because the cast is unchecked, and which
// has a parent.
void xmit_writer::write_offset(g_node &offset) {
    const auto &shape = static_cast<const offset_shape &>(*offset.shape);
    g_node &parent = *offset.offset_parent();
    // The gap is signed, and the sign is turned into a side while OFFSET gets the magnitude. A gap
    // of -2 from an ellipse is written as 2 on the inside; from another curve it would be 2 on the
    // left. Zero counts as outside or right.
    const double gap = source_ == xmit_source::engine ? shape.distance_from_parent()
                                                      : shape.application_distance_from_parent();
    const bool on_ellipse = parent.kind() == GRX_ELLIPSE;
    const offset_side side = on_ellipse ? (gap >= 0.0 ? GRX_OFFSET_OUTSIDE : GRX_OFFSET_INSIDE)
                                        : (gap >= 0.0 ? GRX_OFFSET_RIGHT : GRX_OFFSET_LEFT);

    // The blanks belong to the names.
    out_.separator();
    const int tag = begin_record(on_ellipse ? "OFFSET_G_ELL " : "OFFSET_G_PARA ");
    out_.field("FROM ELLIPSE ", shape.kind == GRX_OFFSET_OF_ELLIPSE);
    out_.field("FIS_PERIODIC ", !shape.is_bounded());
    // The shape record names the parent's shape and the node record further down names the
    // parent's node, so the two fields of the same name carry different tags.
    out_.field("OFFPARENT TAG ", tag_of(parent.shape.get()));
    out_.field("OFFSET ", std::abs(gap));
    out_.field("SIDE ", static_cast<int>(side));
    write_node_record(offset, on_ellipse ? "OFFSET_P_ELL " : "OFFSET_P_PARA ", "FPARAMETRIC TAG ", tag);
    out_.field("OFFPARENT TAG ", geometry_tag(&parent));
}

void xmit_writer::write_pattern(g_node &pattern) {
    const solve_geometry &shape = *pattern.shape;
    g_node *defining = pattern.as_pattern()->defining_node;
    // A pattern takes its place from its defining node. For a circular pattern this point is
    // written twice, as position and as centre.
    const vector2 position = shape_of(*defining).position();
    const bool is_linear = shape.kind == GRX_LINEAR_PATTERN;
    const int tag = begin_record(is_linear ? "LINEAR_PATTERN" : "CIRCULAR_PATTERN");
    out_.field("FPOSITION", position);
    out_.field("FVALUE", shape.pattern_value());
    out_.field(is_linear ? "FDIRECTION" : "FCENTRE", is_linear ? shape.direction() : position);
    write_node_record(pattern, "PATTERN_NODE", "FPATTERN TAG", tag);
    out_.field("FPATREF TAG", geometry_tag(defining));
}

// Writes both records itself instead of using `write_node_record`, since a set takes fewer status
// fields and ends with the list of its members.
void xmit_writer::write_set(g_node &set) {
    std::vector<g_node *> members;
    vector2 sum{0.0, 0.0};
    for (g_node *member : set.member_list()->members<g_node>()) {
        // Temporary and auxiliary nodes are kept out of both the mean position and the member
        // list.
        if (member->is_temporary() || member->is_auxiliary_node())
            continue;
        members.push_back(member);
        sum += shape_of(*member).position();
    }

    const std::string class_name = set.kind() == GRX_SET ? "SET" : "SCALABLE_SET";
    const int tag = begin_record(class_name + "_GEOM");
    // The mean of the member positions: members at (0, 0) and (4, 2) give (2, 1). An empty set
    // keeps the zero sum, which avoids a division by zero.
    out_.field("POS", members.empty() ? sum : (1.0 / static_cast<double>(members.size())) * sum);
    out_.field("DIR", vector2{0.0, 1.0});
    out_.separator();

    begin_record(class_name, &set);
    write_display_fields();
    write_status(set);
    out_.field("FIXED", set.is_plainly_fixed());
    out_.field("FSET_GEOM TAG", tag);
    write_labels(set.application_geometry(), &set);
    out_.begin_list("MEMBER TAGS");
    for (g_node *member : members)
        out_.item(geometry_tag(member));
    out_.end_list();
}

void xmit_writer::write_parametric(g_node &curve) {
    const solve_geometry &shape = shape_of(curve);
    const parameter_range range = shape.parameter_limits();
    const int tag = begin_record("DEBUG_PAR_GEOM");
    out_.field("DP_VERSION", 2);
    out_.field("FIS_PERIODIC", !range.bounded);
    out_.field("MAX PARAMETER", range.upper);
    out_.field("MIN PARAMETER", range.lower);
    // A bounded curve has its whole range written as the period; otherwise the shape states the
    // period itself.
    out_.field("FPERIOD", range.bounded ? range.upper - range.lower : shape.period());
    out_.field("DIRECTION", shape.curve_direction());

    const int corners = shape.discontinuity_count();
    out_.field("NO OF DISCONS", corners);
    if (corners > 0)
        out_.begin_list("DISCON DATA");
    // Discontinuities are numbered from 1, and each is sampled from its lower and its upper side.
    // The count above is of discontinuities, so a count of 2 is followed by 4 samples.
    for (int index = 1; index <= corners; ++index)
        for (const discontinuity_side side : {GRX_DS_LOWER, GRX_DS_UPPER}) {
            const curve_discontinuity corner = shape.discontinuity_data(index, side);
            write_sample(out_, corner.parameter, corner.values);
        }

    write_samples("NO OF HELP PARAMS", "HELP PARAM DATA", shape, help_parameters_on(curve));
    // The count written is `samples_` plus one, because both ends of the range are included.
    write_samples("NO OF POINTS", "SAMPLE POINTS", shape, evenly_spaced(range, samples_));
    write_node_record(curve, "DEBUG_PARAMETRIC", "FPARAMETRIC TAG", tag);
}

// The count is written even when it is zero, but the label only when samples follow it. No
// `end_list` is needed here, since each sample ends its own lines.
void xmit_writer::write_samples(const char *count_field, const char *label, const solve_geometry &curve,
                                const std::vector<double> &parameters) {
    out_.field(count_field, static_cast<int>(parameters.size()));
    if (!parameters.empty())
        out_.begin_list(label);
    for (const double parameter : parameters)
        write_sample(out_, parameter, curve.evaluate(parameter));
}

} // namespace sketch_solver
