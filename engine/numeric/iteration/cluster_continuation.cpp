/*
 * Tries one direct iteration and keeps its result if it converged and no bearing of the
 * connections turned too far. Otherwise the members go back to their start values, and the
 * referred geometry is led from its raw place to its end by fractions, with one iteration at each.
 * Every accepted fraction supplies the start values and the bearings for judging the next. If the
 * short steps fail too, the members and the result of the direct iteration stand.
 */
#include "engine/numeric/iteration/cluster_continuation.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/placement_by_connections.h"
#include "engine/numeric/iteration/start_values.h"

#include <algorithm>
#include <vector>

namespace sketch_solver {
namespace {

/// A step is short when no connection turns by more than 20 degrees in it.
constexpr double least_turn_cosine = 0.94;
// At this stride only convergence counts; a large turn is then accepted, since halving again would
// end the attempt.
constexpr double shortest_fraction = 1.0 / 64.0;

/// The directions of the lines, and between the other geometries, that the cluster's connections join.
std::vector<vector2> bearings_of(const numeric_cluster &cluster) {
    std::vector<vector2> bearings;
    for (const constraint_record &record : cluster.constraints) {
        const d_node *dimension = record.connection->as_d_node();
        if (!dimension)
            continue;
        const g_node &first = *dimension->first_end_node(), &second = *dimension->second_end_node();
        for (const g_node *end : {&first, &second})
            if (end->is_line())
                bearings.push_back(end->shape->direction());
        if (first.has_position_kind() && second.has_position_kind())
            bearings.push_back(second.shape->position() - first.shape->position());
    }
    return bearings;
}

// Compares the bearings pairwise, so both lists must come from the same constraints in the same
// order; lists of different length are never a short step. A bearing shorter than the linear
// resolution has no reliable direction and passes. A turn from 10 to 25 degrees passes with a
// cosine of 0.966, one from 10 to 40 fails with 0.866.
bool is_short_step(const std::vector<vector2> &before, const std::vector<vector2> &after) {
    return std::ranges::equal(before, after, [](vector2 from, vector2 to) {
        return std::min(from.length(), to.length()) < linear_resolution() ||
               dot(from, to) > least_turn_cosine * from.length() * to.length();
    });
}

/// The way of the referred geometry from where the application has it to where this step has put it. The
/// geometry is back at its end when the object goes.
class referred_way {
public:
    explicit referred_way(const numeric_cluster &cluster) {
        for (const member_record &record : cluster.referred)
            if (solve_geometry &shape = *record.node->shape; !record.node->is_auxiliary_node())
                travellers_.push_back(
                    {&shape, shape.selected_transform(), shape.current_transform(), guide_of(*record.node)});
    }
    referred_way(const referred_way &) = delete;
    referred_way &operator=(const referred_way &) = delete;
    ~referred_way() { go_to(1.0); }

    void go_to(double fraction) const {
        for (const traveller &each : travellers_) {
            // The end is set from the stored transform, not computed, so that no rounding and no
            // guide can shift it.
            if (fraction == 1.0) {
                each.shape->set_current_transform(each.selected);
                continue;
            }
            each.shape->set_current_to(part_of(each.motion, each.shape->raw_position(), fraction));
            // The straight way between two places on a circle leaves the circle, so the position
            // is put back on it.
            if (each.guide)
                place_by_one_connection(*each.guide, false);
        }
    }

private:
    struct traveller {
        solve_geometry *shape;
        transform selected;
        transform motion;
        link_end *guide;
    };

    /// The distance that keeps a dragged position on a line or a circle; null when there is none.
    static link_end *guide_of(const g_node &geometry) {
        if (!geometry.position_handle() || !geometry.is_point_like())
            return nullptr;
        for (link_end *end : geometry.links.enabled())
            if (const d_node &connection = *end->dimension(); connection.measure_type() == GRX_DISTANCE &&
                                                              connection.freedoms_taken == 1 &&
                                                              !connection.always_satisfied())
                return end;
        return nullptr;
    }

    // Makes `start` travel in a straight line while the shape turns evenly. The rotation alone
    // already displaces `start`, and the translation makes up the difference: if half the way is
    // (5, 0) and half the turn displaces it by (3, 1), the translation is (2, -1).
    static transform part_of(const transform &motion, vector2 start, double fraction) {
        transform part = transform().set_rotation_angle(fraction * motion.angle());
        part.translation = fraction * motion.displacement_of(start) - part.displacement_of(start);
        part.offset_1 = fraction * motion.offset_1;
        part.offset_2 = fraction * motion.offset_2;
        return part;
    }

    std::vector<traveller> travellers_;
};

iteration_result follow_in_short_steps(numeric_cluster &cluster, solution_use use,
                                       std::vector<vector2> bearings) {
    const referred_way way(cluster);
    // A dragged member that has no freedom to follow would only mislead the iteration.
    for (const member_record &record : cluster.members)
        record.node->reset_current_transform(true);
    start_values reached;
    reached.save(cluster);
    double done = 0.0;
    // The stride halves after a rejection and doubles after a success, up to what is left. If 0.5
    // is rejected and 0.25 accepted, the next places are 0.75 and 1.0.
    for (double stride = 0.5; stride >= shortest_fraction;) {
        const double next = std::min(done + stride, 1.0);
        way.go_to(next);
        const iteration_result result = cluster.iterate({.use = use});
        std::vector<vector2> turned = bearings_of(cluster);
        if (!has_converged(result) || (stride > shortest_fraction && !is_short_step(bearings, turned))) {
            // Only the members need restoring, as `go_to` places the referred geometry from its
            // raw position whatever the last fraction was.
            reached.restore(cluster);
            stride /= 2.0;
            continue;
        }
        if (next == 1.0)
            return result;
        reached.save(cluster);
        bearings = std::move(turned);
        done = next;
        stride = std::min(2.0 * stride, 1.0 - done);
    }
    return iteration_result::failed;
}

} // namespace

iteration_result iterate_continuously(numeric_cluster &cluster, iteration_options options) {
    const std::vector<vector2> bearings = [&cluster] {
        // The scope ends with the lambda, so the iterations run in the caller's mode.
        const evaluation_mode_scope as_handed_over(MODE_DRAWN);
        return bearings_of(cluster);
    }();
    start_values start;
    start.save(cluster);
    const iteration_result direct = cluster.iterate(options);
    if (has_converged(direct) && is_short_step(bearings, bearings_of(cluster)))
        return direct;

    // Saved even if the direct iteration failed, so that the members match the result returned at
    // the end.
    start_values direct_end;
    direct_end.save(cluster);
    start.restore(cluster);
    if (const iteration_result followed = follow_in_short_steps(cluster, options.use, bearings);
        has_converged(followed))
        return followed;
    direct_end.restore(cluster);
    return direct;
}

} // namespace sketch_solver
