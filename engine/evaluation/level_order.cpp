#include "engine/evaluation/level_order.h"

#include "engine/evaluation/node_graph.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/three_link_patterns.h"
#include "engine/nodes/planning/two_link_measure.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

/// Which of two entries leaves the heap first.
enum class precedence { undecided, first, second };

precedence first_if(bool condition) { return condition ? precedence::first : precedence::second; }

precedence lower_first(int first, int second) {
    return first == second ? precedence::undecided : first_if(first < second);
}

/// Links that cross at a smaller sine than this may miss each other, or meet far away, after a slight change.
constexpr double least_firm_hold = 0.25;
/// At this one a line and a circle still meet after their distance has grown by half.
constexpr double least_safe_hold = 0.75;

/// A drag starts from a solution, and has its own way of giving in. But where links that nearly repeat each
/// other are made to part, they only cross far away: so does the centre line of two pairs, one above the
/// other, when one of them is tilted.
bool is_held_loosely(const g_node &geometry, double measure) {
    constexpr double least_hold_in_drag = 0.01;
    return geometry.top_owner()->is_dragging()
               ? measure < least_hold_in_drag && geometry.is_kind(GRX_POINT, GRX_LINE, GRX_CIRCLE)
               : measure < least_firm_hold;
}

/// The end of a rounding is never farther from the other one than that is wide. In a large drawing a slight
/// change may part what the two are tied to by more.
bool hangs_on_small_circle(g_node &geometry) {
    constexpr double least_share_of_drawing = 0.1;
    constexpr double crosses = 1.0;
    const double least_width = least_share_of_drawing * current_mode_record().box.largest_side();
    const auto joins_small_circle = [least_width](const link_end *end) {
        const g_node &own = *end->owner_node(), &far = *end->far_node();
        const g_node &circle = own.is_point() ? far : own;
        return end->type() == GRX_COINCIDENT && own.is_point() != far.is_point() && circle.is_circle_kind() &&
               !own.is_free_circle() && 2.0 * circle.shape->circle_radius() < least_width;
    };
    return geometry.measure <= crosses && std::ranges::any_of(involved_links(geometry), joins_small_circle);
}

precedence compare_min_move(const level_entry &first, const level_entry &second) {
    // However near the cause it is, such a node is no way to move little.
    if (first.is_loosely_held != second.is_loosely_held)
        return first_if(second.is_loosely_held);
    if ((first.priority == NO_DRAG_LEVEL) != (second.priority == NO_DRAG_LEVEL))
        return first_if(second.priority == NO_DRAG_LEVEL);
    if (first.link_pattern != second.link_pattern)
        return first_if(first.link_pattern > second.link_pattern);
    return lower_first(first.priority, second.priority);
}

precedence compare_weighted(const level_entry &first, const level_entry &second) {
    // A node that its links do not hold is kept longer than any that has a weight.
    const int heaviest = std::max(first.priority, second.priority) + 1;
    const auto weight_of = [&](const level_entry &entry) {
        return entry.sort_value < angular_resolution() ? heaviest : entry.priority;
    };
    const int first_weight = weight_of(first);
    const int second_weight = weight_of(second);
    if ((first_weight == NO_DRAG_LEVEL) != (second_weight == NO_DRAG_LEVEL))
        return first_if(first_weight == NO_DRAG_LEVEL);
    if (first.link_pattern != second.link_pattern)
        return first_if(first.link_pattern < second.link_pattern);
    return lower_first(first_weight, second_weight);
}

precedence compare_sort_values(const level_entry &first, const level_entry &second) {
    if (first.is_distance != second.is_distance)
        return first_if(first.is_distance);
    const double difference = first.sort_value - second.sort_value;
    if (std::abs(difference) < (first.is_distance ? linear_resolution() : angular_resolution()))
        return precedence::undecided;
    return first_if(first.is_distance ? difference < 0.0 : difference > 0.0);
}

/// A radius with a value of its own cannot be loose.
bool takes_radius_from_others(const g_node *geometry) {
    for (const link_end *radius : geometry->radius_links.enabled())
        if (!radius->connection()->value_end)
            return false;
    return geometry->is_circle_kind() && !geometry->is_free_circle();
}

/// Whether the circle is as large as another, and neither radius is given.
bool shares_loose_radius(const g_node &circle) {
    if (!circle.is_circle_kind() || circle.radius_freedoms() > 0)
        return false;
    for (const link_end *end : circle.links.enabled())
        if (end->type() == GRX_EQUAL_RADIUS && end->far_node()->radius_freedoms() == 0 &&
            !end->far_node()->is_held())
            return true;
    return false;
}

/// Whether the geometry has to fit circles of one radius, which may be any. The first of these to be placed
/// would keep the one that is drawn, and leave the others no room when a value changes.
bool rests_on_shared_radius(g_node &geometry) {
    const link_stack links = involved_links(geometry);
    const auto is_at_rim = [](const link_end *end) {
        return end->type() != GRX_EQUAL_RADIUS && !end->treats_node_as_point() &&
               shares_loose_radius(*end->owner_node());
    };
    return !geometry.top_owner()->is_dragging() && std::ranges::any_of(links, is_at_rim) &&
           std::ranges::count(links, GRX_EQUAL_RADIUS, &link_end::type) + 1 < links.size();
}

} // namespace

level_entry::level_entry(g_node &waiting, solve_mode mode)
    : geometry(&waiting), is_distance(mode == GRX_MINIMUM_MOVE_SOLVE && waiting.drag_level != NO_DRAG_LEVEL),
      priority(waiting.drag_level) {
    waiting.refresh_measure();
    measure = waiting.measure;
    is_loosely_held = is_held_loosely(waiting, measure);
    may_miss =
        is_loosely_held ||
        (!waiting.top_owner()->is_dragging() &&
         (measure < least_safe_hold || hangs_on_small_circle(waiting) || rests_on_shared_radius(waiting)));
    sort_value = is_distance ? waiting.drag_distance : waiting.measure;

    if (mode != GRX_MINIMUM_MOVE_SOLVE && mode != GRX_WEIGHTED_STANDARD_SOLVE)
        return;
    for (const g_node *moved : involved_nodes(waiting))
        priority = std::max(priority, moved->drag_level);
    link_pattern = three_link_test(waiting);
}

bool level_entry::is_outdated() const { return std::abs(geometry->measure - measure) > 0.0; }

bool is_ready_but_loosely_held(g_node &ready) {
    if (ready.is_auxiliary_node() || ready.is_held())
        return false;
    if (ready.is_set_node())
        return ready.local_code == LOCAL_DIRECT && is_held_loosely(ready, local_measure_of(ready));
    const link_stack links = involved_links(ready);
    const auto has_held_far = [](const link_end *end) {
        return end->far_node()->is_held() && !end->dimension()->value_node_link();
    };
    // A radius, a mirror axis or a shared distance may be loose, whatever the links lead to.
    const bool has_other_source = ready.local_code == LOCAL_SYMMETRIC_PAIR || is_end_of_spoke_chain(ready) ||
                                  std::ranges::any_of(involved_nodes(ready), takes_radius_from_others);
    const bool is_axis = links.size() == 1 && links.top()->connection()->type == GRX_SYMMETRY_AXIS_SPOKE;
    if ((!is_axis && links.size() < 2) || links.size() > 4 ||
        (!has_other_source && std::ranges::all_of(links, has_held_far)))
        return false;
    // An axis that turns carries off all that it mirrors, while an image can follow it alone: two holes
    // beside a centre line must not swing those at its far end. And a chord whose middle lies on the centre
    // of its circle has no direction of its own.
    const double measure = local_measure_of(ready);
    return is_held_loosely(ready, measure) || (is_axis && measure < held_at_right_angles) ||
           is_drawn_beside_its_points(ready) || has_nearer_image(ready) || rests_on_shared_radius(ready);
}

bool level_compare::operator()(const level_entry &below, const level_entry &above) const {
    precedence order = precedence::undecided;
    if (mode == GRX_MINIMUM_MOVE_SOLVE)
        order = compare_min_move(above, below);
    else if (mode == GRX_WEIGHTED_STANDARD_SOLVE)
        order = compare_weighted(above, below);
    if (order == precedence::undecided)
        order = compare_sort_values(above, below);
    if (order == precedence::undecided)
        return above.geometry->compare_to(*below.geometry) == 1;
    return order == precedence::first;
}

} // namespace sketch_solver
