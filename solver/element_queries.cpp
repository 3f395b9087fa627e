/*
 * Answers questions about a sketch element from its protection, its kind and the constraints that
 * hang on it. `has_given_direction` builds on `is_loose` and `active_set_of` to follow relations
 * from element to element, while the other searches look only at constraints of the elements at
 * hand. Nothing is kept between calls, except that an `optional_direction` holds its own copy of
 * the coordinates, so that directions read at two moments can be compared.
 */
#include "solver/element_queries.h"

#include "model/QEBQZAxis.h"
#include "model/QEBQZConicBd.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZModel.h"
#include "model/QEBQZOffsetCurveBd.h"
#include "model/QEBQZSet.h"
#include "solver/QEBQZConstraintIterator.h"

#include <cstring>
#include <unordered_set>
#include <vector>

namespace sketch_solver {

bool in_same_model(const QEBQZObjectH &first, const QEBQZObjectH &second) {
    return !first.IsNull() && !second.IsNull() &&
           as<QEBQZElement>(first).GetModel() == as<QEBQZElement>(second).GetModel();
}

// A bounded curve has to pass twice, for itself and for its support: an unprotected segment on a
// protected line takes no motion.
bool takes_motion(const QEBQZGeometry &geometry) {
    return geometry.Autorization(PROTECTION_FIXED) &&
           (!geometry.IsKindOf(QEBQZCurveBd_Type) ||
            static_cast<const QEBQZCurveBd &>(geometry).GetSupport()->Autorization(PROTECTION_FIXED));
}

void apply_own_motion(QEBQZGeometry &geometry, QEBQZMathTransformation &motion) {
    if (!geometry.IsA(QEBQZArcBd_Type))
        geometry.ApplyTransfo(motion);
}

bool is_loose(const QEBQZElementH &element) {
    return is_free(element) && QEBQZConstraintIterator::Find(element, QEB2DCstType::Reference).IsNull();
}

// The set is the first element of the tie and the member the second. A set that is not activated
// counts as none.
QEBQZElementH active_set_of(const QEBQZElementH &geometry) {
    const QEBQZConstraintH tie = QEBQZConstraintIterator::Find(geometry, QEB2DCstType::SetDependence);
    const bool is_active =
        is_live(tie) && is_a(tie->GetElem1(), QEBQZSet_Type) && as<QEBQZSet>(tie->GetElem1()).IsActivated();
    return is_active ? tie->GetElem1() : QEBQZElementH();
}

// Peels one offset per turn, so an offset of an offset of a line ends at the line. A null handle
// ends the loop as well and is returned.
QEBQZElementH source_of(QEBQZElementH curve) {
    while (is_a(curve, QEBQZOffsetCurveBd_Type)) {
        QEBQZCurveBdH source;
        as<QEBQZOffsetCurveBd>(curve).GetCurve(source);
        curve = source;
    }
    return curve;
}

// Searches outward from the geometry, which is itself tested first, until an element is found that
// is not loose. If A is parallel to B, and B perpendicular to a protected C, the answer for A is
// true. `met` lets each element in once, so rings of relations come to an end.
bool has_given_direction(const QEBQZElementH &geometry) {
    using enum QEB2DCstType;
    std::vector<QEBQZElementH> reached{geometry};
    std::unordered_set<const QEBQZObject *> met{geometry.Get()};
    while (!reached.empty()) {
        const QEBQZElementH own = reached.back();
        reached.pop_back();
        if (!is_loose(own))
            return true;
        for (QEBQZConstraintIterator tie(own); tie();) {
            const QEB2DCstType type = tie->GetCstType();
            // A set tie counts only while the member's set is active; the search then goes on from
            // the set to its other members. A measured constraint is passed over, because it does
            // not hold the direction.
            const bool turns_both = type == Parallelism || type == Perpendicularity || type == Angle ||
                                    (type == SetDependence && !active_set_of(tie->GetElem2()).IsNull());
            if (turns_both && tie->GetCstMode() != QEB2DCstMode::Measured)
                for (const QEBQZElementH &end : {tie->GetElem1(), tie->GetElem2()})
                    if (met.insert(end.Get()).second)
                        reached.push_back(end);
        }
    }
    return false;
}

QEBQZElementH parallel_axis_line(const QEBQZElementH &line) {
    using enum QEB2DCstType;
    const QEBQZModelH model = line->GetModel();
    if (!is_live(model) || !is_live(model->GetAbsoluteAxis()))
        return {};
    const QEBQZAxisH axis = model->GetAbsoluteAxis();
    const QEBQZElementH horizontal = axis->GetHorizontal(), vertical = axis->GetVertical();
    // Whatever else hangs on an axis line would count as a relation of that line with itself.
    if (line == horizontal || line == vertical)
        return {};
    // Perpendicular to one axis line is as good as parallel to the other: a line perpendicular to
    // the vertical yields the horizontal. The horizontal is tried first and wins if both fit.
    const auto runs_along = [&](const QEBQZElementH &along, const QEBQZElementH &across) {
        return !QEBQZConstraintIterator::Find(along, line, Parallelism).IsNull() ||
               !QEBQZConstraintIterator::Find(across, line, Perpendicularity).IsNull();
    };
    if (runs_along(horizontal, vertical))
        return horizontal;
    return runs_along(vertical, horizontal) ? vertical : QEBQZElementH();
}

optional_direction::optional_direction(const QEBQZElementH &element) {
    if (!is_live(element))
        return;
    if (is_bounded_line(element))
        as<QEBQZLineBd>(element).GetDirection().GetCoord(_coordinates.emplace().data());
    else if (is_kind_of(element, QEBQZConicBd_Type))
        as<QEBQZConicBd>(element).GetDirection().GetCoord(_coordinates.emplace().data());
}

// Two empty directions are equal, an empty one and a given one are not. Comparing bytes also tells
// 0.0 from -0.0.
bool optional_direction::operator==(const optional_direction &other) const {
    if (!*this || !other)
        return !*this && !other;
    return std::memcmp(get(), other.get(), sizeof *_coordinates) == 0;
}

} // namespace sketch_solver
