// What a sketcher does with curves at every move of the mouse.

#include "curveops/corner.h"
#include "curveops/intersections.h"
#include "curveops/projections.h"
#include "model/QEBQZAxis.h"
#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZConnectBd.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZModel.h"
#include "model/QEBQZOffsetCurveBd.h"
#include "model/QEBQZSpline2Bd.h"
#include "model/QEBQZSplineBd.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZEditor.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace sketch_solver::test {
namespace {

using enum QEB2DCstType;

// Times drags of points that curves depend on, the solving of a tangency to an offset curve, and
// single curve operations such as intersection, projection and rounding a corner. A sheet owns one
// model and makes every element in it. The drag benchmarks draw a sheet, then share one loop that
// opens an editor, solves, moves a point and checks that the last dependent curve has followed.
// The curve operations work on a pair of crossing curves as drawn, without an editor. A sheet
// closes its model when it goes, so editors and handles are declared after it and go first.
class drawing {
public:
    ~drawing() { QEBQZCloseModel(model); }

    template <class Kind>
    QEBQZHandle<Kind> make() {
        QEBQZHandle<Kind> made;
        made.Create(model);
        return made;
    }
    QEBQZCartesianPointH point(double x, double y) {
        const auto made = make<QEBQZCartesianPoint>();
        made->PutPoint({x, y});
        return made;
    }
    // Copies the coordinates of the two points, which places the line but does not tie it to them.
    // The two relations do that, and they already hold as drawn, so the first solve has nothing to
    // correct here.
    QEBQZLineBdH side(const QEBQZCartesianPointH &begin, const QEBQZCartesianPointH &end) {
        const auto made = make<QEBQZLineBd>();
        made->SetEndPoints(begin->GetPoint(), end->GetPoint());
        relate(RelimitBegin, made, begin);
        relate(RelimitEnd, made, end);
        return made;
    }
    /// Through 50 points, 10 apart, with a wave for every eight of them.
    QEBQZSplineBdH wave(double phase) {
        const auto made = make<QEBQZSplineBd>();
        for (int i = 0; i < 50; ++i)
            made->Append(point(10 * i, 12 * std::sin(phase + 0.8 * i)), {}, 0, nullptr);
        // Comes after the last point is appended, since the curve has to pass through all of them.
        made->Compute();
        return made;
    }
    void relate(QEB2DCstType type, const QEBQZElementH &first, const QEBQZElementH &second) {
        QEBQZConstraintFactory::Create(model, first, second, NULL_handler, type);
    }

    QEBQZModelH model = QEBQZOpenModel(1500, 1500, nullptr);
};

/// Round and round in a small circle; `follower` is the last curve to hear of it.
void drag(benchmark::State &state, drawing &sheet, const QEBQZCartesianPointH &point,
          const QEBQZCurveBdH &follower) {
    QEBQZEditor editor(sheet.model);
    editor.Evaluate({}, 0, QEB2DSolvingMode::Standard);
    editor.SetGroup({point}, 0);
    // Read after the first solve, which may still move the point; the check in the loop measures
    // from here.
    const QEBQZMathPoint start = point->GetPoint();
    double angle = 0;
    for (auto _ : state) {
        angle += 0.1;
        // An offset from `start`, not from the last position: the first is about (0.995, 0.0998).
        // The point thus jumps by 1 at first and then moves about 0.1 a step on a circle of radius
        // 1.
        const QEBQZMathVector way(std::cos(angle), std::sin(angle));
        QEBQZMathTransformation motion(way);
        editor.Transform(motion, QEB2DSolvingMode::Standard, nullptr);
        // Checks both ends of the dependency: the dragged point has arrived, and the last curve
        // that hangs on it is solved too.
        if (point->GetPoint().DistanceTo(start + way) > 1e-4 || !follower->IsSolved())
            state.SkipWithError("the sketch has not followed");
    }
}

// The rider is drawn close to the curve: x = 245 lies between the points at 240 and 250, whose
// heights are about 4.1 and 11.0, so a height of 8 needs little correction.
void drag_point_of_spline(benchmark::State &state, bool has_rider) {
    drawing sheet;
    const QEBQZSplineBdH spline = sheet.wave(0);
    if (has_rider)
        sheet.relate(Coincidence, sheet.point(245, 8), spline);
    QEBQZCartesianPointH middle;
    spline->GetControlPoint(25, middle);
    drag(state, sheet, middle, spline);
}

void drag_corner_under_offset(benchmark::State &state) {
    drawing sheet;
    const QEBQZCartesianPointH corner = sheet.point(30, -40), landing = sheet.point(70, -10);
    const auto connection = sheet.make<QEBQZConnectBd>();
    // The connection runs from the end of one side to the start of the other. Dragging `corner`
    // moves the first side, hence the connection, hence the offset made from it, which is why the
    // offset is the follower.
    connection->Create(1500, corner, sheet.side(sheet.point(0, -40), corner), landing,
                       sheet.side(landing, sheet.point(100, -10)), 2, 2, 1, 1, 1, 1);
    const auto offset = sheet.make<QEBQZOffsetCurveBd>();
    offset->Create(connection, 3, 1);
    drag(state, sheet, corner, offset);
}

void drag_circle_under_rings(benchmark::State &state) {
    drawing sheet;
    const QEBQZCartesianPointH centre = sheet.point(0, 0);
    const auto circle = sheet.make<QEBQZCircleBd>();
    circle->Create({0, 0}, 5);
    // The drag takes hold of the point, not the circle; without this relation the circle and its
    // rings would have no reason to move.
    sheet.relate(Concentricity, centre, circle);
    QEBQZCurveBdH last = circle;
    // Each ring is offset from the ring before, not from the circle, so a move has to pass through
    // 50 curves in turn to reach the one that is checked.
    for (int i = 0; i < 50; ++i) {
        const auto ring = sheet.make<QEBQZOffsetCurveBd>();
        ring->Create(last, 1, 1);
        last = ring;
    }
    drag(state, sheet, centre, last);
}

void touch_parallel(benchmark::State &state) {
    for (auto _ : state) {
        state.PauseTiming();
        // Drawn anew in each pass, because a second evaluation of the same sheet would start from
        // the solution of the first.
        drawing sheet;
        const auto rim = sheet.make<QEBQZCircleBd>();
        rim->Create({0, 90}, 2);
        const auto spline = sheet.make<QEBQZSpline2Bd>();
        const int same_curvature = 2;
        spline->Append(sheet.point(-40, -37), rim, {}, POINT_MEETS_CURVE, nullptr, nullptr, &same_curvature,
                       nullptr);
        for (const QEBQZCartesianPointH &next : {sheet.point(-72, -26), sheet.point(68, -65)})
            spline->Append(next, {}, {}, POINT_ON_TANGENT_LINE, nullptr, nullptr, nullptr, nullptr);
        // Needed before the offset curve is made, as that is derived from the finished spline.
        spline->Compute();
        const auto parallel = sheet.make<QEBQZOffsetCurveBd>();
        parallel->Create(spline, 1, 1);
        sheet.relate(Tangency, QEBQZAxisH(sheet.model->GetAbsoluteAxis())->GetVertical(), parallel);
        QEBQZEditor editor(sheet.model);
        state.ResumeTiming();
        editor.Evaluate({}, 0, QEB2DSolvingMode::Standard);
    }
}

BENCHMARK_CAPTURE(drag_point_of_spline, alone, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(drag_point_of_spline, with_a_point_on_it, true)->Unit(benchmark::kMillisecond);
BENCHMARK(drag_corner_under_offset)->Unit(benchmark::kMillisecond);
BENCHMARK(drag_circle_under_rings)->Unit(benchmark::kMillisecond);
BENCHMARK(touch_parallel)->Unit(benchmark::kMillisecond);

/// Two curves that cross near `picked`.
struct crossing_curves {
    explicit crossing_curves(bool are_splines) {
        if (are_splines) {
            // The waves 12 sin(a) and 12 sin(a + 2) meet where a is about 19.42, which is x = 243
            // at a height of 6.5, the crossing nearest to `picked`.
            first = sheet.wave(0);
            second = sheet.wave(2);
        } else {
            // The circle cuts the line at x = 200 and x = 240. `picked`, at (238, 3), singles out
            // the second.
            first = sheet.side(sheet.point(200, 0), sheet.point(300, 0));
            const auto circle = sheet.make<QEBQZCircleBd>();
            circle->Create({220, 0}, 20);
            second = circle;
        }
    }

    // Must stay the first member: `fillet` is made from it during construction, and the handles
    // are released before it closes the model.
    drawing sheet;
    QEBQZCurveBdH first, second;
    QEBQZMathPoint picked{238, 3};
    QEBQZCircleBdH fillet = sheet.make<QEBQZCircleBd>();
};

HRESULT nearest_intersection(crossing_curves &curves) {
    double param1 = 0, param2 = 0;
    return EvalIntersection(curves.first, curves.second, curves.picked, param1, param2);
}
HRESULT all_intersections(crossing_curves &curves) {
    // Collections in place of a picked point choose the overload that gathers every crossing.
    QEBRawColldouble params1, params2;
    QEBRawCollint kinds;
    return EvalIntersection(curves.first, curves.second, params1, params2, kinds, 1);
}
HRESULT projection(crossing_curves &curves) {
    double param = 0;
    return EvalProjection(curves.second, curves.picked, &param, nullptr);
}
HRESULT corner(crossing_curves &curves) {
    const double radius = 2;
    // Writes into the same circle in each pass, so that the time does not include making a new
    // element.
    return Corner(curves.first, curves.second, curves.picked, &radius, curves.fillet);
}

/// Argument 0 is a line and a circle, 1 two splines.
void curve_operation(benchmark::State &state, HRESULT (*operation)(crossing_curves &)) {
    // Built once, outside the timed loop, so a pass costs just the operation itself.
    crossing_curves curves(state.range(0) == 1);
    for (auto _ : state)
        if (operation(curves) != S_OK)
            state.SkipWithError("no solution");
}

BENCHMARK_CAPTURE(curve_operation, nearest_intersection, nearest_intersection)
    ->DenseRange(0, 1)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(curve_operation, all_intersections, all_intersections)
    ->DenseRange(0, 1)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(curve_operation, projection, projection)->DenseRange(0, 1)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(curve_operation, corner, corner)->DenseRange(0, 1)->Unit(benchmark::kMicrosecond);

} // namespace
} // namespace sketch_solver::test
