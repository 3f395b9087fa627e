#pragma once

#include "solver/QEBQZConstraint.h"

#include <array>
#include <optional>

/// A constraint between two elements: one dimension of the engine, with a help value on each element.
///
/// On circles and ellipses a help value is kept as a point, which stays meaningful when the engine turns
/// the curve; on other curves as a parameter. A point can be read as a parameter.
class SKETCH_SOLVER_EXPORT QEBQZConstraint2 : public QEBQZConstraint {
public:
    explicit QEBQZConstraint2(const QEBQZObjectH &work_set);
    ~QEBQZConstraint2() override;

    const QEBQZElementH &GetElem2() const override;
    HRESULT GetElements(QEBQZElementH &first, QEBQZElementH &second, QEBQZElementH &third) const override;

    HRESULT GetHelpParam(const QEBQZElementH &element, double &param) const override;
    /// E_INVALIDARG for an element that is null or erased.
    HRESULT SetHelpParam(const QEBQZElementH &element, const double &param) override;
    HRESULT GetHelpPoint(const QEBQZElementH &element, double point[2]) const override;
    HRESULT SetHelpPoint(const QEBQZElementH &element, const double point[2]) override;

    /// Makes the elements' nodes first. When one of them takes no part, neither does the constraint. The
    /// answer is `NODE_WANTED` whenever it is left without node.
    void *UpdateNode(sketch_solver::dimension_system *engine) override;
    void RemoveNode(sketch_solver::dimension_system *engine) override;
    void UpdateDiagnostic(sketch_solver::dimension_system *engine) override;

protected:
    void Create2(const QEBQZElementH &first, const QEBQZElementH &second);
    void Erase() override;

    /// `Create2` without the closing notice.
    SKETCH_SOLVER_INTERNAL void _Link(const QEBQZElementH &first, const QEBQZElementH &second);

    QEBQZElementH _second;

private:
    friend class QEBQZConstraintFactory;

    struct Help {
        std::optional<double> param;
        std::optional<std::array<double, 2>> point;
    };

    /// The index into `_help`; none for an element that is neither the first nor the second.
    SKETCH_SOLVER_INTERNAL std::optional<std::size_t> _SideOf(const QEBQZElementH &element) const;

    std::array<Help, 2> _help;
};

/// A constraint of two elements about a third.
class SKETCH_SOLVER_EXPORT QEBQZConstraint3 : public QEBQZConstraint2 {
public:
    explicit QEBQZConstraint3(const QEBQZObjectH &work_set);
    ~QEBQZConstraint3() override;

    const QEBQZElementH &GetElem3() const override;
    HRESULT GetElements(QEBQZElementH &first, QEBQZElementH &second, QEBQZElementH &third) const override;

    void *UpdateNode(sketch_solver::dimension_system *engine) override;

protected:
    void Create3(const QEBQZElementH &first, const QEBQZElementH &second, const QEBQZElementH &third);
    void Erase() override;

private:
    friend class QEBQZConstraintFactory;
    friend class QEBQZMidPoint;

    QEBQZElementH _third;
};
