#pragma once

#include "model/QEBQZCurve.h"

/// An infinite line. Its parameter is the signed distance from its origin along its direction.
class SKETCH_SOLVER_EXPORT QEBQZLine : public QEBQZCurve {
public:
    /// The x axis.
    explicit QEBQZLine(const QEBQZObjectH &work_set);
    ~QEBQZLine() override;
    const QEBQZType &Type() const override;

    /// The line from `first` towards `second`. Its origin is its point nearest to the origin of the sketch;
    /// with the environment variable OLD_LINE_PARAM set it is `first`.
    void Create(const QEBQZMathPoint &first, const QEBQZMathPoint &second);
    void CreateInfinite(const QEBQZMathPoint &origin, const QEBQZMathDirection &direction);

    virtual const QEBQZMathPoint &GetOrigin() const;
    virtual const QEBQZMathDirection &GetDirection() const;
    HRESULT GetLineData(double origin[2], double direction[2]) const;
    HRESULT SetLineData(const double origin[2], const double direction[2]);

    void ApplyTransfo(QEBQZMathTransformation &transformation) override;
    /// Origin, then direction.
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;
    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const override;

    void ParametricEvaluator(const double &param, double *point, double *first, double *second,
                             double *third) const override;
    double EvalDistance(const QEBQZMathPoint &point, double &param) const override;
    QEBQZMathBox GetBoundingBox() const override;
    QEBQZMathBox GetBoundingBox_par(const double &from, const double &to) const override;
    HRESULT GetParamAtLength(double from, double length, double *param) const override;
    HRESULT GetLengthAtParam(double from, double to, double *length) const override;
    HRESULT GetDiscretisation(const double &from, const double &to, const double &sag, int *count,
                              double **params, double **points) const override;

private:
    /// The value of OLD_LINE_PARAM when the library was loaded; null when it was not set.
    static const char *const _OLD_PARAMETRAGE;

    QEBQZMathPoint _origin{0, 0};
    QEBQZMathDirection _direction;
};

/// The `direction_relation_code` of two lines; RELATION_NONE when a handle is null.
SKETCH_SOLVER_EXPORT int SpecialAngle(const QEBQZLineH &first, const QEBQZLineH &second,
                                      const double &tolerance);
