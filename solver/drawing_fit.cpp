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

} // namespace

// ==== Finding ====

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
    relation tried{Coincidence, {&first, &second}};
    return std::ranges::any_of(pair_relations, [&](QEB2DCstType type) {
        tried.type = type;
        return is_nearly_drawn(tried);
    });
}

auto drawing_fit::relate(body &first, body &second) -> std::optional<relation> {
    if (relations_.size() > next_update_)
        update();
    for (const QEB2DCstType type : pair_relations) {
        relation wanted{type, {&first, &second}};
        if (!is_nearly_drawn(wanted) ||
            !QEBQZConstraintAnalysis::CheckDefinition(first.element, second.element, type))
            continue;
        // Where something ends at the other, the end is joined first. Then they are to touch there.
        if (type == Tangency || (type == Coincidence && first.is_curve() != second.is_curve()))
            for (const auto &[point, other] : contacts(first, second))
                if (const relation joined{Coincidence, {point, other}};
                    !QEBQZConstraintIterator::AreConstrained(point->element, other->element) && take(joined))
                    return joined;
        if (type == Tangency)
            wanted.ends[2] = joint_of(first, second);
        if (take(wanted))
            return wanted;
    }
    return {};
}

auto drawing_fit::relate(body &first, body &second, body &third) -> std::optional<relation> {
    for (const QEB2DCstType type : {Symmetry, EquidistantPoint})
        if (const relation wanted{type, {&first, &second, &third}};
            is_nearly_drawn(wanted) &&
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
    double effort = 0; // in parts of the error that each coordinate has
    bool says_new = false, repeats = false;
    for (const equation &made : equations_of(wanted)) {
        if (made.terms.empty() && made.gap == 0)
            continue;
        const auto [sum, error] = places_.sum_of(made.terms);
        const double gap = std::abs(sum + made.gap);
        if (error > least_freedom * tolerance_) {
            says_new = true;
            effort = std::hypot(effort, gap / error);
        } else if (gap <= least_freedom * tolerance_) {
            repeats = true;
        } else {
            return verdict::impossible;
        }
    }
    // Points that can part in one direction only are not tied in both: that could repeat a dimension. One of
    // them goes on a curve through the other instead.
    const bool is_between_points =
        wanted.type == Coincidence && !wanted.ends[0]->is_curve() && !wanted.ends[1]->is_curve();
    if (effort > farthest || (says_new && repeats && is_between_points))
        return verdict::impossible;
    return says_new ? verdict::fits : verdict::implied;
}

bool drawing_fit::take(const relation &wanted) {
    const verdict answer = judge(wanted);
    body &first = *wanted.ends[0], &second = *wanted.ends[1];
    if (answer != verdict::impossible && (is_directional(wanted.type) || wanted.type == Coincidence))
        turn_together(first, second);
    if (answer != verdict::impossible && wanted.type == Coincidence && first.shape.kind == second.shape.kind)
        (second.may_move ? second : first).is_repeated = true;
    if (answer == verdict::fits)
        count(wanted);
    return answer == verdict::fits;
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

void drawing_fit::settle(const std::vector<double> &stiffness) {
    // The first step goes along tangents, and the others mend what it misses.
    constexpr int most_steps = 4;
    constexpr double settled = 1e-7; // of the tolerance
    for (int step = 0; step < most_steps; ++step) {
        solve_anew(stiffness);
        if (follow_places() <= settled * tolerance_)
            break;
    }
}

void drawing_fit::redraw() {
    // What has been solved since is more exact than these places.
    if (std::exchange(redrawn_, relations_.size()) == relations_.size())
        return;
    // As in any solve, a radius changes only where nothing else can.
    constexpr double firm = 1e3;
    std::vector<double> stiffness(coordinates_.size(), 1.0);
    for (const body &own : bodies_)
        if (own.radius >= 0)
            stiffness[own.radius] = firm;
    settle(stiffness);

    // But then a circle that is to touch two nearly parallel edges may slide far along them. In all that
    // hangs together with it, the radii give way like the rest.
    const std::vector<int> groups = places_.groups();
    std::unordered_set<int> sliding;
    for (std::size_t i = 0; i < coordinates_.size(); ++i)
        if (const coordinate &own = coordinates_[i]; std::abs(own.present - own.drawn) > farthest * own.slack)
            sliding.insert(groups[i]);
    if (!sliding.empty()) {
        for (std::size_t i = 0; i < coordinates_.size(); ++i)
            if (sliding.contains(groups[i]))
                stiffness[i] = 1;
        settle(stiffness);
    }

    for (const body &own : bodies_)
        // What hangs on a point that is lost has no place here either, and is left to the solver.
        if (own.may_move && is_live(own.element) && own.shape.a.is_finite() && own.shape.b.is_finite()) {
            QEBQZGeometry &geometry = as<QEBQZGeometry>(own.element);
            QEBQZMathTransformation motion = motion_between(simple_shape::of(own.element), own.shape);
            apply_own_motion(geometry, motion);
            if (own.radius >= 0)
                static_cast<QEBQZCircleBd &>(geometry).SetRadius(own.shape.radius, 0);
        }
}

} // namespace sketch_solver
