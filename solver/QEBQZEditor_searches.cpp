// Turning a freely drawn sketch into a constrained one.

#include "solver/QEBQZEditor.h"

#include "host/math_values.h"
#include "model/QEBQZAxis.h"
#include "model/QEBQZOffsetCurveBd.h"
#include "model/QEBQZTolerance.h"
#include "model/geometry_diagnostic.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/QEBQZConstraintManager.h"
#include "solver/QEBQZRelimit.h"
#include "solver/drawing_fit.h"
#include "solver/element_queries.h"
#include "solver/held_notices.h"

#include <algorithm>
#include <functional>
#include <vector>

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

/// The members of a set cannot come nearer to each other. But two lines of it can both run on to a corner.
bool can_reach(const QEBQZCurveBdH &curve, const QEBQZElementH &point) {
    const QEBQZElementH set = active_set_of(curve);
    if (set.IsNull())
        return true;
    const auto makes_corner = [&](const QEBQZElementH &other) {
        constexpr double too_flat = 0.3;
        return is_bounded_line(curve) && is_bounded_line(other) &&
               SpecialAngle(QEBQZLineBdH(curve), other, too_flat) != RELATION_PARALLEL;
    };
    int others = 0;
    for (QEBQZConstraintIterator tie(point); tie();)
        if (is_relimitation(tie->GetCstType()) && active_set_of(tie->GetElem1()) == set &&
            (++others > 1 || !makes_corner(tie->GetElem1())))
            return false;
    return active_set_of(point) != set;
}

struct shared_ends {
    geometry_list points;
    std::vector<QEBQZConstraintH> ties; ///< that have been made to them
};

QEBQZMathPoint place_of_end(const QEBQZCurveBdH &curve, QEB2DCstType type) {
    return type == RelimitBegin ? curve->GetBegin() : curve->GetEnd();
}

/// A new point there.
QEBQZCartesianPointH make_end(const QEBQZCurveBdH &curve, QEB2DCstType type) {
    const QEBQZMathPoint place = place_of_end(curve, type);
    QEBQZCartesianPointH point;
    point.Create(curve->GetWorkSet());
    if (is_live(point))
        point->PutPoint(place);
    return point;
}

/// Ties one limit of `curve` to `point`, or else to the first of `ends` that is near enough, or else to a new
/// one, which joins them. Answers that point; null when the curve cannot follow one.
QEBQZCartesianPointH relimit(const QEBQZCurveBdH &curve, QEB2DCstType type, QEBQZCartesianPointH point,
                             shared_ends &ends, double tolerance) {
    const QEBQZMathPoint place = place_of_end(curve, type);
    const auto near = std::ranges::find_if(ends.points, [&](const QEBQZGeometryH &known) {
        if (!is_live(known))
            return false;
        const double gap = as<QEBQZCartesianPoint>(known).GetPoint().DistanceTo(place);
        return gap <= tolerance && (gap <= QEBQZTolerance::GetResolution() || can_reach(curve, known));
    });
    if (point.IsNull() && near != ends.points.end())
        point = *near;
    const bool is_new = point.IsNull();
    if (is_new) {
        point = make_end(curve, type);
        if (!is_live(point))
            return {};
    }

    QEBQZConstraintH tie;
    if (is_live(curve))
        tie = QEBQZConstraintFactory::Create(curve->GetWorkSet(), curve, point, NULL_element, type);
    if (tie.IsNull()) {
        if (is_new)
            point.Erase();
        return {};
    }
    ends.ties.push_back(tie);
    if (is_new)
        ends.points.Append(point);
    return point;
}

/// A whole circle has no ends. Nor has the offset of a line or a conic: it runs along all that its source
/// lies on.
bool has_ends(const QEBQZCurveBdH &curve, double tolerance) {
    if (const QEBQZElementH source = source_of(curve);
        source != curve && (is_bounded_line(source) || is_kind_of(source, QEBQZConicBd_Type)))
        return false;
    const bool may_be_closed = is_a(curve, QEBQZOffsetCurveBd_Type) || is_bounded_ellipse(curve);
    return !may_be_closed || curve->GetBegin().DistanceTo(curve->GetEnd()) > tolerance;
}

/// Answers the points and the ties that it has made.
shared_ends SearchLimits(const geometry_list &targets, double tolerance, bool chain) {
    shared_ends ends;
    for (const QEBQZGeometryH &target : targets)
        if (is_point(target))
            ends.points.Append(target);
    const int drawn_points = ends.points.Size();

    QEBQZCartesianPointH last;
    for (const QEBQZGeometryH &target : targets) {
        if (!is_free(target) || !is_bounded_curve(target))
            continue;
        const QEBQZCurveBdH curve = target;
        if (!has_ends(curve, tolerance))
            continue;

        const QEBQZConstraintH start = QEBQZConstraintIterator::Find(curve, RelimitBegin);
        QEBQZCartesianPointH point = start.IsNull() ? relimit(curve, RelimitBegin, last, ends, tolerance)
                                                    : QEBQZCartesianPointH(start->GetElem2());
        if (is_live(curve)) {
            const QEBQZConstraintH end = QEBQZConstraintIterator::Find(curve, RelimitEnd);
            point = end.IsNull() ? relimit(curve, RelimitEnd, {}, ends, tolerance)
                                 : QEBQZCartesianPointH(end->GetElem2());
        }
        if (chain)
            last = point;
    }
    geometry_list made;
    for (int position = drawn_points + 1; position <= ends.points.Size(); ++position)
        made.Append(ends.points[position]);
    return {made, ends.ties};
}

/// Whether the end of a curve in a set also goes along with anything outside it.
bool joins_set(const QEBQZConstraintH &tie) {
    const QEBQZElementH set = active_set_of(tie->GetElem1()), own = active_set_of(tie->GetElem2());
    bool joins = !own.IsNull() && own != set;
    for (QEBQZConstraintIterator other(tie->GetElem2()); !joins && other();)
        joins = is_relimitation(other->GetCstType()) && active_set_of(other->GetElem1()) != set;
    return joins;
}

/// Rigid sets that lie side by side cannot share every corner: three ties hold them to each other. A curve
/// whose tie would say more gets an end of its own. Answers those.
geometry_list SeparateSets(const geometry_list &drawn, const geometry_list &references, double tolerance,
                           double angular_tolerance, std::vector<QEBQZConstraintH> ties) {
    std::erase_if(ties, [](const QEBQZConstraintH &tie) {
        return !is_live(tie) || active_set_of(tie->GetElem1()).IsNull();
    });
    geometry_list made;
    if (std::ranges::none_of(ties, joins_set))
        return made;

    drawing_fit fit(drawn, references, tolerance, angular_tolerance, ties);
    for (const QEBQZConstraintH &tie : ties) {
        if (!is_live(tie))
            continue;
        drawing_fit::body &curve = fit.body_of(tie->GetElem1()), &point = fit.body_of(tie->GetElem2());
        if (!curve.is_known() || fit.take({Coincidence, {&point, &curve}}) || !joins_set(tie))
            continue;
        const QEBQZCartesianPointH own = make_end(curve.element, tie->GetCstType());
        if (!is_live(own) || !is_live(tie))
            continue;
        as<QEBQZRelimit>(tie).ChangePoint(own);
        made.Append(own);
    }
    return made;
}

bool is_settled(const QEBQZGeometryH &geometry) {
    return !is_free(geometry) || geometry->GetDiagnostic() == QEB2DCstDiag::WellDefined;
}

/// The active set that the geometry belongs to, or that a curve belongs to which ends there.
QEBQZElementH set_at(const QEBQZGeometryH &geometry) {
    QEBQZElementH set = active_set_of(geometry);
    if (is_point(geometry))
        for (QEBQZConstraintIterator tie(geometry); set.IsNull() && tie();)
            if (is_relimitation(tie->GetCstType()))
                set = active_set_of(tie->GetElem1());
    return set;
}

/// Members of one set, and the ends of its curves. Those that meet have been joined before.
bool move_as_one(const QEBQZGeometryH &first, const QEBQZGeometryH &second) {
    const QEBQZElementH set = set_at(first);
    return !set.IsNull() && set == set_at(second);
}

/// Whether an open free-form curve begins and ends on a line, but does not go on from an end of it. To touch
/// the line as well would flatten the curve.
bool rests_on(const drawing_fit::body &curve, const drawing_fit::body &line, double tolerance) {
    if (!curve.is_free_form || !is_bounded_line(line.element))
        return false;
    const QEBQZCurveBd &own = as<QEBQZCurveBd>(curve.element), &edge = as<QEBQZCurveBd>(line.element);
    const auto is_on_edge = [&](const QEBQZMathPoint &end) {
        double foot = 0;
        return edge.GetSupport()->EvalDistance(end, foot) <= tolerance &&
               std::min(end.DistanceTo(edge.GetBegin()), end.DistanceTo(edge.GetEnd())) > tolerance;
    };
    return is_on_edge(own.GetBegin()) && is_on_edge(own.GetEnd()) &&
           own.GetBegin().DistanceTo(own.GetEnd()) > tolerance;
}

/// Whatever holds the source of an offset holds the offset too.
geometry_list without_followers(const geometry_list &drawn) {
    geometry_list own;
    for (const QEBQZGeometryH &geometry : drawn) {
        QEBQZCurveBdH source;
        if (is_live(geometry) && is_a(geometry, QEBQZOffsetCurveBd_Type))
            as<QEBQZOffsetCurveBd>(geometry).GetCurve(source);
        if (source.IsNull() || !drawn.Locate(source))
            own.Append(geometry);
    }
    return own;
}

/// Creates the relations that `targets` nearly satisfy, as far as the drawing can take them.
class relation_search {
public:
    relation_search(QEBQZConstraintManager &manager, const geometry_list &targets,
                    const geometry_list &references, double tolerance, double angular_tolerance)
        : _manager(manager), _targets(targets), _tolerance(tolerance), _angular_tolerance(angular_tolerance),
          _fit(targets, references, tolerance, angular_tolerance) {}

    void SearchTriples(const geometry_list &thirds);
    void SearchDirection();
    /// Answers whether it has found any.
    bool SearchPair(const geometry_list &partners);
    /// What is left to the solver then is exactness.
    void Redraw() { _fit.redraw(); }
    /// Erases the newest relations that say too much since the last solve or have thrown anything far, and
    /// answers whether there were any.
    bool DropUnsound(HRESULT solved);

private:
    bool Relate(drawing_fit::body &target, drawing_fit::body &partner);
    void Remember(const drawing_fit::relation &found, const QEBQZConstraintH &made);
    /// Erases what the fit takes back.
    void UpdateFit();
    /// Erases up to `most` of these, the newest first, and answers whether there were any.
    bool Drop(const std::vector<QEBQZConstraintH> &made, std::size_t most, bool is_thrown,
              const std::function<bool(const QEBQZConstraintH &)> &is_unsound);
    /// Leaves it to the engine, which knows all curves.
    void Propose(const QEBQZElementH &first, const QEBQZElementH &second, const QEBQZElementH &third);

    QEBQZConstraintManager &_manager;
    const geometry_list &_targets;
    const double _tolerance, _angular_tolerance;
    drawing_fit _fit;
    std::vector<QEBQZConstraintH> _proposed;       ///< by the engine
    std::vector<QEBQZConstraintH> _found;          ///< by the fit
    std::vector<drawing_fit::relation> _relations; ///< that these stand for
    std::size_t _dropped_at_once = 1;
};

void relation_search::SearchTriples(const geometry_list &thirds) {
    for (const QEBQZGeometryH &third : thirds)
        for (auto a = _targets.begin(); a != _targets.end(); ++a)
            for (auto b = a + 1; b != _targets.end(); ++b) {
                if (!is_free(*a) && !is_free(*b))
                    continue;
                drawing_fit::body &first = _fit.body_of(*a), &second = _fit.body_of(*b),
                                  &middle = _fit.body_of(third);
                if (first.is_known() && second.is_known() && middle.is_known()) {
                    if (const auto found = _fit.relate(first, second, middle))
                        Remember(*found, QEBQZConstraintFactory::Create(third->GetWorkSet(), *a, *b, third,
                                                                        found->type));
                } else if (!move_as_one(*a, *b)) {
                    Propose(*a, *b, third);
                }
            }
}

void relation_search::SearchDirection() {
    const QEBQZAxisH axis = _manager.GetWorkSet()->GetAbsoluteAxis();
    for (int position = _targets.Size(); position >= 1 && is_live(axis); --position) {
        const QEBQZGeometryH line = _targets[position];
        if (!is_free(line) || !is_bounded_line(line))
            continue;
        const int relation = SpecialAngle(QEBQZLineBdH(line), axis->GetHorizontal(), _angular_tolerance);
        const QEBQZElementH along =
            relation == RELATION_PARALLEL ? axis->GetHorizontal() : axis->GetVertical();
        if (relation == RELATION_NONE || !is_live(along))
            continue;
        const drawing_fit::relation level{Parallelism, {&_fit.body_of(line), &_fit.body_of(along)}};
        if (_fit.take(level))
            Remember(level, QEBQZConstraintFactory::Create(line->GetWorkSet(), line, along, NULL_element,
                                                           Parallelism));
    }
}

/// Every target with every one of `partners`; within one list, each pair once.
bool relation_search::SearchPair(const geometry_list &partners) {
    UpdateFit();
    std::vector<drawing_fit::body *> bodies;
    for (const QEBQZGeometryH &partner : partners)
        bodies.push_back(&_fit.body_of(partner));
    const bool is_one_list = &partners == &_targets;
    bool has_found = false;
    for (int t = 1; t <= _targets.Size(); ++t) {
        const QEBQZGeometryH &target = _targets[t];
        const bool target_is_settled = is_settled(target);
        if (target_is_settled && !is_one_list)
            continue;
        drawing_fit::body &own = _fit.body_of(target);
        for (int p = is_one_list ? t + 1 : 1; p <= partners.Size(); ++p)
            if (const QEBQZGeometryH &partner = partners[p];
                _fit.may_relate(own, *bodies[p - 1]) && partner != target && is_live(partner) &&
                is_live(target) && !(target_is_settled && is_settled(partner)) &&
                !QEBQZConstraintIterator::AreConstrained(target, partner) && !move_as_one(target, partner))
                has_found = Relate(own, *bodies[p - 1]) || has_found;
    }
    return has_found;
}

bool relation_search::Relate(drawing_fit::body &target, drawing_fit::body &partner) {
    const QEBQZElementH &first = target.element, &second = partner.element;
    if (!target.is_known() || !partner.is_known()) {
        if (rests_on(target, partner, _tolerance) || rests_on(partner, target, _tolerance))
            return false;
        Propose(first, second, NULL_element);
        return false;
    }
    const auto found = _fit.relate(target, partner);
    if (!found)
        return false;
    // Parallels hang on the axis if one of them does already.
    const auto end = [&](int i) {
        const QEBQZElementH &element = found->ends[i]->element;
        const QEBQZElementH axis_line =
            found->type == Parallelism ? parallel_axis_line(element) : NULL_element;
        return axis_line.IsNull() ? element : axis_line;
    };
    Remember(*found,
             QEBQZConstraintFactory::Create(first->GetWorkSet(), end(0), end(1), NULL_element, found->type));
    return true;
}

void relation_search::Remember(const drawing_fit::relation &found, const QEBQZConstraintH &made) {
    _relations.push_back(found);
    _found.push_back(made);
}

void relation_search::UpdateFit() {
    for (const drawing_fit::relation &refused : _fit.update())
        for (std::size_t i = 0; i < _found.size(); ++i)
            if (is_live(_found[i]) && _relations[i].says_the_same_as(refused))
                _found[i].Erase();
}

void relation_search::Propose(const QEBQZElementH &first, const QEBQZElementH &second,
                              const QEBQZElementH &third) {
    for (const QEBQZConstraintH &made : _manager.Deduce(_tolerance, _angular_tolerance, first, second, third))
        _proposed.push_back(made);
}

bool relation_search::Drop(const std::vector<QEBQZConstraintH> &made, std::size_t most, bool is_thrown,
                           const std::function<bool(const QEBQZConstraintH &)> &is_unsound) {
    std::vector<QEBQZConstraintH> newest;
    for (auto next = made.rbegin(); next != made.rend() && newest.size() < most; ++next)
        if (is_live(*next) && is_unsound(*next))
            newest.push_back(*next);
    if (is_thrown && !newest.empty())
        _manager.TakeBack();
    for (QEBQZConstraintH &constraint : newest)
        if (is_live(constraint))
            constraint.Erase();
    return !newest.empty();
}

bool relation_search::DropUnsound(HRESULT solved) {
    const auto says_too_much = [&](const QEBQZConstraintH &made) {
        return solved == S_FALSE && is_failure(made->GetDiagnostic());
    };
    // The fit does not know what free-form curves can take, so that proposals are the first to go.
    const bool has_moved = _fit.is_thrown();
    if (Drop(_proposed, 1, has_moved,
             [&](const QEBQZConstraintH &made) { return has_moved || says_too_much(made); }))
        return true;

    // What the fit has found itself seldom goes, but may be much. Twice as many each time need few solves.
    constexpr double far = 2 * drawing_fit::farthest;
    const bool is_thrown = _fit.is_thrown(far);
    const std::size_t most = std::exchange(_dropped_at_once, 2 * _dropped_at_once);
    const auto is_at_thrown = [&](const QEBQZConstraintH &made) {
        return _fit.is_thrown(_fit.body_of(made->GetElem1()), far) ||
               _fit.is_thrown(_fit.body_of(made->GetElem2()), far);
    };
    return Drop(_found, most, is_thrown,
                [&](const QEBQZConstraintH &made) { return says_too_much(made) || is_at_thrown(made); }) ||
           (is_thrown && Drop(_found, most, true, [](const QEBQZConstraintH &) { return true; }));
}

} // namespace

HRESULT QEBQZEditor::DeduceConstraints(const double *tolerance, const double *angular_tolerance) {
    if (!_manager->IsOpen())
        return E_INVALIDARG;
    geometry_list all;
    for_each_member(_manager->GetWorkSet(), [&](const QEBQZElementH &member) {
        if (is_point_or_curve(member))
            all.Append(member);
    });
    return DeduceConstraints({}, {}, all, tolerance, angular_tolerance, DEDUCE_LIMITS | DEDUCE_DIRECTIONS);
}

HRESULT QEBQZEditor::DeduceConstraints(const QEBListValQEBQZGeometryH &references,
                                       const QEBListValQEBQZGeometryH &thirds,
                                       QEBListValQEBQZGeometryH &targets, const double *tolerance,
                                       const double *angular_tolerance, int flags) {
    // Within wider ones all points would be one, and every line both parallel and perpendicular to the next.
    const double farthest = QEBQZTolerance::GetModelSize(), widest_angle = QEBPI / 4;
    if ((tolerance && *tolerance > farthest) || (angular_tolerance && *angular_tolerance > widest_angle))
        return E_INVALIDARG;
    const double resolution = QEBQZTolerance::GetResolution(), least_angle = QEBQZTolerance::GetAngle(0);
    const double linear = tolerance && *tolerance > resolution ? *tolerance : 0.1 * resolution;
    const double angular =
        angular_tolerance && *angular_tolerance > least_angle ? *angular_tolerance : least_angle;

    // The host may destroy this editor when it hears of a new constraint, and change its lists.
    QEBQZEditor self(*this);
    QEBQZConstraintManager &manager = *self._manager;
    const geometry_list working = working_list(references), middles = thirds;
    geometry_list searched = targets;
    HRESULT status = self.Evaluate(working, 1, QEB2DSolvingMode::Standard);
    if (FAILED(status) || manager.ListsStranger(searched))
        return FAILED(status) ? status : E_INVALIDARG;

    // A search that has run answers for itself.
    if ((flags & (DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS)) || middles.Size() > 0)
        status = S_OK;
    const auto join = [&](const geometry_list &points) {
        for (const QEBQZGeometryH &point : points) {
            searched.Append(point);
            targets.Append(point);
        }
    };
    if (flags & DEDUCE_LIMITS) {
        const bool chain = flags & DEDUCE_CHAINED;
        const shared_ends made = SearchLimits(searched, linear, chain);
        join(made.points);
        // What is chained may come from far.
        if (!chain)
            join(SeparateSets(searched, working, linear, angular, made.ties));
    }
    relation_search search(manager, searched, working, linear, angular);
    search.SearchTriples(middles);
    if (flags & DEDUCE_DIRECTIONS)
        search.SearchDirection();

    // What floats is held by the first that is listed, so that the references stay.
    geometry_list staying = working;
    for (const QEBQZGeometryH &target : searched)
        staying.Append(target);

    const bool references_first = flags & DEDUCE_REFERENCES_FIRST;
    for (const bool with_references : {references_first, !references_first})
        if ((flags & DEDUCE_PAIRS) && status == S_OK) {
            // What has been found moves the drawing a little, and more may have come near.
            while (search.SearchPair(with_references ? working : searched))
                ;
            status = with_notices_held(self._manager, [&](QEBQZConstraintManager &) {
                search.Redraw();
                HRESULT solved = self.Evaluate(staying, 1, QEB2DSolvingMode::Standard);
                while (search.DropUnsound(solved))
                    solved = self.Evaluate(staying, 1, QEB2DSolvingMode::Standard);
                return solved;
            });
        }

    if ((flags & DEDUCE_DIMENSIONS) && SUCCEEDED(status))
        status = manager.AutodimensionLists(without_followers(working), without_followers(searched),
                                            references_first);
    return status;
}
