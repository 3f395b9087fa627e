// Turning a freely drawn sketch into a constrained one.

#include "solver/QEBQZEditor.h"

#include "model/QEBQZAxis.h"
#include "model/QEBQZTolerance.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/QEBQZConstraintManager.h"
#include "solver/element_queries.h"
#include "solver/held_notices.h"

#include <algorithm>

using namespace sketch_solver;
using enum QEB2DCstType;

namespace {

using geometry_list = QEBListValQEBQZGeometryH;

/// The live references from the last to the first, an axis by its three elements.
geometry_list working_list(const geometry_list &references) {
    geometry_list working;
    for (int position = references.Size(); position >= 1; --position) {
        const QEBQZGeometryH &reference = references[position];
        if (!is_live(reference))
            continue;
        if (!is_a(reference, QEBQZAxis_Type)) {
            working.Append(reference);
            continue;
        }
        const QEBQZAxis &axis = as<QEBQZAxis>(reference);
        working.Append(axis.GetHorizontal());
        working.Append(axis.GetVertical());
        working.Append(axis.GetOrigin());
    }
    return working;
}

/// Ties one limit of `curve` to `point`, or else to the first point of `targets` that is near enough, or else
/// to a new one, which joins them. Answers that point; null when the curve cannot follow one.
QEBQZCartesianPointH relimit(const QEBQZCurveBdH &curve, QEB2DCstType type, QEBQZCartesianPointH point,
                             geometry_list &targets, double tolerance) {
    const QEBQZMathPoint place = type == RelimitBegin ? curve->GetBegin() : curve->GetEnd();
    const auto near = std::ranges::find_if(targets, [&](const QEBQZGeometryH &target) {
        return is_live(target) && is_point(target) &&
               as<QEBQZCartesianPoint>(target).GetPoint().SquareDistanceTo(place) <= tolerance * tolerance;
    });
    if (point.IsNull() && near != targets.end())
        point = *near;
    const bool is_new = point.IsNull();
    if (is_new) {
        point.Create(curve->GetWorkSet());
        if (!is_live(point))
            return {};
        point->PutPoint(place);
    }

    if (!is_live(curve) ||
        QEBQZConstraintFactory::Create(curve->GetWorkSet(), curve, point, NULL_element, type).IsNull()) {
        if (is_new)
            point.Erase();
        return {};
    }
    if (is_new)
        targets.Append(point);
    return point;
}

void SearchLimits(geometry_list &targets, double tolerance, bool chain) {
    QEBQZCartesianPointH last;
    for (const QEBQZGeometryH &target : geometry_list(targets)) {
        if (!is_free(target) || !is_bounded_curve(target))
            continue;
        const QEBQZCurveBdH curve = target;
        if (is_bounded_ellipse(curve) &&
            curve->GetBegin().SquareDistanceTo(curve->GetEnd()) <= tolerance * tolerance)
            continue;

        const QEBQZConstraintH start = QEBQZConstraintIterator::Find(curve, RelimitBegin);
        QEBQZCartesianPointH point = start.IsNull() ? relimit(curve, RelimitBegin, last, targets, tolerance)
                                                    : QEBQZCartesianPointH(start->GetElem2());
        if (is_live(curve) && QEBQZConstraintIterator::Find(curve, RelimitEnd).IsNull())
            point = relimit(curve, RelimitEnd, {}, targets, tolerance);
        if (chain)
            last = point;
    }
}

void SearchDirection(const QEBQZModel &model, const geometry_list &targets, double angular_tolerance,
                     drawing_fit &fit) {
    const QEBQZAxisH axis = model.GetAbsoluteAxis();
    for (int position = targets.Size(); position >= 1 && is_live(axis); --position) {
        const QEBQZGeometryH line = targets[position];
        if (!is_free(line) || !is_bounded_line(line))
            continue;
        const int relation = SpecialAngle(QEBQZLineBdH(line), axis->GetHorizontal(), angular_tolerance);
        const QEBQZElementH along =
            relation == RELATION_PARALLEL ? axis->GetHorizontal() : axis->GetVertical();
        if (relation != RELATION_NONE && fit.admit(Parallelism, along, line))
            QEBQZConstraintFactory::Create(line->GetWorkSet(), line, along, NULL_element, Parallelism);
    }
}

bool is_settled(const QEBQZGeometryH &geometry) {
    return !is_free(geometry) || geometry->GetDiagnostic() == QEB2DCstDiag::WellDefined;
}

/// Every geometry of `targets` with every one of `partners`; within one list, each pair once.
void SearchPair(QEBQZConstraintManager &manager, const geometry_list &partners, const geometry_list &targets,
                double tolerance, double angular_tolerance, drawing_fit &fit) {
    std::vector<drawing_fit::shape> drawn;
    for (const QEBQZGeometryH &partner : partners)
        drawn.push_back(drawing_fit::shape_of(partner));
    const bool is_one_list = &partners == &targets;
    for (int t = 1; t <= targets.Size(); ++t) {
        const QEBQZGeometryH &target = targets[t];
        const bool target_is_settled = is_settled(target);
        if (target_is_settled && !is_one_list)
            continue;
        const drawing_fit::shape own = drawing_fit::shape_of(target);
        for (int p = is_one_list ? t + 1 : 1; p <= partners.Size(); ++p)
            if (const QEBQZGeometryH &partner = partners[p];
                fit.may_relate(own, drawn[p - 1]) && partner != target && is_live(partner) &&
                is_live(target) && !(target_is_settled && is_settled(partner)) &&
                !QEBQZConstraintIterator::AreConstrained(target, partner))
                manager.DeducePair(tolerance, angular_tolerance, target, partner);
    }
}

HRESULT SearchTriples(QEBQZConstraintManager &manager, const geometry_list &thirds,
                      const geometry_list &targets, double tolerance, double angular_tolerance) {
    for (const QEBQZGeometryH &third : thirds)
        for (auto a = targets.begin(); a != targets.end(); ++a)
            for (auto b = a + 1; b != targets.end(); ++b)
                if (is_free(*a) || is_free(*b))
                    if (const HRESULT status =
                            manager.DeduceConstraints(tolerance, angular_tolerance, *a, *b, third);
                        status != S_OK)
                        return status;
    return S_OK;
}

/// While it lives, the manager takes only proposals that fit.
class judged_proposals {
public:
    judged_proposals(QEBQZConstraintManager &manager, drawing_fit &fit) : _manager(manager) {
        manager.SetFit(&fit);
    }
    judged_proposals(const judged_proposals &) = delete;
    judged_proposals &operator=(const judged_proposals &) = delete;
    ~judged_proposals() { _manager.SetFit(nullptr); }

private:
    QEBQZConstraintManager &_manager;
};

} // namespace

HRESULT QEBQZEditor::DeduceConstraints(const double *tolerance, const double *angular_tolerance) {
    if (!_manager->IsOpen())
        return E_INVALIDARG;
    geometry_list all;
    for (QEBQZWorkSetIterator member(_manager->GetWorkSet()); member();)
        if (is_point_or_curve(member.key()))
            all.Append(member.key());
    return DeduceConstraints({}, {}, all, tolerance, angular_tolerance, DEDUCE_LIMITS | DEDUCE_DIRECTIONS);
}

HRESULT QEBQZEditor::DeduceConstraints(const QEBListValQEBQZGeometryH &references,
                                       const QEBListValQEBQZGeometryH &thirds,
                                       QEBListValQEBQZGeometryH &targets, const double *tolerance,
                                       const double *angular_tolerance, int flags) {
    const double resolution = QEBQZTolerance::GetResolution(), least_angle = QEBQZTolerance::GetAngle(0);
    const double linear = tolerance && *tolerance > resolution ? *tolerance : 0.1 * resolution;
    const double angular =
        angular_tolerance && *angular_tolerance > least_angle ? *angular_tolerance : least_angle;

    // The host may destroy this editor when it hears of a new constraint.
    QEBQZEditor self(*this);
    QEBQZConstraintManager &manager = *self._manager;
    const geometry_list working = working_list(references);
    HRESULT status = self.Evaluate(working, 1, QEB2DSolvingMode::Standard);
    if (FAILED(status) || manager.ListsStranger(targets))
        return FAILED(status) ? status : E_INVALIDARG;

    // A search that has run answers for itself.
    if ((flags & (DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS)) || thirds.Size() > 0)
        status = S_OK;
    if (flags & DEDUCE_LIMITS)
        SearchLimits(targets, linear, flags & DEDUCE_CHAINED);
    drawing_fit fit(targets, linear, angular);
    const judged_proposals judged(manager, fit);
    if (const HRESULT triples = SearchTriples(manager, thirds, targets, linear, angular); triples != S_OK)
        return triples;
    if (flags & DEDUCE_DIRECTIONS)
        SearchDirection(*manager.GetWorkSet().Get(), targets, angular, fit);

    // What floats is held by the first that is listed, so that the references stay.
    geometry_list staying = working;
    for (const QEBQZGeometryH &target : targets)
        staying.Append(target);

    const bool references_first = flags & DEDUCE_REFERENCES_FIRST;
    for (const bool with_references : {references_first, !references_first})
        if ((flags & DEDUCE_PAIRS) && status == S_OK) {
            SearchPair(manager, with_references ? working : targets, targets, linear, angular, fit);
            status = with_notices_held(self._manager, [&](QEBQZConstraintManager &) {
                fit.redraw();
                return self.Evaluate(staying, 1, QEB2DSolvingMode::Standard);
            });
        }

    if ((flags & DEDUCE_DIMENSIONS) && SUCCEEDED(status))
        status = manager.AutodimensionLists(working, targets, references_first);
    return status;
}
