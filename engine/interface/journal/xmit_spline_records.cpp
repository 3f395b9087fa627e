/*
 * Writes a spline as a geometry record, one record for each interpolation condition, and a node
 * record that ties them together. The point each condition aims at is settled first and then used
 * both in the geometry's lists and in the condition records. Tags of the condition records are not
 * stored but worked out from the geometry's tag, so these records must follow it directly and in
 * order. The helpers write to the open record and begin none themselves.
 */
#include "engine/interface/journal/xmit_writer.h"

#include "engine/base/enumeration_names.h"
#include "engine/nodes/curves/spline_g_node.h"

namespace sketch_solver {
namespace {

// Goes through the bits from the lowest up and joins the names of those that are set: a mask of 5
// gives the names for 1 and 4 with a bar between them.
std::string format_bs_mask(int mask) {
    constexpr std::size_t longest_line = 79;
    std::string names;
    std::size_t line_start = 0;
    // An unsigned bit can be shifted out of the top, which makes it zero and ends the loop after
    // the highest bit has been tested.
    for (unsigned bit = 1; bit != 0; bit <<= 1) {
        if (!(static_cast<unsigned>(mask) & bit))
            continue;
        const std::string_view name = bs_mask_name(static_cast<bs_data_mask>(bit));
        if (!names.empty())
            names += '|';
        if (names.size() - line_start + name.size() > longest_line) {
            // The new line starts after the line break about to be added, so its leading blank
            // counts towards its length. The bar has already been added and stays at the end of
            // the line before.
            line_start = names.size() + 1;
            names += "\n ";
        }
        names += name;
    }
    return names;
}

const char *condition_class(bs_interp_type type) {
    switch (type) {
    case GRX_BS_ITYPE_DERIV1:
        return "SPLINE_DERIV1";
    case GRX_BS_ITYPE_DERIV2:
        return "SPLINE_DERIV2";
    case GRX_BS_ITYPE_CURVATURE:
        return "SPLINE_CURVATURE";
    case GRX_BS_ITYPE_DERIV1_DIR:
        return "SPLINE_TANGENT";
    case GRX_BS_ITYPE_DERIV1_LEN:
        return "SPLINE_TANGENT_MAGNITUDE";
    // Any type without a case of its own is written as a coincidence.
    default:
        return "SPLINE_COINCIDENT";
    }
}

/// A list of what `entry` answers for each index below `count`: numbers, names or vectors.
template <class Entry>
void write_indexed_list(xmit_printer &out, const char *label, std::size_t count, Entry entry) {
    using item = decltype(entry(0));
    out.begin_list(label);
    for (int i = 0; i < static_cast<int>(count); ++i) {
        // The branch is chosen at compile time from the type `entry` returns. Names must come back
        // as exactly `const char *` to be printed as text.
        if constexpr (std::is_same_v<item, const char *>)
            out.text_item(entry(i));
        else
            out.item(entry(i));
    }
    // A vector ends its own line, so only lists of numbers or names still have one to close.
    if (!std::is_same_v<item, vector2>)
        out.end_list();
}

void write_spline_header(xmit_printer &out, const spline_definition &defined) {
    out.field("FIS_PERIODIC", defined.periodic);
    out.text_field("MASK", format_bs_mask(defined.mask));
    out.text_field("RIGIDITY", bs_rigidity_name(defined.rigidity));
    out.text_field("PERIODICITY", bs_periodicity_name(defined.periodic ? GRX_BS_PERIODICITY_PER
                                                                       : GRX_BS_PERIODICITY_NON_PER));
    // Rationality is reported only if the mask says it was given, unlike periodicity, which is
    // written in any case.
    if (mask_has(GRX_BS_RATIONALITY, defined.mask))
        out.text_field("RATIONALITY",
                       bs_rationality_name(defined.curve.is_rational() ? GRX_BS_RATIONALITY_RAT
                                                                       : GRX_BS_RATIONALITY_NON_RAT));
    out.field("DEGREE", defined.curve.degree);
    out.field("N_CPOINTS", defined.curve.function_count());
    out.field("N_IPOINTS", static_cast<int>(defined.conditions.size()));
}

void write_control_point_lists(xmit_printer &out, const spline_g_node &spline) {
    const spline_definition &defined = spline.definition();
    const std::size_t count = defined.curve.points.size();
    // Positions are asked of the shape, while the number of points, the weights and the freedoms
    // come from the definition. The shape must therefore answer for every index of the
    // definition's points.
    write_indexed_list(out, "CP_VECTORS", count, [&](int i) { return spline.shape->control_point(i); });
    write_indexed_list(out, "CP_WEIGHTS", count, [&](int i) { return defined.curve.weight(i); });
    write_indexed_list(out, "CP_FREEDOMS", count, [&](int i) {
        return bs_cp_freedom_name(defined.control_point_fixed(i) ? GRX_BS_CP_FREEDOM_FIXED
                                                                 : GRX_BS_CP_FREEDOM_FREE);
    });
}

// `targets` runs parallel to the conditions, one for each and in the same order.
void write_condition_lists(xmit_printer &out, const spline_definition &defined,
                           const std::vector<vector2> &targets) {
    const spline_conditions &all = defined.conditions;
    const std::size_t count = all.size();
    write_indexed_list(out, "INTERP_TYPES", count, [&](int i) { return bs_interp_type_name(all[i].type); });
    write_indexed_list(out, "INTERP_VECTORS", count, [&](int i) { return targets[i]; });
    // A periodic spline has one parameter more than it has conditions: with 4 conditions the
    // indices 0 to 3 give their own parameters and index 4 the closing one.
    write_indexed_list(out, "INTERP_PARAMETERS", count + (defined.periodic ? 1 : 0),
                       [&](int i) { return i < std::ssize(all) ? all[i].parameter : all.closing_parameter; });
    write_indexed_list(out, "INTERP_DURATIONS", count,
                       [&](int i) { return bs_interp_duration_name(all[i].duration); });
    write_indexed_list(out, "INTERP_WEIGHTS", count, [&](int i) { return all[i].weight; });
    write_indexed_list(out, "INTERP_STATUSES", count,
                       [&](int i) { return bs_interp_status_name(all[i].status); });
}

} // namespace

void xmit_writer::write_spline(spline_g_node &spline) {
    const spline_definition &defined = spline.definition();
    // A condition tied to a node aims at that node's point as `shape_of` gives it, and any other
    // at its stored target.
    std::vector<vector2> targets;
    for (const spline_condition &condition : defined.conditions)
        targets.push_back(condition.node ? shape_of(*condition.node).point() : condition.target);

    const int tag = begin_record("SPLINE_GEOMETRY");
    write_spline_header(out_, defined);
    write_control_point_lists(out_, spline);
    // Without conditions the lists are left out altogether. An empty list of vectors would print
    // its label and never end the line, so the next field would run into it.
    if (!targets.empty())
        write_condition_lists(out_, defined, targets);
    write_indexed_list(out_, "KNOT_VECTOR", defined.curve.knots.size(),
                       [&](int i) { return defined.curve.knots[i]; });
    // Each call closes the record before it and leaves its own open; `write_node_record` then
    // closes the last one, or the geometry record if there are no conditions.
    for (std::size_t i = 0; i < targets.size(); ++i)
        write_spline_condition(defined.conditions[i], targets[i]);

    write_node_record(spline, "BOUNDED_SPLINE", "FPARAMETRIC TAG", tag);
    out_.field("FREGENERATED", 1);
    out_.field("FADD_CONSTRAINTS", 0);
    if (mask_has(GRX_BS_CP_G_NODES, defined.mask))
        write_indexed_list(out_, "CONTROL VERTICES", defined.control_nodes.size(), [&](int i) {
            // A control point without a node keeps its place in the list as 0, so positions still
            // match the control points.
            return defined.control_nodes[i] ? geometry_tag(defined.control_nodes[i]) : 0;
        });
    // Relies on tags being handed out one by one. If the geometry has tag 20, three conditions
    // have 21, 22 and 23. Beginning another record between the geometry and the last condition
    // would make these references point at the wrong records.
    if (!targets.empty())
        write_indexed_list(out_, "SPLINE_CONSTRAINTS", targets.size(), [tag](int i) { return tag + 1 + i; });
}

// The target is passed in rather than read from the condition, so that VALUE agrees with the
// INTERP_VECTORS entry. The tag of a geometry follows only if the condition has a node.
void xmit_writer::write_spline_condition(const spline_condition &condition, vector2 target) {
    out_.separator();
    begin_record(condition_class(condition.type));
    write_display_fields();
    out_.field("PARAMETER", condition.parameter);
    out_.field("VALUE", target);
    out_.text_field("DURATION", bs_interp_duration_name(condition.duration));
    out_.field("WEIGHT", condition.weight);
    out_.text_field("STATUS", bs_interp_status_name(condition.status));
    if (condition.node)
        out_.field("GEOMETRY_TAG", geometry_tag(condition.node));
}

} // namespace sketch_solver
