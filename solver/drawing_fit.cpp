#include "solver/drawing_fit.h"

#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZTolerance.h"
#include "solver/QEBQZConstraintIterator.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace sketch_solver {

using enum QEB2DCstType;

namespace {

vector2 at(const QEBQZMathPoint &point) { return {point.GetX(), point.GetY()}; }

/// Their values stay as they are drawn.
bool is_dimension(QEB2DCstType type) { return type == Distance || type == Angle || type == Radius; }
bool is_directional(QEB2DCstType type) { return type == Parallelism || type == Perpendicularity; }

/// The point that a constraint of `type` puts on a curve, or null.
QEBQZElementH limit_of(const QEBQZElementH &curve, QEB2DCstType type) {
    const QEBQZElementH tie = QEBQZConstraintIterator::Find(curve, type);
    return tie.IsNull() ? QEBQZElementH() : as<QEBQZConstraint>(tie).GetElem2();
}

/// A point that constraints put on both, or null.
QEBQZElementH shared_point(const QEBQZElementH &first, const QEBQZElementH &second) {
    for (QEBQZConstraintIterator constraint(first); constraint();)
        if (is_relimitation(constraint->GetCstType()) || constraint->GetCstType() == Coincidence)
            for (const QEBQZElementH &end : {constraint->GetElem1(), constraint->GetElem2()})
                if (is_point(end) && QEBQZConstraintIterator::AreConstrained(end, second))
                    return end;
    return {};
}

/// Turns the line `from` onto `to`, and takes its first point along.
QEBQZMathTransformation motion_between(const drawing_fit::shape &from, const drawing_fit::shape &to) {
    const vector2 old = unit_vector(from.b - from.a), present = unit_vector(to.b - to.a);
    const double c = dot(old, present), s = cross(old, present);
    const double rows[3][3] = {{c, -s, to.a.x - c * from.a.x + s * from.a.y},
                               {s, c, to.a.y - s * from.a.x - c * from.a.y},
                               {0, 0, 1}};
    QEBQZMathTransformation motion;
    motion.SetTransfoH(rows);
    return motion;
}

} // namespace

// ==== Shapes ====

auto drawing_fit::shape_of(const QEBQZElementH &element) -> shape {
    if (!is_live(element))
        return {};
    if (is_point(element)) {
        const vector2 place = at(as<QEBQZCartesianPoint>(element).GetPoint());
        return {form::point, place, place, 0, element.Get()};
    }
    if (is_bounded_line(element)) {
        const QEBQZLineBd &line = as<QEBQZLineBd>(element);
        return {form::line, at(line.GetBegin()), at(line.GetEnd()), 0, element.Get()};
    }
    if (is_a(element, QEBQZCircleBd_Type)) {
        const QEBQZCircleBd &circle = as<QEBQZCircleBd>(element);
        return {form::circle, at(circle.GetCenter()), at(circle.GetCenter()), circle.GetRadius(),
                element.Get()};
    }
    return {};
}

void drawing_fit::body::shift(shape &place, int coordinate, double by) const {
    if (drawn.kind == form::line)
        (coordinate ? place.b : place.a) += by * unit_vector(drawn.b - drawn.a).perpendicular();
    else
        (coordinate == 2 ? place.radius : coordinate == 1 ? place.a.y : place.a.x) += by;
}

/// How far the shapes are from the relation, as lengths; a dimension's present value. Empty for a relation
/// that is not known here.
std::vector<double> drawing_fit::gaps(QEB2DCstType type, const std::array<shape, 3> &shapes) {
    const auto &[first, second, third] = shapes;
    const auto along = [](const shape &line) { return unit_vector(line.b - line.a); };
    const auto off = [&](vector2 point, const shape &line) { return cross(along(line), point - line.a); };
    const auto shorter = [&] {
        return std::min((first.b - first.a).length(), (second.b - second.a).length());
    };
    const vector2 apart = second.a - first.a;
    const bool both_lines = first.kind == form::line && second.kind == form::line;
    switch (type) {
    case Parallelism:
        return {cross(along(first), along(second)) * shorter()};
    case Perpendicularity:
        return {dot(along(first), along(second)) * shorter()};
    case Angle:
        return {std::atan2(cross(along(first), along(second)), dot(along(first), along(second))) * shorter()};
    case Radius:
        return {first.radius};
    case Concentricity:
        return {apart.x, apart.y};
    case Distance:
    case Coincidence:
        if (both_lines)
            return {off(second.a, first), off(second.b, first)};
        if (first.kind == form::line || second.kind == form::line) {
            const shape &line = first.kind == form::line ? first : second;
            return {off((&line == &first ? second : first).a, line)};
        }
        if (type == Distance)
            return {third.kind == form::line ? dot(apart, along(third)) : apart.length()};
        if (first.kind != second.kind)
            return {apart.length() - first.radius - second.radius};
        if (first.kind == form::circle)
            return {apart.x, apart.y, second.radius - first.radius};
        return {apart.x, apart.y};
    case Tangency: {
        const bool has_line = first.kind == form::line || second.kind == form::line;
        const shape &line = first.kind == form::line ? first : second;
        const shape &circle = &line == &first ? second : first;
        // Where both go through one point already, their distance says nothing: it has an extreme there.
        if (third.kind == form::point)
            return {has_line ? dot(along(line), third.a - circle.a)
                             : cross(unit_vector(apart), third.a - first.a)};
        if (has_line)
            return {std::abs(off(circle.a, line)) - circle.radius};
        const double outside = apart.length() - first.radius - second.radius;
        const double inside = apart.length() - std::abs(first.radius - second.radius);
        return {std::abs(outside) < std::abs(inside) ? outside : inside};
    }
    case Symmetry: {
        const auto mirrored = [&](vector2 point) {
            return point + 2.0 * off(point, third) * along(third).perpendicular();
        };
        if (both_lines)
            return {off(mirrored(second.a), first), off(mirrored(second.b), first)};
        const vector2 gap = mirrored(second.a) - first.a;
        return {gap.x, gap.y, second.radius - first.radius};
    }
    case EquidistantPoint:
        if (both_lines)
            return {std::abs(off(third.a, first)) - std::abs(off(third.a, second))};
        return {(first.a - third.a).length() - (second.a - third.a).length()};
    case MidPoint: {
        const vector2 gap = 0.5 * (first.a + second.a) - third.a;
        return {gap.x, gap.y};
    }
    default:
        return {};
    }
}

// ==== What counts ====

drawing_fit::drawing_fit(const QEBListValQEBQZGeometryH &geometries, double tolerance,
                         double angular_tolerance)
    : tolerance_(tolerance), angular_tolerance_(angular_tolerance) {
    number_coordinates(geometries);
    places_ = as_drawn(1);

    std::unordered_set<const QEBQZObject *> counted;
    for (const QEBQZGeometryH &geometry : geometries)
        if (body_of(geometry))
            for (QEBQZConstraintIterator constraint(geometry); constraint();)
                if (counted.insert(constraint.GetReference().Get()).second)
                    count_existing(*constraint.operator->());
}

void drawing_fit::number_coordinates(const QEBListValQEBQZGeometryH &geometries) {
    for (const QEBQZGeometryH &geometry : geometries) {
        const shape drawn = shape_of(geometry);
        const double length = (drawn.b - drawn.a).length();
        if (drawn.kind != form::none && takes_motion(as<QEBQZGeometry>(geometry)) &&
            length < QEBQZTolerance::GetModelSize())
            bodies_.try_emplace(geometry.Get(),
                                body{geometry, drawn, std::max(tolerance_, angular_tolerance_ * length)});
    }
    // The end of a long line may move as far as the line.
    for (const QEBQZGeometryH &geometry : geometries)
        for (const QEB2DCstType type : {RelimitBegin, RelimitEnd})
            if (const body *own = body_of(geometry))
                if (const auto end = bodies_.find(limit_of(geometry, type).Get()); end != bodies_.end())
                    end->second.slack = std::max(end->second.slack, own->slack);

    // What much hangs on, the curves and the first of all, comes last: the system then stays sparse.
    int columns = 0;
    for (const bool points : {true, false})
        for (int position = geometries.Size(); position >= 1; --position)
            if (const auto own = bodies_.find(geometries[position].Get());
                own != bodies_.end() && own->second.column < 0 &&
                (own->second.drawn.kind == form::point) == points) {
                own->second.column = columns;
                columns += own->second.coordinates();
            }
    moved_.assign(columns, 0.0);
}

elastic_places drawing_fit::as_drawn(double stiffness_of_radii) const {
    std::vector<double> stiffness(moved_.size(), 1.0);
    for (const auto &[element, own] : bodies_)
        if (own.drawn.kind == form::circle)
            stiffness[own.column + 2] = stiffness_of_radii;
    return elastic_places(stiffness);
}

void drawing_fit::count_existing(const QEBQZConstraint &constraint) {
    if (constraint.GetCstMode() == QEB2DCstMode::Measured)
        return;
    relation given{constraint.GetCstType(),
                   {constraint.GetElem1(), constraint.GetElem2(), constraint.GetElem3()}};
    if (is_relimitation(given.type))
        given.type = Coincidence;
    else if (given.type == Distance)
        given.ends[2] = constraint.GetDirection();
    else if (given.type == Tangency)
        given.ends[2] = shared_point(given.ends[0], given.ends[1]);
    else if (given.type == Length || given.type == MidPoint)
        given = {given.type == Length ? Distance : MidPoint,
                 {limit_of(given.ends[0], RelimitBegin), limit_of(given.ends[0], RelimitEnd), given.ends[1]}};
    if (!rows_of(given).empty())
        return count(given);
    // What it does is not known here, so all that it touches stays.
    for (const QEBQZElementH &end : {constraint.GetElem1(), constraint.GetElem2(), constraint.GetElem3()})
        if (body_of(end))
            count({Reference, {end}});
}

void drawing_fit::count(const relation &given) {
    for (row &made : rows_of(given))
        if (!made.terms.empty())
            places_.fix(std::move(made.terms), -made.gap);
    relations_.push_back(given);
}

elastic_places drawing_fit::with_all_relations(double stiffness_of_radii) const {
    std::vector<row> rows;
    for (const relation &given : relations_)
        std::ranges::move(rows_of(given), std::back_inserter(rows));
    std::erase_if(rows, [](const row &made) { return made.terms.empty(); });
    // In this order they fill the system the least.
    std::ranges::stable_sort(rows, {}, [](const row &made) { return made.terms.front().first; });
    elastic_places places = as_drawn(stiffness_of_radii);
    for (row &made : rows)
        places.fix(std::move(made.terms), -made.gap);
    return places;
}

// ==== Equations ====

const drawing_fit::body *drawing_fit::body_of(const QEBQZElementH &element) const {
    const auto found = bodies_.find(element.Get());
    return found == bodies_.end() ? nullptr : &found->second;
}

auto drawing_fit::place_of(const QEBQZElementH &element) const -> shape {
    const body *own = body_of(element);
    if (!own)
        return shape_of(element);
    shape place = own->drawn;
    for (int i = 0; i < own->coordinates(); ++i)
        own->shift(place, i, own->slack * moved_[own->column + i]);
    return place;
}

/// Linear about the present places.
auto drawing_fit::rows_of(const relation &given) const -> std::vector<row> {
    std::vector<row> rows;
    if (given.type == Reference) {
        const body &held = *body_of(given.ends[0]);
        for (int i = 0; i < held.coordinates(); ++i)
            rows.push_back({{{held.column + i, 1.0}}, 0.0});
        return rows;
    }

    std::array<shape, 3> shapes, drawn;
    for (int end = 0; end < 3; ++end) {
        const bool may_lack = end == 2 || (end == 1 && given.type == Radius);
        if (may_lack && given.ends[end].IsNull())
            continue;
        shapes[end] = place_of(given.ends[end]);
        drawn[end] = body_of(given.ends[end]) ? body_of(given.ends[end])->drawn : shapes[end];
        if (shapes[end].kind == form::none)
            return {};
    }
    for (const double gap : gaps(given.type, shapes))
        rows.push_back({{}, gap});
    if (is_dimension(given.type))
        for (std::size_t k = 0; k < rows.size(); ++k)
            rows[k].gap -= gaps(given.type, drawn)[k];

    for (int end = 0; end < 3; ++end) {
        const body *own = body_of(given.ends[end]);
        for (int i = 0; own && i < own->coordinates(); ++i) {
            constexpr double step = 0.01; // of the slack, either way
            std::array<shape, 3> less = shapes, more = shapes;
            own->shift(less[end], i, -step * own->slack);
            own->shift(more[end], i, step * own->slack);
            const std::vector<double> before = gaps(given.type, less), after = gaps(given.type, more);
            for (std::size_t k = 0; k < rows.size(); ++k)
                if (const double factor = (after[k] - before[k]) / (2 * step); factor != 0.0) {
                    rows[k].terms.emplace_back(own->column + i, factor);
                    rows[k].gap -= factor * moved_[own->column + i];
                }
        }
    }
    for (row &made : rows)
        std::ranges::sort(made.terms);
    return rows;
}

// ==== Judging ====

bool drawing_fit::may_relate(const shape &first, const shape &second) {
    // A tangency goes by the point that the two share, so what repeats another may have its own.
    const bool may_touch = first.kind != form::point && second.kind != form::point &&
                           (first.kind == form::circle || second.kind == form::circle);
    return is_drawn_related(first, second) &&
           (may_touch || (!repeated_.contains(first.element) && !repeated_.contains(second.element)));
}

bool drawing_fit::is_drawn_related(const shape &first, const shape &second) {
    if (first.kind == form::none || second.kind == form::none)
        return true;
    if (first.kind > second.kind)
        return is_drawn_related(second, first);
    const auto is_small = [this](double gap) { return std::abs(gap) <= tolerance_; };
    const auto is_off = [&](vector2 point, double by, const shape &line) {
        const vector2 run = line.b - line.a;
        return is_small(std::abs(cross(run, point - line.a)) / run.length() - by);
    };
    if (second.kind == form::line && first.kind == form::line) {
        const vector2 one = first.b - first.a, other = second.b - second.a;
        const double turn = angular_tolerance_ * one.length() * other.length();
        const bool parallel = std::abs(cross(one, other)) <= turn;
        return (parallel && is_off(first.a, 0, second)) ||
               ((parallel || std::abs(dot(one, other)) <= turn) &&
                direction_leader(first.element) != direction_leader(second.element));
    }
    if (second.kind == form::line)
        return is_off(first.a, 0, second);
    if (first.kind == form::line)
        return is_off(second.a, second.radius, first);
    const double apart = (second.a - first.a).length();
    return is_small(apart) || is_small(apart - first.radius - second.radius) ||
           is_small(apart - std::abs(first.radius - second.radius));
}

const QEBQZObject *drawing_fit::direction_leader(const QEBQZObject *line) {
    if (!bodies_.contains(line))
        return nullptr;
    const QEBQZObject *leader = line;
    for (auto next = leaders_.find(leader); next != leaders_.end(); next = leaders_.find(leader))
        leader = next->second;
    // A long chain is walked only once.
    if (leader != line)
        leaders_[line] = leader;
    return leader;
}

bool drawing_fit::admit(QEB2DCstType type, const QEBQZElementH &first, const QEBQZElementH &second,
                        const QEBQZElementH &third) {
    const QEBQZObject *leader = direction_leader(first.Get()), *follower = direction_leader(second.Get());
    if (is_directional(type) && leader == follower)
        return false;
    const relation given{type, {first, second, type == Tangency ? shared_point(first, second) : third}};
    const std::vector<row> rows = rows_of(given);
    if (rows.empty())
        return true;

    const verdict answer = judge(rows);
    if (answer == verdict::fits) {
        count(given);
        if (relations_.size() > next_update_)
            update();
    }
    const bool is_repetition = type == Coincidence && first->Type() == second->Type() &&
                               (answer == verdict::fits || answer == verdict::implied);
    if (is_repetition)
        repeated_.insert(body_of(second) ? second.Get() : first.Get());
    if ((is_repetition || (is_directional(type) && answer != verdict::too_far)) && leader != follower)
        leaders_[follower ? follower : leader] = follower ? leader : nullptr;
    return answer == verdict::fits;
}

/// Compares what the rows ask for with what is left free, each row without what the rows before it take.
auto drawing_fit::judge(const std::vector<row> &rows) -> verdict {
    // In parts of the tolerance: less freedom is none, and more effort than this takes the drawing too far.
    constexpr double least = 0.01, few = 2;

    std::vector<elastic_places::equation> seen;
    std::vector<double> gaps;
    for (const row &made : rows) {
        seen.push_back(places_.project(made.terms));
        gaps.push_back(made.gap + places_.expected(seen.back()));
    }
    std::vector<std::vector<double>> freedom(rows.size());
    for (std::size_t i = 0; i < rows.size(); ++i)
        for (const elastic_places::equation &other : seen)
            freedom[i].push_back(elastic_places::product(seen[i], other));

    double effort = 0;
    bool is_new = false;
    for (std::size_t k = 0; k < rows.size(); ++k) {
        if (std::sqrt(freedom[k][k]) < least * tolerance_) {
            if (std::abs(gaps[k]) > least * tolerance_)
                return verdict::contradicted;
            continue;
        }
        is_new = true;
        effort += gaps[k] * gaps[k] / freedom[k][k];
        for (std::size_t i = k + 1; i < rows.size(); ++i) {
            const double share = freedom[i][k] / freedom[k][k];
            gaps[i] -= share * gaps[k];
            for (std::size_t j = k + 1; j < rows.size(); ++j)
                freedom[i][j] -= share * freedom[k][j];
        }
    }
    if (!is_new)
        return verdict::implied;
    return effort > few * few ? verdict::too_far : verdict::fits;
}

void drawing_fit::update() {
    moved_ = places_.likeliest();
    places_ = with_all_relations(1);
    // So seldom that all updates together cost little more than the last.
    next_update_ = relations_.size() + relations_.size() / 16;
}

// ==== Moving ====

void drawing_fit::redraw() {
    if (std::exchange(redrawn_, relations_.size()) == relations_.size())
        return;
    // As in any solve, a radius changes only where nothing else can.
    constexpr double firm = 1e3;
    // The first step goes along tangents, and the others mend what it misses.
    constexpr int most_steps = 4;
    constexpr double settled = 1e-7;
    double change = 1;
    for (int step = 0; step < most_steps && change > settled; ++step) {
        const std::vector<double> before = std::exchange(moved_, with_all_relations(firm).likeliest());
        change = 0;
        for (std::size_t i = 0; i < moved_.size(); ++i)
            change = std::max(change, std::abs(moved_[i] - before[i]));
    }
    for (const auto &[element, own] : bodies_)
        if (is_live(own.geometry)) {
            QEBQZGeometry &geometry = as<QEBQZGeometry>(own.geometry);
            const shape place = place_of(own.geometry);
            QEBQZMathTransformation motion = motion_between(shape_of(own.geometry), place);
            apply_own_motion(geometry, motion);
            if (own.drawn.kind == form::circle)
                static_cast<QEBQZCircleBd &>(geometry).SetRadius(place.radius, 0);
        }
}

} // namespace sketch_solver
