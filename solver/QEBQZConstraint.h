#pragma once

#include "model/QEBQZElement.h"

class QEBQZConstraintManager;
class QEBQZMathTransformation;

/// Ties one to three elements together and, if it is a dimension, carries a value.
///
/// Constraints come from `QEBQZConstraintFactory`. Each of the elements owns a link to the constraint, so the
/// constraint hears of their changes and is erased with any of them. An erased constraint still names them.
class SKETCH_SOLVER_EXPORT QEBQZConstraint : public QEBQZElement {
public:
    explicit QEBQZConstraint(const QEBQZObjectH &work_set);
    ~QEBQZConstraint() override;

    virtual QEB2DCstType GetCstType() const = 0;

    /// Elements that the constraint does not have are null.
    const QEBQZElementH &GetElem1() const;
    virtual const QEBQZElementH &GetElem2() const;
    virtual const QEBQZElementH &GetElem3() const;
    virtual HRESULT GetElements(QEBQZElementH &first, QEBQZElementH &second, QEBQZElementH &third) const;
    /// The line along which a distance or a length is measured, or null. It is not one of the elements.
    virtual const QEBQZElementH &GetDirection() const;

    /// The imposed value of a driving dimension, the present one of a measured dimension; else 0.
    virtual double GetValue();
    /// S_FALSE for the value that it has, E_INVALIDARG for one that is not finite, E_FAIL for a constraint
    /// without value. Nothing moves before the next solve.
    virtual HRESULT SetValue(const double &value);

    QEB2DCstMode GetCstMode() const;
    /// A dimension that starts to drive imposes what it measures at that moment. The diagnostic is lost.
    virtual void SetCstMode(QEB2DCstMode mode);

    /// Brings up to date what follows from the constraint without a solve.
    virtual HRESULT Synchronize();

    // Help values say near which place of a curve the constraint is meant: they choose the side or the
    // branch. S_OK when one was found or stored, S_FALSE when there is none.

    virtual HRESULT GetHelpParam(const QEBQZElementH &element, double &param) const;
    virtual HRESULT SetHelpParam(const QEBQZElementH &element, const double &param);
    virtual HRESULT GetHelpPoint(const QEBQZElementH &element, double point[2]) const;
    virtual HRESULT SetHelpPoint(const QEBQZElementH &element, const double point[2]);
    /// Takes the help points on a circle or an ellipse along when it is moved without the engine. E_FAIL for
    /// any other element.
    static HRESULT TransformHelpPoints(const QEBQZElementH &element, QEBQZMathTransformation &transformation);

protected:
    void Create1(const QEBQZElementH &element);
    void Erase() override;
    /// Turns the engine's `d_status_code` into the diagnostic.
    virtual void _UpdateDiagnostic(int status);
    SKETCH_SOLVER_INTERNAL QEB2DCstDiag _DiagnosticOf(int status) const;

    /// Null while no editor is open on the model.
    SKETCH_SOLVER_INTERNAL QEBQZConstraintManager *_GetManager() const;
    /// `RemoveNode` and `UpdateDiagnostic` of the kinds whose node is a dimension of the engine.
    SKETCH_SOLVER_INTERNAL void _RemoveDimensionNode(sketch_solver::dimension_system *engine);
    SKETCH_SOLVER_INTERNAL void _ReadDimensionStatus(sketch_solver::dimension_system *engine);
    /// `SetValue` of every dimension; `stored` is where it keeps its value.
    SKETCH_SOLVER_INTERNAL HRESULT _StoreValue(double &stored, double value);
    /// `SetDirection` of the dimensions that have one, likewise.
    SKETCH_SOLVER_INTERNAL void _StoreDirection(QEBQZElementH &stored, const QEBQZElementH &line);

private:
    friend class QEBQZConstraintFactory;

    QEBQZElementH _first;
    QEB2DCstMode _mode = QEB2DCstMode::Driving;
};
