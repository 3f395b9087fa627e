// Where the geometry may go, and the equations that hold it.

#include "solver/drawing_fit.h"

#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZConicBd.h"
#include "model/QEBQZSet.h"
#include "model/QEBQZTolerance.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/element_queries.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <unordered_set>
#include <utility>

namespace sketch_solver {

using enum QEB2DCstType;

// ==== Geometry ====

namespace {

/// Whether it is a point inside the curves that depend on it, like a control point of a spline.
bool only_shapes_curves(const QEBQZElementH &element) {
    // One curve that ends here, or one dependent that is no bounded curve, is enough to say no.
    // The flag is only set after a pass without such a find, so a point on which nothing depends
    // gives false too.
    if (!is_point(element))
        return false;
    const QEBQZMathPoint &place = as<QEBQZCartesianPoint>(element).GetPoint();
    const auto ends_here = [&](const QEBQZCurveBd &curve) {
        return std::min(place.DistanceTo(curve.GetBegin()), place.DistanceTo(curve.GetEnd())) <=
               QEBQZTolerance::GetResolution();
    };
    bool shapes_any = false;
    for (QEBQZConstraintIterator tie(element); tie(Dependence); shapes_any = true)
        if (!is_bounded_curve(tie->GetElem1()) || ends_here(as<QEBQZCurveBd>(tie->GetElem1())))
            return false;
    return shapes_any;
}

QEBQZMathBox extent_of(const QEBQZElementH &element, const simple_shape &drawn) {
    // What is no live bounded curve keeps this box, which is just its first point.
    double low[2] = {drawn.a.x, drawn.a.y}, high[2] = {drawn.a.x, drawn.a.y};
    if (is_live(element) && is_bounded_curve(element))
        as<QEBQZCurveBd>(element).GetRangeBox(low, high);
    return {QEBQZMathPoint(low), QEBQZMathPoint(high)};
}

/// Neither a line nor a conic.
bool is_free_form(const QEBQZElementH &element) {
    return is_bounded_curve(element) && !is_bounded_line(element) && !is_kind_of(element, QEBQZConicBd_Type);
}

} // namespace

drawing_fit::drawing_fit(const QEBListValQEBQZGeometryH &movable, const QEBListValQEBQZGeometryH &references,
                         double tolerance, double angular_tolerance,
                         const std::vector<QEBQZConstraintH> &undecided)
    : tolerance_(tolerance), angular_tolerance_(angular_tolerance) {
    // The first add of an element decides its slack. As references come first, one that is also
    // listed as movable stays, and so does a point that limits both a reference and a movable
    // line.
    for (const QEBQZGeometryH &reference : references)
        add(reference, 0);
    // What much hangs on, the circles and the first of all, comes last: the equations then stay short.
    for (const bool circles : {false, true})
        for (int position = movable.Size(); position >= 1; --position)
            if (is_a(movable[position], QEBQZCircleBd_Type) == circles)
                add(movable[position], tolerance);
    add_members();
    // Reading the constraints below can append more bodies. Those come without slack, so the loops
    // stop at what is there now.
    const std::size_t listed = bodies_.size();
    for (std::size_t i = 0; i < listed; ++i)
        if (bodies_[i].is_known())
            loosen_ends(bodies_[i]);

    std::unordered_set<const QEBQZObject *> met;
    // A constraint is met from each body that it touches, but must count once. Entering the
    // undecided ones beforehand leaves them out by the same test.
    for (const QEBQZConstraintH &left_out : undecided)
        met.insert(left_out.Get());
    std::vector<relation> existing;
    for (std::size_t i = 0; i < listed; ++i)
        if (bodies_[i].may_move)
            for (QEBQZConstraintIterator constraint(bodies_[i].element); constraint();)
                if (met.insert(constraint.GetReference().Get()).second)
                    if (const auto given = existing_relation(*constraint.operator->()))
                        existing.push_back(*given);
    // Reading the constraints may have held a member, which then holds its whole set, so binding
    // waits until here. It also replaces the members' unknowns by those of the set, so the groups
    // can only be formed afterwards.
    for (rigid_set &set : sets_)
        bind(set);
    form_groups();
    // By then it shows which points are on both curves.
    std::ranges::stable_partition(existing, [](const relation &given) { return given.type != Tangency; });
    for (relation &given : existing) {
        // The mark is on the relation and not on its group, so the first update still checks
        // whether the existing relations hold together.
        given.is_proven = true;
        if (given.type == Tangency)
            given.ends[2] = joint_of(*given.ends[0], *given.ends[1]);
        if (given.ends[1] && !given.ends[2])
            turn_together(*given.ends[0], *given.ends[1]);
        count(given);
    }
}

auto drawing_fit::add(const QEBQZElementH &element, double slack) -> body & {
    // A known body is returned as it is, whatever slack is asked for now.
    if (const auto known = body_of_.find(element.Get()); known != body_of_.end())
        return *known->second;
    body own{element, simple_shape::of(element)};
    const simple_shape &drawn = own.shape;
    const bool is_endless = (drawn.b - drawn.a).length() >= beyond_drawings();
    if (is_endless || !is_live(element) || (slack > 0 && !takes_motion(as<QEBQZGeometry>(element))))
        slack = 0;

    // The ends of a line in a set can slide along it, but it does not follow them.
    const bool leads_ends = active_set_of(element).IsNull();
    const auto end_point = [&](QEB2DCstType type, vector2 place) {
        const QEBQZElementH limit =
            leads_ends ? QEBQZElementH(QEBQZConstraintIterator::Find(element, type)) : QEBQZElementH();
        // With a limiting point the line takes over the index of its coordinates, so moving the
        // point moves every line that ends there, and no equation is needed. Without one the end
        // gets coordinates of its own.
        return limit.IsNull() ? add_point(place, slack) : add(as<QEBQZConstraint>(limit).GetElem2(), slack).a;
    };
    if (drawn.is_line()) {
        own.a = end_point(RelimitBegin, drawn.a);
        own.b = end_point(RelimitEnd, drawn.b);
    } else if (drawn.kind != simple_shape::form::other) {
        // A point or the centre of a circle serves as both ends. Other kinds keep -1, by which
        // is_known tells them apart.
        own.a = own.b = add_point(drawn.a, slack);
    }
    if (drawn.kind == simple_shape::form::circle) {
        own.radius = static_cast<int>(coordinates_.size());
        coordinates_.push_back({drawn.radius, slack, drawn.radius, -1, true});
    }
    own.limits = {own.a, own.b};
    body &added = bodies_.emplace_back(own);
    added.may_move = slack > 0;
    // This has to point to the stored body, not to the local one that was copied. The deque keeps
    // that address valid when more are added.
    added.direction = added.may_move ? &added : nullptr;
    added.extent = extent_of(element, drawn);
    added.is_free_form = is_free_form(element);
    added.only_shapes_curves = only_shapes_curves(element);
    body_of_.emplace(element.Get(), &added);
    join_groups(added);
    return added;
}

// The y always follows its x, as present_point and coordinates_of reach it by adding one.
int drawing_fit::add_point(vector2 place, double slack) {
    coordinates_.push_back({place.x, slack, place.x});
    coordinates_.push_back({place.y, slack, place.y});
    return static_cast<int>(coordinates_.size()) - 2;
}

/// A point has fewer, and repeats the first.
std::array<int, 5> drawing_fit::coordinates_of(const body &own) {
    // The repeats do no harm, since unknowns_of drops them and setting a slack twice gives the
    // same. An unknown kind would give negative indices, so callers test is_known first.
    return {own.a, own.a + 1, own.b, own.b + 1, own.radius < 0 ? own.a : own.radius};
}

/// The ends of a long line move far when it turns a little.
void drawing_fit::loosen_ends(const body &line) {
    for (const int i : coordinates_of(line))
        if (double &slack = coordinates_[i].slack; slack > 0)
            slack = std::max(slack, angular_tolerance_ * (line.shape.b - line.shape.a).length());
}

// Only works before the groups are formed: a coordinate that already has one would stay among its
// unknowns. For a line this also fixes the points whose coordinates it shares.
void drawing_fit::hold(body &held) {
    held.may_move = false;
    held.direction = nullptr;
    if (held.is_known())
        for (const int i : coordinates_of(held))
            coordinates_[i].slack = 0;
}

/// A set moves as a whole, also if not all of it is listed.
void drawing_fit::add_members() {
    std::unordered_set<const QEBQZObject *> met;
    // Adding members lengthens the list that is walked here, so its size is taken beforehand.
    const std::size_t listed = bodies_.size();
    for (std::size_t i = 0; i < listed; ++i) {
        const QEBQZElementH own_set = active_set_of(bodies_[i].element);
        if (own_set.IsNull() || !met.insert(own_set.Get()).second)
            continue;
        rigid_set &added = sets_.emplace_back();
        const QEBQZSet &set = as<QEBQZSet>(own_set);
        for (int member = 1; member <= set.GetNumberOfGeometries(); ++member)
            if (QEBQZGeometryH geometry; SUCCEEDED(set.GetGeometry(member, geometry)))
                added.members.push_back(&add(geometry, tolerance_));
    }
}

/// From now on its members have no freedom of their own. If one stays, all do.
void drawing_fit::bind(rigid_set &set) {
    if (!std::ranges::all_of(set.members, &body::may_move)) {
        for (body *member : set.members)
            hold(*member);
        set.members.clear();
        return;
    }
    QEBQZMathBox extent = set.members.front()->extent;
    // No coordinate is added in the loop below, so the middle really lands at this index, with its
    // y and the turn right behind it.
    set.middle = static_cast<int>(coordinates_.size());
    for (body *member : set.members) {
        member->is_in_set = true;
        member->direction = set.members.front();
        extent.AddInside(member->extent.GetLow());
        extent.AddInside(member->extent.GetHigh());
        if (!member->is_known())
            continue;
        for (const int i : coordinates_of(*member)) {
            // Without slack the members' coordinates are no unknowns any more. They keep their
            // drawn values, and the index of the middle leads to the three that move them.
            coordinates_[i].slack = 0;
            coordinates_[i].set = set.middle;
        }
    }
    double left = 0, right = 0, bottom = 0, top = 0;
    extent.GetExtremities(left, right, bottom, top);
    const double reach = std::hypot(right - left, top - bottom) / 2;
    add_point({(left + right) / 2, (bottom + top) / 2}, tolerance_);
    // A small set may turn farther, until its rim moves by the tolerance: 0.1 over a reach of 5
    // allows 0.02 radians, even if the angular tolerance is 0.01. A set without extent falls back
    // on the angular one.
    coordinates_.push_back({0, std::max(angular_tolerance_, reach > 0 ? tolerance_ / reach : 0), 0});
    set.shown = present_frame(set);
}

vector2 drawing_fit::present_point(int first) const {
    const coordinate &x = coordinates_[first], &y = coordinates_[first + 1];
    if (x.set < 0)
        return {x.present, y.present};
    // A member is carried from its drawn place each time, so the set keeps its form exactly. If
    // the middle goes from (10, 10) to (11, 10) and turns by 90 degrees, a point drawn at (12, 10)
    // has the arm (2, 0) and comes to lie at (11, 12).
    const coordinate *middle = &coordinates_[x.set];
    const double c = std::cos(middle[2].present), s = std::sin(middle[2].present);
    const vector2 arm{x.drawn - middle[0].drawn, y.drawn - middle[1].drawn};
    return {middle[0].present + c * arm.x - s * arm.y, middle[1].present + s * arm.x + c * arm.y};
}

simple_shape drawing_fit::present_frame(const rigid_set &set) const {
    const vector2 middle = present_point(set.middle);
    const double turn = coordinates_[set.middle + 2].present;
    return {simple_shape::form::line, middle, middle + vector2{std::cos(turn), std::sin(turn)}};
}

simple_shape drawing_fit::present_shape(const body &own) const {
    if (!own.is_known())
        return {};
    return {own.shape.kind, present_point(own.a), present_point(own.b),
            own.radius < 0 ? 0.0 : coordinates_[own.radius].present};
}

// ==== What counts ====

auto drawing_fit::existing_relation(const QEBQZConstraint &constraint) -> std::optional<relation> {
    // A measured value follows the geometry and holds nothing.
    if (constraint.GetCstMode() == QEB2DCstMode::Measured)
        return {};
    const QEB2DCstType type = constraint.GetCstType();
    if (type == SetDependence)
        return {};
    const bool is_directed = type == Distance || type == Length, is_limit = is_relimitation(type);
    // A limit counts as its point lying on the curve.
    relation given{is_limit ? Coincidence : type, {}};
    const QEBQZElementH elements[] = {constraint.GetElem1(), constraint.GetElem2(),
                                      is_directed ? constraint.GetDirection() : constraint.GetElem3()};
    for (int i = 0; i < 3; ++i)
        given.ends[i] = elements[i].IsNull() ? nullptr : &body_of(elements[i]);

    // A line goes along with the points that limit it, if it may. One in a set runs through them.
    if (is_limit && given.ends[0]->shape.is_line() && active_set_of(given.ends[0]->element).IsNull()) {
        // The point may have been added with slack of its own. As the line shares its coordinates,
        // it would drag along a line that has to stay.
        if (!given.ends[0]->may_move)
            hold(*given.ends[1]);
        return {};
    }
    if (is_limit)
        given.ends[0]->limits[type == RelimitEnd] = given.ends[1]->a;
    const bool are_known =
        std::ranges::all_of(given.ends, [](const body *end) { return !end || end->is_known(); });
    if (const auto value = drawn_gaps(given); value && are_known) {
        // All has been solved, but a point may have been put on the end of an arc just now.
        if (!is_limit)
            given.value = *value;
        return given;
    }
    // What it does is not known here, so all that it touches stays. But a free curve, like a spline at the
    // end of a line, goes along with what is loose. It does not turn along if its direction is given.
    const bool turns = type == Parallelism || type == Perpendicularity || type == Angle;
    const bool can_follow = std::ranges::any_of(given.ends, [&](const body *end) {
        return end && !end->is_known() && is_bounded_curve(end->element) && is_free(end->element) &&
               !(turns && has_given_direction(end->element));
    });
    // Even where a free curve can follow, an end that is already well defined is held.
    for (body *end : given.ends)
        if (end && (!can_follow || end->element->GetDiagnostic() == QEB2DCstDiag::WellDefined))
            hold(*end);
    return {};
}

auto drawing_fit::drawn_gaps(const relation &given) const -> std::optional<gap_array> {
    // Stands in for an end that is not there. It is declared outside the lambda because that
    // returns a reference to it.
    const simple_shape none;
    const auto shape = [&](int i) -> const simple_shape & {
        return given.ends[i] ? given.ends[i]->shape : none;
    };
    // The last argument is the arm on which a turn by the angular tolerance moves a point by the
    // tolerance: 0.1 / 0.01 = 10.
    return gaps_of(given.type, shape(0), shape(1), shape(2), tolerance_ / angular_tolerance_);
}

auto drawing_fit::present_gaps(const relation &given) const -> gap_array {
    // The shapes are made from the coordinates and not read from the bodies, as equations_of
    // shifts coordinates without updating any body. The relation must be one for which gaps_of has
    // an answer, as this is not tested again.
    const auto shape = [&](int i) { return given.ends[i] ? present_shape(*given.ends[i]) : simple_shape(); };
    gap_array gaps = *gaps_of(given.type, shape(0), shape(1), shape(2), tolerance_ / angular_tolerance_);
    for (int k = 0; k < 3; ++k)
        gaps[k] -= given.value[k];
    return gaps;
}

std::vector<int> drawing_fit::unknowns_of(std::span<const body *const> bodies) const {
    std::vector<int> found;
    for (const body *own : bodies)
        if (own && own->is_known())
            for (const int i : coordinates_of(*own)) {
                // However many coordinates a member has, it depends on the same three unknowns:
                // with the middle at 40 these are 40, 41 and 42. Other coordinates without slack
                // give none.
                if (const int set = coordinates_[i].set; set >= 0)
                    found.insert(found.end(), {set, set + 1, set + 2});
                else if (coordinates_[i].slack > 0)
                    found.push_back(i);
            }
    std::ranges::sort(found);
    const auto repeated = std::ranges::unique(found);
    found.erase(repeated.begin(), repeated.end());
    return found;
}

/// Linear about the present places.
auto drawing_fit::equations_of(const relation &given) -> std::array<equation, 3> {
    std::array<equation, 3> made;
    const gap_array now = present_gaps(given);
    for (int k = 0; k < 3; ++k)
        made[k].gap = now[k];
    for (const int column : unknowns_of(given.ends)) {
        coordinate &own = coordinates_[column];
        // Each unknown is shifted both ways and put back before the next, so every factor is taken
        // about the same present places. Dividing by twice the step gives the change for one whole
        // slack.
        constexpr double step = 0.01; // of the slack, either way
        const double present = own.present;
        own.present = present - step * own.slack;
        const gap_array before = present_gaps(given);
        own.present = present + step * own.slack;
        const gap_array after = present_gaps(given);
        own.present = present;
        for (int k = 0; k < 3; ++k)
            if (const double factor = (after[k] - before[k]) / (2 * step); factor != 0.0) {
                made[k].terms.emplace_back(column, factor);
                // Moves the origin from the present to the drawn place. For a gap of x - 12, drawn
                // at 10 with slack 0.5 and now at 10.2, the factor is 0.5 and the gap becomes -1.8
                // - 0.5 * 0.4 = -2. That gives 4 slacks, and 10 + 4 * 0.5 = 12.
                made[k].gap -= factor * (present - own.drawn) / own.slack;
            }
    }
    return made;
}

void drawing_fit::count(relation given) {
    const std::vector<int> unknowns = unknowns_of(given.ends);
    // Where nothing can move there is nothing to solve, and the relation is not kept in any group.
    if (unknowns.empty())
        return;
    std::array<equation, 3> made = equations_of(given);
    for (int k = 0; k < 3; ++k) {
        const bool is_exact = std::abs(made[k].gap) <= exactly * tolerance_;
        const double least = (is_exact ? least_exact_freedom : least_freedom) * tolerance_;
        // An equation whose sum can hardly vary any more is implied by those before. With a
        // tolerance of 0.1 the limit is 0.003, or 0.00001 where the gap is zero but for rounding.
        // Each new one is fixed at once, so the next of the same relation is judged with it.
        given.is_new[k] = places_.sum_of(made[k].terms).error() > least;
        if (given.is_new[k])
            places_.fix(std::move(made[k].terms), -made[k].gap);
    }
    group &own = join(unknowns);
    own.relations.push_back(given);
    ++own.added;
    // The new relation has not been checked with the others, so update must look at this group
    // again.
    own.is_redrawn = own.is_proven = false;
}

} // namespace sketch_solver
