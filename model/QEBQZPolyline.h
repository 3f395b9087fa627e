#pragma once

#include "host/geometry_factory.h"
#include "model/QEBQZCurve.h"

#include <vector>

/// A chain of straight segments. The parameter i + u, with u from 0 to 1, lies between the vertices i and
/// i + 1, which count from 0. Until it has vertices it evaluates to the origin and its queries answer E_FAIL.
class SKETCH_SOLVER_EXPORT QEBQZPolyline : public QEBQZCurve {
public:
    explicit QEBQZPolyline(const QEBQZObjectH &work_set);
    ~QEBQZPolyline() override;
    const QEBQZType &Type() const override;

    /// `vertices` holds x and y of each. E_INVALIDARG, and no change, for fewer than two.
    HRESULT SetPolylineData(unsigned long count, const double *vertices, unsigned char closed);
    HRESULT GetPolylineInfo(unsigned long *count, unsigned char *closed) const;
    /// E_INVALIDARG unless `count` is the number of vertices.
    HRESULT GetPolylineData(unsigned long count, double *vertices) const;

    void ApplyTransfo(QEBQZMathTransformation &transformation) override;
    /// The number of vertices, 1 if closed, then the vertices. Putting them sends no notice.
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;
    using QEBQZCurve::GetResultGeometry;
    /// Replaces the lists by a new line of the host for each segment; after a failure they are empty.
    HRESULT GetResultGeometry(QEBPlane *plane, QEBListPtrQEBGeometry &lines,
                              QEBRawCollint &orientations) const;
    HRESULT GetResultBody(QEBPlane *plane, QEBBody *&body, int freeze) const override;

    void ParametricEvaluator(const double &param, double *point, double *first, double *second,
                             double *third) const override;
    QEBQZMathBox GetBoundingBox() const override;
    QEBQZMathBox GetBoundingBox_par(const double &from, const double &to) const override;
    HRESULT GetParamExtents(double *low, double *high) const override;
    /// A polyline does not measure lengths: both answer E_NOTIMPL.
    HRESULT GetParamAtLength(double from, double length, double *param) const override;
    HRESULT GetLengthAtParam(double from, double to, double *length) const override;
    int IsClosed() const override;
    /// The two ends and the vertices between them, whatever the sag.
    HRESULT GetDiscretisation(const double &from, const double &to, const double &sag, int *count,
                              double **params, double **points) const override;
    /// The inner vertices; the seam of a closed polyline is none of them.
    HRESULT GetNumberOfDiscontinuities(unsigned long *count) const override;
    HRESULT GetDiscontinuityData(unsigned long index, int side, double *param, double *point, double *first,
                                 double *second) const override;

private:
    /// A parameter as the vertex before it and the way from there.
    struct Place {
        std::size_t vertex;
        double way;
    };
    SKETCH_SOLVER_INTERNAL Place _WFromWs(double param) const;
    SKETCH_SOLVER_INTERNAL void _Store(std::size_t count, const double *vertices, bool closed);

    std::size_t _NumberOfSegments() const {
        return _vertices.size() - (_is_closed || _vertices.empty() ? 0 : 1);
    }
    /// After the last vertex comes the first.
    const QEBQZMathPoint &_Vertex(std::size_t index) const { return _vertices[index % _vertices.size()]; }

    std::vector<QEBQZMathPoint> _vertices;
    bool _is_closed = false;
};
