/*
 * Builds random sketch curves for tests and measures them independently of the code under test.
 * The fixture's draw takes a species, picks a random place, direction and sweep, and hands them to
 * a builder that creates the object in the model. For the external species it first wraps a
 * modeller shape in a host-side curve, which then answers the evaluation calls. The free functions
 * work from a curve's parameter extents and evaluator, so their results can be set against the
 * closed-form answers of a class. Random values come from one generator held by the fixture, so an
 * added or removed draw shifts the shapes that follow.
 */
#pragma once

// One curve of every class, drawn at random as a host would draw it.

#include "tests/solver/host_sketch.h"

#include "curveops/QEBQZTopoServices.h"
#include "model/QEBQZArcBd.h"
#include "model/QEBQZConicCurveBd.h"
#include "model/QEBQZConnectBd.h"
#include "model/QEBQZDatumCurveBd.h"
#include "model/QEBQZExternalCircle.h"
#include "model/QEBQZExternalCurve.h"
#include "model/QEBQZExternalLine.h"
#include "model/QEBQZHyperbolaBd.h"
#include "model/QEBQZOffsetCurveBd.h"
#include "model/QEBQZParabolaBd.h"
#include "model/QEBQZPolylineBd.h"
#include "model/QEBQZSpline2Bd.h"
#include "model/QEBQZSplineBd.h"

#include "host/curve_measures.h"

#include <random>

namespace sketch_solver::testing_host {

/// A curve that the host owns, with the parameter of a curve of its modeller.
class owned_curve : public IPQCurve2D {
public:
    // Cloned, so the caller may pass a temporary, as draw does.
    explicit owned_curve(const QEBPCurve &shape) : shape_(shape.Clone()) {}

    // Only reported through IsUnusable; the evaluating methods go on answering.
    bool is_unusable = false;
    // Makes shape() throw, so a call that needs the geometry ends in a QEBError instead of a
    // failed HRESULT.
    bool raises = false;

    int IsUnusable() const override { return is_unusable; }
    HRESULT GetParamExtents(double *low, double *high) const override {
        *low = shape().GetLimits().low;
        *high = shape().GetLimits().high;
        return S_OK;
    }
    HRESULT GetRangeBox(double *low, double *high) const override {
        const QEBSurLimits box = QEBBoxOfCurve(shape(), shape().GetLimits());
        write(low, box.low);
        write(high, box.high);
        return S_OK;
    }
    HRESULT GetPointAtParam(unsigned long count, const double *params, double *points) const override {
        for (unsigned long i = 0; i < count; ++i)
            write(points + 2 * i, shape().Eval(params[i]).point);
        return S_OK;
    }
    // Answers for a single parameter only. Any other count gives E_NOTIMPL before the shape is
    // touched, leaving the outputs as they were.
    HRESULT GetDerivatives(unsigned long count, const double *params, double *first, double *second,
                           double *third) const override {
        if (count != 1)
            return E_NOTIMPL;
        const QEBCrvEvaluation at = shape().Eval(*params);
        write(first, at.first);
        write(second, at.second);
        write(third, at.third);
        return S_OK;
    }
    // The distances may be left out, but params must have room for count values. The two unnamed
    // arrays are neither read nor written.
    HRESULT GetParamAtPoint(unsigned long count, const double *points, const double *, double *distances,
                            double *params, unsigned long *) const override {
        for (unsigned long i = 0; i < count; ++i) {
            const auto [distance, param] = QEBNearestOnCurve(shape(), {points[2 * i], points[2 * i + 1]});
            params[i] = param;
            if (distances)
                distances[i] = distance;
        }
        return S_OK;
    }
    HRESULT GetLengthAtParam(double from, double to, double *length) const override {
        *length = QEBMassProperties1D(shape()).GetLengthFromParams(from, to);
        return S_OK;
    }
    HRESULT GetParamAtLength(double from, double length, double *param) const override {
        *param = QEBMassProperties1D(shape()).GetParamFromLength(from, length);
        return S_OK;
    }

protected:
    // The single way to the geometry for this class and those derived from it, which is what lets
    // one flag make them all fail.
    const QEBPCurve &shape() const {
        if (raises)
            throw QEBError("the host has lost its curve");
        return *shape_;
    }
    // Writes two doubles, or nothing for a null output, so callers may ask for only some of the
    // derivatives.
    static void write(double *output, QEBMathVector2D value) {
        if (output)
            QEBQZMathVector(value.u, value.v).GetCoord(output);
    }

private:
    std::unique_ptr<QEBPCurve> shape_;
};

struct owned_line : owned_curve, IPQLine2D {
    using owned_curve::owned_curve;
    HRESULT GetLineData(double origin[2], double direction[2]) const override {
        // Not the origin of the host's parameter.
        write(origin, shape().Eval(7).point);
        // Three times the derivative at 0, so neither the origin nor the length of this direction
        // matches the host's parameter. Code that takes a parameter from the line data gets the
        // right line but the wrong positions on it.
        write(direction, shape().Eval(0).first * 3);
        return S_OK;
    }
};

struct owned_circle : owned_curve, IPQCircle2D {
    using owned_curve::owned_curve;
    HRESULT GetCircleData(double center[2], double *radius) const override {
        // The casts are unchecked: an owned_circle has to be constructed from a QEBPCircle, though
        // the inherited constructor accepts any curve.
        write(center, static_cast<const QEBPCircle &>(shape()).GetCenter());
        *radius = static_cast<const QEBPCircle &>(shape()).GetRadius();
        return S_OK;
    }
};

// clang-format off
enum class species {
    // The order matters. Species before arc can be drawn as the support of an arc, and
    // external_curve has to stay last because number_of_species is its value plus one, 16 + 1 =
    // 17.
    line, circle, ellipse, hyperbola, parabola, polyline, datum, composite, offset, conic, connect, spline, spline2,
    arc, external_line, external_circle, external_curve
};
// clang-format on
inline constexpr int number_of_species = static_cast<int>(species::external_curve) + 1;

inline std::string name_of(const QEBQZObjectH &object) { return static_cast<char *>(object->Type()); }

inline QEBCrvLimits extents(const QEBQZCurveH &curve) {
    QEBCrvLimits limits;
    // A failure is recorded but does not stop the test, so the limits are returned either way.
    EXPECT_EQ(curve->GetParamExtents(&limits.low, &limits.high), S_OK);
    return limits;
}

inline QEBQZMathPoint point_along(const QEBQZCurveH &curve, double ratio) {
    return curve->PointAt(std::lerp(extents(curve).low, extents(curve).high, ratio));
}

// Points towards rising parameters; the sense of the curve is not consulted.
inline QEBQZMathDirection tangent_at(const QEBQZCurveH &curve, double param) {
    double first[2];
    curve->ParametricEvaluator(param, nullptr, first, nullptr, nullptr);
    return QEBQZMathDirection(first);
}

/// Positive to the left of the parameter.
inline double curvature_at(const QEBQZCurveH &curve, double param) {
    double first[2], second[2];
    curve->ParametricEvaluator(param, nullptr, first, second, nullptr);
    // Cross product of the derivatives over the cubed speed, which makes the result independent of
    // the parameter's scale. A counter-clockwise circle of radius 2 by angle gives 2 * 2 / 8 =
    // 0.5. The speed must not be zero.
    return (QEBQZMathVector(first) ^ QEBQZMathVector(second)) / std::pow(QEBQZMathVector(first).Norm(), 3);
}

struct brute_foot {
    double distance;
    double param;
};

/// From the evaluator alone: the best of many samples, then ever finer ones about it.
inline brute_foot brute_distance(const QEBQZCurveH &curve, const QEBQZMathPoint &point, int samples = 400) {
    const auto [low, high] = extents(curve);
    // An infinite distance lets the first sample win. Later ones must be strictly nearer, so of
    // equal feet the first one found is kept.
    brute_foot best{HUGE_VAL, low};
    double from = low, to = high;
    // After the first pass, 8 samples cover one old step on either side of the best, so the step
    // shrinks to a quarter each round: 0.025 becomes 0.05 / 8 = 0.00625. The first pass has to
    // find the right valley, since the later ones only search around it.
    for (int round = 0; round < 18; ++round, samples = 8) {
        const double step = (to - from) / samples;
        for (int i = 0; i <= samples; ++i)
            if (const double distance = point.DistanceTo(curve->PointAt(from + i * step));
                distance < best.distance)
                best = {distance, from + i * step};
        // Clipped to the extents, so the foot cannot slide past an end of the curve.
        from = std::max(low, best.param - step);
        to = std::min(high, best.param + step);
    }
    return best;
}

class curve_zoo : public host_sketch {
protected:
    // The generator yields 32 bits, so dividing by 2^32 gives a ratio from 0 up to but not
    // including 1. A draw of 2^31 turns between(3, 9) into 6.
    double between(double low, double high) { return low + (high - low) * (random() / 4294967296.0); }
    QEBQZMathPoint somewhere(double reach = 10) { return {between(-reach, reach), between(-reach, reach)}; }

    // The object belongs to the model but has no geometry yet; the caller still has to call its
    // Create or the like.
    template <class Kind>
    QEBQZHandle<Kind> make() {
        QEBQZHandle<Kind> made;
        made.Create(model);
        return made;
    }
    QEBQZCartesianPointH point_at(const QEBQZMathPoint &place) { return point(place.GetX(), place.GetY()); }

    QEBPlane *plane() const {
        QEBPlane *sketch_plane = nullptr;
        model->GetGeoFactory(sketch_plane);
        return sketch_plane;
    }
    QEBGeoFactory &factory() const { return *plane()->GetFactory(); }

    QEBQZSplineBdH spline(const std::vector<QEBQZMathPoint> &places) {
        const auto made = make<QEBQZSplineBd>();
        for (const QEBQZMathPoint &place : places)
            made->Append(point_at(place), {}, 0, nullptr);
        // Comes after all points are appended, since it works on the whole set.
        made->Compute();
        return made;
    }
    QEBQZPolylineBdH polyline(const std::vector<QEBQZMathPoint> &places, bool is_closed = false) {
        std::vector<double> coordinates;
        for (const QEBQZMathPoint &place : places)
            coordinates.insert(coordinates.end(), {place.GetX(), place.GetY()});
        const auto made = make<QEBQZPolylineBd>();
        // The count is of points, not of doubles: five places pass 5 along with ten coordinates.
        made->SetPolylineData(static_cast<unsigned long>(places.size()), coordinates.data(), is_closed);
        return made;
    }
    QEBQZOffsetCurveBdH offset(const QEBQZCurveBdH &source, double value, int corner = CORNER_TANGENT) {
        const auto made = make<QEBQZOffsetCurveBd>();
        made->Create(source, value, corner);
        return made;
    }
    // Takes degrees, so draw converts its radians before the call and they are converted back
    // here.
    QEBQZCircleBdH circular_arc(const QEBQZMathPoint &centre, double radius, double from_degrees,
                                double to_degrees) {
        const auto made = make<QEBQZCircleBd>();
        made->Create(centre, radius, from_degrees * QEBPI / 180, to_degrees * QEBPI / 180, QEBQZMathI);
        return made;
    }
    QEBQZEllipseBdH ellipse(const QEBQZMathPoint &centre, double major, double minor,
                            const QEBQZMathDirection &direction = QEBQZMathI) {
        const auto made = make<QEBQZEllipseBd>();
        made->Create(centre, major, minor, direction);
        return made;
    }
    QEBQZConicCurveBdH conic(const QEBQZCartesianPointH &start, const QEBQZCartesianPointH &apex,
                             const QEBQZCartesianPointH &end, double shape) {
        const auto made = make<QEBQZConicCurveBd>();
        made->Create(start, {}, end, {}, {}, {}, {}, {}, {}, apex, shape);
        return made;
    }
    /// The chain of a curve's body, as the host would hand it in.
    QEBQZCCVBdH composite_of(const QEBQZCurveH &curve) {
        QEBBody *body = nullptr;
        EXPECT_EQ(curve->GetResultBody(plane(), body, 1), S_OK);
        const auto made = make<QEBQZCCVBd>();
        // Domains count from 1. The cast is unchecked and relies on the result body of a curve
        // having a wire there.
        EXPECT_EQ(made->Create(static_cast<QEBWire *>(body->GetDomain(1)), plane()), S_OK);
        // Only after Create, because the wire belongs to this body and goes with it.
        factory().Remove(body);
        return made;
    }
    template <class External, class Owned>
    QEBQZHandle<External> external(const QEBPCurve &shape) {
        const auto made = make<External>();
        auto *owned = new Owned(shape);
        EXPECT_EQ(made->Create(owned), S_OK);
        // Gives up the reference that came with new. From here the external curve has to keep the
        // host curve alive, and the raw pointer must not be used.
        owned->Release();
        return made;
    }

    /// Points that wave along a line through the middle of the sketch.
    std::vector<QEBQZMathPoint> wave(int count, double height = 4) {
        const QEBQZMathPoint centre = somewhere(3);
        const QEBQZMathDirection along = somewhere();
        std::vector<QEBQZMathPoint> places;
        // Even steps over a length of 24, each point pushed sideways at random. Five points stand
        // at -12, -6, 0, 6 and 12, so the course never turns back along the line. The count must
        // be at least 2, or the division is by zero.
        for (int i = 0; i < count; ++i)
            places.push_back(centre + (24.0 * i / (count - 1) - 12) * along +
                             between(-height, height) * along.Normal());
        return places;
    }

    /// About 20 across, near the origin.
    QEBQZCurveH draw(species kind) {
        const QEBQZMathPoint centre = somewhere(4);
        const QEBSurParam host_centre{centre.GetX(), centre.GetY()};
        const QEBQZMathDirection direction = somewhere();
        // These values are drawn for any species, used or not. A sweep of at most 6 stays below a
        // full turn, so the arcs made from it are open.
        const double start = between(0, QEB2PI), sweep = between(2, 6);
        switch (kind) {
        case species::line:
            return line(centre - 10 * direction, centre + 10 * direction);
        case species::circle:
            return circular_arc(centre, between(3, 9), start * 180 / QEBPI, (start + sweep) * 180 / QEBPI);
        case species::ellipse:
            // Both radii come from the same range, so the one passed as major may be the smaller.
            return created<QEBQZEllipseBd>(centre, between(3, 9), between(3, 9), start, start + sweep,
                                           direction);
        case species::hyperbola:
            return created<QEBQZHyperbolaBd>(centre, between(1, 3), between(1, 3), 2.0, -1.5, direction);
        case species::parabola:
            return created<QEBQZParabolaBd>(centre, between(1, 3), -2.0, 2.5, direction);
        case species::polyline:
            return polyline(wave(5));
        case species::datum: {
            // A local that ends with this case, so the pointer passed on is good only during
            // Create.
            QEBPEllipse shape(host_centre, start, between(5, 9), between(2, 5), 0, sweep);
            return created<QEBQZDatumCurveBd>(&shape);
        }
        case species::composite:
            return composite_of(offset(polyline(wave(4, 2)), 0.8));
        case species::offset:
            return offset(spline(wave(4, 2)), between(-0.7, 0.7));
        case species::conic:
            // The apex lies at least 4 off the chord, so the three points are never in line.
            return conic(point_at(centre - 9 * direction),
                         point_at(centre + between(-4, 4) * direction + between(4, 9) * direction.Normal()),
                         point_at(centre + 9 * direction), between(0.2, 0.8));
        case species::connect: {
            // The curve joins the outer points 0 and 3, while the inner points 1 and 2 only give
            // the lines at its ends their directions.
            const std::vector<QEBQZMathPoint> places = wave(4);
            return created<QEBQZConnectBd>(1500, point_at(places[0]), line(places[0], places[1]),
                                           point_at(places[3]), line(places[2], places[3]), 2, 1, 1, 1, 1.0,
                                           1.5);
        }
        case species::spline:
            return spline(wave(6));
        case species::spline2: {
            const auto made = make<QEBQZSpline2Bd>();
            for (const QEBQZMathPoint &place : wave(5))
                made->Append(point_at(place), {}, {}, POINT_ON_TANGENT_LINE, nullptr, nullptr, nullptr,
                             nullptr);
            made->SetDegree(3);
            made->Compute();
            return made;
        }
        case species::arc: {
            // The remainder leaves only species before arc, so the recursion is one level deep and
            // no arc rests on an arc or an external curve.
            const QEBQZCurveBdH support =
                draw(static_cast<species>(random() % static_cast<unsigned>(species::arc)));
            const auto made = created<QEBQZArcBd>(support, point_at(point_along(support, 0.1)),
                                                  point_at(point_along(support, 0.85)));
            made->Compute();
            return made;
        }
        case species::external_line:
            return external<QEBQZExternalLine, owned_line>(QEBPLine(
                host_centre, host_centre + QEBMathVector2D{direction.GetX(), direction.GetY()} * 15));
        case species::external_circle:
            return external<QEBQZExternalCircle, owned_circle>(
                QEBPCircle(host_centre, between(3, 9), start, start + QEB2PI));
        case species::external_curve:
            // Leaves the switch for the return below, which gives the function a result on all
            // paths.
            break;
        }
        return external<QEBQZExternalCurve, owned_curve>(
            QEBPParabola(host_centre, start, between(1, 3), {-6, 7}));
    }

    // The seed is fixed and googletest builds a new fixture for each test, so a test's numbers do
    // not depend on which tests ran before it.
    std::mt19937 random{1};

private:
    template <class Kind, class... Arguments>
    QEBQZHandle<Kind> created(Arguments... arguments) {
        const auto made = make<Kind>();
        // EXPECT rather than ASSERT, which cannot be used in a function that returns a value.
        // After a failure the handle is still returned, and the message names its type.
        EXPECT_EQ(made->Create(arguments...), S_OK) << name_of(made);
        return made;
    }
};

} // namespace sketch_solver::testing_host
