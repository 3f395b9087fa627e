#pragma once

#include "model/QEBQZCurve.h"

#include <initializer_list>

class QEBPCurve;

/// What ellipses, circles, hyperbolas and parabolas share: a centre (the apex of a parabola) and the
/// direction of the main axis. The second axis is that direction turned a quarter turn counter-clockwise.
class SKETCH_SOLVER_EXPORT QEBQZConic : public QEBQZCurve {
public:
    ~QEBQZConic() override;

    const QEBQZMathPoint &GetCenter() const;
    const QEBQZMathDirection &GetDirection() const;
    void SetCenter(const QEBQZMathPoint &center);
    void SetDirection(const QEBQZMathDirection &direction);
    virtual HRESULT GetExcentricity(double *excentricity) const = 0;

    /// The centre and the angle of the direction. Each kind of conic appends its own values.
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;

    /// The whole conic as a host curve.
    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const override;
    /// The piece between two rising parameters as a host curve, which belongs to the factory of `plane`.
    virtual HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry, double from,
                                      double to) const = 0;

    /// The exact foot of `point`: a conic need not guess.
    HRESULT FindInitialization(const double *range, double ratio, const double *point,
                               double &param) const override;
    /// Measured on a temporary host curve, so the conic must belong to an open model.
    HRESULT GetParamAtLength(double from, double length, double *param) const override;
    HRESULT GetLengthAtParam(double from, double to, double *length) const override;

protected:
    explicit QEBQZConic(const QEBQZObjectH &work_set);

    static constexpr int _PlacementSize = 3;

    // `ApplyTransfo`, `GetData` and `PutData` of a conic whose size is given by these lengths.

    SKETCH_SOLVER_INTERNAL void _Transform(const QEBQZMathTransformation &transformation,
                                           std::initializer_list<double *> lengths);
    SKETCH_SOLVER_INTERNAL void _GetData(double *data, std::initializer_list<double> lengths) const;
    SKETCH_SOLVER_INTERNAL void _PutData(const double *data, std::initializer_list<double *> lengths);

    /// Between the conic's parameter and that of a host curve made from it, by way of the point.
    HRESULT _ConvertParamToVRX(const QEBPCurve *host, double param, double *host_param) const;
    HRESULT _ConvertParamFromVRX(const QEBPCurve *host, double host_param, double *param) const;

    QEBQZMathPoint _center;
    QEBQZMathDirection _direction;
};
