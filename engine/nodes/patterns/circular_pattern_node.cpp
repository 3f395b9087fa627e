// What a circular pattern reads from the drawing: its step, and the sense in which it turns.

#include "engine/nodes/patterns/pattern_node.h"

#include "engine/base/angles.h"
#include "engine/graph/pattern_spoke_searches.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/drivers/pattern_spokes.h"
#include "engine/placement/geometry/closest_points.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>
#include <tuple>

namespace sketch_solver {

namespace {

// ---- The step ----

/// What one relation shows of the step.
struct shown_turn {
    double angle; ///< in the sense of the pattern, from the earlier instance to the later
    double steps; ///< positive
    /// A half turn where the instances have directions only, which may be drawn either way.
    double period;
    /// Bearings from so near that the least inaccuracy of the drawing turns them, and those of geometry that
    /// the engine has only put where the drawing suggests it.
    bool is_blurred;
    /// Of two lines, how far to the left of each the centre lies.
    double first_offset = 0.0;
    double second_offset = 0.0;

    /// Whether that step turns the first line to the other side of the centre than the second is drawn on.
    bool changes_sides(double step) const {
        return std::cos(angle - steps * step) * first_offset * second_offset < 0.0;
    }

    /// Of the steps that it allows, the one that is nearest to `estimate`.
    double step_near(double estimate) const {
        return estimate + std::remainder(angle - steps * estimate, period) / steps;
    }
};

std::vector<shown_turn> turns_shown_by(const circular_pattern_node &ring) {
    const solve_geometry &pattern = *ring.shape;
    std::vector<shown_turn> turns;
    for (const d_node *spoke : ring.spokes()) {
        instance_pair pair = instances_of(*spoke);
        const bool is_at_centre = ring.is_at_centre(*spoke);
        std::optional<double> angle;
        if (!is_at_centre || pair.first.is_point_or_circle())
            angle = bearing_change(pair, pattern.pattern_centre());
        double period = full_turn;
        if (!angle && !pair.first.is_point_or_circle()) {
            // Either may be drawn the other way round.
            pair.opposed = false;
            angle = direction_change(pair);
            period = half_turn;
        }
        const double sense = pair.steps < 0 ? -pattern.pattern_orientation() : pattern.pattern_orientation();
        const bool is_blurred = (is_at_centre && pair.first.is_point_or_circle()) ||
                                spoke->hub_first_geometry()->is_temporary() ||
                                spoke->hub_second_geometry()->is_temporary();
        if (!angle || pair.steps == 0)
            continue;
        turns.push_back({sense * *angle, std::abs(static_cast<double>(pair.steps)), period, is_blurred});
        // A proxy has the direction of a line, and not its place.
        if (pair.first.kind == GRX_LINE && !pair.first.keeps_scale() && !pair.second.keeps_scale()) {
            turns.back().first_offset = offset_from_line(pattern.pattern_centre(), pair.first);
            turns.back().second_offset = offset_from_line(pattern.pattern_centre(), pair.second);
        }
    }
    return turns;
}

/// How badly a step suits the drawing.
struct misfit {
    double angles = 0.0; ///< by how much the instances would turn
    double sides = 0.0;  ///< how far from the centre the lines lie that would change sides

    misfit(std::span<const shown_turn> turns, double step) {
        for (const shown_turn &turn : turns) {
            angles += std::abs(std::remainder(turn.angle - turn.steps * step, turn.period));
            if (turn.changes_sides(step))
                sides += std::min(std::abs(turn.first_offset), std::abs(turn.second_offset));
        }
    }

    /// Sides count only between steps that give all lines the same directions, as half a turn more does:
    /// spokes that are drawn by hand miss the centre on either side by chance.
    bool is_clearly_less_than(const misfit &other) const {
        if (std::abs(angles - other.angles) < angular_resolution())
            return 2.0 * sides + linear_resolution() < other.sides;
        return 2.0 * angles + angular_resolution() < other.angles;
    }
};

bool suits_better_in_other_sense(std::vector<shown_turn> turns, double step) {
    const misfit as_it_is(turns, step);
    for (shown_turn &turn : turns)
        turn.angle = -turn.angle;
    return misfit(turns, step).is_clearly_less_than(as_it_is);
}

/// Where the first copies have been deleted, the nearest that is left allows several steps. The others may
/// show that `estimate` is the wrong one.
double step_that_fits(std::span<const shown_turn> turns, const shown_turn &nearest, double estimate) {
    constexpr int most_choices = 32;
    const double interval = nearest.period / nearest.steps;
    double best = estimate;
    for (int choice = 1; choice < most_choices && choice * interval < full_turn - angular_resolution();
         ++choice)
        if (const double other = reduce_to_full_turn(estimate + choice * interval);
            misfit(turns, other).is_clearly_less_than(misfit(turns, best)))
            best = other;
    return best;
}

/// The smallest step that a relation shows. The nearest instances tell how many whole turns the others span.
double drawn_step(const circular_pattern_node &pattern) {
    const std::vector<shown_turn> turns = turns_shown_by(pattern);
    const double present = pattern.shape->pattern_value();
    if (turns.empty())
        return present;

    const shown_turn nearest = std::ranges::min(turns, {}, [](const shown_turn &turn) {
        return std::tuple(turn.is_blurred, -turn.period, turn.steps);
    });
    double whole = nearest.period == full_turn ? nearest.angle : nearest.steps * nearest.step_near(present);
    // A line through the centre that is drawn on its image has made half a turn rather than next to none, as
    // that along the two blades of a propeller.
    constexpr double slight_turn = 1.0 / 256.0;
    if (nearest.period == half_turn && std::abs(std::remainder(whole, full_turn)) < slight_turn)
        whole += half_turn;
    const double estimate = step_that_fits(turns, nearest, reduce_to_full_turn(whole) / nearest.steps);

    std::optional<double> smallest;
    for (const shown_turn &turn : turns)
        if (const double step = turn.step_near(estimate);
            step >= angular_resolution() && turn.is_blurred == nearest.is_blurred)
            smallest = std::min(step, smallest.value_or(step));
    return smallest.value_or(estimate);
}

// ---- The orientation; 0 stands for none ----

/// How far anticlockwise `to` lies from `from`, in (0, 2 pi); none unless they have distinct bearings.
std::optional<double> bearing_between(const pattern_instance &from, const pattern_instance &to,
                                      const circular_pattern_node &ring) {
    const vector2 centre = ring.shape->pattern_centre();
    const auto ray_to = [&](const g_node &geometry) {
        const solve_geometry &shape = *geometry.shape;
        return (geometry.is_line() ? project_point_on_line(centre, shape) : shape.position()) - centre;
    };
    if (ring.are_at_centre(*from.node, *to.node))
        return std::nullopt;
    const vector2 first = ray_to(*from.node), second = ray_to(*to.node);
    const double angle = angle_pm_pi(cross(first, second), dot(first, second));
    if (std::min(first.length(), second.length()) < linear_resolution() ||
        std::abs(angle) < angular_resolution())
        return std::nullopt;
    return reduce_to_full_turn(angle);
}

/// The instances are sorted and at distinct steps.
int orientation_of_three(std::span<const pattern_instance> instances, const circular_pattern_node &ring) {
    std::size_t best = 0;
    const auto gap_after = [&](std::size_t at) { return instances[at + 1].step - instances[at].step; };
    for (std::size_t at = 1; at + 2 < instances.size(); ++at)
        if (gap_after(at) < gap_after(best))
            best = at;
    const std::optional<double> second = bearing_between(instances[best], instances[best + 1], ring);
    const std::optional<double> third = bearing_between(instances[best], instances[best + 2], ring);
    if (!second || !third)
        return 0;
    return *third <= *second ? -1 : 1;
}

int orientation_of_two(std::span<const pattern_instance> instances, const circular_pattern_node &ring) {
    const step_count period = ring.divisor;
    const step_count apart = instances[1].step - instances[0].step;
    const std::optional<double> angle = bearing_between(instances[0], instances[1], ring);
    if (period == 0 || 2 * apart == period || !angle)
        return 0;
    return (2 * apart < period) == (*angle < half_turn) ? 1 : -1;
}

} // namespace

circular_pattern_node::circular_pattern_node(void *application, g_node &defining, node_list &owner)
    : pattern_node(std::make_unique<circular_pattern_geometry>(application, defining.shape->position(false)),
                   defining, owner) {}

void circular_pattern_node::start_from_defining_node() {
    set_divisor(0);
    is_wound = false;
    ring().centre = defining_node->shape->position(false);
    ring().is_oriented = false;
    pattern_node::start_from_defining_node();
}

void circular_pattern_node::set_divisor(step_count period) {
    divisor = period;
    shape->set_pattern_count(period <= std::numeric_limits<int>::max() ? static_cast<int>(period) : 0);
}

void circular_pattern_node::merge_multiplier(step_count steps) {
    set_divisor(divisor == 0 ? steps : common_divisor(divisor, steps));
    solve_pattern();
}

step_count circular_pattern_node::step_difference(step_count to, step_count from) const {
    return divisor == 0 ? to - from : ((to - from) % divisor + divisor) % divisor;
}

bool circular_pattern_node::links_leave_it_placeable() const {
    int positional = 0;
    int angular = 0;
    for (const link_end *end : links.enabled()) {
        const d_node &connection = *end->dimension();
        if (connection.type != GRX_CONCENTRIC && connection.type != GRX_PATTERN_SPOKE)
            return false;
        const g_node *instance = connection.hub_first_geometry();
        if (!instance || instance->is_point_or_circle()) {
            positional += 2;
            continue;
        }
        angular += connection.needs_direction_test();
        if (connection.needs_position_test())
            positional += instance->is_line() ? 1 : 2;
    }
    return positional <= 2 && angular <= (divisor == 0 ? 1 : 0);
}

void circular_pattern_node::find_extent() {
    extent_ = 0.0;
    const auto include = [this](const solve_geometry &shape, double radius) {
        extent_ = std::max(extent_, (shape.position() - ring().pattern_centre()).length() + radius);
    };
    for (const d_node *spoke : spokes())
        for (const g_node *instance : {spoke->hub_first_geometry(), spoke->hub_second_geometry()}) {
            const solve_geometry &shape = *instance->shape;
            include(shape, instance->is_circle_kind()        ? shape.circle_radius()
                           : instance->kind() == GRX_ELLIPSE ? shape.ellipse_major_radius()
                                                             : 0.0);
            if (!instance->is_line())
                continue;
            for (const link_end *end : instance->links.enabled())
                if (end->type() == GRX_COINCIDENT && end->far_node()->is_point())
                    include(*end->far_node()->shape, 0.0);
        }
}

std::optional<bool> circular_pattern_node::is_stated_at_centre(const g_node &instance) const {
    if (!instance.is_line())
        return instance.same_position_label(*this) ? std::optional(true) : std::nullopt;
    for (const link_end *end : instance.links.all()) {
        if (!end->far_node()->same_position_label(*this))
            continue;
        if (end->type() == GRX_COINCIDENT)
            return true;
        if (end->type() == GRX_TANGENT)
            return false;
        if (const d_node &link = *end->dimension();
            link.type == GRX_DISTANCE && !link.has_no_fixed_value() && end->far_node()->is_point())
            return std::abs(link.value()) < linear_resolution();
    }
    return std::nullopt;
}

bool circular_pattern_node::are_at_centre(const g_node &first, const g_node &second) const {
    for (const g_node *instance : {&first, &second})
        if (const std::optional<bool> stated = is_stated_at_centre(*instance))
            return *stated;
    const auto gap_beside = [centre = ring().pattern_centre()](const g_node &instance) {
        return instance.is_line() ? std::abs(offset_from_line(centre, *instance.shape))
                                  : (instance.shape->position() - centre).length();
    };
    constexpr double slight_share = 1.0 / 32.0;
    const auto [nearer, farther] = std::minmax({gap_beside(first), gap_beside(second)});
    // The edges of the spokes of a wheel miss the centre by little, and all alike.
    const bool miss_it_alike = first.is_line() && farther - nearer < slight_share * farther;
    return nearer < linear_resolution() || (nearer < slight_share * extent_ && !miss_it_alike);
}

double circular_pattern_node::find_step() {
    find_extent();
    if (rigid_label != 0)
        find_orientation();
    if (divisor == 0)
        return drawn_step(*this);
    const double step = full_turn / static_cast<double>(divisor);
    // Lines through the centre have no bearings, but their directions show the sense, also where only two
    // spokes of a wheel are left.
    if (divisor > 2 && !ring().is_oriented && suits_better_in_other_sense(turns_shown_by(*this), step))
        ring().orientation = -ring().orientation;
    return step;
}

void circular_pattern_node::find_orientation() {
    int found = divisor == 1 || divisor == 2 ? 1 : 0;
    std::vector<d_node *> relations = spokes();
    // The feet on lines that are roughly drawn through the centre may lie anywhere, so lines come last.
    std::ranges::stable_partition(
        relations, [](const d_node *spoke) { return !spoke->hub_first_geometry()->is_line(); });
    visited_set<g_node> seen;
    for (auto spoke = relations.begin(); found == 0 && spoke != relations.end(); ++spoke) {
        std::vector<pattern_instance> family =
            pattern_spoke_walk(*(*spoke)->hub_first_geometry(), this, seen);
        for (pattern_instance &instance : family)
            instance.step = step_difference(instance.step, 0);
        std::ranges::stable_sort(family, {}, &pattern_instance::step);
        family.erase(std::ranges::unique(family, {}, &pattern_instance::step).begin(), family.end());
        if (family.size() > 2)
            found = orientation_of_three(family, *this);
        else if (family.size() == 2)
            found = orientation_of_two(family, *this);
    }
    // What has shown the sense before may have turned out to lie at the centre.
    ring().is_oriented = found != 0;
    if (found != 0)
        ring().orientation = found;
}

} // namespace sketch_solver
