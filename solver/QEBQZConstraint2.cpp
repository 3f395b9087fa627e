/*
 * Ties two or three elements to one constraint, keeps a help value for each of the first two, and
 * enters the constraint in the engine as a single dimension node. Creation stores the elements,
 * links them and only then sends one closing `ModifyAfter`; erasing removes the links in the
 * opposite order, derived class before base. The help calls find their slot through `_SideOf`, so
 * the third element of a three-element constraint has none. `UpdateNode` builds the node from the
 * stored elements, and the remaining node work goes to shared helpers of the base class.
 */
#include "solver/QEBQZConstraint2.h"

#include "model/QEBQZCurve.h"
#include "model/QEBQZLink.h"
#include "solver/engine_nodes.h"

#include <algorithm>

using namespace sketch_solver;

QEBQZConstraint2::QEBQZConstraint2(const QEBQZObjectH &work_set) : QEBQZConstraint(work_set) {}
QEBQZConstraint2::~QEBQZConstraint2() = default;

void QEBQZConstraint2::_Link(const QEBQZElementH &first, const QEBQZElementH &second) {
    Create1(first);
    _second = second;
    QEBQZLink::AddLink(second, this);
}

void QEBQZConstraint2::Create2(const QEBQZElementH &first, const QEBQZElementH &second) {
    _Link(first, second);
    ModifyAfter();
}

void QEBQZConstraint2::Erase() {
    // `_second` is not reset, because `GetElem2` must still answer after the erasure.
    QEBQZLink::RemoveLink(_second, this);
    QEBQZConstraint::Erase();
}

const QEBQZElementH &QEBQZConstraint2::GetElem2() const { return _second; }

HRESULT QEBQZConstraint2::GetElements(QEBQZElementH &first, QEBQZElementH &second,
                                      QEBQZElementH &third) const {
    QEBQZConstraint::GetElements(first, second, third);
    second = _second;
    return S_OK;
}

std::optional<std::size_t> QEBQZConstraint2::_SideOf(const QEBQZElementH &element) const {
    // The first place wins if one element fills both, so only slot 0 would then be used.
    if (element == GetElem1())
        return 0;
    if (element == _second)
        return 1;
    return std::nullopt;
}

HRESULT QEBQZConstraint2::GetHelpPoint(const QEBQZElementH &element, double point[2]) const {
    const auto side = _SideOf(element);
    if (!side || !_help[*side].point)
        return S_FALSE;
    if (!point)
        return E_INVALIDARG;
    std::ranges::copy(*_help[*side].point, point);
    return S_OK;
}

HRESULT QEBQZConstraint2::SetHelpPoint(const QEBQZElementH &element, const double point[2]) {
    if (!point)
        return E_INVALIDARG;
    if (const auto side = _SideOf(element))
        _help[*side].point = std::array{point[0], point[1]};
    ModifyAfter();
    return S_OK;
}

HRESULT QEBQZConstraint2::GetHelpParam(const QEBQZElementH &element, double &param) const {
    const auto side = _SideOf(element);
    if (!side)
        return S_FALSE;
    const Help &help = _help[*side];
    // A stored parameter is answered before a point is looked at.
    if (help.param) {
        param = *help.param;
        return S_OK;
    }
    // The constraint can outlive its element as a name only, so life and kind are checked before
    // the cast.
    if (!help.point || !is_live(element) || !is_kind_of(element, QEBQZCurve_Type))
        return S_FALSE;
    const QEBQZCurveH support = as<QEBQZCurve>(element).GetSupport();
    // The parameter is computed from the present shape of the curve at each call and not stored. A
    // failure of the projection goes straight to the caller.
    return support->GetParamAtPoint(1, help.point->data(), nullptr, nullptr, &param, nullptr);
}

HRESULT QEBQZConstraint2::SetHelpParam(const QEBQZElementH &element, const double &param) {
    if (!is_live(element))
        return E_INVALIDARG;
    // The parameter is turned into a point on the curve as it stands now. `SetHelpPoint` sends the
    // notice, so this branch returns without a second one.
    if (is_bounded_ellipse(element)) {
        if (double point[2]; SUCCEEDED(as<QEBQZCurve>(element).GetPointAtParam(1, &param, point)))
            SetHelpPoint(element, point);
        return S_OK;
    }
    if (const auto side = _SideOf(element))
        _help[*side].param = param;
    ModifyAfter();
    return S_OK;
}

void *QEBQZConstraint2::UpdateNode(dimension_system *engine) {
    if (!WantsNode())
        return GetNode();
    const auto add = [&](auto... ends) { return engine->add_d(application_pointer_of(this), ends...); };
    SetNode(node_over(engine, add, GetElem1(), _second));
    return HasNode() ? GetNode() : NODE_WANTED;
}

void QEBQZConstraint2::RemoveNode(dimension_system *engine) { _RemoveDimensionNode(engine); }
void QEBQZConstraint2::UpdateDiagnostic(dimension_system *engine) { _ReadDimensionStatus(engine); }

QEBQZConstraint3::QEBQZConstraint3(const QEBQZObjectH &work_set) : QEBQZConstraint2(work_set) {}
QEBQZConstraint3::~QEBQZConstraint3() = default;

void QEBQZConstraint3::Create3(const QEBQZElementH &first, const QEBQZElementH &second,
                               const QEBQZElementH &third) {
    // `_Link` and not `Create2`, which would announce the constraint while `_third` is still null.
    _Link(first, second);
    _third = third;
    QEBQZLink::AddLink(third, this);
    ModifyAfter();
}

void QEBQZConstraint3::Erase() {
    QEBQZLink::RemoveLink(_third, this);
    QEBQZConstraint2::Erase();
}

const QEBQZElementH &QEBQZConstraint3::GetElem3() const { return _third; }

HRESULT QEBQZConstraint3::GetElements(QEBQZElementH &first, QEBQZElementH &second,
                                      QEBQZElementH &third) const {
    QEBQZConstraint2::GetElements(first, second, third);
    third = _third;
    return S_OK;
}

void *QEBQZConstraint3::UpdateNode(dimension_system *engine) {
    if (!WantsNode())
        return GetNode();
    // Same course as for two elements, but the engine call takes three ends.
    const auto add = [&](auto... ends) { return engine->add_d3(application_pointer_of(this), ends...); };
    SetNode(node_over(engine, add, GetElem1(), _second, _third));
    return HasNode() ? GetNode() : NODE_WANTED;
}
