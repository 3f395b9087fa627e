/*
 * Gives the parameter of ellipse-like nodes a scale that suits the cluster's size, and lists the
 * curves whose help has to be reloaded after an iteration. For the scale, the help parameters and
 * points are gathered from the constraints, merged into one stretch per curve, and the resulting
 * span is set against the cluster's scale. The list is separate: numeric_cluster::iterate walks it
 * in its stored order once its attempts are over.
 */
#include "engine/base/bounding_box.h"
#include "engine/curves/curve_handle.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>
#include <unordered_map>

namespace sketch_solver {
namespace {

/// The stretch of an open curve on which the constraints act.
struct used_stretch {
    // Inverted limits let the first help parameter set both ends; until then their difference is
    // meaningless.
    double lowest = INFINITY;
    double highest = -INFINITY;
    bounding_box box;
};

/// The part of the range that counts as being as long as the cluster is large.
double parameter_span(const solve_geometry &curve, const used_stretch &used, double cluster_scale) {
    constexpr double least_share = 0.05;
    const parameter_range range = curve.parameter_limits();
    if (!range.bounded)
        return curve.period();
    // This also catches curves without help, whose infinite limits must not reach the subtraction
    // below.
    if (!used.box.count_above_one() || used.box.largest_side() <= least_share * cluster_scale)
        return range.upper - range.lower;
    // The stretch is widened by its own length on both sides, then clipped: 4 to 5 in a range of 0
    // to 10 gives 3 to 6, a span of 3.
    const double margin = used.highest - used.lowest;
    return std::min(range.upper, used.highest + margin) - std::max(range.lower, used.lowest - margin);
}

} // namespace

std::vector<numeric_cluster::curve_help> numeric_cluster::help_on_curves() const {
    std::vector<curve_help> found;
    for (const constraint_record &record : constraints) {
        const d_node *dimension = has_curves ? record.connection->as_d_node() : nullptr;
        if (!dimension)
            continue;
        // A curve is listed once for each constraint end with help on it, so it may appear
        // repeatedly.
        for (const g_node *end : {dimension->first_end_node(), dimension->second_end_node()})
            if (const curve_handle *help =
                    end->is_ellipse_like() ? dimension->access->help_handle(*end->shape) : nullptr)
                found.push_back({end, help});
    }
    return found;
}

void numeric_cluster::set_parameter_scales() {
    std::unordered_map<const g_node *, used_stretch> stretches;
    for (const auto [curve, help] : help_on_curves()) {
        used_stretch &used = stretches[curve];
        used.lowest = std::min(used.lowest, help->parameter());
        used.highest = std::max(used.highest, help->parameter());
        used.box.extend(help->point());
    }
    const auto set_parameter_scale = [&](member_record &record) {
        if (!record.node->is_ellipse_like())
            return;
        const double span = parameter_span(*record.node->shape, stretches[record.node], scale);
        // With scale 100 and span 4 this gives 25; the fallback avoids dividing by a vanishing
        // span.
        record.vars.parameter_scale = span > epsilon ? scale / span : 10.0 * scale;
    };
    std::ranges::for_each(members, set_parameter_scale);
    std::ranges::for_each(referred, set_parameter_scale);
    std::ranges::for_each(images, set_parameter_scale);
}

void numeric_cluster::find_dependent_curves() {
    dependent_curves.clear();
    for (const member_record &record : members) {
        if (is_dependence_end(*record.node))
            dependent_curves.push_back(record.node);
        // Curves inside a scalable set are reached through the set's own record.
        if (record.node->kind() == GRX_SCALABLE_SET)
            for (g_node *member : record.node->member_list()->members<g_node>())
                if (grows_with_set(*member))
                    dependent_curves.push_back(member);
    }
    order_by_dependence(dependent_curves);
}

} // namespace sketch_solver
