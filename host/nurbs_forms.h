#pragma once

// Curves as chains of polynomial arcs that can be cut and joined. What cannot be done raises a `QEBError`.

#include "host/plane_curves.h"

#include <functional>
#include <span>

/// A chain of arcs in the coordinates of a plane, over one parameter. It belongs to no factory. Unlike a
/// curve it is all that it consists of: it has no limits of its own.
class SKETCH_SOLVER_EXPORT QEBFrFNurbsMultiForm {
public:
    /// One knot more than arcs; each arc starts where the one before it ends.
    QEBFrFNurbsMultiForm(std::vector<double> knots, std::vector<QEBQuinticArc> arcs);
    QEBFrFNurbsMultiForm(const QEBFrFNurbsMultiForm &other);
    QEBFrFNurbsMultiForm(QEBFrFNurbsMultiForm &&other) noexcept;
    QEBFrFNurbsMultiForm &operator=(QEBFrFNurbsMultiForm &&other) noexcept;
    virtual ~QEBFrFNurbsMultiForm();

    /// A smooth function over `limits`, with the same parameter. The form stays far within `tolerance`, so
    /// that it hardly jumps when a change of the function changes the number of arcs.
    static QEBFrFNurbsMultiForm Fit(const std::function<QEBCrvEvaluation(double)> &function,
                                    QEBCrvLimits limits, double tolerance);
    /// Likewise a part of a curve, corners included.
    static QEBFrFNurbsMultiForm Fit(const QEBCurveRange &range, double tolerance);
    /// One after the other, from the first parameter of the first. Gaps up to `tolerance` are closed.
    static QEBFrFNurbsMultiForm Concatenate(std::span<const QEBFrFNurbsMultiForm> forms, double tolerance);

    /// Good until the form changes.
    const QEBPNurbs &GetCurve() const { return *_curve; }
    QEBCrvLimits GetMaxExtremities() const { return _curve->GetLimits(); }
    QEBCrvEvaluation EvalStart() const { return _curve->Eval(GetMaxExtremities().low); }
    QEBCrvEvaluation EvalEnd() const { return _curve->Eval(GetMaxExtremities().high); }
    bool IsClosed(double tolerance) const { return (EvalEnd().point - EvalStart().point).Norm() < tolerance; }

    /// Keeps what lies within `limits`; every point keeps its parameter.
    void ActiveSplit(QEBCrvLimits limits);
    /// Runs the other way, over the same range of the parameter.
    void Invert();
    /// Moves and stretches the parameter onto `limits`.
    void ChangeParametricSpace(QEBCrvLimits limits);
    void Transform(const QEBMathTransformation2D &map) { _curve->Transform(map); }

    /// The form cut wherever its first or second derivative jumps by enough to bend an arc by `tolerance`.
    std::vector<QEBPNurbs> ConvertToC2PNurbs(double tolerance) const;

private:
    std::unique_ptr<QEBPNurbs> _curve;
};

using QEBMathNurbsMultiForm = QEBFrFNurbsMultiForm;
