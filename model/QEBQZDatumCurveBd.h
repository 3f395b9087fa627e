#pragma once

#include "model/QEBQZPCurve.h"
#include "model/QEBQZPCurveBd.h"
#include "model/RegenerationPair.h"

/// A finished curve of the host with limits. The solver moves it as a whole and never changes its shape.
class SKETCH_SOLVER_EXPORT QEBQZDatumCurveBd : public QEBQZPCurveBd {
public:
    explicit QEBQZDatumCurveBd(const QEBQZObjectH &work_set);
    ~QEBQZDatumCurveBd() override;
    const QEBQZType &Type() const override;

    /// Copies `curve` and takes its limits. With `prepare` the copy only stands ready for `Regenerate`, with
    /// the limits `start` and `end` where those are given.
    HRESULT Create(QEBPCurve *curve, int prepare = 0, const double *start = nullptr,
                   const double *end = nullptr);
    int GetGeomType() const;

    /// S_FALSE: there is nothing to compute.
    HRESULT Compute() override;
    /// `mode` is a `support_switch`.
    HRESULT Regenerate(sketch_solver::dimension_system *, int mode) override;

protected:
    void Erase() override;

private:
    QEBQZPCurve &_PCurve() const { return static_cast<QEBQZPCurve &>(*_support.Get()); }

    RegenerationPair _pair{*this};
};
