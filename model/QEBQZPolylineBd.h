#pragma once

#include "model/QEBQZCurveBd.h"
#include "model/QEBQZPolyline.h"

/// The polyline that a host draws and constrains.
class SKETCH_SOLVER_EXPORT QEBQZPolylineBd : public QEBQZCurveBd {
public:
    explicit QEBQZPolylineBd(const QEBQZObjectH &work_set);
    ~QEBQZPolylineBd() override;
    const QEBQZType &Type() const override;

    /// A limit given as null lies on that end of the polyline. A closed one is always whole.
    HRESULT SetPolylineData(unsigned long count, const double *vertices, unsigned char closed,
                            const double *start = nullptr, const double *end = nullptr);
    HRESULT GetPolylineInfo(unsigned long *count, unsigned char *closed) const;
    HRESULT GetPolylineData(unsigned long count, double *vertices) const;

    /// E_NOTIMPL: a polyline is no single curve of the host.
    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const override;
    /// These two are the support's, whatever the limits.
    virtual HRESULT GetResultGeometry(QEBPlane *plane, QEBListPtrQEBGeometry &lines,
                                      QEBRawCollint &orientations) const;
    HRESULT GetResultBody(QEBPlane *plane, QEBBody *&body, int freeze) const override;

private:
    QEBQZPolyline &_Polyline() const { return static_cast<QEBQZPolyline &>(*_support.Get()); }
};
