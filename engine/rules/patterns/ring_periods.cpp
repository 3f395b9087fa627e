// After how many steps a circular pattern has made a full turn.

#include "engine/base/angles.h"
#include "engine/placement/patterns/pattern_steps.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/patterns/pattern_map.h"
#include "engine/rules/patterns/pattern_rules.h"
#include "engine/rules/symmetry/mirror_map.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <numeric>
#include <unordered_set>

namespace sketch_solver {

namespace {

/// A period that only directions speak for is not taken when instances are drawn further off, on average.
constexpr double largest_misfit = 0.3;

/// The angle by which the drawing turns an instance.
struct drawn_turn {
    int steps;
    double angle;
    double known_but_for; ///< a half or a full turn
};

/// What the relations of one ring say of its period.
class period_search {
public:
    period_search(const pattern_map &patterns, const circular_pattern_node &ring,
                  std::span<const pattern_relation> relations)
        : patterns_(patterns), ring_(ring), radial_orbits_(radial_orbits(patterns, relations)) {
        for (const pattern_relation &relation : relations)
            take(relation);
        for (const auto &[instance, closing] : drawn_at_centre_)
            if (drawn_.empty() || misfit(closing) > largest_misfit)
                centred_.push_back(instance);
            else
                centres_close_ = std::gcd(centres_close_, closing);
    }

    /// What comes back to its place sooner than the ring closes, because it lies at the centre.
    std::span<g_node *const> centred() const { return centred_; }

    /// 0 when there is none.
    step_count period() const {
        if (centres_close_ != 0)
            return std::gcd(centres_close_, has_radial_cycle_ ? 2 * lines_close_ : lines_close_);
        return lines_close_ != 0 ? period_from_lines() : period_from_directions();
    }

private:
    int orbit_of(const g_node &line) const { return patterns_.place_of(line, ring_)->orbit; }

    void take(const pattern_relation &relation) {
        const g_node &first = *relation.first, &second = *relation.second;
        const auto note_turn = [&](vector2 from, vector2 to, double known_but_for) {
            drawn_.push_back({relation.steps, std::atan2(cross(from, to), dot(from, to)), known_but_for});
        };
        const auto foot_of = [&](const g_node &line) {
            return project_point_on_line(place_of(ring_), *line.shape) - place_of(ring_);
        };

        if (relation.moves_centres() && !first.same_position_label(ring_)) {
            const step_count closing =
                patterns_.place_at(pattern_map::label_of_centre(first), ring_)->modulus;
            if (!ring_.are_at_centre(first, second)) {
                centres_close_ = std::gcd(centres_close_, closing);
                note_turn(place_of(first) - place_of(ring_), place_of(second) - place_of(ring_), full_turn);
            } else if (closing != 0) {
                drawn_at_centre_.emplace_back(relation.first, closing);
            }
        }
        if (!relation.moves_directions())
            return;
        // Where nothing says that a line passes through the centre, the drawing does.
        const bool is_radial = !first.is_line() || radial_orbits_.contains(orbit_of(first)) ||
                               ring_.are_at_centre(first, second);
        if (is_radial)
            note_turn(first.shape->direction(), second.shape->direction(), half_turn);
        else
            note_turn(foot_of(first), foot_of(second), full_turn);
        if (const step_count closing = patterns_.place_of(first, ring_)->modulus; closing != 0) {
            lines_close_ = std::gcd(lines_close_, closing);
            has_radial_cycle_ |= is_radial;
        }
        if (const auto cycle = directions_.join(relation, first.direction_label, second.direction_label);
            cycle && cycle->steps != 0)
            direction_cycles_.push_back(*cycle);
    }

    /// How far the instances are drawn from where that period puts them, in the better of the two senses.
    double misfit(step_count period) const {
        double best = std::numeric_limits<double>::max();
        for (const double step : {full_turn / period, -full_turn / period}) {
            double sum = 0.0;
            for (const drawn_turn &each : drawn_)
                sum += std::abs(std::remainder(each.angle - each.steps * step, each.known_but_for));
            best = std::min(best, sum / drawn_.size());
        }
        return best;
    }

    step_count better_of(step_count preferred, step_count other) const {
        return 2.0 * misfit(other) + angular_resolution() < misfit(preferred) ? other : preferred;
    }

    /// A line through the centre is back after half a turn.
    step_count period_from_lines() const {
        return has_radial_cycle_ ? better_of(2 * lines_close_, lines_close_) : lines_close_;
    }

    /// Directions only say that the period divides some number; the drawing shows which divisor it is.
    step_count period_from_directions() const {
        step_count multiple = 0;
        for (const turn &cycle : direction_cycles_)
            multiple = std::gcd(multiple, (cycle.has_quarter ? 4 : 2) * cycle.steps);
        std::vector<step_count> divisors;
        for (step_count divisor = 1; divisor * divisor <= multiple; ++divisor)
            if (multiple % divisor == 0)
                divisors.insert(divisors.end(), {divisor, multiple / divisor});
        std::ranges::sort(divisors, std::greater());

        step_count best = 0;
        for (const step_count period : divisors)
            if (period > 1 && std::ranges::all_of(direction_cycles_, [period](const turn &cycle) {
                    return cycle.phase(period) == 0;
                }))
                best = best == 0 ? period : better_of(best, period);
        return best != 0 && misfit(best) < largest_misfit ? best : 0;
    }

    const pattern_map &patterns_;
    const circular_pattern_node &ring_;

    std::vector<std::pair<g_node *, step_count>> drawn_at_centre_; ///< and after how many steps they are back
    std::vector<g_node *> centred_;
    std::unordered_set<int> radial_orbits_; ///< of lines through the centre
    std::vector<drawn_turn> drawn_;
    step_count centres_close_ = 0;
    step_count lines_close_ = 0; ///< ellipses count too
    bool has_radial_cycle_ = false;
    direction_orbits directions_;
    std::vector<turn> direction_cycles_;
};

/// A line or an ellipse that is its own image has made half turns at least.
bool shorten_period(circular_pattern_node &ring, const pattern_relation &relation) {
    const step_count twice = 2 * std::abs(static_cast<step_count>(relation.steps));
    if (!relation.moves_directions() || !relation.first->same_set(*relation.second) ||
        ring.same_step(twice, 0))
        return false;
    ring.merge_multiplier(twice);
    return true;
}

} // namespace

bool rule_circular_pattern_once(graph_contents &graph) {
    bool changed = false;
    for (g_node *pattern : distinct_geometries(graph, &g_node::is_pattern_node))
        if (circular_pattern_node *ring = pattern->as_circular_pattern())
            changed |= ring->resolve();
    return changed;
}

bool detect_circular_periods(graph_contents &graph) {
    bool changed = false;
    std::vector<pattern_relation> open;
    for (const pattern_relation &relation : enabled_pattern_relations(graph)) {
        circular_pattern_node *ring = relation.pattern->as_circular_pattern();
        if (ring && ring->divisor != 0)
            changed |= shorten_period(*ring, relation);
        else if (ring)
            open.push_back(relation);
    }
    if (open.empty())
        return changed;

    // Relations are only added once all rings have been searched, since each gives new labels.
    const pattern_map patterns(graph);
    std::vector<std::pair<g_node *, g_node *>> concentric;
    const auto ring_of = [](const pattern_relation &relation) { return relation.pattern->rigid_label; };
    std::ranges::stable_sort(open, {}, ring_of);
    for (auto first = open.begin(), last = first; first != open.end(); first = last) {
        last = std::ranges::upper_bound(open, ring_of(*first), {}, ring_of);
        circular_pattern_node &ring = *first->pattern->as_circular_pattern();
        const period_search search(patterns, ring, {first, last});
        for (g_node *instance : search.centred())
            concentric.emplace_back(instance, ring.defining_node);
        const step_count period = search.period();
        if (period != 0 && period <= std::numeric_limits<int>::max()) {
            ring.merge_multiplier(period);
            changed = true;
        }
    }
    for (const auto &[instance, centre] : concentric)
        changed |= add_implied_relation(graph, *instance, GRX_CONCENTRIC, *centre);
    return changed;
}

} // namespace sketch_solver
