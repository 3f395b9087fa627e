#include "solver/turned_sides.h"

#include "host/math_values.h"
#include "model/QEBQZCurveBd.h"
#include "solver/QEBQZConstraint.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/QEBQZConstraintManager.h"
#include "solver/element_queries.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

namespace sketch_solver {

namespace {

/// Nothing turns that the host has erased meanwhile.
double turn_of(const QEBQZGeometryH &curve, const optional_direction &drawn) {
    const optional_direction solved(curve);
    return drawn && solved ? QEBQZMathVector(drawn.get()).AngleTo(QEBQZMathVector(solved.get())) : 0.0;
}

/// A line whose ends stay near it then loses an eighth of its length.
bool is_far(double angle) { return std::abs(std::remainder(angle, QEBPI)) > QEBPI / 6; }

QEBQZMathPoint place_of(const QEBQZElementH &geometry) {
    return is_point(geometry) ? as<QEBQZCartesianPoint>(geometry).GetPoint()
                              : as<QEBQZCurveBd>(geometry).GetBegin();
}

bool is_endless(const QEBQZElementH &geometry) {
    return !is_point(geometry) &&
           place_of(geometry).DistanceTo(as<QEBQZCurveBd>(geometry).GetEnd()) >= beyond_drawings();
}

} // namespace

turned_sides::turned_sides(const QEBQZModelH &model) {
    for_each_member(model, [this](const QEBQZElementH &element) {
        if (!is_point_or_curve(element))
            return;
        const optional_direction direction(element);
        if (!is_point(element) && !is_live(active_set_of(element))) {
            const QEBQZConstraintH begin = QEBQZConstraintIterator::Find(element, QEB2DCstType::RelimitBegin),
                                   end = QEBQZConstraintIterator::Find(element, QEB2DCstType::RelimitEnd);
            if (!begin.IsNull() && !end.IsNull()) {
                const QEBQZCartesianPointH first = begin->GetElem2(), second = end->GetElem2();
                const double length = first->GetPoint().DistanceTo(second->GetPoint());
                _sides.push_back({element, {first, second}, direction, length});
                return;
            }
        }
        if (!is_endless(element))
            _places.push_back({element, place_of(element), direction});
    });
}

double turned_sides::side::length() const { return ends[0]->GetPoint().DistanceTo(ends[1]->GetPoint()); }

bool turned_sides::find() {
    for (const side &own : _sides)
        if (const double angle = turn_of(own.curve, own.drawn_direction); is_far(angle))
            _turned.push_back({own, angle, {own.ends[0]->GetPoint(), own.ends[1]->GetPoint()}});
    return !_turned.empty();
}

bool turned_sides::have_suffered() const {
    // A short line turns far for a slight move of its ends. Those of a conic slide along it.
    constexpr double kept_share = 0.7;
    return std::ranges::any_of(_turned, [](const turned_side &own) {
        return !is_bounded_line(own.curve) || own.length() < kept_share * own.drawn_length;
    });
}

std::vector<moved_geometry> turned_sides::moves() {
    std::unordered_map<const QEBQZElement *, std::vector<const turned_side *>> sides_at;
    for (const turned_side &own : _turned)
        for (const QEBQZCartesianPointH &end : own.ends)
            sides_at[end.Get()].push_back(&own);

    std::vector<moved_geometry> moves;
    std::unordered_set<const turned_side *> turned;
    std::unordered_map<const QEBQZElement *, QEBQZMathVector> shifts;
    std::vector<QEBQZCartesianPointH> reached;
    const auto reach = [&](const QEBQZCartesianPointH &end, const QEBQZMathVector &shift) {
        if (!shifts.emplace(end.Get(), shift).second)
            return;
        // What else hangs on the point does not turn with it.
        moves.emplace_back(end, QEBQZMathTransformation(shift));
        reached.push_back(end);
    };
    // Each side takes along those that go on from it.
    const auto turn_about = [&](const QEBQZCartesianPointH &pivot) {
        reach(pivot, {0, 0});
        while (!reached.empty()) {
            const QEBQZCartesianPointH from = reached.back();
            reached.pop_back();
            for (const turned_side *next : sides_at[from.Get()]) {
                if (!turned.insert(next).second)
                    continue;
                const QEBQZMathTransformation motion = QEBQZMathTransformation(shifts[from.Get()]) *
                                                       QEBQZMathTransformation(from->GetPoint(), next->angle);
                moves.emplace_back(next->curve, motion);
                for (const QEBQZCartesianPointH &end : next->ends) {
                    QEBQZMathPoint place = end->GetPoint();
                    motion.ApplyTransfo(place);
                    reach(end, place - end->GetPoint());
                }
            }
        }
    };

    // A figure that is held by a corner would lose its shape if it turned about another.
    for (const turned_side &own : _turned)
        for (const QEBQZCartesianPointH &end : own.ends)
            if (!QEBQZConstraintManager::IsMovable(end))
                turn_about(end);
    // Else a side turns about the end that the solve has moved less.
    for (const turned_side &own : _turned) {
        const auto way = [&own](int i) { return own.ends[i]->GetPoint().DistanceTo(own.solved[i]); };
        turn_about(own.ends[way(0) <= way(1) ? 0 : 1]);
    }
    return moves;
}

bool turned_sides::are_sound() const {
    const auto keeps_length = [](const side &own) {
        const double length = own.length();
        return length >= own.drawn_length / 2 && length <= own.drawn_length * 2;
    };
    // Where nothing turns, the host resizes what it has drawn.
    return (_turned.empty() || std::ranges::all_of(_sides, keeps_length)) &&
           std::ranges::none_of(_places, [](const place &own) {
               return is_far(turn_of(own.geometry, own.drawn_direction)) &&
                      is_live(active_set_of(own.geometry));
           });
}

double turned_sides::distortion() const {
    constexpr double weight = 4.0, least = 1e-3;
    double sum = 0.0;
    for (const place &own : _places)
        sum += place_of(own.geometry).DistanceTo(own.drawn);
    for (const side &own : _sides) {
        // The logarithm keeps any side from being given up for the rest.
        const auto [shorter, longer] = std::minmax({own.length(), own.drawn_length});
        sum += weight * longer * std::log(std::max(longer, least) / std::max(shorter, least));
    }
    return sum;
}

} // namespace sketch_solver
