#pragma once

#include "model/QEBQZCCV.h"
#include "model/QEBQZCurveBd.h"
#include "model/RegenerationPair.h"

class QEBWire;

/// A chain of the host's curves as one curve of the sketch. On a closed support it runs from its start to its
/// end with the parameter, across the seam if need be, and its sense is data of its own.
class SKETCH_SOLVER_EXPORT QEBQZCCVBd : public QEBQZCurveBd {
public:
    explicit QEBQZCCVBd(const QEBQZObjectH &work_set);
    ~QEBQZCCVBd() override;
    const QEBQZType &Type() const override;

    // Both take the whole chain. With `prepare` it only stands ready for `Regenerate`, with the limits
    // `start` and `end` where those are given.

    /// The wire as it is seen on the sketch plane; backwards for a negative `orientation`.
    HRESULT Create(QEBWire *wire, QEBSurface *surface, int orientation = 1, int prepare = 0,
                   const double *start = nullptr, const double *end = nullptr);
    /// Takes over `form`, unless it fails.
    HRESULT Create(QEBGeoFactory *factory, QEBFrFNurbsMultiForm *form, int prepare = 0,
                   const double *start = nullptr, const double *end = nullptr);
    /// `mode` is a `support_switch`.
    HRESULT Regenerate(sketch_solver::dimension_system *, int mode) override;

    /// Start, end and sense.
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;
    /// E_NOTIMPL: a chain is no single curve of the host.
    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const override;
    /// Replaces the lists by new curves of the host, one for each smooth part between the limits.
    virtual HRESULT GetResultGeometry(QEBPlane *plane, QEBListPtrQEBGeometry &curves,
                                      QEBRawCollint &orientations) const;
    HRESULT GetResultBody(QEBPlane *plane, QEBBody *&body, int freeze) const override;

    /// These two are the support's, whatever the limits.
    double EvalDistance(const QEBQZMathPoint &point, double &param) const override;
    HRESULT GetParamAtPoint(unsigned long count, const double *points, const double *initial,
                            double *distances, double *params, unsigned long *flags) const override;
    /// On a closed support `low` lies within its extents and `high` at most one turn further.
    HRESULT GetParamExtents(double *low, double *high) const override;
    int IsClosed() const override;
    /// Where the curve passes `point` more than once, the limit goes to the first passage.
    HRESULT SetBegin(const QEBQZMathPoint &point) override;
    HRESULT SetEnd(const QEBQZMathPoint &point) override;

protected:
    void Erase() override;
    void ModifyAfter() override;

    QEBQZCCV &_Composite() const { return static_cast<QEBQZCCV &>(*_support.Get()); }
    /// The form of a wire in the coordinates of its surface; null when the host makes none.
    SKETCH_SOLVER_INTERNAL static std::unique_ptr<QEBFrFNurbsMultiForm>
    _FormOf(QEBWire *wire, QEBSurface *surface, int orientation);

private:
    RegenerationPair _pair{*this};
};
