// Curves of the model: an oval, a spline that continues a line smoothly, an offset that follows the spline,
// and two holes that a set moves as one. After two drags everything is put back to where it was.

#include "curveops/QEBQZTopoServices.h"
#include "model/QEBQZAxis.h"
#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZEllipseBd.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZModel.h"
#include "model/QEBQZOffsetCurveBd.h"
#include "model/QEBQZSet.h"
#include "model/QEBQZSpline2Bd.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZEditor.h"

#include <cmath>
#include <cstdio>
#include <numbers>
#include <vector>

namespace {

/// What a host keeps of the geometry for an undo.
class Snapshot {
public:
    // Copies the raw data of each geometry in the model at this moment. Members of other types,
    // such as constraints, are passed over.
    explicit Snapshot(const QEBQZModelH &model) {
        for (QEBQZWorkSetIterator member(model); member();)
            if (member.key()->IsKindOf(QEBQZGeometry_Type)) {
                const QEBQZGeometryH geometry = member.key();
                std::vector<double> data(geometry->GetSizeOfData());
                geometry->GetData(data.data());
                _saved.push_back({geometry, data});
            }
    }
    // Writes the numbers back without solving, so an evaluation has to follow. Only geometry that
    // was there when the snapshot was made is covered.
    void Restore() const {
        for (const auto &[geometry, data] : _saved)
            geometry->PutData(data.data());
    }

private:
    struct Saved {
        QEBQZGeometryH geometry;
        std::vector<double> data;
    };
    std::vector<Saved> _saved;
};

} // namespace

int main() {
    using enum QEB2DCstType;
    constexpr int version = 1500;
    constexpr QEB2DSolvingMode mode = QEB2DSolvingMode::MinimumMove;
    QEBQZModelH model = QEBQZOpenModel(version, version, nullptr);
    QEBQZEditor editor(model);
    const QEBQZAxisH axis = model->GetAbsoluteAxis();
    // `second` stays empty for a dimension of one element, such as a radius. `value` is given for
    // dimensions only.
    const auto constrain = [&](QEB2DCstType type, const QEBQZElementH &first,
                               const QEBQZElementH &second = {}, double *value = nullptr) {
        return QEBQZConstraintFactory::Create(model, first, second, NULL_handler, type, value);
    };
    const auto point = [&](const QEBQZMathPoint &place) {
        QEBQZCartesianPointH made;
        made.Create(model);
        made->PutPoint(place);
        return made;
    };

    QEBQZEllipseBdH oval;
    oval.Create(model);
    // Drawn off its constraints on purpose: the radii 38 and 22 print as 76 x 44, while the
    // dimensions 40 and 20 ask for 80 x 40.
    oval->Create({2, 1}, 38, 22, QEBQZMathDirection(1, 0.1));
    double half_length = 40, half_width = 20;
    constrain(Concentricity, oval, axis->GetOrigin());
    constrain(Parallelism, oval, axis->GetHorizontal());
    constrain(MajorRadius, oval, {}, &half_length);
    constrain(MinorRadius, oval, {}, &half_width);

    // `left` and `joint` differ by 2 in height, so the edge starts with a slope of about -1.9
    // degrees, which the parallelism below has to level.
    const QEBQZCartesianPointH left = point({-60, 50}), joint = point({0, 48}), top = point({30, 70});
    QEBQZLineBdH edge;
    edge.Create(model);
    edge->SetEndPoints(left->GetPoint(), joint->GetPoint());
    // `SetEndPoints` above only places the ends. These two constraints tie them to the points, so
    // that the line and the spline share `joint`.
    constrain(RelimitBegin, edge, left);
    constrain(RelimitEnd, edge, joint);
    constrain(Parallelism, edge, axis->GetHorizontal());

    // Where the edge ends, the spline has its direction and its curvature; elsewhere it bends by itself.
    QEBQZSpline2BdH spline;
    spline.Create(model);
    const int continuity = MEET_CURVATURE;
    spline->Append(joint, edge, {}, POINT_MEETS_CURVE, nullptr, nullptr, &continuity, nullptr);
    // The order of the calls is the order of the points along the spline. The last one needs no
    // name, as nothing refers to it later.
    for (const QEBQZCartesianPointH &next : {top, point({70, 60})})
        spline->Append(next, {}, {}, POINT_ON_TANGENT_LINE, nullptr, nullptr, nullptr, nullptr);
    spline->Compute();
    QEBQZOffsetCurveBdH seam;
    seam.Create(model);
    seam->Create(spline, /*value=*/5, CORNER_TANGENT);

    QEBQZSetH holes;
    holes.Create(model);
    QEBQZCircleBdH hole[2];
    for (int i = 0; i < 2; ++i) {
        hole[i].Create(model);
        // The centres are at x = -15 and x = 15, and the angles from 0 to a full turn make closed
        // circles.
        hole[i]->Create({30.0 * i - 15, 0}, 4, 0, 2 * std::numbers::pi, QEBQZMathDirection(1, 0));
        holes->AddGeometry(hole[i]);
    }

    const auto print = [&](const char *heading) {
        const QEBQZMathDirection start = spline->EvalTangentBegin();
        double place_on_seam;
        std::printf(
            "%-8s oval %.0f x %.0f; spline starts at %.0f degrees, %.1f from its seam; holes at %.0f, %.0f\n",
            heading, 2 * oval->GetMajorRadius(), 2 * oval->GetMinorRadius(),
            std::atan2(start.GetY(), start.GetX()) * 180 / std::numbers::pi,
            seam->EvalDistance(top->GetPoint(), place_on_seam), hole[0]->GetCenter().GetX(),
            hole[1]->GetCenter().GetX());
    };
    // The group holds just the dragged geometry and is reset afterwards, so the next drag starts
    // with its own.
    const auto drag = [&](const QEBQZGeometryH &geometry, const QEBQZMathVector &way) {
        QEBListValQEBQZGeometryH group;
        group.Append(geometry);
        editor.SetGroup(group, /*with_ends=*/0);
        QEBQZMathTransformation mouse(way);
        editor.Transform(mouse, mode, nullptr);
        editor.ResetGroup();
    };

    print("drawn");
    editor.Evaluate({}, /*again=*/0, mode);
    print("solved");

    // Taken after the first evaluation, so that the undo leads back to the solved state and not to
    // the rough drawing.
    const Snapshot solved(model);
    // Only one hole is dragged, but both positions are printed: if the set moves as one, x goes
    // from -15 and 15 to -12 and 18. The second drag starts from the outcome of this one.
    drag(hole[0], {3, 5});
    drag(top, {0, 5});
    print("dragged");

    solved.Restore();
    // Evaluates the restored positions, and its result decides the exit code.
    const HRESULT undone = editor.Evaluate({}, /*again=*/0, mode);
    print("undone");
    // Closed last, because `print` still reads the geometry.
    QEBQZCloseModel(model);
    return undone == S_OK ? 0 : 1;
}
