// Finding relations, and redrawing what they move.

#include "solver/drawing_fit.h"

#include "model/QEBQZCircleBd.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZOffsetCurveBd.h"
#include "model/QEBQZTolerance.h"
#include "solver/QEBQZConstraintAnalysis.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/element_queries.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>
#include <utility>

namespace sketch_solver {

using enum QEB2DCstType;

namespace {

/// From the strongest on.
constexpr QEB2DCstType pair_relations[] = {Coincidence, Concentricity, Parallelism, Perpendicularity,
                                           Tangency};

bool is_directional(QEB2DCstType type) { return type == Parallelism || type == Perpendicularity; }

/// A spline may be led through the centre of a hole, but its inner points lie near other curves by chance.
bool meet_by_chance(const drawing_fit::body &first, const drawing_fit::body &second) {
    return (first.only_shapes_curves && second.is_curve()) || (second.only_shapes_curves && first.is_curve());
}

/// Two offsets of curves that meet lie to each other as these do, and follow them.
bool follow_sources(const QEBQZElementH &first, const QEBQZElementH &second, double tolerance) {
    return is_a(first, QEBQZOffsetCurveBd_Type) && is_a(second, QEBQZOffsetCurveBd_Type) &&
           QEBQZConstraintAnalysis::Measure(Distance, source_of(first), source_of(second)) <= tolerance;
}

/// Turns the line `from` onto `to`, and takes its first point along.
QEBQZMathTransformation motion_between(const simple_shape &from, const simple_shape &to) {
    const double c = dot(from.direction(), to.direction()), s = cross(from.direction(), to.direction());
    const double rows[3][3] = {{c, -s, to.a.x - c * from.a.x + s * from.a.y},
                               {s, c, to.a.y - s * from.a.x - c * from.a.y},
                               {0, 0, 1}};
    QEBQZMathTransformation motion;
    motion.SetTransfoH(rows);
    return motion;
}

/// How far the equations of one relation are from holding. Their errors vary together: what slides along a
/// slanted line can move in both coordinates, but not in each for itself.
struct joint_gaps {
    std::vector<int> open;
    std::array<double, 3> sizes{};
    std::array<std::array<double, 3>, 3> covariances{};
    std::array<elastic_places::estimate, 3> sums;

    joint_gaps(elastic_places &places, const auto &equations) {
        for (int k = 0; k < 3; ++k)
            if (!equations[k].terms.empty() || equations[k].gap != 0)
                add(k, places.sum_of(equations[k].terms), equations[k].gap);
    }
    void add(int added, const elastic_places::estimate &sum, double gap) {
        sums[added] = sum;
        open.push_back(added);
        sizes[added] = sum.value + gap;
        for (const int i : open)
            covariances[added][i] = covariances[i][added] = elastic_places::covariance(sum, sums[i]);
    }
    int loosest() const {
        return *std::ranges::max_element(open, {}, [this](int i) { return covariances[i][i]; });
    }
    double error(int i) const { return std::sqrt(covariances[i][i]); }
    /// From now on the equation holds, and the others tell only what it leaves open.
    void close(int closed) {
        std::erase(open, closed);
        for (const int other : open) {
            const double part = covariances[other][closed] / covariances[closed][closed];
            sizes[other] -= part * sizes[closed];
            for (const int i : open)
                covariances[other][i] -= part * covariances[closed][i];
        }
    }
    /// Closes all that can vary by more than this. Answers the effort, in parts of the error that each
    /// coordinate has.
    double close_loose(double least) {
        double effort = 0;
        while (!open.empty() && error(loosest()) > least) {
            const int next = loosest();
            effort = std::hypot(effort, sizes[next] / error(next));
            close(next);
        }
        return effort;
    }
};

} // namespace

// ==== Finding ====

bool drawing_fit::relation::is_dimension() const {
    return type == Distance || type == Length || type == Radius || type == Angle;
}

bool drawing_fit::is_nearly_drawn(const relation &given) const {
    if (is_directional(given.type) && given.ends[0]->direction == given.ends[1]->direction)
        return false;
    if (given.type == Coincidence && meet_by_chance(*given.ends[0], *given.ends[1]) &&
        !is_meant_to_meet(given))
        return false;
    const auto gaps = drawn_gaps(given);
    return gaps && std::ranges::all_of(*gaps, [&](double gap) { return std::abs(gap) <= tolerance_; });
}

bool drawing_fit::is_meant_to_meet(const relation &given) const {
    const auto gaps = drawn_gaps(given);
    return gaps && !are_apart(*given.ends[0], *given.ends[1]) && std::ranges::all_of(*gaps, [](double gap) {
               return std::abs(gap) <= QEBQZTolerance::GetResolution();
           });
}

bool drawing_fit::are_apart(const body &first, const body &second) const {
    const QEBQZMathVector margin(tolerance_, tolerance_);
    const QEBQZMathBox around_first(first.extent.GetLow() - margin, first.extent.GetHigh() + margin);
    return !around_first.IsIntersecting(second.extent);
}

bool drawing_fit::may_relate(body &first, body &second) const {
    if (!first.is_known() || !second.is_known()) {
        const bool only_touch = first.is_free_form || second.is_free_form;
        return !meet_by_chance(first, second) && !(only_touch && are_apart(first, second)) &&
               !follow_sources(first.element, second.element, tolerance_);
    }
    if (first.is_repeated || second.is_repeated)
        return false;
    const simple_shape &one = first.shape, &other = second.shape;
    if (!one.is_line() && !other.is_line() &&
        (other.a - one.a).length() > one.radius + other.radius + tolerance_)
        return false;
    relation tried{Coincidence, {&first, &second}};
    return std::ranges::any_of(pair_relations, [&](QEB2DCstType type) {
        tried.type = type;
        return is_nearly_drawn(tried);
    });
}

auto drawing_fit::relate(body &first, body &second) -> std::optional<relation> {
    // So seldom that all solves of a group together cost little more than the last.
    constexpr double least_change = 1.0 / 16;
    solve_groups_of({Coincidence, {&first, &second}}, least_change);
    const bool can_share_centre = !first.shape.is_line() && !second.shape.is_line() &&
                                  (second.shape.a - first.shape.a).length() <= farthest * tolerance_;
    for (const QEB2DCstType type : pair_relations) {
        relation wanted{type, {&first, &second}};
        if (!is_nearly_drawn(wanted) ||
            !QEBQZConstraintAnalysis::CheckDefinition(first.element, second.element, type))
            continue;
        if (type == Tangency)
            wanted.ends[2] = joint_of(first, second);
        const bool is_drawn = type == Tangency && holds(wanted, exactly);
        // Where something ends at the other, the end is joined first. Then they are to touch there. But what
        // touches already does not give way to an end that only lies near.
        if (type == Tangency || (type == Coincidence && first.is_curve() != second.is_curve()))
            for (const auto &[point, other] : contacts(first, second))
                if (const relation joined{Coincidence, {point, other}};
                    (!is_drawn || holds(joined, exactly)) &&
                    !QEBQZConstraintIterator::AreConstrained(point->element, other->element) && take(joined))
                    return joined;
        // Circles that can share their centre are not meant to touch, but one arc may run into another.
        if (type == Tangency && !wanted.ends[2] && can_share_centre)
            break;
        if (take(wanted))
            return wanted;
        // Where they nearly do so, that has no direction either.
        if (type == Concentricity)
            break;
    }
    return {};
}

auto drawing_fit::relate(body &first, body &second, body &third) -> std::optional<relation> {
    // Where two of the three meet, equal distances are no more than that.
    const auto meet = [&](body &one, body &other) { return is_nearly_drawn({Coincidence, {&one, &other}}); };
    const bool are_met = meet(first, second) || meet(first, third);
    for (const QEB2DCstType type : {Symmetry, EquidistantPoint})
        if (const relation wanted{type, {&first, &second, &third}};
            !(type == EquidistantPoint && are_met) && is_nearly_drawn(wanted) &&
            QEBQZConstraintAnalysis::CheckDefinition(first.element, second.element, third.element, type) &&
            take(wanted))
            return wanted;
    return {};
}

/// The points that constraints put on one of the two and that lie near the other, and that other.
auto drawing_fit::contacts(body &first, body &second) -> std::vector<std::pair<body *, body *>> {
    std::vector<std::pair<body *, body *>> found;
    for (const auto &[one, other] : {std::pair(&first, &second), std::pair(&second, &first)})
        for (QEBQZConstraintIterator constraint(one->element); constraint();)
            if (is_relimitation(constraint->GetCstType()) || constraint->GetCstType() == Coincidence)
                for (const QEBQZElementH &end : {constraint->GetElem1(), constraint->GetElem2()})
                    if (is_point(end) && end != one->element && end != other->element &&
                        is_nearly_drawn({Coincidence, {&body_of(end), other}}))
                        found.emplace_back(&body_of(end), other);
    return found;
}

/// A point that lies on both curves for certain, or null.
auto drawing_fit::joint_of(body &first, body &second) -> body * {
    for (const auto &[point, curve] : contacts(first, second))
        if (judge({Coincidence, {point, curve}}) == verdict::implied)
            return point;
    return nullptr;
}

auto drawing_fit::judge(const relation &wanted) -> verdict {
    joint_gaps gaps(places_, equations_of(wanted));
    const std::size_t all = gaps.open.size();
    const double effort = gaps.close_loose(least_freedom * tolerance_);
    double contradiction = 0;
    for (const int repeated : gaps.open)
        contradiction = std::max(contradiction, std::abs(gaps.sizes[repeated]));
    if (contradiction > least_freedom * tolerance_ || effort > farthest)
        return verdict::impossible;
    // What agrees but for the errors of the equations agrees to the last digit once they are made anew.
    if (contradiction > exactly * tolerance_)
        return solve_groups_of(wanted, 0) ? judge(wanted) : verdict::impossible;
    if (gaps.open.size() == all)
        return verdict::implied;
    const bool is_between_points = !wanted.ends[0]->shape.is_line() && !wanted.ends[1]->shape.is_line();
    const bool repeats_x = std::ranges::count(gaps.open, 0) > 0,
               repeats_y = std::ranges::count(gaps.open, 1) > 0;
    if (!is_between_points || repeats_x == repeats_y)
        return verdict::fits;
    // Points that can part in one direction only are not tied in both: that could repeat a dimension. One of
    // them goes on a curve through the other instead. A centre cannot.
    return wanted.type == Concentricity && !repeats_size(wanted) ? verdict::fits : verdict::impossible;
}

/// Whether the centres could part in both directions if nothing had a given size.
bool drawing_fit::repeats_size(const relation &concentricity) {
    if (concentricity.ends[0]->is_in_set || concentricity.ends[1]->is_in_set)
        return true;
    std::unordered_set<const group *> sized;
    for (const int unknown : unknowns_of(concentricity.ends))
        if (const group *own = coordinates_[unknown].own_group;
            std::ranges::any_of(own->relations, &relation::is_dimension))
            sized.insert(own);
    for (const group *own : sized)
        solve_anew(*own, 1, false);
    joint_gaps gaps(places_, equations_of(concentricity));
    gaps.close_loose(least_freedom * tolerance_);
    for (const group *own : sized)
        solve_anew(*own, 1);
    return gaps.open.empty();
}

bool drawing_fit::relation::says_the_same_as(const relation &other) const {
    return type == other.type && ends[2] == other.ends[2] &&
           std::ranges::is_permutation(std::span(ends).first(2), std::span(other.ends).first(2));
}

bool drawing_fit::take(const relation &wanted) {
    if (std::ranges::any_of(refused_, [&](const relation &known) { return known.says_the_same_as(wanted); }))
        return false;
    const verdict answer = judge(wanted);
    body &first = *wanted.ends[0], &second = *wanted.ends[1];
    if (answer == verdict::impossible)
        return false;
    if (answer == verdict::fits)
        count(wanted);
    if (is_directional(wanted.type) || wanted.type == Coincidence)
        turn_together(first, second);
    if (wanted.type == Coincidence && first.shape.kind == second.shape.kind)
        (second.may_move ? second : first).is_repeated = true;
    return answer != verdict::implied;
}

void drawing_fit::turn_together(const body &first, const body &second) {
    if (!first.shape.is_line() || !second.shape.is_line())
        return;
    const body *leader = first.direction, *follower = second.direction;
    if (!follower)
        std::swap(leader, follower);
    for (body &own : bodies_)
        if (own.direction == follower)
            own.direction = leader;
}

// ==== Moving ====

void drawing_fit::redraw() {
    const auto slides = [&](int i) {
        const coordinate &own = coordinates_[i];
        return std::abs(own.present - own.drawn) > farthest * own.slack;
    };
    std::unordered_set<const group *> changed;
    for (group &own : groups_) {
        // What has been solved since is more exact than these places.
        if (own.relations.empty() || std::exchange(own.is_redrawn, true))
            continue;
        changed.insert(&own);
        // As in any solve, a radius changes only where nothing else can. But then a circle that is to touch
        // two nearly parallel edges may slide far along them.
        constexpr double firm = 1e3;
        settle(own, firm);
        if (std::ranges::any_of(own.unknowns, slides) || faults_of(own, loosely) > own.given_faults) {
            return_to_proven_places(own);
            settle(own, 1);
        }
        solve(own);
    }
    const auto has_changed = [&](const body &own) {
        return std::ranges::any_of(unknowns_of(std::array{&own}),
                                   [&](int i) { return changed.contains(coordinates_[i].own_group); });
    };

    for (const body &own : bodies_)
        // What hangs on a point that is lost has no place here either, and is left to the solver.
        if (own.may_move && !own.is_in_set && is_live(own.element) && own.shape.a.is_finite() &&
            own.shape.b.is_finite() && has_changed(own)) {
            QEBQZGeometry &geometry = as<QEBQZGeometry>(own.element);
            QEBQZMathTransformation motion = motion_between(simple_shape::of(own.element), own.shape);
            apply_own_motion(geometry, motion);
            if (own.radius >= 0)
                static_cast<QEBQZCircleBd &>(geometry).SetRadius(own.shape.radius, 0);
        }
    // A set keeps its shape to the last digit.
    for (rigid_set &set : sets_) {
        if (set.members.empty() || !has_changed(*set.members.front()))
            continue;
        const simple_shape frame = present_frame(set);
        QEBQZMathTransformation motion = motion_between(std::exchange(set.shown, frame), frame);
        for (const body *member : set.members)
            if (is_live(member->element))
                apply_own_motion(as<QEBQZGeometry>(member->element), motion);
    }
}

bool drawing_fit::is_thrown(double slacks) const {
    return std::ranges::any_of(bodies_, [&](const body &own) { return is_thrown(own, slacks); });
}

bool drawing_fit::is_thrown(const body &own, double slacks) const {
    if (!own.is_known() || !is_free(own.element))
        return false;
    const simple_shape now = simple_shape::of(own.element);
    const double reach = slacks * std::max(tolerance_, coordinates_[own.a].slack);
    return std::max((now.a - own.shape.a).length(), (now.b - own.shape.b).length()) > reach;
}

} // namespace sketch_solver
