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

void turned_sides::note_directions(const QEBQZModelH &model) {
    for_each_member(model, [this](const QEBQZElementH &element) {
        if (const optional_direction direction{element})
            _drawn.emplace_back(element, QEBQZMathVector(direction.get()));
    });
}

bool turned_sides::find() {
    constexpr double far = QEBPI / 6; // A line whose ends stay near it loses an eighth of its length.
    for (const auto &[curve, direction] : _drawn) {
        const optional_direction solved(curve); // None if the host has erased it meanwhile.
        const double angle = solved ? direction.AngleTo(QEBQZMathVector(solved.get())) : 0.0;
        // A set keeps its shape.
        if (std::abs(std::remainder(angle, QEBPI)) <= far || is_live(active_set_of(curve)))
            continue;
        const QEBQZConstraintH begin = QEBQZConstraintIterator::Find(curve, QEB2DCstType::RelimitBegin),
                               end = QEBQZConstraintIterator::Find(curve, QEB2DCstType::RelimitEnd);
        if (begin.IsNull() || end.IsNull())
            continue;
        const QEBQZCartesianPointH first = begin->GetElem2(), second = end->GetElem2();
        // The curve has moved as a whole. Its ends follow only later.
        const QEBQZCurveBd &moved = as<QEBQZCurveBd>(curve);
        const double drawn_length = moved.GetBegin().DistanceTo(moved.GetEnd());
        _sides.push_back(
            {curve, angle, drawn_length, {first, second}, {first->GetPoint(), second->GetPoint()}});
    }
    return !_sides.empty();
}

std::vector<moved_geometry> turned_sides::moves() {
    std::unordered_map<const QEBQZElement *, std::vector<const side *>> sides_at;
    for (const side &own : _sides)
        for (const QEBQZCartesianPointH &end : own.ends)
            sides_at[end.Get()].push_back(&own);

    std::vector<moved_geometry> moves;
    std::unordered_set<const side *> turned;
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
            for (const side *next : sides_at[from.Get()]) {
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
    for (const side &own : _sides)
        for (const QEBQZCartesianPointH &end : own.ends)
            if (!QEBQZConstraintManager::IsMovable(end))
                turn_about(end);
    // Else a side turns about the end that the solve has moved less.
    for (const side &own : _sides) {
        const auto way = [&own](int i) { return own.ends[i]->GetPoint().DistanceTo(own.solved[i]); };
        turn_about(own.ends[way(0) <= way(1) ? 0 : 1]);
    }
    return moves;
}

bool turned_sides::have_shrunk() const {
    constexpr double least_share = 0.5;
    return std::ranges::any_of(_sides, [](const side &own) {
        return own.ends[0]->GetPoint().DistanceTo(own.ends[1]->GetPoint()) < least_share * own.drawn_length;
    });
}

} // namespace sketch_solver
