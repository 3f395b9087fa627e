/*
 * Ties the geometries and constraints of a cluster to records for the time of one solution. The
 * records are numbered, and each node points back to its own, so that equations can go from a
 * geometry to its unknowns. Preparation has to come before any lookup through these pointers, and
 * release takes them away again. Geometry inside a set gets an image record that leads on to the
 * set. Two sorted indexes, by position label and by kinship, are emptied by preparation and filled
 * by the first query.
 */
#include "engine/base/evaluation_mode.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace sketch_solver {
namespace {

// The first half of a kinship: a positive rigid label, or one of these with the geometry that they name.
constexpr int kin_by_source = 0;
// Both constants stay clear of the rigid labels in the index, as only positive labels are entered
// there.
constexpr int kin_by_offset_base = -1;

// The node keeps the address of the record, so the record must stay where it is until the pointers
// are released.
void prepare_record(member_record &record, int code, vector2 cluster_centre) {
    record.node->cluster_record = &record;
    // This replaces all variables of the record, so the scale and the reference point can only be
    // set after it.
    record.init(code);

    // An angle counts as the arc that it sweeps at the size of what turns.
    const solve_geometry &shape = *record.node->shape;
    record.vars.angular_scale = current_mode_record().angular_row_factor;
    if (shape.kind == GRX_LINE || shape.kind == GRX_LINEAR_PATTERN) {
        record.vars.reference_point = cluster_centre;
    } else if (const solve_geometry &base = shape.underlying_geometry(); base.kind == GRX_ELLIPSE) {
        // The larger radius counts, divided by pi: radii of 6.28 and 2 give a scale of about 2.
        // The tolerance is a floor for an ellipse that has shrunk to nothing.
        record.vars.angular_scale =
            std::max({base.ellipse_major_radius(), base.ellipse_minor_radius(), zero_tolerance()}) /
            std::numbers::pi;
    }
}

} // namespace

// Members come with codes from 0 upwards and referred geometry with codes from -1 downwards. All
// columns start with that code, so a negative column stands for a known quantity, which is what
// the sharing of components tests.
void member_record::init(int code) {
    roles = code >= 0 ? member_components(*node) : referred_components(*node);
    // Members are shifted by one, so codes 0, 1, 2 become 1, 2, 3, while -1 and -2 stay. That
    // leaves 0 free to mark an image.
    own_code = code >= 0 ? code + 1 : code;
    columns.fill(code);
    fixed.fill(code >= 0 ? component_fix::free : component_fix::referred);
    reversed.fill(false);
    alias = 0;
    vars = geometry_vars(node->is_auxiliary_node() ? nullptr : node->shape.get());
    vars.grows_with_set = grows_with_set(*node);
}

void member_record::set_reference_point() {
    if (const set_node *set = as_set(node))
        vars.reference_point = set->centre();
    if (!node->is_ellipse_like())
        return;
    const solve_geometry &base = node->shape->underlying_geometry();
    if (base.kind == GRX_ELLIPSE) {
        vars.reference_point = base.ellipse_centre();
        return;
    }
    // Somewhere amid the curve, and at no simple share of its range, where a closed one may be back at its
    // start.
    constexpr double share_of_range = 0.69827;
    // For a range from 0 to 10 the reference point is halfway between the curve points at 0 and at
    // about 6.98.
    const parameter_range range = base.seen_range();
    vars.reference_point = 0.5 * (base.evaluate(range.lower).point +
                                  base.evaluate(std::lerp(range.lower, range.upper, share_of_range)).point);
}

void numeric_cluster::prepare_records() {
    by_position_label.clear();
    by_kinship.clear();
    has_real_geometry = false;
    int code = 0;
    for (member_record &record : members) {
        prepare_record(record, code++, centre);
        has_real_geometry |= !record.node->is_auxiliary_node();
    }
    // A geometry that is both member and referred ends up linked to its referred record.
    code = 0;
    for (member_record &record : referred)
        prepare_record(record, --code, centre);
    // Members and referred geometry must have their records by now, because an image is made only
    // where the set has one and the geometry itself has none.
    for (constraint_record &record : constraints) {
        record.connection->set_cluster_record(&record);
        record.alias = 0;
        prepare_image_records(*record.connection);
    }
    if (has_curves) {
        set_parameter_scales();
        find_dependent_curves();
    }
    detect_drag();
}

// Gives a record to geometry that a connection touches inside a set of the cluster. A dimension is
// looked at on both ends, an r-node on its first end only.
void numeric_cluster::prepare_image_records(const connector &connection) {
    const auto prepare = [this](g_node *geometry) {
        const g_node *set = geometry->containing_set();
        // The last test also keeps a geometry with several connections from getting a second
        // image.
        if (!set || !set->cluster_record || geometry->cluster_record)
            return;
        member_record &image = images.emplace_front(geometry);
        prepare_record(image, 0, centre);
        // Preparing with code 0 gave the roles of a member and an own code of 1. Zero now marks
        // the image, and `record_of` goes on to the set when it finds it.
        image.own_code = 0;
        image.set_reference_point();
    };
    if (const d_node *dimension = connection.as_d_node()) {
        prepare(dimension->first_end_node());
        prepare(dimension->second_end_node());
    } else if (connection.is_r_node()) {
        prepare(connection.first_end->owner_node());
    }
}

void numeric_cluster::release_records() {
    for (const member_record &record : members)
        record.node->cluster_record = nullptr;
    for (const member_record &record : referred)
        record.node->cluster_record = nullptr;
    for (const member_record &record : images)
        record.node->cluster_record = nullptr;
    // The images go last, after their nodes have let go of them, so that no node points to a
    // destroyed record.
    images.clear();
    for (const constraint_record &record : constraints)
        record.connection->set_cluster_record(nullptr);
}

// Finds the record that holds the unknowns of a geometry: from an image to its set, then from a
// copy to its original. The answer is null for geometry outside the cluster.
member_record *numeric_cluster::record_of(const g_node *geometry) {
    member_record *record = geometry->cluster_record;
    if (record && record->own_code == 0)
        record = geometry->containing_set()->cluster_record;
    // One step is enough, since duplicates are linked to a referred record or to the first member
    // with their source, and neither is an alias itself.
    return record && record->alias != 0 ? record_by_code(record->alias) : record;
}

g_node *numeric_cluster::record_node_of(const g_node *geometry) {
    const member_record *record = record_of(geometry);
    return record ? record->node : nullptr;
}

// Undoes the shift of `init`: own code 3 is looked up as 2, -2 stays -2, and 0 has no record.
member_record *numeric_cluster::record_by_code(int own_code) {
    return own_code == 0 ? nullptr : &record_by_sharing_code(own_code > 0 ? own_code - 1 : own_code);
}

// The span points into the index and holds until the records are prepared anew. Labels that change
// after the first query do not reorder the index.
std::span<const g_node *const> numeric_cluster::geometries_at(const g_node &geometry) const {
    if (geometry.centre_label == 0)
        return {};
    if (by_position_label.empty()) {
        for (auto record = referred.rbegin(); record != referred.rend(); ++record)
            by_position_label.push_back(record->node);
        for (const member_record &record : members)
            by_position_label.push_back(record.node);
        // A stable sort keeps referred geometry ahead of members within one label.
        std::ranges::stable_sort(by_position_label, {}, &g_node::centre_label);
    }
    return std::ranges::equal_range(by_position_label, geometry.centre_label, {}, &g_node::centre_label);
}

// Collects members with the same source, with the same rigid label, or offset from this geometry.
// One that is kin in two ways is listed twice, and the geometry itself is left out.
std::vector<g_node *> numeric_cluster::members_alike(g_node &geometry) const {
    if (by_kinship.empty()) {
        for (const member_record &record : members) {
            g_node &member = *record.node;
            by_kinship.push_back({{kin_by_source, member.source_node()}, &member});
            if (member.rigid_label > 0)
                by_kinship.push_back({{member.rigid_label, nullptr}, &member});
            if (member.is_offset())
                by_kinship.push_back({{kin_by_offset_base, member.offset_base()}, &member});
        }
        std::ranges::sort(by_kinship);
    }
    std::vector<g_node *> alike;
    for (const kinship &shared :
         {kinship(kin_by_source, geometry.source_node()), kinship(geometry.rigid_label, nullptr),
          kinship(kin_by_offset_base, &geometry)})
        for (const auto &[key, member] :
             std::ranges::equal_range(by_kinship, shared, {}, &std::pair<kinship, g_node *>::first))
            if (member != &geometry)
                alike.push_back(member);
    return alike;
}

// Held geometry stands for itself even when it has a record.
g_node *numeric_cluster::representative(g_node *geometry) {
    return geometry->cluster_record && !geometry->is_held() ? record_node_of(geometry) : geometry;
}

// Unlike `record_of`, this follows neither aliases nor sets, so an image or a copy answers with
// its own variables.
geometry_vars *numeric_cluster::vars_of(const g_node *geometry) {
    return geometry->cluster_record ? &geometry->cluster_record->vars : nullptr;
}

// Zero means either an image or no record at all.
int numeric_cluster::own_code_of(const g_node *geometry) {
    return geometry->cluster_record ? geometry->cluster_record->own_code : 0;
}

} // namespace sketch_solver
