// Distances that add up: along one direction, and round two figures that are shifted copies of each other.

#include "engine/rules/shared_distances/shared_distance_figures.h"

#include <cmath>

namespace sketch_solver {

namespace {

/// The direction label along which a distance between the two is measured; 0 when it has none.
int shared_distance_direction(const contact_facts &facts, const g_node &first, const g_node &second) {
    if (!first.is_kind(GRX_POINT, GRX_LINE) || !second.is_kind(GRX_POINT, GRX_LINE))
        return 0;
    if (first.is_line() || second.is_line())
        return -(first.is_line() ? first : second).direction_label;
    const g_node *line = facts.line_of(first, second);
    return line ? line->direction_label : 0;
}

/// From one point or line straight to another, as drawn.
vector2 run_between(const g_node &from, const g_node &to) {
    const auto down_to = [](const g_node &line, const g_node &other) {
        return project_point_on_line(place_of(other), *line.shape) - place_of(other);
    };
    if (to.is_line() && !from.is_line())
        return down_to(to, from);
    return from.is_line() ? -down_to(from, to) : place_of(to) - place_of(from);
}

/// Two chains of segments, each parallel to its partner and equally long, so that one chain is the other,
/// shifted. A last pair of parallel lines closes both. Two lengths of a closed polygon follow from the
/// others.
class parallel_ladder {
public:
    /// A corner of each chain.
    struct rung {
        const g_node *left, *right;
    };
    struct step {
        equality lengths;
        const g_node *line;
    };

    parallel_ladder(equal_lengths &lengths, rung start) : lengths_(lengths), start_(start) {}

    bool climb(rung to, step first) {
        passed_ = {start_.left, to.left};
        steps_ = {first};
        return extend_parallel_ladder(to);
    }

private:
    /// The search is made for each pair of a class, so it is kept short.
    static constexpr int most_corners = 24;

    bool extend_parallel_ladder(rung from) {
        for (const stated_distance *left : lengths_.distances_at(*from.left)) {
            const g_node &left_end = left->other_end(*from.left);
            const g_node *line = left->line;
            if (!line || passed_.contains(&left_end) || passed_.size() >= most_corners)
                continue;
            // A chain that does not turn at once would follow a row of equal pitches from each of them.
            if (steps_.size() == 1 && !lines_cross(*line, *steps_[0].line))
                continue;
            const stated_distance *right =
                find_equal_rung(*left, *from.right, place_of(left_end) - place_of(*from.left));
            if (!right)
                continue;
            const rung next{&left_end, &right->other_end(*from.right)};
            passed_.push_back(next.left);
            steps_.push_back({{left->measure, right->measure}, line});
            if (close_at(next) || extend_parallel_ladder(next))
                return true;
            steps_.pop_back();
        }
        return false;
    }

    const stated_distance *find_equal_rung(const stated_distance &left, const g_node &from, vector2 run) {
        for (const stated_distance *right : lengths_.distances_at(from))
            if (right != &left && right->line && right->line->same_direction_label(*left.line) &&
                dot(run, place_of(right->other_end(from)) - place_of(from)) > 0.0 &&
                lengths_.are_equal({left.measure, right->measure}))
                return right;
        return nullptr;
    }

    bool close_at(rung last) {
        const g_node *closing = lengths_.facts.line_of(*last.left, *start_.left);
        if (!closing ||
            shared_distance_direction(lengths_.facts, *last.right, *start_.right) != closing->direction_label)
            return false;
        small_array<equality, 8> reasons;
        for (const step &taken : steps_)
            reasons.push_back(taken.lengths);
        const stated_distance *left = lengths_.distance_between(*last.left, *start_.left);
        const stated_distance *right = lengths_.distance_between(*last.right, *start_.right);
        bool has_pruned =
            left && right &&
            lengths_.prune_equality({left->measure, right->measure}, {reasons.begin(), reasons.end()});

        for (int index = steps_.size() - 1; index >= 0; --index) {
            small_array<equality, 8> others = reasons;
            others.erase(others.begin() + index);
            if (lines_cross(*steps_[index].line, *closing) &&
                lengths_.prune_equality(reasons[index], {others.begin(), others.end()}))
                return true;
        }
        return has_pruned;
    }

    equal_lengths &lengths_;
    rung start_;
    small_array<const g_node *, most_corners> passed_;
    small_array<step, 8> steps_;
};

bool turns_at_an_end(const equal_lengths &lengths, const stated_distance &side) {
    const auto turns = [&side](const stated_distance *next) {
        return next->line && lines_cross(*next->line, *side.line);
    };
    return std::ranges::any_of(lengths.distances_at(*side.first), turns) ||
           std::ranges::any_of(lengths.distances_at(*side.second), turns);
}

} // namespace

distance_sums::distance_sums(equal_lengths &lengths) : lengths_(lengths) {
    for (const stated_distance &distance : lengths.distances())
        for (g_node *end : {distance.first, distance.second})
            if (const auto all = lengths.distances_at(*end); all.size() > 1 && all.front() == &distance)
                collect_at(*end);
}

void distance_sums::collect_at(g_node &middle) {
    const contact_facts &facts = lengths_.facts;
    findings_by_key<1, const stated_distance *> by_direction;
    for (const stated_distance *distance : lengths_.distances_at(middle))
        if (const int direction = shared_distance_direction(facts, middle, distance->other_end(middle)))
            by_direction.add({direction}, distance);

    by_direction.for_each_repetition([&](const stated_distance *one, const stated_distance *other) {
        g_node &first = one->other_end(middle), &second = other->other_end(middle);
        if (first.same_set(second) || shared_distance_direction(facts, first, second) !=
                                          shared_distance_direction(facts, middle, first))
            return false;
        const vector2 out = run_between(middle, first), onwards = run_between(middle, second);
        // Where the two ends are drawn at nearly one place, the drawing does not say which distance is the
        // longer.
        if ((out - onwards).length() < out.length() / 8.0)
            return false;
        if (out.length() < onwards.length())
            std::swap(one, other);
        const stated_distance *total = lengths_.distance_between(first, second);
        sums_.push_back({one->measure, other->measure,
                         total ? total->measure : length{name_distance(lengths_, first, second)},
                         dot(out, onwards) > 0.0});
        return false;
    });
}

/// Of the three equalities between the parts and the totals of two sums, any two imply the third.
void distance_sums::shared_distance_pair_rule() {
    findings_by_key<4, sum> alike;
    for (sum next : sums_) {
        // In a difference the order of the parts is that of the drawing; in a sum it has no meaning.
        if (!next.is_difference && lengths_.value_id(next.longer) < lengths_.value_id(next.shorter))
            std::swap(next.longer, next.shorter);
        alike.add({lengths_.value_id(next.longer), lengths_.value_id(next.shorter),
                   lengths_.value_id(next.total), next.is_difference},
                  next);
    }
    alike.for_each_repetition([this](const sum &one, const sum &other) {
        const equality totals{one.total, other.total}, longer{one.longer, other.longer};
        const equality shorter{one.shorter, other.shorter};
        return lengths_.prune_equality(totals, {longer, shorter}) ||
               lengths_.prune_equality(shorter, {longer, totals}) ||
               lengths_.prune_equality(longer, {shorter, totals});
    });
}

void shared_distance_group_rule(equal_lengths &lengths) {
    findings_by_key<2, const stated_distance *> parallel;
    for (const stated_distance &distance : lengths.distances())
        if (distance.line && distance.connection->is_fully_enabled() && turns_at_an_end(lengths, distance))
            parallel.add({lengths.value_id(distance.measure), distance.line->direction_label}, &distance);

    parallel.for_each_repetition([&lengths](const stated_distance *left, const stated_distance *right) {
        const vector2 run = place_of(*left->second) - place_of(*left->first);
        const bool is_reversed = dot(run, place_of(*right->second) - place_of(*right->first)) < 0.0;
        const parallel_ladder::rung foot{left->first, is_reversed ? right->second : right->first};
        const parallel_ladder::rung head{left->second, is_reversed ? right->first : right->second};
        const parallel_ladder::step first{{left->measure, right->measure}, left->line};
        return lengths.are_equal(first.lengths) && (parallel_ladder(lengths, foot).climb(head, first) ||
                                                    parallel_ladder(lengths, head).climb(foot, first));
    });
}

} // namespace sketch_solver
