/*
 * Writes the transmit records of constraints, dimensions and radii. Records refer to one another
 * by tag, so the points, help data, expressions and values that a constraint needs are written
 * first. The constraint's own record then stays open while several methods add fields to it, and
 * the group method closes it. Positions for the text come from help points or, failing these, from
 * closest points.
 */
#include "engine/interface/journal/xmit_writer.h"

#include "engine/base/enumeration_names.h"
#include "engine/base/status_version.h"
#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/graph/patterned_d_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/equal_parameter_d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/closest_points.h"

#include <numbers>

namespace sketch_solver {

namespace {

bool is_curve(const g_node &geometry) {
    return geometry.is_kind(GRX_PARAMETRIC, GRX_SPLINE, GRX_OFFSET_OF_CURVE);
}

// The types named here take their class from the type alone, before is_dimension_like() is asked.
// Among the rest, an auxiliary second end makes the constraint a dependence on a variable.
const char *class_name_of(const d_node &dimension) {
    switch (dimension.type) {
    case GRX_SYMMETRIC:
        return "SYMMETRY_CONSTRAINT";
    case GRX_MIDPOINT:
        return "CENTERED_CONSTRAINT";
    case GRX_EQUAL_DISTANCE:
        return "EQUAL_DIST_CONSTRAINT";
    case GRX_EQUAL_PARAMETER:
        return "EQUAL_PARA_CONSTRAINT";
    case GRX_PATTERNED:
        return "PATTERN_CONSTRAINT";
    default:
        if (dimension.is_dimension_like())
            return "DIMENSION";
        return dimension.end_node_2->is_auxiliary_node() ? "PARA_VAR_DEPENDENCE" : "CONSTRAINT";
    }
}

} // namespace

// write_places must come first, since it writes whole records of its own. write_constraint_records
// leaves its record open, and everything from there to the separator goes into that record.
void xmit_writer::write_constraint_group(d_node &dimension) {
    const constraint_tags tags = write_places(dimension);
    write_constraint_records(dimension);
    write_tag_if_any("HP_DATA1 TAG", tags.help[0].data);
    write_tag_if_any("FOOT1 TAG", tags.help[0].foot);
    write_tag_if_any("HP_DATA2 TAG", tags.help[1].data);
    write_tag_if_any("FOOT2 TAG", tags.help[1].foot);
    write_list_numbers(dimension);
    if (dimension.is_dimension_like())
        write_dimension_display(dimension, tags);
    out_.separator();
}

/// Where the dimension meets its ends, and where its text would stand.
xmit_writer::constraint_tags xmit_writer::write_places(d_node &dimension) {
    constraint_tags tags;
    g_node *const ends[2] = {dimension.end_node_1, dimension.end_node_2};
    // A value has no place in the sketch, so the tags stay empty and their fields are left out
    // later.
    if (ends[0]->kind() == GRX_VALUE || ends[1]->kind() == GRX_VALUE)
        return tags;

    vector2 sum{0.0, 0.0};
    for (int i = 0; i < 2; ++i) {
        const std::optional<vector2> help = dimension.access->help_point_if_any(*ends[i]->shape);
        if (help)
            tags.help[i] = write_help(dimension, *ends[i], *help);
        // Adds up one point for each end, and half the sum is the centre: (0, 0) and (4, 2) put it
        // at (2, 1). Other constraints have no text and skip the search.
        if (dimension.is_dimension_like())
            sum += help ? *help : end_point(dimension, *ends[i], *ends[1 - i]);
    }
    tags.expression = write_expression(dimension);
    if (dimension.is_dimension_like())
        tags.centre = write_point(0.5 * sum);
    return tags;
}

xmit_writer::help_tags xmit_writer::write_help(const d_node &dimension, g_node &end, vector2 place) {
    // Members are initialised in the order written, so the foot point is complete before the help
    // record begins. Swapping them would put the point inside the open record.
    const help_tags tags{.foot = write_point(place), .data = begin_record("HELP_POINT_DATA")};
    const p_node *parameter = find_p_node(end, dimension);
    if (parameter) {
        // Files the help record under its parameter, so that a later record which refers to the
        // parameter can find the tag.
        tags_[parameter] = tags.data;
        write_status(g_status_name(in_status_version(parameter->public_status), false),
                     node_status_name(parameter->status, true));
    }
    // Without a parameter the record is still written, with both flags false and no status.
    out_.field("IS PNODE", parameter != nullptr);
    out_.field("TMP FIXED", parameter && parameter->is_fixed());
    out_.field("FPOINT TAG", tags.foot);
    out_.field("PICKING_TAG", next_picking_tag_++);
    if (is_curve(end)) {
        out_.field("FPARAMETER", dimension.access->help_parameter(*end.shape));
        out_.field("FPARAMETRIC TAG", tag_of(end.representative()->shape.get()));
    }
    out_.separator();
    return tags;
}

/// Without a help point. No curve is searched for this: it only places a text.
vector2 xmit_writer::end_point(const d_node &dimension, const g_node &end, const g_node &other) {
    const solve_geometry &shape = shape_of(end), &other_shape = shape_of(other);
    const bool other_is_offset = other.kind() == GRX_OFFSET_OF_ELLIPSE;
    // For these pairs no closest point is looked for and the position of the shape has to do: a
    // curve measured by angle or against another curve, and an ellipse-like end against an offset
    // of an ellipse.
    if ((is_curve(end) && (dimension.measure_type() == GRX_ANGLE || is_curve(other))) ||
        (other.kind() == GRX_ELLIPSE && end.kind() == GRX_OFFSET_OF_ELLIPSE) ||
        (other_is_offset && end.is_ellipse_like()))
        return shape.position();
    // When just the other end is a curve, its position stands for it, and the nearest point to
    // that is taken on this end.
    if (is_curve(other) || other_is_offset)
        return closest_point(other_shape.position(), shape).value_or(shape.position());
    const std::optional<closest_pair> pair = closest_points(other_shape, shape);
    // `shape` is passed second, so on_second is the point that lies on this end.
    return pair ? pair->on_second : shape.position();
}

// Answers the tag of the first of two records. Callers take the second to be tag + 1, so no other
// record may be begun between the two.
int xmit_writer::write_value_records(const connector &connection) {
    const int tag = begin_record("GRX_IDIMENSION");
    out_.field("TYPE", static_cast<int>(connection.access->type));
    out_.field("VALUE", value_of(connection));
    out_.separator();
    begin_record("DIMENSION_INFO");
    out_.field("FGRX_IDIM TAG", tag);
    out_.separator();
    return tag;
}

void xmit_writer::write_constraint_records(d_node &dimension) {
    // Written before the constraint's record is begun, as the value records are closed by
    // separators of their own.
    const int value_tag = write_value_records(dimension);
    begin_record(class_name_of(dimension), &dimension);
    write_display_fields(dimension.is_dimension_like());
    write_status(dimension);
    out_.field("FEND_1 TAG", geometry_tag(dimension.end_node_1));
    // The same place in the record names a variable when the second end is auxiliary, and a
    // geometry otherwise.
    out_.field(dimension.end_node_2->is_auxiliary_node() ? "VAR TAG" : "FEND_2 TAG",
               geometry_tag(dimension.end_node_2));
    out_.field("FDIMENSION TAG", value_tag);
    out_.field("FDIMENSION_INFO TAG", value_tag + 1);
    write_further_geometries(dimension);
    write_labels(dimension.access->application, &dimension);
}

// Adds the geometries beyond the two ends. The field names are spelled differently for equal
// distances (FEND3) and equal parameters (FEND_3), so the cases cannot share their code.
void xmit_writer::write_further_geometries(d_node &dimension) {
    switch (dimension.type) {
    case GRX_SYMMETRIC:
    case GRX_MIDPOINT:
        out_.field("FMID_G TAG", geometry_tag(dimension.third_geometry()));
        break;
    case GRX_PATTERNED:
        out_.field("FPATTERN_NODE TAG", geometry_tag(dimension.third_geometry()));
        out_.field("FMULTIPLIER", static_cast<const patterned_d_node &>(dimension).stated_multiplier());
        break;
    case GRX_EQUAL_DISTANCE:
        out_.field("FEND3 TAG", geometry_tag(dimension.pair_2_first()));
        out_.field("FEND4 TAG", geometry_tag(dimension.pair_2_second()));
        break;
    case GRX_EQUAL_PARAMETER: {
        // The cast relies on the type: GRX_EQUAL_PARAMETER has to mean an equal_parameter_d_node,
        // as GRX_PATTERNED above has to mean a patterned_d_node.
        const auto &parameters = static_cast<equal_parameter_d_node &>(dimension).parameters;
        out_.field("FEND_3 TAG", geometry_tag(dimension.pair_2_first()));
        out_.field("FEND_4 TAG", geometry_tag(dimension.pair_2_second()));
        out_.field("FPN_1 TAG", tag_of(parameters[0]));
        out_.field("FPN_2 TAG", tag_of(parameters[1]));
        break;
    }
    default:
        break;
    }
}

// The census answers 0 for a node that is on none of its lists, and that 0 is written as it is.
void xmit_writer::write_list_numbers(const d_node &dimension) {
    out_.field("FDEBUG_INT", census_.number_of(&dimension));
    out_.field("FDEBUG_H_INT1", census_.number_of(dimension.first_end));
    out_.field("FDEBUG_H_INT2", census_.number_of(dimension.second_end()));
    write_partition_of(dimension);
}

void xmit_writer::write_dimension_display(const d_node &dimension, const constraint_tags &tags) {
    const bool is_angle = dimension.access->type == GRX_ANGLE;
    write_tag_if_any("FCENTRE TAG", tags.centre);
    out_.field("N_ROOT", 0);
    out_.field("DISTANCE", display_distance(dimension));
    out_.field("RATIO", 0.5);
    if (is_angle)
        out_.field("FSECTOR", 100);
    out_.field("FANTICLOCKWISE", 1);
    write_tag_if_any("FEXPRESSION TAG", tags.expression);

    if (const measuring_direction direction = dimension.distance_direction(); direction.is_directed()) {
        // A fixed direction is given by its vector, any other directed kind by the line that it
        // follows.
        if (direction.kind == GRX_FIXED_DIRECTION)
            out_.field("FDIRECTION", direction.vector);
        else
            out_.field("FDIR_LINE TAG", geometry_tag(direction.line));
        out_.field("FDIRECTED", static_cast<int>(direction.kind));
    }
    if (is_angle)
        out_.field("FGRX_ANGLE", 1);
    write_variable_number(dimension);
}

/// How far from its geometry a viewer is to draw the dimension.
double xmit_writer::display_distance(const d_node &dimension) const {
    // A dimension on an offset is drawn without a gap.
    if (dimension.end_node_1->is_offset() || dimension.end_node_2->is_offset())
        return 0.0;
    // An eighth of the largest side, so 10 for a sketch 80 wide. A sketch no larger than a point
    // would give nearly nothing; then a fortieth of the model size is used, 25 for a size of 1000.
    const double share_of_sketch = 0.125 * box_.largest_side();
    return share_of_sketch > linear_resolution() ? share_of_sketch : 0.025 * model_size();
}

void xmit_writer::write_radius_group(r_node &radius) {
    // The expression, the centre and the value are written ahead of the radius, whose record
    // refers to them by tag.
    const int expression_tag = write_expression(radius);
    const int centre_tag = write_point(shape_of(*radius.geometry).position());
    const int value_tag = write_value_records(radius);
    begin_record("DIMENSION", &radius);
    write_display_fields();
    out_.field("FEND_1 TAG", geometry_tag(radius.geometry));
    out_.field("FDIMENSION TAG", value_tag);
    out_.field("FDIMENSION_INFO TAG", value_tag + 1);
    out_.field("FCENTRE TAG", centre_tag);
    out_.field("RATIO", 0.5);
    // For an ellipse this field is the angle of the axis.
    const double axis_angle = radius.type == GRX_MINOR_RADIUS ? std::numbers::pi / 2 : 0.0;
    // A circle's radius gives its value, a minor radius a quarter turn, and any other type 0.
    out_.field("DISTANCE", radius.type == GRX_RADIUS ? value_of(radius) : axis_angle);
    write_tag_if_any("FEXPRESSION TAG", expression_tag);
    write_labels(radius.access->application, &radius);
    out_.field("FDEBUG_INT", census_.number_of(&radius));
    out_.field("FDEBUG_HR_INT", census_.number_of(radius.first_end));
    write_variable_number(radius);
    write_partition_of(radius);
    out_.separator();
}

// Tag 0 means that no such record was written; the field is then left out instead of pointing
// nowhere.
void xmit_writer::write_tag_if_any(std::string_view name, int tag) {
    if (tag != 0)
        out_.field(name, tag);
}

} // namespace sketch_solver
