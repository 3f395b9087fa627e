/*
 * Stores a chain of vertices with a closure flag and treats it as a curve whose parameter grows by
 * 1 for each segment. _WFromWs splits a parameter into a vertex and a way along the next segment,
 * and the evaluator, the box and the discretisation all build on it. _Vertex wraps its index, so
 * the closing segment of a closed chain needs no code of its own. A polyline may be empty, and
 * each query has to deal with that before it reaches _Vertex, which divides by the number of
 * vertices.
 */
#include "model/QEBQZPolyline.h"

#include "model/curve_arithmetic.h"
#include "model/curve_samples.h"
#include "model/host_curves.h"

using namespace sketch_solver;

namespace {

/// The count and the closure stand before the vertices in the data.
constexpr std::size_t polyline_header = 2;

} // namespace

QEBQZPolyline::QEBQZPolyline(const QEBQZObjectH &work_set) : QEBQZCurve(work_set) {}

QEBQZPolyline::~QEBQZPolyline() = default;

const QEBQZType &QEBQZPolyline::Type() const { return QEBQZPolyline_Type; }

// ==== Data ====

void QEBQZPolyline::_Store(std::size_t count, const double *vertices, bool closed) {
    // Replaces the whole chain and sends no notice. The old vertices go first, so the source must
    // not point into them, and the callers have to check the count and the pointer.
    _vertices.clear();
    for (std::size_t i = 0; i < count; ++i)
        _vertices.emplace_back(vertices + 2 * i);
    _is_closed = closed;
}

HRESULT QEBQZPolyline::SetPolylineData(unsigned long count, const double *vertices, unsigned char closed) {
    if (count < 2 || !vertices)
        return E_INVALIDARG;
    _Store(count, vertices, closed != 0);
    ModifyAfter();
    return S_OK;
}

HRESULT QEBQZPolyline::GetPolylineInfo(unsigned long *count, unsigned char *closed) const {
    if (!count || !closed)
        return E_INVALIDARG;
    *count = static_cast<unsigned long>(_vertices.size());
    *closed = _is_closed;
    // Both outputs are written even when there are no vertices, so the caller then reads a count
    // of 0 along with E_FAIL.
    return _vertices.empty() ? E_FAIL : S_OK;
}

HRESULT QEBQZPolyline::GetPolylineData(unsigned long count, double *vertices) const {
    // The count must match exactly because the loop writes two doubles for each vertex, whatever
    // room the caller has.
    if (count != _vertices.size() || !vertices)
        return E_INVALIDARG;
    for (std::size_t i = 0; i < _vertices.size(); ++i)
        _vertices[i].GetCoord(vertices + 2 * i);
    return S_OK;
}

void QEBQZPolyline::ApplyTransfo(QEBQZMathTransformation &transformation) {
    // An empty or protected polyline is left as it is, without a notice.
    if (_vertices.empty() || !Autorization(PROTECTION_FIXED))
        return;
    for (QEBQZMathPoint &vertex : _vertices)
        transformation.ApplyTransfo(vertex);
    ModifyAfter();
}

// Three vertices take 2 + 6 = 8 values.
int QEBQZPolyline::GetSizeOfData() const { return static_cast<int>(polyline_header + 2 * _vertices.size()); }

void QEBQZPolyline::GetData(double *data) const {
    if (!data)
        return;
    data[0] = static_cast<double>(_vertices.size());
    data[1] = _is_closed;
    GetPolylineData(static_cast<unsigned long>(_vertices.size()), data + polyline_header);
}

void QEBQZPolyline::PutData(const double *data) {
    // NaN and negative counts fail the comparisons and leave the polyline unchanged. The upper
    // bound keeps 2 + 2 * count within an int, as GetSizeOfData needs. A count of 0 is accepted
    // and empties the polyline.
    if (data && data[0] >= 0 && data[0] <= std::numeric_limits<int>::max() / 4)
        _Store(static_cast<std::size_t>(data[0]), data + polyline_header, data[1] >= 0.5);
}

HRESULT QEBQZPolyline::GetResultGeometry(QEBPlane *plane, QEBListPtrQEBGeometry &lines,
                                         QEBRawCollint &orientations) const {
    lines.RemoveAll();
    orientations.RemoveAll();
    QEBGeoFactory *factory = result_factory(plane);
    if (!factory || _NumberOfSegments() == 0)
        return E_FAIL;
    return host_status([&] {
        // The lines stay in temporaries until the last one exists, so an exception halfway leaves
        // both lists empty.
        std::vector<QEBTemporary<QEBPLine>> made;
        // Three vertices give two lines when open and three when closed, where the last line ends
        // at vertex 0.
        for (std::size_t i = 0; i < _NumberOfSegments(); ++i)
            made.emplace_back(factory->CreatePLine(plane, to_host(_Vertex(i)), to_host(_Vertex(i + 1))));
        // From here the list holds the released line. Each line was made from vertex i to vertex i
        // + 1, so it runs the way of the polyline and its orientation is 1.
        for (QEBTemporary<QEBPLine> &line : made) {
            lines.Append(line.release());
            orientations.Append(1);
        }
    });
}

HRESULT QEBQZPolyline::GetResultBody(QEBPlane *plane, QEBBody *&body, int freeze) const {
    // Cleared first, so the early returns below leave no old pointer behind.
    body = nullptr;
    if (!is_usable(plane))
        return E_INVALIDARG;
    QEBListPtrQEBGeometry lines;
    QEBRawCollint orientations;
    const HRESULT status = GetResultGeometry(plane, lines, orientations);
    return FAILED(status) ? status : wire_of_temporaries(*plane, lines, IsClosed(), body, freeze);
}

// ==== As a curve ====

QEBQZPolyline::Place QEBQZPolyline::_WFromWs(double param) const {
    const double vertex =
        param > 0 ? std::min(std::floor(param), static_cast<double>(_NumberOfSegments())) : 0;
    // On an open polyline with 3 segments, 1.25 gives vertex 1 and way 0.25, -2 gives vertex 0 and
    // way 0, and 3 gives vertex 3 and way 0. A parameter of 5 gives vertex 3 and way 1, so the way
    // alone does not show that a segment follows.
    return {static_cast<std::size_t>(vertex), std::clamp(param - vertex, 0.0, 1.0)};
}

void QEBQZPolyline::ParametricEvaluator(const double &param, double *point, double *first, double *second,
                                        double *third) const {
    QEBQZMathVector place = QEBQZMathO, segment = QEBQZMathO;
    if (!_vertices.empty()) {
        const auto [vertex, way] = _WFromWs(param);
        // No segment starts at the last vertex of an open polyline, so the one that arrives there
        // supplies the derivative. Adding the size before subtracting 1 keeps the unsigned index
        // from going below 0: with 4 vertices, 3 + 4 - 1 = 6 wraps to vertex 2.
        const bool is_open_end = !_is_closed && vertex == _NumberOfSegments();
        segment = is_open_end ? _Vertex(vertex) - _Vertex(vertex + _vertices.size() - 1)
                              : _Vertex(vertex + 1) - _Vertex(vertex);
        // At an open end the way is dropped, so parameters beyond it stay on the last vertex.
        place = _Vertex(vertex) + (is_open_end ? 0 : way) * segment;
    }
    write_optional(point, place);
    // The parameter runs through a segment in one unit, so the derivative is the whole segment and
    // not a unit vector.
    write_optional(first, segment);
    write_optional(second, QEBQZMathO);
    write_optional(third, QEBQZMathO);
}

QEBQZMathBox QEBQZPolyline::GetBoundingBox() const {
    return GetBoundingBox_par(0, static_cast<double>(_NumberOfSegments()));
}

QEBQZMathBox QEBQZPolyline::GetBoundingBox_par(const double &from, const double &to) const {
    if (_vertices.empty())
        return {};
    QEBQZMathBox box(PointAt(from), PointAt(from));
    // A straight segment has its extremes at its ends, so the two limits and the vertices are
    // enough.
    box.AddInside(PointAt(to));
    const std::size_t last = _WFromWs(std::max(from, to)).vertex;
    for (std::size_t vertex = _WFromWs(std::min(from, to)).vertex; vertex <= last; ++vertex)
        box.AddInside(_Vertex(vertex));
    return box;
}

HRESULT QEBQZPolyline::GetParamExtents(double *low, double *high) const {
    // Without vertices both extents are set to 0 before E_FAIL is returned.
    if (!low || !high)
        return E_INVALIDARG;
    *low = 0;
    *high = static_cast<double>(_NumberOfSegments());
    return _vertices.empty() ? E_FAIL : S_OK;
}

HRESULT QEBQZPolyline::GetParamAtLength(double from, double length, double *param) const {
    return QEBQZCurve::GetParamAtLength(from, length, param);
}

HRESULT QEBQZPolyline::GetLengthAtParam(double from, double to, double *length) const {
    return QEBQZCurve::GetLengthAtParam(from, to, length);
}

int QEBQZPolyline::IsClosed() const { return _is_closed; }

HRESULT QEBQZPolyline::GetDiscretisation(const double &from, const double &to, const double &, int *count,
                                         double **params, double **points) const {
    if (!curve_samples::prepare_outputs(count, params, points))
        return E_INVALIDARG;
    if (_vertices.empty())
        return E_FAIL;
    const auto [low, high] = std::minmax(from, to);
    std::vector<double> places{low};
    const Place last = _WFromWs(high);
    // Starts after the vertex at or before the low end, which is already in the list as the
    // parameter itself.
    for (std::size_t vertex = _WFromWs(low).vertex + 1; vertex <= last.vertex; ++vertex)
        places.push_back(static_cast<double>(vertex));
    // The high end is added only when it lies inside a segment; on a vertex the loop has already
    // added it. From 0.5 to 2.25 the places are 0.5, 1, 2 and 2.25, and from 0.5 to 2 they are
    // 0.5, 1 and 2.
    if (last.way > QEBEpsilon && last.way < 1)
        places.push_back(high);
    // The places were collected in rising order; turning them round makes the points run from
    // `from` to `to`.
    if (to < from)
        std::ranges::reverse(places);
    curve_samples(*this, places).hand_over(*count, params, points);
    return S_OK;
}

// Four vertices in an open chain make 3 segments and 2 discontinuities. The maximum is taken
// before the subtraction because the unsigned count would wrap for a polyline without segments.
HRESULT QEBQZPolyline::GetNumberOfDiscontinuities(unsigned long *count) const {
    if (!count)
        return E_INVALIDARG;
    *count = static_cast<unsigned long>(std::max<std::size_t>(_NumberOfSegments(), 1) - 1);
    return _vertices.empty() ? E_FAIL : S_OK;
}

HRESULT QEBQZPolyline::GetDiscontinuityData(unsigned long index, int side, double *param, double *point,
                                            double *first, double *second) const {
    if (_vertices.empty())
        return E_FAIL;
    if (index == 0 || index > _NumberOfSegments())
        return E_INVALIDARG;
    if (param)
        *param = static_cast<double>(index);
    // Side 0 picks the segment that arrives at the vertex, any other value the one that leaves it.
    // At index 2 these are vertex 2 - vertex 1 and vertex 3 - vertex 2.
    const std::size_t ahead = side ? index + 1 : index;
    write_optional(point, _Vertex(index));
    write_optional(first, _Vertex(ahead) - _Vertex(ahead - 1));
    write_optional(second, QEBQZMathO);
    return S_OK;
}
