// A pattern is known from instances that are, and then makes the others known.
//
// Of a line, the direction part of a relation is its direction and the position part its offset. Of a point
// or circle in a row, the one keeps the instance on the row and the other says how far along it lies.

#include "engine/base/angles.h"
#include "engine/base/drawn_difference.h"
#include "engine/base/resolution_context.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/patterns/pattern_steps.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/fixed_geometry/rigid_placement.h"

#include <cmath>

namespace sketch_solver {

namespace {

bool is_placed_by_patterns(const g_node &instance) {
    return instance.is_point() || instance.is_line() || instance.is_circle_kind();
}

// An instance as the pattern would carry it: place_by_pattern moves a geometry there, and
// test_pattern_relation compares one with it. For a point or circle the direction stays the zero
// vector.
struct image_place {
    vector2 position;
    vector2 direction; ///< of a line
};

image_place image_of(const g_node &instance, const g_node &pattern, int steps) {
    const vector2 direction = instance.is_line() ? instance.shape->direction() : vector2{};
    // A row shifts without turning, so a line keeps its direction. With a step value of 5 along
    // (1, 0), -2 steps carry the place (3, 1) to (-7, 1).
    if (pattern.kind() == GRX_LINEAR_PATTERN)
        return {place_of(instance) + steps * pattern.shape->pattern_value() * pattern.shape->direction(),
                direction};
    const double angle = turn_of_steps(*pattern.shape, steps);
    const auto turned = [angle](vector2 v) {
        return vector2{std::cos(angle) * v.x - std::sin(angle) * v.y,
                       std::sin(angle) * v.x + std::cos(angle) * v.y};
    };
    // The place turns about the centre of the ring, but a direction has no place and turns by
    // itself. A quarter turn about (1, 0) takes the place (3, 0) to (1, 2) and the direction (1,
    // 0) to (0, 1).
    return {place_of(pattern) + turned(place_of(instance) - place_of(pattern)), turned(direction)};
}

/// By how much the drawn step of a ring misses the one that two known instances show; none when they show
/// none.
std::optional<double> step_missing(const g_node &first, const g_node &second, step_count steps,
                                   const solve_geometry &ring) {
    const instance_pair pair{*first.shape, *second.shape, static_cast<int>(steps), false};
    const bool has_bearing = !first.is_line();
    const std::optional<double> shown =
        has_bearing ? bearing_change(pair, ring.pattern_centre()) : std::optional(direction_change(pair));
    if (!shown)
        return std::nullopt;
    // A line may be drawn either way.
    const double miss =
        std::remainder(*shown - turn_of_steps(ring, pair.steps), has_bearing ? full_turn : half_turn);
    // The remainder has left the smallest miss among turns that look alike, so the drawn ring
    // decides between the possible steps. Lines that show 215 degrees where the drawn steps turn
    // by 30 miss by 185, which a half turn reduces to 5; the division shares this among the steps.
    return ring.pattern_orientation() * miss / pair.steps;
}

/// Walks a pattern from all its known instances at once, over relations that are whole but for what a
/// PARALLEL has taken over.
class pattern_pair_walker {
public:
    /// Two known instances, and the relation at which the walks from them have met.
    struct span {
        const g_node *first;
        const g_node *second;
        // Signed, counted from first to second, and not zero, since step() and step_missing divide
        // by it.
        step_count steps;
        hub_node *meeting;

        /// Of lines only the part across them counts.
        vector2 step() const { return (place_of(*second) - place_of(*first)) / static_cast<double>(steps); }
    };

    explicit pattern_pair_walker(const pattern_node &pattern) : pattern_(pattern) {
        for (const d_node *spoke : pattern.spokes())
            for (g_node *instance : {spoke->hub_first_geometry(), spoke->hub_second_geometry()})
                if (is_placed_by_patterns(*instance) && knows_place(*instance))
                    reach(*instance, {instance, 0, nullptr});
        // The list grows while it is worked off, hence an index and not an iterator. The walks
        // take turns in order of arrival, so they advance side by side until they meet.
        for (std::size_t index = 0; index < waiting_.size(); ++index)
            go_on_from(*waiting_[index]);
    }

    const std::vector<span> &spans() const { return spans_; }

    /// The relations of the span other than the one at which the walks have met.
    void collect_way(const span &of, std::unordered_set<const hub_node *> &relations) const {
        // From either end of the meeting, go back through the relation by which each instance was
        // first reached, until a start with none. Both ends are in reached_, because go_on_from
        // enters the far one before it records a span.
        for (const g_node *instance : {of.meeting->end_1_geometry(), of.meeting->end_2_geometry()})
            while (const hub_node *crossed = reached_.at(instance).crossed) {
                relations.insert(crossed);
                instance = crossed->other_end_geometry(instance);
            }
    }

private:
    struct way {
        const g_node *from;
        step_count steps;
        const hub_node *crossed; ///< the last; null at the start
    };

    // The first way to an instance stays, as emplace does not overwrite. False tells go_on_from
    // that a walk has been there before, be it another one or the same one round a loop.
    bool reach(const g_node &instance, const way &by) {
        const bool is_new = reached_.emplace(&instance, by).second;
        if (is_new)
            waiting_.push_back(&instance);
        return is_new;
    }

    /// What has to hold between the instances for their places to tell of the step.
    hub_code needed_part(const g_node &instance) const {
        // In a ring the step is a turn, for which the direction part is enough. In a row a line
        // tells only of the step across itself, so its offset will do, while a point needs both
        // parts to give the whole vector.
        if (pattern_.kind() == GRX_CIRCULAR_PATTERN)
            return HUB_DIRECTIONS;
        return instance.is_line() ? HUB_POSITIONS : HUB_POSITIONS_AND_DIRECTIONS;
    }

    void go_on_from(const g_node &instance) {
        const way here = reached_.at(&instance);
        for (const link_end *end : instance.links.enabled()) {
            hub_node *hub = end->dimension()->hub_of();
            // The type is tested before hub is looked into, and the relation is marked as crossed
            // only after it has passed the other tests. Crossing it once keeps a meeting from
            // being recorded from both sides.
            if (end->type() != GRX_PATTERN_SPOKE || hub->third_geometry() != &pattern_ ||
                !has_unused(*hub, needed_part(instance)) || !crossed_.insert(hub).second)
                continue;
            const step_count steps = here.steps + spoke_multiplier(*end->dimension(), instance);
            if (reach(*end->other_node(), {here.from, steps, hub}))
                continue;
            // An instance 3 steps from one known instance, and reached before at -1 step from
            // another, puts the second 4 steps after the first. Equal counts would tell nothing of
            // the step.
            if (const way &there = reached_.at(end->other_node()); steps != there.steps)
                spans_.push_back({here.from, there.from, steps - there.steps, hub});
        }
    }

    const pattern_node &pattern_;
    std::vector<const g_node *> waiting_;
    std::unordered_map<const g_node *, way> reached_;
    std::unordered_set<const hub_node *> crossed_;
    std::vector<span> spans_;
};

} // namespace

void rigid_placement::place_pattern(pattern_node &pattern) {
    // The budget is only compared here, not lowered as in place_set.
    if (pattern.links.active() > budget_)
        return;
    const int known_before = pattern.number;
    if (!is_fully_known(pattern)) {
        if (pattern.as_linear_pattern())
            settle_linear_pattern(pattern);
        else if (knows(pattern, KNOWN_POSITION))
            settle_circular_pattern(pattern);
    }
    // Settling shows as a change of number, and only then is there something new about the pattern
    // to spread.
    if (pattern.number != known_before)
        return spread_all_aspects(pattern);

    if (is_fully_known(pattern))
        for (const d_node *spoke : pattern.spokes())
            wake_instances(*spoke->hub_of());
}

void rigid_placement::wake_instances(const hub_node &relation) {
    g_node &first = *relation.end_1_geometry(), &second = *relation.end_2_geometry();
    // A relation whose whole code is already in its number has nothing left to give. Otherwise the
    // unknown end is woken, or the second when both are known.
    if (is_placed_by_patterns(first) && (relation.code & ~relation.number) != 0 &&
        (knows_place(first) || knows_place(second)))
        wake(knows_place(first) ? second : first);
}

/// Each look walks all instances, and each instance that becomes known asks for another.
bool rigid_placement::may_look_at_instances(const pattern_node &pattern) {
    constexpr int most_looks = 16;
    // The count rises before the comparison, so looks 1 to 16 go ahead and the 17th is refused.
    return ++looks_at_patterns_[&pattern] <= most_looks;
}

void rigid_placement::settle_circular_pattern(pattern_node &ring) {
    if (ring.pattern_determined()) {
        ring.number |= KNOWN_STEP_OR_VALUE;
        return;
    }
    if (!may_look_at_instances(ring))
        return;
    const pattern_pair_walker walker(ring);
    for (const pattern_pair_walker::span &span : walker.spans())
        if (const auto miss = step_missing(*span.first, *span.second, span.steps, *ring.shape)) {
            // Three relations between two known instances have two unknown ones between them. Two
            // relations are needed to place those, so the third can pay for the step. The meeting
            // pays, and the others are remembered so that test_pattern_relation does not judge
            // them by a step they gave.
            use_part(*span.meeting, HUB_DIRECTIONS);
            walker.collect_way(span, relations_giving_steps_);
            // The miss is added to the drawn value: if 3 steps turn by 84 degrees as drawn and the
            // instances show 90, a value of 28 becomes 30 in a ring of positive orientation.
            ring.shape->set_pattern_value(ring.shape->pattern_value() + *miss);
            ring.number |= KNOWN_STEP_OR_VALUE;
            return;
        }
}

void rigid_placement::settle_linear_pattern(pattern_node &row) {
    if (!may_look_at_instances(row))
        return;

    const bool knows_direction = knows(row, KNOWN_DIRECTION);
    const auto settle = [&](vector2 step) {
        touch(row);
        if (!knows_direction)
            make_parallel_nearest(*row.shape, solve_line({}, unit_vector(step)));
        // The projection has a sign, so it holds whichever way the row is drawn: a step of (-10,
        // 0) on a row along (1, 0) gives -10.
        row.shape->set_pattern_value(dot(step, row.shape->direction()));
        row.number |= KNOWN_DIRECTION | KNOWN_STEP_OR_VALUE;
    };
    const pattern_pair_walker walker(row);
    const auto use = [&](const pattern_pair_walker::span &span, hub_code part) {
        use_part(*span.meeting, part);
        walker.collect_way(span, relations_giving_steps_);
    };
    const pattern_pair_walker::span *of_lines = nullptr;
    for (const pattern_pair_walker::span &span : walker.spans()) {
        if (!span.first->is_line()) {
            // Too short a step gives no direction. This also drops a loop that leads back to the
            // instance it started from.
            if (span.step().length() < linear_resolution())
                continue;
            // When the direction of the row is known, only the distance along it is taken, and the
            // direction part stays unused for a later test.
            use(span, knows_direction ? HUB_POSITIONS : HUB_POSITIONS_AND_DIRECTIONS);
            return settle(span.step());
        }
        // The step has a known part across the lines, and lies along the row or has such a part once more.
        const vector2 along = span.first->shape->direction();
        if (!span.first->same_direction_label(*span.second))
            continue;
        // One span of lines gives only the part of the step across them. While the direction of
        // the row is open, the first such span waits for lines that run another way.
        if (!knows_direction && !of_lines) {
            of_lines = &span;
            continue;
        }
        const vector2 other_along =
            knows_direction ? row.shape->direction() : of_lines->first->shape->direction();
        const double sine = cross(along, other_along);
        if (std::abs(sine) < least_meant_difference)
            continue;
        const double other_part = knows_direction ? 0.0 : cross(other_along, of_lines->step());
        // Solves for the vector with both given parts. Lines along (1, 0) with a span step of (3,
        // 2) fix y = 2, lines along (0, 1) with (5, 7) fix x = 5; sine is 1, other_part is -5, and
        // the result is (5, 2).
        const vector2 step = (cross(along, span.step()) * other_along - other_part * along) / sine;
        if (step.length() < linear_resolution())
            continue;
        use(span, HUB_POSITIONS);
        if (!knows_direction)
            use(*of_lines, HUB_POSITIONS);
        return settle(step);
    }
}

void rigid_placement::place_by_pattern(link_end &spoke) {
    hub_node &hub = *spoke.dimension()->hub_of();
    g_node &geometry = *spoke.owner_node();
    const g_node &original = *spoke.other_node(), &pattern = *hub.third_geometry();
    const int steps = spoke_multiplier(*spoke.dimension(), original);
    // A line that already knows its direction keeps it and takes only the offset from the pattern,
    // which leaves the direction part to be tested.
    const hub_code needed =
        geometry.is_line() && knows(geometry, KNOWN_DIRECTION) ? HUB_POSITIONS : HUB_POSITIONS_AND_DIRECTIONS;
    if (!is_placed_by_patterns(geometry) || steps == 0 || knows_place(geometry) || !knows_place(original) ||
        !is_fully_known(pattern) || !has_unused(hub, needed))
        return;

    const image_place image = image_of(original, pattern, steps);
    apply_to_body(geometry, {}, 0);
    if (geometry.is_line())
        make_identical_nearest(*geometry.shape, solve_line(image.position, needed == HUB_POSITIONS
                                                                               ? geometry.shape->direction()
                                                                               : image.direction));
    else
        make_same_position(*geometry.shape, solve_point(image.position));
    // The image gives a circle its centre but not its radius, so only a line becomes known as a
    // whole.
    apply_to_body(geometry, {}, geometry.is_line() ? KNOWN_IDENTITY : KNOWN_POSITION);
    use_part(hub, needed);
}

void rigid_placement::test_pattern_relation(hub_node &hub, findings &found) const {
    const g_node &first = *hub.end_1_geometry(), &second = *hub.end_2_geometry(),
                 &pattern = *hub.third_geometry();
    const int steps = spoke_multiplier(*hub.spokes[0]);
    // Relations that helped to find the step are left out, as they are still needed to place the
    // instances between.
    if (!is_placed_by_patterns(first) || steps == 0 || !knows_place(first) || !knows_place(second) ||
        !is_fully_known(pattern) || relations_giving_steps_.contains(&hub))
        return;

    const image_place image = image_of(first, pattern, steps);
    const bool lies_there =
        first.is_line() ? std::abs(offset_from_line(image.position, *second.shape)) < linear_resolution()
                        : (place_of(second) - image.position).length() < linear_resolution();
    // The absolute value lets a line run either way, and for unit directions the cross product is
    // the sine of the angle between them.
    const bool runs_alike = !first.is_line() || std::abs(cross(image.direction, second.shape->direction())) <
                                                    angular_resolution();
    // Both parts share one verdict: a line with the right offset but the wrong direction fails in
    // each part that is still unused.
    for (const hub_code part : {HUB_DIRECTIONS, HUB_POSITIONS})
        if (has_unused(hub, part))
            found.note(hub, part, lies_there && runs_alike);
}

} // namespace sketch_solver
